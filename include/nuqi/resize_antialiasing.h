/* Reducing without the patterns that leaving out pixels makes: linear, cubic and Lanczos filters,
 * stretched to the size that a result has in the source. Where an axis is not reduced, the filter
 * is the plain one. <nuqi/resize.h> says how resizes are used; the size query is to be asked with
 * antialiasing 1.
 *
 * valueB and valueC choose the cubic as for nuqiResizeCubic; numLobes is 2 or 3. borderType is
 * nuqBorderReplicate, added to the nuqBorderInMemory bits of the sides beyond which the source goes
 * on, or nuqBorderInMemoryAll; borderValue is not used. */
#ifndef NUQI_RESIZE_ANTIALIASING_H
#define NUQI_RESIZE_ANTIALIASING_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiResizeAntialiasingLinearInit(NuqSize srcSize, NuqSize dstSize, void* spec,
                                                    void* initBuffer);
NUQI_API NuqStatus nuqiResizeAntialiasingLinearInit_L(const NuqSizeL* srcSize,
                                                      const NuqSizeL* dstSize, NuqDataType dataType,
                                                      void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeAntialiasingCubicInit(NuqSize srcSize, NuqSize dstSize, float valueB,
                                                   float valueC, void* spec, void* initBuffer);
NUQI_API NuqStatus nuqiResizeAntialiasingCubicInit_L(const NuqSizeL* srcSize,
                                                     const NuqSizeL* dstSize, NuqDataType dataType,
                                                     float valueB, float valueC, void* spec,
                                                     void* initBuffer);
NUQI_API NuqStatus nuqiResizeAntialiasingLanczosInit(NuqSize srcSize, NuqSize dstSize,
                                                     uint32_t numLobes, void* spec,
                                                     void* initBuffer);
NUQI_API NuqStatus nuqiResizeAntialiasingLanczosInit_L(const NuqSizeL* srcSize,
                                                       const NuqSizeL* dstSize,
                                                       NuqDataType dataType, uint32_t numLobes,
                                                       void* spec, void* initBuffer);

#ifdef __cplusplus
}
#endif

#endif
