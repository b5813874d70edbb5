/* The moments of an image: the sums of x^p * y^q * I(x, y) with p + q up to 3, where x and y are
 * counted from the first pixel of the region.
 *
 * Query the size of the state, initialise it, and call nuqiMoments64f to fill it with the moments
 * of each channel. hint has no effect. These functions then compute from the state:
 *
 *   nuqiGetSpatialMoment_64f  the moment in the image that has the region at roiOffset
 *   nuqiGetCentralMoment_64f  the moment about the centre of mass
 *   nuqiGetNormalized...      one of these, divided by (sum of the pixels)^((p + q) / 2 + 1)
 *   nuqiGetHuMoments_64f      the seven Hu invariants, which don't change with rotation,
 *                             translation and scaling
 *
 * All except nuqiGetSpatialMoment_64f need a sum of pixels that isn't 0. */
#ifndef NUQI_MOMENTS_H
#define NUQI_MOMENTS_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiMomentGetStateSize_64f(NuqHint hint, int32_t* size);
NUQI_API NuqStatus nuqiMomentInit_64f(void* state, NuqHint hint);

NUQI_API NuqStatus
nuqiMoments64f_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_8u_C3R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_8u_AC4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_16u_C1R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_16u_C3R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_16u_AC4R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_32f_C1R(const float* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_32f_C3R(const float* src, int32_t srcStep, NuqSize roiSize, void* state);
NUQI_API NuqStatus
nuqiMoments64f_32f_AC4R(const float* src, int32_t srcStep, NuqSize roiSize, void* state);

NUQI_API NuqStatus nuqiGetSpatialMoment_64f(
    const void* state, int32_t xOrder, int32_t yOrder, int32_t channel, NuqPoint roiOffset,
    double* value);
NUQI_API NuqStatus nuqiGetNormalizedSpatialMoment_64f(
    const void* state, int32_t xOrder, int32_t yOrder, int32_t channel, NuqPoint roiOffset,
    double* value);
NUQI_API NuqStatus nuqiGetCentralMoment_64f(
    const void* state, int32_t xOrder, int32_t yOrder, int32_t channel, double* value);
NUQI_API NuqStatus nuqiGetNormalizedCentralMoment_64f(
    const void* state, int32_t xOrder, int32_t yOrder, int32_t channel, double* value);
NUQI_API NuqStatus nuqiGetHuMoments_64f(const void* state, int32_t channel, NuqHuMoments hm);

#ifdef __cplusplus
}
#endif

#endif
