/* Affine volume warps: the source's voxel (x, y, z) goes to (c[0][0]*x + c[0][1]*y + c[0][2]*z +
 * c[0][3], and so on) in the destination, where the first voxel's centre is 0. src and dst point to
 * the first voxels of the whole volumes, whatever the cuboids. The source's cuboid, which ends at
 * the centres of its outermost voxels, is drawn into the destination's; voxels that it misses keep
 * their values. To turn about the z axis only, warp planes as images: up to six times as fast.
 *
 * Interpolations and warnings are those of <nuqr/remap.h>.
 *
 * Steps may be negative. PV forms take arrays of plane addresses. A source of one plane is warped
 * as an image, with its warnings and without nuqInterBSpline, nuqInterCubicB05C03 and negative
 * steps, into the first plane of the destination. Only that needs a work buffer; one that was asked
 * for more planes serves it, too. */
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
