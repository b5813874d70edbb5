// Normalised multiplication: the largest value of the type stands for 1.0. Results are truncated.
#include <nuqi/multiply.h>

#include "arith/multiply.h"
#include "core/check.h"

namespace nuqi {
namespace {

// Divides a product by 2^n - 1, for n-bit elements. Adding the quotient by 2^n makes up for
// dividing by 2^n instead. No sum overflows its lane.
struct OverLargest {
  // Gives the quotient rounded down for every product of two elements. For bytes, 255 * 255 =
  // 65025 becomes 65025 + 254 + 1 = 65280, and 65280 >> 8 = 255. 100 * 200 = 20000 becomes 20079
  // >> 8 = 78, from 78.43.
  template <typename W>
  NUQI_INLINE scales::Scaled<W> operator()(Register<W> product) const {
    // A lane is twice as wide as an element, so n is half its bits: 8 for 16-bit lanes, 16 for
    // 32-bit ones.
    constexpr int bits = 4 * sizeof(W);
    // Without this 1, nonzero multiples of 2^n - 1 would come out one too low: 255 * 255 would end
    // as 65279 >> 8 = 254.
    const auto one = Register<W>::repeat(1);
    return {shiftRight(product + shiftRight(product, bits) + one, bits).bits};
  }
};

// The operand is a second image or a pattern of constants. Nothing is checked here, so callers
// validate pointers, steps and size first.
template <Layout layout, typename T, typename Operand>
NuqStatus multiply(Image<const T> src, const Operand& operand, Image<T> dst, const Region& region) {
  // Products stay at double width until they are divided, as 200 * 200 = 40000 doesn't fit a byte.
  // The quotient is at most the largest element, so packing has nothing to saturate.
  const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA {
    return packResults<T>(Mul::exact(a, b), OverLargest());
  };
  mapPixels<flatLayout(layout)>(dst, flatRegion(layout, region), kernel, src, operand);
  return nuqOk;
}

template <Layout layout, typename T>
NuqStatus multiplyImages(Image<const T> src1, Image<const T> src2, Image<T> dst,
                         const Region& region) {
  // With a width of 0 and a null src1, C3 and C4 report the size, but C1 and AC4 report the
  // pointer.
  constexpr bool isSizeFirst = layout == Layout::C3 || layout == Layout::C4;
  const NuqStatus size = notEmpty(region);
  // The size appears twice. The last entry matters only for C1 and AC4, since the other layouts
  // have reported it by then.
  const NuqStatus status =
      firstError(isSizeFirst ? size : nuqOk, notNull(src1.pixels, src2.pixels, dst.pixels),
                 positiveSteps(src1.step, src2.step, dst.step), size);
  return status != nuqOk ? status : multiply<layout>(src1, src2, dst, region);
}

template <Layout layout, typename T>
NuqStatus multiplyByConstants(Image<const T> src, const T* value, Image<T> dst,
                              const Region& region) {
  // Unlike with two images, the order of the checks is the same for all layouts.
  const NuqStatus status = firstError(
      notNull(src.pixels, value, dst.pixels), positiveSteps(src.step, dst.step), notEmpty(region));
  if (status != nuqOk) return status;
  // The pattern is built from value only after the null check. It takes the unflattened layout,
  // because the constants differ by channel.
  return multiply<layout>(src, Pattern<T>::template of<layout>(value), dst, region);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// All forms for one type and layout.
#define FORMS(code, T, layout)                                                                     \
  NuqStatus nuqiMulScale_##code##_##layout##R(                                                     \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, T* dst, int32_t dstStep,   \
      NuqSize roiSize) {                                                                           \
    return multiplyImages<Layout::layout, T>(                                                      \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize);                              \
  }                                                                                                \
  NuqStatus nuqiMulScale_##code##_##layout##IR(                                                    \
      const T* src, int32_t srcStep, T* srcDst, int32_t srcDstStep, NuqSize roiSize) {             \
    return multiplyImages<Layout::layout, T>(                                                      \
        {src, srcStep}, {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize);                      \
  }                                                                                                \
  NuqStatus nuqiMulCScale_##code##_##layout##R(                                                    \
      const T* src, int32_t srcStep, PerChannel<T, Layout::layout> value, T* dst, int32_t dstStep, \
      NuqSize roiSize) {                                                                           \
    return multiplyByConstants<Layout::layout, T>(                                                 \
        {src, srcStep}, addressOf(value), {dst, dstStep}, roiSize);                                \
  }                                                                                                \
  NuqStatus nuqiMulCScale_##code##_##layout##IR(                                                   \
      PerChannel<T, Layout::layout> value, T* srcDst, int32_t srcDstStep, NuqSize roiSize) {       \
    return multiplyByConstants<Layout::layout, T>(                                                 \
        {srcDst, srcDstStep}, addressOf(value), {srcDst, srcDstStep}, roiSize);                    \
  }

#define TYPE(code, T) \
  FORMS(code, T, C1)  \
  FORMS(code, T, C3)  \
  FORMS(code, T, C4)  \
  FORMS(code, T, AC4)

// OverLargest relies on unsigned elements: for int16_t it would divide by 65535, not by the
// largest value, 32767.
TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
