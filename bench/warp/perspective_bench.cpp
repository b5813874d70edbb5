// A picture laid back by a third, its lower edge towards the viewer.
#include <nuqi/warp_affine.h>
#include <nuqi/warp_geometry.h>
#include <nuqi/warp_perspective.h>

#include <vector>

#include "bench/support/bench.h"

#define TIME(Interpolation, T, code, channels, init, ...)                                        \
  {                                                                                              \
    const auto src = bench.image<T>(channels), dst = bench.image<T>(channels);                   \
    const NuqSize size = bench.size;                                                             \
    const NuqRect all = nuqiWarpGetRectInfinite();                                               \
    const double right = size.width - 1, bottom = size.height - 1;                               \
    const NuqQuad quad = {                                                                       \
        {0.2 * right, 0.1 * bottom}, {0.8 * right, 0.1 * bottom}, {right, bottom}, {0, bottom}}; \
    NuqPerspectiveCoeffs coeffs;                                                                 \
    nuqiGetPerspectiveTransform({0, 0, size.width, size.height}, quad, coeffs);                  \
    int32_t specSize = 0, initBufferSize = 0, bufferSize = 0;                                    \
    nuqiWarpPerspectiveGetSize(size, &all, size, nuqDataType##code, coeffs,                      \
                               nuqInter##Interpolation, nuqWarpForward, nuqBorderConstant,       \
                               &specSize, &initBufferSize);                                      \
    std::vector<char> spec(specSize), initBuffer(initBufferSize);                                \
    const double black[4] = {};                                                                  \
    nuqiWarpPerspective##Interpolation##Init(                                                    \
        size, &all, size, nuqDataType##code, coeffs, nuqWarpForward, channels,                   \
        __VA_ARGS__ nuqBorderConstant, black, 0, spec.data() init);                              \
    nuqiWarpGetBufferSize(spec.data(), size, &bufferSize);                                       \
    std::vector<uint8_t> buffer(bufferSize);                                                     \
    bench.time("nuqiWarpPerspective" #Interpolation "_" #code "_C" #channels "R", [&] {          \
      nuqiWarpPerspective##Interpolation##_##code##_C##channels##R(                              \
          src.pixels, src.step, dst.pixels, dst.step, {0, 0}, size, spec.data(), buffer.data()); \
    });                                                                                          \
  }

BENCH(warpPerspective) {
  TIME(Nearest, uint8_t, 8u, 1, )
  TIME(Nearest, uint8_t, 8u, 3, )
  TIME(Nearest, float, 32f, 4, )
  TIME(Linear, uint8_t, 8u, 1, )
  TIME(Linear, uint8_t, 8u, 3, )
  TIME(Linear, uint8_t, 8u, 4, )
  TIME(Linear, uint16_t, 16u, 1, )
  TIME(Linear, float, 32f, 1, )
  TIME(Linear, float, 32f, 3, )
}
