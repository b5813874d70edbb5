// Addition and subtraction as operations on registers, for images and for constants. A difference
// is always the second operand minus the first.
#pragma once

#include "core/scale_factor.h"

namespace nuqi {

struct Sum {
  static constexpr int neutral = 0;
  static constexpr bool isZeroWithZero = false;
  template <typename T>
  static constexpr bool checksHeightFirst = std::is_same_v<T, uint16_t>;
};

struct Add : Sum {
  static constexpr bool growsFromConstant = true;

  // Scale factors above these turn every sum into 0.
  template <typename T>
  static constexpr int largestScaleFactor = std::is_same_v<T, int16_t> ? 16 : 8 * sizeof(T) + 1;

  template <typename T>
  static NUQI_INLINE Halves<Wide<T>> exact(Register<T> a, Register<T> b) {
    return widen(a) + widen(b);
  }
  template <typename T>
  static NUQI_INLINE Register<T> plain(Register<T> a, Register<T> b) {
    if constexpr (std::is_same_v<T, float>) {
      // The pixel's NaN stays, not the constant's, and an image's own stays in place.
      return addInOrder(b, a);
    } else {
      return addSaturated(a, b);
    }
  }
};

struct Sub : Sum {
  static constexpr bool growsFromConstant = false;

  template <typename T>
  static constexpr int largestScaleFactor = 8 * sizeof(T);

  template <typename T>
  static NUQI_INLINE Halves<Wide<T>> exact(Register<T> a, Register<T> b) {
    return widen(b) - widen(a);
  }
  template <typename T>
  static NUQI_INLINE Register<T> plain(Register<T> a, Register<T> b) {
    if constexpr (std::is_same_v<T, float>) {
      return b - a;
    } else {
      return subtractSaturated(b, a);
    }
  }
};

}  // namespace nuqi
