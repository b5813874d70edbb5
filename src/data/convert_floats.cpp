// Converts floats to integers: multiplies them by 2 to the power of minus a scale factor, rounds
// them in a given mode, and saturates them. The caller's floating-point settings are restored,
// whatever the pixels hold.
#include <nuqi/convert.h>

#include <algorithm>
#include <cmath>

#include "core/round_floats.h"
#include "data/convert_entry.h"

namespace nuqi {
namespace {

using convert::Checks;

// Conversion to 8 and 16 bits without a scale factor. Here NaNs become the highest value, with two
// exceptions: they become 0 in 16u, and in 8u if the layout is not AC4 and halves are not rounded
// away from zero.
template <Checks checks, Layout layout, typename T>
NuqStatus convertRounded(Image<const float> src, Image<T> dst, const Region& region,
                         NuqRoundMode mode) {
  constexpr bool is8u = std::is_same_v<T, uint8_t>, is16u = std::is_same_v<T, uint16_t>;
  constexpr NanTo halfAway = is16u ? NanTo::Lowest : NanTo::Highest;
  constexpr NanTo others = is8u && layout != Layout::AC4 ? NanTo::Lowest : halfAway;
  if (NuqStatus status = convert::check<checks, layout>(src, dst, region)) return status;
  withRounding<T, others, halfAway>(mode, 0, [&](auto kernel) {
    convertPixels<flatLayout(layout)>(dst, flatRegion(layout, region), kernel, src);
  });
  return nuqOk;
}

// Multiplies by a power of two from 2^-250 to 2^250. This takes two steps, since a float can't hold
// all of them. Only products that are too small to matter are rounded. For exponents of -276 and
// below, the second factor is 0.
class PowerOfTwo {
 public:
  explicit PowerOfTwo(int exponent) {
    const int first = std::clamp(exponent, -126, 127);
    first_ = _mm256_set1_ps(std::ldexp(1.0f, first));
    second_ = _mm256_set1_ps(std::ldexp(1.0f, exponent - first));
  }
  NUQI_INLINE __m256 operator*(Register<float> x) const { return x.floats() * first_ * second_; }

 private:
  __m256 first_, second_;
};

// A NaN becomes the highest or lowest integer, depending on its sign.
template <NuqRoundMode mode>
NUQI_INLINE Register<int32_t> roundTo32s(__m256 value) {
  // From 2^31 on, the conversion returns the lowest integer, which is inverted to give the highest.
  // Positive floats and NaNs can be compared by their bits.
  const __m256i largest = _mm256_set1_epi32(std::bit_cast<int32_t>(0x1.fffffep30f));
  const __m256i isBeyond = _mm256_cmpgt_epi32(_mm256_castps_si256(value), largest);
  return {_mm256_xor_si256(roundFloats<mode>(value).bits, isBeyond)};
}

template <NuqRoundMode mode>
class To32s {
 public:
  explicit To32s(int32_t scaleFactor) : scale_(-std::clamp(scaleFactor, -250, 250)) {}

  NUQI_INLINE Register<int32_t> operator()(Register<float> x) const {
    return roundTo32s<mode>(scale_ * x);
  }

 private:
  PowerOfTwo scale_;
};

// Scale factors below -159 saturate everything above 0. Those above 128 multiply by 0: infinity
// then becomes a NaN, and the maximum with 0 turns that into 0.
template <NuqRoundMode mode>
class To32u {
 public:
  explicit To32u(int32_t scaleFactor)
      : scale_(scaleFactor < -159  ? 250
               : scaleFactor > 128 ? -300
                                   : -scaleFactor) {
    const bool isNanZero =
        scaleFactor < -159 || (mode == nuqRoundZero && scaleFactor != 0 && scaleFactor <= 128);
    forNan_ = _mm256_set1_ps(isNanZero ? 0 : 0x1p32f);
  }

  // Values from 2^31 on have no fraction. They are converted as signed integers after subtracting
  // 2^31, which is added again at the end.
  NUQI_INLINE Register<int32_t> operator()(Register<float> x) const {
    const __m256 half = _mm256_set1_ps(0x1p31f);
    const __m256 scaled = _mm256_max_ps(scale_ * x, _mm256_setzero_ps());
    const __m256 isNan = _mm256_cmp_ps(x.floats(), x.floats(), _CMP_UNORD_Q);
    const __m256 value = _mm256_blendv_ps(scaled, forNan_, isNan);
    const __m256 isUpper = _mm256_cmp_ps(value, half, _CMP_GE_OQ);
    const Register<int32_t> result = roundTo32s<mode>(value - _mm256_and_ps(isUpper, half));
    return {_mm256_xor_si256(result.bits, _mm256_slli_epi32(_mm256_castps_si256(isUpper), 31))};
  }

