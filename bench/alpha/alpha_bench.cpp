#include <nuqi/alpha.h>

#include "bench/support/bench.h"

#define TIME(type, T, code)                                                                        \
  {                                                                                                \
    auto src1 = bench.image<T>(4), src2 = bench.image<T>(4), dst = bench.image<T>(4);              \
    bench.time("nuqiAlphaComp_" #type "_AC4R, " #code, [&] {                                       \
      nuqiAlphaComp_##type##_AC4R(                                                                 \
          src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, dst.step, bench.size, code); \
    });                                                                                            \
  }
#define TIME_CONSTANTS(type, T, code)                                                      \
  {                                                                                        \
    auto src1 = bench.image<T>(1), src2 = bench.image<T>(1), dst = bench.image<T>(1);      \
    bench.time("nuqiAlphaCompC_" #type "_C1R, " #code, [&] {                               \
      nuqiAlphaCompC_##type##_C1R(src1.pixels, src1.step, 100, src2.pixels, src2.step, 50, \
                                  dst.pixels, dst.step, bench.size, code);                 \
    });                                                                                    \
  }

BENCH(alpha) {
  TIME(8u, uint8_t, nuqAlphaOver);
  TIME(8u, uint8_t, nuqAlphaXor);
  TIME(8u, uint8_t, nuqAlphaOverPremultiplied);
  TIME(16u, uint16_t, nuqAlphaOver);
  TIME(16u, uint16_t, nuqAlphaOverPremultiplied);
  TIME(16s, int16_t, nuqAlphaOver);
  TIME(32s, int32_t, nuqAlphaOver);
  TIME(32s, int32_t, nuqAlphaOverPremultiplied);
  TIME(32u, uint32_t, nuqAlphaOver);
  TIME(32f, float, nuqAlphaOver);
  TIME_CONSTANTS(8u, uint8_t, nuqAlphaOver);
  TIME_CONSTANTS(16u, uint16_t, nuqAlphaOver);
  TIME_CONSTANTS(32s, int32_t, nuqAlphaOverPremultiplied);
  auto src1 = bench.image<uint8_t>(4), src2 = bench.image<uint8_t>(4),
       dst = bench.image<uint8_t>(4);
  bench.time("nuqiAlphaPremul_8u_AC4R", [&] {
    nuqiAlphaPremul_8u_AC4R(src1.pixels, src1.step, dst.pixels, dst.step, bench.size);
  });
  auto colours1 = bench.image<uint8_t>(3), colours2 = bench.image<uint8_t>(3);
  auto result = bench.image<uint8_t>(3);
  const uint8_t key[3] = {0, 255, 0};
  bench.time("nuqiCompColorKey_8u_C3R", [&] {
    nuqiCompColorKey_8u_C3R(colours1.pixels, colours1.step, colours2.pixels, colours2.step,
                            result.pixels, result.step, bench.size, key);
  });
}
