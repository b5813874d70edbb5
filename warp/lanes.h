// Source points side by side, and the pixels around them: eight points as floats, or four as
// doubles for images of doubles.
//
// A sampler finds the block of pixels that each point needs, loads it row by row for all points at
// once, and computes one channel after the other. Nothing outside the blocks is read.
#pragma once

#include <algorithm>
#include <array>
#include <type_traits>

#include "core/image.h"
#include "core/register.h"

namespace nuqi::warp {

// What images of T are computed with, the coordinates of their points too.
template <typename T>
using RealOf = std::conditional_t<std::is_same_v<T, double>, double, float>;
template <typename T>
constexpr int lanesOf = 32 / sizeof(RealOf<T>);
template <typename T>
constexpr int allLanes = (1 << lanesOf<T>)-1;

template <typename T>
using Reals = std::conditional_t<std::is_same_v<T, double>, __m256d, __m256>;
// Columns and rows.
template <typename T>
using Integers = std::conditional_t<std::is_same_v<T, double>, __m128i, __m256i>;

// Fractions are cut off.
NUQI_INLINE __m256i toIntegers(__m256 reals) {
  return _mm256_cvttps_epi32(reals);
}
NUQI_INLINE __m128i toIntegers(__m256d reals) {
  return _mm256_cvttpd_epi32(reals);
}
NUQI_INLINE __m256 toReals(__m256i integers) {
  return _mm256_cvtepi32_ps(integers);
}
NUQI_INLINE __m256d toReals(__m128i integers) {
  return _mm256_cvtepi32_pd(integers);
}

NUQI_INLINE __m256i limit(__m256i value, int32_t lowest, int32_t highest) {
  return _mm256_max_epi32(_mm256_min_epi32(value, _mm256_set1_epi32(highest)),
                          _mm256_set1_epi32(lowest));
}
NUQI_INLINE __m128i limit(__m128i value, int32_t lowest, int32_t highest) {
  return _mm_max_epi32(_mm_min_epi32(value, _mm_set1_epi32(highest)), _mm_set1_epi32(lowest));
}

NUQI_INLINE __m256i moved(__m256i value, int32_t distance) {
  return _mm256_add_epi32(value, _mm256_set1_epi32(distance));
}
NUQI_INLINE __m128i moved(__m128i value, int32_t distance) {
  return _mm_add_epi32(value, _mm_set1_epi32(distance));
}

// Masks are reals whose bits are all set or all clear.
NUQI_INLINE __m256 areEqual(__m256i a, __m256i b) {
  return _mm256_castsi256_ps(_mm256_cmpeq_epi32(a, b));
}
NUQI_INLINE __m256d areEqual(__m128i a, __m128i b) {
  return _mm256_castsi256_pd(_mm256_cvtepi32_epi64(_mm_cmpeq_epi32(a, b)));
}
NUQI_INLINE __m256 both(__m256 a, __m256 b) {
  return _mm256_and_ps(a, b);
}
NUQI_INLINE __m256d both(__m256d a, __m256d b) {
  return _mm256_and_pd(a, b);
}
NUQI_INLINE __m256 choose(__m256 mask, __m256 chosen, __m256 other) {
  return _mm256_blendv_ps(other, chosen, mask);
}
NUQI_INLINE __m256d choose(__m256d mask, __m256d chosen, __m256d other) {
  return _mm256_blendv_pd(other, chosen, mask);
}

// a * b + c, rounded once.
NUQI_INLINE __m256 fused(__m256 a, __m256 b, __m256 c) {
  return _mm256_fmadd_ps(a, b, c);
}
NUQI_INLINE __m256d fused(__m256d a, __m256d b, __m256d c) {
  return _mm256_fmadd_pd(a, b, c);
}

// Integers of 16 bits, two by two, for sums of products. The first ones are below.
NUQI_INLINE __m256i pairsOf(__m256i first, __m256i second) {
  return _mm256_blend_epi16(first, _mm256_slli_epi32(second, 16), 0xAA);
}

// A bit for each integer between two others or equal to one.
NUQI_INLINE int bitsWithin(__m256i value, int32_t lowest, int32_t highest) {
  const __m256i outside = _mm256_or_si256(_mm256_cmpgt_epi32(_mm256_set1_epi32(lowest), value),
                                          _mm256_cmpgt_epi32(value, _mm256_set1_epi32(highest)));
  return ~_mm256_movemask_ps(_mm256_castsi256_ps(outside));
}
NUQI_INLINE int bitsWithin(__m128i value, int32_t lowest, int32_t highest) {
  const __m128i outside = _mm_or_si128(_mm_cmplt_epi32(value, _mm_set1_epi32(lowest)),
                                       _mm_cmpgt_epi32(value, _mm_set1_epi32(highest)));
  return ~_mm_movemask_ps(_mm_castsi128_ps(outside));
}

// The mask whose points have their bits set.
template <typename T>
NUQI_INLINE Reals<T> maskOf(int bits) {
  if constexpr (lanesOf<T> == 4) {
    const __m256i each = _mm256_setr_epi64x(1, 2, 4, 8);
    return _mm256_castsi256_pd(
        _mm256_cmpeq_epi64(_mm256_and_si256(_mm256_set1_epi64x(bits), each), each));
  } else {
    const __m256i each = _mm256_setr_epi32(1, 2, 4, 8, 16, 32, 64, 128);
    return _mm256_castsi256_ps(
        _mm256_cmpeq_epi32(_mm256_and_si256(_mm256_set1_epi32(bits), each), each));
  }
}

NUQI_INLINE int signBits(__m256 reals) {
  return _mm256_movemask_ps(reals);
}
NUQI_INLINE int signBits(__m256d reals) {
  return _mm256_movemask_pd(reals);
}

// Blocks of pixels, one for each point, by the addresses of their first pixels.
template <typename T, Layout layout>
class Blocks {
 public:
  static constexpr int elements = elementsOf(layout);

