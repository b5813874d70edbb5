#include <nuqi/resize_nearest.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Widths around the sizes of registers, enlarged and reduced by little and by much.
const std::vector<Ratio> ratios = {{{1, 1}, {70, 3}},    {{4, 4}, {2, 2}},     {{16, 3}, {16, 5}},
                                   {{33, 7}, {34, 20}},  {{60, 9}, {41, 6}},   {{100, 5}, {43, 9}},
                                   {{200, 4}, {51, 3}},  {{700, 3}, {100, 4}}, {{2000, 2}, {17, 1}},
                                   {{31, 3}, {300, 10}}, {{9, 9}, {7, 7}}};

template <int channels, typename T>
void expectPixels(const Form<T>& form) {
  expectResized({nuqInterNearest}, channels, ratios, form,
                [](const TileCase& tile, auto pixel, int x, int y, int c) {
                  const auto under = [](const resize::Axis& axis, int i) {
                    const double scale = static_cast<double>(axis.srcSize) / axis.dstSize;
                    return static_cast<int>(std::fma(scale, i + 0.5, -1e-10));
                  };
                  return pixel(under(tile.spec.x, tile.place.x + x),
                               under(tile.spec.y, tile.place.y + y), c);
                });
}

TEST(ResizeNearest, CopiesThePixelUnderACentre) {
  FOR_EACH_FORM(nuqiResizeNearest, expectPixels);
}

}  // namespace
}  // namespace nuqi::test
