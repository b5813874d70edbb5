// The blocks of pixels around source points, loaded row by row for all points at once. Nothing
// outside the blocks is read.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "core/image.h"
#include "warp/results.h"

namespace nuqi::warp {

// One block of pixels per point, given by the address of its first pixel.
template <typename T, Layout layout>
class Blocks {
 public:
  static constexpr int elements = elementsOf(layout), pixelBytes = elements * sizeof(T);

  Blocks() = default;
  // Columns and rows must lie between 0 and the last ones.
  NUQI_INLINE Blocks(Image<const T> src, Integers<T> column, Integers<T> row, int32_t lastColumn,
                     int32_t lastRow)
      : step_(src.step) {
    if constexpr (lanesOf<T> == 4) {
      setFour(src, column, row, first_);
    } else if (hasSmallOffsets(src, lastColumn, lastRow)) {
      const __m256i offsets =
          _mm256_add_epi32(_mm256_mullo_epi32(row, _mm256_set1_epi32(static_cast<int>(src.step))),
                           _mm256_mullo_epi32(column, _mm256_set1_epi32(pixelBytes)));
      const __m256i start = _mm256_set1_epi64x(reinterpret_cast<int64_t>(src.pixels));
      const auto store = [&](int i, __m128i four) NUQI_INLINE_LAMBDA {
        _mm256_store_si256(reinterpret_cast<__m256i*>(first_ + i),
                           _mm256_add_epi64(start, _mm256_cvtepi32_epi64(four)));
      };
      store(0, _mm256_castsi256_si128(offsets));
      store(4, _mm256_extracti128_si256(offsets, 1));
    } else {
      setFour(src, _mm256_castsi256_si128(column), _mm256_castsi256_si128(row), first_);
      setFour(
          src, _mm256_extracti128_si256(column, 1), _mm256_extracti128_si256(row, 1), first_ + 4);
    }
  }

  // Blocks at any addresses: firstOf(i) returns that of the i-th block. Their rows are `step` bytes
  // apart.
  template <typename FirstOf>
  NUQI_INLINE Blocks(int64_t step, FirstOf firstOf) : step_(step) {
    for (int i = 0; i < lanesOf<T>; ++i) first_[i] = reinterpret_cast<const char*>(firstOf(i));
  }

  // Whether byte offsets fit into 32 bits, as in most images, which makes addresses faster to
  // compute. Floats then also represent every column and row exactly.
  static NUQI_INLINE bool hasSmallOffsets(Image<const T> src, int32_t lastColumn, int32_t lastRow) {
    const int64_t columnBytes = std::max(pixelBytes, 64), rowBytes = std::abs(src.step) | 64;
    return ((rowBytes * lastRow) | (columnBytes * lastColumn)) < 1 << 30;
  }

  const char* operator[](int i) const { return first_[i]; }
  int64_t step() const { return step_; }

  // Whether prefetching pays. Images with shorter rows are mostly in the cache.
  bool shouldPrefetch() const { return std::abs(step_) > 4096; }
  // Prefetches a row of the blocks. Neighbouring blocks mostly share cache lines, so some are
  // skipped.
  NUQI_INLINE void prefetchRow(int row) const {
    constexpr int each = std::clamp(16 / pixelBytes, 1, 8);
    for (int i = 0; i < lanesOf<T>; i += each) _mm_prefetch(first_[i] + row * step_, _MM_HINT_T0);
  }

  // One row of all blocks, `pixels` pixels wide.
  template <int pixels>
  class Row {
   public:
    NUQI_INLINE Row(const Blocks& blocks, int row) {
      const int64_t offset = row * blocks.step_;
#pragma GCC unroll 16
      for (int i = 0; i < inFours; i += 4) blocks.loadFours(offset + i * wordBytes, words_ + i);
#pragma GCC unroll 16
      for (int i = inFours; i < count; i += 2) {
        if (i + 1 < fullWords) {
          blocks.loadPairs<wordBytes>(offset + i * wordBytes, words_[i], words_[i + 1]);
        } else {
          words_[i] = blocks.load<wordBytes>(offset + offsetOf(i));
          if (i + 1 < count) words_[i + 1] = blocks.load<wordBytes>(offset + offsetOf(i + 1));
        }
      }
    }

