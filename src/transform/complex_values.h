// Complex values, stored as pairs of a real and an imaginary part. A register holds four.
#pragma once

#include <nuqi/types.h>

#include "core/register.h"

namespace nuqi {

// How many pairs follow the first, real value in the packed spectrum of `length` real values.
constexpr int64_t pairsOf(int64_t length) {
  return (length - 1) / 2;
}

NUQI_INLINE __m256 loadComplex(const NuqComplex32f* pairs) {
  return _mm256_loadu_ps(reinterpret_cast<const float*>(pairs));
}
NUQI_INLINE void storeComplex(NuqComplex32f* pairs, __m256 values) {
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

// Eight complex values: one register holds the real parts, the other one the imaginary parts.
struct EightParts {
  __m256 re, im;
};
NUQI_INLINE void storeParts(NuqComplex32f* pairs, EightParts parts) {
  const __m256 low = _mm256_unpacklo_ps(parts.re, parts.im);
  const __m256 high = _mm256_unpackhi_ps(parts.re, parts.im);
  storeComplex(pairs, _mm256_permute2f128_ps(low, high, 0x20));
  storeComplex(pairs + 4, _mm256_permute2f128_ps(low, high, 0x31));
}
NUQI_INLINE EightParts partsOf(__m256 first, __m256 second) {
  const __m256 low = _mm256_permute2f128_ps(first, second, 0x20);
  const __m256 high = _mm256_permute2f128_ps(first, second, 0x31);
  return {_mm256_shuffle_ps(low, high, 0x88), _mm256_shuffle_ps(low, high, 0xDD)};
}
NUQI_INLINE EightParts loadParts(const NuqComplex32f* pairs) {
  return partsOf(loadComplex(pairs), loadComplex(pairs + 4));
}

// Interleave the pairs 0 and 2 of two registers, or the pairs 1 and 3.
NUQI_INLINE __m256 interleaveEven(__m256 a, __m256 b) {
  return _mm256_castpd_ps(_mm256_unpacklo_pd(_mm256_castps_pd(a), _mm256_castps_pd(b)));
}
NUQI_INLINE __m256 interleaveOdd(__m256 a, __m256 b) {
  return _mm256_castpd_ps(_mm256_unpackhi_pd(_mm256_castps_pd(a), _mm256_castps_pd(b)));
}

}  // namespace nuqi
