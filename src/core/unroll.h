// Unrolled and blocked loops for kernels.
#pragma once

#include <type_traits>
#include <utility>

#include "core/register.h"

namespace nuqi {

// Calls a function with 0, 1, ... up to count - 1 as compile-time constants. With an ordinary short
// loop over an array of registers, clang would keep the array in memory.
template <int count, typename Function>
NUQI_INLINE void unroll(Function function) {
  [&]<int... i>(std::integer_sequence<int, i...>) NUQI_INLINE_LAMBDA {
    (function(std::integral_constant<int, i>{}), ...);
  }
  (std::make_integer_sequence<int, count>{});
}

// Calls a function with the start of each block in a range that is at least one block long. The
// last block may overlap the one before it.
template <int size, typename Function>
NUQI_INLINE void forEachBlock(int64_t first, int64_t end, Function function) {
  for (; first + size < end; first += size) function(first);
  function(end - size);
}

}  // namespace nuqi
