/* Adaptive thresholds: each pixel is compared with the mean of its neighbourhood.
 *
 *   dst = src > mean - delta ? valGT : valLE
 *
 * A pixel that equals its mean isn't above it. With a delta of 0, nor is one that is hardly above a
 * weighted mean.
 *
 * maskSize is a square with an odd number of pixels a side; its mean is plain (Box) or weighted
 * (Gauss). A sigma that isn't positive stands for 0.15 * maskSize.width + 0.35. A Gauss spec serves
 * any region. The time of Gauss grows with the mask, that of Box hardly. Borders are those of all
 * filters but nuqBorderMirror. Images have one 8u channel. */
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
