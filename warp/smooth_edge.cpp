/*
 * Walks the edges of a warp's outline, cut to one tile, and blends the pixels just outside it with
 * their neighbours just inside. Each sloped edge is followed one row or column at a time, and its
 * crossing there gives both the pair of pixels and their weights. The neighbour must be covered by
 * the row table and the target must not, so a blended pixel is never read as a neighbour. The
 * neighbours therefore need their final values before this runs.
 */
#include "warp/smooth_edge.h"

#include <algorithm>

#include "warp/tile.h"

namespace nuqi::warp {
namespace {

struct Pixel {
  int64_t x, y;
  bool operator==(const Pixel&) const = default;
};

// The outermost pixels that an edge has blended. The next edge begins at one of them, and leaves it
// as it is.
struct Ends {
  Pixel first = {-1000, -1000}, last = {-1000, -1000};
  bool contain(const Pixel& pixel) const { return pixel == first || pixel == last; }
};

}  // namespace

void ownWarpSmoothEdge(const Tile& tile, NuqDataType type) {
  const Spec& spec = tile.spec;
  const bool isUpright = spec.outline.isUpright();
  const RowTable& covered = spec.outer.spans != nullptr ? spec.outer : spec.inner;
  const auto blend = [&](const Pixel& target, const Pixel& neighbour, EdgeWeights weights) {
    const auto blendAs = [&]<typename T>(T) {
      ownWarpBlendEdgePixel(reinterpret_cast<T*>(tile.at(target.x, target.y)),
                            reinterpret_cast<const T*>(tile.at(neighbour.x, neighbour.y)),
                            spec.channels, weights);
    };
    // Every type without a case of its own is handled as double.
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
  ownPolygonClipToRect_64f(
      polygon, {tile.columns.first, tile.rows.first, tile.columns.count(), tile.rows.count()});
  if (polygon.count < 3) return;

  Ends ends, previous;
  for (int i = 0; i < polygon.count; ++i) {
    const Point from = polygon.vertex[i], to = polygon.vertex[(i + 1) % polygon.count];
    const double dx = to.x - from.x, dy = to.y - from.y;
    // Level and upright edges end between pixels, or at the end of the tile.
    if (std::abs(dx) <= 1e-10 || std::abs(dy) <= 1e-10) continue;
    // Kept as a copy, since the loop below overwrites the ends while it still compares with the
    // old ones. Edges skipped above leave both as they are.
    previous = ends;

    // A steep edge crosses rows between two columns, a flat one columns between two rows.
    const bool isSteep = std::abs(dy) > std::abs(dx);
    // Swapped for steep edges, so that start.x is on the axis that k steps along and start.y on
    // the one that is crossed.
    const Point start = isSteep ? Point{from.y, from.x} : from;
    const double end = isSteep ? to.y : to.x, slope = isSteep ? dx / dy : dy / dx;
    const Span& across = isSteep ? tile.columns : tile.rows;
    // With isUpright true, a steep edge towards larger y has its inside at the smaller x.
    const bool isInsideBelow = (isSteep ? dy > 0 : dx < 0) == isUpright;
    const auto first = static_cast<int32_t>(std::ceil(std::min(start.x, end)));
    const auto last = static_cast<int32_t>(std::floor(std::max(start.x, end)));
    for (int32_t k = first; k <= last; ++k) {
      const double crossing = std::fma(slope, k - start.x, start.y);
      const double below = std::floor(crossing), above = std::ceil(crossing);
      const double inside = isInsideBelow ? below : above, outside = isInsideBelow ? above : below;
      // A crossing on a whole number has no pixel beside it to blend: both weights would be 0.
      if (inside == crossing || !across.contains(static_cast<int64_t>(below)) ||
          !across.contains(static_cast<int64_t>(above))) {
        continue;
      }
      const auto pixel = [&](double place) {
        const auto at = static_cast<int64_t>(place);
        return isSteep ? Pixel{at, k} : Pixel{k, at};
      };
      const Pixel target = pixel(outside), neighbour = pixel(inside);
      const auto isCovered = [&](const Pixel& at) { return covered.of(at.y).contains(at.x); };
      if (!isCovered(neighbour) || isCovered(target)) continue;
      // Noted even if the blend is then skipped, so the next edge still finds this pixel.
      if (k == first) ends.first = target;
      if (k == last) ends.last = target;
      if ((k == first || k == last) && previous.contain(target)) continue;
      // The nearer pixel weighs more: a crossing at 5.25 with the inside at 5 gives the target at
      // 6 weights of 0.75 for itself and 0.25 for its neighbour.
      blend(target, neighbour, {std::abs(crossing - outside), std::abs(crossing - inside)});
    }
  }
}

}  // namespace nuqi::warp
