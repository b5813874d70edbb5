/*
 * Compares the block extremes from the nuqiBlockMinMax functions with a plain loop over the same
 * image. The shared template fills two expected grids, one element per block, along with the
 * extremes of the whole image, then calls the function with both outputs and with each one
 * missing. Separate tests pin down how NaNs pass through a block and which error wins if several
 * arguments are bad.
 */
#include <nuqi/block_min_max.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

template <typename T, typename Call>
void expectBlocks(Call call) {
  const NuqSize blocks[] = {
      {1, 1}, {2, 3}, {3, 2}, {7, 1}, {16, 16}, {33, 2}, {1000, 1000}, {4500, 2}};
  for (const NuqSize& block : blocks) {
    for (const Geometry& geometry : topDownGeometries(geometries({1, 3, 16, 17, 50, 131, 5000}))) {
      const TestImage<T> image(geometry, 1);
      // Rounds up, so partial blocks at the right and bottom edges get elements of their own. A
      // width of 5000 in blocks of 4500 gives (5000 + 4499) / 4500 = 2 columns, the second only
      // 500 wide.
      const Geometry grid = {
          (geometry.width + block.width - 1) / block.width,
          (geometry.height + block.height - 1) / block.height, geometry.placement};
      TestImage<T> min(grid, 1), max(grid, 1), expectedMin = min, expectedMax = max;
      T lowest = image.at(0, 0), highest = lowest, foundLowest, foundHighest;
      image.forEach([&](int x, int y, int) {
        const int column = x / block.width, row = y / block.height;
        // The top left element of a block replaces whatever the grid held before. This relies on
        // forEach reaching it before the rest of its block, or earlier extremes would be lost.
        const bool isFirst = x % block.width == 0 && y % block.height == 0;
        const T value = image.at(x, y);
        if (isFirst || value < expectedMin.at(column, row)) expectedMin.set(column, row, 0, value);
        if (isFirst || value > expectedMax.at(column, row)) expectedMax.set(column, row, 0, value);
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
      });
      const auto where = [&] {
        return testing::Message() << geometry << ", blocks " << block.width << " x "
                                  << block.height;
      };
      const auto src = image.pixels();
      ASSERT_EQ(call(src, image.step(), image.size(), min.pixels(), min.step(), max.pixels(),
                     max.step(), block, &foundLowest, &foundHighest),
                nuqOk);
      ASSERT_SAME_IMAGE(min, expectedMin) << where();
      ASSERT_SAME_IMAGE(max, expectedMax) << where();
      ASSERT_EQ(foundLowest, lowest) << where();
      ASSERT_EQ(foundHighest, highest) << where();

      // Either image may be null. The extremes of the whole image are found all the same.
      foundLowest = foundHighest = 0;
      // The step of a null image is ignored, so -1 must not cause an error.
      ASSERT_EQ(call(src, image.step(), image.size(), nullptr, -1, max.pixels(), max.step(), block,
                     &foundLowest, nullptr),
                nuqOk);
      ASSERT_EQ(foundLowest, lowest) << where();
      ASSERT_EQ(call(src, image.step(), image.size(), min.pixels(), min.step(), nullptr, -1, block,
                     nullptr, &foundHighest),
                nuqOk);
      ASSERT_EQ(foundHighest, highest) << where();
    }
  }
}

TEST(BlockMinMax, FindsTheExtremesOfEveryBlock) {
  expectBlocks<uint8_t>(nuqiBlockMinMax_8u_C1R);
  expectBlocks<uint16_t>(nuqiBlockMinMax_16u_C1R);
  expectBlocks<int16_t>(nuqiBlockMinMax_16s_C1R);
  expectBlocks<float>(nuqiBlockMinMax_32f_C1R);
}

// A NaN is replaced by the next element.
TEST(BlockMinMax, ReplacesNansByTheNextElement) {
  const float nan = std::nanf(""), src[] = {1, nan, 2, 1, nan, nan, nan, nan, 1};
  float min[3], max[3];
  ASSERT_EQ(
      nuqiBlockMinMax_32f_C1R(src, 36, {9, 1}, min, 12, max, 12, {3, 1}, nullptr, nullptr), nuqOk);
  // The first block is 1, NaN, 2: the NaN displaces the 1, then the 2 displaces the NaN. The
  // second ends in NaNs, so nothing displaces them.
  EXPECT_EQ(min[0], 2);
  EXPECT_EQ(max[0], 2);
  EXPECT_TRUE(std::isnan(min[1]) && std::isnan(max[1]));
  EXPECT_EQ(min[2], 1);
}

TEST(BlockMinMax, ChecksItsArgumentsInOrder) {
  const int16_t src[200] = {};
  int16_t min[4] = {77}, max[4] = {77}, total = 77;
  const auto call = [&](const int16_t* image, int step, NuqSize size, int16_t* blockMin,
                        int minStep, int16_t* blockMax, int maxStep, NuqSize block) {
    return nuqiBlockMinMax_16s_C1R(
        image, step, size, blockMin, minStep, blockMax, maxStep, block, &total, &total);
  };
  // Most failing calls also contain a fault that is checked later, here a width of 0, so the
  // result shows the order.
  EXPECT_EQ(call(nullptr, 0, {0, 1}, min, 8, max, 8, {30, 1}), nuqErrNullPointer);
  EXPECT_EQ(call(src, 0, {0, 1}, nullptr, 8, nullptr, 8, {30, 1}), nuqErrNullPointer);
  EXPECT_EQ(call(src, 0, {0, 1}, min, 8, max, 8, {0, 1}), nuqErrSize);
  EXPECT_EQ(call(src, 0, {100, 1}, min, 8, max, 8, {30, 0}), nuqErrSize);
  EXPECT_EQ(call(src, 199, {100, 1}, min, 8, max, 8, {30, 1}), nuqErrStep);
  // 100 elements in blocks of 30 make 4 blocks, or 8 bytes per output row, so 7 is too short.
  EXPECT_EQ(call(src, 200, {100, 1}, min, 7, max, 8, {30, 1}), nuqErrStep);
  EXPECT_EQ(call(src, 200, {100, 1}, min, 8, max, 7, {30, 1}), nuqErrStep);
  EXPECT_EQ(min[0] & max[0] & total, 77);
  EXPECT_EQ(call(src, 200, {100, 1}, min, 8, max, 8, {30, 1}), nuqOk);
  // Blocks may be of any size.
  EXPECT_EQ(call(src, 200, {100, 1}, min, 2, max, 2, {INT32_MAX, INT32_MAX}), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
