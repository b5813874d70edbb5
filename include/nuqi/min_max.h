/* The minimum and the maximum of each channel. C1 forms write one value, C3 and AC4 forms three, C4
 * forms four. AC4 forms ignore the fourth channel. Steps may be negative.
 *
 * For images that may contain NaNs, use nuqiMinMax: it skips them, unless the first pixel is one,
 * which then is the result of its channel. nuqiMin and nuqiMax can discard what they found before a
 * NaN, and return a NaN from the last row.
 *
 * Infinities can be missed. In C3, C4 and AC4 forms, nuqiMin returns the largest finite float for a
 * channel that contains only +infinity, and nuqiMax the lowest for one that contains only
 * -infinity. nuqiMinMax stops reading after the row in which all channels have had both of these
 * finite floats, and misses infinities further down. */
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
