/* Copies of a region into a larger image, with a border created around it:
 *
 *   nuqiCopyConstBorder      a constant value
 *   nuqiCopyReplicateBorder  repeats the nearest pixel of the region:             aaa abcd ddd
 *   nuqiCopyMirrorBorder     reflects the region about its outermost pixels:      dcb abcd cba
 *   nuqiCopyWrapBorder       repeats the whole region (C1 forms of 32s and 32f):  bcd abcd abc
 *
 * The region is placed topBorderHeight rows down and leftBorderWidth pixels to the right in the
 * destination. The rest of dstRoiSize makes up the lower and the right border. Borders may be wider
 * than the region. C3 and C4 forms take an array with one value per channel, AC4 forms an array of
 * three. AC4 forms leave the fourth channel of the destination unchanged.
 *
 * In place, srcDst points to the first pixel of the region, and the border is written around it,
 * also above and to the left of srcDst. The forms with src and dst do the same if both pointers are
 * equal, except nuqiCopyConstBorder. */
#ifndef NUQI_COPY_BORDER_H
#define NUQI_COPY_BORDER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The widths of the right and lower border are not passed but follow from the sizes. With a 4 x 3
   region, a 10 x 8 destination, topBorderHeight 2 and leftBorderWidth 3, the right border has 10 -
   3 - 4 = 3 pixels and the lower one 8 - 2 - 3 = 3 rows. So 12 pixels are copied and 80 - 12 = 68
   are set to value. dstRoiSize has to cover the region plus the top and left borders. dst points
   to the first pixel of the whole destination, not to the place where the region lands. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, uint8_t value);
/* Forms ending in _L take the same arguments in the same order, with 64-bit steps and border sizes
   and with NuqSizeL for the two sizes. An int32_t step or border size widens by itself in the
   call. C linkage rules out overloading, so the pixel type, the channel layout and the size width
   all have to be part of the function name. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, uint8_t value);
/* One pointer and one step serve both the region and the destination. srcDst is the pixel at row
   topBorderHeight, column leftBorderWidth of the full image, so with 2 and 3 the image must own
   two rows above srcDst and three pixels to its left. This is the way to get a constant border in
   place, because equal src and dst pointers do not have that meaning in the R forms. Callers with
   32-bit sizes use it too, with widened arguments. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C1IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, uint8_t value);
/* From here on value is a pointer, where the C1 forms take a plain number. A literal 0 still
   compiles, because it converts to a null pointer, but it does not mean a black border: that needs
   an array of three zeros. The compiler cannot check the length of the array either. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const uint8_t* value);
/* Border sizes count pixels, not single values. With value {10, 20, 30} and leftBorderWidth 2, a
   row starts 10 20 30 10 20 30, and the first value of the region lands at index 2 * 3 = 6. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const uint8_t* value);
/* When srcDst is computed from the start of the image, the left border has to be scaled by the
   channel count: leftBorderWidth 3 moves it 3 * 3 = 9 values along the row, on top of the
   topBorderHeight rows. Moving it by 3 values would place the region two pixels too far to the
   left. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C3IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const uint8_t* value);
/* The fourth channel is treated like the other three: it is copied from the region and set from
   value[3] in the border. The array therefore needs four elements, and an array made for the C3 or
   AC4 forms is too short. Use the AC4 forms when the destination has to keep its own fourth
   channel. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const uint8_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const uint8_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_8u_C4IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const uint8_t* value);
/* The fourth channel stays as it is in the whole destination, under the copied region as well as
   in the border. With value {10, 20, 30}, a border pixel that held (1, 2, 3, 7) becomes (10, 20,
   30, 7). A region pixel (5, 6, 8, 9) copied over the same pixel gives (5, 6, 8, 7), so the 9 of
   the source is lost. A newly allocated destination needs its fourth channel filled separately. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const uint8_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_8u_AC4R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const uint8_t* value);
/* In place the region already sits where it belongs, so what changes is the first three channels
   of the border pixels. Their fourth channel keeps whatever the memory around the region held
   before the call. */
