/*
 * Checks the division of images by images and by constants, where the first image holds the
 * divisors. The expected values come from three integer models, because the forms don't all round
 * alike: the exact quotient, a quotient with a 16-bit fraction, and a product with a rounded
 * reciprocal. Templates and macros run these models over types and layouts, and Pairs supplies
 * operands close to the rounding limits. Further tests cover warnings for zero divisors, special
 * floats and the order of argument checks. Some change the thread's floating-point rounding mode
 * and must set it back to nearest before they end.
 */
#include <nuqi/divide.h>

#include <bit>
#include <cfenv>
#include <climits>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The exact quotient times 2 to the power of minus the scale factor, rounded and saturated.
template <typename T>
T quotient(int64_t dividend, int64_t divisor, int64_t scaleFactor,
           NuqRoundMode mode = nuqRoundNearestEven) {
  const int64_t lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
  // Dividing by 0 saturates in the direction of the dividend's sign, and 0 / 0 is 0.
  if (divisor == 0) return static_cast<T>(dividend == 0 ? 0 : dividend > 0 ? highest : lowest);
  // Operands have at most 16 bits, so a shift by 40 still fits 64 bits. Larger scale factors would
  // not change the result, which is already saturated or 0. The scale factor is 64 bits wide so
  // that INT_MIN can be negated.
  const int64_t left = std::clamp<int64_t>(-scaleFactor, 0, 40);
  const int64_t right = std::clamp<int64_t>(scaleFactor, 0, 40);
  const int64_t a = std::abs(dividend) << left, b = std::abs(divisor) << right;
  // Twice the remainder is compared with the divisor to avoid fractions. For 5 / 2 both are 2, a
  // tie: the even 2 stays for nearest even, while half away from zero gives 3. For 7 / 2 the odd 3
  // becomes 4. nuqRoundZero matches neither case and truncates.
  const int64_t rest = 2 * (a % b);
  int64_t result = a / b;
  if (mode == nuqRoundNearestEven) result += rest > b || (rest == b && result % 2 == 1);
  if (mode == nuqRoundHalfAwayFromZero) result += rest >= b;
  // The sign comes last, so negative quotients round as mirror images: -5 / 2 gives -2 or -3.
  // Saturation has to follow it, as -32768 / -1 is 32768 and must become 32767.
  if ((dividend < 0) != (divisor < 0)) result = -result;
  return static_cast<T>(std::clamp(result, lowest, highest));
}

// The quotient of 16u images with alpha, and by several different constants. Only 16 bits of its
// fraction count, and odd quotients already round up from 2^-16 below a half.
uint16_t fixedPointQuotient(uint64_t dividend, uint64_t divisor, int scaleFactor) {
  // The order matters when the divisor is 0: a dividend of 0 or a scale factor above 16 still
  // gives 0.
  if (scaleFactor > 16 || dividend == 0) return 0;
  // Below this limit the shifts would not fit: 16 bits of dividend, 31 of scale and 16 of fraction
  // take up 63 bits.
  if (scaleFactor < -31 || divisor == 0) return 65535;
  const int left = std::max(-scaleFactor, 0), right = std::max(scaleFactor, 0);
  const uint64_t fixed = (dividend << left << 16) / (divisor << right);
  // 5 / 2 is 0x28000, and adding 0x7FFF gives 0x2FFFF, so 2. 7 / 2 is 0x38000, and because 3 is
  // odd, 0x8001 is added, which gives 0x40001, so 4.
  return std::min<uint64_t>((fixed + 0x7FFF + 2 * ((fixed >> 16) & 1)) >> 16, 65535);
}

// All but the 16u forms reject negative steps.
std::vector<Geometry> fewWidths() {
  return topDownGeometries(geometries({1, 2, 3, 5, 8, 11, 16, 17, 31, 32, 33, 64, 97}));
}

// Returns nuqOk if the status is right about whether a processed divisor is 0.
template <typename T>
NuqStatus checkWarning(NuqStatus status, const TestImage<T>& divisors, int processed) {
  bool hasZero = false;
  divisors.forEach([&](int x, int y, int c) { hasZero |= divisors.at(x, y, c) == 0; }, processed);
  // The helpers' callbacks return a status, so an expected warning is turned into nuqOk here. A
  // missing or needless warning, like any real error, becomes nuqErrBadArgument. Zeros in an
  // unprocessed alpha channel don't count.
  return status == (hasZero ? nuqWarnDivideByZero : nuqOk) ? nuqOk : nuqErrBadArgument;
}

