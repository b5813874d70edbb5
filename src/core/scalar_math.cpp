/*
 * Computes square roots, logarithms, exponentials and powers of single numbers. Apart from the
 * roots, which use the processor's instruction, a finite argument is split into a power of two, an
 * entry of a table built at compile time, and a small remainder for a polynomial. The functions at
 * the end screen their argument first and pass rare ranges to the helpers above them. Powers go
 * through a logarithm and a product that both carry a second double, since an error in the
 * exponent grows with its size. Special results come from run-time operations, so that the flags
 * match the value returned.
 */
#include "core/scalar_math.h"

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

#include "core/float_environment.h"
#include "core/quad_precision.h"

namespace nuqi {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

constexpr uint64_t bitsOf(double x) {
  return std::bit_cast<uint64_t>(x);
}
constexpr double fromBits(uint64_t bits) {
  return std::bit_cast<double>(bits);
}

// The exponent and the four leading fraction bits of x. One comparison of these tests whether |x|
// is in a range; infinities and NaNs compare greater than all finite values.
int topOf(double x) {
  return static_cast<int>(bitsOf(x) >> 48) & 0x7FFF;
}

constexpr uint64_t fractionBits = (uint64_t{1} << 52) - 1;

// Hides a constant from the compiler, so that the operation on it happens at run time and raises
// flags.
double opaque(double x) {
  asm volatile("" : "+x"(x));
  return x;
}
// 0 times infinity gives a NaN and raises the invalid flag.
double invalid() {
  return opaque(0.0) * infinity;
}

// 2^(j/n) as the fraction bits of a double, without an exponent, and its relative rounding error.
struct PowerOfTwo {
  // Has no exponent, so callers can OR a biased one into bits 52 to 62 without a multiplication.
  uint64_t fraction;
  double rest;  // (2^(j/n) - hi) / hi
};

// hi must lie in [1, 2), since its exponent is dropped here and supplied by the caller later.
constexpr PowerOfTwo powerOfTwo(double hi, quad::Quad exact) {
  return {bitsOf(hi) & fractionBits, static_cast<double>((exact - hi) / hi)};
}

// ---- Logarithm ----------------------------------------------------------------------------------

struct HighLow {
  double high, low;
};

constexpr HighLow ln2 = {fromBits(0x3FE62E42FEFA4000), fromBits(0xBD48432A13AAA9C4)};

// -ln((128 + j) / 256). The high part is a multiple of 2^-41, so that adding exponent * ln 2 is
// exact. The first entry must equal ln2 to the bit, to cancel the exponent of values just below 1.
constexpr auto logarithms = quad::table<129>([](int j) {
  if (j == 0) return ln2;
  const quad::Quad exact = -quad::ln(static_cast<quad::Quad>(128 + j) / 256);
  const double high = quad::roundToBits(exact, 41);
  return HighLow{high, static_cast<double>(exact - high)};
});

// ---- Exponential --------------------------------------------------------------------------------

constexpr auto powers64 = quad::table<64>([](int j) {
  // The cast to an integer truncates, so the entry can be almost a whole unit too low. The
  // relative error stored with it makes up for that in the polynomial.
  const quad::Quad exact = quad::exp2(j, 64);
  const auto fraction = static_cast<uint64_t>(exact * (uint64_t{1} << 52)) & fractionBits;
  return powerOfTwo(fromBits(bitsOf(1.0) | fraction), exact);
});

// The high part has 17 trailing zero bits and thus 36 significant ones. For |x| below 1024, n
// stays below 2^17, so their product is exact and the reduction loses nothing in its first step.
constexpr double ln2Over64High = fromBits(0x3F862E42FEFA0000);
constexpr double ln2Over64Low = fromBits(0x3D1CF79ABC9E3B3A);

// For |x| >= 640, where results can overflow or be subnormal, and for NaNs.
double ownScalarExpWide_64f(double x) {
  // The sum returns a quiet NaN and raises the invalid flag if x was a signaling one.
  if (ownIsNan_64f(x)) return x + x;
  if (std::fabs(x) == infinity) return x > 0 ? x : 0;
  // Such results are far outside the range of a double. Squaring the largest value overflows and
  // squaring the smallest normal one underflows, which sets the flags too. The check also bounds n
  // for the steps below.
  if (std::fabs(x) >= 1024) {
    const double extreme =
        opaque(x > 0 ? std::numeric_limits<double>::max() : std::numeric_limits<double>::min());
    return extreme * extreme;
  }
  constexpr double shifter = 0x1.8p52;
  // Adding 1.5 * 2^52 leaves no room for fraction bits, so the sum is rounded to an integer, and
  // subtracting it again yields n, the nearest integer to x * 64 / ln 2.
  const double shifted = x * fromBits(0x40571547652B82FE) + shifter;
  const double n = shifted - shifter;
  const double r = (x - n * ln2Over64High) - n * ln2Over64Low;
  const auto integer = static_cast<int64_t>(n);
  // The mask and the arithmetic shift round down together, also for negative values: -1 gives
  // entry 63 and exponent -1, and 2^(63/64) / 2 is 2^(-1/64).
  const PowerOfTwo& power = powers64[integer & 63];
  const int64_t exponent = integer >> 6;

  const double square = r * r, cube = square * r;
  // Approximates e^r - 1 and includes the table entry's relative error, so the result is the
  // scaled entry plus p times that entry.
  const double p =
      (((r + power.rest) + fromBits(0x3FDFFFFFFFFFFFFE) * square) +
       cube * (fromBits(0x3FC5555555548BA1) + fromBits(0x3FA55555555B9E25) * r)) +
      square * cube * (fromBits(0x3F811115C090CF0F) + fromBits(0x3F56C15CE3289860) * r);
  // Needs an exponent from -1022 to 1023. Others would spill out of the exponent field or mean a
  // subnormal.
  const auto scaled = [&](int64_t by) {
    return fromBits(power.fraction | static_cast<uint64_t>(by + 1023) << 52);
  };
  if (exponent >= -894 && exponent <= 1022) return p * scaled(exponent) + scaled(exponent);
  // x87 registers have 64-bit significands, so that a subnormal result is rounded only once.
  const uint16_t control = ownSetX87ControlBits(0x300, 0x300);
  // Splits an exponent that may not fit a double into two that do. For x = -740 it is -1068, and
  // both halves are -534. Only the first factor carries the table entry; the second is a plain
  // power of two.
  const int64_t half = exponent >> 1;
  const volatile long double first = scaled(half);
  const volatile long double second = fromBits(static_cast<uint64_t>(exponent - half + 1023) << 52);
  const volatile double result = static_cast<double>((p * first + first) * second);
  // Puts the caller's x87 precision setting back, which must happen after the volatile result is
  // stored.
  ownSetX87ControlBits(control, 0x300);
  return result;
}

constexpr auto powers32 =
    quad::table<32>([](int j) { return static_cast<double>(quad::exp2(j, 32)); });
constexpr auto powers256 =
    quad::table<256>([](int j) { return static_cast<double>(quad::exp2(j, 256)); });

// Adds to the exponent field directly, without rounding or flags. x and the result must be normal;
// a negative exponent works because the unsigned addition wraps around.
double timesPowerOfTwo(double x, int64_t exponent) {
  return fromBits(bitsOf(x) + (static_cast<uint64_t>(exponent) << 52));
}

float ownScalarExpWide_32f(float x) {
  if (std::isnan(x)) return x + x;
  if (std::fabs(x) == std::numeric_limits<float>::infinity()) return x > 0 ? x : 0;
  // Volatile, so that the squarings below run at run time and raise overflow or underflow.
  volatile float extreme = 0x1p127f;
  if (std::fabs(x) >= 128) {
    if (x < 0) extreme = 0x1p-126f;
    return extreme * extreme;
  }
  constexpr double shifter = 0x1.8p52;
  const double t = x * fromBits(0x40771547652B82FE);
  const double n = (t + shifter) - shifter;
  // The remainder is counted in steps of 1/256 of a power of two, from -0.5 to 0.5, so the
  // coefficients below contain the factor ln 2 / 256.
  const double r = t - n;
  const auto integer = static_cast<int64_t>(n);
  const double power = timesPowerOfTwo(powers256[integer & 255], integer >> 8);
  // With |x| below 128, the double is a normal number of at most about 2^185. Only this conversion
  // can overflow or give a subnormal float, and it rounds once.
  const auto result = static_cast<float>(
      power * (1 + fromBits(0x3F662E42FEFA72C5) * r + fromBits(0x3ECEBFBDFF82C58E) * r * r));
  return result == std::numeric_limits<float>::infinity() ? extreme * extreme : result;
}

// ---- Power --------------------------------------------------------------------------------------

constexpr double log2eHigh = fromBits(0x3FF71547652B82FE), log2eLow = fromBits(0x3C7777D1083F2B10);
// Coefficients of the powers of u in log2(1 + u). The second-order one has a low part, used where
// the logarithm is near 0.
constexpr double p2 = fromBits(0xBFE71547652B82FE), p2Low = fromBits(0xBC674E42F9C11C7E);
constexpr double p3 = fromBits(0x3FDEC709DC3A03FD), p4 = fromBits(0xBFD71547652B8413);
constexpr double p5 = fromBits(0x3FD2776C50EF9E4A), p6 = fromBits(0xBFCEC709DA475E58);
constexpr double p7 = fromBits(0x3FCA617627A8EB10), p8 = fromBits(0xBFC715ED9B489989);
constexpr double p9 = fromBits(0x3FC48569EBC938EC);

// 1 / (1 + i/128), rounded to 8 bits, and the negative of its binary logarithm.
struct Reciprocal {
  double value;
  HighLow log2;
};
constexpr auto reciprocals = quad::table<128>([](int i) {
  // The last entry is forced to 0.5, whose negative logarithm is exactly 1. For x slightly below
  // 1, such as 0.995, this cancels the exponent of -1 without an error.
  const double value = i == 127 ? 0.5 : quad::roundToBits(quad::Quad(128) / (128 + i), 8);
  const quad::Quad exact = -quad::ln(value) / quad::ln2;
  const double high = quad::roundToBits(exact, 40);
  return Reciprocal{value, {high, static_cast<double>(exact - high)}};
});

constexpr auto powers128 = quad::table<128>([](int j) {
  const quad::Quad exact = quad::exp2(j, 128);
  return powerOfTwo(static_cast<double>(exact), exact);
});

// log2(x) + addedExponent as an unevaluated sum of two doubles. x must be positive and normal.
HighLow log2Of(double x, int addedExponent) {
  // Subtracts the upper half of 1.0 less half a table step, so that the index is rounded to
  // nearest. For x = 1 the offset is 0x1000, giving exponent 0 and entry 0. Values just below 1
  // also get exponent 0, so m can be slightly less than 1.
  const auto offset = static_cast<int32_t>(static_cast<uint32_t>(bitsOf(x) >> 32) + 0xC0101000u);
  const int exponent = offset >> 20;
  const Reciprocal& r = reciprocals[(offset >> 13) & 127];
  const double m = fromBits(bitsOf(x) - (static_cast<uint64_t>(exponent) << 52));
  const double u = std::fma(m, r.value, -1.0), square = u * u;
  // Exact, since the table's high parts have few fraction bits.
  const double coarse = exponent + addedExponent + r.log2.high;
  const double high = std::fma(log2eHigh, u, coarse);
  // What the rounding of the line above lost; it returns in the low part.
  const double error = std::fma(log2eHigh, u, coarse - high);
  const double upper = std::fma(std::fma(p9, u, p8), square, std::fma(p7, u, p6));
  const double middle = std::fma(p5, u, p4);
  // 1 itself gives 2 here, so this is 256 steps to either side: x from 0.75 to about 1.5.
  if ((offset >> 11) >= -254 && (offset >> 11) <= 258) {
    // Near 1 the logarithm is small, so its high part has to include the second-order term.
    const double sum = std::fma(p2, square, high);
    // The rounding errors of the sum and of the square. Both are recovered with a fused
    // multiply-add, which sees the unrounded product.
    const double sumError = std::fma(p2, square, high - sum);
    const double squareError = std::fma(u, u, -square);
    const double rest =
        std::fma(upper, square * square, std::fma(middle, square, std::fma(p3, u, p2Low)));
    const double low = std::fma(
        u, std::fma(u, rest, log2eLow), std::fma(p2, squareError, r.log2.low + error + sumError));
    return {sum, low};
  }
  const double rest =
      std::fma(upper, square * square, std::fma(middle, square, std::fma(p3, u, p2)));
  return {high, std::fma(square, rest, std::fma(log2eLow, u, r.log2.low) + error)};
}

// y * log2(x) as a sum of two doubles. Not inlined, since it runs with subnormal results flushed to
// 0.
[[gnu::noinline]] HighLow productOf(double y, HighLow log2) {
  // If this overflows, the high part is infinite and the low part a NaN, so callers must test the
  // high part before they use the low one.
  const double p = y * log2.high;
  const double high = std::fma(y, log2.low, p);
  return {high, std::fma(y, log2.high, -p) + std::fma(y, log2.low, p - high)};
}

constexpr auto halves256 = quad::table<256>([](int j) {
  const quad::Quad exact = quad::exp2(j, 256);
  const auto high = static_cast<double>(exact);
  return HighLow{high, static_cast<double>(exact - high)};
});

enum class Parity {
  NotInteger,
  Even,
  Odd
};

// Doubles from 2^53 on are all even integers. Returning early for them also keeps the conversion
// to an integer in range.
Parity parityOf(double y) {
  y = std::fabs(y);
  if (y >= 0x1p53) return Parity::Even;
  const auto integer = static_cast<int64_t>(y);
  if (static_cast<double>(integer) != y) return Parity::NotInteger;
  return integer & 1 ? Parity::Odd : Parity::Even;
}

// Handles any base and any result. ownScalarPow_64f computes the common cases itself.
double ownScalarPowGeneral_64f(double x, double y) {
  // Must precede the NaN checks: these two cases give 1 even if the other argument is a NaN.
  if (y == 0 || x == 1) return 1;
  if (ownIsNan_64f(x)) return x + x;
  if (ownIsNan_64f(y)) return y + y;
  const double size = std::fabs(x);
  if (std::fabs(y) == infinity) {
    // Covers a base of -1, as 1 has already returned.
    if (size == 1) return 1;
    return (size > 1) == (y > 0) ? infinity : 0;
  }
  const Parity parity = parityOf(y);
  const bool isNegative = std::signbit(x) && parity == Parity::Odd;
  if (size == 0) {
    if (y > 0) return isNegative ? x : 0;
    // Dividing by a zero of the right sign gives the infinity and raises the divide-by-zero flag.
    return 1 / opaque(isNegative ? x : 0.0);
  }
  const double sign = isNegative ? -1 : 1;
  if (size == infinity) return y > 0 ? sign * infinity : sign * 0.0;
  // Comes after the infinite bases, so that minus infinity to the power of 0.5 is infinity and not
  // a NaN.
  if (x < 0 && parity == Parity::NotInteger) return invalid();
  if (y == 1) return x;

  const bool isSubnormal = size < std::numeric_limits<double>::min();
  // The logarithm needs a normal number, so a subnormal base is multiplied by 2^128 and 128 is
  // subtracted from its logarithm.
  const HighLow log2 = isSubnormal ? log2Of(size * 0x1p128, -128) : log2Of(size, 0);
  const HighLow z = productOf(y, log2);
  constexpr double largest = std::numeric_limits<double>::max();
  constexpr double smallest = std::numeric_limits<double>::min();
  // Negated, so that a NaN would also end here. The two limits lie beyond the range of a double,
  // which leaves borderline results to the exact steps below, and they keep the integer conversion
  // small.
  if (!(z.high < 1025)) return sign * opaque(largest) * largest;
  if (z.high < -1080) return sign * opaque(smallest) * smallest;

  constexpr double shifter = 0x1.8p44;
  // At 1.5 * 2^44 doubles are 1/256 apart, so n is z rounded to such a step. For z = 3.5 the
  // integer is 896: entry 128, the square root of 2, and exponent 3.
  const double n = (z.high + shifter) - shifter;
  const double r = z.low + (z.high - n);
  const auto integer = static_cast<int64_t>(n * 256);
  const HighLow& power = halves256[integer & 255];
  const int exponent = static_cast<int>(integer >> 8);
  const double square = r * r;
  const double rest =
      power.low +
      power.high *
          (fromBits(0x3FE62E42FEFA39EF) * r +
           square * (fromBits(0x3FCEBFBDFF82C58F) + fromBits(0x3FAC6B08D704A0C0) * r) +
           square * square * (fromBits(0x3F83B2AB6FBA4E77) + fromBits(0x3F55D87FE78A6731) * r));
  const double result = std::ldexp(power.high + rest, exponent);
  // A result equal to the smallest normal number may have been rounded up from a subnormal, so it
  // takes the longer way too.
  if (result > smallest) return sign * result;
  // A subnormal result has fewer bits than this sum, which must not be rounded twice. Adding a
  // value whose last bit has the weight of the result's last bit rounds only once.
  const double rounder = std::ldexp(1.0, -1022 - exponent);
  // For an exponent of -1060 the rounder is 2^38, whose last bit is 2^-14. Scaled by 2^-1060 that
  // is 2^-1074, the smallest subnormal. The next line then adds what this sum lost together with
  // the rest.
  const double sum = rounder + power.high;
  const double rounded = sum + (((rounder - sum) + power.high) + rest);
  return sign * std::ldexp(rounded - rounder, exponent);
}

}  // namespace

