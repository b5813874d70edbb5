// Addition and subtraction of two images. The difference is always the second image minus the
// first; in place, the image that is overwritten is the second.
#include "arith/add.h"

#include <nuqi/add.h>

#include "core/check.h"

namespace nuqi {
namespace {

// C3 and C4 look at the width before the pointers, 16u also at the height.
template <Layout layout, typename T>
NuqStatus check(const Region& region, Image<const T> src1, Image<const T> src2, Image<T> dst) {
  // Worked out before the layout is known, but its rank among the errors is set by its place in
  // the argument lists below, so moving an argument there changes which status a caller sees when
  // several checks fail.
  const NuqStatus pointers = notNull(src1.pixels, src2.pixels, dst.pixels);
  if constexpr (layout == Layout::C1 || layout == Layout::AC4) {
    // One channel and AC4 report a null pointer even when the region is empty as well.
    return firstError(pointers, notEmpty(region));
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    // With 16u in C3 or C4, an empty width or height outranks a null pointer.
    return firstError(notEmpty(region), pointers);
  } else {
    // The width is tested by itself first, so the later notEmpty can add just the height. A null
    // src1 with width 0 reports the width; a null src1 with height 0 reports the pointer.
    return firstError(atLeastOne(region.width), pointers, notEmpty(region));
  }
}

// Frame shared by the scaled and the float calls: run captures its images and is called after the
// checks have passed, so it may use pixels and region without testing them again.
template <typename Operation, Layout layout, typename T, typename Run>
NuqStatus combine(Image<const T> src1, Image<const T> src2, Image<T> dst, const Region& region,
                  Run run) {
  // Bytes from one pixel to the next, for instance 3 * 2 = 6 for 16u in C3.
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(T);
  // A missing region has no size to look at, so this has to come before the tests that read one.
  if (region.isMissing) return nuqErrNullPointer;
  // Returns success before any pointer is tested, so such a call succeeds even with null images.
  if (isEmptyBeyond31Bits(region, pixelBytes, src1.step, src2.step, dst.step)) return nuqOk;
  if (NuqStatus status = check<layout>(region, src1, src2, dst)) return status;
  run();
  return nuqOk;
}

// The region has to be flattened together with the layout, since the loop reads its width in
// pixels of the layout it is given.
template <typename Operation, Layout layout, typename T>
NuqStatus combineScaled(Image<const T> src1, Image<const T> src2, Image<T> dst,
                        const Region& region, int32_t scaleFactor) {
  return combine<Operation, layout>(src1, src2, dst, region, [&] {
    // The order src1, src2 carries the sign: Sub::exact takes its first operand from its second,
    // so 10 in src1 and 30 in src2 give 20 before scaling.
    mapScaled<Operation, flatLayout(layout)>(dst, flatRegion(layout, region), scaleFactor, src1,
                                             src2);
  });
}

template <typename Operation, Layout layout>
void mapFloats(Image<const float> src1, Image<const float> src2, Image<float> dst,
               const Region& region) {
  // Uses exact and not plain, because Add::plain hands floats to addInOrder with the second
  // operand in front, an order chosen for constants and pixels.
  const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA { return Operation::exact(a, b); };
  mapPixels<layout>(dst, region, kernel, src1, src2);
}

template <typename Operation, Layout layout>
NuqStatus combineFloats(Image<const float> src1, Image<const float> src2, Image<float> dst,
                        const Region& region) {
  return combine<Operation, layout>(src1, src2, dst, region, [&] {
    mapFloats<Operation, flatLayout(layout)>(src1, src2, dst, flatRegion(layout, region));
  });
}

// In place, the alpha elements take part with 0 as the other operand: -0 + 0 is +0.
template <typename Operation, Layout layout>
NuqStatus combineFloatsInPlace(Image<const float> src, Image<float> srcDst, const Region& region) {
  // The same memory is second operand and destination, which makes an in-place difference srcDst
  // minus src.
  const Image<const float> second{srcDst.pixels, srcDst.step};
  if constexpr (layout != Layout::AC4) {
    return combineFloats<Operation, layout>(src, second, srcDst, region);
  } else {
    return combine<Operation, layout>(src, second, srcDst, region, [&] {
      // Lanes in memory order, two pixels to a register: colours keep their bits, lanes 3 and 7
      // become +0.
      const __m256i colours = _mm256_setr_epi32(-1, -1, -1, 0, -1, -1, -1, 0);
      const auto kernel = [=](auto a, auto b) NUQI_INLINE_LAMBDA {
        // Just the operand from src is masked, so an alpha of 7.5 in srcDst stays 7.5 in both
        // operations.
        return Operation::exact(a & Register<float>{colours}, b);
      };
      // Runs as C4, so alpha is computed and written like a colour. The region stays in whole
      // pixels, since the mask fits only while a register begins at a pixel's first channel.
      mapPixels<Layout::C4>(srcDst, region, kernel, src, second);
    });
  }
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Defines a call with a separate destination and one in place. The latter passes srcDst both as
// second source and as destination, so no scaled code of its own is needed.
#define SCALED_FORM(operation, code, T, layout, suffix, Step, Size)                                \
  NuqStatus nuqi##operation##_##code##_##layout##RSfs##suffix(                                     \
      const T* src1, Step src1Step, const T* src2, Step src2Step, T* dst, Step dstStep,            \
      Size roiSize, int32_t scaleFactor) {                                                         \
    return combineScaled<operation, Layout::layout, T>({src1, src1Step}, {src2, src2Step},         \
                                                       {dst, dstStep}, roiSize, scaleFactor);      \
  }                                                                                                \
  NuqStatus nuqi##operation##_##code##_##layout##IRSfs##suffix(                                    \
      const T* src, Step srcStep, T* srcDst, Step srcDstStep, Size roiSize, int32_t scaleFactor) { \
    return combineScaled<operation, Layout::layout, T>(                                            \
        {src, srcStep}, {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize, scaleFactor);         \
  }

// Here the in-place call goes through combineFloatsInPlace, because AC4 needs its own treatment of
// alpha there.
#define FLOAT_FORM(operation, layout, suffix, Step, Size)                                        \
  NuqStatus nuqi##operation##_32f_##layout##R##suffix(const float* src1, Step src1Step,          \
                                                      const float* src2, Step src2Step,          \
                                                      float* dst, Step dstStep, Size roiSize) {  \
    return combineFloats<operation, Layout::layout>({src1, src1Step}, {src2, src2Step},          \
                                                    {dst, dstStep}, roiSize);                    \
  }                                                                                              \
  NuqStatus nuqi##operation##_32f_##layout##IR##suffix(                                          \
      const float* src, Step srcStep, float* srcDst, Step srcDstStep, Size roiSize) {            \
    return combineFloatsInPlace<operation, Layout::layout>({src, srcStep}, {srcDst, srcDstStep}, \
                                                           roiSize);                             \
  }

#define FORMS(operation, layout, suffix, Step, Size)                \
  SCALED_FORM(operation, 8u, uint8_t, layout, suffix, Step, Size)   \
  SCALED_FORM(operation, 16u, uint16_t, layout, suffix, Step, Size) \
  SCALED_FORM(operation, 16s, int16_t, layout, suffix, Step, Size)  \
  FLOAT_FORM(operation, layout, suffix, Step, Size)

// The first line leaves the suffix empty. The _L calls take 64-bit steps and the size by pointer,
// which is where a missing region can come from.
#define SIZES(operation, layout)               \
  FORMS(operation, layout, , int32_t, NuqSize) \
  FORMS(operation, layout, _L, int64_t, const NuqSizeL*)

#define OPERATION(operation) \
  SIZES(operation, C1)       \
  SIZES(operation, C3)       \
  SIZES(operation, C4)       \
  SIZES(operation, AC4)

// The word is both pasted into the function names and used as the type from arith/add.h, so
// renaming Add or Sub there would rename the public calls.
OPERATION(Add)
OPERATION(Sub)
