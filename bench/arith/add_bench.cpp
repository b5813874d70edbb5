#include <nuqi/add.h>

#include "bench/support/bench.h"

#define TIME_SCALED(T, type, layout, channels, scaleFactor)                                       \
  {                                                                                               \
    auto src1 = bench.image<T>(channels), src2 = bench.image<T>(channels);                        \
    auto dst = bench.image<T>(channels);                                                          \
    bench.time("nuqiAdd_" #type "_" #layout "RSfs, scale factor " #scaleFactor, [&] {             \
      nuqiAdd_##type##_##layout##RSfs(src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, \
                                      dst.step, bench.size, scaleFactor);                         \
    });                                                                                           \
  }
#define TIME_FLOATS(layout, channels)                                                        \
  {                                                                                          \
    auto src1 = bench.image<float>(channels), src2 = bench.image<float>(channels);           \
    auto dst = bench.image<float>(channels);                                                 \
    bench.time("nuqiAdd_32f_" #layout "R", [&] {                                             \
      nuqiAdd_32f_##layout##R(                                                               \
          src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, dst.step, bench.size); \
    });                                                                                      \
  }

BENCH(add) {
  TIME_SCALED(uint8_t, 8u, C1, 1, 0);
  TIME_SCALED(uint8_t, 8u, C1, 1, 1);
  TIME_SCALED(uint8_t, 8u, C1, 1, 3);
  TIME_SCALED(uint8_t, 8u, C1, 1, -2);
  TIME_SCALED(uint8_t, 8u, C3, 3, 0);
  TIME_SCALED(uint8_t, 8u, AC4, 4, 0);
  TIME_SCALED(int16_t, 16s, C1, 1, 0);
  TIME_SCALED(int16_t, 16s, C1, 1, 3);
  TIME_SCALED(int16_t, 16s, AC4, 4, 0);
  TIME_SCALED(uint16_t, 16u, C1, 1, 0);
  TIME_FLOATS(C1, 1);
  TIME_FLOATS(AC4, 4);
}
