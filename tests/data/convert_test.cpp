/*
 * Checks pixel conversions against models that compute in double, where the integers and floats
 * used here are exact. Conversions without a rounding mode go through expectElements with
 * saturated as the rule, those with a mode through expectRounded with rounded, and packed bits
 * through expectBitsOf. Macros paste the function names together and supply the rule, including
 * what NaNs become, which differs between functions and even layouts. Two tests change the
 * floating-point state of the thread, so what they compute and compare depends on where they
 * change it and restore it. The last test fixes the order of the argument checks.
 */
#include <nuqi/convert.h>

#include <climits>
#include <cmath>

#include "core/float_environment.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Saturates a value to the range of T.
template <typename T>
T saturated(double value) {
  // The limits are compared before the cast, because casting a double that does not fit to an
  // integer is undefined. NaNs fail both comparisons and would reach the cast, so callers must
  // handle them first when T is an integer. Floating-point types skip this, as their min() is the
  // smallest positive normal number, not the lowest.
  if constexpr (std::is_integral_v<T>) {
    if (value <= std::numeric_limits<T>::min()) return std::numeric_limits<T>::min();
    if (value >= std::numeric_limits<T>::max()) return std::numeric_limits<T>::max();
  }
  return static_cast<T>(value);
}

// Some functions refuse steps below 1. For the others, negative steps lead upwards, and a step of 0
// stays in the same row.
enum Steps {
  Refused,
  Any
};

std::vector<Geometry> geometriesFor(Steps steps) {
  return steps == Refused ? topDownGeometries() : geometries();
}

// Tries a source step of 0 and then a negative destination step. The image has a single row, so
// the step does not affect which elements are used, and calls that succeed stay within the arrays.
template <typename S, typename T, typename Call>
void expectSteps(Steps steps, const char* name, Call call) {
  const S src[4] = {};
  T dst[4] = {};
  const NuqStatus expected = steps == Refused ? nuqErrStep : nuqOk;
  EXPECT_EQ(call(src, 0, dst, 8, NuqSize{1, 1}), expected) << name;
  EXPECT_EQ(call(src, 8, dst, -8, NuqSize{1, 1}), expected) << name;
}

