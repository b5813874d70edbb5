/* Random noise added to an image in place.
 *
 * nuqiAddRandGauss adds normally distributed numbers with a mean and a standard deviation,
 * nuqiAddRandUniform numbers that are equally likely between two bounds. Integers saturate.
 * Gaussian noise on them is rounded towards 0, so that a deviation of 10 around a mean of 0 gives
 * 9.6; uniform noise is rounded to the nearest, so that the two bounds come half as often as the
 * values between them. AC4 forms add nothing to the fourth channel. Gaussian noise takes far longer
 * to make than to add: for many images, make it once, in 16s or 32f, and add parts of it.
 *
 * The numbers depend on nothing but the seed, which each call replaces, so that the next one brings
 * other noise. Pass it on from row to row, too: seeds that follow one another begin with related
 * noise, which shows as a pattern. */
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
