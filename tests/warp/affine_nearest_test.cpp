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
  const auto drawn = [](double first) {
    const AffineWarp affine = {{20, 2}, {50, 2}, {{0.5, 0, first}, {0, 0.75, 0.25}}};
    WarpSpec spec(affine, nuqDataType8u, nuqInterNearest, nuqBorderTransparent,
                  [&](void* data, void*) {
                    return nuqiWarpAffineNearestInit(affine.src, affine.dst, nuqDataType8u,
                                                     affine.coeffs, nuqWarpBackward, 1,
                                                     nuqBorderTransparent, nullptr, 0, data);
                  });
    const std::vector<uint8_t> src(40, 1);
    std::vector<uint8_t> dst(50), buffer(128);
    nuqiWarpAffineNearest_8u_C1R(src.data(), 20, dst.data(), 50, {0, 0}, {50, 1}, spec.data(),
                                 buffer.data());
    const auto begin = std::find(dst.begin(), dst.end(), 1);
    return std::pair(begin - dst.begin(), std::count(begin, dst.end(), 1));
  };
  EXPECT_EQ(drawn(-2), std::pair(4L, 39L));
  EXPECT_EQ(drawn(-2 - 2e-14), std::pair(4L, 39L));
  EXPECT_EQ(drawn(-2 - 1e-11), std::pair(5L, 38L));
  EXPECT_EQ(drawn(-2 + 2e-14), std::pair(4L, 39L));
  EXPECT_EQ(drawn(-2 + 1e-11), std::pair(4L, 38L));
}

}  // namespace
}  // namespace nuqi::test
