// The spec of a warp: its transform, and which pixels of the destination it draws.
//
// It lies in the caller's memory, with its tables behind it, and is never written again once it is
// built. Affine, perspective and quadrangle warps share it.
#pragma once

#include "core/buffer.h"
#include "warp/rows.h"

namespace nuqi::warp {

// Ids of affine specs; functions with 32-bit and with 64-bit sizes don't take each other's. A
// quadrangle warp whose transform is a perspective has one of its own, other perspectives have 0.
constexpr uint32_t idOf(bool isLong) {
  return isLong ? 0x4B617395 : 0x4B617394;
}
constexpr uint32_t perspectiveQuadId = 0x4B617396;

// The kind of a border, and the sides beyond which the source's pixels exist in memory.
struct BorderWord {
  NuqBorderType word;

  NuqBorderType kind() const { return word & 0x0F; }
  int32_t sidesInMemory() const { return word & nuqBorderInMemoryAll; }
  bool isAllInMemory() const { return sidesInMemory() == nuqBorderInMemoryAll; }
  bool is(NuqBorderType wanted) const { return kind() == wanted; }
  // Whether pixels that the source doesn't reach stay as they are.
  bool leavesPixels() const { return isAllInMemory() || is(nuqBorderTransparent); }
  // Whether they are given a value. With some sides in memory, both can be so.
  bool fillsPixels() const { return is(nuqBorderReplicate) || is(nuqBorderConstant); }

  NuqStatus check() const;
};

// A source that is only moved, by whole pixels.
struct Translation {
  int64_t x, y;  // of the source's first pixel in the destination
};

struct Spec {
  uint32_t id;
  NuqWarpTransform transform;
  NuqDataType dataType;
  NuqInterpolation interpolation;
  int32_t channels;
  BorderWord border;
  NuqStatus warning;  // of the initialisation, when there is nothing to draw

  bool isTranslation;  // then the rest of the tables and the matrix are missing
  bool hasSourceRect;  // a perspective was given a part of its source
  bool drawsAllRows;   // of a perspective that turns its outline inside out
  bool hasSmoothEdge;
  Translation translation;

  NuqSize srcSize;
  NuqRect srcRect;
  NuqSize dstSize;

  // Of the destination's pixels: those whose points lie inside the source, and those that the
  // border's pixels still reach.
  RowTable inner, outer;

  double toSource[3][3];  // the last row of affine transforms is 0
  double cubicB, cubicC;
  double borderValue[4];
  Quad outline;         // of the source in the destination, for smooth edges
  const void* scaling;  // the tables of warps that only scale, or null

  // At the first address in its memory that is aligned.
  static const Spec& in(const void* memory) {
    return *alignedUp<const Spec>(memory, alignof(Spec));
  }

  bool isFor(NuqWarpTransform wantedTransform, NuqInterpolation wantedInterpolation,
             NuqDataType type, int32_t channelCount) const {
    return transform == wantedTransform && interpolation == wantedInterpolation &&
           dataType == type && channels == channelCount;
  }

  // Tiles may reach beyond the destination, and are cut.
  Region cut(const TilePlace& place, const Region& tile) const;
  NuqStatus checkCut(const TilePlace& place, const Region& tile) const;
};

}  // namespace nuqi::warp
