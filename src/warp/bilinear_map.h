// Bilinear maps from rectangles to quadrangles, and their inverses:
//
//   x' = c00 * x * y + c01 * x + c02 * y + c03, and y' likewise.
#pragma once

#include <algorithm>

#include "warp/quad.h"

namespace nuqi::warp {

struct BilinearMap {
  NuqBilinearCoeffs c;

  static BilinearMap of(const NuqBilinearCoeffs coeffs) {
    BilinearMap map;
    std::copy_n(&coeffs[0][0], 8, &map.c[0][0]);
    return map;
  }
};

// Maps the corners of a rectangle to the vertices of a quadrangle.
BilinearMap ownBilinearRectToQuadCoeffs(const Corners& rect, const Quad& quad);

// Maps a point (X, Y) of the quadrangle back to the rectangle, by three linear functions:
//
//   p = k0 * X + k1 * Y + k2,  q = k4 * X + k6 * Y + k8,  r = k5 * X + k7 * Y + k9.
struct BilinearInverse {
  // Which sides of the quadrangle are parallel.
  enum Kind {
    None,          // s = p + or - sqrt(p * p - q), x = k10 + s, y = k3 * s + r
    TopAndBottom,  // x = k10 + q / p, y = r
    LeftAndRight,  // x = q, y = k10 + r / p
    Both           // x = q, y = r
  };
  double k[11];
  Kind kind;
  bool addsRoot;
};
BilinearInverse ownBilinearInverseCoeffs(const Corners& rect, const Quad& quad);

}  // namespace nuqi::warp
