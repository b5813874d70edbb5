// Medians of bytes under large masks, in a time that does not depend on the mask's size.
//
// Every column has a histogram of its bytes under the mask, which changes by two bytes from row to
// row. The window's is the sum of its columns', and changes by two columns from pixel to pixel.
// Sixteen coarse counts say in which sixteenth of the values the median lies; only that part of the
// window's fine counts is brought up to date.
#pragma once

#include <bit>

#include "core/running_sums.h"
#include "filter/mask.h"

namespace nuqi::medians {

class RunningHistogram {
 public:
  // Counts have 16 bits, and the columns lie on the stack.
  static constexpr bool canServe(const Mask& mask) {
    return mask.width <= mostColumns / 2 && mask.width * mask.height <= 0xFFFF;
  }

  // One channel of a part. The window's first byte is the mask's top left for the first result.
  void filter(Image<const uint8_t> window, Image<uint8_t> dst, const Region& region,
              const Mask& mask, int64_t stride) {
    const int64_t most = mostColumns - mask.width + 1;
    for (int64_t x = 0; x < region.width; x += most) {
      filterColumns({window.pixels + x * stride, window.step}, {dst.pixels + x * stride, dst.step},
                    {std::min(most, region.width - x), region.height}, mask, stride);
    }
  }

 private:
  static constexpr int64_t mostColumns = 128;
  using Counts = Register<uint16_t>;

  struct alignas(32) Histogram {
    uint16_t coarse[16];
    uint16_t fine[16][16];

    NUQI_INLINE void add(uint8_t value, int change) {
      coarse[value >> 4] = static_cast<uint16_t>(coarse[value >> 4] + change);
      uint16_t& count = fine[value >> 4][value & 15];
      count = static_cast<uint16_t>(count + change);
    }
  };

  void filterColumns(Image<const uint8_t> window, Image<uint8_t> dst, const Region& region,
                     const Mask& mask, int64_t stride) {
    const int64_t columns = region.width + mask.width - 1;
    std::memset(columns_, 0, static_cast<size_t>(columns) * sizeof(Histogram));
    const auto changeRow = [&](int64_t y, int change) {
      for (int64_t x = 0; x < columns; ++x) columns_[x].add(window.row(y)[x * stride], change);
    };
    for (int64_t y = 0; y < mask.height - 1; ++y) changeRow(y, 1);
    for (int64_t y = 0; y < region.height; ++y) {
      changeRow(y + mask.height - 1, 1);
      filterRow(dst.row(y), region.width, mask, stride);
      changeRow(y, -1);
    }
  }

  void filterRow(uint8_t* dst, int64_t width, const Mask& mask, int64_t stride) {
    const int half = static_cast<int>(mask.width * mask.height / 2);
    Counts coarse = Counts::zero();
    for (int64_t x = 0; x < mask.width - 1; ++x) coarse = coarse + Counts::load(columns_[x].coarse);
    // Where the window stood when each part of its fine counts was brought up to date.
    int64_t places[16];
    std::fill_n(places, 16, -mask.width);
    Counts fine[16];
    for (int64_t x = 0; x < width; ++x) {
      coarse = coarse + Counts::load(columns_[x + mask.width - 1].coarse);
      int below = 0;
      const int part = binOf(coarse, half, below);
      coarse = coarse - Counts::load(columns_[x].coarse);

      const auto countsOf = [&](int64_t column) NUQI_INLINE_LAMBDA {
        return Counts::load(columns_[column].fine[part]);
      };
      Counts counts = fine[part];
      if (x - places[part] >= mask.width) {
        counts = Counts::zero();
        for (int64_t i = x; i < x + mask.width; ++i) counts = counts + countsOf(i);
      } else {
        for (int64_t i = places[part]; i < x; ++i) {
          counts = counts + countsOf(i + mask.width) - countsOf(i);
        }
      }
      fine[part] = counts;
      places[part] = x;
      dst[x * stride] = static_cast<uint8_t>(part * 16 + binOf(counts, half, below));
    }
  }

  // The bin of the value that has so many others below it; the counts of the bins before it are
  // added to those below.
  static NUQI_INLINE int binOf(Counts counts, int rank, int& below) {
    const Counts upTo = sums::accumulate(counts);
    // Sums that don't reach beyond the rank are those of bins before the one in question.
    const __m256i wanted = _mm256_set1_epi16(static_cast<int16_t>(rank - below));
    const __m256i isBefore = _mm256_cmpeq_epi16(_mm256_max_epu16(upTo.bits, wanted), wanted);
    const int bin = std::popcount(static_cast<uint32_t>(_mm256_movemask_epi8(isBefore))) / 2;
    alignas(32) uint16_t all[17];
    upTo.store(all + 1);
    all[0] = 0;
    below += all[bin];
    return bin;
  }

  Histogram columns_[mostColumns];
};

}  // namespace nuqi::medians
