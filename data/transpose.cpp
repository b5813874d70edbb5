// Transposing images, copying and in place.
//
// Images are cut into square tiles of one cache line a row. A tile is gathered into a buffer,
// transposed there and written out by whole lines again, so that rows which lie a power of two
// apart, and share their places in the cache, cost no more than others. Pixels of 3, 6 and 12 bytes
// get a fourth element on the way in, which they lose on the way out.
#include "data/transpose.h"

#include <nuqi/transpose.h>

#include <algorithm>

#include "core/check.h"
#include "core/move_pixels.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

constexpr int line = 64;

template <int pixelBytes>
class Tile {
 public:
  static constexpr bool isPadded = pixelBytes % 3 == 0;
  static constexpr int unit = isPadded ? pixelBytes / 3 * 4 : pixelBytes;
  static constexpr int side = line / unit;  // pixels

  void load(const char* src, int64_t step, int width, int height) {
    for (int y = 0; y < height; ++y, src += step) {
      char* const row = pixels_ + y * line;
      if constexpr (isPadded) {
        constexpr Channels pad = {.source = 3, .destination = 4, .from = {0, 1, 2, 0}};
        PixelMover<pad, pixelBytes / 3>{{src}, {row}}.moveRow(width);
      } else {
        copyLine(src, row, width);
      }
    }
  }

  void store(char* dst, int64_t step, int width, int height) const {
    for (int y = 0; y < height; ++y, dst += step) {
      const char* const row = pixels_ + y * line;
      if constexpr (isPadded) {
        constexpr Channels unpad = {.source = 4, .destination = 3, .isWhole = true};
        PixelMover<unpad, pixelBytes / 3>{{row}, {dst}}.moveRow(width);
      } else {
        copyLine(row, dst, width);
      }
    }
  }

  // The pixels of this tile, transposed, as far as this many of its rows and columns are in use.
  void transposeInto(Tile& other, int width, int height) const {
    for (int y = 0; y < height; y += 2 * block) {
      for (int x = 0; x < width; x += block) {
        transposeBlock(pixels_ + y * line + x * unit, other.pixels_ + x * line + y * unit);
      }
    }
  }

 private:
  static constexpr int block = 16 / unit;  // pixels in half a register

  static NUQI_INLINE void copyLine(const char* from, char* to, int width) {
    if (width == side) {
      const auto first = Register<char>::load(from), second = Register<char>::load(from + 32);
      first.store(to);
      second.store(to + 32);
    } else {
      std::memcpy(to, from, width * unit);
    }
  }

  // Two square blocks, one below the other, in the halves of the registers. Interleaving the first
  // half of the rows with the second, as often as it takes to bring one row's neighbours together,
  // transposes them.
  static NUQI_INLINE void transposeBlock(const char* in, char* out) {
    __m256i rows[block];
    for (int i = 0; i < block; ++i) {
      rows[i] = _mm256_loadu2_m128i(reinterpret_cast<const __m128i_u*>(in + (i + block) * line),
                                    reinterpret_cast<const __m128i_u*>(in + i * line));
    }
#pragma GCC unroll 4
    for (int stage = 1; stage < block; stage *= 2) {
      __m256i mixed[block];
#pragma GCC unroll 8
      for (int i = 0; i < block / 2; ++i) {
        mixed[2 * i] = interleave<false>(rows[i], rows[i + block / 2]);
        mixed[2 * i + 1] = interleave<true>(rows[i], rows[i + block / 2]);
      }
      std::copy_n(mixed, block, rows);
    }
    for (int i = 0; i < block; ++i) Register<char>{rows[i]}.store(out + i * line);
  }

  template <bool upper>
  static NUQI_INLINE __m256i interleave(__m256i a, __m256i b) {
    if constexpr (unit == 1) {
      return upper ? _mm256_unpackhi_epi8(a, b) : _mm256_unpacklo_epi8(a, b);
    } else if constexpr (unit == 2) {
      return upper ? _mm256_unpackhi_epi16(a, b) : _mm256_unpacklo_epi16(a, b);
    } else if constexpr (unit == 4) {
      return upper ? _mm256_unpackhi_epi32(a, b) : _mm256_unpacklo_epi32(a, b);
    } else {
      return upper ? _mm256_unpackhi_epi64(a, b) : _mm256_unpacklo_epi64(a, b);
    }
  }

  alignas(line) char pixels_[line * side];
};

