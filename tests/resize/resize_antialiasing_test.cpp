#include <nuqi/resize_antialiasing.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Enlargements, with the plain filters, and reductions to taps in all numbers from 4 to 24.
const std::vector<Ratio> reductions = {
    {{9, 8}, {23, 13}}, {{31, 6}, {23, 6}},  {{41, 21}, {19, 9}}, {{47, 30}, {15, 10}},
    {{90, 9}, {23, 9}}, {{70, 30}, {18, 9}}, {{5, 5}, {2, 2}},    {{1400, 4}, {1030, 1}}};

TEST(ResizeAntialiasing, WeighsAllThePixelsUnderAResult) {
  const int someSides[] = {0, nuqBorderInMemoryTop | nuqBorderInMemoryLeft, nuqBorderInMemoryAll};
  const auto resizedWith = [&](const Interpolation& how, double radius, const auto& kernel) {
    const Resize resize = {how, reductions, byDistance(radius, kernel, true), 1e-6, someSides};
    return ALL_RESIZED(nuqiResizeAntialiasing, resize);
  };
  EXPECT_EQ(resizedWith({nuqInterLinear, true}, 1, [](double d) { return std::max(1 - d, 0.0); }),
            (Checksums{2617364892, 744784764, 4229862825, 2406390437, 276901072, 3813701217,
                       1488478483, 2443928829, 2943280702, 3951570245, 1743424689, 1065590117}));
  EXPECT_EQ(resizedWith({nuqInterCubic, true}, 2, catmullRom),
            (Checksums{2486182786, 1084474834, 868815480, 1460284344, 926398713, 3861113713,
                       2451354845, 4045441379, 3191209075, 4093451186, 3200734741, 87105904}));
  EXPECT_EQ(resizedWith({nuqInterLanczos, true, 3}, 3, [](double d) { return lanczos(3, d); }),
            (Checksums{1409906927, 1803209826, 257350702, 2090996443, 3098503187, 744649308,
                       3305973950, 2704869857, 1565026308, 3330045874, 1391546782, 1230515769}));
}

}  // namespace
}  // namespace nuqi::test
