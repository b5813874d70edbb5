/* Transposed images: rows and columns are exchanged. roiSize is the size of the source. In place,
 * it must be square.
 *
 * To rotate an image by 90 degrees clockwise, read it upwards from its last row with a negative
 * step. To rotate it counter-clockwise, write it that way. */
#ifndef NUQI_TRANSPOSE_H
#define NUQI_TRANSPOSE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Each call moves the pixel at column x, row y of the source to column y, row x of the result. A
   pixel moves with all its channels in their old order, and its values stay as they are. The R
   forms read src and write dst, while the IR forms replace the image they are given. The
   destination region is roiSize.height pixels wide and roiSize.width high, so a source of 640 x
   480 fills 480 x 640. No call needs a spec or a work buffer, so none has to come before another. */
NUQI_API NuqStatus nuqiTranspose_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Steps count bytes, and a destination row holds as many pixels as the source has rows. For a
   source of 640 x 480, srcStep spans at least 640 * 3 = 1920 bytes, but dstStep only 480 * 3 =
   1440. */
NUQI_API NuqStatus nuqiTranspose_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* The fourth channel moves with the other three, unlike in AC4 forms elsewhere, which leave it
   alone. */
NUQI_API NuqStatus nuqiTranspose_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* One step and one region describe the image both before and after the call, so width and height
   have to agree. For a region of 640 x 480, use the R form with a second image. */
NUQI_API NuqStatus nuqiTranspose_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_8u_C3IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_8u_C4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

/* The pointer is typed, but the step is still in bytes. To start at the last row, add (height - 1)
   * srcStep to a byte pointer and cast it back; added to a uint16_t pointer, the same number would
   go twice as far. */
NUQI_API NuqStatus nuqiTranspose_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16u_C1IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16u_C3IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16u_C4IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiTranspose_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16s_C1IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16s_C3IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_16s_C4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiTranspose_32s_C1R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32s_C3R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32s_C4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32s_C1IR(int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32s_C3IR(int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32s_C4IR(int32_t* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiTranspose_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiTranspose_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
