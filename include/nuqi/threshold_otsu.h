/* Otsu's threshold: the level that best separates dark and bright pixels, where the variance
 * between the two classes is largest. The result is the value of the brightest dark pixel, or 0 if
 * all pixels are the same. */
#ifndef NUQI_THRESHOLD_OTSU_H
#define NUQI_THRESHOLD_OTSU_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiComputeThreshold_Otsu_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* threshold);

#ifdef __cplusplus
}
#endif

#endif
