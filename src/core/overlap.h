// Images that share memory, as when a program shifts an image by a few pixels within itself.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

// The addresses from an image's first byte to its last one. With a negative step, the last row lies
// lowest.
struct ByteSpan {
  intptr_t begin, end;

  ByteSpan(const void* pixels, int64_t step, int64_t rowBytes, int64_t height) {
    const auto first = reinterpret_cast<intptr_t>(pixels);
    const intptr_t last = first + (height - 1) * step;
    begin = std::min(first, last);
    end = std::max(first, last) + rowBytes;
  }
  bool meets(const ByteSpan& other) const { return begin < other.end && other.begin < end; }
};

NUQI_INLINE bool spansMeet(Image<const char> src, Image<char> dst, int64_t rowBytes,
                           int64_t height) {
  const ByteSpan written(dst.pixels, dst.step, rowBytes, height);
  return ByteSpan(src.pixels, src.step, rowBytes, height).meets(written);
}

// Whether any row of one lies in a row of the other. Parts of a wide image that lie side by side
// have spans that meet, but share nothing.
bool sharePixels(Image<const char> src, Image<char> dst, int64_t rowBytes, int64_t height);

// Moves the pixels of images whose spans meet so that each is read before it is overwritten, in
// pieces of rows: moveRow(src, dst, x, y, width) is called with the place of the first pixel. Rows
// end with the last byte that is moved, which in their last pixel may be followed by elements that
// are not in the caller's memory.
template <int pixelBytes, typename MoveRow>
[[gnu::noinline]] void moveWithin(Image<const char> src, Image<char> dst, int64_t width,
                                  int64_t height, int64_t rowBytes, MoveRow moveRow) {
  constexpr int64_t most = 1024 / pixelBytes;
  char piece[most * pixelBytes];
  const int64_t unread = width * pixelBytes - rowBytes;
  const auto move = [&](int64_t y, bool isForward) {
    const char* const from = src.row(y);
    char* const to = dst.row(y);
    if (std::abs(to - from) >= rowBytes) return moveRow(from, to, 0, y, width);
    for (int64_t done = 0; done < width; done += most) {
      const int64_t count = std::min(most, width - done);
      const int64_t x = isForward ? done : width - done - count;
      std::memcpy(piece, from + x * pixelBytes, count * pixelBytes - unread);
      moveRow(piece, to + x * pixelBytes, x, y, count);
    }
  };
  // Rows that move towards lower addresses begin with the lowest one, and others with the highest.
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

// The same for any two images.
template <int pixelBytes, typename MoveRow>
NUQI_INLINE void moveRows(Image<const char> src, Image<char> dst, int64_t width, int64_t height,
                          int64_t rowBytes, MoveRow moveRow) {
  if (spansMeet(src, dst, rowBytes, height)) {
    return moveWithin<pixelBytes>(src, dst, width, height, rowBytes, moveRow);
  }
  for (int64_t y = 0; y < height; ++y) moveRow(src.row(y), dst.row(y), 0, y, width);
}

}  // namespace nuqi
