// Which pixels of a destination a warp draws: for each row, a span of columns.
//
// An initialisation maps a rectangle of the source into the destination and keeps the spans of the
// quadrangle that it becomes. Drawing then meets no pixel whose source point lies elsewhere.
#pragma once

#include "core/image.h"
#include "warp/quad.h"

namespace nuqi::warp {

// Inclusive; empty where first is beyond last. The last one can be the largest int32_t there is:
// loops over a span count in 64 bits.
struct Span {
  int32_t first, last;

  bool isEmpty() const { return first > last; }
  int64_t count() const { return isEmpty() ? 0 : int64_t{last} - first + 1; }
  bool contains(int64_t x) const { return first <= x && x <= last; }
  Span within(const Span& other) const {
    return {first > other.first ? first : other.first, last < other.last ? last : other.last};
  }
  // Those between two places, which may lie anywhere and be infinite or no numbers.
  Span between(double from, double to) const {
    if (!(from <= last && to >= first)) return {0, -1};
    return {from > first ? static_cast<int32_t>(std::ceil(from)) : first,
            to < last ? static_cast<int32_t>(std::floor(to)) : last};
  }
};
constexpr Span emptySpan = {0, -1};

// Convex, and with up to eight vertices once it is clipped. Rounding can make others of quadrangles
// at the edge of what is accepted; the room is for those.
struct Polygon {
  Point vertex[64];
  int count = 0;

  Polygon() = default;
  explicit Polygon(const Quad& quad);
};

// Rounding leaves outlines a little beside the pixels that they are meant to pass. Pixels no
// farther outside than this, along either axis, lie inside. It grows with how far the outline
// reaches along any axis, since turning brings the rounding of one to the other, but not to where
// it would count next to a thin outline.
double slackOf(const Box& box);

// Whether a quadrangle lies beside a rectangle, and whether it lies in it.
bool misses(const Quad& quad, const Corners& rect);
bool isWithin(const Quad& quad, const Corners& rect);

// Cuts off what lies outside a rectangle.
void ownPolygonClipToRect_64f(Polygon& polygon, const Corners& rect);

// The rows of a destination that a polygon covers. Their spans are written into a table, unless it
// is null. Without any, the result is empty.
Span ownWarpQuadRowRanges(Polygon polygon, const NuqRectL& destination, Span* table);

// The sides of a source and a destination that tables can be made for.
constexpr int64_t largestSide = 0x1FFFFFF;
inline bool isTooLarge(const Region& size) {
  return size.width > largestSide || size.height > largestSide;
}

// The spans of some rows.
struct RowTable {
  Span rows = emptySpan;
  const Span* spans = nullptr;  // from rows.first on

  Span of(int64_t y) const { return rows.contains(y) ? spans[y - rows.first] : emptySpan; }
};

}  // namespace nuqi::warp
