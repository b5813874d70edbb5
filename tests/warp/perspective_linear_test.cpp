/*
 * Checks bilinear perspective warps against a scalar calculation that repeats their rounding step
 * by step. For a source point and the pixels around it, expectLinear supplies the rule that
 * expectPerspectiveWarp applies to transforms, borders and tiles, and converted turns the result
 * into the pixel type. A second test compares a hard with a smoothed edge.
 */
#include "tests/warp/perspective_support.h"

namespace nuqi::test {
namespace {

template <typename T>
T converted(float value) {
  if constexpr (std::is_integral_v<T>) {
    using Limits = std::numeric_limits<T>;
    // Rounds before it clamps, with ties to even in the default mode: 2.5 gives 2, and 300 gives
    // 255 for uint8_t. Casting a value that doesn't fit would be undefined.
    return static_cast<T>(std::clamp<float>(std::nearbyint(value), Limits::min(), Limits::max()));
  } else {
    return value;
  }
}

template <typename T, typename Warp>
void expectLinear(NuqDataType type, int channels, Warp warp) {
  expectPerspectiveWarp<T>(
      {type, channels, nuqInterLinear},
      {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant, nuqBorderInMemoryAll,
       nuqBorderConstant | nuqBorderInMemoryAll, nuqBorderReplicate | nuqBorderInMemoryLeft},
      warp, [&](const PerspectiveSample<T>& sample) {
        int index[2];
        float fraction[2];
        const double point[] = {sample.x, sample.y};
        const int last[] = {sample.last.x, sample.last.y};
        for (int i = 0; i < 2; ++i) {
          if (sample.part == PixelPart::Edge) {
            // At -0.25, a constant border needs index -1 and fraction 0.75 to mix in its value.
            // Otherwise, truncation gives index 0 and the fraction is raised to 0, which shows the
            // edge pixel.
            index[i] = static_cast<int>(sample.isConstant ? std::floor(point[i]) : point[i]);
            fraction[i] = std::max(0.0f, static_cast<float>(point[i] - index[i]));
          } else if (sizeof(T) == 1) {
            // For 8-bit pixels, the point is rounded to float before it is split, which affects
            // the fraction. A point on the last column, say 39, becomes index 38 with fraction 1,
            // so column 40 isn't read.
            const auto single = static_cast<float>(point[i]);
            index[i] = std::min(static_cast<int>(single), last[i] - 1);
            fraction[i] = single - static_cast<float>(index[i]);
          } else {
            index[i] = std::min(static_cast<int>(point[i]), last[i] - 1);
            fraction[i] = static_cast<float>(point[i] - index[i]);
          }
        }
        const auto column = [&](int i) {
          const auto upper = static_cast<float>(sample.pixel(index[0] + i, index[1]));
          const auto lower = static_cast<float>(sample.pixel(index[0] + i, index[1] + 1));
          return std::fma(fraction[1], lower - upper, upper);
        };
        const float left = column(0), right = column(1);
        // A single channel at the edge or in an odd last pixel uses a separate product and sum,
        // which round twice instead of once.
        const bool isFused = channels > 1 || sample.part == PixelPart::Inside;
        return converted<T>(isFused ? std::fma(fraction[0], right - left, left)
                                    : left + (right - left) * fraction[0]);
      });
}

TEST(WarpPerspectiveLinear, InterpolatesBetweenFourPixels) {
  FOR_EACH_PERSPECTIVE(nuqiWarpPerspectiveLinear, expectLinear);
}

// Only pixels just outside the outline are blended; the image itself stays the same.
TEST(WarpPerspectiveLinear, SmoothsItsEdge) {
  const PerspectiveWarp& warp = perspectiveWarps[0];
  const TestImage<uint8_t> src({warp.src.width, warp.src.height}, 1);
  const TestImage<uint8_t> before({warp.dst.width, warp.dst.height}, 1);
  const auto draw = [&](bool isSmooth) {
    PerspectiveSpec spec(warp, nuqiWarpGetRectInfinite(), {nuqDataType8u, 1, nuqInterLinear},
                         nuqBorderTransparent, isSmooth);
    std::vector<uint8_t> buffer(8192);
    TestImage<uint8_t> dst = before;
    nuqiWarpPerspectiveLinear_8u_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(), {0, 0},
                                     warp.dst, spec.data(), buffer.data());
    return dst;
  };
  const TestImage<uint8_t> hard = draw(false), smooth = draw(true);
  int blended = 0;
  smooth.forEach([&](int x, int y, int) {
    if (smooth.at(x, y, 0) == hard.at(x, y, 0)) return;
    ++blended;
    const warp::Point at = warp.at(x, y);
    const double distance =
        std::max({-at.x, -at.y, at.x - (warp.src.width - 1), at.y - (warp.src.height - 1)});
    EXPECT_TRUE(distance > 0 && distance < 2) << x << ", " << y;
  });
  // Without this, the test would also pass if nothing was blended.
  EXPECT_GT(blended, 30);
}

}  // namespace
}  // namespace nuqi::test
