/*
 * Checks that nearest-neighbor perspective warps copy the source pixel closest to a point, by
 * giving expectPerspectiveWarp a rule that rounds coordinates itself.
 */
#include "tests/warp/perspective_support.h"

namespace nuqi::test {
namespace {

template <typename T, typename Warp>
void expectNearest(NuqDataType type, int channels, Warp warp) {
  expectPerspectiveWarp<T>(
      {type, channels, nuqInterNearest},
      {nuqBorderTransparent, nuqBorderReplicate, nuqBorderConstant, nuqBorderInMemoryAll,
       nuqBorderConstant | nuqBorderInMemoryAll},
      warp, [](const PerspectiveSample<T>& sample) {
        // Here, points outside the source show the border.
        if (sample.spec.drawsAllRows) {
          // At -0.7, floor gives -1 and thus the border, where truncation would give pixel 0.
          return sample.pixel(static_cast<int>(std::floor(sample.x + 0.5)),
                              static_cast<int>(std::floor(sample.y + 0.5)));
        }
        const auto nearest = [](double coordinate, int last) {
          // Points just outside show the edge: -0.3 becomes 0, and if last is 39, 39.5 becomes 40
          // and then 39.
          return std::clamp(static_cast<int>(coordinate + 0.5), 0, last);
        };
        return sample.pixel(nearest(sample.x, sample.last.x), nearest(sample.y, sample.last.y));
      });
}

TEST(WarpPerspectiveNearest, CopiesTheNearestPixel) {
  FOR_EACH_PERSPECTIVE(nuqiWarpPerspectiveNearest, expectNearest);
}

}  // namespace
}  // namespace nuqi::test
