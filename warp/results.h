// Results side by side become pixels of the destination: rounded, saturated, and their channels
// brought together. Only those whose bits are set are written.
#pragma once

#include <algorithm>
#include <bit>
#include <cstring>

#include "warp/lanes.h"

namespace nuqi::warp {

// Calls write(i) for each result whose bit is set.
template <typename T, typename Write>
NUQI_INLINE void forEachWritten(int written, Write write) {
  if (written == allLanes<T>) {
#pragma GCC unroll 8
    for (int i = 0; i < lanesOf<T>; ++i) write(i);
  } else {
    for (; written != 0; written &= written - 1) write(std::countr_zero(unsigned(written)));
  }
}

// What a channel comes to for each point, as elements of T. Reals are rounded in the caller's
// rounding mode, integers saturated.
template <typename T>
struct Elements {
  alignas(32) T values[lanesOf<T>];

  NUQI_INLINE Elements(Reals<T> reals) {
    if constexpr (std::is_floating_point_v<T>) {
      std::memcpy(values, &reals, sizeof reals);
    } else {
      *this = _mm256_cvtps_epi32(reals);
    }
  }
  NUQI_INLINE Elements(__m256i integers) {
    const __m128i lower = _mm256_castsi256_si128(integers);
    const __m128i upper = _mm256_extracti128_si256(integers, 1);
    __m128i narrow = std::is_same_v<T, uint16_t> ? _mm_packus_epi32(lower, upper)
                                                 : _mm_packs_epi32(lower, upper);
    if (sizeof(T) == 1) narrow = _mm_packus_epi16(narrow, narrow);
    std::memcpy(values, &narrow, std::min(sizeof values, sizeof narrow));
  }
};

// The lower or the upper halves of two registers, units of so many bytes in turn.
template <int bytes, bool isUpper>
NUQI_INLINE __m128i interleave(__m128i a, __m128i b) {
  if constexpr (bytes == 1) return isUpper ? _mm_unpackhi_epi8(a, b) : _mm_unpacklo_epi8(a, b);
  if constexpr (bytes == 2) return isUpper ? _mm_unpackhi_epi16(a, b) : _mm_unpacklo_epi16(a, b);
  if constexpr (bytes == 4) return isUpper ? _mm_unpackhi_epi32(a, b) : _mm_unpacklo_epi32(a, b);
  if constexpr (bytes == 8) return isUpper ? _mm_unpackhi_epi64(a, b) : _mm_unpacklo_epi64(a, b);
  if constexpr (bytes == 16) return isUpper ? b : a;
}

// Results as pixels of four elements.
template <typename T>
struct Pixels {
  alignas(32) T elements[lanesOf<T>][4];

  // From all channels of two pixels at a time: pairAt(i) gives those of the points i and i + 4.
  template <typename PairAt>
  NUQI_INLINE explicit Pixels(PairAt pairAt) {
    if constexpr (std::is_same_v<T, float>) {
#pragma GCC unroll 4
      for (int i = 0; i < 4; ++i) _mm256_storeu2_m128(elements[i + 4], elements[i], pairAt(i));
    } else {
      const auto twoPairs = [&](int i) NUQI_INLINE_LAMBDA {
        const __m256i a = _mm256_cvtps_epi32(pairAt(i)), b = _mm256_cvtps_epi32(pairAt(i + 1));
        return std::is_same_v<T, uint16_t> ? _mm256_packus_epi32(a, b) : _mm256_packs_epi32(a, b);
      };
      const __m256i first = twoPairs(0), second = twoPairs(2);
      auto* const pixels = reinterpret_cast<__m256i*>(elements);
      if constexpr (sizeof(T) == 1) {
        _mm256_store_si256(pixels, _mm256_packus_epi16(first, second));
      } else {
        _mm256_store_si256(pixels, _mm256_permute2x128_si256(first, second, 0x20));
        _mm256_store_si256(pixels + 1, _mm256_permute2x128_si256(first, second, 0x31));
      }
    }
  }

  NUQI_INLINE Pixels(const Elements<T>& a, const Elements<T>& b, const Elements<T>& c,
                     const Elements<T>& d) {
    constexpr int size = sizeof(T), perRegister = 16 / size;
#pragma GCC unroll 2
    for (int i = 0; i < lanesOf<T>; i += perRegister) {
      const auto load = [i](const Elements<T>& channel) NUQI_INLINE_LAMBDA {
        return size == 1 ? _mm_loadu_si64(channel.values)
                         : _mm_loadu_si128(reinterpret_cast<const __m128i*>(channel.values + i));
      };
      const auto half = [&]<bool isUpper>(std::bool_constant<isUpper>) NUQI_INLINE_LAMBDA {
        const __m128i ab = interleave<size, isUpper>(load(a), load(b));
        const __m128i cd = interleave<size, isUpper>(load(c), load(d));
        auto* const pixels =
            reinterpret_cast<__m128i*>(elements[i + (isUpper ? perRegister / 2 : 0)]);
        _mm_store_si128(pixels, interleave<2 * size, false>(ab, cd));
        _mm_store_si128(pixels + 1, interleave<2 * size, true>(ab, cd));
      };
      half(std::false_type());
      if constexpr (size > 1) half(std::true_type());
    }
  }
};

template <typename T, Layout layout>
NUQI_INLINE void storePixels(T* dst, int written, const Pixels<T>& pixels) {
  if constexpr (layout == Layout::C3 && sizeof(T) == 1) {
    if (written == allLanes<T>) {
      const __m256i withoutFourths = _mm256_broadcastsi128_si256(
          _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1));
      const __m256i packed = _mm256_shuffle_epi8(
          _mm256_load_si256(reinterpret_cast<const __m256i*>(pixels.elements)), withoutFourths);
      const __m128i last = _mm256_extracti128_si256(packed, 1);
      _mm_storeu_si128(reinterpret_cast<__m128i*>(dst), _mm256_castsi256_si128(packed));
      _mm_storeu_si64(dst + 12, last);
      _mm_storeu_si32(dst + 20, _mm_srli_si128(last, 8));
      return;
    }
  }
  forEachWritten<T>(written, [&](int i) NUQI_INLINE_LAMBDA {
    // The fourth element lies where the next pixel is written.
    const bool isWhole = layout == Layout::C4 ||
                         (layout == Layout::C3 && written == allLanes<T> && i + 1 < lanesOf<T>);
    std::memcpy(dst + i * elementsOf(layout), pixels.elements[i], (isWhole ? 4 : 3) * sizeof(T));
  });
}

// Writes the channels that a layout processes; channel(c) computes one of them for all points.
template <typename T, Layout layout, typename Channel>
NUQI_INLINE void storePixels(T* dst, int written, Channel channel) {
  if constexpr (layout == Layout::C1) {
    const Elements<T> results = channel(0);
    if (written == allLanes<T>) {
      std::memcpy(dst, results.values, sizeof results.values);
    } else {
      forEachWritten<T>(written, [&](int i) { storeElement(dst + i, results.values[i]); });
    }
  } else {
    const Elements<T> a = channel(0), b = channel(1), c = channel(2);
    storePixels<T, layout>(dst, written,
                           Pixels<T>(a, b, c, layout == Layout::C4 ? Elements<T>(channel(3)) : c));
  }
}

}  // namespace nuqi::warp
