/*
 * Checks the mean of one row of floats at every offset within 32 bytes, with values whose rounding
 * reveals how they were added, and then the order of the argument checks.
 */
#include "stats/row_mean.h"

#include <gtest/gtest.h>

#include <cstring>

namespace nuqi::test {
namespace {

// In single precision, adding 1 to 2^24 changes nothing, so the 1 that shares its lane is lost.
TEST(RowMean, DoesNotDependOnAlignment) {
  float values[64];
  std::fill_n(values, 64, 1.0f);
  values[0] = 0x1p24f, values[63] = -0x1p24f;
  for (int offset = 0; offset < 32; ++offset) {
    alignas(32) char memory[sizeof values + 32];
    std::memcpy(memory + offset, values, sizeof values);
    const auto* const row = reinterpret_cast<const float*>(memory + offset);
    float fast, accurate;
    EXPECT_EQ(ownVecMean_32f(row, 64, &fast, nuqHintFast), nuqOk);
    EXPECT_EQ(ownVecMean_32f(row, 64, &accurate, nuqHintNone), nuqOk);
    // The large values cancel out and leave 62 ones. In single precision one of them is lost,
    // wherever the row starts.
    EXPECT_EQ(fast, 61 / 64.0f) << offset;
    EXPECT_EQ(accurate, 62 / 64.0f) << offset;
  }
}

TEST(RowMean, ChecksPointersBeforeTheCount) {
  float a = 1;
  EXPECT_EQ(ownVecMean_32f(&a, 0, nullptr, nuqHintFast), nuqErrNullPointer);
  EXPECT_EQ(ownVecMean_32f(&a, 0, &a, nuqHintFast), nuqErrSize);
  EXPECT_EQ(a, 1);
}

}  // namespace
}  // namespace nuqi::test
