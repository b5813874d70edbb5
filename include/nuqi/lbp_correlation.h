/* The difference between two images of local binary patterns: for each pixel, the number of
 * different bits in the 5 x 5 codes around it. Column x of src1 is compared with column x +
 * horShift of src2. The shift is clamped to the width of the region.
 *
 * Of borderType, only the nuqBorderInMemory bits are used. On these sides, both images must have
 * two more rows or columns, and src2 also the columns that the shift reaches. The other sides
 * replicate the edge of the region. Steps may be negative. The destination must not overlap the
 * sources. */
#ifndef NUQI_LBP_CORRELATION_H
#define NUQI_LBP_CORRELATION_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiLBPImageHorizCorr_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t horShift, NuqBorderType borderType);
NUQI_API NuqStatus nuqiLBPImageHorizCorr_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, int32_t horShift, NuqBorderType borderType);

#ifdef __cplusplus
}
#endif

#endif
