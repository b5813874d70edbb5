/*
 * Times resizing of two-channel 4:2:2 images with four interpolations. There is no spec here: the
 * interpolation goes to the buffer query and again to each timed call, and both must get the same
 * one.
 */
#include <nuqi/resize_ycbcr422.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

void time(Bench& bench, double factor, const std::string& name, NuqInterpolation interpolation) {
  const auto [width, height] = bench.size;
  // Two pixels share their chroma in 4:2:2, so & -2 clears the lowest bit to keep the width even:
  // 25 * 1.5 gives 37, then 36.
  const NuqSize dstSize = {
      static_cast<int>(width * factor) & -2, static_cast<int>(height * factor)};
  const auto src = bench.image<uint8_t>(2), dst = bench.image<uint8_t>(2, dstSize);
  const NuqRect roi = {0, 0, width, height};
  int32_t bytes = 0;
  nuqiResizeYCbCr422GetBufSize(roi, dstSize, interpolation, &bytes);
  std::vector<uint8_t> buffer(bytes);
  // std::to_string(0.7) gives "0.700000", and its first three characters leave "0.7" for the name.
  bench.time(
      "nuqiResizeYCbCr422_8u_C2R " + name + " x " + std::to_string(factor).substr(0, 3), [&] {
        nuqiResizeYCbCr422_8u_C2R(src.pixels, bench.size, src.step, roi, dst.pixels, dst.step,
                                  dstSize, interpolation, buffer.data());
      });
}

BENCH(resizeYCbCr422) {
  time(bench, 0.7, "nearest", nuqInterNearest);
  time(bench, 1.5, "nearest", nuqInterNearest);
  time(bench, 0.7, "linear", nuqInterLinear);
  time(bench, 1.5, "linear", nuqInterLinear);
  time(bench, 1.5, "cubic", nuqInterCubic);
  time(bench, 1.5, "Lanczos", nuqInterLanczos);
}

}  // namespace
}  // namespace nuqi::bench
