/*
 * Checks sorting and the search for extremes on short rows of floats, drawn from a small ordered
 * table so that duplicates are frequent. Each row is first searched without NaNs and compared with
 * the standard algorithms, then gets NaNs of both signs and is sorted in place. A second test
 * fixes the order in which arguments are checked.
 */
#include "toolkit/float_rows.h"

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

TEST(FloatRows, SortAndFindTheFirstExtremes) {
  const float ordered[] = {-NAN, -INFINITY, -2, -1e-40f, -0.0f, 0, 3, INFINITY, NAN};
  for (int count = 1; count < 80; ++count) {
    TestImage<float> row({count, 1, Placement::OddAddress}, 1), sorted = row;
    std::vector<int> ranks(count);
    std::vector<float> numbers(count);
    for (int i = 0; i < count; ++i) {
      // Ranks 1 to 7 leave out both NaNs, which the standard algorithms used below can't order.
      ranks[i] = 1 + randomEngine()() % 7;
      row.set(i, 0, 0, numbers[i] = ordered[ranks[i]]);
    }
    float extremes[4];
    int32_t min, max;
    EXPECT_EQ(ownVecMinIndex_32f(row.pixels(), count, extremes, &min), nuqOk);
    EXPECT_EQ(ownVecMaxIndx_32f(row.pixels(), count, extremes + 1, &max), nuqOk);
    EXPECT_EQ(ownVecMin_32f(row.pixels(), count, extremes + 2), nuqOk);
    EXPECT_EQ(ownVecMax_32f(row.pixels(), count, extremes + 3), nuqOk);
    EXPECT_EQ(min, std::min_element(numbers.begin(), numbers.end()) - numbers.begin());
    EXPECT_EQ(max, std::max_element(numbers.begin(), numbers.end()) - numbers.begin());
    for (int i = 0; i < 4; ++i) EXPECT_EQ(extremes[i], numbers[i % 2 == 0 ? min : max]);

    // If count is 1, both assignments hit the same element and -NAN remains. The expected order
    // comes from sorting ranks, because comparing floats can neither place NaNs nor tell -0.0f
    // from 0.
    ranks[0] = 8, ranks[count / 2] = 0;
    for (int i : {0, count / 2}) row.set(i, 0, 0, ordered[ranks[i]]);
    std::sort(ranks.begin(), ranks.end());
    sorted.forEach([&](int x, int, int) { sorted.set(x, 0, 0, ordered[ranks[x]]); });
    EXPECT_EQ(ownRadixSort_32f(row.pixels(), count, extremes), nuqOk);
    EXPECT_SAME_IMAGE(row, sorted) << count;
  }
}

TEST(FloatRows, CheckPointersBeforeCounts) {
  float a = 1;
  EXPECT_EQ(ownQuickSort_32f(nullptr, 0), nuqErrNullPointer);
  EXPECT_EQ(ownRadixSort_32f(&a, 0, nullptr), nuqErrNullPointer);
  EXPECT_EQ(ownRadixSort_32f(&a, 0, &a), nuqErrSize);
  EXPECT_EQ(ownVecMinIndex_32f(&a, 0, nullptr, nullptr), nuqErrNullPointer);
  EXPECT_EQ(ownVecMax_32f(&a, 0, &a), nuqErrSize);
  EXPECT_EQ(a, 1);

  int32_t size = 7;
  // The count is checked before the type, and a bad count leaves the size alone, while a bad type
  // sets it to 0.
  EXPECT_EQ(ownRadixSortWorkSize(0, 2, &size), nuqErrSize);
  EXPECT_EQ(size, 7);
  EXPECT_EQ(ownRadixSortWorkSize(1, 2, &size), nuqErrDataType);
  EXPECT_EQ(size, 0);
  for (const auto& [type, expected] : {std::pair(1, 1124), {5, 2312}, {13, 20976}, {19, 41952}}) {
    EXPECT_EQ(ownRadixSortWorkSize(100, type, &size), nuqOk);
    EXPECT_EQ(size, expected);
  }
}

}  // namespace
}  // namespace nuqi::test
