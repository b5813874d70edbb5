// Neighbours of pixels that are in registers already, without loading them again.
#pragma once

#include "core/register.h"

namespace nuqi {

// The register that begins so many bytes, up to 32, behind the first of two that follow each other.
template <int first, typename T>
NUQI_INLINE Register<T> windowAt(Register<T> a, Register<T> b) {
  const __m256i middle = _mm256_permute2x128_si256(a.bits, b.bits, 0x21);
  if constexpr (first <= 16) return {_mm256_alignr_epi8(middle, a.bits, first)};
  return {_mm256_alignr_epi8(b.bits, middle, first > 16 ? first - 16 : 0)};
}

}  // namespace nuqi
