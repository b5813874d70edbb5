/*
 * Times 3D resizing by 1.5 along each axis with nearest, linear and cubic interpolation. The macro
 * lays volumes over harness images, queries the buffer size and times the call with a source and
 * destination of equal size.
 */
#include <nuqr/resize.h>

#include <vector>

#include "bench/support/bench.h"

// The result is a volume of 8 planes, with as many voxels as the image has pixels.
#define TIME(T, type, factor, inter, name)                                               \
  {                                                                                      \
    auto src = bench.image<T>(1), dst = bench.image<T>(1);                               \
    const int width = bench.size.width, height = bench.size.height / 8;                  \
    const NuqVolumeSize size = {width, height, 8};                                       \
    const NuqCuboid all = {0, 0, 0, width, height, 8};                                   \
    int32_t bufferSize = 0;                                                              \
    nuqrResizeGetBufSize(all, all, 1, inter, &bufferSize);                               \
    std::vector<uint8_t> buffer(bufferSize);                                             \
    bench.time("nuqrResize_" #type "_C1V " name ", x " #factor, [&] {                    \
      nuqrResize_##type##_C1V(                                                           \
          src.pixels, size, src.step, src.step* height, all, dst.pixels, dst.step,       \
          dst.step* height, all, factor, factor, factor, 0, 0, 0, inter, buffer.data()); \
    });                                                                                  \
  }

// As the destination is no larger than the source, enlarging by 1.5 uses only about two thirds of
// each axis: roughly 171 x 21 x 5 of 256 x 32 x 8 voxels.
BENCH(volumeResize) {
  // The harness heights give planes of 2, 32 and 135 rows without a remainder, so the 8 planes
  // fill the image exactly.
  TIME(uint8_t, 8u, 1.5, nuqInterNearest, "nearest");
  TIME(float, 32f, 1.5, nuqInterNearest, "nearest");
  TIME(uint8_t, 8u, 1.5, nuqInterLinear, "linear");
  TIME(uint16_t, 16u, 1.5, nuqInterLinear, "linear");
  TIME(float, 32f, 1.5, nuqInterLinear, "linear");
  TIME(uint8_t, 8u, 1.5, nuqInterCubic, "cubic");
  TIME(uint16_t, 16u, 1.5, nuqInterCubic, "cubic");
  TIME(float, 32f, 1.5, nuqInterCubic, "cubic");
}
