/*
 * Times palette lookups, where a pixel of a given number of bits selects an entry directly. The
 * table is a one-row image with one entry for each possible index.
 */
#include <nuqi/lut_palette.h>

#include <vector>

#include "bench/support/bench.h"

// An entry may have several elements, which multiplies both the table length and the result
// channels: 8u24u has 3 << 8 = 768 table elements and C1 * 3 channels. The variadic part follows
// tables directly, so [0] passes one table pointer, as the C1 functions take, and leaving it out
// passes the whole array.
#define TIME(types, T, Entry, layout, entryElements, bits, ...)                              \
  {                                                                                          \
    const auto src = bench.image<T>(layout);                                                 \
    const auto dst = bench.image<Entry>(layout * entryElements);                             \
    const auto table = bench.image<Entry>(1, {entryElements << bits, 1});                    \
    const Entry* const tables[] = {table.pixels, table.pixels, table.pixels};                \
    bench.time("nuqiLUTPalette_" #types "_" #layout "R", [&] {                               \
      nuqiLUTPalette_##types##_##layout##R(                                                  \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, tables __VA_ARGS__, bits); \
    });                                                                                      \
  }

BENCH(lutPalette) {
  TIME(8u, uint8_t, uint8_t, C1, 1, 8, [0]);
  TIME(8u24u, uint8_t, uint8_t, C1, 3, 8, [0]);
  TIME(8u32u, uint8_t, uint32_t, C1, 1, 8, [0]);
  TIME(8u, uint8_t, uint8_t, C3, 1, 8);
  TIME(8u, uint8_t, uint8_t, AC4, 1, 8);
  // Only 12 bits index the table here, so it has 4096 entries although the pixels are 16 bits
  // wide.
  TIME(16u, uint16_t, uint16_t, C1, 1, 12, [0]);
  TIME(16u, uint16_t, uint16_t, C3, 1, 12);
}
