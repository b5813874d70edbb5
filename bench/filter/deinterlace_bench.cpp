/*
 * Times the CAVT deinterlace filter on a one-channel 8-bit image, from source to separate result.
 */
#include <nuqi/deinterlace.h>

#include "bench/support/bench.h"

BENCH(deinterlace) {
  auto src = bench.image<uint8_t>(1), dst = bench.image<uint8_t>(1);
  bench.time("nuqiDeinterlaceFilterCAVT_8u_C1R", [&] {
    nuqiDeinterlaceFilterCAVT_8u_C1R(src.pixels, src.step, dst.pixels, dst.step, 100, bench.size);
  });
}
