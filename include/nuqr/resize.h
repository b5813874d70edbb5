/* Volumes resized by a factor and a shift along each axis: the source's place s goes to factor * s
 * + shift in the destination, counted from the volume's edge: the first voxel's centre is 0.5. src
 * and dst point to the first voxels of the whole volumes, whatever the cuboids.
 *
 * Voxels of the destination are written where both their cuboid and the image of the source's
 * reach; voxels around the source's cuboid are taken into account. The interpolation is
 * nuqInterNearest, nuqInterLinear, nuqInterLagrange or nuqInterCubic (Catmull-Rom), or one of two
 * that always blur, nuqInterBSpline and nuqInterCubicB05C03. Integer results may be cut off instead
 * of rounded, so that a volume of one value can come out mottled by 1.
 *
 * nuqWarnNoOperation tells that there was nothing to write. A cuboid that begins beyond the
 * volume's end gives nuqWarnVolumeOutside, one with a negative place nuqErrSize. PV forms take
 * arrays of plane addresses. An image is a volume of one plane. Steps may be negative. */
#ifndef NUQR_RESIZE_H
#define NUQR_RESIZE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The cuboid that a resize writes if the destination's has no end. */
NUQI_API NuqStatus nuqrGetResizeCuboid(
    NuqCuboid srcVoi, NuqCuboid* dstCuboid, double xFactor, double yFactor, double zFactor,
    double xShift, double yShift, double zShift, NuqInterpolation interpolation);
NUQI_API NuqStatus nuqrResizeGetBufSize(
    NuqCuboid srcVoi, NuqCuboid dstVoi, int32_t numChannels, NuqInterpolation interpolation,
    int32_t* bufferSize);

NUQI_API NuqStatus nuqrResize_8u_C1V(
    const uint8_t* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, uint8_t* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,
    double xFactor, double yFactor, double zFactor, double xShift, double yShift, double zShift,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqrResize_16u_C1V(
    const uint16_t* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, uint16_t* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,
    double xFactor, double yFactor, double zFactor, double xShift, double yShift, double zShift,
    NuqInterpolation interpolation, void* buffer);
NUQI_API NuqStatus nuqrResize_32f_C1V(
    const float* src, NuqVolumeSize srcVolume, int32_t srcStep, int32_t srcPlaneStep,
    NuqCuboid srcVoi, float* dst, int32_t dstStep, int32_t dstPlaneStep, NuqCuboid dstVoi,
    double xFactor, double yFactor, double zFactor, double xShift, double yShift, double zShift,
    NuqInterpolation interpolation, void* buffer);

NUQI_API NuqStatus nuqrResize_8u_C1PV(
    const uint8_t* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    uint8_t* const* dst, int32_t dstStep, NuqCuboid dstVoi, double xFactor, double yFactor,
    double zFactor, double xShift, double yShift, double zShift, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqrResize_16u_C1PV(
    const uint16_t* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    uint16_t* const* dst, int32_t dstStep, NuqCuboid dstVoi, double xFactor, double yFactor,
    double zFactor, double xShift, double yShift, double zShift, NuqInterpolation interpolation,
    void* buffer);
NUQI_API NuqStatus nuqrResize_32f_C1PV(
    const float* const* src, NuqVolumeSize srcVolume, int32_t srcStep, NuqCuboid srcVoi,
    float* const* dst, int32_t dstStep, NuqCuboid dstVoi, double xFactor, double yFactor,
    double zFactor, double xShift, double yShift, double zShift, NuqInterpolation interpolation,
    void* buffer);

#ifdef __cplusplus
}
#endif

#endif
