/* The minimum and the maximum of every block of an image, written to two images with one element
 * per block. Blocks that extend beyond the right or lower edge are clipped there.
 *
 * blockMin or blockMax may be null, but not both. min and max receive the minimum and maximum of
 * the whole image; each may be null. */
#ifndef NUQI_BLOCK_MIN_MAX_H
#define NUQI_BLOCK_MIN_MAX_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiBlockMinMax_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* blockMin, int32_t blockMinStep,
    uint8_t* blockMax, int32_t blockMaxStep, NuqSize blockSize, uint8_t* min, uint8_t* max);
NUQI_API NuqStatus nuqiBlockMinMax_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* blockMin, int32_t blockMinStep,
    uint16_t* blockMax, int32_t blockMaxStep, NuqSize blockSize, uint16_t* min, uint16_t* max);
NUQI_API NuqStatus nuqiBlockMinMax_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* blockMin, int32_t blockMinStep,
    int16_t* blockMax, int32_t blockMaxStep, NuqSize blockSize, int16_t* min, int16_t* max);
NUQI_API NuqStatus nuqiBlockMinMax_32f_C1R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* blockMin, int32_t blockMinStep,
    float* blockMax, int32_t blockMaxStep, NuqSize blockSize, float* min, float* max);

#ifdef __cplusplus
}
#endif

#endif
