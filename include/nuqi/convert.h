/* Conversion of images between element types.
 *
 * Values stay the same; to map the full range of one type to that of another, such as 16 bits to 8,
 * use nuqiScale. Values outside the destination's range are saturated; in the forms that end in Rs,
 * this means that negative values become 0. AC4 forms leave the fourth channel of the destination
 * unchanged.
 *
 * roundMode selects truncation (nuqRoundZero) or rounding to the nearest integer, with ties to even
 * (nuqRoundNearestEven) or, for any other value, away from zero. Forms that end in Sfs multiply by
 * 2^-scaleFactor before they round; any scale factor is valid. Conversions from 32s and 32u to
 * floats round in the calling thread's rounding mode. A NaN becomes the lowest or the highest value
 * of an integer type.
 *
 * For other pairs of types without 32u, such as 64f to 32f, use nuqiScaleC with a multiplier of 1,
 * an offset of 0 and nuqHintAccurate. */
#ifndef NUQI_CONVERT_H
#define NUQI_CONVERT_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Half of the source range lies above 127, the largest int8_t, so the scale factor decides what
   survives. With scaleFactor 0, a pixel of 200 saturates to 127. With scaleFactor 1, it becomes
   100. A pixel of 5 then gives 2.5, which becomes 2 with nuqRoundZero or nuqRoundNearestEven and 3
   with rounding away from zero. 255 gives 127.5, which ends at 127 in each mode, by truncation or
   by saturation. */
