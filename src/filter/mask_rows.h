// Supplies the rows under a mask to filters whose results don't depend on how a region is split.
//
// Each source row is copied once, with border pixels added at both ends, into a ring buffer that
// holds as many rows as the mask. A kernel computes a row of results from them and never has to
// handle edges:
//
//   filterRows(Layout::C1, src, region, border, Mask(3, 3),
//              [&](const MaskRows<uint8_t>& rows, int64_t x, int64_t y, int64_t width) {
//                const uint8_t* above = rows.row(0);  // starts left of the first result's pixel
//                ...                                  // store width results at dst.row(y) + x
//              });
//
// filterRowsInBuffer does the same for in-place calls and for masks of any size.
#pragma once

#include <algorithm>

#include "core/buffer.h"
#include "data/border.h"
#include "filter/mask.h"

namespace nuqi {

template <typename T>
class MaskRows {
 public:
  // Kernels may load this many bytes past the last pixel of a row. For floats these bytes are
  // zeroed, since leftover data there could raise floating-point exceptions.
  static constexpr int64_t readableBeyond = 32;

  // For `width` columns of results, starting at firstColumn. The memory must be aligned to 32
  // bytes.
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
    for (int64_t i = 1; i < height_; ++i) loadNextRow();
  }

  static ByteCount bytes(Layout layout, const Mask& mask, int64_t width) {
    return bytesOfRow(layout, mask, width) * mask.height;
  }

  // Advances to the next row of results. Call it before the first row, too.
  void advance() { loadNextRow(); }

  // Row i under the mask, counted from the top. It starts with the leftmost pixel under the mask of
  // the first result.
  NUQI_INLINE const T* row(int64_t i) const {
    const int64_t slot = oldest_ + i;
    return rowAt(slot < height_ ? slot : slot - height_);
  }

 private:
  static ByteCount bytesOfRow(Layout layout, const Mask& mask, int64_t width) {
    const ByteCount pixels = ByteCount(width) + (mask.width - 1);
    return (pixels * (elementsOf(layout) * int64_t{sizeof(T)}) + readableBeyond).roundedUp(32);
  }

  NUQI_INLINE T* rowAt(int64_t slot) const {
    return reinterpret_cast<T*>(memory_ + slot * rowBytes_);
  }

  // Replaces the oldest row with the next one. Below the region, replicated and mirrored rows are
  // copied from the ring buffer, which still holds their originals: in place, the image's own
  // pixels have already been overwritten.
  void loadNextRow() {
    T* const target = rowAt(oldest_);
    const int64_t repeated = next_ > 0 ? source_.repeatedRow(next_) : next_;
    if (repeated == next_) {
      source_.copy(next_, target);
    } else if (next_ - repeated != height_) {
      std::memcpy(target, row(height_ - (next_ - repeated)), static_cast<size_t>(rowBytes_));
    }
    ++next_;
    if (++oldest_ == height_) oldest_ = 0;
  }

  BorderedRows<T> source_;
  int64_t rowBytes_, height_;
  int64_t next_;        // the source row to load next
  int64_t oldest_ = 0;  // the slot of the topmost row
  char* memory_;
};

constexpr int64_t rowMemoryBytes = 24 * 1024;

// The largest number of columns of results that filterRows can process at once.
template <typename T>
int64_t columnsOfRows(Layout layout, const Mask& mask) {
  const int64_t pixelBytes = elementsOf(layout) * int64_t{sizeof(T)};
  const int64_t rowBytes = rowMemoryBytes / mask.height / 32 * 32 - MaskRows<T>::readableBeyond;
  return rowBytes / pixelBytes - (mask.width - 1);
}

// Runs a kernel over a region that isn't filtered in place. The rows under the mask are kept on the
// stack, so the mask must be small enough for columnsOfRows() to be positive. Wide regions are
// processed in vertical strips, whose rows fit into the L1 cache.
template <typename T, typename Kernel>
void filterRows(Layout layout, Image<const T> src, const Region& region, const Border<T>& border,
                const Mask& mask, Kernel kernel) {
  alignas(32) char memory[rowMemoryBytes];
  const int64_t maxColumns = columnsOfRows<T>(layout, mask);
  const int64_t strips = (region.width + maxColumns - 1) / maxColumns;
  const int64_t columns = std::min((region.width / strips + 32) / 32 * 32, maxColumns);
  for (int64_t x = 0; x < region.width; x += columns) {
    const int64_t width = std::min(columns, region.width - x);
    MaskRows<T> rows(layout, src, region, border, mask, x, width, memory);
    for (int64_t y = 0; y < region.height; ++y) {
      rows.advance();
      kernel(rows, x, y, width);
    }
  }
}

// The same for in-place calls, or for masks of any size. The caller's buffer holds rows as wide as
// the region. It needs MaskRows<T>::bytes(layout, mask, region.width) + 31 bytes, so that they can
// be aligned.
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
