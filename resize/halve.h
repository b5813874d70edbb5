// Images of 16-bit integers at half their width and height.
#pragma once

#include "core/image.h"
#include "core/register.h"

namespace nuqi::resize {

// Each result is the mean of 2 x 2 pixels, rounded to the nearest, halves to even. The size is that
// of the destination.
template <int channels, typename T>
void halveImage(Image<const T> src, Image<T> dst, const Region& size) {
  static_assert(sizeof(T) == 2);
  const auto mean = [](auto sum) NUQI_INLINE_LAMBDA {
    const auto one = decltype(sum)::repeat(1);
    return shiftRight(sum + one + (shiftRight(sum, 2) & one), 2);
  };
  // Puts the two elements side by side that are added in a lane.
  const auto pair = [](int result) {
    const int first = channels == 1 ? 4 * result : 2 * (result % channels);
    return (0x100 | first * 0x101) | (0x100 | (first + 2 * channels) * 0x101) << 16;
  };
  const __m256i pairs =
      _mm256_broadcastsi128_si256(_mm_setr_epi32(pair(0), pair(1), pair(2), pair(3)));
  // Unsigned elements are moved into the range of signed ones.
  const __m256i sign = _mm256_set1_epi16(std::is_signed_v<T> ? 0 : -0x8000);

  // Three channels fill three lanes of four, and reach one element into the next pixel.
  constexpr int inHalf = channels == 3 ? 3 : 4, beyond = channels == 3 ? 1 : 0;
  const int64_t count = size.width * channels;
  for (int64_t y = 0; y < size.height; ++y) {
    const T *const upper = src.row(2 * y), *const lower = src.row(2 * y + 1);
    T* const results = dst.row(y);
    int64_t i = 0;
    for (; i + 2 * inHalf + beyond <= count; i += 2 * inHalf) {
      const auto sums = [&](const T* row) NUQI_INLINE_LAMBDA {
        const auto* const first = reinterpret_cast<const __m128i_u*>(row + 2 * i);
        const auto* const second = reinterpret_cast<const __m128i_u*>(row + 2 * (i + inHalf));
        const __m256i elements = _mm256_shuffle_epi8(_mm256_loadu2_m128i(second, first), pairs);
        return Register<int32_t>{
            _mm256_madd_epi16(_mm256_xor_si256(elements, sign), _mm256_set1_epi16(1))};
      };
      const __m256i means = mean(sums(upper) + sums(lower)).bits;
      const __m128i narrow = _mm_xor_si128(
          _mm_packs_epi32(_mm256_castsi256_si128(means), _mm256_extracti128_si256(means, 1)),
          _mm256_castsi256_si128(sign));
      _mm_storeu_si64(results + i, narrow);
      _mm_storeu_si64(results + i + inHalf, _mm_unpackhi_epi64(narrow, narrow));
    }
    for (; i < count; ++i) {
      const int64_t first = 2 * i - i % channels, second = first + channels;
      const int sum = loadElement(upper + first) + loadElement(upper + second) +
                      loadElement(lower + first) + loadElement(lower + second);
      storeElement(results + i, static_cast<T>((sum + 1 + ((sum >> 2) & 1)) >> 2));
    }
  }
}

}  // namespace nuqi::resize
