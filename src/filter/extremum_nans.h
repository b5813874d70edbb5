// How NaNs affect running extrema. If either of two floats is a NaN, the later one is kept, so
// under a mask only the pixels from the last NaN on count. The extrema of adjacent ranges can still
// be combined if the second range has no NaN.
#pragma once

#include <algorithm>

#include "core/convert_loop.h"

namespace nuqi {

// Tests the bits, since compilers can vectorise that.
inline bool isNaN(const float* at) {
  return (loadElement(reinterpret_cast<const int32_t*>(at)) & 0x7FFFFFFF) > 0x7F800000;
}
inline bool hasNaN(const float* row, int64_t count) {
  int found = 0;
  for (int64_t i = 0; i < count; ++i) found |= isNaN(row + i);
  return found != 0;
}

// Whether the order of comparisons can affect the extrema of a row: it contains a negative zero or
// a NaN.
inline bool dependsOnOrder(const float* row, int64_t count) {
  int found = 0;
  for (int64_t i = 0; i < count; ++i) {
    const bool isNegativeZero = loadElement(reinterpret_cast<const int32_t*>(row + i)) == INT32_MIN;
    found |= isNegativeZero | isNaN(row + i);
  }
  return found != 0;
}

// Corrects those extrema along a row whose masks contain NaNs. `row` has all pixels under the
// masks.
template <typename Extreme>
void fixRowWithNaNs(float* extremes, const float* row, int64_t count, int64_t pixel,
                    int64_t maskWidth) {
  const int64_t reach = (maskWidth - 1) * pixel, end = count + reach;
  for (int64_t i = 0; i < end; ++i) {
    if (!isNaN(row + i)) continue;
    // Up to the next NaN, or to the last mask that contains this one.
    float extreme = loadElement(row + i);
    for (int64_t x = i; x < end && x <= i + reach; x += pixel) {
      if (x > i && isNaN(row + x)) break;
      if (x > i) extreme = Extreme::of(extreme, loadElement(row + x));
      if (x >= reach) extremes[x - reach] = extreme;
    }
  }
}

// Finds the last row with a NaN for each column, or -1.
inline void findLastNaNs(float* last, int64_t count, const float* rows, int64_t step,
                         int64_t height) {
  using V = Register<float>;
  std::fill_n(last, count, -1.0f);
  for (int64_t y = 0; y < height; ++y) {
    const V here = V::repeat(static_cast<float>(y));
    convertRow(
        last, count,
        [=](V before, V pixel) NUQI_INLINE_LAMBDA {
          const __m256 isNaN = _mm256_cmp_ps(pixel.floats(), pixel.floats(), _CMP_UNORD_Q);
          return select(before, here, _mm256_castps_si256(isNaN));
        },
        static_cast<const float*>(last), rows + y * step);
  }
}

// Combines the extrema of two ranges of rows. The second range starts with row beginOfSecond.
template <typename Extreme>
void joinRanges(float* dst, int64_t count, const float* first, const float* second,
                const float* lastNaNs, int64_t beginOfSecond) {
  using V = Register<float>;
  const V begin = V::repeat(static_cast<float>(beginOfSecond));
  convertRow(
      dst, count,
      [=](V a, V b, V last) NUQI_INLINE_LAMBDA {
        const __m256 isInSecond = _mm256_cmp_ps(last.floats(), begin.floats(), _CMP_GE_OQ);
        return select(Extreme()(a, b), b, _mm256_castps_si256(isInSecond));
      },
      first, second, lastNaNs);
}

}  // namespace nuqi
