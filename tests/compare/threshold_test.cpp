/*
 * Compares the threshold functions with rules written out per element, then checks NaN levels, odd
 * steps and the order of argument checks by hand. Numbers supplies levels and elements for each
 * type, and TEST_TYPE turns the levels into rules. The EXPECT macros pair a rule with a function
 * and its in-place twin, and expectThreshold runs both and compares the images with what the rule
 * gives.
 */
#include <nuqi/threshold.h>

#include <cmath>
#include <functional>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

constexpr float notANumber = std::numeric_limits<float>::quiet_NaN();
constexpr float infinity = std::numeric_limits<float>::infinity();

// Levels and values for up to four channels, and elements close to the levels.
template <typename T>
struct Numbers {
  // For uint8_t the levels are 100, 127, 1 and 254, so channels differ and a level taken from the
  // wrong channel shows.
  static constexpr T top = std::numeric_limits<T>::max(), bottom = std::numeric_limits<T>::min();
  T level[4] = {100, T(top / 2), T(bottom + 1), T(top - 1)};
  T value[4] = {7, 0, top, T(top / 2 + 1)};
  // No upper level may be under its lower one, or the two-level forms return nuqErrThresholdOrder.
  // Channels 1 and 3 have equal pairs, which must be accepted.
  T upper[4] = {101, T(top / 2), top, T(top - 1)};
  T upperValue[4] = {9, 8, 7, 6};
  std::vector<T> elements = {
      99,         100,           101, 102,        bottom,         T(bottom + 1), top,
      T(top - 1), T(bottom + 2), 0,   T(top / 2), T(top / 2 + 1), T(top / 2 - 1)};
};
// The general formulas don't suit float: its numeric_limits min() is the smallest positive normal
// number, and max() - 1 rounds back to max(). The NaN level is in the fourth channel, so among the
// layouts tested only C4 uses it.
template <>
struct Numbers<float> {
  float level[4] = {1, 0.0f, -0.0f, notANumber};
  float value[4] = {7, -5, 0.5f, 3};
  float upper[4] = {1, 2, infinity, 4};
  float upperValue[4] = {9, 8, 7, 6};
  // 1.00000012f is the next float above 1. The subnormal 1e-40f is above a zero level only if it
  // isn't flushed to zero. Both zeros are here because a clamped element equal to its level takes
  // the level's sign.
  std::vector<float> elements = {
      1,           0.0f,      -0.0f, notANumber, infinity,       -infinity,
      1.00000012f, 0.999999f, -3,    1e-40f,     -std::nanf("7")};
};

// The result for an element of a channel.
template <typename T>
using Rule = std::function<T(int, T)>;

// Tests a form on elements around its levels in every lane, copying and in place. It takes
// functions of fixed types, so that it is compiled once for each type rather than for each form.
template <typename T>
void expectThreshold(int channels, int processed, const char* name, const Rule<T>& rule,
                     const std::function<NuqStatus(const T*, int, T*, int, NuqSize)>& copying,
                     const std::function<NuqStatus(T*, int, NuqSize)>& inPlace) {
  // A copy of the geometry, since the height may be changed below.
  for (Geometry geometry : geometriesFor(channels, processed, topDownGeometries())) {
    // With one and four channels of wide elements, some forms round the step.
    if (geometry.placement == Placement::OddAddress && channels != 3) geometry.height = 1;
    TestImage<T> src(geometry, channels), dst(geometry, channels);
    src.fillWith(Numbers<T>().elements);
    // Both expectations start from what the target holds before the call, so channels beyond the
    // processed ones must keep dst's values when copying and src's in place.
    TestImage<T> image = src, expected = dst, expectedInPlace = src;
    src.forEach(
        [&](int x, int y, int c) {
          const T result = rule(c, src.at(x, y, c));
          expected.set(x, y, c, result);
          expectedInPlace.set(x, y, c, result);
        },
        processed);
    ASSERT_EQ(copying(src.pixels(), src.step(), dst.pixels(), dst.step(), src.size()), nuqOk);
    ASSERT_SAME_IMAGE(dst, expected) << name << ", " << geometry;
    ASSERT_EQ(inPlace(image.pixels(), image.step(), image.size()), nuqOk);
    ASSERT_SAME_IMAGE(image, expectedInPlace) << name << " in place, " << geometry;
  }
}

