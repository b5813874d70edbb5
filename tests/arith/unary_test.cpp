/*
 * Runs roots, exponentials, logarithms, squares and absolute values on images and compares the
 * results with plain reference formulas. The references for scaled results work in double or long
 * double, multiply by a power of two, round, and saturate to the pixel type. The scaled integer
 * functions get every value of their type in one row, at many scale factors; other tests vary the
 * rounding mode, the layout, special floats, warnings and wrong arguments. Tests that change the
 * rounding mode must go back to nearest before they call a reference.
 */
#include <nuqi/unary.h>

#include <cfenv>
#include <cmath>
#include <numeric>

#include "tests/support/scale_factor.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();
const float nan = std::numeric_limits<float>::quiet_NaN();

// A result is multiplied by 2 to the power of minus the scale factor, so 3 divides by 8 and -2
// multiplies by 4. The two extremes need a factor that is limited before it is negated, since
// -INT32_MIN doesn't fit into an int.
const std::vector<int> scaleFactors = {
    0,  1,  2,  3,  5,  8,   9,   15,  16,  17,  30,        33,       -1,
    -2, -3, -4, -7, -8, -13, -14, -15, -16, -17, INT32_MIN, INT32_MAX};

// All values of a type, for a single call.
template <typename T>
std::vector<T> allValues() {
  std::vector<T> values(size_t{1} << (8 * sizeof(T)));
  std::iota(values.begin(), values.end(), std::numeric_limits<T>::min());
  return values;
}

// All values go through one call, so the expected status is the same for every scale factor: a row
// of all int16_t values contains negative ones, hence its root warns each time.
template <typename T, typename Function, typename Rule>
void expectForAllValues(const char* name, Function function, NuqStatus status, Rule rule) {
  const std::vector<T> src = allValues<T>();
  const int count = static_cast<int>(src.size()), step = count * static_cast<int>(sizeof(T));
  for (int scaleFactor : scaleFactors) {
    std::vector<T> dst(count);
    EXPECT_EQ(function(src.data(), step, dst.data(), step, {count, 1}, scaleFactor), status);
    for (int i = 0; i < count; ++i) {
      ASSERT_EQ(+dst[i], +static_cast<T>(rule(src[i], scaleFactor)))
          << name << " of " << +src[i] << ", scale factor " << scaleFactor;
    }
  }
}

