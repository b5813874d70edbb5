#include <nuqi/add_constant.h>
#include <nuqi/logic.h>
#include <nuqi/shift.h>

#include "bench/support/bench.h"

#define TIME(name, T, channels, constant, ...)                           \
  {                                                                      \
    auto src = bench.image<T>(channels), dst = bench.image<T>(channels); \
    const T value[4] = {1, 2, 3, 4};                                     \
    (void)value;                                                         \
    bench.time(#name, [&] {                                              \
      name(src.pixels, src.step, constant, dst.pixels, dst.step,         \
           bench.size __VA_OPT__(, ) __VA_ARGS__);                       \
    });                                                                  \
  }

BENCH(constant) {
  const uint32_t counts[4] = {1, 2, 3, 4};
  TIME(nuqiAddC_8u_C1RSfs, uint8_t, 1, 5, 0);
  TIME(nuqiAddC_8u_C3RSfs, uint8_t, 3, value, 0);
  TIME(nuqiAddC_8u_AC4RSfs, uint8_t, 4, value, 0);
  TIME(nuqiSubC_16s_C1RSfs, int16_t, 1, 5, 2);
  TIME(nuqiSubC_16s_C3RSfs, int16_t, 3, value, 2);
  TIME(nuqiAddC_32f_C1R, float, 1, 5);
  TIME(nuqiAddC_32f_C3R, float, 3, value);
  TIME(nuqiAndC_8u_C1R, uint8_t, 1, 5);
  TIME(nuqiXorC_8u_C3R, uint8_t, 3, value);
  TIME(nuqiLShiftC_8u_C1R, uint8_t, 1, 2);
  TIME(nuqiLShiftC_8u_C3R, uint8_t, 3, counts);
  TIME(nuqiRShiftC_8u_C1R, uint8_t, 1, 2);
  TIME(nuqiRShiftC_8u_C3R, uint8_t, 3, counts);
  TIME(nuqiRShiftC_16s_C1R, int16_t, 1, 2);
  TIME(nuqiRShiftC_16s_C3R, int16_t, 3, counts)

  auto a = bench.image<uint8_t>(1), b = bench.image<uint8_t>(1), dst = bench.image<uint8_t>(1);
  bench.time("nuqiAnd_8u_C1R", [&] {
    nuqiAnd_8u_C1R(a.pixels, a.step, b.pixels, b.step, dst.pixels, dst.step, bench.size);
  });
}
