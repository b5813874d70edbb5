#include <nuqi/resize_cubic.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

TEST(ResizeCubic, WeighsThePixelsAround) {
  const Resize cubic = {{nuqInterCubic}, filterRatios, byDistance(2, catmullRom)};
  const Checksums found = ALL_RESIZED(nuqiResizeCubic, cubic);
  EXPECT_EQ(found,
            (Checksums{2698321742, 1023053451, 2190119841, 2050448468, 2273784676, 357162047,
                       409097553, 3101577384, 642640636, 3100627799, 1868822720, 1081691289}));
}

}  // namespace
}  // namespace nuqi::test
