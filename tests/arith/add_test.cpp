/*
 * Checks the addition and subtraction of two images, copying and in place, against rules that
 * compute one element at a time. Macros build the names of the library forms and run each type and
 * layout through the shared image helpers. The remaining tests fix details that such a comparison
 * doesn't single out: the alpha channel of floats in place, which NaN survives, the dependence of
 * one row on the previous, sources that must not be read, and the order of argument checks.
 */
#include <nuqi/add.h>
#include <nuqi/add_constant.h>

#include <bit>
#include <climits>
#include <cstring>
#include <vector>

#include "tests/support/scale_factor.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// All forms for one type and layout: both operations, copying and in place, at each scale factor.
#define EXPECT_SCALED(T, type, layout, scaleFactors)                                            \
  for (int scaleFactor : scaleFactors) {                                                        \
    const auto add = [=](int, int64_t a, int64_t b) { return scaled<T>(a + b, scaleFactor); };  \
    const auto sub = [=](int, int64_t a, int64_t b) { return scaled<T>(b - a, scaleFactor); };  \
    const Elements elements{layout.channels, layout.processed,                                  \
                            #type "_" #layout ", scale factor " + std::to_string(scaleFactor)}; \
    EXPECT_OPERATION(Add, add, T, type, layout)                                                 \
    EXPECT_OPERATION(Sub, sub, T, type, layout)                                                 \
  }
// One rule serves both forms, so the operands must correspond: the in-place image takes the part
// of the second source. Subtraction is therefore the second minus the first, or image minus
// source.
#define EXPECT_OPERATION(operation, rule, T, type, layout)                                  \
  expectElements<T, T, T>(elements, rule, [=](auto& dst, auto& src1, auto& src2) {          \
    return nuqi##operation##_##type##_##layout##RSfs(                                       \
        src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(), dst.step(),   \
        dst.size(), scaleFactor);                                                           \
  });                                                                                       \
  expectElementsInPlace<T, T>(elements, rule, [=](auto& image, auto& src) {                 \
    return nuqi##operation##_##type##_##layout##IRSfs(                                      \
        src.pixels(), src.step(), image.pixels(), image.step(), image.size(), scaleFactor); \
  });

TEST(Add, ScalesRoundsAndSaturatesBytes) {
  // Sums and differences vanish at different points. At 9 the largest difference gives 255 / 512
  // and rounds to 0, while the largest sum still gives 510 / 512 and rounds to 1; at 10 both are
  // 0. INT_MIN and INT_MAX are far beyond the width of an integer, so they can't be used as shift
  // counts directly.
  const int scaleFactors[] = {INT_MIN, -8, -7, -1, 0, 1, 2, 5, 8, 9, 10, INT_MAX};
  EXPECT_SCALED(uint8_t, 8u, C1, scaleFactors);
  EXPECT_SCALED(uint8_t, 8u, C3, scaleFactors);
  EXPECT_SCALED(uint8_t, 8u, C4, scaleFactors);
  EXPECT_SCALED(uint8_t, 8u, AC4, scaleFactors);
}

TEST(Add, ScalesRoundsAndSaturates16Bits) {
  // At -15 a result of 1 becomes 32768, which fits 16u but saturates 16s at 32767. At -16 it
  // becomes 65536 and saturates both.
  const int scaleFactors[] = {INT_MIN, -16, -15, -3, 0, 1, 2, 16, 17, 18, INT_MAX};
  EXPECT_SCALED(uint16_t, 16u, C1, scaleFactors);
  EXPECT_SCALED(uint16_t, 16u, C3, scaleFactors);
  EXPECT_SCALED(uint16_t, 16u, C4, scaleFactors);
  EXPECT_SCALED(uint16_t, 16u, AC4, scaleFactors);
  EXPECT_SCALED(int16_t, 16s, C1, scaleFactors);
  EXPECT_SCALED(int16_t, 16s, C3, scaleFactors);
  EXPECT_SCALED(int16_t, 16s, C4, scaleFactors);
  EXPECT_SCALED(int16_t, 16s, AC4, scaleFactors);
}

