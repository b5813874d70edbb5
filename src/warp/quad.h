// Quadrangles, and the transforms that make them out of rectangles.
#pragma once

#include <nuqi/types.h>

#include <array>
#include <cmath>
#include <cstdint>

namespace nuqi::warp {

struct Point {
  double x, y;
};

// a * b - c * d, the second product rounded.
inline double fusedDifference(double a, double b, double c, double d) {
  return std::fma(a, b, -(c * d));
}

// A value as it was rounded. Compilers take a minus sign in front of fma into it, which turns the
// sign of a zero and, in some rounding modes, the last bit.
inline double settled(double value) {
  asm("" : "+x"(value));
  return value;
}

// The first and last column and row of a rectangle.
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

// The images of a rectangle's corners (x0, y0), (x1, y0), (x1, y1), (x0, y1).
struct Quad {
  Point vertex[4];

  static Quad of(const NuqQuad quad);
  void store(NuqQuad quad) const;

  // The turn at each vertex: positive where it goes the way a rectangle's corners do.
  std::array<double, 4> turns() const;
  // Whether it goes round as the rectangle does, and is not mirrored.
  bool isUpright() const { return turns()[3] > 0; }
};

enum class Shape {
  Convex,
  Crossed,  // or with a vertex that points inwards
  Flat      // three vertices in a line
};

// Turns that aren't numbers count as negative.
Shape ownCheckQuadConvex(const Quad& quad);

// The same for quadrangles that pixels will be drawn in: they must be finite.
Shape drawnShape(const Quad& quad);

struct Box {
  Point least, most;
};

Box ownQuadBounds_64f(const Quad& quad);

// Transforms. The orders of products and sums are part of the results.
Quad ownAffineRectToQuad(const NuqAffineCoeffs c, const Corners& corners);
Quad ownBilinearRectToQuad(const NuqBilinearCoeffs c, const Corners& corners);
Quad ownPerspectiveRectToQuad(const NuqPerspectiveCoeffs c, const Corners& corners);

// False for a matrix that can't be inverted; then nothing is written.
bool ownInvertAffine_64f(const NuqAffineCoeffs c, NuqAffineCoeffs inverse);

// The inverse times the determinant: a perspective matrix means the same at any scale.
void ownAdjugate3x3_64f(const NuqPerspectiveCoeffs c, NuqPerspectiveCoeffs adjugate);

// Whether two products are the same but for rounding: those of a matrix that flattens everything,
// or of parallel sides.
bool isSameProduct(double a, double b, double difference);

}  // namespace nuqi::warp
