/*
 * Times functions of a single source image, such as square root, logarithm and exponential, on
 * one-channel images of integers and floats. Each row creates a source and a destination of the
 * same type, then times one call.
 */
#include <nuqi/unary.h>

#include "bench/support/bench.h"

// An integer row may add a scale factor, which also appears in the label, as in
// "nuqiSqr_8u_C1RSfs, 8". Rows without one end the call at the size.
#define TIME(function, T, ...)                                                                     \
  {                                                                                                \
    auto src = bench.image<T>(1);                                                                  \
    auto dst = bench.image<T>(1);                                                                  \
    bench.time(#function __VA_OPT__(", " #__VA_ARGS__), [&] {                                      \
      function(src.pixels, src.step, dst.pixels, dst.step, bench.size __VA_OPT__(, ) __VA_ARGS__); \
    });                                                                                            \
  }

BENCH(unary) {
  TIME(nuqiAbs_16s_C1R, int16_t);
  TIME(nuqiSqr_8u_C1RSfs, uint8_t, 8);
  TIME(nuqiSqr_16u_C1RSfs, uint16_t, 16);
  TIME(nuqiSqrt_8u_C1RSfs, uint8_t, -4);
  TIME(nuqiSqrt_16u_C1RSfs, uint16_t, -8);
  TIME(nuqiSqrt_16s_C1RSfs, int16_t, 0);
  TIME(nuqiSqrt_32f_C1R, float);
  TIME(nuqiLn_8u_C1RSfs, uint8_t, -5);
  TIME(nuqiLn_16u_C1RSfs, uint16_t, -12);
  TIME(nuqiLn_32f_C1R, float);
  TIME(nuqiExp_8u_C1RSfs, uint8_t, 0);
  TIME(nuqiExp_16s_C1RSfs, int16_t, 0);
  TIME(nuqiExp_32f_C1R, float);
}
