/*
 * Times histograms over evenly spaced levels. For each case the spec and buffer are sized and the
 * spec is initialised before the timing, so the measured call only counts pixels. A count of
 * levels bounds one bin fewer, so the bins vector, sized by levels, has an element to spare.
 */
#include <nuqi/histogram.h>

#include <vector>

#include "bench/support/bench.h"

// Levels are evenly spaced between two ends.
#define TIME(code, T, channels, count, first, last, ...)                                      \
  {                                                                                           \
    const float lower[] = {first, first, first}, upper[] = {last, last, last};                \
    const int32_t counts[] = {count, count, count};                                           \
    int32_t specSize = 0, bufferSize = 0;                                                     \
    nuqiHistogramGetBufferSize(                                                               \
        nuqDataType##code, bench.size, counts, channels, 1, &specSize, &bufferSize);          \
    std::vector<char> spec(specSize), buffer(bufferSize + 1);                                 \
    nuqiHistogramUniformInit(nuqDataType##code, lower, upper, counts, channels, spec.data()); \
    std::vector<uint32_t> bins(count);                                                        \
    uint32_t* const hist[] = {bins.data(), bins.data(), bins.data()};                         \
    const auto src = bench.image<T>(channels);                                                \
    bench.time("nuqiHistogram_" #code "_C" #channels "R, " #count " levels", [&] {            \
      nuqiHistogram_##code##_C##channels##R(                                                  \
          src.pixels, src.step, bench.size, hist __VA_ARGS__, spec.data(), buffer.data());    \
    });                                                                                       \
  }

BENCH(histogram) {
  // The trailing [0] lands behind hist and turns it into hist[0], the single pointer that
  // one-channel forms take. The levels are one apart, giving 256 bins of one value.
  TIME(8u, uint8_t, 1, 257, 0, 256, [0]);
  // Without the suffix the whole array is passed, and its three pointers share one vector.
  TIME(8u, uint8_t, 3, 257, 0, 256);
  TIME(16u, uint16_t, 1, 257, 0, 65536, [0]);
  // Here 65536 bins hold one value each, against 65536 / 256 = 256 values per bin in the case
  // above.
  TIME(16u, uint16_t, 1, 65537, 0, 65536, [0]);
  TIME(16s, int16_t, 3, 257, -32768, 32768);
  TIME(32f, float, 1, 257, 1, 2, [0]);
  // Nine levels from 1 to 2 make eight bins, each 0.125 wide.
  TIME(32f, float, 1, 9, 1, 2, [0]);
}
