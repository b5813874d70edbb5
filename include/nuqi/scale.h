/* Linear scaling of values.
 *
 *   nuqiScale:  maps the full range of one type to that of the other, for 32f from vMin to vMax
 *   nuqiScaleC: dst = src * multiplier + offset
 *
 * nuqiScaleC has only C1 forms: for images with several channels, pass the width times the number
 * of channels. AC4 forms leave the fourth channel of the destination unchanged.
 *
 * Integer results are rounded half to even and saturated. A NaN becomes the lowest or the highest
 * value of the type. With nuqHintAccurate, nuqiScale rounds every value to the nearest; with other
 * hints, 128 of the 65536 or 2^32 possible values come out 1 too large. With nuqHintAccurate,
 * nuqiScaleC computes fma() in double precision; with other hints mostly in single precision, which
 * is too coarse for values beyond 2^24. */
#ifndef NUQI_SCALE_H
#define NUQI_SCALE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The factor is 65535 / 255 = 257, a whole number, so nothing needs rounding and no hint is taken:
   0 stays 0, 1 becomes 257 and 255 becomes 65535. */
NUQI_API NuqStatus nuqiScale_8u16u_C1R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
/* roiSize.width counts pixels, each with three elements, whereas the width for nuqiScaleC counts
   elements. */
NUQI_API NuqStatus nuqiScale_8u16u_C3R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
/* Scales the fourth channel like the other three. Use the AC4 form if the destination has its own
   alpha that must survive. */
NUQI_API NuqStatus nuqiScale_8u16u_C4R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
/* The fourth channel isn't copied from the source either. In a new destination, it must be filled
   separately, for example by nuqiSet_16u_C4CR with dst + 3. */
NUQI_API NuqStatus nuqiScale_8u16u_AC4R(
    const uint8_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
/* Maps to the whole signed range, not just to its positive half: the result is src * 257 - 32768.
   Thus 0 becomes -32768, 128 becomes 128 and 255 becomes 32767. */
NUQI_API NuqStatus nuqiScale_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiScale_8u16s_C3R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiScale_8u16s_C4R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiScale_8u16s_AC4R(
    const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
/* The factor is (2^32 - 1) / 255 = 16843009, again a whole number, and the result is src *
   16843009 - 2^31. Thus 0 becomes -2147483648 and 255 becomes 2147483647. */
NUQI_API NuqStatus nuqiScale_8u32s_C1R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiScale_8u32s_C3R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiScale_8u32s_C4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiScale_8u32s_AC4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
/* Computes vMin + src * (vMax - vMin) / 255. With vMin = -1 and vMax = 1, 0 becomes -1, 51 becomes
   about -0.6 and 255 becomes 1. Pass the same limits to nuqiScale_32f8u to convert back. */
NUQI_API NuqStatus nuqiScale_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);
NUQI_API NuqStatus nuqiScale_8u32f_C3R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);
NUQI_API NuqStatus nuqiScale_8u32f_C4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);
/* vMin and vMax apply to the three colour channels alike; there are no limits per channel. */
NUQI_API NuqStatus nuqiScale_8u32f_AC4R(
    const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);

/* Divides by 257. With nuqHintAccurate, 128 gives 0 (0.498) and 129 gives 1 (0.502). As 257 is
   odd, no quotient lies halfway between two integers. Multiples of 257 return exactly to the 8-bit
   values from which nuqiScale_8u16u made them, if the hint is nuqHintAccurate. */
NUQI_API NuqStatus nuqiScale_16u8u_C1R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_16u8u_C3R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_16u8u_C4R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_16u8u_AC4R(
    const uint16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);

/* Shifts the signed range up before dividing: (src + 32768) / 257. The lowest value, -32768,
   becomes 0, so negative values aren't clipped. With nuqHintAccurate, -1 gives 127 (127.498) and 0
   gives 128 (127.502). */
