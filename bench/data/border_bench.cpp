/*
 * Times copies that surround an image with a constant, replicated, mirrored or wrapped border. The
 * rows use a narrow border around the whole image, and the calls after them cover a wide border, a
 * border larger than its source, and a single row.
 */
#include <nuqi/copy_border.h>

#include "bench/support/bench.h"

// A border of two pixels on each side, as for a 5 x 5 mask.
#define TIME(kind, T, type, layout, ...)                                      \
  {                                                                           \
    const NuqSize dstSize = {bench.size.width + 4, bench.size.height + 4};    \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout, dstSize); \
    bench.time("nuqiCopy" #kind "Border_" #type "_" #layout "R", [&] {        \
      nuqiCopy##kind##Border_##type##_##layout##R(                            \
          src.pixels, src.step, bench.size, dst.pixels, dst.step, dstSize, 2, \
          2 __VA_OPT__(, ) __VA_ARGS__);                                      \
    });                                                                       \
  }

BENCH(border) {
  const uint8_t colour[4] = {1, 2, 3, 4};
  TIME(Const, uint8_t, 8u, C1, 7);
  TIME(Const, uint8_t, 8u, C3, colour);
  TIME(Replicate, uint8_t, 8u, C1);
  TIME(Replicate, uint8_t, 8u, C3);
  TIME(Replicate, uint8_t, 8u, AC4);
  TIME(Replicate, int16_t, 16s, C1);
  TIME(Replicate, float, 32f, C1);
  TIME(Mirror, uint8_t, 8u, C1);
  TIME(Mirror, uint8_t, 8u, C3);
  TIME(Mirror, float, 32f, C1);
  TIME(Wrap, float, 32f, C1)

  // A wide border, and a single row, as filters copy them.
  const NuqSize wide = {bench.size.width + 16, bench.size.height + 16};
  // These two images serve the three timings below. The destination has the wide size, which is
  // the largest that any of them writes.
  auto src = bench.image<uint8_t>(1), dst = bench.image<uint8_t>(1, wide);
  bench.time("nuqiCopyReplicateBorder_8u_C1R, 8 pixels", [&] {
    nuqiCopyReplicateBorder_8u_C1R(
        src.pixels, src.step, bench.size, dst.pixels, dst.step, wide, 8, 8);
  });
  // For an image of 1920 x 1080 the part is 240 x 135, and it lands 540 rows down and 960 columns
  // in. The left border is then four times as wide as the part, so one reflection cannot fill it.
  const NuqSize part = {bench.size.width / 8, bench.size.height / 8};
  bench.time("nuqiCopyMirrorBorder_8u_C1R, wider than the image", [&] {
    nuqiCopyMirrorBorder_8u_C1R(src.pixels, src.step, part, dst.pixels, dst.step, bench.size,
                                bench.size.height / 2, bench.size.width / 2);
  });
  // With no rows above and a destination one row high, only the two pixels at each end are added.
  bench.time("nuqiCopyReplicateBorder_8u_C1R, a row", [&] {
    nuqiCopyReplicateBorder_8u_C1R(src.pixels, src.step, {bench.size.width, 1}, dst.pixels,
                                   dst.step, {bench.size.width + 4, 1}, 0, 2);
  });
}
