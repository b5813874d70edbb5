/* What all resizes have in common: the sizes of their buffers, and which part of the source a part
 * of the destination is made from.
 *
 * A resize works from a spec, which holds the tables for one source size and one destination size:
 *
 *   1. nuqiResizeGetSize tells the sizes of the spec and of a buffer that only its initialisation
 *      needs. interpolation is nuqInterNearest, Linear, Cubic, Super or Lanczos; with antialiasing
 *      not 0, they are those of an antialiasing resize. To shrink pictures, take one of these, or
 *      Super.
 *   2. nuqiResizeLinearInit and its like, in the header of each interpolation, build the spec.
 *   3. nuqiResizeGetBufferSize tells the size of the work buffer for a tile: the whole destination
 *      or any rectangle of it.
 *   4. nuqiResizeLinear and its like make a tile, as often as needed.
 *
 * For a tile, src points to the pixel that nuqiResizeGetSrcOffset tells for the tile's offset (in
 * the same mode of fesetround), and dst to the tile's own first pixel; steps may be negative.
 * nuqiResizeGetSrcRoi tells also how large its source is, often more than its share. To load only
 * that, add the pixels that nuqiResizeGetBorderSize tells on each side, as far as the image has
 * them. Tiles are cut at the destination's end; nuqWarnAdjusted comes only if one is larger than
 * the whole destination.
 *
 * Tiles as wide as the destination give exactly what the whole would; narrower ones can differ by
 * their rounding. Integer results are rounded to the nearest, but close to a half either way; near
 * the source's edges, antialiasing cuts them off.
 *
 * Functions ending in _64f are for specs of nuqiResizeLinearInit_64f, and those ending in _L for
 * specs of initialisations ending in _L. */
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
