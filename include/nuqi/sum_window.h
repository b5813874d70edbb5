/* The sum of the pixels in a rectangle around each pixel, channel by channel. nuqiFilterBoxBorder
 * divides the same sums by the number of pixels.
 *
 * <nuqi/box.h> describes masks, borders, the work buffer, AC4 forms, and the effects of NaNs and
 * bright pixels. Here, rounding errors also remain in images of integers, once a sum exceeds 2^24.
 * The sums of 8u images must stay below 2^31. */
#ifndef NUQI_SUM_WINDOW_H
#define NUQI_SUM_WINDOW_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The size follows from the region, the mask, the element type and the number of channels, so
   query it again when one of them changes. Do not carry a buffer sized for a small mask or one
   channel over to a larger mask or to three channels without asking. */
NUQI_API NuqStatus nuqiSumWindowGetBufferSize(
    NuqSize roiSize, NuqSize maskSize, NuqDataType dataType, int32_t numChannels,
    int32_t* bufferSize);
/* White pixels of 255 pass 2^24 only when more than 65793 of them lie under the mask, so a mask of
   256 x 256 gives at most 16711680 and stays exact. The limit of 2^31 is that of the signed
   destination: 2901 x 2901 white pixels fit, 2902 x 2902 do not. */
NUQI_API NuqStatus nuqiSumWindow_8u32s_C1R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* borderValue has the type of the source, not that of the destination, because border pixels are
   summed like the others: where a border of 10 lies under three pixels of the mask, it adds 30 to
   the sum. */
NUQI_API NuqStatus nuqiSumWindow_8u32s_C3R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_8u32s_C4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_8u32s_AC4R(
    const uint8_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint8_t* borderValue, void* buffer);
/* 16u sums reach the limit of exact floats much sooner than 8u sums: 16 x 16 pixels of 65535 give
   16776960, just below 2^24, and one more such pixel exceeds it. */
NUQI_API NuqStatus nuqiSumWindow_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_16u32f_C3R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_16u32f_C4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_16u32f_AC4R(
    const uint16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const uint16_t* borderValue, void* buffer);
/* Here the size of the sum counts, not its sign: 512 pixels of -32768 give exactly -2^24, so masks
   of up to 512 pixels cannot go beyond the exact range. */
NUQI_API NuqStatus nuqiSumWindow_16s32f_C1R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_16s32f_C3R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_16s32f_C4R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_16s32f_AC4R(
    const int16_t* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const int16_t* borderValue, void* buffer);
/* Fractions can be rounded at any size of the sum. As 0.1 has no exact float, ten pixels of 0.1
   need not give exactly 1, so compare results with a tolerance. */
NUQI_API NuqStatus nuqiSumWindow_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);
NUQI_API NuqStatus nuqiSumWindow_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize,
    NuqSize maskSize, NuqBorderType borderType, const float* borderValue, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
