/* The smaller or the larger of the two elements at each position of two images. AC4 forms
 * leave the fourth channel of the destination unchanged.
 *
 * If two floats are equal, or one is a NaN, in-place forms keep the element of srcDst. The other
 * forms take that of src2, but that of src1 for the last elements of a row that don't fill 32
 * bytes. In images without gaps between rows, these are the last elements of the whole image,
 * unless it is wider or higher than 32767 pixels. */
#ifndef NUQI_MIN_MAX_EVERY_H
#define NUQI_MIN_MAX_EVERY_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Combines two images element by element, with a Min and a Max family of the same shape. In-place
   forms read both images and write the result over srcDst, so src stays intact and the old content
   of srcDst is lost; the C1R forms write to a third image instead. No state is kept between calls,
   so the extremes of a series of images can be gathered by calling an in-place form once for each
   image with the same srcDst. Start such a series with a copy of the first image, or with a value
   that can't win, such as 255 for this minimum. */
NUQI_API NuqStatus nuqiMinEvery_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Channels are compared separately, so a result can be a colour that occurs in neither image: (10,
   200, 30) and (50, 60, 70) give (10, 60, 30). */
NUQI_API NuqStatus nuqiMinEvery_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Only three channels are compared. With (10, 200, 30, 5) in src and (50, 60, 70, 90) in srcDst,
   the result is (10, 60, 30, 90), while the C4 form would give 5 in the last place. */
NUQI_API NuqStatus nuqiMinEvery_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
/* The comparison is signed, so the 16u forms are no substitute on the same memory: of -1 and 1 the
   minimum is -1 here, but read as unsigned these are 65535 and 1, and the minimum is 1. */
NUQI_API NuqStatus nuqiMinEvery_16s_C1IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16s_C3IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16s_C4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_16s_AC4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* The rule for NaNs makes the order of the images matter. A NaN in src is skipped, as 3 in srcDst
   stays 3, but a NaN already in srcDst stays whatever src holds. When gathering over a series, a
   start value of +infinity therefore keeps NaNs out of the result, while a copy of a first image
   that contains some does not. */
NUQI_API NuqStatus nuqiMinEvery_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMinEvery_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Eight floats fill 32 bytes. In rows of 10 with gaps between them, a NaN in src1 against 3 in
   src2 gives 3 in the first eight columns and NaN in the last two. Without gaps, 10 x 3 pixels
   count as 30 elements, and only the last six follow src1. */
NUQI_API NuqStatus nuqiMinEvery_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);

/* For a maximum gathered over several images, 0 is the start value that can't win; for 16s it is
   -32768, and for 32f -infinity. */
NUQI_API NuqStatus nuqiMaxEvery_8u_C1IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_C3IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_C4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_AC4IR(
    const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_8u_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C1IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C3IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_AC4IR(
    const uint16_t* src, int32_t srcStep, uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16u_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_C1IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_C3IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_C4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_16s_AC4IR(
    const int16_t* src, int32_t srcStep, int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMaxEvery_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
/* Swapping src1 and src2 can change the result where NaNs or zeros of opposite sign meet, so keep
   their order if results must stay the same bit for bit. */
NUQI_API NuqStatus nuqiMaxEvery_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
