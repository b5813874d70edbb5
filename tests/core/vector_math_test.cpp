/*
 * Checks vector sines, cosines, exponentials, logarithms and angles in three accuracies. Random
 * arguments are held against long double results, with an error measure that suits each function.
 * Tables then pin down results at the limits of the formulas, mostly bit by bit. The remaining
 * tests look at the loop around the formulas: row lengths, elements that the formula doesn't
 * cover, the status of a row, and the control register of the caller. Recording is a stand-alone
 * formula that makes the handling of uncovered elements visible.
 */
#include "core/vector_math/vector_math.h"

#include <bit>
#include <cfloat>
#include <cmath>
#include <functional>

#include "core/float_environment.h"
#include "core/vector_math/run.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The distance from the exact value in ulps.
template <typename T>
double errorInUlps(T found, long double exact) {
  const T nearest = static_cast<T>(exact);
  // Correct rounding counts as 0, so a limit of 0.51 allows only wrong roundings of near ties.
  if (found == nearest) return 0;
  const T size = std::fabs(nearest);
  const long double unit = static_cast<long double>(std::nextafter(size, T(INFINITY))) - size;
  return static_cast<double>(std::fabs(found - exact) / unit);
}

// Suits functions near their zeros, where a tiny absolute error can be many ulps.
double absoluteError(float found, long double exact) {
  return static_cast<double>(std::fabs(found - exact));
}

// The largest error over random positive numbers and their negatives. Their bits are evenly
// distributed between those of the two limits.
template <typename T, typename Error>
double largestError(int32_t (*function)(const T*, T*, int32_t), long double (*exact)(long double),
                    T from, T to, Error error, bool hasNegatives = true) {
  using Bits = std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>;
  constexpr int count = 1 << 16;
  std::vector<T> x(count), result(count);
  // The bits of positive floating-point numbers, read as integers, grow with the numbers. Drawing
  // integers between the limits thus gives each power of two the same share: from 0 to 10000,
  // about nine in ten numbers are below 1.
  const Bits first = std::bit_cast<Bits>(from), last = std::bit_cast<Bits>(to);
  std::mt19937_64 engine(7);
  for (int i = 0; i < count; ++i) {
    x[i] = std::bit_cast<T>(static_cast<Bits>(first + engine() % (last - first + 1)));
    if (hasNegatives && i % 2 == 1) x[i] = -x[i];
  }
  // Any other status fails, so callers must choose limits without overflow, underflow or domain
  // errors, for the negatives as well.
  EXPECT_EQ(function(x.data(), result.data(), count), nuqOk);
  double largest = 0;
  for (int i = 0; i < count; ++i) {
    largest = std::max(largest, double(error(result[i], exact(x[i]))));
  }
  return largest;
}

TEST(VectorMath, SinesAndCosinesAreAccurate) {
  using enum Accuracy;
  const auto sin = [](long double x) { return sinl(x); };
  const auto cos = [](long double x) { return cosl(x); };
  const auto ulps = errorInUlps<float>;
  EXPECT_LT(largestError<float>(ownVmSin_32f<standard>, sin, 0, 10000, ulps), 2.5);
  EXPECT_LT(largestError<float>(ownVmSin_32f<accurate>, sin, 0, 10000, ulps), 0.65);
  EXPECT_LT(largestError<float>(ownVmSin_32f<fast>, sin, 0, 10000, absoluteError), 1.6e-4);
  EXPECT_LT(largestError<float>(ownVmCos_32f<standard>, cos, 0, 10000, absoluteError), 1.5e-7);
  EXPECT_LT(largestError<float>(ownVmCos_32f<accurate>, cos, 0, 10000, ulps), 0.65);
  EXPECT_LT(largestError<float>(ownVmCos_32f<fast>, cos, 0, 10000, absoluteError), 1.6e-4);
  for (auto* function : {ownVmSin_32f<standard>, ownVmSin_32f<accurate>, ownVmSin_32f<fast>}) {
    // Beyond 10000 all three accuracies have to meet the same limit.
    EXPECT_LT(largestError<float>(function, sin, 10001, FLT_MAX, ulps), 0.7);
  }
  for (auto* function : {ownVmCos_32f<standard>, ownVmCos_32f<accurate>, ownVmCos_32f<fast>}) {
    EXPECT_LT(largestError<float>(function, cos, 10001, FLT_MAX, ulps), 0.7);
  }
  const auto longUlps = errorInUlps<double>;
  EXPECT_LT(largestError<double>(ownVmCos_64f<standard>, cos, 0, 8e6, longUlps), 3);
  EXPECT_LT(largestError<double>(ownVmCos_64f<accurate>, cos, 0, 8e6, longUlps), 0.55);
  EXPECT_LT(largestError<double>(ownVmCos_64f<fast>, cos, 0, 8e6,
                                 [](double a, long double b) { return std::fabs(a - b); }),
            7e-9);
  // The ranges leave out the numbers around 2^23 = 8388608. The table of fixed doubles has entries
  // right behind it.
  EXPECT_LT(largestError<double>(ownVmCos_64f<standard>, cos, 9e6, DBL_MAX, longUlps), 0.55);
}

