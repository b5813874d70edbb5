/* Resizing a part of a YCbCr 4:2:2 image: pairs of pixels that share their chroma and lie in memory
 * as Y, Cb, Y, Cr. There is no spec: each call makes its tables in the work buffer, whose size the
 * query tells for the same sizes and interpolation.
 *
 * src points to the first pixel of the whole image, and srcRoi is the part of it that fills the
 * destination. Steps may be negative. interpolation is nuqInterNearest, nuqInterLinear,
 * nuqInterLagrange or nuqInterCubic (Catmull-Rom), or nuqInterLanczos with three lobes. srcRoi is
 * first cut at the image's right and lower edge; filters read the pixels around the part, as far as
 * there are any.
 *
 * Columns and widths should be even. Odd ones give the warning nuqWarnOddSize, and the last column
 * of an odd destination is left over.
 *
 * To shrink images to less than half their size, halve them first with linear interpolation, or
 * pixels are left out. */
#ifndef NUQI_RESIZE_YCBCR422_H
#define NUQI_RESIZE_YCBCR422_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeYCbCr422GetBufSize(
    NuqRect srcRoi, NuqSize dstSize, NuqInterpolation interpolation, int32_t* bufferSize);
NUQI_API NuqStatus nuqiResizeYCbCr422_8u_C2R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint8_t* dst,
    int32_t dstStep, NuqSize dstSize, NuqInterpolation interpolation, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
