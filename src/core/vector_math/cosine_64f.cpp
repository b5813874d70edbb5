// Cosine of doubles.
#include <cmath>

#include "core/vector_math/angles.h"
#include "core/vector_math/run.h"

namespace nuqi {
namespace {

// Computes the cosine of an array of doubles in three accuracies. The loop in runVectorMath calls
// compute on four lanes at a time and hands the lanes that uncoveredLanes flags to special. The
// accurate formula splits x into one of 512 directions and a small rest and tail, then rebuilds
// the cosine from a table row in cosineFromRow. The other two reduce x by multiples of pi and
// evaluate one sine polynomial. For all accuracies, special uses the table too, after a reduction
// with digits of 2/pi.
constexpr double pi1 = 0x1.921FB54442D18p+1, pi2 = 0x1.1A62633145C06p-53,
                 pi3 = 0x1.C1CD129024E09p-106;

// One of 512 angles around the circle. The negated sine is split into a power of two (head), with
// which products are exact, and the rest (tail).
struct Direction {
  double negSinTail, negSinHead, cosHigh, cosLow;
};

constexpr double truncateTo24Bits(quad::Quad x) {
  const auto bits = std::bit_cast<uint64_t>(static_cast<double>(x));
  return std::bit_cast<double>(bits & ~((uint64_t{1} << 29) - 1));
}

constexpr auto ownVmCosTable_64f = quad::table<512>([](int j) {
  const quad::Quad negSin = -sineOfTurn(j, 512), cosine = sineOfTurn(j + 128, 512);
  const quad::Quad size = negSin < 0 ? -negSin : negSin;
  double power = 0;
  if (size > 0) {
    // Ends with size between 0.75 and 1.5 times the power, so the tail is at most half the head. A
    // size of 0.7 gives 0.5 and a tail of 0.2, while 0.8 gives 1 and -0.2.
    for (power = 1; size < power * 0.75; power /= 2) {
    }
  }
  const double head = negSin < 0 ? -power : power;
  const auto high = static_cast<double>(cosine);
  return Direction{static_cast<double>(negSin - head), head, high, truncateTo24Bits(cosine - high)};
});

struct Reduced {
  int direction;
  double rest, tail;
};

// Needs a finite, normal x, because the leading bit of the significand is set unconditionally.
Reduced ownVmReduceLarge_64f(double x) {
  const auto bits = std::bit_cast<uint64_t>(x);
  const uint64_t sign = bits & (uint64_t{1} << 63);
  const int exponent = static_cast<int>(bits >> 52 & 0x7FF);
  const uint64_t m = (bits & ((uint64_t{1} << 52) - 1)) | uint64_t{1} << 52;

  // 192 digits of 2/pi, the first of which stands for half a turn, times the significand. This
  // gives 128 bits of the fraction of a turn.
  const auto word = [&](int i) { return digitsOfTwoOverPi(exponent - 1077 + 64 * i); };
  // The sum is kept modulo 2^128, which drops nothing but whole turns. So the product with word(0)
  // may overflow its 64 bits.
  unsigned __int128 turns = static_cast<unsigned __int128>(m) * word(2) >> 64;
  turns += static_cast<unsigned __int128>(m) * word(1);
  turns += static_cast<unsigned __int128>(m * word(0)) << 64;
  const auto h = static_cast<uint64_t>(turns >> 64), l = static_cast<uint64_t>(turns);

  // The fraction as the sum of three doubles with the sign of x. The first is too large by 1, which
  // is a whole turn and changes nothing.
  const auto doubleOf = [&](uint64_t exponentBits, uint64_t fraction) {
    return std::bit_cast<double>(sign | exponentBits << 52 | fraction);
  };
  // The 128 bits are dealt out as 52, 52 and 24, at the exponents 0, -52 and -104. Subtracting the
  // bare power of two removes the implicit leading bit of the second and third.
  const double first = doubleOf(1023, h >> 12);
  const double middle = doubleOf(971, (h & 0xFFF) << 40 | l >> 24) - doubleOf(971, 0);
  const double last = doubleOf(919, (l & 0xFFFFFF) << 28) - doubleOf(919, 0);
  constexpr double shifter = 0x1.8p43;  // rounds to multiples of 1/512
  // The last place of the sum is 1/512, so its low 9 bits are the direction. A first of 1.25 gives
  // 640 & 511 = 128, a quarter turn, and -1.25 gives 384, three quarters.
  const double shifted = first + shifter;
  const double rest1 = first - (shifted - shifter);
  const double rest2 = rest1 + middle;
  const double tail2 = (middle + (rest1 - rest2)) + last;
  const double rest = rest2 * (2 * pi1);
  const double error = std::fma(rest2, 2 * pi1, -rest);
  // The low part of 2 pi, with its last bit rounded up.
  const double tail = std::fma(tail2, 2 * pi1, std::fma(rest2, 0x1.1A62633145C07p-52, error));
  return {static_cast<int>(std::bit_cast<uint64_t>(shifted) & 511), rest, tail};
}

// Uses cos(a + r) = cos(a) cos(r) - sin(a) sin(r), where a is the angle of the row. The large
// part, cos(a) - r sin(a), is summed first and its rounding errors are kept. The polynomials give
// only sin(r) - r and cos(r) - 1, which are small corrections.
template <typename V, typename Row>
NUQI_INLINE V cosineFromRow(const Row& row, V rest, V tail) {
  const V u = fma(row.negSinHead, rest, row.cosHigh);
  const V high = fma(row.negSinTail, rest, u);
  const V errors = fma(row.negSinTail, rest, u - high) + fma(row.negSinHead, rest, row.cosHigh - u);
  const V square = rest * rest;
  const V sine = polynomial(square, 0x1.1110FABB3551Cp-7, -0x1.5555555554448p-3) * square * rest;
  const V negSin = row.negSinTail + row.negSinHead;
  const V p = fma(sine, negSin, errors);
  const V cosine = polynomial(square, -0x1.6C16AB163B2D7p-10, 0x1.5555555554CCFp-5, -0.5) * square;
  // The tail is multiplied by the slope of the cosine at a + rest, about -sin(a) - rest * cos(a).
  const V q = fma(tail, subtractProduct(rest, row.cosHigh, negSin), row.cosLow);
  return high + (fma(cosine, row.cosHigh, p) + q);
}

// Table rows for four lanes, transposed so that each vector holds one column.
struct Rows {
  __m256d negSinTail, negSinHead, cosHigh, cosLow;
};

// A load reads a whole row, so Direction must stay four doubles in this order. The mask allows
// directions with other bits set above the lowest 9.
NUQI_INLINE Rows rowsAt(const int64_t* directions) {
  __m256d row[4];
  for (int i = 0; i < 4; ++i) {
    row[i] = _mm256_loadu_pd(&ownVmCosTable_64f[directions[i] & 511].negSinTail);
  }
  const __m256d a = _mm256_unpacklo_pd(row[0], row[1]), b = _mm256_unpackhi_pd(row[0], row[1]);
  const __m256d c = _mm256_unpacklo_pd(row[2], row[3]), d = _mm256_unpackhi_pd(row[2], row[3]);
  return {_mm256_permute2f128_pd(a, c, 0x20), _mm256_permute2f128_pd(b, d, 0x20),
          _mm256_permute2f128_pd(a, c, 0x31), _mm256_permute2f128_pd(b, d, 0x31)};
}

template <Accuracy accuracy>
struct Cosine {
  using Element = double;
  static constexpr int inputs = 1, outputs = 1;
  static constexpr double halfPi = 0x1.921FB54442D18p+0;

