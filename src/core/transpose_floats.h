// Transposes an 8 x 8 matrix of floats, with one row in each register.
#pragma once

#include <immintrin.h>

#include "core/register.h"

namespace nuqi {

// Transposes in place in three passes, since the unpacks and shuffles work only within 128-bit
// halves, and the last pass joins those halves.
NUQI_INLINE void transposeFloats(__m256 (&rows)[8]) {
  __m256 pairs[8], quarters[8];
  for (int i = 0; i < 8; i += 2) {
    pairs[i] = _mm256_unpacklo_ps(rows[i], rows[i + 1]);
    pairs[i + 1] = _mm256_unpackhi_ps(rows[i], rows[i + 1]);
  }
  for (int i = 0; i < 8; i += 4) {
    for (int j = 0; j < 2; ++j) {
      // For k below 4, quarters[i + k] gets column k of rows i to i + 3 in its lower half, column
      // k + 4 in its upper.
      quarters[i + 2 * j] = _mm256_shuffle_ps(pairs[i + j], pairs[i + j + 2], 0x44);
      quarters[i + 2 * j + 1] = _mm256_shuffle_ps(pairs[i + j], pairs[i + j + 2], 0xEE);
    }
  }
  for (int i = 0; i < 4; ++i) {
    rows[i] = _mm256_permute2f128_ps(quarters[i], quarters[i + 4], 0x20);
    rows[i + 4] = _mm256_permute2f128_ps(quarters[i], quarters[i + 4], 0x31);
  }
}

}  // namespace nuqi