// Needs T and the rules in scope. An empty form gives names such as nuqiThreshold_8u_C1R. The pack
// stands for five arguments when copying and three in place, and the levels and values follow it.
#define EXPECT_THRESHOLD(form, code, layout, rule, ...)                            \
  expectThreshold<T>(                                                              \
      layout.channels, layout.processed, #form "_" #code "_" #layout, rule,        \
      [&](auto... image) {                                                         \
        return nuqiThreshold##form##_##code##_##layout##R(image..., __VA_ARGS__);  \
      },                                                                           \
      [&](auto... image) {                                                         \
        return nuqiThreshold##form##_##code##_##layout##IR(image..., __VA_ARGS__); \
      });

// The last parameter is pasted after the array name: [0] passes one number for C1, and nothing
// passes the whole array for several channels. The forms with an operator must agree with _GT and
// _LT.
#define EXPECT_CLAMPED(code, layout, of)                                        \
  EXPECT_THRESHOLD(, code, layout, toLevelAbove, n.level of, nuqCompareGreater) \
  EXPECT_THRESHOLD(, code, layout, toLevelBelow, n.level of, nuqCompareLess)    \
  EXPECT_THRESHOLD(_GT, code, layout, toLevelAbove, n.level of)                 \
  EXPECT_THRESHOLD(_LT, code, layout, toLevelBelow, n.level of)

// The rule for the lower side is a parameter because a NaN stays in C1 but is replaced in the
// other layouts.
#define EXPECT_REPLACED(code, layout, toValueBelow, of)                        \
  EXPECT_THRESHOLD(_GTVal, code, layout, toValueAbove, n.level of, n.value of) \
  EXPECT_THRESHOLD(_LTVal, code, layout, toValueBelow, n.level of, n.value of)

// The two-level form uses toValueOutside in C1 too, so there a NaN gets the lower value, unlike in
// the single-level C1 forms.
#define EXPECT_REPLACED_BY_SIDE(code, layout, toValueBelow, of)                                   \
  EXPECT_THRESHOLD(_Val, code, layout, toValueAbove, n.level of, n.value of, nuqCompareGreater)   \
  EXPECT_THRESHOLD(_Val, code, layout, toValueBelow, n.level of, n.value of, nuqCompareLess)      \
  EXPECT_THRESHOLD(_LTValGTVal, code, layout, toValueOutside, n.level of, n.value of, n.upper of, \
                   n.upperValue of)

// NaNs become the level when they are clamped. They stay as they are when compared with an upper
// level, and count as below a lower one, except in C1 images with a single level.
#define TEST_TYPE(code, Type)                                                                 \
  TEST(Threshold, ReplacesElementsBeyondTheirLevel_##code) {                                  \
    using T = Type;                                                                           \
    const Numbers<T> n;                                                                       \
    const Rule<T> toLevelAbove = [&](int c, T x) { return x < n.level[c] ? x : n.level[c]; }; \
    const Rule<T> toLevelBelow = [&](int c, T x) { return x > n.level[c] ? x : n.level[c]; }; \
    const Rule<T> toValueAbove = [&](int c, T x) { return x > n.level[c] ? n.value[c] : x; }; \
    const Rule<T> toValueBelow = [&](int c, T x) { return x < n.level[c] ? n.value[c] : x; }; \
    const Rule<T> toValueUnlessAtLeast = [&](int c, T x) {                                    \
      return x >= n.level[c] ? x : n.value[c];                                                \
    };                                                                                        \
    const Rule<T> toValueOutside = [&](int c, T x) {                                          \
      return x > n.upper[c] ? n.upperValue[c] : toValueUnlessAtLeast(c, x);                   \
    };                                                                                        \
    EXPECT_CLAMPED(code, C1, [0])                                                             \
    EXPECT_CLAMPED(code, C3, )                                                                \
    EXPECT_CLAMPED(code, AC4, )                                                               \
    EXPECT_REPLACED(code, C1, toValueBelow, [0])                                              \
    EXPECT_REPLACED(code, C3, toValueUnlessAtLeast, )                                         \
    EXPECT_REPLACED(code, C4, toValueUnlessAtLeast, )                                         \
    EXPECT_REPLACED(code, AC4, toValueUnlessAtLeast, )                                        \
    EXPECT_REPLACED_BY_SIDE(code, C1, toValueBelow, [0])                                      \
    EXPECT_REPLACED_BY_SIDE(code, C3, toValueUnlessAtLeast, )                                 \
    EXPECT_REPLACED_BY_SIDE(code, AC4, toValueUnlessAtLeast, )                                \
  }

