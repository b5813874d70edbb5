/* Shrinks images without aliasing, with linear, cubic or Lanczos filters that are widened to the
 * area of the source that a result covers. Along an axis that doesn't shrink, the plain filter is
 * used. <nuqi/resize.h> explains specs and tiles. Query the size of the spec with antialiasing 1. A
 * spec built without _L serves all element types.
 *
 * valueB and valueC select the cubic filter, as in <nuqi/resize_cubic.h>. numLobes is 2 or 3.
 * borderType is nuqBorderReplicate, also for inner tiles. Add nuqBorderInMemory bits only where
 * pixels exist beyond the edges of the whole source. borderValue isn't used. The source must have
 * at least 2 x 2 pixels for the linear filter, and 4 x 4 for the others. */
#ifndef NUQI_RESIZE_ANTIALIASING_H
#define NUQI_RESIZE_ANTIALIASING_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* Builds the spec in memory that the caller provides. Both sizes are those of the whole images,
   not of a tile, and must match the ones passed to nuqiResizeGetSize with nuqInterLinear, because
   the spec's size was computed for them. initBuffer can be released afterwards, but the spec must
   stay until the last resize that reads it. The plain linear filter reaches one source pixel to
   either side; from 1920 columns to 480 it is widened four times, so a result draws on about 8
   columns. */
NUQI_API NuqStatus
nuqiResizeAntialiasingLinearInit(NuqSize srcSize, NuqSize dstSize, void* spec, void* initBuffer);
/* Unlike the form without _L, this one ties the spec to a single element type. Pass the same
   dataType to nuqiResizeGetSize_L, and afterwards use only the _L resizes of that type. */
NUQI_API NuqStatus nuqiResizeAntialiasingLinearInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType, void* spec,
    void* initBuffer);
/* The sizes of the spec and initBuffer must have been queried with nuqInterCubic. valueB and
   valueC are fixed here, since the resize calls don't take them: another cubic filter needs
   another spec. The plain filter reaches two source pixels to either side, so halving an image
   widens it to about 8 pixels along each axis. */
NUQI_API NuqStatus nuqiResizeAntialiasingCubicInit(
    NuqSize srcSize, NuqSize dstSize, float valueB, float valueC, void* spec, void* initBuffer);
/* Builds the cubic spec for 64-bit sizes and one element type. The sizes to reserve come from
   nuqiResizeGetSize_L, with nuqInterCubic and the same dataType. */
NUQI_API NuqStatus nuqiResizeAntialiasingCubicInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType, float valueB,
    float valueC, void* spec, void* initBuffer);
/* numLobes is the reach of the plain filter in source pixels, and shrinking multiplies it. At a
   quarter of the width and height, 3 lobes cover about 24 x 24 source pixels per result and 2
   lobes about 16 x 16, so 2 lobes mean less work. */
NUQI_API NuqStatus nuqiResizeAntialiasingLanczosInit(
    NuqSize srcSize, NuqSize dstSize, uint32_t numLobes, void* spec, void* initBuffer);
/* Here too, numLobes and dataType become part of the spec and can't be changed by the resize
   calls. */
NUQI_API NuqStatus nuqiResizeAntialiasingLanczosInit_L(
    const NuqSizeL* srcSize, const NuqSizeL* dstSize, NuqDataType dataType, uint32_t numLobes,
    void* spec, void* initBuffer);

/* Computes one tile with whichever filter the spec was built for; the linear, cubic and Lanczos
   specs all go to the same functions. dstOffset and dstSize describe the tile, whereas dstSize in
   the initialisation is the whole destination. For the lower half of a 1000 x 1000 destination,
   pass the offset (0, 500), the size 1000 x 500, dst at row 500, and src at the pixel that
   nuqiResizeGetSrcOffset_8u reports for that offset. */
NUQI_API NuqStatus nuqiResizeAntialiasing_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* The work buffer depends on the number of channels: query it with numChannels 3 here. The spec
   doesn't, so one spec serves the C1, C3 and C4 forms. */
NUQI_API NuqStatus nuqiResizeAntialiasing_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* Needs a spec initialised with the data type of 8u elements. Take the work buffer's size and the
   source offset from nuqiResizeGetBufferSize_L and nuqiResizeGetSrcOffset_L. */
NUQI_API NuqStatus nuqiResizeAntialiasing_8u_C1R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_8u_C3R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_8u_C4R_L(
    const uint8_t* src, int64_t srcStep, uint8_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const uint8_t* borderValue, const void* spec,
    void* buffer);
/* Can share a spec with the 8u, 16s and 32f forms without _L, but the work buffer's size must come
   from nuqiResizeGetBufferSize_16u. */
NUQI_API NuqStatus nuqiResizeAntialiasing_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const uint16_t* borderValue, const void* spec,
    void* buffer);
/* A spec made for 8u elements doesn't fit here, even if the image sizes and the filter are the
   same. */
NUQI_API NuqStatus nuqiResizeAntialiasing_16u_C1R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16u_C3R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16u_C4R_L(
    const uint16_t* src, int64_t srcStep, uint16_t* dst, int64_t dstStep,
    const NuqPointL* dstOffset, const NuqSizeL* dstSize, NuqBorderType borderType,
    const uint16_t* borderValue, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
/* The steps are 64-bit values, while the offset and size of the tile are passed by pointer, as in
   the other _L forms. */
NUQI_API NuqStatus nuqiResizeAntialiasing_16s_C1R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16s_C3R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_16s_C4R_L(
    const int16_t* src, int64_t srcStep, int16_t* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const int16_t* borderValue, const void* spec,
    void* buffer);
/* The spec is only read, so it can be used for many tiles. The work buffer is scratch memory:
   tiles that are computed at the same time need one each. */
NUQI_API NuqStatus nuqiResizeAntialiasing_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_32f_C1R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_32f_C3R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);
NUQI_API NuqStatus nuqiResizeAntialiasing_32f_C4R_L(
    const float* src, int64_t srcStep, float* dst, int64_t dstStep, const NuqPointL* dstOffset,
    const NuqSizeL* dstSize, NuqBorderType borderType, const float* borderValue, const void* spec,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
