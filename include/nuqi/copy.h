/* Copies of image regions, bit for bit.
 *
 *   C1R C3R C4R       all channels
 *   AC4R              the first three of four channels; the fourth is left unchanged
 *   C3CR C4CR         one channel to one channel
 *   C3C1R C4C1R       one channel to a single-channel image
 *   C1C3R C1C4R       a single-channel image to one channel
 *   AC4C3R C3AC4R     drops the fourth channel, or leaves that of the destination unchanged
 *   C3P3R C4P4R       interleaved to planar, and back: P3C3R P4C4R
 *   ..MR              only pixels whose mask byte is not 0
 *
 * To select one channel of several, point to its element in the first pixel. nuqiDup copies one 8u
 * channel to all channels; for other types, pass the same plane several times to P3C3R or P4C4R.
 *
 * Steps may be negative. Source and destination may overlap if they have the same step and pixels
 * of the same size.
 *
 * nuqiCopyManaged uses non-temporal stores with nuqCopyNonTemporal. nuqCopyNonTemporalLoad has no
 * effect. */
#ifndef NUQI_COPY_H
#define NUQI_COPY_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Packs each pixel from four elements to three: 1, 2, 3, 4 becomes 1, 2, 3. The pixel sizes
   differ, so this cannot be used to compact an image within its own memory. */
NUQI_API NuqStatus nuqiCopy_8u_AC4C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Two conditions apply together: a pixel is written only where its mask byte is not 0, and even
   there the fourth element stays. The mask has one byte per pixel, not per channel, and 1 selects
   just as 255 does. */
NUQI_API NuqStatus nuqiCopy_8u_AC4MR(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_8u_AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* The forms that end in _L differ in taking 64-bit steps and a NuqSizeL, for images whose steps or
   sizes exceed an int32_t. They exist for whole-image copies of C1, C3, C4 and AC4; the masked,
   planar and channel forms have none. */
NUQI_API NuqStatus nuqiCopy_8u_AC4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, NuqSizeL roiSize);
/* Fills one element of each pixel and leaves the other two as they are. With dst + 2, the image
   goes to the third channel. It does not replicate the value: for a gray image in three channels,
   use nuqiDup. */
NUQI_API NuqStatus nuqiCopy_8u_C1C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C1C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C1MR(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* Since bits are copied without interpretation, this also serves other one-byte types such as
   int8_t, after a cast. To flip an image vertically, point src to its last row and pass the
   negated step; the steps then differ, so the two images must not overlap. */
NUQI_API NuqStatus nuqiCopy_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, NuqSizeL roiSize);
/* Widens each pixel from three elements to four without touching the fourth. To fill that one too,
   follow with the C1C4R form and dst + 3, or set it beforehand. */
NUQI_API NuqStatus nuqiCopy_8u_C3AC4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Extracts a plane: src + 1 reads elements 1, 4, 7 and so on of each row, that is, the second
   channel. One call per channel splits an image, which C3P3R does in a single call. */
NUQI_API NuqStatus nuqiCopy_8u_C3C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Source and destination channels are chosen independently, by src + 2 and dst, for example, to
   copy the third to the first. Both may lie in the same image, as step and pixel size agree. Two
   such calls do not swap channels, because the first overwrites what the second would read. */
