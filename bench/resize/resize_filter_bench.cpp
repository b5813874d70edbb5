/*
 * Times an 8-bit Lanczos filter resize, once shrinking and once enlarging. The spec is sized, then
 * initialised, then reused by each timed call, which takes no separate work buffer.
 */
#include <nuqi/resize_filter.h>

#include <vector>

#include "bench/support/bench.h"

// The casts drop the fraction, so a width of 25 at 1.5 gives 37. The same two sizes and the same
// filter must reach the size query and the init, or the spec would not have the room the init
// expects.
#define TIME(factor)                                                                    \
  {                                                                                     \
    const NuqSize size = {static_cast<int>(bench.size.width * factor),                  \
                          static_cast<int>(bench.size.height * factor)};                \
    auto src = bench.image<uint8_t>(1), dst = bench.image<uint8_t>(1, size);            \
    int32_t bytes = 0;                                                                  \
    nuqiResizeFilterGetSize_8u_C1R(bench.size, size, nuqResizeFilterLanczos, &bytes);   \
    std::vector<char> spec(bytes);                                                      \
    nuqiResizeFilterInit_8u_C1R(spec.data(), bench.size, size, nuqResizeFilterLanczos); \
    bench.time("nuqiResizeFilter_8u_C1R x " #factor, [&] {                              \
      nuqiResizeFilter_8u_C1R(                                                          \
          src.pixels, src.step, bench.size, dst.pixels, dst.step, size, spec.data());   \
    });                                                                                 \
  }

BENCH(resizeFilter) {
  TIME(0.5);
  TIME(1.5);
}
