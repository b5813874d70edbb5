// Checks whether floats are finite. Only looks at their bits, so that no exception flag is raised.
#pragma once

#include "core/rows.h"
#include "core/unroll.h"

namespace nuqi {

// Whether all elements are finite. With areSummed, they must also keep their values when others
// with a weight of 0 are added to them. This rules out -0, which can become 0, and the largest
// values, whose differences can be infinite.
template <bool areSummed = false, typename T>
bool areFinite(Image<const T> pixels, const Region& region) {
  // For doubles, the upper 32 bits are enough.
  constexpr int64_t used = sizeof(T) == 4 ? 0x7FFFFFFF'7FFFFFFF : 0x7FFFFFFF'00000000;
  constexpr int32_t infinity = sizeof(T) == 4 ? 0x7F800000 : 0x7FF00000;
  constexpr int32_t quarter = sizeof(T) == 4 ? 0x7E800000 : 0x7FD00000;
  const __m256i limit = _mm256_set1_epi32((areSummed ? quarter : infinity) - 1);
  constexpr int64_t inRegister = 32 / sizeof(T);
  for (int64_t y = 0; y < region.height; ++y) {
    const T* const row = pixels.row(y);
    __m256i largest = {};
    const auto add = [&](__m256i bits) NUQI_INLINE_LAMBDA {
      // Subtracting 1 from the bits of negative elements gives -0 the largest magnitude.
      if (areSummed) bits = _mm256_add_epi32(bits, _mm256_srai_epi32(bits, 31));
      largest = _mm256_max_epi32(largest, bits & _mm256_set1_epi64x(used));
    };
    if (region.width < inRegister) {
      add(rows::loadShort(reinterpret_cast<const char*>(row), region.width * int64_t{sizeof(T)}));
    } else {
      forEachBlock<inRegister>(0, region.width, [&](int64_t x) NUQI_INLINE_LAMBDA {
        add(Register<T>::load(row + x).bits);
      });
    }
    const __m256i areInfinite = _mm256_cmpgt_epi32(largest, limit);
    if (_mm256_testz_si256(areInfinite, areInfinite) == 0) return false;
  }
  return true;
}

}  // namespace nuqi
