/*
 * Times the Laplace, high-pass and sharpening border filters for several types, layouts and masks.
 * Each case sizes its work buffer with the query that belongs to the same filter, then times the
 * filter with replicated borders.
 */
#include <nuqi/laplace.h>

#include <vector>

#include "bench/support/bench.h"

// The name is pasted into both the size query and the filter, which keeps the two in step. The
// query takes a source and a result type, and gets the same one twice because these filters keep
// the type. The variadic part is the border value: 0 for C1, a pointer for layouts with more
// channels.
#define TIME(name, type, T, layout, mask, ...)                                              \
  {                                                                                         \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout);                        \
    int32_t size = 0;                                                                       \
    nuqiFilter##name##BorderGetBufferSize(                                                  \
        bench.size, mask, nuqDataType##type, nuqDataType##type, layout, &size);             \
    std::vector<uint8_t> buffer(size);                                                      \
    bench.time("nuqiFilter" #name "Border_" #type "_" #layout "R, " #mask, [&] {            \
      nuqiFilter##name##Border_##type##_##layout##R(                                        \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, mask, nuqBorderReplicate, \
          __VA_ARGS__, buffer.data());                                                      \
    });                                                                                     \
  }

BENCH(laplace) {
  TIME(Laplace, 8u, uint8_t, C1, nuqMask3x3, 0);
  TIME(Laplace, 8u, uint8_t, C1, nuqMask5x5, 0);
  TIME(Hipass, 8u, uint8_t, C1, nuqMask5x5, 0);
  TIME(Sharpen, 8u, uint8_t, C1, nuqMask3x3, 0);
  TIME(Sharpen, 8u, uint8_t, AC4, nuqMask3x3, nullptr);
  TIME(Sharpen, 16s, int16_t, C3, nuqMask3x3, nullptr);
  TIME(Laplace, 32f, float, C1, nuqMask3x3, 0);
  TIME(Laplace, 32f, float, C1, nuqMask5x5, 0);
  TIME(Hipass, 32f, float, C4, nuqMask5x5, nullptr);
}
