/*
 * Compares row functions for floats, complex numbers and narrow integers with scalar rules, bit by
 * bit where rounding or the sign of zero matters. Most tests run over a shared list of lengths, so
 * that whole blocks as well as remainders of various sizes occur, on rows that end at a guard
 * page. Some results depend on how a function splits its row or on the order of its operations,
 * and the expected values repeat that. Tests that change the floating-point state restore it
 * before they compare images.
 */
#include "toolkit/vector_rows.h"

#include <cmath>
#include <vector>

#include "core/float_environment.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

const std::vector<int> counts = {1, 2, 4, 7, 8, 9, 15, 16, 17, 20, 31, 32, 33, 48, 100};

// One row that ends at an unreadable page.
template <typename T>
TestImage<T> row(int count, int elements = 1) {
  return TestImage<T>({count, 1, Placement::EndsAtGuard}, elements);
}

TEST(VectorRows, SubtractAndScale) {
  for (int count : counts) {
    auto a = row<float>(count), b = row<float>(count), dst = row<float>(count), expected = dst;
    // A negative zero reveals whether special constants are handled by copying or by arithmetic.
    a.set(0, 0, 0, -0.0f);
    // The function under test runs while the arguments are evaluated, so dst is already filled
    // when the rule is applied.
    const auto expect = [&](NuqStatus status, auto rule) {
      EXPECT_EQ(status, nuqOk);
      expected.forEach([&](int x, int, int) {
        expected.set(x, 0, 0, rule(a.at(x, 0), b.at(x, 0)));
      });
      EXPECT_SAME_IMAGE(dst, expected) << count;
    };
    // The first operand is subtracted from the second, not the other way round.
    expect(ownVecSub_32f(a.pixels(), b.pixels(), dst.pixels(), count),
           [](float x, float y) { return y - x; });
    expect(ownVecSubC_32f(a.pixels(), 1.5f, dst.pixels(), count),
           [](float x, float) { return x - 1.5f; });
    // The row must come out unchanged. Plain subtraction would turn -0.0f into +0.0f, as -0.0f +
    // 0.0f is positive.
    expect(
        ownVecSubC_32f(a.pixels(), -0.0f, dst.pixels(), count), [](float x, float) { return x; });
    expect(ownVecMulC_32f(a.pixels(), 0.3f, dst.pixels(), count),
           [](float x, float) { return x * 0.3f; });
    // The result is +0.0f for all elements, though the product of -0.0f and 0 would be -0.0f.
    expect(ownVecMulC_32f(a.pixels(), 0, dst.pixels(), count), [](float, float) { return 0.0f; });
    expect(ownVecMulC_32f(a.pixels(), 1, dst.pixels(), count), [](float x, float) { return x; });
    // The rule ignores its arguments and counts down from the end by itself, so it relies on
    // forEach visiting x in ascending order.
    expect(ownVecFlip_32f(a.pixels(), dst.pixels(), count),
           [&, x = count](float, float) mutable { return a.at(--x, 0); });
    // Two flips in place, one through each function, have to restore the row.
    TestImage<float> flipped = dst;
    EXPECT_EQ(ownVecFlip_32f(dst.pixels(), dst.pixels(), count), nuqOk);
    EXPECT_EQ(ownVecFlip_32f_I(dst.pixels(), count), nuqOk);
    EXPECT_SAME_IMAGE(dst, flipped) << count;
  }
}

template <typename T>
void expectFlips() {
  for (int count : counts) {
    auto src = row<T>(count), dst = src, expected = src;
    expected.forEach([&](int x, int, int) { expected.set(x, 0, 0, src.at(count - 1 - x, 0)); });
    EXPECT_EQ(ownVecFlip(src.pixels(), dst.pixels(), count), nuqOk);
    EXPECT_SAME_IMAGE(dst, expected) << count;
    // The source may also be the destination. The expected row was taken from src before this call
    // overwrites it.
    EXPECT_EQ(ownVecFlip(src.pixels(), src.pixels(), count), nuqOk);
    EXPECT_SAME_IMAGE(src, expected) << count;
  }
}

TEST(VectorRows, FlipNarrowElements) {
  expectFlips<uint8_t>();
  expectFlips<int16_t>();
}

