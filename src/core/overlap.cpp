/*
 * Reduces the distance between two images modulo their common step to see whether rows collide.
 */
#include "core/overlap.h"

namespace nuqi {

bool sharePixels(Image<const char> src, Image<char> dst, int64_t rowBytes, int64_t height) {
  if (!spansOverlap(src, dst, rowBytes, height)) return false;
  const int64_t step = std::abs(src.step);
  if (height == 1 || src.step != dst.step || step < rowBytes) return true;
  const int64_t remainder = (dst.pixels - src.pixels) % step;
  const int64_t distance = remainder < 0 ? remainder + step : remainder;
  // With step 100 and rowBytes 30, distance 80 collides: another source row begins 20 bytes after
  // dst's.
  return distance < rowBytes || step - distance < rowBytes;
}

}  // namespace nuqi