NUQI_API NuqStatus nuqiCopy_8u_C3CR(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* Where the mask is 0, all three destination elements keep their old values, so the destination
   should hold valid pixels before the call. */
NUQI_API NuqStatus nuqiCopy_8u_C3MR(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* dst is an array of three plane pointers, in channel order. There is just one dstStep, so all
   planes must share the same step; planes with different steps need one C3C1R call each. */
NUQI_API NuqStatus nuqiCopy_8u_C3P3R(
    const uint8_t* src, int32_t srcStep, uint8_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C4C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C4CR(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C4MR(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* All four array entries are needed, including the one for the fourth channel. To drop that
   channel, call C4C1R for the first three instead. */
NUQI_API NuqStatus nuqiCopy_8u_C4P4R(
    const uint8_t* src, int32_t srcStep, uint8_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, NuqSizeL roiSize);
/* The order of the pointers sets the order of the channels: passing planes 2, 1, 0 reverses them
   while interleaving. The three planes share one srcStep. */
NUQI_API NuqStatus nuqiCopy_8u_P3C3R(
    const uint8_t* const* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* The fourth pointer fills the fourth channel, so the old content of the destination pixel is
   replaced entirely. To keep its fourth element, write the first three with C1C4R calls. */
NUQI_API NuqStatus nuqiCopy_8u_P4C4R(
    const uint8_t* const* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiCopy_16u_AC4C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
/* The mask stays an 8-bit image even though the pixels have 16 bits per element. It therefore has
   its own step, which is usually not that of either image. */
NUQI_API NuqStatus nuqiCopy_16u_AC4MR(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_16u_AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_AC4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep, NuqSizeL roiSize);
/* Pointer offsets count elements, not bytes: dst + 1 moves by one uint16_t, or two bytes, and
   selects the second channel. */
NUQI_API NuqStatus nuqiCopy_16u_C1C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C1C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C1MR(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* Suits any element type of two bytes, as no value is converted; bytes are not swapped either.
   Changing the element type is the task of nuqiConvert. */
NUQI_API NuqStatus nuqiCopy_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C3AC4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C3C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C3CR(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C3MR(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* The pointer array itself is only read, as its const shows; the planes it points to are written.
   Each plane receives one element per source pixel. */
NUQI_API NuqStatus nuqiCopy_16u_C3P3R(
    const uint16_t* src, int32_t srcStep, uint16_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C4C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C4CR(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C4MR(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_16u_C4P4R(
    const uint16_t* src, int32_t srcStep, uint16_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep, NuqSizeL roiSize);
/* Passing the same plane three times turns a gray image into one with three equal channels: a
   pixel of 900 becomes 900, 900, 900. This is the 16-bit counterpart of nuqiDup_8u_C1C3R. */
NUQI_API NuqStatus nuqiCopy_16u_P3C3R(
    const uint16_t* const* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16u_P4C4R(
    const uint16_t* const* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqSize roiSize);

/* Negative values need no special care, here or in the other 16s forms, since nothing is
   converted, clamped or rounded. */
NUQI_API NuqStatus nuqiCopy_16s_AC4C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_AC4MR(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* Differs from the C4R form only in the fourth element. Use C4R where that channel should follow
   the image and this one where the destination's own must survive. */
NUQI_API NuqStatus nuqiCopy_16s_AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_AC4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C1C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C1C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C1MR(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C3AC4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C3C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
/* With src and dst + 1 in the same image, the second channel becomes a copy of the first while the
   others stay. */
NUQI_API NuqStatus nuqiCopy_16s_C3CR(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C3MR(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_16s_C3P3R(
    const int16_t* src, int32_t srcStep, int16_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, NuqSizeL roiSize);
/* The channel is selected by the pointer alone, so src + 3 extracts the fourth. An offset of 4
   would start at the next pixel instead of another channel. */
NUQI_API NuqStatus nuqiCopy_16s_C4C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C4CR(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C4MR(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_16s_C4P4R(
    const int16_t* src, int32_t srcStep, int16_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_16s_P3C3R(
    const int16_t* const* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_16s_P4C4R(
    const int16_t* const* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqSize roiSize);

NUQI_API NuqStatus nuqiCopy_32s_AC4C3R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
/* A pixel with a mask byte of 0 is left alone completely. One with any other mask byte receives
   three elements, 12 of its 16 bytes. */
NUQI_API NuqStatus nuqiCopy_32s_AC4MR(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_32s_AC4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_AC4R_L(
    const int32_t* src, int64_t srcStep, int32_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C1C3R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C1C4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C1MR(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* Unsigned 32-bit pixels can be copied through this form as well, after a cast, since there are no
   32u copies here. */
NUQI_API NuqStatus nuqiCopy_32s_C1R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C1R_L(
    const int32_t* src, int64_t srcStep, int32_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C3AC4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C3C1R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
/* To reorder the channels of an image, use a separate destination and one call per channel; within
   one image, an early call would destroy a channel that a later one needs. */
NUQI_API NuqStatus nuqiCopy_32s_C3CR(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C3MR(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* For a region that starts inside the planes, each of the three pointers must be advanced to it;
   moving just the first would misalign the channels. */
NUQI_API NuqStatus nuqiCopy_32s_C3P3R(
    const int32_t* src, int32_t srcStep, int32_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C3R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C3R_L(
    const int32_t* src, int64_t srcStep, int32_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C4C1R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C4CR(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C4MR(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_32s_C4P4R(
    const int32_t* src, int32_t srcStep, int32_t* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C4R(
    const int32_t* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_C4R_L(
    const int32_t* src, int64_t srcStep, int32_t* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_32s_P3C3R(
    const int32_t* const* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32s_P4C4R(
    const int32_t* const* src, int32_t srcStep, int32_t* dst, int32_t dstStep, NuqSize roiSize);

/* Floats are copied as bit patterns, so NaNs, infinities and negative zeros arrive unchanged and
   no rounding mode has any effect. */
NUQI_API NuqStatus nuqiCopy_32f_AC4C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32f_AC4MR(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus
nuqiCopy_32f_AC4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32f_AC4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C1C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C1C4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
/* The mask selects pixels by its own bytes; the float values play no role. A 0 or a NaN in the
   source is copied like any other pixel if its mask byte is set. */
NUQI_API NuqStatus nuqiCopy_32f_C1MR(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus
nuqiCopy_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
/* Use this form once a step no longer fits: a row of 600 million floats takes 2.4 billion bytes,
   more than the 2147483647 that an int32_t can hold. */
NUQI_API NuqStatus nuqiCopy_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_32f_C3AC4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C3C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C3CR(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32f_C3MR(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
/* Splits pixels x0 y0 z0 x1 y1 z1 into the rows x0 x1, y0 y1 and z0 z1. P3C3R with the same
   pointers restores the original. */
NUQI_API NuqStatus nuqiCopy_32f_C3P3R(
    const float* src, int32_t srcStep, float* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C3R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C4C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C4CR(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32f_C4MR(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize,
    const uint8_t* mask, int32_t maskStep);
NUQI_API NuqStatus nuqiCopy_32f_C4P4R(
    const float* src, int32_t srcStep, float* const* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus
nuqiCopy_32f_C4R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
NUQI_API NuqStatus nuqiCopy_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, NuqSizeL roiSize);
NUQI_API NuqStatus nuqiCopy_32f_P3C3R(
    const float* const* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);
/* To add a constant fourth channel to three planes, pass a plane filled with that constant as the
   last pointer. It must have the same step as the others. */
NUQI_API NuqStatus nuqiCopy_32f_P4C4R(
    const float* const* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize);

/* Produces the same pixels as nuqiCopy_8u_C1R; flags affects only how they are stored.
   Non-temporal stores bypass the caches, which pays off for large destinations that are not read
   again soon. For small images, or ones that are processed next, they tend to cost time, as the
   data must be fetched from memory again. */
NUQI_API NuqStatus nuqiCopyManaged_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize,
    int32_t flags);

/* Writes the gray value to each channel, so a pixel of 7 becomes 7, 7, 7. Unlike
   nuqiCopy_8u_C1C3R, it leaves no element of the destination pixel unchanged. */
NUQI_API NuqStatus nuqiDup_8u_C1C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);
/* The fourth channel receives the gray value as well: 7 becomes 7, 7, 7, 7. If it is meant to be
   opacity, overwrite it afterwards, for example with nuqiCopy_8u_C1C4R and dst + 3. */
NUQI_API NuqStatus nuqiDup_8u_C1C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqSize roiSize);

#ifdef __cplusplus
}
#endif

#endif
