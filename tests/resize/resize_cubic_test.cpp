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

TEST(ResizeCubic, WeighsThePixelsAround) {
  FOR_EACH_FORM(nuqiResizeCubic, expectFiltered);
}

}  // namespace
}  // namespace nuqi::test
