/*
 * Checks row functions for interleaved pairs and for division with small hand-computed rows. The
 * first test splits pairs, joins them again and takes magnitudes; the second divides and also
 * checks the return value, which tells whether a divisor was zero.
 */
#include "core/pair_rows.h"

#include <gtest/gtest.h>

#include <climits>
#include <vector>

namespace nuqi::test {
namespace {

TEST(PairRows, TakePairsApartAndTogether) {
  const std::vector<int16_t> pairs = {1, -1, 2, -2, 3, -3};
  std::vector<int16_t> first(3), second(3), joined(6);
  ownVecPick<0>(pairs.data(), first.data(), 3);
  ownVecPick<1>(pairs.data(), second.data(), 3);
  EXPECT_EQ(first, (std::vector<int16_t>{1, 2, 3}));
  EXPECT_EQ(second, (std::vector<int16_t>{-1, -2, -3}));
  ownVecJoin(first.data(), second.data(), joined.data(), 3);
  EXPECT_EQ(joined, pairs);
  ownVecJoinZero<1>(first.data(), joined.data(), 3);
  EXPECT_EQ(joined, (std::vector<int16_t>{0, 1, 0, 2, 0, 3}));

  const int16_t numbers[] = {3, 4, -32768, -32768, 0, 0, 1, 1};
  int16_t sizes[4];
  // The second magnitude, about 46341, saturates to 32767.
  ownVecMagnitude_16sc_Sfs(numbers, sizes, 4, 0);
  EXPECT_EQ(std::vector<int16_t>(sizes, sizes + 4), (std::vector<int16_t>{5, 32767, 0, 1}));
  // Halved before rounding: 2.5 goes to the even 2, 46340.95 / 2 to 23170 and 0.71 to 1.
  ownVecMagnitude_16sc_Sfs(numbers, sizes, 4, 1);
  EXPECT_EQ(std::vector<int16_t>(sizes, sizes + 4), (std::vector<int16_t>{2, 23170, 0, 1}));
}

TEST(PairRows, DivideAndTellOfZeros) {
  const float divisors[] = {4, -0.0f};
  float quotients[2];
  EXPECT_EQ(ownVecDivCRev_32f(divisors, -2, quotients, 1), 0);
  EXPECT_EQ(ownVecDivCRev_32f(divisors, -2, quotients, 2), 1);
  EXPECT_EQ(quotients[0], -0.5f);
  EXPECT_EQ(quotients[1], -INFINITY);

  const double a[] = {0, 2, 0, 0}, b[] = {4, 6, 1, 1};
  double c[4];
  // The divisor comes first: (4 + 6i) / 2i = 3 - 2i. The second divisor is zero and gives NaN in
  // both parts.
  EXPECT_EQ(ownVecDivComplex(a, b, c, 2), 1);
  EXPECT_EQ(c[0], 3);
  EXPECT_EQ(c[1], -2);
  EXPECT_TRUE(std::isnan(c[2]) && std::isnan(c[3]));
  EXPECT_EQ(ownVecDiv_64f(a + 1, b + 1, c, 1), 0);
  EXPECT_EQ(c[0], 3);

  const int32_t by[] = {0, 0, 0, 4, 1, 3}, of[] = {0, 5, -5, 6, INT_MIN, 3000};
  int32_t result[6];
  // Scale factor -1 doubles the quotients: 6 / 4 gives 3. Zero divisors saturate by the sign of
  // the dividend, and 0 / 0 gives 0. The result is 1 despite three zeros, so it is a flag and not
  // a count.
  EXPECT_EQ(ownVecDiv_32s_Sfs(by, of, result, 6, -1), 1);
  EXPECT_EQ(std::vector<int32_t>(result, result + 6),
            (std::vector<int32_t>{0, INT_MAX, INT_MIN, 3, INT_MIN, 2000}));
}

}  // namespace
}  // namespace nuqi::test
