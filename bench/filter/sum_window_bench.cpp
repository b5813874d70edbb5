/*
 * Times sums over square windows and over lines of 15 pixels. The square cases replicate the
 * border and need a work buffer of a queried size. The line cases take neither, so they read from
 * a source larger than the result.
 */
#include <nuqi/sum_line.h>
#include <nuqi/sum_window.h>

#include <vector>

#include "bench/support/bench.h"

// The size query needs only the source type, while the function name needs the source and result
// types together, hence the separate source and codes arguments. D must match the second half of
// codes: 8u32s writes int32_t.
#define TIME(T, D, source, codes, layout, side)                                               \
  {                                                                                           \
    auto src = bench.image<T>(layout);                                                        \
    auto dst = bench.image<D>(layout);                                                        \
    int32_t size = 0;                                                                         \
    nuqiSumWindowGetBufferSize(bench.size, {side, side}, nuqDataType##source, layout, &size); \
    std::vector<uint8_t> buffer(size);                                                        \
    bench.time("nuqiSumWindow_" #codes "_" #layout "R, " #side " x " #side, [&] {             \
      nuqiSumWindow_##codes##_##layout##R(                                                    \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, {side, side},               \
          nuqBorderReplicate, nullptr, buffer.data());                                        \
    });                                                                                       \
  }
// A line of 15 starting at the current pixel reaches 14 pixels past the last one. The source is
// enlarged in both directions so that one macro serves Row, which needs the extra columns, and
// Column, which needs the extra rows.
#define TIME_LINE(T, name, codes, layout)                                               \
  {                                                                                     \
    auto src = bench.image<T>(layout, {bench.size.width + 14, bench.size.height + 14}); \
    auto dst = bench.image<float>(layout);                                              \
    bench.time("nuqiSumWindow" #name "_" #codes "_" #layout "R, 15", [&] {              \
      nuqiSumWindow##name##_##codes##_##layout##R(                                      \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, 15, 0);               \
    });                                                                                 \
  }

BENCH(sumWindow) {
  TIME(uint8_t, int32_t, 8u, 8u32s, C1, 5);
  // A window of 31 x 31 has 961 pixels, so an 8-bit sum can reach 961 * 255 = 245055, which is too
  // large for 16 bits but fits int32_t.
  TIME(uint8_t, int32_t, 8u, 8u32s, C1, 31);
  TIME(uint16_t, float, 16u, 16u32f, C1, 5);
  TIME(float, float, 32f, 32f, C1, 15);
  TIME_LINE(uint8_t, Row, 8u32f, C1);
  TIME_LINE(uint8_t, Row, 8u32f, C3);
  TIME_LINE(uint8_t, Column, 8u32f, C1);
  TIME_LINE(uint16_t, Column, 16u32f, C1);
}
