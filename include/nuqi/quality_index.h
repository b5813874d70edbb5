/* The universal quality index of two images, channel by channel. C1 forms write one float, C3 and
 * AC4 forms three.
 *
 *   4 * covariance * mean1 * mean2 / ((variance1 + variance2) * (mean1^2 + mean2^2))
 *
 * Apart from rounding errors, it lies between -1 and 1, and is 1 for identical images. If the
 * denominator is almost 0, as for two images that are constant, or black except for a few faint
 * pixels, the result is a NaN and the call returns nuqErrQualityDenominator. This also happens with
 * floats far below 1: scale them up first. */
#ifndef NUQI_QUALITY_INDEX_H
#define NUQI_QUALITY_INDEX_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiQualityIndexGetBufferSize(
    NuqDataType srcType, NuqChannelLayout channels, NuqSize roiSize, int32_t* bufferSize);

NUQI_API NuqStatus nuqiQualityIndex_8u32f_C1R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_8u32f_C3R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_8u32f_AC4R(
    const uint8_t* src1, int32_t src1Step, const uint8_t* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_16u32f_C1R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_16u32f_C3R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_16u32f_AC4R(
    const uint16_t* src1, int32_t src1Step, const uint16_t* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);
NUQI_API NuqStatus nuqiQualityIndex_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, NuqSize roiSize,
    float* value, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
