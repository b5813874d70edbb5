/* Local binary patterns: each pixel becomes a code with one bit for each of the points around it. A
 * bit is set where the point is at least as large as the pixel.
 *
 * 8u codes have eight points: the neighbours, or with 5 x 5 pixels the four diagonal neighbours and
 * the four pixels at a distance of two in the same row or column. 16u codes have sixteen points,
 * ordered by angle: the outermost of 5 x 5 pixels except the corners, and the diagonal neighbours.
 *
 * mode, modulo 4, selects the point that has the lowest bit, and the direction in which the others
 * follow:
 *
 *   0  counter-clockwise from the top left      1  clockwise from the top left
 *   2  counter-clockwise from the left          3  clockwise from the left
 *
 * Of sixteen points, the top left one is two pixels to the left and one up.
 *
 * Of borderType, only the nuqBorderInMemory bits are used. The other sides replicate the edge of
 * the region. Steps may be negative. Source and destination must not overlap. */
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
