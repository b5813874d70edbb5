/*
 * Times the bilateral border filter over several radii, channel counts and element types. Each
 * case asks for two sizes, allocates a spec and a work buffer, fills the spec, and then times the
 * filter alone.
 */
#include <nuqi/bilateral.h>

#include <vector>

#include "bench/support/bench.h"

// The size query and the initialiser must get the same image size, radius, type, channels and
// norm, because the first decides how many bytes the second has for the spec. Both vectors live to
// the end of the block, so they outlast the timed calls that use them.
#define TIME(T, code, channels, radius)                                                           \
  {                                                                                               \
    auto src = bench.image<T>(channels), dst = bench.image<T>(channels);                          \
    int32_t specSize = 0, size = 0;                                                               \
    nuqiFilterBilateralBorderGetBufferSize(                                                       \
        nuqBilateralGauss, bench.size, radius, nuqDataType##code, channels, nuqNormL1, &specSize, \
        &size);                                                                                   \
    std::vector<uint8_t> spec(specSize), buffer(size);                                            \
    nuqiFilterBilateralBorderInit(nuqBilateralGauss, bench.size, radius, nuqDataType##code,       \
                                  channels, nuqNormL1, 900, 4, spec.data());                      \
    bench.time("nuqiFilterBilateralBorder_" #code "_C" #channels "R, radius " #radius, [&] {      \
      nuqiFilterBilateralBorder_##code##_C##channels##R(                                          \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, nuqBorderReplicate, nullptr,    \
          spec.data(), buffer.data());                                                            \
    });                                                                                           \
  }

BENCH(bilateral) {
  TIME(uint8_t, 8u, 1, 1);
  TIME(uint8_t, 8u, 1, 2);
  TIME(uint8_t, 8u, 1, 5);
  TIME(uint8_t, 8u, 3, 2);
  TIME(float, 32f, 1, 2);
  TIME(float, 32f, 3, 2);
}
