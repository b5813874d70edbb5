/* Operations on the packed spectra of real images, as written by nuqiFFTFwd and nuqiDFTFwd.
 * <nuqi/fourier.h> describes the format.
 *
 *   nuqiMulPack           multiplies two spectra value by value
 *   nuqiMulPackConj       the same with the conjugate of src2, or of srcDst in place
 *   nuqiPackToCplxExtend  writes the full complex spectrum, with the same width and height
 *   nuqiCplxExtendToPack  packs a full complex spectrum
 *   nuqiMagnitudePack     magnitudes of the full spectrum, with frequency zero at the top left
 *   nuqiPhasePack         phases of the full spectrum, likewise
 *
 * Each channel is a separate spectrum. AC4 forms leave the fourth channel of the destination
 * unchanged. */
#ifndef NUQI_PACKED_SPECTRUM_H
#define NUQI_PACKED_SPECTRUM_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiMulPack_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPack_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPack_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPack_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPack_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPack_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPack_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPack_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiMulPackConj_32f_C1R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPackConj_32f_C1IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPackConj_32f_C3R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPackConj_32f_C3IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPackConj_32f_C4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPackConj_32f_C4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPackConj_32f_AC4R(
    const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,
    int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiMulPackConj_32f_AC4IR(
    const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiCplxExtendToPack_32fc32f_C1R(
    const NuqComplex32f* src, int32_t srcStep, NuqSize srcSize, float* dst, int32_t dstStep);
NUQI_API NuqStatus nuqiCplxExtendToPack_32fc32f_C3R(
    const NuqComplex32f* src, int32_t srcStep, NuqSize srcSize, float* dst, int32_t dstStep);
NUQI_API NuqStatus nuqiPackToCplxExtend_32f32fc_C1R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqComplex32f* dst, int32_t dstStep);

NUQI_API NuqStatus
nuqiMagnitudePackGetBufferSize_32f(int32_t numChannels, NuqSize roiSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiMagnitudePack_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiMagnitudePack_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus
nuqiPhasePackGetBufferSize_32f(int32_t numChannels, NuqSize roiSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiPhasePack_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiPhasePack_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
