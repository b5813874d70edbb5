/* Median filters, channel by channel.
 *
 *   nuqiFilterMedianBorder             any mask of odd width and height
 *   nuqiFilterMedian                   the same, with an anchor and without a border
 *   nuqiFilterMedianCross              a cross of 5 (nuqMask3x3) or 9 pixels (nuqMask5x5)
 *   nuqiFilterMedianWeightedCenter3x3  counts the centre pixel weight times
 *   nuqiFilterMedianColor              the pixel under a square mask whose colour is nearest to all
 *                                      others: the first with the smallest sum of absolute
 *                                      differences over all channels
 *
 * nuqiFilterMedianBorder takes the border types that <nuqi/types.h> lists for filters, except
 * nuqBorderMirror, and negative steps. Query the size of its work buffer for the same type and
 * number of channels (4 for AC4). With one channel, source and destination may be the same image.
 *
 * For the other functions, all pixels under the mask must exist in memory; <nuqi/copy_border.h>
 * creates those around an image. anchor is the position of the result's pixel in the mask. An even
 * weight is replaced by the next lower odd one, with the warning nuqWarnEvenWeight.
 *
 * AC4 forms leave the fourth channel of the destination unchanged.
 *
 * Results with a NaN under the mask are invalid. In nuqiFilterMedianColor, infinities and values a
 * million times as large as the others have the same effect, which also extends to a few results
 * further to the right.
 *
 * For 8u images, computing time grows more than a hundredfold from 3 x 3 to 11 x 11 pixels, and
 * stays constant beyond that. */
#ifndef NUQI_MEDIAN_H
#define NUQI_MEDIAN_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiFilterMedianBorderGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilterMedianBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, uint16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMedianBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, float borderValue, void* buffer);

NUQI_API NuqStatus nuqiFilterMedianGetBufferSize_32f(
    NuqSize roiSize, NuqSize maskSize, int32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilterMedianGetBufferSize_64f(
    NuqSize roiSize, NuqSize maskSize, int32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilterMedian_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, void* buffer);
NUQI_API NuqStatus nuqiFilterMedian_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, void* buffer);
NUQI_API NuqStatus nuqiFilterMedian_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, void* buffer);

NUQI_API NuqStatus nuqiFilterMedianCross_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianCross_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianWeightedCenter3x3_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t weight);

NUQI_API NuqStatus nuqiFilterMedianColor_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianColor_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianColor_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianColor_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianColor_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);
NUQI_API NuqStatus nuqiFilterMedianColor_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask);

#ifdef __cplusplus
}
#endif

#endif
