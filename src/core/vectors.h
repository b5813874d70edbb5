// Several registers of floats or doubles, used as one long vector.
#pragma once

#include "core/register.h"

namespace nuqi {

// Every operation applies to all n registers.
template <typename V, int n>
struct Vectors {
  V parts[n];

  template <typename PartAt>
  static NUQI_INLINE Vectors of(PartAt partAt) {
    Vectors all;
    for (int i = 0; i < n; ++i) all.parts[i] = partAt(i);
    return all;
  }
  friend NUQI_INLINE Vectors operator+(const Vectors& a, const Vectors& b) {
    return of([&](int i) NUQI_INLINE_LAMBDA { return a.parts[i] + b.parts[i]; });
  }
  friend NUQI_INLINE Vectors operator-(const Vectors& a, const Vectors& b) {
    return of([&](int i) NUQI_INLINE_LAMBDA { return a.parts[i] - b.parts[i]; });
  }
  friend NUQI_INLINE Vectors operator*(const Vectors& a, V b) {
    return of([&](int i) NUQI_INLINE_LAMBDA { return a.parts[i] * b; });
  }
  friend NUQI_INLINE Vectors operator/(const Vectors& a, V b) {
    return of([&](int i) NUQI_INLINE_LAMBDA { return a.parts[i] / b; });
  }
};

// Eight pixels or voxels in double precision.
using Doubles = Vectors<__m256d, 2>;

NUQI_INLINE __m256d toDoubles(__m256 floats, int half) {
  return _mm256_cvtps_pd(
      half == 0 ? _mm256_castps256_ps128(floats) : _mm256_extractf128_ps(floats, 1));
}

NUQI_INLINE Doubles toDoubles(__m256i integers) {
  return {_mm256_cvtepi32_pd(_mm256_castsi256_si128(integers)),
          _mm256_cvtepi32_pd(_mm256_extracti128_si256(integers, 1))};
}
// Converts to single precision.
NUQI_INLINE __m256 toSingle(const Doubles& values) {
  return _mm256_set_m128(_mm256_cvtpd_ps(values.parts[1]), _mm256_cvtpd_ps(values.parts[0]));
}
NUQI_INLINE __m256i truncate(const Doubles& values) {
  return _mm256_set_m128i(
      _mm256_cvttpd_epi32(values.parts[1]), _mm256_cvttpd_epi32(values.parts[0]));
}
// Rounds in the caller's rounding mode.
NUQI_INLINE __m256i nearest(const Doubles& values) {
  return _mm256_set_m128i(_mm256_cvtpd_epi32(values.parts[1]), _mm256_cvtpd_epi32(values.parts[0]));
}

// Up to three values that change by a constant step from pixel to pixel. The steps are added one
// after the other, so rounding errors accumulate; they are part of the result.
class Steps {
 public:
  Steps() = default;
  Steps(const __m256d& start, const __m256d& step) : value_(start), step_(step) {}

  // The values for the next eight pixels.
  struct Eight {
    Doubles first, second, third;
  };
  NUQI_INLINE Eight next() {
    Eight eight;
    for (int half = 0; half < 2; ++half) {
      __m256d values[4];
      for (__m256d& value : values) value = value_, value_ += step_;
      const __m256d low01 = _mm256_unpacklo_pd(values[0], values[1]),
                    low23 = _mm256_unpacklo_pd(values[2], values[3]);
      eight.first.parts[half] = _mm256_permute2f128_pd(low01, low23, 0x20);
      eight.third.parts[half] = _mm256_permute2f128_pd(low01, low23, 0x31);
      eight.second.parts[half] = _mm256_permute2f128_pd(
          _mm256_unpackhi_pd(values[0], values[1]), _mm256_unpackhi_pd(values[2], values[3]), 0x20);
    }
    return eight;
  }

 private:
  __m256d value_, step_;
};

}  // namespace nuqi
