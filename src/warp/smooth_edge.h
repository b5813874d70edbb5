// Smooth edges: along the outline of a warped image, pixels are blended with what the destination
// held before.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <type_traits>

#include "core/register.h"
#include "warp/rows.h"

namespace nuqi::warp {

// The weights of a pixel just outside an outline and of its neighbour inside.
struct EdgeWeights {
  double own, neighbour;
};

// Blends all channels of a pixel just outside an outline with those of its neighbour inside.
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
  bool isFirst, isLast;  // the first and the last crossing of the edge
  Pixel outside, inside;
  EdgeWeights weights;
};

// Calls use(crossing) for each pair of neighbouring pixels that an edge of a clipped outline passes
// between, if both lie in the given columns and rows. Horizontal and vertical edges are skipped:
// they need no smoothing, or are those of the clipping rectangle. An edge that passes a pixel's
// centre within the tolerance doesn't separate it from its neighbours.
template <typename Use>
void forEachCrossing(const Polygon& polygon, bool keepsOrientation, const Span& columns,
                     const Span& rows, double tolerance, Use use) {
  for (int i = 0; i < polygon.count; ++i) {
    const Point from = polygon.vertex[i], to = polygon.vertex[(i + 1) % polygon.count];
    const double dx = to.x - from.x, dy = to.y - from.y;
    if (std::abs(dx) <= 1e-10 || std::abs(dy) <= 1e-10) continue;

    // A steep edge passes between two columns in each row, a flat one between two rows in each
    // column.
    const bool isSteep = std::abs(dy) > std::abs(dx);
    const Point start = isSteep ? Point{from.y, from.x} : from;
    const double end = isSteep ? to.y : to.x, slope = isSteep ? dx / dy : dy / dx;
    const Span &along = isSteep ? rows : columns, &across = isSteep ? columns : rows;
    const bool isInsideBefore = (isSteep ? dy > 0 : dx < 0) == keepsOrientation;
    const Span steps = along.between(std::min(start.x, end), std::max(start.x, end));
    for (int64_t k = steps.first; k <= steps.last; ++k) {
      const double position = std::fma(slope, static_cast<double>(k) - start.x, start.y);
      const double before = std::floor(position), after = std::ceil(position);
      // False for NaN, too.
      const bool isVisible = before >= across.first && after <= across.last;
      if (position - before <= tolerance || after - position <= tolerance || !isVisible) continue;
      const auto pixel = [&](double at) {
        const auto index = static_cast<int64_t>(at);
        return isSteep ? Pixel{index, k} : Pixel{k, index};
      };
      const double inside = isInsideBefore ? before : after,
                   outside = isInsideBefore ? after : before;
      use(Crossing{i,
                   k == steps.first,
                   k == steps.last,
                   pixel(outside),
                   pixel(inside),
                   {std::abs(position - outside), std::abs(position - inside)}});
    }
  }
}

}  // namespace nuqi::warp
