/*
 * Times affine warps and remaps of 3D volumes. The benchmark body prepares the sizes, the matrix
 * and three coordinate maps once. TIME picks them up by name from the surrounding scope, so they
 * have to be declared before it, under these names.
 */
#include <nuqr/remap.h>
#include <nuqr/warp_affine.h>

#include "bench/support/bench.h"

// Volumes of 8 planes, with as many voxels as the image has pixels. The transform is close to the
// identity, so that nearly all points lie in the source.
#define TIME(T, type, interpolation, name)                                                         \
  {                                                                                                \
    auto src = bench.image<T>(1), dst = bench.image<T>(1);                                         \
    bench.time("nuqrWarpAffine_" #type "_C1V " name, [&] {                                         \
      nuqrWarpAffine_##type##_C1V(                                                                 \
          src.pixels, size, src.step, src.step* height, all, dst.pixels, dst.step,                 \
          dst.step* height, all, matrix, interpolation, nullptr);                                  \
    });                                                                                            \
    bench.time("nuqrRemap_" #type "_C1V " name, [&] {                                              \
      nuqrRemap_##type##_C1V(                                                                      \
          src.pixels, size, src.step, src.step* height, all, x.pixels, y.pixels, z.pixels, x.step, \
          x.step* height, dst.pixels, dst.step, dst.step* height, size, interpolation);            \
    });                                                                                            \
  }

BENCH(volumeSampling) {
  const int width = bench.size.width, height = bench.size.height / 8;
  const NuqVolumeSize size = {width, height, 8};
  const NuqCuboid all = {0, 0, 0, width, height, 8};
  // Each row holds the factors of x, y and z and then a shift. The point (100, 10, 2) becomes
  // (100.4, 10.3, 2.4).
  const NuqAffineCoeffs3D matrix = {{1, 0.01, 0, 0.3}, {0.001, 1, 0, 0.2}, {0, 0, 0.9, 0.6}};
  auto x = bench.image<float>(1), y = bench.image<float>(1), z = bench.image<float>(1);
  // row runs through all the planes: row / height is the plane and row % height the row within it.
  // With 32 rows per plane, row 70 is row 6 of plane 2.
  for (int row = 0; row < 8 * height; ++row) {
    for (int column = 0; column < width; ++column) {
      // The three maps have the same size and type, hence the same step, so one index fits them
      // all.
      const int64_t i = int64_t{row} * x.step / 4 + column;
      // Factors below one offset the shifts: 256 columns end at 255 * 0.99 + 0.3 = 252.75, still
      // inside. With 16 columns, the last one gets 15.15, just past the last voxel at 15.
      x.pixels[i] = static_cast<float>(column) * 0.99f + 0.3f;
      y.pixels[i] = static_cast<float>(row % height) * 0.98f + 0.001f * static_cast<float>(column);
      z.pixels[i] = static_cast<float>(row / height) * 0.9f + 0.2f;
    }
  }
  TIME(uint8_t, 8u, nuqInterNearest, "nearest");
  TIME(uint8_t, 8u, nuqInterLinear, "linear");
  TIME(uint16_t, 16u, nuqInterLinear, "linear");
  TIME(float, 32f, nuqInterLinear, "linear");
  TIME(uint8_t, 8u, nuqInterCubic, "cubic");
  TIME(float, 32f, nuqInterCubic, "cubic");
}
