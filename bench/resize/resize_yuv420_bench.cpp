/*
 * Times resizing of 4:2:0 images held as a luma plane and a plane of chroma pairs. The lobe count
 * selects the method throughout: it decides the size query, the init and the timed function, which
 * have to agree. The spec must be built before the work buffer can be sized from it.
 */
#include <nuqi/resize_yuv420.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

// With a Lanczos filter or, with 0 lobes, by super-sampling.
void time(Bench& bench, double factor, uint32_t lobes) {
  const NuqSize src = bench.size;
  const NuqSize dst = {static_cast<int>(src.width * factor), static_cast<int>(src.height * factor)};
  // Chroma has half the width and height of luma, so 64 x 32 luma goes with 32 x 16 pairs, stored
  // as two channels.
  const auto chromaOf = [](NuqSize size) { return NuqSize{size.width / 2, size.height / 2}; };
  const auto srcY = bench.image<uint8_t>(1), srcUV = bench.image<uint8_t>(2, chromaOf(src));
  const auto dstY = bench.image<uint8_t>(1, dst), dstUV = bench.image<uint8_t>(2, chromaOf(dst));
  int32_t specSize = 0, initBufferSize = 0, bufferSize = 0;
  nuqiResizeYUV420GetSize(
      src, dst, lobes == 0 ? nuqInterSuper : nuqInterLanczos, 0, &specSize, &initBufferSize);
  std::vector<char> spec(specSize), initBuffer(initBufferSize);
  // Super-sampling needs no init buffer, while the Lanczos init takes both that buffer and the
  // lobes.
  if (lobes == 0) {
    nuqiResizeYUV420SuperInit(src, dst, spec.data());
  } else {
    nuqiResizeYUV420LanczosInit(src, dst, lobes, spec.data(), initBuffer.data());
  }
  nuqiResizeYUV420GetBufferSize(spec.data(), dst, &bufferSize);
  std::vector<char> buffer(bufferSize);
  // The border pack sits between the size and the spec. It is empty for super-sampling and holds
  // the border type and a null pointer for Lanczos.
  const auto resize = [&](auto function, auto... border) {
    function(srcY.pixels, srcY.step, srcUV.pixels, srcUV.step, dstY.pixels, dstY.step, dstUV.pixels,
             dstUV.step, NuqPoint{0, 0}, dst, border..., spec.data(), buffer.data());
  };
  const std::string by = " x " + std::to_string(factor).substr(0, 3);
  if (lobes == 0) {
    bench.time("nuqiResizeYUV420Super_8u_P2R" + by, [&] { resize(nuqiResizeYUV420Super_8u_P2R); });
  } else {
    bench.time("nuqiResizeYUV420Lanczos_8u_P2R" + by + ", " + std::to_string(lobes) + " lobes",
               [&] { resize(nuqiResizeYUV420Lanczos_8u_P2R, nuqBorderReplicate, nullptr); });
  }
}

BENCH(resizeYuv420) {
  time(bench, 0.7, 3);
  time(bench, 1.5, 3);
  time(bench, 1.5, 2);
  time(bench, 0.5, 0);
  time(bench, 0.4, 0);
}

}  // namespace
}  // namespace nuqi::bench
