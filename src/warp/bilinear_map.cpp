/*
 * Computes coefficients that take a rectangle to a quadrilateral and back. The vertices correspond
 * to (x0, y0), (x1, y0), (x1, y1) and (x0, y1), in this order. The inverse depends on which
 * opposite sides are parallel, as this decides whether it takes a quadratic equation, a quotient
 * or just linear functions.
 */
#include "warp/bilinear_map.h"

#include <cmath>

namespace nuqi::warp {

BilinearMap ownBilinearRectToQuadCoeffs(const Corners& rect, const Quad& quad) {
  const auto& [a, b, c, d] = quad.vertex;
  const double perArea = 1 / ((rect.x1 - rect.x0) * (rect.y1 - rect.y0));
  BilinearMap map;
  // Fits row[0] * x * y + row[1] * x + row[2] * y + row[3] to the vertex values. With x and y from
  // 0 to 2 and values 0, 2, 4, 0, the row is 0.5, 1, 0, 0, which gives 4 at (2, 2).
  const auto solve = [&](double* row, double v0, double v1, double v2, double v3) {
    row[0] = (v0 - v1 + v2 - v3) * perArea;
    row[1] = (rect.y1 * (v1 - v0) + rect.y0 * (v3 - v2)) * perArea;
    row[2] = -(rect.x0 * (v2 - v1) + rect.x1 * (v0 - v3)) * perArea;
    row[3] = v0 - (row[0] * rect.y0 + row[1]) * rect.x0 - row[2] * rect.y0;
  };
  solve(map.c[0], a.x, b.x, c.x, d.x);
  solve(map.c[1], a.y, b.y, c.y, d.y);
  return map;
}

BilinearInverse ownBilinearInverseCoeffs(const Corners& rect, const Quad& quad) {
  const auto& [a, b, c, d] = quad.vertex;
  const double width = rect.x1 - rect.x0, height = rect.y1 - rect.y0;
  // Sides follow the outline, so opposite sides of a parallelogram cancel out and `sum` is 0.
  const Point top = {b.x - a.x, b.y - a.y}, bottom = {d.x - c.x, d.y - c.y};
  const Point left = {a.x - d.x, a.y - d.y}, right = {c.x - b.x, c.y - b.y};
  // The cross product of two sides, or 0 if they are parallel apart from rounding errors.
  const auto crossProduct = [](const Point& s, const Point& t) {
    const double crossProduct = t.x * s.y - t.y * s.x;
    const double lengths = std::hypot(s.x, s.y) * std::hypot(t.x, t.y);
    return std::abs(crossProduct) <= 1e-10 * lengths ? 0 : crossProduct;
  };
  const double v = crossProduct(top, bottom), g = crossProduct(left, right);
  const double perWidth = v / width, perHeight = g / height;
  const double area = top.y * left.x - left.y * top.x;
  const Point sum = {top.x + bottom.x, top.y + bottom.y};

  BilinearInverse inverse = {};
  inverse.kind = v != 0 && g != 0 ? BilinearInverse::None
                 : g != 0         ? BilinearInverse::TopAndBottom
                 : v != 0         ? BilinearInverse::LeftAndRight
                                  : BilinearInverse::Both;
  // At the first vertex the root must be 0. If area and v are positive, the mean of the roots is
  // negative there, so the square root is added.
  inverse.addsRoot = quad.keepsOrientation() ? v > 0 : v < 0;
  auto& k = inverse.k;
  // The constant term with which a linear function has this value at the first vertex.
  const auto startAt = [&first = quad.vertex[0]](double x, double y, double value) {
    return value - x * first.x - y * first.y;
  };
  switch (inverse.kind) {
    case BilinearInverse::None:
      // k[0] to k[2] give the mean of both roots for x - x0, and k[4], k[6] and k[8] their
      // product. y then follows linearly from that root, through k[3].
      k[0] = -sum.y / (2 * perWidth), k[1] = sum.x / (2 * perWidth);
      k[2] = startAt(k[0], k[1], -area / (2 * perWidth));
      k[3] = -perWidth / perHeight;
      k[4] = left.y * width / perWidth, k[6] = -left.x * width / perWidth;
      k[5] = -sum.y / perHeight, k[7] = sum.x / perHeight;
      break;
    case BilinearInverse::TopAndBottom:
      // The divisor of x - x0, whose numerator is in k[4], k[6] and k[8]. y is linear.
      k[0] = sum.y, k[1] = -sum.x;
      k[2] = startAt(k[0], k[1], area);
      k[4] = -left.y * width, k[6] = left.x * width;
      k[5] = -sum.y / perHeight, k[7] = sum.x / perHeight;
      break;
    case BilinearInverse::LeftAndRight:
      // Now y - y0 is the quotient, and x is linear.
      k[0] = sum.y, k[1] = -sum.x;
      k[2] = startAt(k[0], k[1], -area);
      k[4] = -sum.y / perWidth, k[6] = sum.x / perWidth;
      k[5] = top.y * height, k[7] = -top.x * height;
      break;
    case BilinearInverse::Both:
      k[4] = -left.y * width / area, k[6] = left.x * width / area;
      k[5] = -top.y * height / area, k[7] = top.x * height / area;
      break;
  }
  const bool offsetsX =
      inverse.kind == BilinearInverse::None || inverse.kind == BilinearInverse::TopAndBottom;
  const bool offsetsY = inverse.kind == BilinearInverse::LeftAndRight;
  // Root products and numerators must vanish at the first vertex, so k[10] keeps the rectangle's
  // offset separately.
  k[8] = startAt(k[4], k[6], offsetsX ? 0 : rect.x0);
  k[9] = startAt(k[5], k[7], offsetsY ? 0 : rect.y0);
  k[10] = offsetsX ? rect.x0 : offsetsY ? rect.y0 : 0;
  return inverse;
}

}  // namespace nuqi::warp