double ownScalarSqrt_64f(double x) {
  // False for -0, whose root is -0, and for NaNs.
  if (x < 0) return invalid();
  return ownIsNan_64f(x) ? x + x : _mm_cvtsd_f64(_mm_sqrt_sd(_mm_set_sd(x), _mm_set_sd(x)));
}

float ownScalarSqrt_32f(float x) {
  if (x < 0) return static_cast<float>(invalid());
  return std::isnan(x) ? x + x : _mm_cvtss_f32(_mm_sqrt_ss(_mm_set_ss(x)));
}

double ownScalarLn_64f(double x) {
  int exponent = 0;
  // The first comparison finds zeros, negative numbers and subnormals, the second infinity and
  // NaNs.
  if (x < std::numeric_limits<double>::min() || !ownIsFinite_64f(x)) {
    if (ownIsNan_64f(x)) return x + 1.0;
    if (x == 0) return -1.0 / opaque(0.0);
    if (x < 0) return invalid();
    if (x == infinity) return x;
    // Makes a subnormal normal, so that its exponent field can be read; the 64 is taken back
    // through the exponent.
    x *= 0x1p64;
    exponent = -64;
  }
  exponent += static_cast<int>(bitsOf(x) >> 52) - 1023;
  const double m = fromBits((bitsOf(x) & fractionBits) | bitsOf(1.0));
  // 1/m, rounded to 8 bits. Computed with a division, since the processor's reciprocal estimate
  // depends on the vendor.
  const uint32_t rounded =
      (std::bit_cast<uint32_t>(1.0f / static_cast<float>(m)) + 0x8000) & 0xFFFF0000;
  const double r = std::bit_cast<float>(rounded);
  // r is a multiple of 1/256 from 0.5 to 1, so the index is 0 to 128. For x = 3, m is 1.5 and r is
  // 171/256: entry 43, and u is 1/512.
  const HighLow& minusLnR = logarithms[static_cast<int>(r * 256) - 128];

  const double u = std::fma(m, r, -1.0), square = u * u;
  const double high = std::fma(exponent, ln2.high, minusLnR.high);
  const double sum = high + u;
  // The part of u that did not fit into the sum. It is added to the small terms before the final
  // addition.
  const double error = u - (sum - high);
  const double low = std::fma(exponent, ln2.low, minusLnR.low);
  const double upper = std::fma(fromBits(0x3FC2494ADA7861FF), u, fromBits(0xBFC55576D47E8A7A));
  const double middle = std::fma(fromBits(0x3FC9999999788658), u, fromBits(0xBFCFFFFFFFEBF6C8));
  const double lower = std::fma(fromBits(0x3FD555555555555A), u, fromBits(0xBFE0000000000001));
  const double p = std::fma(std::fma(upper, square, middle), square, lower);
  return std::fma(square, p, low + error) + sum;
}

