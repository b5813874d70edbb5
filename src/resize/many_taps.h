// Filters with eight taps or more, which only antialiasing uses. They have summation orders of
// their own.
#pragma once

#include "resize/separable.h"

namespace nuqi::resize {

// Integers are either rounded or truncated.
template <typename T>
RowFilter<T> filterOfManyTaps(int channels, int taps, bool isTruncated);
template <typename T>
RowCombiner<T> combinerOfManyTaps(bool isTruncated);

}  // namespace nuqi::resize
