// One direction of a resize. Along an axis every interpolation does the same: a result is a sum of
// a few neighbouring source pixels, its taps. What differs are the tables, which say for each
// result where its taps lie and what they weigh.
#pragma once

#include <nuqi/types.h>

#include <cmath>
#include <cstdint>
#include <numeric>

namespace nuqi::resize {

struct Axis {
  int32_t srcSize, dstSize;
  int32_t srcUnits, dstUnits;  // the same two without their common divisor
  int32_t taps;
  int32_t tableSize;  // how many results the tables are for: those of a smaller plane use a part

  // How many results, at the start and at the end, have taps outside the source.
  int32_t edgeLow = 0, edgeHigh = 0;

  // For each result the source pixel at its place or before it, which can be -1. Its taps are the
  // pixels from taps / 2 - 1 before that one to taps / 2 after it.
  //
  // Super-sampling has an index and a weight for each tap, result by result, of the first dstUnits
  // results. Then all repeats, srcUnits pixels further on: pixel() finds a tap of any result.
  int32_t* index = nullptr;

  int64_t pixel(int64_t result, int64_t tap) const {
    return result / dstUnits * srcUnits + index[result % dstUnits * taps + tap];
  }

  // Plain linear interpolation has only the weight of the second tap, of the type that the spec
  // tells. All others have floats, which weight() finds.
  void* fractions = nullptr;
  float* weights = nullptr;

  Axis(int64_t src, int64_t dst, int64_t tapCount)
      : srcSize(static_cast<int32_t>(src)),
        dstSize(static_cast<int32_t>(dst)),
        srcUnits(static_cast<int32_t>(src / std::gcd(src, dst))),
        dstUnits(static_cast<int32_t>(dst / std::gcd(src, dst))),
        taps(static_cast<int32_t>(tapCount)),
        tableSize(dstSize) {}

  double scale() const { return static_cast<double>(srcUnits) / dstUnits; }
  bool isHalved() const { return srcUnits == 2 && dstUnits == 1; }

  // Whether all weight comes to the pixel in a result's own place. Of the same size, results have
  // equal weights.
  bool isCopy() const {
    if (srcSize != dstSize) return false;
    for (int k = 0; k < taps && weights != nullptr; ++k) {
      if (weight(0, k) != (k == taps / 2 - 1 ? 1 : 0)) return false;
    }
    return true;
  }

  // A few taps have a row of weights each, so that a register holds those of eight results. Of more
  // taps, the weights of one result lie side by side.
  static constexpr int32_t mostTapsInRows = 6;
  float& weight(int64_t result, int64_t tap) const {
    return weights[taps <= mostTapsInRows ? tap * tableSize + result : result * taps + tap];
  }
};

// Finds the place of each result in the source, and calls use(result, fraction) with the part of it
// behind the index. Centres of pixels are at whole places.
template <typename Place, typename Use>
void placeResults(Axis& axis, Place place, Use use) {
  const int32_t radius = axis.taps / 2;
  for (int32_t i = 0; i < axis.dstSize; ++i) {
    const double x = place(i), before = std::floor(x);
    axis.index[i] = static_cast<int32_t>(before);
    axis.edgeLow += x < radius - 1;
    axis.edgeHigh += x >= axis.srcSize - radius;
    use(i, x - before);
  }
}
template <typename Use>
void placeResults(Axis& axis, Use use) {
  const double scale = axis.scale();
  placeResults(
      axis, [=](int32_t i) { return scale * (i + 0.5) - 0.5; }, use);
}

}  // namespace nuqi::resize
