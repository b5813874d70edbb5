/* Resizes part of a YCbCr 4:2:2 image, in which pairs of pixels share their chroma and are stored
 * as Y, Cb, Y, Cr. There is no spec: each call builds its tables in the work buffer. Query its size
 * for the same sizes and interpolation.
 *
 * src points to the first pixel of the whole image, and srcRoi is the part that fills the
 * destination. It is first clipped to the right and lower edges of the image. interpolation is
 * nuqInterNearest, nuqInterLinear, nuqInterLagrange, nuqInterCubic (Catmull-Rom) or
 * nuqInterLanczos, which has three lobes. Filters also read pixels around srcRoi, as far as the
 * image has them. Steps may be negative.
 *
 * Columns and widths should be even. Odd ones give the warning nuqWarnOddSize, and the last column
 * of an odd destination isn't written.
 *
 * To shrink images to less than half their size, halve them first with linear interpolation.
 * Otherwise, some pixels are ignored. */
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
