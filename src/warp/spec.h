// The spec of a warp: its transform, and which pixels of the destination it draws.
//
// It lies in the caller's memory, followed by its tables, and is read-only once it is built.
// Affine, perspective and quadrangle warps share it.
#pragma once

#include "core/buffer.h"
#include "warp/rows.h"

namespace nuqi::warp {

// Ids of affine specs. Functions with 32-bit sizes don't accept specs for 64-bit sizes, and vice
// versa. Quadrangle warps with a perspective transform have an id of their own; other perspective
// specs have 0.
constexpr uint32_t idOf(bool isLong) {
  return isLong ? 0x4B617395 : 0x4B617394;
}
constexpr uint32_t perspectiveQuadId = 0x4B617396;

// The border that a caller asks for: its kind, and the sides on which there are pixels in memory
// around the source.
struct BorderWord {
  NuqBorderType word;

  NuqBorderType kind() const { return word & 0x0F; }
  int32_t sidesInMemory() const { return word & nuqBorderInMemoryAll; }
  bool isAllInMemory() const { return sidesInMemory() == nuqBorderInMemoryAll; }
  bool is(NuqBorderType wanted) const { return kind() == wanted; }
  // Whether pixels that the source doesn't reach keep their values.
  bool leavesPixels() const { return isAllInMemory() || is(nuqBorderTransparent); }
  // Whether the kind of border would give them a value. With pixels in memory on all sides, both
  // can be true.
  bool fillsPixels() const { return is(nuqBorderReplicate) || is(nuqBorderConstant); }

  NuqStatus check() const;
};

// A translation by whole pixels.
struct Translation {
  int64_t x, y;  // where the source's first pixel goes in the destination
};

struct Spec {
  uint32_t id;
  NuqWarpTransform transform;
  NuqDataType dataType;
  NuqInterpolation interpolation;
  int32_t channels;
  BorderWord border;
  NuqStatus warning;  // returned by each call, if there is nothing to draw

  bool isTranslation;  // then there are no tables, and no matrix
  bool hasSourceRect;  // only a part of the source is drawn (perspective warps)
  bool drawsAllRows;   // nearest perspective warps whose outline crosses the horizon
  bool hasSmoothEdge;
  Translation translation;

  NuqSize srcSize;
  NuqRect srcRect;
  NuqSize dstSize;

  // The destination's pixels that are drawn. `inner` has those whose points lie inside the source,
  // for cubics mostly with all their neighbours. `outer`, if a warp needs it, also has those that
  // the source's edge or its border still reaches.
  RowTable inner, outer;

  double toSource[3][3];  // for affine transforms, the last row is 0
  double cubicB, cubicC;
  double borderValue[4];
  Quad outline;         // the source's outline in the destination, for smooth edges
  const void* scaling;  // the tables of warps that are resizes, or null

  // The spec in a caller's memory begins at the first aligned address.
  static const Spec& in(const void* memory) {
    return *alignedUp<const Spec>(memory, alignof(Spec));
  }

  bool isFor(NuqWarpTransform wantedTransform, NuqInterpolation wantedInterpolation,
             NuqDataType type, int32_t channelCount) const {
    return transform == wantedTransform && interpolation == wantedInterpolation &&
           dataType == type && channels == channelCount;
  }

  // Tiles may reach beyond the destination, and are clipped to it.
  Region clip(const TilePlace& place, const Region& tile) const;
  NuqStatus checkClip(const TilePlace& place, const Region& tile) const;
};

}  // namespace nuqi::warp
