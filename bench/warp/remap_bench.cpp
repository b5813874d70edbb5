/*
 * Times image remapping in eight combinations of pixel type and channel count, each with five
 * interpolations. Every measurement gets its own source, destination and pair of coordinate maps,
 * all built before the timed lambda so that their cost isn't counted. The macros use a variable
 * named `bench`, so they work only where one is in scope.
 */
#include <nuqi/remap.h>

#include <cmath>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

// Maps that rotate the image by ten degrees about its centre.
template <typename Real>
struct RotationMaps {
  BenchImage<Real> x, y;

  explicit RotationMaps(const Bench& bench) : x(bench.image<Real>(1)), y(bench.image<Real>(1)) {
    // The angle is in radians: 0.1745 is about 9.998 degrees.
    const double cosine = std::cos(0.1745), sine = std::sin(0.1745);
    const double middleX = bench.size.width / 2.0, middleY = bench.size.height / 2.0;
    for (int j = 0; j < bench.size.height; ++j) {
      for (int i = 0; i < bench.size.width; ++i) {
        const double fromX = i - middleX, fromY = j - middleY;
        const auto set = [=](const BenchImage<Real>& map, double value) {
          // The step counts bytes, so the row's offset is divided by the element size: with a step
          // of 64, row 2 starts at float 32. Widening j first keeps the product out of 32-bit
          // arithmetic.
          map.pixels[static_cast<size_t>(j) * map.step / sizeof(Real) + i] =
              static_cast<Real>(value);
        };
        set(x, middleX + cosine * fromX - sine * fromY);
        set(y, middleY + sine * fromX + cosine * fromY);
      }
    }
  }
};

}  // namespace
}  // namespace nuqi::bench

// TIME(uint8_t, float, 8u, 3, Linear) calls nuqiRemap_8u_C3R with nuqInterLinear and reports it as
// "nuqiRemap_8u_C3R Linear".
#define TIME(T, Real, code, channels, interpolation)                                          \
  {                                                                                           \
    const auto src = bench.image<T>(channels), dst = bench.image<T>(channels);                \
    const nuqi::bench::RotationMaps<Real> maps(bench);                                        \
    const NuqRect whole = {0, 0, bench.size.width, bench.size.height};                        \
    bench.time("nuqiRemap_" #code "_C" #channels "R " #interpolation, [&] {                   \
      nuqiRemap_##code##_C##channels##R(                                                      \
          src.pixels, bench.size, src.step, whole, maps.x.pixels, maps.x.step, maps.y.pixels, \
          maps.y.step, dst.pixels, dst.step, bench.size, nuqInter##interpolation);            \
    });                                                                                       \
  }
// The maps are of floats except for 64f, which takes doubles.
#define TIME_FORMS(interpolation)              \
  TIME(uint8_t, float, 8u, 1, interpolation)   \
  TIME(uint8_t, float, 8u, 3, interpolation)   \
  TIME(uint8_t, float, 8u, 4, interpolation)   \
  TIME(uint16_t, float, 16u, 1, interpolation) \
  TIME(float, float, 32f, 1, interpolation)    \
  TIME(float, float, 32f, 3, interpolation)    \
  TIME(float, float, 32f, 4, interpolation)    \
  TIME(double, double, 64f, 1, interpolation)

BENCH(remap) {
  TIME_FORMS(Nearest);
  TIME_FORMS(Linear);
  TIME_FORMS(Lagrange);
  TIME_FORMS(Cubic);
  TIME_FORMS(Lanczos);
}
