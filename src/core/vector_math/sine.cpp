// Sine, cosine, and both at once, of floats.
//
// Arguments up to 10000 are reduced by a multiple of pi, which is split into two or three parts.
// Larger ones are processed one at a time: they are multiplied by those digits of 2/pi that matter
// for their exponent, and reduced to the nearest 1/256 of a turn.
#include <cmath>

#include "core/vector_math/angles.h"
#include "core/vector_math/run.h"

namespace nuqi {
namespace {

constexpr float onePerPi = 0x1.45F306p-2f;
constexpr float largest = 10000;
constexpr float pi1 = 0x1.921FB6p+1f, pi2 = -0x1.777A5Cp-24f, pi3 = -0x1.EE59DAp-49f;
constexpr double longPi1 = 0x1.921FB5444p+1, longPi2 = 0x1.68C234C4C6629p-38;

// ---- Large arguments ----------------------------------------------------------------------------

// One of 256 angles around the circle. The cosine is split into a power of two (head), with which
// products are exact, and the rest (tail).
struct Direction {
  float cosTail, sinHigh, sinLow, cosHead;
};

constexpr auto ownVmSinCosTable = quad::table<256>([](int j) {
  const quad::Quad sine = sineOfTurn(j, 256), cosine = sineOfTurn(j + 64, 256);
  const quad::Quad size = cosine < 0 ? -cosine : cosine;
  float power = 0;
  if (size > 0) {
    // The power of two that is nearest on a logarithmic scale. Halfway, at the square root of 1/2,
    // it is 1.
    for (power = 1; 2 * size * size < power * power * (1 - quad::Quad(1e-20));) power /= 2;
  }
  const float head = cosine < 0 ? -power : power;
  const auto high = static_cast<float>(sine);
  return Direction{static_cast<float>(cosine - head), high, static_cast<float>(sine - high), head};
});

// A reduced angle: an entry of the table, and the remaining angle in two parts.
struct Reduced {
  int direction;
  float rest, tail;
};

Reduced ownVmReduceLarge_32f(float x) {
  if (std::fabs(x) <= 0x1p-20f) return {0, x, 0};
  const auto bits = std::bit_cast<uint32_t>(x);
  const uint32_t sign = bits & 0x80000000;
  const int exponent = bits >> 23 & 0xFF;
  const uint64_t m = (bits & 0x7FFFFF) | 0x800000;
  const uint64_t mHigh = m >> 16, mLow = m & 0xFFFF;

  // 96 digits of 2/pi, the first of which stands for half a turn, times the significand. This gives
  // 64 bits of the fraction of a turn. Lower bits of the product are left out, and so are their
  // carries.
  const auto word = [&](int i) { return digitsOfTwoOverPi(exponent - 152 + 32 * i) >> 32; };
  const uint64_t w0 = word(0), w1 = word(1), w2 = word(2);
  const auto high = [](uint64_t w) { return w >> 16; };
  const auto low = [](uint64_t w) { return w & 0xFFFF; };
  const uint64_t column32 =
      low(mLow * low(w1)) + mHigh * high(w2) + high(mLow * high(w2)) + high(mHigh * low(w2));
  const uint64_t column48 =
      low(mLow * high(w1)) + mHigh * low(w1) + high(mLow * low(w1)) + (column32 >> 16);
  const uint64_t column64 =
      low(mLow * low(w0)) + mHigh * high(w1) + high(mLow * high(w1)) + (column48 >> 16);
  const uint64_t column80 =
      low(mLow * high(w0)) + mHigh * low(w0) + high(mLow * low(w0)) + (column64 >> 16);
  const auto h = static_cast<uint32_t>(column80 << 16 | low(column64));
  const auto l = static_cast<uint32_t>(column48 << 16 | low(column32));

  // The fraction as the sum of three floats with the sign of x. The first is too large by 1, which
  // is a whole turn and changes nothing.
  const auto floatOf = [&](uint32_t exponentBits, uint32_t fraction) {
    return std::bit_cast<float>(sign | exponentBits | fraction);
  };
  const float first = floatOf(0x3F800000, h >> 9);
  constexpr float shifter = 0x1.8p15f;  // rounds to multiples of 1/256
  const float shifted = first + shifter;
  const float rest1 = first - (shifted - shifter);
  const float middle = floatOf(0x34000000, (h & 0x1FF) << 14 | l >> 18) - floatOf(0x34000000, 0);
  const float last = floatOf(0x28800000, (l & 0x3FFFF) << 5) - floatOf(0x28800000, 0);
  const float turns = rest1 + middle;
  const float turnsTail = (middle + (rest1 - turns)) + last;

  constexpr float twoPi1 = 0x1.921FB6p+2f, twoPi2 = -0x1.777A5Cp-23f;
  const float rest = turns * twoPi1;
  const float tail =
      std::fma(turnsTail, twoPi1, std::fma(turns, twoPi2, std::fma(turns, twoPi1, -rest)));
  return {static_cast<int>(std::bit_cast<uint32_t>(shifted) & 255), rest, tail};
}

// The sine of a reduced angle. Large terms are summed exactly, small ones in order of their size.
// When sine and cosine are computed together, the last sum has a different summation order.
template <bool isPair>
float ownVmSinFromRow_32f(int direction, float r, float tail) {
  const Direction& d = ownVmSinCosTable[direction & 255];
  const float square = r * r;
  const float t1 = std::fma(d.cosHead, r, d.sinHigh);
  const float t2 = std::fma(d.cosTail, r, t1);
  const float errors = std::fma(d.cosTail, r, t1 - t2) + std::fma(d.cosHead, r, d.sinHigh - t1);
  const float sine = std::fma(0x1.1110B8p-7f, square, -0x1.555556p-3f) * square * r;
  const float cosine = std::fma(0x1.5554F8p-5f, square, -0.5f) * square;
  const float slope = std::fma(-d.sinHigh, r, d.cosTail + d.cosHead);
  float sum = std::fma(tail, slope, d.sinLow);
  sum = std::fma(cosine, d.sinHigh, sum);
  if (isPair) return t2 + (std::fma(sine, slope, sum) + errors);
  return t2 + (sum + std::fma(sine, slope, errors));
}

// Infinity has no sine; NaNs stay NaNs.
int32_t ownVmSinSpecial_32f(const float* x, float* result) {
  if (std::isnan(*x)) {
    *result = *x * *x;
    return nuqOk;
  }
  *result = *x * 0;
  return nuqVmDomain;
}

// ---- Ordinary arguments -------------------------------------------------------------------------

int beyondLargest(__m256 x) {
  return _mm256_movemask_ps(_mm256_cmp_ps(absolute(x), toVector(largest), _CMP_NLE_UQ));
}

// For an integer that was rounded by adding the shifter: its lowest bit, moved to the sign bit.
NUQI_INLINE __m256 oddness(__m256 shifted) {
  return floatsOf(_mm256_slli_epi32(bitsOf(shifted), 31));
}

// x - n * pi, with pi split into as many parts as the accuracy requires.
template <Accuracy accuracy>
NUQI_INLINE __m256 subtractPi(__m256 n, __m256 x) {
  const __m256 rest = subtractProduct(n, pi2, subtractProduct(n, pi1, x));
  return accuracy == Accuracy::fast ? rest : subtractProduct(n, pi3, rest);
}

NUQI_INLINE __m256d subtractPi(__m256d n, __m256d x) {
  return subtractProduct(n, longPi2, subtractProduct(n, longPi1, x));
}

NUQI_INLINE __m256d accurateSine(__m256d r) {
  const __m256d square = r * r;
  const __m256d p = polynomial(square, 0x1.5DBDF0E4C7DEEp-19, -0x1.9F6FFEEA73463p-13,
                               0x1.110ED3804CA96p-7, -0x1.55554BC836587p-3);
  return fma(r, square * p, r);
}

// Runs a function of doubles on two vectors of floats, one half at a time.
template <typename Function>
NUQI_INLINE __m256 inDoubles(__m256 a, __m256 b, Function function) {
  const __m256d low = function(
      _mm256_cvtps_pd(_mm256_castps256_ps128(a)), _mm256_cvtps_pd(_mm256_castps256_ps128(b)));
  const __m256d high = function(
      _mm256_cvtps_pd(_mm256_extractf128_ps(a, 1)), _mm256_cvtps_pd(_mm256_extractf128_ps(b, 1)));
  return _mm256_set_m128(_mm256_cvtpd_ps(high), _mm256_cvtpd_ps(low));
}

constexpr float fast0 = 0x1.FFF0F8p-1f, fast2 = 0x1.F08A48p-8f;

// Handles arguments that the formulas don't cover. Computes the sine of the angle plus this many
// 256ths of a turn; 64 of them give the cosine.
template <int directions>
struct LargeSine {
  using Element = float;
  static constexpr int inputs = 1, outputs = 1;

