/* Histograms of oriented gradients: descriptors of windows by the directions of the edges in them.
 *
 * A window is covered with overlapping blocks of 2 x 2 cells. Each cell has a histogram of the
 * directions of its gradients: bin k is centred on the angle (k + 1/2) * pi / binCount, counted
 * from x towards y, which points down. A gradient counts in the two nearest bins, and in the
 * neighbouring cells of its block. Its direction is approximate: entries can be off by some
 * hundredths. Each block is normalised, clipped at l2HysThreshold and normalised again. Floats far
 * below 1 are too small for that: multiply them first. Cells have 2 to 16 pixels a side, blocks
 * twice as many, and the stride between blocks is a multiple of the cell size that the window fits.
 *
 * The spec is built from a configuration. It tells the bytes of one descriptor, and of the work
 * buffer for a region. locations are the windows' top left pixels; without a list, locationCount is
 * 1, for a window at the region's first pixel. nuqiHOG writes one descriptor after the other, in
 * which each block has its cells top left, bottom left, top right and bottom right. With three
 * channels, borderValue needs an address with every border.
 *
 * The region ends with the last block that fits into it, and the border begins there: of 83
 * columns, blocks of 16 with a stride of 8 use 80. A window that reaches further is left out
 * without a warning, and the next descriptor takes its place. */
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
