/* Filters that compare each pixel with its surroundings, channel by channel.
 *
 *   Laplace   8 times the pixel minus its neighbours; the weights of 5 x 5 pixels are
 *             -1 -3 -4 -3 -1, -3 0 6 0 -3, -4 6 20 6 -4, -3 0 6 0 -3, -1 -3 -4 -3 -1
 *   Hipass    the same for 3 x 3 pixels; for 5 x 5, 24 times the pixel minus its neighbours
 *   Sharpen   twice the pixel minus the mean of its 8 neighbours; 3 x 3 only
 *
 * Query the size of the work buffer with the GetBufferSize function of the same filter, for the
 * same number of channels (4 for AC4). borderType takes the values that <nuqi/types.h> lists for
 * filters, except nuqBorderMirror. AC4 forms leave the fourth channel of the destination unchanged.
 * Steps may be negative. Source and destination must not overlap.
 *
 * Integer results saturate. In images of floats, the 5 x 5 Hipass updates running sums, so NaNs and
 * bright pixels also affect distant results, as <nuqi/box.h> describes. */
#ifndef NUQI_LAPLACE_H
#define NUQI_LAPLACE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The forms below have the same type for source and destination, so both type arguments are equal
   for them. The mask must be the one that the filter call gets, because a larger mask reaches
   further over the edges of the region. */
NUQI_API NuqStatus nuqiFilterLaplaceBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* The weights of both masks add up to 0, so flat areas become 0. On a flat area of 100 and with 3
   x 3 pixels, a pixel of 130 gives 8 * 130 - 800 = 240, one of 140 gives 320 and saturates to 255,
   and one of 90 gives -80 and becomes 0. Dark spots are thus lost in this type. */
NUQI_API NuqStatus nuqiFilterLaplaceBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
/* Channels don't influence each other, so colours aren't preserved: on a flat area of 100, a pixel
   of (130, 100, 90) becomes (240, 0, 0) with 3 x 3 pixels. */
NUQI_API NuqStatus nuqiFilterLaplaceBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* The fourth channel is filtered like the others. If it holds a constant opacity of 255, it
   becomes 0 inside the image, which makes the result transparent. Use the AC4R form to keep
   opacity out of the filter. */
NUQI_API NuqStatus nuqiFilterLaplaceBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* The caller has to fill the fourth channel of a new destination, before or after the call. It
   can't come from filtering in place, since source and destination must not overlap. */
NUQI_API NuqStatus nuqiFilterLaplaceBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* Negative results are kept here, so dark spots can be told from bright ones. With 3 x 3 pixels, a
   pixel that is 4096 above its surroundings gives 32768, which already saturates to 32767. */
NUQI_API NuqStatus nuqiFilterLaplaceBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
/* With 5 x 5 pixels, the centre has a weight of 20. A pixel 10 above its surroundings gives 200,
   and the pixels directly beside it give 60, so small details also show up in the results around
   them. */
NUQI_API NuqStatus nuqiFilterLaplaceBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterLaplaceBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterLaplaceBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
/* Nothing is clipped: for values from 0 to 1 and 3 x 3 pixels, results range from -8 to 8. Where a
   constant border of 0 meets a flat image of 1, pixels along an edge give 8 - 5 = 3 and those in a
   corner 8 - 3 = 5, so the image gets a bright frame. */
NUQI_API NuqStatus nuqiFilterLaplaceBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterLaplaceBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterLaplaceBorder_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterLaplaceBorder_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);

/* This query takes the same arguments as that of Laplace, but the size is for Hipass only. That
   matters most for 5 x 5 pixels, where the two filters differ. */
NUQI_API NuqStatus nuqiFilterHipassBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* For 5 x 5 pixels, the result equals 25 times the pixel minus the sum of all 25 pixels of the
   mask. On a flat area, a pixel that is 10 higher gives 240, and one that is 11 higher gives 264,
   which saturates to 255. */
NUQI_API NuqStatus nuqiFilterHipassBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* With 5 x 5 pixels, a difference of 1365 from flat surroundings gives 32760, while 1366 gives
   32784 and saturates to 32767. Images that use the full range therefore need scaling down first
   if strong edges matter. */
NUQI_API NuqStatus nuqiFilterHipassBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
/* A running sum adds the pixels that enter the mask and subtracts those that leave it. NaN minus
   NaN is still NaN, so a NaN doesn't leave the sum again. Likewise, 1e8 + 1 is 1e8 in single
   precision, so small values added beside a bright pixel are missing after it has left. */
NUQI_API NuqStatus nuqiFilterHipassBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterHipassBorder_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);

/* The query takes a mask like the others, although only one size is supported. Its result holds
   for Sharpen alone. */
NUQI_API NuqStatus nuqiFilterSharpenBorderGetBufferSize(
    NuqSize roiSize, NuqMaskSize mask, NuqDataType srcDataType, NuqDataType dstDataType,
    int32_t numChannels, int32_t* bufferSize);
/* The weights add up to 1, so flat areas keep their value. On a flat area of 100, a pixel of 130
   becomes 260 - 100 = 160, and each of its neighbours 200 - 103.75 = 96.25, whose fraction uint8_t
   can't hold. A pixel of 200 gives 300 and saturates to 255, and one of 40 gives -20 and becomes
   0. */
NUQI_API NuqStatus nuqiFilterSharpenBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* A constant fourth channel keeps its value, in contrast to Laplace and Hipass. At the edges this
   is so only if the border supplies the same value. */
NUQI_API NuqStatus nuqiFilterSharpenBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* Results can leave the range of the source: a pixel of 30000 on a flat area of 20000 gives 40000,
   which saturates to 32767. */
NUQI_API NuqStatus nuqiFilterSharpenBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
/* Fractions and overshoot are kept. For values from 0 to 1, results range from -1 to 2, so clip
   them before converting to a type or a display that expects 0 to 1. */
NUQI_API NuqStatus nuqiFilterSharpenBorder_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, float borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiFilterSharpenBorder_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    NuqMaskSize mask, NuqBorderType borderType, const float* borderValue, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
