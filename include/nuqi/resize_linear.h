/* Resizing by linear interpolation between the four source pixels around the centre of each result.
 * <nuqi/resize.h> explains specs and tiles.
 *
 * borderType is nuqBorderReplicate, also for inner tiles. Add nuqBorderInMemory bits only where
 * pixels exist beyond the edges of the whole source. borderValue isn't used. The source must have
 * at least 2 x 2 pixels. */
#ifndef NUQI_RESIZE_LINEAR_H
#define NUQI_RESIZE_LINEAR_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Fixes the scale for the resize calls below, which are given no source size. There is no
   initBuffer, unlike in the cubic and Lanczos Inits. Swapping the two sizes compiles, but inverts
   the scale. */
NUQI_API NuqStatus nuqiResizeLinearInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_16u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_16s(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_32f(NuqSize srcSize, NuqSize dstSize, void* spec);
/* Among the Inits named after a pixel type in the resize headers, this is the only one for 64f. */
NUQI_API NuqStatus nuqiResizeLinearInit_64f(NuqSize srcSize, NuqSize dstSize, void* spec);
/* The pixel type is an argument here, and the spec is untyped, so a dataType that differs from the
   type of the later resize call isn't noticed by the compiler. */
NUQI_API NuqStatus nuqiResizeLinearInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType, void* spec);

/* The weights are products of one pair for the columns and one for the rows. When both sides
   double, result 1 lies at 1.5 / 2 - 0.5 = 0.25, so that pixel 0 weighs 0.75 and pixel 1 weighs
   0.25. Result (1, 1) thus takes 0.5625 of the nearest pixel, 0.1875 of each of two others and
   0.0625 of the farthest. */
NUQI_API NuqStatus nuqiResizeLinear_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* Only enlarging reaches beyond the edges, and by one pixel at most. When the width doubles,
   result 0 lies at -0.25. Replication makes it equal to pixel 0, while with an in-memory bit for
   the left side, a quarter of it comes from the pixel at -1, which must then be readable. */
NUQI_API NuqStatus nuqiResizeLinear_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* The argument list is the same as for C1R and C3R, so the compiler doesn't notice if the wrong
   one of the three is called for an image. */
NUQI_API NuqStatus nuqiResizeLinear_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* At most two columns and two rows count for each result, however much the image shrinks. From 8
   columns to 2, the results lie at 1.5 and 5.5 and use columns 1, 2, 5 and 6. Columns 0, 3, 4 and
   7 are ignored, so fine patterns can vanish or alias. */
NUQI_API NuqStatus nuqiResizeLinear_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* Halving both sides is the strongest shrinking by an even factor that still uses the whole
   source: result 0 lies at 0.5, and each result is the plain mean of a 2 x 2 block. */
NUQI_API NuqStatus nuqiResizeLinear_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* The weights aren't negative and add up to 1, so an exact result lies between the smallest and
   the largest of its four pixels. Unlike with the Lanczos filter, there is no overshoot beyond the
   range of 16u. */
NUQI_API NuqStatus nuqiResizeLinear_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
/* Neighbouring tiles read some of the same pixels. From 4 columns to 8, results 3 and 4 lie at
   1.25 and 1.75, and both need columns 1 and 2. If these results are in different tiles, neither
   tile may overwrite those source columns before the other is done. */
NUQI_API NuqStatus nuqiResizeLinear_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
/* Differences between 16s neighbours need more than 16 bits: from -32768 to 32767 it is 65535.
   Keep this in mind wherever a result is worked out as one pixel plus a share of the difference. */
NUQI_API NuqStatus nuqiResizeLinear_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
/* dstSize is the size of the part being written, not of the whole result. It leaves the scale
   alone, which comes from the spec, and dstOffset says where in the whole result the part lies. */
NUQI_API NuqStatus nuqiResizeLinear_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
/* Results are not rounded to integers: halfway between 2 and 3 lies 2.5. A NaN among the four
   pixels makes the result NaN, so a single bad pixel spreads when an image is enlarged. */
NUQI_API NuqStatus nuqiResizeLinear_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
/* A double holds all integers up to 2^53 exactly, a float only up to 2^24 = 16777216. Larger
   integer values can lose their last digits if they are converted for the 32f calls instead. */
NUQI_API NuqStatus nuqiResizeLinear_64f_C1R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const double* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_64f_C3R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const double* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_64f_C4R(
    const double* src, int32_t srcStep, double* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const double* borderValue, const void* spec,
    void* buffer);
/* With equal source and destination sizes, each result lies exactly on a source pixel, which gets
   the weight 1, so the image is reproduced. */
NUQI_API NuqStatus nuqiResizeLinear_64f_C1R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const double* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeLinear_64f_C3R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const double* borderValue, const void* spec,
    void* buffer);
/* As in the other calls, spec is const but buffer is not. Tiles resized at the same time can share
   the spec set up by one Init, but each needs a work buffer of its own. */
NUQI_API NuqStatus nuqiResizeLinear_64f_C4R_L(
    const double* src, int64_t srcStep, double* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const double* borderValue, const void* spec,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
