/* Bilinear warps, which map a point (x, y) to
 *   x' = c[0][0] * x * y + c[0][1] * x + c[0][2] * y + c[0][3], and y' likewise with c[1].
 *
 *   nuqiWarpBilinear      maps the source to the destination
 *   nuqiWarpBilinearBack  maps the destination to the source
 *   nuqiWarpBilinearQuad  maps one quadrangle to another, vertex by vertex
 *
 * src and dst point to the first pixels of the whole images, whatever the regions. The source
 * region ends at the centres of its outermost pixels. Pixels of the destination that it doesn't
 * reach keep their values. Query the size of the work buffer with the functions at the end of this
 * header.
 *
 * interpolation is nuqInterNearest, nuqInterLinear or nuqInterLagrange. nuqiWarpBilinear also takes
 * nuqInterCubic (Catmull-Rom) if c[0][0] and c[1][0] are both 0. Add nuqInterSmoothEdge to blend
 * slanted edges with the destination's previous contents; nuqiWarpBilinearBack ignores it. 8u
 * results of nuqInterLinear are truncated, unless c[0][0] and c[1][0] are both passed as 0: then
 * they are rounded.
 *
 * Unless c[0][0] and c[1][0] are both 0, nuqiWarpBilinearBack returns nuqErrCoefficients for
 * regions of the destination whose corners don't map to a convex quadrangle, such as single rows
 * and columns. Use <nuqi/remap.h> for these. */
#ifndef NUQI_WARP_BILINEAR_H
#define NUQI_WARP_BILINEAR_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiWarpBilinear_8u_C1R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint8_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinear_8u_C3R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint8_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinear_8u_C4R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint8_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);

NUQI_API NuqStatus nuqiWarpBilinear_16u_C1R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint16_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinear_16u_C3R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint16_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinear_16u_C4R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint16_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);

NUQI_API NuqStatus nuqiWarpBilinear_32f_C1R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, float* dst, int32_t dstStep,
    NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinear_32f_C3R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, float* dst, int32_t dstStep,
    NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinear_32f_C4R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, float* dst, int32_t dstStep,
    NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation, void* buffer);

NUQI_API NuqStatus nuqiWarpBilinearBack_8u_C1R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint8_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearBack_8u_C3R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint8_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearBack_8u_C4R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint8_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);

NUQI_API NuqStatus nuqiWarpBilinearBack_16u_C1R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint16_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearBack_16u_C3R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint16_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearBack_16u_C4R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, uint16_t* dst,
    int32_t dstStep, NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation,
    void* buffer);

NUQI_API NuqStatus nuqiWarpBilinearBack_32f_C1R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, float* dst, int32_t dstStep,
    NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearBack_32f_C3R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, float* dst, int32_t dstStep,
    NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearBack_32f_C4R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, float* dst, int32_t dstStep,
    NuqRect dstRoi, const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation, void* buffer);

NUQI_API NuqStatus nuqiWarpBilinearQuad_8u_C1R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    uint8_t* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearQuad_8u_C3R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    uint8_t* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearQuad_8u_C4R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    uint8_t* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);

NUQI_API NuqStatus nuqiWarpBilinearQuad_16u_C1R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    uint16_t* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearQuad_16u_C3R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    uint16_t* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearQuad_16u_C4R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    uint16_t* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);

NUQI_API NuqStatus nuqiWarpBilinearQuad_32f_C1R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    float* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearQuad_32f_C3R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    float* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqiWarpBilinearQuad_32f_C4R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const NuqQuad srcQuad,
    float* dst, int32_t dstStep, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, void* buffer);

/* direction is nuqWarpForward for nuqiWarpBilinear, and nuqWarpBackward for
 * nuqiWarpBilinearBack. */
NUQI_API NuqStatus nuqiWarpBilinearGetBufferSize(
    NuqSize srcSize, NuqRect srcRoi, NuqRect dstRoi, NuqWarpDirection direction,
    const NuqBilinearCoeffs coeffs, NuqInterpolation interpolation, int32_t* bufferSize);
NUQI_API NuqStatus nuqiWarpBilinearQuadGetBufferSize(
    NuqSize srcSize, NuqRect srcRoi, const NuqQuad srcQuad, NuqRect dstRoi, const NuqQuad dstQuad,
    NuqInterpolation interpolation, int32_t* bufferSize);

#ifdef __cplusplus
}
#endif

#endif
