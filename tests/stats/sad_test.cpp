/*
 * Checks the sums of absolute differences between a template and each part of an image that it
 * fits into. A direct calculation fills the expected image, and a second template compares it with
 * the function's result for many sizes, types and placements. The other tests cover rounding,
 * scaling and saturation with single results, overlapping memory, and the order in which arguments
 * are checked. The scaled functions take one more argument than the one for floats, which small
 * lambdas add.
 */
#include <nuqi/sad.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Compares the template with every part of the image, element by element and row by row.
template <typename Sum, typename T, typename D, typename ToResult>
void sumDifferences(const TestImage<T>& src, const TestImage<T>& tpl, TestImage<D>& dst,
                    ToResult toResult) {
  dst.forEach([&](int x, int y, int) {
    Sum sum = 0;
    tpl.forEach([&](int i, int j, int) {
      // Both elements are converted before the subtraction, so that the difference is formed in
      // the type of the sum.
      sum += std::abs(Sum(src.at(x + i, y + j)) - Sum(tpl.at(i, j)));
    });
    dst.set(x, y, 0, toResult(sum));
  });
}

constexpr NuqSize templateSizes[] = {{1, 1}, {3, 2}, {8, 3}, {13, 1}, {40, 4}, {300, 2}};

template <typename Sum, typename T, typename D, typename ToResult, typename Call>
void expectDifferences(ToResult toResult, Call call) {
  for (const NuqSize& tplSize : templateSizes) {
    for (int columns : {1, 2, 7, 8, 15, 16, 17, 31, 33, 70}) {
      for (Placement placement : {Placement::EndsAtGuard, Placement::StartsAtGuard}) {
        // A template of width w fits into columns + w - 1 elements at exactly that many columns.
        // In the same way, the height leaves three rows of results.
        TestImage<T> src({columns + tplSize.width - 1, 2 + tplSize.height, placement}, 1);
        TestImage<T> tpl({tplSize.width, tplSize.height, placement}, 1);
        TestImage<D> dst({columns, 3, placement}, 1), expected = dst;
        sumDifferences<Sum>(src, tpl, expected, toResult);
        ASSERT_EQ(call(src.pixels(), src.step(), src.size(), tpl.pixels(), tpl.step(), tpl.size(),
                       dst.pixels(), dst.step(), nuqShapeValid),
                  nuqOk);
        ASSERT_SAME_IMAGE(dst, expected)
            << columns << " columns, template " << tplSize.width << " x " << tplSize.height;
      }
    }
  }
}

TEST(Sad, ComparesATemplateWithEveryPart) {
  // No sum needs saturation here: the largest template has 600 elements, and 600 * 65535 =
  // 39321000 fits into 32 bits.
  const auto toResult = [](int64_t sum) { return static_cast<int32_t>(sum); };
  expectDifferences<int64_t, uint8_t, int32_t>(
      toResult, [](auto... arguments) { return nuqiSAD_8u32s_C1RSfs(arguments..., 0); });
  // A factor of 32 has to give the same unscaled sums as 0.
  expectDifferences<int64_t, uint16_t, int32_t>(
      toResult, [](auto... arguments) { return nuqiSAD_16u32s_C1RSfs(arguments..., 32); });
  expectDifferences<int64_t, int16_t, int32_t>(
      toResult, [](auto... arguments) { return nuqiSAD_16s32s_C1RSfs(arguments..., 0); });
  expectDifferences<float, float, float>([](float sum) { return sum; }, nuqiSAD_32f_C1R);
}

TEST(Sad, RoundsTiesToEvenAndSaturates) {
  const uint8_t zero = 0;
  // The sum is divided by 2 to the power of the factor: 5 / 2 = 2.5 becomes 2, but 7 / 2 = 3.5
  // becomes 4. From 32 on the factor starts over, so 33 halves 255, and 127.5 becomes 128.
  const struct {
    uint8_t difference;
    int scaleFactor, result;
  } cases[] = {{1, 1, 0},  {3, 1, 2},   {5, 1, 2},    {7, 1, 4},      {6, 2, 2},     {10, 2, 2},
               {11, 2, 3}, {255, 9, 0}, {255, 31, 0}, {255, 32, 255}, {255, 33, 128}};
  for (const auto& [difference, scaleFactor, result] : cases) {
    int32_t dst;
    ASSERT_EQ(nuqiSAD_8u32s_C1RSfs(
                  &difference, 1, {1, 1}, &zero, 1, {1, 1}, &dst, 4, nuqShapeValid, scaleFactor),
              nuqOk);
    EXPECT_EQ(dst, result) << +difference << " with " << scaleFactor;
  }
  // Sums just below and just above 2^32, without and with space for a whole tile of results.
  const std::vector<uint16_t> low(65578), high(65578, 65535);
  for (int width : {65535, 65538}) {
    for (int more : {0, 40}) {
      int32_t dst[41];
      const auto sum = [&](int scaleFactor) {
        return nuqiSAD_16u32s_C1RSfs(
            low.data(), 2 * (width + more), {width + more, 1}, high.data(), 2 * width, {width, 1},
            dst, sizeof dst, nuqShapeValid, scaleFactor);
      };
      ASSERT_EQ(sum(0), nuqOk);
      EXPECT_EQ(dst[0], INT32_MAX);
      ASSERT_EQ(sum(18), nuqOk);
      // Both sums give 16384 after the division by 2^18. A sum that wrapped around at 2^32 would
      // leave 65534 for the wider template, and thus 0.
      EXPECT_EQ(dst[0], std::nearbyint(65535.0 * width / (1 << 18)));
    }
  }
}

