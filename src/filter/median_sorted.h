// Medians found by sorting the pixels under the mask. The smallest masks have networks of their
// own, in filter/median_networks.h.
#pragma once

#include "filter/mask_rows.h"

namespace nuqi::medians {

// Whether the pixels under a mask are sorted, instead of counted in histograms: if its sides don't
// exceed nine pixels, or if it has up to 65 pixels in all. Of the latter masks, those with several
// rows and columns have two exceptions. Sorting takes as long for one result as for a full register
// of them, so bytes in narrow images are counted. So are more than 33 doubles, since only four fit
// into a register, unless there are too few results to share the histograms.
template <typename T>
bool arePixelsSorted(const Mask& mask, const Region& region) {
  const int64_t pixels = mask.pixels();
  if (std::max(mask.width, mask.height) <= 9) return true;
  if (mask.width == 1 || mask.height == 1) return pixels <= 65;
  if (sizeof(T) == 1) return pixels <= 65 && region.width >= pixels / 2;
  const bool isCounted = sizeof(T) == 8 && std::min(region.width, region.height) >= 16;
  return pixels <= (isCounted ? 33 : 65);
}

// Computes some elements in a row of results, from the first on. Neighbouring pixels are a stride
// apart.
template <typename T>
void medianOfSorted(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride,
                    T* dst, int64_t elements);

// The same for up to 65 pixels, without sharing sorted columns between results.
template <typename T>
void medianOfFew(const Mask& mask, const MaskRows<T>& rows, int64_t first, int64_t stride, T* dst,
                 int64_t elements);

}  // namespace nuqi::medians
