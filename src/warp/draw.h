// How affine and perspective warps draw: one object, such as DividedPoints, computes the source
// points of neighbouring pixels, and a sampler interpolates the source there.
//
//   return drawRuns(tile, Reach::Outer, DividedPoints(tile), [&](const Run& run, auto& points) {
//     ...
//   });
//
// Each row is drawn in up to three runs. Those at either end have points that may lie outside the
// source. Where rows are split is part of the result and must not change: affine warps accumulate
// the points of each run from its start, and the runs round differently (see Part).
#pragma once

#include <bit>

#include "warp/coordinates.h"
#include "warp/sample_points.h"
#include "warp/tile.h"

namespace nuqi::warp {

struct Run {
  int32_t x, y, count;
  enum Place {
    Left,    // before the columns inside the source, or in a row that has none
    Inside,  // all points lie inside the source, apart from rounding errors
    Right    // after them, which can be the whole row of a tile
  } place;
  // Whether the row lies above or below all rows that have runs inside. If there are none, every
  // row is below.
  bool isAbove, isBelow;

  bool isInside() const { return place == Inside; }
};

// Which part of a run is being sampled. The parts round differently in the last bit.
enum class Part {
  Inside,
  TailFour,  // the first four pixels of a tail of four to seven, inside the source
  OddLast,   // the last pixel of a tail with an odd number of pixels
  Edge,      // the runs at either end of a row
  EdgeBelow  // the same, in rows below all runs inside
};

// The bit of the last pixel of a tail with an odd number of pixels, else 0.
inline int oddLast(int written) {
  return std::popcount(static_cast<unsigned>(written)) % 2 == 0 ? 0 : (written + 1) / 2;
}

// Which pixels of a tile are drawn.
enum class Reach {
  Inner,  // those whose points lie inside the source
  Outer,  // also those that the source's edge or its border reaches
  Tile    // all
};

// For nearest and linear warps, which need no pixels outside the source for points inside it.
inline Reach reachOf(const BorderWord& border) {
  if (border.isAllInMemory() || border.is(nuqBorderTransparent)) return Reach::Inner;
  return border.is(nuqBorderConstant) ? Reach::Outer : Reach::Tile;
}

// Calls points.startAt(row) once, and for each row draw(run, points) for its runs, then
// points.nextRow(). If there is a points.findRow(columns), it is called first in each row, with the
// columns of all its runs. Returns nuqWarnQuadOutside if there was no run.
template <typename Points, typename Draw>
NuqStatus drawRuns(const Tile& tile, Reach reach, Points&& points, Draw draw) {
  const RowTable& inner = tile.spec.inner;
  const RowTable& drawn = reach == Reach::Inner ? inner : tile.spec.outer;
  const Span rows = reach == Reach::Tile ? tile.rows : drawn.rows.intersection(tile.rows);
  if (rows.isEmpty()) return nuqWarnQuadOutside;
  NuqStatus status = nuqWarnQuadOutside;
  Span innerRows = inner.rows.intersection(rows);
  if (innerRows.isEmpty()) innerRows = {rows.first, rows.first - 1};
  points.startAt(rows.first);
  for (int32_t y = rows.first; y <= rows.last; ++y, points.nextRow()) {
    const Span all = reach == Reach::Tile ? tile.columns : drawn.of(y).intersection(tile.columns);
    if (all.isEmpty()) continue;
    status = nuqOk;
    if constexpr (requires { points.findRow(all); }) points.findRow(all);
    Span inside = inner.of(y);
    if (inside.last > all.last) inside.last = all.last;
    if (inside.isEmpty()) {
      inside = {all.last + 1, all.last};
    } else if (inside.first < all.first) {
      inside.first = all.first;
    }
    const int32_t right = inside.isEmpty() ? inside.first : inside.last + 1;
    const bool isAbove = y < innerRows.first;
    const bool isBelow = y > innerRows.last;
    const auto run = [&](int32_t first, int32_t end, Run::Place place) {
      if (first < end) draw(Run{first, y, end - first, place, isAbove, isBelow}, points);
    };
    run(all.first, inside.first, Run::Left);
    run(inside.first, right, Run::Inside);
    run(right, all.last + 1, Run::Right);
  }
  return status;
}

// Loads the next register of points. `left` is the number of points that remain.
template <typename T>
NUQI_INLINE Points<CoordinatesOf<RealOf<T>>> pointsAt(const double* x, const double* y,
                                                      int64_t left, bool areInside) {
  return {{x, left, areInside}, {y, left, areInside}, lanesLeft<T>(left)};
}

}  // namespace nuqi::warp
