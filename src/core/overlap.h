// Copies between images that overlap in memory, as when a program shifts an image by a few pixels
// within itself.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

// The address range from an image's first byte to its last. With a negative step, the last row has
// the lowest address.
struct ByteSpan {
  intptr_t begin, end;

  ByteSpan(const void* pixels, int64_t step, int64_t rowBytes, int64_t height) {
    const auto first = reinterpret_cast<intptr_t>(pixels);
    const intptr_t last = first + (height - 1) * step;
    begin = std::min(first, last);
    end = std::max(first, last) + rowBytes;
  }
  bool overlaps(const ByteSpan& other) const { return begin < other.end && other.begin < end; }
};

NUQI_INLINE bool spansOverlap(Image<const char> src, Image<char> dst, int64_t rowBytes,
                              int64_t height) {
  const ByteSpan written(dst.pixels, dst.step, rowBytes, height);
  return ByteSpan(src.pixels, src.step, rowBytes, height).overlaps(written);
}

// Whether any row of one image overlaps a row of the other. Regions that lie side by side in a wide
// image have overlapping spans, but share no pixels. If the steps differ, overlapping spans are
// taken for shared pixels.
bool sharePixels(Image<const char> src, Image<char> dst, int64_t rowBytes, int64_t height);

// Copies pixels between overlapping images so that each is read before it is overwritten. Calls
// moveRow(src, dst, x, y, width) for pieces of rows, where (x, y) is the position of the piece's
// first pixel. rowBytes only counts up to the last byte that is moved: the elements after it in the
// last pixel may lie outside the caller's memory.
template <int pixelBytes, typename MoveRow>
[[gnu::noinline]] void moveWithin(Image<const char> src, Image<char> dst, int64_t width,
                                  int64_t height, int64_t rowBytes, MoveRow moveRow) {
  constexpr int64_t pieceWidth = 1024 / pixelBytes;
  char piece[pieceWidth * pixelBytes];
  const int64_t unread = width * pixelBytes - rowBytes;
  const auto move = [&](int64_t y, bool isForward) {
    const char* const from = src.row(y);
    char* const to = dst.row(y);
    if (std::abs(to - from) >= rowBytes) return moveRow(from, to, 0, y, width);
    for (int64_t done = 0; done < width; done += pieceWidth) {
      const int64_t count = std::min(pieceWidth, width - done);
      const int64_t x = isForward ? done : width - done - count;
      std::memcpy(piece, from + x * pixelBytes, count * pixelBytes - unread);
      moveRow(piece, to + x * pixelBytes, x, y, count);
    }
  };
  // Rows that move to lower addresses are processed in ascending order of their addresses, then
  // those that move to higher ones in descending order. Rows that don't move are left as they are.
  const int64_t last = height - 1;
  const bool isBottomUp = src.step < 0;
  for (int64_t i = 0; i <= last; ++i) {
    const int64_t y = isBottomUp ? last - i : i;
    if (dst.row(y) < src.row(y)) move(y, true);
  }
  for (int64_t i = 0; i <= last; ++i) {
    const int64_t y = isBottomUp ? i : last - i;
    if (dst.row(y) > src.row(y)) move(y, false);
  }
}

// The same for any two images, whether they overlap or not.
template <int pixelBytes, typename MoveRow>
NUQI_INLINE void moveRows(Image<const char> src, Image<char> dst, int64_t width, int64_t height,
                          int64_t rowBytes, MoveRow moveRow) {
  if (spansOverlap(src, dst, rowBytes, height)) {
    return moveWithin<pixelBytes>(src, dst, width, height, rowBytes, moveRow);
  }
  for (int64_t y = 0; y < height; ++y) moveRow(src.row(y), dst.row(y), 0, y, width);
}

}  // namespace nuqi
