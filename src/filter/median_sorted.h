// Medians under masks whose pixels are sorted. filter/median_networks.h has the smallest of them.
#pragma once

#include "filter/mask_rows.h"

namespace nuqi::medians {

// Whether the pixels under a mask are sorted, and not counted: with sides of up to nine, and else
// up to 65 pixels. Sorting these takes as long for one result as for a register full of them, so
// that bytes of narrow images are counted. So are more than 33 doubles, of which a register holds
// only four, unless there are too few results to share the counts.
template <typename T>
bool arePixelsSorted(const Mask& mask, const Region& region) {
  const int64_t pixels = mask.pixels();
  if (std::max(mask.width, mask.height) <= 9) return true;
  if (mask.width == 1 || mask.height == 1) return pixels <= 65;
  if (sizeof(T) == 1) return pixels <= 65 && region.width >= pixels / 2;
  const bool isCounted = sizeof(T) == 8 && std::min(region.width, region.height) >= 16;
  return pixels <= (isCounted ? 33 : 65);
}

// Writes so many elements of a row, from the first on. The pixels of a row lie a stride apart.
template <typename T>
void medianOfSorted(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride,
                    T* dst, int64_t elements);

// The same for up to 65 pixels, without sorted columns that neighbours share.
template <typename T>
void medianOfFew(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride, T* dst,
                 int64_t elements);

}  // namespace nuqi::medians