NUQI_API NuqStatus nuqiCopyConstBorder_8u_AC4IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const uint8_t* value);
/* value is converted to the pixel type at the call, without saturation. Here -1 becomes 65535 and
   65536 becomes 0; in the 8u form 300 becomes 300 - 256 = 44. Clamp the number first if it comes
   from a calculation that can leave the range. */
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, uint16_t value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, uint16_t value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C1IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, uint16_t value);
/* The array has the type of the pixels, so values kept as bytes must be converted one by one into
   uint16_t elements. Casting the pointer of a byte array instead would make each pair of bytes
   count as one value and would need twice the bytes that three channels have. */
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const uint16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const uint16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C3IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const uint16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const uint16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const uint16_t* value);
/* Four values make up a pixel, so leftBorderWidth 3 puts srcDst 3 * 4 = 12 values into its row.
   The right border must fit in the same way: with a region 4 pixels wide and a destination 10
   wide, the row has to hold 10 * 4 = 40 values, of which 40 - 12 - 16 = 12 lie to the right of the
   region. */
NUQI_API NuqStatus nuqiCopyConstBorder_16u_C4IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const uint16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_AC4R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const uint16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_AC4R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const uint16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16u_AC4IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const uint16_t* value);
/* Negative constants such as -200 are valid here and are stored as they are. The range ends at
   32767, so a level such as 40000 that fits the 16u form does not fit this one. */
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, int16_t value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C1R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, int16_t value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C1IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, int16_t value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const int16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C3R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const int16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C3IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const int16_t* value);
/* With both border sizes 0 the region starts at the first pixel of dst, and what is left of
   dstRoiSize lies to the right and below. A 5 x 5 region in an 8 x 8 destination then gets 3
   columns and 3 rows, which is the usual way to pad an image up to a larger size. */
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const int16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C4R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const int16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_C4IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const int16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const int16_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_16s_AC4R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const int16_t* value);
/* The border is written around the region and does not touch it, so a second call with the same
   arguments leaves the image as it is. After a step that changed pixels near the region, the same
   call can be used to set the border again. */
NUQI_API NuqStatus nuqiCopyConstBorder_16s_AC4IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const int16_t* value);
/* The last three arguments all have type int32_t, so swapping them compiles without a complaint.
   The row count comes before the pixel count, and value is last: (..., 2, 3, 0) means two rows on
   top, three pixels on the left and a border of zeros. */
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C1R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, int32_t value);
/* Steps and border sizes are 64 bits wide here, but value stays an int32_t like the pixels. A
   64-bit number passed for it is narrowed, so 4294967296 typically arrives as 0. */
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C1R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, int32_t value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C1IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, int32_t value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C3R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const int32_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C3R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const int32_t* value);
/* The destination has its first pixel before srcDst, which matters when the memory is freed or
   passed on: keep the start of the allocation, since srcDst points into the middle of it. */
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C3IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const int32_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C4R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const int32_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C4R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const int32_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_C4IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const int32_t* value);
/* Three elements are enough for value although each pixel holds four. Passing a four-element array
   does no harm, but its last element has no effect on the image. */
NUQI_API NuqStatus nuqiCopyConstBorder_32s_AC4R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const int32_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_AC4R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const int32_t* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32s_AC4IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const int32_t* value);
/* value is rounded to float. A constant written as 0.1 is stored as the nearest float, so
   comparing a border pixel with the double 0.1 fails, while comparing with 0.1f works. Whole
   numbers are exact up to 16777216; 16777217 is rounded to 16777216, where the 32s form would keep
   it. */
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C1R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, float value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C1R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, float value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C1IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, float value);
/* Each channel can have its own constant, which a C1 call on a row of three times the width cannot
   give. Such a call would match this form just when all three values are equal. */
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C3R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const float* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C3R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const float* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C3IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const float* value);
/* If NaN is used to mark border pixels, they cannot be found again with ==, because NaN differs
   from itself. A test with isnan is needed, and it has to look at a channel whose constant was
   NaN. */
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C4R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const float* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C4R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const float* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_C4IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const float* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_AC4R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth, const float* value);
NUQI_API NuqStatus nuqiCopyConstBorder_32f_AC4R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth, const float* value);
/* Both the region and the fourth channel around it come through this call unchanged. A coverage or
   weight value kept in the fourth channel of the border must be set by the caller if it should
   match the new colour. */
