// The sum of the squares of a row of floats in single precision, in a fixed order.
#pragma once

#include "core/register.h"

namespace nuqi {

// Takes at least one element and checks nothing.
inline float ownSumSqr_32f(const float* src, int64_t count) {
  __m128 first = {}, second = {};
  const auto add = [](__m128& lanes, __m128 elements) { lanes = lanes + elements * elements; };
  const float* const end = src + count;
  for (; end - src >= 8; src += 8) {
    add(first, _mm_loadu_ps(src));
    add(second, _mm_loadu_ps(src + 4));
  }
  // The rest all begins with the first lane again.
  if (end - src >= 4) add(first, _mm_loadu_ps(src)), src += 4;
  if (end - src >= 2) add(first, _mm_castsi128_ps(_mm_loadu_si64(src))), src += 2;
  if (src < end) add(first, _mm_set_ss(loadElement(src)));
  const __m128 sums = first + second;
  return (sums[1] + sums[3]) + (sums[0] + sums[2]);
}

}  // namespace nuqi
