// The means of the colour channels of images with alpha: nuqiMean for the layout AC4.
#pragma once

#include <nuqi/types.h>

namespace nuqi {

// Available for 8u, 16u and 32f. Sums of integers are exact. Floats are added up in double
// precision with nuqHintAccurate, else row by row in single precision, even and odd pixels
// separately. The last alpha of a row may lie beyond the image and is never read.
template <typename T>
NuqStatus ownMean_AC4(const T* src, int32_t srcStep, NuqSize roiSize, double* mean, NuqHint hint);

}  // namespace nuqi
