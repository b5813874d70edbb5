// Defines the entry points of operations that combine two images element by element, in all types
// and layouts. In place, the second operand is the image that is overwritten.
//
// In addition to what core/scale_factor.h requires, an operation provides
//   neutral               the value that replaces src's alpha in the in-place forms of 32f AC4,
//                         which process all four channels,
//   checksHeightFirst<T>  whether C3 and C4 check the height before the pointers, like the width.
#pragma once

#include "core/check.h"
#include "core/scale_factor.h"

namespace nuqi::two_images {

// C3 and C4 check the width before the pointers.
template <typename Operation, Layout layout, typename T>
NuqStatus check(const Region& region, Image<const T> src1, Image<const T> src2, Image<T> dst) {
  // The order in which errors are listed below decides which one is reported when several
  // arguments are invalid.
  const NuqStatus pointers = notNull(src1.pixels, src2.pixels, dst.pixels);
  if constexpr (layout == Layout::C1 || layout == Layout::AC4) {
    return firstError(pointers, notEmpty(region));
  } else if constexpr (Operation::template checksHeightFirst<T>) {
    // A size with either dimension invalid outranks a null pointer here.
    return firstError(notEmpty(region), pointers);
  } else {
    // Only the width outranks the pointers. With a null src1, a region of 0 x 5 reports the size,
    // but one of 5 x 0 reports the pointer. The last check then catches the height.
    return firstError(atLeastOne(region.width), pointers, notEmpty(region));
  }
}

// Runs the checks, then one of two kernels. The order of the early returns determines the status
// that callers see. isInPlace matters only for AC4 floats, and there it implies that src2 and dst
// are the same image.
template <typename Operation, Layout layout, bool isInPlace, typename T>
NuqStatus combine(Image<const T> src1, Image<const T> src2, Image<T> dst, const Region& region,
                  int32_t scaleFactor = 0) {
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(T);
  // The _L forms take the size by pointer, so there may be none. This has to come before anything
  // that reads the width or height.
  if (region.isMissing) return nuqErrNullPointer;
  // This precedes the check of the image pointers, so in this case the result is nuqOk even if one
  // of them is null, and dst isn't written.
  if (isEmptyBeyond31Bits(region, pixelBytes, src1.step, src2.step, dst.step)) return nuqOk;
  if (NuqStatus status = check<Operation, layout>(region, src1, src2, dst)) return status;

  // Alpha is computed and written like the other channels, but comes out as it was: for Mul, an
  // alpha of 0.25 in srcDst becomes 1 * 0.25. Out of place this would copy src2's alpha to dst,
  // hence the condition on isInPlace.
  if constexpr (isInPlace && layout == Layout::AC4 && std::is_same_v<T, float>) {
    const auto neutral = Register<float>::repeat(Operation::neutral);
    // A register holds two pixels of four floats, lowest lane first, so lanes 3 and 7 are alpha.
    // This requires registers to start at whole pixels.
    const __m256i isAlpha = _mm256_setr_epi32(0, 0, 0, -1, 0, 0, 0, -1);
    const auto kernel = [=](auto a, auto b) NUQI_INLINE_LAMBDA {
      // The neutral value replaces the first operand, never b, which holds the alpha to keep.
      return Operation::plain(select(a, neutral, isAlpha), b);
    };
    // The region stays unflattened here, because C4 counts its width in pixels.
    mapPixels<Layout::C4>(dst, region, kernel, src1, src2);
  } else {
    // Floats arrive here with the default scale factor of 0, as their entry points don't take one.
    mapScaled<Operation, flatLayout(layout)>(
        dst, flatRegion(layout, region), scaleFactor, src1, src2);
  }
  return nuqOk;
}

}  // namespace nuqi::two_images

// Type T is passed explicitly because it can't be deduced from the braced images. Names are fully
// qualified, so the macro can be used outside the namespace.
#define NUQI_TWO_IMAGES_SCALED(operation, code, T, layout, suffix, Step, Size)                     \
  NuqStatus nuqi##operation##_##code##_##layout##RSfs##suffix(                                     \
      const T* src1, Step src1Step, const T* src2, Step src2Step, T* dst, Step dstStep,            \
      Size roiSize, int32_t scaleFactor) {                                                         \
    return nuqi::two_images::combine<nuqi::operation, nuqi::Layout::layout, false, T>(             \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize, scaleFactor);                 \
  }                                                                                                \
  NuqStatus nuqi##operation##_##code##_##layout##IRSfs##suffix(                                    \
      const T* src, Step srcStep, T* srcDst, Step srcDstStep, Size roiSize, int32_t scaleFactor) { \
    return nuqi::two_images::combine<nuqi::operation, nuqi::Layout::layout, true, T>(              \
        {src, srcStep}, {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize, scaleFactor);         \
  }

// In place, src is the first operand and srcDst the second, which matters for operations that
// depend on the order.
#define NUQI_TWO_IMAGES_FLOAT(operation, layout, suffix, Step, Size)                       \
  NuqStatus nuqi##operation##_32f_##layout##R##suffix(                                     \
      const float* src1, Step src1Step, const float* src2, Step src2Step, float* dst,      \
      Step dstStep, Size roiSize) {                                                        \
    return nuqi::two_images::combine<nuqi::operation, nuqi::Layout::layout, false, float>( \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize);                      \
  }                                                                                        \
  NuqStatus nuqi##operation##_32f_##layout##IR##suffix(                                    \
      const float* src, Step srcStep, float* srcDst, Step srcDstStep, Size roiSize) {      \
    return nuqi::two_images::combine<nuqi::operation, nuqi::Layout::layout, true, float>(  \
        {src, srcStep}, {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize);              \
  }

#define NUQI_TWO_IMAGES_SIZE(operation, layout, suffix, Step, Size)            \
  NUQI_TWO_IMAGES_SCALED(operation, 8u, uint8_t, layout, suffix, Step, Size)   \
  NUQI_TWO_IMAGES_SCALED(operation, 16u, uint16_t, layout, suffix, Step, Size) \
  NUQI_TWO_IMAGES_SCALED(operation, 16s, int16_t, layout, suffix, Step, Size)  \
  NUQI_TWO_IMAGES_FLOAT(operation, layout, suffix, Step, Size)

// The empty argument is the suffix of the forms with 32-bit steps and a size by value.
#define NUQI_TWO_IMAGES_LAYOUT(operation, layout)             \
  NUQI_TWO_IMAGES_SIZE(operation, layout, , int32_t, NuqSize) \
  NUQI_TWO_IMAGES_SIZE(operation, layout, _L, int64_t, const NuqSizeL*)

// Defines all forms of nuqi<operation>.
#define NUQI_TWO_IMAGES(operation)      \
  NUQI_TWO_IMAGES_LAYOUT(operation, C1) \
  NUQI_TWO_IMAGES_LAYOUT(operation, C3) \
  NUQI_TWO_IMAGES_LAYOUT(operation, C4) \
  NUQI_TWO_IMAGES_LAYOUT(operation, AC4)
