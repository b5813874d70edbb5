// Defines the entry points of operations on an image and one constant per channel, in all types and
// layouts.
//
// In addition to what core/scale_factor.h requires, an operation provides
//   neutral            the constant that changes nothing. It is used for the alpha channel by the
//                      in-place forms of 32f AC4, which process all four channels,
//   isZeroWithZero     whether a constant of 0 makes the result 0,
//   growsFromConstant  whether unsigned results are never less than the constant.
#pragma once

#include <limits>

#include "core/check.h"
#include "core/scale_factor.h"

namespace nuqi::image_and_constants {

// Both forms of each entry point end here. isInPlace comes from the entry point, not from
// comparing pointers, so a caller who passes the same image twice to the two-image form gets none
// of the in-place special cases. Floating-point callers leave out scaleFactor and so run with 0.
template <typename Operation, Layout layout, bool isInPlace, typename T>
NuqStatus combine(Image<const T> src, const T* value, Image<T> dst, const Region& region,
                  int32_t scaleFactor = 0) {
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(T);
  // This has to come first, since the checks below use the region's size.
  if (region.isMissing) return nuqErrNullPointer;
  // Such a region succeeds before the pointers are looked at, so null images or constants are no
  // error here. The check needs the size of a whole pixel, alpha included, because it works with
  // the region before it is flattened.
  if (isEmptyBeyond31Bits(region, pixelBytes, src.step, dst.step)) return nuqOk;
  if (NuqStatus status = firstError(notNull(src.pixels, value, dst.pixels), notEmpty(region))) {
    return status;
  }

  // Only floating-point AC4 images in place have their alpha channel processed. They are then
  // handled as C4, which lets the rows be treated as plain runs of elements. Alpha must then meet
  // a constant that leaves it as it is.
  constexpr bool alphaTakesPart = isInPlace && layout == Layout::AC4 && std::is_floating_point_v<T>;
  constexpr Layout processed = alphaTakesPart ? Layout::C4 : layout;
  constexpr Layout flat = flatLayout(processed);
  const Region flatRows = flatRegion(processed, region);
  // The shortcuts hold for integers only. With floats a constant of 0 doesn't settle the result:
  // in a multiplication, infinity or NaN times 0 is NaN, so the image has to be read.
  if constexpr (std::is_integral_v<T>) {
    constexpr int channels = processedChannels(layout);
    int zeros = 0, neutrals = 0;
    // Zeros and neutrals are counted separately because the shortcuts need all channels to agree.
    // Constants such as 0, 5, 5 give zeros = 1, which rules out both filling with 0 and filling
    // with the maximum.
    for (int i = 0; i < channels; ++i) {
      zeros += loadElement(value + i) == 0;
      neutrals += loadElement(value + i) == Operation::neutral;
    }
    // With neutral constants nothing may be written: the image can be read-only.
    if (isInPlace && neutrals == channels && scaleFactor == 0) return nuqOk;

    // If the constants alone determine the result, the image isn't read.
    constexpr int bits = 8 * sizeof(T);
    const bool areZero = Operation::isZeroWithZero && zeros == channels;
    // Every unscaled result is at least 1 here, and the scale multiplies it by 2^bits or more. For
    // 8 bits, a constant of 1 and a scale factor of -8 give at least 256, which saturates to 255.
    // A single constant of 0 would break this, as its channel could still produce 0.
    const bool areHighest =
        Operation::growsFromConstant && std::is_unsigned_v<T> && zeros == 0 && scaleFactor <= -bits;
    if (areZero || areHighest) {
      // At most one of the two conditions is true, as one needs all constants to be 0 and the
      // other none.
      const auto result = Register<T>::repeat(areZero ? 0 : std::numeric_limits<T>::max());
      mapPixels<flat>(dst, flatRows, [=] { return result; });
      return nuqOk;
    }
  }
  // The pattern is built for the original layout, not for the processed or flat one. That is how
  // alpha gets the neutral constant when AC4 is processed as C4, and how each channel keeps its
  // own constant in flattened rows.
  const auto constants = Pattern<T>::template of<layout>(value, Operation::neutral);
  mapScaled<Operation, flat>(dst, flatRows, scaleFactor, constants, src);
  return nuqOk;
}

}  // namespace nuqi::image_and_constants