NUQI_API NuqStatus nuqiScale_16s8u_C1R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_16s8u_C3R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_16s8u_C4R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_16s8u_AC4R(
    const int16_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);

/* Computes (src + 2^31) / 16843009. The sum needs more than 32 signed bits: for 2147483647 it is
   4294967295, which gives 255. Small integers all land near the middle: 0 and 100 both become 128.
   To keep them as they are, use nuqiScaleC_32s8u with multiplier 1 and offset 0. */
NUQI_API NuqStatus nuqiScale_32s8u_C1R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_32s8u_C3R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_32s8u_C4R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScale_32s8u_AC4R(
    const int32_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqHint hint);

/* Computes (src - vMin) * 255 / (vMax - vMin). With limits 0 and 1, 0.5 gives 127.5, which is
   rounded to the even 128, and 1.5 saturates to 255. The limits must differ, since their
   difference is the divisor. No hint is taken here. */
NUQI_API NuqStatus nuqiScale_32f8u_C1R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);
NUQI_API NuqStatus nuqiScale_32f8u_C3R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);
NUQI_API NuqStatus nuqiScale_32f8u_C4R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);
NUQI_API NuqStatus nuqiScale_32f8u_AC4R(
    const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize, float vMin,
    float vMax);

/* Saturation comes after the offset, so an intermediate value may leave the range: with multiplier
   2 and offset -100, 150 gives 300 - 100 = 200, not 155. */
NUQI_API NuqStatus nuqiScaleC_8u_C1R(
    const uint8_t* src, int32_t srcStep, double multiplier, double offset, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* The results replace the source, and srcDstStep serves for both. What was rounded or saturated is
   lost: after multiplier 2, 130 and 200 are both 255, and multiplier 0.5 can't restore them. */
NUQI_API NuqStatus nuqiScaleC_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, double multiplier, double offset, NuqSize roiSize,
    NuqHint hint);
/* Multiplier 1 and offset -128 map 0..255 onto -128..127. Without the offset, everything above 127
   saturates to 127. */
