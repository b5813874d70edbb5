/* Resizing by cubic interpolation between the 4 x 4 source pixels around the centre of a result.
 * <nuqi/resize.h> says how resizes are used.
 *
 * valueB and valueC choose the cubic: 0 and 0.5 give Catmull-Rom, which is sharp, 1 and 0 the
 * B-spline, which is smooth. borderType is nuqBorderReplicate, added to the nuqBorderInMemory bits
 * of the sides beyond which the source goes on, or nuqBorderInMemoryAll; borderValue is not used.
 * The source must have at least 4 x 4 pixels. */
#ifndef NUQI_RESIZE_CUBIC_H
#define NUQI_RESIZE_CUBIC_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeCubicInit_8u(NuqSize srcSize, NuqSize dstSize, float valueB,
                                          float valueC, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeCubicInit_16u(NuqSize srcSize, NuqSize dstSize, float valueB,
                                           float valueC, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeCubicInit_16s(NuqSize srcSize, NuqSize dstSize, float valueB,
                                           float valueC, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeCubicInit_32f(NuqSize srcSize, NuqSize dstSize, float valueB,
                                           float valueC, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeCubicInit_L(const NuqSizeL* srcSize, const NuqSizeL* dstSize,
                                         NuqDataType dataType, float valueB, float valueC,
                                         void* spec, void* initBuffer);

#ifdef __cplusplus
}
#endif

#endif
