// What the conversions share: argument checks and saturation.
#pragma once

#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"

namespace nuqi::convert {

enum class Checks {
  All,         // pointers, size, steps
  WidthFirst,  // the same, but C3 and C4 check the width before the pointers
  AnyStep,     // pointers and size
};

template <Checks checks, Layout layout, typename S, typename T>
NuqStatus check(Image<const S> src, Image<T> dst, const Region& region) {
  constexpr bool isWidthFirst =
      checks == Checks::WidthFirst && (layout == Layout::C3 || layout == Layout::C4);
  return firstError(
      isWidthFirst ? atLeastOne(region.width) : nuqOk, notNull(src.pixels, dst.pixels),
      notEmpty(region), checks == Checks::AnyStep ? nuqOk : positiveSteps(src.step, dst.step));
}

// A kernel that saturates integers of type S to the range of T.
template <typename S, typename T>
auto saturationKernel() {
  constexpr auto highest = std::numeric_limits<T>::max();
  if constexpr (std::is_unsigned_v<S> && std::numeric_limits<S>::max() > highest) {
    return [](Register<S> a) NUQI_INLINE_LAMBDA {
      return minimum(a, Register<S>::repeat(static_cast<S>(highest)));
    };
  } else if constexpr (sizeof(S) > sizeof(T)) {
    // The loop itself saturates signed lanes when it narrows them.
    return [](Register<S> a) NUQI_INLINE_LAMBDA { return a; };
  } else {
    using W = std::make_signed_t<T>;
    return [](Register<W> a) NUQI_INLINE_LAMBDA {
      constexpr bool dropsNegatives = std::is_signed_v<S> && std::is_unsigned_v<T>;
      return dropsNegatives ? maximum(a, Register<W>::zero()) : a;
    };
  }
}

}  // namespace nuqi::convert
