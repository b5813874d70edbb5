/* Resizing with a Lanczos filter of 2 or 3 lobes, from the 4 x 4 or 6 x 6 source pixels around the
 * centre of a result. <nuqi/resize.h> says how resizes are used.
 *
 * borderType is nuqBorderReplicate, added to the nuqBorderInMemory bits of the sides beyond which
 * the source goes on, or nuqBorderInMemoryAll; borderValue is not used. The source must have at
 * least twice as many pixels in each direction as the filter has lobes. */
#ifndef NUQI_RESIZE_LANCZOS_H
#define NUQI_RESIZE_LANCZOS_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeLanczosInit_8u(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes,
                                            void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeLanczosInit_16u(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes,
                                             void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeLanczosInit_16s(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes,
                                             void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeLanczosInit_32f(NuqSize srcSize, NuqSize dstSize, uint32_t numLobes,
                                             void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeLanczosInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                           NuqDataType dataType, uint32_t numLobes, void* spec,
                                           void* initBuffer);

#ifdef __cplusplus
}
#endif

#endif
