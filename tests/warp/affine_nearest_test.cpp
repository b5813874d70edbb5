/*
 * Compares nearest-neighbour warps with a simple reference, then checks which pixels are drawn at
 * the edge of the source when the border is transparent. For the edges, a constant source is drawn
 * onto a destination of zeros, so any pixel that is still zero was skipped. These tests run a
 * nearest warp on 8-bit pixels and a linear one on 16-bit pixels, since points may be computed
 * differently for the two. Transforms map destination to source, and their coefficients are chosen
 * so that outermost pixels land on the source's edge, give or take rounding errors.
 */
#include <numbers>

#include "tests/warp/support.h"

namespace nuqi::test {
namespace {

template <typename T, int channels, typename Warp>
void expectNearest(NuqDataType type, Warp warp) {
  // Gives the nearest init the parameters that expectAffineWarp passes. The last pointer is
  // ignored, because this init takes no work buffer.
  const auto init = [](const AffineWarp& affine, NuqDataType dataType, int count,
                       NuqBorderType border, void* spec, void*) {
    return nuqiWarpAffineNearestInit(affine.src, affine.dst, dataType, affine.coeffs,
                                     nuqWarpBackward, count, border, warpBorderValue, 0, spec);
  };
  expectAffineWarp<T>(
      type, channels, nuqInterNearest, 0.5, warp, init, [](const WarpPoint<T>& point) {
        // Halves round up, so 2.5 becomes 3. Points outside take the edge pixel: -0.7 gives -1,
        // which is clamped to 0. Clamping happens before the cast, so that distant points can't
        // overflow an int.
        const auto nearest = [](double at, int last) {
          return static_cast<int>(std::clamp(std::floor(at + 0.5), 0.0, double(last)));
        };
        return point.pixel(nearest(point.x, point.last.width), nearest(point.y, point.last.height));
      });
}

TEST(WarpAffineNearest, CopiesTheNearestPixel) {
  FOR_EACH_WARP(nuqiWarpAffineNearest, expectNearest);
}

// Column 4 shows the source's first pixel, column 42 the last one.
TEST(WarpAffineNearest, DrawsPixelsThatRoundingErrorsPutOutside) {
  // The first argument only tells the lambda its pixel type.
  const auto expectDrawn =
      []<typename T>(T, NuqDataType type, NuqInterpolation interpolation, auto init, auto warp) {
        const auto drawn = [&](double first) {
          // Column c shows x = 0.5 * c + first. With first = -2, column 4 is at 0 and column 42 at
          // 19, the last of 20 columns.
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
          // Returns the first drawn column and the number of drawn pixels from there on, or 50 and
          // 0 if there are none.
          const auto begin = std::find(dst.begin(), dst.end(), 1);
          return std::pair<long, long>(begin - dst.begin(), std::count(begin, dst.end(), 1));
        };
        // Columns 4 to 42 are 39 pixels.
        EXPECT_EQ(drawn(-2), std::pair(4L, 39L));
        // Column 4 is now at -2e-14, which still counts as inside.
        EXPECT_EQ(drawn(-2 - 2e-14), std::pair(4L, 39L));
        // An error of 1e-11 is too large to be forgiven, so column 4 is dropped.
        EXPECT_EQ(drawn(-2 - 1e-11), std::pair(5L, 38L));
        // The same at the other end: column 42 may lie 2e-14 beyond the last pixel, but not 1e-11.
        EXPECT_EQ(drawn(-2 + 2e-14), std::pair(4L, 39L));
        EXPECT_EQ(drawn(-2 + 1e-11), std::pair(4L, 38L));
      };
  expectDrawn(uint8_t{}, nuqDataType8u, nuqInterNearest, nuqiWarpAffineNearestInit,
              nuqiWarpAffineNearest_8u_C1R);
  // This one is a resize, which computes its points separately.
  expectDrawn(uint16_t{}, nuqDataType16u, nuqInterLinear, nuqiWarpAffineLinearInit,
              nuqiWarpAffineLinear_16u_C1R);
}

// The corners of the source are mapped to those of the destination: unrotated, rotated by 180 and
// by 90 degrees, and at any scale. All pixels of the destination must be drawn.
TEST(WarpAffineNearest, DrawsTheOutermostPixels) {
  // Shared by all calls, including those with the widest destination of 100000 pixels.
  std::vector<uint8_t> buffer(1 << 20);
  const auto expectAllDrawn =
      [&]<typename T>(T, const AffineWarp& affine, NuqDataType type, NuqInterpolation interpolation,
                      auto init, auto warp) {
        const NuqSize src = affine.src, dst = affine.dst;
        WarpSpec spec(affine, type, interpolation, nuqBorderTransparent, [&](void* data, void*) {
          return init(src, dst, type, affine.coeffs, nuqWarpBackward, 1, nuqBorderTransparent,
                      nullptr, 0, data);
        });
        // No source pixel is 0, and neither is a mean of them, so a 0 in the destination means
        // that nothing was drawn there.
        const std::vector<T> from(src.width * src.height, 9);
        std::vector<T> to(dst.width * dst.height);
        warp(from.data(), src.width * sizeof(T), to.data(), dst.width * sizeof(T), NuqPoint{0, 0},
             dst, spec.data(), buffer.data());
        EXPECT_EQ(std::count(to.begin(), to.end(), 0), 0) << affine;
      };
  const auto expectBothDrawn = [&](const AffineWarp& affine) {
    expectAllDrawn(uint8_t{}, affine, nuqDataType8u, nuqInterNearest, nuqiWarpAffineNearestInit,
                   nuqiWarpAffineNearest_8u_C1R);
    expectAllDrawn(uint16_t{}, affine, nuqDataType16u, nuqInterLinear, nuqiWarpAffineLinearInit,
                   nuqiWarpAffineLinear_16u_C1R);
  };
  const auto expectCorners = [&](NuqSize src, NuqSize dst) {
    const double right = src.width - 1, bottom = src.height - 1;
    // The last column and row must land exactly on the source's last ones: from 5 to 9 columns,
    // the scale is 4 / 8 = 0.5 and column 8 is at 4. Destinations need at least two pixels each
    // way, or this divides by zero.
    const double x = right / (dst.width - 1), y = bottom / (dst.height - 1);
    // For the quarter turn, source x follows from the destination's row and source y from its
    // column, so the divisors are swapped.
    const double across = right / (dst.height - 1), down = bottom / (dst.width - 1);
    for (const AffineWarp& affine : {AffineWarp{src, dst, {{x, 0, 0}, {0, y, 0}}},
                                     {src, dst, {{-x, 0, right}, {0, -y, bottom}}},
                                     {src, dst, {{0, across, 0}, {-down, 0, bottom}}}}) {
      expectBothDrawn(affine);
    }
  };
  // Covers enlargement as well as reduction, with different scales for width and height.
  for (int from = 2; from < 12; ++from) {
    for (int to = 2; to < 30; ++to) expectCorners({from, 3 * from}, {to, to + 7});
  }
  // These corners have much larger rounding errors.
  for (int from : {20011, 30000, 49999}) {
    // The long side is horizontal in the first call and vertical in the second, so errors can
    // build up along rows and across them.
    expectCorners({from, 3}, {from * 10 / 7, 5});
    expectCorners({5, from}, {2, from * 10 / 7});
  }
  // Rotations about the centre by multiples of 90 degrees, for which cos and sin don't return exact
  // integers.
  for (const NuqSize src : {NuqSize{300, 200}, {20000, 3}, {3, 20000}, {100000, 2}}) {
    for (int quarters = 1; quarters < 4; ++quarters) {
      const double c = std::cos(quarters * std::numbers::pi / 2),
                   s = std::sin(quarters * std::numbers::pi / 2);
      // A quarter turn swaps width and height, a half turn keeps them.
      const NuqSize dst = quarters == 2 ? src : NuqSize{src.height, src.width};
      // The offsets below take this centre of the destination to the centre of the source. For 300
      // x 200 and one quarter, they are about 299 and 0, so pixel (0, 0) shows the source's top
      // right corner.
      const double x = (dst.width - 1) / 2.0, y = (dst.height - 1) / 2.0;
      expectBothDrawn({src,
                       dst,
                       {{c, -s, (src.width - 1) / 2.0 - c * x + s * y},
                        {s, c, (src.height - 1) / 2.0 - s * x - c * y}}});
    }
  }
}

}  // namespace
}  // namespace nuqi::test
