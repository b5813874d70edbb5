// Converts floats to 8- and 16-bit integers: multiplies them by 2 to the power of minus a scale
// factor, rounds them in a given mode, and saturates them. The caller's rounding mode has no
// influence. NaNs and values out of range neither trap nor leave the invalid flag, but negative
// scale factors can raise the overflow exception.
#pragma once

#include <algorithm>
#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/float_environment.h"

namespace nuqi {

// What a NaN becomes. The conversion functions differ in this.
enum class NanTo {
  Lowest,
  Highest
};

// A kernel for convertRow that rounds in one mode. The processor must be set to round to nearest.
// All modes other than 0 and 1 round halves away from zero.
template <typename T, NuqRoundMode mode, NanTo nanTo, bool isScaled>
class RoundFloats {
 public:
  // Powers of two below the normal floats are applied in two steps: a single factor could be 0, and
  // infinity times 0 is a NaN. For 2^128 and above, the largest float is used instead.
  explicit RoundFloats(int32_t scaleFactor) {
    const int shift = std::min(scaleFactor, 250);
    const int first = std::min(shift, 126);
    first_ = _mm256_set1_ps(first < -127 ? std::numeric_limits<float>::max() : powerOfTwo(-first));
    second_ = _mm256_set1_ps(powerOfTwo(first - shift));
  }

  NUQI_INLINE Register<int32_t> operator()(Register<float> x) const {
    __m256 value = x.floats();
    if constexpr (isScaled) value = _mm256_mul_ps(_mm256_mul_ps(value, first_), second_);
    // The minimum returns its second operand if one of the two is a NaN. If a NaN passes through,
    // it becomes the lowest integer in the conversion, as do values below the range.
    const __m256 highest = _mm256_set1_ps(std::numeric_limits<T>::max());
    return roundFloats<mode, T>(
        nanTo == NanTo::Highest ? _mm256_min_ps(value, highest) : _mm256_min_ps(highest, value));
  }

 private:
  static float powerOfTwo(int exponent) {  // -126 to 127
    return std::bit_cast<float>((exponent + 127) << 23);
  }

  __m256 first_, second_;
};

// Calls a function with the kernel for a rounding mode and a scale factor.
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

// Converts a region with a scale factor. NaNs become the lowest value, except in 8-bit results
// whose halves are rounded away from zero: there they become the highest, 255 or 127.
template <typename T>
void ownConvert_32f_Sfs(Image<const float> src, Image<T> dst, const Region& region,
                        NuqRoundMode mode, int32_t scaleFactor) {
  constexpr NanTo halfAway = sizeof(T) == 1 ? NanTo::Highest : NanTo::Lowest;
  withRounding<T, NanTo::Lowest, halfAway>(
      mode, scaleFactor, [&](auto kernel) { convertPixels<Layout::C1>(dst, region, kernel, src); });
}

// Converts one row. The destination may start at the same address as the source.
template <typename T>
NuqStatus ownVecConvert_32f_Sfs(const float* src, T* dst, int64_t count, NuqRoundMode mode,
                                int32_t scaleFactor) {
  if (NuqStatus status = firstError(notNull(src, dst), atLeastOne(count))) return status;
  ownConvert_32f_Sfs<T>({src, 0}, {dst, 0}, {count, 1}, mode, scaleFactor);
  return nuqOk;
}

}  // namespace nuqi
