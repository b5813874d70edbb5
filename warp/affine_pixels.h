// Draws an affine warp with a sampler (warp/sample_points.h).
#pragma once

#include "warp/affine_points.h"

namespace nuqi::warp {

// isSummed(run) tells which runs at the left of a replicated edge begin with a rounded product.
template <typename T, Layout layout, typename Sampler, typename IsSummed>
NuqStatus drawAffinePixels(const Tile& tile, Reach reach, const AffinePoints& source,
                           const PointSums& inside, const Sampler& sampler, IsSummed isSummed) {
  return drawRuns(tile, reach, source, [&](const Run& run, const AffinePoints& points) {
    const bool isProduct = reach == Reach::Tile && isSummed(run);
    const PointSums atEdge = {1, isProduct ? PointSums::Product : PointSums::Single};
    T* const dst = reinterpret_cast<T*>(tile.at(run.x, run.y));
    points.forEachBlock(run, run.isInside() ? inside : atEdge, 0,
                        [&](const PointBlock& block, int32_t first, int32_t count) {
                          sampleRun<T, layout>(sampler, run, block.x, block.y, count,
                                               dst + int64_t{first} * elementsOf(layout));
                        });
  });
}

}  // namespace nuqi::warp
