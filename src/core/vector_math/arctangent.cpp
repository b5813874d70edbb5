// The angle of a point, from -pi to pi.
#include <cmath>

#include "core/vector_math/run.h"

namespace nuqi {
namespace {

constexpr float halfPi = 0x1.921FB6p+0f, pi = 0x1.921FB6p+1f;

// The size of the angle is computed from the absolute coordinates and the sign of x. The result
// then takes the sign of y.
template <Accuracy accuracy>
struct Atan2 {
  using Element = float;
  static constexpr int inputs = 2, outputs = 1;

  static NUQI_INLINE void compute(const __m256* source, __m256* result) {
    const __m256 y = absolute(source[0]), x = absolute(source[1]);
    const __m256 xSign = signOf(source[1]), ySign = signOf(source[0]);
    // Looks at the sign bit, which distinguishes -0 from 0.
    const __m256 isLeft = floatsOf(_mm256_srai_epi32(bitsOf(source[1]), 31));
    __m256 size;
    if constexpr (accuracy == Accuracy::accurate) {
      size = sizeByIntervals(y, x, xSign, isLeft);
    } else {
      size = sizeByQuotient(y, x, xSign, isLeft);
    }
    if (extremes(source) != 0) [[unlikely]] {
      const __m256 onAxis = _mm256_blendv_ps(
          _mm256_and_ps(isLeft, toVector(pi)), toVector(halfPi), _mm256_cmp_ps(y, x, _CMP_GT_OQ));
      size = _mm256_blendv_ps(size, onAxis, isOnAxis(source));
    }
    *result = flip(size, ySign);
  }

  // The size of the angle, from 0 to pi. Quotients fall into five intervals. Each has a reference
  // angle, and only the small difference from it is computed.
  static NUQI_INLINE __m256 sizeByIntervals(__m256 y, __m256 x, __m256 xSign, __m256 isLeft) {
    struct Interval {
      float bound, factor, high, low;
    };
    constexpr Interval intervals[] = {{0.375f, 0.5f, 0x1.DAC670p-2f, 0x1.586ED0p-28f},
                                      {0.72f, 1, 0x1.921FB0p-1f, 0x1.5110B0p-23f},
                                      {1.75f, 2, 0x1.1B6E20p+0f, -0x1.B45100p-22f}};
    __m256 numerator = y, denominator = x;
    __m256 high = toVector(0.0f), low = toVector(0.0f);
    const auto use = [&](__m256 where, __m256 n, __m256 d, float h, float l) NUQI_INLINE_LAMBDA {
      numerator = _mm256_blendv_ps(numerator, n, where);
      denominator = _mm256_blendv_ps(denominator, d, where);
      high = _mm256_blendv_ps(high, toVector(h), where);
      low = _mm256_blendv_ps(low, toVector(l), where);
    };
    for (const Interval& interval : intervals) {
      use(_mm256_cmp_ps(y, x * interval.bound, _CMP_GE_OQ), subtractProduct(x, interval.factor, y),
          fma(y, interval.factor, x), interval.high, interval.low);
    }
    use(_mm256_cmp_ps(y, x * 2.6875f, _CMP_GT_OQ), flip(x, toVector(-0.0f)), y, 0x1.921FB0p+0f,
        0x1.5110B0p-22f);

    const __m256 r = 1.0f / denominator;
    const __m256 t = numerator * r;
    __m256 correction = fma(subtractProduct(denominator, t, numerator), r, low);
    correction = correction + _mm256_and_ps(isLeft, toVector(0x1.5777A6p-20f));
    const __m256 square = t * t;
    const __m256 q =
        polynomial(square, 0x1.5C2652p-4f, -0x1.1E9C9Cp-3f, 0x1.995476p-3f, -0x1.5554D8p-2f);
    const __m256 angle = high + (t + fma(t, square * q, correction));
    return flip(angle, xSign) + _mm256_and_ps(isLeft, toVector(0x1.921FC0p+1f));
  }

