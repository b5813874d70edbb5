#include "warp/rows.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace nuqi::warp {
namespace {

Box boxOf(const Polygon& polygon) {
  Box box = {polygon.vertex[0], polygon.vertex[0]};
  for (int i = 1; i < polygon.count; ++i) {
    const Point& at = polygon.vertex[i];
    box.least = {std::min(box.least.x, at.x), std::min(box.least.y, at.y)};
    box.most = {std::max(box.most.x, at.x), std::max(box.most.y, at.y)};
  }
  return box;
}

// One side of a rectangle: the coordinate that it bounds, and the sign that makes more of it less
// inside.
struct Side {
  double Point::*along;
  double Point::*across;
  double sign;
  double bound;

  // Positive inside.
  double distance(const Point& point) const { return sign * (point.*across - bound); }
};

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
      Point crossing;
      crossing.*side.across = side.bound;
      crossing.*side.along = from.*side.along + ((side.bound - from.*side.across) *
                                                 (to.*side.along - from.*side.along)) /
                                                    (to.*side.across - from.*side.across);
      add(crossing);
      if (end < 0) continue;
    }
    add(to);
  }
  polygon = result;
}

// Whether two numbers are at most two representable ones apart.
bool areNeighbours(double a, double b) {
  return std::bit_cast<uint64_t>(a) - std::bit_cast<uint64_t>(b) + 2 <= 4;
}

// Rounding leaves vertices a little beside the edge that the ones around them lie on.
void snap(Polygon& polygon, double Point::*along, double Point::*across, int i, double first,
          double last) {
  const Point &previous = polygon.vertex[i - 1], &next = polygon.vertex[(i + 1) % polygon.count];
  Point& at = polygon.vertex[i];
  const double edge = previous.*across;
  if (edge == next.*across && (edge == first || edge == last) &&
      (at.*along == previous.*along || at.*along == next.*along) &&
      areNeighbours(at.*across, edge)) {
    at.*across = edge;
  }
}

// One side of a polygon, from its top vertex down.
class Edge {
 public:
  Edge(const Polygon& polygon, int top, int direction)
      : polygon_(polygon), direction_(direction), end_(top) {
    next();
  }

  // Rows only grow.
  double at(int64_t row) {
    while (polygon_.vertex[end_].y < static_cast<double>(row) && left_ > 0) next();
    return std::fma(slope_, static_cast<double>(row) - start_.y, start_.x);
  }

 private:
  void next() {
    Point end;
    do {
      start_ = polygon_.vertex[end_];
      end_ = (end_ + direction_ + polygon_.count) % polygon_.count;
      end = polygon_.vertex[end_];
    } while (--left_ > 0 && end.y == start_.y);
    slope_ = (end.x - start_.x) / (end.y - start_.y);
  }

  const Polygon& polygon_;
  int direction_, end_, left_ = polygon_.count;
  Point start_{};
  double slope_ = 0;
};

void ownPolygonRowSpans_64f(const Polygon& polygon, const Span& rows, const Span& columns,
                            bool isUpright, Span* table) {
  const auto& vertex = polygon.vertex;
  const auto store = [&](int64_t row, double left, double right) {
    double first = std::ceil(left), last = std::floor(right);
    // Pixel centres that only rounding leaves outside are inside.
    if (1 + left - first < 1e-13) --first;
    if (1 - right + last < 1e-13) ++last;
    table[row - rows.first] = columns.between(first, last);
  };
  const auto top = std::min_element(vertex, vertex + polygon.count,
                                    [](const Point& a, const Point& b) { return a.y < b.y; });
  const bool isFlat = std::all_of(vertex, vertex + polygon.count,
                                  [&](const Point& point) { return point.y == top->y; });
  if (isFlat) {
    const auto [left, right] = std::minmax(vertex[0].x, vertex[polygon.count > 1 ? 1 : 0].x);
    table[0] = columns.between(left, right);
    return;
  }
  Edge backward(polygon, static_cast<int>(top - vertex), -1);
  Edge forward(polygon, static_cast<int>(top - vertex), 1);
  for (int64_t row = rows.first; row <= rows.last; ++row) {
    const double b = backward.at(row), f = forward.at(row);
    store(row, isUpright ? b : f, isUpright ? f : b);
  }
}

}  // namespace

Polygon::Polygon(const Quad& quad) : count(4) {
  std::ranges::copy(quad.vertex, vertex);
}

void ownPolygonClipToRect_64f(Polygon& polygon, const NuqRectL& rect) {
  const auto [x0, y0, x1, y1] = Corners::of(rect);
  const auto [least, most] = boxOf(polygon);
  if (y0 > most.y || least.y > y1 || x0 > most.x || least.x > x1) {
    polygon.count = 0;
    return;
  }
  if (most.y <= y1 && least.y >= y0 && most.x <= x1 && least.x >= x0) return;
  // A side that cuts nothing off also leaves the first vertex where it is.
  if (least.y < y0) clip(polygon, {&Point::x, &Point::y, 1, y0});
  if (most.y > y1) clip(polygon, {&Point::x, &Point::y, -1, y1});
  if (least.x < x0) clip(polygon, {&Point::y, &Point::x, 1, x0});
  if (most.x > x1) clip(polygon, {&Point::y, &Point::x, -1, x1});
  for (int i = 1; i < polygon.count; ++i) {
    snap(polygon, &Point::y, &Point::x, i, x0, x1);
    snap(polygon, &Point::x, &Point::y, i, y0, y1);
  }
  const auto end =
      std::unique(polygon.vertex, polygon.vertex + polygon.count,
                  [](const Point& a, const Point& b) { return a.x == b.x && a.y == b.y; });
  polygon.count = static_cast<int>(end - polygon.vertex);
}

Span ownWarpQuadRowRanges(Polygon polygon, const NuqRectL& destination, bool isUpright,
                          Span* table) {
  ownPolygonClipToRect_64f(polygon, destination);
  if (polygon.count <= 0) return emptySpan;
  const auto spanOf = [](int64_t first, int64_t count) {
    return Span{static_cast<int32_t>(first), static_cast<int32_t>(first + count - 1)};
  };
  const Span allRows = spanOf(destination.y, destination.height);
  const Span columns = spanOf(destination.x, destination.width);
  const auto [least, most] = boxOf(polygon);
  // Far from the source, rounding leaves vertices beside the destination that they were cut to.
  const Span rows = allRows.between(least.y, most.y);
  if (rows.isEmpty() || columns.between(least.x, most.x).isEmpty()) return emptySpan;
  if (table != nullptr) ownPolygonRowSpans_64f(polygon, rows, columns, isUpright, table);
  return rows;
}

}  // namespace nuqi::warp
