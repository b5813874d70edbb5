// Conversions without a rounding mode or a scale factor: integers to integers, saturated, and
// integers to floats.
#include <nuqi/convert.h>

#include "core/convert_loop.h"
#include "data/convert_entry.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

// Only the final sum is rounded; everything before it is exact.
Register<float> NUQI_INLINE unsignedToFloats(Register<uint32_t> a) {
  // The conversion instruction reads signed integers, so whole values from 2^31 on would come out
  // negative. Each half is at most 65535, which a float holds exactly.
  const __m256 upper = _mm256_cvtepi32_ps(_mm256_srli_epi32(a.bits, 16));
  const __m256 lower = _mm256_cvtepi32_ps(_mm256_and_si256(a.bits, _mm256_set1_epi32(0xFFFF)));
  // For 0xFFFFFFFF this adds 4294901760 and 65535, and the sum rounds to 2^32.
  return toRegister(upper * _mm256_set1_ps(0x1p16f) + lower);
}

// Picks the kernel from the element types alone. The test for uint32_t must come first, since its
// target is a float too and would otherwise take the second branch.
template <typename S, typename T>
auto conversionKernel() {
  if constexpr (std::is_same_v<S, uint32_t>) {
    return [](Register<uint32_t> a) NUQI_INLINE_LAMBDA { return unsignedToFloats(a); };
  } else if constexpr (std::is_floating_point_v<T>) {
    // Nothing is left to do here: the kernel takes elements that are already of type T.
    return [](Register<T> a) NUQI_INLINE_LAMBDA { return a; };
  } else {
    // For example, 16u to 8u takes the minimum with 255, and 8s to 8u turns -5 into 0.
    return convert::saturationKernel<S, T>();
  }
}

template <convert::Checks checks, Layout layout, typename S, typename T>
NuqStatus convertSaturated(Image<const S> src, Image<T> dst, const Region& region) {
  // On an error, this returns before any pixel is read or written.
  if (NuqStatus status = convert::check<checks, layout>(src, dst, region)) return status;
  // The kernels treat all elements alike, whatever their channel, so the layout can be flattened.
  // Layout and region must be flattened together.
  convertPixels<flatLayout(layout)>(dst, flatRegion(layout, region), conversionKernel<S, T>(), src);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The suffix only forms the name. Saturation follows from S and T.
#define CONVERT(types, S, T, layout, suffix, checks)                             \
  NuqStatus nuqiConvert_##types##_##layout##suffix(                              \
      const S* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) { \
    return convertSaturated<convert::Checks::checks, Layout::layout, S, T>(      \
        {src, srcStep}, {dst, dstStep}, roiSize);                                \
  }
#define LAYOUTS(types, S, T, checks)  \
  CONVERT(types, S, T, C1, R, checks) \
  CONVERT(types, S, T, C3, R, checks) \
  CONVERT(types, S, T, C4, R, checks) \
  CONVERT(types, S, T, AC4, R, checks)

// With WidthFirst, a null pointer and a width of 0 together report the width for C3 and C4, but
// the pointer for C1 and AC4.
LAYOUTS(8u16s, uint8_t, int16_t, WidthFirst)
LAYOUTS(8u32s, uint8_t, int32_t, WidthFirst)
LAYOUTS(8u32f, uint8_t, float, WidthFirst)
LAYOUTS(8s32s, int8_t, int32_t, All)
LAYOUTS(8s32f, int8_t, float, All)
LAYOUTS(16u8u, uint16_t, uint8_t, WidthFirst)
LAYOUTS(16u32s, uint16_t, int32_t, AnyStep)
LAYOUTS(16u32f, uint16_t, float, WidthFirst)
LAYOUTS(16s8u, int16_t, uint8_t, WidthFirst)
LAYOUTS(16s32s, int16_t, int32_t, AnyStep)
LAYOUTS(16s32f, int16_t, float, All)
LAYOUTS(32s8u, int32_t, uint8_t, All)
LAYOUTS(32s8s, int32_t, int8_t, All)

CONVERT(8s8u, int8_t, uint8_t, C1, Rs, AnyStep)
CONVERT(8s16u, int8_t, uint16_t, C1, Rs, AnyStep)
CONVERT(8s16s, int8_t, int16_t, C1, R, AnyStep)
CONVERT(8s32u, int8_t, uint32_t, C1, Rs, AnyStep)
CONVERT(8s64f, int8_t, double, C1, R, All)
CONVERT(16s16u, int16_t, uint16_t, C1, Rs, AnyStep)
CONVERT(16s32u, int16_t, uint32_t, C1, Rs, AnyStep)
CONVERT(32s32u, int32_t, uint32_t, C1, Rs, AnyStep)
CONVERT(32s32f, int32_t, float, C1, R, AnyStep)
CONVERT(32u32f, uint32_t, float, C1, R, AnyStep)

NUQI_ALIAS(nuqiConvert_8u16u_C1R, nuqiConvert_8u16s_C1R);
// Values from 0 to 255 have the same bits in int16_t and uint16_t, so the signed function serves
// both. Its argument checks apply here as well.
NUQI_ALIAS(nuqiConvert_8u16u_C3R, nuqiConvert_8u16s_C3R);
NUQI_ALIAS(nuqiConvert_8u16u_C4R, nuqiConvert_8u16s_C4R);
NUQI_ALIAS(nuqiConvert_8u16u_AC4R, nuqiConvert_8u16s_AC4R);
// Likewise, 0 to 65535 fit into int32_t without touching the sign bit.
NUQI_ALIAS(nuqiConvert_16u32u_C1R, nuqiConvert_16u32s_C1R);