TEST(Sad, RejectsOverlappingDestinations) {
  // All three images lie in the same memory, in rows of eight elements.
  std::vector<float> memory(8 * 12);
  // The arguments are indices of first elements, so 27 is row 3, column 3. The source is 3 x 4 and
  // the template 2 x 2, which makes the destination 2 x 3.
  const auto sum = [&](int src, int tpl, int dst) {
    return nuqiSAD_32f_C1R(
        &memory[src], 32, {3, 4}, &memory[tpl], 32, {2, 2}, &memory[dst], 32, nuqShapeValid);
  };
  EXPECT_EQ(sum(0, 3, 5), nuqOk);                 // side by side
  EXPECT_EQ(sum(24, 3, 27), nuqOk);               // the template above the destination
  EXPECT_EQ(sum(0, 4, 2), nuqErrNotSupported);    // overlaps the last column of the source
  // The destination covers rows 0 to 2 and the source starts in row 2, in columns that they share.
  EXPECT_EQ(sum(16, 56, 2), nuqErrNotSupported);  // the last row overlaps the source
  EXPECT_EQ(sum(0, 44, 40), nuqOk);               // below the source
  EXPECT_EQ(sum(48, 3, 11), nuqErrNotSupported);  // overlaps the template
  // The template ends in row 1 and the destination starts in row 2.
  EXPECT_EQ(sum(48, 3, 20), nuqOk);
  // Rows that start before those of the source and end after them.
  EXPECT_EQ(nuqiSAD_32f_C1R(
                &memory[2], 32, {4, 4}, &memory[72], 32, {1, 1}, &memory[1], 32, nuqShapeValid),
            nuqErrNotSupported);
  // Accepted calls write sums of zeros and rejected ones nothing, so the memory is still all 0.
  const std::vector<float> expected(memory.size());
  EXPECT_EQ(memory, expected);
}

TEST(Sad, ChecksItsArgumentsInOrder) {
  const int16_t src[4] = {}, tpl[1] = {};
  int32_t dst[4] = {77};
  const auto sum = [&](int srcStep, NuqSize srcSize, int tplStep, NuqSize tplSize, int dstStep,
                       int algorithm, int scaleFactor) {
    return nuqiSAD_16s32s_C1RSfs(
        src, srcStep, srcSize, tpl, tplStep, tplSize, dst, dstStep, algorithm, scaleFactor);
  };
  EXPECT_EQ(
      nuqiSAD_16s32s_C1RSfs(src, 0, {0, 0}, nullptr, 0, {0, 0}, dst, 0, 0, -1), nuqErrNullPointer);
  // Steps must be multiples of the element size, and they are checked before the sizes: 3 bytes
  // don't fit int16_t, and 6 don't fit the results of 4 bytes below.
  EXPECT_EQ(sum(3, {0, 0}, 2, {0, 0}, 4, 0, -1), nuqErrStep);
  EXPECT_EQ(sum(4, {0, 0}, 0, {0, 0}, 4, 0, -1), nuqErrStep);
  EXPECT_EQ(sum(4, {0, 0}, 2, {0, 0}, 6, 0, -1), nuqErrStep);
  EXPECT_EQ(sum(4, {2, 0}, 2, {1, 1}, 8, 0, -1), nuqErrSize);
  EXPECT_EQ(sum(4, {2, 2}, 2, {0, 1}, 8, 0, -1), nuqErrSize);
  // The kind of shape is checked before the scale factor, which is -1 here too.
  EXPECT_EQ(sum(4, {2, 2}, 2, {1, 1}, 8, nuqShapeSame, -1), nuqErrNotSupported);
  // The template is wider than the source, so there is no place for it.
  EXPECT_EQ(sum(4, {2, 2}, 2, {3, 1}, 8, nuqShapeValid, 0), nuqErrSize);
  EXPECT_EQ(sum(4, {2, 2}, 2, {1, 1}, 8, nuqShapeValid, -1), nuqErrBadArgument);
  EXPECT_EQ(dst[0], 77);

  int size = 77;
  const auto query = nuqiSADGetBufferSize;
  EXPECT_EQ(query({1, 1}, {1, 1}, nuqDataType8u, 1, nuqShapeValid, nullptr), nuqErrNullPointer);
  EXPECT_EQ(query({1, 1}, {1, 0}, nuqDataType32s, 1, nuqShapeValid, &size), nuqErrSize);
  // An unsupported type is reported before an unsupported number of channels.
  EXPECT_EQ(query({1, 1}, {1, 1}, nuqDataType32s, 3, nuqShapeValid, &size), nuqErrDataType);
  EXPECT_EQ(query({1, 1}, {1, 1}, nuqDataType8u, 3, nuqShapeValid, &size), nuqErrNotSupported);
  EXPECT_EQ(query({1, 1}, {1, 1}, nuqDataType8u, 1, nuqShapeFull, &size), nuqErrNotSupported);
  EXPECT_EQ(size, 77);
  EXPECT_EQ(query({1, 1}, {1, 1}, nuqDataType8u, 1, nuqShapeValid, &size), nuqOk);
  // The query succeeds with 0, so callers don't have to allocate anything.
  EXPECT_EQ(size, 0);
}

}  // namespace
}  // namespace nuqi::test
