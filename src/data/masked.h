// Copies and fills under a mask: a pixel is written if its mask byte is not 0.
#pragma once

#include <bit>
#include <cstring>

#include "core/move_pixels.h"
#include "core/rows.h"

namespace nuqi {

// One byte for each of 32 pixels, with all bits set if the pixel keeps its value.
NUQI_INLINE __m256i keptPixels(const uint8_t* mask) {
  return areEqual(Register<uint8_t>::load(mask), Register<uint8_t>::zero()).bits;
}

// One bit for each selected pixel, for 32 pixels or for 1 to 31.
NUQI_INLINE uint32_t selectedPixels(const uint8_t* mask) {
  return ~static_cast<uint32_t>(_mm256_movemask_epi8(keptPixels(mask)));
}
NUQI_INLINE uint32_t selectedPixels(const uint8_t* mask, int64_t count) {
  // Two pieces of the same length, which may overlap: the beginning and the end of the mask.
  const __m256i pieces = rows::loadShort(reinterpret_cast<const char*>(mask), count);
  const uint32_t selected = ~static_cast<uint32_t>(
      _mm256_movemask_epi8(_mm256_cmpeq_epi8(pieces, _mm256_setzero_si256())));
  const uint32_t length = std::bit_floor(static_cast<uint32_t>(count)), all = (1u << length) - 1;
  return (selected & all) | (selected >> length & all) << (count - length);
}

// Calls a function with the index of each selected pixel in a row. There is no branch per pixel,
// since masks are hard to predict.
template <typename Function>
NUQI_INLINE void forSelected(const uint8_t* mask, int64_t width, Function function) {
  const auto forBits = [=](uint32_t selected, int64_t x) NUQI_INLINE_LAMBDA {
    for (; selected != 0; selected &= selected - 1) function(x + std::countr_zero(selected));
  };
  int64_t x = 0;
  for (; x + 32 <= width; x += 32) forBits(selectedPixels(mask + x), x);
  if (x < width) forBits(selectedPixels(mask + x, width - x), x);
}

template <int pixelBytes>
class MaskedRow {
 public:
  static constexpr int block = 32;  // pixels, and bytes of the mask

  // Copies or fills one row. For a fill, the source is one block of equal pixels, which is used
  // again for each block of the row. Not inlined, since the surrounding loops over rows would leave
  // too few registers.
  template <bool isFill>
  [[gnu::noinline]] static void copy(const char* src, char* dst, const uint8_t* mask,
                                     int64_t width) {
    if (width < block) return copyShort<isFill>(src, dst, mask, width);
    const auto copyAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
      copyBlock(src + (isFill ? 0 : x * pixelBytes), dst + x * pixelBytes, mask + x);
    };
    const int64_t last = width - block;
    for (int64_t x = 0; x < last; x += block) copyAt(x);
    copyAt(last);
  }

 private:
  // For each byte of a block, the index of its pixel modulo 16, since a shuffle only reaches the 16
  // mask bytes in the same half of a register.
  struct Table {
    alignas(32) uint8_t bytes[block * pixelBytes];
  };
  static constexpr Table pixelOfByte = [] {
    Table table{};
    for (int i = 0; i < block * pixelBytes; ++i) table.bytes[i] = i / pixelBytes % 16;
    return table;
  }();

  static NUQI_INLINE void copySelected(const char* src, char* dst, const uint8_t* mask,
                                       int64_t width) {
    forSelected(mask, width, [=](int64_t x) NUQI_INLINE_LAMBDA {
      std::memcpy(dst + x * pixelBytes, src + x * pixelBytes, pixelBytes);
    });
  }

  // If only some pixels are selected, pixels of less than 8 bytes are blended in whole registers,
  // which stores the others back unchanged. Of larger pixels, only the selected ones are read and
  // written, one by one if they are few.
  static NUQI_INLINE void copyBlock(const char* src, char* dst, const uint8_t* mask) {
    const uint32_t selected = selectedPixels(mask);
    if (selected == 0) return;
    if (selected == ~uint32_t{0}) {
#pragma GCC unroll 16
      for (int i = 0; i < pixelBytes; ++i) {
        Register<uint8_t>::load(src + 32 * i).store(dst + 32 * i);
      }
    } else if constexpr (pixelBytes < 8) {
      blendBlock(src, dst, mask);
    } else if (std::popcount(selected) <= 4) {
      copySelected(src, dst, mask, block);
    } else {
      // The branch in between is for valgrind, which can't handle that many masked loads and stores
      // in a row.
      copyHalf(src, dst, mask);
      if (selected >> 16 != 0) copyHalf(src + 16 * pixelBytes, dst + 16 * pixelBytes, mask + 16);
    }
  }