// Integers have no NaN, so for them toValueBelow and toValueUnlessAtLeast give the same results.
TEST_TYPE(8u, uint8_t)
TEST_TYPE(16u, uint16_t)
TEST_TYPE(16s, int16_t)
TEST_TYPE(32f, float)

TEST(Threshold, AcceptsNanLevels) {
  const float src[3] = {-1, notANumber, 5};
  float dst[3];
  const auto expect = [&](float first, float second, float third) {
    // NaN never equals itself, so two NaNs are matched by isnan.
    const float expected[3] = {first, second, third};
    for (int i = 0; i < 3; ++i) {
      EXPECT_TRUE(dst[i] == expected[i] || (std::isnan(dst[i]) && std::isnan(expected[i]))) << i;
    }
  };
  // No element is less than NaN, so the clamp picks the level each time.
  EXPECT_EQ(nuqiThreshold_GT_32f_C1R(src, 12, dst, 12, {3, 1}, notANumber), nuqOk);
  expect(notANumber, notANumber, notANumber);
  EXPECT_EQ(nuqiThreshold_LTVal_32f_C1R(src, 12, dst, 12, {3, 1}, notANumber, 7), nuqOk);
  expect(-1, notANumber, 5);
  // A NaN level doesn't count as a wrong order. -1 and NaN aren't at least 0 and become 7, while 5
  // > NaN is false, so 5 stays.
  EXPECT_EQ(nuqiThreshold_LTValGTVal_32f_C1R(src, 12, dst, 12, {3, 1}, 0, 7, notANumber, 8), nuqOk);
  expect(7, 7, 5);
  // Everything counts as below a NaN, but elements above the upper level still get its value.
  EXPECT_EQ(nuqiThreshold_LTValGTVal_32f_C1R(src, 12, dst, 12, {3, 1}, notANumber, 7, 1, 8), nuqOk);
  expect(7, 7, 8);
}

TEST(Threshold, RoundsOnlySomeStepsDown) {
  // Rows of two elements, with a step of five bytes.
  const int16_t src[5] = {1, 2, 3, 4, 5};
  int16_t dst[4] = {};
  // The step of 5 is rounded down to 4, so the second row starts at src[2], which is 3.
  EXPECT_EQ(nuqiThreshold_GT_16s_C1R(src, 5, dst, 4, {2, 2}, 100), nuqOk);
  EXPECT_EQ(dst[2], 3);
  // Here the step stays 5. The second row starts at the high byte of 3, which is 0, followed by
  // the low byte of 4, giving 0x400 in little-endian order. The levels span the whole type, so
  // nothing is replaced.
  EXPECT_EQ(nuqiThreshold_LTValGTVal_16s_C1R(src, 5, dst, 4, {2, 2}, -32768, 0, 32767, 0), nuqOk);
  EXPECT_EQ(dst[2], 0x400);

  // The ninth float keeps a second row at byte 19 inside the array, as it would end at byte 35 of
  // 36.
  const float pixels[9] = {1, 2, 3, 4, 5, 6, 7, 8, 9}, low[3] = {}, value[3] = {};
  float result[8] = {};
  // 19 is rounded down to 16, so the second pixel starts at pixels[4].
  EXPECT_EQ(nuqiThreshold_LTVal_32f_AC4R(pixels, 19, result, 16, {1, 2}, low, value), nuqOk);
  EXPECT_EQ(result[4], 5);
  // 17 isn't rounded, so the second pixel is read one byte late. The result still holds 5 from the
  // call before, so this one must overwrite it.
  EXPECT_EQ(nuqiThreshold_LT_32f_AC4R(pixels, 17, result, 16, {1, 2}, low), nuqOk);
  EXPECT_NE(result[4], 5);
}

