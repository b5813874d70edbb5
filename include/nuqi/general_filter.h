/* The general filter: each result is the sum of the pixels around it, each multiplied by its own
 * coefficient. The mask lies on the image as it is written, not turned. It has any size; its
 * middle, or the pixel above and left of it where a size is even, lies on the result's place. From
 * 5 x 5 pixels on, a mask that is a column times a row, such as a Gaussian, is faster as two
 * filters; from 20 x 20 on, for floats from 15 x 15 on, others are faster as a convolution if about
 * 100 coefficients or more aren't 0.
 *
 * Whole coefficients come with a divisor, for images of integers; sums of 8u images must stay below
 * 2^31. Doubles are for 64f images, which take no others, and nuqRoundNearestEven. Integer results
 * are saturated and rounded to the nearest. Other modes need whole coefficients and
 * nuqRoundAccurate: alone, nuqRoundZero can turn a mean of 100 into 99. NaNs and infinities spoil
 * all results that have them under the mask, even where its coefficient is 0. A spec serves images
 * of any size. The destination must not overlap the source. */
#ifndef NUQI_GENERAL_FILTER_H
#define NUQI_GENERAL_FILTER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiFilterBorderGetSize(
    NuqSize kernelSize, NuqSize roiSize, NuqDataType dataType, NuqDataType kernelType,
    int32_t numChannels, int32_t* specSize, int32_t* bufferSize);

/* nuqRoundAccurate may be added to the rounding mode of whole coefficients: for 8u images, and for
 * 16s images of one channel under masks of at least 3 x 2 pixels. Elsewhere it is ignored with a
 * warning, and sums are floats, in which large products that cancel out leave a remainder. */
NUQI_API NuqStatus nuqiFilterBorderInit_16s(
    const int16_t* kernel, NuqSize kernelSize, int32_t divisor, NuqDataType dataType,
    int32_t numChannels, NuqRoundMode roundMode, void* spec);
NUQI_API NuqStatus nuqiFilterBorderInit_32f(
    const float* kernel, NuqSize kernelSize, NuqDataType dataType, int32_t numChannels,
    NuqRoundMode roundMode, void* spec);
NUQI_API NuqStatus nuqiFilterBorderInit_64f(
    const double* kernel, NuqSize kernelSize, NuqDataType dataType, int32_t numChannels,
    NuqRoundMode roundMode, void* spec);

/* nuqHintAccurate asks for accurate rounding, every other hint ends it. The offset is added to the
 * results of 8u and 16u images; accurate ones are then rounded down by nuqRoundZero. */
NUQI_API NuqStatus nuqiFilterBorderSetMode(NuqHint hint, int32_t offset, void* spec);

NUQI_API NuqStatus nuqiFilterBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const int16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const int16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const int16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const float* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const float* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const float* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBorder_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const double* borderValue, const void* spec, void* buffer);

/* Without a border: all pixels under the mask must exist. The mask is turned by half a circle, as
 * convolution has it: kernel[i][j] is multiplied by the pixel (anchor.x - j, anchor.y - i) from the
 * result's place. The anchor may lie outside the mask, and the buffer may be null. */
NUQI_API NuqStatus
nuqiFilterGetBufSize_64f_C1R(NuqSize kernelSize, int32_t roiWidth, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilter_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize,
    const double* kernel, NuqSize kernelSize, NuqPoint anchor, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
