// The arguments of a warp's initialisation and of its size query. Affine, perspective and
// quadrangle warps share this record, its checks and the layout of a spec's memory.
#pragma once

#include "core/check.h"
#include "warp/spec.h"

namespace nuqi::warp {

struct Request {
  Region src, dst;
  NuqDataType type;
  NuqInterpolation interpolation;
  BorderWord border;

  // The transform, as a matrix or as two quadrangles. Perspective warps can be limited to a part of
  // the source.
  NuqWarpTransform transform = nuqWarpAffine;
  NuqWarpDirection direction = nuqWarpForward;
  const double (*coeffs)[3] = nullptr;
  const NuqRect* srcRoi = nullptr;
  const double (*srcQuad)[2] = nullptr;
  const double (*dstQuad)[2] = nullptr;

  // Unknown to size queries.
  int32_t channels = 1;
  double cubicB = 0, cubicC = 0;
  const double* borderValue = nullptr;
  bool hasSmoothEdge = false;

  bool isCubic() const { return interpolation == nuqInterCubic; }

  // A spec with these arguments, but without anything that depends on the transform.
  Spec spec() const;
};

// The reported size of a spec: the record, and tables that hold all rows. That is enough for any
// transform, so callers can build new specs in the same memory, for instance while an image
// rotates.
inline ByteCount specBytes(const Request& request) {
  const bool hasOuterPixels = request.isCubic() || request.border.is(nuqBorderConstant);
  const ByteCount table = ByteCount(request.dst.height) * sizeof(Span);
  return table * (hasOuterPixels ? 2 : 1) + (sizeof(Spec) + alignof(Spec) - 1);
}
// Cubic initialisations take a buffer that they don't use, but that must not be null.
constexpr int32_t initBufferBytes = 64;

// Computes the next table of a spec: the rows that a polygon covers. Size queries, whose areas have
// no memory, do the same to find out whether there are any rows.
RowTable takeRows(const Polygon& polygon, const Region& dst, BufferAreas& areas);

// Smooth edges blend with the destination's pixels, so the border must keep these.
inline NuqStatus checkSmoothEdge(const Request& request) {
  return request.hasSmoothEdge && request.border.fillsPixels() ? nuqErrNotSupported : nuqOk;
}
// Interpolation needs neighbours along both axes.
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
