/* Volume remap: each voxel of the destination takes the source's value at a point of its own. Three
 * maps of the destination's size give the points, with their columns, rows and planes: 0 is the
 * centre of the first voxel, and fractions lie between voxels.
 *
 * The source's cuboid ends at the centres of its outermost voxels. Voxels whose points lie beyond,
 * if only by rounding, keep their values. So do those whose points are NaNs with nuqInterNearest
 * and nuqInterLinear; with the others they become 0. The interpolation is nuqInterNearest,
 * nuqInterLinear, nuqInterLagrange or nuqInterCubic (Catmull-Rom), or one of two that always blur,
 * nuqInterBSpline and nuqInterCubicB05C03; volumes with only 2 or 3 voxels in a direction get at
 * most linear interpolation, those one voxel wide or high nearest. Cubic interpolations read voxels
 * before the cuboid, but repeat its last ones. Integer results are rounded to the nearest, and of
 * two voxels equally near, nuqInterNearest takes the one with the even number. A cuboid that begins
 * beyond the volume's end gives nuqWarnVolumeOutside, one with a negative place nuqErrSize.
 *
 * Steps may be negative. PV forms take arrays of plane addresses. A source of one plane is remapped
 * as an image, without nuqInterBSpline, nuqInterCubicB05C03 and negative steps, by the first planes
 * of the maps, into the first plane of the destination. */
#ifndef NUQR_REMAP_H
#define NUQR_REMAP_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqrRemap_8u_C1V(
    const uint8_t* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, const float* xMap, const float* yMap, const float* zMap, int32_t mapStep,
    int32_t mapPlaneStep, uint8_t* dst, int32_t dstStep, int32_t dstPlaneStep,
    NuqVolumeSize dstVolume, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqrRemap_16u_C1V(
    const uint16_t* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, const float* xMap, const float* yMap, const float* zMap, int32_t mapStep,
    int32_t mapPlaneStep, uint16_t* dst, int32_t dstStep, int32_t dstPlaneStep,
    NuqVolumeSize dstVolume, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqrRemap_32f_C1V(
    const float* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, const float* xMap, const float* yMap, const float* zMap, int32_t mapStep,
    int32_t mapPlaneStep, float* dst, int32_t dstStep, int32_t dstPlaneStep,
    NuqVolumeSize dstVolume, NuqInterpolation interpolation);

NUQI_API NuqStatus nuqrRemap_8u_C1PV(
    const uint8_t* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    const float* const* xMap, const float* const* yMap, const float* const* zMap, int32_t mapStep,
    uint8_t* const* dst, int32_t dstStep, NuqVolumeSize dstVolume, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqrRemap_16u_C1PV(
    const uint16_t* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    const float* const* xMap, const float* const* yMap, const float* const* zMap, int32_t mapStep,
    uint16_t* const* dst, int32_t dstStep, NuqVolumeSize dstVolume, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqrRemap_32f_C1PV(
    const float* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    const float* const* xMap, const float* const* yMap, const float* const* zMap, int32_t mapStep,
    float* const* dst, int32_t dstStep, NuqVolumeSize dstVolume, NuqInterpolation interpolation);

#ifdef __cplusplus
}
#endif

#endif
