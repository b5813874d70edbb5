// How voxels at the faces of a volume are rounded.
#pragma once

#include <algorithm>
#include <limits>
#include <type_traits>

namespace nuqi {

// Halves, and what lies less than a ten-millionth below them, go up. Floats stay as they are.
template <typename T>
T roundedUp(float value) {
  if constexpr (std::is_same_v<T, float>) {
    return value;
  } else {
    return static_cast<T>(std::clamp<double>(value + 0.5000001, 0, std::numeric_limits<T>::max()));
  }
}

}  // namespace nuqi
