// Division of two images, and of an image by constants. The first image holds the divisors. In
// place, the image that is overwritten holds the dividends.
#include <nuqi/divide.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "core/check.h"
#include "core/float_environment.h"
#include "core/float_lanes.h"

namespace nuqi {
namespace {

// What is rounded: the exact quotient, or a quotient with only 16 fraction bits, which counts as a
// tie if it is less than 2^-16 away from a half.
enum class Rule {
  Exact,
  SixteenFractionBits
};

// 2 to the power of minus the scale factor. Beyond the limits, every quotient but 0 saturates, or
// every quotient is less than a half.
template <typename T>
float scaleOf(int32_t scaleFactor) {
  constexpr int bits = 8 * sizeof(T);
  return std::bit_cast<float>((127 - std::clamp(scaleFactor, -2 * bits, bits + 1)) << 23);
}

NUQI_INLINE __m256 clamped(__m256 value, float limit) {
  return _mm256_max_ps(_mm256_min_ps(value, _mm256_set1_ps(limit)), _mm256_set1_ps(-limit));
}

// Larger than any result, but small enough for 32-bit integers.
constexpr float beyondResults = 0x1p17f;

// The quotient of integers as a float. While the scaled dividend has at most 23 bits, it is rounded
// to the same integer as the exact quotient, in every rounding mode.
class DirectQuotient {
 public:
  explicit DirectQuotient(float scale) : scale_(_mm256_set1_ps(scale)) {}

  NUQI_INLINE __m256 operator()(__m256 divisor, __m256 dividend) const {
    return _mm256_div_ps(_mm256_mul_ps(dividend, scale_), divisor);
  }

 private:
  __m256 scale_;
};

// For all 16-bit operands, a float that lies on the same side of every integer and every half as
// the quotient, so that both are rounded alike. Rule::Exact allows no positive scale factors.
template <typename T, Rule rule>
class CorrectedQuotient {
 public:
  explicit CorrectedQuotient(float scale) : scale_(_mm256_set1_ps(scale)) {}

  NUQI_INLINE __m256 operator()(__m256 divisor, __m256 integerDividend) const {
    const __m256 dividend = _mm256_mul_ps(integerDividend, scale_);
    // A multiple of a half next to the quotient: the sum has no bits for smaller fractions.
    const __m256 large = _mm256_set1_ps(0x1.8p22f);
    const __m256 sum = _mm256_add_ps(bounded(_mm256_div_ps(dividend, divisor)), large);
    const __m256 near = _mm256_sub_ps(sum, large);
    // The remainder of the dividend is exact. Its sign tells on which side of the multiple the
    // quotient lies.
    const __m256 rest = _mm256_fnmadd_ps(near, divisor, dividend);
    return _mm256_add_ps(near, sideOf(rest, divisor));
  }

 private:
  static constexpr bool isSigned = std::is_signed_v<T>;

  static NUQI_INLINE __m256 bounded(__m256 quotient) {
    if constexpr (isSigned) return clamped(quotient, beyondResults);
    return _mm256_min_ps(quotient, _mm256_set1_ps(beyondResults));
  }

  // A step of at most 1/8 towards the quotient.
  static NUQI_INLINE __m256 sideOf(__m256 rest, __m256 divisor) {
    if constexpr (rule == Rule::Exact) {
      // Dividend and divisor are integers, so the remainder is 0 or at least 1/2.
      return clamped(isSigned ? _mm256_mul_ps(rest, divisor) : rest, 0.125f);
    } else {
      const __m256 sign = _mm256_set1_ps(-0.0f);
      const __m256 isBeside =
          _mm256_cmp_ps(_mm256_andnot_ps(sign, rest),
                        _mm256_mul_ps(divisor, _mm256_set1_ps(0x1p-16f)), _CMP_GE_OQ);
      const __m256 side = _mm256_or_ps(_mm256_and_ps(sign, rest), _mm256_set1_ps(0.125f));
      return _mm256_and_ps(side, isBeside);
    }
  }

