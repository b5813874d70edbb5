/* Template matching: how well a template fits an image at each position. Good matches have a large
 * correlation (nuqiCrossCorrNorm) or a small squared distance (nuqiSqrDistanceNorm). nuqiMaxIndx
 * and nuqiMinIndx find the best one.
 *
 * algType combines an algorithm, a shape and a normalisation. For an image W pixels wide and a
 * template of w x h pixels, the shapes are:
 *
 *                  columns      the result for the template at (x, y) in the image is at
 *   nuqShapeValid  W - w + 1    (x, y)
 *   nuqShapeSame   W            (x + w / 2, y + h / 2)
 *   nuqShapeFull   W + w - 1    (x + w - 1, y + h - 1)
 *
 * Rows are likewise. Pixels outside the image count as 0. The normalisations are as follows, where
 * E is sqrt(T * I), T is the template's sum of squares, and I that of the image's pixels under it:
 *
 *                            nuqiCrossCorrNorm             nuqiSqrDistanceNorm
 *   nuqNormalizeNone         sum of products               sum of squared differences
 *   nuqNormalizeByEnergy     divided by E                  divided by E
 *   nuqNormalizeCoefficient  the same, means subtracted    -
 *
 * Use nuqNormalizeCoefficient where you can: with the others, bright pixels correlate with any
 * template. To distinguish objects of the same shape by their brightness, such as stars, use
 * nuqiSqrDistanceNorm with nuqNormalizeNone.
 *
 * The template must not be larger than the image. Query the size of the work buffer for the same
 * sizes and algType. The destination must not overlap the sources. 8u results are multiplied by
 * 2^-scaleFactor, rounded and saturated.
 *
 * nuqAlgorithmDirect is the same as nuqAlgorithmAuto. Sums of products carry the rounding errors of
 * a Fourier transform, which also spreads a NaN or an infinity over a block of results. With
 * nuqNormalizeByEnergy, these errors change distances by 1e-6, which is too much if pixels differ
 * by less than a hundredth of their mean. Floats far below 1 can count as 0: scale them up first.
 *
 * Where the image is 0 under the template, or constant with nuqNormalizeCoefficient, E is 0.
 * Correlations are then 0, and distances are multiplied by 2^23 instead of divided by E. If the
 * template itself is 0, or constant with nuqNormalizeCoefficient, all correlations are 0. */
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
