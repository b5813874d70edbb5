/*
 * Times minimum and maximum functions: over a whole image, with positions, pixel by pixel between
 * two images and per block, and also the median of three planes. The whole-image cases run on
 * images whose values have been pulled inwards, so that a search cannot end early. The others use
 * the images as bench provides them.
 */
#include <nuqi/block_min_max.h>
#include <nuqi/median_of_planes.h>
#include <nuqi/min_max.h>
#include <nuqi/min_max_every.h>
#include <nuqi/min_max_index.h>

#include "bench/support/bench.h"

namespace {

// Images without the extreme values of integer types: functions stop once they have found these.
template <typename T>
nuqi::bench::BenchImage<T> moderateImage(const nuqi::bench::Bench& bench, int channels) {
  // The const covers the image's members and not the pixels they point to, so these can still be
  // changed below.
  const auto image = bench.image<T>(channels);
  // Counts the elements of full rows, padding included, as the step is in bytes. Widening to 64
  // bits first keeps the product from overflowing an int.
  const int64_t count = int64_t{image.step} * bench.size.height / static_cast<int64_t>(sizeof(T));
  // Halving and adding one maps 0 to 1 and 255 to 128 for 8 bits, and -32768 to -16383 and 32767
  // to 16384 for signed 16 bits, so neither extreme remains.
  for (int64_t i = 0; i < count; ++i) image.pixels[i] = static_cast<T>(image.pixels[i] / 2 + 1);
  return image;
}

}  // namespace

// The variadic arguments name the local arrays declared here, so callers must use exactly value,
// largest, x and y. Forms that need fewer leave some unused, and the casts to void silence the
// warnings about that.
#define TIME(function, type, T, layout, ...)                                                \
  {                                                                                         \
    const auto src = moderateImage<T>(bench, layout);                                       \
    T value[4], largest[4];                                                                 \
    int32_t x[4], y[4];                                                                     \
    (void)largest, (void)x, (void)y;                                                        \
    bench.time("nuqi" #function "_" #type "_" #layout "R", [&] {                            \
      nuqi##function##_##type##_##layout##R(src.pixels, src.step, bench.size, __VA_ARGS__); \
    });                                                                                     \
  }
#define TIME_ALL(type, T, layout)               \
  TIME(Min, type, T, layout, value)             \
  TIME(MinMax, type, T, layout, value, largest) \
  TIME(MinIndx, type, T, layout, value, x, y)

// Each line expands to three timings, one each for Min, MinMax and MinIndx.
BENCH(minMax) {
  TIME_ALL(8u, uint8_t, C1);
  TIME_ALL(8u, uint8_t, C3);
  TIME_ALL(8u, uint8_t, AC4);
  TIME_ALL(16s, int16_t, C1);
  TIME_ALL(32f, float, C1);
  TIME_ALL(32f, float, C3);
}
#define TIME_EVERY(type, T)                                                                  \
  {                                                                                          \
    const auto src1 = bench.image<T>(1), src2 = bench.image<T>(1), dst = bench.image<T>(1);  \
    bench.time("nuqiMinEvery_" #type "_C1R", [&] {                                           \
      nuqiMinEvery_##type##_C1R(                                                             \
          src1.pixels, src1.step, src2.pixels, src2.step, dst.pixels, dst.step, bench.size); \
    });                                                                                      \
  }
// The min and max images are as large as the source, although one value per block is fewer: 256 x
// 256 pixels in 16 x 16 blocks need only 16 x 16 values.
#define TIME_BLOCKS(type, T, width, height)                                                  \
  {                                                                                          \
    const auto src = bench.image<T>(1), min = bench.image<T>(1), max = bench.image<T>(1);    \
    bench.time("nuqiBlockMinMax_" #type "_C1R, " #width " x " #height, [&] {                 \
      nuqiBlockMinMax_##type##_C1R(src.pixels, src.step, bench.size, min.pixels, min.step,   \
                                   max.pixels, max.step, {width, height}, nullptr, nullptr); \
    });                                                                                      \
  }

BENCH(minMaxOfPixels) {
  TIME_EVERY(8u, uint8_t);
  TIME_EVERY(32f, float);
  TIME_BLOCKS(8u, uint8_t, 16, 16);
  TIME_BLOCKS(8u, uint8_t, 3, 3);
  // At an image width of 16, this block is wider than the image.
  TIME_BLOCKS(8u, uint8_t, 100, 1000);
  TIME_BLOCKS(32f, float, 16, 16)
  const auto first = bench.image<uint8_t>(1), second = bench.image<uint8_t>(1),
             third = bench.image<uint8_t>(1), dst = bench.image<uint8_t>(1);
  // The call takes one step for all three planes. That of the first serves, since they are
  // allocated with the same type and size.
  const uint8_t* const planes[] = {first.pixels, second.pixels, third.pixels};
  bench.time("nuqiMedian_8u_P3C1R",
             [&] { nuqiMedian_8u_P3C1R(planes, first.step, dst.pixels, dst.step, bench.size); });
}