  static NUQI_INLINE void compute(const __m256d* x, __m256d* result) {
    if constexpr (accuracy == Accuracy::accurate) {
      const __m256d shifted = fma(*x, 0x1.45F306DC9C883p+6, doubleShifter);
      const __m256d n = shifted - doubleShifter;
      const __m256d first = subtractProduct(n, 0x1.921FB544p-7, *x);
      const __m256d rest = subtractProduct(n, 0x1.0B4611A6p-41, first);
      const __m256d tail = subtractProduct(
          n, 0x1.3198A2E037073p-76, subtractProduct(n, 0x1.0B4611A6p-41, first - rest));
      // The low 9 bits of shifted are n modulo 512. The exponent and other high bits are masked
      // off in rowsAt.
      int64_t directions[4];
      std::memcpy(directions, &shifted, sizeof directions);
      *result = cosineFromRow(rowsAt(directions), rest, tail);
    } else {
      // Computes the sine of pi/2 - |x|, since that argument is near 0 where the cosine is.
      const __m256d size = absolute(*x);
      const __m256d t = halfPi - size;
      const __m256d shifted = fma(t, 0x1.45F306DC9C883p-2, doubleShifter);
      // r becomes (0.5 - n) * pi - |x|. For |x| = 6, t is -4.43 and n is -1, so r is 1.5 pi - 6 =
      // -1.29. As n is odd, the sign flips and the result is 0.96.
      const __m256d half = 0.5 - (shifted - doubleShifter);
      __m256d r = fma(half, pi2, fma(half, pi1, -size));
      if constexpr (accuracy == Accuracy::standard) r = fma(half, pi3, r);
      const __m256d square = r * r;
      const __m256d odd = doublesOf(_mm256_slli_epi64(bitsOf(shifted), 63));
      const __m256d signedR = flip(r, odd);
      __m256d p;
      if constexpr (accuracy == Accuracy::standard) {
        p = polynomial(square, -0x1.9F0D60811AAC8p-41, 0x1.60E6857A2F220p-33,
                       -0x1.AE63546002231p-26, 0x1.71DE38030FEA0p-19, -0x1.A01A019A5B87Bp-13,
                       0x1.111111110A4A8p-7, -0x1.55555555554A7p-3);
      } else {
        p = polynomial(square, 0x1.5D4567512BBD5p-19, -0x1.9F67D9395D587p-13, 0x1.110EA968A0185p-7,
                       -0x1.55554AD3EAF1Fp-3);
      }
      const __m256d cosine = fma(p, square * signedR, signedR);
      // Here |x| is too small to change pi/2, so the result is set to exactly 1 instead of relying
      // on the polynomial.
      const __m256d isTiny = _mm256_cmp_pd(t, toVector(halfPi), _CMP_EQ_OQ);
      *result = _mm256_blendv_pd(cosine, toVector(1.0), isTiny);
    }
  }