TEST(Threshold, ChecksItsArgumentsInOrder) {
  uint8_t a[12] = {}, dst[12] = {9, 9, 9};
  const uint8_t level[3] = {1, 2, 3};
  const uint8_t* const none = nullptr;
  const NuqCompareOp equal = nuqCompareEqual, less = nuqCompareLess;
  // Most calls break two rules at once, and the error returned shows which is checked first: here
  // the null pointer comes before the size and the step.
  EXPECT_EQ(nuqiThreshold_8u_C1R(a, 0, nullptr, 9, {0, 1}, 1, equal), nuqErrNullPointer);
  EXPECT_EQ(nuqiThreshold_8u_C1R(a, 0, dst, 9, {0, 1}, 1, equal), nuqErrSize);
  EXPECT_EQ(nuqiThreshold_8u_C1R(a, 9, dst, -9, {3, 1}, 1, equal), nuqErrStep);
  EXPECT_EQ(nuqiThreshold_8u_C1R(a, 9, dst, 9, {3, 1}, 1, equal), nuqErrNotSupported);
  EXPECT_EQ(nuqiThreshold_Val_8u_C1R(a, 0, dst, 9, {3, 1}, 1, 0, equal), nuqErrStep);
  // The null level comes before the unsupported operator, but after the step in the next call.
  EXPECT_EQ(nuqiThreshold_8u_C3R(a, 9, dst, 9, {1, 1}, none, equal), nuqErrNullPointer);
  EXPECT_EQ(nuqiThreshold_8u_C3R(a, 9, dst, 0, {1, 1}, none, equal), nuqErrStep);
  // The _Val form with three channels is the other way round: the operator is checked before even
  // the source pointer.
  EXPECT_EQ(nuqiThreshold_Val_8u_C3R(none, 9, dst, 9, {1, 1}, level, level, 1), nuqErrNotSupported);
  EXPECT_EQ(nuqiThreshold_Val_8u_C3R(a, 9, dst, 9, {1, 1}, level, none, less), nuqErrNullPointer);
  // The size is checked before the null values.
  EXPECT_EQ(nuqiThreshold_GTVal_8u_C4R(a, 9, dst, 9, {1, 0}, level, none), nuqErrSize);
  EXPECT_EQ(
      nuqiThreshold_LTValGTVal_8u_C1R(a, 9, dst, 9, {1, 1}, 200, 0, 100, 0), nuqErrThresholdOrder);
  EXPECT_EQ(nuqiThreshold_LTValGTVal_8u_AC4R(a, 9, dst, 9, {1, 1}, level, level, level, none),
            nuqErrNullPointer);
  // Only channel c has its levels in the wrong order, 6 over 5, so a check of the first channel
  // alone would fail this test.
  for (int c = 0; c < 3; ++c) {
    const int16_t upper[3] = {5, 5, 5};
    int16_t lower[3] = {5, 5, 5}, image[4] = {};
    lower[c] = 6;
    EXPECT_EQ(nuqiThreshold_LTValGTVal_16s_C3IR(image, 6, {1, 1}, lower, lower, upper, upper),
              nuqErrThresholdOrder);
    EXPECT_EQ(nuqiThreshold_LTValGTVal_16s_AC4IR(image, 8, {1, 1}, lower, lower, upper, upper),
              nuqErrThresholdOrder);
  }
  // The rejected calls must leave the destination as it was.
  EXPECT_EQ(dst[0] & dst[1] & dst[2], 9);
}

}  // namespace
}  // namespace nuqi::test
