/* Histograms: for each channel, how many elements v lie between each two levels, lower <= v <
 * upper. A channel with n levels has n - 1 counts, which a call replaces. One count for each 8u
 * value takes 257 levels, from 0 to 256.
 *
 * nuqiHistogramInit takes levels that increase, nuqiHistogramUniformInit the first and the last of
 * levels that lie evenly between them. For images of integers, levels with fractions need the
 * former: the latter cuts the fractions off, and warns with nuqWarnAdjusted where levels lie closer
 * than integers. nuqiHistogramGetLevels tells the levels in use. In the query, uniform changes
 * nothing. Images of floats need no work buffer. */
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
