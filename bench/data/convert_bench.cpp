#include <nuqi/convert.h>

#include "bench/support/bench.h"

#define TIME(types, S, T, layout, channels, ...)                                 \
  {                                                                              \
    auto src = bench.image<S>(channels);                                         \
    auto dst = bench.image<T>(channels);                                         \
    bench.time("nuqiConvert_" #types "_" #layout #__VA_ARGS__, [&] {             \
      nuqiConvert_##types##_##layout(src.pixels, src.step, dst.pixels, dst.step, \
                                     bench.size __VA_OPT__(, ) __VA_ARGS__);     \
    });                                                                          \
  }

BENCH(convert) {
  TIME(8u32f, uint8_t, float, C1R, 1)
  TIME(8u32f, uint8_t, float, C4R, 4)
  TIME(8u32f, uint8_t, float, AC4R, 4)
  TIME(8u16u, uint8_t, uint16_t, C1R, 1)
  TIME(8s8u, int8_t, uint8_t, C1Rs, 1)
  TIME(16u8u, uint16_t, uint8_t, C1R, 1)
  TIME(16s8u, int16_t, uint8_t, C1R, 1)
  TIME(16s8u, int16_t, uint8_t, C4R, 4)
  TIME(16s8u, int16_t, uint8_t, AC4R, 4)
  TIME(16u32f, uint16_t, float, C1R, 1)
  TIME(32s8u, int32_t, uint8_t, C1R, 1)
  TIME(32s32f, int32_t, float, C1R, 1)
  TIME(8s64f, int8_t, double, C1R, 1)
}
