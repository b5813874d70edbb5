// Nearest-neighbour resizes: each result is a copy of a source pixel.
#pragma once

#include "core/memory.h"
#include "resize/byte_gather.h"
#include "resize/spec.h"

namespace nuqi::resize {

// The source pixel under the centre of a result. On the boundary of two pixels, the first one wins.
inline int32_t nearestPixel(double scale, int64_t result) {
  return static_cast<int32_t>(std::fma(scale, static_cast<double>(result) + 0.5, -1e-10));
}
inline void placeNearest(Axis& axis) {
  for (int32_t i = 0; i < axis.dstSize; ++i) axis.index[i] = nearestPixel(axis.scale(), i);
}

// Computes each row of results with copyRow, from the source row given by rowOf(y). Rows that
// repeat the previous one are copied from the destination.
template <typename RowOf, typename CopyRow>
void copyRows(Image<const char> src, Image<char> dst, int64_t rowBytes, int64_t height, RowOf rowOf,
              CopyRow copyRow) {
  int64_t last = 0;
  for (int64_t y = 0; y < height; ++y) {
    const int64_t row = rowOf(y);
    if (y > 0 && row == last) {
      ownMemCopyRow(dst.row(y - 1), dst.row(y), rowBytes);
    } else {
      copyRow(src.row(row), dst.row(y));
    }
    last = row;
  }
}

template <int pixelBytes>
void gatherBytes(const ByteGather<pixelBytes, 1>& taps, const char* src, char* dst) {
  taps.forEachGroup(src, [=](int64_t first, __m256i bytes) NUQI_INLINE_LAMBDA {
    Register<char>{bytes}.store(dst + first);
  });
}

}  // namespace nuqi::resize
