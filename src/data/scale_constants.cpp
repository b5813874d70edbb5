// dst = src * multiplier + offset, between all types but 32u, in single or double precision.
#include <nuqi/convert.h>
#include <nuqi/copy.h>
#include <nuqi/scale.h>

#include <cmath>
#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/float_environment.h"

namespace nuqi {
namespace {

// Rounds results for an integer type in the caller's rounding mode. NaNs and values beyond 32 bits
// are converted to the lowest integer, so only the upper end needs a bound. Narrowing saturates the
// rest.
NUQI_INLINE Register<int32_t> rounded(__m256 value) {
  // The bound is 2147483520, the largest float below 2^31, so 3e9 becomes that value instead of
  // the lowest integer. The order of the operands matters: the minimum returns its second one if
  // either is NaN, which lets NaNs through to the conversion.
  return {_mm256_cvtps_epi32(_mm256_min_ps(_mm256_set1_ps(0x1.fffffep30f), value))};
}
// A double can hold the largest 32-bit integer exactly, so the bound is 2147483647 here. Four
// doubles give four integers, which take up half a register.
NUQI_INLINE Register<LowerHalf<int32_t>> rounded(__m256d value) {
  return roundDoubles(_mm256_min_pd(_mm256_set1_pd(0x1.fffffffcp30), value));
}

template <typename S, typename T>
void scaleSingle(Image<const S> src, Image<T> dst, const Region& region, double multiplier,
                 double offset) {
  // If one side has 8-byte elements, a register holds only four of them, so the kernel works on
  // four floats or integers in the lower half of its register.
  constexpr bool hasDoubles = sizeof(S) == 8 || sizeof(T) == 8;
  using Floats = std::conditional_t<hasDoubles, LowerHalf<float>, float>;
  using Integers = std::conditional_t<hasDoubles, LowerHalf<int32_t>, int32_t>;
  // Both constants are rounded to single precision before any pixel is computed. The product and
  // sum are then rounded once, together.
  const auto factor = static_cast<float>(multiplier), summand = static_cast<float>(offset);
  const auto kernel = [=](Register<Floats> a) NUQI_INLINE_LAMBDA {
    // Only computes the lower half of a LowerHalf register. The upper half holds no pixels, and
    // infinity times 0 would raise an exception flag there.
    const __m256 value =
        hasDoubles
            ? _mm256_castps128_ps256(fma(
                  _mm256_castps256_ps128(a.floats()), _mm_set1_ps(factor), _mm_set1_ps(summand)))
            : fma(a.floats(), _mm256_set1_ps(factor), _mm256_set1_ps(summand));
    // Only one of the two returns is compiled for a given T, so the kernel can return integers or
    // floats.
    if constexpr (std::is_integral_v<T>) return rounded(value).template as<Integers>();
    if constexpr (!std::is_integral_v<T>) return toRegister(value).template as<Floats>();
  };
  convertPixels<Layout::C1>(dst, region, kernel, src);
}

// Keeps integers that a float can't hold: 16777217 times 2 gives 33554434 here, but 33554432 in
// scaleSingle when rounding to nearest, since the source is already rounded to 16777216 there.
template <typename S, typename T>
void scaleDouble(Image<const S> src, Image<T> dst, const Region& region, double multiplier,
                 double offset) {
  const auto kernel = [=](Register<double> a) NUQI_INLINE_LAMBDA {
    const __m256d value = fma(a.doubles(), _mm256_set1_pd(multiplier), _mm256_set1_pd(offset));
    if constexpr (std::is_integral_v<T>) return rounded(value);
    if constexpr (!std::is_integral_v<T>) return toRegister(value);
  };
  convertPixels<Layout::C1>(dst, region, kernel, src);
}

// If multiplier and offset are integers, results for bytes are exact integers, too. If all of them
// fit into 16 bits, they are computed that way, which takes a quarter of the time. Returns whether
// that was possible.
template <typename S, typename T>
bool scaleByIntegers(Image<const S> src, Image<T> dst, const Region& region, double multiplier,
                     double offset) {
  // Keeps the conversions to int and the range check below from overflowing: the largest magnitude
  // is 255 * 65536 + 65536 = 16777216. Infinities equal their truncated value but exceed the
  // limit, and NaNs fail the comparison with themselves.
  constexpr int limit = 1 << 16;
  const bool areIntegers = multiplier == std::trunc(multiplier) && offset == std::trunc(offset);
  if (!areIntegers || std::fabs(multiplier) > limit || std::fabs(offset) > limit) return false;
  const auto factor = static_cast<int>(multiplier), summand = static_cast<int>(offset);
  using Results = std::numeric_limits<std::conditional_t<std::is_same_v<T, uint16_t>, T, int16_t>>;
  // The function is linear, so if the results for the lowest and highest source value fit, all do.
  // For uint8_t, a factor of 200 gives up to 51000, which fits for uint16_t but not for the other
  // types.
  for (int value : {std::numeric_limits<S>::min(), std::numeric_limits<S>::max()}) {
    const int result = value * factor + summand;
    if (result < Results::min() || result > Results::max()) return false;
  }
  const auto kernel = [=](Register<int16_t> a) NUQI_INLINE_LAMBDA {
    // The product may wrap around, but the sum is right again because the result is known to fit.
    // With factor 257 and summand -32768, the value 255 gives 65535, stored as -1, and adding the
    // summand wraps to 32767.
    const __m256i product = _mm256_mullo_epi16(a.bits, _mm256_set1_epi16(factor));
    return Register<int16_t>{_mm256_add_epi16(product, _mm256_set1_epi16(summand))};
  };
  convertPixels<Layout::C1>(dst, region, kernel, src);
  return true;
}

template <typename S, typename T>
NuqStatus scale(const S* src, int32_t srcStep, double multiplier, double offset, T* dst,
                int32_t dstStep, NuqSize size, NuqHint hint) {
  if (NuqStatus status =
          firstError(notNull(src, dst), notEmpty(size), positiveSteps(srcStep, dstStep))) {
    return status;
  }
  const Image<const S> source = withRoundedSteps(Image<const S>{src, srcStep});
  const Image<T> destination = withRoundedSteps(Image<T>{dst, dstStep});
  // The hint doesn't matter here, since integer results are exact. If the constants don't qualify,
  // nothing has been written yet and the general path takes over.
  if constexpr (sizeof(S) == 1 && sizeof(T) <= 2) {
    if (scaleByIntegers(source, destination, size, multiplier, offset)) return nuqOk;
  }
  const auto run = [&] {
    constexpr bool isDouble = std::is_same_v<S, double> && std::is_same_v<T, double>;
    // From double to double, the hint is ignored, as single precision would lose digits of the
    // source. scaleSingle isn't even instantiated for that pair.
    if (isDouble || hint == nuqHintAccurate) {
      scaleDouble(source, destination, size, multiplier, offset);
    } else if constexpr (!isDouble) {
      scaleSingle(source, destination, size, multiplier, offset);
    }
  };
  if constexpr (std::is_integral_v<T>) {
    // NaNs and values below the 32-bit range reach the conversion to integers unbounded and raise
    // the invalid exception there, so the scope has to enclose the whole run. Results in floating
    // point are computed without it.
    const FloatScope scope(ignoreInvalid);
    run();
  } else {
    run();
  }
  return nuqOk;
}

// Whether scaling changes nothing, so that a copy or a conversion is enough.
bool isIdentity(double multiplier, double offset) {
  constexpr double epsilon = 0x1p-52;
  // The comparisons are strict: a multiplier of 1 - 2^-53 counts as 1, but 1 + 2^-52 doesn't. An
  // offset of 1e-16 counts as 0. NaNs give false, without raising an exception.
  return std::isless(std::fabs(multiplier - 1), epsilon) && std::isless(std::fabs(offset), epsilon);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The shortcut is a statement that may return before scale is called. It refers to the parameters
// by name, so renaming them here breaks the macros below. When it returns, the hint has no effect.
#define SCALE(types, S, T, shortcut)                                                            \
  NuqStatus nuqiScaleC_##types##_C1R(                                                           \
      const S* src, int32_t srcStep, double multiplier, double offset, T* dst, int32_t dstStep, \
      NuqSize size, NuqHint hint) {                                                             \
    shortcut;                                                                                   \
    return scale(src, srcStep, multiplier, offset, dst, dstStep, size, hint);                   \
  }
// If scaling changes nothing, the conversion is called, and its checks apply.
#define CONVERT(types, S, T, form, ...)                                          \
  SCALE(types, S, T,                                                             \
        if (isIdentity(multiplier, offset)) return nuqiConvert_##types##_##form( \
            src, srcStep, dst, dstStep, size __VA_OPT__(, ) __VA_ARGS__))
// The function in place passes the same image as source and destination, so it takes the same
// shortcut and gets the same checks.
#define SAME_TYPE(type, T, shortcut)                                                   \
  SCALE(type, T, T, shortcut)                                                          \
  NuqStatus nuqiScaleC_##type##_C1IR(T* srcDst, int32_t srcDstStep, double multiplier, \
                                     double offset, NuqSize size, NuqHint hint) {      \
    return nuqiScaleC_##type##_C1R(                                                    \
        srcDst, srcDstStep, multiplier, offset, srcDst, srcDstStep, size, hint);       \
  }
