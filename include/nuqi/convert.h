/* Conversion of images between element types.
 *
 * Values stay as they are; to bring the whole range of 16 bits to 8, use nuqiScale. Those beyond
 * the range of the destination's type become its nearest end; in the forms that end in Rs that
 * means that negative values become 0. A NaN becomes either end. 32s and 32u become floats in the
 * caller's rounding mode. For other pairs of types but 32u, such as 64f and 32f, take nuqiScaleC
 * with 1, 0 and nuqHintAccurate.
 *
 * A rounding mode of 0 cuts fractions off, 1 rounds to the nearest integer and halves to the even
 * one, and every other rounds halves away from zero. The forms that end in Sfs multiply by 2 to the
 * power of minus scaleFactor before they round; any scale factor is valid. AC4 leaves the fourth
 * channel of the destination as it is. */
#ifndef NUQI_CONVERT_H
#define NUQI_CONVERT_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiConvert_8u8s_C1RSfs(
    const uint8_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_8u16u_C1R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_C3R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_C4R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_AC4R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_C3R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_C4R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16s_AC4R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C1R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C3R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_AC4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C3R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_AC4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_8s8u_C1Rs(
    const int8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s16u_C1Rs(
    const int8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s16s_C1R(
    const int8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32u_C1Rs(
    const int8_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C1R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C3R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C4R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_AC4R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C1R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C3R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C4R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_AC4R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s64f_C1R(
    const int8_t* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_16u8u_C1R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_C3R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_C4R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_AC4R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8s_C1RSfs(
    const uint16_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_16u16s_C1RSfs(
    const uint16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_16u32u_C1R(
    const uint16_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C1R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C3R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C4R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_AC4R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C3R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_AC4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_16s8u_C1R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_C3R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_C4R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_AC4R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8s_C1RSfs(
    const int16_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_16s16u_C1Rs(
    const int16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32u_C1Rs(
    const int16_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_C1R(
    const int16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_C3R(
    const int16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_C4R(
    const int16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32s_AC4R(
    const int16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_C3R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_C4R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s32f_AC4R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_32u8u_C1RSfs(
    const uint32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32u8s_C1RSfs(
    const uint32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32u16u_C1RSfs(
    const uint32_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32u16s_C1RSfs(
    const uint32_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32u32s_C1RSfs(
    const uint32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32u32f_C1R(
    const uint32_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_32s8u_C1R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_C3R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_C4R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_AC4R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C1R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C3R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C4R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_AC4R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s16u_C1RSfs(
    const int32_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32s16s_C1RSfs(
    const int32_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32s32u_C1Rs(
    const int32_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s32f_C1R(
    const int32_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiConvert_32f8u_C1R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8u_C3R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8u_C4R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8u_AC4R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8u_C1RSfs(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32f8s_C1R(
    const float* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8s_C3R(
    const float* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8s_C4R(
    const float* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8s_AC4R(
    const float* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f8s_C1RSfs(
    const float* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32f16u_C1R(
    const float* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16u_C3R(
    const float* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16u_C4R(
    const float* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16u_AC4R(
    const float* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16u_C1RSfs(
    const float* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32f16s_C1R(
    const float* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16s_C3R(
    const float* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16s_C4R(
    const float* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16s_AC4R(
    const float* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode);
NUQI_API NuqStatus nuqiConvert_32f16s_C1RSfs(
    const float* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32f32u_C1RSfs(
    const float* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32f32u_C1IRSfs(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqRoundMode roundMode,
    int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32f32s_C1RSfs(
    const float* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

NUQI_API NuqStatus nuqiConvert_64f8u_C1RSfs(
    const double* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_64f8s_C1RSfs(
    const double* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_64f16u_C1RSfs(
    const double* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_64f16s_C1RSfs(
    const double* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

/* Bit-packed images: eight pixels in a byte, the first in its lowest bit. Each row starts in its
 * first byte, at the bit that srcBitOffset or dstBitOffset names, modulo 8. */

/* Writes value0 where a bit is 0 and value1 where it is 1. */
NUQI_API NuqStatus nuqiBinToGray_1u8u_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, uint8_t value0, uint8_t value1);
NUQI_API NuqStatus nuqiBinToGray_1u16u_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, uint16_t value0, uint16_t value1);
NUQI_API NuqStatus nuqiBinToGray_1u16s_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int16_t value0, int16_t value1);
NUQI_API NuqStatus nuqiBinToGray_1u32f_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, float* dst, int32_t dstStep,
    NuqSize roiSize, float value0, float value1);

/* Sets the bits of pixels above the threshold, clears those of the others and keeps the bits around
 * the region. A 32f pixel that can't be compared gives 1 at a bit offset of 0, else 0. */
NUQI_API NuqStatus nuqiGrayToBin_8u1u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, uint8_t threshold);
NUQI_API NuqStatus nuqiGrayToBin_16u1u_C1R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, uint16_t threshold);
NUQI_API NuqStatus nuqiGrayToBin_16s1u_C1R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, int16_t threshold);
NUQI_API NuqStatus nuqiGrayToBin_32f1u_C1R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, float threshold);

#ifdef __cplusplus
}
#endif

#endif