    // The same element of each block.
    NUQI_INLINE Reals<T> operator[](int element) const {
      if constexpr (std::is_same_v<T, double>) {
        return _mm256_castsi256_pd(words_[element]);
      } else if constexpr (std::is_same_v<T, float>) {
        return _mm256_castsi256_ps(words_[element]);
      } else {
        return toReals(integer(element));
      }
    }

    // Two bytes of each block, widened to 16 bits, as pairs for _mm256_madd_epi16.
    NUQI_INLINE __m256i pair(int first, int second) const {
      static_assert(sizeof(T) == 1);
      const int firstWord = first / wordBytes, secondWord = second / wordBytes;
      const int firstByte = first - offsetOf(firstWord), secondByte = second - offsetOf(secondWord);
      if (firstWord == secondWord) {
        return spread(words_[firstWord], firstByte, secondByte);
      }
      return _mm256_or_si256(spread(words_[firstWord], firstByte, nothing),
                             spread(words_[secondWord], nothing, secondByte));
    }

   private:
    static constexpr int bytes = pixels * elements * static_cast<int>(sizeof(T));
    static constexpr int wordBytes = std::min<int>(bytes, sizeof(RealOf<T>));
    static constexpr int fullWords = bytes / wordBytes;
    static constexpr int count = (bytes + wordBytes - 1) / wordBytes;
    // How many words are loaded four at a time. Longer rows of small elements would run out of
    // registers that way.
    static constexpr int inFours =
        wordBytes == 4 && (sizeof(T) == 4 || count <= 8) ? fullWords / 4 * 4 : 0;

    // The last word ends where the row does, and may overlap the one before it.
    static constexpr int offsetOf(int word) {
      return std::min(word * wordBytes, bytes - wordBytes);
    }

    NUQI_INLINE __m256i integer(int element) const {
      constexpr int bits = 8 * static_cast<int>(sizeof(T)), wordBits = 8 * wordBytes;
      const int byte = element * static_cast<int>(sizeof(T)), word = byte / wordBytes;
      const int before = 8 * (byte - offsetOf(word));
      if constexpr (std::is_signed_v<T>) {
        return _mm256_srai_epi32(_mm256_slli_epi32(words_[word], 32 - bits - before), 32 - bits);
      }
      // The bits above a word are 0.
      const __m256i lowest = _mm256_srli_epi32(words_[word], before);
      return before + bits == wordBits
                 ? lowest
                 : _mm256_and_si256(lowest, _mm256_set1_epi32((1 << bits) - 1));
    }

    static constexpr int nothing = 0x80;
    static NUQI_INLINE __m256i spread(__m256i words, int lowByte, int highByte) {
      const __m256i selectors =
          _mm256_set1_epi32(static_cast<int>(0x80008000u | lowByte | highByte << 16));
      const __m256i wordStarts =
          _mm256_broadcastsi128_si256(_mm_setr_epi32(0, 0x04040404, 0x08080808, 0x0C0C0C0C));
      return _mm256_shuffle_epi8(words, _mm256_or_si256(selectors, wordStarts));
    }

    __m256i words_[count];
  };

 private:
  static NUQI_INLINE void setFour(Image<const T> src, __m128i column, __m128i row,
                                  const char** first) {
    const __m256i step = _mm256_set1_epi64x(src.step), y = _mm256_cvtepu32_epi64(row);
    const __m256i offset =
        _mm256_add_epi64(_mm256_mul_epu32(y, step),
                         _mm256_slli_epi64(_mm256_mul_epu32(y, _mm256_srli_epi64(step, 32)), 32));
    const __m256i x =
        _mm256_mul_epu32(_mm256_cvtepu32_epi64(column), _mm256_set1_epi64x(pixelBytes));
    const __m256i start = _mm256_set1_epi64x(reinterpret_cast<int64_t>(src.pixels));
    _mm256_store_si256(
        reinterpret_cast<__m256i*>(first), _mm256_add_epi64(start, _mm256_add_epi64(offset, x)));
  }

