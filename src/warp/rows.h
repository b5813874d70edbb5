// The pixels of the destination that a warp draws: for each row, a span of columns.
//
// An initialisation maps a rectangle of the source to the destination and stores the spans of the
// resulting quadrangle. So drawing doesn't have to test whether the source points of its pixels lie
// in that rectangle.
#pragma once

#include "core/image.h"
#include "warp/quad.h"

namespace nuqi::warp {

// Both ends are inclusive, and the span is empty if first > last. `last` can be INT32_MAX, so loops
// over a span need 64-bit counters.
struct Span {
  int32_t first, last;

  bool isEmpty() const { return first > last; }
  int64_t count() const { return isEmpty() ? 0 : int64_t{last} - first + 1; }
  bool contains(int64_t x) const { return first <= x && x <= last; }
  Span intersection(const Span& other) const {
    return {first > other.first ? first : other.first, last < other.last ? last : other.last};
  }
  // The part between two coordinates, which may lie anywhere, and be infinite or NaN.
  Span between(double from, double to) const {
    if (!(from <= last && to >= first)) return {0, -1};
    return {from > first ? static_cast<int32_t>(std::ceil(from)) : first,
            to < last ? static_cast<int32_t>(std::floor(to)) : last};
  }
};
constexpr Span emptySpan = {0, -1};

// A convex polygon, with up to eight vertices once it is clipped. There is room for more, because
// rounding errors can turn barely convex quadrangles into other shapes.
struct Polygon {
  Point vertex[64];
  int count = 0;

  Polygon() = default;
  explicit Polygon(const Quad& quad);
};

// The tolerance for rounding errors. They move outlines slightly away from pixels that should lie
// on them, so pixels that lie outside by no more than this, along either axis, count as inside.
//
// It grows with the largest coordinate of both axes, since rotation carries the rounding errors of
// one axis over to the other, but stays negligible compared with the thickness of a thin outline.
double toleranceOf(const Box& box);

// Whether a quadrangle lies entirely to one side of a rectangle, and whether it lies inside it.
bool misses(const Quad& quad, const Corners& rect);
bool isWithin(const Quad& quad, const Corners& rect);

// Clips a polygon to a rectangle.
void ownPolygonClipToRect_64f(Polygon& polygon, const Corners& rect);

// Returns the rows of a destination that a polygon crosses, and writes the span of columns that it
// covers in each of them into a table, unless that is null. These spans can be empty.
Span ownWarpQuadRowRanges(Polygon polygon, const NuqRectL& destination, Span* table);

// The largest width and height of a source and of a destination.
constexpr int64_t largestSide = 0x1FFFFFF;
inline bool isTooLarge(const Region& size) {
  return size.width > largestSide || size.height > largestSide;
}

// The spans of consecutive rows.
struct RowTable {
  Span rows = emptySpan;
  const Span* spans = nullptr;  // one for each row, from rows.first on; null if there is no table

  Span of(int64_t y) const { return rows.contains(y) ? spans[y - rows.first] : emptySpan; }
};

}  // namespace nuqi::warp