TEST(VectorMath, ExponentialsAndLogarithmsAreAccurate) {
  using enum Accuracy;
  const auto exp = [](long double x) { return expl(x); };
  const auto ln = [](long double x) { return logl(x); };
  const auto ulps = errorInUlps<float>;
  const auto relative = [](float a, long double b) { return std::fabs(a / b - 1); };
  // e^-87.3 is still a normal float. From about -87.34 on, the status would be nuqVmUnderflow and
  // largestError would fail.
  EXPECT_LT(largestError<float>(ownVmExp_32f<standard>, exp, 0, 87.3, ulps), 3);
  EXPECT_LT(largestError<float>(ownVmExp_32f<accurate>, exp, 0, 87.3, ulps), 1);
  // Results range from about 1e-38 to 1e38, so only a relative error makes sense for the coarse
  // formula.
  EXPECT_LT(largestError<float>(ownVmExp_32f<fast>, exp, 0, 87.3, relative), 2e-4);
  EXPECT_LT(largestError<float>(ownVmLn_32f<standard>, ln, FLT_MIN, FLT_MAX, ulps, false), 4);
  EXPECT_LT(largestError<float>(ownVmLn_32f<accurate>, ln, FLT_MIN, FLT_MAX, ulps, false), 1);
  // The logarithm passes through zero at 1, where a small absolute error weighs most in ulps.
  EXPECT_LT(largestError<float>(ownVmLn_32f<standard>, ln, 0.5, 2, ulps, false), 4);
  EXPECT_LT(
      largestError<float>(ownVmLn_32f<fast>, ln, FLT_MIN, FLT_MAX, absoluteError, false), 5e-5);
  // Subnormal arguments must give almost perfectly rounded results even in the standard accuracy.
  EXPECT_LT(largestError<float>(ownVmLn_32f<standard>, ln, 1e-45, FLT_MIN, ulps, false), 0.51);
}

TEST(VectorMath, AnglesAreAccurate) {
  using enum Accuracy;
  constexpr int count = 1 << 16;
  std::vector<float> y(count), x(count), result(count);
  std::mt19937 engine(3);
  // The first range keeps quotients between 2^-6 and 2^6. In the second they can reach 2^240 and
  // no longer fit into a float.
  for (int range : {3, 120}) {  // powers of two on either side of 1
    std::uniform_real_distribution<float> exponents(-range, range);
    for (int i = 0; i < count; ++i) {
      // The signs of y change with each element and those of x with every second one, so four
      // neighbours cover all quadrants.
      y[i] = std::exp2(exponents(engine)) * (i % 2 ? 1 : -1);
      x[i] = std::exp2(exponents(engine)) * (i % 4 > 1 ? 1 : -1);
    }
    // Each accuracy is judged by one of the two limits; the other one is very loose.
    const struct {
      OwnVmBinary_32f* function;
      double ulps, absolute;
    } cases[] = {{ownVmAtan2_32f<standard>, 4, 1},
                 {ownVmAtan2_32f<accurate>, 1, 1},
                 {ownVmAtan2_32f<fast>, 1e9, 2e-4}};
    for (const auto& c : cases) {
      ASSERT_EQ(c.function(y.data(), x.data(), result.data(), count), nuqOk);
      for (int i = 0; i < count; ++i) {
        const long double exact = atan2l(y[i], x[i]);
        // Angles below the normal floats are skipped, for example 2^-200 from y = 2^-100 and x =
        // 2^100.
        if (std::fabs(exact) < FLT_MIN) continue;
        ASSERT_LT(errorInUlps(result[i], exact), c.ulps) << y[i] << ", " << x[i];
        ASSERT_LT(absoluteError(result[i], exact), c.absolute) << y[i] << ", " << x[i];
      }
    }
  }
}

