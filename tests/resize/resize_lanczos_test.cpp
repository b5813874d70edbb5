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
            (Checksums{1036977762, 2303547329, 1350916762, 3653817968, 1970177117, 890673922,
                       1639128579, 2082410795, 109271045, 3681699969, 2400616514, 1234987450}));
  EXPECT_EQ(resizedWith(3),
            (Checksums{1911384408, 1380380038, 3223991990, 2031630181, 1002301795, 3008906207,
                       1837956021, 3847577700, 433153944, 2134937591, 3386469655, 3124294743}));
}

}  // namespace
}  // namespace nuqi::test
