/*
 * Times conversions between pixel types, and between packed bits and whole pixels. Each row names
 * the conversion, the two C++ types, the layout and the ending of the function name, and the macro
 * joins these into the call and its label. The types are given twice, once as a token such as
 * 8u32f and once as uint8_t and float, and the two have to agree.
 */
#include <nuqi/convert.h>

#include "bench/support/bench.h"

// For example, the row for 32f8u that ends in 2 calls nuqiConvert_32f8u_C1R and is labelled
// "nuqiConvert_32f8u_C1R, 2".
#define TIME(types, S, T, layout, suffix, ...)                                                \
  {                                                                                           \
    auto src = bench.image<S>(layout);                                                        \
    auto dst = bench.image<T>(layout);                                                        \
    bench.time("nuqiConvert_" #types "_" #layout #suffix __VA_OPT__(", " #__VA_ARGS__), [&] { \
      nuqiConvert_##types##_##layout##suffix(                                                 \
          src.pixels, src.step, dst.pixels, dst.step, bench.size __VA_OPT__(, ) __VA_ARGS__); \
    });                                                                                       \
  }

// The image for the bits is created with a byte per pixel, so its step is divided by 8 to get a
// step for packed bits: 1920 bytes become 240. The order of the timings matters, because the first
// writes the gray image that the second reads.
#define TIME_BITS(type, T)                                                          \
  {                                                                                 \
    auto bits = bench.image<uint8_t>(1);                                            \
    auto gray = bench.image<T>(1);                                                  \
    bench.time("nuqiBinToGray_1u" #type "_C1R", [&] {                               \
      nuqiBinToGray_1u##type##_C1R(                                                 \
          bits.pixels, bits.step / 8, 3, gray.pixels, gray.step, bench.size, 0, 1); \
    });                                                                             \
    bench.time("nuqiGrayToBin_" #type "1u_C1R", [&] {                               \
      nuqiGrayToBin_##type##1u_C1R(                                                 \
          gray.pixels, gray.step, bits.pixels, bits.step / 8, 0, bench.size, 1);    \
    });                                                                             \
  }

BENCH(convert) {
  TIME(8u32f, uint8_t, float, C1, R);
  TIME(8u32f, uint8_t, float, C4, R);
  TIME(8u32f, uint8_t, float, AC4, R);
  TIME(8u16u, uint8_t, uint16_t, C1, R);
  TIME(8s8u, int8_t, uint8_t, C1, Rs);
  TIME(16u8u, uint16_t, uint8_t, C1, R);
  TIME(16s8u, int16_t, uint8_t, C1, R);
  TIME(16s8u, int16_t, uint8_t, C4, R);
  TIME(16s8u, int16_t, uint8_t, AC4, R);
  TIME(16u32f, uint16_t, float, C1, R);
  TIME(32s8u, int32_t, uint8_t, C1, R);
  TIME(32s32f, int32_t, float, C1, R);
  TIME(8s64f, int8_t, double, C1, R);
  // These three rows differ only in the last argument, so that its effect on the time can be seen.
  TIME(32f8u, float, uint8_t, C1, R, 0);
  TIME(32f8u, float, uint8_t, C1, R, 1);
  TIME(32f8u, float, uint8_t, C1, R, 2);
  TIME(32f16s, float, int16_t, C1, R, 1);
  TIME(32f32s, float, int32_t, C1, RSfs, 1, 0);
  TIME(32f32u, float, uint32_t, C1, RSfs, 1, 0);
  TIME(64f8u, double, uint8_t, C1, RSfs, 1, 0);
  TIME(8u8s, uint8_t, int8_t, C1, RSfs, 1, 0);
  TIME(8u8s, uint8_t, int8_t, C1, RSfs, 1, 3);
  // Here the same conversion runs with three different scale factors, told apart by their labels.
  TIME(32s16s, int32_t, int16_t, C1, RSfs, 1, 0);
  TIME(32s16s, int32_t, int16_t, C1, RSfs, 1, 3);
  TIME(32s16s, int32_t, int16_t, C1, RSfs, 1, -3);
  TIME_BITS(8u, uint8_t);
  TIME_BITS(16u, uint16_t);
  TIME_BITS(32f, float);
}
