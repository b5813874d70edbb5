/* Fills image regions with a constant.
 *
 * C1 forms take a single value, C3 and C4 forms an array with one value per channel, and AC4 forms
 * an array of three. AC4 forms leave the fourth channel of the destination unchanged. C3CR and C4CR
 * forms fill a single channel: point to its element in the first pixel. Forms with M fill only
 * pixels whose mask byte is not 0. Steps may be negative. */
#ifndef NUQI_SET_H
#define NUQI_SET_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Reads three elements of value and one mask byte per pixel, not per channel. A pixel keeps its
   fourth channel even where its mask byte is set. */
NUQI_API NuqStatus nuqiSet_8u_AC4MR(
    const uint8_t* value, uint8_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
/* The colour half of a C4 fill: following it with nuqiSet_8u_C4CR at dst + 3 has the same effect
   as one nuqiSet_8u_C4R. */
NUQI_API NuqStatus
nuqiSet_8u_AC4R(const uint8_t* value, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Any nonzero mask byte selects the pixel fully: 1 and 255 act alike, and there is no blending. */
NUQI_API NuqStatus nuqiSet_8u_C1MR(
    uint8_t value, uint8_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
/* The argument is converted to uint8_t before the call, so it wraps rather than saturates: 300
   becomes 44. To fill all channels of a C3 image with the same value, pass three times the width. */
NUQI_API NuqStatus nuqiSet_8u_C1R(uint8_t value, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* For the second channel, pass dst + 1. The pointer then moves on by whole pixels, so the first
   and third channels keep their values. roiSize.width still counts pixels. */
NUQI_API NuqStatus nuqiSet_8u_C3CR(uint8_t value, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_8u_C3MR(
    const uint8_t* value, uint8_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_8u_C3R(const uint8_t* value, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_8u_C4CR(uint8_t value, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_8u_C4MR(
    const uint8_t* value, uint8_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
/* value must have four elements, one more than for nuqiSet_8u_AC4R. An array of three would be
   read past its end. */
NUQI_API NuqStatus
nuqiSet_8u_C4R(const uint8_t* value, uint8_t* dst, int32_t dstStep, NuqSize roiSize);

/* The mask stays 8-bit for 16-bit pixels, so maskStep usually differs from dstStep. */
NUQI_API NuqStatus nuqiSet_16u_AC4MR(
    const uint16_t* value, uint16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_16u_AC4R(const uint16_t* value, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_16u_C1MR(
    uint16_t value, uint16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
/* A negative step walks through the rows upwards in memory: dst then points to the row with the
   highest address. */
NUQI_API NuqStatus nuqiSet_16u_C1R(uint16_t value, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSet_16u_C3CR(uint16_t value, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_16u_C3MR(
    const uint16_t* value, uint16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_16u_C3R(const uint16_t* value, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiSet_16u_C4CR(uint16_t value, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
/* Writes all four channels of a selected pixel, alpha included, and none of the others. */
NUQI_API NuqStatus nuqiSet_16u_C4MR(
    const uint16_t* value, uint16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_16u_C4R(const uint16_t* value, uint16_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiSet_16s_AC4MR(
    const int16_t* value, int16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_16s_AC4R(const int16_t* value, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_16s_C1MR(
    int16_t value, int16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
/* Takes signed values directly. Filling with -32768 gives what nuqiScale_16s8u maps to 0, whereas
   0 is its middle. */
NUQI_API NuqStatus nuqiSet_16s_C1R(int16_t value, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_16s_C3CR(int16_t value, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_16s_C3MR(
    const int16_t* value, int16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_16s_C3R(const int16_t* value, int16_t* dst, int32_t dstStep, NuqSize roiSize);
/* With dst + 3, sets only alpha, for example after an AC4 form, which leaves it as it was. */
NUQI_API NuqStatus nuqiSet_16s_C4CR(int16_t value, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_16s_C4MR(
    const int16_t* value, int16_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_16s_C4R(const int16_t* value, int16_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiSet_32s_AC4MR(
    const int32_t* value, int32_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_32s_AC4R(const int32_t* value, int32_t* dst, int32_t dstStep, NuqSize roiSize);
/* Steps for image and mask are separate, so the mask may be a part of a larger one: point mask to
   the byte for the first pixel. */
NUQI_API NuqStatus nuqiSet_32s_C1MR(
    int32_t value, int32_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus nuqiSet_32s_C1R(int32_t value, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32s_C3CR(int32_t value, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32s_C3MR(
    const int32_t* value, int32_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_32s_C3R(const int32_t* value, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32s_C4CR(int32_t value, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32s_C4MR(
    const int32_t* value, int32_t* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_32s_C4R(const int32_t* value, int32_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiSet_32f_AC4MR(
    const float* value, float* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_32f_AC4R(const float* value, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32f_C1MR(
    float value, float* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
/* value is a float: a double constant such as 0.1 is first rounded to the nearest float, so
   comparing pixels with the double 0.1 fails. */
NUQI_API NuqStatus nuqiSet_32f_C1R(float value, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32f_C3CR(float value, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32f_C3MR(
    const float* value, float* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
NUQI_API NuqStatus
nuqiSet_32f_C3R(const float* value, float* dst, int32_t dstStep, NuqSize roiSize);
/* Touches one float in four. dst must point to an element of the first pixel, from dst + 0 to dst
   + 3; with a larger offset, the fill would begin in the second pixel. */
NUQI_API NuqStatus nuqiSet_32f_C4CR(float value, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiSet_32f_C4MR(
    const float* value, float* dst, int32_t dstStep, NuqSize roiSize, const uint8_t* mask,
    int32_t maskStep);
/* The array gives values in the order in which channels lie in memory, so the same array gives
   different colours in RGBA and BGRA images. */
NUQI_API NuqStatus
nuqiSet_32f_C4R(const float* value, float* dst, int32_t dstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