NUQI_API NuqStatus nuqiCopyConstBorder_32f_AC4IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth, const float* value);

/* A destination column x takes region column x - leftBorderWidth, limited to 0 ... width - 1, and
   rows work the same way. With width 4 and leftBorderWidth 3, column 0 gives -3 and so takes a,
   column 5 gives 2 and takes c, column 9 gives 6 and takes d. In the corners both limits apply, so
   the whole upper left block repeats the first pixel of the region and the lower right block its
   last one. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* In-place calls with 32-bit sizes exist for this border type. Take care when the caller computes
   srcDst: topBorderHeight * srcDstStep is an int product, and a step of 65536 with 40000 rows
   gives 2621440000, more than an int32_t can hold. Widen one factor first. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
/* What dst means depends on src. If they differ, dst is the first pixel of the destination and the
   region lands inside it; if they are equal, dst is the first pixel of the region and writing
   begins topBorderHeight rows above it. A caller that passes the start of an image for both must
   therefore own memory in front of it or use border sizes of 0. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C1IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Whole pixels are repeated, not single values. If a row of the region begins with (1, 2, 3),
   leftBorderWidth 2 gives 1 2 3 1 2 3 in front of it. A C1 call on the same row would repeat the
   value 1 and so mix up the channels. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
/* The border depends on the region alone. If srcDst marks a part of a larger picture, the
   neighbours that were there are overwritten with repeated edge pixels, so keep a copy or use a
   form with a separate destination when they are still needed. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C3IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* The fourth channel is repeated along with the others: an edge pixel (1, 2, 3, 255) gives border
   pixels (1, 2, 3, 255). With the AC4 forms the 255 would not reach the destination. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_C4IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Neither the copied region nor the border receives the fourth channel of src. With edge pixel (1,
   2, 3, 255) and destination pixels holding 0 in the fourth channel, the border becomes (1, 2, 3,
   0). */
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_AC4R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_AC4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_AC4R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_8u_AC4IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Pixels are repeated as they are, without scaling, rounding or averaging. Each value in the
   border therefore also occurs in the region, and the minimum and maximum of the image stay the
   same. Its mean and histogram do change, because edge pixels now count several times. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C1IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The region is read and the border written in the same image, yet the order cannot affect the
   result, since the pixels that are read belong to the region and those are not changed. Repeating
   the call after the region has been modified brings the border up to date. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C3IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