// The suffix completes the function's name, such as 8s8u with C1 and Rs. The last expansion has no
// semicolon, so uses of the macro supply it. Sources are integers of at most 32 bits, which
// convert to the double parameter of saturated exactly.
#define EXPECT_SATURATED(types, S, T, layout, suffix, steps)                         \
  expectElements<T, S>(                                                              \
      {layout.channels, layout.processed, #types "_" #layout, geometriesFor(steps)}, \
      [](int, S a) { return saturated<T>(a); },                                      \
      [](auto& dst, auto& src) {                                                     \
        return nuqiConvert_##types##_##layout##suffix(                               \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size());         \
      });                                                                            \
  expectSteps<S, T>(steps, #types "_" #layout, nuqiConvert_##types##_##layout##suffix)
#define EXPECT_SATURATED_LAYOUTS(types, S, T, steps) \
  EXPECT_SATURATED(types, S, T, C1, R, steps);       \
  EXPECT_SATURATED(types, S, T, C3, R, steps);       \
  EXPECT_SATURATED(types, S, T, C4, R, steps);       \
  EXPECT_SATURATED(types, S, T, AC4, R, steps)

// Clamping shows where the target has a smaller range or no sign: 300 becomes 255 in 8u, and -1
// becomes 0 in 32u. The last argument records how each function treats steps below 1, which is not
// uniform.
TEST(Convert, SaturatesWhatDoesNotFit) {
  EXPECT_SATURATED_LAYOUTS(8u16s, uint8_t, int16_t, Refused);
  EXPECT_SATURATED_LAYOUTS(8u16u, uint8_t, uint16_t, Refused);
  EXPECT_SATURATED_LAYOUTS(8u32s, uint8_t, int32_t, Refused);
  EXPECT_SATURATED_LAYOUTS(8u32f, uint8_t, float, Refused);
  EXPECT_SATURATED_LAYOUTS(8s32s, int8_t, int32_t, Refused);
  EXPECT_SATURATED_LAYOUTS(8s32f, int8_t, float, Refused);
  EXPECT_SATURATED_LAYOUTS(16u8u, uint16_t, uint8_t, Refused);
  EXPECT_SATURATED_LAYOUTS(16u32s, uint16_t, int32_t, Any);
  EXPECT_SATURATED_LAYOUTS(16u32f, uint16_t, float, Refused);
  EXPECT_SATURATED_LAYOUTS(16s8u, int16_t, uint8_t, Refused);
  EXPECT_SATURATED_LAYOUTS(16s32s, int16_t, int32_t, Any);
  EXPECT_SATURATED_LAYOUTS(16s32f, int16_t, float, Refused);
  EXPECT_SATURATED_LAYOUTS(32s8u, int32_t, uint8_t, Refused);
  EXPECT_SATURATED_LAYOUTS(32s8s, int32_t, int8_t, Refused);
  EXPECT_SATURATED(8s8u, int8_t, uint8_t, C1, Rs, Any);
  EXPECT_SATURATED(8s16u, int8_t, uint16_t, C1, Rs, Any);
  EXPECT_SATURATED(8s16s, int8_t, int16_t, C1, R, Any);
  EXPECT_SATURATED(8s32u, int8_t, uint32_t, C1, Rs, Any);
  EXPECT_SATURATED(8s64f, int8_t, double, C1, R, Refused);
  EXPECT_SATURATED(16u32u, uint16_t, uint32_t, C1, R, Any);
  EXPECT_SATURATED(16s16u, int16_t, uint16_t, C1, Rs, Any);
  EXPECT_SATURATED(16s32u, int16_t, uint32_t, C1, Rs, Any);
  EXPECT_SATURATED(32s32u, int32_t, uint32_t, C1, Rs, Any);
  EXPECT_SATURATED(32s32f, int32_t, float, C1, R, Any);
}

// A float has 24 significant bits, so 2^24 + 1 and 2^24 + 3 lie halfway between two floats.
// Rounding to nearest picks the even neighbours 2^24 and 2^24 + 4, truncation gives 2^24 and 2^24
// + 2. Likewise INT_MAX becomes 2^31 or 2^31 - 128, while the powers of two stay exact.
TEST(Convert, RoundsLargeIntegersInTheCallersMode) {
  const std::vector<uint32_t> unsignedSrc = {(1 << 24) + 1, (1 << 24) + 3, UINT_MAX, 1u << 31};
  const std::vector<float> unsignedNearest = {0x1p24f, 0x1p24f + 4, 0x1p32f, 0x1p31f};
  const std::vector<float> unsignedTruncated = {0x1p24f, 0x1p24f + 2, 0x1.fffffep31f, 0x1p31f};
  const std::vector<int32_t> src = {(1 << 24) + 1, (1 << 24) + 3, INT_MAX, INT_MIN};
  const std::vector<float> nearest = {0x1p24f, 0x1p24f + 4, 0x1p31f, -0x1p31f};
  const std::vector<float> truncated = {0x1p24f, 0x1p24f + 2, 0x1.fffffep30f, -0x1p31f};
  std::vector<float> dst(4);
  EXPECT_EQ(nuqiConvert_32s32f_C1R(src.data(), 16, dst.data(), 16, {4, 1}), nuqOk);
  EXPECT_EQ(dst, nearest);
  EXPECT_EQ(nuqiConvert_32u32f_C1R(unsignedSrc.data(), 16, dst.data(), 16, {4, 1}), nuqOk);
  EXPECT_EQ(dst, unsignedNearest);
  // Stays in effect until the end of the test, so both conversions below have to truncate. The
  // expected values are already stored by now and do not depend on the mode.
  const FloatScope scope(towardZero);
  EXPECT_EQ(nuqiConvert_32s32f_C1R(src.data(), 16, dst.data(), 16, {4, 1}), nuqOk);
  EXPECT_EQ(dst, truncated);
  EXPECT_EQ(nuqiConvert_32u32f_C1R(unsignedSrc.data(), 16, dst.data(), 16, {4, 1}), nuqOk);
  EXPECT_EQ(dst, unsignedTruncated);
}

// The value times 2 to the power of minus the scale factor, rounded in the given mode and
// saturated. A double holds it exactly.
template <typename T>
T rounded(double value, int mode, int scaleFactor) {
  // Clamping first avoids negating INT_MIN, which would overflow. A positive factor divides: 5
  // with factor 1 is 2.5.
  const double scaled = std::ldexp(value, -std::clamp(scaleFactor, -1000, 1000));
  if (mode == 0) return saturated<T>(std::trunc(scaled));
  // nearbyint follows the current rounding mode, so this relies on the default of nearest with
  // ties to even: 2.5 gives 2.
  if (mode == 1) return saturated<T>(std::nearbyint(scaled));
  // Halves go away from zero, and -2.5 gives -3. Modes other than 0 and 1 end up here too.
  return saturated<T>(std::copysign(std::floor(std::fabs(scaled) + 0.5), scaled));
}

// Runs call(dst, src, mode) in every mode over images that are filled with these values, of which
// up to 400 fit.
template <typename S, typename T, typename Rule, typename Call>
void expectRounded(const Elements& elements, const std::vector<S>& values, Rule rule, Call call) {
  // 7 and -1 are no modes of their own and are expected to act like 2.
  for (int mode : {0, 1, 2, 7, -1}) {
    // Two rows of 200 hold the whole list from integersAroundPowersOfTwo, which has 390 values for
    // uint32_t. Narrower images see only the beginning of a list.
    for (int width : {1, 2, 5, 8, 9, 16, 31, 200}) {
      const Geometry geometry{width, 2, Placement::EndsAtGuard};
      TestImage<S> src(geometry, elements.channels);
      // expected starts as a copy of dst, so channels that are not processed must come through the
      // call unchanged.
      TestImage<T> dst(geometry, elements.channels), expected = dst;
      src.fillWith(values);
      expected.forEach(
          [&](int x, int y, int c) { expected.set(x, y, c, rule(src.at(x, y, c), mode)); },
          elements.processed);
      ASSERT_EQ(call(dst, src, mode), nuqOk) << elements.name << ", mode " << mode;
      ASSERT_SAME_IMAGE(dst, expected) << elements.name << ", mode " << mode << ", width " << width;
    }
  }
}

// Takes scaleFactors from the calling scope. The rule is an expression, evaluated for each
// element, that may use a, mode and scaleFactor, the names visible inside the lambda. It must not
// return a NaN cast to an integer, so rules for floats test for NaN before calling rounded.
#define EXPECT_SCALED(types, S, T, values, rule)                                                  \
  for (int scaleFactor : scaleFactors) {                                                          \
    expectRounded<S, T>(                                                                          \
        {1, 1, #types ", scale factor " + std::to_string(scaleFactor)}, values,                   \
        [=](S a, int mode) -> T { return rule; },                                                 \
        [=](auto& dst, auto& src, int mode) {                                                     \
          return nuqiConvert_##types##_C1RSfs(                                                    \
              src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), mode, scaleFactor); \
        });                                                                                       \
  }

// Integers that a scale factor can bring close to a half or to the end of the range.
template <typename T>
std::vector<T> integersAroundPowersOfTwo() {
  std::vector<T> values = {0, 3, 5, 7, std::numeric_limits<T>::min()};
  for (int bit = 0; bit < std::numeric_limits<T>::digits; ++bit) {
    const int64_t power = int64_t{1} << bit;
    // Three times a power of two gives halves after scaling: 12 with factor 3 is 1.5, and the
    // neighbours 11 and 13 fall on either side. Products that do not fit in T wrap around in the
    // cast and serve as further values.
    for (int times : {1, 3, -1, -3}) {
      for (int more : {-1, 0, 1}) values.push_back(static_cast<T>(times * power + more));
    }
  }
  values.push_back(std::numeric_limits<T>::max());
  return values;
}

// Some conversions return 0 from a scale factor on at which the largest values would still be
// rounded to 1.
#define EXPECT_INTEGERS_SCALED(types, S, T, zeroFrom)        \
  EXPECT_SCALED(types, S, T, integersAroundPowersOfTwo<S>(), \
                scaleFactor >= zeroFrom ? T{0} : rounded<T>(a, mode, scaleFactor))

// The last argument is the factor from which 0 is expected whatever the rule says. For 16u8s it is
// 16, where 65535 / 65536 would round to 1 in the modes that do not truncate. For 16u16s it is 17,
// so at 16 that 1 is still expected.
TEST(Convert, ScalesAndRoundsIntegers) {
  const int scaleFactors[] = {INT_MIN, -32, -31, -16, -15, -7, -6, -1, 0,  1,  2,      7,
                              8,       9,   15,  16,  17,  18, 31, 32, 33, 34, INT_MAX};
  EXPECT_INTEGERS_SCALED(8u8s, uint8_t, int8_t, 9);
  EXPECT_INTEGERS_SCALED(16u8s, uint16_t, int8_t, 16);
  EXPECT_INTEGERS_SCALED(16u16s, uint16_t, int16_t, 17);
  EXPECT_INTEGERS_SCALED(16s8s, int16_t, int8_t, 18);
  EXPECT_INTEGERS_SCALED(32u8u, uint32_t, uint8_t, 33);
  EXPECT_INTEGERS_SCALED(32u8s, uint32_t, int8_t, 33);
  EXPECT_INTEGERS_SCALED(32u16u, uint32_t, uint16_t, 34);
  EXPECT_INTEGERS_SCALED(32u16s, uint32_t, int16_t, 32);
  EXPECT_INTEGERS_SCALED(32u32s, uint32_t, int32_t, 33);
  EXPECT_INTEGERS_SCALED(32s16u, int32_t, uint16_t, 32);
  EXPECT_INTEGERS_SCALED(32s16s, int32_t, int16_t, 32);
}

// Holds ties, the neighbourhood of each target's limits, and floats for which adding 0.5 in single
// precision goes wrong: 0.49999997f would reach 1, and 8388609 would become 8388610. The two signs
// of NaN matter to the conversion to 32s.
const std::vector<float> floats = {
    0.5f,       1.5f,          2.5f,          -0.5f,    -2.5f,      3.5f,      0.49999997f,
    2.4999998f, -0.49999997f,  -0.0f,         127.5f,   -128.5f,    254.5f,    255.5f,
    -32768.5f,  32767.5f,      65534.5f,      65535.5f, 8388607.5f, 8388609,   0x1p31f,
    -0x1p31f,   0x1p31f - 128, 0x1p32f - 256, 0x1p32f,  3e9f,       -3e9f,     3e38f,
    -3e38f,     INFINITY,      -INFINITY,     NAN,      -NAN,       0x1p-126f, 0x1p-149f};

// mode | 1 equals 1 only for modes 0 and 1, so nan applies to those and nanHalfAway to the rest.
// NaNs have to be sorted out before rounded, which cannot take them.
#define EXPECT_ROUNDED(type, T, layout, nan, nanHalfAway)                                     \
  expectRounded<float, T>(                                                                    \
      {layout.channels, layout.processed, "32f" #type "_" #layout}, floats,                   \
      [](float a, int mode) -> T {                                                            \
        return !std::isnan(a) ? rounded<T>(a, mode, 0) : (mode | 1) == 1 ? nan : nanHalfAway; \
      },                                                                                      \
      [](auto& dst, auto& src, int mode) {                                                    \
        return nuqiConvert_32f##type##_##layout##R(                                           \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), mode);            \
      });

// The NaN results belong to the single function: 8u gives 0 or 255 depending on the mode in C1, C3
// and C4, but 255 in each mode in AC4.
TEST(Convert, RoundsFloats) {
  EXPECT_ROUNDED(8u, uint8_t, C1, 0, 255);
  EXPECT_ROUNDED(8u, uint8_t, C3, 0, 255);
  EXPECT_ROUNDED(8u, uint8_t, C4, 0, 255);
  EXPECT_ROUNDED(8u, uint8_t, AC4, 255, 255);
  EXPECT_ROUNDED(8s, int8_t, C1, 127, 127);
  EXPECT_ROUNDED(8s, int8_t, C3, 127, 127);
  EXPECT_ROUNDED(8s, int8_t, C4, 127, 127);
  EXPECT_ROUNDED(8s, int8_t, AC4, 127, 127);
  EXPECT_ROUNDED(16u, uint16_t, C1, 0, 0);
  EXPECT_ROUNDED(16u, uint16_t, C3, 0, 0);
  EXPECT_ROUNDED(16u, uint16_t, C4, 0, 0);
  EXPECT_ROUNDED(16u, uint16_t, AC4, 0, 0);
  EXPECT_ROUNDED(16s, int16_t, C1, 32767, 32767);
  EXPECT_ROUNDED(16s, int16_t, C3, 32767, 32767);
  EXPECT_ROUNDED(16s, int16_t, C4, 32767, 32767);
  EXPECT_ROUNDED(16s, int16_t, AC4, 32767, 32767);
}
// NaNs become the lowest value, but in some conversions the highest if halves are rounded away from
// zero.
#define EXPECT_NUMBERS_SCALED(types, S, T, values, nanHalfAway)      \
  EXPECT_SCALED(types, S, T, values,                                 \
                !std::isnan(a)    ? rounded<T>(a, mode, scaleFactor) \
                : (mode | 1) == 1 ? std::numeric_limits<T>::min()    \
                                  : std::numeric_limits<T>::nanHalfAway())

// The last argument is pasted in as the name of a numeric_limits member. With min, NaNs give the
// lowest value in each mode.
TEST(Convert, ScalesFloats) {
  const int scaleFactors[] = {-127, -3, 0, 1, 3, 126, INT_MAX};
  EXPECT_NUMBERS_SCALED(32f8u, float, uint8_t, floats, max);
  EXPECT_NUMBERS_SCALED(32f8s, float, int8_t, floats, max);
  EXPECT_NUMBERS_SCALED(32f16u, float, uint16_t, floats, min);
  EXPECT_NUMBERS_SCALED(32f16s, float, int16_t, floats, min);
}

TEST(Convert, ScalesFloatsTo32Bits) {
  const int scaleFactors[] = {
      INT_MIN, -160, -159, -149, -128, -127, -1, 0, 1, 3, 126, 127, 128, 129, INT_MAX};
  EXPECT_SCALED(32f32s, float, int32_t, floats,
                !std::isnan(a)    ? rounded<int32_t>(a, mode, scaleFactor)
                : std::signbit(a) ? INT_MIN
                                  : INT_MAX)
  const auto to32u = [](float a, int mode, int scaleFactor) -> uint32_t {
    // Below -159 any positive value saturates, even where the exact product would fit: 2^-149 with
    // factor -160 is 2048 but gives UINT_MAX. NaNs are not greater than 0 and give 0 here, so this
    // test has to come before the others.
    if (scaleFactor < -159) return a > 0 ? UINT_MAX : 0;
    // Above 128 infinity counts as scaled down to nothing, where rounded would saturate it to
    // UINT_MAX.
    if (scaleFactor > 128 && std::isinf(a)) return 0;
    if (!std::isnan(a)) return rounded<uint32_t>(a, mode, scaleFactor);
    // NaNs give 0 only when truncating with a factor from -159 to 128 other than 0.
    return mode == 0 && scaleFactor != 0 && scaleFactor <= 128 ? 0 : UINT_MAX;
  };
  EXPECT_SCALED(32f32u, float, uint32_t, floats, to32u(a, mode, scaleFactor))

  float image[6] = {2.5f, -1, 7, 1e9f, 3e9f, 7};
  // Rows are three floats apart but only two are converted. Factor -1 doubles the values: 2.5
  // gives 5, -1 saturates to 0, and 3e9 saturates to UINT_MAX.
  EXPECT_EQ(nuqiConvert_32f32u_C1IRSfs(image, 12, {2, 2}, 1, -1), nuqOk);
  const std::vector<uint32_t> expected = {5, 0, 2000000000, UINT_MAX};
  // The results are integers stored in the memory of floats, so their bits are read back instead
  // of their values.
  EXPECT_EQ((std::vector{std::bit_cast<uint32_t>(image[0]), std::bit_cast<uint32_t>(image[1]),
                         std::bit_cast<uint32_t>(image[3]), std::bit_cast<uint32_t>(image[4])}),
            expected);
  // The third column lies outside the size and must still hold 7 in both rows.
  EXPECT_EQ(image[2] + image[5], 14);
}

TEST(Convert, ScalesDoubles) {
  std::vector<double> doubles(floats.begin(), floats.end());
  // The sum of the first and 0.5 is rounded to 1.
  doubles.insert(
      doubles.end(), {0.49999999999999994, 2.4999999999999996, 1e300, -1e300, 0x1p-1074});
  const int scaleFactors[] = {-1000, -3, 0, 1, 3, 1000};
  EXPECT_NUMBERS_SCALED(64f8u, double, uint8_t, doubles, max);
  EXPECT_NUMBERS_SCALED(64f8s, double, int8_t, doubles, max);
  EXPECT_NUMBERS_SCALED(64f16u, double, uint16_t, doubles, max);
  EXPECT_NUMBERS_SCALED(64f16s, double, int16_t, doubles, max)

  // Scale factors are clamped to the range from -1008 to 1022.
  const double ends[2] = {0x1p1023, 0x1p-1007};
  uint8_t dst[2];
  // With the limit of 1022, 2^1023 becomes 2; a larger factor would truncate it to 0.
  EXPECT_EQ(nuqiConvert_64f8u_C1RSfs(ends, 16, dst, 2, {2, 1}, 0, INT_MAX), nuqOk);
  EXPECT_EQ(dst[0], 2);
  // With the limit of -1008, 2^-1007 becomes 2; a factor further down would give a larger result.
  EXPECT_EQ(nuqiConvert_64f8u_C1RSfs(ends, 16, dst, 2, {2, 1}, 0, INT_MIN), nuqOk);
  EXPECT_EQ(dst[1], 2);
}

// Runs conversions under a state that would expose them if they used it: NaNs and values out of
// range raise the invalid exception, and rounding up would turn 2.5 into 3 in mode 1.
TEST(Convert, RestoresTheCallersFloatingPointSettings) {
  const float src[9] = {NAN, 1e30f, -1e30f, 2.5f, INFINITY, 0.5f, -0.5f, 1, 2};
  const double wide[9] = {NAN, 1e30, -1e30, 2.5, INFINITY, 0.5, -0.5, 1, 2};
  uint8_t bytes[3][9];
  uint32_t integers[9];
  const uint32_t caller = ownGetMxcsr();
  // The invalid exception is unmasked and would trap.
  const uint32_t state = (mxcsr::allMasks & ~mxcsr::invalidMask) | mxcsr::roundUp;
  for (int mode : {0, 1, 2}) {
    ownSetMxcsr(state);
    nuqiConvert_32f8u_C1R(src, 36, bytes[0], 9, {9, 1}, mode);
    nuqiConvert_32f8u_C1RSfs(src, 36, bytes[1], 9, {9, 1}, mode, 0);
    nuqiConvert_64f8u_C1RSfs(wide, 72, bytes[2], 9, {9, 1}, mode, 0);
    nuqiConvert_32f32u_C1RSfs(src, 36, integers, 36, {9, 1}, mode, 0);
    // The state is read before anything else can alter it, and the caller's is put back before the
    // checks, so that these do not run with the exception unmasked.
    const uint32_t after = ownGetMxcsr();
    ownSetMxcsr(caller);
    // Rounding, masks and the other flags must be as they were set; only the precision flag may
    // differ.
    EXPECT_EQ(after & ~mxcsr::precisionFlag, state);
    for (const auto& result : bytes) EXPECT_EQ(result[3], mode == 2 ? 3 : 2);
    EXPECT_EQ(integers[3], mode == 2 ? 3u : 2u);
  }
}

// Bits count from the lowest of each byte: bit 9 is the second lowest of byte 1. The shift binds
// more tightly than the mask.
bool bitAt(const TestImage<uint8_t>& packed, int bit, int y) {
  return packed.at(bit / 8, y) >> bit % 8 & 1;
}

// Packed rows start at each bit of their first byte. Offsets of 8 and more also refer to that byte.
template <typename T, typename ToGray, typename ToBin>
void expectBitsOf(T value0, T value1, ToGray toGray, ToBin toBin) {
  for (const Geometry& geometry : geometriesFor(Refused)) {
    for (int offset : {0, 1, 7, 8, 11}) {
      const int first = offset % 8;
      // Rounds up to whole bytes: 2 pixels from bit 7 on need (7 + 2 + 7) / 8 = 2 bytes.
      const Geometry bytes{(first + geometry.width + 7) / 8, geometry.height, geometry.placement};
      TestImage<uint8_t> packed(bytes, 1);
      TestImage<T> gray(geometry, 1), expectedGray = gray;
      expectedGray.forEach([&](int x, int y, int) {
        expectedGray.set(x, y, 0, bitAt(packed, first + x, y) ? value1 : value0);
      });
      ASSERT_EQ(toGray(packed.pixels(), packed.step(), offset, gray.pixels(), gray.step(),
                       gray.size(), value0, value1),
                nuqOk);
      ASSERT_SAME_IMAGE(gray, expectedGray) << "offset " << offset << ", " << geometry;

      const TestImage<T> src(geometry, 1);
      // A pixel of the image itself, so at least one value equals the threshold and must give 0.
      // This needs geometries with two or more rows.
      const T threshold = src.at(geometry.width / 2, 1);
      TestImage<uint8_t> expected = packed;
      src.forEach([&](int x, int y, int) {
        const int bit = first + x, mask = 1 << bit % 8, old = expected.at(bit / 8, y);
        // Changes one bit and keeps the rest, so bits before the first pixel and after the last
        // one in shared bytes must survive the call.
        expected.set(bit / 8, y, 0, src.at(x, y) > threshold ? old | mask : old & ~mask);
      });
      ASSERT_EQ(toBin(src.pixels(), src.step(), packed.pixels(), packed.step(), offset, src.size(),
                      threshold),
                nuqOk);
      ASSERT_SAME_IMAGE(packed, expected) << "offset " << offset << ", " << geometry;
    }
  }
}

TEST(Convert, UnpacksAndPacksBits) {
  expectBitsOf<uint8_t>(10, 200, nuqiBinToGray_1u8u_C1R, nuqiGrayToBin_8u1u_C1R);
  expectBitsOf<uint16_t>(10, 60000, nuqiBinToGray_1u16u_C1R, nuqiGrayToBin_16u1u_C1R);
  expectBitsOf<int16_t>(-5, 7, nuqiBinToGray_1u16s_C1R, nuqiGrayToBin_16s1u_C1R);
  expectBitsOf<float>(-0.0f, 0.5f, nuqiBinToGray_1u32f_C1R, nuqiGrayToBin_32f1u_C1R);
}

// With offset 8 the row starts at bit 0 and the nine NaNs set bits 0 to 8, which is 0x1FF. With
// offset 1 they clear bits 1 to 9, and bit 0 remains from the first call.
TEST(Convert, PacksNansDependingOnTheOffset) {
  const std::vector<float> src(9, NAN);
  uint8_t dst[2] = {};
  EXPECT_EQ(nuqiGrayToBin_32f1u_C1R(src.data(), 36, dst, 2, 8, {9, 1}, 0), nuqOk);
  EXPECT_EQ(dst[0] | dst[1] << 8, 0x1FF);
  EXPECT_EQ(nuqiGrayToBin_32f1u_C1R(src.data(), 36, dst, 2, 1, {9, 1}, 0), nuqOk);
  EXPECT_EQ(dst[0] | dst[1] << 8, 1);
}

TEST(Convert, ChecksItsArgumentsInOrder) {
  const uint16_t src[4] = {1, 2, 3, 4};
  uint8_t dst[4] = {9, 9, 9, 9};
  int32_t wide[4] = {};
  EXPECT_EQ(nuqiConvert_16u8u_C1R(src, 8, nullptr, 4, {0, 1}), nuqErrNullPointer);
  // The order differs between functions: here an empty width is reported before the null pointer,
  // while the C1, C4 and AC4 calls around it report the pointer.
  EXPECT_EQ(nuqiConvert_16u8u_C3R(nullptr, 8, dst, 4, {0, 1}), nuqErrSize);
  EXPECT_EQ(nuqiConvert_16u8u_C4R(nullptr, 8, dst, 4, {1, 0}), nuqErrNullPointer);
  EXPECT_EQ(nuqiConvert_16u8u_AC4R(nullptr, 8, dst, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiConvert_16u32s_C3R(nullptr, 8, wide, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiConvert_16u8u_C1R(src, 0, dst, 4, {1, -1}), nuqErrSize);
  EXPECT_EQ(nuqiConvert_16u8u_C1R(src, 8, dst, 0, {1, 1}), nuqErrStep);
  EXPECT_EQ(nuqiBinToGray_1u8u_C1R(nullptr, 0, -1, dst, 4, {0, 1}, 0, 1), nuqErrNullPointer);
  // The step is reported ahead of the negative offset, which by itself is a size error, as the
  // next call shows for packing.
  EXPECT_EQ(nuqiBinToGray_1u8u_C1R(dst, 0, -1, dst, 4, {1, 1}, 0, 1), nuqErrStep);
  EXPECT_EQ(nuqiGrayToBin_16u1u_C1R(src, 8, dst, 4, -1, {1, 1}, 0), nuqErrSize);
  // The 9s must survive, since calls that report an error may not write.
  for (uint8_t element : dst) EXPECT_EQ(element, 9);
}

}  // namespace
}  // namespace nuqi::test