NUQI_API NuqStatus nuqiScaleC_8u8s_C1R(
    const uint8_t* src, int32_t srcStep, double multiplier, double offset, int8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Multiplier 257 and offset 0 give the mapping of nuqiScale_8u16u. Other factors suit data that
   don't fill the range. */
NUQI_API NuqStatus nuqiScaleC_8u16u_C1R(
    const uint8_t* src, int32_t srcStep, double multiplier, double offset, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_8u16s_C1R(
    const uint8_t* src, int32_t srcStep, double multiplier, double offset, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* To get the mapping of nuqiScale_8u32s, multiplier 16843009 and offset -2147483648 need
   nuqHintAccurate: the multiplier is odd and above 2^24 = 16777216, so a float can't hold it. */
NUQI_API NuqStatus nuqiScaleC_8u32s_C1R(
    const uint8_t* src, int32_t srcStep, double multiplier, double offset, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Results aren't rounded to integers or clipped to a range. Multiplier 1.0 / 255 brings 0..255 to
   0..1. */
NUQI_API NuqStatus nuqiScaleC_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, double multiplier, double offset, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* A destination of doubles doesn't make the arithmetic double: only nuqHintAccurate does. With
   multiplier 0.1, other hints may leave just the precision of a float in the result. */
NUQI_API NuqStatus nuqiScaleC_8u64f_C1R(
    const uint8_t* src, int32_t srcStep, double multiplier, double offset, double* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);

/* With multiplier 1, offset 128 maps -128..127 onto 0..255. With offset 0, every negative value
   becomes 0. */
NUQI_API NuqStatus nuqiScaleC_8s8u_C1R(
    const int8_t* src, int32_t srcStep, double multiplier, double offset, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Negation isn't symmetric: with multiplier -1, -127 becomes 127, but -128 gives 128 and saturates
   to 127 too. */
NUQI_API NuqStatus nuqiScaleC_8s_C1R(
    const int8_t* src, int32_t srcStep, double multiplier, double offset, int8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_8s_C1IR(
    int8_t* srcDst, int32_t srcDstStep, double multiplier, double offset, NuqSize roiSize,
    NuqHint hint);
/* The full range needs multiplier 257 and offset 32896: -128 gives -32896 + 32896 = 0, and 127
   gives 32639 + 32896 = 65535. */
NUQI_API NuqStatus nuqiScaleC_8s16u_C1R(
    const int8_t* src, int32_t srcStep, double multiplier, double offset, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_8s16s_C1R(
    const int8_t* src, int32_t srcStep, double multiplier, double offset, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_8s32s_C1R(
    const int8_t* src, int32_t srcStep, double multiplier, double offset, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_8s32f_C1R(
    const int8_t* src, int32_t srcStep, double multiplier, double offset, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_8s64f_C1R(
    const int8_t* src, int32_t srcStep, double multiplier, double offset, double* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);

/* With multiplier 1.0 / 257, this scales the full range. With multiplier 1, it merely clips: 300
   becomes 255. */
NUQI_API NuqStatus nuqiScaleC_16u8u_C1R(
    const uint16_t* src, int32_t srcStep, double multiplier, double offset, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16u8s_C1R(
    const uint16_t* src, int32_t srcStep, double multiplier, double offset, int8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Stretches data that use only some of the bits: multiplier 16 takes the largest 12-bit value,
   4095, to 65520. */
NUQI_API NuqStatus nuqiScaleC_16u_C1R(
    const uint16_t* src, int32_t srcStep, double multiplier, double offset, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, double multiplier, double offset, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16u16s_C1R(
    const uint16_t* src, int32_t srcStep, double multiplier, double offset, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Products easily pass 2^24: 65535 * 257 = 16842495 is odd and can't be held by a float, so exact
   results call for nuqHintAccurate. */
NUQI_API NuqStatus nuqiScaleC_16u32s_C1R(
    const uint16_t* src, int32_t srcStep, double multiplier, double offset, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, double multiplier, double offset, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16u64f_C1R(
    const uint16_t* src, int32_t srcStep, double multiplier, double offset, double* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);

/* The full range needs multiplier 1.0 / 257 and offset 127.5: -32768 gives about -0.002, rounded
   to 0, and 32767 gives about 254.998, rounded to 255. */
NUQI_API NuqStatus nuqiScaleC_16s8u_C1R(
    const int16_t* src, int32_t srcStep, double multiplier, double offset, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Multiplier 1.0 / 256 relies on saturation at the top: 32767 gives 127.996, which rounds to 128
   and becomes 127. */
NUQI_API NuqStatus nuqiScaleC_16s8s_C1R(
    const int16_t* src, int32_t srcStep, double multiplier, double offset, int8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16s16u_C1R(
    const int16_t* src, int32_t srcStep, double multiplier, double offset, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16s_C1R(
    const int16_t* src, int32_t srcStep, double multiplier, double offset, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, double multiplier, double offset, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16s32s_C1R(
    const int16_t* src, int32_t srcStep, double multiplier, double offset, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Multiplier 1.0 / 32768 gives values from -1 up to just below 1. Every 16-bit input fits a float
   exactly. */
NUQI_API NuqStatus nuqiScaleC_16s32f_C1R(
    const int16_t* src, int32_t srcStep, double multiplier, double offset, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_16s64f_C1R(
    const int16_t* src, int32_t srcStep, double multiplier, double offset, double* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);

NUQI_API NuqStatus nuqiScaleC_32s8u_C1R(
    const int32_t* src, int32_t srcStep, double multiplier, double offset, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32s8s_C1R(
    const int32_t* src, int32_t srcStep, double multiplier, double offset, int8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32s16u_C1R(
    const int32_t* src, int32_t srcStep, double multiplier, double offset, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32s16s_C1R(
    const int32_t* src, int32_t srcStep, double multiplier, double offset, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Multiplier 1 and offset 0 copy large values faithfully only with nuqHintAccurate: in single
   precision, 16777217 becomes 16777216. */
NUQI_API NuqStatus nuqiScaleC_32s_C1R(
    const int32_t* src, int32_t srcStep, double multiplier, double offset, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32s_C1IR(
    int32_t* srcDst, int32_t srcDstStep, double multiplier, double offset, NuqSize roiSize,
    NuqHint hint);
/* nuqHintAccurate improves the arithmetic but not the destination: a float can't hold 16777217,
   whatever the hint. */
NUQI_API NuqStatus nuqiScaleC_32s32f_C1R(
    const int32_t* src, int32_t srcStep, double multiplier, double offset, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* A double holds every 32-bit integer, so with nuqHintAccurate, multiplier 1 and offset 0 convert
   without loss. */
NUQI_API NuqStatus nuqiScaleC_32s64f_C1R(
    const int32_t* src, int32_t srcStep, double multiplier, double offset, double* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);

/* Ties go to the even neighbour: with multiplier 1 and offset 0, 2.5 becomes 2 and 3.5 becomes 4.
   Don't rely on NaN becoming 0: it may become 255. */
NUQI_API NuqStatus nuqiScaleC_32f8u_C1R(
    const float* src, int32_t srcStep, double multiplier, double offset, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32f8s_C1R(
    const float* src, int32_t srcStep, double multiplier, double offset, int8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32f16u_C1R(
    const float* src, int32_t srcStep, double multiplier, double offset, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32f16s_C1R(
    const float* src, int32_t srcStep, double multiplier, double offset, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* 2147483647 isn't a float; the nearest one is 2^31, which saturates to 2147483647. The next float
   below is 2147483520. */
NUQI_API NuqStatus nuqiScaleC_32f32s_C1R(
    const float* src, int32_t srcStep, double multiplier, double offset, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* fma() rounds once, after the addition, rather than after the product as well. This matters when
   product and offset nearly cancel. */
NUQI_API NuqStatus nuqiScaleC_32f_C1R(
    const float* src, int32_t srcStep, double multiplier, double offset, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32f_C1IR(
    float* srcDst, int32_t srcDstStep, double multiplier, double offset, NuqSize roiSize,
    NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_32f64f_C1R(
    const float* src, int32_t srcStep, double multiplier, double offset, double* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);

NUQI_API NuqStatus nuqiScaleC_64f8u_C1R(
    const double* src, int32_t srcStep, double multiplier, double offset, uint8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_64f8s_C1R(
    const double* src, int32_t srcStep, double multiplier, double offset, int8_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_64f16u_C1R(
    const double* src, int32_t srcStep, double multiplier, double offset, uint16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_64f16s_C1R(
    const double* src, int32_t srcStep, double multiplier, double offset, int16_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Unlike floats, doubles hold every int32_t value. Use nuqHintAccurate to carry that precision
   through to the result. */
NUQI_API NuqStatus nuqiScaleC_64f32s_C1R(
    const double* src, int32_t srcStep, double multiplier, double offset, int32_t* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
NUQI_API NuqStatus nuqiScaleC_64f32f_C1R(
    const double* src, int32_t srcStep, double multiplier, double offset, float* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* Double input and output don't imply double arithmetic: 1000000001 can lose its last digits
   unless the hint is nuqHintAccurate. */
NUQI_API NuqStatus nuqiScaleC_64f_C1R(
    const double* src, int32_t srcStep, double multiplier, double offset, double* dst,
    int32_t dstStep, NuqSize roiSize, NuqHint hint);
/* With hints other than nuqHintAccurate, repeated calls on the same image may add up
   single-precision errors, as each call starts from the last result. */
NUQI_API NuqStatus nuqiScaleC_64f_C1IR(
    double* srcDst, int32_t srcDstStep, double multiplier, double offset, NuqSize roiSize,
    NuqHint hint);

#ifdef __cplusplus
}
#endif

#endif
