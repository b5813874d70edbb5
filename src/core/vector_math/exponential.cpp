// Exponential and natural logarithm of floats.
#include <cmath>
#include <limits>

#include "core/quad_precision.h"
#include "core/vector_math/run.h"

namespace nuqi {
namespace {

// Computes e^x and the natural logarithm of float arrays in three accuracies. Exp and Ln describe
// the functions to the loop in runVectorMath: compute evaluates a polynomial in eight lanes,
// uncoveredLanes flags inputs outside its range, specials settles several of those at once and
// clears their bits, and special computes what remains in double precision with a table. The
// statuses for overflow, underflow, zeros and negative numbers come from specials, since special
// returns nuqOk.
constexpr float ln2High = 0x1.62E400p-1f, ln2Low = 0x1.7F7D1Cp-20f, ln2 = 0x1.62E430p-1f;
constexpr float log2e = 0x1.715476p+0f;

// e^x overflows above overflowFrom, is 0 below zeroFrom, and subnormal below subnormalFrom.
constexpr float overflowFrom = 0x1.62E42Ep+6f, zeroFrom = -0x1.9FE368p+6f;
constexpr float subnormalFrom = -0x1.5D589Ep+6f;

constexpr float infinity = std::numeric_limits<float>::infinity();

NUQI_INLINE int lanesOf(__m256 mask) {
  return _mm256_movemask_ps(mask);
}
// The status of the highest lane that has one. No lane may be in both sets.
NUQI_INLINE int32_t lastStatus(int lanes, int32_t status, int others, int32_t otherStatus) {
  // The sets are disjoint, so the larger mask has the highest lane: 0b0100 against 0b0011 picks
  // status.
  return (lanes | others) == 0 ? nuqOk : lanes > others ? status : otherStatus;
}

// For exponentials that are subnormal or close to the largest float.
NUQI_INLINE __m256 extremeExp(__m256 x) {
  const __m256 shifted = x * log2e + floatShifter;
  const __m256 n = shifted - floatShifter;
  // ln2High has only 15 significant bits, so its product with n, which is at most 150 in size
  // here, is exact.
  const __m256 r = (x - n * ln2High) - n * ln2Low;
  const __m256 p = polynomial(r, 0x1.12A1DEp-7f, 0x1.57636Cp-5f, 0x1.55538Cp-3f, 0x1.FFFD0Ap-2f,
                              0x1.000002p+0f, 0x1.000002p+0f);
  // Multiplies by 2^n in two steps, of which only the second can round.
  const __m256 second = _mm256_blendv_ps(toVector(0x1p60f), toVector(0x1p-60f), x);
  // For x = 88.7, n is 128 and 2^128 is no float, but the factors 2^68 and 2^60 are. For x = -100,
  // n is -144: the factor 2^-84 keeps all bits of p, and the one by 2^-60 then rounds to a
  // subnormal.
  const __m256i rest = _mm256_sub_epi32(bitsOf(toVector(0x1p127f)), bitsOf(second));
  return p * floatsOf(_mm256_add_epi32(_mm256_slli_epi32(bitsOf(shifted), 23), rest)) * second;
}

struct HighLow {
  double high, low;
};
// The low part is the error relative to the power, because it is added before the multiplication
// by high.
constexpr auto powers64 = quad::table<64>([](int j) {
  const quad::Quad exact = quad::exp2(j, 64);
  const auto high = static_cast<double>(exact);
  return HighLow{high, static_cast<double>((exact - high) / exact)};
});

// Like extremeExp, but in double precision, for accurate results.
int32_t ownVmExpAccurateSpecial_32f(const float* x, float* result) {
  const double shifted = *x * 0x1.71547652B82FEp+6 + doubleShifter;
  const double n = shifted - doubleShifter;
  const auto k = static_cast<int>(n);
  const double r = std::fma(-n, 0x1.CF79ABC9E3B3Ap-46, std::fma(-n, 0x1.62E42FEFA0000p-7, *x));
  double p = 0.0013888870459233254;
  for (double c : {0.0083333419951404971, 0.041666666666770519, 0.16666666666657881, 0.5}) {
    p = std::fma(p, r, c);
  }
  // The mask and the arithmetic shift below round down for negative k too: -65 gives index 63 and
  // exponent -2, and 63/64 - 2 is -65/64.
  const HighLow& power = powers64[k & 63];
  const double rest = (r + r * r * p + power.low) * power.high;
  *result = static_cast<float>(std::ldexp(power.high + rest, k >> 6));
  return nuqOk;
}

template <Accuracy accuracy>
struct Exp {
  using Element = float;
  static constexpr int inputs = 1, outputs = 1;