TEST(VectorRows, MultiplyComplexNumbers) {
  const auto fused = [](float a, float b, float c) { return std::fma(a, b, c); };
  for (int count : counts) {
    // The offset is in floats, so odd ones place a complex number across the 8-byte grid, and no
    // element can ever start at a multiple of 32 bytes.
    for (int offset = 0; offset < 8; ++offset) {
      alignas(32) float memory[2 * 110];
      auto* const buffer = reinterpret_cast<NuqComplex32f*>(memory + offset);
      auto a = row<float>(count, 2), b = row<float>(count, 2), dst = row<float>(count, 2);
      std::memcpy(buffer, b.pixels(), count * sizeof *buffer);
      const auto* const src = reinterpret_cast<const NuqComplex32f*>(a.pixels());
      ASSERT_EQ(ownVecMul_32fc(src, reinterpret_cast<const NuqComplex32f*>(b.pixels()),
                               reinterpret_cast<NuqComplex32f*>(dst.pixels()), count),
                nuqOk);
      ASSERT_EQ(ownVecMul_32fc_I(src, buffer, count), nuqOk);

      // In place, the blocks of eight elements start at a multiple of 32 bytes.
      const int head = (8 - offset) % 8 / 2;
      const bool hasBlocks = offset % 2 == 0 && count >= head + 8;
      const int blocksEnd = hasBlocks ? count - (count - head) % 8 : 0;
      for (int i = 0; i < count; ++i) {
        const float ar = a.at(i, 0, 0), ai = a.at(i, 0, 1), br = b.at(i, 0, 0), bi = b.at(i, 0, 1);
        const float re = fused(br, ar, -(bi * ai));
        // Both are the same sum, but a fused operation rounds only the other product beforehand:
        // bi * ar in the first, ai * br in the second. The last bit may therefore differ, and
        // elements outside the blocks use the second form.
        const float im = fused(br, ai, bi * ar), singleIm = fused(ar, bi, ai * br);
        ASSERT_EQ(dst.at(i, 0, 0), re) << i;
        ASSERT_EQ(dst.at(i, 0, 1), im) << i;
        ASSERT_EQ(buffer[i].re, re) << i;
        ASSERT_EQ(buffer[i].im, hasBlocks && i >= head && i < blocksEnd ? im : singleIm)
            << i << " of " << count << ", offset " << offset;
      }
    }
  }
}

TEST(VectorRows, Conjugate) {
  NuqComplex32f numbers[3] = {{1, 0.0f}, {-0.0f, -2}, {3, 4}}, conjugates[3];
  EXPECT_EQ(ownVecConj_32fc(numbers, conjugates, 3), nuqOk);
  EXPECT_TRUE(std::signbit(conjugates[0].im));
  EXPECT_EQ(conjugates[1].im, 2);
  EXPECT_EQ(conjugates[2].re, 3);
  // Negating -32768 saturates to 32767, while the real part keeps its value.
  int16_t integers[6] = {-32768, -32768, 5, 7, -32768, 0};
  ownMemConj_16sc(integers, integers, 3);
  const int16_t expected[6] = {-32768, 32767, 5, -7, -32768, 0};
  EXPECT_EQ(std::memcmp(integers, expected, sizeof expected), 0);
}

TEST(VectorRows, ComputeRootsWithoutTraps) {
  const std::vector<float> numbers = {4, 0.0f, -0.0f, 2, 1e-40f, INFINITY, 3, 1e30f, 5, 7};
  const uint32_t caller = ownGetMxcsr();
  for (int count : counts) {
    auto x = row<float>(count), y = row<float>(count), dst = row<float>(count), expected = dst;
    x.fillWith(numbers);
    expected.forEach([&](int i, int, int) { expected.set(i, 0, 0, std::sqrt(x.at(i, 0))); });
    ownSetMxcsr(0);  // all exceptions are unmasked and would trap
    EXPECT_EQ(ownSqrt_32f(x.pixels(), dst.pixels(), count), 0);
    // The unmasked state has to be back after the call. Only the overflow and inexact flags may
    // have been raised.
    EXPECT_EQ(ownGetMxcsr() & ~(mxcsr::overflowFlag | mxcsr::precisionFlag), 0u);
    ownSetMxcsr(caller);
    EXPECT_SAME_IMAGE(dst, expected) << count;

    expected.forEach([&](int i, int, int) {
      const float a = x.at(i, 0), b = y.at(i, 0);
      // The square of b is rounded before the fused addition, that of a isn't. For 1e30f the
      // square overflows to infinity, which is the expected result and not an error.
      expected.set(i, 0, 0, std::sqrt(std::fma(a, a, b * b)));
    });
    ownSetMxcsr(0);
    EXPECT_EQ(ownVecMagnitude_32f(x.pixels(), y.pixels(), dst.pixels(), count), nuqOk);
    ownSetMxcsr(caller);
    EXPECT_SAME_IMAGE(dst, expected) << count;

    // A negative number is reported through the return value and gives NaN. This call also works
    // in place.
    x.set(count - 1, 0, 0, -1);
    EXPECT_NE(ownSqrt_32f(x.pixels(), x.pixels(), count), 0);
    EXPECT_TRUE(std::isnan(x.at(count - 1, 0)));
  }
  EXPECT_EQ(ownSqrt_32f(nullptr, nullptr, 0), 0);
}

