/*
 * Times the quality index between two images of equal size, for 8-bit and float pixels.
 */
#include <nuqi/quality_index.h>

#include "bench/support/bench.h"

// code goes into the function name as it stands, so 8u32f names an 8-bit source with float
// results, and the pixel type has to be given to match it.
#define TIME(code, T, layout)                                                          \
  {                                                                                    \
    const auto src1 = bench.image<T>(layout), src2 = bench.image<T>(layout);           \
    float values[3];                                                                   \
    bench.time("nuqiQualityIndex_" #code "_" #layout "R", [&] {                        \
      nuqiQualityIndex_##code##_##layout##R(                                           \
          src1.pixels, src1.step, src2.pixels, src2.step, bench.size, values, values); \
    });                                                                                \
  }

BENCH(qualityIndex) {
  TIME(8u32f, uint8_t, C1);
  TIME(8u32f, uint8_t, C3);
  TIME(8u32f, uint8_t, AC4);
  TIME(32f, float, C1);
}
