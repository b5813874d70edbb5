// Converts integers to integers with a scale factor: multiplies them by 2 to the power of minus the
// scale factor, rounds them in a given mode, and saturates them.
#include <nuqi/convert.h>

#include <algorithm>

#include "data/convert_entry.h"

namespace nuqi {
namespace {

// Kernels scale absolute values, so that halves are rounded symmetrically about 0. The lanes hold
// these as unsigned integers of 16 bits, or of 32 if source or destination have more than 16.
template <typename S, typename T>
using Magnitude = std::conditional_t<sizeof(S) <= 2 && sizeof(T) <= 2, uint16_t, uint32_t>;

// Runs a function on the absolute values of elements and restores their signs. The loop saturates
// signed lanes to T when it narrows them, but would mistake large unsigned ones for negative
// values, so those are clamped here.
template <typename S, typename T, typename W, typename Scale>
NUQI_INLINE Register<std::make_signed_t<W>> scaleMagnitude(Register<W> a, Scale scale) {
  if constexpr (std::is_unsigned_v<S>) {
    const auto highest = static_cast<W>(std::numeric_limits<T>::max());
    return {minimum(scale(a), Register<W>::repeat(highest)).bits};
  } else if constexpr (sizeof(W) == 2) {
    return {_mm256_sign_epi16(scale(Register<W>{_mm256_abs_epi16(a.bits)}).bits, a.bits)};
  } else {
    return {_mm256_sign_epi32(scale(Register<W>{_mm256_abs_epi32(a.bits)}).bits, a.bits)};
  }
}

template <typename S, typename T, NuqRoundMode mode>
class DivideByPowerOfTwo {
 public:
  using W = Magnitude<S, T>;

  explicit DivideByPowerOfTwo(int exponent)  // 1 to 33
      : shift_(_mm_cvtsi32_si128(exponent)),
        halfShift_(_mm_cvtsi32_si128(exponent - 1)),
        belowHalf_(Register<W>::repeat(static_cast<W>((uint64_t{1} << (exponent - 1)) - 1))) {}

  NUQI_INLINE auto operator()(Register<W> a) const {
    return scaleMagnitude<S, T>(a, [this](Register<W> value) NUQI_INLINE_LAMBDA {
      const Register<W> result = shiftRight(value, shift_);
      if constexpr (mode == nuqRoundZero) return result;
      Register<W> half = shiftRight(value, halfShift_) & Register<W>::repeat(1);
      if constexpr (mode == nuqRoundNearestEven) {
        const __m256i isTie = areEqual(value & belowHalf_, Register<W>::zero()).bits;
        half.bits = _mm256_andnot_si256(_mm256_andnot_si256(result.bits, isTie), half.bits);
      }
      return result + half;
    });
  }

 private:
  __m128i shift_, halfShift_;
  Register<W> belowHalf_;
};

template <typename S, typename T>
class MultiplyByPowerOfTwo {
 public:
  using W = Magnitude<S, T>;

  // Absolute values from the limit on saturate. The limit itself still fits into the lanes after
  // the shift.
  explicit MultiplyByPowerOfTwo(int exponent) {
    constexpr int digits = std::numeric_limits<T>::digits;
    const int shift = std::min(exponent, digits);
    shift_ = _mm_cvtsi32_si128(shift);
    limit_ = Register<W>::repeat(static_cast<W>(1u << (digits - shift)));
  }

  NUQI_INLINE auto operator()(Register<W> a) const {
    return scaleMagnitude<S, T>(a, [this](Register<W> value) NUQI_INLINE_LAMBDA {
      return shiftLeft(minimum(value, limit_), shift_);
    });
  }

 private:
  __m128i shift_;
  Register<W> limit_;
};

// Above the largest scale factor every result is 0, and the source isn't read. For some types this
// limit is so low that the largest values would still be rounded to 1. It must not change, since
// callers rely on the results.
template <int largestScaleFactor, typename S, typename T>
NuqStatus convertScaled(Image<const S> src, Image<T> dst, const Region& region,
                        NuqRoundMode roundMode, int32_t scaleFactor) {
  if (NuqStatus status = convert::check<convert::Checks::AnyStep, Layout::C1>(src, dst, region)) {
    return status;
  }
  const auto run = [&](auto kernel) { convertPixels<Layout::C1>(dst, region, kernel, src); };
  if (scaleFactor == 0) {
    run(convert::saturationKernel<S, T>());
  } else if (scaleFactor > largestScaleFactor) {
    mapPixels<Layout::C1>(dst, region, [] { return Register<T>::zero(); });
  } else if (scaleFactor > 0) {
    withRoundMode(roundMode, [&]<NuqRoundMode mode>(RoundMode<mode>) {
      run(DivideByPowerOfTwo<S, T, mode>(scaleFactor));
    });
  } else {
    run(MultiplyByPowerOfTwo<S, T>(-std::max(scaleFactor, -32)));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define SCALED(types, S, T, largestScaleFactor)                                \
  NuqStatus nuqiConvert_##types##_C1RSfs(                                      \
      const S* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, \
      NuqRoundMode roundMode, int32_t scaleFactor) {                           \
    return convertScaled<largestScaleFactor, S, T>(                            \
        {src, srcStep}, {dst, dstStep}, roiSize, roundMode, scaleFactor);      \
  }

SCALED(8u8s, uint8_t, int8_t, 8)
SCALED(16u8s, uint16_t, int8_t, 15)
SCALED(16u16s, uint16_t, int16_t, 16)
SCALED(16s8s, int16_t, int8_t, 17)
SCALED(32u8u, uint32_t, uint8_t, 32)
SCALED(32u8s, uint32_t, int8_t, 32)
SCALED(32u16u, uint32_t, uint16_t, 33)
SCALED(32u16s, uint32_t, int16_t, 31)
SCALED(32u32s, uint32_t, int32_t, 32)
SCALED(32s16u, int32_t, uint16_t, 31)
SCALED(32s16s, int32_t, int16_t, 31)
