/* Shrinks images by super-sampling: each result is the mean of the area of the source that it
 * covers. Neither side may grow. Where both sides shrink by powers of two, results are rounded half
 * to even. <nuqi/resize.h> explains specs and tiles.
 *
 * Unless the height shrinks by an integer factor, the work buffer for a whole image can be larger
 * than the source: process large images in strips. */
#ifndef NUQI_RESIZE_SUPER_H
#define NUQI_RESIZE_SUPER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Fixes how much of the source each result covers. A side may keep its length, which is a factor
   of 1, but swapping the two sizes compiles and asks for enlarging, which isn't supported. */
NUQI_API NuqStatus nuqiResizeSuperInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeSuperInit_16u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeSuperInit_16s(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeSuperInit_32f(NuqSize srcSize, NuqSize dstSize, void* spec);
/* With the pixel type as an argument and an untyped spec, the compiler can't tell whether dataType
   agrees with the resize call that is made later. */
NUQI_API NuqStatus nuqiResizeSuperInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType, void* spec);

/* Pixels that are partly covered count in part. From 5 columns to 2, each result covers 2.5
   columns, so the first takes 0.4 of columns 0 and 1 and 0.2 of column 2. The row 10, 20, 30, 40,
   50 becomes 18 and 42. */
NUQI_API NuqStatus nuqiResizeSuper_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* There is no borderType because the areas of the results fill the source exactly, without gaps,
   overlaps or parts beyond its edges. */
NUQI_API NuqStatus nuqiResizeSuper_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* Every source pixel counts, however much the image shrinks, unlike with the linear filter, which
   uses at most 2 x 2 pixels for a result. Fine patterns are averaged out and not skipped. */
NUQI_API NuqStatus nuqiResizeSuper_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* Strips join best where a result row starts on a whole source row. From 100 rows to 40, the
   factor is 2.5, so result row 20 starts at source row 50, but row 21 starts in the middle of row
   52. */
NUQI_API NuqStatus nuqiResizeSuper_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* A pixel can belong to two tiles. From 5 columns to 2, half of column 2 goes to each result, so
   both tiles read it if the results are in different ones. */
NUQI_API NuqStatus nuqiResizeSuper_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Sums grow fast with 16u: 256 x 256 pixels of 65535 add up to 4294901760, which just fits in 32
   unsigned bits, while a larger area of such pixels doesn't fit. */
NUQI_API NuqStatus nuqiResizeSuper_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
/* Rounding half to even, the 2 x 2 block 1, 2, 3, 4 has the mean 2.5 and gives 2, while 3, 3, 4, 4
   has the mean 3.5 and gives 4. Ties go up and down equally often, so they don't brighten the
   image as rounding up would. */
NUQI_API NuqStatus nuqiResizeSuper_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Half to even treats both signs alike: -2.5 becomes -2 and -3.5 becomes -4, mirroring 2.5 and
   3.5. */
NUQI_API NuqStatus nuqiResizeSuper_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* Rounding to integers doesn't apply to floats, so a mean of 2.5 stays 2.5. A NaN makes the result
   of each area that includes it NaN. */
NUQI_API NuqStatus nuqiResizeSuper_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeSuper_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);
/* The work buffer can be written to and spec can't, so strips processed in parallel can share one
   spec but need a buffer each. This multiplies the memory used, which matters where the height
   doesn't shrink by an integer factor. */
NUQI_API NuqStatus nuqiResizeSuper_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
