/*
 * Compares the median of three planes with the middle of three sorted elements at each position,
 * then pins which error code is returned when several arguments are bad at once.
 */
#include <nuqi/median_of_planes.h>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

TEST(MedianOfPlanes, TakesTheMiddleOfThree) {
  expectElements<uint8_t, uint8_t, uint8_t, uint8_t>(
      {},
      [](int, int a, int b, int c) {
        int values[] = {a, b, c};
        std::sort(values, values + 3);
        return values[1];
      },
      [](auto& dst, auto& a, auto& b, auto& c) {
        const uint8_t* const planes[] = {a.pixels(), b.pixels(), c.pixels()};
        return nuqiMedian_8u_P3C1R(planes, a.step(), dst.pixels(), dst.step(), dst.size());
      });
}

TEST(MedianOfPlanes, ChecksItsArgumentsInOrder) {
  uint8_t pixel = 5, dst = 77;
  // The null third plane is reported only for the 1 x 1 image: with an empty size, nuqErrSize
  // comes before the entries of the array count.
  const uint8_t* const planes[] = {&pixel, &pixel, nullptr};
  EXPECT_EQ(nuqiMedian_8u_P3C1R(nullptr, 1, &dst, 1, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiMedian_8u_P3C1R(planes, 1, nullptr, 1, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiMedian_8u_P3C1R(planes, 1, &dst, 1, {0, 1}), nuqErrSize);
  EXPECT_EQ(nuqiMedian_8u_P3C1R(planes, 1, &dst, 1, {1, 1}), nuqErrNullPointer);
  EXPECT_EQ(dst, 77);
}

}  // namespace
}  // namespace nuqi::test
