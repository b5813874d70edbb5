// Results that are copies of source pixels.
#pragma once

#include "core/memory.h"
#include "resize/byte_taps.h"
#include "resize/spec.h"

namespace nuqi::resize {

// A centre between two pixels belongs to the first one.
inline int32_t nearestPixel(double scale, int64_t result) {
  return static_cast<int32_t>(std::fma(scale, static_cast<double>(result) + 0.5, -1e-10));
}
inline void placeNearest(Axis& axis) {
  for (int32_t i = 0; i < axis.dstSize; ++i) axis.index[i] = nearestPixel(axis.scale(), i);
}

// Makes each row of results out of the source row that rowOf(y) tells. Rows that repeat the one
// before are copied from the result.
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
void pickBytes(const ByteTaps<pixelBytes, 1>& taps, const char* src, char* dst) {
  taps.forEachGroup(src, [=](int64_t first, __m256i bytes) NUQI_INLINE_LAMBDA {
    Register<char>{bytes}.store(dst + first);
  });
}

}  // namespace nuqi::resize
