/* First and second derivatives of images. Horizontal filters detect horizontal edges: they compute
 * how pixels change from row to row. Vertical filters do the same from column to column.
 *
 *                   along the edge   across it     second derivative
 *   Sobel, 3 x 3    1 2 1            -1 0 1        1 -2 1
 *   Sobel, 5 x 5    1 4 6 4 1        -1 -2 0 2 1   1 0 -2 0 1
 *   Prewitt, 3 x 3  1 1 1            -1 0 1
 *   Scharr, 3 x 3   3 10 3           -1 0 1
 *
 * Horizontal filters are positive where values increase downwards. SobelNegVert and ScharrVertMask
 * are positive where values increase to the right, SobelVert and PrewittVert where they decrease.
 * Roberts filters subtract from each pixel its upper left (RobertsDown) or upper right (RobertsUp)
 * neighbour; their mask must be nuqMask3x3.
 *
 * Results aren't scaled; those of 16s images saturate. Query the size of the work buffer with the
 * GetBufferSize function of the same filter. Steps may be negative, and must be multiples of the
 * element's size. 16s and 32f images can be filtered in place. With nuqBorderMirror, Roberts
 * filters need regions of at least 2 x 2 pixels. */
#ifndef NUQI_DERIVATIVE_H
#define NUQI_DERIVATIVE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Pass the region, mask and pixel types of the filter call that will use the buffer, before you
   allocate it. numChannels is 1 for the C1R forms. The two type arguments differ for 8u16s, and
   are equal for 16s and 32f. */
NUQI_API NuqStatus nuqiFilterSobelHorizBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* A step from 0 to 255 between rows gives at most 4 * 255 = 1020 with the 3 x 3 mask and 16 * 3 *
   255 = 12240 with 5 x 5, so 8u sources can't overflow int16_t. dstStep must be even, while
   srcStep may be odd. */
NUQI_API NuqStatus nuqiFilterSobelHorizBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* Saturation starts early, as the weights add up: where the row below exceeds the row above by
   8192, the 3 x 3 sum is 4 * 8192 = 32768, which is stored as 32767. With 5 x 5, a step edge of
   683 is enough, as 48 * 683 = 32784. */
NUQI_API NuqStatus nuqiFilterSobelHorizBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
/* Results grow with the mask. If values rise by 1 per row, 3 x 3 gives 4 * 2 = 8 and 5 x 5 gives
   16 * 8 = 128, so a threshold chosen for one mask doesn't fit the other. */
NUQI_API NuqStatus nuqiFilterSobelHorizBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* Sizes the buffer for the filters that compute left minus right, the reverse of the signs in the
   table above. */
NUQI_API NuqStatus nuqiFilterSobelVertBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* If values rise by 1 per column, the 3 x 3 result is -8. Code that needs the direction of a
   gradient must allow for this sign, but magnitudes aren't affected. */
NUQI_API NuqStatus nuqiFilterSobelVertBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* Don't negate results in int16_t to get a left-to-right derivative: a rise of 8192 gives -32768
   with the 3 x 3 mask, and 32768 doesn't fit. */
NUQI_API NuqStatus nuqiFilterSobelVertBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
/* Steps count bytes, so here they must be multiples of 4: a row of 640 floats takes at least 2560. */
NUQI_API NuqStatus nuqiFilterSobelVertBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* This filter has the weights of SobelVert with opposite signs, and comes in 8u16s and 32f forms
   only. */
NUQI_API NuqStatus nuqiFilterSobelNegVertBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* Together with SobelHoriz, this gives a gradient that points towards larger values, with x to the
   right and y downwards. Results stay within -12240 to 12240 even with the 5 x 5 mask, so they can
   be negated without overflow. */
NUQI_API NuqStatus nuqiFilterSobelNegVertBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* If values rise by 1 per column, the 3 x 3 result is 8, where SobelVert gives -8. */
NUQI_API NuqStatus nuqiFilterSobelNegVertBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* The second derivative is taken from row to row, and smoothed along the rows with the same
   weights as the first derivative. */
