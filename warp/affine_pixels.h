// Draws an affine warp with a sampler: sampler.template sample<part>(x, y, dst, written) gets some
// points at a time, and a bit for each pixel that is written.
#pragma once

#include "warp/affine_points.h"
#include "warp/coordinates.h"

namespace nuqi::warp {

// Samples the points of a block. Only the last one of a run may have some left over.
template <typename T, Layout layout, Part part, typename Sampler>
void sampleBlock(const Sampler& sampler, const PointBlock& block, int32_t count, T* dst) {
  constexpr int lanes = lanesOf<T>;
  for (int32_t i = 0; i < count; i += lanes, dst += lanes * elementsOf(layout)) {
    constexpr bool areInside = part < Part::Edge;
    const CoordinatesOf<RealOf<T>> x(block.x + i, areInside), y(block.y + i, areInside);
    const int32_t left = count - i;
    if (left >= lanes) {
      sampler.template sample<part>(x, y, dst, allLanes<T>);
      continue;
    }
    int written = (1 << left) - 1;
    if constexpr (part == Part::Inside) {
      const int odd = left % 2 << (left - 1);
      if (odd != 0) sampler.template sample<Part::OddLast>(x, y, dst, odd);
      written &= ~odd;
      if constexpr (Sampler::hasFourLeft) {
        if (left >= 4) {
          sampler.template sample<Part::FourLeft>(x, y, dst, 0x0F);
          written &= ~0x0F;
        }
      }
    }
    if (written != 0) sampler.template sample<part>(x, y, dst, written);
  }
}

// How the points of a family are added up.
struct AffineSums {
  int group;              // in runs inside
  bool hasHalves = true;  // left over from groups
  bool addsRows = true;
};

// isSummed(run) tells which runs at the left of a replicated edge begin with a rounded product.
template <typename T, Layout layout, AffineSums sums, typename Sampler, typename IsSummed>
NuqStatus drawAffinePixels(const Tile& tile, Reach reach, const Sampler& sampler,
                           IsSummed isSummed) {
  return drawRuns(tile, reach, AffinePoints(tile.spec, sums.addsRows),
                  [&](const Run& run, AffinePoints& points) {
                    T* const dst = reinterpret_cast<T*>(tile.at(run.x, run.y));
                    const auto sampleAs = [&]<Part part>(std::integral_constant<Part, part>) {
                      return [&, dst](const PointBlock& block, int32_t first, int32_t count) {
                        sampleBlock<T, layout, part>(sampler, block, count,
                                                     dst + int64_t{first} * elementsOf(layout));
                      };
                    };
                    if (run.isInside()) {
                      constexpr Start start = sums.group > 1 ? Start::Pair : Start::Single;
                      return points.forEachBlock<sums.group, start, sums.hasHalves>(
                          run, 0, sampleAs(std::integral_constant<Part, Part::Inside>()));
                    }
                    const auto drawEdge = [&](auto sample) {
                      if (reach == Reach::Tile && isSummed(run)) {
                        points.forEachBlock<1, Start::Sum>(run, 0, sample);
                      } else {
                        points.forEachBlock<1, Start::Single>(run, 0, sample);
                      }
                    };
                    if (run.isBelow) {
                      drawEdge(sampleAs(std::integral_constant<Part, Part::EdgeBelow>()));
                    } else {
                      drawEdge(sampleAs(std::integral_constant<Part, Part::Edge>()));
                    }
                  });
}

}  // namespace nuqi::warp