  static NUQI_INLINE int uncoveredLanes(const __m256* x) { return beyondLargest(*x); }

  static int32_t special(const float* x, float* result) {
    if (!isFinite(*x)) return ownVmSinSpecial_32f(x, result);
    const Reduced reduced = ownVmReduceLarge_32f(*x);
    *result =
        ownVmSinFromRow_32f<false>(reduced.direction + directions, reduced.rest, reduced.tail);
    return nuqOk;
  }
};

template <Accuracy accuracy>
struct Sine : LargeSine<0> {
  static NUQI_INLINE void compute(const __m256* x, __m256* result) {
    const __m256 size = absolute(*x);
    const __m256 shifted = fma(size, onePerPi, floatShifter);
    const __m256 n = shifted - floatShifter;
    const __m256 sign = signOf(*x);
    if constexpr (accuracy == Accuracy::accurate) {
      const __m256 sine = inDoubles(size, n, [](__m256d a, __m256d multiple) NUQI_INLINE_LAMBDA {
        return accurateSine(subtractPi(multiple, a));
      });
      *result = flip(flip(sine, oddness(shifted)), sign);
    } else {
      const __m256 rest = subtractPi<accuracy>(n, size);
      const __m256 square = rest * rest, r = flip(rest, oddness(shifted));
      if constexpr (accuracy == Accuracy::standard) {
        const __m256 p =
            polynomial(square, 0x1.5DBDF0p-19f, -0x1.9F6FFEp-13f, 0x1.110ECCp-7f, -0x1.55554Cp-3f);
        *result = flip(fma(r, square * p, r), sign);
      } else {
        *result =
            flip(fma(r, square * polynomial(square, fast2, -0x1.53CE5Ep-3f), r * fast0), sign);
      }
    }
  }
};

// Computes the cosine as the sine of x + pi/2: x is reduced by an odd multiple of pi/2.
template <Accuracy accuracy>
struct Cosine : LargeSine<64> {
  static NUQI_INLINE void compute(const __m256* x, __m256* result) {
    constexpr float halfPi = 0x1.921FB6p+0f;
    const __m256 y = *x + halfPi;
    const __m256 shifted = fma(y, onePerPi, floatShifter);
    const __m256 n = (shifted - floatShifter) - 0.5f;
    if constexpr (accuracy == Accuracy::accurate) {
      const __m256 cosine = inDoubles(*x, n, [](__m256d a, __m256d multiple) NUQI_INLINE_LAMBDA {
        return accurateSine(subtractPi(multiple, a));
      });
      *result = flip(cosine, oddness(shifted));
    } else {
      const __m256 rest = subtractPi<accuracy>(n, *x);
      const __m256 square = rest * rest, r = flip(rest, oddness(shifted));
      __m256 cosine;
      if constexpr (accuracy == Accuracy::standard) {
        const __m256 p =
            polynomial(square, 0x1.5D866Ap-19f, -0x1.9F6D9Ep-13f, 0x1.110EC8p-7f, -0x1.55554Cp-3f);
        cosine = fma(p, r * square, r);
      } else {
        cosine = fma(polynomial(square, fast2, -0x1.53CE7Ep-3f), r * square, r * fast0);
      }
      // x is so small that x + pi/2 gives pi/2.
      const __m256 isTiny = _mm256_cmp_ps(y, toVector(halfPi), _CMP_EQ_OQ);
      *result = _mm256_blendv_ps(cosine, toVector(1.0f), isTiny);
    }
  }
};

template <Accuracy accuracy>
struct SineAndCosine {
  using Element = float;
  static constexpr int inputs = 1, outputs = 2;

