/* Discrete cosine transforms (type II, and its inverse) of images of any size, channel by channel.
 *
 * For an image with width W and height H, the forward transform writes to column u and row v the
 * sum of all pixels (x, y) times cos(pi (2x + 1) u / 2W) cos(pi (2y + 1) v / 2H), multiplied by
 * sqrt(2 / W), or sqrt(1 / W) if u is 0, and likewise for v and H. The inverse restores the image.
 * The destination may be the source itself. For blocks of 8 x 8 pixels, <nuqi/dct8x8.h> is ten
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
