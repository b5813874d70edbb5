// Copies and fills under a mask: a pixel is written where its mask byte is not 0.
#pragma once

#include <bit>
#include <cstring>

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

// For 32 pixels, a byte with all bits set where one keeps its value.
NUQI_INLINE __m256i keptPixels(const uint8_t* mask) {
  return areEqual(Register<uint8_t>::load(mask), Register<uint8_t>::zero()).bits;
}

// One bit for each of 32 pixels.
NUQI_INLINE uint32_t selectedPixels(const uint8_t* mask) {
  return ~static_cast<uint32_t>(_mm256_movemask_epi8(keptPixels(mask)));
}

// Calls a function with the number of each selected pixel of a row. It has no branch for each
// pixel, since masks are hard to predict.
template <typename Function>
NUQI_INLINE void forSelected(const uint8_t* mask, int64_t width, Function function) {
  int64_t x = 0;
  for (; x + 32 <= width; x += 32) {
    for (uint32_t selected = selectedPixels(mask + x); selected != 0; selected &= selected - 1) {
      function(x + std::countr_zero(selected));
    }
  }
  for (; x < width; ++x) {
    if (mask[x] != 0) function(x);
  }
}

template <int pixelBytes>
class MaskedRow {
 public:
  static constexpr int block = 32;  // pixels, and bytes of the mask

  // One row. A fill passes a block of equal pixels as its source, which then stands still. Not
  // inlined, since the loops over rows around it would leave too few registers.
  template <bool isFill>
  [[gnu::noinline]] static void copy(const char* src, char* dst, const uint8_t* mask,
                                     int64_t width) {
    if (width < block) return copySelected(src, dst, mask, width);
    const auto copyAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
      copyBlock(src + (isFill ? 0 : x * pixelBytes), dst + x * pixelBytes, mask + x);
    };
    const int64_t last = width - block;
    for (int64_t x = 0; x < last; x += block) copyAt(x);
    copyAt(last);
  }

 private:
  // For every byte of a block the number of its pixel, within the 16 that a half of a register can
  // reach.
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

  // Where only some pixels are selected, those of 8 bytes and more are written one by one. Smaller
  // ones are blended in whole registers, which stores their neighbours back as they were.
  static NUQI_INLINE void copyBlock(const char* src, char* dst, const uint8_t* mask) {
    const uint32_t selected = selectedPixels(mask);
    if (selected == 0) return;
    if (selected == ~uint32_t{0}) {
#pragma GCC unroll 16
      for (int i = 0; i < pixelBytes; ++i) {
        Register<uint8_t>::load(src + 32 * i).store(dst + 32 * i);
      }
    } else if constexpr (pixelBytes >= 8) {
      copySelected(src, dst, mask, block);
    } else {
      blendBlock(src, dst, mask);
    }
  }

  static NUQI_INLINE void blendBlock(const char* src, char* dst, const uint8_t* mask) {
    const __m256i isKept = keptPixels(mask);
    const __m256i first = _mm256_permute2x128_si256(isKept, isKept, 0x00);
    const __m256i second = _mm256_permute2x128_si256(isKept, isKept, 0x11);
#pragma GCC unroll 16
    for (int i = 0; i < pixelBytes; ++i) {
      // Each half of this register belongs to the first or to the second 16 pixels.
      const __m256i pixels = (2 * i + 1) / pixelBytes == 0 ? first
                             : 2 * i / pixelBytes == 1     ? second
                                                           : isKept;
      const auto* const table = reinterpret_cast<const __m256i*>(pixelOfByte.bytes) + i;
      const __m256i keep = _mm256_shuffle_epi8(pixels, _mm256_load_si256(table));
      const auto value = Register<uint8_t>::load(src + 32 * i);
      select(value, Register<uint8_t>::load(dst + 32 * i), keep).store(dst + 32 * i);
    }
  }
};

}  // namespace nuqi
