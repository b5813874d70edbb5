/* Maximum and minimum filters (dilation and erosion): each result is the largest or smallest pixel
 * in a rectangle around it, channel by channel.
 *
 * Masks may have any size. Those of even size extend one pixel further to the right and down. Query
 * the size of the work buffer for the same type and number of channels (4 for AC4). AC4 forms leave
 * the fourth channel of the destination unchanged. Steps may be negative. Source and destination
 * must not overlap. A NaN can hide other pixels.
 *
 * nuqiDilate3x3 and nuqiErode3x3 do the same for doubles under a mask of 3 x 3 pixels, all of which
 * must exist in memory. Their steps must be positive. */
#ifndef NUQI_EXTREMUM_H
#define NUQI_EXTREMUM_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Slides a rectangle over an image and keeps the largest or smallest value of each channel. The
   bordered filters form a maximum and a minimum family with matching parameters: the caller asks
   the family's size query for bufferSize, allocates that much, and passes the memory to the filter
   as buffer. borderType and borderValue tell the filter how to treat the surroundings of the
   image. The 3 x 3 filters for doubles take neither a border nor a buffer and read the neighbours
   straight from memory, so there the caller has to choose a region that leaves a margin. */
NUQI_API NuqStatus nuqiFilterMaxBorderGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);
/* borderValue is passed by value here, but by pointer in the forms with several channels. Where
   the border takes this value, it competes like a pixel: 0 can't raise a maximum of 8u pixels,
   while 255 wins wherever the mask crosses the edge. */
NUQI_API NuqStatus nuqiFilterMaxBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* Each channel has its own maximum, so a result can be a colour that no source pixel has: (200,
   10, 10) and (10, 10, 200) under one mask give (200, 10, 200). */
NUQI_API NuqStatus nuqiFilterMaxBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* A mask 5 pixels wide covers x - 2 to x + 2, and one 4 pixels wide covers x - 1 to x + 2. The
   same holds for rows, so an even mask grows bright areas further to the left and up than to the
   right and down. */
NUQI_API NuqStatus nuqiFilterMaxBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* The fourth channel of a newly allocated destination keeps whatever the memory held, so set it
   separately if it will be read later. */
NUQI_API NuqStatus nuqiFilterMaxBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, uint16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
/* For signed pixels, a border of 0 isn't neutral: in an area of -100, it raises the results near
   the edge to 0. The value that can't win a maximum is -32768. */
NUQI_API NuqStatus nuqiFilterMaxBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
/* The neutral border for a maximum of floats is minus infinity. Comparisons with a NaN are false,
   so which value survives next to one can depend on the order of the comparisons. */
NUQI_API NuqStatus nuqiFilterMaxBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, float borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMaxBorder_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);

/* Use this query for the minimum filters, as nothing here promises that both families need the
   same size. The size holds for the given region and mask, so ask again if either of them grows or
   the type changes. */
NUQI_API NuqStatus nuqiFilterMinBorderGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);
/* The neutral border is the opposite of the maximum's: 255 can't lower a minimum of 8u pixels,
   while 0 wins wherever the mask crosses the edge. With a 5 x 5 mask, a border of 0 therefore
   blackens a rim two pixels wide. */
NUQI_API NuqStatus nuqiFilterMinBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* A minimum followed by a maximum removes small bright spots, but with even masks it also shifts
   the image. With a mask 2 pixels wide, a bright run at 5 to 8 shrinks to 5 to 7, then grows to 4
   to 7, one pixel too far left at both ends. Odd masks don't shift. */
NUQI_API NuqStatus nuqiFilterMinBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, uint16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
/* The border that can't win a minimum of signed pixels is 32767. A border of 0 lowers positive
   pixels near the edge, but leaves negative minima as they are. */
NUQI_API NuqStatus nuqiFilterMinBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
/* The neutral border for a minimum of floats is plus infinity. It would appear in the results only
   if no pixel under the mask were smaller. */
NUQI_API NuqStatus nuqiFilterMinBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, float borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterMinBorder_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);

/* src points to the first pixel of the region, and the row above and the column to the left of it
   are read too. For a whole image of 640 x 480, start at pixel (1, 1) with a region of 638 x 478;
   the outermost pixels of the destination aren't written. */
NUQI_API NuqStatus nuqiDilate3x3_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize);
/* Needs the same margin of one pixel as the dilation. Running one after the other costs a margin
   each time: 640 x 480 pixels give 638 x 478 results, and the second filter can use these for only
   636 x 476. The second call needs another destination, as its source must not overlap it. */
NUQI_API NuqStatus nuqiErode3x3_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