constexpr float inf = INFINITY;

// The exact bits of results at the limits of the formulas.
TEST(VectorMath, HasFixedResultsAtTheLimitsOfTheFormulas) {
  using enum Accuracy;
  // The exponential shows where the status changes. 88.7228317 still has a finite result, and the
  // next float overflows. At -88 the result is subnormal, which already counts as underflow.
  // e^-103.5 is about 0.8 * 2^-149 and rounds up to 2^-149, whereas e^-104 is just below half of
  // that and gives 0. Infinite arguments have exact results and therefore no error status.
  const struct {
    OwnVmUnary_32f* function;
    float x, expected;
    int32_t status;
  } cases[] = {
      {ownVmSin_32f<standard>, -0.0f, -0.0f, 0},
      {ownVmSin_32f<standard>, 1e-40f, 1e-40f, 0},
      {ownVmSin_32f<standard>, 3.1415927f, -8.742278e-08f, 0},
      {ownVmSin_32f<fast>, 3.1415927f, -8.741275e-08f, 0},
      {ownVmSin_32f<standard>, inf, NAN, nuqVmDomain},
      {ownVmSin_32f<standard>, NAN, NAN, 0},
      {ownVmCos_32f<standard>, 0.0f, 1, 0},
      {ownVmCos_32f<standard>, 1, 0.540302277f, 0},
      {ownVmCos_32f<accurate>, 1, 0.540302336f, 0},
      {ownVmCos_32f<fast>, 1, 0.540333509f, 0},
      {ownVmCos_32f<standard>, 10000, -0.952155352f, 0},
      {ownVmCos_32f<fast>, 10000, -0.952077389f, 0},
      {ownVmCos_32f<fast>, 10000.0009765625f, -0.951856434f, 0},
      {ownVmCos_32f<standard>, 1e6f, 0.936752141f, 0},
      {ownVmCos_32f<standard>, -3e38f, -0.484294772f, 0},
      {ownVmCos_32f<standard>, 0x1p-20f, 0.99999994f, 0},
      {ownVmCos_32f<fast>, 0x1p-24f, 0.999997318f, 0},
      {ownVmExp_32f<standard>, 0, 1, 0},
      {ownVmExp_32f<standard>, 88.7228317f, 3.40279892e+38f, 0},
      {ownVmExp_32f<standard>, 88.7228394f, inf, nuqVmOverflow},
      {ownVmExp_32f<standard>, -87.3365402f, 1.17549968e-38f, 0},
      {ownVmExp_32f<standard>, -88, 6.05460289e-39f, nuqVmUnderflow},
      {ownVmExp_32f<standard>, -103.5f, 0x1p-149f, nuqVmUnderflow},
      {ownVmExp_32f<standard>, -104, 0, nuqVmUnderflow},
      {ownVmExp_32f<standard>, inf, inf, 0},
      {ownVmExp_32f<standard>, -inf, 0, 0},
      {ownVmExp_32f<accurate>, -88, 6.05460149e-39f, nuqVmUnderflow},
      {ownVmLn_32f<standard>, 1, 0, 0},
      {ownVmLn_32f<standard>, -0.0f, -inf, nuqVmSingularity},
      {ownVmLn_32f<standard>, -1, NAN, nuqVmDomain},
      {ownVmLn_32f<standard>, inf, inf, 0},
      {ownVmLn_32f<standard>, 1e-40f, -92.1034088f, 0},
  };
  for (const auto& c : cases) {
    // No case expects 5, so a result that was never written is noticed.
    float result = 5;
    EXPECT_EQ(c.function(&c.x, &result, 1), c.status) << c.x;
    if (std::isnan(c.expected)) {
      EXPECT_TRUE(std::isnan(result)) << c.x;
    } else {
      // Comparing bits tells -0 from 0.
      EXPECT_EQ(std::bit_cast<uint32_t>(result), std::bit_cast<uint32_t>(c.expected))
          << c.x << ": " << result << " instead of " << c.expected;
    }
  }
}

