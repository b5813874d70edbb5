// Multiplication of colours by alpha, either that of their pixel or a constant.
#include <nuqi/alpha.h>

#include <limits>

#include "alpha/alpha.h"
#include "data/copy.h"

namespace nuqi {
namespace {

using namespace alpha;

// Both kinds of alpha end up in this multiplication. The type of alphas stays open because callers
// differ: a constant arrives as 16-bit elements even when T is uint8_t.
template <typename T>
NUQI_INLINE Register<T> weighted(Register<T> a, auto alphas) {
  return inLanes<T>(Weighted<T>::one, a, alphas);
}

// Takes the place of a pixel's alpha before weighting. The largest value counts as 1, so the
// weighted element becomes alpha itself: for uint8_t, 255 * 128 / 255 = 128.
template <typename T>
NUQI_INLINE Register<T> opaque() {
  return Register<T>::repeat(std::numeric_limits<T>::max());
}

// A null pointer takes precedence over an empty region when both apply.
template <typename T>
NuqStatus check(const T* src, T* dst, const Region& region) {
  return firstError(notNull(src, dst), notEmpty(region));
}
// The arrays of pointers come first, then the planes they list, and the size last.
template <typename T>
NuqStatus check(const T* const* src, T* const* dst, const Region& region) {
  return firstError(notNull(src, dst), planesNotNull(src), planesNotNull(dst), notEmpty(region));
}

// The fourth element of a pixel is its alpha and must come out unchanged while the other three are
// scaled. An 8-bit pixel (200, 100, 50, 128) becomes (100, 50, 25, 128), since 200 * 128 / 255 is
// about 100.4.
template <typename T>
NuqStatus premultiplyPixels(const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize size) {
  if (NuqStatus status = check(src, dst, size)) return status;
  const auto kernel = [](Register<T> a) NUQI_INLINE_LAMBDA {
    // alphaOf reads the untouched a, not the copy whose alpha has been replaced. Taking alphas
    // from that copy would multiply by 1 and leave the colours as they were.
    return weighted(withAlpha(a, opaque<T>()), alphaOf(a));
  };
  // The layout is C4 although the public functions are named AC4: the kernel yields a valid fourth
  // element, so all four can be written.
  mapPixels<Layout::C4>(Image<T>{dst, dstStep}, size, kernel, Image<const T>{src, srcStep});
  return nuqOk;
}

// Processes the planes of colours. Copying alpha, where necessary, is up to the caller.
template <typename T>
NuqStatus premultiplyPlanes(const T* const* src, int32_t srcStep, T* const* dst, int32_t dstStep,
                            NuqSize size) {
  if (NuqStatus status = check(src, dst, size)) return status;
  const auto kernel = [](auto a, auto alphas) NUQI_INLINE_LAMBDA { return weighted(a, alphas); };
  // Plane 3 is left out on purpose. In place, src[3] is also an output plane, and scaling it here
  // would spoil the alpha of any colours still to come.
  for (int i = 0; i < 3; ++i) {
    mapPixels<Layout::C1>(Image<T>{dst[i], dstStep}, size, kernel, Image<const T>{src[i], srcStep},
                          Image<const T>{src[3], srcStep});
  }
  return nuqOk;
}

// One constant applies to the whole image, so only AC4 treats the fourth element differently. With
// an 8-bit alpha of 128, the pixel (200, 100, 50, 200) becomes (100, 50, 25, 100) in C4, but (100,
// 50, 25, 128) in AC4.
template <Layout layout, typename T>
NuqStatus multiplyByAlpha(const T* src, int32_t srcStep, T value, T* dst, int32_t dstStep,
                          NuqSize size) {
  if (NuqStatus status = check(src, dst, size)) return status;
  // The elements have 16 bits for both pixel types; an 8-bit 200 is widened and fills each of them
  // as 200.
  const auto alphas = Register<uint16_t>::repeat(value);
  const auto kernel = [=](Register<T> a) NUQI_INLINE_LAMBDA {
    // In AC4 images, the constant itself becomes the fourth element.
    return weighted(layout == Layout::AC4 ? withAlpha(a, opaque<T>()) : a, alphas);
  };
  // Rows are counted in elements, not pixels. The cast comes before the multiplication because a
  // width of 1,000,000,000 with 4 channels gives 4,000,000,000, too much for 32 bits.
  mapElements(Image<T>{dst, dstStep}, int64_t{size.width} * elementsOf(layout), size.height, kernel,
              Image<const T>{src, srcStep});
  return nuqOk;
}

// Matches the AC4 result for planes: colours are scaled and the alpha plane is filled with the
// constant. The pixels of src[3] are not read.
template <typename T>
NuqStatus multiplyPlanes(const T* const* src, int32_t srcStep, T value, T* const* dst,
                         int32_t dstStep, NuqSize size) {
  if (NuqStatus status = check(src, dst, size)) return status;
  for (int i = 0; i < 3; ++i) {
    // The status can be dropped, as these pointers and this size have already passed the check
    // above.
    multiplyByAlpha<Layout::C1>(src[i], srcStep, value, dst[i], dstStep, size);
  }
  mapElements(Image<T>{dst[3], dstStep}, size.width, size.height,
              [=] { return Register<T>::repeat(value); });
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define CONSTANT(type, T, layout)                                                         \
  NuqStatus nuqiAlphaPremulC_##type##_##layout##R(                                        \
      const T* src, int32_t srcStep, T alpha, T* dst, int32_t dstStep, NuqSize roiSize) { \
    return multiplyByAlpha<Layout::layout>(src, srcStep, alpha, dst, dstStep, roiSize);   \
  }                                                                                       \
  NuqStatus nuqiAlphaPremulC_##type##_##layout##IR(                                       \
      T alpha, T* srcDst, int32_t srcDstStep, NuqSize roiSize) {                          \
    return multiplyByAlpha<Layout::layout, T>(                                            \
        srcDst, srcDstStep, alpha, srcDst, srcDstStep, roiSize);                          \
  }
// Only AP4R has to copy alpha, and does so after success, so a failed check leaves that plane
// untouched. In place, alpha is already where it belongs, and multiplyPlanes writes the constant
// itself.
#define PREMULTIPLY(type, T)                                                                       \
  NuqStatus nuqiAlphaPremul_##type##_AC4R(                                                         \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize) {                   \
    return premultiplyPixels(src, srcStep, dst, dstStep, roiSize);                                 \
  }                                                                                                \
  NuqStatus nuqiAlphaPremul_##type##_AC4IR(T* srcDst, int32_t srcDstStep, NuqSize roiSize) {       \
    return premultiplyPixels<T>(srcDst, srcDstStep, srcDst, srcDstStep, roiSize);                  \
  }                                                                                                \
  NuqStatus nuqiAlphaPremul_##type##_AP4R(                                                         \
      const T* const src[4], int32_t srcStep, T* const dst[4], int32_t dstStep, NuqSize roiSize) { \
    const NuqStatus status = premultiplyPlanes(src, srcStep, dst, dstStep, roiSize);               \
    if (status != nuqOk) return status;                                                            \
    copyRegion<T>({src[3], srcStep}, {dst[3], dstStep}, roiSize.width, roiSize.height);            \
    return nuqOk;                                                                                  \
  }                                                                                                \
  NuqStatus nuqiAlphaPremul_##type##_AP4IR(                                                        \
      T* const srcDst[4], int32_t srcDstStep, NuqSize roiSize) {                                   \
    return premultiplyPlanes<T>(srcDst, srcDstStep, srcDst, srcDstStep, roiSize);                  \
  }                                                                                                \
  NuqStatus nuqiAlphaPremulC_##type##_AP4R(const T* const src[4], int32_t srcStep, T alpha,        \
                                           T* const dst[4], int32_t dstStep, NuqSize roiSize) {    \
    return multiplyPlanes(src, srcStep, alpha, dst, dstStep, roiSize);                             \
  }                                                                                                \
  NuqStatus nuqiAlphaPremulC_##type##_AP4IR(                                                       \
      T alpha, T* const srcDst[4], int32_t srcDstStep, NuqSize roiSize) {                          \
    return multiplyPlanes<T>(srcDst, srcDstStep, alpha, srcDst, srcDstStep, roiSize);              \
  }                                                                                                \
  CONSTANT(type, T, C1)                                                                            \
  CONSTANT(type, T, C3)                                                                            \
  CONSTANT(type, T, C4)                                                                            \
  CONSTANT(type, T, AC4)

// Each line defines 14 functions: 4 that use the alpha of pixels and 10 that take a constant.
PREMULTIPLY(8u, uint8_t)
PREMULTIPLY(16u, uint16_t)