NUQI_API NuqStatus nuqiFilterSobelHorizSecondBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* A bright row between dark ones gives negative results, and a dark row between bright ones
   positive. The extremes are 4 * 2 * 255 = 2040 for 3 x 3 and 16 * 2 * 255 = 8160 for 5 x 5,
   either sign. */
NUQI_API NuqStatus nuqiFilterSobelHorizSecondBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* Constant slopes give 0 away from the borders. Where values are the square of the row number, 3 x
   3 gives 4 * 2 = 8 and 5 x 5 gives 16 * 8 = 128. */
NUQI_API NuqStatus nuqiFilterSobelHorizSecondBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* The second derivative is taken from column to column here. */
NUQI_API NuqStatus nuqiFilterSobelVertSecondBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* Unlike the first derivatives, this has no separate form with opposite signs: 1 -2 1 and 1 0 -2 0
   1 are symmetric, so mirroring the image left to right doesn't change the sign. */
NUQI_API NuqStatus nuqiFilterSobelVertSecondBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* A bright column of 1 on 0 gives 4 * -2 = -8 at its centre with the 3 x 3 mask, and 4 in the
   columns beside it. */
NUQI_API NuqStatus nuqiFilterSobelVertSecondBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* Prewitt weighs the three pixels along the edge equally, so its results are at most 3 times the
   difference across it, against 4 times for 3 x 3 Sobel. */
NUQI_API NuqStatus nuqiFilterPrewittHorizBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* Results lie between -765 and 765, as 3 * 255 = 765. */
NUQI_API NuqStatus nuqiFilterPrewittHorizBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* A difference of 10923 between the rows above and below saturates, as 3 * 10923 = 32769. */
NUQI_API NuqStatus nuqiFilterPrewittHorizBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterPrewittHorizBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* Like SobelVert, this computes left minus right, and there is no Prewitt form with the opposite
   sign. */
NUQI_API NuqStatus nuqiFilterPrewittVertBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* If values rise by 1 per column, the result is -6, while PrewittHoriz gives 6 for the same rise
   per row. */
NUQI_API NuqStatus nuqiFilterPrewittVertBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterPrewittVertBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterPrewittVertBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* The weights along the edge add up to 16, so on straight edges results are 4 times those of 3 x 3
   Sobel. Scale thresholds accordingly when you replace one with the other. */
NUQI_API NuqStatus nuqiFilterScharrHorizMaskBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* Results lie between -4080 and 4080, as 16 * 255 = 4080. */
NUQI_API NuqStatus nuqiFilterScharrHorizMaskBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* Of the 3 x 3 filters here, Scharr saturates first: a difference of 2048 gives 16 * 2048 = 32768,
   stored as 32767. */
NUQI_API NuqStatus nuqiFilterScharrHorizMaskBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterScharrHorizMaskBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* The sign is opposite to that of SobelVert and PrewittVert, so swapping one of these for Scharr
   also flips the direction of the gradient. */
NUQI_API NuqStatus nuqiFilterScharrVertMaskBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* If values rise by 1 per column, the result is 16 * 2 = 32. */
NUQI_API NuqStatus nuqiFilterScharrVertMaskBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterScharrVertMaskBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterScharrVertMaskBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* Only the pixel and its upper left neighbour count, so the border affects just the first row and
   the first column. */
NUQI_API NuqStatus nuqiFilterRobertsDownBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* Results lie between -255 and 255. If values rise by 1 per row and 1 per column, the result is 2,
   while RobertsUp gives 0. */
NUQI_API NuqStatus nuqiFilterRobertsDownBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* A single difference can saturate too: 32767 - (-32768) = 65535 is stored as 32767. */
NUQI_API NuqStatus nuqiFilterRobertsDownBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterRobertsDownBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

/* The upper right neighbour is subtracted, so the border affects the first row and the last
   column. */
NUQI_API NuqStatus nuqiFilterRobertsUpBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* If values rise by 1 per row and fall by 1 per column, the result is 2, while RobertsDown gives
   0. */
NUQI_API NuqStatus nuqiFilterRobertsUpBorder_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterRobertsUpBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterRobertsUpBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
