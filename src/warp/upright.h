// Affine warps that don't turn: all their rows inside the source show the same columns of it, which
// are found once, a strip of them at a time.
//
//   Columns columns(tile, ...)
//   columns.add(i, x, count)          the points of some columns, from the i-th one of the strip on
//   columns.finish(count)             all of them are there
//   columns.draw(place, dst, count)   one row of the strip, by its place in the source
#pragma once

#include <algorithm>

#include "warp/affine_points.h"

namespace nuqi::warp {

constexpr int32_t stripColumns = 2048;

// Whether all rows inside the source have the same columns, which those of a slanted part of it
// don't, and enough pixels: for a few, finding columns takes longer than it saves. Not where rows
// of the destination overlap: all rows of a strip are drawn before the next.
inline bool isUpright(const Tile& tile) {
  const Spec& spec = tile.spec;
  if (spec.toSource[0][1] != 0 || spec.toSource[1][0] != 0) return false;
  const Span rows = spec.inner.rows.within(tile.rows);
  const int64_t width = tile.columns.count();
  if (width < 8 || width * rows.count() < 64) return false;
  const auto differs = [&](const Span& a, const Span& b) {
    return a.first != b.first || a.last != b.last;
  };
  for (int64_t y = rows.first; y < rows.last; ++y) {
    if (differs(spec.inner.of(y), spec.inner.of(y + 1))) return false;
  }
  return std::abs(tile.dst.step) >= width * tile.pixelBytes;
}

// Whether columns lie side by side, from the first one to the last.
inline bool areNeighbours(const int32_t* columns, int32_t count) {
  if (count == 0 || columns[count - 1] - columns[0] != count - 1) return false;
  int32_t differences = 0;  // of all, which the compiler takes eight at a time
  for (int32_t i = 1; i < count; ++i) differences |= columns[i] - columns[i - 1] - 1;
  return differences == 0;
}

// Draws what lies inside the source, and tells how many pixels that were. Only for upright tiles.
template <typename Columns, typename... Arguments>
__attribute__((noinline)) int64_t drawUpright(
    const Tile& tile, Reach reach, const AffinePoints& source, const Arguments&... arguments) {
  Columns columns(tile, arguments...);
  AffinePoints rest;  // of the columns
  int64_t drawn = 0;
  for (int32_t first = 0, all = 1; first < all; first += stripColumns) {
    int32_t count = 0;
    drawRuns(tile, reach, AffinePoints(source), [&](const Run& run, AffinePoints& points) {
      if (!run.isInside()) return;
      if (count == 0) {
        if (first == 0) rest = points, rest.startRun(run);
        all = run.count, count = std::min(all - first, stripColumns);
        for (int32_t i = 0; i < count; i += PointBlock::most) {
          alignas(32) double x[PointBlock::most];
          const int32_t some = std::min(count - i, PointBlock::most);
          rest.nextColumns(x, some);
          columns.add(i, x, some);
        }
        columns.finish(count);
      }
      columns.draw(points.row(), tile.at(run.x + first, run.y), count);
      drawn += count;
    });
  }
  return drawn;
}

}  // namespace nuqi::warp
