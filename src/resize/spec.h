// The spec of a resize: the tables of both axes, for one source size and one destination size.
//
// It begins at the first multiple of 64 in the caller's memory. An initialisation says how many
// taps the axes have, and fills the tables of each:
//
//   buildSpec(memory, sizes, {nuqInterCubic}, {4, 4}, [&](Axis& axis) {
//     placeResults(axis, [&](int32_t i, double fraction) { axis.weight(i, 0) = ...; });
//   });
#pragma once

#include <algorithm>

#include "core/buffer.h"
#include "core/check.h"
#include "resize/axis.h"

namespace nuqi::resize {

// What a spec is for.
struct Kind {
  NuqInterpolation interpolation;
  NuqDataType fractionType = nuqDataType32f;  // 8u stands for whole numbers, of which 16384 are 1
  int32_t isAntialiasing = false;
};

struct Spec {
  uint32_t id;
  Kind kind;
  Axis y, x;

  // 32-bit and 64-bit functions don't take each other's specs.
  static constexpr uint32_t idOf(bool isLong) { return isLong ? 0x4B61738C : 0x4B617389; }
  static constexpr int64_t alignment = 64;
  static const Spec& in(const void* memory) { return *alignedUp<const Spec>(memory, alignment); }

  // The source pixel that the source pointer of a tile at this place points to.
  NuqPointL sourceOf(const NuqPointL& place) const;
  // Behind the pixel that the last result before `end` lies at or, in super-sampling, ends in.
  int64_t srcEndOf(const Axis& axis, int64_t end) const;

  // Tiles may reach beyond the destination. It is a warning only when they are larger than it.
  NuqStatus checkPlace(const NuqPointL& place) const;
  Region cut(const NuqPointL& place, const Region& tile) const;
  NuqStatus checkCut(const Region& tile) const;
};
// Padding would hold what the stack held before. So there is no bool in it.
static_assert(std::has_unique_object_representations_v<Spec>);

// The sizes that an initialisation is given. Its checks come in pieces, as every function has an
// order of its own.
struct Sizes {
  Region src, dst;

  NuqStatus check() const;  // nothing to do is a warning
  NuqStatus checkSource(int64_t smallest) const;
  NuqStatus checkReduced() const;
  NuqStatus checkLimit() const;  // of the 64-bit functions
};

// The interpolations that size queries know, though not each has a resize of every kind. One code
// has none.
constexpr NuqInterpolation noInterpolation = 0;
NuqStatus checkInterpolation(NuqInterpolation interpolation);

// The images that a 64-bit initialisation is for.
constexpr NuqStatus checkType(NuqDataType type) {
  const bool isKnown = type == nuqDataType8u || type == nuqDataType16u || type == nuqDataType16s ||
                       type == nuqDataType32f;
  return isKnown ? nuqOk : nuqErrDataType;
}

// The reported sizes are made of these. They are frozen, whatever the tables take.
constexpr int64_t roundedUp(int64_t value, int64_t multiple = 32) {
  return (value + multiple - 1) & -multiple;
}
// The elements of some rows, each with room to begin at a multiple of 32.
constexpr int64_t alignedRows(int64_t rows, int64_t length) {
  return (rows * length + 32 * rows - 1) & -32;
}

// The checks that queries for the size of a spec begin with. Where there is nothing to resize, they
// warn and tell 0.
template <typename Size>
NuqStatus checkQuery(NuqStatus sizes, NuqInterpolation interpolation, Size* specSize,
                     Size* initBufferSize) {
  const NuqStatus status =
      firstError(notNull(specSize, initBufferSize), sizes, checkInterpolation(interpolation));
  if (status > nuqOk) *specSize = *initBufferSize = 0;
  return status;
}

// Tells the size of a spec. Specs for smaller sizes can be built in the same memory later, and take
// up to `most`. Where the caller's type can't hold that, its largest value is enough for all sizes
// that it can tell.
template <typename Size>
NuqStatus reportSpecSize(int64_t own, int64_t most, Size* size) {
  constexpr int64_t limit = std::numeric_limits<Size>::max();
  return reportSize(std::max(own, std::min(most, limit)), size);
}

struct TapCounts {
  int64_t y, x;
};

// Of super-sampling: the most source pixels that a result covers, if only in part, and the reported
// size of the tables.
TapCounts superTaps(const Sizes& sizes);
int64_t superTableBytes(const Sizes& sizes);
int64_t mostSuperBytes(const Sizes& sizes);  // that a spec for smaller sizes takes

// Of filters that are stretched to the size of a result; plain ones reach this far.
TapCounts stretchedTaps(const Sizes& sizes, int radius);

// Takes room for a spec and its tables, and says what it begins with: all but the id.
Spec layOutSpec(const Sizes& sizes, const Kind& kind, const TapCounts& taps, BufferAreas& areas);

template <typename Fill>
void buildSpec(uint32_t id, void* memory, const Sizes& sizes, const Kind& kind,
               const TapCounts& taps, Fill fill) {
  BufferAreas areas(memory, Spec::alignment);
  Spec& spec = *alignedUp<Spec>(memory, Spec::alignment);
  spec = layOutSpec(sizes, kind, taps, areas);
  fill(spec.y);
  fill(spec.x);
  spec.id = id;
}
template <typename Fill>
void buildSpec(void* memory, const Sizes& sizes, const Kind& kind, const TapCounts& taps,
               Fill fill) {
  buildSpec(Spec::idOf(sizes.src.isLong), memory, sizes, kind, taps, fill);
}

}  // namespace nuqi::resize
