// One coordinate of eight source points in double precision, or of four for images of doubles, to
// be split into whole pixels and fractions.
//
// Points may lie anywhere, and be infinite or NaN. They are clamped so that pixel indices around
// them still fit into integers; NaN counts as a point far to the left or above. Points inside the
// source need no clamping.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

template <typename T>
class CoordinatesOf {
 public:
  CoordinatesOf() = default;
  // GCC would copy the array in smaller pieces, and loading whole registers from these stalls.
  NUQI_INLINE CoordinatesOf(const CoordinatesOf& other) { *this = other; }
  NUQI_INLINE CoordinatesOf& operator=(const CoordinatesOf& other) {
    for (int i = 0; i < parts; ++i) coordinates_[i] = other.coordinates_[i];
    return *this;
  }
  // If the register isn't full, the first point also fills the lanes after the last one: what
  // follows in memory may lie anywhere.
  NUQI_INLINE CoordinatesOf(const double* coordinates, int64_t count, bool areInside) {
    for (int i = 0; i < parts; ++i) coordinates_[i] = _mm256_loadu_pd(coordinates + 4 * i);
    if (count < lanesOf<T>) {
      const __m256d first = _mm256_broadcast_sd(coordinates), left = _mm256_set1_pd(count);
      for (int i = 0; i < parts; ++i) {
        const __m256d lanes = _mm256_setr_pd(4 * i, 4 * i + 1, 4 * i + 2, 4 * i + 3);
        coordinates_[i] = lanes < left ? coordinates_[i] : first;
      }
    }
    if (areInside) return;
    for (__m256d& coordinates : coordinates_) coordinates = limited(coordinates);
  }

  // These four functions return pixel indices, whatever the rounding mode. This one truncates
  // towards zero.
  NUQI_INLINE Integers<T> truncated() const {
    return pixels([](__m256d coordinates) { return coordinates; });
  }
  // The pixel at the point or before it.
  NUQI_INLINE Integers<T> floor() const {
    return pixels([](__m256d coordinates) { return _mm256_floor_pd(coordinates); });
  }
  // The same, except that points exactly on an odd pixel belong to the pixel before, with a
  // fraction of 1.
  NUQI_INLINE Integers<T> before() const {
    return pixels([](__m256d coordinates) { return rounded(coordinates - 0.5); });
  }
  // The nearest pixel. Ties go to the right or lower one.
  NUQI_INLINE Integers<T> nearest() const {
    return pixels([](__m256d coordinates) {
      const __m256d nearest = rounded(coordinates);
      return coordinates - nearest == 0.5 ? nearest + 1 : nearest;
    });
  }

  // A bit for each point from `lowest` to `highest`, inclusive.
  NUQI_INLINE int bitsWithin(double lowest, double highest) const {
    int bits = 0;
    for (int i = 0; i < parts; ++i) {
      const __m256d above = _mm256_cmp_pd(coordinates_[i], _mm256_set1_pd(lowest), _CMP_GE_OQ);
      const __m256d below = _mm256_cmp_pd(coordinates_[i], _mm256_set1_pd(highest), _CMP_LE_OQ);
      bits |= _mm256_movemask_pd(_mm256_and_pd(above, below)) << (4 * i);
    }
    return bits;
  }

  NUQI_INLINE __m256 inFloats() const { return joined(coordinates_[0], coordinates_[1]); }

  // The distance from these pixels to the points.
  NUQI_INLINE Reals<T> offsetFrom(Integers<T> pixels) const {
    if constexpr (parts == 1) {
      return coordinates_[0] - toReals(pixels);
    } else {
      return joined(coordinates_[0] - toReals(_mm256_castsi256_si128(pixels)),
                    coordinates_[1] - toReals(_mm256_extracti128_si256(pixels, 1)));
    }
  }

  NUQI_INLINE CoordinatesOf operator+(double distance) const {
    CoordinatesOf result = *this;
    for (__m256d& coordinates : result.coordinates_) coordinates += distance;
    return result;
  }

 private:
  static constexpr int parts = lanesOf<T> / 4;

  static NUQI_INLINE __m256d limited(__m256d coordinates) {
    constexpr double farthest = 0x1p30;
    return _mm256_min_pd(
        _mm256_max_pd(coordinates, _mm256_set1_pd(-farthest)), _mm256_set1_pd(farthest));
  }
  static NUQI_INLINE __m256d rounded(__m256d coordinates) {
    return _mm256_round_pd(coordinates, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC);
  }
  template <typename Rounding>
  NUQI_INLINE Integers<T> pixels(Rounding rounding) const {
    if constexpr (parts == 1) {
      return toIntegers(rounding(coordinates_[0]));
    } else {
      return _mm256_set_m128i(
          toIntegers(rounding(coordinates_[1])), toIntegers(rounding(coordinates_[0])));
    }
  }
  static NUQI_INLINE __m256 joined(__m256d lower, __m256d upper) {
    return _mm256_set_m128(_mm256_cvtpd_ps(upper), _mm256_cvtpd_ps(lower));
  }

  __m256d coordinates_[parts];
};

using Coordinates = CoordinatesOf<float>;

}  // namespace nuqi::warp
