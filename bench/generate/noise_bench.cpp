/*
 * Times adding Gaussian and uniform noise to an image in place, for several types and layouts.
 */
#include <nuqi/noise.h>

#include "bench/support/bench.h"

// Both timings work on the same image and seed. The functions read and write that image, so the
// uniform case starts from whatever the Gaussian case left, and pixel values depend on the order
// of the two. The seed is passed by address and must outlive both timings, so it is declared
// outside the lambdas.
#define TIME_NOISE(T, type, layout)                                                                \
  {                                                                                                \
    auto image = bench.image<T>(layout);                                                           \
    uint32_t seed = 1;                                                                             \
    bench.time("nuqiAddRandGauss_" #type "_" #layout "IR", [&] {                                   \
      nuqiAddRandGauss_##type##_##layout##IR(image.pixels, image.step, bench.size, 0, 5, &seed);   \
    });                                                                                            \
    bench.time("nuqiAddRandUniform_" #type "_" #layout "IR", [&] {                                 \
      nuqiAddRandUniform_##type##_##layout##IR(image.pixels, image.step, bench.size, 0, 5, &seed); \
    });                                                                                            \
  }

BENCH(noise) {
  TIME_NOISE(uint8_t, 8u, C1);
  TIME_NOISE(uint8_t, 8u, AC4);
  TIME_NOISE(int16_t, 16s, C1);
  TIME_NOISE(float, 32f, C1);
}
