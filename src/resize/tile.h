// A call of a resize function. It computes one tile: the whole destination or any rectangle of it.
//
//   return resizeTile<uint8_t>({{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer},
//                              {nuqInterNearest},
//                              [](const Tile<uint8_t>& tile) { ... });
#pragma once

#include <algorithm>
#include <utility>

#include "resize/spec.h"

namespace nuqi::resize {

// The arguments of an entry point.
template <typename T>
struct Arguments {
  Image<const T> src;
  Image<T> dst;
  TilePlace place;
  Region size;
  const void* spec;
  void* buffer;
  NuqBorderType border = nuqBorderReplicate;
};

// The checked arguments, with the tile clipped to the destination.
template <typename T>
struct Tile {
  const Spec& spec;
  Image<const T> src;  // starts at the pixel `source`
  Image<T> dst;
  NuqPointL place, source;
  Region size;
  NuqBorderType border;
  void* buffer;

  // The destination of one part of the tile.
  Image<T> dstAt(const NuqRectL& part, int channels) const {
    return {dst.row(part.y) + part.x * channels, dst.step};
  }
  // Whether the border on this side is in memory: source pixels exist beyond the edge.
  bool isInMemory(NuqBorderInMemory side) const { return (border & side) != 0; }
};

// Calls edge(part) for the parts of a tile whose results have taps outside the source, and
// inner(part) for the rest. Each part is a rectangle, relative to the tile. Which results belong to
// the edges doesn't depend on how the destination is split into tiles.
template <typename T, typename Edge, typename Inner>
void splitTile(const Tile<T>& tile, Edge edge, Inner inner) {
  const auto count =
      [](const Axis& axis, int64_t place, int64_t size, bool isLowInMemory, bool isHighInMemory) {
        const int64_t beyond = axis.dstSize - place - size;
        const int64_t low = std::clamp<int64_t>(isLowInMemory ? 0 : axis.edgeLow - place, 0, size);
        return std::pair(
            low, std::clamp<int64_t>(isHighInMemory ? 0 : axis.edgeHigh - beyond, 0, size - low));
      };
  const auto [width, height] = std::pair(tile.size.width, tile.size.height);
  const auto [top, bottom] =
      count(tile.spec.y, tile.place.y, height, tile.isInMemory(nuqBorderInMemoryTop),
            tile.isInMemory(nuqBorderInMemoryBottom));
  const auto [left, right] =
      count(tile.spec.x, tile.place.x, width, tile.isInMemory(nuqBorderInMemoryLeft),
            tile.isInMemory(nuqBorderInMemoryRight));
  const int64_t innerWidth = width - left - right, innerHeight = height - top - bottom;
  const auto call = [](auto& resize, const NuqRectL& part) {
    if (part.width > 0 && part.height > 0) resize(part);
  };
  call(edge, {0, 0, width, top});
  call(edge, {0, top, left, innerHeight});
  call(edge, {width - right, top, right, innerHeight});
  call(edge, {0, height - bottom, width, bottom});
  call(inner, {left, top, innerWidth, innerHeight});
}

// Checks everything but the border type and the pointers, in the order that all resizes share.
NuqStatus checkTile(const Spec& spec, const Kind& kind, const TilePlace& place, const Region& size,
                    int64_t elementBytes, int64_t srcStep, int64_t dstStep);
// Checks the border type, which comes before everything else.
NuqStatus checkBorder(NuqBorderType border);

template <typename T, typename Resize>
NuqStatus resizeTile(const Arguments<T>& call, const Kind& kind, Resize resize) {
  const auto& [src, dst, place, size, specBuffer, buffer, border] = call;
  if (NuqStatus status =
          firstError(checkBorder(border), notNull(src.pixels, dst.pixels, specBuffer, buffer),
                     place.isMissing || size.isMissing ? nuqErrNullPointer : nuqOk)) {
    return status;
  }
  if (size.width == 0 || size.height == 0) return nuqWarnNoOperation;
  const Spec& spec = Spec::in(specBuffer);
  if (NuqStatus status = checkTile(spec, kind, place, size, sizeof(T), src.step, dst.step)) {
    return status;
  }
  resize(
      Tile<T>{spec, src, dst, place, spec.sourceOf(place), spec.clip(place, size), border, buffer});
  return spec.checkClip(size);
}

}  // namespace nuqi::resize