template <typename T>
T saturated(long double value) {
  // Clamping comes before the cast, because converting a floating-point value outside the target's
  // range is undefined. Infinity ends up at the highest value.
  return static_cast<T>(
      std::clamp<long double>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}
long double scaledBy(long double value, int scaleFactor) {
  return std::ldexp(value, -std::clamp(scaleFactor, -9999, 9999));
}

// A long double holds halves exactly, and roots precisely enough to tell them from halves.
template <typename T>
T scaledRoot(T a, int scaleFactor) {
  // Negative pixels count as 0. Under rounding to nearest, rint takes halves to the even
  // neighbour: at scale factor 1, the root of 9 gives 1.5 and becomes 2, and that of 25 gives 2.5
  // and becomes 2 as well.
  return saturated<T>(std::rint(scaledBy(std::sqrt(std::max<long double>(a, 0)), scaleFactor)));
}

template <typename T>
T scaledLn(T a, int scaleFactor) {
  // Zero and negative pixels give the lowest value at any scale factor: 0 for unsigned types,
  // -32768 for int16_t.
  if (a <= 0) return std::numeric_limits<T>::min();
  return saturated<T>(std::rint(scaledBy(std::log(static_cast<long double>(a)), scaleFactor)));
}

// Halves are rounded up. Beyond the range of doubles, infinities saturate, even times 0.
template <typename T>
T scaledExp(T a, int scaleFactor) {
  const double scale = std::ldexp(1.0, -std::clamp(scaleFactor, -9999, 9999));
  const double value = std::exp(static_cast<double>(a)) * scale;
  constexpr T highest = std::numeric_limits<T>::max();
  // A NaN fails the comparison and so becomes the highest value: at scale factor -2000 the scale
  // is infinite, and its product with exp(-800), which is 0 in double, is NaN. Otherwise, adding
  // 0.5 and truncating rounds halves up: exp(0) at scale factor 1 is 0.5 and gives 1, where rint
  // would give 0.
  return value <= highest ? static_cast<T>(value + 0.5) : highest;
}

TEST(Unary, ComputesEveryIntegerAtEveryScale) {
  expectForAllValues<uint8_t>("root", nuqiSqrt_8u_C1RSfs, nuqOk, scaledRoot<uint8_t>);
  expectForAllValues<uint16_t>("root", nuqiSqrt_16u_C1RSfs, nuqOk, scaledRoot<uint16_t>);
  expectForAllValues<int16_t>(
      "root", nuqiSqrt_16s_C1RSfs, nuqWarnSqrtNegative, scaledRoot<int16_t>);
  expectForAllValues<uint8_t>("exponential", nuqiExp_8u_C1RSfs, nuqOk, scaledExp<uint8_t>);
  expectForAllValues<uint16_t>("exponential", nuqiExp_16u_C1RSfs, nuqOk, scaledExp<uint16_t>);
  expectForAllValues<int16_t>("exponential", nuqiExp_16s_C1RSfs, nuqOk, scaledExp<int16_t>);
  expectForAllValues<uint8_t>("logarithm", nuqiLn_8u_C1RSfs, nuqWarnLnZero, scaledLn<uint8_t>);
  const auto square = [](auto a, int scaleFactor) {
    // The square of 65535 is 4294836225, too much for a 32-bit int, so the product is formed in 64
    // bits.
    return scaled<decltype(a)>(int64_t{a} * a, scaleFactor);
  };
  expectForAllValues<uint8_t>("square", nuqiSqr_8u_C1RSfs, nuqOk, square);
  expectForAllValues<uint16_t>("square", nuqiSqr_16u_C1RSfs, nuqOk, square);
  expectForAllValues<int16_t>("square", nuqiSqr_16s_C1RSfs, nuqOk, square);
}

TEST(Unary, ComputesIntegersInEveryRoundingMode) {
  for (int mode : {FE_DOWNWARD, FE_UPWARD, FE_TOWARDZERO}) {
    // In double, 2^1023 is finite and 2^1024 is infinite, so -1023 and -1024 lie on both sides of
    // that limit, while 2000 makes the scale underflow to 0.
    for (int scaleFactor : {0, 1, -2, 2000, -1023, -1024, -2000}) {
      const uint16_t src[] = {0, 1, 2, 5, 9, 30, 800, 65535};
      uint16_t roots[8], exponentials[8];
      std::fesetround(mode);
      {
        const FloatScope scope(traps);
        nuqiSqrt_16u_C1RSfs(src, 16, roots, 16, {8, 1}, scaleFactor);
        nuqiExp_16u_C1RSfs(src, 16, exponentials, 16, {8, 1}, scaleFactor);
      }
      // The reference for roots calls rint, which obeys the current mode, so nearest has to be
      // back before it runs.
      std::fesetround(FE_TONEAREST);
      for (int i = 0; i < 8; ++i) {
        EXPECT_EQ(roots[i], scaledRoot(src[i], scaleFactor)) << src[i] << ", " << scaleFactor;
        EXPECT_EQ(exponentials[i], scaledExp(src[i], scaleFactor)) << src[i] << ", " << scaleFactor;
      }
    }
  }
}

// Logarithms follow the caller's rounding mode where results take many different values.
TEST(Unary, RoundsSomeLogarithmsInTheCallersMode) {
  const auto roundedUp = []<typename T>(T pixel, int scaleFactor, auto logarithm) {
    std::fesetround(FE_UPWARD);
    logarithm(&pixel, 2, &pixel, 2, NuqSize{1, 1}, scaleFactor);
    std::fesetround(FE_TONEAREST);
    return pixel;
  };
  const auto expectUnsigned = [&](int pixel, int scaleFactor, int expected) {
    EXPECT_EQ(roundedUp(static_cast<uint16_t>(pixel), scaleFactor, nuqiLn_16u_C1RSfs), expected);
  };
  const auto expectSigned = [&](int pixel, int scaleFactor, int expected) {
    EXPECT_EQ(roundedUp(static_cast<int16_t>(pixel), scaleFactor, nuqiLn_16s_C1RSfs), expected);
  };
  // ln 5 is 1.60944. Times 2^15 that is 52738.06, which is rounded to nearest, but times 2^14 it
  // is 26369.03, which is rounded up to 26370. Likewise, -2 rounds 6.44 up to 7, while -1 takes
  // 3.22 to the nearest value, 3.
  expectUnsigned(5, -15, 52738);
  expectUnsigned(5, -14, 26370);
  expectUnsigned(5, -2, 7);
  expectUnsigned(5, -1, 3);
  // For signed pixels the limits lie one higher: -14 takes 29356.19 to the nearest value, -13 and
  // -1 round 5678.26 and 3.22 up, and 0 takes ln 3 = 1.0986 to 1.
  expectSigned(6, -14, 29356);
  expectSigned(2, -13, 5679);
  expectSigned(5, -1, 4);
  expectSigned(3, 0, 1);
}

// Computed in single precision, so close to a half either neighbour is right.
template <typename T, typename Function>
void expectLogarithms(Function function) {
  const std::vector<T> src = allValues<T>();
  std::vector<T> dst(65536);
  for (int scaleFactor : scaleFactors) {
    function(src.data(), 131072, dst.data(), 131072, {65536, 1}, scaleFactor);
    for (int i = 0; i < 65536; ++i) {
      const int expected = scaledLn(src[i], scaleFactor);
      if (dst[i] == expected) continue;
      // Reached for mismatches alone. Pixels of 0 or less must match exactly, as their logarithm
      // isn't finite and the next check would fail.
      const long double exact = scaledBy(std::log(static_cast<long double>(src[i])), scaleFactor);
      // The tolerance grows with the value: for an exact result of 20000, the fraction must lie
      // within 0.004 of a half.
      ASSERT_NEAR(exact - std::floor(exact), 0.5, 2e-7 * exact)
          << +dst[i] << " for " << +src[i] << ", scale factor " << scaleFactor;
      ASSERT_LE(std::abs(dst[i] - expected), 1);
      // At scale factors outside -14 to -1, even a deviation close to a half is an error.
      ASSERT_TRUE(scaleFactor < 0 && scaleFactor >= -14) << +src[i] << ", " << scaleFactor;
    }
  }
}

TEST(Unary, ComputesLogarithmsOfEveryInteger) {
  expectLogarithms<uint16_t>(nuqiLn_16u_C1RSfs);
  expectLogarithms<int16_t>(nuqiLn_16s_C1RSfs);
}

// The layout serves as an object with channel counts, as text and as part of the function's name:
// Sqrt, 8u, C1 and Sfs make nuqiSqrt_8u_C1RSfs, and nuqiSqrt_8u_C1IRSfs in place. std::min(0, ...)
// turns a positive status into 0, so that it isn't taken for a failure. The variable widths must
// be in scope wherever this is expanded.
#define EXPECT_FORM(function, type, T, layout, suffix, rule, ...)                           \
  expectElements<T, T>(                                                                     \
      {layout.channels, layout.processed, #function " " #type #layout, widths}, rule,       \
      [&](auto& dst, auto& src) {                                                           \
        return std::min(0, nuqi##function##_##type##_##layout##R##suffix(                   \
                               src.pixels(), src.step(), dst.pixels(), dst.step(),          \
                               dst.size() __VA_OPT__(, ) __VA_ARGS__));                     \
      });                                                                                   \
  expectElementsInPlace<T>(                                                                 \
      {layout.channels, layout.processed, #function " " #type #layout, widths}, rule,       \
      [&](auto& image) {                                                                    \
        return std::min(                                                                    \
            0, nuqi##function##_##type##_##layout##IR##suffix(                              \
                   image.pixels(), image.step(), image.size() __VA_OPT__(, ) __VA_ARGS__)); \
      })
#define EXPECT_C1_C3(function, type, T, suffix, rule, ...)                     \
  EXPECT_FORM(function, type, T, C1, suffix, rule __VA_OPT__(, ) __VA_ARGS__); \
  EXPECT_FORM(function, type, T, C3, suffix, rule __VA_OPT__(, ) __VA_ARGS__)
#define EXPECT_AC4(function, type, T, suffix, rule, ...) \
  EXPECT_FORM(function, type, T, AC4, suffix, rule __VA_OPT__(, ) __VA_ARGS__)
#define EXPECT_C4(function, type, T, suffix, rule, ...) \
  EXPECT_FORM(function, type, T, C4, suffix, rule __VA_OPT__(, ) __VA_ARGS__)
#define EXPECT_SCALED(function, suffix, rule, expect)          \
  expect(function, 8u, uint8_t, Sfs, rule<uint8_t>, scale);    \
  expect(function, 16u, uint16_t, Sfs, rule<uint16_t>, scale); \
  expect(function, 16s, int16_t, Sfs, rule<int16_t>, scale)

// Shared by the rules and the calls, which must agree. Halving makes results such as 1.5 occur, so
// rounding is tested as well.
constexpr int scale = 1;
template <typename T>
T root(int, T a) {
  return scaledRoot(a, scale);
}
template <typename T>
T logarithm(int, T a) {
  return scaledLn(a, scale);
}
template <typename T>
T exponential(int, T a) {
  return scaledExp(a, scale);
}
template <typename T>
T square(int, T a) {
  return scaled<T>(int64_t{a} * a, scale);
}
int16_t magnitude(int, int16_t a) {
  // std::abs works on an int here, so -32768 becomes 32768 and is then limited to 32767.
  return static_cast<int16_t>(std::min(std::abs(a), 32767));
}

TEST(Unary, WorksInEveryLayoutAndInPlace) {
  const std::vector<Geometry> widths = wholeStepGeometries({1, 3, 8, 33, 100});
  EXPECT_SCALED(Sqrt, Sfs, root, EXPECT_C1_C3);
  EXPECT_SCALED(Sqrt, Sfs, root, EXPECT_AC4);
  EXPECT_SCALED(Sqr, Sfs, square, EXPECT_C1_C3);
  EXPECT_SCALED(Sqr, Sfs, square, EXPECT_C4);
  EXPECT_SCALED(Sqr, Sfs, square, EXPECT_AC4);
  EXPECT_SCALED(Ln, Sfs, logarithm, EXPECT_C1_C3);
  EXPECT_SCALED(Exp, Sfs, exponential, EXPECT_C1_C3);
  EXPECT_C1_C3(Abs, 16s, int16_t, , magnitude);
  EXPECT_C4(Abs, 16s, int16_t, , magnitude);
  EXPECT_AC4(Abs, 16s, int16_t, , magnitude);

  const auto absolute = [](int, float a) { return std::abs(a); };
  EXPECT_C1_C3(Abs, 32f, float, , absolute);
  EXPECT_C4(Abs, 32f, float, , absolute);
  EXPECT_AC4(Abs, 32f, float, , absolute);
  const auto product = [](int, float a) { return a * a; };
  EXPECT_C1_C3(Sqr, 32f, float, , product);
  EXPECT_C4(Sqr, 32f, float, , product);
  EXPECT_AC4(Sqr, 32f, float, , product);
  const auto floatRoot = [](int, float a) { return a < 0 ? -nan : std::sqrt(a); };
  EXPECT_C1_C3(Sqrt, 32f, float, , floatRoot);
  EXPECT_AC4(Sqrt, 32f, float, , floatRoot);
}

TEST(Unary, HandlesSpecialFloats) {
  const std::vector<float> src = {0, -0.0f, 1, infinity, -infinity, nan, 100, -100};
  struct Case {
    decltype(&nuqiSqrt_32f_C1R) function;
    NuqStatus status;
    std::vector<float> expected;
  };
  // The pixels form one row, with zeros first and -100 last, and the logarithm reports the
  // negative ones. exp(-100) is below the smallest normal float and exp(100) above the largest
  // one; the status is that of the underflow.
  for (const auto& [function, status, expected] : {
           Case{nuqiSqrt_32f_C1R, nuqWarnSqrtNegative, {0, -0.0f, 1, infinity, nan, nan, 10, nan}},
           Case{nuqiLn_32f_C1R,
                nuqWarnLnNegative,
                {-infinity, -infinity, 0, infinity, nan, nan, 4.605170f, nan}},
           Case{nuqiExp_32f_C1R,
                nuqWarnUnderflow,
                {1, 1, 2.7182818f, infinity, 0, nan, infinity, 3.78350585e-44f}},
           Case{nuqiAbs_32f_C1R, nuqOk, {0, 0, 1, infinity, infinity, nan, 100, 100}},
       }) {
    std::vector<float> dst(src.size());
    EXPECT_EQ(function(src.data(), 32, dst.data(), 32, {8, 1}), status);
    for (size_t i = 0; i < src.size(); ++i) {
      if (std::isnan(expected[i])) {
        EXPECT_TRUE(std::isnan(dst[i])) << dst[i];
      } else {
        EXPECT_FLOAT_EQ(dst[i], expected[i]);
        EXPECT_EQ(std::signbit(dst[i]), std::signbit(expected[i]));
      }
    }
  }
}

TEST(Unary, ReportsTheFirstWarningAndComputesTheRest) {
  // The warnings of the second row come too late.
  std::vector<int16_t> integers(400, 5);
  // Rows have 200 elements, so 300 lies in the second one. In the first row, the -3 at 150 comes
  // before the 0 at 160.
  integers[150] = -3, integers[160] = 0, integers[300] = 0;
  EXPECT_EQ(nuqiLn_16s_C1IRSfs(integers.data(), 400, {200, 2}, 0), nuqWarnLnNegative);
  EXPECT_EQ(
      std::vector({integers[149], integers[150], integers[160], integers[300], integers[399]}),
      (std::vector<int16_t>{2, -32768, -32768, -32768, 2}));

  // With floats, the last warning of the first row that has any is reported.
  std::vector<float> floats(400, 1);
  floats[150] = -3, floats[160] = 0, floats[300] = -3;
  EXPECT_EQ(nuqiLn_32f_C1IR(floats.data(), 800, {200, 2}), nuqWarnLnZero);
  EXPECT_EQ(floats[399], 0);
}

TEST(Unary, IgnoresNegativeAlphas) {
  int16_t integers[] = {4, 9, 16, -1, 4, 9, 16, -1, 4, 9, 16, -1, 4, 9, 16, -1, 1, 1, 1, -1};
  EXPECT_EQ(nuqiSqrt_16s_AC4IRSfs(integers, 40, {5, 1}, 0), nuqOk);
  EXPECT_EQ(integers[2], 4);
  float floats[] = {4, 9, 16, -1, 4, 9, 16, -1, 4, 9, 16, -1};
  EXPECT_EQ(nuqiSqrt_32f_AC4IR(floats, 48, {3, 1}), nuqOk);
  // The call before must have left the alphas at -1: as a fourth channel, they now cause the
  // warning.
  EXPECT_EQ(nuqiSqrt_32f_C4IR(floats, 48, {3, 1}), nuqWarnSqrtNegative);
}

TEST(Unary, RaisesNoFlagsForAlphaAndNegativeRoots) {
  // 1e30 squared exceeds the largest float, so squaring an alpha would raise the overflow flag.
  float pixels[] = {1, 2, 3, 1e30f, 1, 2, 3, 1e30f, 1, 2, 3, 1e30f, 1, 2, 3, 1e30f};
  std::feclearexcept(FE_ALL_EXCEPT);
  EXPECT_EQ(nuqiSqr_32f_AC4IR(pixels, 64, {4, 1}), nuqOk);
  EXPECT_FALSE(std::fetestexcept(FE_OVERFLOW));
  EXPECT_EQ(pixels[2], 9);
  // The roots of negative numbers don't raise any, either.
  pixels[0] = -1;
  EXPECT_EQ(nuqiSqrt_32f_C1IR(pixels, 64, {4, 1}), nuqWarnSqrtNegative);
  EXPECT_FALSE(std::fetestexcept(FE_INVALID));
}

TEST(Unary, ChecksItsArgumentsInOrder) {
  int16_t pixel = 1;
  // The first two calls break later rules as well, which shows the order: pointers, then sizes,
  // then steps.
  EXPECT_EQ(nuqiAbs_16s_C1R(nullptr, 0, &pixel, 0, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiAbs_16s_C1R(&pixel, 0, &pixel, 2, {1, 0}), nuqErrSize);
  EXPECT_EQ(nuqiAbs_16s_C1R(&pixel, 2, &pixel, 0, {1, 1}), nuqErrStep);
  // Steps are rounded down to whole elements.
  int16_t pixels[] = {-1, -2, -3, -4};
  // 5 bytes hold two whole elements, so the second row starts at pixels[2], and -2 and -4 stay as
  // they are.
  EXPECT_EQ(nuqiAbs_16s_C1IR(pixels, 5, {1, 2}), nuqOk);
  EXPECT_EQ(std::vector(pixels, pixels + 4), (std::vector<int16_t>{1, -2, 3, -4}));
}

}  // namespace
}  // namespace nuqi::test
