/* Window functions, which fade an image out towards its borders before it is transformed: Bartlett
 * (a triangle) and Hamming (a raised cosine).
 *
 * Functions with Sep are separable: they multiply a window along the rows by one along the columns.
 * In the others, the window depends on a pixel's distance from the centre, relative to half the
 * width and half the height, with an accuracy of one pixel. Regions must have at least 3 x 3
 * pixels. Query the size of the work buffer with the GetBufferSize function of the same window. */
#ifndef NUQI_WINDOW_H
#define NUQI_WINDOW_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus
nuqiWinBartlettGetBufferSize(NuqDataType dataType, NuqSize roiSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiWinBartlett_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinBartlett_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinBartlett_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinBartlett_16u_C1IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinBartlett_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus
nuqiWinBartlett_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);

NUQI_API NuqStatus
nuqiWinBartlettSepGetBufferSize(NuqDataType dataType, NuqSize roiSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiWinBartlettSep_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinBartlettSep_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinBartlettSep_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinBartlettSep_16u_C1IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinBartlettSep_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus
nuqiWinBartlettSep_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);

NUQI_API NuqStatus
nuqiWinHammingGetBufferSize(NuqDataType dataType, NuqSize roiSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiWinHamming_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinHamming_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinHamming_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinHamming_16u_C1IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinHamming_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus
nuqiWinHamming_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);

NUQI_API NuqStatus
nuqiWinHammingSepGetBufferSize(NuqDataType dataType, NuqSize roiSize, int32_t* bufferSize);
NUQI_API NuqStatus nuqiWinHammingSep_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinHammingSep_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinHammingSep_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    void* buffer);
NUQI_API NuqStatus
nuqiWinHammingSep_16u_C1IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus nuqiWinHammingSep_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, void* buffer);
NUQI_API NuqStatus
nuqiWinHammingSep_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
