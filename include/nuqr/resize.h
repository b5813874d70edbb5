/* Resizes volumes by a factor and a shift along each axis: position s in the source goes to
 * factor * s + shift in the destination. Positions are measured from the edge of the volume, so
 * that the centre of the first voxel is at 0.5.
 *
 * src and dst point to the first voxels of the whole volumes, whatever the cuboids. Voxels of the
 * destination are written where its cuboid and the resized cuboid of the source overlap.
 * Interpolation also reads voxels around the source's cuboid. interpolation is nuqInterNearest,
 * nuqInterLinear, nuqInterLagrange, nuqInterCubic (Catmull-Rom), or one of two that always blur,
 * nuqInterBSpline and nuqInterCubicB05C03. Steps may be negative. PV forms take arrays of plane
 * addresses. To resize an image, pass it as a volume with one plane.
 *
 * Integer results may be truncated instead of rounded, so that a constant volume can vary by 1.
 * nuqWarnNoOperation means that there was nothing to write. A cuboid that begins beyond the
 * volume's end gives nuqWarnVolumeOutside, one with a negative position nuqErrSize. */
#ifndef NUQR_RESIZE_H
#define NUQR_RESIZE_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The cuboid that a resize would write in a destination of unlimited size. */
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
