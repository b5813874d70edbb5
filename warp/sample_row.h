// Rows of results from rows of source points: which points are sampled, and where results go.
//
// A sampler is a function object called as sampler(x, y, dst, written), with the coordinates of
// some points side by side, the place of the first one's result, and a bit for each result to
// write. It is given no points but those within the bounds.
#pragma once

#include <cmath>

#include "warp/lanes.h"

namespace nuqi::warp {

// A closed region of the source, each side as the outermost number of type Real within it.
template <typename Real>
struct Bounds {
  Real left, top, right, bottom;

  Bounds(int64_t firstColumn, int64_t firstRow, int64_t lastColumn, int64_t lastRow)
      : left(-atMost(-firstColumn)),
        top(-atMost(-firstRow)),
        right(atMost(lastColumn)),
        bottom(atMost(lastRow)) {}

  // Not for coordinates that aren't numbers.
  template <typename Coordinates>
  NUQI_INLINE auto contains(Coordinates x, Coordinates y) const {
    return (x >= left) & (x <= right) & (y >= top) & (y <= bottom);
  }

 private:
  static Real atMost(int64_t place) {
    const Real nearest = static_cast<Real>(place);
    return static_cast<double>(nearest) <= static_cast<double>(place)
               ? nearest
               : std::nextafter(nearest, -std::numeric_limits<Real>::infinity());
  }
};

template <typename T, Layout layout, typename Sampler>
void sampleRow(const RealOf<T>* x, const RealOf<T>* y, int64_t count, Bounds<RealOf<T>> bounds,
               T* dst, Sampler sampler) {
  constexpr int lanes = lanesOf<T>;
  const auto load = [](const RealOf<T>* row, int64_t left) NUQI_INLINE_LAMBDA {
    Reals<T> some = {};
    if (left >= lanes) {
      std::memcpy(&some, row, sizeof some);
    } else {
      for (int i = 0; i < left; ++i) some[i] = loadElement(row + i);
    }
    return some;
  };
  for (int64_t i = 0; i < count; i += lanes) {
    const int64_t left = count - i;
    Reals<T> someX = load(x + i, left), someY = load(y + i, left);
    const auto within = bounds.contains(someX, someY);
    int written = signBits(reinterpret_cast<Reals<T>>(within));
    if (left < lanes) written &= allLanes<T> >> (lanes - left);
    if (written == 0) continue;
    // The others are moved into the bounds: samplers read pixels for them too.
    if (written != allLanes<T>) {
      someX = within ? someX : bounds.left + Reals<T>{};
      someY = within ? someY : bounds.top + Reals<T>{};
    }
    sampler(someX, someY, dst + i * elementsOf(layout), written);
  }
}

}  // namespace nuqi::warp
