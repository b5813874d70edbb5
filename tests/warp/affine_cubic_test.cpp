/*
 * Checks the cubic affine warps against a slow, direct computation and against fixed results. In
 * the broad tests, expectCubic hands expectAffineWarp an init function and a callback that sums
 * sixteen weighted pixels per point with interpolate and weightAt. The other tests call the
 * library themselves, in the order it needs: a spec is initialized first, then passed to the warp
 * with a work buffer. They cover pixels in memory around the source and the last bits of results,
 * which depend on the order of summation.
 */
#include "tests/support/checksum.h"
#include "tests/warp/support.h"

namespace nuqi::test {
namespace {

struct Filter {
  double b, c;
};

// Piecewise cubic in the distance, zero from 2 on. With b = 0 and c = 0.5, the weights at
// distances 0 and 1 are 1 and 0, so a point on a pixel yields that pixel. With b = 1 and c = 0
// they are 2/3 and 1/6, which blurs even there.
double weightAt(const Filter& filter, double distance) {
  const double x = std::abs(distance), b = filter.b, c = filter.c;
  if (x < 1) {
    return ((12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + (6 - 2 * b)) / 6;
  }
  if (x >= 2) return 0;
  return ((-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x + (-12 * b - 48 * c) * x +
          (8 * b + 24 * c)) /
         6;
}

// The exact value. Floating-point sums may differ from it in their last bits.
template <typename T>
double interpolate(const Filter& filter, const WarpPoint<T>& point) {
  // Rounds down left of and above the source, too, where a plain cast would turn -0.25 into 0
  // instead of -1. For x = -0.25, the columns are -2 to 1.
  const int px = static_cast<int>(std::floor(point.x)), py = static_cast<int>(std::floor(point.y));
  double sum = 0;
  for (int y = py - 1; y <= py + 2; ++y) {
    for (int x = px - 1; x <= px + 2; ++x) {
      sum += weightAt(filter, x - point.x) * weightAt(filter, y - point.y) * point.pixel(x, y);
    }
  }
  return sum;
}

template <typename T, int channels, typename Warp>
void expectCubic(NuqDataType type, Warp warp, const Filter& filter) {
  const auto init = [&](const AffineWarp& affine, NuqDataType dataType, int count,
                        NuqBorderType border, void* spec, void* initBuffer) {
    return nuqiWarpAffineCubicInit(
        affine.src, affine.dst, dataType, affine.coeffs, nuqWarpBackward, count, filter.b, filter.c,
        border, warpBorderValue, 0, spec, initBuffer);
  };
  expectAffineWarp<T>(
      type, channels, nuqInterCubic, 2, warp, init,
      [&](const WarpPoint<T>& point) {
        const double exact = interpolate(filter, point);
        // Integer results are rounded: for an exact value of 100.5, both 100 and 101 are 0.5 away
        // and have to be accepted.
        const double tolerance =
            std::is_same_v<T, double>  ? 1e-10
            : std::is_same_v<T, float> ? 2e-3
            : sizeof(T) == 1           ? 0.501
                                       : 0.6;
        // Negative weights overshoot. Halfway between the middle two of the pixels 0, 255, 255 and
        // 0, the sum is 255 * 18 / 16 = 286.875, which a byte can only hold as 255.
        const double limited =
            std::is_floating_point_v<T>
                ? exact
                : std::clamp<double>(
                      exact, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max());
        return std::abs(point.found - limited) <= tolerance ? point.found : static_cast<T>(limited);
      },
      filter.b == 0);
}

template <typename T, int channels, typename Warp>
void expectCatmullRom(NuqDataType type, Warp warp) {
  expectCubic<T, channels>(type, warp, {0, 0.5});
}
template <typename T, int channels, typename Warp>
void expectSpline(NuqDataType type, Warp warp) {
  expectCubic<T, channels>(type, warp, {1, 0});
}

TEST(WarpAffineCubic, InterpolatesBetweenSixteenPixels) {
  FOR_EACH_WARP(nuqiWarpAffineCubic, expectCatmullRom);
}

TEST(WarpAffineCubic, SmoothsWithSplines) {
  FOR_EACH_WARP_LAYOUT(nuqiWarpAffineCubic, expectSpline, 8u, uint8_t);
  FOR_EACH_WARP_LAYOUT(nuqiWarpAffineCubic, expectSpline, 64f, double);
}

// Columns and rows in memory on the right and below belong to the source; those on the left and
// above have no effect. If there are pixels in memory, the value of a constant border is 0,
// whatever the caller passes.
TEST(WarpAffineCubic, ReadsPixelsInMemoryOnSomeSides) {
  constexpr NuqSize src = {12, 9}, larger = {13, 10}, dst = {40, 30};
  const TestImage<float> image({larger.width, larger.height}, 1), tiny({2, 2}, 1);
  // Starts at the same first pixel and uses the same step for both larger sizes, so that the 12 x
  // 9 source has the last column and row of the 13 x 10 one just beyond its edge.
  const auto warp = [&](NuqSize size, NuqBorderType border) {
    const TestImage<float>& from = size.width == 2 ? tiny : image;
    // The flagged warps get 100 and the expected ones 0, so using the caller's value would show.
    const double value = (border & nuqBorderInMemoryAll) != 0 ? 100 : 0;
    const AffineWarp affine = {size, dst, {{0.375, 0.125, -2.5}, {-0.125, 0.375, 1.25}}};
    WarpSpec spec(affine, nuqDataType32f, nuqInterCubic, border, [&](void* data, void* init) {
      return nuqiWarpAffineCubicInit(size, dst, nuqDataType32f, affine.coeffs, nuqWarpBackward, 1,
                                     0, 0.5, border, &value, 0, data, init);
    });
    ExactBuffer buffer(128);
    TestImage<float> result({dst.width, dst.height}, 1);
    EXPECT_EQ(nuqiWarpAffineCubic_32f_C1R(from.pixels(), from.step(), result.pixels(),
                                          result.step(), {0, 0}, dst, spec.data(), buffer.data()),
              nuqOk);
    return result;
  };
  for (NuqBorderType kind : {nuqBorderReplicate, nuqBorderConstant}) {
    const auto expectSame = [&](const TestImage<float>& found, const TestImage<float>& expected) {
      found.forEach([&](int x, int y, int) {
        ASSERT_NEAR(found.at(x, y, 0), expected.at(x, y, 0), 1e-3) << kind << " " << x << " " << y;
      });
    };
    expectSame(
        warp(src, kind | nuqBorderInMemoryRight | nuqBorderInMemoryBottom), warp(larger, kind));
    expectSame(warp(src, kind | nuqBorderInMemoryLeft | nuqBorderInMemoryTop), warp(src, kind));
    expectSame(warp({2, 2}, kind | nuqBorderInMemoryLeft), warp({2, 2}, kind));
  }
}

// From a certain width on, these warps are resizes, whose last bits differ.
TEST(WarpAffineCubic, LastBitsOfNarrowTilesAreUnchanged) {
  constexpr AffineWarp affine = {{60, 60}, {60, 60}, {{0.8, 0, 0.3}, {0, 0.8, 0.3}}};
  WarpSpec spec(
      affine, nuqDataType32f, nuqInterCubic, nuqBorderTransparent, [&](void* data, void* init) {
        return nuqiWarpAffineCubicInit(
            affine.src, affine.dst, nuqDataType32f, affine.coeffs, nuqWarpBackward, 1, 0, 0.5,
            nuqBorderTransparent, nullptr, 0, data, init);
      });
  int32_t bufferSize = 0;
  ASSERT_EQ(nuqiWarpGetBufferSize(spec.data(), affine.dst, &bufferSize), nuqOk);
  ExactBuffer buffer(bufferSize);
  TestImage<float> src({60, 60}, 1), dst({60, 60}, 1);
  fillReproducibly(src);
  // The checksum takes in the columns right of each tile, so these need reproducible values as
  // well.
  fillReproducibly(dst);
  Checksum checksum;
  // In ascending order, each tile covers the one before. In descending order, columns of wider
  // tiles would remain and change the checksum.
  for (int width = 30; width < 40; ++width) {
    EXPECT_EQ(nuqiWarpAffineCubic_32f_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                          {0, 0}, {width, 60}, spec.data(), buffer.data()),
              nuqOk);
    checksum.add(dst);
  }
  EXPECT_EQ(checksum.value(), 1356516596);
}

// Halfway between rows, the weights are -1/16, 9/16, 9/16 and -1/16. Of the four products in a
// column, that of the second pixel is rounded by itself. Otherwise the sums would be 1 - 2^-53.
TEST(WarpAffineCubic, KeepsTheSummationOrderAtTheEdge) {
  constexpr AffineWarp affine = {{6, 6}, {6, 1}, {{1, 0, 0}, {0, 1, 0.5}}};
  std::vector<double> src(6 * 6 * 4), dst(6 * 4), buffer(64);
  // Only row 0 is nonzero, and it also stands in for the missing row above. The exact sum is thus
  // (9/16 - 1/16) * (2 - 2^-52) = 1 - 2^-53. Rounding 9/16 of the value by itself gives 1.125 -
  // 2^-52 first, and the result ends one step lower, at 1 - 2^-52.
  std::fill_n(src.begin(), 6 * 4, 2 - 0x1p-52);
  for (NuqBorderType border : {nuqBorderReplicate, nuqBorderTransparent}) {
    WarpSpec spec(affine, nuqDataType64f, nuqInterCubic, border, [&](void* data, void* init) {
      return nuqiWarpAffineCubicInit(affine.src, affine.dst, nuqDataType64f, affine.coeffs,
                                     nuqWarpBackward, 4, 0, 0.5, border, nullptr, 0, data, init);
    });
    EXPECT_EQ(nuqiWarpAffineCubic_64f_C4R(src.data(), 6 * 4 * 8, dst.data(), 6 * 4 * 8, {0, 0},
                                          affine.dst, spec.data(), buffer.data()),
              nuqOk);
    EXPECT_EQ(dst, std::vector<double>(6 * 4, 1 - 0x1p-52)) << border;
  }
}

}  // namespace
}  // namespace nuqi::test
