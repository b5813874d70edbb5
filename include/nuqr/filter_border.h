/* Weighted sums of the voxels around each voxel. The kernel is applied as it is, not mirrored.
 * Kernels of even size extend one voxel further to the left, up and to the front.
 *
 * Integer kernels have a divisor and are for volumes of integers. Kernels of doubles are for 64f
 * volumes, which accept no others. borderType is nuqBorderReplicate, nuqBorderConstant with the
 * address of a value, or nuqBorderInMemoryAll3D. The work buffer is larger than the volume: reuse
 * it between calls.
 *
 * Results of integer kernels are rounded. With kernels of floats, 8u and 16u results are truncated,
 * so that a 10 can become a 9. */
#ifndef NUQR_FILTER_BORDER_H
#define NUQR_FILTER_BORDER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqrFilterBorderGetSize_L(
    NuqVolumeSizeL kernelSize, NuqVolumeSizeL roiSize, NuqDataType dataType, NuqDataType kernelType,
    int32_t numChannels, int64_t* specSize, int64_t* bufferSize);
NUQI_API NuqStatus nuqrFilterBorderInit_16s_L(
    const int16_t* kernel, NuqVolumeSizeL kernelSize, int32_t divisor, NuqDataType dataType,
    int32_t numChannels, void* spec);
NUQI_API NuqStatus nuqrFilterBorderInit_32f_L(
    const float* kernel, NuqVolumeSizeL kernelSize, NuqDataType dataType, int32_t numChannels,
    void* spec);
NUQI_API NuqStatus nuqrFilterBorderInit_64f_L(
    const double* kernel, NuqVolumeSizeL kernelSize, NuqDataType dataType, int32_t numChannels,
    void* spec);

NUQI_API NuqStatus nuqrFilterBorder_8u_C1V_L(
    const uint8_t* src, int64_t srcPlaneStep, int64_t srcStep, uint8_t* dst, int64_t dstPlaneStep,
    int64_t dstStep, NuqVolumeSizeL roiSize, NuqBorderType borderType, const uint8_t* borderValue,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqrFilterBorder_16u_C1V_L(
    const uint16_t* src, int64_t srcPlaneStep, int64_t srcStep, uint16_t* dst, int64_t dstPlaneStep,
    int64_t dstStep, NuqVolumeSizeL roiSize, NuqBorderType borderType, const uint16_t* borderValue,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqrFilterBorder_16s_C1V_L(
    const int16_t* src, int64_t srcPlaneStep, int64_t srcStep, int16_t* dst, int64_t dstPlaneStep,
    int64_t dstStep, NuqVolumeSizeL roiSize, NuqBorderType borderType, const int16_t* borderValue,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqrFilterBorder_32f_C1V_L(
    const float* src, int64_t srcPlaneStep, int64_t srcStep, float* dst, int64_t dstPlaneStep,
    int64_t dstStep, NuqVolumeSizeL roiSize, NuqBorderType borderType, const float* borderValue,
    const void* spec, void* buffer);
NUQI_API NuqStatus nuqrFilterBorder_64f_C1V_L(
    const double* src, int64_t srcPlaneStep, int64_t srcStep, double* dst, int64_t dstPlaneStep,
    int64_t dstStep, NuqVolumeSizeL roiSize, NuqBorderType borderType, const double* borderValue,
    const void* spec, void* buffer);

#ifdef __cplusplus
}
#endif

#endif
