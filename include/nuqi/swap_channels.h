/* Reorders the channels of images.
 *
 * channelOrder has an entry for each channel of the destination: the channel of the source that it
 * takes. AC4 forms leave the fourth channel of the destination unchanged. In C3C4 forms, an entry
 * of 3 writes value, and a larger one leaves the destination's channel unchanged.
 *
 * Steps may be negative, but not 0. Source and destination may overlap if they have the same step
 * and pixels of the same size. */
#ifndef NUQI_SWAP_CHANNELS_H
#define NUQI_SWAP_CHANNELS_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Entries say where a channel comes from, not where it goes. With {1, 2, 0}, the pixel (10, 20,
   30) becomes (20, 30, 10), not (30, 10, 20). The two readings agree for plain exchanges such as
   {2, 1, 0}, so test a new order with a rotation. */
NUQI_API NuqStatus nuqiSwapChannels_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
/* The fourth channel takes part like the others: {3, 0, 1, 2} turns (10, 20, 30, 40) into (40, 10,
   20, 30). The compiler does not check the array's length, so an array of three passes unnoticed
   and is read past its end. */
NUQI_API NuqStatus nuqiSwapChannels_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4]);
/* The fourth channel is not copied from the source. In a new image, set it beforehand, or use the
   C4 form with 3 as the last entry to copy it. */
NUQI_API NuqStatus nuqiSwapChannels_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
/* With {2, 1, 0, 3} and a value of 255, (10, 20, 30) becomes (30, 20, 10, 255). With {2, 1, 0, 4},
   the fourth channel keeps what the destination held, so that must be set before. */
NUQI_API NuqStatus nuqiSwapChannels_8u_C3C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4], uint8_t value);
/* An entry of 3 is an ordinary channel here, as the source has four: {3, 3, 3} shows the fourth
   channel as a grey image. The pixel sizes differ, so this cannot work in place. */
NUQI_API NuqStatus nuqiSwapChannels_8u_C4C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
/* An exchange needs no copy of the image: {1, 0, 2} turns (10, 20, 30) into (20, 10, 30). */
NUQI_API NuqStatus nuqiSwapChannels_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int32_t channelOrder[3]);
/* There is no AC4 form in place. To keep the fourth channel, make the last entry 3, as in {2, 1,
   0, 3}. */
NUQI_API NuqStatus nuqiSwapChannels_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize roiSize, const int32_t channelOrder[4]);

/* Only 8u has IR forms. For the other types, pass the same pointer and step as source and
   destination. */
NUQI_API NuqStatus nuqiSwapChannels_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
NUQI_API NuqStatus nuqiSwapChannels_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4]);
NUQI_API NuqStatus nuqiSwapChannels_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
/* value is on the scale of the pixels: full scale is 65535 here, and 255 would be less than half a
   percent of it. */
NUQI_API NuqStatus nuqiSwapChannels_16u_C3C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4], uint16_t value);
NUQI_API NuqStatus nuqiSwapChannels_16u_C4C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);

NUQI_API NuqStatus nuqiSwapChannels_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
NUQI_API NuqStatus nuqiSwapChannels_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4]);
NUQI_API NuqStatus nuqiSwapChannels_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
NUQI_API NuqStatus nuqiSwapChannels_16s_C3C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4], int16_t value);
NUQI_API NuqStatus nuqiSwapChannels_16s_C4C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);

NUQI_API NuqStatus nuqiSwapChannels_32s_C3R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
NUQI_API NuqStatus nuqiSwapChannels_32s_C4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4]);
NUQI_API NuqStatus nuqiSwapChannels_32s_AC4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
NUQI_API NuqStatus nuqiSwapChannels_32s_C3C4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4], int32_t value);
NUQI_API NuqStatus nuqiSwapChannels_32s_C4C3R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);

NUQI_API NuqStatus nuqiSwapChannels_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
NUQI_API NuqStatus nuqiSwapChannels_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4]);
NUQI_API NuqStatus nuqiSwapChannels_32f_AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);
NUQI_API NuqStatus nuqiSwapChannels_32f_C3C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[4], float value);
NUQI_API NuqStatus nuqiSwapChannels_32f_C4C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const int32_t channelOrder[3]);

#ifdef __cplusplus
}
#endif

#endif
