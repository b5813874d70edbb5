// Addition and subtraction as operations on registers, for images and for constants. A difference
// is always the second operand minus the first.
#pragma once

#include "core/scale_factor.h"

namespace nuqi {

struct Add {
  // Scale factors above these turn every sum into 0.
  template <typename T>
  static constexpr int largestScaleFactor = std::is_same_v<T, int16_t> ? 16 : 8 * sizeof(T) + 1;

  template <typename T>
  static NUQI_INLINE Register<T> exact(Register<T> a, Register<T> b) {
    return a + b;
  }
  template <typename T>
  static NUQI_INLINE Register<T> saturated(Register<T> a, Register<T> b) {
    return addSaturated(a, b);
  }
};

struct Sub {
  template <typename T>
  static constexpr int largestScaleFactor = 8 * sizeof(T);

  template <typename T>
  static NUQI_INLINE Register<T> exact(Register<T> a, Register<T> b) {
    return b - a;
  }
  template <typename T>
  static NUQI_INLINE Register<T> saturated(Register<T> a, Register<T> b) {
    return subtractSaturated(b, a);
  }
};

}  // namespace nuqi
