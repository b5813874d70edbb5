// Nearest-neighbour resizing.
#include <nuqi/resize_nearest.h>

#include "data/copy.h"
#include "frame/alias.h"
#include "resize/entries.h"
#include "resize/nearest.h"
#include "resize/tile.h"

namespace nuqi::resize {
namespace {

// Resizes by copying one source pixel per result, without any arithmetic on pixel values. The init
// entries store a source index for each result column and row in the spec, which the image entries
// then read through resizeTile. For each tile, resizeNearest tries the special cases first: a
// plain copy, then a constant step of 1 to 4 pixels, then a byte gather, and last a loop over
// single pixels.
NuqStatus init(const Sizes& sizes, NuqDataType type, void* memory) {
  if (NuqStatus status =
          firstError(notNull(memory), sizes.check(), checkType(type), sizes.checkLimit())) {
    return status;
  }
  buildSpec(memory, sizes, {nuqInterNearest}, {1, 1}, placeNearest);
  return nuqOk;
}

// Copies every factor-th pixel, by treating the pixels in between as channels to be dropped.
template <int pixelBytes, int factor, typename RowOf>
void pickPixels(Image<const char> src, Image<char> dst, int64_t width, int64_t height,
                RowOf rowOf) {
  // The lowest set bit of the pixel size is the largest power of two that divides it. A 12-byte
  // pixel becomes 3 elements of 4 bytes; with factor 2, the mover sees 6 source channels and keeps
  // 3.
  constexpr int elementBytes = pixelBytes & -pixelBytes, elements = pixelBytes / elementBytes;
  constexpr Channels channels = {.source = factor * elements, .destination = elements};
  copyRows(src, dst, width * pixelBytes, height, rowOf, [=](const char* from, char* to) {
    PixelMover<channels, elementBytes>{{from}, {to}}.moveRow(width);
  });
}

template <int pixelBytes, typename T>
void resizeNearest(const Tile<T>& tile) {
  const Image<const char> src = bytesOf(tile.src);
  const Image<char> dst = bytesOf(tile.dst);
  // Indices count from the start of the whole source, but tile.src starts at tile.source. So
  // origin and first are subtracted wherever an index is used.
  const int32_t* const index = tile.spec.x.index + tile.place.x;
  const int32_t* const rows = tile.spec.y.index + tile.place.y;
  const int64_t origin = tile.source.x, width = tile.size.width;
  const auto rowOf = [=, first = tile.source.y](int64_t y) { return rows[y] - first; };
  const auto copy = [&](auto copyRow) {
    copyRows(src, dst, width * pixelBytes, tile.size.height, rowOf, copyRow);
  };
  if (tile.spec.x.isCopy() && tile.spec.y.isCopy()) {
    return copyRegion(src, dst, width * pixelBytes, tile.size.height);
  }
  if constexpr (pixelBytes < 16) {
    const auto pickOneOf = [&]<int factor>(std::integral_constant<int, factor>) {
      const char* const first = src.pixels + (index[0] - origin) * pixelBytes;
      pickPixels<pixelBytes, factor>({first, src.step}, dst, width, tile.size.height, rowOf);
    };
    // Positions drift away from those of an integer factor in one direction only, so that checking
    // the last one is enough.
    const int64_t last = width - 1, distance = width < 8 ? -1 : index[last] - index[0];
    // With 100 pixels, last is 99, and indices from 5 to 203 are 198 apart, which selects factor
    // 2. A single pixel would match every factor with its distance of 0; the -1 for narrow tiles
    // rules that out.
    if (distance == last) return pickOneOf(std::integral_constant<int, 1>{});
    if (distance == 2 * last) return pickOneOf(std::integral_constant<int, 2>{});
    if (distance == 3 * last) return pickOneOf(std::integral_constant<int, 3>{});
    if (distance == 4 * last) return pickOneOf(std::integral_constant<int, 4>{});
  }
  if constexpr (pixelBytes <= 4) {
    BufferAreas areas(tile.buffer, Spec::alignment);
    const ByteGather<pixelBytes, 1> taps(
        index, origin, width, areas, 4 * (width + tile.size.height));
    // The taps are prepared once per tile and reused for its rows. If they can't be used for these
    // positions, the loop below takes over.
    if (taps.isUsable()) {
      return copy([&](const char* from, char* to) { gatherBytes(taps, from, to); });
    }
  }
  // Works for any positions and pixel sizes, including 16 bytes, which skip the faster paths
  // above. The size is a compile-time constant, so each memcpy has a fixed length.
  copy([=](const char* from, char* to) {
#pragma GCC unroll 8
    for (int64_t x = 0; x < width; ++x) {
      std::memcpy(to + x * pixelBytes, from + (index[x] - origin) * pixelBytes, pixelBytes);
    }
  });
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  return resizeTile(call, {nuqInterNearest}, resizeNearest<channels * sizeof(T), T>);
}

}  // namespace
}  // namespace nuqi::resize

using namespace nuqi;
using namespace nuqi::resize;

NuqStatus nuqiResizeNearestInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec) {
  return init({srcSize, dstSize}, nuqDataType8u, spec);
}
NUQI_ALIAS(nuqiResizeNearestInit_16u, nuqiResizeNearestInit_8u);
NUQI_ALIAS(nuqiResizeNearestInit_16s, nuqiResizeNearestInit_8u);
NUQI_ALIAS(nuqiResizeNearestInit_32f, nuqiResizeNearestInit_8u);
NuqStatus nuqiResizeNearestInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                  NuqDataType dataType, void* spec) {
  return init({srcSize, dstSize}, dataType, spec);
}

// Pixels are moved as bytes, so 16s needs no code of its own and is aliased to 16u below.
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Nearest, 8u, uint8_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Nearest, 16u, uint16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Nearest, 32f, float)

#define SAME(layout)                                                          \
  NUQI_ALIAS(nuqiResizeNearest_16s_##layout, nuqiResizeNearest_16u_##layout); \
  NUQI_ALIAS(nuqiResizeNearest_16s_##layout##_L, nuqiResizeNearest_16u_##layout##_L);
SAME(C1R)
SAME(C3R)
SAME(C4R)
