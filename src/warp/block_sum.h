// Weighted sums of the square blocks of pixels around points: first along each row, then over the
// rows.
#pragma once

#include <array>

#include "core/unroll.h"
#include "warp/blocks.h"

namespace nuqi::warp {

// One weight for each column or row of a block.
template <typename T, int taps>
using Weights = std::array<Reals<T>, taps>;

// Within a row, neighbours are summed in pairs. Of the rows, even and odd ones are summed
// separately. This order is fixed, because the last bits of floats depend on it.
template <typename T, Layout layout, int taps>
NUQI_INLINE void storeBlockSums(const Blocks<T, layout>& blocks, const Weights<T, taps>& weightsX,
                                const Weights<T, taps>& weightsY, T* dst, int written) {
  constexpr int elements = elementsOf(layout);
  Reals<T> sums[processedChannels(layout)][taps];
#pragma GCC unroll 1
  for (int row = 0; row < taps; ++row) {
    const typename Blocks<T, layout>::template Row<taps> pixels(blocks, row);
    unroll<processedChannels(layout)>([&](auto c) NUQI_INLINE_LAMBDA {
      const auto pair = [&](int i) NUQI_INLINE_LAMBDA {
        return pixels[c + i * elements] * weightsX[i] +
               pixels[c + (i + 1) * elements] * weightsX[i + 1];
      };
      Reals<T> sum = pair(0) + pair(2);
      if constexpr (taps == 6) sum += pair(4);
      sums[c][row] = sum * weightsY[row];
    });
  }
  storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
    const Reals<T>(&rows)[taps] = sums[c];
    if constexpr (taps == 6) {
      return (rows[0] + rows[2] + rows[4]) + (rows[1] + rows[3] + rows[5]);
    } else {
      return (rows[0] + rows[2]) + (rows[1] + rows[3]);
    }
  });
}

}  // namespace nuqi::warp
