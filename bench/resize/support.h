// Resizes an image by some factor, and allocates the buffers for that.
#pragma once

#include <nuqi/resize.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {

template <typename T>
struct Resize {
  NuqSize srcSize, dstSize;
  BenchImage<T> src, dst;
  std::vector<char> spec, initBuffer, buffer;

  Resize(const Bench& bench, int channels, double factor, NuqInterpolation interpolation,
         bool isAntialiasing = false)
      : srcSize(bench.size),
        dstSize{
            static_cast<int>(srcSize.width * factor), static_cast<int>(srcSize.height * factor)},
        src(bench.image<T>(channels)),
        dst(bench.image<T>(channels, dstSize)) {
    int32_t specSize = 0, initBufferSize = 0;
    const auto getSize = sizeof(T) == 8 ? nuqiResizeGetSize_64f : nuqiResizeGetSize_8u;
    getSize(srcSize, dstSize, interpolation, isAntialiasing, &specSize, &initBufferSize);
    spec.resize(specSize);
    initBuffer.resize(initBufferSize);
  }

  // Times a call for the whole image, once the spec is built.
  template <typename Call>
  void time(Bench& bench, const std::string& name, int channels, Call call) {
    int32_t bytes = 0;
    nuqiResizeGetBufferSize_8u(spec.data(), dstSize, channels, &bytes);
    buffer.resize(bytes);
    bench.time(name, [&] {
      call(src.pixels, src.step, dst.pixels, dst.step, NuqPoint{0, 0}, dstSize);
    });
  }
};

// Times one form; init builds the spec of `image`, and the last arguments are the border, if any.
#define TIME_RESIZE(function, T, code, channels, factor, interpolation, init, ...)         \
  {                                                                                        \
    nuqi::bench::Resize<T> image(bench, channels, factor, interpolation);                  \
    init;                                                                                  \
    image.time(bench, #function "_" #code "_C" #channels "R x " #factor, channels,         \
               [&](auto... arguments) {                                                    \
                 function##_##code##_C##channels##R(                                       \
                     arguments..., ##__VA_ARGS__, image.spec.data(), image.buffer.data()); \
               });                                                                         \
  }

}  // namespace nuqi::bench