TEST(VectorMath, HasFixedDoublesAtTheLimitsOfTheFormulas) {
  using enum Accuracy;
  const struct {
    OwnVmUnary_64f* function;
    double x, expected;
  } cases[] = {
      {ownVmCos_64f<standard>, -0.0, 1},
      {ownVmCos_64f<standard>, 1, 0.5403023058681397},
      {ownVmCos_64f<accurate>, 1, 0.5403023058681398},
      {ownVmCos_64f<fast>, 1, 0.5403023086701383},
      {ownVmCos_64f<standard>, 1e-8, 0.9999999999999999},
      {ownVmCos_64f<standard>, 1.5707963267948966, 6.123233995736766e-17},
      {ownVmCos_64f<standard>, 65536, -0.7218347509126644},
      {ownVmCos_64f<accurate>, 65536, -0.7218347509126642},
      {ownVmCos_64f<standard>, 8388609, -0.8509444499937001},
      {ownVmCos_64f<standard>, 8388610, -0.017779823235824894},
      {ownVmCos_64f<standard>, 1e300, -0.5753861119575491},
      {ownVmCos_64f<accurate>, -DBL_MAX, -0.9999876894265599},
  };
  for (const auto& c : cases) {
    double result = 5;
    EXPECT_EQ(c.function(&c.x, &result, 1), nuqOk);
    // None of the expected values is zero, so a plain comparison is exact enough.
    EXPECT_EQ(result, c.expected) << c.x;
  }
}

TEST(VectorMath, HasFixedAnglesAtTheLimitsOfTheFormulas) {
  // Each row holds y, x and the angle. Zeros and infinities keep their signs, which select the
  // quadrant. 1e-38 / 1e30 underflows to 0, yet the status stays nuqOk; the subnormal 3e-39 must
  // not be flushed to zero.
  const float angles[][3] = {
      {0, 0, 0},
      {-0.0f, 0, -0.0f},
      {0, -0.0f, 3.14159274f},
      {-0.0f, -0.0f, -3.14159274f},
      {1, -0.0f, 1.57079637f},
      {0, -5, 3.14159274f},
      {-0.0f, 5, -0.0f},
      {inf, inf, 0.785398185f},
      {-inf, -inf, -2.3561945f},
      {2, -inf, 3.14159274f},
      {-2, inf, -0.0f},
      {1e-38f, 1e30f, 0},
      {3e-39f, 1, 3e-39f},
      {2e37f, 1e37f, 1.10714877f}};
  for (const auto& [y, x, angle] : angles) {
    float result = 5;
    EXPECT_EQ(ownVmAtan2Entry_32f(&y, &x, &result, 1), nuqOk);
    EXPECT_EQ(std::bit_cast<uint32_t>(result), std::bit_cast<uint32_t>(angle)) << y << ", " << x;
  }
}

// Points on the axes share registers with a NaN and with elements that take the slow path.
TEST(VectorMath, HasFixedAnglesOnTheAxes) {
  using enum Accuracy;
  constexpr float pi = 3.14159274f, halfPi = 1.57079637f;
  // The first eight points fill one register of floats: five on the axes with a zero or tiny y,
  // one with infinite y, the NaN and a pair of large numbers. The other four leave a register
  // partly filled. The order of the rows therefore matters.
  const float cases[][3] = {
      {0, 0, 0},
      {-0.0f, 0, -0.0f},
      {0, -0.0f, pi},
      {-0.0f, -0.0f, -pi},
      {1e-40f, -0.0f, halfPi},
      {-inf, 0, -halfPi},
      {NAN, 0, NAN},
      {2e37f, 1e37f, 1.10714877f},
      {0, -1e-45f, pi},
      {-0.0f, -inf, -pi},
      {0, inf, 0},
      {3, -0.0f, halfPi}};
  constexpr int count = std::size(cases);
  float y[count], x[count], result[count];
  for (int i = 0; i < count; ++i) {
    y[i] = cases[i][0];
    x[i] = cases[i][1];
  }
  for (auto* function :
       {ownVmAtan2_32f<standard>, ownVmAtan2_32f<accurate>, ownVmAtan2_32f<fast>}) {
    EXPECT_EQ(function(y, x, result, count), nuqOk);
    for (int i = 0; i < count; ++i) {
      const float angle = cases[i][2];
      if (std::isnan(angle)) {
        EXPECT_TRUE(std::isnan(result[i]));
      } else {
        EXPECT_EQ(std::bit_cast<uint32_t>(result[i]), std::bit_cast<uint32_t>(angle))
            << y[i] << ", " << x[i];
      }
    }
  }
}

