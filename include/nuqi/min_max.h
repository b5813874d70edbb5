/* The smallest and the largest element of each channel: one value for C1, three for C3 and AC4,
 * whose fourth channel doesn't count, four for C4. Steps may be negative.
 *
 * Floats: in C3, C4 and AC4, a channel of nothing but +infinity has the largest finite float as its
 * nuqiMin, and one of nothing but -infinity has the lowest as its nuqiMax. nuqiMinMax looks at no
 * more rows once all channels have both of these floats, and so misses infinities further down.
 *
 * Where there may be NaNs, use nuqiMinMax: it passes over them, but one in the first pixel is its
 * channel's result. nuqiMin and nuqiMax can forget what came before a NaN, and give one from the
 * last row. */
#ifndef NUQI_MIN_MAX_H
#define NUQI_MIN_MAX_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus
nuqiMin_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min);
NUQI_API NuqStatus
nuqiMin_8u_C3R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min);
NUQI_API NuqStatus
nuqiMin_8u_C4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min);
NUQI_API NuqStatus
nuqiMin_8u_AC4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min);
NUQI_API NuqStatus
nuqiMin_16u_C1R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min);
NUQI_API NuqStatus
nuqiMin_16u_C3R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min);
NUQI_API NuqStatus
nuqiMin_16u_C4R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min);
NUQI_API NuqStatus
nuqiMin_16u_AC4R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min);
NUQI_API NuqStatus
nuqiMin_16s_C1R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min);
NUQI_API NuqStatus
nuqiMin_16s_C3R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min);
NUQI_API NuqStatus
nuqiMin_16s_C4R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min);
NUQI_API NuqStatus
nuqiMin_16s_AC4R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min);
NUQI_API NuqStatus nuqiMin_32f_C1R(const float* src, int32_t srcStep, NuqSize roiSize, float* min);
NUQI_API NuqStatus nuqiMin_32f_C3R(const float* src, int32_t srcStep, NuqSize roiSize, float* min);
NUQI_API NuqStatus nuqiMin_32f_C4R(const float* src, int32_t srcStep, NuqSize roiSize, float* min);
NUQI_API NuqStatus nuqiMin_32f_AC4R(const float* src, int32_t srcStep, NuqSize roiSize, float* min);

NUQI_API NuqStatus
nuqiMax_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max);
NUQI_API NuqStatus
nuqiMax_8u_C3R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max);
NUQI_API NuqStatus
nuqiMax_8u_C4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max);
NUQI_API NuqStatus
nuqiMax_8u_AC4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max);
NUQI_API NuqStatus
nuqiMax_16u_C1R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max);
NUQI_API NuqStatus
nuqiMax_16u_C3R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max);
NUQI_API NuqStatus
nuqiMax_16u_C4R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max);
NUQI_API NuqStatus
nuqiMax_16u_AC4R(const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max);
NUQI_API NuqStatus
nuqiMax_16s_C1R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max);
NUQI_API NuqStatus
nuqiMax_16s_C3R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max);
NUQI_API NuqStatus
nuqiMax_16s_C4R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max);
NUQI_API NuqStatus
nuqiMax_16s_AC4R(const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max);
NUQI_API NuqStatus nuqiMax_32f_C1R(const float* src, int32_t srcStep, NuqSize roiSize, float* max);
NUQI_API NuqStatus nuqiMax_32f_C3R(const float* src, int32_t srcStep, NuqSize roiSize, float* max);
NUQI_API NuqStatus nuqiMax_32f_C4R(const float* src, int32_t srcStep, NuqSize roiSize, float* max);
NUQI_API NuqStatus nuqiMax_32f_AC4R(const float* src, int32_t srcStep, NuqSize roiSize, float* max);

NUQI_API NuqStatus
nuqiMinMax_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, uint8_t* max);
NUQI_API NuqStatus
nuqiMinMax_8u_C3R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, uint8_t* max);
NUQI_API NuqStatus
nuqiMinMax_8u_C4R(const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, uint8_t* max);
NUQI_API NuqStatus nuqiMinMax_8u_AC4R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, uint8_t* max);
NUQI_API NuqStatus nuqiMinMax_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, uint16_t* max);
NUQI_API NuqStatus nuqiMinMax_16u_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, uint16_t* max);
NUQI_API NuqStatus nuqiMinMax_16u_C4R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, uint16_t* max);
NUQI_API NuqStatus nuqiMinMax_16u_AC4R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, uint16_t* max);
NUQI_API NuqStatus nuqiMinMax_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int16_t* max);
NUQI_API NuqStatus nuqiMinMax_16s_C3R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int16_t* max);
NUQI_API NuqStatus nuqiMinMax_16s_C4R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int16_t* max);
NUQI_API NuqStatus nuqiMinMax_16s_AC4R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int16_t* max);
NUQI_API NuqStatus
nuqiMinMax_32f_C1R(const float* src, int32_t srcStep, NuqSize roiSize, float* min, float* max);
NUQI_API NuqStatus
nuqiMinMax_32f_C3R(const float* src, int32_t srcStep, NuqSize roiSize, float* min, float* max);
NUQI_API NuqStatus
nuqiMinMax_32f_C4R(const float* src, int32_t srcStep, NuqSize roiSize, float* min, float* max);
NUQI_API NuqStatus
nuqiMinMax_32f_AC4R(const float* src, int32_t srcStep, NuqSize roiSize, float* min, float* max);

#ifdef __cplusplus
}
#endif

#endif
