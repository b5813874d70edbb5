// Conversions without a rounding mode or a scale factor: integers to integers, saturated, and
// integers to floats.
#include <nuqi/convert.h>

#include <limits>

#include "core/convert_loop.h"
#include "data/convert_checks.h"
#include "frame/alias.h"

namespace nuqi {
namespace {

// Lanes of the wider type; where it is the destination's, they are signed as the source may be.
template <typename S, typename T>
auto saturating() {
  // Every integer source used here lies within the range of its float destination, so there is
  // nothing to limit.
  if constexpr (std::is_floating_point_v<T>) {
    return [](Register<T> a) NUQI_INLINE_LAMBDA { return a; };
  } else if constexpr (sizeof(S) <= sizeof(T)) {
    using W = std::make_signed_t<T>;
    return [](Register<W> a) NUQI_INLINE_LAMBDA {
      // From int8_t to uint16_t the lanes are signed 16-bit ones, in which -5 is raised to 0;
      // stored unchanged it would read as 65531. The other pairs that come here fit their
      // destination as they are.
      constexpr bool dropsNegatives = std::is_signed_v<S> && std::is_unsigned_v<T>;
      return dropsNegatives ? maximum(a, Register<W>::zero()) : a;
    };
  } else {
    // An unsigned source has to be cut to the largest T first: 40000 in a 16-bit lane would count
    // as -25536 when narrowed to uint8_t and end as 0, while the minimum makes it 255.
    return [](Register<S> a) NUQI_INLINE_LAMBDA {
      // Narrowing saturates signed lanes.
      return std::is_signed_v<S> ? a
                                 : minimum(a, Register<S>::repeat(std::numeric_limits<T>::max()));
    };
  }
}

template <convert::Checks checks, Layout layout, typename S, typename T>
NuqStatus convertSaturated(Image<const S> src, Image<T> dst, const Region& region) {
  // The checks need the real layout, because their order differs for C3 and C4. The kernel treats
  // all channels alike, so the loop can work on the flattened layout and region.
  if (NuqStatus status = convert::check<checks, layout>(src, dst, region)) return status;
  convertPixels<flatLayout(layout)>(dst, flatRegion(layout, region), saturating<S, T>(), src);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;
using enum convert::Checks;

#define CONVERT(types, S, T, layout, suffix, checks)                                      \
  NuqStatus nuqiConvert_##types##_##layout##suffix(const S* src, int32_t srcStep, T* dst, \
                                                   int32_t dstStep, NuqSize roiSize) {    \
    return convertSaturated<checks, Layout::layout, S, T>({src, srcStep}, {dst, dstStep}, \
                                                          roiSize);                       \
  }
#define LAYOUTS(types, S, T, checks)  \
  CONVERT(types, S, T, C1, R, checks) \
  CONVERT(types, S, T, C3, R, checks) \
  CONVERT(types, S, T, C4, R, checks) \
  CONVERT(types, S, T, AC4, R, checks)

// With widthFirst, a width of 0 together with a null pointer is reported as a bad width by C3R and
// C4R, but as a null pointer by C1R and AC4R.
LAYOUTS(8u16s, uint8_t, int16_t, widthFirst)
LAYOUTS(8u32s, uint8_t, int32_t, widthFirst)
LAYOUTS(8u32f, uint8_t, float, widthFirst)
LAYOUTS(8s32s, int8_t, int32_t, all)
LAYOUTS(8s32f, int8_t, float, all)
LAYOUTS(16u8u, uint16_t, uint8_t, widthFirst)
LAYOUTS(16u32s, uint16_t, int32_t, anyStep)
LAYOUTS(16u32f, uint16_t, float, widthFirst)
LAYOUTS(16s8u, int16_t, uint8_t, widthFirst)
LAYOUTS(16s32s, int16_t, int32_t, anyStep)
LAYOUTS(16s32f, int16_t, float, all)
LAYOUTS(32s8u, int32_t, uint8_t, all)
LAYOUTS(32s8s, int32_t, int8_t, all)

CONVERT(8s8u, int8_t, uint8_t, C1, Rs, anyStep)
CONVERT(8s16u, int8_t, uint16_t, C1, Rs, anyStep)
CONVERT(8s16s, int8_t, int16_t, C1, R, anyStep)
CONVERT(8s32u, int8_t, uint32_t, C1, Rs, anyStep)
CONVERT(8s64f, int8_t, double, C1, R, all)
CONVERT(16s16u, int16_t, uint16_t, C1, Rs, anyStep)
CONVERT(16s32u, int16_t, uint32_t, C1, Rs, anyStep)
CONVERT(32s32u, int32_t, uint32_t, C1, Rs, anyStep)
CONVERT(32s32f, int32_t, float, C1, R, anyStep)

NUQI_ALIAS(nuqiConvert_8u16u_C1R, nuqiConvert_8u16s_C1R);
// Values from 0 to 255 have the same bits in int16_t and uint16_t, so one function serves both.
NUQI_ALIAS(nuqiConvert_8u16u_C3R, nuqiConvert_8u16s_C3R);
NUQI_ALIAS(nuqiConvert_8u16u_C4R, nuqiConvert_8u16s_C4R);
NUQI_ALIAS(nuqiConvert_8u16u_AC4R, nuqiConvert_8u16s_AC4R);
// The largest source value, 65535, stays clear of the sign bit of 32 bits as well.
NUQI_ALIAS(nuqiConvert_16u32u_C1R, nuqiConvert_16u32s_C1R);
