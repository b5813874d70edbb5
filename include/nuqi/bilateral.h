/* The bilateral filter smooths an image and keeps its edges: each result is the mean of the pixels
 * in a disc around it, weighted by Gaussians of their distance and of the difference of their
 * values. Three channels share one weight, from the sum of their differences. An infinity or a NaN
 * spoils its channel within the radius. The time grows with the square of the radius.
 *
 * valueVariance and positionVariance are squares of standard deviations, in pixel values and in
 * pixels. A spec serves any region. Functions ending in _L go with specs built by
 * nuqiFilterBilateralBorderInit_L. Only nuqBilateralGauss and nuqNormL1 are known. A constant
 * border without a value is 0. Steps may be negative. The destination must not overlap the
 * source. */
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
