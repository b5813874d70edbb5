// Cubic interpolation by the two parameters of Mitchell and Netravali: b blurs, c sharpens. The
// weights of the four pixels along an axis are cubic polynomials in the fraction by which a point
// lies behind the second one.
#pragma once

#include <array>
#include <cmath>

#include "core/register.h"

namespace nuqi::warp {

// The polynomials' coefficients: a row for each power of the fraction, from its cube down to the
// constant, a column for each pixel.
using CubicCoefficients = float[4][4];

inline void ownCubicBCCoeffs(double b, double c, CubicCoefficients table) {
  constexpr double sixth = 1.0 / 6, third = 1.0 / 3;
  const double outerCube = std::fma(-sixth, b, -c), innerCube = std::fma(-1.5, b, 2) - c;
  const double outerSlope = std::fma(-0.5, b, -c);
  const double rows[4][4] = {
      {outerCube, innerCube, -innerCube, -outerCube},
      {c + std::fma(0.5, b, c), ((b - 3) + b) + c, -std::fma(2.5, b, c) - (c - 3), -c},
      {outerSlope, 0, -outerSlope, 0},
      {b * sixth, std::fma(-third, b, 1), b * sixth, 0}};
  for (int i = 0; i < 16; ++i) table[i / 4][i % 4] = static_cast<float>(rows[i / 4][i % 4]);
}

// The weights for eight fractions.
using CubicWeights = std::array<__m256, 4>;

enum class Polynomials {
  Nested,  // by Horner's rule
  Powers   // the sum of powers; last bits differ
};

NUQI_INLINE CubicWeights cubicWeightsAt(__m256 fraction, const CubicCoefficients& table,
                                        Polynomials polynomials) {
  const __m256 square = fraction * fraction, cube = fraction * square;
  CubicWeights weights;
  for (int i = 0; i < 4; ++i) {
    const auto coefficient = [&](int row)
                                 NUQI_INLINE_LAMBDA { return _mm256_set1_ps(table[row][i]); };
    weights[i] =
        polynomials == Polynomials::Nested
            ? _mm256_fmadd_ps(
                  _mm256_fmadd_ps(_mm256_fmadd_ps(coefficient(0), fraction, coefficient(1)),
                                  fraction, coefficient(2)),
                  fraction, coefficient(3))
            : _mm256_fmadd_ps(
                  cube, coefficient(0),
                  _mm256_fmadd_ps(square, coefficient(1),
                                  _mm256_fmadd_ps(fraction, coefficient(2), coefficient(3))));
  }
  return weights;
}

}  // namespace nuqi::warp
