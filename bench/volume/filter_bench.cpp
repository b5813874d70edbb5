/*
 * Times 3D filters on volumes stored in ordinary harness images, one plane below the other. The
 * border functions replicate the edge, while nuqrFilter gets a source with spare planes, rows and
 * columns. In both cases the buffer size is queried first, then memory is allocated, and only the
 * filter call is timed.
 */
#include <nuqr/filter.h>
#include <nuqr/filter_border.h>

#include <vector>

#include "bench/support/bench.h"

// Volumes of 8 planes, with as many voxels as the image has pixels.
#define TIME_BORDER(T, type, Tap, tapType, ...)                                                   \
  {                                                                                               \
    auto src = bench.image<T>(1), dst = bench.image<T>(1);                                        \
    const std::vector<Tap> taps(27, static_cast<Tap>(1));                                         \
    const NuqVolumeSizeL size = {bench.size.width, bench.size.height / 8, 8}, kernel = {3, 3, 3}; \
    int64_t specSize = 0, bufferSize = 0;                                                         \
    nuqrFilterBorderGetSize_L(                                                                    \
        kernel, size, nuqDataType##type, nuqDataType##tapType, 1, &specSize, &bufferSize);        \
    std::vector<uint8_t> memory(specSize), buffer(bufferSize);                                    \
    void* const spec = memory.data();                                                             \
    nuqrFilterBorderInit_##tapType##_L(                                                           \
        taps.data(), kernel, __VA_ARGS__ nuqDataType##type, 1, spec);                             \
    bench.time("nuqrFilterBorder_" #type "_C1V_L, 3 x 3 x 3 " #tapType, [&] {                     \
      nuqrFilterBorder_##type##_C1V_L(                                                            \
          src.pixels, src.step* size.height, src.step, dst.pixels, dst.step* size.height,         \
          dst.step, size, nuqBorderReplicate, nullptr, spec, buffer.data());                      \
    });                                                                                           \
  }

BENCH(volumeFilter) {
  // The 16s taps take one more Init argument, 27, which is the sum of the 27 taps of 1. Its
  // trailing comma is part of the macro argument, so the float and double lines can leave out
  // both.
  TIME_BORDER(uint8_t, 8u, int16_t, 16s, 27, );
  TIME_BORDER(int16_t, 16s, int16_t, 16s, 27, );
  TIME_BORDER(uint8_t, 8u, float, 32f);
  TIME_BORDER(int16_t, 16s, float, 32f);
  TIME_BORDER(uint16_t, 16u, float, 32f);
  TIME_BORDER(float, 32f, float, 32f);
  TIME_BORDER(double, 64f, double, 64f)

  const int height = bench.size.height / 8;
  // Room for the larger kernel, of side 5: 8 + 4 planes of height + 4 rows, each 4 voxels wider
  // than the volume. At 256 x 256, that makes 12 * 36 = 432 rows of 260 voxels.
  const NuqSize around = {bench.size.width + 4, 12 * (height + 4)};
  auto src = bench.image<int16_t>(1, around), dst = bench.image<int16_t>(1);
  // Source planes are height + 4 rows apart, but planes of dst only height rows, so the two plane
  // steps must not be mixed up.
  const int32_t planeStep = src.step * (height + 4);
  for (const int side : {3, 5}) {
    const std::vector<int32_t> taps(side * side * side, 1);
    const NuqVolumeSize size = {bench.size.width, height, 8}, kernel = {side, side, side};
    int32_t bufferSize = 0;
    nuqrFilterGetBufSize(size, kernel, 1, &bufferSize);
    std::vector<uint8_t> buffer(bufferSize);
    // src.pixels is the very start of the memory, so all spare voxels lie after it. The anchor of
    // side - 1 belongs to that placement; change one and the other has to follow.
    bench.time("nuqrFilter_16s_C1V, " + std::to_string(side) + " cubed", [&] {
      nuqrFilter_16s_C1V(
          src.pixels, src.step, planeStep, dst.pixels, dst.step, dst.step * height, size,
          taps.data(), kernel, {side - 1, side - 1, side - 1}, side * side * side, buffer.data());
    });
  }
}
