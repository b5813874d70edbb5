/* Fourier transforms of images: powers of two (FFT) and any size (DFT). An FFT is 2^orderX wide and
 * 2^orderY high.
 *
 * The forward transform of an image with width W and height H is the sum of all pixels (x, y) times
 * exp(-2 pi i (ux / W + vy / H)), for the column u and the row v of the spectrum; the inverse has
 * exp(+2 pi i ...). The flag, a NuqFftFlag, says which direction divides by W * H, or both by its
 * square root. The hint changes nothing.
 *
 * The spectrum of a real image is as large as the image. From top to bottom, column 0 and, with an
 * even width, the last one hold the real first value, then pairs of real and imaginary parts, and,
 * with an even height, a real last value. The other columns are pairs along the rows. */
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
