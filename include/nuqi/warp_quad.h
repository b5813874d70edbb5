/* Warps defined by quadrangles: the part of the source within srcQuad is mapped to dstQuad, vertex
 * by vertex. 0 is the centre of the first pixel, so that a whole image ends at width - 1 and
 * height - 1.
 *
 * transform is nuqWarpAffine or nuqWarpPerspective. Pass the spec to the drawing functions of
 * <nuqi/warp_affine.h> or <nuqi/warp_perspective.h>, such as nuqiWarpAffineLinear, and to
 * nuqiWarpGetBufferSize for the size of their work buffer. For each tile, src points to the first
 * pixel of the whole source, and dst to the tile's own first pixel. An affine transform is defined
 * by the first three vertices. nuqWarnNotParallelogram means that the fourth doesn't fit.
 *
 * borderType is nuqBorderTransparent, nuqBorderInMemoryAll, or nuqBorderConstant |
 * nuqBorderInMemoryAll. The last one fills the area outside dstQuad with borderValue (0 if null),
 * but only if a pixel is drawn inside. With nuqBorderInMemoryAll, alone or not, cubic warps read
 * pixels around the source.
 *
 * smoothEdge blends only edges where the source itself ends, and none if srcQuad extends beyond the
 * source. It can't be combined with nuqBorderConstant. Cubic warps ignore it with
 * nuqBorderTransparent. */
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
/* valueB and valueC select the cubic filter: 0 and 0.5 give Catmull-Rom. */
NUQI_API NuqStatus nuqiWarpQuadCubicInit(
    NuqSize srcSize, const NuqQuad srcQuad, NuqSize dstSize, const NuqQuad dstQuad,
    NuqWarpTransform transform, NuqDataType dataType, int32_t numChannels, double valueB,
    double valueC, NuqBorderType borderType, const double* borderValue, int32_t smoothEdge,
    void* spec, void* initBuffer);

#ifdef __cplusplus
}
#endif

#endif
