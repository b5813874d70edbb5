#include "warp/request.h"

namespace nuqi::warp {

Spec Request::spec() const {
  const auto sizeOf = [](const Region& size) {
    return NuqSize{static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  };
  Spec spec{};
  spec.transform = transform;
  spec.dataType = type;
  spec.interpolation = interpolation;
  spec.channels = channels;
  spec.border = border;
  spec.cubicB = cubicB;
  spec.cubicC = cubicC;
  spec.srcSize = sizeOf(src);
  spec.srcRect = {0, 0, spec.srcSize.width, spec.srcSize.height};
  spec.dstSize = sizeOf(dst);
  return spec;
}

RowTable takeRows(const Polygon& polygon, const Region& dst, BufferAreas& areas) {
  // The number of rows isn't known yet: an empty area gives the address at which the table begins.
  const Span rows =
      ownWarpQuadRowRanges(polygon, {0, 0, dst.width, dst.height}, areas.take<Span>(0));
  return {rows, areas.take<Span>(rows.count())};
}

}  // namespace nuqi::warp
