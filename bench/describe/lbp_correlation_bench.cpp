/*
 * Times the horizontal LBP correlation of two one-channel images, for 8-bit and 16-bit elements.
 */
#include <nuqi/lbp_correlation.h>

#include "bench/support/bench.h"

// One T serves both sources and the result, so code must name that same element type. The sources
// are separate images, each passed with its own step.
#define TIME(code, T)                                                                              \
  {                                                                                                \
    const auto src1 = bench.image<T>(1), src2 = bench.image<T>(1), dst = bench.image<T>(1);        \
    bench.time("nuqiLBPImageHorizCorr_" #code "_C1R", [&] {                                        \
      nuqiLBPImageHorizCorr_##code##_C1R(src1.pixels, src1.step, src2.pixels, src2.step,           \
                                         dst.pixels, dst.step, bench.size, 7, nuqBorderReplicate); \
    });                                                                                            \
  }

BENCH(lbpCorrelation) {
  TIME(8u, uint8_t);
  TIME(16u, uint16_t);
}
