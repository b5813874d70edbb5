// Copies and fills under a mask: a pixel is written where its mask byte is not 0.
#pragma once

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

template <int pixelBytes>
class MaskedRow {
 public:
  static constexpr int block = 32;  // pixels, and bytes of the mask

  // One row. A fill passes a block of equal pixels as its source, which then stands still.
  template <bool isFill>
  static void copy(const char* src, char* dst, const uint8_t* mask, int64_t width) {
    const auto from = [&](int64_t x) { return src + (isFill ? 0 : x * pixelBytes); };
    if (width < block) {
      for (int64_t x = 0; x < width; ++x) {
        if (mask[x] != 0) std::memcpy(dst + x * pixelBytes, from(x), pixelBytes);
      }
      return;
    }
    const int64_t last = width - block;
    for (int64_t x = 0; x < last; x += block) copyBlock(from(x), dst + x * pixelBytes, mask + x);
    copyBlock(from(last), dst + last * pixelBytes, mask + last);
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

  static NUQI_INLINE void copyBlock(const char* src, char* dst, const uint8_t* mask) {
    const __m256i isKept =
        _mm256_cmpeq_epi8(Register<uint8_t>::load(mask).bits, _mm256_setzero_si256());
    if (_mm256_movemask_epi8(isKept) == -1) return;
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
