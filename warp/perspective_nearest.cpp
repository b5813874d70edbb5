// Perspective warps that take the nearest pixel of the source. Pixels are moved as bits.
#include "warp/perspective.h"

namespace nuqi::warp {
namespace {

template <typename T, Layout layout>
struct Nearest {
  Image<const T> src;
  NuqPoint last;
  bool isChecked;  // whether there are points outside the source that show its border

  static constexpr bool hasParts = false;

  // Points between two pixels belong to the second. Outside the source they take its edge.
  NUQI_INLINE void sample(const Coordinates& x, const Coordinates& y, T* dst, int written) const {
    __m256i column, row;
    if (isChecked) {
      column = x.nearest();
      row = y.nearest();
      written &= bitsWithin(column, 0, last.x) & bitsWithin(row, 0, last.y);
    } else {
      column = (x + 0.5).truncated();
      row = (y + 0.5).truncated();
    }
    copyPixels(Blocks<T, layout>(src, limit(column, 0, last.x), limit(row, 0, last.y), true), dst,
               written);
  }
};

template <typename T, Layout layout>
NuqStatus drawNearest(const Tile& tile) {
  const Spec& spec = tile.spec;
  const Nearest<T, layout> nearest = {
      tile.source<T>(), {spec.srcSize.width - 1, spec.srcSize.height - 1}, spec.drawsAllRows};
  if (spec.drawsAllRows) {
    return drawPixels<T, layout>(tile, Reach::Outer, DividedPoints(tile), nearest);
  }
  return drawPixels<T, layout>(tile, reachOf(spec.border), PerspectivePoints(tile), nearest);
}

}  // namespace
}  // namespace nuqi::warp

PERSPECTIVE_WARPS(Nearest, nuqi::warp::drawNearest)
