/* Mirrored images.
 *
 *   nuqAxisHorizontal    flips the image upside down
 *   nuqAxisVertical      exchanges left and right
 *   nuqAxisBoth          does both
 *   nuqAxisMainDiagonal  exchanges rows and columns
 *   nuqAxisAntiDiagonal  exchanges them about the other diagonal
 *
 * Only the C1 forms that aren't in place take the diagonals. roiSize is then the size of the
 * destination. AC4 forms leave the fourth channel of the destination unchanged. Except about the
 * diagonals, steps may be negative, and source and destination may overlap if they have the same
 * step. */
#ifndef NUQI_MIRROR_H
#define NUQI_MIRROR_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Declares functions that move pixels to their mirrored positions without changing their values.
   The R forms read src and write dst, while the IR forms exchange pixels within srcDst; the axis
   argument selects the mapping at run time. With a source of the rows 1 2 3 and 4 5 6, the
   horizontal axis gives 4 5 6 and 1 2 3, the vertical axis 3 2 1 and 6 5 4, and both axes 6 5 4
   and 3 2 1. The calls share no state, and each returns a status. */
NUQI_API NuqStatus nuqiMirror_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
/* Whole pixels change places, and the order of the channels within a pixel stays: (1, 2, 3), (4,
   5, 6) becomes (4, 5, 6), (1, 2, 3) about the vertical axis. */
NUQI_API NuqStatus nuqiMirror_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
/* Three channels come from the mirrored position, while the fourth remains what dst held there
   before. A freshly allocated destination therefore needs its fourth channel filled separately; to
   mirror that channel as well, use the C4 form. */
NUQI_API NuqStatus nuqiMirror_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
/* One pointer and one step serve for both images, so the result has the shape of the source. An
   exchange of rows and columns would turn a region 3 wide and 2 high into one 2 wide and 3 high,
   which the same region can't hold. */
NUQI_API NuqStatus
nuqiMirror_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_8u_C3IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_8u_C4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
/* The fourth channel stays in place while the other three move past it. If it holds opacity that
   varies over the image, it no longer belongs to the colours beside it afterwards; the C4 form
   keeps them together. */
NUQI_API NuqStatus
nuqiMirror_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);

NUQI_API NuqStatus nuqiMirror_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16u_C1IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16u_C3IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16u_C4IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);

/* About a diagonal, roiSize describes dst, so width and height must be exchanged relative to the
   source. For the source rows 1 2 3 and 4 5 6, pass width 2 and height 3: the main diagonal gives
   the rows 1 4, 2 5 and 3 6, the other diagonal 6 3, 5 2 and 4 1. */
NUQI_API NuqStatus nuqiMirror_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16s_C1IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16s_C3IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16s_C4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_16s_AC4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);

NUQI_API NuqStatus nuqiMirror_32s_C1R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_32s_C3R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_32s_C4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_32s_AC4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32s_C1IR(int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32s_C3IR(int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32s_C4IR(int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32s_AC4IR(int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);

/* Mirroring does no arithmetic on the pixels, so these forms have no rounding mode or scale
   factor. */
NUQI_API NuqStatus nuqiMirror_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus nuqiMirror_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);
NUQI_API NuqStatus
nuqiMirror_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqAxis axis);

#ifdef __cplusplus
}
#endif

#endif