  // NaNs are flagged too, since the comparison is also true for unordered operands.
  static NUQI_INLINE int uncoveredLanes(const __m256d* x) {
    const __m256d size = absolute(*x);
    const __m256d reach = accuracy == Accuracy::accurate ? size : absolute(halfPi - size);
    constexpr double limit = accuracy == Accuracy::accurate ? 0x1.000000E4DB24Cp+16 : 0x1p23;
    return _mm256_movemask_pd(_mm256_cmp_pd(reach, toVector(limit), _CMP_NLE_UQ));
  }

  static int32_t special(const double* x, double* result) {
    if (!ownIsFinite_64f(*x)) {
      const bool isNan = ownIsNan_64f(*x);
      *result = isNan ? *x * *x : *x * 0.0;
      return isNan ? nuqOk : nuqVmDomain;
    }
    const Reduced reduced = ownVmReduceLarge_64f(*x);
    const int64_t directions[4] = {reduced.direction, 0, 0, 0};
    const __m256d cosine =
        cosineFromRow(rowsAt(directions), toVector(reduced.rest), toVector(reduced.tail));
    *result = _mm256_cvtsd_f64(cosine);
    return nuqOk;
  }
};

}  // namespace

template <Accuracy accuracy>
int32_t ownVmCos_64f(const double* src, double* dst, int32_t count) {
  return runVectorMath<Cosine<accuracy>>({{src}, {dst}}, count);
}

// The template is defined in this source file, so the accuracies that callers link against must be
// instantiated here.
template int32_t ownVmCos_64f<Accuracy::standard>(const double*, double*, int32_t);
template int32_t ownVmCos_64f<Accuracy::accurate>(const double*, double*, int32_t);
template int32_t ownVmCos_64f<Accuracy::fast>(const double*, double*, int32_t);

}  // namespace nuqi
