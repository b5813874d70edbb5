// Turns results, one point per lane, into pixels of the destination: rounds, saturates and
// interleaves the channels. Only results whose bits are set in `written` are stored.
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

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

// One channel of the results, as elements of T. For integer types, values are rounded in the
// caller's rounding mode and saturated.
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
    __m128i packed = std::is_same_v<T, uint16_t> ? _mm_packus_epi32(lower, upper)
                                                 : _mm_packs_epi32(lower, upper);
    if (sizeof(T) == 1) packed = _mm_packus_epi16(packed, packed);
    std::memcpy(values, &packed, std::min(sizeof values, sizeof packed));
  }

  // Stores all lanes. (GCC 12 would copy floats in two halves, which stall until the whole register
  // has been written to `values`.)
  NUQI_INLINE void store(T* dst) const {
    if constexpr (std::is_floating_point_v<T>) {
      _mm256_storeu_si256(reinterpret_cast<__m256i*>(dst),
                          _mm256_load_si256(reinterpret_cast<const __m256i*>(values)));
    } else {
      copyBytes(dst, values, sizeof values);
    }
  }
};

// The same in a register, where integers still take 32 bits each.
template <typename T>
using Lanes = std::conditional_t<std::is_integral_v<T>, __m256i, Reals<T>>;
template <typename T>
NUQI_INLINE Lanes<T> toLanes(Reals<T> reals) {
  if constexpr (std::is_integral_v<T>) {
    return _mm256_cvtps_epi32(reals);
  } else {
    return reals;
  }
}
template <typename T>
NUQI_INLINE __m256i toLanes(__m256i integers) {
  return integers;
}

// Packs the 32-bit integers of two registers into 16 bits each, four from `a` and four from `b` in
// turn. Values of bytes aren't saturated to 8 bits yet.
template <typename T>
NUQI_INLINE __m256i packTo16Bits(__m256i a, __m256i b) {
  return std::is_same_v<T, uint16_t> ? _mm256_packus_epi32(a, b) : _mm256_packs_epi32(a, b);
}

// Results as interleaved pixels of four elements.
template <typename T>
struct Pixels {
  alignas(32) T elements[lanesOf<T>][4];

