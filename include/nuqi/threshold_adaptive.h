/* Adaptive thresholds: each pixel is compared with the mean of its neighbourhood.
 *
 *   dst = src > mean - delta ? valGT : valLE
 *
 * The mean is unweighted (Box) or weighted by a Gaussian (Gauss). maskSize must be a square with an
 * odd number of pixels a side. A sigma of 0 or less stands for 0.15 * maskSize.width + 0.35. A spec
 * for Gauss serves regions of any size. borderType takes the values that <nuqi/types.h> lists for
 * filters, except nuqBorderMirror. Images have one 8u channel.
 *
 * A pixel that equals the mean doesn't count as above it. With a delta of 0 and Gauss, neither does
 * one that is only slightly above. The computing time of Gauss grows with the mask, while that of
 * Box hardly does. */
#ifndef NUQI_THRESHOLD_ADAPTIVE_H
#define NUQI_THRESHOLD_ADAPTIVE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiThresholdAdaptiveBoxGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);
NUQI_API NuqStatus nuqiThresholdAdaptiveBox_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, float delta, uint8_t valGT, uint8_t valLE, NuqBorderType borderType,
    uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiThresholdAdaptiveBox_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqSize maskSize, float delta,
    uint8_t valGT, uint8_t valLE, NuqBorderType borderType, uint8_t borderValue, void* buffer);

NUQI_API NuqStatus nuqiThresholdAdaptiveGaussGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels, int32_t* specSize,
    int32_t* bufferSize);
NUQI_API NuqStatus nuqiThresholdAdaptiveGaussInit(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels, float sigma,
    void* spec);
NUQI_API NuqStatus nuqiThresholdAdaptiveGauss_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    float delta, uint8_t valGT, uint8_t valLE, NuqBorderType borderType, uint8_t borderValue,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqiThresholdAdaptiveGauss_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, float delta, uint8_t valGT, uint8_t valLE,
    NuqBorderType borderType, uint8_t borderValue, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
