/*
 * Applies a Hamming window given by an arbitrary cosine, not one that fits the size, and pins the
 * exact results with one checksum over all sizes.
 */
#include "toolkit/complex_window.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "tests/support/checksum.h"

namespace nuqi::test {
namespace {

TEST(ComplexWindow, FollowsTheFormulaForAnyAngle) {
  constexpr double cosine = 1 - 0x1p-28;
  Checksum checksum;
  for (int size : {1, 2, 3, 8, 100001}) {
    const std::vector<NuqComplex32f> src(size, {1, -3});
    std::vector<NuqComplex32f> dst(size);
    ownWinHammingSym_32fc(
        &src[0], &src[size - 1], &dst[0], &dst[size - 1], 2 * cosine, 0.46 * cosine);
    for (int i = 0; i < size; ++i) {
      const double angle = std::min(i, size - 1 - i) * std::acos(cosine);
      // An odd size has a middle element, whose expected factor is 1 whatever the angle: with size
      // 3 it is i = 1, since 2 * 1 == 3 - 1.
      const double factor = 2 * i == size - 1 ? 1 : 0.54 - 0.46 * std::cos(angle);
      EXPECT_NEAR(dst[i].re, factor, 1e-6) << i << " of " << size;
      EXPECT_EQ(dst[i].im, -3 * dst[i].re);
      checksum.add(dst[i].re);
    }
  }
  EXPECT_EQ(checksum.value(), 1006171076);
}

}  // namespace
}  // namespace nuqi::test
