#include <nuqi/resize_yuv420.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

void timeLanczos(Bench& bench, double factor, uint32_t lobes) {
  const NuqSize src = bench.size;
  const NuqSize dst = {static_cast<int>(src.width * factor), static_cast<int>(src.height * factor)};
  const auto planes = [&](NuqSize size) {
    return std::pair(bench.image<uint8_t>(1, size),
                     bench.image<uint8_t>(2, {size.width / 2, size.height / 2}));
  };
  const auto [srcY, srcUV] = planes(src);
  const auto [dstY, dstUV] = planes(dst);
  int32_t specSize = 0, initBufferSize = 0, bufferSize = 0;
  nuqiResizeYUV420GetSize(src, dst, nuqInterLanczos, 0, &specSize, &initBufferSize);
  std::vector<char> spec(specSize), initBuffer(initBufferSize);
  nuqiResizeYUV420LanczosInit(src, dst, lobes, spec.data(), initBuffer.data());
  nuqiResizeYUV420GetBufferSize(spec.data(), dst, &bufferSize);
  std::vector<char> buffer(bufferSize);
  bench.time("nuqiResizeYUV420Lanczos_8u_P2R x " + std::to_string(factor).substr(0, 3) + ", " +
                 std::to_string(lobes) + " lobes",
             [&, srcY = srcY, srcUV = srcUV, dstY = dstY, dstUV = dstUV] {
               nuqiResizeYUV420Lanczos_8u_P2R(srcY.pixels, srcY.step, srcUV.pixels, srcUV.step,
                                              dstY.pixels, dstY.step, dstUV.pixels, dstUV.step,
                                              {0, 0}, dst, nuqBorderReplicate, nullptr, spec.data(),
                                              buffer.data());
             });
}

BENCH(resizeYuv420) {
  timeLanczos(bench, 0.7, 3);
  timeLanczos(bench, 1.5, 3);
  timeLanczos(bench, 1.5, 2);
}

}  // namespace
}  // namespace nuqi::bench
