/* The minimum or the maximum of each channel, and the position of the first pixel that holds it, in
 * row order. C1 forms write one value and position, C3 and AC4 forms three, C4 forms four. AC4
 * forms ignore the fourth channel. Steps may be negative. NaNs are ignored, unless a channel
 * contains nothing else. */
#ifndef NUQI_MIN_MAX_INDEX_H
#define NUQI_MIN_MAX_INDEX_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Declares searches that scan a region of interest and report, channel by channel, an extreme
   value together with its column x and row y. The functions share one parameter list: the source
   is read through a const pointer, the results go to the caller's arrays min or max, x and y, and
   the return value is a status. Elements with the same index in the three arrays belong together
   and describe the same channel. No state object is passed, so no call has to come before another. */
NUQI_API NuqStatus nuqiMinIndx_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, int32_t* x, int32_t* y);
/* Channels are searched separately, so the three results may come from different pixels. A row
   with the pixels (5, 9, 1) and (7, 2, 1) gives min = {5, 2, 1} and x = {0, 1, 0}; the tie in the
   last channel goes to the earlier pixel. */
NUQI_API NuqStatus nuqiMinIndx_8u_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_8u_C4R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, int32_t* x, int32_t* y);
/* The source has four values per pixel, but three elements in each output array are enough. The C4
   form writes a fourth, so arrays sized for this form are too short for that one. */
NUQI_API NuqStatus nuqiMinIndx_8u_AC4R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16u_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16u_C4R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16u_AC4R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16s_C3R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16s_C4R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_16s_AC4R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* min, int32_t* x, int32_t* y);
/* Comparisons with a NaN are false, so a NaN taken as the starting value would never be replaced.
   Since NaNs are passed over, the row NaN, 2, 1 gives the minimum 1 at x = 2. */
NUQI_API NuqStatus nuqiMinIndx_32f_C1R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_32f_C3R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_32f_C4R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* min, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMinIndx_32f_AC4R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* min, int32_t* x, int32_t* y);

/* An equal value that comes later doesn't move the position: the row 7, 9, 9 gives the maximum 9
   at x = 1, y = 0. */
NUQI_API NuqStatus nuqiMaxIndx_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_8u_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_8u_C4R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_8u_AC4R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, uint8_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_16u_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_16u_C4R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_16u_AC4R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, uint16_t* max, int32_t* x, int32_t* y);
/* The maximum can be negative: a region that holds -5 and -3 gives -3, not 0. */
NUQI_API NuqStatus nuqiMaxIndx_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_16s_C3R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_16s_C4R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_16s_AC4R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, int16_t* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_32f_C1R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_32f_C3R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_32f_C4R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* max, int32_t* x, int32_t* y);
NUQI_API NuqStatus nuqiMaxIndx_32f_AC4R(
    const float* src, int32_t srcStep, NuqSize roiSize, float* max, int32_t* x, int32_t* y);

#ifdef __cplusplus
}
#endif

#endif
