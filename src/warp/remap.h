// Remaps: each result is the source, sampled at the point that the caller's maps hold for it.
// Pixels whose points lie outside the source region keep their values.
#pragma once

#include <nuqi/remap.h>

#include "core/check.h"
#include "warp/convolution.h"
#include "warp/lagrange.h"
#include "warp/linear.h"
#include "warp/nearest.h"
#include "warp/sample_row.h"

namespace nuqi::warp {

template <typename T>
struct Remap {
  Image<const T> src;
  Region srcSize;
  NuqRect srcRegion;
  Image<const RealOf<T>> mapX, mapY;
  Image<T> dst;
  Region region;
  NuqInterpolation interpolation;

  // The last column and row of the source region, clipped to the image.
  int32_t lastColumn() const {
    return std::min<int64_t>(int64_t{srcRegion.x} + srcRegion.width, srcSize.width) - 1;
  }
  int32_t lastRow() const {
    return std::min<int64_t>(int64_t{srcRegion.y} + srcRegion.height, srcSize.height) - 1;
  }
  bool isSmooth() const { return (interpolation & nuqInterSmoothEdge) != 0; }

  NuqStatus check() const {
    const auto& [x, y, width, height] = srcRegion;
    return firstError(
        notNull(src.pixels, dst.pixels, mapX.pixels, mapY.pixels), notEmpty(srcSize),
        x < 0 || y < 0 ? nuqErrSize : nuqOk, notEmpty(Region(width, height)), notEmpty(region),
        checkInterpolation(), positiveSteps(src.step, dst.step, mapX.step, mapY.step),
        x >= srcSize.width || y >= srcSize.height ? nuqWarnSourceOutside : nuqOk);
  }

  // Small images don't have enough pixels for the larger kernels, and use a smaller one.
  NuqInterpolation usableInterpolation() const {
    const int64_t smaller = std::min(srcSize.width, srcSize.height);
    NuqInterpolation usable = interpolation & ~nuqInterSmoothEdge;
    if (usable == nuqInterLanczos && smaller < 6) usable = nuqInterLagrange;
    if ((usable == nuqInterLagrange || usable == nuqInterCubic) && smaller < 4) {
      usable = nuqInterLinear;
    }
    return smaller == 1 ? nuqInterNearest : usable;
  }

 private:
  NuqStatus checkInterpolation() const {
    switch (interpolation & ~nuqInterSmoothEdge) {
      case nuqInterNearest:
      case nuqInterLinear:
      case nuqInterLagrange:
      case nuqInterCubic:
      case nuqInterLanczos:
        return nuqOk;
      default:
        return nuqErrInterpolation;
    }
  }
};

// Smooth edges: for points up to one pixel outside the source region, blends the region's nearest
// pixel with what the destination held before.
template <typename T>
struct FadingEdge {
  using Real = RealOf<T>;
  Image<const T> src;
  int elements, channels;  // all elements of a pixel, and those that are processed
  int32_t firstColumn, firstRow, lastColumn, lastRow;
  bool sumsProducts;  // a * (1 - x) + b * x instead of a + (b - a) * x
  Bounds<Real> inside = {firstColumn, firstRow, lastColumn, lastRow};

  static constexpr int atOnce = 1;
  using Found = Points<Reals<T>>;
  NUQI_INLINE Found find(Reals<T> x, Reals<T> y) const { return {x, y, 0}; }

  __attribute__((noinline)) void draw(const Found& points, T* dst, int written) const {
    const auto& [x, y, unused] = points;
    written &= ~signBits(reinterpret_cast<Reals<T>>(inside.contains(x, y)));
    for (; written != 0; written &= written - 1) {
      const int i = std::countr_zero(static_cast<unsigned>(written));
      const auto [column, distanceX] = nearest(x[i], firstColumn, lastColumn);
      const auto [row, distanceY] = nearest(y[i], firstRow, lastRow);
      // Diagonally outside a corner, both distances count.
      const bool isCorner = distanceX > 0 && distanceY > 0;
      const Real inner = (1 - distanceX) * (1 - distanceY);
      const Real outer = isCorner ? 1 - inner : distanceX + distanceY;
      const T* const edge = src.row(row) + int64_t{column} * elements;
      for (int c = 0; c < channels; ++c) {
        T* const element = dst + i * elements + c;
        const Real from = static_cast<Real>(loadElement(edge + c));
        const Real to = static_cast<Real>(loadElement(element));
        storeRounded(
            element, sumsProducts ? outer * to + inner * from : from + (to - from) * outer);
      }
    }
  }

