// Draws an affine warp with a sampler, which gets some points at a time, and a bit for each pixel
// that is written:
//
//   sampler.sample(x, y, dst, written)               whole groups inside the source
//   sampler.sampleRest(x, y, dst, written, rest)     what is left over from them; returns the bits
//                                                    of those that are like others inside
//   sampler.sampleEdge(x, y, dst, written, isBelow)  elsewhere
#pragma once

#include "warp/affine_points.h"
#include "warp/coordinates.h"

namespace nuqi::warp {

// Samples the points of a block. Only the last one of a run may have some left over.
template <typename T, Layout layout, typename Sampler>
void sampleBlock(const Sampler& sampler, const Run& run, const PointBlock& block, int32_t count,
                 T* dst) {
  constexpr int lanes = lanesOf<T>;
  const bool isInside = run.isInside();
  for (int32_t i = 0; i < count; i += lanes, dst += lanes * elementsOf(layout)) {
    const CoordinatesOf<RealOf<T>> x(block.x + i, isInside), y(block.y + i, isInside);
    const int32_t left = count - i;
    int written = left < lanes ? (1 << left) - 1 : allLanes<T>;
    if (!isInside) {
      sampler.sampleEdge(x, y, dst, written, run.isBelow);
      continue;
    }
    if (left < lanes) {
      Rest rest(left);
      if (left >= 4) rest.four = 0x0F;
      written = sampler.sampleRest(x, y, dst, written, rest);
      if (written == 0) break;
    }
    sampler.sample(x, y, dst, written);
  }
}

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
                          sampleBlock<T, layout>(sampler, run, block, count,
                                                 dst + int64_t{first} * elementsOf(layout));
                        });
  });
}

}  // namespace nuqi::warp
