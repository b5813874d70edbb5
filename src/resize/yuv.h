// Images with less chroma than luma: what their resizes have in common that work with a spec.
//
// Chroma is a plane of its own, with two channels and half as many pixels in a row. It is resized
// as luma is, and at the same scale, so that it takes the first half of the same tables.
#pragma once

#include "resize/tile.h"

namespace nuqi::resize {

// The checks stand in the order in which all functions make them.
struct YuvFormat {
  uint32_t specId;
  int32_t rows;         // of pixels that share a row of chroma
  int32_t borderWidth;  // for each tap that lies beyond the end of a row

  // Nothing is smaller than the pixels that share a sample of chroma, and what is left over from
  // whole ones is a warning.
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
  NuqStatus checkCut(const Spec& spec, const Region& size) const {
    return firstError(checkWhole(size), spec.checkCut(size));
  }

  // What a resize was given; `pointers` is the check of those to images and buffers.
  struct Call {
    NuqStatus pointers;
    NuqPointL place;
    Region size;
    const void* spec;
    NuqInterpolation interpolation;
    NuqBorderType border = nuqBorderReplicate;
  };
  NuqStatus checkCall(const Call& call) const;

  // The pixel that a tile's source pointer points to.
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
    return firstError(reportSize(bytesOf(spec) + Spec::alignment, bytes), checkCut(spec, size));
  }
};

constexpr YuvFormat yuv420 = {0x4B61738A, 2, 1}, yuv422 = {0x4B61738B, 1, 2};

// An axis of the plane of chroma.
Axis chromaAxis(const Axis& luma);

}  // namespace nuqi::resize
