#include <nuqi/resize_cubic.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

TEST(ResizeCubic, WeighsThePixelsAround) {
  const Resize cubic = {{nuqInterCubic}, filterRatios, byDistance(2, catmullRom)};
  const Checksums found = ALL_RESIZED(nuqiResizeCubic, cubic);
  EXPECT_EQ(found,
            (Checksums{134312181, 1526393164, 1334215543, 516452965, 2256051517, 256469589,
                       1843351330, 2188760813, 1484718633, 1694035982, 3046690569, 343686346}));
}

}  // namespace
}  // namespace nuqi::test
