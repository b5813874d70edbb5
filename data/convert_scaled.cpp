// Integers to integers with a scale factor: multiplied by 2 to the power of minus the scale factor,
// rounded by a mode and saturated.
#include <nuqi/convert.h>

#include <algorithm>

#include "data/convert_entry.h"

namespace nuqi {
namespace {

// Kernels scale magnitudes as unsigned integers, so that halves round alike on both sides of 0.
template <typename S>
NUQI_INLINE Register<uint32_t> magnitude(Register<int32_t> a) {
  return {std::is_signed_v<S> ? _mm256_abs_epi32(a.bits) : a.bits};
}

// Gives the sign back. The loop saturates signed lanes to T as it narrows them, but takes unsigned
// ones for signed.
template <typename S, typename T>
NUQI_INLINE Register<int32_t> withSignOf(Register<int32_t> a, Register<uint32_t> scaled) {
  if constexpr (std::is_signed_v<S>) {
    return {_mm256_sign_epi32(scaled.bits, a.bits)};
  } else {
    return minimum(scaled, Register<uint32_t>::repeat(std::numeric_limits<T>::max()))
        .template as<int32_t>();
  }
}

template <typename S, typename T, NuqRoundMode mode>
class DivideByPowerOfTwo {
 public:
  explicit DivideByPowerOfTwo(int exponent)  // 1 to 33
      : shift_(_mm_cvtsi32_si128(exponent)),
        halfShift_(_mm_cvtsi32_si128(exponent - 1)),
        belowHalf_(_mm256_set1_epi32(static_cast<int>((uint64_t{1} << (exponent - 1)) - 1))) {}

  NUQI_INLINE Register<int32_t> operator()(Register<int32_t> a) const {
    const __m256i value = magnitude<S>(a).bits;
    __m256i result = _mm256_srl_epi32(value, shift_);
    if constexpr (mode != nuqRoundZero) {
      __m256i half = _mm256_and_si256(_mm256_srl_epi32(value, halfShift_), _mm256_set1_epi32(1));
      if constexpr (mode == nuqRoundNearestEven) {
        const __m256i isTie =
            _mm256_cmpeq_epi32(_mm256_and_si256(value, belowHalf_), _mm256_setzero_si256());
        half = _mm256_andnot_si256(_mm256_andnot_si256(result, isTie), half);
      }
      result = _mm256_add_epi32(result, half);
    }
    return withSignOf<S, T>(a, {result});
  }

 private:
  __m128i shift_, halfShift_;
  __m256i belowHalf_;
};

template <typename S, typename T>
class MultiplyByPowerOfTwo {
 public:
  // Magnitudes from the limit on saturate, and the limit itself still fits the lanes when shifted.
  explicit MultiplyByPowerOfTwo(int exponent) {
    constexpr int digits = std::numeric_limits<T>::digits;
    const int shift = std::min(exponent, digits);
    shift_ = _mm_cvtsi32_si128(shift);
    limit_ = Register<uint32_t>::repeat(uint32_t{1} << (digits - shift));
  }

  NUQI_INLINE Register<int32_t> operator()(Register<int32_t> a) const {
    const Register<uint32_t> value = minimum(magnitude<S>(a), limit_);
    return withSignOf<S, T>(a, {_mm256_sll_epi32(value.bits, shift_)});
  }

 private:
  __m128i shift_;
  Register<uint32_t> limit_;
};

// Above the largest scale factor everything becomes 0, and the source is not read.
template <int largestScaleFactor, typename S, typename T>
NuqStatus convertScaled(Image<const S> src, Image<T> dst, const Region& region,
                        NuqRoundMode roundMode, int32_t scaleFactor) {
  if (NuqStatus status = convert::check<convert::Checks::anyStep, Layout::C1>(src, dst, region)) {
    return status;
  }
  const auto run = [&](auto kernel) { convertPixels<Layout::C1>(dst, region, kernel, src); };
  if (scaleFactor == 0) {
    run(convert::saturationKernel<S, T>());
  } else if (scaleFactor > largestScaleFactor) {
    mapPixels<Layout::C1>(dst, region, [] { return Register<T>::zero(); });
  } else if (scaleFactor > 0) {
    convert::withRoundMode(roundMode, [&]<NuqRoundMode mode>(convert::RoundMode<mode>) {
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

#define SCALED(types, S, T, largestScaleFactor)                                                  \
  NuqStatus nuqiConvert_##types##_C1RSfs(const S* src, int32_t srcStep, T* dst, int32_t dstStep, \
                                         NuqSize roiSize, NuqRoundMode roundMode,                \
                                         int32_t scaleFactor) {                                  \
    return convertScaled<largestScaleFactor, S, T>({src, srcStep}, {dst, dstStep}, roiSize,      \
                                                   roundMode, scaleFactor);                      \
  }

SCALED(8u8s, uint8_t, int8_t, 8)
SCALED(16u8s, uint16_t, int8_t, 15)
SCALED(16u16s, uint16_t, int16_t, 16)
SCALED(16s8s, int16_t, int8_t, 17)
SCALED(32u8u, uint32_t, uint8_t, 15)
SCALED(32u8s, uint32_t, int8_t, 15)
SCALED(32u16u, uint32_t, uint16_t, 33)
SCALED(32u16s, uint32_t, int16_t, 31)
SCALED(32u32s, uint32_t, int32_t, 32)
SCALED(32s16u, int32_t, uint16_t, 31)
SCALED(32s16s, int32_t, int16_t, 31)
