// Samples rows of source points. Where points lie outside given bounds, the destination keeps its
// values.
#pragma once

#include <cmath>

#include "warp/sample_points.h"

namespace nuqi::warp {

// A closed region of the source. Each side is the outermost value of type Real that lies in it.
template <typename Real>
struct Bounds {
  Real left, top, right, bottom;

  Bounds(int64_t firstColumn, int64_t firstRow, int64_t lastColumn, int64_t lastRow)
      : left(-atMost(-firstColumn)),
        top(-atMost(-firstRow)),
        right(atMost(lastColumn)),
        bottom(atMost(lastRow)) {}

  // NaN lies outside.
  template <typename Coordinates>
  NUQI_INLINE auto contains(Coordinates x, Coordinates y) const {
    return (x >= left) & (x <= right) & (y >= top) & (y <= bottom);
  }

 private:
  static Real atMost(int64_t coordinate) {
    const Real nearest = static_cast<Real>(coordinate);
    return static_cast<double>(nearest) <= static_cast<double>(coordinate)
               ? nearest
               : std::nextafter(nearest, -std::numeric_limits<Real>::infinity());
  }
};

// Loads the next register of points from a row. `left` is the number of points that remain. Results
// of points outside the bounds won't be written.
template <typename T>
NUQI_INLINE Points<Reals<T>> pointsWithin(const Bounds<RealOf<T>>& bounds, const RealOf<T>* x,
                                          const RealOf<T>* y, int64_t left) {
  const auto load = [=](const RealOf<T>* row) NUQI_INLINE_LAMBDA {
    Reals<T> some;
    if (left >= lanesOf<T>) {
      copyBytes(&some, row, sizeof some);
      return some;
    }
    const __m256i mask = reinterpret_cast<__m256i>(maskOf<T>(lanesLeft<T>(left)));
    if constexpr (std::is_same_v<T, double>) {
      return _mm256_maskload_pd(row, mask);
    } else {
      return _mm256_maskload_ps(row, mask);
    }
  };
  Reals<T> someX = load(x), someY = load(y);
  const auto within = bounds.contains(someX, someY);
  const int written = signBits(reinterpret_cast<Reals<T>>(within)) & lanesLeft<T>(left);
  // Move the other points into the bounds: samplers read pixels for them, too.
  if (written != allLanes<T>) {
    someX = within ? someX : bounds.left + Reals<T>{};
    someY = within ? someY : bounds.top + Reals<T>{};
  }
  return {someX, someY, written};
}

// Prefetches what the next batch of points reads from the maps.
template <typename Real>
NUQI_INLINE void prefetchMaps(const Real* x, const Real* y) {
  _mm_prefetch(reinterpret_cast<const char*>(x) + 1024, _MM_HINT_T0);
  _mm_prefetch(reinterpret_cast<const char*>(y) + 1024, _MM_HINT_T0);
}

// The sampler only gets points within the bounds.
template <typename T, Layout layout, typename Sampler>
NUQI_INLINE void sampleRow(const RealOf<T>* x, const RealOf<T>* y, int64_t count,
                           Bounds<RealOf<T>> bounds, T* dst, Sampler sampler) {
  samplePoints<T, layout>(sampler, count, dst, [&](int64_t i) NUQI_INLINE_LAMBDA {
    if (Sampler::atOnce > 1) prefetchMaps(x + i, y + i);
    return pointsWithin<T>(bounds, x + i, y + i, count - i);
  });
}

}  // namespace nuqi::warp