#define EXPECT_FLOATS(operation, rule, layout)                                                    \
  expectElements<float, float, float>(                                                            \
      {layout.channels, layout.processed, #operation #layout}, rule,                              \
      [](auto& dst, auto& src1, auto& src2) {                                                     \
        return nuqi##operation##_32f_##layout##R(                                                 \
            src1.pixels(), src1.step(), src2.pixels(), src2.step(), dst.pixels(), dst.step(),     \
            dst.size());                                                                          \
      });                                                                                         \
  expectElementsInPlace<float, float>(                                                            \
      {layout.channels, layout.processed, #operation #layout}, rule, [](auto& image, auto& src) { \
        return nuqi##operation##_32f_##layout##IR(                                                \
            src.pixels(), src.step(), image.pixels(), image.step(), image.size());                \
      });

TEST(Add, AddsAndSubtractsFloats) {
  const auto add = [](int, float a, float b) { return a + b; };
  const auto sub = [](int, float a, float b) { return b - a; };
  EXPECT_FLOATS(Add, add, C1);
  EXPECT_FLOATS(Add, add, C3);
  EXPECT_FLOATS(Add, add, C4);
  EXPECT_FLOATS(Add, add, AC4);
  EXPECT_FLOATS(Sub, sub, C1);
  EXPECT_FLOATS(Sub, sub, C3);
  EXPECT_FLOATS(Sub, sub, C4);
  EXPECT_FLOATS(Sub, sub, AC4);
}

TEST(Add, AddsZeroToTheAlphaOfFloatsInPlace) {
  const float src[8] = {1, 2, 3, 4, 5, 6, 7, 8};
  float sum[8] = {1, 1, 1, -0.0f, 1, 1, 1, 9}, difference[8] = {1, 1, 1, -0.0f, 1, 1, 1, 9};
  // The source's alpha is not used: 9 stays 9 instead of becoming 17. The sign of -0 shows that a
  // 0 is added, since -0 + 0 is +0, whereas subtracting 0 keeps -0.
  EXPECT_EQ(nuqiAdd_32f_AC4IR(src, 32, sum, 32, {2, 1}), nuqOk);
  EXPECT_EQ(nuqiSub_32f_AC4IR(src, 32, difference, 32, {2, 1}), nuqOk);
  EXPECT_FALSE(std::signbit(sum[3]));
  EXPECT_TRUE(std::signbit(difference[3]));
  EXPECT_EQ(sum[7], 9);
  EXPECT_EQ(difference[7], 9);
}

TEST(Add, KeepsTheSecondOfTwoNansInTheWholeRow) {
  // 37 is no multiple of 4, 8 or 16, so code that works on whole vectors also has some elements
  // left over, and both parts must choose the same NaN.
  constexpr int width = 37;
  // Two quiet NaNs that differ only in their payload. NaNs never compare equal, so the rows are
  // compared as bytes below.
  const float first = std::bit_cast<float>(0x7FC00001), second = std::bit_cast<float>(0x7FC00002);
  const std::vector<float> src1(width, first), src2(width, second);
  std::vector<float> copied(width), inPlace = src2, withConstant = src2;
  EXPECT_EQ(nuqiAdd_32f_C1R(src1.data(), 0, src2.data(), 0, copied.data(), 0, {width, 1}), nuqOk);
  EXPECT_EQ(nuqiAdd_32f_C1IR(src1.data(), 0, inPlace.data(), 0, {width, 1}), nuqOk);
  EXPECT_EQ(nuqiAddC_32f_C1IR(first, withConstant.data(), 0, {width, 1}), nuqOk);
  for (const auto& row : {copied, inPlace, withConstant}) {
    EXPECT_EQ(std::memcmp(row.data(), src2.data(), width * sizeof(float)), 0);
  }
}

TEST(Add, ProcessesRowsFromTopToBottom) {
  // With a step of 0, every row of the source is added to the same destination row.
  const uint8_t src[6] = {1, 2, 10, 20, 100, 100};
  uint8_t dst[2] = {3, 4};
  // The sums 3 + 1 + 10 + 100 = 114 and 4 + 2 + 20 + 100 = 126 need each row to see the stored
  // result of the previous one; otherwise an addend would be lost. They stay below 255, so
  // saturation plays no part.
  EXPECT_EQ(nuqiAdd_8u_C1IRSfs(src, 2, dst, 0, {2, 3}, 0), nuqOk);
  EXPECT_EQ(dst[0], 114);
  EXPECT_EQ(dst[1], 126);
}

