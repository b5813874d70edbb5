/* What all resizes have in common: how much memory they need, and which part of the source a tile
 * (a rectangle of the destination) is computed from.
 *
 * A resize reads its tables from a spec, which is built for one source size and one destination
 * size:
 *
 *   1. nuqiResizeGetSize reports the sizes of the spec, and of a buffer that only its
 *      initialisation needs. interpolation is nuqInterNearest, Linear, Cubic, Super or Lanczos. If
 *      antialiasing isn't 0, the sizes are for <nuqi/resize_antialiasing.h>. Use one of those
 *      resizes, or Super, to shrink images.
 *   2. nuqiResizeLinearInit and its counterparts, in the header of each interpolation, build the
 *      spec.
 *   3. nuqiResizeGetBufferSize reports the size of the work buffer for a tile. The tile can be the
 *      whole destination.
 *   4. nuqiResizeLinear and its counterparts compute a tile. Call them as often as needed.
 *
 * For each tile, dst points to the tile's own first pixel, and src to the pixel that
 * nuqiResizeGetSrcOffset reports for the tile's offset, in the same rounding mode (fesetround) as
 * the resize. Steps may be negative. Tiles are clipped to the destination; only tiles larger than
 * the whole destination give nuqWarnAdjusted.
 *
 * To load only the part of the source that a tile needs, query its offset and size with
 * nuqiResizeGetSrcRoi. Then add the pixels that nuqiResizeGetBorderSize reports on each side, as
 * far as the image has them.
 *
 * Tiles as wide as the destination give exactly the same results as the whole; narrower ones can
 * round differently. Integer results are rounded to the nearest, but values close to a half can go
 * either way. Near the edges of the source, antialiasing truncates them.
 *
 * Functions ending in _64f need a spec from nuqiResizeLinearInit_64f, and those ending in _L a spec
 * from an initialisation ending in _L. */
#ifndef NUQI_RESIZE_H
#define NUQI_RESIZE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeGetSize_8u(
    NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,
    int32_t* specSize, int32_t* initBufferSize);
NUQI_API NuqStatus nuqiResizeGetSize_16u(
    NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,
    int32_t* specSize, int32_t* initBufferSize);
NUQI_API NuqStatus nuqiResizeGetSize_16s(
    NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,
    int32_t* specSize, int32_t* initBufferSize);
NUQI_API NuqStatus nuqiResizeGetSize_32f(
    NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,
    int32_t* specSize, int32_t* initBufferSize);
NUQI_API NuqStatus nuqiResizeGetSize_64f(
    NuqSize srcSize, NuqSize dstSize, NuqInterpolation interpolation, uint32_t antialiasing,
    int32_t* specSize, int32_t* initBufferSize);
NUQI_API NuqStatus nuqiResizeGetSize_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType,
    NuqInterpolation interpolation, uint32_t antialiasing, int64_t* specSize,
    int64_t* initBufferSize);

NUQI_API NuqStatus nuqiResizeGetBufferSize_8u(
    const void* spec, NuqSize dstSize, uint32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiResizeGetBufferSize_16u(
    const void* spec, NuqSize dstSize, uint32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiResizeGetBufferSize_16s(
    const void* spec, NuqSize dstSize, uint32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiResizeGetBufferSize_32f(
    const void* spec, NuqSize dstSize, uint32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiResizeGetBufferSize_64f(
    const void* spec, NuqSize dstSize, uint32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqiResizeGetBufferSize_L(
    const void* spec, const NuqSizeL* dstSize, uint32_t numChannels, int64_t* bufferSize);

NUQI_API NuqStatus nuqiResizeGetBorderSize_8u(const void* spec, NuqBorderSize* borderSize);
NUQI_API NuqStatus nuqiResizeGetBorderSize_16u(const void* spec, NuqBorderSize* borderSize);
NUQI_API NuqStatus nuqiResizeGetBorderSize_16s(const void* spec, NuqBorderSize* borderSize);
NUQI_API NuqStatus nuqiResizeGetBorderSize_32f(const void* spec, NuqBorderSize* borderSize);
NUQI_API NuqStatus nuqiResizeGetBorderSize_64f(const void* spec, NuqBorderSize* borderSize);
NUQI_API NuqStatus nuqiResizeGetBorderSize_L(const void* spec, NuqBorderSize* borderSize);

NUQI_API NuqStatus
nuqiResizeGetSrcOffset_8u(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset);
NUQI_API NuqStatus
nuqiResizeGetSrcOffset_16u(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset);
NUQI_API NuqStatus
nuqiResizeGetSrcOffset_16s(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset);
NUQI_API NuqStatus
nuqiResizeGetSrcOffset_32f(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset);
NUQI_API NuqStatus
nuqiResizeGetSrcOffset_64f(const void* spec, NuqPoint dstOffset, NuqPoint* srcOffset);
NUQI_API NuqStatus
nuqiResizeGetSrcOffset_L(const void* spec, const NuqPointL* dstOffset, NuqPointL* srcOffset);

NUQI_API NuqStatus nuqiResizeGetSrcRoi_8u(
    const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset,
    NuqSize* srcRoiSize);
NUQI_API NuqStatus nuqiResizeGetSrcRoi_16u(
    const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset,
    NuqSize* srcRoiSize);
NUQI_API NuqStatus nuqiResizeGetSrcRoi_16s(
    const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset,
    NuqSize* srcRoiSize);
NUQI_API NuqStatus nuqiResizeGetSrcRoi_32f(
    const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset,
    NuqSize* srcRoiSize);
NUQI_API NuqStatus nuqiResizeGetSrcRoi_64f(
    const void* spec, NuqPoint dstRoiOffset, NuqSize dstRoiSize, NuqPoint* srcRoiOffset,
    NuqSize* srcRoiSize);
NUQI_API NuqStatus nuqiResizeGetSrcRoi_L(
    const void* spec, const NuqPointL* dstRoiOffset, const NuqSizeL* dstRoiSize,
    NuqPointL* srcRoiOffset, NuqSizeL* srcRoiSize);

#ifdef __cplusplus
}
#endif

#endif