  static NUQI_INLINE void compute(const __m256* x, __m256* result) {
    if constexpr (accuracy == Accuracy::accurate) {
      // Subtracts n * ln(2) / 4, so that e^x is 2^(n / 4) * e^r. The shifter also adds the
      // exponent's bias.
      constexpr float shifter = 0x1.8003F8p23f;
      // The low bits of the shifter are 508, or 127 * 4. For n = 5 they become 513: without its
      // two lowest bits that is the exponent field 128, a factor of 2, and those two bits select
      // 2^(1/4).
      const __m256 shifted = fma(*x, 0x1.715476p+2f, shifter);
      const __m256 n = shifted - shifter;
      const __m256 r = subtractProduct(n, 0x1.0BFBE8p-17f, subtractProduct(n, 0x1.62E000p-3f, *x));
      const __m256i quarter = bitsOf(shifted);
      // The permutation selects within each half of the vector, so the four powers are stored
      // twice. Their relative errors are in low.
      const __m256 high = _mm256_setr_ps(1, 0x1.306FE0p+0f, 0x1.6A09E6p+0f, 0x1.AE89FAp+0f, 1,
                                         0x1.306FE0p+0f, 0x1.6A09E6p+0f, 0x1.AE89FAp+0f);
      const __m256 low = _mm256_setr_ps(0, 0x1.125002p-25f, 0x1.26055Cp-26f, -0x1.F9C304p-27f, 0,
                                        0x1.125002p-25f, 0x1.26055Cp-26f, -0x1.F9C304p-27f);
      const __m256 exponent =
          floatsOf(_mm256_and_si256(_mm256_slli_epi32(quarter, 21), _mm256_set1_epi32(0x7F800000)));
      const __m256 power = exponent * _mm256_permutevar_ps(high, quarter);
      const __m256 p = polynomial(r, 0x1.557624p-5f, 0x1.557624p-3f, 0x1.FFFFFEp-2f);
      const __m256 q = r + fma(r * r, p, _mm256_permutevar_ps(low, quarter));
      *result = fma(q, power, power);
    } else {
      const __m256 shifted = fma(*x, log2e, floatShifter);
      const __m256 n = shifted - floatShifter;
      // For x = 1, n is 1 and r is 0.307. Then p is about 1.359, and adding 1 to its exponent
      // gives 2.718.
      __m256 p;
      if constexpr (accuracy == Accuracy::standard) {
        const __m256 r = subtractProduct(n, ln2Low, subtractProduct(n, ln2High, *x));
        p = polynomial(r, 0x1.0FB3FCp-7f, 0x1.570724p-5f, 0x1.555958p-3f, 0x1.FFFE68p-2f,
                       0x1.FFFFFCp-1f, 1.0f);
      } else {
        const __m256 r = subtractProduct(n, ln2, *x);
        p = polynomial(r, 0x1.52C758p-3f, 0x1.01E5ACp-1f, 0x1.0007BCp+0f, 1.0f);
      }
      // Adds n to the exponent.
      *result = floatsOf(_mm256_add_epi32(_mm256_slli_epi32(bitsOf(shifted), 23), bitsOf(p)));
    }
  }

  static NUQI_INLINE __m256 notCovered(__m256 x) {
    // The bound is symmetric, so x from about 87.3 to 88.7 goes through specials although e^x is
    // still normal there. NaNs count as not covered.
    return _mm256_cmp_ps(absolute(x), toVector(-subnormalFrom), _CMP_NLE_UQ);
  }
  static NUQI_INLINE int uncoveredLanes(const __m256* x) { return lanesOf(notCovered(*x)); }

  static int32_t special(const float* x, float* result) {
    return ownVmExpAccurateSpecial_32f(x, result);
  }

