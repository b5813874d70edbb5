/*
 * Times the sum of absolute differences between an image and an 8 x 8 template at each position
 * where the template fits inside.
 */
#include <nuqi/sad.h>

#include "bench/support/bench.h"

// A 16 x 16 image has 16 - 8 + 1 = 9 such positions per side, so dst, as large as the source, has
// room to spare.
#define TIME(name, T, D, ...)                                                                     \
  {                                                                                               \
    const NuqSize tplSize = {8, 8};                                                               \
    const auto src = bench.image<T>(1), tpl = bench.image<T>(1, tplSize);                         \
    const auto dst = bench.image<D>(1);                                                           \
    bench.time("nuqiSAD_" #name ", 8 x 8", [&] {                                                  \
      nuqiSAD_##name(src.pixels, src.step, bench.size, tpl.pixels, tpl.step, tplSize, dst.pixels, \
                     dst.step, nuqShapeValid __VA_OPT__(, ) __VA_ARGS__);                         \
    });                                                                                           \
  }

BENCH(sad) {
  // The integer forms take one more argument, the 0. The float form has none, and __VA_OPT__ then
  // drops the comma.
  TIME(8u32s_C1RSfs, uint8_t, int32_t, 0);
  TIME(16s32s_C1RSfs, int16_t, int32_t, 0);
  TIME(32f_C1R, float, float);
}
