// Samples source points, one register of points at a time.
//
// Each step from a point to its result depends on the previous one, so latency costs much more than
// the work itself. A sampler therefore has two stages, and each runs for many points before the
// next:
//
//   sampler.find(x, y)                 locates the pixels around some points
//   sampler.draw(found, dst, written)  computes the results, and stores those whose bits are set
//
// Up to Sampler::atOnce registers of points are located before the first one is drawn. If that is
// more than one, the located pixels are in Found::blocks, which have Sampler::rows rows.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

// One register of points.
template <typename V>
struct Points {
  V x, y;
  int written;  // a bit for each result to write
};

// The bits of the next register of points, if `left` points remain.
template <typename T>
constexpr int lanesLeft(int64_t left) {
  return left < lanesOf<T> ? (1 << left) - 1 : allLanes<T>;
}

// pointsAt(i) returns the points from the i-th one on, resultsAt(i) the address of their results.
template <typename T, typename Sampler, typename ResultsAt, typename PointsAt>
NUQI_INLINE void sampleGroups(const Sampler& sampler, int64_t count, ResultsAt resultsAt,
                              PointsAt pointsAt) {
  constexpr int lanes = lanesOf<T>;
  if constexpr (Sampler::atOnce == 1) {
    for (int64_t i = 0; i < count; i += lanes) {
      const auto points = pointsAt(i);
      if (points.written == 0) continue;
      sampler.draw(sampler.find(points.x, points.y), resultsAt(i), points.written);
    }
  } else {
    struct {
      typename Sampler::Found found;
      T* dst;
      int written;
    } groups[Sampler::atOnce];
    for (int64_t i = 0; i < count;) {
      int found = 0;
      for (; i < count && found < Sampler::atOnce; i += lanes) {
        const auto points = pointsAt(i);
        if (points.written == 0) continue;
        groups[found++] = {sampler.find(points.x, points.y), resultsAt(i), points.written};
      }
      // Only the last row of the blocks needs to be prefetched: results in the row above have read
      // the others.
      if (found > 0 && groups[0].found.blocks.shouldPrefetch()) {
        for (int k = 0; k < found; ++k) groups[k].found.blocks.prefetchRow(Sampler::rows - 1);
      }
      for (int k = 0; k < found; ++k) {
        const auto& group = groups[k];
        sampler.draw(group.found, group.dst, group.written);
      }
    }
  }
}

template <typename T, Layout layout, typename Sampler, typename PointsAt>
NUQI_INLINE void samplePoints(const Sampler& sampler, int64_t count, T* dst, PointsAt pointsAt) {
  const auto resultsAt = [=](int64_t i) NUQI_INLINE_LAMBDA { return dst + i * elementsOf(layout); };
  sampleGroups<T>(sampler, count, resultsAt, pointsAt);
}

// How many columns and rows of the source a row of results spans.
struct SourceExtent {
  double across, down;
};

// Whether to draw several rows of results together, a few columns at a time. Where an image is
// rotated, horizontal neighbours come from different rows of the source, and vertical ones lie side
// by side. Drawn row by row, each result would load a cache line that is evicted before the next
// row needs it.
//
// This pays if a row of results crosses very many rows of the source, or fewer ones whose step
// makes them compete for the same cache sets. If the points run straight down the source, however,
// the hardware prefetcher keeps up. Then it only pays up to `straightRows` source rows per result.
inline bool shouldDrawRowsTogether(const SourceExtent& extent, int64_t srcStep, int64_t results,
                                   double straightRows) {
  const auto [across, down] = extent;
  const auto count = static_cast<double>(results);
  if (!(down * 3 >= count)) return false;
  if (srcStep % 2048 == 0) return down >= 32;
  const bool isSlanted = across * 3 >= down && across + down >= count;
  return down >= 768 && (isSlanted || down <= straightRows * count);
}

}  // namespace nuqi::warp
