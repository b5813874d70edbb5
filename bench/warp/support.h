// Rotates an image by ten degrees about its centre, with all the buffers that this takes.
#pragma once

#include <nuqi/warp_affine.h>
#include <nuqi/warp_geometry.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {

// The steps have a fixed order: the constructor sizes spec and initBuffer, an initialisation
// outside the struct then uses them, and only after that can time() ask the spec how large the
// work buffer must be.
template <typename T>
struct AffineWarp {
  BenchImage<T> src, dst;
  NuqAffineCoeffs coeffs;
  std::vector<char> spec, initBuffer, buffer;
  // Points to a string literal, so nothing has to free it. Borders other than the replicated one
  // add nothing to the reported name.
  const char* borderName;

  AffineWarp(const Bench& bench, int channels, NuqDataType type, NuqInterpolation interpolation,
             NuqBorderType border)
      : src(bench.image<T>(channels)),
        dst(bench.image<T>(channels)),
        borderName(border == nuqBorderReplicate ? " replicated" : "") {
    const NuqSize size = bench.size;
    double x = 0, y = 0;
    // A plain rotation turns about the origin. This shift puts the image's centre back in its
    // place, so it must be known before the transform is built.
    nuqiGetRotateShift(size.width / 2.0, size.height / 2.0, 10, &x, &y);
    nuqiGetRotateTransform(10, x, y, coeffs);
    int32_t specSize = 0, initBufferSize = 0;
    // The coefficients are an input here, so they have to be complete by now.
    nuqiWarpAffineGetSize(size, size, type, coeffs, interpolation, nuqWarpForward, border,
                          &specSize, &initBufferSize);
    spec.resize(specSize);
    initBuffer.resize(initBufferSize);
  }

  template <typename Warp>
  void time(Bench& bench, const std::string& name, Warp warp) {
    int32_t bytes = 0;
    nuqiWarpGetBufferSize(spec.data(), bench.size, &bytes);
    // Allocated before the timed lambda, so that only the warp is measured.
    buffer.resize(bytes);
    bench.time(name + borderName, [&] {
      warp(src.pixels, src.step, dst.pixels, dst.step, NuqPoint{0, 0}, bench.size, spec.data(),
           buffer.data());
    });
  }
};

// Times one function. `init` gets the first arguments of an initialisation; the others can refer to
// `image`.
#define TIME_AFFINE(function, T, code, channels, interpolation, border, init, ...)                 \
  {                                                                                                \
    nuqi::bench::AffineWarp<T> image(bench, channels, nuqDataType##code, interpolation, border);   \
    init(bench.size, bench.size, nuqDataType##code, image.coeffs, nuqWarpForward, channels,        \
         __VA_ARGS__);                                                                             \
    image.time(bench, #function "_" #code "_C" #channels "R", function##_##code##_C##channels##R); \
  }

}  // namespace nuqi::bench
