// Transposes images, into another image or in place.
//
// Images are divided into square tiles whose rows fill whole cache lines. Each tile is transposed
// into a buffer and written a cache line at a time. This way, steps that are powers of two, for
// which rows compete for the same cache sets, cost little more than others. Pixels of 3, 6 and 12
// bytes get a fourth element when they are loaded, and lose it when they are stored.
#include "data/transpose.h"

#include <nuqi/transpose.h>

#include <algorithm>

#include "core/check.h"
#include "core/memory.h"
#include "core/move_pixels.h"
#include "core/overlap.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

template <int pixelBytes>
class Tile {
  static constexpr bool isPadded = pixelBytes % 3 == 0;
  static constexpr int unit = isPadded ? pixelBytes / 3 * 4 : pixelBytes;
  // One cache line, or three lines of pixels whose fourth elements have been added.
  static constexpr int rowBytes = isPadded ? 256 : 64;

 public:
  static constexpr int side = rowBytes / unit;  // pixels

  // Loads a part of an image and transposes it.
  void loadTransposed(Image<const char> src, int width, int height) {
    if (isReadInPlace && width == side && height == side) {
      transposeFrom(src, side, side);
    } else {
      gather(src, width, height);
      transposeFrom({gathered_, rowBytes}, width, height);
    }
  }

  void store(Image<char> dst, int width, int height) const {
    for (int y = 0; y < height; ++y) {
      const char* const row = pixels_ + y * rowBytes;
      if constexpr (isPadded) {
        constexpr Channels unpad = {.source = 4, .destination = 3, .isWhole = true};
        PixelMover<unpad, pixelBytes / 3>{{row}, {dst.row(y)}}.moveRow(width);
      } else {
        copyRow(row, dst.row(y), width);
      }
    }
  }

 private:
  static constexpr int block = 16 / unit;  // pixels in half a register
  // Whether whole tiles are transposed directly from the image. This is only done if so few rows
  // are read at once that they stay in the cache together.
  static constexpr bool isReadInPlace = !isPadded && 2 * block <= 8;

  void gather(Image<const char> src, int width, int height) {
    for (int y = 0; y < height; ++y) {
      char* const row = gathered_ + y * rowBytes;
      if constexpr (isPadded) {
        constexpr Channels pad = {.source = 3, .destination = 4, .from = {0, 1, 2, 0}};
        PixelMover<pad, pixelBytes / 3>{{src.row(y)}, {row}}.moveRow(width);
      } else {
        copyRow(src.row(y), row, width);
      }
    }
  }

  static NUQI_INLINE void copyRow(const char* from, char* to, int width) {
    if (width == side) {
      const auto first = Register<char>::load(from), second = Register<char>::load(from + 32);
      first.store(to);
      second.store(to + 32);
    } else {
      ownMemCopyRow(from, to, width * unit);
    }
  }

  // Transposes whole blocks, of which only this many columns and rows are in use.
  NUQI_INLINE void transposeFrom(Image<const char> src, int width, int height) {
    for (int y = 0; y < height; y += 2 * block) {
      for (int x = 0; x < width; x += block) {
        transposeBlock({src.row(y) + x * unit, src.step}, pixels_ + x * rowBytes + y * unit);
      }
    }
  }

