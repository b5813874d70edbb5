/* The number of elements between two bounds, inclusive. NaNs aren't counted.
 *
 * C3 and AC4 forms take three lower and three upper bounds and write three counts, one per channel.
 * AC4 forms ignore the fourth channel. */
#ifndef NUQI_COUNT_IN_RANGE_H
#define NUQI_COUNT_IN_RANGE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiCountInRange_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, int32_t* counts, uint8_t lower,
    uint8_t upper);
NUQI_API NuqStatus nuqiCountInRange_8u_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, int32_t* counts, const uint8_t* lower,
    const uint8_t* upper);
NUQI_API NuqStatus nuqiCountInRange_8u_AC4R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, int32_t* counts, const uint8_t* lower,
    const uint8_t* upper);
NUQI_API NuqStatus nuqiCountInRange_32f_C1R(
    const float* src, int32_t srcStep, NuqSize roiSize, int32_t* counts, float lower, float upper);
NUQI_API NuqStatus nuqiCountInRange_32f_C3R(
    const float* src, int32_t srcStep, NuqSize roiSize, int32_t* counts, const float* lower,
    const float* upper);
NUQI_API NuqStatus nuqiCountInRange_32f_AC4R(
    const float* src, int32_t srcStep, NuqSize roiSize, int32_t* counts, const float* lower,
    const float* upper);

#ifdef __cplusplus
}
#endif

#endif
