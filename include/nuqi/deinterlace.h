/* Deinterlacing: even rows are copied, and odd rows are computed from the rows around them. */
#ifndef NUQI_DEINTERLACE_H
#define NUQI_DEINTERLACE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Where a pixel of an odd row differs by less than threshold / 8 from the mean of the next odd rows
 * above and below, the result is clamped to the range of the two pixels directly above and below. A
 * threshold of 0 never clamps, and 2041 always does. When in doubt, use 2041: lower thresholds
 * leave seams along sharp edges.
 *
 * The height must be even and at least 8. Steps may be negative. Source and destination must not
 * overlap. */
NUQI_API NuqStatus nuqiDeinterlaceFilterCAVT_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, uint16_t threshold,
    NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
