// The rows under a mask, for filters whose results don't depend on how a region is cut.
//
// Each row of the source is copied once, with its ends added, into a ring of as many rows as the
// mask has. A kernel computes a row of results from them and never meets an edge:
//
//   filterRows(Layout::C1, src, region, border, Mask(3, 3),
//              [&](const MaskRows<uint8_t>& rows, int64_t x, int64_t y, int64_t width) {
//                const uint8_t* above = rows.row(0);  // from the pixel left of the first result on
//                ...                                  // width results, from dst.row(y) + x on
//              });
//
// filterRowsInBuffer does the same in place and under masks of any size.
#pragma once

#include <algorithm>

#include "core/buffer.h"
#include "data/border.h"
#include "filter/mask.h"

namespace nuqi {

template <typename T>
class MaskRows {
 public:
  // Kernels may load this many bytes beyond the last pixel of a row. Beside floats they are zeros,
  // since what happens to lie there could raise exceptions.
  static constexpr int64_t readableBeyond = 32;

  // For results in some columns of a region. The memory must be aligned to 32 bytes.
  MaskRows(Layout layout, Image<const T> src, const Region& region, const Border<T>& border,
           const Mask& mask, int64_t firstColumn, int64_t width, char* memory)
      : source_(layout, src, region, border,
                {firstColumn - mask.left, -mask.top, width + mask.width - 1,
                 region.height + mask.height - 1}),
        rowBytes_(bytesOfRow(layout, mask, width).value()),
        height_(mask.height),
        next_(-mask.top),
        memory_(memory) {
    if constexpr (std::is_floating_point_v<T>) {
      const int64_t end = (width + mask.width - 1) * elementsOf(layout) * int64_t{sizeof(T)};
      for (int64_t i = 0; i < height_; ++i) {
        std::memset(memory_ + i * rowBytes_ + end, 0, static_cast<size_t>(rowBytes_ - end));
      }
    }
    for (int64_t i = 1; i < height_; ++i) enter();
  }

  static ByteCount bytes(Layout layout, const Mask& mask, int64_t width) {
    return bytesOfRow(layout, mask, width) * mask.height;
  }

  // Moves on to the next row of results; the first call leads to the first one.
  void advance() { enter(); }

  // A row under the mask, the topmost first, from the mask's first column of the first result on.
  NUQI_INLINE const T* row(int64_t i) const {
    const int64_t place = oldest_ + i;
    return rowAt(place < height_ ? place : place - height_);
  }

 private:
  static ByteCount bytesOfRow(Layout layout, const Mask& mask, int64_t width) {
    const ByteCount pixels = ByteCount(width) + (mask.width - 1);
    return (pixels * (elementsOf(layout) * int64_t{sizeof(T)}) + readableBeyond).roundedUp(32);
  }

  NUQI_INLINE T* rowAt(int64_t place) const {
    return reinterpret_cast<T*>(memory_ + place * rowBytes_);
  }

  // The next row takes the place of the oldest. Below the region it repeats one that is still here,
  // while in place its pixels in the image have been replaced.
  void enter() {
    T* const entering = rowAt(oldest_);
    const int64_t repeated = next_ > 0 ? source_.repeatedRow(next_) : next_;
    if (repeated == next_) {
      source_.copy(next_, entering);
    } else if (next_ - repeated != height_) {
      std::memcpy(entering, row(height_ - (next_ - repeated)), static_cast<size_t>(rowBytes_));
    }
    ++next_;
    if (++oldest_ == height_) oldest_ = 0;
  }

  BorderedRows<T> source_;
  int64_t rowBytes_, height_;
  int64_t next_;        // the row that enters next
  int64_t oldest_ = 0;  // the place of the topmost row
  char* memory_;
};

constexpr int64_t rowMemoryBytes = 24 * 1024;

// How many columns of results filterRows can work off at once under a mask.
template <typename T>
int64_t columnsOfRows(Layout layout, const Mask& mask) {
  const int64_t pixelBytes = elementsOf(layout) * int64_t{sizeof(T)};
  const int64_t rowBytes = rowMemoryBytes / mask.height / 32 * 32 - MaskRows<T>::readableBeyond;
  return rowBytes / pixelBytes - (mask.width - 1);
}

// Runs a kernel over the results of a region that isn't filtered in place. The rows lie on the
// stack, so the mask must leave some columns; wide regions are worked off piece by piece, which
// keeps the rows in the innermost cache.
template <typename T, typename Kernel>
void filterRows(Layout layout, Image<const T> src, const Region& region, const Border<T>& border,
                const Mask& mask, Kernel kernel) {
  alignas(32) char memory[rowMemoryBytes];
  const int64_t mostColumns = columnsOfRows<T>(layout, mask);
  const int64_t tiles = (region.width + mostColumns - 1) / mostColumns;
  const int64_t columns = std::min((region.width / tiles + 32) / 32 * 32, mostColumns);
  for (int64_t x = 0; x < region.width; x += columns) {
    const int64_t width = std::min(columns, region.width - x);
    MaskRows<T> rows(layout, src, region, border, mask, x, width, memory);
    for (int64_t y = 0; y < region.height; ++y) {
      rows.advance();
      kernel(rows, x, y, width);
    }
  }
}

// The same in place, or under masks of any size. The rows lie in the caller's buffer over the whole
// width, which takes MaskRows<T>::bytes(layout, mask, region.width) and 31 more.
template <typename T, typename Kernel>
void filterRowsInBuffer(Layout layout, Image<const T> src, const Region& region,
                        const Border<T>& border, const Mask& mask, void* buffer, Kernel kernel) {
  MaskRows<T> rows(layout, src, region, border, mask, 0, region.width, alignedUp(buffer, 32));
  for (int64_t y = 0; y < region.height; ++y) {
    rows.advance();
    kernel(rows, 0, y, region.width);
  }
}

}  // namespace nuqi