  // Computes all lanes that the formula doesn't cover, except for those that need double precision
  // in accurate results.
  static NUQI_INLINE int32_t specials(const __m256* source, __m256* result, int& uncovered) {
    const __m256 x = *source, isFinite = _mm256_cmp_ps(absolute(x), toVector(infinity), _CMP_LT_OQ);
    const __m256 isOver = _mm256_cmp_ps(x, toVector(overflowFrom), _CMP_GT_OQ);
    const __m256 isUnder = _mm256_cmp_ps(x, toVector(subnormalFrom), _CMP_LT_OQ);
    // For -100 both isUnder and isInside hold: the result is subnormal and the status is
    // underflow. For -110 only isUnder holds and the result is 0.
    const __m256 isInside =
        _mm256_andnot_ps(isOver, _mm256_cmp_ps(x, toVector(zeroFrom), _CMP_GE_OQ));
    // Infinity, 0 or a NaN.
    __m256 special = _mm256_andnot_ps(isUnder, x * infinity);
    const int inside = uncovered & lanesOf(isInside);
    if (accuracy != Accuracy::accurate && inside != 0) {
      special = _mm256_blendv_ps(special, extremeExp(_mm256_and_ps(x, isInside)), isInside);
    }
    *result = _mm256_blendv_ps(*result, special, notCovered(x));
    // In accurate results the inside lanes hold a placeholder until special overwrites it.
    uncovered = accuracy == Accuracy::accurate ? inside : 0;
    // Infinite x have no status, since their results, infinity and 0, are exact.
    return lastStatus(lanesOf(_mm256_and_ps(isOver, isFinite)), nuqVmOverflow,
                      lanesOf(_mm256_and_ps(isUnder, isFinite)), nuqVmUnderflow);
  }
};

// ---- Logarithm ----------------------------------------------------------------------------------

// 1/(1 + k/64), rounded to 11 bits, and its negated logarithm.
struct Reciprocal {
  double value;
  HighLow ln;
};
// There are 65 entries because a significand just below 2 rounds to k = 64.
constexpr auto reciprocals = quad::table<65>([](int k) {
  const double value = quad::roundToBits(quad::Quad(64) / (64 + k), 11);
  const quad::Quad exact = -quad::ln(value);
  const double high = quad::roundToBits(exact, 42);
  return Reciprocal{value, {high, static_cast<double>(exact - high)}};
});

// For subnormal numbers, infinity and NaNs.
int32_t ownVmLnSpecial_32f(const float* x, float* result) {
  if (std::isnan(*x) || *x == infinity) {
    *result = *x * *x;
    return nuqOk;
  }
  int exponent;
  // Subnormal floats are normal as doubles, so after the doubling m is at least 1 and below 2.
  const double m = 2 * std::frexp(static_cast<double>(*x), &exponent);
  exponent -= 1;
  const auto k = static_cast<int>(std::nearbyint(64 * (m - 1)));
  const Reciprocal& r = reciprocals[k];
  constexpr double splitter = 0x1p21;
  // The head has at most 32 significant bits and the reciprocal 11, so their product fits a double
  // and subtracting 1 from it is exact.
  const double head = (m + splitter) - splitter, tail = r.value * (m - head);
  const double headRest = std::fma(head, r.value, -1.0), u = headRest + tail;
  double p = -0.1250214602960357;
  for (double c : {0.14287568838521461, -0.16666666518849779, 0.19999999911565072,
                   -0.25000000000003386, 0.33333333333334386, -0.5}) {
    p = std::fma(p, u, c);
  }
  // Sums exponent * ln(2) - ln(r.value) + ln(1 + u), where 1 + u is m * r.value. This factor for
  // ln(2) has 42 significant bits, so its product with the exponent is exact. The small terms are
  // collected separately and added last.
  const double high = exponent * 0x1.62E42FEFA3800p-1 + r.ln.high + headRest;
  const double low = tail + (exponent * 0x1.EF35793C76730p-45 + r.ln.low);
  *result = static_cast<float>(high + (u * u * p + low));
  return nuqOk;
}

template <Accuracy accuracy>
struct Ln {
  using Element = float;
  static constexpr int inputs = 1, outputs = 1;