  // Columns and rows are not negative. Offsets of 32 bits are faster, but for single pixels, for
  // which it isn't worth while to see whether they do.
  NUQI_INLINE Blocks(Image<const T> src, Integers<T> column, Integers<T> row,
                     bool areSingle = false)
      : step_(src.step) {
    if constexpr (lanesOf<T> == 4) {
      setFour(src, column, row, first_);
    } else if (!areSingle && areNear(src.step, column, row)) {
      const __m256i places =
          _mm256_add_epi32(_mm256_mullo_epi32(row, _mm256_set1_epi32(static_cast<int>(src.step))),
                           _mm256_mullo_epi32(column, _mm256_set1_epi32(elements * sizeof(T))));
      alignas(32) int32_t offsets[8];
      _mm256_store_si256(reinterpret_cast<__m256i*>(offsets), places);
      const auto* const start = reinterpret_cast<const char*>(src.pixels);
      for (int i = 0; i < 8; ++i) first_[i] = start + offsets[i];
    } else {
      setFour(src, _mm256_castsi256_si128(column), _mm256_castsi256_si128(row), first_);
      setFour(src, _mm256_extracti128_si256(column, 1), _mm256_extracti128_si256(row, 1),
              first_ + 4);
    }
  }

  // Blocks anywhere: firstOf(i) is the address of one. Their rows lie a step apart.
  template <typename FirstOf>
  NUQI_INLINE Blocks(int64_t step, FirstOf firstOf) : step_(step) {
    for (int i = 0; i < lanesOf<T>; ++i) first_[i] = reinterpret_cast<const char*>(firstOf(i));
  }

  const char* operator[](int i) const { return first_[i]; }

  // So many pixels of a row of each block.
  template <int pixels>
  class Row {
   public:
    NUQI_INLINE Row(const Blocks& blocks, int row) {
      const int64_t offset = row * blocks.step_;
#pragma GCC unroll 16
      for (int i = 0; i < count; i += 2) {
        if (i + 1 < whole) {
          blocks.loadPairs<wordBytes>(offset + i * wordBytes, words_[i], words_[i + 1]);
        } else {
          words_[i] = blocks.load<wordBytes>(offset + placeOf(i));
          if (i + 1 < count) words_[i + 1] = blocks.load<wordBytes>(offset + placeOf(i + 1));
        }
      }
    }

