// Integers computed as floats.
#pragma once

#include "core/convert_loop.h"

namespace nuqi {

// Runs a kernel over floats on registers of integers; what it returns is rounded and saturated.
template <typename T, NuqRoundMode mode = nuqRoundNearestEven, typename Kernel, typename... Sources>
NUQI_INLINE Register<T> throughFloats(Kernel kernel, Register<Sources>... sources) {
  if constexpr (sizeof(T) == 1) {
    return narrow<T>(
        throughFloats<int16_t, mode>(kernel, widenLower(sources).template as<uint16_t>()...),
        throughFloats<int16_t, mode>(kernel, widenUpper(sources).template as<uint16_t>()...));
  } else {
    const auto rounded = [&](auto... integers) NUQI_INLINE_LAMBDA {
      return roundFloats<mode, T>(kernel(_mm256_cvtepi32_ps(integers.bits)...));
    };
    return narrow<T>(rounded(widenLower(sources)...), rounded(widenUpper(sources)...));
  }
}

}  // namespace nuqi
