#include <nuqi/resize_cubic.h>

#include "tests/resize/sums.h"

namespace nuqi::test {
namespace {

template <int channels, typename T>
void expectFiltered(const Form<T>& form) {
  const auto rule = [](const TileCase& tile, auto pixel, int x, int y, int c) {
    return filteredResult<T, channels>(tile, pixel, x, y, c);
  };
  expectResized({nuqInterCubic}, channels, ratios, form, rule);
}

TEST(ResizeCubic, AddsInOrder) {
  FOR_EACH_FORM(nuqiResizeCubic, expectFiltered);
}

template <int channels, typename T>
void expectWeighed(const Form<T>& form) {
  const auto catmullRom = [](double d) {
    return d < 1 ? 1 + d * d * (1.5 * d - 2.5) : d < 2 ? 2 + d * (-4 + d * (2.5 - 0.5 * d)) : 0;
  };
  const auto rule = [=](const TileCase& tile, auto pixel, int x, int y, int c) {
    return weightedMean<T>(tile, catmullRom, 1e-6, pixel, x, y, c);
  };
  expectResized({nuqInterCubic}, channels, fewRatios, form, rule);
}

TEST(ResizeCubic, WeighsThePixelsAround) {
  FOR_EACH_FORM(nuqiResizeCubic, expectWeighed);
}

}  // namespace
}  // namespace nuqi::test
