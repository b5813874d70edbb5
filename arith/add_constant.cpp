// Addition and subtraction of constants, one for each channel: pixel plus, or minus, constant.
#include <nuqi/add_constant.h>

#include <limits>

#include "arith/add.h"
#include "core/check.h"

namespace nuqi {
namespace {

// Frame for scaled and float calls with constants. Unlike run in arith/add.cpp, this one receives
// an argument: the constants as a pattern that lines up with the pixels.
template <Layout layout, typename T, typename Run>
NuqStatus checked(const Region& region, Image<const T> src, const T* value, Image<T> dst, Run run) {
  constexpr int64_t pixelBytes = elementsOf(layout) * sizeof(T);
  if (region.isMissing) return nuqErrNullPointer;
  // Comes before the null checks, so a call that ends here succeeds whatever its pointers are.
  if (isEmptyBeyond31Bits(region, pixelBytes, src.step, dst.step)) return nuqOk;
  // Pointers come before the size in every layout here. With one channel, value is the address of
  // a parameter and can't be null.
  if (NuqStatus status = firstError(notNull(src.pixels, value, dst.pixels), notEmpty(region))) {
    return status;
  }
  // The pattern is built from value, so it has to wait until value is known not to be null.
  run(Pattern<T>::template of<layout>(value));
  return nuqOk;
}

template <typename Operation, Layout layout, typename T>
NuqStatus combineScaled(Image<const T> src, const T* value, Image<T> dst, const Region& region,
                        int32_t scaleFactor) {
  return checked<layout>(region, src, value, dst, [&](const Pattern<T>& constants) {
    constexpr Layout flat = flatLayout(layout);
    const Region flatRows = flatRegion(layout, region);
    constexpr int channels = processedChannels(layout);
    int zeros = 0;
    // Counts the channels whose constant is 0: {0, 5, 0} gives 2. Of AC4, just the three colours
    // are looked at.
    for (int i = 0; i < channels; ++i) zeros += loadElement(value + i) == 0;

    // Adding nothing in place touches nothing: the image may be read-only.
    const bool isInPlace = src.pixels == dst.pixels && src.step == dst.step;
    // The scale factor has to be 0 too: with a factor of 1, adding 0 would still turn 8 into 4.
    if (isInPlace && zeros == channels && scaleFactor == 0) return;

    // Unsigned sums that can't be 0 all reach the end of the range here: the source isn't read.
    constexpr bool isPositive = std::is_same_v<Operation, Add> && std::is_unsigned_v<T>;
    // For 8 bits the smallest sum is 0 + 1, and 1 * 2^8 = 256 is already above 255, while a factor
    // of -7 would give just 128. One constant of 0 rules this out, since 0 + 0 stays 0. The cast
    // keeps the comparison signed: -8 * sizeof(T) would be a huge unsigned number.
    if (isPositive && zeros == 0 && scaleFactor <= -8 * static_cast<int>(sizeof(T))) {
      const auto highest = Register<T>::repeat(std::numeric_limits<T>::max());
      mapPixels<flat>(dst, flatRows, [=] { return highest; });
    } else {
      // Constants go first, so Sub gives pixel minus constant: 30 with a constant of 10 gives 20.
      mapScaled<Operation, flat>(dst, flatRows, scaleFactor, constants, src);
    }
  });
}

template <typename Operation, Layout layout>
void mapFloats(Image<const float> src, const Pattern<float>& constants, Image<float> dst,
               const Region& region) {
  // Here plain is wanted: its Add puts the pixel in front of the constant in addInOrder, which
  // decides whose NaN stays.
  const auto kernel = [](auto constant, auto pixel)
                          NUQI_INLINE_LAMBDA { return Operation::plain(constant, pixel); };
  mapPixels<layout>(dst, region, kernel, constants, src);
}

// In place, the alpha elements take part with a constant of 0: -0 + 0 is +0.
template <typename Operation, Layout layout, bool isInPlace>
NuqStatus combineFloats(Image<const float> src, const float* value, Image<float> dst,
                        const Region& region) {
  return checked<layout>(region, src, value, dst, [&](const Pattern<float>& constants) {
    // The pattern was still made for AC4, so the caller's array needs just three constants
    // although four channels are processed. Layout and region must both be derived from asFlat to
    // agree.
    constexpr Layout asFlat = isInPlace && layout == Layout::AC4 ? Layout::C4 : layout;
    mapFloats<Operation, flatLayout(asFlat)>(src, constants, dst, flatRegion(asFlat, region));
  });
}

// One channel's constant comes by value.
template <typename T>
const T* addressOf(const T& value) {
  // The reference matters: it binds to the parameter of the public call, which lives until that
  // call returns. Taken by value, this would return the address of a dead copy.
  return &value;
}
// Both overloads accept a pointer; this one is more specialised and wins, so arrays pass through
// unchanged.
template <typename T>
const T* addressOf(const T* const& values) {
  return values;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// In place, the same image is given as source and destination, which combineScaled notices by
// comparing addresses and steps at run time.
#define SCALED_FORM(operation, code, T, Value, layout, suffix, Step, Size)                    \
  NuqStatus nuqi##operation##C_##code##_##layout##RSfs##suffix(                               \
      const T* src, Step srcStep, Value value, T* dst, Step dstStep, Size roiSize,            \
      int32_t scaleFactor) {                                                                  \
    return combineScaled<operation, Layout::layout, T>({src, srcStep}, addressOf(value),      \
                                                       {dst, dstStep}, roiSize, scaleFactor); \
  }                                                                                           \
  NuqStatus nuqi##operation##C_##code##_##layout##IRSfs##suffix(                              \
      Value value, T* srcDst, Step srcDstStep, Size roiSize, int32_t scaleFactor) {           \
    return combineScaled<operation, Layout::layout, T>(                                       \
        {srcDst, srcDstStep}, addressOf(value), {srcDst, srcDstStep}, roiSize, scaleFactor);  \
  }

// For floats, being in place is fixed by the call's name through the template argument. A call of
// the R form with equal pointers still counts as not in place.
#define FLOAT_FORM(operation, Value, layout, suffix, Step, Size)                                  \
  NuqStatus nuqi##operation##C_32f_##layout##R##suffix(                                           \
      const float* src, Step srcStep, Value value, float* dst, Step dstStep, Size roiSize) {      \
    return combineFloats<operation, Layout::layout, false>({src, srcStep}, addressOf(value),      \
                                                           {dst, dstStep}, roiSize);              \
  }                                                                                               \
  NuqStatus nuqi##operation##C_32f_##layout##IR##suffix(Value value, float* srcDst,               \
                                                        Step srcDstStep, Size roiSize) {          \
    return combineFloats<operation, Layout::layout, true>({srcDst, srcDstStep}, addressOf(value), \
                                                          {srcDst, srcDstStep}, roiSize);         \
  }

// Passed on by name and applied to each element type in FORMS: constant(uint8_t) becomes uint8_t
// here and const uint8_t* with VALUES.
#define VALUE(T) T
#define VALUES(T) const T*

#define FORMS(operation, layout, constant, suffix, Step, Size)                          \
  SCALED_FORM(operation, 8u, uint8_t, constant(uint8_t), layout, suffix, Step, Size)    \
  SCALED_FORM(operation, 16u, uint16_t, constant(uint16_t), layout, suffix, Step, Size) \
  SCALED_FORM(operation, 16s, int16_t, constant(int16_t), layout, suffix, Step, Size)   \
  FLOAT_FORM(operation, constant(float), layout, suffix, Step, Size)

#define SIZES(operation, layout, constant)               \
  FORMS(operation, layout, constant, , int32_t, NuqSize) \
  FORMS(operation, layout, constant, _L, int64_t, const NuqSizeL*)

// C1 takes its constant by value, the other layouts take an array.
#define OPERATION(operation)   \
  SIZES(operation, C1, VALUE)  \
  SIZES(operation, C3, VALUES) \
  SIZES(operation, C4, VALUES) \
  SIZES(operation, AC4, VALUES)

OPERATION(Add)
OPERATION(Sub)