  // The same from the arctangent of the smaller coordinate divided by the larger one. If y is the
  // larger one, the arctangent is subtracted from pi/2.
  static NUQI_INLINE __m256 sizeByQuotient(__m256 y, __m256 x, __m256 xSign, __m256 isLeft) {
    const __m256 isLow = _mm256_cmp_ps(y, x, _CMP_LT_OQ);
    const __m256 numerator = _mm256_blendv_ps(flip(x, toVector(-0.0f)), y, isLow);
    const __m256 denominator = _mm256_blendv_ps(y, x, isLow);
    const __m256 base = _mm256_andnot_ps(isLow, toVector(halfPi));
    const __m256 t = numerator / denominator, square = t * t;
    __m256 p;
    if constexpr (accuracy == Accuracy::standard) {
      const __m256 fourth = square * square;
      const __m256 even =
          polynomial(fourth, 0x1.645980p-9f, 0x1.578708p-5f, 0x1.B2C8E8p-4f, 0x1.996F3Ep-3f, 1.0f);
      const __m256 odd =
          polynomial(fourth, -0x1.FE4C62p-7f, -0x1.30EC52p-4f, -0x1.22C3F0p-3f, -0x1.555492p-2f);
      p = fma(square, odd, even);
    } else {
      p = polynomial(square, -0x1.649040p-5f, 0x1.3C9036p-3f, -0x1.4D5146p-2f, 0x1.FFE28Ap-1f);
    }
    const __m256 angle = fma(t, p, base);
    return flip(angle, xSign) + _mm256_and_ps(isLeft, toVector(pi));
  }

  // A bit for each lane with a zero, an infinity, a NaN, or coordinates whose quotient could
  // overflow or become subnormal.
  static NUQI_INLINE int extremes(const __m256* source) {
    const auto isExtreme = [](__m256 x) NUQI_INLINE_LAMBDA {
      const __m256i moved =
          _mm256_sub_epi32(bitsOf(absolute(x)), _mm256_set1_epi32(static_cast<int>(0x81000000)));
      return _mm256_cmpgt_epi32(moved, _mm256_set1_epi32(-67108865));
    };
    return _mm256_movemask_ps(
        floatsOf(_mm256_or_si256(isExtreme(source[0]), isExtreme(source[1]))));
  }

  // Whether one coordinate is 0 and the other isn't a NaN. In flat parts of an image all gradients
  // are like that, so they aren't left to the slow path.
  static NUQI_INLINE __m256 isOnAxis(const __m256* source) {
    const __m256 zero = toVector(0.0f);
    const __m256 hasZero = _mm256_or_ps(
        _mm256_cmp_ps(source[0], zero, _CMP_EQ_OQ), _mm256_cmp_ps(source[1], zero, _CMP_EQ_OQ));
    return _mm256_and_ps(hasZero, _mm256_cmp_ps(source[0], source[1], _CMP_ORD_Q));
  }

  static NUQI_INLINE int uncoveredLanes(const __m256* source) {
    const int lanes = extremes(source);
    return lanes == 0 ? 0 : lanes & ~_mm256_movemask_ps(isOnAxis(source));
  }

  // Correctly rounded: from a double if its error can't change the result, else from long double.
  // NaNs become quiet ones.
  static int32_t special(const float* source, float* result) {
    const double y = source[0], x = source[1], angle = std::atan2(y, x);
    const auto below = static_cast<float>(angle * (1 - 0x1p-48));
    const auto above = static_cast<float>(angle * (1 + 0x1p-48));
    *result = std::isnan(y) || std::isnan(x) ? source[0] + source[1]
              : below == above               ? static_cast<float>(angle)
                                             : static_cast<float>(std::atan2(
                                                   static_cast<long double>(y), static_cast<long double>(x)));
    return nuqOk;
  }
};

}  // namespace

template <Accuracy accuracy>
int32_t ownVmAtan2_32f(const float* src1, const float* src2, float* dst, int32_t count) {
  return runVectorMath<Atan2<accuracy>>({{src1, src2}, {dst}}, count);
}

template int32_t ownVmAtan2_32f<Accuracy::standard>(const float*, const float*, float*, int32_t);
template int32_t ownVmAtan2_32f<Accuracy::accurate>(const float*, const float*, float*, int32_t);
template int32_t ownVmAtan2_32f<Accuracy::fast>(const float*, const float*, float*, int32_t);

}  // namespace nuqi
