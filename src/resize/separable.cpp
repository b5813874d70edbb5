/*
 * Resizes tiles by filtering source rows into a ring of float rows and summing those into results.
 * resizeSeparably copies a tile if the spec changes nothing; otherwise it splits it into an inner
 * part and edges and gives each to resizePart. The parts run one after another and lay out the
 * same work buffer afresh, so no filtered row passes from one to the next.
 */
#include "resize/separable.h"

#include "core/finite.h"
#include "core/float_environment.h"
#include "data/copy.h"
#include "resize/memory_needs.h"

namespace nuqi::resize {

template <typename T>
void resizePart(Image<const T> src, Image<T> dst, const Region& part, int channels,
                const Taps<>& columns, const Taps<>& rows, BufferAreas areas, PartKind kind) {
  const int64_t elements = part.width * channels;
  const PartColumns partColumns(columns, part.width);
  const RowFilter<T> filter = rowFilter<T>(channels, columns.count, kind);
  const RowCombiner<T> combine = rowCombiner<T>(rows.count, kind);
  const auto [ring, held] = PartAreas(dst.pixels, elements, rows.count, areas);
  // resizeRows refills `held` before each call of the second function, which therefore keeps just
  // the address of its first entry.
  resizeRows(
      rows, part.height, ring, held,
      [&](int64_t y, float* filtered) { filter(partColumns, src.row(y), filtered); },
      [&, first = held.data()](int64_t y) { combine(first, rows, y, dst.row(y), elements); });
}

ByteCount filterNeeds(int64_t width, int channels, int64_t taps) {
  BufferAreas areas;
  // The null pointer is there for its type: nothing is stored, and the room reserved doesn't
  // depend on the address.
  PartAreas(static_cast<float*>(nullptr), width * channels, taps, areas);
  return areas.bytes();
}

template <typename T>
bool keepsPixels(const Tile<T>& tile, int channels) {
  constexpr uint32_t modes = mxcsr::rounding | mxcsr::flushToZero | mxcsr::denormalsAreZero;
  if ((ownGetMxcsr() & modes) != mxcsr::roundNearest) return false;
  // The first source pixel and the number of pixels under the taps of a run of results. With 4
  // taps, 10 results and index[i] = i, that is -1 to 11, or 13 pixels, unless place() clamps an
  // end.
  const auto reachOf = [](const Taps<>& taps, int64_t results) {
    const int64_t first = taps.place(0, 1 - taps.count / 2);
    return std::pair(first, taps.place(results - 1, taps.count / 2) + 1 - first);
  };
  const auto [left, width] = reachOf(columnsOf<float>(tile), tile.size.width);
  const auto [top, height] = reachOf(rowsOf<float>(tile), tile.size.height);
  const Image<const T> pixels = {tile.src.row(top) + left * channels, tile.src.step};
  return areFinite<true>(pixels, {width * channels, height});
}
template bool keepsPixels(const Tile<float>&, int);
template bool keepsPixels(const Tile<double>&, int);

template <typename T>
void resizeSeparably(const Tile<T>& tile, int channels, PartKind edge) {
  if (isCopy(tile, channels)) {
    return copyRegion(tile.src, tile.dst, tile.size.width * channels, tile.size.height);
  }
  const auto resize = [&](const NuqRectL& part, PartKind kind) {
    // Pixels come from the whole tile's source, as the shifted taps already lead to the part; the
    // destination has to be moved.
    resizePart(tile.src, tile.dstAt(part, channels), {part.width, part.height}, channels,
               columnsOf<float>(tile).from(part.x), rowsOf<float>(tile).from(part.y),
               BufferAreas(tile.buffer, Spec::alignment), kind);
  };
  splitTile(
      tile, [&](const NuqRectL& part) { resize(part, edge); },
      [&](const NuqRectL& part) { resize(part, PartKind::Inner); });
}

#define FOR_TYPE(T)                                                                     \
  template void resizePart(Image<const T>, Image<T>, const Region&, int, const Taps<>&, \
                           const Taps<>&, BufferAreas, PartKind);                       \
  template void resizeSeparably(const Tile<T>&, int, PartKind);
// The definitions live in this file, so a new pixel type needs a line here to link.
FOR_TYPE(uint8_t)
FOR_TYPE(uint16_t)
FOR_TYPE(int16_t)
FOR_TYPE(float)

}  // namespace nuqi::resize
