/*
 * Times the LBP functions for 3 x 3 and 5 x 5 neighbourhoods on one-channel images, with source
 * and result element types chosen separately.
 */
#include <nuqi/lbp.h>

#include "bench/support/bench.h"

// The name is pasted into the function name, so T and Code have to agree with its suffix:
// 5x5_8u16u needs uint8_t pixels and uint16_t results.
#define TIME(name, T, Code)                                                               \
  {                                                                                       \
    const auto src = bench.image<T>(1);                                                   \
    const auto dst = bench.image<Code>(1);                                                \
    bench.time("nuqiLBPImageMode" #name "_C1R", [&] {                                     \
      nuqiLBPImageMode##name##_C1R(                                                       \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, 1, nuqBorderReplicate); \
    });                                                                                   \
  }

BENCH(lbp) {
  TIME(3x3_8u, uint8_t, uint8_t);
  TIME(3x3_32f8u, float, uint8_t);
  TIME(5x5_8u, uint8_t, uint8_t);
  TIME(5x5_8u16u, uint8_t, uint16_t);
  TIME(5x5_32f16u, float, uint16_t);
}
