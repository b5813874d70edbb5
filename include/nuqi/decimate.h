/* Shrinks an image in one direction by a fixed ratio, with a filter against aliasing.
 *
 * Every 2, 5, 3, 10 or 4 pixels become 1, 3, 2, 7 or 3; those that are left over at the end give no
 * results. The filter reads up to 4 pixels before the region's first one and up to 4 after its last
 * one in that direction, which must exist. nuqDecimate3by5 shifts the picture by a sixth of a
 * source pixel towards its end. */
#ifndef NUQI_DECIMATE_H
#define NUQI_DECIMATE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Narrower by the ratio. */
NUQI_API NuqStatus nuqiDecimateFilterRow_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqDecimateRatio fraction);

/* Lower by the ratio. */
NUQI_API NuqStatus nuqiDecimateFilterColumn_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqDecimateRatio fraction);

#ifdef __cplusplus
}
#endif

#endif
