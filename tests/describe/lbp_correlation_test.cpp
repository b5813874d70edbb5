/*
 * Checks the functions that count differing bits between two images, one shifted horizontally,
 * against a direct sum over 5 x 5 windows. The helper builds both sources with replicated edges
 * for many sizes, shifts and sides in memory, then compares whole images. A second test covers the
 * error codes.
 */
#include <nuqi/lbp_correlation.h>

#include <bit>

#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

template <typename T, typename Call>
void expectCorrelation(Call call) {
  for (const NuqSize& size : {NuqSize{1, 1}, {3, 2}, {8, 5}, {40, 6}, {33, 3}, {1100, 4}}) {
    for (int shift : {0, 1, -3, 7, 40, -1000}) {
      for (int sides : sidesInMemory) {
        const Geometry geometry = {size.width, size.height, Placement::EndsAtGuard};
        // A shift beyond the width acts like one by the width: at width 3, 40 becomes 3 and -1000
        // becomes -3.
        const int offset = std::clamp(shift, -size.width, size.width);
        const NuqBorderType type = nuqBorderReplicate | sides;
        Neighbourhood<T> src1(geometry, 1, {5, 5}, type);
        // The second source is read up to |offset| columns further to either side.
        Neighbourhood<T> src2(geometry, 1, {5 + 2 * std::abs(offset), 5}, type);
        TestImage<T> dst(geometry, 1), expected = dst;
        expected.forEach([&](int x, int y, int) {
          int sum = 0;
          for (int i = -2; i <= 2; ++i) {
            for (int j = -2; j <= 2; ++j) {
              // For bytes, ^ gives an int, but popcount needs an unsigned type. The sums reach 25
              // * 8 = 200 or 25 * 16 = 400, which fit T.
              const T difference = src1.at(x + j, y + i) ^ src2.at(x + j + offset, y + i);
              sum += std::popcount(difference);
            }
          }
          expected.set(x, y, 0, static_cast<T>(sum));
        });
        // Only the sides in memory count, not the rest of the border type.
        ASSERT_EQ(call(src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(),
                       dst.step(), dst.size(), shift, nuqBorderConstant | sides),
                  nuqOk);
        ASSERT_SAME_IMAGE(dst, expected) << geometry << ", shift " << shift << ", sides " << sides;
      }
    }
  }
}

TEST(LbpCorrelation, CountsDifferentBits) {
  expectCorrelation<uint8_t>(nuqiLBPImageHorizCorr_8u_C1R);
  expectCorrelation<uint16_t>(nuqiLBPImageHorizCorr_16u_C1R);
}

TEST(LbpCorrelation, ChecksItsArgumentsInOrder) {
  const uint8_t src[1] = {};
  uint8_t dst[1] = {77};
  const auto correlate = nuqiLBPImageHorizCorr_8u_C1R;
  EXPECT_EQ(correlate(src, 1, nullptr, 1, dst, 1, {0, 0}, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(correlate(src, 1, src, 1, dst, 1, {0, 1}, 0, 0), nuqErrSize);
  EXPECT_EQ(dst[0], 77);
}

}  // namespace
}  // namespace nuqi::test
