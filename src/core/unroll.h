// Loops that kernels share.
#pragma once

#include <type_traits>
#include <utility>

#include "core/register.h"

namespace nuqi {

// Runs a function with 0, 1, ... up to count - 1 as constants. Of a short loop over an array of
// registers, clang would keep the array in memory.
template <int count, typename Function>
NUQI_INLINE void unroll(Function function) {
  [&]<int... i>(std::integer_sequence<int, i...>) NUQI_INLINE_LAMBDA {
    (function(std::integral_constant<int, i>{}), ...);
  }
  (std::make_integer_sequence<int, count>{});
}

// Runs a function with the first elements of blocks that cover a range of at least one block. The
// last one may overlap the one before it.
template <int size, typename Function>
NUQI_INLINE void forEachBlock(int64_t first, int64_t end, Function function) {
  for (; first + size < end; first += size) function(first);
  function(end - size);
}

}  // namespace nuqi
