#include "tests/warp/support.h"

namespace nuqi::test {
namespace {

template <typename T, int channels, typename Warp>
void expectNearest(NuqDataType type, Warp warp) {
  const auto init = [](const AffineWarp& affine, NuqDataType dataType, int count,
                       NuqBorderType border, void* spec, void*) {
    return nuqiWarpAffineNearestInit(affine.src, affine.dst, dataType, affine.coeffs,
                                     nuqWarpBackward, count, border, warpBorderValue, 0, spec);
  };
  expectAffineWarp<T>(
      type, channels, nuqInterNearest, 0.5, warp, init, [](const WarpPoint<T>& point) {
        const auto nearest = [](double at, int last) {
          return static_cast<int>(std::clamp(std::floor(at + 0.5), 0.0, double(last)));
        };
        return point.pixel(nearest(point.x, point.last.width), nearest(point.y, point.last.height));
      });
}

TEST(WarpAffineNearest, TakesTheNearestPixel) {
  FOR_EACH_WARP(nuqiWarpAffineNearest, expectNearest);
}

// Column 4 shows the source's first pixel, and column 42 its last one.
TEST(WarpAffineNearest, DrawsPixelsThatOnlyRoundingLeavesOutside) {
  const auto expectDrawn = []<typename T>(T, NuqDataType type, NuqInterpolation interpolation,
                                          auto init, auto warp) {
    const auto drawn = [&](double first) {
      const AffineWarp affine = {{20, 4}, {50, 2}, {{0.5, 0, first}, {0, 0.75, 0.25}}};
      WarpSpec spec(affine, type, interpolation, nuqBorderTransparent, [&](void* data, void*) {
        return init(affine.src, affine.dst, type, affine.coeffs, nuqWarpBackward, 1,
                    nuqBorderTransparent, nullptr, 0, data);
      });
      const std::vector<T> src(80, 1);
      std::vector<T> dst(50);
      std::vector<uint8_t> buffer(4096);
      warp(src.data(), 20 * sizeof(T), dst.data(), 50 * sizeof(T), {0, 0}, {50, 1}, spec.data(),
           buffer.data());
      const auto begin = std::find(dst.begin(), dst.end(), 1);
      return std::pair(begin - dst.begin(), std::count(begin, dst.end(), 1));
    };
    EXPECT_EQ(drawn(-2), std::pair(4L, 39L));
    EXPECT_EQ(drawn(-2 - 2e-14), std::pair(4L, 39L));
    EXPECT_EQ(drawn(-2 - 1e-11), std::pair(5L, 38L));
    EXPECT_EQ(drawn(-2 + 2e-14), std::pair(4L, 39L));
    EXPECT_EQ(drawn(-2 + 1e-11), std::pair(4L, 38L));
  };
  expectDrawn(uint8_t{}, nuqDataType8u, nuqInterNearest, nuqiWarpAffineNearestInit,
              nuqiWarpAffineNearest_8u_C1R);
  // This one is a resize, which finds its pixels by itself.
  expectDrawn(uint16_t{}, nuqDataType16u, nuqInterLinear, nuqiWarpAffineLinearInit,
              nuqiWarpAffineLinear_16u_C1R);
}

}  // namespace
}  // namespace nuqi::test
