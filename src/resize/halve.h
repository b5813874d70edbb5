// Reduces images to half their width and height.
#pragma once

#include <array>

#include "core/image.h"
#include "core/register.h"

namespace nuqi::resize {

// ---- Integers of 8 and 16 bits -----------------------------------------------------------------

enum class Halfway {
  ToEven,
  Up
};

// Shuffles 16 bytes so that horizontal neighbours lie side by side, to be added into one lane.
template <int bytes, int channels>
constexpr auto neighbourPairs = [] {
  std::array<uint8_t, 16> places{};
  for (int i = 0; i < 16; ++i) {
    const int result = i / (2 * bytes), isSecond = i / bytes % 2;
    const int pixel = result / channels * 2 + isSecond;
    places[i] = static_cast<uint8_t>((pixel * channels + result % channels) * bytes + i % bytes);
  }
  return places;
}();

// Each result is the mean of 2 x 2 pixels, rounded to nearest. `size` is that of the destination.
template <int channels, Halfway halfway = Halfway::ToEven, typename T>
void halveImage(Image<const T> src, Image<T> dst, const Region& size) {
  constexpr int bytes = sizeof(T);
  static_assert(bytes <= 2);
  using Sum = Wide<std::make_signed_t<T>>;
  const auto mean = [](auto sum) NUQI_INLINE_LAMBDA {
    const auto one = decltype(sum)::repeat(1);
    return shiftRight(sum + one + (halfway == Halfway::Up ? one : shiftRight(sum, 2) & one), 2);
  };
  const __m256i places = _mm256_broadcastsi128_si256(
      _mm_loadu_si128(reinterpret_cast<const __m128i*>(&neighbourPairs<bytes, channels>)));
  // Unsigned 16-bit elements are moved into the signed range, since the multiplication is signed.
  const __m256i sign = _mm256_set1_epi16(std::is_signed_v<T> ? 0 : -0x8000);

  // With three channels, only three quarters of the results in each half of a register are valid.
  // The next store overwrites the others.
  constexpr int lanes = 8 / bytes, inHalf = channels == 3 ? lanes * 3 / 4 : lanes;
  const int64_t count = size.width * channels;
  for (int64_t y = 0; y < size.height; ++y) {
    const T *const upper = src.row(2 * y), *const lower = src.row(2 * y + 1);
    T* const results = dst.row(y);
    int64_t i = 0;
    for (; i + inHalf + lanes <= count; i += 2 * inHalf) {
      const auto sums = [&](const T* row) NUQI_INLINE_LAMBDA {
        const auto* const first = reinterpret_cast<const __m128i_u*>(row + 2 * i);
        const auto* const second = reinterpret_cast<const __m128i_u*>(row + 2 * (i + inHalf));
        const __m256i elements = _mm256_shuffle_epi8(_mm256_loadu2_m128i(second, first), places);
        if constexpr (bytes == 1) {
          return Register<Sum>{_mm256_maddubs_epi16(elements, _mm256_set1_epi8(1))};
        } else {
          return Register<Sum>{
              _mm256_madd_epi16(_mm256_xor_si256(elements, sign), _mm256_set1_epi16(1))};
        }
      };
      const __m256i means = mean(sums(upper) + sums(lower)).bits;
      const __m128i low = _mm256_castsi256_si128(means), high = _mm256_extracti128_si256(means, 1);
      const __m128i narrow =
          bytes == 1 ? _mm_packus_epi16(low, high)
                     : _mm_xor_si128(_mm_packs_epi32(low, high), _mm256_castsi256_si128(sign));
      _mm_storeu_si64(results + i, narrow);
      _mm_storeu_si64(results + i + inHalf, _mm_unpackhi_epi64(narrow, narrow));
    }
    for (; i < count; ++i) {
      const int64_t first = 2 * i - i % channels, second = first + channels;
      const int sum = loadElement(upper + first) + loadElement(upper + second) +
                      loadElement(lower + first) + loadElement(lower + second);
      storeElement(results + i,
                   static_cast<T>((sum + 1 + (halfway == Halfway::Up ? 1 : (sum >> 2) & 1)) >> 2));
    }
  }
}

// ---- Floats ------------------------------------------------------------------------------------

// The pixels at even positions of a row, and their right neighbours. With a single channel, these
// are eight of each, in an order that storeHalved corrects; with several, two of each, in four
// lanes per pixel.
template <int channels>
struct Neighbours {
  __m256 even, odd;

  explicit NUQI_INLINE Neighbours(const float* row) {
    if constexpr (channels == 1) {
      const __m256 lower = _mm256_loadu_ps(row), upper = _mm256_loadu_ps(row + 8);
      even = _mm256_shuffle_ps(lower, upper, 0x88), odd = _mm256_shuffle_ps(lower, upper, 0xDD);
    } else {
      even = _mm256_loadu2_m128(row + 2 * channels, row);
      odd = _mm256_loadu2_m128(row + 3 * channels, row + channels);
    }
  }
};
template <int channels>
NUQI_INLINE void storeHalved(float* results, __m256 values) {
  if constexpr (channels == 1) {
    const __m256d inOrder = _mm256_permute4x64_pd(_mm256_castps_pd(values), 0xD8);
    _mm256_storeu_ps(results, _mm256_castpd_ps(inOrder));
  } else {
    _mm256_storeu2_m128(results + channels, results, values);
  }
}

// Mean::of(a, b, c, d) computes a result from two neighbours and the two below them. Mean::ofTail
// does the same for the elements of a row that are left over from groups of four.
template <int channels, typename Mean>
void halveFloats(Image<const float> src, Image<float> dst, const Region& size) {
  constexpr int step = channels == 3 ? 6 : 8;
  // With three channels, a pair reads and writes one element beyond its end.
  constexpr int touched = channels == 3 ? step + 1 : step;
  const int64_t count = size.width * channels, inFours = count & -4;
  for (int64_t y = 0; y < size.height; ++y) {
    const float *const upper = src.row(2 * y), *const lower = src.row(2 * y + 1);
    float* const results = dst.row(y);
    int64_t i = 0;
    for (; i + touched <= inFours; i += step) {
      const Neighbours<channels> above(upper + 2 * i), below(lower + 2 * i);
      storeHalved<channels>(results + i, Mean::of(above.even, above.odd, below.even, below.odd));
    }
    for (; i < count; ++i) {
      const int64_t first = 2 * i - i % channels, second = first + channels;
      const float a = loadElement(upper + first), b = loadElement(upper + second);
      const float c = loadElement(lower + first), d = loadElement(lower + second);
      storeElement(results + i, i < inFours ? Mean::of(a, b, c, d) : Mean::ofTail(a, b, c, d));
    }
  }
}

}  // namespace nuqi::resize
