/* Resizes YUV 4:2:2 images, in which pairs of pixels share their chroma and are stored as Y, U, Y,
 * V. <nuqi/resize.h> explains specs and tiles. The initialisations need no buffer. antialiasing
 * must be 0.
 *
 * All sizes and offsets are in pixels. Tiles must begin at an even column. Odd widths give the
 * warning nuqWarnAdjusted: the last column of a tile keeps its values, and the last column of the
 * source uses the chroma of the pair before it.
 *
 * Linear interpolation needs sources of at least 4 x 2 pixels. borderType is nuqBorderReplicate,
 * also for inner tiles, or nuqBorderInMemoryAll if pixels exist all around the source. borderValue
 * isn't used.
 *
 * To shrink images to less than half their size, halve them first with linear interpolation.
 * Otherwise, some pixels are ignored. */
#ifndef NUQI_RESIZE_YUV422_H
#define NUQI_RESIZE_YUV422_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeYUV422GetSize(
    NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,
    int32_t* specSize, int32_t* initBufferSize);
NUQI_API NuqStatus nuqiResizeYUV422NearestInit(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeYUV422LinearInit(NuqSize srcSize, NuqSize dstSize, void* spec);

NUQI_API NuqStatus nuqiResizeYUV422GetBorderSize(const void* spec, NuqBorderSize* borderSize);
NUQI_API NuqStatus
nuqiResizeYUV422GetBufSize(const void* spec, NuqSize dstSize, int32_t* bufferSize);
NUQI_API NuqStatus
nuqiResizeYUV422GetSrcOffset(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset);
NUQI_API NuqStatus nuqiResizeYUV422GetSrcRoi(
    const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset,
    NuqSize* srcRoiSize);

NUQI_API NuqStatus nuqiResizeYUV422Nearest_8u_C2R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeYUV422Linear_8u_C2R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
