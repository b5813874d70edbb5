/* The sum of absolute differences (SAD) between a template and an image, for every position at
 * which the template lies within the image.
 *
 * The destination has srcRoiSize.width - tplRoiSize.width + 1 columns, and rows likewise. Its
 * element at (x, y) compares the template with the part of the image that starts at (x, y). algType
 * must be nuqShapeValid. No work buffer is needed: its reported size is 0. The destination must not
 * overlap the source or the template.
 *
 * Integer results are multiplied by 2^-scaleFactor, rounded half to even and saturated. scaleFactor
 * ranges from 0 to 31. For a single position in an image of floats, nuqiNormDiff_L1 is faster. */
#ifndef NUQI_SAD_H
#define NUQI_SAD_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiSADGetBufferSize(
    NuqSize srcRoiSize, NuqSize tplRoiSize, NuqDataType dataType, int32_t numChannels,
    NuqAlgorithmType algType, int32_t* bufferSize);

NUQI_API NuqStatus nuqiSAD_8u32s_C1RSfs(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, const uint8_t* tpl, int32_t tplStep,
    NuqSize tplRoiSize, int32_t* dst, int32_t dstStep, NuqAlgorithmType algType,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSAD_16u32s_C1RSfs(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, const uint16_t* tpl, int32_t tplStep,
    NuqSize tplRoiSize, int32_t* dst, int32_t dstStep, NuqAlgorithmType algType,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSAD_16s32s_C1RSfs(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, const int16_t* tpl, int32_t tplStep,
    NuqSize tplRoiSize, int32_t* dst, int32_t dstStep, NuqAlgorithmType algType,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiSAD_32f_C1R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, const float* tpl, int32_t tplStep,
    NuqSize tplRoiSize, float* dst, int32_t dstStep, NuqAlgorithmType algType);

#ifdef __cplusplus
}
#endif

#endif
