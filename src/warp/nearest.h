// Copies the pixel nearest to a point, bit for bit.
#pragma once

#include "warp/blocks.h"

namespace nuqi::warp {

// Ties go to the right or lower pixel.
template <typename T, Layout layout>
struct Nearest {
  Image<const T> src;
  int32_t lastColumn, lastRow;

  static constexpr int atOnce = 1;
  using Found = Blocks<T, layout>;

  NUQI_INLINE Found find(Reals<T> x, Reals<T> y) const {
    const auto nearest = [](Reals<T> coordinate, int32_t last) NUQI_INLINE_LAMBDA {
      return limit(toIntegers(coordinate + RealOf<T>(0.5)), 0, last);
    };
    return Found(src, nearest(x, lastColumn), nearest(y, lastRow), lastColumn, lastRow);
  }
  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    copyPixels(found, dst, written);
  }
};

}  // namespace nuqi::warp
