// What all spec-based resizes of images with subsampled chroma share.
//
// Chroma is treated as a separate plane with two channels and half the width. Its scale is that of
// luma, so that it uses the first half of the same tables.
#pragma once

#include "resize/tile.h"

namespace nuqi::resize {

// A pixel format, with the checks and queries that its resizes share.
struct YuvFormat {
  uint32_t specId;
  int32_t rows;         // of luma for each row of chroma
  int32_t borderWidth;  // pixels of border for each tap beyond the end of a row

  // An image must have at least the pixels that share one chroma sample. Sizes that aren't
  // multiples of that give a warning. 4:2:0 specs are built for sizes rounded down by whole(),
  // 4:2:2 specs for the sizes as they are.
  NuqStatus checkSize(const Region& size) const;
  NuqStatus checkSizes(const Sizes& sizes) const;
  Region whole(const Region& size) const { return {size.width & -2, size.height & -rows}; }
  Sizes whole(const Sizes& sizes) const { return {whole(sizes.src), whole(sizes.dst)}; }
  NuqStatus checkWhole(const Region& size) const {
    return size.width % 2 == 0 && size.height % rows == 0 ? nuqOk : nuqWarnAdjusted;
  }
  NuqStatus checkWhole(const Sizes& sizes) const {
    return firstError(checkWhole(sizes.src), checkWhole(sizes.dst));
  }

  NuqStatus checkSpec(const Spec& spec) const {
    return spec.id == specId ? nuqOk : nuqErrSpecMismatch;
  }
  NuqStatus checkPlace(const Spec& spec, const NuqPointL& place) const;
  NuqStatus checkClip(const Spec& spec, const Region& size) const {
    return firstError(checkWhole(size), spec.checkClip(size));
  }

  // The arguments of a resize. `pointers` is the status of the null checks.
  struct Call {
    NuqStatus pointers;
    NuqPointL place;
    Region size;
    const void* spec;
    NuqInterpolation interpolation;
    NuqBorderType border = nuqBorderReplicate;
  };
  NuqStatus checkCall(const Call& call) const;

  // The source pixel that a tile's source pointer must point to.
  NuqPointL sourceOf(const Spec& spec, const NuqPointL& place) const;

  NuqStatus getBorderSize(const void* memory, NuqBorderSize* size) const;
  NuqStatus getSrcOffset(const void* memory, const NuqPointL& place, NuqPoint* srcOffset) const;
  NuqStatus getSrcRoi(const void* memory, const NuqPointL& place, const Region& size,
                      NuqPoint* srcOffset, NuqSize* srcSize) const;
  template <typename BytesOf>
  NuqStatus getBufferSize(const void* memory, const Region& size, int32_t* bytes,
                          BytesOf bytesOf) const {
    if (NuqStatus status = notNull(memory, bytes)) return status;
    if (size.width == 0 || size.height == 0) {
      *bytes = 0;
      return nuqWarnNoOperation;
    }
    const Spec& spec = Spec::in(memory);
    if (NuqStatus status = firstError(checkSpec(spec), checkSize(size))) return status;
    return firstError(reportSize(bytesOf(spec) + Spec::alignment, bytes), checkClip(spec, size));
  }
};

constexpr YuvFormat yuv420 = {0x4B61738A, 2, 1}, yuv422 = {0x4B61738B, 1, 2};

// The same axis for the chroma plane.
Axis chromaAxis(const Axis& luma);

}  // namespace nuqi::resize
