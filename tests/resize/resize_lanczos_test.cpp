/*
 * Compares Lanczos resizing with references built from the kernel and pins the results with
 * checksums. One lambda serves both lobe counts, which set the filter, its radius and the kernel
 * together.
 */
#include <nuqi/resize_lanczos.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

TEST(ResizeLanczos, InterpolatesWithTwoAndThreeLobes) {
  const auto resizedWith = [](int lobes) {
    // The tolerance is for the kernel, which is interpolated linearly between the entries of a
    // table.
    const Resize resize = {{nuqInterLanczos, false, static_cast<uint32_t>(lobes)},
                           filterRatios,
                           byDistance(lobes, [=](double d) { return lanczos(lobes, d); }),
                           2e-4};
    return ALL_RESIZED(nuqiResizeLanczos, resize);
  };
  // Two lobes reach two pixels to either side, thus four per axis; three lobes take six.
  EXPECT_EQ(resizedWith(2),
            (ChecksumsOfAll{2946090644, 1091010152, 3907429287, 4132654479, 62858030, 3322036575,
                            839616836, 3531816035, 2171461463, 359257609, 569497368, 711673147}));
  EXPECT_EQ(
      resizedWith(3),
      (ChecksumsOfAll{438378729, 3433572411, 985698043, 3582263322, 462808841, 1937263868,
                      2603241086, 1085690849, 3951335280, 3277463226, 2120872387, 674563013}));
}

}  // namespace
}  // namespace nuqi::test
