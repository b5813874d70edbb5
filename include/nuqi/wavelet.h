/* One level of a wavelet transform with the caller's filters: the forward transform splits an image
 * into four of half its width and height, and the inverse joins them again.
 *
 * Filters have at least 2 taps. With taps t and anchor a, the result at position n is the sum of
 * t[m] times the element at n + a - m. The forward transform keeps the results at even positions.
 * The inverse transform first inserts a zero after each element. For example, forward taps
 * (1/2, 1/2) and (-1/2, 1/2) with anchors 1 are inverted by (1, 1) and (1, -1) with anchors 0.
 *
 * The horizontal detail is low-pass along the rows and high-pass down the columns, the vertical
 * detail the other way round. There are no borders: all pixels that the filters reach must exist in
 * memory. */
#ifndef NUQI_WAVELET_H
#define NUQI_WAVELET_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiWTFwdGetSize_32f(
    int32_t numChannels, int32_t lenLow, int32_t anchorLow, int32_t lenHigh, int32_t anchorHigh,
    int32_t* specSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiWTFwdInit_32f_C1R(
    void* spec, const float* tapsLow, int32_t lenLow, int32_t anchorLow, const float* tapsHigh,
    int32_t lenHigh, int32_t anchorHigh);
NUQI_API NuqStatus nuqiWTFwdInit_32f_C3R(
    void* spec, const float* tapsLow, int32_t lenLow, int32_t anchorLow, const float* tapsHigh,
    int32_t lenHigh, int32_t anchorHigh);
NUQI_API NuqStatus nuqiWTFwd_32f_C1R(
    const float* src, int32_t srcStep, float* approxDst, int32_t approxStep, float* horzDetailDst,
    int32_t horzDetailStep, float* vertDetailDst, int32_t vertDetailStep, float* diagDetailDst,
    int32_t diagDetailStep, NuqSize dstRoiSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWTFwd_32f_C3R(
    const float* src, int32_t srcStep, float* approxDst, int32_t approxStep, float* horzDetailDst,
    int32_t horzDetailStep, float* vertDetailDst, int32_t vertDetailStep, float* diagDetailDst,
    int32_t diagDetailStep, NuqSize dstRoiSize, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiWTInvGetSize_32f(
    int32_t numChannels, int32_t lenLow, int32_t anchorLow, int32_t lenHigh, int32_t anchorHigh,
    int32_t* specSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiWTInvInit_32f_C1R(
    void* spec, const float* tapsLow, int32_t lenLow, int32_t anchorLow, const float* tapsHigh,
    int32_t lenHigh, int32_t anchorHigh);
NUQI_API NuqStatus nuqiWTInvInit_32f_C3R(
    void* spec, const float* tapsLow, int32_t lenLow, int32_t anchorLow, const float* tapsHigh,
    int32_t lenHigh, int32_t anchorHigh);
NUQI_API NuqStatus nuqiWTInv_32f_C1R(
    const float* approxSrc, int32_t approxStep, const float* horzDetailSrc, int32_t horzDetailStep,
    const float* vertDetailSrc, int32_t vertDetailStep, const float* diagDetailSrc,
    int32_t diagDetailStep, NuqSize srcRoiSize, float* dst, int32_t dstStep, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiWTInv_32f_C3R(
    const float* approxSrc, int32_t approxStep, const float* horzDetailSrc, int32_t horzDetailStep,
    const float* vertDetailSrc, int32_t vertDetailStep, const float* diagDetailSrc,
    int32_t diagDetailStep, NuqSize srcRoiSize, float* dst, int32_t dstStep, const void* spec,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