  // Transposes two square blocks, one below the other, each in one half of the registers. Each
  // stage interleaves the first half of the rows with the second, until neighbours in a column have
  // become neighbours in a row.
  static NUQI_INLINE void transposeBlock(Image<const char> src, char* out) {
    __m256i rows[block];
    for (int i = 0; i < block; ++i) {
      rows[i] = _mm256_loadu2_m128i(reinterpret_cast<const __m128i_u*>(src.row(i + block)),
                                    reinterpret_cast<const __m128i_u*>(src.row(i)));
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
    for (int i = 0; i < block; ++i) Register<char>{rows[i]}.store(out + i * rowBytes);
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

  alignas(64) char gathered_[rowBytes * side];
  alignas(64) char pixels_[rowBytes * side];
};

// Calls a function with the position and size of every tile, column by column, so that the
// destination is written along its rows.
template <int side, typename Function>
NUQI_INLINE void forEachTile(int64_t width, int64_t height, Function function) {
  for (int64_t x = 0; x < width; x += side) {
    for (int64_t y = 0; y < height; y += side) {
      function(x, y, static_cast<int>(std::min<int64_t>(side, width - x)),
               static_cast<int>(std::min<int64_t>(side, height - y)));
    }
  }
}

// The part of an image that starts at this pixel.
template <int pixelBytes, typename Byte>
Image<Byte> partAt(Image<Byte> image, int64_t x, int64_t y) {
  return {image.row(y) + x * pixelBytes, image.step};
}

// Swaps pairs of tiles across the diagonal.
template <int pixelBytes>
void transposeInPlace(Image<char> image, int64_t size) {
  Tile<pixelBytes> above, below;
  forEachTile<Tile<pixelBytes>::side>(size, size, [&](int64_t x, int64_t y, int width, int height) {
    if (x < y) return;
    const Image<char> aboveAt = partAt<pixelBytes>(image, x, y);
    const Image<char> belowAt = partAt<pixelBytes>(image, y, x);
    above.loadTransposed({aboveAt.pixels, image.step}, width, height);
    below.loadTransposed({belowAt.pixels, image.step}, height, width);
    below.store(aboveAt, width, height);
    above.store(belowAt, height, width);
  });
}

// Transposes regions with so few rows or columns that they would leave most of a tile empty. Pixels
// are copied one by one, unless rows would evict each other from the cache. That happens if more
// than a thousand rows are read with a step that is a multiple of 4 KB, or if even a few are
// written with a step that is a multiple of 1 KB, or of 512 bytes if each is a single pixel.
// Returns false if the region has to be transposed in tiles.
template <int pixelBytes,
          int maxPixels = std::min(pixelBytes % 3 == 0 ? 3 : 4, Tile<pixelBytes>::side - 1)>
bool transposeShortRows(Image<const char> src, Image<char> dst, const Region& region) {
  const int64_t pixels = std::min(region.width, region.height);
  const int64_t rows = std::max(region.width, region.height);
  if constexpr (maxPixels > 1) {
    if (pixels < maxPixels) return transposeShortRows<pixelBytes, maxPixels - 1>(src, dst, region);
  }
  const bool areInSource = region.width < region.height;
  const bool shareCache =
      areInSource ? src.step % 4096 == 0 && rows > 1024
                  : dst.step % (pixels == 1 ? 512 : 1024) == 0 && rows * std::abs(dst.step) > 16384;
  if (pixels > maxPixels || shareCache) return false;
  // Tiles are read completely before they are written, which makes a difference if the images
  // overlap. So these always go through tiles.
  const ByteSpan written(dst.pixels, dst.step, region.height * pixelBytes, region.width);
  if (ByteSpan(src.pixels, src.step, region.width * pixelBytes, region.height).overlaps(written)) {
    return false;
  }
  // The distances in bytes to the next short row, and to the next pixel in it.
  int64_t from[] = {src.step, pixelBytes}, to[] = {pixelBytes, dst.step};
  if (!areInSource) std::swap(from[0], from[1]), std::swap(to[0], to[1]);
  for (int64_t y = 0; y < rows; ++y) {
    for (int x = 0; x < maxPixels; ++x) {
      std::memcpy(
          dst.pixels + y * to[0] + x * to[1], src.pixels + y * from[0] + x * from[1], pixelBytes);
    }
  }
  return true;
}

template <int pixelBytes>
[[gnu::noinline]] void transposeTiles(Image<const char> src, Image<char> dst,
                                      const Region& region) {
  Tile<pixelBytes> tile;
  forEachTile<Tile<pixelBytes>::side>(
      region.width, region.height, [&](int64_t x, int64_t y, int width, int height) {
        tile.loadTransposed(partAt<pixelBytes>(src, x, y), width, height);
        tile.store(partAt<pixelBytes>(dst, y, x), height, width);
      });
}

}  // namespace

template <int pixelBytes>
void transpose(Image<const char> src, Image<char> dst, const Region& region) {
  if (transposeShortRows<pixelBytes>(src, dst, region)) return;
  transposeTiles<pixelBytes>(src, dst, region);
}

template void transpose<1>(Image<const char>, Image<char>, const Region&);
template void transpose<2>(Image<const char>, Image<char>, const Region&);
template void transpose<3>(Image<const char>, Image<char>, const Region&);
template void transpose<4>(Image<const char>, Image<char>, const Region&);
template void transpose<6>(Image<const char>, Image<char>, const Region&);
template void transpose<8>(Image<const char>, Image<char>, const Region&);
template void transpose<12>(Image<const char>, Image<char>, const Region&);
template void transpose<16>(Image<const char>, Image<char>, const Region&);

namespace {

template <int pixelBytes>
NuqStatus callInPlace(void* image, int32_t step, NuqSize size) {
  if (NuqStatus status = firstError(notNull(image), notEmpty(size))) return status;
  if (size.width != size.height) return nuqErrSize;
  transposeInPlace<pixelBytes>({static_cast<char*>(image), step}, size.width);
  return nuqOk;
}

// If both pointers are equal, the image is transposed in place. With one channel, and with 8u C4,
// which is an alias of 32s C1, the source's step is then ignored. With other layouts, both steps
// must be equal, too.
template <int pixelBytes, bool isOneChannel>
NuqStatus call(const void* src, int32_t srcStep, void* dst, int32_t dstStep, NuqSize size) {
  if (src == dst && (isOneChannel || srcStep == dstStep)) {
    return callInPlace<pixelBytes>(dst, dstStep, size);
  }
  if (NuqStatus status = firstError(notNull(src, dst), notEmpty(size))) return status;
  transpose<pixelBytes>(
      {static_cast<const char*>(src), srcStep}, {static_cast<char*>(dst), dstStep}, size);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define FORMS(type, T, channels)                                                           \
  NuqStatus nuqiTranspose_##type##_C##channels##R(                                         \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) {           \
    return call<channels * sizeof(T), channels == 1>(src, srcStep, dst, dstStep, roiSize); \
  }                                                                                        \
  NuqStatus nuqiTranspose_##type##_C##channels##IR(                                        \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize) {                                    \
    return callInPlace<channels * sizeof(T)>(srcDst, srcDstStep, roiSize);                 \
  }
#define SAME(name, as)                                        \
  NUQI_ALIAS(nuqiTranspose_##name##R, nuqiTranspose_##as##R); \
  NUQI_ALIAS(nuqiTranspose_##name##IR, nuqiTranspose_##as##IR)

FORMS(8u, uint8_t, 1)
FORMS(8u, uint8_t, 3)
FORMS(16u, uint16_t, 1)
FORMS(16u, uint16_t, 3)
FORMS(16u, uint16_t, 4)
FORMS(32s, int32_t, 1)
FORMS(32s, int32_t, 3)
FORMS(32s, int32_t, 4)
SAME(8u_C4, 32s_C1);
SAME(16s_C1, 16u_C1);
SAME(16s_C3, 16u_C3);
SAME(16s_C4, 16u_C4);
SAME(32f_C1, 32s_C1);
SAME(32f_C3, 32s_C3);
SAME(32f_C4, 32s_C4);
