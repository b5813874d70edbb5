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

struct ScalingRequest {
  Region src, dst;
  NuqDataType type;
  NuqInterpolation interpolation;
  BorderWord border;
  const double (*toDestination)[3];
};

// What queries tell for a scaling and its initialisation, which is fixed. Nothing for other warps.
struct ScalingSizes {
  ByteCount spec, initBuffer;
};
ScalingSizes scalingSizes(const ScalingRequest& request);

// The next tables of a spec; null for other warps. Queries only add them up.
const Scaling* takeScaling(const ScalingRequest& request, double cubicB, double cubicC,
                           BufferAreas& areas);

// Room for the filtered rows of a tile.
ByteCount scalingBufferBytes(const Spec& spec, const Region& tile);

// A rectangle of a tile, resized. All its taps lie in the source, or in memory beside it.
template <typename T, int channels>
void resizeScaled(const Tile& tile, const Span& columns, const Span& rows) {
  const auto& scaling = *static_cast<const Scaling*>(tile.spec.scaling);
  const auto tapsOf = [](const resize::Axis& axis, int32_t result) {
    return resize::Taps<>(axis, 0, true, true).from(result);
  };
  const Image<T> dst = {reinterpret_cast<T*>(tile.at(columns.first, rows.first)), tile.dst.step};
  resize::resizePart(tile.source<T>(), dst, {columns.count(), rows.count()}, channels,
                     tapsOf(scaling.x, columns.first - scaling.columns.first),
                     tapsOf(scaling.y, rows.first - scaling.rows.first),
                     BufferAreas(tile.buffer, 64));
}

}  // namespace nuqi::warp
