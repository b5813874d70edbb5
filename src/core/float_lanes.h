// Runs floating-point kernels on integer elements.
#pragma once

#include "core/convert_loop.h"

namespace nuqi {

// Converts registers of integers to floats, runs a kernel on them, and rounds and saturates its
// result. 8-bit integers must be unsigned.
template <typename T, NuqRoundMode mode = nuqRoundNearestEven, typename Kernel, typename... Sources>
NUQI_INLINE Register<T> computeAsFloats(Kernel kernel, Register<Sources>... sources) {
  if constexpr (sizeof(T) == 1) {
    return narrow<T>(
        computeAsFloats<int16_t, mode>(kernel, widenLower(sources).template as<uint16_t>()...),
        computeAsFloats<int16_t, mode>(kernel, widenUpper(sources).template as<uint16_t>()...));
  } else {
    const auto rounded = [&](auto... integers) NUQI_INLINE_LAMBDA {
      return roundFloats<mode, T>(kernel(toFloats(integers)...));
    };
    return narrow<T>(rounded(widenLower(sources)...), rounded(widenUpper(sources)...));
  }
}

}  // namespace nuqi
