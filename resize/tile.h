// One call of a resize: it makes a tile, which is the whole destination or any part of it.
//
//   return resizeTile<uint8_t>({{src, srcStep}, {dst, dstStep}, dstOffset, dstSize, spec, buffer},
//                              {nuqInterNearest},
//                              [](const Tile<uint8_t>& tile) { ... });
#pragma once

#include "resize/spec.h"

namespace nuqi::resize {

// Where a tile lies in the destination, from functions of either kind.
struct Place : NuqPointL {
  bool isMissing = false;

  Place(NuqPoint point) : NuqPointL{point.x, point.y} {}
  Place(const NuqPointL* point) : NuqPointL{0, 0}, isMissing(point == nullptr) {
    if (point != nullptr) x = point->x, y = point->y;
  }
};

// What a function was given.
template <typename T>
struct Arguments {
  Image<const T> src;
  Image<T> dst;
  Place place;
  Region size;
  const void* spec;
  void* buffer;
  NuqBorderType border = nuqBorderReplicate;
};

// The same, checked, and the tile cut to the destination.
template <typename T>
struct Tile {
  const Spec& spec;
  Image<const T> src;  // from the pixel `source` on
  Image<T> dst;
  NuqPointL place, source;
  Region size;
  NuqBorderType border;
  void* buffer;
};

// Checks all but the pointers, in the order that all resizes share.
NuqStatus checkTile(const Spec& spec, const Kind& kind, const Place& place, const Region& size,
                    int64_t elementBytes, int64_t srcStep, int64_t dstStep);
// The border is checked first.
NuqStatus checkBorder(NuqBorderType border);

template <typename T, typename Resize>
NuqStatus resizeTile(const Arguments<T>& call, const Kind& kind, Resize resize) {
  const auto& [src, dst, place, size, buffer, workBuffer, border] = call;
  if (NuqStatus status =
          firstError(checkBorder(border), notNull(src.pixels, dst.pixels, buffer, workBuffer),
                     place.isMissing || size.isMissing ? nuqErrNullPointer : nuqOk)) {
    return status;
  }
  if (size.width == 0 || size.height == 0) return nuqWarnNoOperation;
  const Spec& spec = Spec::in(buffer);
  if (NuqStatus status = checkTile(spec, kind, place, size, sizeof(T), src.step, dst.step)) {
    return status;
  }
  resize(Tile<T>{spec, src, dst, place, spec.sourceOf(place), spec.cut(place, size), border,
                 workBuffer});
  return spec.checkCut(size);
}

}  // namespace nuqi::resize