// Defines the form with a separate destination and the in-place form for one integer type and
// layout. The constants go through addressOf because combine expects a pointer, whatever
// PerChannel is for the layout. In place, the same pointer and step serve as source and
// destination.
#define NUQI_CONSTANTS_SCALED(operation, code, T, layout, suffix, Step, Size)                    \
  NuqStatus nuqi##operation##C_##code##_##layout##RSfs##suffix(                                  \
      const T* src, Step srcStep, nuqi::PerChannel<T, nuqi::Layout::layout> value, T* dst,       \
      Step dstStep, Size roiSize, int32_t scaleFactor) {                                         \
    using namespace nuqi;                                                                        \
    return image_and_constants::combine<operation, Layout::layout, false, T>(                    \
        {src, srcStep}, addressOf(value), {dst, dstStep}, roiSize, scaleFactor);                 \
  }                                                                                              \
  NuqStatus nuqi##operation##C_##code##_##layout##IRSfs##suffix(                                 \
      nuqi::PerChannel<T, nuqi::Layout::layout> value, T* srcDst, Step srcDstStep, Size roiSize, \
      int32_t scaleFactor) {                                                                     \
    using namespace nuqi;                                                                        \
    return image_and_constants::combine<operation, Layout::layout, true, T>(                     \
        {srcDst, srcDstStep}, addressOf(value), {srcDst, srcDstStep}, roiSize, scaleFactor);     \
  }

// The float forms have neither a scale factor argument nor Sfs in their names. For AC4 the two
// forms differ in more than the destination: only the in-place one runs its alpha channel through
// the operation.
#define NUQI_CONSTANTS_FLOAT(operation, layout, suffix, Step, Size)                        \
  NuqStatus nuqi##operation##C_32f_##layout##R##suffix(                                    \
      const float* src, Step srcStep, nuqi::PerChannel<float, nuqi::Layout::layout> value, \
      float* dst, Step dstStep, Size roiSize) {                                            \
    using namespace nuqi;                                                                  \
    return image_and_constants::combine<operation, Layout::layout, false, float>(          \
        {src, srcStep}, addressOf(value), {dst, dstStep}, roiSize);                        \
  }                                                                                        \
  NuqStatus nuqi##operation##C_32f_##layout##IR##suffix(                                   \
      nuqi::PerChannel<float, nuqi::Layout::layout> value, float* srcDst, Step srcDstStep, \
      Size roiSize) {                                                                      \
    using namespace nuqi;                                                                  \
    return image_and_constants::combine<operation, Layout::layout, true, float>(           \
        {srcDst, srcDstStep}, addressOf(value), {srcDst, srcDstStep}, roiSize);            \
  }

#define NUQI_CONSTANTS_SIZE(operation, layout, suffix, Step, Size)            \
  NUQI_CONSTANTS_SCALED(operation, 8u, uint8_t, layout, suffix, Step, Size)   \
  NUQI_CONSTANTS_SCALED(operation, 16u, uint16_t, layout, suffix, Step, Size) \
  NUQI_CONSTANTS_SCALED(operation, 16s, int16_t, layout, suffix, Step, Size)  \
  NUQI_CONSTANTS_FLOAT(operation, layout, suffix, Step, Size)

// The empty suffix belongs to 32-bit steps and a size by value, _L to 64-bit steps and a size by
// pointer. Each layout thus gets 16 functions: four types, two forms and two kinds of size.
#define NUQI_CONSTANTS_LAYOUT(operation, layout)             \
  NUQI_CONSTANTS_SIZE(operation, layout, , int32_t, NuqSize) \
  NUQI_CONSTANTS_SIZE(operation, layout, _L, int64_t, const NuqSizeL*)

// Defines all forms of nuqi<operation>C.
#define NUQI_IMAGE_AND_CONSTANTS(operation) \
  NUQI_CONSTANTS_LAYOUT(operation, C1)      \
  NUQI_CONSTANTS_LAYOUT(operation, C3)      \
  NUQI_CONSTANTS_LAYOUT(operation, C4)      \
  NUQI_CONSTANTS_LAYOUT(operation, AC4)
