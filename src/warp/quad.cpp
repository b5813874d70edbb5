/*
 * Turns integer rectangles and vertex arrays into quadrangles, judges their shape, and inverts the
 * matrices that map them. A rectangle first becomes the coordinates of its outermost pixels; each
 * of the three mapping functions then hands these corners to one helper, which fixes the vertex
 * order. Shape and orientation both rest on the signs of the four cross products. No state is kept
 * between calls.
 */
#include "warp/quad.h"

#include <algorithm>
#include <cmath>

namespace nuqi::warp {
namespace {

template <typename Rect>
Corners cornersOf(const Rect& rect) {
  // Sums that overflow 64 bits are far outside any image.
  const auto last = [](int64_t first, int64_t size) {
    // With first = 10 and size = 5, the last pixel is 14. A size of 1 gives the first pixel again,
    // which Corners::isEmpty counts as empty.
    int64_t sum;
    return __builtin_add_overflow(first, size - 1, &sum) ? 0x1p63 : static_cast<double>(sum);
  };
  return {static_cast<double>(rect.x), static_cast<double>(rect.y), last(rect.x, rect.width),
          last(rect.y, rect.height)};
}

template <typename Upper, typename Lower>
Quad mapCorners(const Corners& c, Upper upper, Lower lower) {
  // Separate functions for the corners at y0 and at y1, because affine transforms add their terms
  // in a different order there.
  return {{upper(c.x0, c.y0), upper(c.x1, c.y0), lower(c.x1, c.y1), lower(c.x0, c.y1)}};
}

}  // namespace

Corners Corners::ofSize(int64_t width, int64_t height) {
  return of(NuqRectL{0, 0, width, height});
}
Corners Corners::of(const NuqRect& rect) {
  return cornersOf(rect);
}
Corners Corners::of(const NuqRectL& rect) {
  return cornersOf(rect);
}

Quad Quad::of(const NuqQuad quad) {
  Quad result;
  for (int i = 0; i < 4; ++i) result.vertex[i] = {quad[i][0], quad[i][1]};
  return result;
}

void Quad::store(NuqQuad quad) const {
  for (int i = 0; i < 4; ++i) quad[i][0] = vertex[i].x, quad[i][1] = vertex[i].y;
}

std::array<double, 4> Quad::crossProducts() const {
  std::array<double, 4> crossProducts;
  for (int i = 0; i < 4; ++i) {
    // Adding 3 instead of subtracting 1 keeps the index from becoming negative: vertex 0 follows
    // vertex 3.
    const Point &last = vertex[(i + 3) % 4], &at = vertex[i], &next = vertex[(i + 1) % 4];
    crossProducts[i] = fusedDifference(at.x - last.x, next.y - at.y, at.y - last.y, next.x - at.x);
  }
  return crossProducts;
}

Shape ownCheckQuadConvex(const Quad& quad) {
  const auto crossProducts = quad.crossProducts();
  // Must come before the signs are counted. A zero isn't positive, so three positive products and
  // a zero would otherwise pass for a crossed outline.
  if (std::ranges::find(crossProducts, 0.0) != crossProducts.end()) return Shape::Flat;
  const auto positive =
      std::ranges::count_if(crossProducts, [](double product) { return product > 0; });
  // No positive product means a mirrored convex outline. Equal signs are enough: four turns of
  // less than 180 degrees can't add up to two full circles.
  return positive == 0 || positive == 4 ? Shape::Convex : Shape::Crossed;
}

Shape drawnShape(const Quad& quad) {
  const auto crossProducts = quad.crossProducts();
  // Four NaN products would count as no positive one, and so as convex.
  const bool isFinite =
      std::ranges::all_of(crossProducts, [](double product) { return std::isfinite(product); });
  return isFinite ? ownCheckQuadConvex(quad) : Shape::Crossed;
}

Box ownQuadBounds_64f(const Quad& quad) {
  const auto [a, b, c, d] = quad.vertex;
  // If either one is NaN, the result is the second.
  const auto smaller = [](double s, double t) { return s < t ? s : t; };
  // std::max would return the first operand for a NaN instead.
  const auto larger = [](double s, double t) { return s > t ? s : t; };
  return {{smaller(smaller(a.x, b.x), smaller(c.x, d.x)),
           smaller(smaller(a.y, b.y), smaller(c.y, d.y))},
          {larger(larger(a.x, b.x), larger(c.x, d.x)), larger(larger(a.y, b.y), larger(c.y, d.y))}};
}

Quad ownAffineRectToQuad(const NuqAffineCoeffs c, const Corners& corners) {
  // Adds the x term to the offset first, `lower` the y term. The last bits can differ.
  const auto upper = [&](double x, double y) {
    const auto map = [&](auto& row) { return std::fma(y, row[1], std::fma(x, row[0], row[2])); };
    return Point{map(c[0]), map(c[1])};
  };
  const auto lower = [&](double x, double y) {
    const auto map = [&](auto& row) { return std::fma(x, row[0], std::fma(y, row[1], row[2])); };
    return Point{map(c[0]), map(c[1])};
  };
  return mapCorners(corners, upper, lower);
}

Quad ownBilinearRectToQuad(const NuqBilinearCoeffs c, const Corners& corners) {
  const auto corner = [&](double x, double y) {
    const auto map = [&](auto& row) {
      // The coefficients belong to xy, x, y and 1. For the row {1, 2, 3, 4} at (2, 3), this is 2 *
      // 5 + 13 = 23.
      return std::fma(x, std::fma(y, row[0], row[1]), std::fma(y, row[2], row[3]));
    };
    return Point{map(c[0]), map(c[1])};
  };
  return mapCorners(corners, corner, corner);
}

Quad ownPerspectiveRectToQuad(const NuqPerspectiveCoeffs c, const Corners& corners) {
  const auto corner = [&](double x, double y) {
    const auto map = [&](auto& row) { return (x * row[0] + y * row[1]) + row[2]; };
    // Multiplying by the rounded reciprocal can differ from a division in the last bit.
    const double scale = 1 / map(c[2]);
    return Point{map(c[0]) * scale, map(c[1]) * scale};
  };
  return mapCorners(corners, corner, corner);
}

bool ownInvertAffine_64f(const NuqAffineCoeffs c, NuqAffineCoeffs inverse) {
  const double determinant = c[0][0] * c[1][1] - c[0][1] * c[1][0];
  // The limit is absolute: scaling both axes by 2^-26 is just accepted, by 2^-27 no longer.
  if (std::abs(determinant) < 0x1p-52) return false;
  const NuqAffineCoeffs result = {
      {c[1][1], -c[0][1], fusedDifference(c[1][2], c[0][1], c[1][1], c[0][2])},
      {-c[1][0], c[0][0], fusedDifference(c[0][2], c[1][0], c[0][0], c[1][2])}};
  // Nothing is written before this, so `inverse` may be the same array as `c`.
  for (int i = 0; i < 6; ++i) inverse[i / 3][i % 3] = result[i / 3][i % 3] / determinant;
  return true;
}

void ownAdjugate3x3_64f(const NuqPerspectiveCoeffs c, NuqPerspectiveCoeffs adjugate) {
  // The first two rows are repeated, so that the indices below need no wrapping.
  const double* const rows[5] = {c[0], c[1], c[2], c[0], c[1]};
  NuqPerspectiveCoeffs result;
  for (int column = 0; column < 3; ++column) {
    // The cross product of the other two rows.
    const double *r = rows[column + 1], *s = rows[column + 2];
    result[0][column] = fusedDifference(r[1], s[2], s[1], r[2]);
    result[1][column] = fusedDifference(r[2], s[0], s[2], r[0]);
    result[2][column] = fusedDifference(r[0], s[1], s[0], r[1]);
  }
  std::copy_n(&result[0][0], 9, &adjugate[0][0]);
}

bool isSameProduct(double a, double b, double difference) {
  // Relative to a, unless a is too close to zero to divide by; then b must be tiny as well.
  return std::abs(a) <= 1e-200 ? std::abs(b) <= 1e-10 : std::abs(difference / a) <= 1e-10;
}

}  // namespace nuqi::warp
