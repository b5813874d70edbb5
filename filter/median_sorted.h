// Medians under masks whose pixels are sorted: lines of up to 65 pixels, and rectangles with sides
// of up to nine. filter/median_networks.h has the smallest of them.
#pragma once

#include "filter/mask_rows.h"

namespace nuqi::medians {

constexpr bool isSorted(const Mask& mask) {
  const int64_t shorter = std::min(mask.width, mask.height);
  const int64_t longer = std::max(mask.width, mask.height);
  return longer <= (shorter == 1 ? 65 : 9);
}

// Writes so many elements of a row, from the first on. The pixels of a row lie a stride apart.
template <typename T>
void medianOfSorted(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride,
                    T* dst, int64_t elements);
template <typename T>
void medianOfLine(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride, T* dst,
                  int64_t elements);

}  // namespace nuqi::medians