  // From registers with all channels of two pixels. pairAt(i) returns those of points i and i+4.
  template <typename PairAt>
  NUQI_INLINE explicit Pixels(PairAt pairAt) {
    if constexpr (std::is_same_v<T, float>) {
#pragma GCC unroll 4
      for (int i = 0; i < 4; ++i) _mm256_storeu2_m128(elements[i + 4], elements[i], pairAt(i));
    } else {
      const auto twoPairs = [&](int i) NUQI_INLINE_LAMBDA {
        return packTo16Bits<T>(_mm256_cvtps_epi32(pairAt(i)), _mm256_cvtps_epi32(pairAt(i + 1)));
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

  // From registers that hold one channel of all points.
  NUQI_INLINE Pixels(const Lanes<T>& a, const Lanes<T>& b, const Lanes<T>& c, const Lanes<T>& d) {
    auto* const pixels = reinterpret_cast<__m256i*>(elements);
    if constexpr (std::is_same_v<T, double>) {
      const auto store = [&](int i, __m256d ab, __m256d cd) NUQI_INLINE_LAMBDA {
        _mm256_storeu2_m128d(elements[i + 2], elements[i], ab);
        _mm256_storeu2_m128d(elements[i + 2] + 2, elements[i] + 2, cd);
      };
      store(0, _mm256_unpacklo_pd(a, b), _mm256_unpacklo_pd(c, d));
      store(1, _mm256_unpackhi_pd(a, b), _mm256_unpackhi_pd(c, d));
    } else if constexpr (std::is_same_v<T, float>) {
      const auto store = [&](int i, __m256 ab, __m256 cd) NUQI_INLINE_LAMBDA {
        _mm256_storeu2_m128(elements[i + 4], elements[i], _mm256_shuffle_ps(ab, cd, 0x44));
        _mm256_storeu2_m128(elements[i + 5], elements[i + 1], _mm256_shuffle_ps(ab, cd, 0xEE));
      };
      store(0, _mm256_unpacklo_ps(a, b), _mm256_unpacklo_ps(c, d));
      store(2, _mm256_unpackhi_ps(a, b), _mm256_unpackhi_ps(c, d));
    } else if constexpr (sizeof(T) == 2) {
      const __m256i ac = packTo16Bits<T>(a, c), bd = packTo16Bits<T>(b, d);
      const __m256i ab = _mm256_unpacklo_epi16(ac, bd), cd = _mm256_unpackhi_epi16(ac, bd);
      const __m256i first = _mm256_unpacklo_epi32(ab, cd), second = _mm256_unpackhi_epi32(ab, cd);
      _mm256_store_si256(pixels, _mm256_permute2x128_si256(first, second, 0x20));
      _mm256_store_si256(pixels + 1, _mm256_permute2x128_si256(first, second, 0x31));
    } else {
      const __m256i channels = _mm256_packus_epi16(packTo16Bits<T>(a, b), packTo16Bits<T>(c, d));
      const __m256i byPixel = _mm256_broadcastsi128_si256(
          _mm_setr_epi8(0, 4, 8, 12, 1, 5, 9, 13, 2, 6, 10, 14, 3, 7, 11, 15));
      _mm256_store_si256(pixels, _mm256_shuffle_epi8(channels, byPixel));
    }
  }
};

// Copies the first three or all four elements of a pixel. (With intrinsics, because GCC 12 copies
// 16 bytes through general-purpose registers.)
template <typename T>
NUQI_INLINE void copyPixel(const T (&pixel)[4], T* dst, bool isWhole) {
  const auto copyHalf = [&](int first) NUQI_INLINE_LAMBDA {
    _mm_storeu_si128(reinterpret_cast<__m128i*>(dst + first),
                     _mm_load_si128(reinterpret_cast<const __m128i*>(pixel + first)));
  };
  if (sizeof(T) == 8) {
    copyHalf(0);
    isWhole ? copyHalf(2) : storeElement(dst + 2, pixel[2]);
  } else if (sizeof(T) == 4 && isWhole) {
    copyHalf(0);
  } else {
    copyBytes(dst, pixel, (isWhole ? 4 : 3) * sizeof(T));
  }
}

template <typename T, Layout layout>
NUQI_INLINE void storePixels(T* dst, int written, const Pixels<T>& pixels) {
  if constexpr (sizeof(T) <= 2 && layout != Layout::AC4) {
    if (written == allLanes<T>) {
      auto* const to = reinterpret_cast<char*>(dst);
      const auto* const registers = reinterpret_cast<const __m256i*>(pixels.elements);
      constexpr int count = sizeof(T);
      for (int i = 0; i < count; ++i) {
        const __m256i four = _mm256_load_si256(registers + i);
        if (layout == Layout::C4) {
          _mm256_storeu_si256(reinterpret_cast<__m256i*>(to + 32 * i), four);
          continue;
        }
        // Without the fourth elements, each 128-bit half holds 12 bytes. The next store overwrites
        // the four bytes after them.
        const __m128i indices =
            sizeof(T) == 1 ? _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1)
                           : _mm_setr_epi8(0, 1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 13, -1, -1, -1, -1);
        const __m256i packed = _mm256_shuffle_epi8(four, _mm256_broadcastsi128_si256(indices));
        const __m128i last = _mm256_extracti128_si256(packed, 1);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(to + 24 * i), _mm256_castsi256_si128(packed));
        if (i + 1 < count) {
          _mm_storeu_si128(reinterpret_cast<__m128i*>(to + 24 * i + 12), last);
        } else {
          _mm_storeu_si64(to + 24 * i + 12, last);
          _mm_storeu_si32(to + 24 * i + 20, _mm_srli_si128(last, 8));
        }
      }
      return;
    }
  }
  forEachWritten<T>(written, [&](int i) NUQI_INLINE_LAMBDA {
    // Copying all four elements of a C3 pixel is fine if the next pixel overwrites the fourth.
    const bool isWhole = layout == Layout::C4 ||
                         (layout == Layout::C3 && written == allLanes<T> && i + 1 < lanesOf<T>);
    copyPixel(pixels.elements[i], dst + i * elementsOf(layout), isWhole);
  });
}

// Stores a single element. For integer types, the value is rounded in the caller's rounding mode
// and saturated: in other modes than round to nearest, sums can slightly exceed the range. NaN
// becomes the lowest integer.
template <typename T, typename Real>
NUQI_INLINE void storeRounded(T* dst, Real value) {
  if constexpr (std::is_integral_v<T>) {
    constexpr Real lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
    storeElement(dst, static_cast<T>(std::lrint(std::min(std::max(lowest, value), highest))));
  } else {
    storeElement(dst, static_cast<T>(value));
  }
}

// Stores the channels that the layout processes. channel(c) computes channel c for all points.
template <typename T, Layout layout, typename Channel>
NUQI_INLINE void storePixels(T* dst, int written, Channel channel) {
  if constexpr (layout == Layout::C1) {
    const Elements<T> results = channel(0);
    if (written == allLanes<T>) {
      results.store(dst);
    } else {
      forEachWritten<T>(written, [&](int i) { storeElement(dst + i, results.values[i]); });
    }
  } else {
    const Lanes<T> a = toLanes<T>(channel(0)), b = toLanes<T>(channel(1)),
                   c = toLanes<T>(channel(2));
    storePixels<T, layout>(
        dst, written, Pixels<T>(a, b, c, layout == Layout::C4 ? toLanes<T>(channel(3)) : c));
  }
}

}  // namespace nuqi::warp