TEST(VectorMath, ProcessesRowsOfAnyLength) {
  for (int count : {1, 2, 3, 4, 5, 7, 8, 9, 15, 33}) {
    const Geometry geometry{count, 1, Placement::EndsAtGuard};
    TestImage<float> x(geometry, 1), sine = x, cosine = x;
    // 20000 lies beyond the range of the quicker formulas, so the last register mixes both kinds
    // of elements.
    x.set(count - 1, 0, 0, 20000);
    ASSERT_EQ(ownVmSinCosEntry_32f(x.pixels(), sine.pixels(), cosine.pixels(), count), nuqOk);
    TestImage<double> wide(geometry, 1);
    // Saved first, because the cosine overwrites its own source.
    const double last = wide.at(count - 1, 0);
    ASSERT_EQ(ownVmCosEntry_64f(wide.pixels(), wide.pixels(), count), nuqOk);
    EXPECT_NEAR(wide.at(count - 1, 0), std::cos(last), 1e-15);
    for (int i = 0; i < count; ++i) {
      EXPECT_NEAR(sine.at(i, 0), std::sin(x.at(i, 0)), 2e-7) << i;
      EXPECT_NEAR(cosine.at(i, 0), std::cos(x.at(i, 0)), 2e-7) << i;
    }
    // In place; only the last element has no result.
    x.set(count - 1, 0, 0, inf);
    EXPECT_EQ(ownVmSinEntry_32f(x.pixels(), x.pixels(), count), nuqVmDomain);
    // The sines from the first call are still valid here, as only the last argument has changed
    // since.
    for (int i = 0; i < count - 1; ++i) EXPECT_NEAR(x.at(i, 0), sine.at(i, 0), 2e-7) << i;
  }
}

// The formula only covers positive numbers. Records the other elements that are computed one by
// one.
struct Recording {
  using Element = float;
  static constexpr int inputs = 1, outputs = 1;
  // Shared by all runs, so a test must clear it before each one.
  static inline std::vector<float> recorded;

  static void compute(const __m256* x, __m256* result) { *result = *x; }
  // Bit i is the sign of lane i, so negative elements count as uncovered.
  static int uncoveredLanes(const __m256* x) { return _mm256_movemask_ps(*x); }
  static int32_t special(const float* x, float* result) {
    recorded.push_back(*x);
    *result = -*x;
    return nuqVmDomain;
  }
};

TEST(VectorMath, ComputesIdenticalUncoveredElementsOnce) {
  for (int count = 1; count <= 17; ++count) {
    std::vector<float> x(count), result(count);
    size_t expected = 0;
    for (int i = 0; i < count; ++i) {
      const int last = std::min(count, i / 8 * 8 + 8) - 1;  // of this register
      // In each register, every second lane, counted back from the last one, holds -1; the others
      // hold distinct numbers. Equal elements are computed once, together with the last lane. For
      // count = 8, lanes 1, 3, 5 and 7 share one call and -2, -4, -6 and -8 need one each, which
      // makes 5.
      x[i] = static_cast<float>(i % 2 == last % 2 ? -1 : -2 - i);
      expected += i == last || x[i] != -1;
    }
    Recording::recorded.clear();
    EXPECT_EQ(runVectorMath<Recording>({{x.data()}, {result.data()}}, count), nuqVmDomain);
    EXPECT_EQ(Recording::recorded.size(), expected);
    // Lanes that share a computation must all receive its result.
    for (int i = 0; i < count; ++i) EXPECT_EQ(result[i], -x[i]);
  }
}

