// Weights of the source pixels around a place between two of them. The fraction says how far the
// place lies behind the pixel before it: 0 to 1.
#pragma once

#include <numbers>

#include "resize/axis.h"

namespace nuqi::resize {

// Cubic functions of the distance, one for distances below 1 and one for those below 2, as their
// factors from the third power down.
struct Cubic {
  double inner[4], outer[4];
  double at(double distance) const;
};

constexpr Cubic catmullRom = {{1.5, -2.5, 0, 1}, {-0.5, 2.5, -4, 2}};
// Its factor -1/6 leaves a tiny weight where there should be none.
constexpr Cubic lagrange = {{0.5, -1, -0.5, 1}, {-1.0 / 6, 1, -11.0 / 6, 1}};

// The family with the parameters B and C: (1, 0) is the B-spline, (0, 0.5) Catmull-Rom. Plain
// interpolation has exact factors for two of them; antialiasing has not, and both are fixed.
Cubic cubicOf(float b, float c);
Cubic exactCubicOf(float b, float c);

// For the pixels at -1, 0, 1 and 2.
void cubicWeights(const Cubic& cubic, float fraction, float* weights);

// For the pixels from 1 - lobes to lobes; there are 2 or 3 lobes.
void lanczosWeights(int lobes, float fraction, float* weights);

// sin(pi x) / (pi x), for tables that the compiler computes.
constexpr double sinc(double x) {
  if (x == 0) return 1;
  const int nearest = static_cast<int>(x + 0.5);
  const double angle = std::numbers::pi * (x - nearest);
  double sum = 0;
  for (int n = 20; n >= 0; n -= 2) sum = 1 - sum * angle * angle / ((n + 2) * (n + 3));
  return (nearest % 2 == 0 ? sum : -sum) * angle / (std::numbers::pi * x);
}

// For placeResults: stores what results of linear interpolation need.
template <typename T>
auto storeFractions(Axis& axis) {
  return [fractions = static_cast<T*>(axis.fractions)](int32_t i, double fraction) {
    fractions[i] = static_cast<T>(fraction);
  };
}

// For placeResults: stores the weights that weigh(fraction, weights) gives a result's taps.
template <typename Weigh>
auto storeWeights(Axis& axis, Weigh weigh) {
  return [&axis, weigh](int32_t i, double fraction) {
    float weights[Axis::mostTapsInRows];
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
