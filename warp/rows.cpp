#include "warp/rows.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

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
  double bound, slack;

  // Positive inside, and 0 for what lies on it but for rounding.
  double distance(const Point& point) const {
    const double distance = sign * (point.*across - bound);
    return std::abs(distance) <= slack ? 0 : distance;
  }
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

// One side of a polygon, as thick as the slack.
struct Edge {
  double top, bottom;  // the rows that it passes lie between
  double left, right;  // its ends
  Point start;
  double slope, reach;  // to the left and the right in one row

  Edge() = default;
  Edge(const Point& from, const Point& to, const Point& slack)
      : top(std::min(from.y, to.y) - slack.y),
        bottom(std::max(from.y, to.y) + slack.y),
        left(std::min(from.x, to.x)),
        right(std::max(from.x, to.x)),
        start(to),
        // A level edge needs only one of its ends: the other one belongs to its neighbour, too.
        slope(std::abs(to.y - from.y) < 1e-30 ? 0 : (to.x - from.x) / (to.y - from.y)),
        reach(std::abs(slope) * slack.y) {}
};

void ownPolygonRowSpans_64f(const Polygon& polygon, const Point& slack, const Span& rows,
                            const Span& columns, Span* table) {
  constexpr double infinity = std::numeric_limits<double>::infinity();
  Edge edges[std::size(polygon.vertex)];
  for (int i = 0; i < polygon.count; ++i) {
    edges[i] = {polygon.vertex[i], polygon.vertex[(i + 1) % polygon.count], slack};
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
    *table++ = columns.between(left - slack.x, right + slack.x);
  }
}

}  // namespace

Polygon::Polygon(const Quad& quad) : count(4) {
  std::ranges::copy(quad.vertex, vertex);
}

double slackOf(double least, double most) {
  const double farthest = std::clamp(std::max(-least, most), 1.0, 1e8);
  return std::clamp(1e-6 * (most - least), 1e-13, 1e-13 * farthest);
}

Point slackOf(const Box& box) {
  return {slackOf(box.least.x, box.most.x), slackOf(box.least.y, box.most.y)};
}

bool misses(const Quad& quad, const Corners& rect) {
  const Box box = ownQuadBounds_64f(quad);
  const auto& [least, most] = box;
  const Point slack = slackOf(box);
  return least.x > rect.x1 + slack.x || least.y > rect.y1 + slack.y || most.x < rect.x0 - slack.x ||
         most.y < rect.y0 - slack.y;
}

bool isWithin(const Quad& quad, const Corners& rect) {
  return std::ranges::all_of(quad.vertex, [&](const Point& at) {
    return rect.x0 <= at.x && at.x <= rect.x1 && rect.y0 <= at.y && at.y <= rect.y1;
  });
}

void ownPolygonClipToRect_64f(Polygon& polygon, const NuqRectL& rect, const Point& slack) {
  const auto [x0, y0, x1, y1] = Corners::of(rect);
  const Side sides[] = {{&Point::x, &Point::y, 1, y0, slack.y},
                        {&Point::x, &Point::y, -1, y1, slack.y},
                        {&Point::y, &Point::x, 1, x0, slack.x},
                        {&Point::y, &Point::x, -1, x1, slack.x}};
  const auto [least, most] = boxOf(polygon);
  bool isCut = false;
  for (const Side& side : sides) {
    const bool cutsLeast = side.distance(least) < 0, cutsMost = side.distance(most) < 0;
    if (cutsLeast && cutsMost) {
      polygon.count = 0;
      return;
    }
    // A side that cuts nothing off also leaves the first vertex where it is.
    if (!cutsLeast && !cutsMost) continue;
    clip(polygon, side);
    isCut = true;
  }
  if (!isCut) return;
  for (int i = 1; i < polygon.count; ++i) {
    snap(polygon, &Point::y, &Point::x, i, x0, x1);
    snap(polygon, &Point::x, &Point::y, i, y0, y1);
  }
  const auto end =
      std::unique(polygon.vertex, polygon.vertex + polygon.count,
                  [](const Point& a, const Point& b) { return a.x == b.x && a.y == b.y; });
  polygon.count = static_cast<int>(end - polygon.vertex);
}

Span ownWarpQuadRowRanges(Polygon polygon, const NuqRectL& destination, Span* table) {
  const Point slack = slackOf(boxOf(polygon));
  ownPolygonClipToRect_64f(polygon, destination, slack);
  if (polygon.count <= 0) return emptySpan;
  const auto spanOf = [](int64_t first, int64_t count) {
    return Span{static_cast<int32_t>(first), static_cast<int32_t>(first + count - 1)};
  };
  const Span allRows = spanOf(destination.y, destination.height);
  const Span columns = spanOf(destination.x, destination.width);
  const auto [least, most] = boxOf(polygon);
  // Far from the source, rounding leaves vertices beside the destination that they were cut to.
  const Span rows = allRows.between(least.y - slack.y, most.y + slack.y);
  if (rows.isEmpty() || columns.between(least.x - slack.x, most.x + slack.x).isEmpty()) {
    return emptySpan;
  }
  if (table != nullptr) ownPolygonRowSpans_64f(polygon, slack, rows, columns, table);
  return rows;
}

}  // namespace nuqi::warp
