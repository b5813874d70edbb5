// The operations that composite two images. With premultiplied colours a and b, and their alphas A
// and B, they compute
//
//   over  a + b * (1 - A)      atop       a * B + b * (1 - A)
//   in    a * B                exclusive  a * (1 - B) + b * (1 - A)
//   out   a * (1 - B)          plus       a + b
//
// Each operation exists twice: for premultiplied colours, and for straight ones, which it
// multiplies by their alpha first. The alpha of the result is computed like a colour of 1.
#pragma once

#include <utility>

#include "alpha/alpha.h"

namespace nuqi::composite {

using namespace alpha;

// The codes for straight colours. Those for premultiplied ones are higher by 6.
enum Operation {
  Over,
  In,
  Out,
  Atop,
  Exclusive,
  Plus
};

template <int code>
constexpr Operation operationOf = static_cast<Operation>(code % 6);
template <int code>
constexpr bool isPremultiplied = code >= 6;

// Whether the result only has colours of the first image.
constexpr bool isMasking(Operation operation) {
  return operation == In || operation == Out;
}

inline bool isKnown(NuqAlphaOp code) {
  return code >= nuqAlphaOver && code <= nuqAlphaPlusPremultiplied;
}

// Calls a function with the code as a compile-time constant. The code must be known.
template <typename Run>
void withOperation(NuqAlphaOp code, Run run) {
  const auto runIf = [&]<int constant>(std::integral_constant<int, constant> operation) {
    if (code == constant) run(operation);
  };
  [&]<int... codes>(std::integer_sequence<int, codes...>) {
    (runIf(std::integral_constant<int, codes>{}), ...);
  }
  (std::make_integer_sequence<int, 12>{});
}

template <typename T>
NuqStatus check(const T* src1, const T* src2, T* dst, const Region& region, NuqAlphaOp code) {
  return firstError(
      notNull(src1, src2, dst), notEmpty(region), isKnown(code) ? nuqOk : nuqErrAlphaOp);
}

template <typename T>
NUQI_INLINE __m256i transparency(__m256i alphas) {
  return _mm256_sub_epi16(_mm256_set1_epi16(static_cast<T>(~T{0})), alphas);
}

// Divides by 65025 with 16-bit arithmetic. Close to a half, the quotient can be off by one. These
// errors must not change, since callers rely on the results.
NUQI_INLINE __m256i over65025(Product p) {
  __m256i high = _mm256_add_epi16(p.high, _mm256_srli_epi16(p.low, 15));
  high = _mm256_add_epi16(high, _mm256_srli_epi16(high, 7));
  const __m256i rest = _mm256_subs_epu16(
      _mm256_add_epi16(_mm256_slli_epi16(high, 9), _mm256_srli_epi16(p.low, 7)), high);
  return _mm256_sub_epi16(high, isBeyond(p.low, rest));
}

template <Operation operation>
NUQI_INLINE __m256i compositeBytes(__m256i a, __m256i alphaA, __m256i b, __m256i alphaB) {
  const __m256i clearA = transparency<uint8_t>(alphaA), clearB = transparency<uint8_t>(alphaB);
  const auto product = [](__m256i x, __m256i y) NUQI_INLINE_LAMBDA {
    return _mm256_mullo_epi16(x, y);
  };
  if constexpr (operation == Over) {
    // visible / 65025 is the weight of b. visible is divided by 255 with a remainder of 0 to 255,
    // so that only the remainder's share has to be rounded.
    const __m256i visible = product(clearA, alphaB);
    const __m256i quotient = _mm256_mulhi_epu16(visible, _mm256_set1_epi16(257));
    const __m256i rest =
        _mm256_and_si256(_mm256_add_epi16(visible, quotient), _mm256_set1_epi16(255));
    const __m256i colours = _mm256_add_epi16(product(a, alphaA), product(b, quotient));
    return over255(_mm256_add_epi16(colours, over255(product(b, rest))));
  }
  // Alphas are multiplied with each other first: there are fewer of them than colours.
  if constexpr (operation == In) return over65025(multiply(a, product(alphaA, alphaB)));
  if constexpr (operation == Out) return over65025(multiply(a, product(alphaA, clearB)));
  if constexpr (operation == Atop) {
    return over65025(multiply(a, product(alphaA, alphaB)) + multiply(b, product(clearA, alphaB)));
  }
  if constexpr (operation == Exclusive) {
    return over65025(multiply(a, product(alphaA, clearB)) + multiply(b, product(clearA, alphaB)));
  }
  if constexpr (operation == Plus) return Weighted<uint8_t>::sum(a, alphaA, b, alphaB);
}

}  // namespace nuqi::composite

// The entry points of one layout, with the alphas of the pixels (nuqiAlphaComp) or constant ones
// (nuqiAlphaCompC). In place, the second image, which lies below, is overwritten.
#define NUQI_COMPOSITE(type, T, layout, function)                                                \
  NuqStatus nuqiAlphaComp_##type##_##layout##R(                                                  \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, T* dst, int32_t dstStep, \
      NuqSize roiSize, NuqAlphaOp alphaOp) {                                                     \
    return function<T>({src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize, alphaOp);    \
  }
#define NUQI_COMPOSITE_IN_PLACE(type, T, layout, function)                             \
  NuqStatus nuqiAlphaComp_##type##_##layout##IR(                                       \
      const T* src, int32_t srcStep, T* srcDst, int32_t srcDstStep, NuqSize roiSize,   \
      NuqAlphaOp alphaOp) {                                                            \
    return function<T>(                                                                \
        {src, srcStep}, {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize, alphaOp); \
  }
#define NUQI_COMPOSITE_CONSTANTS(type, T, layout, function)                                        \
  NuqStatus nuqiAlphaCompC_##type##_##layout##R(                                                   \
      const T* src1, int32_t src1Step, T alpha1, const T* src2, int32_t src2Step, T alpha2,        \
      T* dst, int32_t dstStep, NuqSize roiSize, NuqAlphaOp alphaOp) {                              \
    return function<nuqi::Layout::layout, T>(                                                      \
        {src1, src1Step}, alpha1, {src2, src2Step}, alpha2, {dst, dstStep}, roiSize, alphaOp);     \
  }                                                                                                \
  NuqStatus nuqiAlphaCompC_##type##_##layout##IR(                                                  \
      const T* src, int32_t srcStep, T alpha1, T* srcDst, int32_t srcDstStep, T alpha2,            \
      NuqSize roiSize, NuqAlphaOp alphaOp) {                                                       \
    return function<nuqi::Layout::layout, T>({src, srcStep}, alpha1, {srcDst, srcDstStep}, alpha2, \
                                             {srcDst, srcDstStep}, roiSize, alphaOp);              \
  }
