// The frame of the operations that composite two images. Of colours a and b that are multiplied by
// their alphas A and B already, they make
//
//   over  a + b * (1 - A)      atop       a * B + b * (1 - A)
//   in    a * B                exclusive  a * (1 - B) + b * (1 - A)
//   out   a * (1 - B)          plus       a + b
//
// Each comes twice: for such colours, and for straight ones, which it multiplies itself. Alphas are
// composited like a colour of 1.
#pragma once

#include <utility>

#include "alpha/alpha.h"

namespace nuqi::composite {

using namespace alpha;

// The codes of straight colours, which kernels weight by alpha; those of premultiplied ones are 6
// higher.
enum Operation {
  over,
  in,
  out,
  atop,
  exclusive,
  plus
};

template <int code>
constexpr Operation operationOf = static_cast<Operation>(code % 6);
template <int code>
constexpr bool isPremultiplied = code >= 6;

// Whether only the first source counts.
constexpr bool isMasking(Operation operation) {
  return operation == in || operation == out;
}

inline bool isKnown(NuqAlphaOp code) {
  return code >= nuqAlphaOver && code <= nuqAlphaPlusPremultiplied;
}

// Runs a call with a known code as a constant.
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

// Divided by 65025 in 16 bits. The quotient of a value that lies near a half may be one off, always
// in the same way, which is fixed.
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
  if constexpr (operation == over) {
    // What shows of b, times 255, is split into a whole number and a rest of 0 to 255, so that only
    // the rest's share needs to be rounded.
    const __m256i visible = product(clearA, alphaB);
    const __m256i whole = _mm256_mulhi_epu16(visible, _mm256_set1_epi16(257));
    const __m256i rest = _mm256_and_si256(_mm256_add_epi16(visible, whole), _mm256_set1_epi16(255));
    const __m256i colours = _mm256_add_epi16(product(a, alphaA), product(b, whole));
    return over255(_mm256_add_epi16(colours, over255(product(b, rest))));
  }
  // Alphas are multiplied first: there are fewer of them than of colours.
  if constexpr (operation == in) return over65025(multiply(a, product(alphaA, alphaB)));
  if constexpr (operation == out) return over65025(multiply(a, product(alphaA, clearB)));
  if constexpr (operation == atop) {
    return over65025(multiply(a, product(alphaA, alphaB)) + multiply(b, product(clearA, alphaB)));
  }
  if constexpr (operation == exclusive) {
    return over65025(multiply(a, product(alphaA, clearB)) + multiply(b, product(clearA, alphaB)));
  }
  if constexpr (operation == plus) return Weighted<uint8_t>::sum(a, alphaA, b, alphaB);
}

}  // namespace nuqi::composite

// The forms of one layout with the alphas of the pixels (nuqiAlphaComp), and with constants
// (nuqiAlphaCompC). In place, the image that is overwritten is the one that lies below.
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
