/* Perspective warps. (x, y) is mapped to (X / w, Y / w), where (X, Y, w) is the matrix c times
 * (x, y, 1): from the source to the destination with nuqWarpForward, and from the destination to
 * the source with nuqWarpBackward.
 *
 *   1. nuqiWarpPerspectiveGetSize reports the sizes of the spec, and of a buffer that only a cubic
 *      initialisation needs.
 *   2. An initialisation builds the spec. It can be repeated in the same memory for another
 *      transform.
 *   3. nuqiWarpGetBufferSize (<nuqi/warp_affine.h>) reports the size of the work buffer for a tile.
 *   4. nuqiWarpPerspectiveLinear and its counterparts draw a tile.
 *
 * <nuqi/warp_affine.h> describes tiles, steps, borders, smooth edges and warnings. The drawing
 * functions also take specs of affine warps.
 *
 * srcRoi is the part of the source to draw. It must not be null, and needs at least 2 x 2 pixels.
 * src then points to the first pixel of this part, but coordinates still start at the first pixel
 * of the whole source. Interpolation also reads the source's pixels around the part. Parts that are
 * drawn one by one must overlap by one pixel, or gaps appear between them. To draw the whole
 * source, pass the result of nuqiWarpGetRectInfinite. Only then is there a border: with any other
 * srcRoi, pixels that it doesn't reach stay unchanged.
 *
 * nuqErrCoefficients can also mean that a line through the source is mapped to infinity, like the
 * horizon in a photo of a floor. In this case, pass only the part in front of it as srcRoi, or, if
 * the destination shows no horizon, use nuqBorderConstant. nuqBorderReplicate gives this error only
 * if the destination shows a horizon. */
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
/* valueB and valueC select the cubic filter: 0 and 0.5 give Catmull-Rom. */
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
