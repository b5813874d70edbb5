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

// The columns of a row that lie in a quadrangle or on its sides. It goes round as a rectangle does.
Span columnsWithin(const Pixel (&vertex)[4], int64_t row, int64_t last) {
  int64_t least = 0, most = last;
  for (int i = 0; i < 4; ++i) {
    // a * x >= b is on the inner side.
    const Pixel &from = vertex[i], &to = vertex[(i + 1) % 4];
    const int64_t a = from.y - to.y, b = a * from.x - (to.x - from.x) * (row - from.y);
    if (a > 0) least = std::max(least, -floorOf(-b, a));
    if (a < 0) most = std::min(most, floorOf(b, a));
    if (a == 0 && b > 0) return {0, -1};
  }
  return {static_cast<int32_t>(least), static_cast<int32_t>(most)};
}

// Corners on pixels, but for rounding, in pictures of all sizes: sides pass other pixels, too.
TEST(WarpRows, HoldThePixelsOnTheOutline) {
  std::mt19937_64 engine(1);
  const auto random = [&](int64_t least, int64_t most) {
    return std::uniform_int_distribution<int64_t>(least, most)(engine);
  };
  for (const int side : {10, 100, 5000}) {
    std::vector<Span> table(side), tile(side);
    for (int i = 0; i < 50 + 30000 / side; ++i) {
      const int64_t third = side / 3, beyond = random(0, 1) * third;
      const Pixel vertex[4] = {{random(-beyond, third), random(-beyond, third)},
                               {random(2 * third, side + beyond), random(-beyond, third)},
                               {random(2 * third, side + beyond), random(2 * third, side + beyond)},
                               {random(-beyond, third), random(2 * third, side + beyond)}};
      warp::Quad quad;
      for (int k = 0; k < 4; ++k) {
        const auto rounded = [&](int64_t place) {
          return static_cast<double>(place) + 1e-15 * side * static_cast<double>(random(-4, 4));
        };
        quad.vertex[k] = {rounded(vertex[k].x), rounded(vertex[k].y)};
      }
      if (warp::drawnShape(quad) != warp::Shape::Convex) continue;
      const Span rows = ownWarpQuadRowRanges(warp::Polygon(quad), {0, 0, side, side}, table.data());
      // A part of the same destination has the same pixels.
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
          expectSame(of(tileRows, tile).within({first, side - 1}),
                     expected.within({first, side - 1}));
        }
      }
    }
  }
}

}  // namespace
}  // namespace nuqi::test
