#include <nuqi/resize_linear.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

const std::vector<Ratio> ratios = {
    {{2, 2}, {4, 4}},     {{2, 3}, {1, 7}},      {{16, 8}, {8, 4}},    {{34, 6}, {17, 3}},
    {{34, 6}, {17, 9}},   {{33, 9}, {33, 9}},    {{41, 9}, {47, 5}},   {{64, 7}, {45, 11}},
    {{13, 6}, {130, 9}},  {{700, 6}, {110, 3}},  {{30, 20}, {61, 33}}, {{900, 4}, {40, 4}},
    {{180, 3}, {256, 1}}, {{300, 4}, {1100, 3}}, {{5, 4}, {4, 1100}}};

TEST(ResizeLinear, InterpolatesBetweenFourPixels) {
  Resize linear = {
      {nuqInterLinear}, ratios, byDistance(1, [](double d) { return std::max(1 - d, 0.0); })};
  const Checksums words = {RESIZED(nuqiResizeLinear, linear, 16u, uint16_t),
                           RESIZED(nuqiResizeLinear, linear, 16s, int16_t)};
  EXPECT_EQ(words,
            (Checksums{4216696301, 3343978197, 2691215262, 467626320, 365175321, 2992055327}));
  const Checksums floats = {RESIZED(nuqiResizeLinear, linear, 32f, float)};
  EXPECT_EQ(floats, (Checksums{2625973988, 2683145796, 3012175266}));
  linear.error = 1e-12;
  const Checksums doubles = {RESIZED(nuqiResizeLinear, linear, 64f, double)};
  EXPECT_EQ(doubles, (Checksums{3690503360, 871642345, 2418104106}));
  linear.error = 2e-4;  // weights have 14 bits
  const Checksums bytes = {RESIZED(nuqiResizeLinear, linear, 8u, uint8_t)};
  EXPECT_EQ(bytes, (Checksums{1942408521, 2507844727, 1945080995}));
}

// Along the last row, with all odd fractions of 16384ths: from 1 to 2, half of the way is 8191.5.
TEST(ResizeLinear, RoundsWhatIsJustBelowAHalfUpToAnEvenByte) {
  const NuqSize src = {2, 2}, dst = {16384, 2};
  SpecBuffer<> spec(src, dst, {nuqInterLinear});
  std::vector<uint8_t> buffer(200000), results(2 * dst.width);
  for (const uint8_t left : {1, 2}) {
    const uint8_t right = left + 1, pixels[] = {left, right, left, right};
    ASSERT_EQ(nuqiResizeLinear_8u_C1R(pixels, 2, results.data(), dst.width, {0, 0}, dst,
                                      nuqBorderReplicate, nullptr, spec.data(), buffer.data()),
              nuqOk);
    const uint8_t* const row = &results[dst.width];
    EXPECT_EQ(row[8190], left);
    EXPECT_EQ(row[8191], 2);
    EXPECT_EQ(row[8192], right);
  }
}

}  // namespace
}  // namespace nuqi::test