TEST(Add, DoesNotReadSourcesIfAllResultsAreZero) {
  void* const unreadable = mmap(nullptr, 4096, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  const auto* const src = static_cast<const uint16_t*>(unreadable);
  uint16_t dst[4] = {1, 2, 3, 4};
  // The largest 16u sum, 131070, is less than half of 2^18, so the result is 0 whatever the
  // sources hold. Reading them would crash.
  EXPECT_EQ(nuqiAdd_16u_C1RSfs(src, 8, src, 8, dst, 8, {4, 1}, 18), nuqOk);
  EXPECT_EQ(dst[0] | dst[1] | dst[2] | dst[3], 0);
  dst[3] = 4;
  // A difference is at most 65535, so 17 is already enough here. The copying form must leave the
  // alpha in dst[3] alone.
  EXPECT_EQ(nuqiSub_16u_AC4RSfs(src, 8, src, 8, dst, 8, {1, 1}, 17), nuqOk);
  EXPECT_EQ(dst[3], 4);
  munmap(unreadable, 4096);
}

TEST(Add, ChecksItsArgumentsInOrder) {
  uint8_t a[4] = {1, 2, 3, 4}, dst[4] = {9, 9, 9, 9};
  uint16_t* const none = nullptr;
  // The order depends on the form. C1 and AC4 report a null pointer before a width of 0. 8u C3
  // checks the width first, then the pointers, then the height, while 16u C3 reports even a height
  // of 0 before null pointers.
  EXPECT_EQ(nuqiAdd_8u_C1RSfs(a, 4, a, 4, nullptr, 4, {0, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiAdd_8u_AC4RSfs(a, 4, nullptr, 4, dst, 4, {0, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiAdd_8u_C3RSfs(a, 4, a, 4, nullptr, 4, {0, 1}, 0), nuqErrSize);
  EXPECT_EQ(nuqiAdd_8u_C3RSfs(a, 4, a, 4, nullptr, 4, {1, 0}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiAdd_16u_C3RSfs(none, 4, none, 4, none, 4, {1, 0}, 0), nuqErrSize);
  EXPECT_EQ(nuqiAdd_8u_C1RSfs(a, 4, a, 4, dst, 4, {-1, 1}, 99), nuqErrSize);
  EXPECT_EQ(nuqiAdd_8u_C4RSfs(a, 4, a, 4, dst, 4, {1, -1}, 99), nuqErrSize);
  for (uint8_t element : dst) EXPECT_EQ(element, 9);
}

TEST(Add, Takes64BitSizes) {
  const Geometry geometry{33, 3, Placement::BottomUp};
  // `expected` starts as a copy of dst, so elements that neither call writes compare equal. The
  // form with a 32-bit size provides the reference.
  TestImage<uint8_t> src1(geometry, 3), src2(geometry, 3), dst(geometry, 3), expected = dst;
  ASSERT_EQ(nuqiAdd_8u_C3RSfs(src1.pixels(), src1.step(), src2.pixels(), src2.step(),
                              expected.pixels(), expected.step(), src1.size(), 1),
            nuqOk);
  NuqSizeL size = src1.sizeL();
  EXPECT_EQ(nuqiAdd_8u_C3RSfs_L(src1.pixels(), src1.step(), src2.pixels(), src2.step(),
                                dst.pixels(), dst.step(), &size, 1),
            nuqOk);
  EXPECT_SAME_IMAGE(dst, expected);

  // An empty region is an error, but a success if a step exceeds 31 bits.
  uint8_t a[4] = {}, out[4] = {};
  size = {4, 0};
  EXPECT_EQ(nuqiAdd_8u_C1RSfs_L(a, 100, a, 4, out, 4, &size, 0), nuqErrSize);
  EXPECT_EQ(nuqiAdd_8u_C1RSfs_L(a, 0x7FFFFFFF, a, 4, out, 4, &size, 0), nuqOk);
  EXPECT_EQ(nuqiAdd_8u_C1RSfs_L(a, 4, a, 4, out, 4, nullptr, 0), nuqErrNullPointer);
  size = {4, 1};
  // A large step doesn't disable the check for null pointers.
  EXPECT_EQ(nuqiAdd_8u_C1RSfs_L(nullptr, 0x7FFFFFFF, a, 4, out, 4, &size, 0), nuqErrNullPointer);
}

}  // namespace
}  // namespace nuqi::test
