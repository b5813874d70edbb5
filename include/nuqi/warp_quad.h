/* Warps given by quadrangles: the part of the source within srcQuad is put onto dstQuad, each
 * vertex onto the one in the same place. 0 is the centre of the first pixel: a whole image ends at
 * width - 1 and height - 1.
 *
 * The specs are those of affine or perspective warps (nuqWarpAffine, nuqWarpPerspective). They are
 * drawn with the functions of these, such as nuqiWarpAffineLinear, and nuqiWarpGetBufferSize tells
 * the size of their work buffer. For every tile, src points to the first pixel of the whole source,
 * and dst to the tile's own first pixel. An affine transform takes the first three vertices;
 * nuqWarnNotParallelogram says that the fourth is elsewhere.
 *
 * Borders are nuqBorderTransparent, nuqBorderInMemoryAll, or nuqBorderConstant |
 * nuqBorderInMemoryAll, which fills what lies outside dstQuad with borderValue (null for 0), if a
 * pixel lies inside. Cubic warps then read pixels around the source, and with nuqBorderInMemoryAll
 * alone, too.
 *
 * smoothEdge, which nuqBorderConstant refuses, blends only edges where the source itself ends, and
 * none if srcQuad reaches beyond it. Cubic warps ignore it with nuqBorderTransparent. */
#ifndef NUQI_WARP_QUAD_H
#define NUQI_WARP_QUAD_H

#include <nuqi/types.h>

#ifdef __cplusplus
extern "C" {
#endif

NUQI_API NuqStatus nuqiWarpQuadGetSize(
    NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize, const NuqQuad dstQuad,
    NuqWarpTransform transform, NuqDataType dataType, NuqInterpolation interpolation,
    NuqBorderType borderType, int32_t* specSize, int32_t* initBufferSize);

NUQI_API NuqStatus nuqiWarpQuadNearestInit(
    NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize, const NuqQuad dstQuad,
    NuqWarpTransform transform, NuqDataType dataType, int32_t numChannels, NuqBorderType borderType,
    const double* borderValue, int32_t smoothEdge, void* spec);
NUQI_API NuqStatus nuqiWarpQuadLinearInit(
    NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize, const NuqQuad dstQuad,
    NuqWarpTransform transform, NuqDataType dataType, int32_t numChannels, NuqBorderType borderType,
    const double* borderValue, int32_t smoothEdge, void* spec);
/* B and C choose the cubic: (0, 0.5) is Catmull and Rom's. */
NUQI_API NuqStatus nuqiWarpQuadCubicInit(
    NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize, const NuqQuad dstQuad,
    NuqWarpTransform transform, NuqDataType dataType, int32_t numChannels, double valueB,
    double valueC, NuqBorderType borderType, const double* borderValue, int32_t smoothEdge,
    void* spec, void* initBuffer);

#ifdef __cplusplus
}
#endif

#endif
