/*
 * Checks the transposing functions against a model that swaps x and y for each value. Sizes and
 * placements are combined for copies, and square images are also transposed in place. Further
 * tests cover a destination that overlaps its source, and the argument checks.
 */
#include <nuqi/transpose.h>

#include <array>
#include <numeric>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

template <typename T, typename Copying, typename InPlace>
void expectTransposed(const char* name, int channels, Copying copying, InPlace inPlace) {
  for (int width : {1, 3, 4, 5, 15, 16, 17, 33, 64, 65, 130}) {
    for (int height : {1, 2, 8, 17, 63, 65, 130}) {
      for (Placement placement : {Placement::EndsAtGuard, Placement::StartsAtGuard,
                                  Placement::OddAddress, Placement::BottomUp}) {
        const TestImage<T> src({width, height, placement}, channels);
        TestImage<T> dst({height, width, placement}, channels), expected = dst;
        // `expected` is `height` wide and `width` high, so its (x, y) is a valid (y, x) in `src`.
        expected.forEach([&](int x, int y, int c) { expected.set(x, y, c, src.at(y, x, c)); });
        ASSERT_EQ(copying(src.pixels(), src.step(), dst.pixels(), dst.step(), src.size()), nuqOk);
        ASSERT_SAME_IMAGE(dst, expected) << name << ", " << width << " x " << height;
        // In place, the image must keep its shape, so only squares go on. The two lists share the
        // sizes 1, 17, 65 and 130.
        if (width != height) continue;
        TestImage<T> image = src, expectedInPlace = src;
        src.forEach([&](int x, int y, int c) { expectedInPlace.set(x, y, c, src.at(y, x, c)); });
        ASSERT_EQ(inPlace(image.pixels(), image.step(), image.size()), nuqOk);
        ASSERT_SAME_IMAGE(image, expectedInPlace) << name << " in place, " << width;
      }
    }
  }
}

#define TRANSPOSED(T, type, layout)                                                           \
  expectTransposed<T>(#type " " #layout, layout.channels, nuqiTranspose_##type##_##layout##R, \
                      nuqiTranspose_##type##_##layout##IR);

TEST(Transpose, SwapsRowsAndColumns) {
  TRANSPOSED(uint8_t, 8u, C1);
  TRANSPOSED(uint8_t, 8u, C3);
  TRANSPOSED(uint8_t, 8u, C4);
  TRANSPOSED(uint16_t, 16u, C1);
  TRANSPOSED(uint16_t, 16u, C3);
  TRANSPOSED(int16_t, 16s, C4);
  TRANSPOSED(float, 32f, C1);
  TRANSPOSED(float, 32f, C3);
  TRANSPOSED(int32_t, 32s, C4);
}

TEST(Transpose, ReadsOverlappingPixelsBeforeItWritesAny) {
  std::array<int32_t, 24> memory;
  std::iota(memory.begin(), memory.end(), 0);
  // The steps are in bytes: source rows start at elements 0 and 8, destination rows of two at 3,
  // 5, 7 and so on up to 17. Writing the first pixel replaces the source's 3, which is needed
  // later at element 9. Elements 0 to 2 and 19 to 23 must stay as they are.
  ASSERT_EQ(nuqiTranspose_32s_C1R(&memory[0], 32, &memory[3], 8, {8, 2}), nuqOk);
  EXPECT_EQ(memory, (std::array<int32_t, 24>{0,  1, 2,  0, 8,  1, 9,  2,  10, 3,  11, 4,
                                             12, 5, 13, 6, 14, 7, 15, 19, 20, 21, 22, 23}));
}

TEST(Transpose, ChecksItsArguments) {
  uint8_t a[16] = {1, 2, 3, 4}, b[16] = {};
  EXPECT_EQ(nuqiTranspose_8u_C1R(a, 2, nullptr, 2, {0, 0}), nuqErrNullPointer);
  EXPECT_EQ(nuqiTranspose_8u_C1R(a, 2, b, 2, {2, 0}), nuqErrSize);
  EXPECT_EQ(nuqiTranspose_8u_C1IR(a, 2, {2, 1}), nuqErrSize);
  // Equal pointers mean in place: with one channel whatever the source's step, with more only if
  // both steps are the same.
  EXPECT_EQ(nuqiTranspose_8u_C1R(a, 99, a, 2, {2, 1}), nuqErrSize);
  EXPECT_EQ(nuqiTranspose_8u_C1R(a, 99, a, 2, {2, 2}), nuqOk);
  // The rows {1, 2} and {3, 4} became {1, 3} and {2, 4}. This also relies on the refused calls
  // above leaving `a` alone.
  EXPECT_EQ(a[1], 3);
  EXPECT_EQ(nuqiTranspose_8u_C3R(a, 6, a, 6, {2, 1}), nuqErrSize);
  EXPECT_EQ(b[0], 0);
}

}  // namespace
}  // namespace nuqi::test
