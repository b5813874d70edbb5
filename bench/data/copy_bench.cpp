/*
 * Times copying and filling of images: plain copies, copies between layouts, copies under a mask,
 * and conversions between packed and planar pixels. Macros cover the calls that share one
 * signature, while the planar copies and the fills are written out because their arguments differ.
 */
#include <nuqi/copy.h>
#include <nuqi/set.h>

#include "bench/support/bench.h"

// The layout is only a part of the name here, and the channel counts are given separately, because
// a name such as C3C1R has a different count on each side. It includes the final R, whereas the
// masked macro adds MR itself.
#define TIME_COPY(T, type, layout, from, to)                                              \
  {                                                                                       \
    auto src = bench.image<T>(from), dst = bench.image<T>(to);                            \
    bench.time("nuqiCopy_" #type "_" #layout, [&] {                                       \
      nuqiCopy_##type##_##layout(src.pixels, src.step, dst.pixels, dst.step, bench.size); \
    });                                                                                   \
  }
// The mask is cut down to its lowest bit before the timing, so a byte of 200 becomes 0 and 201
// becomes 1. The loop runs over step times height, which also covers any padding and works because
// a mask element is one byte.
#define TIME_MASKED(T, type, layout)                                                       \
  {                                                                                        \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout);                       \
    auto mask = bench.image<uint8_t>(1);                                                   \
    for (int i = 0; i < mask.step * bench.size.height; ++i) mask.pixels[i] &= 1;           \
    bench.time("nuqiCopy_" #type "_" #layout "MR", [&] {                                   \
      nuqiCopy_##type##_##layout##MR(                                                      \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, mask.pixels, mask.step); \
    });                                                                                    \
  }

BENCH(copy) {
  TIME_COPY(uint8_t, 8u, C1R, 1, 1);
  TIME_COPY(uint8_t, 8u, C3R, 3, 3);
  TIME_COPY(uint8_t, 8u, AC4R, 4, 4);
  TIME_COPY(float, 32f, C1R, 1, 1);
  TIME_COPY(uint8_t, 8u, C3C1R, 3, 1);
  TIME_COPY(uint8_t, 8u, C1C3R, 1, 3);
  TIME_COPY(uint8_t, 8u, C4C1R, 4, 1);
  TIME_COPY(uint8_t, 8u, C1C4R, 1, 4);
  TIME_COPY(uint8_t, 8u, C3CR, 3, 3);
  TIME_COPY(uint8_t, 8u, AC4C3R, 4, 3);
  TIME_COPY(uint8_t, 8u, C3AC4R, 3, 4);
  TIME_COPY(float, 32f, AC4C3R, 4, 3);
  TIME_MASKED(uint8_t, 8u, C1);
  TIME_MASKED(uint8_t, 8u, C3);
  TIME_MASKED(uint8_t, 8u, C4);
  TIME_MASKED(uint8_t, 8u, AC4);
  TIME_MASKED(int16_t, 16s, C3);
  TIME_MASKED(int16_t, 16s, C4);
  TIME_MASKED(float, 32f, C3);
  TIME_MASKED(float, 32f, C4)

  auto packed = bench.image<uint8_t>(3), plane0 = bench.image<uint8_t>(1);
  auto plane1 = bench.image<uint8_t>(1), plane2 = bench.image<uint8_t>(1);
  // The planar calls take one step for three planes. Passing plane0.step is right only as long as
  // the planes are created with the same type and size.
  uint8_t* const planes[3] = {plane0.pixels, plane1.pixels, plane2.pixels};
  bench.time("nuqiCopy_8u_C3P3R", [&] {
    nuqiCopy_8u_C3P3R(packed.pixels, packed.step, planes, plane0.step, bench.size);
  });
  // Writes back into the packed image that the previous timing read.
  bench.time("nuqiCopy_8u_P3C3R", [&] {
    nuqiCopy_8u_P3C3R(planes, plane0.step, packed.pixels, packed.step, bench.size);
  });
  const uint8_t value[3] = {1, 2, 3};
  bench.time("nuqiSet_8u_C1R", [&] { nuqiSet_8u_C1R(1, plane0.pixels, plane0.step, bench.size); });
  bench.time(
      "nuqiSet_8u_C3R", [&] { nuqiSet_8u_C3R(value, packed.pixels, packed.step, bench.size); });
}