  // Rows shorter than a block are processed in pieces, of which the last may overlap the one before
  // it.
  template <bool isFill>
  [[gnu::noinline]] static void copyShort(const char* src, char* dst, const uint8_t* mask,
                                          int64_t width) {
    constexpr int smallestPiece = pixelBytes <= 4 ? 4 : 2;
    const auto blendPieces =
        [&]<int pixels>(std::integral_constant<int, pixels>) NUQI_INLINE_LAMBDA {
          const auto blendAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
            blendPiece<pixels>(src + (isFill ? 0 : x * pixelBytes), dst + x * pixelBytes, mask + x);
          };
          for (int64_t x = 0; x + pixels < width; x += pixels) blendAt(x);
          blendAt(width - pixels);
        };
    if (pixelBytes >= 8 || width < smallestPiece) {
      copySelected(src, dst, mask, width);
    } else if (selectedPixels(mask, width) == 0) {
      return;  // the destination may be read-only
    } else if (width < block / 2) {
      blendPieces(std::integral_constant<int, smallestPiece>{});
    } else {
      blendPieces(std::integral_constant<int, block / 2>{});
    }
  }

  // Blends 16 pixels, or a few pixels of up to 16 bytes together.
  template <int pixels>
  static NUQI_INLINE void blendPiece(const char* src, char* dst, const uint8_t* mask) {
    constexpr int bytes = std::min(pixels * pixelBytes, 16);
    const __m128i selected =
        pixels == 2 ? _mm_loadu_si16(mask) : loadHalf<std::max(pixels, 4)>(mask);
    const __m128i isKept = _mm_cmpeq_epi8(selected, _mm_setzero_si128());
    for (int i = 0; i < pixels * pixelBytes; i += 16) {
      const auto* const table = reinterpret_cast<const __m128i*>(pixelOfByte.bytes + i);
      const __m128i keep = _mm_shuffle_epi8(isKept, _mm_load_si128(table));
      storeHalf<bytes>(
          dst + i, _mm_blendv_epi8(loadHalf<bytes>(src + i), loadHalf<bytes>(dst + i), keep));
    }
  }

  static NUQI_INLINE void blendBlock(const char* src, char* dst, const uint8_t* mask) {
    const __m256i isKept = keptPixels(mask);
    const __m256i first = _mm256_permute2x128_si256(isKept, isKept, 0x00);
    const __m256i second = _mm256_permute2x128_si256(isKept, isKept, 0x11);
#pragma GCC unroll 8
    for (int i = 0; i < pixelBytes; ++i) {
      // Each half of this register holds pixels from either the first or the second 16.
      const __m256i pixels = (2 * i + 1) / pixelBytes == 0 ? first
                             : 2 * i / pixelBytes == 1     ? second
                                                           : isKept;
      const auto* const table = reinterpret_cast<const __m256i*>(pixelOfByte.bytes) + i;
      const __m256i keep = _mm256_shuffle_epi8(pixels, _mm256_load_si256(table));
      const auto value = Register<uint8_t>::load(src + 32 * i);
      select(value, Register<uint8_t>::load(dst + 32 * i), keep).store(dst + 32 * i);
    }
  }

  // Copies 16 pixels of 8 bytes or more. Pixels that aren't selected are neither read nor written.
  static NUQI_INLINE void copyHalf(const char* src, char* dst, const uint8_t* mask) {
    const auto isZero = [](__m128i bytes) { return _mm_cmpeq_epi8(bytes, _mm_setzero_si128()); };
    const __m128i some = loadHalf(mask);
    const __m256i isSelected = _mm256_broadcastsi128_si256(isZero(isZero(some)));
#pragma GCC unroll 8
    for (int i = 0; i < pixelBytes / 2; ++i) {
      const auto* const table = reinterpret_cast<const __m256i*>(pixelOfByte.bytes) + i;
      const __m256i selected = _mm256_shuffle_epi8(isSelected, _mm256_load_si256(table));
      const auto* const from = reinterpret_cast<const int*>(src + 32 * i);
      _mm256_maskstore_epi32(
          reinterpret_cast<int*>(dst + 32 * i), selected, _mm256_maskload_epi32(from, selected));
    }
  }
};

}  // namespace nuqi
