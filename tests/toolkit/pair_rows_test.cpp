#include "toolkit/pair_rows.h"

#include <gtest/gtest.h>

#include <climits>
#include <vector>

#include "core/float_environment.h"

namespace nuqi::test {
namespace {

TEST(PairRows, SplitAndJoinPairs) {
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
  ownVecMagnitude_16sc_Sfs(numbers, sizes, 4, 0);
  EXPECT_EQ(std::vector<int16_t>(sizes, sizes + 4), (std::vector<int16_t>{5, 32767, 0, 1}));
  ownVecMagnitude_16sc_Sfs(numbers, sizes, 4, 1);
  EXPECT_EQ(std::vector<int16_t>(sizes, sizes + 4), (std::vector<int16_t>{2, 23170, 0, 1}));
}

TEST(PairRows, DivideAndReportZeroDivisors) {
  const float divisors[] = {4, -0.0f};
  float quotients[2];
  EXPECT_EQ(ownVecDivCRev_32f(divisors, -2, quotients, 1), 0);
  EXPECT_EQ(ownVecDivCRev_32f(divisors, -2, quotients, 2), 1);
  EXPECT_EQ(quotients[0], -0.5f);
  EXPECT_EQ(quotients[1], -INFINITY);

  const double a[] = {0, 2, 0, 0}, b[] = {4, 6, 1, 1};
  double c[4];
  EXPECT_EQ(ownVecDivComplex(a, b, c, 2), 1);
  EXPECT_EQ(c[0], 3);
  EXPECT_EQ(c[1], -2);
  EXPECT_TRUE(std::isnan(c[2]) && std::isnan(c[3]));
  EXPECT_EQ(ownVecDiv_64f(a + 1, b + 1, c, 1), 0);
  EXPECT_EQ(c[0], 3);

  // The squares of these divisors overflow or underflow.
  const float small[] = {0, 1e-30f};
  EXPECT_EQ(ownVecDivComplex(small, small, quotients, 1), 0);
  EXPECT_FLOAT_EQ(quotients[0], 1);
  const double extremes[] = {1e-200, 0, 0, 1e200};
  EXPECT_EQ(ownVecDivComplex(extremes, extremes, c, 2), 0);
  EXPECT_DOUBLE_EQ(c[0], 1);
  EXPECT_DOUBLE_EQ(c[2], 1);
  // Here, a product of the two values overflows.
  const float large[] = {1e15f, 0}, larger[] = {0, 1e30f};
  EXPECT_EQ(ownVecDivComplex(large, larger, quotients, 1), 0);
  EXPECT_FLOAT_EQ(quotients[1], 1e15f);
  // The reciprocal of this square is subnormal, and must not be flushed to 0. The pointer is
  // volatile so that the call isn't moved out of the scope.
  const float huge[] = {1.2e19f, 0};
  int (*volatile divide)(const float*, const float*, float*, int64_t) = ownVecDivComplex<float>;
  {
    const FloatScope scope(flushSubnormals);
    divide(huge, huge, quotients, 1);
  }
  EXPECT_FLOAT_EQ(quotients[0], 1);
  // All other quotients are rounded in their own type, even if a wider one would be more accurate.
  const float of32f[] = {5, 5}, by32f[] = {7, 0};
  ownVecDivComplex(by32f, of32f, quotients, 1);
  EXPECT_EQ(quotients[0], 35 * (1 / 49.0f));
  const double of64f[] = {5, 5}, by64f[] = {7, 0};
  ownVecDivComplex(by64f, of64f, c, 1);
  EXPECT_EQ(c[1], 35 * (1 / 49.0));

  const int32_t by[] = {0, 0, 0, 4, 1, 3}, of[] = {0, 5, -5, 6, INT_MIN, 3000};
  int32_t result[6];
  EXPECT_EQ(ownVecDiv_32s_Sfs(by, of, result, 6, -1), 1);
  EXPECT_EQ(std::vector<int32_t>(result, result + 6),
            (std::vector<int32_t>{0, INT_MAX, INT_MIN, 3, INT_MIN, 2000}));
}

// The summation order is fixed, whatever the alignment of the rows: each element is added to the
// lane of its position in its block, and the blocks of the tail get smaller and smaller.
template <typename T, typename Value>
void expectNorms() {
  T row1[40], row2[40];
  for (int i = 0; i < 40; ++i) {
    row1[i] = static_cast<T>(32767 * std::sin(i)), row2[i] = static_cast<T>(32767 * std::cos(i));
  }
  row1[2] = -32768, row2[2] = 32767;
  const T *const a = row1 + 1, *const b = row2 + 1;
  for (int count = 0; count < 40; ++count) {
    Value lanes[4][8] = {}, largest[2] = {}, norms[6];
    for (int i = 0, block = 32 / sizeof(Value); i < count; ++i) {
      while (i >= count / block * block) block /= 2;
      const Value value = a[i], difference = value - b[i];
      const Value terms[] = {
          std::abs(value), std::abs(difference), value * value, difference * difference};
      for (int t = 0; t < 4; ++t) lanes[t][i % block] += terms[t];
      for (int t = 0; t < 2; ++t) largest[t] = std::max(largest[t], terms[t]);
    }
    ownNormL1(a, count, norms);
    ownNormDiffL1(a, b, count, norms + 1);
    ownSumSqr(a, count, norms + 2);
    ownSumSqrDiff(a, b, count, norms + 3);
    ownNormInf(a, count, norms + 4);
    ownNormDiffInf(a, b, count, norms + 5);
    for (int t = 0; t < 4; ++t) {
      const Value* const v = lanes[t];
      EXPECT_EQ(norms[t], ((v[0] + v[4]) + (v[2] + v[6])) + ((v[1] + v[5]) + (v[3] + v[7])));
    }
    EXPECT_EQ(norms[4], largest[0]);
    EXPECT_EQ(norms[5], largest[1]);
  }
}

TEST(PairRows, ComputeNormsInAFixedOrder) {
  expectNorms<int16_t, int64_t>();
  expectNorms<float, float>();
  expectNorms<double, double>();
}

}  // namespace
}  // namespace nuqi::test
