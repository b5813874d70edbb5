// Coordinates of eight source points in doubles, or of four for images of doubles, as pixels and
// fractions of a pixel.
//
// Points may lie anywhere, be infinite or no numbers at all. They are limited so that the pixels
// beside them can still be counted; one that is no number lies far to the left or above. Points in
// the source need no limits.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

template <typename T>
class CoordinatesOf {
 public:
  CoordinatesOf() = default;
  // GCC copies arrays in smaller pieces, which take long to load again.
  NUQI_INLINE CoordinatesOf(const CoordinatesOf& other) { *this = other; }
  NUQI_INLINE CoordinatesOf& operator=(const CoordinatesOf& other) {
    for (int i = 0; i < parts; ++i) places_[i] = other.places_[i];
    return *this;
  }
  // Of less than a whole group, the first point stands for those behind the last one too: what
  // follows in memory may lie anywhere.
  NUQI_INLINE CoordinatesOf(const double* places, int64_t count, bool areInside) {
    for (int i = 0; i < parts; ++i) places_[i] = _mm256_loadu_pd(places + 4 * i);
    if (count < lanesOf<T>) {
      const __m256d first = _mm256_broadcast_sd(places), left = _mm256_set1_pd(count);
      for (int i = 0; i < parts; ++i) {
        const __m256d lanes = _mm256_setr_pd(4 * i, 4 * i + 1, 4 * i + 2, 4 * i + 3);
        places_[i] = lanes < left ? places_[i] : first;
      }
    }
    if (areInside) return;
    for (__m256d& places : places_) places = limited(places);
  }

  // Each of these gives whole pixels, whatever the rounding mode. Here fractions are cut off.
  NUQI_INLINE Integers<T> truncated() const {
    return pixels([](__m256d places) { return places; });
  }
  // The pixel at a point or before it.
  NUQI_INLINE Integers<T> floor() const {
    return pixels([](__m256d places) { return _mm256_floor_pd(places); });
  }
  // The same, but points on odd pixels lie at the end of the pixel before.
  NUQI_INLINE Integers<T> before() const {
    return pixels([](__m256d places) { return rounded(places - 0.5); });
  }
  // The nearest one; of two, the second.
  NUQI_INLINE Integers<T> nearest() const {
    return pixels([](__m256d places) {
      const __m256d nearest = rounded(places);
      return places - nearest == 0.5 ? nearest + 1 : nearest;
    });
  }

  // A bit for each point between two places or on one of them.
  NUQI_INLINE int bitsWithin(double lowest, double highest) const {
    int bits = 0;
    for (int i = 0; i < parts; ++i) {
      const __m256d above = _mm256_cmp_pd(places_[i], _mm256_set1_pd(lowest), _CMP_GE_OQ);
      const __m256d below = _mm256_cmp_pd(places_[i], _mm256_set1_pd(highest), _CMP_LE_OQ);
      bits |= _mm256_movemask_pd(_mm256_and_pd(above, below)) << (4 * i);
    }
    return bits;
  }

  NUQI_INLINE __m256 inFloats() const { return joined(places_[0], places_[1]); }

  // How far the points lie behind these pixels.
  NUQI_INLINE Reals<T> behind(Integers<T> pixels) const {
    if constexpr (parts == 1) {
      return places_[0] - toReals(pixels);
    } else {
      return joined(places_[0] - toReals(_mm256_castsi256_si128(pixels)),
                    places_[1] - toReals(_mm256_extracti128_si256(pixels, 1)));
    }
  }

  NUQI_INLINE CoordinatesOf operator+(double distance) const {
    CoordinatesOf result = *this;
    for (__m256d& places : result.places_) places += distance;
    return result;
  }

 private:
  static constexpr int parts = lanesOf<T> / 4;

  static NUQI_INLINE __m256d limited(__m256d places) {
    constexpr double farthest = 0x1p30;
    return _mm256_min_pd(
        _mm256_max_pd(places, _mm256_set1_pd(-farthest)), _mm256_set1_pd(farthest));
  }
  static NUQI_INLINE __m256d rounded(__m256d places) {
    return _mm256_round_pd(places, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC);
  }
  template <typename Whole>
  NUQI_INLINE Integers<T> pixels(Whole whole) const {
    if constexpr (parts == 1) {
      return toIntegers(whole(places_[0]));
    } else {
      return _mm256_set_m128i(toIntegers(whole(places_[1])), toIntegers(whole(places_[0])));
    }
  }
  static NUQI_INLINE __m256 joined(__m256d lower, __m256d upper) {
    return _mm256_set_m128(_mm256_cvtpd_ps(upper), _mm256_cvtpd_ps(lower));
  }

  __m256d places_[parts];
};

using Coordinates = CoordinatesOf<float>;

}  // namespace nuqi::warp
