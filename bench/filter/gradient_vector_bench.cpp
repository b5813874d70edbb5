/*
 * Times Sobel filters that write one result image, then gradient functions that can write several.
 * All cases share one work buffer. The gradient functions take four result images in a row, and a
 * case leaves out those it does not want by passing nullptr with a step of 0.
 */
#include <nuqi/gradient_vector.h>

#include <vector>

#include "bench/support/bench.h"

// Uses a variable called buffer that the macro does not declare, so it only compiles where the
// caller has one in scope.
#define TIME(code, T, D, norm)                                                              \
  {                                                                                         \
    auto src = bench.image<T>(1);                                                           \
    auto dst = bench.image<D>(1);                                                           \
    bench.time("nuqiFilterSobel_" #code "_C1R, " #norm, [&] {                               \
      nuqiFilterSobel_##code##_C1R(src.pixels, src.step, dst.pixels, dst.step, bench.size,  \
                                   nuqMask3x3, norm, nuqBorderReplicate, 0, buffer.data()); \
    });                                                                                     \
  }

BENCH(gradient_vector) {
  // Has to come before the first TIME, which refers to it by name. The size depends on the width
  // alone: 16 pixels give 100 * 32 = 3200 bytes.
  std::vector<uint8_t> buffer(100 * (bench.size.width + 16));
  TIME(8u16s, uint8_t, int16_t, nuqNormL1);
  TIME(8u16s, uint8_t, int16_t, nuqNormL2);
  TIME(32f, float, float, nuqNormL2)

  auto src = bench.image<uint8_t>(1), colours = bench.image<uint8_t>(3);
  auto gx = bench.image<int16_t>(1), gy = bench.image<int16_t>(1);
  auto angle = bench.image<float>(1);
  // The three-channel function takes its border value as an array with one element for each
  // channel, where the one-channel calls pass a plain 0.
  const uint8_t value[3] = {};
  bench.time("nuqiGradientVectorSobel_8u16s_C1R, gx and gy, 5 x 5", [&] {
    nuqiGradientVectorSobel_8u16s_C1R(
        src.pixels, src.step, gx.pixels, gx.step, gy.pixels, gy.step, nullptr, 0, nullptr, 0,
        bench.size, nuqMask5x5, nuqNormL2, nuqBorderReplicate, 0, buffer.data());
  });
  bench.time("nuqiGradientVectorPrewitt_8u16s_C3C1R, gx and gy", [&] {
    nuqiGradientVectorPrewitt_8u16s_C3C1R(
        colours.pixels, colours.step, gx.pixels, gx.step, gy.pixels, gy.step, nullptr, 0, nullptr,
        0, bench.size, nuqMask3x3, nuqNormL2, nuqBorderReplicate, value, buffer.data());
  });
  // Asks for the angles only: the first three results are nullptr, and the fourth is a float image
  // although the gradients are int16_t.
  bench.time("nuqiGradientVectorScharr_8u16s_C1R, angles", [&] {
    nuqiGradientVectorScharr_8u16s_C1R(
        src.pixels, src.step, nullptr, 0, nullptr, 0, nullptr, 0, angle.pixels, angle.step,
        bench.size, nuqMask3x3, nuqNormL2, nuqBorderReplicate, 0, buffer.data());
  });
}
