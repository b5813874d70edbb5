// The spec of a resize: the tables of both axes, for one source size and one destination size.
//
// It starts at the first multiple of 64 in the caller's memory. An init function passes the number
// of taps and a function that fills the tables of one axis:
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

// The kind of resize that a spec is built for.
struct Kind {
  NuqInterpolation interpolation;
  // The type of Axis::fractions. 8u stands for 16-bit integers in 16384ths.
  NuqDataType fractionType = nuqDataType32f;
  int32_t isAntialiasing = false;
};

struct Spec {
  uint32_t id;
  Kind kind;
  Axis y, x;

  // 32-bit and 64-bit functions reject each other's specs.
  static constexpr uint32_t idOf(bool isLong) { return isLong ? 0x4B61738C : 0x4B617389; }
  static constexpr int64_t alignment = 64;
  static const Spec& in(const void* memory) { return *alignedUp<const Spec>(memory, alignment); }

  // The source pixel that a tile's source pointer must point to. `place` is the tile's offset in
  // the destination.
  NuqPointL sourceOf(const NuqPointL& place) const;
  // The end of the source range of the results before `end`: one past the pixel in the last
  // result's index or, in super-sampling, one past the last pixel that it covers.
  int64_t srcEndOf(const Axis& axis, int64_t end) const;

  // Tiles may extend beyond the destination, and are clipped to it. This gives a warning only if
  // the tile is larger than the whole destination.
  NuqStatus checkPlace(const NuqPointL& place) const;
  Region clip(const NuqPointL& place, const Region& tile) const;
  NuqStatus checkClip(const Region& tile) const;
};
// There must be no padding, and so no bool. Padding would carry leftover stack contents into the
// caller's memory.
static_assert(std::has_unique_object_representations_v<Spec>);

// The sizes passed to an init function. The checks are separate, since each function makes them in
// an order of its own.
struct Sizes {
  Region src, dst;

  NuqStatus check() const;  // a size of 0 is a warning
  NuqStatus checkSource(int64_t smallest) const;
  NuqStatus checkReduced() const;
  NuqStatus checkLimit() const;  // the largest sizes that 64-bit functions accept
};

// Accepts the interpolations that size queries know, although not every kind of resize has all of
// them. One of these codes, noInterpolation, is supported by none.
constexpr NuqInterpolation noInterpolation = 0;
NuqStatus checkInterpolation(NuqInterpolation interpolation);

// Accepts the element types that 64-bit init functions take.
constexpr NuqStatus checkType(NuqDataType type) {
  const bool isKnown = type == nuqDataType8u || type == nuqDataType16u || type == nuqDataType16s ||
                       type == nuqDataType32f;
  return isKnown ? nuqOk : nuqErrDataType;
}

// The reported sizes are computed with these two functions. They are fixed, however much memory the
// tables really take.
constexpr int64_t roundedUp(int64_t value, int64_t multiple = 32) {
  return (value + multiple - 1) & -multiple;
}
// The elements of `rows` rows of this length, with room to align each to a multiple of 32 elements.
constexpr int64_t alignedRows(int64_t rows, int64_t length) {
  return (rows * length + 32 * rows - 1) & -32;
}

// The first checks of a query for the size of a spec. If there is nothing to resize, it reports
// sizes of 0 and returns a warning.
template <typename Size>
NuqStatus checkQuery(NuqStatus sizes, NuqInterpolation interpolation, Size* specSize,
                     Size* initBufferSize) {
  const NuqStatus status =
      firstError(notNull(specSize, initBufferSize), sizes, checkInterpolation(interpolation));
  if (status > nuqOk) *specSize = *initBufferSize = 0;
  return status;
}

// Reports the size of a spec. Callers may later build specs for smaller images in the same memory,
// which can take more: up to `maxBytes` bytes. If the caller's type can't hold that, its largest
// value is reported, which is enough for every spec whose size fits into that type.
template <typename Size>
NuqStatus reportSpecSize(int64_t bytes, int64_t maxBytes, Size* size) {
  constexpr int64_t limit = std::numeric_limits<Size>::max();
  return reportSize(std::max(bytes, std::min(maxBytes, limit)), size);
}

struct TapCounts {
  int64_t y, x;
};

// For super-sampling: the largest number of source pixels that a result covers, wholly or in part,
// and the reported size of the tables.
TapCounts superTaps(const Sizes& sizes);
int64_t superTableBytes(const Sizes& sizes);
int64_t maxSuperBytes(const Sizes& sizes);  // the most that a spec for smaller images takes

// For antialiasing filters, which are stretched by the factor of the reduction. `radius` is that of
// the plain filter.
TapCounts stretchedTaps(const Sizes& sizes, int radius);

// Allocates a spec and its tables, and returns the initial contents of the spec, except for the id.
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
