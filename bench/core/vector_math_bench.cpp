// Compares each vector math function with calls of the C library's function for every element.
#include <algorithm>
#include <cmath>

#include "bench/support/bench.h"
#include "core/vector_math/vector_math.h"

using namespace nuqi;

// Treats the image as one flat array, including any padding at the ends of rows. The step is in
// bytes, so a float image with a step of 7680 and 1080 rows gives 1920 * 1080 = 2073600 elements.
// The cast keeps the arithmetic signed, since sizeof is unsigned. The library function is written
// into the loop by name, so it is not called through a pointer.
#define TIME(T, name, entry, libraryFunction)                                         \
  {                                                                                   \
    auto src = bench.image<T>(1), dst = bench.image<T>(1);                            \
    const int count = src.step / static_cast<int>(sizeof(T)) * bench.size.height;     \
    bench.time(name, [&] { entry(src.pixels, dst.pixels, count); });                  \
    bench.time(name ", C library", [&] {                                              \
      for (int i = 0; i < count; ++i) dst.pixels[i] = libraryFunction(src.pixels[i]); \
    });                                                                               \
  }

BENCH(vectorMath) {
  TIME(float, "sine 32f", ownVmSinEntry_32f, sinf);
  TIME(float, "accurate sine 32f", ownVmSinAccurateEntry_32f, sinf);
  TIME(float, "accurate cosine 32f", ownVmCosAccurateEntry_32f, cosf);
  TIME(float, "exponential 32f", ownVmExpEntry_32f, expf);
  TIME(float, "logarithm 32f", ownVmLnEntry_32f, logf);
  TIME(double, "cosine 64f", ownVmCosEntry_64f, cos)

  auto y = bench.image<float>(1), x = bench.image<float>(1), first = bench.image<float>(1),
       second = bench.image<float>(1);
  // The same count as in the macro, with 4 as the size of a float. The four images have the same
  // type and size, so it applies to each.
  const int count = y.step / 4 * bench.size.height;
  bench.time(
      "arctangent 32f", [&] { ownVmAtan2Entry_32f(y.pixels, x.pixels, first.pixels, count); });
  bench.time("arctangent 32f, C library", [&] {
    for (int i = 0; i < count; ++i) first.pixels[i] = atan2f(y.pixels[i], x.pixels[i]);
  });
  auto flat = bench.image<float>(1);
  // Fills the padding too, since the timed call reads count elements.
  std::fill_n(flat.pixels, count, 0.0f);
  bench.time("arctangent 32f, of zeros",
             [&] { ownVmAtan2Entry_32f(flat.pixels, flat.pixels, first.pixels, count); });
  bench.time("sine and cosine 32f",
             [&] { ownVmSinCosEntry_32f(x.pixels, first.pixels, second.pixels, count); });
  // The library needs two calls per element where the function above fills both arrays in one.
  bench.time("sine and cosine 32f, C library", [&] {
    for (int i = 0; i < count; ++i) {
      first.pixels[i] = sinf(x.pixels[i]);
      second.pixels[i] = cosf(x.pixels[i]);
    }
  });
}
