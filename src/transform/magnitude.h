// Magnitudes and phases of a row of complex values. The arguments are not checked, and the count
// may be 0.
#pragma once

#include <nuqi/types.h>

#include <cstdint>

namespace nuqi {

// sqrt(re * re + im * im), without scaling to avoid overflow.
void ownMagnitude_32fc(const NuqComplex32f* src, float* dst, int64_t count);

// From -pi to pi.
void ownPhase_32fc(const NuqComplex32f* src, float* dst, int64_t count);

}  // namespace nuqi
