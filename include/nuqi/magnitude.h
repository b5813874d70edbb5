/* Magnitudes and phases of complex images, and complex images from magnitudes and phases.
 *
 * Phases are in radians, from -pi to pi. Magnitudes above 1.8e19 become infinity; those below
 * 1.1e-19 lose precision or become 0. The two sources of nuqiPolarToCart have the same step.
 *
 * To split n complex pixels into real and imaginary parts, use nuqiTranspose_32f_C1R on them as an
 * image of size {2, n} with a step of 8. To join two planes that lie one below the other, use it
 * with the size {n, 2}. */
#ifndef NUQI_MAGNITUDE_H
#define NUQI_MAGNITUDE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiMagnitude_32fc32f_C1R(
    const NuqComplex32f* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMagnitude_32fc32f_C3R(
    const NuqComplex32f* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiPhase_32fc32f_C1R(
    const NuqComplex32f* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiPhase_32fc32f_C3R(
    const NuqComplex32f* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiPolarToCart_32fc_C1R(
    const float* srcMagnitude, const float* srcPhase, int32_t srcStep, NuqSize roiSize,
    NuqComplex32f* dst, int32_t dstStep);
NUQI_API NuqStatus nuqiPolarToCart_32fc_C3R(
    const float* srcMagnitude, const float* srcPhase, int32_t srcStep, NuqSize roiSize,
    NuqComplex32f* dst, int32_t dstStep);

#ifdef __cplusplus
}
#endif

#endif
