// An image that is tilted back, with its lower edge towards the viewer.
#include <nuqi/warp_affine.h>
#include <nuqi/warp_geometry.h>
#include <nuqi/warp_perspective.h>

#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

// Holds what one perspective warp needs: images, coefficients, an initialised spec and a work
// buffer. The constructor's order matters, since each step feeds the next: the coefficients go
// into the spec size and Init, and the size of the work buffer is read from the finished spec.
template <typename T>
struct TiltedImage {
  BenchImage<T> src, dst;
  NuqPerspectiveCoeffs coeffs;
  std::vector<char> spec, initBuffer;
  std::vector<uint8_t> buffer;

  TiltedImage(const Bench& bench, int channels, NuqDataType type, NuqInterpolation interpolation)
      : src(bench.image<T>(channels)), dst(bench.image<T>(channels)) {
    const NuqSize size = bench.size;
    // A source region without limits, so that it leaves out no part of the image.
    const NuqRect all = nuqiWarpGetRectInfinite();
    // At 1920 x 1080, the upper edge runs from x = 383.8 to 1535.2 at y = 107.9, while the lower
    // edge keeps the full width, from 0 to 1919.
    const double right = size.width - 1, bottom = size.height - 1;
    const NuqQuad quad = {
        {0.2 * right, 0.1 * bottom}, {0.8 * right, 0.1 * bottom}, {right, bottom}, {0, bottom}};
    nuqiGetPerspectiveTransform({0, 0, size.width, size.height}, quad, coeffs);
    int32_t specSize = 0, initBufferSize = 0;
    nuqiWarpPerspectiveGetSize(size, &all, size, type, coeffs, interpolation, nuqWarpForward,
                               nuqBorderTransparent, &specSize, &initBufferSize);
    spec.resize(specSize);
    initBuffer.resize(initBufferSize);
    // Nearest and linear Init share a signature, so one pointer does for both. For cubic it points
    // to the linear function but isn't called.
    const auto init = interpolation == nuqInterNearest ? nuqiWarpPerspectiveNearestInit
                                                       : nuqiWarpPerspectiveLinearInit;
    if (interpolation == nuqInterCubic) {
      nuqiWarpPerspectiveCubicInit(
          size, &all, size, type, coeffs, nuqWarpForward, channels, 0, 0.5, nuqBorderTransparent,
          nullptr, 0, spec.data(), initBuffer.data());
    } else {
      init(size, &all, size, type, coeffs, nuqWarpForward, channels, nuqBorderTransparent, nullptr,
           0, spec.data());
    }
    int32_t bufferSize = 0;
    // Has to come after Init, because the spec is the input here.
    nuqiWarpGetBufferSize(spec.data(), size, &bufferSize);
    buffer.resize(bufferSize);
  }
};

}  // namespace
}  // namespace nuqi::bench

// Interpolation and code are pasted into the constants as well as the function name, so the spec
// suits the function that is called. T is given separately and has to agree with code, as uint8_t
// does with 8u.
#define TIME(Interpolation, T, code, channels)                                                    \
  {                                                                                               \
    nuqi::bench::TiltedImage<T> image(                                                            \
        bench, channels, nuqDataType##code, nuqInter##Interpolation);                             \
    bench.time("nuqiWarpPerspective" #Interpolation "_" #code "_C" #channels "R", [&] {           \
      nuqiWarpPerspective##Interpolation##_##code##_C##channels##R(                               \
          image.src.pixels, image.src.step, image.dst.pixels, image.dst.step, {0, 0}, bench.size, \
          image.spec.data(), image.buffer.data());                                                \
    });                                                                                           \
  }

// Type, channels and interpolation all go into the spec, so each line builds its own image object,
// outside the timed call.
BENCH(warpPerspective) {
  TIME(Nearest, uint8_t, 8u, 1);
  TIME(Nearest, float, 32f, 4);
  TIME(Linear, uint8_t, 8u, 1);
  TIME(Linear, uint8_t, 8u, 3);
  TIME(Linear, uint16_t, 16u, 1);
  TIME(Linear, float, 32f, 3);
  TIME(Cubic, uint8_t, 8u, 1);
  TIME(Cubic, uint8_t, 8u, 3);
  TIME(Cubic, float, 32f, 1);
  TIME(Cubic, float, 32f, 4);
}
