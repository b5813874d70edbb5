/* The bilateral filter, which smooths an image but preserves its edges. Each result is a weighted
 * mean of the pixels in a disc around it. Weights are the product of two Gaussians: one of the
 * pixel's distance, and one of its difference in value. With three channels, all share one weight,
 * computed from the sum of their absolute differences.
 *
 * valueVariance and positionVariance are the variances (squared standard deviations) of these
 * Gaussians, in pixel values and in pixels. To remove noise, start with a valueVariance of 4 to 9
 * times that of the noise, and more with three channels. filterKind must be nuqBilateralGauss, and
 * distanceMethod nuqNormL1. With nuqBorderConstant, a null borderValue stands for 0. A spec serves
 * regions of any size. Functions ending in _L need a spec from nuqiFilterBilateralBorderInit_L.
 * Steps may be negative. Source and destination must not overlap.
 *
 * An infinity or a NaN propagates to all results of its channel within the radius. Computing time
 * grows with the square of the radius. */
#ifndef NUQI_BILATERAL_H
#define NUQI_BILATERAL_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiFilterBilateralBorderGetBufferSize(
    NuqBilateralKind filterKind, NuqSize roiSize, int32_t radius, NuqDataType dataType,
    int32_t numChannels, NuqNormType distanceMethod, int32_t* specSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilterBilateralBorderInit(
    NuqBilateralKind filterKind, NuqSize roiSize, int32_t radius, NuqDataType dataType,
    int32_t numChannels, NuqNormType distanceMethod, float valueVariance, float positionVariance,
    void* spec);
NUQI_API NuqStatus nuqiFilterBilateralBorderGetBufferSize_L(
    NuqBilateralKind filterKind, const NuqSizeL* roiSize, int32_t radius, NuqDataType dataType,
    int32_t numChannels, NuqNormType distanceMethod, int64_t* specSize, int64_t* bufferSize);
NUQI_API NuqStatus nuqiFilterBilateralBorderInit_L(
    NuqBilateralKind filterKind, const NuqSizeL* roiSize, int32_t radius, NuqDataType dataType,
    int32_t numChannels, NuqNormType distanceMethod, float valueVariance, float positionVariance,
    void* spec);

NUQI_API NuqStatus nuqiFilterBilateralBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBilateralBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBilateralBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const float* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBilateralBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqBorderType borderType, const float* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBilateralBorder_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqSizeL* roiSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFilterBilateralBorder_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqSizeL* roiSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
