#include "warp/rows.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace nuqi::test {
namespace {

using warp::Span;

struct Pixel {
  int64_t x, y;
};

int64_t floorOf(int64_t a, int64_t b) {
  return a / b - (a % b != 0 && (a < 0) != (b < 0));
}

// The columns of a row that lie inside a quadrangle or on its sides. Its vertices are in the order
// of a rectangle's corners.
Span columnsWithin(const Pixel (&vertex)[4], int64_t row, int64_t last) {
  int64_t least = 0, most = last;
  for (int i = 0; i < 4; ++i) {
    // The inner side is where a * x >= b.
    const Pixel &from = vertex[i], &to = vertex[(i + 1) % 4];
    const int64_t a = from.y - to.y, b = a * from.x - (to.x - from.x) * (row - from.y);
    if (a > 0) least = std::max(least, -floorOf(-b, a));
    if (a < 0) most = std::min(most, floorOf(b, a));
    if (a == 0 && b > 0) return {0, -1};
  }
  return {static_cast<int32_t>(least), static_cast<int32_t>(most)};
}

// Vertices lie on pixels, apart from rounding errors, in images of all sizes. The sides also pass
// exactly through other pixels.
TEST(WarpRows, IncludePixelsOnTheOutline) {
  std::mt19937_64 engine(1);
  const auto random = [&](int64_t least, int64_t most) {
    return std::uniform_int_distribution<int64_t>(least, most)(engine);
  };
  for (const int side : {10, 100, 5000}) {
    std::vector<Span> table(side), tile(side);
    for (int i = 0; i < 50 + 30000 / side; ++i) {
      const int64_t third = side / 3, beyond = random(0, 1) * third;
      const Pixel vertex[4] = {
          {random(-beyond, third), random(-beyond, third)},
          {random(2 * third, side + beyond), random(-beyond, third)},
          {random(2 * third, side + beyond), random(2 * third, side + beyond)},
          {random(-beyond, third), random(2 * third, side + beyond)}};
      warp::Quad quad;
      for (int k = 0; k < 4; ++k) {
        const auto rounded = [&](int64_t coordinate) {
          return static_cast<double>(coordinate) +
                 1e-15 * side * static_cast<double>(random(-4, 4));
        };
        quad.vertex[k] = {rounded(vertex[k].x), rounded(vertex[k].y)};
      }
      if (warp::drawnShape(quad) != warp::Shape::Convex) continue;
      const Span rows = ownWarpQuadRowRanges(warp::Polygon(quad), {0, 0, side, side}, table.data());
      // A tile of the same destination must have the same pixels.
      const int32_t first = static_cast<int32_t>(random(0, side - 1));
      const Span tileRows =
          ownWarpQuadRowRanges(warp::Polygon(quad), {first, first, side, side}, tile.data());
      for (int32_t row = 0; row < side; ++row) {
        const auto of = [&](const Span& all, const std::vector<Span>& spans) {
          return all.contains(row) ? spans[row - all.first] : warp::emptySpan;
        };
        const auto expectSame = [&](const Span& span, const Span& expected) {
          ASSERT_EQ(span.isEmpty(), expected.isEmpty()) << side << ", row " << row;
          if (span.isEmpty()) return;
          ASSERT_EQ(span.first, expected.first) << side << ", row " << row;
          ASSERT_EQ(span.last, expected.last) << side << ", row " << row;
        };
        const Span expected = columnsWithin(vertex, row, side - 1);
        expectSame(of(rows, table), expected);
        if (row >= first) {
          expectSame(of(tileRows, tile).intersection({first, side - 1}),
                     expected.intersection({first, side - 1}));
        }
      }
    }
  }
}

// Rectangles just outside a destination of 20 x 20 pixels, on all four sides, cover its outermost
// row or column if the distance can be a rounding error.
TEST(WarpRows, TolerateRoundingErrors) {
  const struct {
    double length, thickness, distance;
    bool isCovered;
  } cases[] = {
      {100, 5, 0, true},
      {100, 5, 0.9e-11, true},
      {100, 5, 1.1e-11, false},
      {10000, 5, 0.9e-9, true},
      {10000, 5, 1.1e-9, false},
      {10000, 1e-5, 0.9e-11, true},
      {10000, 1e-5, 1.1e-11, false},
      {1e8, 50, 0.9e-5, true},
      {1e8, 50, 1.1e-5, false},
      {1e9, 50, 0.9e-5, true},
      {1e9, 50, 1.1e-5, false},
  };
  for (const auto& [length, thickness, distance, isCovered] : cases) {
    const double near = -distance, far = -distance - thickness;
    for (int side = 0; side < 4; ++side) {
      warp::Quad quad = {{{-9, far}, {length, far}, {length, near}, {-9, near}}};
      for (warp::Point& at : quad.vertex) {
        if (side % 2 == 1) at.y = 19 - at.y;
        if (side / 2 == 1) std::swap(at.x, at.y);
      }
      std::vector<Span> table(20);
      const Span rows = ownWarpQuadRowRanges(warp::Polygon(quad), {0, 0, 20, 20}, table.data());
      int64_t count = 0;
      for (int64_t i = 0; i < rows.count(); ++i) count += table[i].count();
      EXPECT_EQ(count, isCovered ? 20 : 0)
          << length << " x " << thickness << ", " << distance << " beside side " << side;
    }
  }
}

// Diagonal bands, 11 pixels high, whose far vertices lie on the horizon or close to it.
TEST(WarpRows, FollowSidesWithDistantVertices) {
  for (const double far : {1e3, 0.9e8, 1.1e8, 1e12, 1e16}) {
    const warp::Quad quad = {{{0, 0}, {far, far}, {far, far + 10}, {0, 10}}};
    const warp::Quad rotated = {{{far, far}, {far, far + 10}, {0, 10}, {0, 0}}};
    for (const warp::Quad& each : {quad, rotated}) {
      std::vector<Span> table(100);
      const Span rows = ownWarpQuadRowRanges(warp::Polygon(each), {0, 0, 100, 100}, table.data());
      ASSERT_EQ(rows.count(), 100) << far;
      for (int row = 0; row < 100; ++row) {
        ASSERT_EQ(table[row].first, std::max(row - 10, 0)) << far << ", row " << row;
        ASSERT_EQ(table[row].last, row) << far << ", row " << row;
      }
    }
  }
}

}  // namespace
}  // namespace nuqi::test
