// What a caller asks of a warp's initialisation, and of the query for its size. Affine, perspective
// and quadrangle warps share the record, its checks and how a spec's memory is divided up.
#pragma once

#include "core/check.h"
#include "warp/spec.h"

namespace nuqi::warp {

struct Request {
  Region src, dst;
  NuqDataType type;
  NuqInterpolation interpolation;
  BorderWord border;

  // The transform, as a matrix or as two quadrangles. Perspectives can take a part of the source.
  NuqWarpTransform transform = nuqWarpAffine;
  NuqWarpDirection direction = nuqWarpForward;
  const double (*coeffs)[3] = nullptr;
  const NuqRect* srcRoi = nullptr;
  const double (*srcQuad)[2] = nullptr;
  const double (*dstQuad)[2] = nullptr;

  // What queries aren't told.
  int32_t channels = 1;
  double cubicB = 0, cubicC = 0;
  const double* borderValue = nullptr;
  bool hasSmoothEdge = false;

  bool isCubic() const { return interpolation == nuqInterCubic; }

  // A spec with what was asked for, and without anything that the transform decides.
  Spec spec() const;
};

// What queries tell for a spec: the record, and tables of all rows. It is enough for any transform,
// so that specs can be built anew in their memory while a picture turns.
inline ByteCount specBytes(const Request& request) {
  const bool hasOuterPixels = request.isCubic() || request.border.is(nuqBorderConstant);
  const ByteCount table = ByteCount(request.dst.height) * sizeof(Span);
  return table * (hasOuterPixels ? 2 : 1) + (sizeof(Spec) + alignof(Spec) - 1);
}
// Initialisations leave their buffer alone, but it must not be null.
constexpr int32_t initBufferBytes = 64;

// The next table of a spec: the rows of a polygon. Queries, whose areas have no memory, go the same
// way to find out whether there are any.
RowTable takeRows(const Polygon& polygon, const Region& dst, BufferAreas& areas);

// Only pixels that the border leaves alone can be blended with.
inline NuqStatus checkSmoothEdge(const Request& request) {
  return request.hasSmoothEdge && request.border.fillsPixels() ? nuqErrNotSupported : nuqOk;
}
// An interpolation has neighbours along both axes.
inline NuqStatus checkThickness(const Region& src) {
  return src.width == 1 || src.height == 1 ? nuqErrSize : nuqOk;
}
inline NuqStatus checkLimits(const Request& request) {
  return isTooLarge(request.src) || isTooLarge(request.dst) ? nuqErrSizeOverflow : nuqOk;
}
constexpr NuqStatus checkType(NuqDataType type) {
  const bool isKnown = type == nuqDataType8u || type == nuqDataType16u || type == nuqDataType16s ||
                       type == nuqDataType32f || type == nuqDataType64f;
  return isKnown ? nuqOk : nuqErrDataType;
}
constexpr NuqStatus checkDirection(NuqWarpDirection direction) {
  return direction == nuqWarpForward || direction == nuqWarpBackward ? nuqOk : nuqErrWarpDirection;
}
constexpr NuqStatus checkInterpolation(NuqInterpolation interpolation) {
  const bool isKnown = interpolation == nuqInterNearest || interpolation == nuqInterLinear ||
                       interpolation == nuqInterCubic;
  return isKnown ? nuqOk : nuqErrInterpolation;
}

}  // namespace nuqi::warp
