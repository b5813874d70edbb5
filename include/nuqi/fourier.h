/* Fourier transforms of images: of 2^orderX by 2^orderY pixels (FFT), or of any size (DFT).
 *
 * For an image with width W and height H, the forward transform writes to column u and row v of the
 * spectrum the sum of all pixels (x, y) times exp(-2 pi i (ux / W + vy / H)). The inverse transform
 * uses exp(+2 pi i ...). flag, a NuqFftFlag, selects which direction divides by W * H, or whether
 * both divide by its square root. hint has no effect.
 *
 * The spectrum of a real image is packed into a real image of the same size. Column 0 and, if the
 * width is even, the last column hold one column of the spectrum each, from top to bottom: a real
 * first value, then pairs of real and imaginary parts, and, if the height is even, a real last
 * value. In all other columns, the pairs lie along the rows. <nuqi/packed_spectrum.h> works on this
 * format. */
#ifndef NUQI_FOURIER_H
#define NUQI_FOURIER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiFFTGetSize_C_32fc(
    int32_t orderX, int32_t orderY, int32_t flag, NuqHint hint, int32_t* specSize,
    int32_t* initSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFFTInit_C_32fc(
    int32_t orderX, int32_t orderY, int32_t flag, NuqHint hint, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiFFTGetSize_R_32f(
    int32_t orderX, int32_t orderY, int32_t flag, NuqHint hint, int32_t* specSize,
    int32_t* initSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiFFTInit_R_32f(
    int32_t orderX, int32_t orderY, int32_t flag, NuqHint hint, void* spec, void* initBuffer);

NUQI_API NuqStatus nuqiDFTGetSize_C_32fc(
    NuqSize roiSize, int32_t flag, NuqHint hint, int32_t* specSize, int32_t* initSize,
    int32_t* bufferSize);
NUQI_API NuqStatus
nuqiDFTInit_C_32fc(NuqSize roiSize, int32_t flag, NuqHint hint, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiDFTGetSize_R_32f(
    NuqSize roiSize, int32_t flag, NuqHint hint, int32_t* specSize, int32_t* initSize,
    int32_t* bufferSize);
NUQI_API NuqStatus
nuqiDFTInit_R_32f(NuqSize roiSize, int32_t flag, NuqHint hint, void* spec, void* initBuffer);

NUQI_API NuqStatus nuqiFFTFwd_CToC_32fc_C1R(
    const NuqComplex32f* src, int32_t srcStep, NuqComplex32f* dst, int32_t dstStep,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTFwd_CToC_32fc_C1IR(
    NuqComplex32f* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiFFTInv_CToC_32fc_C1R(
    const NuqComplex32f* src, int32_t srcStep, NuqComplex32f* dst, int32_t dstStep,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTInv_CToC_32fc_C1IR(
    NuqComplex32f* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiFFTFwd_RToPack_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTFwd_RToPack_32f_C1IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTFwd_RToPack_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTFwd_RToPack_32f_C3IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTFwd_RToPack_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTFwd_RToPack_32f_C4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTFwd_RToPack_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTFwd_RToPack_32f_AC4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiFFTInv_PackToR_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTInv_PackToR_32f_C1IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTInv_PackToR_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTInv_PackToR_32f_C3IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTInv_PackToR_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTInv_PackToR_32f_C4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiFFTInv_PackToR_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiFFTInv_PackToR_32f_AC4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiDFTFwd_CToC_32fc_C1R(
    const NuqComplex32f* src, int32_t srcStep, NuqComplex32f* dst, int32_t dstStep,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTFwd_CToC_32fc_C1IR(
    NuqComplex32f* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiDFTInv_CToC_32fc_C1R(
    const NuqComplex32f* src, int32_t srcStep, NuqComplex32f* dst, int32_t dstStep,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTInv_CToC_32fc_C1IR(
    NuqComplex32f* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiDFTFwd_RToPack_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTFwd_RToPack_32f_C1IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTFwd_RToPack_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTFwd_RToPack_32f_C3IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTFwd_RToPack_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTFwd_RToPack_32f_C4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTFwd_RToPack_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTFwd_RToPack_32f_AC4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiDFTInv_PackToR_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTInv_PackToR_32f_C1IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTInv_PackToR_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTInv_PackToR_32f_C3IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTInv_PackToR_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTInv_PackToR_32f_C4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDFTInv_PackToR_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus
nuqiDFTInv_PackToR_32f_AC4IR(float* srcDst, int32_t srcDstStep, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
