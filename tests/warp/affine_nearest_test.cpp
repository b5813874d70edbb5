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

}  // namespace
}  // namespace nuqi::test
