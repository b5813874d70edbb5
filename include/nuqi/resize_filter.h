/* Resizes whole 8u images with a long, sharp filter: a windowed sinc with three lobes. The argument
 * filter selects the window.
 *
 * The spec is separate from those of <nuqi/resize.h>, and there are no tiles. Each call writes to
 * the memory of the spec, so each thread needs its own. Steps must be positive. Beyond the edges,
 * the nearest pixel is repeated.
 *
 * The filter runs down the columns first, with 8u results, then along the rows. Its weights are
 * multiples of 1/512, too coarse to shrink a side by a factor of more than about 64. */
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
