// Otsu's threshold: the level with the largest variance between pixels up to it and above it.
#include <nuqi/threshold_otsu.h>

#include <algorithm>
#include <cmath>

#include "core/check.h"
#include "stats/count_bytes.h"

namespace nuqi {
namespace {

constexpr int levels = 256;

// Each level stands for the middle of its interval. The order of the operations decides between
// levels that are almost equally good, so it must not change.
uint8_t bestThreshold(const double (&histogram)[levels]) {
  double count = 0, sum = 0;
  for (int level = 0; level < levels; ++level) {
    count += histogram[level];
    sum += histogram[level] * (level + 0.5);
  }
  const double scale = 1 / count, mean = sum * scale;

  constexpr double smallestWeight = 0x1p-23;
  double darkWeight = 0, darkMoment = 0, largestVariance = 0;
  int best = 0;
  for (int level = 0; level < levels; ++level) {
    const double share = histogram[level] * scale;
    darkWeight += share;
    darkMoment = std::fma(level + 0.5, share, darkMoment);
    const double brightWeight = 1 - darkWeight;
    if (std::min(darkWeight, brightWeight) < smallestWeight ||
        std::max(darkWeight, brightWeight) > 1 - smallestWeight) {
      continue;
    }
    const double difference = std::fma(darkMoment, darkWeight + brightWeight, -(mean * darkWeight));
    const double variance = difference * difference / (darkWeight * brightWeight);
    if (variance > largestVariance) largestVariance = variance, best = level;
  }
  return static_cast<uint8_t>(best);
}

}  // namespace
}  // namespace nuqi

NuqStatus nuqiComputeThreshold_Otsu_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize size,
                                           uint8_t* threshold) {
  using namespace nuqi;
  if (NuqStatus status = firstError(
          notNull(src, threshold), notEmpty(size), srcStep < size.width ? nuqErrStep : nuqOk)) {
    return status;
  }
  double histogram[1][levels];
  countBytes({src, srcStep}, size, histogram);
  *threshold = bestThreshold(histogram[0]);
  return nuqOk;
}
