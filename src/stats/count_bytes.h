// Counts how often each byte value occurs in each channel of an image.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

// Neighbouring pixels are often equal, and incrementing the same counter twice in a row stalls. So
// four successive pixels have separate counters. These have 16 bits, to take little of the cache,
// and are added to the totals before they can overflow.
template <int channels>
class ByteCounters {
 public:
  static constexpr int64_t maxPixels = 65535;

  void add(const uint8_t* bytes, int64_t pixels) {
    int64_t x = 0;
    if constexpr (channels == 1) {
      for (; x + 32 <= pixels; x += 32) {
        if (areSame(bytes + x)) {
          counts_[0][bytes[x]] += 32;
        } else {
          for (int i = 0; i < 32; i += 8) addPixels<8>(bytes + x + i);
        }
      }
    }
    for (; x + 4 <= pixels; x += 4) addPixels<4>(bytes + x * channels);
    for (; x < pixels; ++x) addPixels<1>(bytes + x * channels);
  }

  template <typename Count>
  void addTo(Count (&totals)[channels][256]) const {
    for (int i = 0; i < 4 * channels; ++i) {
      for (int value = 0; value < 256; ++value) totals[i % channels][value] += counts_[i][value];
    }
  }

 private:
  template <int pixels>
  NUQI_INLINE void addPixels(const uint8_t* bytes) {
    for (int i = 0; i < pixels * channels; ++i) ++counts_[i % (4 * channels)][bytes[i]];
  }
  static NUQI_INLINE bool areSame(const uint8_t* bytes) {
    const auto all = Register<uint8_t>::load(bytes);
    const auto first = Register<uint8_t>::repeat(*bytes);
    return _mm256_movemask_epi8(areEqual(all, first).bits) == -1;
  }

  uint16_t counts_[4 * channels][256] = {};
};

template <int channels, typename Count>
void countBytes(const Image<const uint8_t>& src, const Region& region,
                Count (&totals)[channels][256]) {
  std::memset(totals, 0, sizeof totals);
  ByteCounters<channels> counters;
  int64_t pixelsLeft = counters.maxPixels;
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = 0, pixels; x < region.width; x += pixels) {
      pixels = std::min(region.width - x, pixelsLeft);
      counters.add(src.row(y) + x * channels, pixels);
      pixelsLeft -= pixels;
      if (pixelsLeft > 0) continue;
      counters.addTo(totals);
      counters = {};
      pixelsLeft = counters.maxPixels;
    }
  }
  counters.addTo(totals);
}

}  // namespace nuqi
