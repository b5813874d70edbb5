/* Resizing by repeating or dropping pixels: each result is a copy of the source pixel under its
 * centre. If the centre lies between two pixels, the left or upper one is copied. <nuqi/resize.h>
 * explains specs and tiles. */
#ifndef NUQI_RESIZE_NEAREST_H
#define NUQI_RESIZE_NEAREST_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Fixes the scale that decides which pixels the calls below copy. They get no source size, so a
   spec fits one pair of sizes only, and swapping the two here compiles but inverts the scale. */
NUQI_API NuqStatus nuqiResizeNearestInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeNearestInit_16u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeNearestInit_16s(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeNearestInit_32f(NuqSize srcSize, NuqSize dstSize, void* spec);
/* dataType must name the type of the pixels to be copied, as the resize calls take the spec as an
   untyped pointer and the compiler can't compare the two. */
NUQI_API NuqStatus nuqiResizeNearestInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType, void* spec);

/* Measured from the left edge of the source, the centre of result x is at (x + 0.5) * source width
   / whole destination width. From 6 columns to 4 this gives 0.75, 2.25, 3.75 and 5.25, so that
   columns 0, 2, 3 and 5 are copied, and 1 and 4 are dropped. */
NUQI_API NuqStatus nuqiResizeNearest_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* There is no borderType because centres can't leave the source: even the first and last lie half
   a result inside its edges. No pixel beyond the image is ever needed. */
NUQI_API NuqStatus nuqiResizeNearest_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* Ties come up whenever a side is halved. From 4 columns to 2, the centres are at 1 and 3, on the
   seams between pixels, and columns 0 and 2 are copied. Halving both sides thus keeps the upper
   left pixel of each 2 x 2 block. */
NUQI_API NuqStatus nuqiResizeNearest_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* Enlarging can meet ties too. From 2 columns to 3, the centres are at 0.33, 1 and 1.67, which
   copies columns 0, 0 and 1: the left pixel is repeated and the right one isn't. */
NUQI_API NuqStatus nuqiResizeNearest_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* No new values arise, so this suits images whose pixels are labels or indices, where a mean of
   two values would be meaningless. */
NUQI_API NuqStatus nuqiResizeNearest_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* Positions count from the start of the whole result, not of the tile. From 6 columns to 4, a tile
   at column 1 starts with the centre 2.25 and so with source column 2. Otherwise tiles wouldn't
   join up to the same image as a single call. */
NUQI_API NuqStatus nuqiResizeNearest_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Shrinking by an odd factor has no ties: from 9 columns to 3, the centres are at 1.5, 4.5 and
   7.5, and the middle column of each three is copied. */
NUQI_API NuqStatus nuqiResizeNearest_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* As pixels are copied and not averaged, a NaN or an infinity affects only the results that copy
   it, and doesn't spread to its neighbours. */
NUQI_API NuqStatus nuqiResizeNearest_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeNearest_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Only buffer is open to writing besides dst, while spec is const. Calls that run at the same time
   therefore need separate work buffers, but not separate specs. */
NUQI_API NuqStatus nuqiResizeNearest_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