// A copy only depends on the size of the elements, so code and Bits may name another type of that
// size: int8_t is copied as uint8_t.
#define COPY(type, T, code, Bits)                                                          \
  SAME_TYPE(type, T,                                                                       \
            if (isIdentity(multiplier, offset)) return nuqiCopy_##code##_C1R(              \
                reinterpret_cast<const Bits*>(src), srcStep, reinterpret_cast<Bits*>(dst), \
                dstStep, size))

// Pairs with double have an empty shortcut and are always scaled, even by 1. Conversions that take
// a rounding mode are given nuqRoundNearestEven, whereas scale rounds to integers in the caller's
// mode, so the two paths can differ for halves.
COPY(8u, uint8_t, 8u, uint8_t)
CONVERT(8u8s, uint8_t, int8_t, C1RSfs, nuqRoundNearestEven, 0)
CONVERT(8u16u, uint8_t, uint16_t, C1R)
CONVERT(8u16s, uint8_t, int16_t, C1R)
CONVERT(8u32s, uint8_t, int32_t, C1R)
CONVERT(8u32f, uint8_t, float, C1R)
SCALE(8u64f, uint8_t, double, )

CONVERT(8s8u, int8_t, uint8_t, C1Rs)
COPY(8s, int8_t, 8u, uint8_t)
CONVERT(8s16u, int8_t, uint16_t, C1Rs)
CONVERT(8s16s, int8_t, int16_t, C1R)
CONVERT(8s32s, int8_t, int32_t, C1R)
CONVERT(8s32f, int8_t, float, C1R)
SCALE(8s64f, int8_t, double, )