  // One word of each block.
  template <int bytes>
  NUQI_INLINE __m256i load(int64_t offset) const {
    const auto at = [&]<typename Word>(int i, Word) NUQI_INLINE_LAMBDA {
      return loadElement(reinterpret_cast<const Word*>(first_[i] + offset));
    };
    if constexpr (bytes == 8) {
      return _mm256_setr_epi64x(at(0, 0LL), at(1, 0LL), at(2, 0LL), at(3, 0LL));
    } else if constexpr (bytes == 4) {
      return _mm256_setr_epi32(
          at(0, 0), at(1, 0), at(2, 0), at(3, 0), at(4, 0), at(5, 0), at(6, 0), at(7, 0));
    } else {
      static_assert(bytes == 2);
      const short s = 0;
      return _mm256_cvtepu16_epi32(_mm_setr_epi16(
          at(0, s), at(1, s), at(2, s), at(3, s), at(4, s), at(5, s), at(6, s), at(7, s)));
    }
  }

  // Two consecutive words of each block.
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

  // Four consecutive words of four bytes each, transposed: one register per word.
  NUQI_INLINE void loadFours(int64_t offset, __m256i* words) const {
    const auto two = [&](int i) NUQI_INLINE_LAMBDA {
      return _mm256_loadu2_m128i(reinterpret_cast<const __m128i*>(first_[i + 4] + offset),
                                 reinterpret_cast<const __m128i*>(first_[i] + offset));
    };
    const __m256i a = two(0), b = two(1), c = two(2), d = two(3);
    const __m256i ab = _mm256_unpacklo_epi32(a, b), cd = _mm256_unpacklo_epi32(c, d);
    const __m256i lastAb = _mm256_unpackhi_epi32(a, b), lastCd = _mm256_unpackhi_epi32(c, d);
    words[0] = _mm256_unpacklo_epi64(ab, cd), words[1] = _mm256_unpackhi_epi64(ab, cd);
    words[2] = _mm256_unpacklo_epi64(lastAb, lastCd);
    words[3] = _mm256_unpackhi_epi64(lastAb, lastCd);
  }

  int64_t step_;
  alignas(32) const char* first_[lanesOf<T>];
};

// Two neighbouring pixels of three or four channels as floats. The lower half holds the first four
// of their elements, the upper half the last four. With three channels, these overlap.
template <typename T, Layout layout>
NUQI_INLINE __m256 loadTwoPixels(const char* first) {
  constexpr bool isWhole = layout == Layout::C4;
  const char* const last = first + 2 * sizeof(T);
  if constexpr (std::is_same_v<T, float>) {
    const auto load = [](const char* from) NUQI_INLINE_LAMBDA {
      return reinterpret_cast<const float*>(from);
    };
    return isWhole ? _mm256_loadu_ps(load(first)) : _mm256_loadu2_m128(load(last), load(first));
  } else if constexpr (sizeof(T) == 1) {
    const __m128i elements =
        isWhole ? _mm_loadu_si64(first)
                : _mm_unpacklo_epi32(_mm_loadu_si32(first), _mm_loadu_si32(last));
    return toReals(_mm256_cvtepu8_epi32(elements));
  } else {
    const __m128i elements =
        isWhole ? _mm_loadu_si128(reinterpret_cast<const __m128i*>(first))
                : _mm_unpacklo_epi64(_mm_loadu_si64(first), _mm_loadu_si64(last));
    return toReals(
        std::is_signed_v<T> ? _mm256_cvtepi16_epi32(elements) : _mm256_cvtepu16_epi32(elements));
  }
}

// Copies the first pixel of each block.
template <typename T, Layout layout>
NUQI_INLINE void copyPixels(const Blocks<T, layout>& blocks, T* dst, int written) {
  forEachWritten<T>(written, [&](int i) NUQI_INLINE_LAMBDA {
    copyBytes(dst + i * elementsOf(layout), blocks[i], processedChannels(layout) * sizeof(T));
  });
}

}  // namespace nuqi::warp
