/* Local binary patterns: each pixel becomes a code with one bit for each of the points around it,
 * set where the point is at least as large as the pixel.
 *
 * 8u codes have eight points: the neighbours, or with 5 x 5 pixels the diagonal ones and those two
 * pixels away to the sides. 16u codes have sixteen, in the order of their angles: of 5 x 5 pixels
 * the outermost but the corners, and the diagonal neighbours. The mode, modulo 4, says which point
 * has the lowest bit and which way around the others follow; of sixteen points, the top left one is
 * two pixels to the left and one up:
 *
 *   0  counter-clockwise from the top left      1  clockwise from there
 *   2  counter-clockwise from the left          3  clockwise from there
 *
 * Of borderType only the nuqBorderInMemory bits count. Other sides repeat the edge of the region.
 * Steps may be negative. The destination must not overlap the source. */
#ifndef NUQI_LBP_H
#define NUQI_LBP_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiLBPImageMode3x3_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t mode, NuqBorderType borderType);
NUQI_API NuqStatus nuqiLBPImageMode3x3_32f8u_C1R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize, int32_t mode,
    NuqBorderType borderType);
NUQI_API NuqStatus nuqiLBPImageMode5x5_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t mode, NuqBorderType borderType);
NUQI_API NuqStatus nuqiLBPImageMode5x5_32f8u_C1R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize, int32_t mode,
    NuqBorderType borderType);
NUQI_API NuqStatus nuqiLBPImageMode5x5_8u16u_C1R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t mode, NuqBorderType borderType);
NUQI_API NuqStatus nuqiLBPImageMode5x5_32f16u_C1R(
    const float* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t mode, NuqBorderType borderType);

#ifdef __cplusplus
}
#endif

#endif
