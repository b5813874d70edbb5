/*
 * Checks the scalar square root, logarithm, exponential and power functions. Random arguments are
 * compared with long double results from the standard library, measured in ulps. Tables then fix
 * the results for zeros, infinities, NaN and the ends of the number range. The last test checks
 * that rounding mode and exception masks survive a call.
 */
#include "core/scalar_math.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <random>

#include "core/float_environment.h"

namespace nuqi::test {
namespace {

constexpr double inf = std::numeric_limits<double>::infinity();
constexpr double nan = std::numeric_limits<double>::quiet_NaN();
constexpr double tiny = std::numeric_limits<double>::denorm_min();

// The distance from the exact value in ulps.
template <typename T>
double errorInUlps(T found, long double exact) {
  const T nearest = static_cast<T>(exact);
  // A correctly rounded result counts as 0, and so do equal infinities. Limits such as 0.55 thus
  // only concern results that missed the nearest number, which are at least half an ulp off.
  if (found == nearest) return 0;
  const long double unit = std::max<long double>(
      std::nextafter(std::fabs(nearest), std::numeric_limits<T>::infinity()) - std::fabs(nearest),
      std::numeric_limits<T>::denorm_min());
  return static_cast<double>(std::fabs(found - exact) / unit);
}

template <typename T, typename Function, typename Exact>
double largestError(T from, T to, Function function, Exact exact) {
  // The fixed seed gives the same numbers in each run.
  std::mt19937_64 engine(1);
  std::uniform_real_distribution<T> numbers(from, to);
  double largest = 0;
  for (int i = 0; i < 200000; ++i) {
    const T x = numbers(engine);
    largest = std::max(largest, errorInUlps(function(x), exact(static_cast<long double>(x))));
  }
  return largest;
}

TEST(ScalarMath, IsAccurateOverTheWholeRange) {
  const auto exp = [](long double x) { return std::exp(x); };
  const auto ln = [](long double x) { return std::log(x); };
  EXPECT_LT(largestError(-1.0, 1.0, ownScalarExp_64f, exp), 0.55);
  // The range ends just before overflow at about 709.78 and reaches down to subnormal results.
  EXPECT_LT(largestError(-745.0, 709.7, ownScalarExp_64f, exp), 0.6);
  EXPECT_LT(largestError(-103.0f, 88.7f, ownScalarExp_32f, exp), 0.51);
  EXPECT_LT(largestError(0.5, 2.0, ownScalarLn_64f, ln), 0.6);
  EXPECT_LT(largestError(0.0, 1e300, ownScalarLn_64f, ln), 0.6);
  // Includes subnormal arguments, which lie below about 2.2e-308.
  EXPECT_LT(largestError(0.0, 1e-307, ownScalarLn_64f, ln), 0.6);
  for (double y : {0.1, 0.5, 3.0, -2.0, 17.5, 100.25}) {
    const auto pow = [=](double x) { return ownScalarPow_64f(x, y); };
    const auto exact = [=](long double x) { return std::pow(x, static_cast<long double>(y)); };
    EXPECT_LT(largestError(0.9, 1.1, pow, exact), 0.6) << y;
    EXPECT_LT(largestError(1e-3, 1e3, pow, exact), 0.6) << y;
    // With y = -2 the exact power is at least 1e600, which turns into infinity as a double, so the
    // function must overflow, too.
    EXPECT_LT(largestError(1e-320, 1e-300, pow, exact), 0.6) << y;
  }
  // Results on both sides of the smallest normal number.
  const auto pow = [](double x) { return ownScalarPow_64f(x, -1022); };
  const auto exact = [](long double x) { return std::pow(x, -1022.0L); };
  // 2^-1022 is the smallest normal double. Bases below 2 give normal results, those above 2
  // subnormal ones.
  EXPECT_LT(largestError(1.99, 2.01, pow, exact), 0.6);
}

TEST(ScalarMath, HasFixedResultsForSpecialValues) {
  const struct {
    double (*function)(double);
    double x, expected;
  } cases[] = {
      {ownScalarSqrt_64f, 0.0, 0.0}, {ownScalarSqrt_64f, -0.0, -0.0},
      {ownScalarSqrt_64f, inf, inf}, {ownScalarSqrt_64f, -1, nan},
      {ownScalarSqrt_64f, nan, nan}, {ownScalarSqrt_64f, -inf, nan},
      {ownScalarLn_64f, 1, 0.0},     {ownScalarLn_64f, 0.0, -inf},
      {ownScalarLn_64f, -0.0, -inf}, {ownScalarLn_64f, -1, nan},
      {ownScalarLn_64f, -inf, nan},  {ownScalarLn_64f, inf, inf},
      {ownScalarLn_64f, nan, nan},   {ownScalarLn_64f, tiny, -744.4400719213812},
      {ownScalarExp_64f, 0, 1},      {ownScalarExp_64f, 1e-20, 1},
      {ownScalarExp_64f, 710, inf},  {ownScalarExp_64f, 2000, inf},
      {ownScalarExp_64f, -1000, 0},  {ownScalarExp_64f, -2000, 0},
      {ownScalarExp_64f, inf, inf},  {ownScalarExp_64f, -inf, 0},
      {ownScalarExp_64f, nan, nan},
  };
  for (const auto& c : cases) {
    const double found = c.function(c.x);
    // NaN isn't equal to itself and needs its own check.
    if (std::isnan(c.expected)) {
      EXPECT_TRUE(std::isnan(found)) << c.x;
    } else {
      EXPECT_EQ(found, c.expected) << c.x;
      // Zeros of either sign compare equal, so the sign is checked separately.
      EXPECT_EQ(std::signbit(found), std::signbit(c.expected)) << c.x;
    }
  }
  EXPECT_EQ(ownScalarExp_32f(89), std::numeric_limits<float>::infinity());
  EXPECT_EQ(ownScalarExp_32f(-200), 0);
  // e^-100 is about 3.8e-44, below the smallest normal float but not yet zero.
  EXPECT_EQ(std::fpclassify(ownScalarExp_32f(-100)), FP_SUBNORMAL);
  EXPECT_EQ(std::bit_cast<uint32_t>(ownScalarSqrt_32f(-0.0f)), 0x80000000);
}

TEST(ScalarMath, RaisesToPowers) {
  // Negative bases need an integer exponent, and only an odd one keeps the sign: -10 to 401 is
  // -inf. Doubles from 2^53 on are all even, so -3 to 2^53 is +inf. 0x1.8p52 is even as well, but
  // smaller than that. A base of 1 or an exponent of 0 gives 1 even with NaN.
  const struct {
    double x, y, expected;
  } cases[] = {
      {2, 10, 1024},       {-2, 3, -8},           {-8, 1.0 / 3, nan}, {0.0, -1, inf},
      {-0.0, -3, -inf},    {-0.0, 3, -0.0},       {-0.0, 2, 0.0},     {-1, inf, 1},
      {1, nan, 1},         {nan, 0, 1},           {nan, 2, nan},      {2, nan, nan},
      {0.5, inf, 0.0},     {0.5, -inf, inf},      {2, -inf, 0.0},     {10, 400, inf},
      {10, -400, 0.0},     {-10, 401, -inf},      {-10, -401, -0.0},  {-inf, 3, -inf},
      {-inf, -3, -0.0},    {-inf, 2.5, inf},      {inf, -0.5, 0.0},   {tiny, 1, tiny},
      {2, -1074, tiny},    {-3, 0x1p53, inf},     {0.0, 0.5, 0.0},    {-1, 0x1.8p52, 1},
      {2, 1023, 0x1p1023}, {-2, 1023, -0x1p1023},
  };
  for (const auto& c : cases) {
    const double found = ownScalarPow_64f(c.x, c.y);
    if (std::isnan(c.expected)) {
      EXPECT_TRUE(std::isnan(found)) << c.x << " to " << c.y;
    } else {
      EXPECT_EQ(found, c.expected) << c.x << " to " << c.y;
      EXPECT_EQ(std::signbit(found), std::signbit(c.expected)) << c.x << " to " << c.y;
    }
  }
}

TEST(ScalarMath, RestoresTheControlRegister) {
  const uint32_t caller = ownGetMxcsr();
  ownSetMxcsr(mxcsr::allMasks | mxcsr::roundDown);
  // 3^700.5 overflows and e^-740 is subnormal, so both calls reach the limits of the number range.
  ownScalarPow_64f(3, 700.5);
  ownScalarExp_64f(-740);
  // Leaves out the six exception flags, which the calls may set. Masks and rounding mode must be
  // unchanged.
  EXPECT_EQ(ownGetMxcsr() & ~0x3Fu, mxcsr::allMasks | mxcsr::roundDown);
  ownSetMxcsr(caller);
}

}  // namespace
}  // namespace nuqi::test
