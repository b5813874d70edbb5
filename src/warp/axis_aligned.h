// Affine warps without rotation or shear. All rows inside the source sample the same columns of it,
// so these are located only once, for a strip of columns at a time.
//
//   Columns columns(tile, ...)
//   columns.add(i, x, count)      the x coordinates of some columns, from the strip's i-th one on
//   columns.finish(count)         all columns have been added
//   columns.draw(y, dst, count)   draws one row of the strip, at this y coordinate in the source
#pragma once

#include <algorithm>

#include "warp/affine_points.h"

namespace nuqi::warp {

constexpr int32_t stripColumns = 2048;

// Whether drawAxisAligned can draw this tile, and whether it pays.
//
// All rows inside the source must cover the same columns, which they don't if a quadrangle warp
// draws a slanted part of the source. Rows of the destination must not overlap, since all rows of a
// strip are drawn before the next strip. For a few pixels, locating columns takes longer than it
// saves.
inline bool isAxisAligned(const Tile& tile) {
  const Spec& spec = tile.spec;
  if (spec.toSource[0][1] != 0 || spec.toSource[1][0] != 0) return false;
  const Span rows = spec.inner.rows.intersection(tile.rows);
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

// Whether the columns are consecutive.
inline bool areConsecutive(const int32_t* columns, int32_t count) {
  if (count == 0 || columns[count - 1] - columns[0] != count - 1) return false;
  int32_t differences = 0;  // no early exit, so that the compiler vectorizes the loop
  for (int32_t i = 1; i < count; ++i) differences |= columns[i] - columns[i - 1] - 1;
  return differences == 0;
}

// Draws the pixels whose points lie inside the source, and returns their number. Only for tiles
// with isAxisAligned(tile).
template <typename Columns, typename... Arguments>
__attribute__((noinline)) int64_t drawAxisAligned(
    const Tile& tile, Reach reach, const AffinePoints& source, const Arguments&... arguments) {
  Columns columns(tile, arguments...);
  AffinePoints rest;  // continues from strip to strip
  int64_t drawn = 0;
  // `all` is the number of columns inside the source, which the first run tells.
  for (int32_t first = 0, all = 1; first < all; first += stripColumns) {
    int32_t count = 0;
    drawRuns(tile, reach, AffinePoints(source), [&](const Run& run, AffinePoints& points) {
      if (!run.isInside()) return;
      if (count == 0) {
        if (first == 0) rest = points, rest.startRun(run);
        all = run.count, count = std::min(all - first, stripColumns);
        for (int32_t i = 0; i < count; i += PointBlock::maxPoints) {
          alignas(32) double x[PointBlock::maxPoints];
          const int32_t size = std::min(count - i, PointBlock::maxPoints);
          rest.nextColumns(x, size);
          columns.add(i, x, size);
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
