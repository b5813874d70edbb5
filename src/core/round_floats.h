// Floats to integers of 8 and 16 bits: multiplied by 2 to the power of minus a scale factor,
// rounded by a mode and saturated. The caller's rounding mode changes nothing, and neither NaNs nor
// values out of range trap or leave a flag.
#pragma once

#include <algorithm>
#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/float_environment.h"

namespace nuqi {

// What a NaN becomes: the functions that convert floats differ in it.
enum class NanTo {
  lowest,
  highest
};

// One rounding mode as a kernel for convertRow, under the processor's rounding to nearest. Every
// mode but 0 and 1 rounds half away from zero.
template <typename T, NuqRoundMode mode, NanTo nanTo, bool isScaled>
class RoundFloats {
 public:
  // Powers of two beyond the range of floats are applied in two steps, so that infinity stays
  // infinity. There is no float for 2^128 and above: there the multiplier is the largest one.
  explicit RoundFloats(int32_t scaleFactor) {
    const int shift = std::min(scaleFactor, 250);
    const int first = std::min(shift, 126);
    first_ = _mm256_set1_ps(first < -127 ? std::numeric_limits<float>::max() : powerOfTwo(-first));
    second_ = _mm256_set1_ps(powerOfTwo(first - shift));
  }

  NUQI_INLINE Register<int32_t> operator()(Register<float> x) const {
    __m256 value = x.floats();
    if constexpr (isScaled) value = _mm256_mul_ps(_mm256_mul_ps(value, first_), second_);
    // A minimum returns its second operand for a NaN, and what passes here ends up lowest, as does
    // all that lies below the range.
    const __m256 highest = _mm256_set1_ps(std::numeric_limits<T>::max());
    return roundFloats<mode, T>(
        nanTo == NanTo::highest ? _mm256_min_ps(value, highest) : _mm256_min_ps(highest, value));
  }

 private:
  static float powerOfTwo(int exponent) {  // -126 to 127
    return std::bit_cast<float>((exponent + 127) << 23);
  }

  __m256 first_, second_;
};

// Runs a function with the kernel for a rounding mode and a scale factor.
template <typename T, NanTo truncatingOrNearest, NanTo halfAway, typename Run>
void withRounding(NuqRoundMode mode, int32_t scaleFactor, Run run) {
  const auto choose = [&]<bool isScaled>(std::bool_constant<isScaled>) {
    withRoundMode(mode, [&]<NuqRoundMode constant>(RoundMode<constant>) {
      constexpr bool isHalfAway = constant == nuqRoundHalfAwayFromZero;
      constexpr NanTo nanTo = isHalfAway ? halfAway : truncatingOrNearest;
      run(RoundFloats<T, constant, nanTo, isScaled>(scaleFactor));
    });
  };
  const FloatScope scope(ignoreInvalid | toNearest);
  if (scaleFactor == 0) {
    choose(std::false_type{});
  } else {
    choose(std::true_type{});
  }
}

// The scaled conversion of a region: NaNs become the lowest value, but 255 or 127 where 8-bit
// results are rounded half away from zero.
template <typename T>
void ownConvert_32f_Sfs(Image<const float> src, Image<T> dst, const Region& region,
                        NuqRoundMode mode, int32_t scaleFactor) {
  constexpr NanTo halfAway = sizeof(T) == 1 ? NanTo::highest : NanTo::lowest;
  withRounding<T, NanTo::lowest, halfAway>(
      mode, scaleFactor, [&](auto kernel) { convertPixels<Layout::C1>(dst, region, kernel, src); });
}

// One row. The destination may start where the source starts.
template <typename T>
NuqStatus ownVecConvert_32f_Sfs(const float* src, T* dst, int64_t count, NuqRoundMode mode,
                                int32_t scaleFactor) {
  if (NuqStatus status = firstError(notNull(src, dst), atLeastOne(count))) return status;
  ownConvert_32f_Sfs<T>({src, 0}, {dst, 0}, {count, 1}, mode, scaleFactor);
  return nuqOk;
}

}  // namespace nuqi
