/* The convolution of a volume with a kernel of integers, divided by divisor, rounded and saturated.
 *
 * For the result at (x, y, z), the kernel's element (i, j, k) is multiplied by the voxel
 * (x + anchor.x - i, y + anchor.y - j, z + anchor.z - k). In memory, i varies fastest and k
 * slowest. All voxels under the kernel must exist in memory. Steps may be negative.
 *
 * PV forms take arrays of plane addresses. src[0] is the first plane of the volume. If the kernel
 * reaches planes in front of it, src[-1], src[-2] and so on must contain their addresses. Those of
 * planes behind the volume follow the last one. */
#ifndef NUQR_FILTER_H
#define NUQR_FILTER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqrFilterGetBufSize(
    NuqVolumeSize dstSize, NuqVolumeSize kernelSize, int32_t numChannels, int32_t* bufferSize);
NUQI_API NuqStatus nuqrFilter_16s_C1V(
    const int16_t* src, int32_t srcStep, int32_t srcPlaneStep, int16_t* dst, int32_t dstStep,
    int32_t dstPlaneStep, NuqVolumeSize dstSize, const int32_t* kernel, NuqVolumeSize kernelSize,
    NuqPoint3D anchor, int32_t divisor, void* buffer);
NUQI_API NuqStatus nuqrFilter_16s_C1PV(
    const int16_t* const* src, int32_t srcStep, int16_t* const* dst, int32_t dstStep,
    NuqVolumeSize dstSize, const int32_t* kernel, NuqVolumeSize kernelSize, NuqPoint3D anchor,
    int32_t divisor, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
