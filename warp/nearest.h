// The pixel nearest to a point, bit for bit.
#pragma once

#include "warp/blocks.h"

namespace nuqi::warp {

// Points halfway between two pixels take the second one.
template <typename T, Layout layout>
struct Nearest {
  Image<const T> src;
  int32_t lastColumn, lastRow;

  NUQI_INLINE void operator()(Reals<T> x, Reals<T> y, T* dst, int written) const {
    const auto nearest = [](Reals<T> place, int32_t last) NUQI_INLINE_LAMBDA {
      return limit(toIntegers(place + RealOf<T>(0.5)), 0, last);
    };
    copyPixels(Blocks<T, layout>(src, nearest(x, lastColumn), nearest(y, lastRow), true), dst,
               written);
  }
};

}  // namespace nuqi::warp
