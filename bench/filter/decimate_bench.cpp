/*
 * Times row and column decimation of an 8-bit image at two rates, reading from inside a padded
 * source.
 */
#include <nuqi/decimate.h>

#include "bench/support/bench.h"

BENCH(decimate) {
  const auto [width, height] = bench.size;
  auto src = bench.image<uint8_t>(1, {width + 8, height + 8}), dst = bench.image<uint8_t>(1);
  // Skips four rows and four columns, which leaves a margin of four pixels on each side for reads
  // beyond the given size. The step counts bytes and needs no scaling here, as a pixel is one
  // byte.
  const uint8_t* const first = src.pixels + 4 * src.step + 4;
  bench.time("nuqiDecimateFilterRow_8u_C1R, 1 by 2", [&] {
    nuqiDecimateFilterRow_8u_C1R(
        first, src.step, bench.size, dst.pixels, dst.step, nuqDecimate1by2);
  });
  bench.time("nuqiDecimateFilterRow_8u_C1R, 7 by 10", [&] {
    nuqiDecimateFilterRow_8u_C1R(
        first, src.step, bench.size, dst.pixels, dst.step, nuqDecimate7by10);
  });
  bench.time("nuqiDecimateFilterColumn_8u_C1R, 1 by 2", [&] {
    nuqiDecimateFilterColumn_8u_C1R(
        first, src.step, bench.size, dst.pixels, dst.step, nuqDecimate1by2);
  });
  bench.time("nuqiDecimateFilterColumn_8u_C1R, 7 by 10", [&] {
    nuqiDecimateFilterColumn_8u_C1R(
        first, src.step, bench.size, dst.pixels, dst.step, nuqDecimate7by10);
  });
}
