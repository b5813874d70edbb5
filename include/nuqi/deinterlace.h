/* Makes a whole frame of an interlaced one: even rows stay as they are, and odd rows are computed
 * from the rows around them. */
#ifndef NUQI_DEINTERLACE_H
#define NUQI_DEINTERLACE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Where a pixel of an odd row is less than threshold / 8 away from the mean of the two odd rows
 * next to it, the result stays between the pixels right above and below: 0 never limits it, 2041
 * always does. When in doubt, take 2041: lower thresholds leave seams beside sharp edges. The
 * height must be even and at least 8. Steps may be negative. The destination must not overlap the
 * source. */
NUQI_API NuqStatus nuqiDeinterlaceFilterCAVT_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, uint16_t threshold,
    NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
