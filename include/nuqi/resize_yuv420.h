/* Resizes YUV 4:2:0 images with two planes: luma, and interleaved U and V with half the width and
 * half the height. <nuqi/resize.h> explains specs and tiles. antialiasing must be 0.
 *
 * All sizes and offsets are in pixels of the luma plane; those of the chroma plane are half of
 * them. Only the border size is the same for both planes. Offsets must be even. Odd sizes are
 * rounded down, with the warning nuqWarnAdjusted.
 *
 * The Lanczos filter has 2 or 3 lobes, and needs sources of at least 8 x 8 or 12 x 12 pixels.
 * borderType is nuqBorderReplicate, also for inner tiles, or nuqBorderInMemoryAll if pixels exist
 * all around the source. borderValue isn't used. Super-sampling only shrinks images: each result is
 * the mean of the area that it covers. */
#ifndef NUQI_RESIZE_YUV420_H
#define NUQI_RESIZE_YUV420_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeYUV420GetSize(
    NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,
    int32_t* specSize, int32_t* initBufferSize);
NUQI_API NuqStatus nuqiResizeYUV420LanczosInit(
    NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeYUV420SuperInit(NuqSize srcSize, NuqSize dstSize, void* spec);

NUQI_API NuqStatus nuqiResizeYUV420GetBorderSize(const void* spec, NuqBorderSize* borderSize);
NUQI_API NuqStatus
nuqiResizeYUV420GetBufferSize(const void* spec, NuqSize dstSize, int32_t* bufferSize);
NUQI_API NuqStatus
nuqiResizeYUV420GetSrcOffset(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset);
NUQI_API NuqStatus nuqiResizeYUV420GetSrcRoi(
    const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset,
    NuqSize* srcRoiSize);

NUQI_API NuqStatus nuqiResizeYUV420Lanczos_8u_P2R(
    const uint8_t* srcY, int32_t srcYStep, const uint8_t* srcUV, int32_t srcUVStep, uint8_t* dstY,
    int32_t dstYStep, uint8_t* dstUV, int32_t dstUVStep, NuqPoint dstOffset, NuqSize dstSize,
    NuqBorderType borderType, const uint8_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeYUV420Super_8u_P2R(
    const uint8_t* srcY, int32_t srcYStep, const uint8_t* srcUV, int32_t srcUVStep, uint8_t* dstY,
    int32_t dstYStep, uint8_t* dstUV, int32_t dstUVStep, NuqPoint dstOffset, NuqSize dstSize,
    const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
