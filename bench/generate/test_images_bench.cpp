/*
 * Times the functions that draw test images, which need no source. Each type and layout gives four
 * timings: one Jaehne image and a ramp for each of three axis settings.
 */
#include <nuqi/test_images.h>

#include "bench/support/bench.h"

// The axis value itself indexes the label array, so the labels must stay in the order of the enum,
// with horizontal at 0, vertical at 1 and both at 2. The explicit std::string is needed because a
// literal and a const char* cannot be joined with +.
#define TIME_IMAGES(T, type, layout)                                                             \
  {                                                                                              \
    auto dst = bench.image<T>(layout);                                                           \
    bench.time("nuqiImageJaehne_" #type "_" #layout "R",                                         \
               [&] { nuqiImageJaehne_##type##_##layout##R(dst.pixels, dst.step, bench.size); }); \
    const char* const axes[] = {"along rows", "down", "both"};                                   \
    for (NuqAxis axis : {nuqAxisHorizontal, nuqAxisVertical, nuqAxisBoth}) {                     \
      bench.time(std::string("nuqiImageRamp_" #type "_" #layout "R ") + axes[axis], [&] {        \
        nuqiImageRamp_##type##_##layout##R(dst.pixels, dst.step, bench.size, 0, 0.1f, axis);     \
      });                                                                                        \
    }                                                                                            \
  }

BENCH(testImages) {
  TIME_IMAGES(uint8_t, 8u, C1);
  TIME_IMAGES(uint8_t, 8u, C3);
  TIME_IMAGES(uint8_t, 8u, AC4);
  TIME_IMAGES(float, 32f, C1);
  TIME_IMAGES(uint16_t, 16u, AC4);
}
