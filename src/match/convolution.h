// What the ways to convolve images have in common. Each result is the sum of the products of the
// kernel's pixels, or taps, with the image's pixels up to the result's place.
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
  // The full convolution has a result wherever the kernel touches the image, beyond which there are
  // zeros. The valid one is the part of it where the whole kernel lies in the image.
  bool isFull;
  int32_t divisor = 1;  // of integers

  // Where the results begin in the full convolution.
  NuqPointL first() const {
    return isFull ? NuqPointL{0, 0} : NuqPointL{kernelSize.width - 1, kernelSize.height - 1};
  }
};

// By direct sums.
void ownConvolve_32f(const Convolution<float>& convolution, int channels);
void ownConvolve_8u(const Convolution<uint8_t>& convolution, int channels, bool isSmallResult);
void ownConvolve_16s(const Convolution<int16_t>& convolution, int channels);

// The valid convolution of one channel with a large kernel, for few results.
void ownConvolveSmallResult_16s(const Convolution<int16_t>& convolution);

// The sums themselves, of one channel and one row of results. There is no destination.
void ownSumProducts_8u(const Convolution<uint8_t>& convolution, int32_t* sums);

// ---- Results of integers -----------------------------------------------------------------------

// How sums become results.
struct Rounding {
  enum Mode {
    AsCaller,  // has set the processor
    ToNearest,
    HalvesUp
  };

  float scale;
  Mode mode = AsCaller;
  int shift = 0;  // of whole sums, with halves to even, in place of the scale

  // Results far beyond the type's range must not wrap around when they are converted, and those
  // below that of an int would raise an exception.
  template <typename T>
  NUQI_INLINE __m256i toResults(__m256 sums) const {
    constexpr float largest = std::numeric_limits<T>::max();
    const __m256 scaled = _mm256_max_ps(
        _mm256_min_ps(_mm256_mul_ps(sums, _mm256_set1_ps(scale)), _mm256_set1_ps(largest)),
        _mm256_set1_ps(-0x1p31f));
    switch (mode) {
      case ToNearest:
        return _mm256_cvtps_epi32(_mm256_round_ps(scaled, _MM_FROUND_TO_NEAREST_INT));
      case HalvesUp:
        return _mm256_cvttps_epi32(_mm256_add_ps(scaled, _mm256_set1_ps(0.5f)));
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
