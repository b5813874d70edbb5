/*
 * Times box filters in two forms. The macro cases use the border variant, which takes a work
 * buffer and replicates edge pixels, so source and result can have the same size. The double cases
 * at the end use the plain variant, which takes neither, so their source is enlarged instead.
 */
#include <nuqi/box.h>

#include <vector>

#include "bench/support/bench.h"

// The layout does two jobs: it is pasted into the function name and also passed as a value to the
// image and buffer size calls. A new layout therefore has to exist both as a name suffix and as a
// constant.
#define TIME(T, type, layout, side)                                                               \
  {                                                                                               \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout);                              \
    int32_t size = 0;                                                                             \
    nuqiFilterBoxBorderGetBufferSize(bench.size, {side, side}, nuqDataType##type, layout, &size); \
    std::vector<uint8_t> buffer(size);                                                            \
    bench.time("nuqiFilterBoxBorder_" #type "_" #layout "R, " #side " x " #side, [&] {            \
      nuqiFilterBoxBorder_##type##_##layout##R(                                                   \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, {side, side},                   \
          nuqBorderReplicate, nullptr, buffer.data());                                            \
    });                                                                                           \
  }

BENCH(box) {
  TIME(uint8_t, 8u, C1, 3);
  TIME(uint8_t, 8u, C1, 5);
  TIME(uint8_t, 8u, C1, 15);
  TIME(uint8_t, 8u, C1, 31);
  TIME(uint8_t, 8u, C3, 5);
  TIME(uint8_t, 8u, C3, 15);
  TIME(uint8_t, 8u, AC4, 5);
  TIME(uint16_t, 16u, C1, 5);
  TIME(uint16_t, 16u, C1, 15);
  TIME(uint16_t, 16u, C1, 31);
  TIME(uint16_t, 16u, C4, 5);
  TIME(float, 32f, C1, 3);
  TIME(float, 32f, C1, 5);
  TIME(float, 32f, C1, 15);
  TIME(float, 32f, C1, 31);
  TIME(float, 32f, C3, 5);
  TIME(float, 32f, C4, 15)

  for (int side : {3, 15}) {
    // With the anchor at {0, 0} and the pointer at the first pixel, the window extends right and
    // down. The last result pixel then needs side - 1 further columns and rows: for side 15, a
    // width of 16 becomes 30.
    auto src = bench.image<double>(1, {bench.size.width + side - 1, bench.size.height + side - 1});
    auto dst = bench.image<double>(1);
    bench.time(
        "nuqiFilterBox_64f_C1R, " + std::to_string(side) + " x " + std::to_string(side), [&] {
          nuqiFilterBox_64f_C1R(
              src.pixels, src.step, dst.pixels, dst.step, bench.size, {side, side}, {0, 0});
        });
  }
}
