/* Resizing by repeating or leaving out pixels: each result is the source pixel under its centre,
 * bit for bit. <nuqi/resize.h> says how resizes are used. */
#ifndef NUQI_RESIZE_NEAREST_H
#define NUQI_RESIZE_NEAREST_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeNearestInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeNearestInit_16u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeNearestInit_16s(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeNearestInit_32f(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeNearestInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                           NuqDataType dataType, void* spec);

#ifdef __cplusplus
}
#endif

#endif