// Tests the division by an image, copying and in place. `more` are the arguments after the size.
template <typename T, typename Rule, typename... More>
void expectImages(
    const Elements& elements, Rule rule,
    NuqStatus (*copying)(const T*, int32_t, const T*, int32_t, T*, int32_t, NuqSize, More...),
    NuqStatus (*inPlace)(const T*, int32_t, T*, int32_t, NuqSize, More...), More... more) {
  expectElements<T, T, T>(elements, rule, [=](auto& dst, auto& src1, auto& src2) {
    return checkWarning(copying(src1.pixels(), src1.step(), src2.pixels(), src2.step(),
                                dst.pixels(), dst.step(), dst.size(), more...),
                        src1, elements.processed);
  });
  // In place, the image holds the dividends and is overwritten, while the divisors in src stay
  // available for checkWarning.
  expectElementsInPlace<T, T>(elements, rule, [=](auto& image, auto& src) {
    return checkWarning(
        inPlace(src.pixels(), src.step(), image.pixels(), image.step(), image.size(), more...), src,
        elements.processed);
  });
}

// Tests the division by constants, copying and in place. Value is T for C1 and a pointer to T for
// the other layouts. The status is passed on unchanged, because a constant of 0 is an error and
// not a warning, and the constants used here are not 0.
template <typename T, typename Rule, typename Value, typename... More>
void expectConstants(const Elements& elements, Rule rule, Value value,
                     NuqStatus (*copying)(const T*, int32_t, Value, T*, int32_t, NuqSize, More...),
                     NuqStatus (*inPlace)(Value, T*, int32_t, NuqSize, More...), More... more) {
  expectElements<T, T>(elements, rule, [=](auto& dst, auto& src) {
    return copying(src.pixels(), src.step(), value, dst.pixels(), dst.step(), dst.size(), more...);
  });
  expectElementsInPlace<T>(elements, rule, [=](auto& image) {
    return inPlace(value, image.pixels(), image.step(), image.size(), more...);
  });
}

