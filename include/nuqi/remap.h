/* Remap: each pixel of the destination takes the value of the source at the point that two maps
 * give for it.
 *
 * xMap and yMap contain the column and the row of the point, with one element per pixel of the
 * destination. 0 is the centre of the image's first pixel, whatever srcRoi, and fractions lie
 * between pixels. interpolation is nuqInterNearest, nuqInterLinear, nuqInterLagrange, nuqInterCubic
 * (Catmull-Rom) or nuqInterLanczos. Lanczos needs images of at least 6 x 6 pixels, cubic and
 * Lagrange 4 x 4, and linear 2 x 2. Smaller images get a simpler interpolation.
 *
 * The source region ends at the centres of its outermost pixels. Pixels of the destination keep
 * their values if their point lies outside, even if only by rounding, or is a NaN. A region that
 * begins beyond the image's end gives nuqWarnSourceOutside, one with a negative x or y nuqErrSize.
 * Interpolation also reads pixels of the image around the region. Beyond the image, the nearest
 * pixel is repeated; nuqInterLagrange uses the four nearest pixels instead.
 *
 * Add nuqInterSmoothEdge to fade the region into the destination's previous contents, over one
 * source pixel beyond its edge. There, results aren't interpolated along the edge, but take the
 * edge's pixel above or to the left.
 *
 * Without nuqInterSmoothEdge, nuqInterLinear truncates 8u results, which makes the image darker by
 * half a level, and 8u results of nuqInterLagrange can be off by 1. Lanczos weights are exact to
 * about four digits, and maps of floats round the positions of distant columns; 64f images have
 * neither error. Lanczos takes 10 to 40 times as long within three pixels of the image's edge: to
 * process a strip, pass it as srcRoi of the whole image. */
#ifndef NUQI_REMAP_H
#define NUQI_REMAP_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiRemap_8u_C1R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint8_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_8u_C3R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint8_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_8u_C4R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint8_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_8u_AC4R(
    const uint8_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint8_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);

NUQI_API NuqStatus nuqiRemap_16u_C1R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_16u_C3R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_16u_C4R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_16u_AC4R(
    const uint16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, uint16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);

NUQI_API NuqStatus nuqiRemap_16s_C1R(
    const int16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, int16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_16s_C3R(
    const int16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, int16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_16s_C4R(
    const int16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, int16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_16s_AC4R(
    const int16_t* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, int16_t* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);

NUQI_API NuqStatus nuqiRemap_32f_C1R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, float* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_32f_C3R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, float* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_32f_C4R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, float* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_32f_AC4R(
    const float* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const float* xMap,
    int32_t xMapStep, const float* yMap, int32_t yMapStep, float* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);

NUQI_API NuqStatus nuqiRemap_64f_C1R(
    const double* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const double* xMap,
    int32_t xMapStep, const double* yMap, int32_t yMapStep, double* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_64f_C3R(
    const double* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const double* xMap,
    int32_t xMapStep, const double* yMap, int32_t yMapStep, double* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_64f_C4R(
    const double* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const double* xMap,
    int32_t xMapStep, const double* yMap, int32_t yMapStep, double* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqiRemap_64f_AC4R(
    const double* src, NuqSize srcSize, int32_t srcStep, NuqRect srcRoi, const double* xMap,
    int32_t xMapStep, const double* yMap, int32_t yMapStep, double* dst, int32_t dstStep,
    NuqSize dstSize, NuqInterpolation interpolation);

#ifdef __cplusplus
}
#endif

#endif