/* src and dst have steps of their own, so the region can come from an image with another row
   length. Both steps have to match their own image; swapping them compiles, because they have the
   same type. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_C4IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Fill the fourth channel of a new destination before or after this call, since the call itself
   leaves it as allocated. The order does not matter, because the two writes touch different
   channels. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_AC4R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_AC4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_AC4R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16u_AC4IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Signed pixels are repeated with their sign, so an edge value of -5 gives a border of -5 and no
   offset is needed to make the data unsigned first. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C1R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C1IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C3R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C3IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* A region of one pixel is the extreme case: that pixel is the nearest one for each destination
   position, so the whole destination is filled with it. In the same way a region one row high
   gives identical rows from top to bottom. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C4R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_C4IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_AC4R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* C4 and AC4 forms take the same argument types, so choosing the wrong one is not caught by the
   compiler. The difference shows in the fourth channel of the border, which this form leaves alone
   and the C4 form replaces. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_AC4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_AC4R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_16s_AC4IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* There is no constant at the end of the argument list, which stops at leftBorderWidth. Label
   images fit this border type well: the border holds labels that exist at the edge, where a
   constant could bring in a new one. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C1R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C1IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C1R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C1IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C3R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C3IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
/* Border sizes larger than the region are fine: with width 4 and leftBorderWidth 100, the first
   100 pixels of a row all repeat the first pixel of that row of the region. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C3R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C3IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C4R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C4IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C4R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
/* Two calls with small borders give the same image as one call with their sum, because the nearest
   pixel of the enlarged region is itself a copy of the nearest original pixel. The second call
   then needs srcDst moved to the start of the enlarged region and the enlarged size as srcRoiSize. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_C4IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_AC4R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_AC4IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_AC4R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32s_AC4IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* A NaN or infinity at the edge of the region is repeated like any other value. With
   topBorderHeight 2 and leftBorderWidth 3, a NaN in the first pixel fills the corner block of 2 *
   3 = 6 pixels, the 2 pixels above it and the 3 to its left. Clean up such values before the call
   if a filter follows. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C1R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C1R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C1IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C3R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The border is a snapshot: if a filter writes its result back into the region, the border still
   holds the old edge values. For several passes in place, the border has to be renewed before each
   pass. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C3R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C3IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C4R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C4IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C4R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_C4IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* The source keeps all of its data, and the fourth channel of the destination stays independent of
   it. This suits a destination that already carries a mask there, which must then be valid for the
   border area as well. */
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_AC4R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_AC4IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_AC4R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyReplicateBorder_32f_AC4IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);

/* The outermost pixel is the axis of the reflection and is not doubled: next to a comes b, where
   the replicating border has another a. A pixel k steps outside the region takes the one k steps
   inside the edge. With abcd and three pixels on the left, k = 3, 2, 1 gives d, c, b, which uses
   up the region; wider borders cannot be filled by a single reflection. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* srcDst has to leave room for the border as in the other in-place forms, and the pixels reflected
   into it are read from the region, which is not changed. Thus a repeated call gives the same
   image. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C1IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C1IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* The order of the pixels is reversed, but not the order of the channels within a pixel. With
   pixels (1, 2, 3) (4, 5, 6) and leftBorderWidth 1, the row becomes 4 5 6 1 2 3 4 5 6. A C1 call
   on the same row with a border of three values would put 4 3 2 in front. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C3IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C3IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* The fourth channel is reflected too, for this border type there is no AC4 counterpart. A caller
   that needs the old fourth channel of the destination has to save it before the call and put it
   back afterwards. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C4R(
    const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C4IR(
    uint8_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint8_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_8u_C4IR_L(
    uint8_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Reflection works on both axes, so a corner pixel takes a pixel from inside the region. The one 2
   rows above and 1 pixel to the left of the region takes row 2, column 1 of the region, while the
   replicating border would take row 0, column 0. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C1IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C1IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* Compute srcDst in whole pixels, with three values for each. An offset that is not a multiple of
   3 within the row would shift the channels in the region and in its reflection alike. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C3IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C3IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C4R(
    const uint16_t* src, int32_t srcStep, NuqSize srcRoiSize, uint16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C4IR(
    uint16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, uint16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16u_C4IR_L(
    uint16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Filters with a kernel of odd width 2r + 1 need r border pixels on each side. For r = 2 the
   destination is 4 pixels wider and 4 rows higher than the region, with topBorderHeight and
   leftBorderWidth both 2, and one reflection is enough if the region has at least 3 pixels in each
   direction. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C1R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C1IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C1R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C1IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C3R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C3IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C3R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C3IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C4R(
    const int16_t* src, int32_t srcStep, NuqSize srcRoiSize, int16_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* Right and lower borders come from the sizes here too: dstRoiSize is that of the full image
   including all four borders. Passing the size of the region for both leaves no room for a border
   at all, even with border sizes of 0. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C4IR(
    int16_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C4R_L(
    const int16_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int16_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_16s_C4IR_L(
    int16_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* Reflection moves values without changing them, so each value in the border also occurs in the
   region. Unlike the replicating border, a ramp such as 1 2 3 4 continues with a turn, 3 2 1 2 3 4
   for leftBorderWidth 2, and not with a flat part. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C1R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C1IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C1R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C1IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C3R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C3IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
/* The same change of meaning applies to dst here: equal pointers make it the start of the region.
   Code that chooses at run time between one buffer and two must therefore also change the pointer
   that it passes, not just the flag or the buffer. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C3R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C3IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C4R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C4IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C4R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32s_C4IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* A NaN one pixel inside the edge is reflected to the outside, while one in an edge pixel is not
   doubled across that edge. The replicating border behaves the other way round, so the two types
   spread bad values differently. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C1R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C1R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C1IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C3R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C3IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C3R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C3IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C4R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C4IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C4R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
/* All four values of a pixel move together, so premultiplied or otherwise dependent channels stay
   consistent in the border. With leftBorderWidth 3 the border takes 3 * 4 = 12 values in front of
   srcDst in each row. */