CONVERT(16u8u, uint16_t, uint8_t, C1R)
CONVERT(16u8s, uint16_t, int8_t, C1RSfs, nuqRoundNearestEven, 0)
COPY(16u, uint16_t, 16u, uint16_t)
CONVERT(16u16s, uint16_t, int16_t, C1RSfs, nuqRoundNearestEven, 0)
CONVERT(16u32s, uint16_t, int32_t, C1R)
CONVERT(16u32f, uint16_t, float, C1R)
SCALE(16u64f, uint16_t, double, )

CONVERT(16s8u, int16_t, uint8_t, C1R)
CONVERT(16s8s, int16_t, int8_t, C1RSfs, nuqRoundNearestEven, 0)
CONVERT(16s16u, int16_t, uint16_t, C1Rs)
COPY(16s, int16_t, 16s, int16_t)
CONVERT(16s32s, int16_t, int32_t, C1R)
CONVERT(16s32f, int16_t, float, C1R)
SCALE(16s64f, int16_t, double, )

CONVERT(32s8u, int32_t, uint8_t, C1R)
CONVERT(32s8s, int32_t, int8_t, C1R)
CONVERT(32s16u, int32_t, uint16_t, C1RSfs, nuqRoundNearestEven, 0)
CONVERT(32s16s, int32_t, int16_t, C1RSfs, nuqRoundNearestEven, 0)
COPY(32s, int32_t, 32s, int32_t)
CONVERT(32s32f, int32_t, float, C1R)
SCALE(32s64f, int32_t, double, )

CONVERT(32f8u, float, uint8_t, C1R, nuqRoundNearestEven)
CONVERT(32f8s, float, int8_t, C1R, nuqRoundNearestEven)
CONVERT(32f16u, float, uint16_t, C1R, nuqRoundNearestEven)
CONVERT(32f16s, float, int16_t, C1R, nuqRoundNearestEven)
CONVERT(32f32s, float, int32_t, C1RSfs, nuqRoundNearestEven, 0)
COPY(32f, float, 32f, float)
SCALE(32f64f, float, double, )

SCALE(64f8u, double, uint8_t, )
SCALE(64f8s, double, int8_t, )
SCALE(64f16u, double, uint16_t, )
SCALE(64f16s, double, int16_t, )
SCALE(64f32s, double, int32_t, )
SCALE(64f32f, double, float, )
SAME_TYPE(64f, double, )
