// Loops whose turns are constants.
#pragma once

#include <type_traits>
#include <utility>

#include "core/register.h"

namespace nuqi {

// Runs a function with 0, 1, ... up to count - 1 as constants.
template <int count, typename Function>
NUQI_INLINE void unroll(Function function) {
  [&]<int... i>(std::integer_sequence<int, i...>) NUQI_INLINE_LAMBDA {
    (function(std::integral_constant<int, i>{}), ...);
  }
  (std::make_integer_sequence<int, count>{});
}

}  // namespace nuqi
