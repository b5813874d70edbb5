// What all ways to convolve images have in common. The taps are the pixels of the kernel. Each
// result is the sum of all taps times image pixels: the first tap meets the pixel at the result's
// position, and further taps meet the pixels to the left of it and above.
#pragma once

#include <limits>

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

template <typename T>
struct Convolution {
  Image<const T> image, kernel;
  Image<T> dst;
  Region imageSize, kernelSize, dstSize;
  // The full convolution has a result wherever the kernel overlaps the image, which is surrounded
  // by zeros. The valid convolution only has those for which the whole kernel lies inside the
  // image.
  bool isFull;
  int32_t divisor = 1;  // for integers

  // Where the results begin within the full convolution.
  NuqPointL first() const {
    return isFull ? NuqPointL{0, 0} : NuqPointL{kernelSize.width - 1, kernelSize.height - 1};
  }
};

// Direct convolution, without Fourier transforms.
void convolve32f(const Convolution<float>& convolution, int channels);
void convolve8u(const Convolution<uint8_t>& convolution, int channels, bool isSmallResult);
void convolve16s(const Convolution<int16_t>& convolution, int channels);

// For valid convolutions of one channel with a large kernel and few results.
void convolveSmallResult16s(const Convolution<int16_t>& convolution);

// Only computes the sums, for one channel and one row of results. The destination is not used.
void sumProducts8u(const Convolution<uint8_t>& convolution, int32_t* sums);

// ---- Results of integers -----------------------------------------------------------------------

// How sums of integers are converted to results.
struct Rounding {
  enum Mode {
    AsCaller,  // the rounding mode of the calling thread
    ToNearest,
    HalvesUp
  };

  float scale;
  Mode mode = AsCaller;
  int shift = 0;  // if not 0: divides by 2^shift instead, and rounds half to even

  // Results far beyond the type's range must not wrap around when they are converted. Those below
  // the range of an int would raise a floating-point exception.
  template <typename T>
  NUQI_INLINE __m256i toResults(__m256 sums) const {
    constexpr float largest = std::numeric_limits<T>::max();
    const __m256 scaled =
        _mm256_max_ps(_mm256_min_ps(sums * _mm256_set1_ps(scale), _mm256_set1_ps(largest)),
                      _mm256_set1_ps(-0x1p31f));
    switch (mode) {
      case ToNearest:
        return _mm256_cvtps_epi32(_mm256_round_ps(scaled, _MM_FROUND_TO_NEAREST_INT));
      case HalvesUp:
        return _mm256_cvttps_epi32(scaled + _mm256_set1_ps(0.5f));
      default:
        return _mm256_cvtps_epi32(scaled);
    }
  }
  NUQI_INLINE __m256i shifted(__m256i sums) const {
    const __m128i count = _mm_cvtsi32_si128(shift);
    const __m256i one = _mm256_set1_epi32(1);
    const __m256i half = _mm256_set1_epi32((1 << (shift - 1)) - 1);
    const __m256i isOdd = _mm256_and_si256(_mm256_srl_epi32(sums, count), one);
    return _mm256_srl_epi32(_mm256_add_epi32(sums, _mm256_add_epi32(half, isOdd)), count);
  }
};

NUQI_INLINE void storeSaturated(int16_t* dst, __m256i results) {
  _mm_storeu_si128(
      reinterpret_cast<__m128i*>(dst),
      _mm_packs_epi32(_mm256_castsi256_si128(results), _mm256_extracti128_si256(results, 1)));
}
NUQI_INLINE void storeSaturated(uint8_t* dst, __m256i results) {
  const __m128i words =
      _mm_packs_epi32(_mm256_castsi256_si128(results), _mm256_extracti128_si256(results, 1));
  _mm_storel_epi64(reinterpret_cast<__m128i*>(dst), _mm_packus_epi16(words, words));
}

}  // namespace nuqi