 private:
  PowerOfTwo scale_;
  __m256 forNan_;
};

// Converts doubles to 8 and 16 bits. NaNs become the lowest value, but the highest if halves are
// rounded away from zero. In that mode, the sum with 0.5 is rounded in the caller's rounding mode.
template <typename T, NuqRoundMode mode>
class FromDoubles {
 public:
  explicit FromDoubles(int32_t scaleFactor)
      : scale_(_mm256_set1_pd(std::ldexp(1.0, -std::clamp(scaleFactor, -1008, 1022)))) {}

  NUQI_INLINE auto operator()(Register<double> x) const {
    const __m256d highest = _mm256_set1_pd(std::numeric_limits<T>::max());
    const __m256d value = x.doubles() * scale_;
    if constexpr (mode == nuqRoundHalfAwayFromZero) {
      const __m256d sign = _mm256_set1_pd(-0.0);
      const __m256d sum = _mm256_andnot_pd(sign, value) + _mm256_set1_pd(0.5);
      const __m256d rounded = _mm256_or_pd(sum, _mm256_and_pd(sign, value));
      return toRegister(_mm256_min_pd(rounded, highest));
    } else {
      const __m256d clamped = _mm256_min_pd(highest, value);
      if constexpr (mode == nuqRoundZero) return toRegister(clamped);
      if constexpr (mode == nuqRoundNearestEven) return roundDoubles(clamped);
    }
  }

 private:
  __m256d scale_;
};

template <typename S, typename T>
NuqStatus convertScaled(Image<const S> src, Image<T> dst, const Region& region, NuqRoundMode mode,
                        int32_t scaleFactor) {
  if (NuqStatus status = convert::check<Checks::AnyStep, Layout::C1>(src, dst, region)) {
    return status;
  }
  if constexpr (std::is_same_v<S, float> && sizeof(T) < 4) {
    ownConvert_32f_Sfs(src, dst, region, mode, scaleFactor);
  } else {
    // Doubles are converted in the caller's rounding mode, unless halves are rounded to even.
    const bool keepsMode = std::is_same_v<S, double> && mode != nuqRoundNearestEven;
    const FloatScope scope(keepsMode ? ignoreInvalid : ignoreInvalid | toNearest);
    withRoundMode(mode, [&]<NuqRoundMode mode>(RoundMode<mode>) {
      using Kernel =
          std::conditional_t<std::is_same_v<S, double>, FromDoubles<T, mode>,
                             std::conditional_t<std::is_signed_v<T>, To32s<mode>, To32u<mode>>>;
      convertPixels<Layout::C1>(dst, region, Kernel(scaleFactor), src);
    });
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define ROUNDED(types, T, layout, checks)                                          \
  NuqStatus nuqiConvert_##types##_##layout##R(                                     \
      const float* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, \
      NuqRoundMode roundMode) {                                                    \
    return convertRounded<Checks::checks, Layout::layout, T>(                      \
        {src, srcStep}, {dst, dstStep}, roiSize, roundMode);                       \
  }
#define SCALED(types, S, T)                                                                      \
  NuqStatus nuqiConvert_##types##_C1RSfs(                                                        \
      const S* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize,                   \
      NuqRoundMode roundMode, int32_t scaleFactor) {                                             \
    return convertScaled<S, T>({src, srcStep}, {dst, dstStep}, roiSize, roundMode, scaleFactor); \
  }
#define FORMS(type, T, checks)       \
  ROUNDED(32f##type, T, C1, checks)  \
  ROUNDED(32f##type, T, C3, checks)  \
  ROUNDED(32f##type, T, C4, checks)  \
  ROUNDED(32f##type, T, AC4, checks) \
  SCALED(32f##type, float, T)        \
  SCALED(64f##type, double, T)

FORMS(8u, uint8_t, WidthFirst)
FORMS(8s, int8_t, All)
FORMS(16u, uint16_t, WidthFirst)
FORMS(16s, int16_t, All)
SCALED(32f32u, float, uint32_t)
SCALED(32f32s, float, int32_t)

NuqStatus nuqiConvert_32f32u_C1IRSfs(float* srcDst, int32_t srcDstStep, NuqSize roiSize,
                                     NuqRoundMode roundMode, int32_t scaleFactor) {
  return nuqiConvert_32f32u_C1RSfs(srcDst, srcDstStep, reinterpret_cast<uint32_t*>(srcDst),
                                   srcDstStep, roiSize, roundMode, scaleFactor);
}
