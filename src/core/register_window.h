// Gets neighbouring pixels from registers that are already loaded, without loading them again.
#pragma once

#include "core/register.h"

namespace nuqi {

// The 32 bytes from offset `first` on, 0 to 32, in the 64 bytes of two consecutive registers.
template <int first, typename T>
NUQI_INLINE Register<T> windowAt(Register<T> a, Register<T> b) {
  const __m256i middle = _mm256_permute2x128_si256(a.bits, b.bits, 0x21);
  if constexpr (first <= 16) return {_mm256_alignr_epi8(middle, a.bits, first)};
  return {_mm256_alignr_epi8(b.bits, middle, first > 16 ? first - 16 : 0)};
}

}  // namespace nuqi
