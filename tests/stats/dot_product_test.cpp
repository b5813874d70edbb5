/*
 * Checks the nuqiDotProd functions against a scalar model that also reproduces their order of
 * additions, so results are compared exactly, without a tolerance. The macro runs the template for
 * the one, three and four channel variants and for AC4, which processes three of four channels.
 * Further tests use sums too large for narrow accumulators, steps that aren't multiples of the
 * element size, and bad arguments.
 */
#include <nuqi/dot_product.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Sums of small integers are exact. 32-bit elements go to the lanes of their channel in turn.
template <typename T>
double sumOfProducts(const TestImage<T>& a, const TestImage<T>& b, int channel, int lanes) {
  std::vector<double> sums(lanes);
  a.forEach(
      [&](int x, int y, int) {
        // The lane depends on x alone: each row starts at lane 0 again, while the sums carry on
        // from row to row.
        double& sum = sums[x % lanes];
        sum = std::fma(double(a.at(x, y, channel)), double(b.at(x, y, channel)), sum);
      },
      1);
  // Adds the upper half of the lanes to the lower half until one is left, so their number must be
  // a power of two. With 8 lanes, 0 += 4, 1 += 5, 2 += 6, 3 += 7, then 0 += 2, 1 += 3, then 0 +=
  // 1.
  for (; lanes > 1; lanes /= 2) {
    for (int i = 0; i < lanes / 2; ++i) sums[i] += sums[i + lanes / 2];
  }
  return sums[0];
}

template <typename T, typename Call>
void expectDotProducts(int channels, int processed, int lanes, Call call) {
  for (const Geometry& geometry : geometriesFor(channels, processed)) {
    // AC4 and 8-bit variants are tested at odd addresses, too.
    const bool takesWholeSteps = sizeof(T) > 1 && channels == processed;
    if (takesWholeSteps && geometry.placement == Placement::OddAddress) continue;
    const TestImage<T> src1(geometry, channels), src2(geometry, channels);
    // One element more than the four channels need, so that a write past the last result is
    // noticed.
    double results[5] = {1, 1, 1, 1, 1};
    ASSERT_EQ(
        call(src1.pixels(), src1.step(), src2.pixels(), src2.step(), src1.size(), results), nuqOk);
    for (int c = 0; c < processed; ++c) {
      ASSERT_EQ(results[c], sumOfProducts(src1, src2, c, lanes)) << geometry << ", channel " << c;
    }
    ASSERT_EQ(results[processed], 1);
  }
}

#define EXPECT_DOT_PRODUCTS(code, T, lanes1, lanes3, lanes4)       \
  expectDotProducts<T>(1, 1, lanes1, nuqiDotProd_##code##64f_C1R); \
  expectDotProducts<T>(3, 3, lanes3, nuqiDotProd_##code##64f_C3R); \
  expectDotProducts<T>(4, 4, lanes4, nuqiDotProd_##code##64f_C4R); \
  expectDotProducts<T>(4, 3, 1, nuqiDotProd_##code##64f_AC4R);

TEST(DotProduct, AddsSmallIntegersExactly) {
  EXPECT_DOT_PRODUCTS(8u, uint8_t, 1, 1, 1);
  EXPECT_DOT_PRODUCTS(16u, uint16_t, 1, 1, 1);
  EXPECT_DOT_PRODUCTS(16s, int16_t, 1, 1, 1);
}

TEST(DotProduct, AddsWideElementsInAFixedOrder) {
  EXPECT_DOT_PRODUCTS(32u, uint32_t, 8, 4, 2);
  EXPECT_DOT_PRODUCTS(32s, int32_t, 8, 4, 2);
  EXPECT_DOT_PRODUCTS(32f, float, 8, 4, 2);
}

// Overlapping rows make large images out of little memory.
TEST(DotProduct, DoesNotOverflow) {
  const std::vector<uint8_t> bytes(160000, 255);
  const std::vector<uint16_t> highest(50000, 65535);
  const std::vector<int16_t> lowest(50000, -32768);
  double results[4];
  ASSERT_EQ(
      nuqiDotProd_8u64f_C1R(bytes.data(), 1, bytes.data(), 1, {159000, 1000}, results), nuqOk);
  EXPECT_EQ(results[0], 65025.0 * 159000 * 1000);
  ASSERT_EQ(nuqiDotProd_8u64f_C3R(bytes.data(), 1, bytes.data(), 1, {50000, 1000}, results), nuqOk);
  EXPECT_EQ(results[2], 65025.0 * 50000 * 1000);
  ASSERT_EQ(
      nuqiDotProd_16s64f_C1R(lowest.data(), 2, lowest.data(), 2, {30000, 10000}, results), nuqOk);
  EXPECT_EQ(results[0], 0x1p30 * 30000 * 10000);
  // The exact sum is rounded only once.
  ASSERT_EQ(
      nuqiDotProd_16u64f_C1R(highest.data(), 2, highest.data(), 2, {30001, 9999}, results), nuqOk);
  // The product is about 1.3e18. It fits into 64 bits but not into the 53 bits of a double, so the
  // conversion is the only rounding.
  EXPECT_EQ(results[0], static_cast<double>(uint64_t{65535} * 65535 * 30001 * 9999));
  // Above 2^53, the sums of AC4 are rounded after every pixel.
  const double square = 65535.0 * 65535;
  double sum = 0;
  // The sum passes 2^53 after about 2.1 of the 3 million pixels, and from there on the order of
  // roundings matters.
  for (int i = 0; i < 9999 * 301; ++i) sum += square;
  ASSERT_EQ(
      nuqiDotProd_16u64f_AC4R(highest.data(), 2, highest.data(), 2, {9999, 301}, results), nuqOk);
  EXPECT_EQ(results[0], sum);
}

TEST(DotProduct, RoundsStepsDownToWholeElements) {
  const int16_t elements[] = {1, 2, 4, 8};
  double result;
  // A step of 5 bytes becomes 4, and -3 becomes -4, not -2. The second row thus pairs the 4 with
  // the 2.
  ASSERT_EQ(nuqiDotProd_16s64f_C1R(elements, 5, elements + 3, -3, {1, 2}, &result), nuqOk);
  EXPECT_EQ(result, 1 * 8 + 4 * 2);
}

TEST(DotProduct, ChecksItsArgumentsInOrder) {
  const int16_t src[2] = {1, 2};
  double result = 77;
  EXPECT_EQ(nuqiDotProd_16s64f_C1R(src, 2, src, 2, {0, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiDotProd_16s64f_C1R(src, 2, src, 2, {1, 0}, &result), nuqErrSize);
  // AC4 accepts a step of 2 in the overflow test above, so it is the step of 0 that fails, and it
  // counts as a size error.
  EXPECT_EQ(nuqiDotProd_16s64f_AC4R(src, 2, src, 0, {1, 1}, &result), nuqErrSize);
  EXPECT_EQ(result, 77);
}

}  // namespace
}  // namespace nuqi::test
