#include <nuqi/add.h>

#include "bench/support/bench.h"

#define TIME_SCALED(T, type, layout, scaleFactor)                                                 \
  {                                                                                               \
    auto src1 = bench.image<T>(layout), src2 = bench.image<T>(layout);                            \
    auto dst = bench.image<T>(layout);                                                            \
    bench.time("nuqiAdd_" #type "_" #layout "RSfs, scale factor " #scaleFactor, [&] {             \
      nuqiAdd_##type##_##layout##RSfs(src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, \
                                      dst.step, bench.size, scaleFactor);                         \
    });                                                                                           \
  }
#define TIME_FLOATS(layout)                                                                  \
  {                                                                                          \
    auto src1 = bench.image<float>(layout), src2 = bench.image<float>(layout);               \
    auto dst = bench.image<float>(layout);                                                   \
    bench.time("nuqiAdd_32f_" #layout "R", [&] {                                             \
      nuqiAdd_32f_##layout##R(                                                               \
          src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, dst.step, bench.size); \
    });                                                                                      \
  }

BENCH(add) {
  TIME_SCALED(uint8_t, 8u, C1, 0);
  TIME_SCALED(uint8_t, 8u, C1, 1);
  TIME_SCALED(uint8_t, 8u, C1, 3);
  TIME_SCALED(uint8_t, 8u, C1, -2);
  TIME_SCALED(uint8_t, 8u, C3, 0);
  TIME_SCALED(uint8_t, 8u, AC4, 0);
  TIME_SCALED(int16_t, 16s, C1, 0);
  TIME_SCALED(int16_t, 16s, C1, 3);
  TIME_SCALED(int16_t, 16s, AC4, 0);
  TIME_SCALED(uint16_t, 16u, C1, 0);
  TIME_FLOATS(C1);
  TIME_FLOATS(AC4);
}
