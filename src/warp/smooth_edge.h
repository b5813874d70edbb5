// Smooth edges: a warped image ends in pixels that are blended with what was there before.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <type_traits>

#include "core/register.h"
#include "warp/rows.h"

namespace nuqi::warp {

// The weights of a pixel just outside an outline, and of its neighbour inside.
struct EdgeWeights {
  double own, neighbour;
};

// Blends the channels of a pixel; those of planes come one by one.
template <typename T>
void ownWarpBlendEdgePixel(T* target, const T* neighbour, int channels, EdgeWeights weight) {
  for (int i = 0; i < channels; ++i) {
    const double a = loadElement(target + i), b = loadElement(neighbour + i);
    double value;
    if constexpr (std::is_unsigned_v<T>) {
      value = std::fma(b, weight.neighbour, std::fma(weight.own, a, 0.5));
    } else {
      value = std::fma(a, weight.own, weight.neighbour * b);
      if constexpr (std::is_integral_v<T>) value += value > 0 ? 0.5 : -0.5;
    }
    storeElement(target + i, static_cast<T>(value));
  }
}

struct Pixel {
  int64_t x, y;
  bool operator==(const Pixel&) const = default;
};

// Where an edge of an outline passes between two neighbouring pixels.
struct Crossing {
  int edge;
  bool isFirst, isLast;  // of its edge
  Pixel outside, inside;
  EdgeWeights weights;
};

// Calls use(crossing) along the edges of a clipped outline, for pairs of pixels that both lie in
// the clip's columns and rows. Level and upright edges end between pixels, or where the clip does.
// An edge that passes a pixel no farther from its centre than the slack doesn't cut it.
template <typename Use>
void forEachCrossing(const Polygon& polygon, bool isUpright, const Span& columns, const Span& rows,
                     double slack, Use use) {
  for (int i = 0; i < polygon.count; ++i) {
    const Point from = polygon.vertex[i], to = polygon.vertex[(i + 1) % polygon.count];
    const double dx = to.x - from.x, dy = to.y - from.y;
    if (std::abs(dx) <= 1e-10 || std::abs(dy) <= 1e-10) continue;

    // A steep edge crosses rows between two columns, a flat one columns between two rows.
    const bool isSteep = std::abs(dy) > std::abs(dx);
    const Point start = isSteep ? Point{from.y, from.x} : from;
    const double end = isSteep ? to.y : to.x, slope = isSteep ? dx / dy : dy / dx;
    const Span &along = isSteep ? rows : columns, &across = isSteep ? columns : rows;
    const bool isInsideBelow = (isSteep ? dy > 0 : dx < 0) == isUpright;
    const Span steps = along.between(std::min(start.x, end), std::max(start.x, end));
    for (int64_t k = steps.first; k <= steps.last; ++k) {
      const double place = std::fma(slope, static_cast<double>(k) - start.x, start.y);
      const double below = std::floor(place), above = std::ceil(place);
      // Also for places that are no numbers.
      const bool isVisible = below >= across.first && above <= across.last;
      if (place - below <= slack || above - place <= slack || !isVisible) continue;
      const auto pixel = [&](double at) {
        const auto index = static_cast<int64_t>(at);
        return isSteep ? Pixel{index, k} : Pixel{k, index};
      };
      const double inside = isInsideBelow ? below : above, outside = isInsideBelow ? above : below;
      use(Crossing{i,
                   k == steps.first,
                   k == steps.last,
                   pixel(outside),
                   pixel(inside),
                   {std::abs(place - outside), std::abs(place - inside)}});
    }
  }
}

}  // namespace nuqi::warp
