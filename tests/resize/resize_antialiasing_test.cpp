#include <nuqi/resize_antialiasing.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Enlargements, with the plain filters, and reductions to taps in all numbers from 4 to 24.
const std::vector<Ratio> reductions = {
    {{9, 8}, {23, 13}},   {{31, 6}, {23, 6}},     {{41, 21}, {19, 9}},
    {{47, 30}, {15, 10}}, {{90, 9}, {23, 9}},     {{70, 30}, {18, 9}},
    {{5, 5}, {2, 2}},     {{1400, 4}, {1030, 1}}, {{5, 4}, {6, 1100}}};

TEST(ResizeAntialiasing, WeighsAllThePixelsUnderAResult) {
  const int someSides[] = {0, nuqBorderInMemoryTop | nuqBorderInMemoryLeft, nuqBorderInMemoryAll};
  const auto resizedWith = [&](const Interpolation& how, double radius, const auto& kernel) {
    const Resize resize = {how, reductions, byDistance(radius, kernel, true), 1e-6, someSides};
    return ALL_RESIZED(nuqiResizeAntialiasing, resize);
  };
  EXPECT_EQ(resizedWith({nuqInterLinear, true}, 1, [](double d) { return std::max(1 - d, 0.0); }),
            (Checksums{2234566582, 2205205753, 1407289395, 2879741072, 1539925738, 1770264104,
                       3906118140, 1897836542, 1600030388, 2570584449, 1299106359, 3319374769}));
  EXPECT_EQ(resizedWith({nuqInterCubic, true}, 2, catmullRom),
            (Checksums{3039302550, 3225965186, 1176965497, 2958111849, 2096355354, 2812444001,
                       4121385476, 3429135087, 435717899, 866268291, 2611606127, 1966346293}));
  EXPECT_EQ(resizedWith({nuqInterLanczos, true, 3}, 3, [](double d) { return lanczos(3, d); }),
            (Checksums{1608087278, 2528622845, 1329015136, 4152529042, 2936102682, 2362736350,
                       646878641, 3350035981, 2533674570, 1768144702, 616067010, 3958690350}));
}

// So many rows that any room beside them would add up.
TEST(ResizeAntialiasing, KeepsThousandsOfRowsInItsBuffer) {
  const NuqSize src = {450, 2137}, dst = {422, 3};
  SpecBuffer<> spec(src, dst, {nuqInterLinear, true});
  int32_t bytes = 0;
  ASSERT_EQ(nuqiResizeGetBufferSize_8u(spec.data(), dst, 4, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  const std::vector<uint8_t> flat(src.width * src.height * 4, 200);
  std::vector<uint8_t> results(dst.width * dst.height * 4);
  ASSERT_EQ(nuqiResizeAntialiasing_8u_C4R(flat.data(), src.width * 4, results.data(), dst.width * 4,
                                          {0, 0}, dst, nuqBorderReplicate, nullptr, spec.data(),
                                          buffer.data()),
            nuqOk);
  for (int result : results) ASSERT_NEAR(result, 200, 1);  // some are cut off
}

}  // namespace
}  // namespace nuqi::test
