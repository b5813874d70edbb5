/* Perspective warps: (x, y) goes to (X / w, Y / w), where (X, Y, w) is the matrix c times (x, y,
 * 1): from source to destination with nuqWarpForward, from destination to source with
 * nuqWarpBackward.
 *
 *   1. nuqiWarpPerspectiveGetSize tells the sizes of the spec and of a buffer that only a cubic
 *      initialisation needs.
 *   2. An initialisation builds the spec, also anew in the same memory for another transform.
 *   3. nuqiWarpGetBufferSize tells the size of the work buffer for a tile.
 *   4. nuqiWarpPerspectiveLinear and its like draw a tile.
 *
 * srcRoi, which must not be null, is the part of the source to be drawn, of at least 2 x 2 pixels,
 * and src then points to its first pixel; the coefficients count from the first pixel of the whole
 * source all the same. nuqiWarpGetRectInfinite stands for the whole source, and only it has a
 * border: pixels that any other srcRoi doesn't reach stay as they are. The source's pixels around a
 * part are read, too. Parts that are drawn one by one must overlap by one pixel, or gaps show
 * between them.
 *
 * nuqErrCoefficients can also mean that a line through the source goes to infinity, like the
 * horizon of a photographed floor: then give the part in front of it as srcRoi, or, if the
 * destination shows no horizon, take nuqBorderConstant. nuqBorderReplicate refuses only
 * destinations that show one.
 *
 * Tiles, steps, borders, smooth edges and warnings are those of <nuqi/warp_affine.h>, and specs of
 * affine warps are taken too. */
#ifndef NUQI_WARP_PERSPECTIVE_H
#define NUQI_WARP_PERSPECTIVE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqRect nuqiWarpGetRectInfinite(void);

NUQI_API NuqStatus nuqiWarpPerspectiveGetSize(
    NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,
    const NuqPerspectiveCoeffs coeffs, NuqInterpolation interpolation, NuqWarpDirection direction,
    NuqBorderType borderType, int32_t* specSize, int32_t* initBufferSize);

NUQI_API NuqStatus nuqiWarpPerspectiveNearestInit(
    NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,
    const NuqPerspectiveCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,
    NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec);
NUQI_API NuqStatus nuqiWarpPerspectiveLinearInit(
    NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,
    const NuqPerspectiveCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,
    NuqBorderType borderType, const double* borderValue, int32_t smoothEdge, void* spec);
/* B and C choose the cubic: (0, 0.5) is Catmull and Rom's. */
NUQI_API NuqStatus nuqiWarpPerspectiveCubicInit(
    NuqSize srcSize, const NuqRect* srcRoi, NuqSize dstSize, NuqDataType dataType,
    const NuqPerspectiveCoeffs coeffs, NuqWarpDirection direction, int32_t numChannels,
    double valueB, double valueC, NuqBorderType borderType, const double* borderValue,
    int32_t smoothEdge, void* spec, void* initBuffer);

NUQI_API NuqStatus nuqiWarpPerspectiveNearest_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveNearest_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiWarpPerspectiveLinear_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveLinear_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);

NUQI_API NuqStatus nuqiWarpPerspectiveCubic_8u_C1R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_8u_C3R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_8u_C4R(
    const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_16u_C1R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_16u_C3R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_16u_C4R(
    const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_16s_C1R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_16s_C3R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_16s_C4R(
    const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_32f_C1R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_32f_C3R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);
NUQI_API NuqStatus nuqiWarpPerspectiveCubic_32f_C4R(
    const float* src, int32_t srcStep, float* dst, int32_t dstStep, NuqPoint dstOffset,
    NuqSize dstSize, const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
