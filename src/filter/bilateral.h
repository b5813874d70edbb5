// What the bilateral filter's calls and kernels share.
#pragma once

#include "filter/parts.h"

namespace nuqi {

// 8u results are rounded in two ways: to the nearest, as the caller's thread rounds, or with halves
// going up at the left and right edges and in regions that are narrow or smaller than the disc.
enum class ByteRounding {
  Current,
  HalvesUp
};

// A weight below e^-25 is 0, also where the exponent is no number.
constexpr float smallestExponent = -25;

// Tables in a spec, which need not be aligned.
struct BilateralWeights {
  // For 8u one weight for each difference of values that the channels can have together, for 32f
  // the factor of the squared difference.
  const float* values;
  // Small discs have a weight for each distance; others one for each place, row by row.
  const float* places;
  int64_t radius;
};

// What a call looks at, and how it cuts a region. Copies of edges are all that its buffer is for.
constexpr Mask bilateralMask(int64_t radius) {
  return {2 * radius + 1, 2 * radius + 1};
}
constexpr Cut bilateralCut(int64_t radius) {
  return {.smallest = 2 * radius + 1};
}

template <typename Function>
void forEachPlace(int64_t radius, Function function) {
  for (int64_t y = -radius; y <= radius; ++y) {
    for (int64_t x = -radius; x <= radius; ++x) {
      if (x * x + y * y <= radius * radius) function(x, y);
    }
  }
}

// Filters a part of an image. The window's first pixel is the disc's top left for the first result.
template <typename T, int channels>
void filterBilateralPart(const BilateralWeights& weights, Image<const T> window, Image<T> dst,
                         const Region& region, ByteRounding rounding);

}  // namespace nuqi
