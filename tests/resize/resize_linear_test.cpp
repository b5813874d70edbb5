/*
 * Checks linear resizing of 16-bit, float, double and 8-bit images against a triangle kernel of
 * radius 1, and pins the results with checksums. The sample types share one description of the
 * test, whose tolerance is changed on the way, so the order of the groups matters. A second test
 * looks at bytes whose exact value lies barely under a half.
 */
#include <nuqi/resize_linear.h>

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

const std::vector<Ratio> ratios = {
    {{2, 2}, {4, 4}},     {{2, 3}, {1, 7}},      {{16, 8}, {8, 4}},    {{34, 6}, {17, 3}},
    {{34, 6}, {17, 9}},   {{33, 9}, {33, 9}},    {{41, 9}, {47, 5}},   {{64, 7}, {45, 11}},
    {{13, 6}, {130, 9}},  {{700, 6}, {110, 3}},  {{30, 20}, {61, 33}}, {{900, 4}, {40, 4}},
    {{180, 3}, {256, 1}}, {{300, 4}, {1100, 3}}, {{5, 4}, {4, 300}}};

TEST(ResizeLinear, InterpolatesBetweenFourPixels) {
  Resize linear = {
      {nuqInterLinear}, ratios, byDistance(1, [](double d) { return std::max(1 - d, 0.0); })};
  const Checksums words = {RESIZED(nuqiResizeLinear, linear, 16u, uint16_t),
                           RESIZED(nuqiResizeLinear, linear, 16s, int16_t)};
  EXPECT_EQ(
      words, (Checksums{414317448, 792683229, 1788036924, 2612406351, 2915199810, 3580002950}));
  const Checksums floats = {RESIZED(nuqiResizeLinear, linear, 32f, float)};
  EXPECT_EQ(floats, (Checksums{3195762938, 2045136651, 4071481982}));
  // Holds for the doubles alone and has to be replaced before the bytes.
  linear.error = 1e-12;
  const Checksums doubles = {RESIZED(nuqiResizeLinear, linear, 64f, double)};
  EXPECT_EQ(doubles, (Checksums{339077065, 4128304095, 2270385117}));
  linear.error = 2e-4;  // weights have 14 bits
  const Checksums bytes = {RESIZED(nuqiResizeLinear, linear, 8u, uint8_t)};
  EXPECT_EQ(bytes, (Checksums{505262703, 279263688, 340073075}));
}

// The results of the last row have all odd fractions in 16384ths. The middle between the two pixels
// would be result 8191.5, so that result 8191 is 1/16384 below a half.
TEST(ResizeLinear, RoundsBytesJustBelowAHalfToEven) {
  const NuqSize src = {2, 2}, dst = {16384, 2};
  SpecBuffer<> spec(src, dst, {nuqInterLinear});
  std::vector<uint8_t> buffer(200000), results(2 * dst.width);
  // An odd and an even left pixel tell rounding to even from rounding always up or always down.
  for (const uint8_t left : {1, 2}) {
    const uint8_t right = left + 1, pixels[] = {left, right, left, right};
    ASSERT_EQ(nuqiResizeLinear_8u_C1R(pixels, 2, results.data(), dst.width, {0, 0}, dst,
                                      nuqBorderReplicate, nullptr, spec.data(), buffer.data()),
              nuqOk);
    const uint8_t* const row = &results[dst.width];
    EXPECT_EQ(row[8190], left);
    // The exact values are about 1.49994 and 2.49994. Both become 2, although 1 is nearer to the
    // first.
    EXPECT_EQ(row[8191], 2);
    EXPECT_EQ(row[8192], right);
  }
}

}  // namespace
}  // namespace nuqi::test
