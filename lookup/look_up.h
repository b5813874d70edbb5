// Replaces the elements of an image by their entries in tables, one for each processed channel.
#pragma once

#include <array>

#include "core/byte_table.h"

namespace nuqi {

template <typename Entry>
using Tables = std::array<const Entry*, 4>;

// One table for all channels is looked up in registers, which take longer to begin. Returns whether
// it was. Results that overwrite a table or lie across the source show which way was taken: one
// channel then goes this way, and several don't.
template <int elements>
[[gnu::noinline]] bool lookUpOne(const Image<const uint8_t>& src, const Image<uint8_t>& dst,
                                 int64_t width, int64_t height, Tables<uint8_t> tables,
                                 uint8_t mask) {
  const ByteSpan written(dst.pixels, dst.step, width, height);
  bool isShown = (src.pixels != dst.pixels || src.step != dst.step) &&
                 ByteSpan(src.pixels, src.step, width, height).meets(written);
  for (int c = 0; c < elements; ++c) isShown |= ByteSpan(tables[c], 0, mask + 1, 1).meets(written);
  const bool isLarge = width >= 16 && width * height >= 256;
  if (elements == 1 ? !isLarge && !isShown : !isLarge || isShown) return false;
  for (int c = 1; c < elements; ++c) {
    if (std::memcmp(tables[c], tables[0], mask + 1) != 0) return false;
  }
  const ByteTable table(tables[0], mask + 1);
  const auto kernel = [=](auto a)
                          NUQI_INLINE_LAMBDA { return table(a & Register<uint8_t>::repeat(mask)); };
  mapElements(dst, width, height, kernel, src);
  return true;
}

// An element's lower bits, those of the mask, are the number of its entry. The destination may be
// the source where their elements are of one type.
template <Layout layout, typename T, typename Entry>
void lookUp(const Image<const T>& src, const Image<Entry>& dst, const Region& region,
            const Tables<Entry>& tables, T mask) {
  constexpr int elements = elementsOf(layout);
  if constexpr (layout != Layout::AC4 && sizeof(T) == 1 && sizeof(Entry) == 1) {
    const int64_t width = region.width * elements;
    if ((elements == 1 || width * region.height >= 256) &&
        lookUpOne<elements>(src, dst, width, region.height, tables, mask)) {
      return;
    }
  }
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