  static NUQI_INLINE void compute(const __m256* x, __m256* result) {
    const __m256 size = absolute(*x);
    const __m256 shifted = fma(size, onePerPi, floatShifter);
    const __m256 n = shifted - floatShifter;
    const __m256 odd = oddness(shifted), sign = signOf(*x);
    if constexpr (accuracy == Accuracy::accurate) {
      const __m256 sine = inDoubles(size, n, [](__m256d a, __m256d multiple) NUQI_INLINE_LAMBDA {
        return accurateSine(subtractPi(multiple, a));
      });
      const __m256 cosine = inDoubles(size, n, [](__m256d a, __m256d multiple) NUQI_INLINE_LAMBDA {
        const __m256d r = subtractPi(multiple, a);
        const __m256d sideOfR = _mm256_and_pd(r, toVector(-0.0));
        const __m256d quarter = flip(toVector(0x1.921FB54442D18p+0), sideOfR);
        return flip(accurateSine(r - quarter), flip(toVector(-0.0), sideOfR));
      });
      result[0] = flip(flip(sine, odd), sign);
      result[1] = flip(cosine, odd);
    } else {
      // For the cosine, x is reduced by the odd multiple of pi/2 on the side where the sine's
      // remainder lies.
      const __m256 rest = subtractPi<Accuracy::fast>(n, size);
      const __m256 side = signOf(rest);
      const __m256 half = n + flip(toVector(0.5f), side);
      const __m256 sineRest = accuracy == Accuracy::fast ? rest : subtractProduct(n, pi3, rest);
      const __m256 sine = evaluate(flip(sineRest, odd));
      const __m256 cosine =
          evaluate(flip(subtractPi<accuracy>(half, size), flip(odd, flip(side, toVector(-0.0f)))));
      const __m256 isZero = _mm256_cmp_ps(*x, toVector(0.0f), _CMP_EQ_OQ);
      result[0] = flip(sine, sign);
      result[1] = _mm256_blendv_ps(cosine, toVector(1.0f), isZero);
    }
  }

