/*
 * Times bilinear warps: forward and back by coefficients, between two quadrangles, and with
 * coefficients that amount to a rotation. Shapes derives the coefficients and quadrangles from the
 * image size before timing starts. TIME adds images and a buffer for one pixel type, and
 * TIME_FORMS repeats that for five combinations of type and channels.
 */
#include <nuqi/warp_bilinear.h>
#include <nuqi/warp_geometry.h>

#include <string>
#include <vector>

#include "bench/support/bench.h"

namespace nuqi::bench {
namespace {

// The whole image, mapped to a quadrangle that fills most of the destination, or rotated by ten
// degrees.
struct Shapes {
  NuqSize size;
  NuqRect whole;
  NuqQuad quad, rotated;
  NuqBilinearCoeffs forward, backward, affine;

  // whole reads the member size, so size must stay declared ahead of it.
  explicit Shapes(const Bench& bench) : size(bench.size), whole{0, 0, size.width, size.height} {
    // Corners are given as pixel positions, so the last column is width - 1. At 1920 x 1080, the
    // first corner of the quadrangle is (95.95, 21.58).
    const double right = size.width - 1, bottom = size.height - 1;
    const NuqQuad slanted = {
        {0.05 * right, 0.02 * bottom},
        {0.98 * right, 0.06 * bottom},
        {0.93 * right, 0.97 * bottom},
        {0.01 * right, 0.94 * bottom}};
    // Arrays can't be assigned, so the four corners are copied as one run of 8 doubles.
    std::copy_n(&slanted[0][0], 8, &quad[0][0]);
    nuqiGetBilinearTransform(whole, quad, forward);
    std::copy_n(&forward[0][0], 8, &backward[0][0]);  // any transform of this kind will do
    double x = 0, y = 0;
    NuqAffineCoeffs rotation;
    // Gets the shift that keeps the centre of the image in place. A rotation without it would turn
    // about the origin.
    nuqiGetRotateShift(right / 2, bottom / 2, 10, &x, &y);
    nuqiGetRotateTransform(10, x, y, rotation);
    // A bilinear row holds the factors of xy, x, y and 1. With a zero ahead of the three affine
    // factors, it gives the same map as the rotation.
    for (int i = 0; i < 2; ++i) {
      affine[i][0] = 0;
      std::copy_n(rotation[i], 3, affine[i] + 1);
    }
    nuqiGetAffineQuad(whole, rotated, rotation);
  }
};

}  // namespace
}  // namespace nuqi::bench

// As a parameter, coeffs is a pointer into shapes, which therefore has to live until the timing is
// over. With cubic interpolation, only the affine coefficients are timed.
#define TIME(T, code, channels, interpolation)                                                     \
  {                                                                                                \
    const nuqi::bench::Shapes shapes(bench);                                                       \
    const auto src = bench.image<T>(channels), dst = bench.image<T>(channels);                     \
    std::vector<uint8_t> buffer(16 * (bench.size.width + bench.size.height) + 1024);               \
    const auto time = [&](const char* name, auto function, const NuqBilinearCoeffs coeffs) {       \
      bench.time(std::string(name) + "_" #code "_C" #channels "R " #interpolation, [&] {           \
        function(src.pixels, bench.size, src.step, shapes.whole, dst.pixels, dst.step,             \
                 shapes.whole, coeffs, nuqInter##interpolation, buffer.data());                    \
      });                                                                                          \
    };                                                                                             \
    time("nuqiWarpBilinear (affine)", nuqiWarpBilinear_##code##_C##channels##R, shapes.affine);    \
    if (nuqInter##interpolation != nuqInterCubic) {                                                \
      time("nuqiWarpBilinear", nuqiWarpBilinear_##code##_C##channels##R, shapes.forward);          \
      time("nuqiWarpBilinearBack", nuqiWarpBilinearBack_##code##_C##channels##R, shapes.backward); \
      bench.time("nuqiWarpBilinearQuad_" #code "_C" #channels "R " #interpolation, [&] {           \
        nuqiWarpBilinearQuad_##code##_C##channels##R(                                              \
            src.pixels, bench.size, src.step, shapes.whole, shapes.quad, dst.pixels, dst.step,     \
            shapes.whole, shapes.rotated, nuqInter##interpolation, buffer.data());                 \
      });                                                                                          \
    }                                                                                              \
  }
// TIME expands to a block of its own, so these lines need no semicolons.
#define TIME_FORMS(interpolation)       \
  TIME(uint8_t, 8u, 1, interpolation)   \
  TIME(uint8_t, 8u, 3, interpolation)   \
  TIME(uint16_t, 16u, 1, interpolation) \
  TIME(float, 32f, 1, interpolation)    \
  TIME(float, 32f, 4, interpolation)

// Nearest, Linear and Lagrange give 5 * 4 = 20 names each, Cubic gives 5.
BENCH(bilinear) {
  TIME_FORMS(Nearest);
  TIME_FORMS(Linear);
  TIME_FORMS(Lagrange);
  TIME_FORMS(Cubic);
}
