// Eight coordinates of source points in doubles, as pixels and fractions of a pixel.
//
// Points may lie anywhere, be infinite or no numbers at all. They are limited so that the pixels
// beside them can still be counted; one that is no number lies far to the left or above.
#pragma once

#include "core/register.h"

namespace nuqi::warp {

class Coordinates {
 public:
  NUQI_INLINE explicit Coordinates(const double* places)
      : lower_(limited(_mm256_loadu_pd(places))), upper_(limited(_mm256_loadu_pd(places + 4))) {}

  // Whole pixels, whatever the rounding mode: fractions cut off,
  NUQI_INLINE __m256i truncated() const {
    return pixels([](__m256d places) { return places; });
  }
  // the pixel at a point or before it,
  NUQI_INLINE __m256i floor() const {
    return pixels([](__m256d places) { return _mm256_floor_pd(places); });
  }
  // the same, but points on odd pixels lie at the end of the pixel before,
  NUQI_INLINE __m256i before() const {
    return pixels([](__m256d places) { return rounded(places - 0.5); });
  }
  // and the nearest one, the second of two.
  NUQI_INLINE __m256i nearest() const {
    return pixels([](__m256d places) {
      const __m256d nearest = rounded(places);
      return places - nearest == 0.5 ? nearest + 1 : nearest;
    });
  }

  NUQI_INLINE __m256 inFloats() const { return joined(lower_, upper_); }

  // How far the points lie behind these pixels.
  NUQI_INLINE __m256 behind(__m256i pixels) const {
    return joined(lower_ - _mm256_cvtepi32_pd(_mm256_castsi256_si128(pixels)),
                  upper_ - _mm256_cvtepi32_pd(_mm256_extracti128_si256(pixels, 1)));
  }

  NUQI_INLINE Coordinates operator+(double distance) const {
    return {lower_ + distance, upper_ + distance};
  }

 private:
  NUQI_INLINE Coordinates(__m256d lower, __m256d upper) : lower_(lower), upper_(upper) {}

  static NUQI_INLINE __m256d limited(__m256d places) {
    constexpr double farthest = 0x1p30;
    return _mm256_min_pd(_mm256_max_pd(places, _mm256_set1_pd(-farthest)),
                         _mm256_set1_pd(farthest));
  }
  static NUQI_INLINE __m256d rounded(__m256d places) {
    return _mm256_round_pd(places, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC);
  }
  template <typename Whole>
  NUQI_INLINE __m256i pixels(Whole whole) const {
    return _mm256_set_m128i(_mm256_cvttpd_epi32(whole(upper_)), _mm256_cvttpd_epi32(whole(lower_)));
  }
  static NUQI_INLINE __m256 joined(__m256d lower, __m256d upper) {
    return _mm256_set_m128(_mm256_cvtpd_ps(upper), _mm256_cvtpd_ps(lower));
  }

  __m256d lower_, upper_;
};

}  // namespace nuqi::warp
