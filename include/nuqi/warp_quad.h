/* Warps given by quadrangles: the part of the source within srcQuad is put onto dstQuad, each
 * vertex onto the one in the same place.
 *
 * The specs are those of affine or perspective warps (nuqWarpAffine, nuqWarpPerspective) and are
 * drawn with their functions, as nuqiWarpAffineLinear. An affine transform takes the first three
 * vertices; nuqWarnNotParallelogram says that the fourth is elsewhere.
 *
 * Borders are nuqBorderTransparent, or any with nuqBorderInMemoryAll: nothing outside dstQuad is
 * drawn, but nuqBorderConstant fills it with borderValue, which may be null for 0. */
#ifndef NUQI_WARP_QUAD_H
#define NUQI_WARP_QUAD_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiWarpQuadGetSize(NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize,
                                       const NuqQuad dstQuad, NuqWarpTransform transform,
                                       NuqDataType dataType, NuqInterpolation interpolation,
                                       NuqBorderType borderType, int32_t* specSize,
                                       int32_t* initBufferSize);

NUQI_API NuqStatus nuqiWarpQuadNearestInit(NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize,
                                           const NuqQuad dstQuad, NuqWarpTransform transform,
                                           NuqDataType dataType, int32_t numChannels,
                                           NuqBorderType borderType, const double* borderValue,
                                           int32_t smoothEdge, void* spec);
NUQI_API NuqStatus nuqiWarpQuadLinearInit(NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize,
                                          const NuqQuad dstQuad, NuqWarpTransform transform,
                                          NuqDataType dataType, int32_t numChannels,
                                          NuqBorderType borderType, const double* borderValue,
                                          int32_t smoothEdge, void* spec);
/* B and C choose the cubic: (0, 0.5) is Catmull and Rom's. */
NUQI_API NuqStatus nuqiWarpQuadCubicInit(NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize,
                                         const NuqQuad dstQuad, NuqWarpTransform transform,
                                         NuqDataType dataType, int32_t numChannels, double valueB,
                                         double valueC, NuqBorderType borderType,
                                         const double* borderValue, int32_t smoothEdge, void* spec,
                                         void* initBuffer);

#ifdef __cplusplus
}
#endif

#endif
