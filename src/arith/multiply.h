// Multiplication as an operation on registers, for two images and for an image and constants.
#pragma once

#include "core/scale_factor.h"

namespace nuqi {

struct Mul {
  static constexpr int neutral = 1;
  static constexpr bool isZeroWithZero = true, growsFromConstant = false;
  template <typename T>
  static constexpr bool checksHeightFirst = false;

  // Above these scale factors, every product becomes 0.
  template <typename T>
  static constexpr int largestScaleFactor = std::is_same_v<T, int16_t> ? 30 : 16 * sizeof(T);

  // Products of unsigned elements can use all bits of their lanes, so these are unsigned, too.
  template <typename T>
  using Lanes = std::conditional_t<std::is_signed_v<T>, Wide<T>, std::make_unsigned_t<Wide<T>>>;

  template <typename T>
  static NUQI_INLINE Halves<Lanes<T>> exact(Register<T> a, Register<T> b) {
    if constexpr (sizeof(T) == 1) {
      return {{_mm256_mullo_epi16(widenLower(a).bits, widenLower(b).bits)},
              {_mm256_mullo_epi16(widenUpper(a).bits, widenUpper(b).bits)}};
    } else {
      const __m256i low = _mm256_mullo_epi16(a.bits, b.bits);
      const __m256i high = std::is_signed_v<T> ? _mm256_mulhi_epi16(a.bits, b.bits)
                                               : _mm256_mulhi_epu16(a.bits, b.bits);
      return {{_mm256_unpacklo_epi16(low, high)}, {_mm256_unpackhi_epi16(low, high)}};
    }
  }
  template <typename T>
  static NUQI_INLINE Register<T> plain(Register<T> a, Register<T> b) {
    if constexpr (std::is_same_v<T, float>) {
      return multiplyInOrder(b, a);
    } else {
      return packResults<T>(exact(a, b));
    }
  }
};

// srcDst = src * srcDst for a row of floats. Checks the pointers, then the count. The library
// itself doesn't call it: it is for programs that link the library's objects.
NuqStatus ownVecMul_32f_I(const float* src, float* srcDst, int64_t count);

}  // namespace nuqi
