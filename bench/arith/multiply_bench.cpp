/*
 * Times products of two images and of an image with constants, with and without a scale factor,
 * including constants given as doubles. Two macros turn each row into a block that creates the
 * images, builds a label from the function name and its trailing arguments, and passes bench.time
 * a lambda with one call. The lambda captures by reference, so it relies on the images and
 * constants of its block, or of the enclosing body, still being alive while bench.time runs.
 */
#include <nuqi/multiply.h>

#include "bench/support/bench.h"

// The last arguments are those that the function takes after the size: a scale factor, or a hint
// and a rounding mode.
#define TIME_IMAGES(function, T, channels, ...)                                      \
  {                                                                                  \
    auto src1 = bench.image<T>(channels), src2 = bench.image<T>(channels);           \
    auto dst = bench.image<T>(channels);                                             \
    bench.time(#function __VA_OPT__(", ") #__VA_ARGS__, [&] {                        \
      function(src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, dst.step, \
               bench.size __VA_OPT__(, ) __VA_ARGS__);                               \
    });                                                                              \
  }

// The block declares an array called value, and a row may name it in its constant argument,
// because the argument is pasted into the scope where the array exists. Renaming the array
// therefore breaks those rows. Rows that pass doubles instead leave it unused, and the cast to
// void keeps the compiler from warning about that.
#define TIME_CONSTANTS(function, T, channels, constant, ...)             \
  {                                                                      \
    auto src = bench.image<T>(channels), dst = bench.image<T>(channels); \
    const T value[4] = {3, 5, 7, 9};                                     \
    (void)value;                                                         \
    bench.time(#function __VA_OPT__(", ") #__VA_ARGS__, [&] {            \
      function(src.pixels, src.step, constant, dst.pixels, dst.step,     \
               bench.size __VA_OPT__(, ) __VA_ARGS__);                   \
    });                                                                  \
  }

BENCH(multiply) {
  TIME_IMAGES(nuqiMul_8u_C1RSfs, uint8_t, 1, 0);
  TIME_IMAGES(nuqiMul_8u_C1RSfs, uint8_t, 1, 8);
  TIME_IMAGES(nuqiMul_8u_C1RSfs, uint8_t, 1, -2);
  TIME_IMAGES(nuqiMul_8u_C3RSfs, uint8_t, 3, 8);
  TIME_IMAGES(nuqiMul_8u_AC4RSfs, uint8_t, 4, 8);
  TIME_IMAGES(nuqiMul_16s_C1RSfs, int16_t, 1, 0);
  TIME_IMAGES(nuqiMul_16s_C1RSfs, int16_t, 1, 15);
  TIME_IMAGES(nuqiMul_16s_C1RSfs, int16_t, 1, -2);
  TIME_IMAGES(nuqiMul_16s_AC4RSfs, int16_t, 4, 15);
  TIME_IMAGES(nuqiMul_16u_C1RSfs, uint16_t, 1, 0);
  TIME_IMAGES(nuqiMul_16u_C1RSfs, uint16_t, 1, 16);
  TIME_IMAGES(nuqiMul_16u_C1RSfs, uint16_t, 1, -2);
  TIME_IMAGES(nuqiMul_32f_C1R, float, 1);
  TIME_IMAGES(nuqiMul_32f_AC4R, float, 4);
  // Single-channel functions take the constant itself, so *value passes the first element, 3. The
  // rows with three or four channels pass the array.
  TIME_CONSTANTS(nuqiMulC_8u_C1RSfs, uint8_t, 1, *value, 4);
  TIME_CONSTANTS(nuqiMulC_8u_C3RSfs, uint8_t, 3, value, 4);
  TIME_CONSTANTS(nuqiMulC_8u_AC4RSfs, uint8_t, 4, value, 4);
  TIME_CONSTANTS(nuqiMulC_16s_C1RSfs, int16_t, 1, *value, 4);
  TIME_CONSTANTS(nuqiMulC_16s_C3RSfs, int16_t, 3, value, 4);
  TIME_CONSTANTS(nuqiMulC_16u_C1RSfs, uint16_t, 1, *value, 4);
  TIME_CONSTANTS(nuqiMulC_16u_C3RSfs, uint16_t, 3, value, 4);
  TIME_CONSTANTS(nuqiMulC_32f_C1R, float, 1, *value);
  TIME_CONSTANTS(nuqiMulC_32f_C3R, float, 3, value);
  TIME_IMAGES(nuqiMulScale_8u_C1R, uint8_t, 1);
  TIME_IMAGES(nuqiMulScale_16u_C1R, uint16_t, 1);
  TIME_CONSTANTS(nuqiMulCScale_8u_C1R, uint8_t, 1, *value);
  TIME_CONSTANTS(nuqiMulCScale_8u_C3R, uint8_t, 3, value)

  const double doubles[4] = {0.3, 0.5, 0.7, 0.9};
  // The 64f functions are given the array even for one channel, unlike the single-channel rows
  // above. The hint is part of the label, which tells this row from the next one.
  TIME_CONSTANTS(nuqiMulC64f_8u_C1R, uint8_t, 1, doubles, nuqHintFast, 1);
  TIME_CONSTANTS(nuqiMulC64f_8u_C1R, uint8_t, 1, doubles, nuqHintAccurate, 1);
  TIME_CONSTANTS(nuqiMulC64f_8u_C3R, uint8_t, 3, doubles, nuqHintFast, 1);
  TIME_CONSTANTS(nuqiMulC64f_16s_C1R, int16_t, 1, doubles, nuqHintFast, 1);
  TIME_CONSTANTS(nuqiMulC64f_32f_C1R, float, 1, doubles, nuqHintFast, 1);
}