  static NUQI_INLINE int uncoveredLanes(const __m256* x) { return beyondLargest(*x); }

  static int32_t special(const float* x, float* result) {
    if (!isFinite(*x)) {
      const int32_t code = ownVmSinSpecial_32f(x, result);
      result[1] = result[0];
      return code;
    }
    const Reduced reduced = ownVmReduceLarge_32f(std::fabs(*x));
    const float sine = ownVmSinFromRow_32f<true>(reduced.direction, reduced.rest, reduced.tail);
    result[0] = std::signbit(*x) ? -sine : sine;
    result[1] = ownVmSinFromRow_32f<true>(reduced.direction + 64, reduced.rest, reduced.tail);
    return nuqOk;
  }

 private:
  static NUQI_INLINE __m256 evaluate(__m256 r) {
    const __m256 square = r * r;
    if constexpr (accuracy == Accuracy::standard) {
      const __m256 p =
          polynomial(square, 0x1.5D866Ap-19f, -0x1.9F6D9Ep-13f, 0x1.110ED0p-7f, -0x1.55554Ep-3f);
      return fma(square * p, r, r);
    } else {
      return fma(square * polynomial(square, fast2, -0x1.53CE5Ep-3f), r, r * fast0);
    }
  }
};

}  // namespace

template <Accuracy accuracy>
int32_t ownVmSin_32f(const float* src, float* dst, int32_t count) {
  return runVectorMath<Sine<accuracy>>({{src}, {dst}}, count);
}

template <Accuracy accuracy>
int32_t ownVmCos_32f(const float* src, float* dst, int32_t count) {
  return runVectorMath<Cosine<accuracy>>({{src}, {dst}}, count);
}

template <Accuracy accuracy>
int32_t ownVmSinCos_32f(const float* src, float* dstSin, float* dstCos, int32_t count) {
  return runVectorMath<SineAndCosine<accuracy>>({{src}, {dstSin, dstCos}}, count);
}

#define INSTANTIATE(accuracy)                                             \
  template int32_t ownVmSin_32f<accuracy>(const float*, float*, int32_t); \
  template int32_t ownVmCos_32f<accuracy>(const float*, float*, int32_t); \
  template int32_t ownVmSinCos_32f<accuracy>(const float*, float*, float*, int32_t);
INSTANTIATE(Accuracy::standard)
INSTANTIATE(Accuracy::accurate)
INSTANTIATE(Accuracy::fast)

}  // namespace nuqi
