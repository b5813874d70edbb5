// The weights of cubic interpolation, with the parameters of Mitchell and Netravali: b blurs, c
// sharpens. Along each axis, the weights of the four pixels are cubic polynomials in the distance
// from the second pixel to the point.
#pragma once

#include <array>
#include <cmath>

#include "core/unroll.h"
#include "warp/lanes.h"
#include "warp/quad.h"

namespace nuqi::warp {

// The polynomials' coefficients: one row for each power, from the cube down to the constant, and
// one column for each pixel.
template <typename Real>
using CubicCoefficients = Real[4][4];

template <typename Real>
void ownCubicBCCoeffs(double b, double c, CubicCoefficients<Real>& table) {
  constexpr double sixth = 1.0 / 6, third = 1.0 / 3;
  const double outerCube = std::fma(-sixth, b, -c), innerCube = std::fma(-1.5, b, 2) - c;
  const double outerSlope = std::fma(-0.5, b, -c);
  const double rows[4][4] = {
      {outerCube, innerCube, -innerCube, -outerCube},
      {c + std::fma(0.5, b, c), ((b - 3) + b) + c,
       -optimizationBarrier(std::fma(2.5, b, c)) - (c - 3), -c},
      {outerSlope, 0, -outerSlope, 0},
      {b * sixth, std::fma(-third, b, 1), b * sixth, 0}};
  for (int i = 0; i < 16; ++i) table[i / 4][i % 4] = static_cast<Real>(rows[i / 4][i % 4]);
}

// How the polynomials are evaluated. The last bits differ.
enum class Polynomials {
  Horner,  // by Horner's method
  Powers   // as a sum of powers
};

// The weights of the four pixels, for a register of fractions.
NUQI_INLINE std::array<__m256, 4> cubicWeightsAt(
    __m256 fraction, const CubicCoefficients<float>& table, Polynomials polynomials) {
  const __m256 square = fraction * fraction, cube = fraction * square;
  std::array<__m256, 4> weights;
  unroll<4>([&](int i) NUQI_INLINE_LAMBDA {
    const auto at = [&](int row) NUQI_INLINE_LAMBDA { return _mm256_set1_ps(table[row][i]); };
    weights[i] = polynomials == Polynomials::Horner
                     ? fma(fma(fma(at(0), fraction, at(1)), fraction, at(2)), fraction, at(3))
                     : fma(cube, at(0), fma(square, at(1), fma(fraction, at(2), at(3))));
  });
  return weights;
}

// Doubles are always evaluated as a sum of powers, in an order of their own.
NUQI_INLINE std::array<__m256d, 4> cubicWeightsAt(__m256d t, const CubicCoefficients<double>& table,
                                                  Polynomials) {
  const __m256d square = t * t, cube = t * square;
  const auto at = [&](int row, int i) NUQI_INLINE_LAMBDA { return _mm256_set1_pd(table[row][i]); };
  const auto rising = [&](int i) NUQI_INLINE_LAMBDA {
    return fma(at(2, i), t, fma(at(1, i), square, fma(at(0, i), cube, at(3, i))));
  };
  const auto falling = [&](int i) NUQI_INLINE_LAMBDA {
    const __m256d line = fma(-at(2, i), t, -at(3, i));
    return fma(at(1, i), square, -line) + at(0, i) * cube;
  };
  return {rising(0), rising(1), falling(2), falling(3)};
}

}  // namespace nuqi::warp
