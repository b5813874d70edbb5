/* How well a template fits an image, for each of its places: the larger the correlation or the
 * smaller the squared distance, the better.
 *
 * algType adds up three choices. An algorithm: nuqAlgorithmAuto, nuqAlgorithmDirect or
 * nuqAlgorithmFft. A shape: nuqShapeFull gives results wherever template and image touch,
 * nuqShapeValid where the whole template lies in the image, and nuqShapeSame where the template's
 * middle does. Beyond the image there are zeros. A normalisation, below, where sqrt(energy) is the
 * root of a sum of squares:
 *
 *                            nuqiCrossCorrNorm               nuqiSqrDistanceNorm
 *   nuqNormalizeNone         sum of products                 sum of squared differences
 *   nuqNormalizeByEnergy     divided by both sqrt(energy)    divided by both sqrt(energy)
 *   nuqNormalizeCoefficient  the same, without the means     -
 *
 * A correlation with pixels that are all zero, or all alike where means are taken off, is 0; a
 * distance is multiplied by 2^23 there. Results of 8u are multiplied by 2 to the power of minus the
 * scale factor, rounded and saturated.
 *
 * The template is not larger than the image. The buffer has the size that is reported for the same
 * sizes and algType, and the destination must not overlap the sources. */
#ifndef NUQI_TEMPLATE_MATCH_H
#define NUQI_TEMPLATE_MATCH_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiCrossCorrNormGetBufferSize(NuqSize srcSize, NuqSize tplSize,
                                                  NuqAlgorithmType algType, int32_t* bufferSize);
NUQI_API NuqStatus nuqiCrossCorrNorm_32f_C1R(const float* src, int32_t srcStep, NuqSize srcSize,
                                             const float* tpl, int32_t tplStep, NuqSize tplSize,
                                             float* dst, int32_t dstStep, NuqAlgorithmType algType,
                                             void* buffer);
NUQI_API NuqStatus nuqiCrossCorrNorm_16u32f_C1R(const uint16_t* src, int32_t srcStep,
                                                NuqSize srcSize, const uint16_t* tpl,
                                                int32_t tplStep, NuqSize tplSize, float* dst,
                                                int32_t dstStep, NuqAlgorithmType algType,
                                                void* buffer);
NUQI_API NuqStatus nuqiCrossCorrNorm_8u32f_C1R(const uint8_t* src, int32_t srcStep, NuqSize srcSize,
                                               const uint8_t* tpl, int32_t tplStep, NuqSize tplSize,
                                               float* dst, int32_t dstStep,
                                               NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiCrossCorrNorm_8u_C1RSfs(const uint8_t* src, int32_t srcStep, NuqSize srcSize,
                                               const uint8_t* tpl, int32_t tplStep, NuqSize tplSize,
                                               uint8_t* dst, int32_t dstStep, int32_t scaleFactor,
                                               NuqAlgorithmType algType, void* buffer);

NUQI_API NuqStatus nuqiSqrDistanceNormGetBufferSize(NuqSize srcSize, NuqSize tplSize,
                                                    NuqAlgorithmType algType, int32_t* bufferSize);
NUQI_API NuqStatus nuqiSqrDistanceNorm_32f_C1R(const float* src, int32_t srcStep, NuqSize srcSize,
                                               const float* tpl, int32_t tplStep, NuqSize tplSize,
                                               float* dst, int32_t dstStep,
                                               NuqAlgorithmType algType, void* buffer);
NUQI_API NuqStatus nuqiSqrDistanceNorm_16u32f_C1R(const uint16_t* src, int32_t srcStep,
                                                  NuqSize srcSize, const uint16_t* tpl,
                                                  int32_t tplStep, NuqSize tplSize, float* dst,
                                                  int32_t dstStep, NuqAlgorithmType algType,
                                                  void* buffer);
NUQI_API NuqStatus nuqiSqrDistanceNorm_8u32f_C1R(const uint8_t* src, int32_t srcStep,
                                                 NuqSize srcSize, const uint8_t* tpl,
                                                 int32_t tplStep, NuqSize tplSize, float* dst,
                                                 int32_t dstStep, NuqAlgorithmType algType,
                                                 void* buffer);
NUQI_API NuqStatus nuqiSqrDistanceNorm_8u_C1RSfs(const uint8_t* src, int32_t srcStep,
                                                 NuqSize srcSize, const uint8_t* tpl,
                                                 int32_t tplStep, NuqSize tplSize, uint8_t* dst,
                                                 int32_t dstStep, int32_t scaleFactor,
                                                 NuqAlgorithmType algType, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
