// Warps that only scale and move are resizes: they have tables for each axis, and filter every row
// of the source once. Other warps of the same kind look at each pixel by itself.
#pragma once

#include "resize/separable.h"
#include "warp/tile.h"

namespace nuqi::warp {

struct Scaling {
  resize::Axis x, y;
  Span columns, rows;  // of the destination, that the tables are for
};

// The next tables of a spec that is whole but for them; null for other warps.
const Scaling* takeScaling(const Spec& spec, const NuqAffineCoeffs toDestination,
                           BufferAreas& areas);

// The most that they take, and what the filtered rows of a tile take of its work buffer. Nothing
// where no warp of such pixels is a resize.
ByteCount scalingBytes(const Region& dst, NuqDataType type, NuqInterpolation interpolation);
ByteCount scalingBufferBytes(const Spec& spec, int64_t width);

// A rectangle of a tile, resized. All its taps lie in the source, or in memory beside it.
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
