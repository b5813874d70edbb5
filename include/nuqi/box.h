/* The mean of the pixels in a rectangle around each pixel, channel by channel.
 *
 * Masks may have any size; even ones reach one pixel further to the right and down. The work buffer
 * has the size that the query tells for the type and the number of channels, 4 for AC4. AC4 leaves
 * the fourth channel as it is. The destination may be the source itself.
 *
 * Sums move along with the mask, so in images of floats a NaN or an infinity can spoil all results
 * to its right and below, and bright pixels leave errors of about a millionth of their value there:
 * below a lamp of 900,000, a mean of 3 can become 2.5. For such images take nuqiFilterBorder, with
 * a row and then a column of equal weights.
 *
 * Halves go to the even neighbour, but up in C4 and AC4 images of 16 bits, and either way under
 * masks of 14 pixels or more. Under more than 100 pixels, means of 16 bits can be off by 1; under
 * more than 256, rounding adds up along the rows, to as much as 4 in 1000 columns, and under more
 * than 256 rows down the columns, too.
 *
 * nuqiFilterBox_64f_C1R needs no buffer: all pixels under its mask must exist. The anchor is the
 * place of the result's pixel under the mask. The destination must not overlap the source. */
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
