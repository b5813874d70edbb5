/* The median of three planes, pixel by pixel. Steps may be negative. */
#ifndef NUQI_MEDIAN_OF_PLANES_H
#define NUQI_MEDIAN_OF_PLANES_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiMedian_8u_P3C1R(
    const uint8_t* const* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
