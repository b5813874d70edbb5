// Replaces the elements of an image by their entries in lookup tables, one for each processed
// channel.
#pragma once

#include <algorithm>
#include <array>

#include "core/byte_table.h"

namespace nuqi {

template <typename Entry>
using Tables = std::array<const Entry*, 4>;

// Looks up bytes with shuffles, a whole register at a time.
inline void lookUpBytes(Image<const uint8_t> src, Image<uint8_t> dst, int64_t elements,
                        int64_t height, const uint8_t* entries, uint8_t mask) {
  const ByteTable table(entries, mask + 1);
  const auto kernel = [=](auto a) NUQI_INLINE_LAMBDA {
    return table(a & Register<uint8_t>::repeat(mask));
  };
  mapElements(dst, elements, height, kernel, src);
}

// Whether all channels have equal tables, as for a brightness curve, and can be processed like a
// single channel. They can't if the destination overlaps a table or, unless the call is in place,
// the source, because results then depend on the order of processing.
template <int channels>
[[gnu::noinline]] bool areOneChannel(Image<const uint8_t> src, Image<uint8_t> dst, Region region,
                                     Tables<uint8_t> tables, int entries) {
  if (region.width * region.height < 256) return false;  // not worth comparing tables
  const int64_t rowBytes = region.width * channels;
  const ByteSpan written(dst.pixels, dst.step, rowBytes, region.height);
  const bool isInPlace = src.pixels == dst.pixels && src.step == dst.step;
  if (!isInPlace && ByteSpan(src.pixels, src.step, rowBytes, region.height).overlaps(written)) {
    return false;
  }
  return std::all_of(tables.begin(), tables.begin() + channels, [&](const uint8_t* table) {
    return std::memcmp(table, tables[0], entries) == 0 &&
           !ByteSpan(table, 0, entries, 1).overlaps(written);
  });
}

// An element's lower bits, selected by the mask, are the index of its entry. In place, elements and
// entries must have the same type.
template <Layout layout, typename T, typename Entry>
void lookUp(const Image<const T>& src, const Image<Entry>& dst, const Region& region,
            const Tables<Entry>& tables, T mask) {
  constexpr int elements = elementsOf(layout);
  if constexpr (layout != Layout::AC4 && sizeof(T) == 1 && sizeof(Entry) == 1) {
    if (elements == 1 || areOneChannel<elements>(src, dst, region, tables, mask + 1)) {
      return lookUpBytes(src, dst, region.width * elements, region.height, tables[0], mask);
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
