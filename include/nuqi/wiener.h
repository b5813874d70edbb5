/* The adaptive Wiener filter takes noise out of an image: the more of the variance under the mask
 * is noise, the closer a pixel comes to the mean.
 *
 * The noise level of each channel is the noise's variance divided by the squared range of the data,
 * from 0 to below 1. The range is 255 or 65535, and for 32f that of all pixels under the masks, in
 * all channels together, which differs from strip to strip. If a level is below 2^-23, which for
 * 16s takes in noise with a deviation of up to 22.6, all are estimated from the mean variance, in
 * which the picture's details count as noise, and written back. Channels of floats whose noise
 * deviates by less than 0.0003 can come back unchanged: multiply them first.
 *
 * Masks have at least 2 x 2 pixels. The anchor counts the pixels of the mask to the right of the
 * result's place and below it. No border is made: all pixels under the masks must exist, and be
 * finite. The destination must not overlap them. The buffer for AC4 is that for 4 channels. */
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
