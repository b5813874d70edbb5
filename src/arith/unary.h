// Defines the entry points of operations on the elements of one image.
//
// An operation provides
//   apply<layout>   processes a region after the checks: (src, dst, region, scaleFactor),
//   roundsSteps<T>  whether steps of C1 and C3 images are rounded down to whole elements.
#pragma once

#include <algorithm>

#include "core/check.h"
#include "core/rows.h"

namespace nuqi::unary {

template <typename Operation, Layout layout, typename T>
NuqStatus apply(const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size,
                int32_t scaleFactor = 0) {
  if (NuqStatus status =
          firstError(notNull(src, dst), notEmpty(size), positiveSteps(srcStep, dstStep))) {
    return status;
  }
  Image<const T> source{src, srcStep};
  Image<T> destination{dst, dstStep};
  if constexpr (Operation::template roundsSteps<T> &&
                (layout == Layout::C1 || layout == Layout::C3)) {
    source = withRoundedSteps(source);
    destination = withRoundedSteps(destination);
  }
  return Operation::template apply<flatLayout(layout)>(
      source, destination, flatRegion(layout, size), scaleFactor);
}

// Runs a function of core/vector_math on every row, and returns the status of the first row where
// it isn't 0. The status of a row is that of its last element without an ordinary result.
template <typename Function>
int32_t firstRowStatus(Image<const float> src, Image<float> dst, const Region& region,
                       Function function) {
  int32_t status = 0;
  for (int64_t y = 0; y < region.height; ++y) {
    int32_t rowStatus = 0;
    for (int64_t x = 0, count = 0; x < region.width; x += count) {
      count = std::min<int64_t>(region.width - x, 1 << 30);
      const int32_t last = function(src.row(y) + x, dst.row(y) + x, static_cast<int32_t>(count));
      if (last != 0) rowStatus = last;
    }
    if (status == 0) status = rowStatus;
  }
  return status;
}

}  // namespace nuqi::unary

#define NUQI_UNARY_SCALED(operation, code, T, layout)                          \
  NuqStatus nuqi##operation##_##code##_##layout##RSfs(                         \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, \
      int32_t scaleFactor) {                                                   \
    return nuqi::unary::apply<nuqi::operation, nuqi::Layout::layout>(          \
        src, srcStep, dst, dstStep, roiSize, scaleFactor);                     \
  }                                                                            \
  NuqStatus nuqi##operation##_##code##_##layout##IRSfs(                        \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize, int32_t scaleFactor) {   \
    return nuqi::unary::apply<nuqi::operation, nuqi::Layout::layout, T>(       \
        srcDst, srcDstStep, srcDst, srcDstStep, roiSize, scaleFactor);         \
  }

#define NUQI_UNARY_IN_PLACE(operation, code, T, layout)                  \
  NuqStatus nuqi##operation##_##code##_##layout##IR(                     \
      T* srcDst, int32_t srcDstStep, NuqSize roiSize) {                  \
    return nuqi::unary::apply<nuqi::operation, nuqi::Layout::layout, T>( \
        srcDst, srcDstStep, srcDst, srcDstStep, roiSize);                \
  }
#define NUQI_UNARY(operation, code, T, layout)                                   \
  NuqStatus nuqi##operation##_##code##_##layout##R(                              \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) { \
    return nuqi::unary::apply<nuqi::operation, nuqi::Layout::layout>(            \
        src, srcStep, dst, dstStep, roiSize);                                    \
  }                                                                              \
  NUQI_UNARY_IN_PLACE(operation, code, T, layout)
