/*
 * Times comparisons of two images, and of an image with constants, for several pixel types and
 * layouts. Every row asks for nuqCompareGreater, which is written into the macros and their
 * labels, so another operation needs a change in both places.
 */
#include <nuqi/compare.h>

#include "bench/support/bench.h"

// The layout is pasted into the function name and also passed to bench.image, so it must be an
// identifier that means something there too. The destination has one byte per pixel whatever the
// layout of the sources.
#define TIME(type, T, layout)                                                                      \
  {                                                                                                \
    auto src1 = bench.image<T>(layout), src2 = bench.image<T>(layout);                             \
    auto dst = bench.image<uint8_t>(1);                                                            \
    bench.time("nuqiCompare_" #type "_" #layout "R, nuqCompareGreater", [&] {                      \
      nuqiCompare_##type##_##layout##R(src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, \
                                       dst.step, bench.size, nuqCompareGreater);                   \
    });                                                                                            \
  }
// A row chooses between constants[0], a single 100, and the whole array by naming the array
// declared in this block. Its four elements are enough for the C4 row.
#define TIME_CONSTANTS(type, T, layout, value)                                               \
  {                                                                                          \
    const T constants[] = {100, 50, 20, 10};                                                 \
    auto src = bench.image<T>(layout);                                                       \
    auto dst = bench.image<uint8_t>(1);                                                      \
    bench.time("nuqiCompareC_" #type "_" #layout "R, nuqCompareGreater", [&] {               \
      nuqiCompareC_##type##_##layout##R(                                                     \
          src.pixels, src.step, value, dst.pixels, dst.step, bench.size, nuqCompareGreater); \
    });                                                                                      \
  }

BENCH(compare) {
  TIME(8u, uint8_t, C1);
  TIME(8u, uint8_t, C3);
  TIME(8u, uint8_t, AC4);
  TIME(16s, int16_t, C1);
  TIME(32f, float, C1);
  TIME(32f, float, C3);
  TIME_CONSTANTS(8u, uint8_t, C1, constants[0]);
  TIME_CONSTANTS(8u, uint8_t, C3, constants);
  TIME_CONSTANTS(16u, uint16_t, C4, constants);
  TIME_CONSTANTS(32f, float, C1, constants[0]);
}
