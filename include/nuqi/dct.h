/* Cosine transforms of images of any size, each channel on its own.
 *
 * The forward transform of an image with width W and height H is, for the column u and the row v,
 * the sum of all pixels (x, y) times cos(pi (2x + 1) u / 2W) cos(pi (2y + 1) v / 2H), times the
 * square root of 2 / W, or of 1 / W for u = 0, and the same for v. The inverse gives the image
 * back. The destination may be the source itself. For blocks of 8 x 8, dct8x8.h does the same ten
 * times as fast. */
#ifndef NUQI_DCT_H
#define NUQI_DCT_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus
nuqiDCTFwdGetSize_32f(NuqSize roiSize, int32_t* specSize, int32_t* initSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiDCTFwdInit_32f(void* spec, NuqSize roiSize, void* initBuffer);
NUQI_API NuqStatus nuqiDCTFwd_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDCTFwd_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDCTFwd_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDCTFwd_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);

NUQI_API NuqStatus
nuqiDCTInvGetSize_32f(NuqSize roiSize, int32_t* specSize, int32_t* initSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiDCTInvInit_32f(void* spec, NuqSize roiSize, void* initBuffer);
NUQI_API NuqStatus nuqiDCTInv_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDCTInv_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDCTInv_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiDCTInv_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
