/* Volume remap: each voxel of the destination takes the value of the source at the point that three
 * maps give for it.
 *
 * The maps have the size of the destination, and contain the column, the row and the plane of the
 * point. 0 is the centre of the first voxel, and fractions lie between voxels. interpolation is
 * nuqInterNearest, nuqInterLinear, nuqInterLagrange, nuqInterCubic (Catmull-Rom), or one of two
 * that always blur, nuqInterBSpline and nuqInterCubicB05C03. Volumes with only 2 or 3 voxels in a
 * direction get at most linear interpolation, and those one voxel wide or high get nearest. Steps
 * may be negative. PV forms take arrays of plane addresses.
 *
 * The source's cuboid ends at the centres of its outermost voxels. Voxels of the destination keep
 * their values if their point lies outside, even if only by rounding. If their point is a NaN, they
 * keep their values with nuqInterNearest and nuqInterLinear, and become 0 with the others. Cubic
 * interpolations read voxels in front of the cuboid, but repeat its last ones. A cuboid that begins
 * beyond the volume's end gives nuqWarnVolumeOutside, one with a negative position nuqErrSize.
 *
 * Integer results are rounded to the nearest. Of two voxels that are equally near, nuqInterNearest
 * takes the one with the even index.
 *
 * A source with a single plane is remapped as an image, into the first plane of the destination and
 * with the first planes of the maps. nuqInterBSpline, nuqInterCubicB05C03 and negative steps aren't
 * available for it. */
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
