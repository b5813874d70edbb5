/* Bilinear warps: the pixels of the destination take the source's values at the points that a
 * transform maps to them,
 *   x' = c00 * x * y + c01 * x + c02 * y + c03,  y' = c10 * x * y + c11 * x + c12 * y + c13.
 * nuqiWarpBilinear maps the source to the destination, nuqiWarpBilinearBack the destination to the
 * source, and nuqiWarpBilinearQuad one quadrangle onto another, vertex by vertex.
 *
 * The source region ends at the centres of its outermost pixels; pixels that it doesn't reach keep
 * their values. Images are given by their first pixels, whatever the regions. The interpolation is
 * nuqInterNearest, nuqInterLinear or nuqInterLagrange, or, for nuqiWarpBilinear with c00 and c10
 * both 0, nuqInterCubic (Catmull-Rom). 8u results of nuqInterLinear are only rounded if c00 and c10
 * are given as 0, and else cut off. With nuqInterSmoothEdge slanted edges fade into what the
 * destination holds, but not those of nuqiWarpBilinearBack. Unless c00 and c10 are both 0, that one
 * refuses, with nuqErrCoefficients, destination regions whose corners show no convex quadrangle of
 * the source, such as single rows and columns; <nuqi/remap.h> draws them.
 *
 * Each call needs a work buffer, whose size the functions at the end tell. */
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

/* For nuqiWarpBilinear with nuqWarpForward, for nuqiWarpBilinearBack with nuqWarpBackward. */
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
