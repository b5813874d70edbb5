/*
 * Checks nuqiScaleC, which multiplies by a constant and adds another, and nuqiScale, which maps
 * the range of an integer type or a given range of floats to bytes and back. The expected values
 * come from scalar models in the tests, which imitate the rounding of each variant, so the hint,
 * the types and the layout decide which formula applies. Macros combine a model with the matching
 * library call. The models round in the current mode, so a test that changes the mode has to
 * restore it.
 */
#include <nuqi/scale.h>

#include <cfenv>
#include <cmath>
#include <numeric>

#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// Rounds in the current mode and then saturates, which a cast doesn't do.
template <typename T>
T nearest(double value, double highest = std::numeric_limits<T>::max()) {
  // Floating-point results are neither rounded to integers nor limited.
  if constexpr (std::is_floating_point_v<T>) return static_cast<T>(value);
  const double lowest = std::numeric_limits<T>::lowest();
  // The negated comparison is also true for NaN, which thus becomes the lowest value: 0 for
  // unsigned types, -128 for int8_t.
  if (!(value > lowest)) return static_cast<T>(lowest);
  // The limit is applied before the conversion, since converting a value out of range is
  // undefined. For uint8_t, 300 becomes 255, and 2.5 becomes 2 in the default mode, which rounds
  // halves to even.
  return static_cast<T>(std::nearbyint(std::min(value, highest)));
}

// Models one element. The fused operation rounds the exact product and sum once, so a separate
// multiplication and addition could give a different result.
template <typename S, typename T>
T scaledByConstants(S element, double multiplier, double offset, NuqHint hint) {
  // Calculating in double takes the accurate hint, except from double to double, where it happens
  // with any hint.
  if (hint == nuqHintAccurate || (std::is_same_v<S, double> && std::is_same_v<T, double>)) {
    return nearest<T>(std::fma(static_cast<double>(element), multiplier, offset));
  }
  // Here the element and both constants are first rounded to float. A large int32_t can lose its
  // low bits before it is even multiplied.
  const float value = std::fma(
      static_cast<float>(element), static_cast<float>(multiplier), static_cast<float>(offset));
  // 2147483520 is the largest float below 2^31. So results of type int32_t saturate there and not
  // at 2147483647, while narrower types have a lower limit of their own.
  return nearest<T>(value, std::min<double>(std::numeric_limits<T>::max(), 2147483520));
}

// Some factors hit the limits exactly. For the byte 255, 257 gives 65535, the highest uint16_t,
// and an offset of 1 exceeds it by one. Likewise -128 * 255 - 128 is -32768, the lowest int16_t,
// and -129 falls just below. The return after a fatal failure stops the test, which would
// otherwise go on with the remaining factors.
#define EXPECT_SCALED(types, S, T)                                                        \
  for (NuqHint hint : {nuqHintNone, nuqHintAccurate}) {                                   \
    for (const auto& factors :                                                            \
         {std::pair{0.1, 3.7},                                                            \
          {1.0, 0x1p-52},                                                                 \
          {-1e5, 0.5},                                                                    \
          {257.0, 0.0},                                                                   \
          {257.0, 1.0},                                                                   \
          {-128.0, -128.0},                                                               \
          {-128.0, -129.0},                                                               \
          {1e300, 1.0},                                                                   \
          {nan, 0.0},                                                                     \
          {1.0, nan}}) {                                                                  \
      const double multiplier = factors.first, offset = factors.second;                   \
      const std::string name = std::string(#types) + " * " + std::to_string(multiplier);  \
      expectElements<T, S>(                                                               \
          {1, 1, name, wholeStepGeometries({1, 3, 8, 33, 70})},                           \
          [&](int, S a) { return scaledByConstants<S, T>(a, multiplier, offset, hint); }, \
          [&](auto& dst, auto& src) {                                                     \
            return nuqiScaleC_##types##_C1R(src.pixels(), src.step(), multiplier, offset, \
                                            dst.pixels(), dst.step(), dst.size(), hint);  \
          });                                                                             \
      if (HasFatalFailure()) return;                                                      \
    }                                                                                     \
  }