  static NUQI_INLINE void compute(const __m256* x, __m256* result) {
    // x = 2^exponent * m with m from 2/3 to 4/3.
    const __m256i start = _mm256_set1_epi32(0x3F2AAAAB);
    // For x = 3 the offset is 0x01155555: the exponent is 2, and the remaining 0x155555 added to
    // the bits of 2/3 gives 0.75. Starting at 2/3 instead of 1 gives numbers just below 1 the
    // exponent 0, so that no large terms cancel there.
    const __m256i offset = _mm256_sub_epi32(bitsOf(*x), start);
    const __m256 exponent = _mm256_cvtepi32_ps(_mm256_srai_epi32(offset, 23));
    const __m256i fraction = _mm256_and_si256(offset, _mm256_set1_epi32(0x7FFFFF));
    const __m256 f = floatsOf(_mm256_add_epi32(fraction, start)) - 1.0f;
    __m256 q;
    if constexpr (accuracy == Accuracy::standard) {
      q = polynomial(f, -0x1.36D444p-3f, 0x1.5B70D6p-3f, -0x1.5126B0p-3f, 0x1.95F702p-3f,
                     -0x1.000C3Ap-2f, 0x1.555DCEp-2f, -0.5f);
    } else if constexpr (accuracy == Accuracy::accurate) {
      q = polynomial(f, -0x1.080590p-3f, 0x1.1E66BAp-3f, -0x1.F3113Cp-4f, 0x1.1ED718p-3f,
                     -0x1.559DCCp-3f, 0x1.99D028p-3f, -0x1.FFFEF0p-3f, 0x1.555506p-2f, -0.5f);
    } else {
      q = polynomial(f, 0x1.C25266p-3f, -0x1.11D1FCp-2f, 0x1.54E2C0p-2f, -0.5f);
    }
    // Approximates ln(1 + f) as f + f * f * q.
    const __m256 g = fma(f, f * q, f);
    *result = accuracy == Accuracy::accurate ? fma(exponent, ln2High, fma(exponent, ln2Low, g))
                                             : fma(exponent, ln2, g);
  }

  // All lanes but those with positive normal numbers.
  static NUQI_INLINE int uncoveredLanes(const __m256* x) {
    // The addition turns infinity and positive NaNs into negative integers, so one signed
    // comparison catches them together with zeros, subnormals and negative numbers. 1.0 becomes
    // 0x40000000 and is covered.
    const __m256i shifted = _mm256_add_epi32(bitsOf(*x), _mm256_set1_epi32(0x00800000));
    return _mm256_movemask_ps(floatsOf(_mm256_cmpgt_epi32(_mm256_set1_epi32(0x01000000), shifted)));
  }

  static int32_t special(const float* x, float* result) { return ownVmLnSpecial_32f(x, result); }

  // Handles zeros and negative numbers, which have no logarithm.
  static NUQI_INLINE int32_t specials(const __m256* x, __m256* result, int& uncovered) {
    const __m256 isZero = _mm256_cmp_ps(*x, toVector(0.0f), _CMP_EQ_OQ);
    const __m256 isNegative = _mm256_cmp_ps(*x, toVector(0.0f), _CMP_LT_OQ);
    *result = _mm256_blendv_ps(*result, toVector(-infinity), isZero);
    *result =
        _mm256_blendv_ps(*result, toVector(-std::numeric_limits<float>::quiet_NaN()), isNegative);
    const int zeros = lanesOf(isZero), negatives = lanesOf(isNegative);
    // Positive subnormals, positive infinity and NaNs are left for special.
    uncovered &= ~(zeros | negatives);
    return lastStatus(zeros, nuqVmSingularity, negatives, nuqVmDomain);
  }
};

}  // namespace

// Returns nuqErrSize if count isn't positive and nuqErrNullPointer if an array is null, otherwise
// the status of the last element that has one.
template <Accuracy accuracy>
int32_t ownVmExp_32f(const float* src, float* dst, int32_t count) {
  return runVectorMath<Exp<accuracy>>({{src}, {dst}}, count);
}

template <Accuracy accuracy>
int32_t ownVmLn_32f(const float* src, float* dst, int32_t count) {
  return runVectorMath<Ln<accuracy>>({{src}, {dst}}, count);
}

// Both functions must be instantiated for an accuracy here before other source files can link
// against it.
#define INSTANTIATE(accuracy)                                             \
  template int32_t ownVmExp_32f<accuracy>(const float*, float*, int32_t); \
  template int32_t ownVmLn_32f<accuracy>(const float*, float*, int32_t);
INSTANTIATE(Accuracy::standard)
INSTANTIATE(Accuracy::accurate)
INSTANTIATE(Accuracy::fast)

}  // namespace nuqi
