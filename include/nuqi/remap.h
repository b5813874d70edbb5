/* Remap: each pixel of the destination takes the source's value at a point of its own. Two maps
 * give the points, one with their columns and one with their rows: 0 is the centre of the image's
 * first pixel, whatever srcRoi, and fractions lie between pixels. The maps have one element for
 * each pixel of the destination.
 *
 * The source region ends at the centres of its outermost pixels. Pixels whose points lie beyond, if
 * only by rounding, or are NaNs, keep their values. A region that begins beyond the image's end
 * gives nuqWarnSourceOutside, one with a negative x or y nuqErrSize.
 *
 * The interpolation is nuqInterNearest, nuqInterLinear, nuqInterLagrange, nuqInterCubic
 * (Catmull-Rom) or nuqInterLanczos. Lanczos needs 6 rows and columns, cubic and Lagrange 4, and
 * linear 2; smaller images get a simpler interpolation. Pixels of the image around the region are
 * read, too. Beyond the image, its nearest pixel is repeated, but nuqInterLagrange takes the four
 * nearest instead.
 *
 * With nuqInterSmoothEdge the region's edge fades into what the destination holds, over one pixel
 * of the source. There, results aren't interpolated along the edge, but take the pixel above or to
 * the left.
 *
 * Without nuqInterSmoothEdge, 8u results of nuqInterLinear are cut off all over the image, which
 * gets half a level darker, and those of nuqInterLagrange can be off by 1. Lanczos weights hold
 * about four digits, and maps of floats round far columns; 64f images have neither error. Within
 * three pixels of the image's edge, Lanczos takes 20 times as long: hand a strip over as srcRoi of
 * the whole image. */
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
