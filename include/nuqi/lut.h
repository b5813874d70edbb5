/* Lookup tables that are given by levels and values: each channel has a list of levels, and a value
 * for each. An element between two levels becomes the value of the lower one with nuqInterNearest,
 * or a point of the line or of the cubic through the values around it with nuqInterLinear and
 * nuqInterCubic. Elements below the first level, and from the last one on, stay as they are: to
 * change all 8u values, end with level 256. Integer results are rounded, halves mostly up, and
 * saturated. Levels must increase, and for integers only the last may lie above the type's range;
 * neither is checked.
 *
 * A spec serves images of any size. Floats are looked up several times as fast where levels lie
 * evenly; uneven ones take longer the more there are. Faster still are a gamma curve by nuqiLn,
 * nuqiMulC and nuqiExp, and a polynomial, as powers that nuqiDotProdCol_32f_L2 weights and adds.
 * AC4 has lists for three channels and leaves the fourth one of the destination alone.
 *
 * Cubics need at least four levels in every channel; with fewer in one, all are linear. */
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
