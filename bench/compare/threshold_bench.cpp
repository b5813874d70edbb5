/*
 * Times thresholding in its one-sided and two-sided forms, over integer and float images with one
 * to four channels.
 */
#include <nuqi/threshold.h>

#include "bench/support/bench.h"

// The pasted name of the first row is nuqiThreshold_GT_8u_C1R. The label omits the thresholds, so
// a second row with the same form, type and layout could not be told apart. At least one trailing
// argument is required, as the comma before them is unconditional.
#define TIME_THRESHOLD(form, T, type, layout, ...)                              \
  {                                                                             \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout);            \
    bench.time("nuqiThreshold_" #form "_" #type "_" #layout "R", [&] {          \
      nuqiThreshold_##form##_##type##_##layout##R(                              \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, __VA_ARGS__); \
    });                                                                         \
  }

BENCH(threshold) {
  const uint8_t bytes[4] = {100, 110, 120, 130};
  const int16_t shorts[4] = {100, 110, 120, 130};
  const float floats[4] = {1.2f, 1.3f, 1.4f, 1.5f};
  TIME_THRESHOLD(GT, uint8_t, 8u, C1, 100);
  TIME_THRESHOLD(GT, uint8_t, 8u, C3, bytes);
  TIME_THRESHOLD(LTVal, uint8_t, 8u, C1, 100, 0);
  // The same array serves as thresholds and as replacement values.
  TIME_THRESHOLD(LTVal, uint8_t, 8u, C3, bytes, bytes);
  TIME_THRESHOLD(LTVal, uint8_t, 8u, AC4, bytes, bytes);
  TIME_THRESHOLD(LTValGTVal, uint8_t, 8u, C1, 100, 0, 150, 255);
  TIME_THRESHOLD(LTValGTVal, uint8_t, 8u, C3, bytes, bytes, bytes, bytes);
  TIME_THRESHOLD(GTVal, uint16_t, 16u, C1, 100, 0);
  TIME_THRESHOLD(GTVal, int16_t, 16s, C3, shorts, shorts);
  TIME_THRESHOLD(LTVal, float, 32f, C1, 1.5f, 0);
  TIME_THRESHOLD(LTVal, float, 32f, AC4, floats, floats);
}
