// Affine warps that are carried out as resizes, with tables for each axis, so that every row of the
// source is filtered only once. These are most cubic and linear warps that only scale and
// translate.
#pragma once

#include "resize/separable.h"
#include "warp/tile.h"

namespace nuqi::warp {

struct Scaling {
  resize::Axis x, y;
  Span columns, rows;  // of the destination, covered by the tables
};

// Builds the tables in the memory after the spec, which must already have its row tables. Returns
// null for warps that aren't resizes.
const Scaling* takeScaling(const Spec& spec, const NuqAffineCoeffs toDestination,
                           BufferAreas& areas);

// The largest size of these tables, and the part of the work buffer that the filtered rows of a
// tile take. Both are 0 if no warp with this type and interpolation is a resize.
ByteCount scalingBytes(const Region& dst, NuqDataType type, NuqInterpolation interpolation);
ByteCount scalingBufferBytes(const Spec& spec, int64_t width);

// Draws a rectangle of a tile by resizing. All its taps must lie in the source, or in memory around
// it.
template <typename T, int channels>
void resizeScaled(const Tile& tile, const Span& columns, const Span& rows) {
  const auto& scaling = *static_cast<const Scaling*>(tile.spec.scaling);
  const auto tapsOf = [](const resize::Axis& axis, int32_t result) {
    return resize::Taps<>(axis, 0, true, true).from(result);
  };
  const Image<T> dst = {reinterpret_cast<T*>(tile.at(columns.first, rows.first)), tile.dst.step};
  resize::resizePart(
      tile.source<T>(), dst, {columns.count(), rows.count()}, channels,
      tapsOf(scaling.x, columns.first - scaling.columns.first),
      tapsOf(scaling.y, rows.first - scaling.rows.first), BufferAreas(tile.buffer, 64));
}

}  // namespace nuqi::warp
