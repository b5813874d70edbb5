// Rows of complex values as magnitudes and phases. Any count is valid, and nothing is checked.
#pragma once

#include <nuqi/types.h>

#include <cstdint>

namespace nuqi {

// The root of re * re + im * im, with no scaling against overflow.
void ownMagnitude_32fc(const NuqComplex32f* src, float* dst, int64_t count);

// From -pi to pi.
void ownPhase_32fc(const NuqComplex32f* src, float* dst, int64_t count);

}  // namespace nuqi
