// Quadrangles, and the transforms that map rectangles to them.
#pragma once

#include <nuqi/types.h>

#include <array>
#include <cmath>
#include <cstdint>

namespace nuqi::warp {

struct Point {
  double x, y;
};

// a * b - c * d. Of the two products, only the second is rounded.
inline double fusedDifference(double a, double b, double c, double d) {
  return std::fma(a, b, -(c * d));
}

// Hides from the compiler how a value was computed. Otherwise compilers merge the negation of an
// fma's result into the fma, which changes the sign of a zero and, in some rounding modes, the last
// bit.
inline double optimizationBarrier(double value) {
  asm("" : "+x"(value));
  return value;
}

// The first and the last column and row of a rectangle.
struct Corners {
  double x0, y0, x1, y1;

  static Corners ofSize(int64_t width, int64_t height);
  static Corners of(const NuqRect& rect);
  static Corners of(const NuqRectL& rect);

  bool isEmpty() const { return x0 >= x1 || y0 >= y1; }
  Corners grownBy(double margin) const {
    return {x0 - margin, y0 - margin, x1 + margin, y1 + margin};
  }
};

// The images of a rectangle's corners, in the order (x0, y0), (x1, y0), (x1, y1), (x0, y1).
struct Quad {
  Point vertex[4];

  static Quad of(const NuqQuad quad);
  void store(NuqQuad quad) const;

  // For each vertex, the cross product of the edges before and after it. It is positive if the
  // outline turns in the same direction as that of a rectangle.
  std::array<double, 4> crossProducts() const;
  // Whether the vertices run in the same direction as the rectangle's corners. They don't if the
  // image is mirrored.
  bool keepsOrientation() const { return crossProducts()[3] > 0; }
};

enum class Shape {
  Convex,
  Crossed,  // or concave
  Flat      // with three collinear vertices
};

// Cross products that are NaN count as negative.
Shape ownCheckQuadConvex(const Quad& quad);

// The same for quadrangles that are drawn: these must be finite, or count as crossed.
Shape drawnShape(const Quad& quad);

struct Box {
  Point min, max;
};

Box ownQuadBounds_64f(const Quad& quad);

// The images of a rectangle. The order of operations is part of the result and must not change.
Quad ownAffineRectToQuad(const NuqAffineCoeffs c, const Corners& corners);
Quad ownBilinearRectToQuad(const NuqBilinearCoeffs c, const Corners& corners);
Quad ownPerspectiveRectToQuad(const NuqPerspectiveCoeffs c, const Corners& corners);

// Returns false for a matrix that can't be inverted, and then writes nothing.
bool ownInvertAffine_64f(const NuqAffineCoeffs c, NuqAffineCoeffs inverse);

// The adjugate, which is the inverse times the determinant. It serves as the inverse, because the
// scale of a perspective matrix has no effect.
void ownAdjugate3x3_64f(const NuqPerspectiveCoeffs c, NuqPerspectiveCoeffs adjugate);

// Whether two products are equal apart from rounding errors, as in the determinant of a singular
// matrix or the cross product of parallel sides. `difference` is a - b.
bool isSameProduct(double a, double b, double difference);

}  // namespace nuqi::warp
