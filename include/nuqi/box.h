/* The box filter: each result is the mean of the pixels in a rectangle around it, channel by
 * channel.
 *
 * Masks may have any size. Those of even size extend one pixel further to the right and down. Query
 * the size of the work buffer for the same type and number of channels (4 for AC4). AC4 forms leave
 * the fourth channel of the destination unchanged. The destination may be the source itself.
 *
 * The filter updates running sums as the mask moves. In images of floats, a NaN or an infinity can
 * therefore propagate to all results to the right of it and below. Bright pixels leave rounding
 * errors of about a millionth of their value there: below a lamp of 900,000, a mean of 3 can become
 * 2.5. For such images use nuqiFilterBorder, first with a row and then with a column of equal
 * weights.
 *
 * Integer results are rounded half to even, or half up in C4 and AC4 images of 16 bits. Under masks
 * of 14 pixels or more, ties can go either way. 16-bit results can be off by 1 under masks of more
 * than 100 pixels. Under masks of more than 256 pixels, their rounding errors accumulate along the
 * rows, to as much as 4 over 1000 columns; under masks of more than 256 rows, they also accumulate
 * down the columns.
 *
 * nuqiFilterBox_64f_C1R needs no work buffer, but all pixels under its mask must exist in memory.
 * anchor is the position of the result's pixel in the mask. Source and destination must not
 * overlap. */
#ifndef NUQI_BOX_H
#define NUQI_BOX_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiFilterBoxBorderGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);
NUQI_API NuqStatus nuqiFilterBoxBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterBoxBorder_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);

NUQI_API NuqStatus nuqiFilterBox_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqSize roiSize,
    NuqSize maskSize, NuqPoint anchor);

#ifdef __cplusplus
}
#endif

#endif
