/* The smallest and the largest element of every block of an image, written into two images with one
 * element a block. Blocks that reach over the right or the lower edge are cut off there.
 *
 * One of the two images may be missing. min and max receive the extremes of the whole image; either
 * may be missing. */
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