double ownScalarExp_64f(double x) {
  // Below 2^-55 the sum is the result, and adding still raises the inexact flag.
  if (topOf(x) < 0x3C80) return 1.0 + x;
  if (topOf(x) >= 0x4084) return ownScalarExpWide_64f(x);
  constexpr double shifter = fromBits(0x433800000000FFC0);  // 1.5 * 2^52 + 64 * 1023
  const double shifted = std::fma(x, fromBits(0x40571547652B82FE), shifter);
  const double n = shifted - shifter;
  const double r = std::fma(-n, ln2Over64Low, std::fma(-n, ln2Over64High, x));
  const PowerOfTwo& entry = powers64[bitsOf(shifted) & 63];
  // The constant puts n + 64 * 1023 into the low bits. For x = 1, n is 92: the low six bits give
  // entry 28, and the rest, 1024, is the biased exponent of 2. With |x| below 640 it stays between
  // 99 and 1946, so it fits the field and leaves the sign clear.
  const double power = fromBits(entry.fraction | bitsOf(shifted) >> 6 << 52);
  const double square = r * r;
  const double upper = std::fma(fromBits(0x3F8111126EEB729A), r, fromBits(0x3FA555570AA70F87));
  const double lower = std::fma(fromBits(0x3FC55555555541D3), r, fromBits(0x3FDFFFFFFFFFE5BC));
  const double p = std::fma(square, std::fma(square, upper, lower), r + entry.rest);
  return std::fma(power, p, power);
}

