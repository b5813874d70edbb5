// How a warp draws: a rule gives the source points of neighbouring pixels, and a sampler reads
// them.
//
//   return drawRuns(tile, Reach::Outer, DividedPoints(tile), [&](const Run& run, auto& points) {
//     ...
//   });
//
// A row is drawn in up to three runs, those at the ends with points that may lie outside the
// source. Sums of floats begin anew in each run, so the cut is part of the result.
#pragma once

#include <bit>

#include "warp/coordinates.h"
#include "warp/sample_points.h"
#include "warp/tile.h"

namespace nuqi::warp {

struct Run {
  int32_t x, y, count;
  enum Place {
    Left,    // at the beginning of a row or all of it
    Inside,  // all points lie within the source, but for rounding
    Right
  } place;
  bool isAbove, isBelow;  // all rows with runs inside; without any, all are below

  bool isInside() const { return place == Inside; }
};

// Which pixels of a run are sampled: last bits of floats differ.
enum class Part {
  Inside,
  FourLeft,  // of a run inside the source, when there are less than eight
  OddLast,   // of an odd number
  Edge,
  EdgeBelow  // in the rows below all runs inside
};

// The bit of the last pixel of a group that isn't whole, where their number is odd.
inline int oddLast(int written) {
  return std::popcount(static_cast<unsigned>(written)) % 2 == 0 ? 0 : (written + 1) / 2;
}

// Which pixels of a tile are drawn.
enum class Reach {
  Inner,  // whose points lie inside the source
  Outer,  // those that the border's pixels reach
  Tile
};

// Of interpolations that read no pixels beyond the source.
inline Reach reachOf(const BorderWord& border) {
  if (border.isAllInMemory() || border.is(nuqBorderTransparent)) return Reach::Inner;
  return border.is(nuqBorderConstant) ? Reach::Outer : Reach::Tile;
}

// Calls points.startAt(row) once, then for each row draw(run, points) for its runs, and
// points.nextRow(). Points that are found for a whole row at once are told its columns first, by
// points.findRow(columns). Returns nuqWarnQuadOutside when there was no run.
template <typename Points, typename Draw>
NuqStatus drawRuns(const Tile& tile, Reach reach, Points&& points, Draw draw) {
  const RowTable& inner = tile.spec.inner;
  const RowTable& drawn = reach == Reach::Inner ? inner : tile.spec.outer;
  const Span rows = reach == Reach::Tile ? tile.rows : drawn.rows.within(tile.rows);
  if (rows.isEmpty()) return nuqWarnQuadOutside;
  NuqStatus status = nuqWarnQuadOutside;
  Span innerRows = inner.rows.within(rows);
  if (innerRows.isEmpty()) innerRows = {rows.first, rows.first - 1};
  points.startAt(rows.first);
  for (int32_t y = rows.first; y <= rows.last; ++y, points.nextRow()) {
    const Span all = reach == Reach::Tile ? tile.columns : drawn.of(y).within(tile.columns);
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

// Some points side by side, of which so many are left.
template <typename T>
NUQI_INLINE Points<CoordinatesOf<RealOf<T>>> pointsAt(const double* x, const double* y,
                                                      int64_t left, bool areInside) {
  return {{x, left, areInside}, {y, left, areInside}, lanesLeft<T>(left)};
}

}  // namespace nuqi::warp