    // One element of each block.
    NUQI_INLINE Reals<T> operator[](int element) const {
      if constexpr (std::is_same_v<T, double>) {
        return _mm256_castsi256_pd(words_[element]);
      } else if constexpr (std::is_same_v<T, float>) {
        return _mm256_castsi256_ps(words_[element]);
      } else {
        return toReals(integer(element));
      }
    }

    // Two bytes of each block as 16 bits each.
    NUQI_INLINE __m256i pair(int first, int second) const {
      static_assert(sizeof(T) == 1);
      const int firstWord = first / wordBytes, secondWord = second / wordBytes;
      const int firstPlace = first - placeOf(firstWord), secondPlace = second - placeOf(secondWord);
      if (firstWord == secondWord) {
        return spread(words_[firstWord], firstPlace, secondPlace);
      }
      return _mm256_or_si256(spread(words_[firstWord], firstPlace, nothing),
                             spread(words_[secondWord], nothing, secondPlace));
    }

   private:
    static constexpr int bytes = pixels * elements * static_cast<int>(sizeof(T));
    static constexpr int wordBytes = std::min<int>(bytes, sizeof(RealOf<T>));
    static constexpr int whole = bytes / wordBytes;
    static constexpr int count = (bytes + wordBytes - 1) / wordBytes;

    // The last word ends where the row does, and may overlap the one before it.
    static constexpr int placeOf(int word) {
      return std::min(word * wordBytes, bytes - wordBytes);
    }

    NUQI_INLINE __m256i integer(int element) const {
      constexpr int bits = 8 * static_cast<int>(sizeof(T)), wordBits = 8 * wordBytes;
      const int byte = element * static_cast<int>(sizeof(T)), word = byte / wordBytes;
      const int before = 8 * (byte - placeOf(word));
      if constexpr (std::is_signed_v<T>) {
        return _mm256_srai_epi32(_mm256_slli_epi32(words_[word], 32 - bits - before), 32 - bits);
      }
      // Nothing lies above a word.
      const __m256i lowest = _mm256_srli_epi32(words_[word], before);
      return before + bits == wordBits
                 ? lowest
                 : _mm256_and_si256(lowest, _mm256_set1_epi32((1 << bits) - 1));
    }

    static constexpr int nothing = 0x80;
    static NUQI_INLINE __m256i spread(__m256i words, int lowByte, int highByte) {
      const __m256i places =
          _mm256_set1_epi32(static_cast<int>(0x80008000u | lowByte | highByte << 16));
      const __m256i words4 =
          _mm256_broadcastsi128_si256(_mm_setr_epi32(0, 0x04040404, 0x08080808, 0x0C0C0C0C));
      return _mm256_shuffle_epi8(words, _mm256_or_si256(places, words4));
    }

    __m256i words_[count];
  };

 private:
  // Whether blocks begin less than 2 GB from the first pixel, half of it for rows.
  static NUQI_INLINE bool areNear(int64_t step, __m256i column, __m256i row) {
    const auto areBelow = [](__m256i value, int bits) NUQI_INLINE_LAMBDA {
      return _mm256_testz_si256(value, _mm256_set1_epi32(-1 << bits));
    };
    const int stepBits = std::bit_width(static_cast<uint64_t>(std::abs(step)));
    return stepBits < 30 && areBelow(row, 30 - stepBits) && areBelow(column, 26);
  }

  static NUQI_INLINE void setFour(Image<const T> src, __m128i column, __m128i row,
                                  const char** first) {
    const __m256i step = _mm256_set1_epi64x(src.step), y = _mm256_cvtepu32_epi64(row);
    const __m256i offset =
        _mm256_add_epi64(_mm256_mul_epu32(y, step),
                         _mm256_slli_epi64(_mm256_mul_epu32(y, _mm256_srli_epi64(step, 32)), 32));
    const __m256i x =
        _mm256_mul_epu32(_mm256_cvtepu32_epi64(column), _mm256_set1_epi64x(elements * sizeof(T)));
    const __m256i start = _mm256_set1_epi64x(reinterpret_cast<int64_t>(src.pixels));
    _mm256_store_si256(reinterpret_cast<__m256i*>(first),
                       _mm256_add_epi64(start, _mm256_add_epi64(offset, x)));
  }

