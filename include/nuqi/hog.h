/* Histograms of oriented gradients: descriptors of windows by the directions of the edges in them.
 *
 * A window is covered with overlapping blocks of 2 x 2 cells. Each cell has a histogram of the
 * directions of its gradients, in binCount bins over half a turn, and each block is normalised,
 * clipped at l2HysThreshold and normalised again. Cells have 2 to 16 pixels a side, blocks twice as
 * many, and the stride between blocks is a multiple of the cell size that the window fits.
 *
 * Fill in a configuration, ask for the size of the spec and build it. It tells the bytes of one
 * descriptor, and of the work buffer for a region. nuqiHOG writes one descriptor after the other,
 * for each listed window that lies in the region; no list stands for one window at its first pixel.
 * In a descriptor, each block has its cells top left, bottom left, top right and bottom right.
 *
 * The border replicates, mirrors or is constant, with any sides in memory. Columns and rows of the
 * region that no whole stride reaches do not count. */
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

NUQI_API NuqStatus nuqiHOG_8u32f_C1R(const uint8_t* src, int32_t srcStep, NuqSize roiSize,
                                     const NuqPoint* locations, int32_t locationCount, float* dst,
                                     const void* spec, NuqBorderType borderType,
                                     uint8_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiHOG_8u32f_C3R(const uint8_t* src, int32_t srcStep, NuqSize roiSize,
                                     const NuqPoint* locations, int32_t locationCount, float* dst,
                                     const void* spec, NuqBorderType borderType,
                                     const uint8_t borderValue[3], void* buffer);
NUQI_API NuqStatus nuqiHOG_16u32f_C1R(const uint16_t* src, int32_t srcStep, NuqSize roiSize,
                                      const NuqPoint* locations, int32_t locationCount, float* dst,
                                      const void* spec, NuqBorderType borderType,
                                      uint16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiHOG_16u32f_C3R(const uint16_t* src, int32_t srcStep, NuqSize roiSize,
                                      const NuqPoint* locations, int32_t locationCount, float* dst,
                                      const void* spec, NuqBorderType borderType,
                                      const uint16_t borderValue[3], void* buffer);
NUQI_API NuqStatus nuqiHOG_16s32f_C1R(const int16_t* src, int32_t srcStep, NuqSize roiSize,
                                      const NuqPoint* locations, int32_t locationCount, float* dst,
                                      const void* spec, NuqBorderType borderType,
                                      int16_t borderValue, void* buffer);
NUQI_API NuqStatus nuqiHOG_16s32f_C3R(const int16_t* src, int32_t srcStep, NuqSize roiSize,
                                      const NuqPoint* locations, int32_t locationCount, float* dst,
                                      const void* spec, NuqBorderType borderType,
                                      const int16_t borderValue[3], void* buffer);
NUQI_API NuqStatus nuqiHOG_32f_C1R(const float* src, int32_t srcStep, NuqSize roiSize,
                                   const NuqPoint* locations, int32_t locationCount, float* dst,
                                   const void* spec, NuqBorderType borderType, float borderValue,
                                   void* buffer);
NUQI_API NuqStatus nuqiHOG_32f_C3R(const float* src, int32_t srcStep, NuqSize roiSize,
                                   const NuqPoint* locations, int32_t locationCount, float* dst,
                                   const void* spec, NuqBorderType borderType,
                                   const float borderValue[3], void* buffer);

#ifdef __cplusplus
}
#endif

#endif
