/* Histograms: for each channel, the number of elements v between each two neighbouring levels,
 * lower <= v < upper. A channel with n levels has n - 1 counts, which each call overwrites. For one
 * count per 8u value, use 257 levels from 0 to 256.
 *
 * nuqiHistogramInit takes increasing levels. nuqiHistogramUniformInit takes the first and the last
 * of evenly spaced levels. For images of integers, use nuqiHistogramInit if levels have fractions:
 * nuqiHistogramUniformInit truncates them, and returns nuqWarnAdjusted if levels are less than 1
 * apart. nuqiHistogramGetLevels returns the levels in use. The uniform argument of the size query
 * has no effect. Images of floats need no work buffer. */
#ifndef NUQI_HISTOGRAM_H
#define NUQI_HISTOGRAM_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiHistogramGetBufferSize(
    NuqDataType dataType, NuqSize roiSize, const int32_t levelCounts[], int32_t channels,
    int32_t uniform, int32_t* specSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiHistogramInit(
    NuqDataType dataType, const float* const levels[], const int32_t levelCounts[],
    int32_t channels, void* spec);
NUQI_API NuqStatus nuqiHistogramUniformInit(
    NuqDataType dataType, const float lowerLevels[], const float upperLevels[],
    const int32_t levelCounts[], int32_t channels, void* spec);
NUQI_API NuqStatus nuqiHistogramGetLevels(const void* spec, float* const levels[]);

NUQI_API NuqStatus nuqiHistogram_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint32_t hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_8u_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_8u_C4R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint32_t hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_16u_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_16u_C4R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, uint32_t hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_16s_C3R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_16s_C4R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_32f_C1R(
    const float* src, int32_t srcStep, NuqSize roiSize, uint32_t hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_32f_C3R(
    const float* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiHistogram_32f_C4R(
    const float* src, int32_t srcStep, NuqSize roiSize, uint32_t* const hist[], const void* spec,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
