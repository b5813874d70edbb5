// Shared by the bilateral filter's entry points (bilateral.cpp) and kernels
// (bilateral_kernels.cpp).
#pragma once

#include "filter/parts.h"

namespace nuqi {

// How 8u results are rounded: in the thread's current rounding mode or, at the left and right edges
// and in regions that are narrow or smaller than the disc, half up. Fixed: callers rely on it.
enum class ByteRounding {
  Current,
  HalvesUp
};

// Exponents up to this value give a weight of 0, and so do NaNs.
constexpr float smallestExponent = -25;

// The weight tables in a spec. They may be unaligned.
struct BilateralWeights {
  // The range weights, by difference of values. For 8u one weight for each sum of the channels'
  // absolute differences; for 32f only the factor of the squared difference.
  const float* range;
  // The spatial weights. Up to a radius of 2, there is one for each distance; for larger discs, one
  // for each pixel, row by row.
  const float* spatial;
  int64_t radius;
};

// The mask is the square around the disc. Regions smaller than this aren't split. The work buffer
// only holds bordered copies of the parts at the edges.
constexpr Mask bilateralMask(int64_t radius) {
  return {2 * radius + 1, 2 * radius + 1};
}
constexpr SplitOptions bilateralSplit(int64_t radius) {
  return {.minSize = 2 * radius + 1};
}

template <typename Function>
void forEachPixelOfDisc(int64_t radius, Function function) {
  for (int64_t y = -radius; y <= radius; ++y) {
    for (int64_t x = -radius; x <= radius; ++x) {
      if (x * x + y * y <= radius * radius) function(x, y);
    }
  }
}

// Filters one part of a region. The window starts at the top left corner of the first result's
// mask.
template <typename T, int channels>
void filterBilateralPart(const BilateralWeights& weights, Image<const T> window, Image<T> dst,
                         const Region& region, ByteRounding rounding);

}  // namespace nuqi
