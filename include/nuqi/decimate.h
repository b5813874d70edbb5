/* Reduction of an image in one direction by a fixed ratio, with an antialiasing filter.
 *
 * Groups of 2, 5, 3, 10 or 4 pixels become 1, 3, 2, 7 or 3. An incomplete group at the end gives no
 * results. The filter reads up to 4 pixels before and after the region in the direction of the
 * reduction, and these must exist in memory. nuqDecimate3by5 shifts the image by a sixth of a
 * source pixel towards its end. */
#ifndef NUQI_DECIMATE_H
#define NUQI_DECIMATE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Reduces the width. */
NUQI_API NuqStatus nuqiDecimateFilterRow_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqDecimateRatio fraction);

/* Reduces the height. */
NUQI_API NuqStatus nuqiDecimateFilterColumn_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqDecimateRatio fraction);

#ifdef __cplusplus
}
#endif

#endif
