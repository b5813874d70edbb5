/*
 * Times Sobel and Scharr derivative filters on one-channel images, for 8-bit, 16-bit and float
 * sources and two mask sizes.
 */
#include <nuqi/derivative.h>

#include <vector>

#include "bench/support/bench.h"

// No size query is made here: the work buffer comes from a formula that grows with the image width
// but not its height, so a width of 16 gives 20 * 32 + 32 = 672 bytes. The same formula serves
// every type and mask below, so a case that needs more per column means changing it.
#define TIME(name, code, T, Result, side)                                                      \
  {                                                                                            \
    auto src = bench.image<T>(1);                                                              \
    auto dst = bench.image<Result>(1);                                                         \
    std::vector<uint8_t> buffer(20 * (bench.size.width + 16) + 32);                            \
    bench.time("nuqiFilter" #name "Border_" #code "_C1R, " #side, [&] {                        \
      nuqiFilter##name##Border_##code##_C1R(                                                   \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, side, nuqBorderReplicate, 0, \
          buffer.data());                                                                      \
    });                                                                                        \
  }

BENCH(derivative) {
  TIME(SobelHoriz, 8u16s, uint8_t, int16_t, nuqMask3x3);
  TIME(SobelVert, 8u16s, uint8_t, int16_t, nuqMask3x3);
  TIME(SobelHoriz, 8u16s, uint8_t, int16_t, nuqMask5x5);
  TIME(ScharrVertMask, 8u16s, uint8_t, int16_t, nuqMask3x3);
  TIME(SobelHoriz, 16s, int16_t, int16_t, nuqMask3x3);
  TIME(SobelVert, 16s, int16_t, int16_t, nuqMask5x5);
  TIME(SobelHoriz, 32f, float, float, nuqMask3x3);
  TIME(SobelVert, 32f, float, float, nuqMask5x5);
}