  // A word from each block.
  template <int bytes>
  NUQI_INLINE __m256i load(int64_t offset) const {
    const auto at = [&]<typename Word>(int i, Word) NUQI_INLINE_LAMBDA {
      return loadElement(reinterpret_cast<const Word*>(first_[i] + offset));
    };
    if constexpr (bytes == 8) {
      return _mm256_setr_epi64x(at(0, 0LL), at(1, 0LL), at(2, 0LL), at(3, 0LL));
    } else if constexpr (bytes == 4) {
      return _mm256_setr_epi32(at(0, 0), at(1, 0), at(2, 0), at(3, 0), at(4, 0), at(5, 0), at(6, 0),
                               at(7, 0));
    } else {
      static_assert(bytes == 2);
      const short s = 0;
      return _mm256_cvtepu16_epi32(_mm_setr_epi16(at(0, s), at(1, s), at(2, s), at(3, s), at(4, s),
                                                  at(5, s), at(6, s), at(7, s)));
    }
  }

  // Two words, one behind the other.
  template <int bytes>
  NUQI_INLINE void loadPairs(int64_t offset, __m256i& first, __m256i& second) const {
    if constexpr (bytes == 8) {
      const auto two = [&](int i) NUQI_INLINE_LAMBDA {
        return _mm256_loadu2_m128i(reinterpret_cast<const __m128i*>(first_[i + 2] + offset),
                                   reinterpret_cast<const __m128i*>(first_[i] + offset));
      };
      first = _mm256_unpacklo_epi64(two(0), two(1));
      second = _mm256_unpackhi_epi64(two(0), two(1));
    } else {
      const auto four = [&](int i) NUQI_INLINE_LAMBDA {
        const auto at = [&](int j) NUQI_INLINE_LAMBDA {
          return loadElement(reinterpret_cast<const double*>(first_[j] + offset));
        };
        return _mm256_castpd_ps(_mm256_setr_pd(at(i), at(i + 1), at(i + 4), at(i + 5)));
      };
      first = _mm256_castps_si256(_mm256_shuffle_ps(four(0), four(2), 0x88));
      second = _mm256_castps_si256(_mm256_shuffle_ps(four(0), four(2), 0xDD));
    }
  }

  int64_t step_;
  alignas(32) const char* first_[lanesOf<T>];
};

// Two neighbouring pixels of three or four channels as floats: their first four elements, and their
// last four.
template <typename T, Layout layout>
NUQI_INLINE __m256 loadTwoPixels(const char* first) {
  constexpr bool isWhole = layout == Layout::C4;
  const char* const last = first + 2 * sizeof(T);
  if constexpr (std::is_same_v<T, float>) {
    const auto load = [](const char* from)
                          NUQI_INLINE_LAMBDA { return reinterpret_cast<const float*>(from); };
    return isWhole ? _mm256_loadu_ps(load(first)) : _mm256_loadu2_m128(load(last), load(first));
  } else if constexpr (sizeof(T) == 1) {
    const __m128i elements = isWhole
                                 ? _mm_loadu_si64(first)
                                 : _mm_unpacklo_epi32(_mm_loadu_si32(first), _mm_loadu_si32(last));
    return toReals(_mm256_cvtepu8_epi32(elements));
  } else {
    const __m128i elements = isWhole
                                 ? _mm_loadu_si128(reinterpret_cast<const __m128i*>(first))
                                 : _mm_unpacklo_epi64(_mm_loadu_si64(first), _mm_loadu_si64(last));
    return toReals(std::is_signed_v<T> ? _mm256_cvtepi16_epi32(elements)
                                       : _mm256_cvtepu16_epi32(elements));
  }
}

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
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
      const Elements<T> pair = pairAt(i);
      std::memcpy(elements[i], pair.values, sizeof elements[i]);
      std::memcpy(elements[i + 4], pair.values + 4, sizeof elements[i]);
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

// Copies each block's first pixel.
template <typename T, Layout layout>
NUQI_INLINE void copyPixels(const Blocks<T, layout>& blocks, T* dst, int written) {
  forEachWritten<T>(written, [&](int i) NUQI_INLINE_LAMBDA {
    std::memcpy(dst + i * elementsOf(layout), blocks[i], processedChannels(layout) * sizeof(T));
  });
}

}  // namespace nuqi::warp
