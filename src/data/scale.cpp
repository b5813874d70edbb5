// Maps the whole range of one type to the whole range of another, or to and from a range of floats.
#include <nuqi/scale.h>

#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/float_environment.h"

namespace nuqi {
namespace {

template <typename S, typename T>
NuqStatus check(Image<const S> src, Image<T> dst, const Region& region) {
  return firstError(
      notNull(src.pixels, dst.pixels), notEmpty(region), positiveSteps(src.step, dst.step));
}

// Maps signed elements to unsigned ones in the same order, where the lowest becomes 0, and back.
template <typename T>
NUQI_INLINE __m256i flipSign(__m256i bits) {
  if constexpr (std::is_unsigned_v<T>) return bits;
  return _mm256_xor_si256(
      bits, sizeof(T) == 2 ? _mm256_set1_epi16(std::numeric_limits<int16_t>::min())
                           : _mm256_set1_epi32(std::numeric_limits<int32_t>::min()));
}

// Divides by 257 or 0x1010101, the distance between two 8-bit values in the wider type, and rounds.
// The fast version also rounds up values that lie just below a half, in the lower 128 steps.
template <bool isAccurate, typename S>
NUQI_INLINE Register<S> toBytes(Register<S> a) {
  const __m256i value = flipSign<S>(a.bits);
  if constexpr (sizeof(S) == 2) {
    // 65536 * 256 / 257, rounded up. The result differs from the fast version only for those values
    // just below a half.
    const __m256i scaled =
        isAccurate ? _mm256_mulhi_epu16(value, _mm256_set1_epi16(static_cast<int16_t>(0xFF01)))
                   : _mm256_sub_epi16(value, _mm256_srli_epi16(value, 8));
    return {_mm256_srli_epi16(_mm256_add_epi16(scaled, _mm256_set1_epi16(128)), 8)};
  } else {
    const __m256i scaled = _mm256_sub_epi32(value, _mm256_srli_epi32(value, 8));
    const __m256i result =
        _mm256_srli_epi32(_mm256_add_epi32(scaled, _mm256_set1_epi32(1 << 23)), 24);
    if constexpr (!isAccurate) return {result};
    const __m256i nearest = _mm256_mullo_epi32(result, _mm256_set1_epi32(0x1010101));
    const __m256i isTooHigh =
        _mm256_cmpeq_epi32(_mm256_sub_epi32(nearest, value), _mm256_set1_epi32(0x808081));
    return {_mm256_add_epi32(result, isTooHigh)};
  }
}

template <Layout layout, typename S>
NuqStatus scaleToBytes(const S* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize size,
                       NuqHint hint) {
  const Image<const S> source{src, srcStep};
  const Image<uint8_t> destination{dst, dstStep};
  if (NuqStatus status = check<S, uint8_t>(source, destination, size)) return status;
  const auto run = [&]<bool isAccurate>(std::bool_constant<isAccurate>) {
    convertPixels<flatLayout(layout)>(
        destination, flatRegion(layout, size),
        [](Register<S> a) NUQI_INLINE_LAMBDA { return toBytes<isAccurate>(a); }, source);
  };
  if (hint == nuqHintAccurate) {
    run(std::true_type{});
  } else {
    run(std::false_type{});
  }
  return nuqOk;
}

// Repeating a byte in all bytes of a wider element multiplies it by 257 or 0x1010101.
template <Layout layout, typename T>
NuqStatus scaleBytes(const uint8_t* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size) {
  const Image<const uint8_t> source{src, srcStep};
  const Image<T> destination{dst, dstStep};
  if (NuqStatus status = check<uint8_t, T>(source, destination, size)) return status;
  const auto repeatBytes = [](Register<T> a) NUQI_INLINE_LAMBDA {
    const __m256i twice = _mm256_or_si256(a.bits, _mm256_slli_epi16(a.bits, 8));
    const __m256i all =
        sizeof(T) == 2 ? twice : _mm256_or_si256(twice, _mm256_slli_epi32(twice, 16));
    return Register<T>{flipSign<T>(all)};
  };
  convertPixels<flatLayout(layout)>(destination, flatRegion(layout, size), repeatBytes, source);
  return nuqOk;
}

// A range with a NaN doesn't count as empty.
bool isEmptyRange(float low, float high) {
  return high - low <= 0;
}

// For C1, C3 and C4: a fused multiply-add in the caller's rounding mode; NaNs become 0. The result
// is clamped before it is converted, since converting values far out of range would raise the
// invalid exception.
void scaleFloats(Image<const float> src, Image<uint8_t> dst, const Region& region, float low,
                 float high) {
  const float factor = 255 / (high - low), offset = -(factor * low);
  const auto kernel = [=](Register<float> a) NUQI_INLINE_LAMBDA {
    const __m256 value = fma(a.floats(), _mm256_set1_ps(factor), _mm256_set1_ps(offset));
    const __m256 inRange =
        _mm256_max_ps(_mm256_min_ps(_mm256_set1_ps(255), value), _mm256_setzero_ps());
    return Register<int32_t>{_mm256_cvtps_epi32(inRange)};
  };
  convertPixels<Layout::C1>(dst, region, kernel, src);
}

// For AC4: product and sum are rounded separately, always to nearest; NaNs become 255.
[[gnu::noinline]] void scaleFloatColours(Image<const float> src, Image<uint8_t> dst,
                                         const Region& region, float low, float high) {
  const float factor = 255 / (high - low), offset = -(low * factor);
  const auto kernel = [=](Register<float> a) NUQI_INLINE_LAMBDA {
    const __m256 inRange =
        _mm256_max_ps(_mm256_min_ps(a.floats(), _mm256_set1_ps(high)), _mm256_set1_ps(low));
    const __m256 product = inRange * _mm256_set1_ps(factor);
    return Register<int32_t>{_mm256_cvtps_epi32(product + _mm256_set1_ps(offset))};
  };
  convertPixels<Layout::AC4>(dst, region, kernel, src);
}

template <Layout layout>
NuqStatus scaleFloatsToBytes(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                             NuqSize size, float low, float high) {
  const Image<const float> source{src, srcStep};
  const Image<uint8_t> destination{dst, dstStep};
  if (isEmptyRange(low, high)) return nuqErrEmptyRange;
  if (NuqStatus status = check<float, uint8_t>(source, destination, size)) return status;
  if constexpr (layout == Layout::AC4) {
    const FloatScope scope(toNearest);
    scaleFloatColours(source, destination, size, low, high);
  } else {
    scaleFloats(source, destination, flatRegion(layout, size), low, high);
  }
  return nuqOk;
}

template <Layout layout>
NuqStatus scaleBytesToFloats(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep,
                             NuqSize size, float low, float high) {
  const Image<const uint8_t> source{src, srcStep};
  const Image<float> destination{dst, dstStep};
  if (isEmptyRange(low, high)) return nuqErrEmptyRange;
  if (NuqStatus status = check<uint8_t, float>(source, destination, size)) return status;
  const float step = (high - low) / 255;
  const auto kernel = [=](Register<float> a) NUQI_INLINE_LAMBDA {
    const __m256 steps = _mm256_set1_ps(step), first = _mm256_set1_ps(low);
    // AC4 is rounded once, the other layouts twice.
    return toRegister(
        layout == Layout::AC4 ? fma(a.floats(), steps, first) : a.floats() * steps + first);
  };
  convertPixels<flatLayout(layout)>(destination, flatRegion(layout, size), kernel, source);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define TO_BYTES(type, S, layout)                                                              \
  NuqStatus nuqiScale_##type##8u_##layout##R(const S* src, int32_t srcStep, uint8_t* dst,      \
                                             int32_t dstStep, NuqSize roiSize, NuqHint hint) { \
    return scaleToBytes<Layout::layout>(src, srcStep, dst, dstStep, roiSize, hint);            \
  }
#define FROM_BYTES(type, T, layout)                                                    \
  NuqStatus nuqiScale_8u##type##_##layout##R(                                          \
      const uint8_t* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) { \
    return scaleBytes<Layout::layout>(src, srcStep, dst, dstStep, roiSize);            \
  }
#define FLOATS(layout)                                                                          \
  NuqStatus nuqiScale_32f8u_##layout##R(                                                        \
      const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,        \
      float vMin, float vMax) {                                                                 \
    return scaleFloatsToBytes<Layout::layout>(src, srcStep, dst, dstStep, roiSize, vMin, vMax); \
  }                                                                                             \
  NuqStatus nuqiScale_8u32f_##layout##R(                                                        \
      const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,        \
      float vMin, float vMax) {                                                                 \
    return scaleBytesToFloats<Layout::layout>(src, srcStep, dst, dstStep, roiSize, vMin, vMax); \
  }
#define LAYOUTS(layout)             \
  TO_BYTES(16u, uint16_t, layout)   \
  TO_BYTES(16s, int16_t, layout)    \
  TO_BYTES(32s, int32_t, layout)    \
  FROM_BYTES(16u, uint16_t, layout) \
  FROM_BYTES(16s, int16_t, layout)  \
  FROM_BYTES(32s, int32_t, layout)  \
  FLOATS(layout)

LAYOUTS(C1)
LAYOUTS(C3)
LAYOUTS(C4)
LAYOUTS(AC4)
