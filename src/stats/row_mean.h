// The mean of a row of floats.
#pragma once

#include <nuqi/sum.h>

#include <algorithm>

#include "core/check.h"
#include "core/register.h"

namespace nuqi {

// Adds up in single precision, in 32 partial sums that are combined after every 8192 values. Not
// inlined, which makes short rows faster.
[[gnu::noinline]] inline double fastSumOf(const float* src, int64_t count) {
  double sum = 0;
  for (int64_t first = 0; first < count; first += 8192) {
    const int64_t end = std::min(count - first, int64_t{8192});
    float lanes[32] = {};
    int64_t i = 0;
    for (; i + 32 <= end; i += 32) {
      for (int lane = 0; lane < 32; ++lane) lanes[lane] += loadElement(src + first + i + lane);
    }
    for (int lane = 0; i < end; ++i, ++lane) lanes[lane] += loadElement(src + first + i);
    for (int lane = 0; lane < 8; ++lane) {
      sum += (lanes[lane] + lanes[lane + 16]) + (lanes[lane + 8] + lanes[lane + 24]);
    }
  }
  return sum;
}

// Sums are in double precision, unless the hint is nuqHintFast. The result does not depend on the
// row's alignment.
inline NuqStatus ownVecMean_32f(const float* src, int32_t count, float* mean, NuqHint hint) {
  if (NuqStatus status = firstError(notNull(src, mean), atLeastOne(count))) return status;
  double sum;
  if (hint == nuqHintFast) {
    sum = fastSumOf(src, count);
  } else {
    nuqiSum_32f_C1R(src, 0, {count, 1}, &sum, nuqHintAccurate);
  }
  storeElement(mean, static_cast<float>(static_cast<double>(static_cast<float>(sum)) / count));
  return nuqOk;
}

}  // namespace nuqi
