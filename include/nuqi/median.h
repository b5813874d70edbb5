/* Medians of the pixels around each pixel, channel by channel.
 *
 * nuqiFilterMedianBorder takes any mask of odd width and height, all borders but nuqBorderMirror,
 * and negative steps. With one channel, source and destination may be the same image. The others
 * take all pixels under the mask from memory: nuqiFilterMedian has a mask whose anchor lies over
 * the pixel, nuqiFilterMedianCross a cross of 5 (nuqMask3x3) or 9 pixels (nuqMask5x5), and
 * nuqiFilterMedianWeightedCenter3x3 counts the pixel in the middle several times, an odd number; it
 * returns nuqWarnEvenWeight where it took the number below an even one.
 *
 * From 3 x 3 to 11 x 11 pixels, the time for 8u images grows more than a hundredfold, and then no
 * more.
 *
 * nuqiFilterMedianColor gives the pixel whose colour is nearest to all others under a square mask:
 * the first with the smallest sum of absolute differences over all channels.
 *
 * NaNs spoil the results that have them under the mask. In nuqiFilterMedianColor so do infinities
 * and values a million times as large as the others, and a few results further to the right are
 * spoiled, too.
 *
 * AC4 leaves the fourth channel as it is. */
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
