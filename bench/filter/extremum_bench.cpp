/*
 * Times the minimum filter with replicated borders across window sizes, types and layouts, then a
 * 3 x 3 erosion of doubles. The first kind sizes and allocates a work buffer before timing; the
 * erosion takes no border mode, so it reads from inside a padded source.
 */
#include <nuqi/extremum.h>

#include <vector>

#include "bench/support/bench.h"

// The variadic part is the border value, whose form depends on the layout: a plain 0 for C1, and a
// pointer, here nullptr, for C3 and AC4.
#define TIME(T, type, layout, side, ...)                                                          \
  {                                                                                               \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout);                              \
    int32_t size = 0;                                                                             \
    nuqiFilterMinBorderGetBufferSize(bench.size, {side, side}, nuqDataType##type, layout, &size); \
    std::vector<uint8_t> buffer(size);                                                            \
    bench.time("nuqiFilterMinBorder_" #type "_" #layout "R, " #side " x " #side, [&] {            \
      nuqiFilterMinBorder_##type##_##layout##R(                                                   \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, {side, side},                   \
          nuqBorderReplicate, __VA_ARGS__, buffer.data());                                        \
    });                                                                                           \
  }

BENCH(extremum) {
  TIME(uint8_t, 8u, C1, 3, 0);
  TIME(uint8_t, 8u, C1, 5, 0);
  TIME(uint8_t, 8u, C1, 15, 0);
  TIME(uint8_t, 8u, C1, 31, 0);
  TIME(uint8_t, 8u, C3, 3, nullptr);
  TIME(uint8_t, 8u, AC4, 3, nullptr);
  TIME(int16_t, 16s, C1, 3, 0);
  TIME(float, 32f, C1, 3, 0);
  TIME(float, 32f, C1, 15, 0)
  auto src = bench.image<double>(1, {bench.size.width + 2, bench.size.height + 2});
  auto dst = bench.image<double>(1);
  // Moves one row down and one column right into the padding, so a 3 x 3 window has neighbours at
  // every edge. The step is in bytes but the pointer counts doubles, hence the division: a step of
  // 1024 bytes is 128 elements.
  const double* const inside = src.pixels + src.step / 8 + 1;
  bench.time("nuqiErode3x3_64f_C1R",
             [&] { nuqiErode3x3_64f_C1R(inside, src.step, dst.pixels, dst.step, bench.size); });
}
