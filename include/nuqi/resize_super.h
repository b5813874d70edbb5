/* Reducing by super-sampling: each result is the mean of the source's area that it covers.
 * <nuqi/resize.h> says how resizes are used. */
#ifndef NUQI_RESIZE_SUPER_H
#define NUQI_RESIZE_SUPER_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeSuperInit_8u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeSuperInit_16u(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeSuperInit_16s(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeSuperInit_32f(NuqSize srcSize, NuqSize dstSize, void* spec);
NUQI_API NuqStatus nuqiResizeSuperInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                         NuqDataType dataType, void* spec);

#ifdef __cplusplus
}
#endif

#endif
