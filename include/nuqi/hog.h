/* Histograms of oriented gradients (HOG): descriptors of the edge directions in windows of an
 * image.
 *
 * A window is covered with overlapping blocks of 2 x 2 cells. Each cell has a histogram of its
 * gradient directions, in which opposite directions count as the same. Bin k is centred on the
 * angle (k + 1/2) * pi / binCount, measured from the x axis towards the y axis, which points down.
 * A gradient contributes to the two nearest bins, and also to the neighbouring cells of its block.
 * Each block is normalised, clipped at l2HysThreshold and normalised again.
 *
 * The spec is built from a NuqHogConfig. Cells measure 2 to 16 pixels a side, and blocks twice as
 * many. The stride between blocks is a multiple of the cell size, and the blocks must cover the
 * window exactly. nuqiHOGGetDescriptorSize then reports the size of one descriptor in bytes, and
 * nuqiHOGGetBufferSize that of the work buffer for a region.
 *
 * locations has the top left pixels of the windows. If it is null, locationCount must be 1, and the
 * window starts at the region's first pixel. nuqiHOG writes the descriptors one after the other.
 * Each block has its cells in the order top left, bottom left, top right, bottom right, with
 * binCount floats each. With three channels, borderValue must not be null, whatever borderType is.
 *
 * The region is cut after the last block that fits into it, and the border begins there: with
 * blocks of 16 pixels and a stride of 8, 80 of 83 columns are used. Windows that extend further are
 * skipped without a warning, and the next descriptor takes their place.
 *
 * Gradient directions are approximate, so that values of the descriptor can be off by a few
 * hundredths. Floats far below 1 are too small to be normalised: scale them up first. */
#ifndef NUQI_HOG_H
#define NUQI_HOG_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiHOGGetSize(const NuqHogConfig* config, int32_t* specSize);
NUQI_API NuqStatus nuqiHOGInit(const NuqHogConfig* config, void* spec);
NUQI_API NuqStatus nuqiHOGGetDescriptorSize(const void* spec, int32_t* descriptorSize);
NUQI_API NuqStatus nuqiHOGGetBufferSize(const void* spec, NuqSize roiSize, int32_t* bufferSize);

NUQI_API NuqStatus nuqiHOG_8u32f_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiHOG_8u32f_C3R(
    const uint8_t* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    const uint8_t borderValue[3], void* buffer);
NUQI_API NuqStatus nuqiHOG_16u32f_C1R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    uint16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiHOG_16u32f_C3R(
    const uint16_t* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    const uint16_t borderValue[3], void* buffer);
NUQI_API NuqStatus nuqiHOG_16s32f_C1R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiHOG_16s32f_C3R(
    const int16_t* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    const int16_t borderValue[3], void* buffer);
NUQI_API NuqStatus nuqiHOG_32f_C1R(
    const float* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    float borderValue, void* buffer);
NUQI_API NuqStatus nuqiHOG_32f_C3R(
    const float* src, int32_t srcStep, NuqSize roiSize, const NuqPoint* locations,
    int32_t locationCount, float* dst, const void* spec, NuqBorderType borderType,
    const float borderValue[3], void* buffer);

#ifdef __cplusplus
}
#endif

#endif
