// Resizing by repeating or leaving out pixels.
#include <nuqi/resize_nearest.h>

#include "frame/alias.h"
#include "resize/entries.h"
#include "resize/nearest.h"
#include "resize/tile.h"

namespace nuqi::resize {
namespace {

// The type is checked but not handed to buildSpec, so the spec is the same for each accepted type.
// The aliases of the 8u function rest on this.
NuqStatus init(const Sizes& sizes, NuqDataType type, void* buffer) {
  if (NuqStatus status =
          firstError(notNull(buffer), sizes.check(), checkType(type), sizes.checkLimit())) {
    return status;
  }
  buildSpec(buffer, sizes, {nuqInterNearest}, {1, 1}, placeNearest);
  return nuqOk;
}

template <int pixelBytes>
void resizeNearest(const Tile<char>& tile) {
  // The tables count results from the start of the whole image. Moving them on by the tile's place
  // lets the loops below count from 0.
  const int32_t* const index = tile.spec.x.index + tile.place.x;
  const int32_t* const rows = tile.spec.y.index + tile.place.y;
  // The indices are pixels of the whole source, while tile.src points to the pixel at tile.source.
  // With an origin of 100, index 105 is read 5 pixels after the pointer.
  const int64_t origin = tile.source.x, width = tile.size.width;
  const auto copy = [&](auto copyRow) {
    copyRows(
        tile.src, tile.dst, width * pixelBytes, tile.size.height,
        [=](int64_t y) { return rows[y] - tile.source.y; }, copyRow);
  };
  // Small pixels are picked by byte shuffles if the taps allow it. If they don't, control falls
  // through to the loop below, which takes pixels of any size.
  if constexpr (pixelBytes <= 4) {
    BufferAreas areas(tile.buffer, Spec::alignment);
    const ByteTaps<pixelBytes, 1> taps(index, origin, width, areas, 4 * (width + tile.size.height));
    if (taps.isUsable()) {
      return copy([&](const char* src, char* dst) { pickBytes(taps, src, dst); });
    }
  }
  copy([=](const char* src, char* dst) {
#pragma GCC unroll 8
    // The size given to memcpy is a constant, so a pixel can be moved by plain loads and stores
    // without having to be aligned.
    for (int64_t x = 0; x < width; ++x) {
      std::memcpy(dst + x * pixelBytes, src + (index[x] - origin) * pixelBytes, pixelBytes);
    }
  });
}

template <int channels, typename T>
NuqStatus resizeImage(const Arguments<T>& call) {
  // Pixels are moved as bytes, so only the product of channels and element size matters: three
  // channels of uint16_t are 6 bytes. Place, source and size stay in pixels.
  return resizeTile(call, {nuqInterNearest}, [](const Tile<T>& tile) {
    const auto& [spec, src, dst, place, source, size, border, buffer] = tile;
    resizeNearest<channels * sizeof(T)>(
        {spec, bytesOf(src), bytesOf(dst), place, source, size, border, buffer});
  });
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

// There are no entries of their own for 16s: copying doesn't depend on the sign, so the aliases
// below lead to those for 16u.
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Nearest, 8u, uint8_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Nearest, 16u, uint16_t)
NUQI_RESIZE_ENTRIES(NUQI_RESIZE_PLAIN, Nearest, 32f, float)

#define SAME(layout)                                                          \
  NUQI_ALIAS(nuqiResizeNearest_16s_##layout, nuqiResizeNearest_16u_##layout); \
  NUQI_ALIAS(nuqiResizeNearest_16s_##layout##_L, nuqiResizeNearest_16u_##layout##_L);
SAME(C1R)
SAME(C3R)
SAME(C4R)
