/*
 * Times calls that move pixels or channels without computing new values: mirroring, transposing
 * and swapping channels. Most rows work at the size of the benchmark, but the square transposes
 * choose their own sizes to show how the step affects the time.
 */
#include <nuqi/mirror.h>
#include <nuqi/swap_channels.h>
#include <nuqi/transpose.h>

#include "bench/support/bench.h"

#define TIME_MIRROR(T, type, layout, axis)                               \
  {                                                                      \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout);     \
    bench.time("nuqiMirror_" #type "_" #layout "R, axis " #axis, [&] {   \
      nuqiMirror_##type##_##layout##R(                                   \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, axis); \
    });                                                                  \
  }
// Width and height change places in the destination, so 1920 x 1080 needs 1080 x 1920. The size
// passed to the call is still that of the source.
#define TIME_TRANSPOSE(T, type, layout)                                                           \
  {                                                                                               \
    const NuqSize transposed = {bench.size.height, bench.size.width};                             \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout, transposed);                  \
    bench.time("nuqiTranspose_" #type "_" #layout "R", [&] {                                      \
      nuqiTranspose_##type##_##layout##R(src.pixels, src.step, dst.pixels, dst.step, bench.size); \
    });                                                                                           \
  }
// If the step is a power of two, rows compete for the same cache sets.
#define TIME_SQUARE(T, type, side)                                                          \
  if (bench.size.width == 1920) {                                                           \
    auto src = bench.image<T>(1, {side, side}), dst = bench.image<T>(1, {side, side});      \
    bench.time("nuqiTranspose_" #type "_C1R of " #side " x " #side, [&] {                   \
      nuqiTranspose_##type##_C1R(src.pixels, src.step, dst.pixels, dst.step, {side, side}); \
    });                                                                                     \
  }
// No comma stands between order and the trailing arguments, so a row that has one must supply it.
// The doubled comma in the C3C4R row makes the trailing arguments ", 255", and the call then ends
// in "order , 255". The order exchanges channels 0 and 2, so (10, 20, 30) becomes (30, 20, 10).
#define TIME_SWAP(T, type, layout, from, to, ...)                                     \
  {                                                                                   \
    auto src = bench.image<T>(from), dst = bench.image<T>(to);                        \
    const int32_t order[4] = {2, 1, 0, 3};                                            \
    bench.time("nuqiSwapChannels_" #type "_" #layout, [&] {                           \
      nuqiSwapChannels_##type##_##layout(                                             \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, order __VA_ARGS__); \
    });                                                                               \
  }

BENCH(reorder) {
  TIME_MIRROR(uint8_t, 8u, C1, 0);
  TIME_MIRROR(uint8_t, 8u, C1, 1);
  TIME_MIRROR(uint8_t, 8u, C3, 1);
  TIME_MIRROR(uint8_t, 8u, AC4, 1);
  TIME_MIRROR(float, 32f, C3, 1);
  TIME_TRANSPOSE(uint8_t, 8u, C1);
  TIME_TRANSPOSE(uint8_t, 8u, C3);
  TIME_TRANSPOSE(uint16_t, 16u, C1);
  TIME_TRANSPOSE(float, 32f, C1);
  TIME_TRANSPOSE(float, 32f, C3);
  // Sides come in pairs of nearly equal area: 1024 x 1024 has about 5% more pixels than 1000 x
  // 1000, and 4096 x 4096 about 5% more than 4000 x 4000. A much larger gap in time therefore
  // points to the step. These sizes do not depend on the benchmark's size, so the macro runs them
  // only at a width of 1920.
  TIME_SQUARE(uint8_t, 8u, 1000);
  TIME_SQUARE(uint8_t, 8u, 1024);
  TIME_SQUARE(uint8_t, 8u, 4000);
  TIME_SQUARE(uint8_t, 8u, 4096);
  TIME_SQUARE(float, 32f, 1000);
  TIME_SQUARE(float, 32f, 1024);
  TIME_SQUARE(float, 32f, 4000);
  TIME_SQUARE(float, 32f, 4096);
  TIME_SWAP(uint8_t, 8u, C3R, 3, 3);
  TIME_SWAP(uint8_t, 8u, C4R, 4, 4);
  TIME_SWAP(uint8_t, 8u, C3C4R, 3, 4, , 255);
  TIME_SWAP(float, 32f, C3R, 3, 3);
}
