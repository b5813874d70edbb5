/* Affine warps of volumes. The source's voxel (x, y, z) goes to (x', y', z') in the destination,
 * where
 *   x' = c[0][0]*x + c[0][1]*y + c[0][2]*z + c[0][3], and y' and z' likewise with c[1] and c[2].
 * 0 is the centre of the first voxel.
 *
 * src and dst point to the first voxels of the whole volumes, whatever the cuboids. The source's
 * cuboid, which ends at the centres of its outermost voxels, is drawn into that of the destination.
 * Voxels that it doesn't reach keep their values. <nuqr/remap.h> describes interpolations and
 * warnings. Steps may be negative. PV forms take arrays of plane addresses.
 *
 * A source with a single plane is warped as an image, with the warnings of image warps, into the
 * first plane of the destination. nuqInterBSpline, nuqInterCubicB05C03 and negative steps aren't
 * available for it. Only in this case is a work buffer needed. One that was queried for more planes
 * serves it, too.
 *
 * To rotate only about the z axis, warp each plane as an image: that is up to six times as fast. */
#ifndef NUQR_WARP_AFFINE_H
#define NUQR_WARP_AFFINE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqrWarpAffineGetBufSize(
    NuqVolumeSize srcVolume, NuqCuboid srcVoi, NuqCuboid dstVoi, const NuqAffineCoeffs3D coeffs,
    int32_t numChannels, NuqInterpolation interpolation, int32_t* bufferSize);

NUQI_API NuqStatus nuqrWarpAffine_8u_C1V(
    const uint8_t* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, uint8_t* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,
    const NuqAffineCoeffs3D coeffs, NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqrWarpAffine_16u_C1V(
    const uint16_t* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, uint16_t* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,
    const NuqAffineCoeffs3D coeffs, NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqrWarpAffine_32f_C1V(
    const float* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, float* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,
    const NuqAffineCoeffs3D coeffs, NuqInterpolation interpolation, void* buffer);

NUQI_API NuqStatus nuqrWarpAffine_8u_C1PV(
    const uint8_t* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    uint8_t* const* dst, int32_t dstStep, NuqCuboid dstVoi, const NuqAffineCoeffs3D coeffs,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqrWarpAffine_16u_C1PV(
    const uint16_t* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    uint16_t* const* dst, int32_t dstStep, NuqCuboid dstVoi, const NuqAffineCoeffs3D coeffs,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqrWarpAffine_32f_C1PV(
    const float* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    float* const* dst, int32_t dstStep, NuqCuboid dstVoi, const NuqAffineCoeffs3D coeffs,
    NuqInterpolation interpolation, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
