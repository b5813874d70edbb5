// Addition and subtraction as operations on registers, for two images and for an image and
// constants. A difference is always the second operand minus the first.
#pragma once

#include <limits>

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

  // Above these scale factors, every sum becomes 0.
  template <typename T>
  static constexpr int largestScaleFactor = std::is_same_v<T, int16_t> ? 16 : 8 * sizeof(T) + 1;

  template <typename T>
  static NUQI_INLINE Halves<Wide<T>> exact(Register<T> a, Register<T> b) {
    return widen(a) + widen(b);
  }
  // Half the sum, rounded half to even, without widening the elements. Signed ones are moved to the
  // unsigned range and back.
  template <typename T>
  static NUQI_INLINE Register<T> half(Register<T> a, Register<T> b) {
    const auto lowest = Register<T>::repeat(std::numeric_limits<T>::min());
    const Register<T> up = average(a ^ lowest, b ^ lowest) ^ lowest;
    return up - ((a ^ b) & up & Register<T>::repeat(1));
  }
  template <typename T>
  static NUQI_INLINE Register<T> plain(Register<T> a, Register<T> b) {
    if constexpr (std::is_same_v<T, float>) {
      // Of two NaNs, the second operand's is kept: the pixel's rather than the constant's, and in
      // place that of the image that is overwritten.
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
  // The average of b and highest - a is half the difference, rounded down, plus half the range.
  template <typename T>
  static NUQI_INLINE Register<T> half(Register<T> a, Register<T> b) {
    const auto lowest = Register<T>::repeat(std::numeric_limits<T>::min());
    const auto highest = Register<T>::repeat(std::numeric_limits<T>::max());
    const auto halfRange = Register<T>::repeat(static_cast<T>(1 << (8 * sizeof(T) - 1)));
    const Register<T> moved = average(b ^ lowest, a ^ highest);
    const Register<T> down =
        std::is_signed_v<T> ? moved ^ halfRange : subtractSaturated(moved, halfRange);
    return addSaturated(down, (a ^ b) & down & Register<T>::repeat(1));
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
