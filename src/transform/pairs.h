// Complex numbers, four in a register.
#pragma once

#include <nuqi/types.h>

#include "core/register.h"

namespace nuqi {

// How many pairs the packed spectrum of so many real numbers has after its first number.
constexpr int64_t pairsOf(int64_t length) {
  return (length - 1) / 2;
}

NUQI_INLINE __m256 loadPairs(const NuqComplex32f* pairs) {
  return _mm256_loadu_ps(reinterpret_cast<const float*>(pairs));
}
NUQI_INLINE void storePairs(NuqComplex32f* pairs, __m256 values) {
  _mm256_storeu_ps(reinterpret_cast<float*>(pairs), values);
}
NUQI_INLINE __m256 conjugate(__m256 pairs) {
  return _mm256_xor_ps(pairs, _mm256_setr_ps(0, -0.0f, 0, -0.0f, 0, -0.0f, 0, -0.0f));
}
NUQI_INLINE __m256 exchangeParts(__m256 pairs) {
  return _mm256_permute_ps(pairs, 0xB1);
}
NUQI_INLINE __m256 reverse(__m256 pairs) {
  return _mm256_castpd_ps(_mm256_permute4x64_pd(_mm256_castps_pd(pairs), 0x1B));
}

// Eight numbers, of which two registers hold the real and the imaginary parts.
struct EightParts {
  __m256 re, im;
};
NUQI_INLINE void storeParts(NuqComplex32f* pairs, EightParts parts) {
  const __m256 low = _mm256_unpacklo_ps(parts.re, parts.im);
  const __m256 high = _mm256_unpackhi_ps(parts.re, parts.im);
  storePairs(pairs, _mm256_permute2f128_ps(low, high, 0x20));
  storePairs(pairs + 4, _mm256_permute2f128_ps(low, high, 0x31));
}
NUQI_INLINE EightParts partsOf(__m256 first, __m256 second) {
  const __m256 low = _mm256_permute2f128_ps(first, second, 0x20);
  const __m256 high = _mm256_permute2f128_ps(first, second, 0x31);
  return {_mm256_shuffle_ps(low, high, 0x88), _mm256_shuffle_ps(low, high, 0xDD)};
}
NUQI_INLINE EightParts loadParts(const NuqComplex32f* pairs) {
  return partsOf(loadPairs(pairs), loadPairs(pairs + 4));
}

// The first and third numbers of two registers in turn, and the others.
NUQI_INLINE __m256 firstOfTwo(__m256 a, __m256 b) {
  return _mm256_castpd_ps(_mm256_unpacklo_pd(_mm256_castps_pd(a), _mm256_castps_pd(b)));
}
NUQI_INLINE __m256 secondOfTwo(__m256 a, __m256 b) {
  return _mm256_castpd_ps(_mm256_unpackhi_pd(_mm256_castps_pd(a), _mm256_castps_pd(b)));
}

}  // namespace nuqi
