/*
 * Times table lookups with nearest, linear and cubic interpolation, and also the building of their
 * specs. Each case makes a table of levels and values, asks for the spec size and builds the spec
 * once untimed, so that the lookup has a valid one. It then times the lookup and finally the
 * initialiser, which rewrites the same spec. One table is shared by all channels: four pointers
 * and four counts refer to the same data, enough for any layout used here.
 */
#include <nuqi/lut.h>

#include <vector>

#include "bench/support/bench.h"

// Levels are evenly spaced from `first` to `last`.
#define TIME(code, T, Level, layout, interpolation, count, first, last)                          \
  {                                                                                              \
    std::vector<Level> levels, values;                                                           \
    for (int i = 0; i < count; ++i) {                                                            \
      levels.push_back(static_cast<Level>(first + (last - first) * i / (count - 1.0)));          \
      values.push_back(static_cast<Level>(i * 37 % 100));                                        \
    }                                                                                            \
    const std::vector<const Level*> level(4, levels.data()), value(4, values.data());            \
    const int32_t counts[] = {count, count, count, count};                                       \
    int32_t size = 0;                                                                            \
    nuqiLUT_GetSize(                                                                             \
        interpolation, nuqDataType##code, nuqChannelLayout##layout, bench.size, counts, &size);  \
    std::vector<char> spec(size);                                                                \
    const auto init = [&] {                                                                      \
      nuqiLUT_Init_##code(interpolation, nuqChannelLayout##layout, bench.size, value.data(),     \
                          level.data(), counts, spec.data());                                    \
    };                                                                                           \
    init();                                                                                      \
    const auto src = bench.image<T>(layout), dst = bench.image<T>(layout);                       \
    bench.time("nuqiLUT_" #code "_" #layout "R, " #count " levels, " #interpolation, [&] {       \
      nuqiLUT_##code##_##layout##R(                                                              \
          src.pixels, src.step, dst.pixels, dst.step, bench.size, spec.data());                  \
    });                                                                                          \
    bench.time("nuqiLUT_Init_" #code ", " #layout ", " #count " levels, " #interpolation, init); \
  }

BENCH(lut) {
  // Dividing by 8.0 gives levels of 0, 31.875, 63.75 and so on up to 255, which the cast to
  // int32_t cuts to 0, 31, 63. The values are i * 37 % 100, so they run 0, 37, 74, 11, 48 and rise
  // and fall instead of growing steadily.
  TIME(8u, uint8_t, int32_t, C1, nuqInterCubic, 9, 0, 255);
  TIME(8u, uint8_t, int32_t, C3, nuqInterLinear, 9, 0, 255);
  TIME(16u, uint16_t, int32_t, C1, nuqInterLinear, 9, 0, 65535);
  // The levels cover the whole int16_t range. The span of 65535 is computed as int, so it does not
  // overflow, and the second level is -32768 + 8191.875, cut towards zero to -24576.
  TIME(16s, int16_t, int32_t, C3, nuqInterNearest, 9, -32768, 32767);
  TIME(32f, float, float, C1, nuqInterNearest, 9, 1.0f, 2.0f);
  TIME(32f, float, float, C1, nuqInterLinear, 9, 1.0f, 2.0f);
  TIME(32f, float, float, C1, nuqInterCubic, 257, 1.0f, 2.0f);
  // With 1025 levels the spacing is 1/1024, against 1/8 in the nine-level linear case, so the pair
  // shows what a longer table costs.
  TIME(32f, float, float, C1, nuqInterLinear, 1025, 1.0f, 2.0f);
  TIME(32f, float, float, C3, nuqInterLinear, 9, 1.0f, 2.0f);
}