NUQI_API NuqStatus nuqiConvert_8u8s_C1RSfs(
    const uint8_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* Every 8-bit value fits into the wider type, so nothing is rounded or saturated and no roundMode
   is needed. The number is kept, not its share of the range: 255 becomes 255, not 65535. */
NUQI_API NuqStatus nuqiConvert_8u16u_C1R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_C3R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u16u_C4R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
/* The fourth element of each destination pixel keeps whatever it held before the call. In a newly
   allocated image, the caller therefore has to fill it separately; the C4R form converts all four
   channels instead. */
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
/* Widening to 32 bits leaves headroom for later sums: 255 still arrives as 255, and more than
   eight million such values can be added before an int32_t overflows. */
NUQI_API NuqStatus nuqiConvert_8u32s_C1R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C3R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_C4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32s_AC4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
/* A float holds each integer from 0 to 255 exactly, so the result does not depend on any rounding
   mode. White stays 255.0 and does not become 1.0. */
NUQI_API NuqStatus nuqiConvert_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C3R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_C4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8u32f_AC4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

/* Negative pixels are clamped, not reinterpreted: -1 becomes 0, where a plain cast to uint8_t
   would give 255. The upper bound never takes effect, as 127 is the largest source value. */
NUQI_API NuqStatus nuqiConvert_8s8u_C1Rs(
    const int8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s16u_C1Rs(
    const int8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s16s_C1R(
    const int8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
/* Clamping matters most for a wide unsigned destination: -1 becomes 0, while a C conversion to
   uint32_t would wrap around to 4294967295. */
NUQI_API NuqStatus nuqiConvert_8s32u_C1Rs(
    const int8_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize);
/* The sign is kept, so -128 stays -128. Since int32_t covers the whole source range, this family
   needs neither saturation nor a round mode. */
NUQI_API NuqStatus nuqiConvert_8s32s_C1R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C3R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_C4R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32s_AC4R(
    const int8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
/* All 256 source values have an exact float, from -128.0 to 127.0. The results are not normalized
   to the range from -1 to 1. */
NUQI_API NuqStatus nuqiConvert_8s32f_C1R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C3R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_C4R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_8s32f_AC4R(
    const int8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
/* This is the one conversion here that writes doubles. The other sources have to take the route
   through nuqiScaleC that is described at the top. */
NUQI_API NuqStatus nuqiConvert_8s64f_C1R(
    const int8_t* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize);

/* Large values saturate; the high byte is not extracted. A pixel of 4660 (0x1234) becomes 255, not
   18 (0x12), and 200 stays 200. For data that uses all 16 bits, most of the image would thus turn
   white. */
NUQI_API NuqStatus nuqiConvert_16u8u_C1R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_C3R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_C4R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u8u_AC4R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* A scaleFactor of 9 divides by 512 and so brings the whole 16-bit range into 0 to 127. 65535
   gives 127.998, which rounds to 128 and is then saturated to 127. Saturation comes after
   rounding, so this step cannot overflow. */
NUQI_API NuqStatus nuqiConvert_16u8s_C1RSfs(
    const uint16_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* With scaleFactor 0, values above 32767 are lost: 40000 becomes 32767. With scaleFactor 1, 40000
   becomes 20000, at the price of the lowest bit: 3 gives 1.5, which is 1 with nuqRoundZero and 2
   in the other modes. */
NUQI_API NuqStatus nuqiConvert_16u16s_C1RSfs(
    const uint16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_16u32u_C1R(
    const uint16_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize);
/* The source is unsigned, so 65535 arrives as 65535 and not as -1. An image of signed pixels must
   go through the 16s forms, or its negative values come out as large positive ones. */
NUQI_API NuqStatus nuqiConvert_16u32s_C1R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C3R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_C4R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32s_AC4R(
    const uint16_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
/* These are exact as well, because a float represents every integer up to 16777216, far above
   65535. */
NUQI_API NuqStatus nuqiConvert_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C3R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_C4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16u32f_AC4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

/* Both ends of the range saturate, although the name does not end in Rs: -1 becomes 0 and 300
   becomes 255. Values from 0 to 255 pass unchanged. */
NUQI_API NuqStatus nuqiConvert_16s8u_C1R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_C3R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_C4R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_16s8u_AC4R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Signed sources show how the modes differ below zero. With scaleFactor 8, a pixel of -640 gives
   -2.5, which becomes -2 with nuqRoundZero, -2 with nuqRoundNearestEven and -3 with rounding away
   from zero. The extremes -32768 and 32767 end at -128 and 127. */
NUQI_API NuqStatus nuqiConvert_16s8s_C1RSfs(
    const int16_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* Only the lower bound can take effect: -32768 to -1 all become 0, and 0 to 32767 are kept. To
   preserve negative values, an offset has to be added before the conversion. */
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

/* With scaleFactor 24, the result is essentially the top byte: 4294967295 gives just under 256 and
   ends at 255 in every mode. A negative factor multiplies: with -1, a pixel of 100 becomes 200,
   and 200 gives 400, which saturates to 255. */
NUQI_API NuqStatus nuqiConvert_32u8u_C1RSfs(
    const uint32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32u8s_C1RSfs(
    const uint32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* With scaleFactor 16, the result is the upper half of the word, rounded. A pixel of 98304 gives
   1.5: 1 with nuqRoundZero, 2 otherwise. */
NUQI_API NuqStatus nuqiConvert_32u16u_C1RSfs(
    const uint32_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* Covering the full source range takes a scaleFactor of 17, one more than for 16u, since the sign
   bit of the destination stays unused. 200000 then gives about 1.53, which truncates to 1 and
   rounds to 2. */
NUQI_API NuqStatus nuqiConvert_32u16s_C1RSfs(
    const uint32_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* The types have the same width but not the same range. With scaleFactor 0, a pixel of 3000000000
   saturates to 2147483647; with 1, it becomes 1500000000. */
NUQI_API NuqStatus nuqiConvert_32u32s_C1RSfs(
    const uint32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* Here a float can be too coarse: above 16777216, not every integer has one. 16777217 becomes
   16777216 when the thread rounds to nearest, but 16777218 when it rounds upwards. Code that
   changes the rounding mode around this call therefore changes its results. */
NUQI_API NuqStatus nuqiConvert_32u32f_C1R(
    const uint32_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

/* Saturation works directly on the 32-bit value, so 256 becomes 255 and does not wrap to 0.
   Accumulated sums have to be divided beforehand, as there is no scale factor here. */
NUQI_API NuqStatus nuqiConvert_32s8u_C1R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_C3R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_C4R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8u_AC4R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Clamps to -128 and 127: 200 becomes 127, and -200 becomes -128. */
NUQI_API NuqStatus nuqiConvert_32s8s_C1R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C3R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_C4R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiConvert_32s8s_AC4R(
    const int32_t* src, int32_t srcStep, int8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Negative values become 0 whatever the scale factor is. With scaleFactor 15, the positive half of
   the source range fills 0 to 65535; the largest value, 2147483647, rounds to 65536 in the nearest
   modes and is saturated to 65535. */
NUQI_API NuqStatus nuqiConvert_32s16u_C1RSfs(
    const int32_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32s16s_C1RSfs(
    const int32_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
NUQI_API NuqStatus nuqiConvert_32s32u_C1Rs(
    const int32_t* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize);
/* Magnitudes above 16777216 may lose their low bits, in the direction set by the thread's rounding
   mode. Converting back does not always restore the source. */
NUQI_API NuqStatus nuqiConvert_32s32f_C1R(
    const int32_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

/* The round mode decides ties and fractions before the value is clamped: 2.5 becomes 2 with
   nuqRoundZero or nuqRoundNearestEven and 3 with rounding away from zero. 300.7 becomes 255 and
   -4.0 becomes 0. A NaN ends at 0 or 255, so callers must not rely on either. */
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
/* A negative scaleFactor expands normalized data: with -8, pixels are multiplied by 256, so 0.5
   becomes 128, while 1.0 gives 256 and saturates to 255. */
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
/* With scaleFactor -7, the range from -1.0 to 1.0 fills the destination: -1.0 becomes -128, 0.5
   becomes 64, and 1.0 gives 128, which saturates to 127. */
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
/* Rounding is symmetric around zero in all modes: -2.5 becomes -2, -2 or -3 with truncation, ties
   to even or ties away from zero, just as 2.5 becomes 2, 2 or 3. */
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
/* From 8388608 upwards, every float is an integer, so with scaleFactor 0 the round mode matters
   only below that. 4294967296.0 is just out of range and saturates to 4294967295; negative pixels
   become 0. */
NUQI_API NuqStatus nuqiConvert_32f32u_C1RSfs(
    const float* src, int32_t srcStep, uint32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);
/* Works in place: after the call, the memory behind the float pointer holds uint32_t values and
   must be read as such. A pixel of 1.0 leaves the integer 1, whose bits would be a tiny denormal
   as a float. A second call would misread the results as floats. One step serves both images
   because their elements have the same size. */
NUQI_API NuqStatus nuqiConvert_32f32u_C1IRSfs(
    float* srcDst, int32_t srcDstStep, NuqSize roiSize, NuqRoundMode roundMode,
    int32_t scaleFactor);
/* No float equals 2147483647, the largest result. The closest ones are 2147483520.0, which
   converts exactly, and 2147483648.0, which saturates. */
NUQI_API NuqStatus nuqiConvert_32f32s_C1RSfs(
    const float* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqRoundMode roundMode, int32_t scaleFactor);

/* The 64f sources have no form without a scale factor; pass 0 to keep the values. 255.5 then
   becomes 255 in every mode, by truncation or by saturation from 256. */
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

/* Bit-packed images have eight pixels in a byte, the first in its lowest bit. Each row starts in
 * its first byte at bit srcBitOffset or dstBitOffset, modulo 8. */

/* Writes value0 where a bit is 0 and value1 where it is 1. */
NUQI_API NuqStatus nuqiBinToGray_1u8u_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, uint8_t* dst, int32_t dstStep,
    NuqSize roiSize, uint8_t value0, uint8_t value1);
/* With srcBitOffset 3, pixels 0 to 4 of a row come from bits 3 to 7 of its first byte, and pixel 5
   from bit 0 of the second. An offset of 11 acts like 3 and does not skip a byte; to start further
   right, advance src itself. */
NUQI_API NuqStatus nuqiBinToGray_1u16u_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, uint16_t* dst, int32_t dstStep,
    NuqSize roiSize, uint16_t value0, uint16_t value1);
/* The two values need not be ordered. Passing -1 for value0 and 0 for value1 inverts the mask and
   gives pixels with all bits set where the source bit is 0. */
NUQI_API NuqStatus nuqiBinToGray_1u16s_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, int16_t* dst, int32_t dstStep,
    NuqSize roiSize, int16_t value0, int16_t value1);
/* With 0 and 1 as values, the result can serve as a factor that blanks out unselected pixels in a
   later multiplication. */
NUQI_API NuqStatus nuqiBinToGray_1u32f_C1R(
    const uint8_t* src, int32_t srcStep, int32_t srcBitOffset, float* dst, int32_t dstStep,
    NuqSize roiSize, float value0, float value1);

/* Sets the bits of pixels above the threshold, clears those of the other pixels, and keeps the bits
 * outside the region. For a 32f pixel that is a NaN, the bit is 1 if dstBitOffset is a multiple of
 * 8, else 0. */
NUQI_API NuqStatus nuqiGrayToBin_8u1u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, uint8_t threshold);
/* The comparison is strict: with a threshold of 1000, a pixel of 1000 gives 0 and one of 1001
   gives 1. A threshold of 65535 therefore clears the whole region. */
NUQI_API NuqStatus nuqiGrayToBin_16u1u_C1R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, uint16_t threshold);
/* Pixels compare as signed numbers, so -1 is above a threshold of -2. With -32768, only pixels of
   exactly that value give 0. */
NUQI_API NuqStatus nuqiGrayToBin_16s1u_C1R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, int16_t threshold);
/* With dstBitOffset 6 and a width of 4, a row fills bits 6 and 7 of its first byte and bits 0 and
   1 of the next. The other bits of both bytes belong to neighbours and are preserved, so threads
   should not write regions that share a byte at the same time. */
NUQI_API NuqStatus nuqiGrayToBin_32f1u_C1R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t dstBitOffset,
    NuqSize roiSize, float threshold);

#ifdef __cplusplus
}
#endif

#endif