// Calls a function with the place and the size of every tile.
template <int side, typename Function>
NUQI_INLINE void forEachTile(int64_t width, int64_t height, Function function) {
  for (int64_t y = 0; y < height; y += side) {
    for (int64_t x = 0; x < width; x += side) {
      function(x, y, static_cast<int>(std::min<int64_t>(side, width - x)),
               static_cast<int>(std::min<int64_t>(side, height - y)));
    }
  }
}

// Two tiles change places across the diagonal.
template <int pixelBytes>
void transposeInPlace(Image<char> image, int64_t size) {
  Tile<pixelBytes> above, below, transposed;
  forEachTile<Tile<pixelBytes>::side>(size, size, [&](int64_t x, int64_t y, int width, int height) {
    if (x < y) return;
    char* const aboveAt = image.row(y) + x * pixelBytes;
    char* const belowAt = image.row(x) + y * pixelBytes;
    above.load(aboveAt, image.step, width, height);
    if (x != y) {
      below.load(belowAt, image.step, height, width);
      below.transposeInto(transposed, height, width);
      transposed.store(aboveAt, image.step, width, height);
    }
    above.transposeInto(transposed, width, height);
    transposed.store(belowAt, image.step, height, width);
  });
}

}  // namespace

template <int pixelBytes>
void transpose(Image<const char> src, Image<char> dst, const Region& region) {
  Tile<pixelBytes> tile, transposed;
  forEachTile<Tile<pixelBytes>::side>(
      region.width, region.height, [&](int64_t x, int64_t y, int width, int height) {
        tile.load(src.row(y) + x * pixelBytes, src.step, width, height);
        tile.transposeInto(transposed, width, height);
        transposed.store(dst.row(x) + y * pixelBytes, dst.step, height, width);
      });
}

template void transpose<1>(Image<const char>, Image<char>, const Region&);
template void transpose<2>(Image<const char>, Image<char>, const Region&);
template void transpose<4>(Image<const char>, Image<char>, const Region&);

namespace {

template <int pixelBytes>
NuqStatus callInPlace(void* image, int32_t step, NuqSize size) {
  if (NuqStatus status = firstError(notNull(image), notEmpty(size))) return status;
  if (size.width != size.height) return nuqErrSize;
  transposeInPlace<pixelBytes>({static_cast<char*>(image), step}, size.width);
  return nuqOk;
}

// One image given twice is transposed in place. With one channel its first step is not looked at.
template <int pixelBytes, bool isOneChannel>
NuqStatus call(const void* src, int32_t srcStep, void* dst, int32_t dstStep, NuqSize size) {
  if (src == dst && (isOneChannel || srcStep == dstStep)) {
    return callInPlace<pixelBytes>(dst, dstStep, size);
  }
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(size))) return status;
  transpose<pixelBytes>({static_cast<const char*>(src), srcStep},
                        {static_cast<char*>(dst), dstStep}, size);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define LAYOUT(type, T, layout, channels)                                                         \
  NuqStatus nuqiTranspose_##type##_##layout##R(const T* src, int32_t srcStep, T* dst,             \
                                               int32_t dstStep, NuqSize roiSize) {                \
    return call<channels * sizeof(T), channels == 1>(src, srcStep, dst, dstStep, roiSize);        \
  }                                                                                               \
  NuqStatus nuqiTranspose_##type##_##layout##IR(T* srcDst, int32_t srcDstStep, NuqSize roiSize) { \
    return callInPlace<channels * sizeof(T)>(srcDst, srcDstStep, roiSize);                        \
  }
#define SAME(name, as)                                        \
  NUQI_ALIAS(nuqiTranspose_##name##R, nuqiTranspose_##as##R); \
  NUQI_ALIAS(nuqiTranspose_##name##IR, nuqiTranspose_##as##IR)

LAYOUT(8u, uint8_t, C1, 1)
LAYOUT(8u, uint8_t, C3, 3)
LAYOUT(16u, uint16_t, C1, 1)
LAYOUT(16u, uint16_t, C3, 3)
LAYOUT(16u, uint16_t, C4, 4)
LAYOUT(32s, int32_t, C1, 1)
LAYOUT(32s, int32_t, C3, 3)
LAYOUT(32s, int32_t, C4, 4)
SAME(8u_C4, 32s_C1);
SAME(16s_C1, 16u_C1);
SAME(16s_C3, 16u_C3);
SAME(16s_C4, 16u_C4);
SAME(32f_C1, 32s_C1);
SAME(32f_C3, 32s_C3);
SAME(32f_C4, 32s_C4);
