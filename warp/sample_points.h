// Samples source points, some side by side at a time.
//
// The steps from a point to its result wait for each other, and take much longer than the processor
// needs for their work. So a sampler does it in two parts, each for many points before the next:
//
//   sampler.find(x, y)                 the pixels around some points, and the places between them
//   sampler.draw(found, dst, written)  their results; those whose bits are set are written
//
// Sampler::atOnce groups of points are found before they are drawn.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

// The coordinates of some points, of which so many are left to sample.
template <typename V>
struct Points {
  V x, y;
  int written;  // a bit for each result to write
};

template <typename T>
constexpr int lanesLeft(int64_t left) {
  return left < lanesOf<T> ? (1 << left) - 1 : allLanes<T>;
}

// pointsAt(i) gives the points from the i-th one on.
template <typename T, Layout layout, typename Sampler, typename PointsAt>
NUQI_INLINE void samplePoints(const Sampler& sampler, int64_t count, T* dst, PointsAt pointsAt) {
  constexpr int lanes = lanesOf<T>, elements = elementsOf(layout);
  if constexpr (Sampler::atOnce == 1) {
    for (int64_t i = 0; i < count; i += lanes) {
      const auto points = pointsAt(i);
      if (points.written == 0) continue;
      sampler.draw(sampler.find(points.x, points.y), dst + i * elements, points.written);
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
        groups[found++] = {sampler.find(points.x, points.y), dst + i * elements, points.written};
      }
      // Results in rows before this one haven't read the last row of the blocks yet.
      for (int k = 0; k < found; ++k) groups[k].found.blocks.fetch(Sampler::rows - 1);
      for (int k = 0; k < found; ++k) {
        const auto& group = groups[k];
        sampler.draw(group.found, group.dst, group.written);
      }
    }
  }
}

}  // namespace nuqi::warp
