// Interpolation weights of the source pixels around a position. `fraction` is the distance from the
// pixel before it, from 0 to 1.
#pragma once

#include <numbers>

#include "resize/axis.h"

namespace nuqi::resize {

// A cubic interpolation kernel: two polynomials of the distance, one for distances below 1 and one
// for those below 2. Coefficients are listed from the third power down.
struct Cubic {
  double inner[4], outer[4];
  double at(double distance) const;
};

constexpr Cubic catmullRom = {{1.5, -2.5, 0, 1}, {-0.5, 2.5, -4, 2}};
// -1/6 and -11/6 aren't exact, so that the weight at distance 1 is tiny instead of 0.
constexpr Cubic lagrange = {{0.5, -1, -0.5, 1}, {-1.0 / 6, 1, -11.0 / 6, 1}};

// The family of cubics with the parameters B and C: (1, 0) is the B-spline, (0, 0.5) Catmull-Rom.
// Antialiasing uses cubicOf. Plain interpolation uses exactCubicOf, which has exact coefficients
// for two pairs of parameters. The results of both are fixed.
Cubic cubicOf(float b, float c);
Cubic exactCubicOf(float b, float c);

// The weights of the pixels at -1, 0, 1 and 2.
void cubicWeights(const Cubic& cubic, float fraction, float* weights);

// The weights of the pixels from 1 - lobes to lobes, for 2 or 3 lobes.
void lanczosWeights(int lobes, float fraction, float* weights);

// sin(pi x) / (pi x), for tables that are computed at compile time.
constexpr double sinc(double x) {
  if (x == 0) return 1;
  const int nearest = static_cast<int>(x + 0.5);
  const double angle = std::numbers::pi * (x - nearest);
  double sum = 0;
  for (int n = 20; n >= 0; n -= 2) sum = 1 - sum * angle * angle / ((n + 2) * (n + 3));
  return (nearest % 2 == 0 ? sum : -sum) * angle / (std::numbers::pi * x);
}

// For placeResults: stores the fractions that linear interpolation needs.
template <typename T>
auto storeFractions(Axis& axis) {
  return [fractions = static_cast<T*>(axis.fractions)](int32_t i, double fraction) {
    fractions[i] = static_cast<T>(fraction);
  };
}

// For placeResults: stores the weights of a result's taps, which weigh(fraction, weights) computes.
template <typename Weigh>
auto storeWeights(Axis& axis, Weigh weigh) {
  return [&axis, weigh](int32_t i, double fraction) {
    float weights[Axis::maxTapsInRows];
    weigh(static_cast<float>(fraction), weights);
    for (int k = 0; k < axis.taps; ++k) axis.weight(i, k) = weights[k];
  };
}
inline auto storeLanczosWeights(Axis& axis) {
  return storeWeights(axis, [lobes = axis.taps / 2](float fraction, float* weights) {
    lanczosWeights(lobes, fraction, weights);
  });
}
inline auto storeCubicWeights(Axis& axis, const Cubic& cubic) {
  return storeWeights(
      axis, [cubic](float fraction, float* weights) { cubicWeights(cubic, fraction, weights); });
}

}  // namespace nuqi::resize
