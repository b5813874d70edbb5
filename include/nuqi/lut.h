/* Lookup tables defined by levels and values: each channel has a list of levels, and a value for
 * each.
 *
 * With nuqInterNearest, an element between two levels gets the value of the lower one.
 * nuqInterLinear and nuqInterCubic interpolate between the surrounding values. Elements below the
 * first level, and those at or above the last, stay unchanged: to change all 8u values, end with
 * level 256. Levels must increase, and for integers only the last may lie above the type's range.
 * Neither is checked. Integer results are rounded, halves mostly up, and saturated.
 *
 * AC4 forms have lists for three channels, and leave the fourth channel of the destination
 * unchanged. A spec serves images of any size. Cubic interpolation needs at least four levels in
 * every channel; if one has fewer, all channels are interpolated linearly.
 *
 * Floats are looked up several times as fast if the levels are evenly spaced. Otherwise, the time
 * grows with their number. A gamma curve is faster still with nuqiLn, nuqiMulC and nuqiExp, and a
 * polynomial with nuqiDotProdCol_32f_L2, which weights and adds powers of the image. */
#ifndef NUQI_LUT_H
#define NUQI_LUT_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiLUT_GetSize(
    NuqInterpolation interpolation, NuqDataType dataType, NuqChannelLayout channels,
    NuqSize roiSize, const int32_t levelCounts[], int32_t* specSize);

NUQI_API NuqStatus nuqiLUT_Init_8u(
    NuqInterpolation interpolation, NuqChannelLayout channels, NuqSize roiSize,
    const int32_t* const values[], const int32_t* const levels[], const int32_t levelCounts[],
    void* spec);
NUQI_API NuqStatus nuqiLUT_Init_16u(
    NuqInterpolation interpolation, NuqChannelLayout channels, NuqSize roiSize,
    const int32_t* const values[], const int32_t* const levels[], const int32_t levelCounts[],
    void* spec);
NUQI_API NuqStatus nuqiLUT_Init_16s(
    NuqInterpolation interpolation, NuqChannelLayout channels, NuqSize roiSize,
    const int32_t* const values[], const int32_t* const levels[], const int32_t levelCounts[],
    void* spec);
NUQI_API NuqStatus nuqiLUT_Init_32f(
    NuqInterpolation interpolation, NuqChannelLayout channels, NuqSize roiSize,
    const float* const values[], const float* const levels[], const int32_t levelCounts[],
    void* spec);

NUQI_API NuqStatus nuqiLUT_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus
nuqiLUT_8u_C1IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_8u_C3IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_8u_C4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);

NUQI_API NuqStatus nuqiLUT_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus
nuqiLUT_16u_C1IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_16u_C3IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_16u_C4IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);

NUQI_API NuqStatus nuqiLUT_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus
nuqiLUT_16s_C1IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_16s_C3IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_16s_C4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_16s_AC4IR(int16_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);

NUQI_API NuqStatus nuqiLUT_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus nuqiLUT_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const void* spec);
NUQI_API NuqStatus
nuqiLUT_32f_C1IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_32f_C3IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_32f_C4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);
NUQI_API NuqStatus
nuqiLUT_32f_AC4IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec);

#ifdef __cplusplus
}
#endif

#endif
