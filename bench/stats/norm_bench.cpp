/*
 * Times norms of one image, and of the difference between two, both absolute and relative. Each
 * macro builds the function name and the label from the same arguments, so the two cannot drift
 * apart. Most float cases also pass a hint that trades speed against accuracy.
 */
#include <nuqi/norm.h>
#include <nuqi/norm_diff.h>
#include <nuqi/norm_rel.h>

#include "bench/support/bench.h"

// __VA_OPT__ adds its comma only when a hint is given. With nuqHintFast the label ends in "C1R,
// nuqHintFast" and the call gets a fifth argument, and without one both stop at the norms. The
// array has room for four channels.
#define TIME(function, code, T, layout, ...)                                            \
  {                                                                                     \
    const auto src = bench.image<T>(layout);                                            \
    double norms[4];                                                                    \
    bench.time(#function "_" #code "_" #layout "R" __VA_OPT__(", " #__VA_ARGS__), [&] { \
      function##_##code##_##layout##R(                                                  \
          src.pixels, src.step, bench.size, norms __VA_OPT__(, ) __VA_ARGS__);          \
    });                                                                                 \
  }
// The same scheme for two sources, which share type, layout and size.
#define TIME_TWO(function, code, T, layout, ...)                                                  \
  {                                                                                               \
    const auto src1 = bench.image<T>(layout), src2 = bench.image<T>(layout);                      \
    double norms[4];                                                                              \
    bench.time(#function "_" #code "_" #layout "R" __VA_OPT__(", " #__VA_ARGS__), [&] {           \
      function##_##code##_##layout##R(src1.pixels, src1.step, src2.pixels, src2.step, bench.size, \
                                      norms __VA_OPT__(, ) __VA_ARGS__);                          \
    });                                                                                           \
  }

BENCH(norm) {
  TIME(nuqiNorm_L1, 8u, uint8_t, C1);
  TIME(nuqiNorm_L1, 16s, int16_t, C1);
  TIME(nuqiNorm_L2, 8u, uint8_t, C1);
  TIME(nuqiNorm_L2, 8u, uint8_t, C3);
  TIME(nuqiNorm_L2, 8u, uint8_t, C4);
  TIME(nuqiNorm_L2, 16u, uint16_t, C1);
  // The infinity norm takes no hint, even for float, unlike the L1 and L2 float forms below.
  TIME(nuqiNorm_Inf, 32f, float, C1);
  TIME(nuqiNorm_L1, 32f, float, C1, nuqHintFast);
  // The same norm is timed with both hints, for one and for three channels, so that their cost can
  // be compared.
  TIME(nuqiNorm_L2, 32f, float, C1, nuqHintFast);
  TIME(nuqiNorm_L2, 32f, float, C1, nuqHintAccurate);
  TIME(nuqiNorm_L2, 32f, float, C3, nuqHintFast);
  TIME(nuqiNorm_L2, 32f, float, C3, nuqHintAccurate);
}

BENCH(normOfTwo) {
  TIME_TWO(nuqiNormDiff_Inf, 8u, uint8_t, C1);
  TIME_TWO(nuqiNormDiff_L1, 8u, uint8_t, C1);
  TIME_TWO(nuqiNormDiff_L2, 8u, uint8_t, C1);
  TIME_TWO(nuqiNormDiff_L2, 16s, int16_t, C3);
  TIME_TWO(nuqiNormDiff_L2, 32f, float, C1, nuqHintFast);
  TIME_TWO(nuqiNormDiff_L2, 32f, float, C1, nuqHintAccurate);
  TIME_TWO(nuqiNormRel_L1, 8u, uint8_t, C1);
  TIME_TWO(nuqiNormRel_L2, 8u, uint8_t, C1);
  TIME_TWO(nuqiNormRel_L2, 8u, uint8_t, C3);
  // This layout has four channels, which fills the norms array completely.
  TIME_TWO(nuqiNormRel_Inf, 32f, float, C4);
  TIME_TWO(nuqiNormRel_L2, 32f, float, C1, nuqHintFast);
}