 private:
  static std::pair<int32_t, Real> nearest(Real coordinate, int32_t first, int32_t last) {
    // Computed from the pixel that contains the coordinate, which is exact however large the
    // coordinate is.
    const auto containing = static_cast<int32_t>(coordinate);
    const Real rest = coordinate - static_cast<Real>(containing);
    const Real before = static_cast<Real>(first - containing) - rest;
    const Real beyond = rest - static_cast<Real>(last - containing);
    if (before > 0) return {first, before};
    if (beyond > 0) return {last, beyond};
    return {containing, Real(0)};
  }
};

// In rotated images, several rows are drawn together, a few columns at a time. What is the same for
// all rows is passed by value, so that stores to the destination can't alias it.
constexpr int rowsTogether = 8;

template <typename T, Layout layout, typename Sampler>
__attribute__((noinline)) void sampleTogether(Remap<T> call, Bounds<RealOf<T>> bounds,
                                              Sampler sampler, int64_t row) {
  constexpr int lanes = lanesOf<T>;
  constexpr int64_t columns = 64;
  const int64_t width = call.region.width;
  const RealOf<T>*x[rowsTogether], *y[rowsTogether];
  T* dst[rowsTogether];
  for (int i = 0; i < rowsTogether; ++i) {
    x[i] = call.mapX.row(row + i), y[i] = call.mapY.row(row + i), dst[i] = call.dst.row(row + i);
  }
  for (int64_t first = 0; first < width; first += columns) {
    const int64_t groups = (std::min(columns, width - first) + lanes - 1) / lanes;
    // Prefetches for the last row only: the others mostly need the same cache lines.
    for (int64_t i = first; i < first + groups * lanes; i += lanes) {
      const auto last =
          pointsWithin<T>(bounds, x[rowsTogether - 1] + i, y[rowsTogether - 1] + i, width - i);
      if (last.written == 0) continue;
      for (int k = 0; k < lanes; ++k) {
        const T* const pixels = call.src.row(static_cast<int64_t>(last.y[k]));
        _mm_prefetch(pixels + static_cast<int64_t>(last.x[k]) * elementsOf(layout), _MM_HINT_T0);
      }
    }
    const auto rowOf = [](int64_t i) NUQI_INLINE_LAMBDA { return i / lanes % rowsTogether; };
    const auto columnOf = [=](int64_t i) NUQI_INLINE_LAMBDA {
      return first + i / (lanes * rowsTogether) * lanes;
    };
    sampleGroups<T>(
        sampler, groups * lanes * rowsTogether,
        [&](int64_t i)
            NUQI_INLINE_LAMBDA { return dst[rowOf(i)] + columnOf(i) * elementsOf(layout); },
        [&](int64_t i) NUQI_INLINE_LAMBDA {
          const int64_t column = columnOf(i);
          const RealOf<T>*const atX = x[rowOf(i)] + column, *const atY = y[rowOf(i)] + column;
          prefetchMaps(atX, atY);
          return pointsWithin<T>(bounds, atX, atY, width - column);
        });
  }
}

template <typename T>
bool shouldDrawRowsTogether(const Remap<T>& call, const Bounds<RealOf<T>>& bounds, int64_t row) {
  const int64_t width = call.region.width;
  // Estimates the row's extent inside the source, where results are drawn. Negative for rows
  // outside it.
  const auto extentWithin = [&](const auto* map, double first, double last) {
    const double one = loadElement(map + width / 4), other = loadElement(map + width * 3 / 4);
    return 2 * (std::min(std::max(one, other), last) - std::max(std::min(one, other), first));
  };
  const SourceExtent extent = {extentWithin(call.mapX.row(row), bounds.left, bounds.right),
                               extentWithin(call.mapY.row(row), bounds.top, bounds.bottom)};
  // If points run straight down the source, reading the maps in this order costs as much as it
  // saves.
  return extent.across >= 0 &&
         shouldDrawRowsTogether(extent, call.src.step, width, /*straightRows=*/0);
}

template <typename T, Layout layout, typename Sampler>
void sampleRows(Remap<T> call, Bounds<RealOf<T>> bounds, Sampler sampler) {
  const int64_t width = call.region.width, height = call.region.height;
  for (int64_t row = 0; row < height; row += rowsTogether) {
    if (row + rowsTogether <= height && shouldDrawRowsTogether(call, bounds, row)) {
      sampleTogether<T, layout>(call, bounds, sampler, row);
      continue;
    }
    for (int64_t i = row; i < std::min(row + rowsTogether, height); ++i) {
      sampleRow<T, layout>(
          call.mapX.row(i), call.mapY.row(i), width, bounds, call.dst.row(i), sampler);
    }
  }
}

template <typename T, Layout layout>
NuqStatus remap(const Remap<T>& call) {
  if (NuqStatus status = call.check()) return status;
  const Image<const T> src = call.src;
  const int32_t firstColumn = call.srcRegion.x, firstRow = call.srcRegion.y;
  const int32_t lastColumn = call.lastColumn(), lastRow = call.lastRow();
  const NuqInterpolation interpolation = call.usableInterpolation();
  if (call.isSmooth()) {
    const Bounds<RealOf<T>> around(
        firstColumn - 1, firstRow - 1, int64_t{lastColumn} + 1, int64_t{lastRow} + 1);
    const bool sumsProducts = std::is_same_v<T, double> && interpolation == nuqInterLanczos;
    sampleRows<T, layout>(call, around,
                          FadingEdge<T>{src, elementsOf(layout), processedChannels(layout),
                                        firstColumn, firstRow, lastColumn, lastRow, sumsProducts});
  }

  const auto sample = [&]<typename Sampler>(const Sampler& sampler) {
    sampleRows<T, layout>(call, {firstColumn, firstRow, lastColumn, lastRow}, sampler);
  };
  // Most samplers may read all pixels of the image, not just those of the region.
  const int32_t imageColumn = static_cast<int32_t>(call.srcSize.width - 1);
  const int32_t imageRow = static_cast<int32_t>(call.srcSize.height - 1);
  // Without smooth edges, some types round differently.
  constexpr bool isByte = std::is_same_v<T, uint8_t>, isFloat = std::is_same_v<T, float>;
  switch (interpolation) {
    case nuqInterNearest:
      sample(Nearest<T, layout>{src, lastColumn, lastRow});
      break;
    case nuqInterLinear:
      if constexpr (isByte || isFloat || std::is_same_v<T, uint16_t>) {
        if (!call.isSmooth()) {
          sample(Linear<defaultBlend<T, layout>, T, layout>{src, lastColumn, lastRow});
          break;
        }
      }
      sample(Linear<Blend::Differences, T, layout>{src, imageColumn, imageRow});
      break;
    case nuqInterLagrange:
      if constexpr (isByte || isFloat) {
        if (!call.isSmooth()) {
          sample(Lagrange<defaultPolynomial<T>, T, layout>{src, imageColumn, imageRow});
          break;
        }
      }
      sample(Lagrange<Polynomial::Factors, T, layout>{src, imageColumn, imageRow});
      break;
    case nuqInterCubic:
      sample(Convolution<CatmullRom, T, layout>{src, imageColumn, imageRow});
      break;
    case nuqInterLanczos:
      sample(Convolution<Lanczos, T, layout>{src, imageColumn, imageRow});
      break;
  }
  return nuqOk;
}

}  // namespace nuqi::warp

// Defines the entry points of a type.
#define NUQI_REMAP(code, T, Real, layout)                                               \
  NuqStatus nuqiRemap_##code##_##layout##R(                                             \
      const T* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const Real* xMap, \
      int32_t xMapStep, const Real* yMap, int32_t yMapStep, T* dst, int32_t dstStep,    \
      NuqSize dstSize, NuqInterpolation interpolation) {                                \
    return nuqi::warp::remap<T, nuqi::Layout::layout>(                                  \
        {{src, srcStep},                                                                \
         srcSize,                                                                       \
         srcRoi,                                                                        \
         {xMap, xMapStep},                                                              \
         {yMap, yMapStep},                                                              \
         {dst, dstStep},                                                                \
         dstSize,                                                                       \
         interpolation});                                                               \
  }
#define NUQI_REMAPS(code, T, Real) \
  NUQI_REMAP(code, T, Real, C1)    \
  NUQI_REMAP(code, T, Real, C3)    \
  NUQI_REMAP(code, T, Real, C4)    \
  NUQI_REMAP(code, T, Real, AC4)
