#include "warp/rows.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

namespace nuqi::warp {
namespace {

Box boxOf(const Polygon& polygon) {
  Box box = {polygon.vertex[0], polygon.vertex[0]};
  for (int i = 1; i < polygon.count; ++i) {
    const Point& at = polygon.vertex[i];
    box.min = {std::min(box.min.x, at.x), std::min(box.min.y, at.y)};
    box.max = {std::max(box.max.x, at.x), std::max(box.max.y, at.y)};
  }
  return box;
}

// One side of a rectangle: `across` is the coordinate that it bounds. The sign is 1 for a lower
// bound, and -1 for an upper one.
struct Side {
  double Point::*along;
  double Point::*across;
  double sign;
  double bound;

  // Positive inside.
  double distance(const Point& point) const { return sign * (point.*across - bound); }
};

// The tolerance stops growing at this coordinate, so that it stays far below a pixel. Beyond it,
// rounding errors can exceed the tolerance.
constexpr double farAway = 1e8;

void clip(Polygon& polygon, const Side& side) {
  Polygon result;
  const auto add = [&](const Point& point) {
    if (result.count < 64) result.vertex[result.count++] = point;
  };
  for (int i = 0; i < polygon.count; ++i) {
    const Point& from = polygon.vertex[i];
    const Point& to = polygon.vertex[(i + 1) % polygon.count];
    const double start = side.distance(from), end = side.distance(to);
    if (start <= 0 && end < 0) continue;
    if (end != 0 && (start < 0 || end < 0)) {
      // The crossing is only as precise as the vertex that it is computed from. So if `from` is
      // very far away, start at `to`. Otherwise the order is fixed, because the last bits of smooth
      // edges depend on it.
      const bool isFar = std::abs(from.*side.across) > std::max(std::abs(to.*side.across), farAway);
      const Point &near = isFar ? to : from, &other = isFar ? from : to;
      Point crossing;
      crossing.*side.across = side.bound;
      crossing.*side.along =
          near.*side.along +
          ((side.bound - near.*side.across) * (other.*side.along - near.*side.along)) /
              (other.*side.across - near.*side.across);
      add(crossing);
      if (end < 0) continue;
    }
    add(to);
  }
  polygon = result;
}

// One side of a polygon, widened by the tolerance.
struct Edge {
  double top, bottom;  // it crosses the rows between these
  double left, right;  // its ends
  Point start;
  double slope, reach;  // reach: how far the tolerance widens it to either side in one row

  Edge() = default;
  Edge(const Point& from, const Point& to, double tolerance)
      : top(std::min(from.y, to.y) - tolerance),
        bottom(std::max(from.y, to.y) + tolerance),
        left(std::min(from.x, to.x)),
        right(std::max(from.x, to.x)),
        start(to),
        // One end of a horizontal edge is enough: the other end also belongs to the adjacent edge.
        slope(std::abs(to.y - from.y) < 1e-30 ? 0 : (to.x - from.x) / (to.y - from.y)),
        reach(std::abs(slope) * tolerance) {}
};

void ownPolygonRowSpans_64f(const Polygon& polygon, double tolerance, const Span& rows,
                            const Span& columns, Span* table) {
  constexpr double infinity = std::numeric_limits<double>::infinity();
  Edge edges[std::extent_v<decltype(Polygon::vertex)>];
  for (int i = 0; i < polygon.count; ++i) {
    edges[i] = {polygon.vertex[i], polygon.vertex[(i + 1) % polygon.count], tolerance};
  }
  for (int64_t i = rows.first; i <= rows.last; ++i) {
    const auto row = static_cast<double>(i);
    double left = infinity, right = -infinity;
    for (int k = 0; k < polygon.count; ++k) {
      const Edge& edge = edges[k];
      if (row < edge.top || row > edge.bottom) continue;
      const double at = std::fma(edge.slope, row - edge.start.y, edge.start.x);
      left = std::min(left, std::max(at - edge.reach, edge.left));
      right = std::max(right, std::min(at + edge.reach, edge.right));
    }
    *table++ = columns.between(left - tolerance, right + tolerance);
  }
}

}  // namespace

Polygon::Polygon(const Quad& quad) : count(4) {
  std::ranges::copy(quad.vertex, vertex);
}

double toleranceOf(const Box& box) {
  const auto& [min, max] = box;
  const double farthest = std::max({-min.x, -min.y, max.x, max.y});
  const double thickness = std::min(max.x - min.x, max.y - min.y);
  // A few hundred ulps of the largest coordinate, but no more than a millionth of the thickness.
  return std::clamp(1e-6 * thickness, 1e-13, 1e-13 * std::clamp(farthest, 1.0, farAway));
}

bool misses(const Quad& quad, const Corners& rect) {
  const Box box = ownQuadBounds_64f(quad);
  const auto& [min, max] = box;
  const auto [x0, y0, x1, y1] = rect.grownBy(toleranceOf(box));
  return min.x > x1 || min.y > y1 || max.x < x0 || max.y < y0;
}

bool isWithin(const Quad& quad, const Corners& rect) {
  return std::ranges::all_of(quad.vertex, [&](const Point& at) {
    return rect.x0 <= at.x && at.x <= rect.x1 && rect.y0 <= at.y && at.y <= rect.y1;
  });
}

void ownPolygonClipToRect_64f(Polygon& polygon, const Corners& rect) {
  const Side sides[] = {{&Point::x, &Point::y, 1, rect.y0},
                        {&Point::x, &Point::y, -1, rect.y1},
                        {&Point::y, &Point::x, 1, rect.x0},
                        {&Point::y, &Point::x, -1, rect.x1}};
  const auto [min, max] = boxOf(polygon);
  bool isClipped = false;
  for (const Side& side : sides) {
    const bool cutsMin = side.distance(min) < 0, cutsMax = side.distance(max) < 0;
    if (cutsMin && cutsMax) {
      polygon.count = 0;
      return;
    }
    // Skip sides that clip nothing off: clip() would change which vertex comes first.
    if (!cutsMin && !cutsMax) continue;
    clip(polygon, side);
    isClipped = true;
  }
  if (!isClipped) return;
  const auto end =
      std::unique(polygon.vertex, polygon.vertex + polygon.count,
                  [](const Point& a, const Point& b) { return a.x == b.x && a.y == b.y; });
  polygon.count = static_cast<int>(end - polygon.vertex);
}

Span ownWarpQuadRowRanges(Polygon polygon, const NuqRectL& destination, Span* table) {
  const double tolerance = toleranceOf(boxOf(polygon));
  ownPolygonClipToRect_64f(polygon, Corners::of(destination).grownBy(tolerance));
  if (polygon.count <= 0) return emptySpan;
  const auto spanOf = [](int64_t first, int64_t count) {
    return Span{static_cast<int32_t>(first), static_cast<int32_t>(first + count - 1)};
  };
  const Span allRows = spanOf(destination.y, destination.height);
  const Span columns = spanOf(destination.x, destination.width);
  const auto [min, max] = boxOf(polygon);
  // Vertices that were very far away can miss the rectangle that they were clipped to, through
  // rounding errors.
  const Span rows = allRows.between(min.y - tolerance, max.y + tolerance);
  if (rows.isEmpty() || columns.between(min.x - tolerance, max.x + tolerance).isEmpty()) {
    return emptySpan;
  }
  if (table != nullptr) ownPolygonRowSpans_64f(polygon, tolerance, rows, columns, table);
  return rows;
}

}  // namespace nuqi::warp
