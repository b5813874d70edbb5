/*
 * Computes the square root of the sum of two float rows' squares, element by element, with
 * exceptions masked.
 */
#include "core/complex_rows.h"

#include "core/check.h"
#include "core/float_environment.h"
#include "core/rows.h"

namespace nuqi {

NuqStatus ownVecMagnitude_32f(const float* x, const float* y, float* dst, int64_t count) {
  if (NuqStatus status = firstError(notNull(x, y, dst), atLeastOne(count))) return status;
  const FloatScope scope(maskAllExceptions);
  const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA {
    // Only this square is rounded before the sum, so swapping x and y can change the last bit.
    const __m256 square = b.floats() * b.floats();
    return toRegister(_mm256_sqrt_ps(fma(a.floats(), a.floats(), square)));
  };
  // One row, so a step of 0 suffices.
  mapElements(
      Image<float>{dst, 0}, count, 1, kernel, Image<const float>{x, 0}, Image<const float>{y, 0});
  return nuqOk;
}

}  // namespace nuqi