#define EXPECT_IMAGES(name, layout, suffix, rule, ...)                                \
  expectImages({layout.channels, layout.processed, #name #layout, fewWidths()}, rule, \
               name##_##layout##suffix, name##_##layout##I##suffix __VA_OPT__(, ) __VA_ARGS__);
// AC4 has a rule of its own because 16u computes it differently. __VA_OPT__ drops the comma when
// nothing follows the size, as for floats.
#define EXPECT_LAYOUTS(name, suffix, rule, alphaRule, ...)         \
  EXPECT_IMAGES(name, C1, suffix, rule __VA_OPT__(, ) __VA_ARGS__) \
  EXPECT_IMAGES(name, C3, suffix, rule __VA_OPT__(, ) __VA_ARGS__) \
  EXPECT_IMAGES(name, C4, suffix, rule __VA_OPT__(, ) __VA_ARGS__) \
  EXPECT_IMAGES(name, AC4, suffix, alphaRule __VA_OPT__(, ) __VA_ARGS__)

TEST(Divide, DividesTheSecondImageByTheFirst) {
  // INT_MAX has to stay last, because the loop is left there before 16u is tested.
  for (int scaleFactor : {INT_MIN, -9, -1, 0, 3, INT_MAX}) {
    const auto exact = [=]<typename T>(int, T divisor, T dividend) {
      return quotient<T>(dividend, divisor, scaleFactor);
    };
    // 16u with alpha doesn't warn where all quotients are 0, so INT_MAX is left out for 16u.
    const auto fixedPoint = [=](int, uint16_t divisor, uint16_t dividend) {
      return fixedPointQuotient(dividend, divisor, scaleFactor);
    };
    EXPECT_LAYOUTS(nuqiDiv_8u, RSfs, exact, exact, scaleFactor);
    EXPECT_LAYOUTS(nuqiDiv_16s, RSfs, exact, exact, scaleFactor)
    if (scaleFactor == INT_MAX) break;
    EXPECT_LAYOUTS(nuqiDiv_16u, RSfs, exact, fixedPoint, scaleFactor);
  }
  const auto floats = [](int, float divisor, float dividend) { return dividend / divisor; };
  EXPECT_LAYOUTS(nuqiDiv_32f, R, floats, floats);
}

TEST(Divide, DividesWithARoundingMode) {
  for (NuqRoundMode mode : {nuqRoundZero, nuqRoundNearestEven, nuqRoundHalfAwayFromZero}) {
    for (int scaleFactor : {-9, 0, 1, INT_MAX}) {
      const auto exact = [=]<typename T>(int, T divisor, T dividend) {
        return quotient<T>(dividend, divisor, scaleFactor, mode);
      };
      EXPECT_LAYOUTS(nuqiDiv_Round_8u, RSfs, exact, exact, mode, scaleFactor);
      EXPECT_LAYOUTS(nuqiDiv_Round_16s, RSfs, exact, exact, mode, scaleFactor);
      // With a rounding mode, 16u with alpha follows the exact quotient too, and it also warns at
      // INT_MAX.
      EXPECT_LAYOUTS(nuqiDiv_Round_16u, RSfs, exact, exact, mode, scaleFactor);
    }
  }
}

// Divisors, and one dividend for each of them.
template <typename T>
struct Pairs {
  std::vector<T> divisors, dividends;
  int count() const { return static_cast<int>(divisors.size()); }

  void add(int64_t divisor, int64_t dividend) {
    divisors.push_back(static_cast<T>(divisor));
    dividends.push_back(static_cast<T>(dividend));
  }

  // All pairs of 8-bit values. Of 16-bit values, many whose quotients are integers, halves, or
  // close to one of these.
  explicit Pairs(int scaleFactor) {
    if (sizeof(T) == 1) {
      for (int i = 0; i < 65536; ++i) add(i >> 8, i & 255);
      return;
    }
    // Each round adds exactly four pairs: three neighbouring dividends for one divisor, then a
    // hard case. RoundsFixedPointQuotients relies on this when it takes four pairs as one pixel.
    for (int i = 0; i < 3000; ++i) {
      // The random shift makes small divisors as likely as large ones. Zeros occur too.
      const auto divisor = static_cast<T>(randomEngine()() >> randomEngine()() % 32);
      const uint32_t halves = randomEngine()() >> (15 + randomEngine()() % 17);
      // Scaling this dividend leads back to halves / 2. With 13 halves, a divisor of 14 and scale
      // factor 0, it is 6.5 * 14 = 91. Dividends that don't fit T wrap in add and are simply other
      // pairs, as the expected value is computed from what was stored.
      const int64_t dividend = std::llround(std::ldexp(halves, scaleFactor - 1) * divisor);
      for (int64_t near = dividend - 1; near <= dividend + 1; ++near) add(divisor, near);
      // The hardest dividends leave a remainder of just more than half an odd divisor when they are
      // scaled. They are found backwards, by undoing one doubling after the other.
      const int64_t odd = (randomEngine()() & std::numeric_limits<T>::max()) | 1;
      int64_t hardest = (odd + 1) / 2;
      // Finds the number whose double leaves the current remainder. For the divisor 7 it starts at
      // 4, just over 3.5. Scale factor -1 gives 2, and -2 gives 1, as 1 * 4 = 4. For -3 the odd 1
      // becomes (1 + 7) / 2 = 4, and 4 * 8 = 32 leaves 4 again.
      for (int i = scaleFactor; i < 0; ++i) hardest = (hardest + hardest % 2 * odd) / 2;
      add(odd, hardest);
    }
  }
};

template <typename T, typename... More>
void expectQuotients(int scaleFactor, NuqRoundMode mode,
                     NuqStatus (*divide)(const T*, int32_t, const T*, int32_t, T*, int32_t, NuqSize,
                                         More...),
                     More... more) {
  const Pairs<T> pairs(scaleFactor);
  std::vector<T> results(pairs.count());
  // There is a single row, so the steps never move a pointer, but they must be positive to be
  // accepted.
  divide(pairs.divisors.data(), 1, pairs.dividends.data(), 1, results.data(), 1, {pairs.count(), 1},
         more...);
  for (int i = 0; i < pairs.count(); ++i) {
    const T divisor = pairs.divisors[i], dividend = pairs.dividends[i];
    // The plus signs promote 8-bit values to int, so that they are printed as numbers and not as
    // characters.
    ASSERT_EQ(results[i], quotient<T>(dividend, divisor, scaleFactor, mode))
        << +dividend << " / " << +divisor << ", scale factor " << scaleFactor << ", mode " << mode;
  }
}

TEST(Divide, RoundsLikeTheExactQuotient) {
  // The range goes past both ends for 16 bits. Even 1 / 65535 saturates 16u at -32, where it
  // becomes about 65537, but not at -31. From 17 on, even 65535 / 1 rounds to 0.
  for (int scaleFactor = -33; scaleFactor <= 18; ++scaleFactor) {
    const auto expectType = [=](auto divide, auto divideRounded) {
      expectQuotients(scaleFactor, nuqRoundNearestEven, divide, scaleFactor);
      for (NuqRoundMode mode : {nuqRoundZero, nuqRoundNearestEven, nuqRoundHalfAwayFromZero}) {
        expectQuotients(scaleFactor, mode, divideRounded, mode, scaleFactor);
      }
    };
    expectType(nuqiDiv_8u_C1RSfs, nuqiDiv_Round_8u_C1RSfs);
    expectType(nuqiDiv_16u_C1RSfs, nuqiDiv_Round_16u_C1RSfs);
    expectType(nuqiDiv_16s_C1RSfs, nuqiDiv_Round_16s_C1RSfs);
    // A failed ASSERT only returns from expectQuotients, so the loop has to be stopped here.
    if (HasFatalFailure()) return;
  }
}

TEST(Divide, RoundsFixedPointQuotients) {
  for (int scaleFactor = -33; scaleFactor <= 17; ++scaleFactor) {
    const Pairs<uint16_t> pairs(scaleFactor);
    for (int i = 0; i < pairs.count(); i += 4) {
      // One pixel of three colours and an alpha. Its divisors also serve as constants.
      const uint16_t* const divisors = &pairs.divisors[i];
      const uint16_t* const dividends = &pairs.dividends[i];
      // The initial values show what was left alone: 9 has to survive in alpha, and 1 in the
      // colours if the call fails.
      uint16_t byImage[4] = {1, 1, 1, 9}, byConstants[4] = {1, 1, 1, 9};
      nuqiDiv_16u_AC4RSfs(divisors, 8, dividends, 8, byImage, 8, {1, 1}, scaleFactor);
      const bool hasZero = divisors[0] == 0 || divisors[1] == 0 || divisors[2] == 0;
      // Where the image form saturates and carries on, a constant of 0 among the three colours
      // makes the whole call fail without writing a pixel.
      EXPECT_EQ(nuqiDivC_16u_AC4RSfs(dividends, 8, divisors, byConstants, 8, {1, 1}, scaleFactor),
                hasZero ? nuqErrDivideByZero : nuqOk);
      for (int c = 0; c < 3; ++c) {
        const uint16_t expected = fixedPointQuotient(dividends[c], divisors[c], scaleFactor);
        ASSERT_EQ(byImage[c], expected)
            << dividends[c] << " / " << divisors[c] << ", scale factor " << scaleFactor;
        ASSERT_EQ(byConstants[c], hasZero ? 1 : expected);
      }
      ASSERT_EQ(byImage[3], 9);
      ASSERT_EQ(byConstants[3], 9);
    }
  }
}

TEST(Divide, DividesFloatsByZero) {
  const float infinity = std::numeric_limits<float>::infinity();
  const float nan = std::numeric_limits<float>::quiet_NaN();
  const float divisors[9] = {0, 0, -0.0f, 0, -0.0f, 0, infinity, 3, nan};
  const float dividends[9] = {5, -5, -5, 0, nan, infinity, -5, infinity, 1};
  // Bit patterns are compared because NaNs are never equal and -0 equals 0. The sign of a zero
  // divisor is ignored: -5 / -0 is minus infinity. 0 / 0 and NaN / -0 give one particular NaN, and
  // -5 / infinity gives -0.
  const uint32_t expected[8] = {0x7F800000, 0xFF800000, 0xFF800000, 0x7FBFFFFF,
                                0x7FBFFFFF, 0x7F800000, 0x80000000, 0x7F800000};
  float dst[9];
  EXPECT_EQ(nuqiDiv_32f_C1R(divisors, 36, dividends, 36, dst, 36, {9, 1}), nuqWarnDivideByZero);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(std::bit_cast<uint32_t>(dst[i]), expected[i]) << i;
  EXPECT_TRUE(std::isnan(dst[8]));
  // The last three divisors are infinity, 3 and NaN, none of which causes a warning.
  EXPECT_EQ(nuqiDiv_32f_C1R(divisors + 6, 12, dividends + 6, 12, dst, 12, {3, 1}), nuqOk);
}

// A divisor of 0 causes a warning wherever it is, except in an alpha channel.
TEST(Divide, WarnsOfZeroDivisorsAnywhere) {
  std::vector<uint8_t> divisors(400, 1), dst(400, 6);
  // The same 400 bytes serve as 100 x 4 single elements and as 25 x 4 pixels, in which each fourth
  // byte is alpha. Only one divisor is 0 at a time, so a position that isn't checked can't hide
  // behind another.
  for (int index = 0; index < 400; ++index) {
    divisors[index] = 0;
    EXPECT_EQ(nuqiDiv_8u_C1IRSfs(divisors.data(), 100, dst.data(), 100, {100, 4}, 0),
              nuqWarnDivideByZero);
    EXPECT_EQ(nuqiDiv_8u_AC4IRSfs(divisors.data(), 100, dst.data(), 100, {25, 4}, 0),
              index % 4 == 3 ? nuqOk : nuqWarnDivideByZero);
    divisors[index] = 1;
  }
  const uint16_t zeros[4] = {}, six[4] = {6, 6, 6, 6};
  uint16_t result[4] = {7, 7, 7, 7};
  // At 17, quotients by nonzero divisors round to 0. C1 still looks at its divisors, so it
  // saturates and warns, while AC4 gives 0 without a warning.
  EXPECT_EQ(nuqiDiv_16u_C1RSfs(zeros, 8, six, 8, result, 8, {1, 1}, 17), nuqWarnDivideByZero);
  EXPECT_EQ(result[0], 65535);
  EXPECT_EQ(nuqiDiv_16u_AC4RSfs(zeros, 8, six, 8, result, 8, {1, 1}, 17), nuqOk);
  EXPECT_EQ(result[0], 0);
}

#define EXPECT_CONSTANTS(name, layout, suffix, value, rule, ...)                                \
  expectConstants({layout.channels, layout.processed, #name #layout, fewWidths()}, rule, value, \
                  name##_##layout##suffix, name##_##layout##I##suffix __VA_OPT__(, ) __VA_ARGS__);
// `single` is the rule for C1 and `several` the one for layouts with a constant per channel. For
// unsigned types T(-3) wraps to a large divisor, such as 253 for 8u. The fourth value, 26, is used
// by C4 alone.
#define EXPECT_CONSTANT_LAYOUTS(name, T, suffix, single, several, ...)            \
  {                                                                               \
    static const T values[4] = {T(14), T(7), T(-3), T(26)};                       \
    const auto one = [=](int, T x) { return single(x, values[0]); };              \
    const auto each = [=](int c, T x) { return several(x, values[c]); };          \
    const T* const value = values;                                                \
    EXPECT_CONSTANTS(name, C1, suffix, values[0], one __VA_OPT__(, ) __VA_ARGS__) \
    EXPECT_CONSTANTS(name, C3, suffix, value, each __VA_OPT__(, ) __VA_ARGS__)    \
    EXPECT_CONSTANTS(name, C4, suffix, value, each __VA_OPT__(, ) __VA_ARGS__)    \
    EXPECT_CONSTANTS(name, AC4, suffix, value, each __VA_OPT__(, ) __VA_ARGS__)   \
  }

// The division by a single 16-bit constant is a multiplication by its reciprocal, which is rounded
// before the product is.
template <typename T>
T timesReciprocal(T x, T value, int scaleFactor) {
  // The scale factor is clamped before it is negated, as -INT_MIN would overflow. The quotient is
  // rounded to float here, which can push a later tie to either side.
  const float factor = std::ldexp(1.0f, -std::clamp(scaleFactor, -40, 40)) / value;
  const float product = std::nearbyint(x * factor);
  const float lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
  // Saturating before the conversion is necessary, because converting a float that is out of range
  // is undefined.
  return static_cast<T>(std::clamp(product, lowest, highest));
}

TEST(Divide, DividesByConstants) {
  for (int scaleFactor : {INT_MIN, -20, -1, 0, 1, 8, 16, INT_MAX}) {
    const auto exact = [=]<typename T>(T x, T value) { return quotient<T>(x, value, scaleFactor); };
    const auto factor = [=](auto x, auto value) { return timesReciprocal(x, value, scaleFactor); };
    const auto fixedPoint = [=](uint16_t x, uint16_t value) {
      return fixedPointQuotient(x, value, scaleFactor);
    };
    EXPECT_CONSTANT_LAYOUTS(nuqiDivC_8u, uint8_t, RSfs, exact, exact, scaleFactor);
    EXPECT_CONSTANT_LAYOUTS(nuqiDivC_16s, int16_t, RSfs, factor, exact, scaleFactor);
    // The choice of rule depends on type and layout: 8u is exact throughout, 16s only with several
    // constants, and 16u uses the fixed-point quotient for several.
    EXPECT_CONSTANT_LAYOUTS(nuqiDivC_16u, uint16_t, RSfs, factor, fixedPoint, scaleFactor);
  }
  const auto floats = [](float x, float value) { return x * (1 / value); };
  EXPECT_CONSTANT_LAYOUTS(nuqiDivC_32f, float, R, floats, floats);
}

TEST(Divide, RoundsByTypeAndLayout) {
  const int16_t fourteens[4] = {14, 14, 14, 14}, x[4] = {91, 91, 91, 91};
  // An int16_t may be accessed through its unsigned counterpart, so both types can share the same
  // values.
  const auto* const unsignedFourteens = reinterpret_cast<const uint16_t*>(fourteens);
  const auto* const unsignedX = reinterpret_cast<const uint16_t*>(x);
  int16_t dst[4];
  uint16_t unsignedDst[4];
  // The quotient is 6.5, but the rounded reciprocal of 14 is a little too large.
  nuqiDivC_16s_C1RSfs(x, 8, 14, dst, 8, {1, 1}, 0);
  EXPECT_EQ(dst[0], 7);
  nuqiDivC_16s_C4RSfs(x, 8, fourteens, dst, 8, {1, 1}, 0);
  EXPECT_EQ(dst[0], 6);
  // Four equal constants in C4 give 7, like a single constant. AC4 gives 6 even with equal
  // constants, since it stays with the fixed-point quotient, where the tie goes to the even
  // number.
  nuqiDivC_16u_C4RSfs(unsignedX, 8, unsignedFourteens, unsignedDst, 8, {1, 1}, 0);
  EXPECT_EQ(unsignedDst[3], 7);
  nuqiDivC_16u_AC4RSfs(unsignedX, 8, unsignedFourteens, unsignedDst, 8, {1, 1}, 0);
  EXPECT_EQ(unsignedDst[2], 6);
}

TEST(Divide, DividesFloatsByInfinityAndNan) {
  const float infinity = std::numeric_limits<float>::infinity();
  const float values[4] = {infinity, 2, std::numeric_limits<float>::quiet_NaN(), -infinity};
  const float x[4] = {1, 2, 3, 4};
  float dst[4];
  EXPECT_EQ(nuqiDivC_32f_C3R(x, 16, values, dst, 16, {1, 1}), nuqOk);
  EXPECT_EQ(dst[0], 0);
  EXPECT_EQ(dst[1], 1);
  EXPECT_TRUE(std::isnan(dst[2]));
  // C3 divides 1 by infinity and gets 0, but C4 gets NaN for infinities of either sign.
  EXPECT_EQ(nuqiDivC_32f_C4R(x, 16, values, dst, 16, {1, 1}), nuqOk);
  EXPECT_TRUE(std::isnan(dst[0]));
  EXPECT_EQ(dst[1], 1);
  EXPECT_TRUE(std::isnan(dst[3]));
}

TEST(Divide, IgnoresTheCallersRoundingMode) {
  const int16_t divisors[4] = {2, 2, 2, 3}, dividends[4] = {5, -5, 7, -8};
  // Indexed by rounding mode: 0 truncates, 1 rounds ties to even and 2 rounds them away from zero.
  // The first three quotients are ties, such as 5 / 2 = 2.5; the last, -8 / 3, is not.
  const int16_t expected[3][4] = {{2, -2, 3, -2}, {2, -2, 4, -3}, {3, -3, 4, -3}};
  for (int callersMode : {FE_TONEAREST, FE_DOWNWARD, FE_UPWARD, FE_TOWARDZERO}) {
    std::fesetround(callersMode);
    for (NuqRoundMode mode = 0; mode < 3; ++mode) {
      int16_t dst[4];
      nuqiDiv_Round_16s_C1RSfs(divisors, 8, dividends, 8, dst, 8, {4, 1}, mode, 0);
      EXPECT_TRUE(std::equal(dst, dst + 4, expected[mode])) << callersMode << ", " << mode;
      EXPECT_EQ(std::fegetround(), callersMode);
    }
  }
  // The mode would otherwise stay in force for later tests on this thread.
  std::fesetround(FE_TONEAREST);
}

// All other quotients of nuqiDiv and nuqiDivC follow the caller's rounding mode.
TEST(Divide, RoundsFixedPointAndTinyQuotientsToNearest) {
  const uint16_t divisors[4] = {2, 3, 3, 1}, dividends[4] = {5, 7, 8, 1};
  const int16_t one = 1, negative = -32768, positive = 32767;
  for (int callersMode : {FE_TONEAREST, FE_DOWNWARD, FE_UPWARD, FE_TOWARDZERO}) {
    std::fesetround(callersMode);
    uint16_t byImage[4], byConstants[4];
    // The quotients 2.5, 2.33 and 2.67 have to become 2, 2 and 3 in each mode. The constants
    // differ from each other, which makes C4 use the fixed-point quotient as well.
    nuqiDiv_16u_AC4RSfs(divisors, 8, dividends, 8, byImage, 8, {1, 1}, 0);
    nuqiDivC_16u_C4RSfs(dividends, 8, divisors, byConstants, 8, {1, 1}, 0);
    int16_t below = 9, above = 9;
    // -32768 / 65536 is exactly -0.5 and 32767 / 65536 just below 0.5, so both round to 0.
    // Rounding downward would give -1 for the first, and upward 1 for the second.
    nuqiDiv_16s_C1RSfs(&one, 2, &negative, 2, &below, 2, {1, 1}, 16);
    nuqiDiv_16s_C1RSfs(&one, 2, &positive, 2, &above, 2, {1, 1}, 16);
    EXPECT_EQ(std::fegetround(), callersMode);
    // Has to follow the check of the caller's mode, which it would otherwise overwrite.
    std::fesetround(FE_TONEAREST);
    const uint16_t expected[3] = {2, 2, 3};
    // Only three elements are compared, as AC4 leaves byImage[3] without a value.
    EXPECT_TRUE(std::equal(expected, expected + 3, byImage)) << callersMode;
    EXPECT_TRUE(std::equal(expected, expected + 3, byConstants)) << callersMode;
    EXPECT_EQ(below, 0) << callersMode;
    EXPECT_EQ(above, 0) << callersMode;
  }
}

TEST(Divide, ChecksItsArgumentsInOrder) {
  const uint8_t a[4] = {1, 2, 3, 0};
  const uint16_t a16[4] = {1, 2, 3, 0};
  uint8_t dst[4] = {9, 9, 9, 9};
  uint16_t dst16[4] = {9, 9, 9, 9};
  // The first three calls show the order for 8u: pointers, then size, then steps. 16u C3 instead
  // reports the empty size before the null pointer, unlike 16u C1.
  EXPECT_EQ(nuqiDiv_8u_C3RSfs(nullptr, 0, a, 4, dst, 4, {0, 1}, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiDiv_8u_C1RSfs(a, 4, a, 4, dst, 0, {1, 0}, 0), nuqErrSize);
  EXPECT_EQ(nuqiDiv_8u_C1RSfs(a, 4, a, -4, dst, 4, {1, 1}, 0), nuqErrStep);
  EXPECT_EQ(nuqiDiv_16u_C3RSfs(nullptr, 8, a16, 8, dst16, 8, {1, 0}, 0), nuqErrSize);
  EXPECT_EQ(nuqiDiv_16u_C1RSfs(nullptr, 8, a16, 8, dst16, 8, {1, 0}, 0), nuqErrNullPointer);

  EXPECT_EQ(nuqiDiv_Round_8u_C1RSfs(a, 4, a, 4, nullptr, 4, {1, 1}, 3, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiDiv_Round_16u_C3RSfs(a16, 0, a16, 8, dst16, 8, {1, 1}, 3, 0), nuqErrStep);
  // The rounding mode is checked after pointers and steps. Values outside 0 to 2 are rejected.
  EXPECT_EQ(nuqiDiv_Round_8u_C1RSfs(a, 4, a, 4, dst, 4, {1, 1}, 3, 99), nuqErrRoundMode);
  EXPECT_EQ(nuqiDiv_Round_8u_C1RSfs(a, 4, a, 4, dst, 4, {1, 1}, -1, 0), nuqErrRoundMode);

  EXPECT_EQ(nuqiDivC_8u_C4RSfs(a, 4, nullptr, dst, 4, {0, 1}, 0), nuqErrNullPointer);
  // Size, step and divisor are all wrong here. The next two calls correct one after the other, so
  // the divisor turns out to be checked last.
  EXPECT_EQ(nuqiDivC_8u_C1RSfs(a, 0, 0, dst, 4, {0, 1}, 0), nuqErrSize);
  EXPECT_EQ(nuqiDivC_8u_C1RSfs(a, 0, 0, dst, 4, {1, 1}, 0), nuqErrStep);
  EXPECT_EQ(nuqiDivC_8u_C4RSfs(a, 4, a, dst, 4, {1, 1}, 99), nuqErrDivideByZero);
  EXPECT_EQ(nuqiDivC_32f_C1IR(-0.0f, reinterpret_cast<float*>(dst), 4, {1, 1}), nuqErrDivideByZero);
  for (uint8_t element : dst) EXPECT_EQ(element, 9);
  for (uint16_t element : dst16) EXPECT_EQ(element, 9);

  // AC4 has three constants, and 16u takes any step.
  EXPECT_EQ(nuqiDivC_8u_AC4RSfs(a, 4, a, dst, 4, {1, 1}, 0), nuqOk);
  // With a step of 0 both rows are the same pixel, which is divided twice: 9 / 3 = 3, then 3 / 3 =
  // 1.
  EXPECT_EQ(nuqiDivC_16u_C1IRSfs(3, dst16, 0, {1, 2}, 0), nuqOk);
  EXPECT_EQ(dst16[0], 1);
  // Both rows use the divisor 2, and the image goes backwards from dst16[2] to dst16[1]. There 9 /
  // 2 = 4.5 rounds to 4.
  EXPECT_EQ(nuqiDiv_16u_C1IRSfs(a16 + 1, 0, dst16 + 2, -2, {1, 2}, 0), nuqOk);
  EXPECT_EQ(dst16[1], 4);
}

TEST(Divide, Takes64BitSizes) {
  const uint8_t divisors[4] = {2, 2, 2, 2};
  uint8_t image[4] = {8, 8, 8, 8};
  NuqSizeL size = {2, 2};
  EXPECT_EQ(nuqiDiv_8u_C1IRSfs_L(divisors, 2, image, 2, &size, 0), nuqOk);
  EXPECT_EQ(image[3], 4);
  EXPECT_EQ(nuqiDiv_8u_C1IRSfs_L(divisors + 2, -2, image, 2, &size, 0), nuqErrStep);
  EXPECT_EQ(nuqiDivC_8u_C1IRSfs_L(2, image, 2, nullptr, 0), nuqErrNullPointer);

  // If a step exceeds 31 bits, no step is rejected, and an empty region is a success.
  size = {4, 1};
  // With one row, neither the huge step nor the negative one is ever applied. The 4 left by the
  // first call becomes 2.
  EXPECT_EQ(nuqiDiv_8u_C1IRSfs_L(divisors, INT64_C(1) << 40, image, -4, &size, 0), nuqOk);
  EXPECT_EQ(image[3], 2);
  size = {4, 0};
  EXPECT_EQ(nuqiDivC_8u_C1IRSfs_L(0, image, 4, &size, 0), nuqErrSize);
  // The empty region ends the call before the divisor of 0 is reported.
  EXPECT_EQ(nuqiDivC_8u_C1IRSfs_L(0, image, INT_MAX, &size, 0), nuqOk);
}

}  // namespace
}  // namespace nuqi::test