TEST(VectorMath, ReportsTheLastStatusOfARow) {
  float x[20] = {};
  x[3] = x[17] = -100;
  x[16] = x[18] = 100;
  // Element 16 overflows, but element 17 underflows after it and decides the status. Element 18 is
  // outside the row and keeps its 100.
  EXPECT_EQ(ownVmExpEntry_32f(x, x, 18), nuqVmUnderflow);
  EXPECT_EQ(x[16], inf);
  x[16] = 100, x[17] = -100;
  // The call before worked in place, so 16 and 17 had to be set again. Now the overflow of element
  // 18 comes last. Element 19 is still 0 and gives 1.
  EXPECT_EQ(ownVmExpEntry_32f(x, x, 20), nuqVmOverflow);
  EXPECT_EQ(x[19], 1);
}

// An overflow gives infinity in any rounding mode, too.
TEST(VectorMath, SpecialElementsDontDependOnTheirNeighbours) {
  using enum Accuracy;
  const float specials[] = {-inf, -1e30f, -104,   -103.97f, -103.5f, -88,    -87.33f, -1,  -0.0f,
                            0,    1e-45f, 1e-38f, 87.33f,   88.5f,   88.73f, 100,     inf, NAN};
  constexpr int count = 64;
  std::mt19937 engine(5);
  for (auto* function : {ownVmExp_32f<standard>, ownVmExp_32f<accurate>, ownVmExp_32f<fast>,
                         ownVmLn_32f<standard>, ownVmLn_32f<accurate>, ownVmLn_32f<fast>}) {
    for (int repeat = 0; repeat < 500; ++repeat) {
      float x[count], results[count], alone[count];
      int32_t expected = nuqOk;
      for (int i = 0; i < count; ++i) {
        x[i] = specials[engine() % std::size(specials)];
        // Each element is also computed alone. The last status other than nuqOk is the one that
        // the whole row must report.
        if (const int32_t status = function(&x[i], &alone[i], 1)) expected = status;
      }
      ASSERT_EQ(function(x, results, count), expected);
      // Compares bits, so NaNs and the signs of zeros must match, too.
      ASSERT_EQ(std::memcmp(results, alone, sizeof alone), 0);
    }
  }
  // In this mode an ordinary overflow would give the largest finite float instead of infinity.
  const FloatScope scope(towardZero);
  const float large = 1e30f;
  float result = 0;
  EXPECT_EQ(ownVmExpEntry_32f(&large, &result, 1), nuqVmOverflow);
  EXPECT_EQ(result, inf);
}

TEST(VectorMath, NeverTrapsAndChecksCountsFirst) {
  const uint32_t caller = ownGetMxcsr();
  const float x[9] = {-1, 0, inf, NAN, 1e-40f, 100, -100, 1e30f, 3};
  float result[9];
  ownSetMxcsr(mxcsr::roundUp);  // all exceptions are unmasked and would trap
  for (auto* entry : {ownVmSinEntry_32f, ownVmExpEntry_32f, ownVmLnEntry_32f}) entry(x, result, 9);
  const uint32_t trapping = ownGetMxcsr();
  // The caller's overflow flag is already set here. The check below expects it to be clear after
  // the call, with only the precision flag left open.
  ownSetMxcsr(mxcsr::allMasks | mxcsr::overflowFlag);
  ownVmExpEntry_32f(x, result, 9);
  const uint32_t masked = ownGetMxcsr();
  // Restored before the checks, since the test framework shouldn't run with unmasked exceptions or
  // an unusual rounding mode.
  ownSetMxcsr(caller);
  EXPECT_EQ(trapping, mxcsr::roundUp);
  EXPECT_EQ(masked & ~mxcsr::precisionFlag, mxcsr::allMasks);

  // Both the pointers and the count are invalid, and the count wins. The functions for memory and
  // for rounding check their pointers first.
  EXPECT_EQ(ownVmSinEntry_32f(nullptr, nullptr, 0), nuqErrSize);
  EXPECT_EQ(ownVmSinCosEntry_32f(x, result, nullptr, 1), nuqErrNullPointer);
  EXPECT_EQ(ownVmAtan2Entry_32f(x, nullptr, result, 1), nuqErrNullPointer);
}

}  // namespace
}  // namespace nuqi::test
