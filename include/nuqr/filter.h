/* The convolution of a volume with a kernel of integers, divided, rounded and saturated: the
 * kernel's element (i, j, k) is multiplied by the voxel (anchor.x - i, anchor.y - j, anchor.z - k)
 * from the result's place. i runs fastest in memory, k slowest. All voxels under the kernel must
 * exist. Steps may be negative. PV forms take arrays of plane addresses, also in front of and
 * behind the volume's own planes, as far as the kernel reaches. */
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
