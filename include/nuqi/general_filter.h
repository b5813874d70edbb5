/* The general filter: each result is a weighted sum of the pixels around it. The kernel is applied
 * as it is, not rotated by 180 degrees, and may have any size. Its anchor is the centre, or the
 * pixel above and to the left of the centre where a size is even.
 *
 * Integer coefficients have a divisor and are for images of integers. The sums of 8u images must
 * stay below 2^31. Double coefficients are for 64f images, which accept no others, and need
 * nuqRoundNearestEven. A spec serves images of any size. Source and destination must not overlap.
 *
 * Integer results are saturated and rounded to the nearest. Other rounding modes need integer
 * coefficients and nuqRoundAccurate: without it, nuqRoundZero can turn a mean of 100 into 99. NaNs
 * and infinities propagate to all results that have them under the kernel, even where the
 * coefficient is 0.
 *
 * From 5 x 5 pixels on, a kernel that is the product of a column and a row, such as a Gaussian, is
 * faster as two filters. From 20 x 20 pixels on (15 x 15 for floats), other kernels with about 100
 * or more nonzero coefficients are faster as a convolution (<nuqi/convolution.h>). */
#ifndef NUQI_GENERAL_FILTER_H
#define NUQI_GENERAL_FILTER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiFilterBorderGetSize(
    NuqSize kernelSize, NuqSize roiSize, NuqDataType dataType, NuqDataType kernelType,
    int32_t numChannels, int32_t* specSize, int32_t* bufferSize);

/* With integer coefficients, nuqRoundAccurate can be added to the rounding mode for 8u images, and
 * for 16s images of one channel with kernels of at least 3 x 2 pixels. Elsewhere it is ignored with
 * a warning, and sums are floats: where large products cancel out, a rounding error remains. */
NUQI_API NuqStatus nuqiFilterBorderInit_16s(
    const int16_t* kernel, NuqSize kernelSize, int32_t divisor, NuqDataType dataType,
    int32_t numChannels, NuqRoundMode roundMode, void* spec);
NUQI_API NuqStatus nuqiFilterBorderInit_32f(
    const float* kernel, NuqSize kernelSize, NuqDataType dataType, int32_t numChannels,
    NuqRoundMode roundMode, void* spec);
NUQI_API NuqStatus nuqiFilterBorderInit_64f(
    const double* kernel, NuqSize kernelSize, NuqDataType dataType, int32_t numChannels,
    NuqRoundMode roundMode, void* spec);

/* Changes a spec. nuqHintAccurate turns accurate rounding on, any other hint turns it off. offset
 * is added to each result, and must be 0 except for 8u and 16u images. With an offset, nuqRoundZero
 * rounds accurate results down. */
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

/* A filter without borders: all pixels under the kernel must exist in memory. As in a convolution,
 * the kernel is rotated by 180 degrees: for the result at (x, y), kernel[i][j] is multiplied by the
 * pixel (x + anchor.x - j, y + anchor.y - i). The anchor may lie outside the kernel. The buffer may
 * be null, but this can change the last bits of the results if the kernel is a single column. */
NUQI_API NuqStatus
nuqiFilterGetBufSize_64f_C1R(NuqSize kernelSize, int32_t roiWidth, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilter_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize,
    const double* kernel, NuqSize kernelSize, NuqPoint anchor, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
