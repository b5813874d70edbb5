/* How well a template fits an image, for each of its places: the larger the correlation or the
 * smaller the squared distance, the better. nuqiMaxIndx and nuqiMinIndx find the best place.
 *
 * algType adds up an algorithm, a shape and a normalisation. nuqAlgorithmDirect is the same as
 * Auto: sums of products carry the rounding of a Fourier transform, which also spreads a NaN or an
 * infinity over a block of results. For an image W pixels wide and a template w x h pixels large,
 * the shapes are:
 *
 *                  columns      a template that lies at (x, y) in the image shows at
 *   nuqShapeValid  W - w + 1    (x, y)
 *   nuqShapeSame   W            (x + w / 2, y + h / 2)
 *   nuqShapeFull   W + w - 1    (x + w - 1, y + h - 1)
 *
 * Rows are likewise, and beyond the image there are zeros. The normalisations, where sqrt(energy)
 * is the root of a sum of squares, are:
 *
 *                            nuqiCrossCorrNorm               nuqiSqrDistanceNorm
 *   nuqNormalizeNone         sum of products                 sum of squared differences
 *   nuqNormalizeByEnergy     divided by both sqrt(energy)    divided by both sqrt(energy)
 *   nuqNormalizeCoefficient  the same, without the means     -
 *
 * Take nuqNormalizeCoefficient where you can: with the others, bright pixels correlate with any
 * template. To tell things of one shape by their brightness, such as stars, take
 * nuqiSqrDistanceNorm with nuqNormalizeNone. With nuqNormalizeByEnergy, rounding changes distances
 * by 1e-6, too much where pixels differ by less than a hundredth of their mean. Where the image is
 * 0 under the template, or has one value with nuqNormalizeCoefficient, a correlation is 0, and
 * nuqNormalizeByEnergy multiplies the distance by 2^23. Floats far below 1 can count as 0: multiply
 * them first. Results of 8u are multiplied by 2 to the power of minus the scale factor, rounded and
 * saturated.
 *
 * The template is not larger than the image. The buffer has the size that is reported for the same
 * sizes and algType, and the destination must not overlap the sources. */
#ifndef NUQI_TEMPLATE_MATCH_H
#define NUQI_TEMPLATE_MATCH_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiCrossCorrNormGetBufferSize(
    NuqSize srcSize, NuqSize tplSize, NuqAlgorithmType algType, int32_t* bufferSize);
NUQI_API NuqStatus nuqiCrossCorrNorm_32f_C1R(
    const float* src, int32_t srcStep, NuqSize srcSize, const float* tpl, int32_t tplStep,
    NuqSize tplSize, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiCrossCorrNorm_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize srcSize, const uint16_t* tpl, int32_t tplStep,
    NuqSize tplSize, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiCrossCorrNorm_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcSize, const uint8_t* tpl, int32_t tplStep,
    NuqSize tplSize, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiCrossCorrNorm_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, NuqSize srcSize, const uint8_t* tpl, int32_t tplStep,
    NuqSize tplSize, uint8_t* dst, int32_t dstStep, int32_t scaleFactor, NuqAlgorithmType algType,
    void* buffer);

NUQI_API NuqStatus nuqiSqrDistanceNormGetBufferSize(
    NuqSize srcSize, NuqSize tplSize, NuqAlgorithmType algType, int32_t* bufferSize);
NUQI_API NuqStatus nuqiSqrDistanceNorm_32f_C1R(
    const float* src, int32_t srcStep, NuqSize srcSize, const float* tpl, int32_t tplStep,
    NuqSize tplSize, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiSqrDistanceNorm_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize srcSize, const uint16_t* tpl, int32_t tplStep,
    NuqSize tplSize, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiSqrDistanceNorm_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcSize, const uint8_t* tpl, int32_t tplStep,
    NuqSize tplSize, float* dst, int32_t dstStep, NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiSqrDistanceNorm_8u_C1RSfs(
    const uint8_t* src, int32_t srcStep, NuqSize srcSize, const uint8_t* tpl, int32_t tplStep,
    NuqSize tplSize, uint8_t* dst, int32_t dstStep, int32_t scaleFactor, NuqAlgorithmType algType,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