// Each line runs 20 combinations, ten pairs of factors with two hints. Integer results have to
// saturate, and NaN has to give the lowest value.
TEST(ScaleC, RoundsOnceAndSaturates) {
  EXPECT_SCALED(8u, uint8_t, uint8_t);
  EXPECT_SCALED(8u8s, uint8_t, int8_t);
  EXPECT_SCALED(8u16u, uint8_t, uint16_t);
  EXPECT_SCALED(8u16s, uint8_t, int16_t);
  EXPECT_SCALED(8s16u, int8_t, uint16_t);
  EXPECT_SCALED(8s64f, int8_t, double);
  EXPECT_SCALED(16u, uint16_t, uint16_t);
  EXPECT_SCALED(16u32f, uint16_t, float);
  EXPECT_SCALED(16s, int16_t, int16_t);
  EXPECT_SCALED(16s8s, int16_t, int8_t);
  EXPECT_SCALED(16s32s, int16_t, int32_t);
  EXPECT_SCALED(32s8u, int32_t, uint8_t);
  EXPECT_SCALED(32s, int32_t, int32_t);
  EXPECT_SCALED(32s64f, int32_t, double);
  EXPECT_SCALED(32f16s, float, int16_t);
  EXPECT_SCALED(32f, float, float);
  EXPECT_SCALED(64f8u, double, uint8_t);
  EXPECT_SCALED(64f32s, double, int32_t);
  EXPECT_SCALED(64f32f, double, float);
  EXPECT_SCALED(64f, double, double);
}

// The sums are 2.95, -2.45 and 1e10 + 0.25. Truncation gives 2 where the default mode would give
// 3, and the last one saturates.
TEST(ScaleC, FollowsTheCallersRoundingMode) {
  const float src[] = {2.7f, -2.7f, 1e10f};
  int8_t dst[3];
  std::fesetround(FE_TOWARDZERO);
  EXPECT_EQ(nuqiScaleC_32f8s_C1R(src, 12, 1, 0.25, dst, 3, {3, 1}, nuqHintNone), nuqOk);
  // Restored before the comparison, so that nothing after the call runs in the changed mode.
  std::fesetround(FE_TONEAREST);
  EXPECT_EQ(std::vector(dst, dst + 3), (std::vector<int8_t>{2, -2, 127}));
}

TEST(ScaleC, CopiesIfScalingChangesNothing) {
  // The checks are then those of the conversion, which takes any step.
  const int32_t src[] = {7, -1};
  float dst[2] = {};
  // The source step of 0 is accepted because a multiplier of 1 and an offset of 0 leave a plain
  // conversion.
  EXPECT_EQ(nuqiScaleC_32s32f_C1R(src, 0, 1, 0, dst, 8, {2, 1}, nuqHintNone), nuqOk);
  // With a multiplier of 2 the same step is an error.
  EXPECT_EQ(nuqiScaleC_32s32f_C1R(src, 0, 2, 0, dst, 8, {2, 1}, nuqHintNone), nuqErrStep);
  // The values are those of the first call. Had the second one written, they would be 14 and -2.
  EXPECT_EQ(dst[0], 7);
  EXPECT_EQ(dst[1], -1);
}

TEST(ScaleC, RoundsStepsDownAndWorksInPlace) {
  int16_t pixels[] = {1, 2, 3, 30000, 5, 6};
  // The step of 5 bytes counts as 4, or two elements, so the three rows are elements 0, 2 and 4:
  // 1, 3 and 5 become 3, 7 and 11. The elements between them must not change.
  EXPECT_EQ(nuqiScaleC_16s_C1IR(pixels, 5, 2, 1, {1, 3}, nuqHintNone), nuqOk);
  EXPECT_EQ(std::vector(pixels, pixels + 6), (std::vector<int16_t>{3, 2, 7, 30000, 11, 6}));
  // The product is -3e9, which is below even the range of int32_t, and must still saturate to the
  // lowest int16_t.
  EXPECT_EQ(nuqiScaleC_16s_C1IR(pixels + 3, 2, -1e5, 0, {1, 1}, nuqHintAccurate), nuqOk);
  EXPECT_EQ(pixels[3], -32768);
}

