#include <nuqi/resize_lanczos.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

TEST(ResizeLanczos, WeighsThePixelsAround) {
  const auto resizedWith = [](int lobes) {
    // Between the entries of its table, the kernel is straight.
    const Resize resize = {{nuqInterLanczos, false, static_cast<uint32_t>(lobes)},
                           filterRatios,
                           byDistance(lobes, [=](double d) { return lanczos(lobes, d); }),
                           2e-4};
    return ALL_RESIZED(nuqiResizeLanczos, resize);
  };
  EXPECT_EQ(resizedWith(2),
            (Checksums{1954874631, 3731638386, 3837788481, 523789480, 1741387184, 202947912,
                       1462421193, 3915430864, 1840986828, 3398130586, 4163622363, 2150308824}));
  EXPECT_EQ(resizedWith(3),
            (Checksums{2204103704, 2232275970, 1492988626, 626546230, 899922476, 2411341284,
                       3516247947, 3556973523, 2450648854, 3407323209, 1897927156, 2020958722}));
}

}  // namespace
}  // namespace nuqi::test
