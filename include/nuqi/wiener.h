/* The adaptive Wiener filter, which removes noise: the larger the share of noise in the variance
 * under the mask, the closer a result is to the mean.
 *
 * Masks have at least 2 x 2 pixels. anchor is the number of the mask's pixels to the right of the
 * result's pixel and below it. There is no border: all pixels under the masks must exist in memory
 * (<nuqi/copy_border.h> creates them) and be finite. The destination must not overlap them. Query
 * the size of the work buffer with 4 channels for AC4.
 *
 * noise is an array with one level per channel (three for AC4), at least 0 and below 1: the
 * variance of the noise divided by the squared range of the data. This range is 255 for 8u and
 * 65535 for 16s. For 32f it is that of all pixels under the masks, in all channels together, and so
 * differs from strip to strip.
 *
 * If any level is below 2^-23, all levels are estimated from the mean variance and written back to
 * noise. Details of the image then count as noise. For 16s, levels are that low if the noise has a
 * standard deviation below 22.6. 32f channels can be returned unchanged if the standard deviation
 * of their noise is below 0.0002: scale them up first. */
#ifndef NUQI_WIENER_H
#define NUQI_WIENER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiFilterWienerGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, int32_t channels, int32_t* bufferSize);

NUQI_API NuqStatus nuqiFilterWiener_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);

NUQI_API NuqStatus nuqiFilterWiener_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);

NUQI_API NuqStatus nuqiFilterWiener_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);
NUQI_API NuqStatus nuqiFilterWiener_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor, float* noise, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