float ownScalarExp_32f(float x) {
  const uint32_t size = std::bit_cast<uint32_t>(x) & 0x7FFFFFFF;
  if (size < 0x31800000) return static_cast<float>(x + 1.0);
  // The subtraction makes this one unsigned comparison for |x| from about 86.64 on, infinities and
  // NaNs. Below that, results stay within about 2^-125 to 2^125 and are normal floats.
  if (size - 0x31800000 >= 0x112D496B) return ownScalarExpWide_32f(x);
  constexpr double shifter = 0x1.8p52;
  const double shifted = std::fma(x, fromBits(0x40471547652B82FE), shifter);
  const double n = shifted - shifter;
  const double r = std::fma(-n, fromBits(0x3F962E42FEFA39EF), x);
  const auto integer = static_cast<int64_t>(n);
  const double power = timesPowerOfTwo(powers32[integer & 31], integer >> 5);
  // Approximates (e^r - 1) / r, hence the extra factor r in the last line.
  const double p = std::fma(std::fma(fromBits(0x3FC55561A20A7574), r, fromBits(0x3FE0000A3FEC6DC4)),
                            r, fromBits(0x3FEFFFFFFFF81EEC));
  return static_cast<float>(std::fma(power * r, p, power));
}

double ownScalarPow_64f(double x, double y) {
  // Written as a negation to include NaNs along with zeros, negative and subnormal bases.
  if (!(x >= std::numeric_limits<double>::min()) || x == infinity) {
    return ownScalarPowGeneral_64f(x, y);
  }
  const HighLow log2 = log2Of(x, 0);
  const uint32_t control = ownGetMxcsr();
  // Keeps the flags raised so far, masks all exceptions and selects rounding to nearest. Restoring
  // the old value afterwards also drops any flags from the product, which say nothing about the
  // final result.
  ownSetMxcsr((control & 0x3F) | mxcsr::flushToZero | mxcsr::allMasks);
  const HighLow z = productOf(y, log2);
  ownSetMxcsr(control);
  if (topOf(z.high) < 0x3C70) return 1.0 + z.high;
  // From 992 on, and for infinite or NaN exponents, the result may leave the normal range. The
  // general function starts again from the arguments.
  if (topOf(z.high) >= 0x408F) return ownScalarPowGeneral_64f(x, y);

  constexpr double shifter = fromBits(0x42C800000001FF80);  // 1.5 * 2^45 + 1023, in steps of 1/128
  const double shifted = z.high + shifter;
  const double r = z.low + (z.high - (shifted - shifter));
  const PowerOfTwo& entry = powers128[bitsOf(shifted) & 127];
  // For 3 to the power of 2, z is about 3.17 and rounds to 406/128. The low seven bits select
  // entry 22, and the bits above give the biased exponent 1026, that is 2^3.
  const double power = fromBits(entry.fraction | bitsOf(shifted) >> 7 << 52);
  const double square = r * r;
  const double q = std::fma(fromBits(0x3FE62E42FEFA39EF), r, entry.rest);
  const double upper = std::fma(fromBits(0x3F55D880677C3B3D), r, fromBits(0x3F83B2ABE8DDB6BA));
  const double lower = std::fma(fromBits(0x3FAC6B08D7049E60), r, fromBits(0x3FCEBFBDFF82C2B8));
  // The power is added last, in a single rounding with the product.
  return std::fma(power, std::fma(square, std::fma(upper, square, lower), q), power);
}

}  // namespace nuqi
