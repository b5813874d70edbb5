/*
 * Times scaling between pixel types, and scaling by constants, mostly on conversions that involve
 * bytes. Both macros create a source and a destination that may differ in type, and then time one
 * call.
 */
#include <nuqi/scale.h>

#include "bench/support/bench.h"

// The function name is given whole here, so the macro does not check it against the types S and T.
// Trailing arguments are a hint, a pair of numbers or nothing, and they are added to the label.
#define TIME(function, S, T, channels, ...)                                                        \
  {                                                                                                \
    auto src = bench.image<S>(channels);                                                           \
    auto dst = bench.image<T>(channels);                                                           \
    bench.time(#function __VA_OPT__(", " #__VA_ARGS__), [&] {                                      \
      function(src.pixels, src.step, dst.pixels, dst.step, bench.size __VA_OPT__(, ) __VA_ARGS__); \
    });                                                                                            \
  }
// The constants 0.7 and 3 are the same for each row, so rows differ only in types and hint. They
// stand before the destination in the call, and the hint comes last.
#define TIME_CONSTANTS(types, S, T, hint)                                        \
  {                                                                              \
    auto src = bench.image<S>(1);                                                \
    auto dst = bench.image<T>(1);                                                \
    bench.time("nuqiScaleC_" #types "_C1R, " #hint, [&] {                        \
      nuqiScaleC_##types##_C1R(                                                  \
          src.pixels, src.step, 0.7, 3, dst.pixels, dst.step, bench.size, hint); \
    });                                                                          \
  }

BENCH(scale) {
  // This row and the next differ only in the hint, which shows what accuracy costs. The 8u rows
  // below form the same kind of pair.
  TIME(nuqiScale_16u8u_C1R, uint16_t, uint8_t, 1, nuqHintFast);
  TIME(nuqiScale_16u8u_C1R, uint16_t, uint8_t, 1, nuqHintAccurate);
  TIME(nuqiScale_32s8u_C1R, int32_t, uint8_t, 1, nuqHintAccurate);
  TIME(nuqiScale_32f8u_C1R, float, uint8_t, 1, 0, 1);
  TIME(nuqiScale_8u32f_C1R, uint8_t, float, 1, 0, 1);
  TIME(nuqiScale_8u16u_C1R, uint8_t, uint16_t, 1);
  TIME_CONSTANTS(8u, uint8_t, uint8_t, nuqHintFast);
  TIME_CONSTANTS(8u, uint8_t, uint8_t, nuqHintAccurate);
  TIME_CONSTANTS(8u32f, uint8_t, float, nuqHintFast);
  TIME_CONSTANTS(16s, int16_t, int16_t, nuqHintFast);
  TIME_CONSTANTS(32f8u, float, uint8_t, nuqHintFast);
  TIME_CONSTANTS(32f, float, float, nuqHintFast);
  TIME_CONSTANTS(64f, double, double, nuqHintFast);
}
