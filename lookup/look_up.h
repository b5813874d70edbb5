// Replaces the elements of an image by their entries in tables, one for each processed channel.
#pragma once

#include <array>

#include "core/byte_table.h"

namespace nuqi {

template <typename Entry>
using Tables = std::array<const Entry*, 4>;

// An element's lower bits, those of the mask, are the number of its entry. The destination may be
// the source where their elements are of one type.
template <Layout layout, typename T, typename Entry>
void lookUp(const Image<const T>& src, const Image<Entry>& dst, const Region& region,
            const Tables<Entry>& tables, T mask) {
  if constexpr (layout == Layout::C1 && sizeof(T) == 1 && sizeof(Entry) == 1) {
    const ByteTable table(tables[0], mask + 1);
    const auto kernel = [=](auto a)
                            NUQI_INLINE_LAMBDA { return table(a & Register<T>::repeat(mask)); };
    return mapElements(dst, region.width, region.height, kernel, src);
  }
  constexpr int elements = elementsOf(layout);
  for (int64_t y = 0; y < region.height; ++y) {
    const T* from = src.row(y);
    Entry* to = dst.row(y);
#pragma GCC unroll 8
    for (int64_t x = 0; x < region.width; ++x, from += elements, to += elements) {
      for (int c = 0; c < processedChannels(layout); ++c) {
        storeElement(to + c, loadElement(tables[c] + (loadElement(from + c) & mask)));
      }
    }
  }
}

}  // namespace nuqi
