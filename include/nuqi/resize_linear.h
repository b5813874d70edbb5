/* Resizing by linear interpolation between the four source pixels around the centre of a result.
 * <nuqi/resize.h> says how resizes are used.
 *
 * borderType is nuqBorderReplicate, added to the nuqBorderInMemory bits of the sides beyond which
 * the source goes on, or nuqBorderInMemoryAll; borderValue is not used. The source must have at
 * least 2 x 2 pixels. */
#ifndef NUQI_RESIZE_LINEAR_H
#define NUQI_RESIZE_LINEAR_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeLinearInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_16u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_16s(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_32f(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_64f(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeLinearInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                          NuqDataType dataType, void* spec);

#ifdef __cplusplus
}
#endif

#endif
