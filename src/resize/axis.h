// One axis of a resize. All interpolations work alike along an axis: each result (destination
// pixel) is a weighted sum of a few neighbouring source pixels, its taps. Interpolations differ
// only in the tables, which hold the position and the weights of each result's taps.
#pragma once

#include <nuqi/types.h>

#include <cmath>
#include <cstdint>
#include <numeric>

namespace nuqi::resize {

struct Axis {
  int32_t srcSize, dstSize;
  int32_t srcPeriod, dstPeriod;  // the same two, divided by their greatest common divisor
  int32_t taps;
  int32_t tableSize;  // results that the tables cover; a chroma plane uses only the first half

  // Number of results at the start and at the end that have taps outside the source.
  int32_t edgeLow = 0, edgeHigh = 0;

  // For each result, the source pixel at or before its position, which can be -1. The taps range
  // from taps / 2 - 1 pixels before that one to taps / 2 pixels after it.
  //
  // Super-sampling stores an index and a weight for each tap instead, and only for the first
  // dstPeriod results. From there on the pattern repeats, srcPeriod pixels further on: pixel()
  // finds any tap.
  int32_t* index = nullptr;

  int64_t pixel(int64_t result, int64_t tap) const {
    return result / dstPeriod * srcPeriod + index[result % dstPeriod * taps + tap];
  }

  // Plain linear interpolation stores only the weight of the second tap, in the type given by
  // Kind::fractionType. Super-sampling stores floats in the order of the index. For all others,
  // weight() finds a tap's weight.
  void* fractions = nullptr;
  float* weights = nullptr;

  Axis(int64_t src, int64_t dst, int64_t tapCount)
      : srcSize(static_cast<int32_t>(src)),
        dstSize(static_cast<int32_t>(dst)),
        srcPeriod(static_cast<int32_t>(src / std::gcd(src, dst))),
        dstPeriod(static_cast<int32_t>(dst / std::gcd(src, dst))),
        taps(static_cast<int32_t>(tapCount)),
        tableSize(dstSize) {}

  double scale() const { return static_cast<double>(srcPeriod) / dstPeriod; }
  bool isHalved() const { return srcPeriod == 2 && dstPeriod == 1; }

  // Whether each result is the source pixel at the same position. If source and destination have
  // the same size, all results have the same weights, so the first one is enough to tell.
  bool isCopy() const {
    if (srcSize != dstSize) return false;
    for (int k = 0; k < taps && weights != nullptr; ++k) {
      if (weight(0, k) != (k == taps / 2 - 1 ? 1 : 0)) return false;
    }
    return true;
  }

  // Up to this many taps, the weights are stored tap by tap, so that a register loads one tap's
  // weights for eight results. With more taps, the weights of each result lie side by side.
  static constexpr int32_t maxTapsInRows = 6;
  float& weight(int64_t result, int64_t tap) const {
    return weights[taps <= maxTapsInRows ? tap * tableSize + result : result * taps + tap];
  }
};

// Computes the position of each result in source coordinates, where pixel centres are integers.
// Fills the index and the edge counts of the axis, and calls use(result, fraction), where
// `fraction` is the distance from the pixel in the index.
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
