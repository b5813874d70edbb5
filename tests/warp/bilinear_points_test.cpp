// Source points, read from a source whose pixels hold their column and row.
#include <nuqi/warp_geometry.h>

#include <cmath>

#include "tests/support/checksum.h"
#include "tests/warp/bilinear_support.h"

namespace nuqi::test {
namespace {

struct Point {
  double x, y;
};

// The point of a quadrangle that corresponds to a position in the unit square.
Point onto(const NuqQuad quad, const Point& at) {
  const auto axis = [&, u = at.x, v = at.y](int i) {
    return (quad[0][i] * (1 - u) + quad[1][i] * u) * (1 - v) +
           (quad[3][i] * (1 - u) + quad[2][i] * u) * v;
  };
  return {axis(0), axis(1)};
}

// The inverse: the position in the unit square that corresponds to a point of a quadrangle.
Point into(const NuqQuad quad, double x, double y) {
  Point at = {0.5, 0.5};
  for (int i = 0; i < 50; ++i) {
    const Point here = onto(quad, at), right = onto(quad, {at.x + 1, at.y}),
                below = onto(quad, {at.x, at.y + 1});
    const Point u = {right.x - here.x, right.y - here.y}, v = {below.x - here.x, below.y - here.y};
    const Point miss = {x - here.x, y - here.y};
    const double determinant = u.x * v.y - u.y * v.x;
    at.x += (miss.x * v.y - miss.y * v.x) / determinant;
    at.y += (u.x * miss.y - u.y * miss.x) / determinant;
  }
  return at;
}

const double noise = 1.4e-14;
const NuqQuad destinations[] = {
    {{5.3, 4.1}, {50.7, 2.2}, {61.4, 48.9}, {9.6, 37.5}},    // no sides are parallel
    {{10, 8}, {40, 8}, {55, 38}, {2, 38}},                   // top and bottom are parallel
    {{5, 12}, {45, 2}, {45, 50}, {5, 30}},                   // left and right are parallel
    {{4, 10}, {40, 3}, {58, 31}, {22, 38}},                  // a parallelogram
    {{10.5, 7}, {50.25, 7}, {50.25, 44}, {10.5, 44}},        // a rectangle
    {{10, 44}, {10, 7}, {50, 7}, {50, 44}},                  // a rectangle, rotated by 90 degrees
    {{10, 44 - noise}, {10 + noise, 7}, {50, 7}, {50, 44}},  // by almost 90 degrees
    {{50, 7}, {10, 7}, {10, 44}, {50, 44}},                  // mirrored
    {{5.3, 37}, {61, 48.5}, {50, 3}, {9, 4}},
    {{-30, -20}, {90, -4}, {70, 80}, {-10, 60}},     // reaches beyond the image
    {{20, 20}, {40, 20 + 1e-7}, {40, 40}, {20, 40}}  // almost a rectangle
};

// The source region with its vertices in two orders, a quadrangle that isn't a rectangle, and two
// that reach beyond the region.
const NuqQuad sources[] = {
    {{3, 2}, {28, 2}, {28, 19}, {3, 19}},
    {{28, 2}, {28, 19}, {3, 19}, {3, 2}},
    {{6.5, 3}, {25, 5.5}, {27, 18}, {4, 14}},
    {{-5, 3}, {25, -4}, {40, 18}, {4, 30}},
    {{-5.3, 2.1}, {25.4, 2.1}, {25.4, 30}, {-5.3, 30}}};

TEST(WarpBilinear, MapsVerticesToVertices) {
  const Form<float> form = forms<float>()[1];
  TestImage<float> src({32, 24}, 3);
  src.forEach([&](int x, int y, int c) { src.set(x, y, c, static_cast<float>(c == 0 ? x : y)); });
  const NuqRect srcRoi = {3, 2, 26, 18}, dstRoi = {2, 1, 60, 50};
  const auto expectPoints = [&](const TestImage<float>& dst, const TestImage<float>& before,
                                const NuqQuad from, const NuqQuad to) {
    int drawn = 0;
    for (int y = 0; y < dst.height(); ++y) {
      for (int x = 0; x < dst.width(); ++x) {
        const Point at = into(to, x, y), point = onto(from, at);
        const auto depth = [](double value, double first, double last) {
          return std::min(value - first, last - value);
        };
        const double inside =
            std::min({depth(at.x, 0, 1), depth(at.y, 0, 1), depth(point.x, 3, 28),
                      depth(point.y, 2, 19), depth(x, 2, 61) + 1, depth(y, 1, 50) + 1});
        if (std::abs(inside) < 1e-4) continue;  // depends on rounding errors
        const double expected[] = {
            inside > 0 ? point.x : before.at(x, y, 0), inside > 0 ? point.y : before.at(x, y, 1)};
        ASSERT_NEAR(dst.at(x, y, 0), expected[0], 1e-3) << x << ", " << y;
        ASSERT_NEAR(dst.at(x, y, 1), expected[1], 1e-3) << x << ", " << y;
        drawn += inside > 0;
      }
    }
    EXPECT_GT(drawn, 100);
  };

  int i = 0;
  for (const NuqQuad& to : destinations) {
    for (const NuqQuad& from : sources) {
      SCOPED_TRACE(::testing::Message() << "destination " << i << ", source " << &from - sources);
      TestImage<float> dst({64, 56}, 3);
      const TestImage<float> before = dst;
      EXPECT_EQ(warpQuad(form, src, srcRoi, from, dst, dstRoi, to, nuqInterLinear), nuqOk);
      expectPoints(dst, before, from, to);
    }
    SCOPED_TRACE(::testing::Message() << "destination " << i++ << ", forward");
    TestImage<float> dst({64, 56}, 3);
    const TestImage<float> before = dst;
    NuqBilinearCoeffs coeffs;
    ASSERT_EQ(nuqiGetBilinearTransform(srcRoi, to, coeffs), nuqOk);
    EXPECT_EQ(warp(form, nuqWarpForward, src, srcRoi, dst, dstRoi, coeffs, nuqInterLinear), nuqOk);
    expectPoints(dst, before, sources[0], to);
  }
}

// The summation order of pixels and coordinates decides the last bits, and which of two pixels is
// the nearest.
TEST(WarpBilinear, LastBitsAreUnchanged) {
  const NuqRect srcRoi = {3, 2, 26, 18}, dstRoi = {2, 1, 60, 50};
  const NuqBilinearCoeffs rotated = {{0, 0.7, 0.3, -1.3}, {0, -0.2, 0.6, 4.1}},
                          bent = {{0.002, 0.5, 0.1, -1.3}, {-0.003, 0.1, 0.4, 1.1}},
                          enlarged = {{0, 1.7, 0.3, -1.3}, {0, -0.2, 1.9, 4.1}};
  const auto checksum = [&]<typename T>(const std::vector<Form<T>>& all) {
    Checksum sum;
    for (const Form<T>& form : all) {
      TestImage<T> src({32, 24}, form.channels), dst({64, 56}, form.channels);
      fillReproducibly(src);
      fillReproducibly(dst);
      for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
        for (const NuqQuad& to : destinations) {
          for (const NuqQuad& from : sources) {
            EXPECT_EQ(warpQuad(form, src, srcRoi, from, dst, dstRoi, to, interpolation), nuqOk);
            sum.add(dst);
          }
        }
        EXPECT_EQ(
            warp(form, nuqWarpBackward, src, srcRoi, dst, dstRoi, rotated, interpolation), nuqOk);
        sum.add(dst);
        EXPECT_EQ(
            warp(form, nuqWarpBackward, src, srcRoi, dst, dstRoi, bent, interpolation), nuqOk);
        sum.add(dst);
      }
      EXPECT_EQ(
          warp(form, nuqWarpForward, src, {0, 0, 32, 24}, dst, dstRoi, enlarged, nuqInterCubic),
          nuqOk);
      sum.add(dst);
    }
    return sum.value();
  };
  EXPECT_EQ(checksum(forms<uint8_t>()), 63941907);
  EXPECT_EQ(checksum(forms<uint16_t>()), 3368372052);
  EXPECT_EQ(checksum(forms<float>()), 2560620696);
}

// From 2^24 on, floats don't represent odd integers. The rows of these sources overlap, and get
// brighter towards the end.
TEST(WarpBilinear, FindsRowsOfVeryTallImages) {
  for (int height = (1 << 24) - 1; height < (1 << 24) + 8; ++height) {
    std::vector<uint8_t> src(height + 3);
    const auto brightness = [&](double row) { return 8 * (row - (height - 20)); };
    for (int i = height - 20; i < height + 3; ++i) src[i] = static_cast<uint8_t>(brightness(i));
    std::vector<uint8_t> buffer(4096);
    // The last rows, half a pixel apart: with an affine map, a slightly bilinear one, and an affine
    // map from source to destination.
    const double last = height - 1;
    const NuqBilinearCoeffs straight = {{0, 1, 0, 0}, {0, 0, 0.5, last - 3.5}},
                            bent = {{0, 1, 0, 0}, {-1e-9, 0, 0.5, last - 3.5}},
                            toDestination = {{0, 1, 0, 0}, {0, 0, 2, 7 - 2 * last}};
    const auto expectFound =
        [&](auto warp, const NuqBilinearCoeffs& coeffs, NuqInterpolation interpolation) {
          std::vector<uint8_t> dst(4 * 8);
          EXPECT_EQ(warp(src.data(), {4, height}, 1, {0, 0, 4, height}, dst.data(), 4, {0, 0, 4, 8},
                         coeffs, interpolation, buffer.data()),
                    nuqOk);
          // Just below 2^24, floats have no fractional bits, so results can be half a pixel off.
          for (int i = 0; i < 4 * 8; ++i) {
            EXPECT_NEAR(dst[i], brightness(i % 4 + last - 3.5 + 0.5 * (i / 4)), 4)
                << height << ", " << interpolation << ", pixel " << i;
          }
        };
    for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
      expectFound(nuqiWarpBilinearBack_8u_C1R, straight, interpolation);
      expectFound(nuqiWarpBilinearBack_8u_C1R, bent, interpolation);
    }
    expectFound(nuqiWarpBilinear_8u_C1R, toDestination, nuqInterCubic);
  }
}

}  // namespace
}  // namespace nuqi::test
