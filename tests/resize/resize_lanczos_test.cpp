#include <nuqi/resize_lanczos.h>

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

TEST(ResizeLanczos, WeighsThePixelsAround) {
  FOR_EACH_FORM(nuqiResizeLanczos, expectFiltered);
}

}  // namespace
}  // namespace nuqi::test
