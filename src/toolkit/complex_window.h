// A Hamming window for rows of complex values.
#pragma once

#include <nuqi/types.h>

namespace nuqi {

// Works from both ends of the row towards its middle: the values at distance k from either end are
// multiplied by 0.54 - 0.46 cos(k * angle), and the one in the middle is copied. The caller passes
// twiceCosine = 2 cos(angle) and scaledCosine = 0.46 cos(angle). Works in place.
void ownWinHammingSym_32fc(const NuqComplex32f* src, const NuqComplex32f* srcLast,
                           NuqComplex32f* dst, NuqComplex32f* dstLast, double twiceCosine,
                           double scaledCosine);

}  // namespace nuqi
