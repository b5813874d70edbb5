/*
 * Blends the pixels just outside the slanted edges of a warped image with their drawn neighbours
 * inside. The outline is clipped to the tile, and each crossing of its edges names a target and a
 * neighbour, both in the destination. The warp must therefore have drawn its results first.
 */
#include "warp/smooth_edge.h"

#include "warp/tile.h"

namespace nuqi::warp {
namespace {

// The first and the last pixel that an edge has blended. The next edge begins at one of them, and
// must not blend it again.
struct Ends {
  // checkTile refuses negative places, so -1000 never equals a target.
  Pixel first = {-1000, -1000}, last = {-1000, -1000};
  bool contain(const Pixel& pixel) const { return pixel == first || pixel == last; }
};

}  // namespace

void ownWarpSmoothEdge(const Tile& tile, NuqDataType type) {
  const Spec& spec = tile.spec;
  const bool keepsOrientation = spec.outline.keepsOrientation();
  const RowTable& covered = spec.outer.spans != nullptr ? spec.outer : spec.inner;
  const auto blend = [&](const Pixel& target, const Pixel& neighbour, EdgeWeights weights) {
    const auto blendAs = [&]<typename T>(T) {
      ownWarpBlendEdgePixel(
          reinterpret_cast<T*>(tile.at(target.x, target.y)),
          reinterpret_cast<const T*>(tile.at(neighbour.x, neighbour.y)), spec.channels, weights);
    };
    switch (type) {
      case nuqDataType8u:
        return blendAs(uint8_t{});
      case nuqDataType16u:
        return blendAs(uint16_t{});
      case nuqDataType16s:
        return blendAs(int16_t{});
      case nuqDataType32f:
        return blendAs(float{});
      default:
        return blendAs(double{});
    }
  };

  Polygon polygon(spec.outline);
  ownPolygonClipToRect_64f(polygon, Corners::of(NuqRectL{tile.columns.first, tile.rows.first,
                                                         tile.columns.count(), tile.rows.count()}));
  if (polygon.count < 3) return;

  Ends ends, previous;
  int edge = -1;
  forEachCrossing(
      polygon, keepsOrientation, tile.columns, tile.rows, 0, [&](const Crossing& crossing) {
        if (crossing.edge != edge) previous = ends;
        edge = crossing.edge;
        const auto& [unused, isFirst, isLast, target, neighbour, weights] = crossing;
        const auto isCovered = [&](const Pixel& at) { return covered.of(at.y).contains(at.x); };
        if (!isCovered(neighbour) || isCovered(target)) return;
        // Recorded even if the pixel is then skipped, so that the next edge still knows where this
        // one ended.
        if (isFirst) ends.first = target;
        if (isLast) ends.last = target;
        if ((isFirst || isLast) && previous.contain(target)) return;
        // An edge at column 4.25 with its inside on the left leaves pixel 5 with 0.75 of its own
        // value and 0.25 of pixel 4's.
        blend(target, neighbour, weights);
      });
}

}  // namespace nuqi::warp