NUQI_API NuqStatus nuqiCopyMirrorBorder_32f_C4IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);

/* A destination column x takes region column x - leftBorderWidth modulo the width. With width 4,
   leftBorderWidth 6 and a destination 12 wide, column 0 gives -6 and so region column 2, and the
   row reads cdabcd abcd ab. Code that checks this in C has to add the width after %, because -6 %
   4 is -2 there and not 2. */
NUQI_API NuqStatus nuqiCopyWrapBorder_32s_C1R(
    const int32_t* src, int32_t srcStep, NuqSize srcRoiSize, int32_t* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* Opposite edges become neighbours: the pixel to the left of the region takes the last pixel of
   the row, and the one above takes the last row. In a corner both apply, so the pixel directly
   above and to the left of srcDst takes the last pixel of the region. */
NUQI_API NuqStatus nuqiCopyWrapBorder_32s_C1IR(
    int32_t* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
/* With both border sizes 0 the destination is tiled starting at its first pixel. A 4 x 3 region in
   a 10 x 8 destination gives two full tiles and 2 columns across, and two full tiles and 2 rows
   down. */
NUQI_API NuqStatus nuqiCopyWrapBorder_32s_C1R_L(
    const int32_t* src, int64_t srcStep, NuqSizeL srcRoiSize, int32_t* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyWrapBorder_32s_C1IR_L(
    int32_t* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);
/* This border suits data that is periodic, such as input for a convolution through a Fourier
   transform, which treats the image as repeating. For other images the seam can be a sharp step: a
   row 1 2 3 4 continues with 1, where the mirrored border would give 3. */
NUQI_API NuqStatus nuqiCopyWrapBorder_32f_C1R(
    const float* src, int32_t srcStep, NuqSize srcRoiSize, float* dst, int32_t dstStep,
    NuqSize dstRoiSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The repeated pixels are read from the region, so it must be complete before the call. If the
   values at one edge change later, the border on the opposite side is the one that becomes out of
   date. */
NUQI_API NuqStatus nuqiCopyWrapBorder_32f_C1IR(
    float* srcDst, int32_t srcDstStep, NuqSize srcRoiSize, NuqSize dstRoiSize,
    int32_t topBorderHeight, int32_t leftBorderWidth);
NUQI_API NuqStatus nuqiCopyWrapBorder_32f_C1R_L(
    const float* src, int64_t srcStep, NuqSizeL srcRoiSize, float* dst, int64_t dstStep,
    NuqSizeL dstRoiSize, int64_t topBorderHeight, int64_t leftBorderWidth);
/* Moving srcDst by a whole region width and keeping the rest would read border pixels as the
   region. They hold the same values after a call, but srcDst, the sizes and the border widths
   still have to describe the same image, or the writes end up outside of it. */
NUQI_API NuqStatus nuqiCopyWrapBorder_32f_C1IR_L(
    float* srcDst, int64_t srcDstStep, NuqSizeL srcRoiSize, NuqSizeL dstRoiSize,
    int64_t topBorderHeight, int64_t leftBorderWidth);

#ifdef __cplusplus
}
#endif

#endif
