// Smooth edges: a warped image ends in pixels that are blended with what was there before.
#pragma once

#include <cmath>
#include <cstdint>
#include <type_traits>

#include "core/register.h"

namespace nuqi::warp {

// The weights of a pixel just outside an outline, and of its neighbour inside.
struct EdgeWeights {
  double own, neighbour;
};

// Blends the channels of a pixel; those of planes come one by one.
template <typename T>
void ownWarpBlendEdgePixel(T* target, const T* neighbour, int channels, EdgeWeights weight) {
  for (int i = 0; i < channels; ++i) {
    const double a = loadElement(target + i), b = loadElement(neighbour + i);
    double value;
    if constexpr (std::is_unsigned_v<T>) {
      value = std::fma(b, weight.neighbour, std::fma(weight.own, a, 0.5));
    } else {
      value = std::fma(a, weight.own, weight.neighbour * b);
      if constexpr (std::is_integral_v<T>) value += value > 0 ? 0.5 : -0.5;
    }
    storeElement(target + i, static_cast<T>(value));
  }
}

}  // namespace nuqi::warp
