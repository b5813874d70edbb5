// Convolutions by direct summation: each result is the sum of the products of the kernel's pixels,
// or taps, with the image's pixels up to the result's place.
#pragma once

#include <algorithm>
#include <cstring>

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

void ownConvolve_32f(const Convolution<float>& convolution, int channels);
void ownConvolve_8u(const Convolution<uint8_t>& convolution, int channels, bool isSmallResult);
void ownConvolve_16s(const Convolution<int16_t>& convolution, int channels);

// The valid convolution of one channel with a large kernel, for few results.
void ownConvolveSmallResult_16s(const Convolution<int16_t>& convolution);

// The sums themselves, of one channel and one row of results. There is no destination.
void ownSumProducts_8u(const Convolution<uint8_t>& convolution, int32_t* sums);

// ---- Results of integers ------------------------------------------------------------------------

// How sums become results.
struct Finish {
  float scale;
  int shift = 0;  // of whole sums, with halves to even, in place of the scale
  bool roundsHalvesUp = false;

  // Results far beyond the type's range must not wrap around when they are converted.
  template <typename T>
  NUQI_INLINE __m256i operator()(__m256 sums) const {
    constexpr float largest = std::numeric_limits<T>::max();
    const __m256 scaled =
        _mm256_min_ps(_mm256_mul_ps(sums, _mm256_set1_ps(scale)), _mm256_set1_ps(largest));
    return roundsHalvesUp ? _mm256_cvttps_epi32(_mm256_add_ps(scaled, _mm256_set1_ps(0.5f)))
                          : _mm256_cvtps_epi32(scaled);
  }
  NUQI_INLINE __m256i shifted(__m256i sums) const {
    const __m128i count = _mm_cvtsi32_si128(shift);
    const __m256i one = _mm256_set1_epi32(1);
    const __m256i half = _mm256_set1_epi32((1 << (shift - 1)) - 1);
    const __m256i isOdd = _mm256_and_si256(_mm256_srl_epi32(sums, count), one);
    return _mm256_srl_epi32(_mm256_add_epi32(sums, _mm256_add_epi32(half, isOdd)), count);
  }
};

// Eight results, of which more may be stored than the strip has.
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

// ---- Rows of results ---------------------------------------------------------------------------

// Results are computed in strips of one row, of which the sums fit into the first cache.
struct Strip {
  static constexpr int mostRegisters = 60, mostSums = mostRegisters * 8;

  int64_t x, y;  // in the full convolution, and in elements along the row
  int64_t dstX, dstY;
  int64_t count;

  int registers() const { return static_cast<int>((count + 7) / 8); }
};

template <int channels, typename T, typename Compute>
void forEachStrip(const Convolution<T>& convolution, Compute compute) {
  const int64_t count = convolution.dstSize.width * channels;
  const NuqPointL first = convolution.first();
  for (int64_t y = 0; y < convolution.dstSize.height; ++y) {
    for (int64_t x = 0; x < count; x += Strip::mostSums) {
      compute(Strip{first.x * channels + x, first.y + y, x, y,
                    std::min<int64_t>(count - x, Strip::mostSums)});
    }
  }
}

// The image's rows that contribute to a row of the full convolution.
struct RowSpan {
  int64_t first, last;
};
template <typename T>
RowSpan contributingRows(const Convolution<T>& convolution, int64_t y) {
  return {std::max<int64_t>(y - convolution.kernelSize.height + 1, 0),
          std::min(y, convolution.imageSize.height - 1)};
}

// Elements of a row from first to before end, with zeros for those beyond its ends.
template <typename T, size_t most>
const T* withZeros(const T* row, int64_t length, int64_t first, int64_t end, T (&copy)[most]) {
  if (first >= 0 && end <= length) return row + first;
  const int64_t from = std::clamp<int64_t>(-first, 0, end - first);
  const int64_t to = std::clamp<int64_t>(length - first, from, end - first);
  std::memset(copy, 0, from * sizeof(T));
  std::memcpy(copy + from, row + first + from, (to - from) * sizeof(T));
  std::memset(copy + to, 0, (end - first - to) * sizeof(T));
  return copy;
}

// Registers of 32-bit lanes meet the channels of a pixel in this many phases.
template <int channels>
constexpr int phasesOf = channels == 3 ? 3 : 1;

// The four lanes of a pixel in all lanes of the phases.
template <int channels>
NUQI_INLINE void repeatPixel(__m128i pixel, __m256i (&phases)[phasesOf<channels>]) {
  const __m256i twice = _mm256_broadcastsi128_si256(pixel);
  if constexpr (channels == 1) {
    phases[0] = _mm256_broadcastd_epi32(pixel);
  } else if constexpr (channels == 4) {
    phases[0] = twice;
  } else {
    phases[0] = _mm256_permutevar8x32_epi32(twice, _mm256_setr_epi32(0, 1, 2, 0, 1, 2, 0, 1));
    phases[1] = _mm256_permutevar8x32_epi32(twice, _mm256_setr_epi32(2, 0, 1, 2, 0, 1, 2, 0));
    phases[2] = _mm256_permutevar8x32_epi32(twice, _mm256_setr_epi32(1, 2, 0, 1, 2, 0, 1, 2));
  }
}

}  // namespace nuqi
