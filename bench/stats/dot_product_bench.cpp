/*
 * Times dot products of two images of the same type and layout, with double results.
 */
#include <nuqi/dot_product.h>

#include "bench/support/bench.h"

// layout is used twice: as part of the function name and as the value that gives bench.image its
// channels, so it has to be a name that works for both. The results array has room for four
// channels.
#define TIME(code, T, layout)                                                   \
  {                                                                             \
    const auto src1 = bench.image<T>(layout), src2 = bench.image<T>(layout);    \
    double results[4];                                                          \
    bench.time("nuqiDotProd_" #code "64f_" #layout "R", [&] {                   \
      nuqiDotProd_##code##64f_##layout##R(                                      \
          src1.pixels, src1.step, src2.pixels, src2.step, bench.size, results); \
    });                                                                         \
  }

BENCH(dotProduct) {
  TIME(8u, uint8_t, C1);
  TIME(8u, uint8_t, C3);
  TIME(8u, uint8_t, C4);
  TIME(8u, uint8_t, AC4);
  TIME(16u, uint16_t, C1);
  TIME(16s, int16_t, C1);
  TIME(32u, uint32_t, C1);
  TIME(32s, int32_t, C3);
  TIME(32f, float, C1);
  TIME(32f, float, AC4);
}
