/*
 * Times the general border filter with masks of int16_t, float and double coefficients. Each case
 * asks for the spec and buffer sizes, builds the spec from a mask of ones through buildSpec, and
 * times only the filtering. The macro can call buildSpec before its definition appears, because it
 * is expanded further down in the benchmark body.
 */
#include <nuqi/general_filter.h>

#include <vector>

#include "bench/support/bench.h"

// Masks of integer (16s), float (32f) and double (64f) coefficients.
#define TIME(T, code, channels, C, coefficients, columns, rows)                                    \
  {                                                                                                \
    auto src = bench.image<T>(channels), dst = bench.image<T>(channels);                           \
    const NuqSize mask = {columns, rows};                                                          \
    int32_t specSize = 0, size = 0;                                                                \
    nuqiFilterBorderGetSize(mask, bench.size, nuqDataType##code, nuqDataType##coefficients,        \
                            channels, &specSize, &size);                                           \
    std::vector<uint8_t> memory(specSize), buffer(size);                                           \
    void* const spec = memory.data();                                                              \
    buildSpec(std::vector<C>(columns * rows, 1), mask, nuqDataType##code, channels, spec);         \
    bench.time(                                                                                    \
        "nuqiFilterBorder_" #code "_C" #channels "R, " #columns " x " #rows " " #coefficients,     \
        [&] {                                                                                      \
          nuqiFilterBorder_##code##_C##channels##R(                                                \
              src.pixels, src.step, dst.pixels, dst.step, bench.size, nuqBorderReplicate, nullptr, \
              spec, buffer.data());                                                                \
        });                                                                                        \
  }

namespace {

// Fills the spec memory from a kernel, choosing the initialiser by coefficient size: 2 bytes for
// 16s, 4 for 32f, and otherwise 64f. The choice has to be made with if constexpr, since the
// discarded branches would pass a pointer of the wrong type and fail to compile. The spec must
// already have the size reported for the same mask, data type and channels.
template <typename C>
void buildSpec(const std::vector<C>& kernel, NuqSize mask, NuqDataType dataType, int channels,
               void* spec) {
  const NuqRoundMode mode = nuqRoundNearestEven;
  if constexpr (sizeof(C) == 2) {
    // Only this initialiser takes an extra integer after the mask. It stays 9 for every mask size,
    // so it matches the sum of the ones in a 3 x 3 mask but not the 25 of a 5 x 5 mask.
    nuqiFilterBorderInit_16s(kernel.data(), mask, 9, dataType, channels, mode, spec);
  } else if constexpr (sizeof(C) == 4) {
    nuqiFilterBorderInit_32f(kernel.data(), mask, dataType, channels, mode, spec);
  } else {
    nuqiFilterBorderInit_64f(kernel.data(), mask, dataType, channels, mode, spec);
  }
}

}  // namespace

BENCH(general_filter) {
  TIME(uint8_t, 8u, 1, int16_t, 16s, 3, 3);
  TIME(uint8_t, 8u, 1, int16_t, 16s, 5, 5);
  TIME(uint8_t, 8u, 1, int16_t, 16s, 15, 15);
  TIME(uint8_t, 8u, 1, float, 32f, 3, 3);
  TIME(uint8_t, 8u, 1, float, 32f, 5, 5);
  TIME(uint8_t, 8u, 1, float, 32f, 15, 15);
  TIME(uint8_t, 8u, 3, int16_t, 16s, 3, 3);
  TIME(uint8_t, 8u, 3, float, 32f, 3, 3);
  TIME(int16_t, 16s, 1, int16_t, 16s, 3, 3);
  // The mask is given as columns, then rows, so this is one row of seven coefficients.
  TIME(int16_t, 16s, 1, float, 32f, 7, 1);
  TIME(uint16_t, 16u, 1, float, 32f, 3, 3);
  TIME(float, 32f, 1, float, 32f, 3, 3);
  TIME(float, 32f, 1, float, 32f, 5, 5);
  TIME(float, 32f, 1, float, 32f, 7, 1);
  // The transposed mask has the same seven coefficients as the case above but reads seven
  // different rows for each pixel, which makes the pair a comparison of horizontal and vertical
  // access.
  TIME(float, 32f, 1, float, 32f, 1, 7);
  TIME(float, 32f, 1, float, 32f, 15, 15);
  TIME(float, 32f, 1, float, 32f, 31, 31);
  TIME(float, 32f, 3, float, 32f, 3, 3);
  TIME(float, 32f, 3, float, 32f, 5, 5);
  TIME(float, 32f, 4, float, 32f, 5, 5);
  TIME(double, 64f, 1, double, 64f, 3, 3);
  TIME(double, 64f, 1, double, 64f, 5, 5);
  TIME(double, 64f, 1, double, 64f, 15, 15);
}
