/* Adds random noise to an image, in place.
 *
 * nuqiAddRandGauss adds normally distributed noise with a mean and a standard deviation,
 * nuqiAddRandUniform noise that is uniformly distributed between two bounds. Integer results
 * saturate. AC4 forms leave the fourth channel unchanged, except that uniform 32f noise turns a -0
 * there into +0.
 *
 * The noise depends only on the seed. Each call replaces the seed, so that the next call adds
 * different noise. When you add noise row by row, pass on this seed instead of numbering the rows:
 * consecutive numbers as seeds start with correlated noise, which shows as a pattern.
 *
 * In images of integers, Gaussian noise is truncated, so that a standard deviation of 10 around a
 * mean of 0 gives 9.6. Uniform noise is rounded to the nearest, so that the two bounds occur half
 * as often as the values between them. Gaussian noise takes far longer to generate than to add: for
 * many images, generate it once in 16s or 32f, and add parts of it. */
#ifndef NUQI_NOISE_H
#define NUQI_NOISE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiAddRandGauss_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t mean, uint8_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t mean, uint8_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t mean, uint8_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t mean, uint8_t stdDev,
    uint32_t* seed);

NUQI_API NuqStatus nuqiAddRandGauss_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t mean, uint16_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t mean, uint16_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_16u_C4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t mean, uint16_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t mean, uint16_t stdDev,
    uint32_t* seed);

NUQI_API NuqStatus nuqiAddRandGauss_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t mean, int16_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t mean, int16_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_16s_C4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t mean, int16_t stdDev,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t mean, int16_t stdDev,
    uint32_t* seed);

NUQI_API NuqStatus nuqiAddRandGauss_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float mean, float stdDev, uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float mean, float stdDev, uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_32f_C4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float mean, float stdDev, uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandGauss_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float mean, float stdDev, uint32_t* seed);

NUQI_API NuqStatus nuqiAddRandUniform_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t low, uint8_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t low, uint8_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t low, uint8_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint8_t low, uint8_t high,
    uint32_t* seed);

NUQI_API NuqStatus nuqiAddRandUniform_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t low, uint16_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t low, uint16_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_16u_C4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t low, uint16_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, uint16_t low, uint16_t high,
    uint32_t* seed);

NUQI_API NuqStatus nuqiAddRandUniform_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t low, int16_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t low, int16_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_16s_C4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t low, int16_t high,
    uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, int16_t low, int16_t high,
    uint32_t* seed);

NUQI_API NuqStatus nuqiAddRandUniform_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float low, float high, uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float low, float high, uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_32f_C4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float low, float high, uint32_t* seed);
NUQI_API NuqStatus nuqiAddRandUniform_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, float low, float high, uint32_t* seed);

#ifdef __cplusplus
}
#endif

#endif
