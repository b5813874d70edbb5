#include <nuqi/resize_lanczos.h>

#include <numbers>

#include "tests/resize/sums.h"

namespace nuqi::test {
namespace {

template <int channels, typename T>
void expectFiltered(const Form<T>& form) {
  const auto rule = [](const TileCase& tile, auto pixel, int x, int y, int c) {
    return filteredResult<T, channels>(tile, pixel, x, y, c);
  };
  expectResized({nuqInterLanczos, false, 2}, channels, ratios, form, rule);
  expectResized({nuqInterLanczos, false, 3}, channels, ratios, form, rule);
}

TEST(ResizeLanczos, AddsInOrder) {
  FOR_EACH_FORM(nuqiResizeLanczos, expectFiltered);
}

// Between the entries of its table, the kernel is straight.
template <int channels, typename T>
void expectWeighed(const Form<T>& form) {
  for (uint32_t lobes : {2, 3}) {
    const auto sinc = [](double x) {
      return x == 0 ? 1 : std::sin(std::numbers::pi * x) / (std::numbers::pi * x);
    };
    const auto lanczos = [=](double d) { return d < lobes ? sinc(d) * sinc(d / lobes) : 0; };
    const auto rule = [=](const TileCase& tile, auto pixel, int x, int y, int c) {
      return weightedMean<T>(tile, lanczos, 2e-4, pixel, x, y, c);
    };
    expectResized({nuqInterLanczos, false, lobes}, channels, fewRatios, form, rule);
  }
}

TEST(ResizeLanczos, WeighsThePixelsAround) {
  FOR_EACH_FORM(nuqiResizeLanczos, expectWeighed);
}

}  // namespace
}  // namespace nuqi::test
