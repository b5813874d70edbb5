// A window for rows of complex numbers: for programs that link the library's objects.
#pragma once

#include <nuqi/types.h>

namespace nuqi {

// Multiplies the numbers k places from either end by 0.54 - 0.46 cos(k angle), and copies the one
// in the middle. The caller brings 2 cos(angle) and 0.46 cos(angle). Source and destination may be
// the same.
void ownWinHammingSym_32fc(const NuqComplex32f* src, const NuqComplex32f* srcLast,
                           NuqComplex32f* dst, NuqComplex32f* dstLast, double twiceCosine,
                           double scaledCosine);

}  // namespace nuqi
