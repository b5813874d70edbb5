#include <nuqi/lut_palette.h>

#include <vector>

#include "bench/support/bench.h"

#define TIME(name, T, Entry, channels, entryElements, bits, ...)                             \
  {                                                                                          \
    const auto src = bench.image<T>(channels);                                               \
    const auto dst = bench.image<Entry>(channels * entryElements);                           \
    const auto table = bench.image<Entry>(1, {entryElements << bits, 1});                    \
    const Entry* const tables[] = {table.pixels, table.pixels, table.pixels};                \
    bench.time("nuqiLUTPalette_" #name "R", [&] {                                            \
      nuqiLUTPalette_##name##R(                                                              \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, tables __VA_ARGS__, bits); \
    });                                                                                      \
  }

BENCH(lutPalette) {
  TIME(8u_C1, uint8_t, uint8_t, 1, 1, 8, [0]);
  TIME(8u24u_C1, uint8_t, uint8_t, 1, 3, 8, [0]);
  TIME(8u32u_C1, uint8_t, uint32_t, 1, 1, 8, [0]);
  TIME(8u_C3, uint8_t, uint8_t, 3, 1, 8);
  TIME(8u_AC4, uint8_t, uint8_t, 4, 1, 8);
  TIME(16u_C1, uint16_t, uint16_t, 1, 1, 12, [0]);
  TIME(16u_C3, uint16_t, uint16_t, 3, 1, 12);
}
