// Eight and more taps, which only antialiasing has: their sums have orders of their own.
#pragma once

#include "resize/separable.h"

namespace nuqi::resize {

// Integers can be cut off, not rounded.
template <typename T>
RowFilter<T> filterOfManyTaps(int channels, int taps, bool isCut);
template <typename T>
RowCombiner<T> combinerOfManyTaps(bool isCut);

}  // namespace nuqi::resize
