/*
 * Times counting the pixels within a range, and finding an Otsu threshold, on images that the
 * calls only read. The counts array has room for the three channels of the C3 call, and the
 * single-channel calls reuse it, so no result outlasts the next call.
 */
#include <nuqi/count_in_range.h>
#include <nuqi/threshold_otsu.h>

#include "bench/support/bench.h"

BENCH(countInRange) {
  const auto bytes = bench.image<uint8_t>(1), colours = bench.image<uint8_t>(3);
  const auto floats = bench.image<float>(1);
  const uint8_t lower[3] = {50, 60, 70}, upper[3] = {150, 160, 170};
  int32_t counts[3];
  uint8_t threshold;
  bench.time("nuqiCountInRange_8u_C1R", [&] {
    nuqiCountInRange_8u_C1R(bytes.pixels, bytes.step, bench.size, counts, 50, 150);
  });
  bench.time("nuqiCountInRange_8u_C3R", [&] {
    nuqiCountInRange_8u_C3R(colours.pixels, colours.step, bench.size, counts, lower, upper);
  });
  bench.time("nuqiCountInRange_32f_C1R", [&] {
    nuqiCountInRange_32f_C1R(floats.pixels, floats.step, bench.size, counts, 1.2f, 1.5f);
  });
  bench.time("nuqiComputeThreshold_Otsu_8u_C1R", [&] {
    nuqiComputeThreshold_Otsu_8u_C1R(bytes.pixels, bytes.step, bench.size, &threshold);
  });
}
