// The element-wise minimum or maximum of two images.
#include <nuqi/min_max_every.h>

#include "core/check.h"
#include "core/rows.h"
#include "stats/extremes.h"

namespace nuqi {
namespace {

// The second element if it is better, else the first one: also if both are equal or one is a NaN.
template <Extreme extreme>
constexpr auto preferFirst = [](auto first, auto second) NUQI_INLINE_LAMBDA {
  return better<extreme>(first, second);
};

template <Extreme extreme, Layout layout, typename T>
NuqStatus chooseInPlace(const T* src, int32_t srcStep, T* srcDst, int32_t srcDstStep,
                        NuqSize size) {
  if (NuqStatus status =
          firstError(notNull(src, srcDst), notEmpty(size), positiveSteps(srcStep, srcDstStep))) {
    return status;
  }
  const Image<T> dst = {srcDst, srcDstStep};
  mapPixels<flatLayout(layout)>(
      dst, flatRegion(layout, size), preferFirst<extreme>, dst, Image<const T>{src, srcStep});
  return nuqOk;
}

template <Extreme extreme, typename T>
NuqStatus choose(const Image<const T>& src1, const Image<const T>& src2, const Image<T>& dst,
                 Region region) {
  if (NuqStatus status = firstError(notNull(src1.pixels, src2.pixels, dst.pixels), notEmpty(region),
                                    positiveSteps(src1.step, src2.step, dst.step))) {
    return status;
  }
  // Rows without gaps are joined, except in very wide or high images. This decides which elements
  // are the rest of a row, so the limit must not change.
  const int64_t rowBytes = region.width * static_cast<int64_t>(sizeof(T));
  if (src1.step == rowBytes && src2.step == rowBytes && dst.step == rowBytes &&
      (region.width | region.height) <= 32768) {
    region = {region.width * region.height, 1};
  }
  // Where two floats are equal or one is a NaN, whole registers keep the element of the second
  // image, but the rest of a row keeps that of the first one.
  const int64_t rest = std::is_integral_v<T> ? 0 : region.width % Register<T>::count;
  const int64_t whole = region.width - rest;
  mapElements(dst, whole, region.height, preferFirst<extreme>, src2, src1);
  mapElements(Image<T>{dst.pixels + whole, dst.step}, rest, region.height, preferFirst<extreme>,
              Image<const T>{src1.pixels + whole, src1.step},
              Image<const T>{src2.pixels + whole, src2.step});
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define IN_PLACE(name, extreme, code, T, layout)                                       \
  NuqStatus nuqi##name##Every_##code##_##layout##IR(                                   \
      const T* src, int32_t srcStep, T* srcDst, int32_t srcDstStep, NuqSize roiSize) { \
    return chooseInPlace<Extreme::extreme, Layout::layout>(                            \
        src, srcStep, srcDst, srcDstStep, roiSize);                                    \
  }
#define LAYOUTS(name, extreme, code, T) \
  IN_PLACE(name, extreme, code, T, C1)  \
  IN_PLACE(name, extreme, code, T, C3)  \
  IN_PLACE(name, extreme, code, T, C4)  \
  IN_PLACE(name, extreme, code, T, AC4)
#define THREE_IMAGES(name, extreme, code, T)                                                     \
  NuqStatus nuqi##name##Every_##code##_C1R(                                                      \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, T* dst, int32_t dstStep, \
      NuqSize roiSize) {                                                                         \
    return choose<Extreme::extreme, T>(                                                          \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize);                            \
  }
#define TYPES(name, extreme)                 \
  LAYOUTS(name, extreme, 8u, uint8_t)        \
  LAYOUTS(name, extreme, 16u, uint16_t)      \
  LAYOUTS(name, extreme, 16s, int16_t)       \
  LAYOUTS(name, extreme, 32f, float)         \
  THREE_IMAGES(name, extreme, 8u, uint8_t)   \
  THREE_IMAGES(name, extreme, 16u, uint16_t) \
  THREE_IMAGES(name, extreme, 32f, float)

TYPES(Min, Smallest)
TYPES(Max, Largest)
