/*
 * Times median filters with replicated borders for windows from 3 x 3 to 101 x 101, then the
 * colour median on three-channel pixels. The border cases query and allocate a work buffer first.
 * The colour median takes neither buffer nor border mode, so its source is padded.
 */
#include <nuqi/median.h>

#include <vector>

#include "bench/support/bench.h"

// The border argument has to suit the layout: a plain value for C1, a pointer for C3. The macro
// expands to a complete block, so a semicolon after it is optional.
#define TIME(T, code, layout, side, border)                                               \
  {                                                                                       \
    auto src = bench.image<T>(layout), dst = bench.image<T>(layout);                      \
    int32_t size = 0;                                                                     \
    nuqiFilterMedianBorderGetBufferSize(                                                  \
        bench.size, {side, side}, nuqDataType##code, layout, &size);                      \
    std::vector<uint8_t> buffer(size);                                                    \
    bench.time("nuqiFilterMedianBorder_" #code "_" #layout "R, " #side " x " #side, [&] { \
      nuqiFilterMedianBorder_##code##_##layout##R(                                        \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, {side, side},           \
          nuqBorderReplicate, border, buffer.data());                                     \
    });                                                                                   \
  }

BENCH(median) {
  TIME(uint8_t, 8u, C1, 3, 0);
  TIME(uint8_t, 8u, C1, 5, 0);
  TIME(uint8_t, 8u, C1, 7, 0);
  TIME(uint8_t, 8u, C1, 11, 0);
  TIME(uint8_t, 8u, C1, 101, 0);
  TIME(uint8_t, 8u, C3, 3, nullptr);
  TIME(int16_t, 16s, C1, 3, 0);
  TIME(int16_t, 16s, C1, 7, 0);
  TIME(float, 32f, C1, 3, 0)
  TIME(float, 32f, C1, 7, 0)
  TIME(float, 32f, C1, 31, 0)
  auto src = bench.image<uint8_t>(3, {bench.size.width + 4, bench.size.height + 4});
  auto dst = bench.image<uint8_t>(3);
  // Starts two rows and two pixels inside the padding. The step is in bytes and a pixel has three
  // one-byte channels, so two pixels are 6 bytes.
  const uint8_t* const inside = src.pixels + 2 * src.step + 6;
  bench.time("nuqiFilterMedianColor_8u_C3R, 3 x 3", [&] {
    nuqiFilterMedianColor_8u_C3R(inside, src.step, dst.pixels, dst.step, bench.size, nuqMask3x3);
  });
}
