// Splits rows of complex values into real and imaginary parts, joins them, and computes magnitudes.
#pragma once

#include <nuqi/types.h>

#include "core/register.h"

namespace nuqi {

// The first or the second element of every pair, such as the real or the imaginary parts.
template <int which, typename T>
void ownVecPick(const T* pairs, T* dst, int64_t count) {
  for (int64_t i = 0; i < count; ++i) storeElement(dst + i, loadElement(pairs + 2 * i + which));
}

// Interleaves two rows.
template <typename T>
void ownVecJoin(const T* first, const T* second, T* pairs, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    storeElement(pairs + 2 * i, loadElement(first + i));
    storeElement(pairs + 2 * i + 1, loadElement(second + i));
  }
}

// dst = sqrt(fma(x, x, y * y)). Never traps.
NuqStatus ownVecMagnitude_32f(const float* x, const float* y, float* dst, int64_t count);

}  // namespace nuqi
