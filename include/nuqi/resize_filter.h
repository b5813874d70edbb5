/* Resizing whole 8u images with a long, sharp filter: a sinc of three lobes under a window. It has
 * a spec of its own, no tiles and no negative steps. A call works in the spec's memory, so that
 * each thread needs its own.
 *
 * Columns are filtered first, with 8u results, and then rows. Beyond the edges, the nearest pixel
 * is repeated. Weights are whole 512ths, too coarse to reduce a side by more than about 64. */
#ifndef NUQI_RESIZE_FILTER_H
#define NUQI_RESIZE_FILTER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeFilterGetSize_8u_C1R(
    NuqSize srcSize, NuqSize dstSize, NuqResizeFilterType filter, int32_t* size);
NUQI_API NuqStatus nuqiResizeFilterInit_8u_C1R(
    void* spec, NuqSize srcSize, NuqSize dstSize, NuqResizeFilterType filter);
NUQI_API NuqStatus nuqiResizeFilter_8u_C1R(
    const uint8_t* src, int32_t srcStep, NuqSize srcSize, uint8_t* dst, int32_t dstStep,
    NuqSize dstSize, void* spec);

#ifdef __cplusplus
}
#endif

#endif
