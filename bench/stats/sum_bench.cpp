/*
 * Times nuqiSum calls for several pixel types and channel layouts, on random images of the
 * harness's current size.
 */
#include <nuqi/sum.h>

#include "bench/support/bench.h"

// A token such as C3 serves twice: as the constant 3 for image() and as part of the function's
// name. Without a hint, __VA_OPT__ drops the comma too. The four sums are enough for C4, the
// widest layout here.
#define TIME(code, T, layout, ...)                                                   \
  {                                                                                  \
    const auto src = bench.image<T>(layout);                                         \
    double sums[4];                                                                  \
    bench.time("nuqiSum_" #code "_" #layout "R" __VA_OPT__(", " #__VA_ARGS__), [&] { \
      nuqiSum_##code##_##layout##R(                                                  \
          src.pixels, src.step, bench.size, sums __VA_OPT__(, ) __VA_ARGS__);        \
    });                                                                              \
  }

BENCH(sum) {
  TIME(8u, uint8_t, C1);
  TIME(8u, uint8_t, C3);
  TIME(8u, uint8_t, C4);
  TIME(16u, uint16_t, C1);
  TIME(16s, int16_t, C3);
  TIME(32f, float, C1, nuqHintFast);
  TIME(32f, float, C1, nuqHintAccurate);
  TIME(32f, float, C3, nuqHintFast);
  TIME(32f, float, C3, nuqHintAccurate);
  TIME(32f, float, C4, nuqHintFast);
  TIME(32f, float, C4, nuqHintAccurate);
}
