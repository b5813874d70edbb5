/*
 * Times the computation of image moments for several pixel types and layouts.
 */
#include <nuqi/moments.h>

#include "bench/support/bench.h"

// The state is initialised once, before the timing, and every measured call gets the same one. It
// is an array of 50 doubles on the stack, which has to be large enough for the library's state.
#define TIME(code, T, layout)                                                       \
  {                                                                                 \
    const auto src = bench.image<T>(layout);                                        \
    double state[50];                                                               \
    nuqiMomentInit_64f(state, nuqHintNone);                                         \
    bench.time("nuqiMoments64f_" #code "_" #layout "R", [&] {                       \
      nuqiMoments64f_##code##_##layout##R(src.pixels, src.step, bench.size, state); \
    });                                                                             \
  }

BENCH(moments) {
  TIME(8u, uint8_t, C1);
  TIME(8u, uint8_t, C3);
  TIME(8u, uint8_t, AC4);
  TIME(16u, uint16_t, C1);
  TIME(32f, float, C1);
  TIME(32f, float, C3);
}
