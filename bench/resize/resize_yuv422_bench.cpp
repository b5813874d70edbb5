/*
 * Times nearest and linear resizing of two-channel 4:2:2 images. The steps are a size query, an
 * init that fills the spec, a buffer query that reads the spec, and then the timed calls, which
 * share both blocks of memory.
 */
#include <nuqi/resize_yuv422.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

void time(Bench& bench, double factor, NuqInterpolation interpolation) {
  const NuqSize size = bench.size;
  // The width is rounded down to an even number, as two neighbours share chroma: 25 * 0.7 gives
  // 17, then 16. The height may stay odd.
  const NuqSize dstSize = {
      static_cast<int>(size.width * factor) & -2, static_cast<int>(size.height * factor)};
  const auto src = bench.image<uint8_t>(2), dst = bench.image<uint8_t>(2, dstSize);
  int32_t specSize = 0, initBufferSize = 0, bufferSize = 0;
  nuqiResizeYUV422GetSize(size, dstSize, interpolation, 0, &specSize, &initBufferSize);
  std::vector<char> spec(specSize);
  // This flag picks the init here and the resize function below, so a spec is never used with the
  // other method.
  const bool isLinear = interpolation == nuqInterLinear;
  (isLinear ? nuqiResizeYUV422LinearInit : nuqiResizeYUV422NearestInit)(size, dstSize, spec.data());
  nuqiResizeYUV422GetBufSize(spec.data(), dstSize, &bufferSize);
  std::vector<char> buffer(bufferSize);
  const std::string by = " x " + std::to_string(factor).substr(0, 3);
  // The linear form also takes a border type and value, so the two calls cannot share one argument
  // list.
  if (isLinear) {
    bench.time("nuqiResizeYUV422Linear_8u_C2R" + by, [&] {
      nuqiResizeYUV422Linear_8u_C2R(src.pixels, src.step, dst.pixels, dst.step, {0, 0}, dstSize,
                                    nuqBorderReplicate, nullptr, spec.data(), buffer.data());
    });
  } else {
    bench.time("nuqiResizeYUV422Nearest_8u_C2R" + by, [&] {
      nuqiResizeYUV422Nearest_8u_C2R(
          src.pixels, src.step, dst.pixels, dst.step, {0, 0}, dstSize, spec.data(), buffer.data());
    });
  }
}

BENCH(resizeYuv422) {
  for (double factor : {0.7, 1.5}) {
    time(bench, factor, nuqInterNearest);
    time(bench, factor, nuqInterLinear);
  }
}

}  // namespace
}  // namespace nuqi::bench
