// Medians under masks whose pixels are sorted. filter/median_networks.h has the smallest of them.
#pragma once

#include "filter/mask_rows.h"

namespace nuqi::medians {

// Whether the pixels under a mask are sorted, and not counted: with sides of up to nine, and else
// up to 65 pixels. Sorting these takes as long for one result as for a register full of them, so
// that bytes of narrow images are counted.
template <typename T>
constexpr bool arePixelsSorted(const Mask& mask, int64_t width) {
  const int64_t pixels = mask.pixels();
  const bool isLine = mask.width == 1 || mask.height == 1;
  return std::max(mask.width, mask.height) <= 9 ||
         (pixels <= 65 && (isLine || sizeof(T) > 1 || width >= pixels / 2));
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
