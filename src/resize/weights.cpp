/*
 * Computes the weights of the source pixels around a position for cubic and Lanczos interpolation.
 * Both ways turn the fraction into one distance per tap and evaluate a kernel there. Cubic kernels
 * are polynomials evaluated in double, while Lanczos kernels are read from a table built at
 * compile time and then divided by their sum.
 */
#include "resize/weights.h"

#include <array>
#include <cmath>

namespace nuqi::resize {
namespace {

// Equidistant samples of the interpolation kernel, with two zeros after the last one. Between them,
// the kernel is interpolated linearly.
template <int lobes>
struct LanczosTable {
  static constexpr int perPixel = lobes == 2 ? 200 : 100;
  static constexpr auto entries = [] {
    std::array<float, lobes * perPixel + 2> table{};
    for (int i = 0; i < lobes * perPixel; ++i) {
      const double distance = static_cast<double>(i) / perPixel;
      table[i] = static_cast<float>(sinc(distance) * sinc(distance / lobes));
    }
    return table;
  }();

  static float at(float distance) {
    // The negated comparison also catches NaN, which can't be converted to an index.
    if (!(distance < lobes)) return 0;
    const float place = distance * perPixel;
    const int before = static_cast<int>(place);
    // With 2 lobes, distance 1.9975 gives a place of about 399.5, halfway between the last sample
    // and the first zero after it.
    const float value = entries[before];
    return value + (entries[before + 1] - value) * (place - static_cast<float>(before));
  }
};

template <int lobes>
void lanczosWeights(float fraction, float* weights) {
  const float first = static_cast<float>(1 - lobes) - fraction;
  float sum = 0;
  for (int k = 0; k < 2 * lobes; ++k) {
    weights[k] = LanczosTable<lobes>::at(std::abs(first + static_cast<float>(k)));
    sum += weights[k];
  }
  // The tabulated weights don't add up to exactly 1, so flat areas would change in brightness
  // without this division.
  for (int k = 0; k < 2 * lobes; ++k) weights[k] /= sum;
}

}  // namespace

// At NaN, the weight is 1.
double Cubic::at(double d) const {
  if (d >= 2) return 0;
  if (d < 1) {
    return std::fma(std::fma(inner[0], d, inner[1]), d * d, std::fma(inner[2], d, inner[3]));
  }
  if (!(d >= 1)) return 1;
  return std::fma(std::fma(std::fma(outer[0], d, outer[1]), d, outer[2]), d, outer[3]);
}

Cubic cubicOf(float floatB, float floatC) {
  const double b = floatB, c = floatC;
  return {{2 - 1.5 * b - c, 2 * b + c - 3, 0, 1 - b * (1.0 / 3)},
          {-b * (1.0 / 6) - c, b + 5 * c, -(2 * b + 8 * c), b * (4.0 / 3) + 4 * c}};
}

Cubic exactCubicOf(float b, float c) {
  if (b == 1.0f && c == 0.0f) return {{0.5, -1, 0, 2.0 / 3}, {-1.0 / 6, 1, -2, 4.0 / 3}};
  // The first coefficient is 2 - 0.75 - 0.3 = 0.95. cubicOf would start from the float nearest to
  // 0.3 and get a slightly different double.
  if (b == 0.5f && c == 0.3f) {
    return {{0.95, -1.7, 0, 5.0 / 6}, {-23.0 / 60, 2, -3.4, 28.0 / 15}};
  }
  return cubicOf(b, c);
}

void cubicWeights(const Cubic& cubic, float fraction, float* weights) {
  // A fraction of 0.25 gives the distances 1.25, 0.25, 0.75 and 1.75. Unlike Lanczos weights,
  // these aren't divided by their sum.
  const float first = -1 - fraction;
  for (int k = 0; k < 4; ++k) {
    weights[k] = static_cast<float>(cubic.at(std::abs(first + static_cast<float>(k))));
  }
}

void lanczosWeights(int lobes, float fraction, float* weights) {
  return lobes == 2 ? lanczosWeights<2>(fraction, weights) : lanczosWeights<3>(fraction, weights);
}

}  // namespace nuqi::resize