// This includes the lanes of a register that hold no pixels, where 0 times infinity would be
// invalid.
TEST(ScaleC, NothingTraps) {
  // Nine pixels leave one over after a block of 2, 4 or 8, so some register is only partly filled.
  const std::vector<uint8_t> src(9, 5);
  std::vector<double> dst(9);
  // Stays in effect until the end of the test, so the comparison below runs under it as well.
  const FloatScope scope(traps);
  EXPECT_EQ(
      nuqiScaleC_8u64f_C1R(src.data(), 9, HUGE_VAL, 0, dst.data(), 72, {9, 1}, nuqHintNone), nuqOk);
  EXPECT_EQ(dst, std::vector<double>(9, HUGE_VAL));
}

// The expected order is pointers, size and then step.
TEST(ScaleC, ChecksItsArgumentsInOrder) {
  double pixel = 0;
  const auto call = [&](const double* src, int step, double* dst, NuqSize size) {
    return nuqiScaleC_64f_C1R(src, step, 1, 0, dst, 8, size, nuqHintNone);
  };
  EXPECT_EQ(call(nullptr, 0, &pixel, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(call(&pixel, 0, &pixel, {1, 0}), nuqErrSize);
  // These factors change nothing either, but here a step of 0 is an error, unlike in the
  // conversion from 32s to 32f above.
  EXPECT_EQ(call(&pixel, 0, &pixel, {1, 1}), nuqErrStep);
}

// The nearest of 256 steps, counted from the lowest value of S; exact halves can't occur. The fast
// version also rounds up values that lie just below a half, in the lower 128 steps.
template <typename S>
uint8_t nearestByte(S element, NuqHint hint) {
  // Shifts the range to start at 0: for int16_t, -32768 becomes 0 and 32767 becomes 65535.
  const int64_t position = int64_t{element} - std::numeric_limits<S>::min();
  // This is 257 for 16 bits and 0x1010101 for 32 bits. Both are odd, which is why no value lies
  // exactly between two steps.
  const int64_t step = (int64_t{1} << (8 * sizeof(S))) / 255;
  // For 16 bits this is a remainder of 128, just below the half of 128.5. Position 128 gives (128
  // + 128) / 257 = 0 with the accurate hint, but 1 without it.
  const bool isSpecial = position % step == step / 2 && position / step < 128;
  return static_cast<uint8_t>(
      (position + step / 2) / step + (hint != nuqHintAccurate && isSpecial));
}

// Passes all values as one row, so the step is the size of the whole vector in bytes.
#define EXPECT_ALL_BYTES(type, S, values)                                                        \
  for (NuqHint hint : {nuqHintNone, nuqHintAccurate}) {                                          \
    const std::vector<S> src = values;                                                           \
    const int count = static_cast<int>(src.size()), step = count * static_cast<int>(sizeof(S));  \
    std::vector<uint8_t> dst(count), expected(count);                                            \
    for (int i = 0; i < count; ++i) expected[i] = nearestByte(src[i], hint);                     \
    EXPECT_EQ(                                                                                   \
        nuqiScale_##type##8u_C1R(src.data(), step, dst.data(), count, {count, 1}, hint), nuqOk); \
    EXPECT_EQ(dst, expected) << #type;                                                           \
  }

// Works for 16-bit types only: 65536 consecutive values, counted up from the lowest, contain each
// exactly once.
template <typename S>
std::vector<S> allValues() {
  std::vector<S> values(65536);
  std::iota(values.begin(), values.end(), std::numeric_limits<S>::min());
  return values;
}

// Values around every step and every half.
std::vector<int32_t> wideValues() {
  std::vector<int32_t> values;
  // The 256 positions are the exact steps, from 0 to 255 * 0x1010101 = 0xFFFFFFFF.
  for (int64_t position = 0; position < int64_t{1} << 32; position += 0x1010101) {
    // The distance 0x808080 is the one just below a half, where the fast version differs.
    // 0x1010100 is the last value before the next step.
    for (int64_t distance : {0, 1, 0x808079, 0x808080, 0x808081, 0x808082, 0x1010100}) {
      const int64_t value = std::numeric_limits<int32_t>::min() + position + distance;
      // At the last position every distance but 0 goes past the highest int32_t, so these values
      // are limited to it.
      values.push_back(static_cast<int32_t>(std::min<int64_t>(value, 0x7FFFFFFF)));
    }
  }
  return values;
}

TEST(Scale, FindsTheNearestByteForEveryValue) {
  EXPECT_ALL_BYTES(16u, uint16_t, allValues<uint16_t>());
  EXPECT_ALL_BYTES(16s, int16_t, allValues<int16_t>());
  EXPECT_ALL_BYTES(32s, int32_t, wideValues());
}

// Tests both directions. Upwards, a byte is multiplied by the step and added to the lowest value,
// so for int16_t 0 becomes -32768 and 255 becomes 255 * 257 - 32768 = 32767.
#define EXPECT_INTEGERS(type, S, layout)                                                      \
  expectElements<uint8_t, S>(                                                                 \
      {layout.channels, layout.processed, #type "8u_" #layout, topDownGeometries()},          \
      [](int, S a) { return nearestByte(a, nuqHintAccurate); },                               \
      [](auto& dst, auto& src) {                                                              \
        return nuqiScale_##type##8u_##layout##R(                                              \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), nuqHintAccurate); \
      });                                                                                     \
  expectElements<S, uint8_t>(                                                                 \
      {layout.channels, layout.processed, "8u" #type "_" #layout, topDownGeometries()},       \
      [](int, uint8_t a) {                                                                    \
        return a * ((int64_t{1} << (8 * sizeof(S))) / 255) + std::numeric_limits<S>::min();   \
      },                                                                                      \
      [](auto& dst, auto& src) {                                                              \
        return nuqiScale_8u##type##_##layout##R(                                              \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size());                  \
      })
// Three processed channels out of four mean AC4, for which both models use a different formula.
#define EXPECT_FLOATS(layout)                                                            \
  expectElements<uint8_t, float>(                                                        \
      {layout.channels, layout.processed, "32f8u_" #layout, topDownGeometries()},        \
      [](int, float a) {                                                                 \
        return floatToByte(a, -400, 500, layout.processed == 3 && layout.channels == 4); \
      },                                                                                 \
      [](auto& dst, auto& src) {                                                         \
        return nuqiScale_32f8u_##layout##R(                                              \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), -400, 500);  \
      });                                                                                \
  expectElements<float, uint8_t>(                                                        \
      {layout.channels, layout.processed, "8u32f_" #layout, topDownGeometries()},        \
      [](int, uint8_t a) {                                                               \
        return byteToFloat(a, -0.3f, 1, layout.processed == 3 && layout.channels == 4);  \
      },                                                                                 \
      [](auto& dst, auto& src) {                                                         \
        return nuqiScale_8u32f_##layout##R(                                              \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), -0.3f, 1);   \
      })
#define EXPECT_LAYOUT(layout)             \
  EXPECT_INTEGERS(16u, uint16_t, layout); \
  EXPECT_INTEGERS(16s, int16_t, layout);  \
  EXPECT_INTEGERS(32s, int32_t, layout);  \
  EXPECT_FLOATS(layout)

// AC4 is clamped to the range first, and the product is rounded as well.
uint8_t floatToByte(float value, float low, float high, bool isColour) {
  // The line through (low, 0) and (high, 255): at low, the product and the offset cancel out.
  const float factor = 255 / (high - low), offset = -(factor * low);
  // Without the clamp NaN reaches nearest and becomes 0.
  if (!isColour) return nearest<uint8_t>(std::fma(value, factor, offset));
  // NaN becomes high here, and so 255. It is tested separately because std::clamp can't order it.
  const float inRange = std::isnan(value) ? high : std::clamp(value, low, high);
  return nearest<uint8_t>(inRange * factor + offset);
}
// The roles are the reverse of those in floatToByte: here AC4 is the layout with the fused
// operation, and the others round the product first.
float byteToFloat(uint8_t value, float low, float high, bool isColour) {
  const float step = (high - low) / 255;
  return isColour ? std::fma(value, step, low) : value * step + low;
}

TEST(Scale, MapsRangesInEveryLayout) {
  EXPECT_LAYOUT(C1);
  EXPECT_LAYOUT(C3);
  EXPECT_LAYOUT(C4);
  EXPECT_LAYOUT(AC4);
}

TEST(Scale, HandlesSpecialFloats) {
  const float src[] = {NAN, INFINITY, -INFINITY, 0.5f}, huge = 3e38f;
  uint8_t all[4], colours[4] = {};
  // Truncation tells the two variants apart, as 0.5 * 255 = 127.5 lies exactly between two bytes.
  std::fesetround(FE_TOWARDZERO);
  EXPECT_EQ(nuqiScale_32f8u_C4R(src, 16, all, 4, {1, 1}, 0, 1), nuqOk);
  EXPECT_EQ(nuqiScale_32f8u_AC4R(src + 1, 16, colours, 4, {1, 1}, 0, 1), nuqOk);
  // The library must leave the mode of the caller as it was, even if it needs another one itself.
  EXPECT_EQ(std::fegetround(), FE_TOWARDZERO);
  std::fesetround(FE_TONEAREST);
  // The result 127 shows that C4 follows the mode of the caller.
  EXPECT_EQ(std::vector(all, all + 4), (std::vector<uint8_t>{0, 255, 0, 127}));
  // AC4 gives 128 for the same 0.5, so it rounds to the nearest in spite of the mode. The fourth
  // byte isn't written and stays 0.
  EXPECT_EQ(std::vector(colours, colours + 4), (std::vector<uint8_t>{255, 0, 128, 0}));
  EXPECT_EQ(nuqiScale_32f8u_AC4R(src, 16, colours, 4, {1, 1}, 0, 1), nuqOk);
  // The source now starts with NaN, which AC4 treats as the upper end of the range, while C4 made
  // it 0.
  EXPECT_EQ(colours[0], 255);
  // Callers may have unmasked exceptions, and use such values for pixels without data.
  const float noData = -1e30f;
  // The flags accumulate, so those raised by earlier calls have to be cleared first.
  std::feclearexcept(FE_ALL_EXCEPT);
  EXPECT_EQ(nuqiScale_32f8u_C1R(&noData, 4, all, 1, {1, 1}, 0, 1), nuqOk);
  // The product of about -2.55e32 fits no integer type, and converting it unlimited would raise
  // this flag.
  EXPECT_EQ(std::fetestexcept(FE_INVALID), 0);
  EXPECT_EQ(all[0], 0);
  // The width of this range overflows to infinity, so that every value becomes 0.
  EXPECT_EQ(nuqiScale_32f8u_C1R(src + 3, 4, all, 1, {1, 1}, -huge, huge), nuqOk);
  // The factor is 255 / infinity = 0, which makes the offset 0 as well.
  EXPECT_EQ(all[0], 0);
}

// The expected order is range, pointers, size and then step, with each call correcting the error
// that the previous one reported.
TEST(Scale, ChecksItsArgumentsInOrder) {
  const float src = 0;
  uint8_t dst;
  const auto call = [&](const float* pixels, int step, int width, float low, float high) {
    return nuqiScale_32f8u_C1R(pixels, step, &dst, 1, {width, 1}, low, high);
  };
  // A range with equal ends is empty.
  EXPECT_EQ(call(nullptr, 0, 0, 1, 1), nuqErrEmptyRange);
  EXPECT_EQ(call(nullptr, 0, 0, 0, 1), nuqErrNullPointer);
  EXPECT_EQ(call(&src, 0, 0, 0, 1), nuqErrSize);
  EXPECT_EQ(call(&src, 0, 1, 0, 1), nuqErrStep);
  // NaN as an upper end isn't reported as an empty range.
  EXPECT_EQ(call(&src, 4, 1, 0, NAN), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