  __m256 scale_;
};

template <typename T>
NUQI_INLINE Register<T> isZero(Register<T> a) {
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(_mm256_cmp_ps(a.floats(), _mm256_setzero_ps(), _CMP_EQ_OQ));
  } else {
    return areEqual(a, Register<T>::zero());
  }
}

// The result of an integer divided by 0: the end of the range on its side, or 0 for 0.
template <typename T>
NUQI_INLINE Register<T> overZero(Register<T> dividend) {
  __m256i end = _mm256_set1_epi8(-1);
  if constexpr (std::is_signed_v<T>) {
    end = _mm256_xor_si256(_mm256_srai_epi16(dividend.bits, 15), _mm256_set1_epi16(0x7FFF));
  }
  return {_mm256_andnot_si256(isZero(dividend).bits, end)};
}
// The same for floats: an infinity with the dividend's sign. For dividends of 0 and NaNs it is
// always the same NaN.
NUQI_INLINE Register<float> overZero(Register<float> dividend) {
  const __m256 sign = _mm256_and_ps(dividend.floats(), _mm256_set1_ps(-0.0f));
  const __m256 infinity = _mm256_set1_ps(std::numeric_limits<float>::infinity());
  const __m256 nan = _mm256_castsi256_ps(_mm256_set1_epi32(0x7FBFFFFF));
  const __m256 isNan = _mm256_cmp_ps(dividend.floats(), _mm256_setzero_ps(), _CMP_EQ_UQ);
  return toRegister(_mm256_blendv_ps(_mm256_or_ps(infinity, sign), nan, isNan));
}

// Divides a region by an image or by constants. Where a divisor is 0, the kernel gets a 1 instead,
// and overZero gives the result.
template <Layout layout, typename T, typename Divisors, typename Kernel>
NuqStatus divide(const Divisors& divisors, Image<const T> dividends, Image<T> dst,
                 const Region& region, Kernel kernel) {
  const auto one = Register<T>::repeat(1);
  const auto isDivisorZero = [](auto divisor, auto) NUQI_INLINE_LAMBDA { return isZero(divisor); };
  const auto quotient = [=](auto zero, auto divisor, auto dividend) NUQI_INLINE_LAMBDA {
    return select(kernel(select(divisor, one, zero.bits), dividend), overZero(dividend), zero.bits);
  };
  const bool hasZeros =
      mapAndDetect<layout>(dst, region, isDivisorZero, quotient, divisors, dividends);
  return hasZeros ? nuqWarnDivideByZero : nuqOk;
}

template <Layout layout, NuqRoundMode mode, Rule rule, typename T, typename Divisors>
NuqStatus divideIntegers(const Divisors& divisors, Image<const T> dividends, Image<T> dst,
                         const Region& region, int32_t scaleFactor) {
  // Only exact quotients that can exceed a half are rounded in the caller's rounding mode.
  const bool isFixed = rule != Rule::Exact || scaleFactor > std::numeric_limits<T>::digits;
  const FloatScope scope(isFixed ? toNearest : FloatSetting{});
  const auto divideBy = [&](auto quotient) {
    const auto kernel = [=](auto divisor, auto dividend) NUQI_INLINE_LAMBDA {
      return computeAsFloats<T, mode>(quotient, divisor, dividend);
    };
    return divide<layout>(divisors, dividends, dst, region, kernel);
  };
  const float scale = scaleOf<T>(scaleFactor);
  if constexpr (rule != Rule::Exact) {
    return divideBy(CorrectedQuotient<T, rule>(scale));
  } else {
    if constexpr (sizeof(T) > 1) {
      constexpr int bitsLeft = 23 - std::numeric_limits<T>::digits;
      if (scaleFactor < -bitsLeft) return divideBy(CorrectedQuotient<T, rule>(scale));
    }
    return divideBy(DirectQuotient(scale));
  }
}

template <Layout layout>
NuqStatus divideFloats(Image<const float> divisors, Image<const float> dividends, Image<float> dst,
                       const Region& region) {
  const auto kernel = [](auto divisor, auto dividend) NUQI_INLINE_LAMBDA {
    return toRegister(_mm256_div_ps(dividend.floats(), divisor.floats()));
  };
  return divide<layout>(divisors, dividends, dst, region, kernel);
}

template <Layout layout, typename T>
NuqStatus fillWithZeros(Image<T> dst, const Region& region) {
  mapPixels<layout>(dst, region, [] { return Register<T>::zero(); });
  return nuqOk;
}

// Makes the checks that all divisions share, then calls run with the flat region. If sizes or steps
// exceed 31 bits, an empty region is a success, and steps may have any value.
template <Layout layout, typename T, typename Run, typename... Steps>
NuqStatus checked(const Region& region, NuqStatus pointers, bool takesAnyStep, Run run,
                  Steps... steps) {
  if (region.isMissing) return nuqErrNullPointer;
  const bool isBeyond = isBeyond31Bits(region, elementsOf(layout) * sizeof(T), steps...);
  if (isBeyond && region.isEmpty()) return nuqOk;
  if (NuqStatus status = firstError(
          pointers, notEmpty(region), isBeyond || takesAnyStep ? nuqOk : positiveSteps(steps...))) {
    return status;
  }
  return run(flatRegion(layout, region));
}

template <Layout layout, typename T>
NuqStatus divideImages(Image<const T> src1, Image<const T> src2, Image<T> dst, const Region& region,
                       int32_t scaleFactor = 0) {
  constexpr Layout flat = flatLayout(layout);
  constexpr bool is16u = std::is_same_v<T, uint16_t>;
  NuqStatus pointers = notNull(src1.pixels, src2.pixels, dst.pixels);
  // These two layouts check the size first.
  if (is16u && (layout == Layout::C3 || layout == Layout::C4)) {
    pointers = firstError(notEmpty(region), pointers);
  }
  const auto run = [&](const Region& rows) {
    if constexpr (std::is_same_v<T, float>) {
      return divideFloats<flat>(src1, src2, dst, rows);
    } else if constexpr (is16u && layout == Layout::AC4) {
      // Every quotient is 0 here, and divisors of 0 cause no warning.
      if (scaleFactor > 16) return fillWithZeros<flat>(dst, rows);
      return divideIntegers<flat, nuqRoundNearestEven, Rule::SixteenFractionBits>(
          src1, src2, dst, rows, scaleFactor);
    } else {
      return divideIntegers<flat, nuqRoundNearestEven, Rule::Exact>(
          src1, src2, dst, rows, scaleFactor);
    }
  };
  return checked<layout, T>(region, pointers, is16u, run, src1.step, src2.step, dst.step);
}

template <Layout layout, typename T>
NuqStatus divideRounded(Image<const T> src1, Image<const T> src2, Image<T> dst,
                        const Region& region, NuqRoundMode mode, int32_t scaleFactor) {
  constexpr Layout flat = flatLayout(layout);
  const auto run = [&](const Region& rows) -> NuqStatus {
    if (mode < nuqRoundZero || mode > nuqRoundHalfAwayFromZero) return nuqErrRoundMode;
    // Truncation has no kernels of its own: those that round to nearest follow the processor's
    // rounding mode.
    const FloatScope scope(mode == nuqRoundZero ? towardZero : toNearest);
    if (mode == nuqRoundHalfAwayFromZero) {
      return divideIntegers<flat, nuqRoundHalfAwayFromZero, Rule::Exact>(
          src1, src2, dst, rows, scaleFactor);
    }
    return divideIntegers<flat, nuqRoundNearestEven, Rule::Exact>(
        src1, src2, dst, rows, scaleFactor);
  };
  return checked<layout, T>(region, notNull(src1.pixels, src2.pixels, dst.pixels), false, run,
                            src1.step, src2.step, dst.step);
}

// Multiplies by the reciprocal, which is itself rounded. This pushes some halves to the other side:
// 91 / 14 = 6.5 becomes 7 instead of 6.
template <typename T>
void multiplyByReciprocal(Image<const T> src, T value, Image<T> dst, const Region& region,
                          int32_t scaleFactor) {
  const __m256 reciprocal = _mm256_set1_ps(scaleOf<T>(scaleFactor) / value);
  const auto kernel = [=](auto dividend) NUQI_INLINE_LAMBDA {
    const auto product = [=](__m256 x) NUQI_INLINE_LAMBDA {
      return clamped(_mm256_mul_ps(x, reciprocal), beyondResults);
    };
    return computeAsFloats<T>(product, dividend);
  };
  mapPixels<Layout::C1>(dst, region, kernel, src);
}

// The same for floats, with one reciprocal per channel.
template <Layout layout>
void multiplyFloats(Image<const float> src, const Pattern<float>& reciprocals, Image<float> dst,
                    const Region& region) {
  const auto kernel = [](auto x, auto reciprocal) NUQI_INLINE_LAMBDA {
    return toRegister(_mm256_mul_ps(x.floats(), reciprocal.floats()));
  };
  mapPixels<layout>(dst, region, kernel, src, reciprocals);
}

template <Layout layout, typename T>
NuqStatus divideByConstants(Image<const T> src, const T* value, Image<T> dst, const Region& region,
                            int32_t scaleFactor = 0) {
  constexpr Layout flat = flatLayout(layout);
  constexpr bool is16u = std::is_same_v<T, uint16_t>;
  const auto run = [&](const Region& rows) -> NuqStatus {
    T values[4] = {1, 1, 1, 1};
    bool areEqual = true;
    for (int c = 0; c < processedChannels(layout); ++c) {
      values[c] = loadElement(value + c);
      if (values[c] == 0) return nuqErrDivideByZero;
      areEqual &= values[c] == values[0];
    }
    if constexpr (std::is_same_v<T, float>) {
      for (float& divisor : values) {
        // Division by infinity gives NaNs in C4 images, but 0 in all other layouts.
        const bool isNan = layout == Layout::C4 && std::isinf(divisor);
        divisor = isNan ? std::numeric_limits<float>::quiet_NaN() : 1 / divisor;
      }
      multiplyFloats<flat>(src, Pattern<T>::template of<layout>(values), dst, rows);
      return nuqOk;
    } else {
      if (scaleFactor > std::numeric_limits<T>::digits) return fillWithZeros<flat>(dst, rows);
      if constexpr (sizeof(T) > 1 && (is16u ? layout != Layout::AC4 : layout == Layout::C1)) {
        if (areEqual) {
          multiplyByReciprocal(src, values[0], dst, rows, scaleFactor);
          return nuqOk;
        }
      }
      constexpr Rule rule = is16u ? Rule::SixteenFractionBits : Rule::Exact;
      return divideIntegers<flat, nuqRoundNearestEven, rule>(
          Pattern<T>::template of<layout>(values), src, dst, rows, scaleFactor);
    }
  };
  return checked<layout, T>(
      region, notNull(src.pixels, value, dst.pixels), is16u, run, src.step, dst.step);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define PLAIN_PARAMETERS
#define PLAIN_ARGUMENTS
#define SCALED_PARAMETERS , int32_t scaleFactor
#define SCALED_ARGUMENTS , scaleFactor
#define ROUNDED_PARAMETERS , NuqRoundMode roundMode, int32_t scaleFactor
#define ROUNDED_ARGUMENTS , roundMode, scaleFactor

#define IMAGES(name, divide, kind, code, T, layout, suffix, Step, Size)                         \
  NuqStatus name##_##code##_##layout##R##suffix(                                                \
      const T* src1, Step src1Step, const T* src2, Step src2Step, T* dst, Step dstStep,         \
      Size roiSize kind##_PARAMETERS) {                                                         \
    return divide<Layout::layout, T>(                                                           \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize kind##_ARGUMENTS);          \
  }                                                                                             \
  NuqStatus name##_##code##_##layout##IR##suffix(                                               \
      const T* src, Step srcStep, T* srcDst, Step srcDstStep, Size roiSize kind##_PARAMETERS) { \
    return divide<Layout::layout, T>(                                                           \
        {src, srcStep}, {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize kind##_ARGUMENTS);  \
  }

#define CONSTANTS(kind, code, T, layout, suffix, Step, Size)                                     \
  NuqStatus nuqiDivC_##code##_##layout##R##suffix(                                               \
      const T* src, Step srcStep, PerChannel<T, Layout::layout> value, T* dst, Step dstStep,     \
      Size roiSize kind##_PARAMETERS) {                                                          \
    return divideByConstants<Layout::layout, T>(                                                 \
        {src, srcStep}, addressOf(value), {dst, dstStep}, roiSize kind##_ARGUMENTS);             \
  }                                                                                              \
  NuqStatus nuqiDivC_##code##_##layout##IR##suffix(                                              \
      PerChannel<T, Layout::layout> value, T* srcDst, Step srcDstStep,                           \
      Size roiSize kind##_PARAMETERS) {                                                          \
    return divideByConstants<Layout::layout, T>(                                                 \
        {srcDst, srcDstStep}, addressOf(value), {srcDst, srcDstStep}, roiSize kind##_ARGUMENTS); \
  }

#define SIZES(kind, code, T, layout, suffix)                                                 \
  IMAGES(nuqiDiv, divideImages, kind, code, T, layout, suffix, int32_t, NuqSize)             \
  IMAGES(nuqiDiv, divideImages, kind, code, T, layout, suffix##_L, int64_t, const NuqSizeL*) \
  CONSTANTS(kind, code, T, layout, suffix, int32_t, NuqSize)                                 \
  CONSTANTS(kind, code, T, layout, suffix##_L, int64_t, const NuqSizeL*)

#define INTEGERS(code, T, layout)     \
  SIZES(SCALED, code, T, layout, Sfs) \
  IMAGES(nuqiDiv_Round, divideRounded, ROUNDED, code, T, layout, Sfs, int32_t, NuqSize)

#define LAYOUTS(FORMS, code, T) \
  FORMS(code, T, C1)            \
  FORMS(code, T, C3)            \
  FORMS(code, T, C4)            \
  FORMS(code, T, AC4)

#define FLOATS(code, T, layout) SIZES(PLAIN, code, T, layout, )

LAYOUTS(INTEGERS, 8u, uint8_t)
LAYOUTS(INTEGERS, 16u, uint16_t)
LAYOUTS(INTEGERS, 16s, int16_t)
LAYOUTS(FLOATS, 32f, float)