// The length is divided by 2^scaleFactor, rounded to nearest with ties to even, and saturated. So
// 3 and 4 with factor 1 give 2.5 and then 2, while -7 and 0 give 3.5 and then 4. With factor 16,
// -32768 and 0 give exactly 0.5 and then 0, but a y of 1 lifts the result just above 0.5, to 1,
// which is lost if the root is rounded to a float first.
TEST(VectorRows, ScaleMagnitudesOfIntegers) {
  struct {
    int16_t x, y;
    int32_t scaleFactor;
    int16_t length;
  } const cases[] = {
      {-1, 1, 0, 1},        {-32768, -32768, 0, 32767}, {3, 4, 1, 2},
      {-7, 0, 1, 4},        {-32768, -32768, 1, 23170}, {1, 1, -14, 23170},
      {-32768, 0, 16, 0},   {-32768, 1, 16, 1},         {-32768, -32768, INT32_MAX, 0},
      {0, 0, INT32_MIN, 0}, {0, -1, INT32_MIN, 32767},
  };
  for (const auto& [x, y, scaleFactor, length] : cases) {
    for (int count : counts) {
      auto a = row<int16_t>(count), b = a, dst = a, expected = a;
      a.fillWith({x}), b.fillWith({y}), expected.fillWith({length});
      // Rounding up would turn the 2.5 of the third case into 3.
      const uint32_t caller = ownSetRoundMode(mxcsr::roundUp);  // must not matter
      EXPECT_EQ(
          ownVecMagnitude_16s_Sfs(a.pixels(), b.pixels(), dst.pixels(), count, scaleFactor), nuqOk);
      ownSetMxcsr(caller);
      EXPECT_SAME_IMAGE(dst, expected) << x << ", " << y << ", " << scaleFactor;
    }
  }
}

TEST(VectorRows, JoinPartsOfWhichOneMayBeNull) {
  const float re[] = {1, 2, 3}, im[] = {-4, -5, -6};
  for (const auto& [hasRe, hasIm] : {std::pair(1, 1), {1, 0}, {0, 1}}) {
    NuqComplex32f numbers[3];
    // A part that is null counts as zeros, which is what the factors hasRe and hasIm below
    // express.
    EXPECT_EQ(ownVecReImToCplx_32f(hasRe ? re : nullptr, hasIm ? im : nullptr, numbers, 3), nuqOk);
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(numbers[i].re, hasRe * re[i]);
      EXPECT_EQ(numbers[i].im, hasIm * im[i]);
    }
    float parts[2][3];
    EXPECT_EQ(ownVecCplxToReIm_32fc(numbers, parts[0], parts[1], 3), nuqOk);
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(parts[0][i], numbers[i].re);
      EXPECT_EQ(parts[1][i], numbers[i].im);
    }
  }
}

TEST(VectorRows, CheckPointersBeforeCounts) {
  float a = 1;
  EXPECT_EQ(ownVecSub_32f(&a, nullptr, &a, 0), nuqErrNullPointer);
  EXPECT_EQ(ownVecSubC_32f(&a, 0, &a, 0), nuqErrSize);
  EXPECT_EQ(ownVecMulC_32f_I(1, nullptr, 1), nuqErrNullPointer);
  EXPECT_EQ(ownVecMagnitude_32f(&a, &a, &a, -1), nuqErrSize);
  EXPECT_EQ(ownVecFlip_32f(nullptr, nullptr, 0), nuqErrNullPointer);
  EXPECT_EQ(a, 1);
  int16_t b = 1;
  EXPECT_EQ(ownVecMagnitude_16s_Sfs(&b, nullptr, &b, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(ownVecMagnitude_16s_Sfs(&b, &b, &b, 0, 0), nuqErrSize);
  EXPECT_EQ(b, 1);
  NuqComplex32f c;
  EXPECT_EQ(ownVecReImToCplx_32f(&a, &a, nullptr, 0), nuqErrNullPointer);
  // The destination is checked first, then the count, and only then whether both parts are null.
  // The same two null parts therefore give a size error here and a pointer error with a count of
  // 1.
  EXPECT_EQ(ownVecReImToCplx_32f(nullptr, nullptr, &c, 0), nuqErrSize);
  EXPECT_EQ(ownVecReImToCplx_32f(nullptr, nullptr, &c, 1), nuqErrNullPointer);
  EXPECT_EQ(ownVecCplxToReIm_32fc(&c, &a, nullptr, 0), nuqErrNullPointer);
  EXPECT_EQ(ownVecCplxToReIm_32fc(&c, &a, &a, 0), nuqErrSize);
}

}  // namespace
}  // namespace nuqi::test
