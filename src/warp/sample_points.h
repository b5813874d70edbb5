// Samples source points, some side by side at a time.
//
// The steps from a point to its result wait for each other, and take much longer than the processor
// needs for their work. So a sampler does it in two parts, each for many points before the next:
//
//   sampler.find(x, y)                 the pixels around some points, and the places between them
//   sampler.draw(found, dst, written)  their results; those whose bits are set are written
//
// Sampler::atOnce groups of points are found before they are drawn. Where that is more than one,
// the pixels are Found::blocks, with Sampler::rows rows.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

// Some points side by side.
template <typename V>
struct Points {
  V x, y;
  int written;  // a bit for each result to write
};

// The bits of a group where so many points are left.
template <typename T>
constexpr int lanesLeft(int64_t left) {
  return left < lanesOf<T> ? (1 << left) - 1 : allLanes<T>;
}

// pointsAt(i) gives the points from the i-th one on, and resultsAt(i) tells where their results go.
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
      // Results in rows before this one haven't read the last row of the blocks yet.
      if (found > 0 && groups[0].found.blocks.areFar()) {
        for (int k = 0; k < found; ++k) groups[k].found.blocks.fetch(Sampler::rows - 1);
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

// How far a row of results goes in the source.
struct Way {
  double across, down;
};

// Where a picture is turned, neighbouring results lie in different rows of the source, and those
// below one another side by side. Row by row, each result would fetch a line of the cache, which
// would be gone when the next row needs it: a few columns of some rows at a time are faster. It is
// worth it where a row of results crosses rows that lie so far apart that they share few places in
// the cache, or many others. Straight down, though, the processor itself asks for the rows ahead:
// there it is only worth it for up to so many rows from result to result.
inline bool isTurned(const Way& way, int64_t srcStep, int64_t results, double straightRows) {
  const auto [across, down] = way;
  const auto count = static_cast<double>(results);
  if (!(down * 3 >= count)) return false;
  if (srcStep % 2048 == 0) return down >= 32;
  const bool isSlanted = across * 3 >= down && across + down >= count;
  return down >= 768 && (isSlanted || down <= straightRows * count);
}

}  // namespace nuqi::warp
