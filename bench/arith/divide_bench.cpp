/*
 * Times division of one image by another and of an image by a constant, for several pixel types
 * and rounding modes. Each row expands to its own block, which creates its images first and then
 * hands bench.time a label and a lambda holding a single call, so creating the images stays
 * outside the measured code.
 */
#include <nuqi/divide.h>

#include "bench/support/bench.h"

// Trailing arguments go into the label as well as behind the size, so the row with -8 is labelled
// "nuqiDiv_8u_C1RSfs, -8". A 32f row has none, and __VA_OPT__ then drops the comma.
#define TIME_IMAGES(name, T, channels, ...)                                      \
  {                                                                              \
    auto src1 = bench.image<T>(channels), src2 = bench.image<T>(channels);       \
    auto dst = bench.image<T>(channels);                                         \
    bench.time(#name __VA_OPT__(", " #__VA_ARGS__), [&] {                        \
      name(src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, dst.step, \
           bench.size __VA_OPT__(, ) __VA_ARGS__);                               \
    });                                                                          \
  }
// The label is the function name alone, so two rows for one function with different constants
// would look alike.
#define TIME_CONSTANT(name, T, channels, constant, ...)                  \
  {                                                                      \
    auto src = bench.image<T>(channels), dst = bench.image<T>(channels); \
    bench.time(#name, [&] {                                              \
      name(src.pixels, src.step, constant, dst.pixels, dst.step,         \
           bench.size __VA_OPT__(, ) __VA_ARGS__);                       \
    });                                                                  \
  }

BENCH(divide) {
  TIME_IMAGES(nuqiDiv_8u_C1RSfs, uint8_t, 1, 0);
  TIME_IMAGES(nuqiDiv_8u_C1RSfs, uint8_t, 1, -8);
  TIME_IMAGES(nuqiDiv_8u_AC4RSfs, uint8_t, 4, 0);
  TIME_IMAGES(nuqiDiv_16u_C1RSfs, uint16_t, 1, 0);
  TIME_IMAGES(nuqiDiv_16u_C1RSfs, uint16_t, 1, -15);
  TIME_IMAGES(nuqiDiv_16s_C1RSfs, int16_t, 1, 0);
  TIME_IMAGES(nuqiDiv_32f_C1R, float, 1);
  TIME_IMAGES(nuqiDiv_Round_8u_C1RSfs, uint8_t, 1, nuqRoundZero, 0);
  TIME_IMAGES(nuqiDiv_Round_8u_C1RSfs, uint8_t, 1, nuqRoundHalfAwayFromZero, 0)

  const uint16_t values[4] = {7, 9, 11, 13};
  TIME_CONSTANT(nuqiDivC_8u_C1RSfs, uint8_t, 1, 7, 0);
  TIME_CONSTANT(nuqiDivC_16s_C1RSfs, int16_t, 1, 7, 0);
  // The constants need a named array, because the commas of a braced list would split it into
  // several macro arguments.
  TIME_CONSTANT(nuqiDivC_16u_C3RSfs, uint16_t, 3, values, 0);
  TIME_CONSTANT(nuqiDivC_32f_C1R, float, 1, 7);
}
