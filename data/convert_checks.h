// What the conversions check before they touch a pixel.
#pragma once

#include "core/check.h"

namespace nuqi::convert {

enum class Checks {
  all,         // pointers, size, steps
  widthFirst,  // the same, but C3 and C4 look at the width before the pointers
  anyStep,     // pointers and size
};

template <Checks checks, Layout layout, typename S, typename T>
NuqStatus check(Image<const S> src, Image<T> dst, const Region& region) {
  constexpr bool isWidthFirst =
      checks == Checks::widthFirst && (layout == Layout::C3 || layout == Layout::C4);
  return firstError(isWidthFirst ? atLeastOne(region.width) : nuqOk,
                    notNull(src.pixels, dst.pixels), notEmpty(region),
                    checks == Checks::anyStep ? nuqOk : positiveSteps(src.step, dst.step));
}

}  // namespace nuqi::convert
