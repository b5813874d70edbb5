// The means of the colours of images with alpha: the sister of nuqiMean_32f_C4R and its like.
#pragma once

#include <nuqi/types.h>

namespace nuqi {

// Of 8u, 16u and 32f. Integers are added up exactly; floats in double precision with
// nuqHintAccurate, else row by row in single precision, even and odd pixels apart. Alpha is never
// read: the last one of a row may lie beyond the image.
template <typename T>
NuqStatus ownMean_AC4(const T* src, int32_t srcStep, NuqSize roiSize, double* mean, NuqHint hint);

}  // namespace nuqi
