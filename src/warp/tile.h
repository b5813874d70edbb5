// One call of a warp: the part of the destination that it draws.
//
//   return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},
//                     {nuqInterLinear, nuqDataType8u, 1},
//                     [](const Tile& tile) { ... });
#pragma once

#include "core/check.h"
#include "core/register.h"
#include "warp/spec.h"

namespace nuqi::warp {

// What a function is for. The spec must fit it.
struct Form {
  NuqInterpolation interpolation;
  NuqDataType type;
  int32_t channels;
  // Whether a tile that the source doesn't reach is worth a warning, which then replaces the one
  // that the tile was cut.
  bool tellsOutside = false;

  int32_t elementBytes() const { return sizeOf(type); }
};

struct Arguments {
  const void* src;
  int64_t srcStep;
  void* dst;
  int64_t dstStep;
  TilePlace place;
  Region size;
  const void* spec;
  void* buffer;
};

// The same, checked and cut to the destination. Places are counted in the whole destination: pixels
// show the same points however the caller cuts it into tiles. Points and floats are added up along
// the rows of a tile, so last bits can differ.
struct Tile {
  const Spec& spec;
  Image<const char> src;  // from the source's first pixel
  Image<char> dst;        // from the first pixel of the whole destination, which may not exist
  Span columns, rows;
  int32_t pixelBytes;
  void* buffer;
  alignas(32) char borderPixel[32];  // rounded and saturated

  Tile(const Spec& spec, const Form& form, const Arguments& call, const NuqPoint& sourcePlace = {});

  template <typename T>
  Image<const T> source() const {
    return {reinterpret_cast<const T*>(src.pixels), src.step};
  }
  char* at(int64_t x, int64_t y) const { return dst.row(y) + x * pixelBytes; }
};

void fillTile(const Tile& tile);

// Draws a source that is only moved. nuqWarnQuadOutside when it misses the tile and the border
// leaves everything as it is.
NuqStatus drawTranslation(const Tile& tile);

// Blends the pixels along the source's outline with those inside.
void ownWarpSmoothEdge(const Tile& tile, NuqDataType type);

// The checks that all warps end with. nuqWarnQuadOutside when there is nothing to draw anywhere.
NuqStatus checkTile(const Arguments& call, const Spec& spec, int32_t elementBytes);

inline bool isNothing(const Region& size) {
  return (size.width == 0 && size.height >= 0) || (size.width > 0 && size.height == 0);
}

template <typename Draw>
NuqStatus warpAffine(const Arguments& call, const Form& form, Draw draw) {
  if (call.spec != nullptr) {
    if (Spec::in(call.spec).id != idOf(call.size.isLong)) return nuqErrSpecMismatch;
  }
  if (NuqStatus status =
          firstError(notNull(call.src, call.dst, call.spec, call.buffer),
                     call.place.isMissing || call.size.isMissing ? nuqErrNullPointer : nuqOk)) {
    return status;
  }
  if (isNothing(call.size)) return nuqWarnNoOperation;
  const Spec& spec = Spec::in(call.spec);
  if (!spec.isFor(nuqWarpAffine, form.interpolation, form.type, form.channels)) {
    return nuqErrSpecMismatch;
  }
  if (NuqStatus status = checkTile(call, spec, form.elementBytes())) return status;

  const Tile tile(spec, form, call);
  // Translations and linear scalings fill what they don't draw.
  const bool fillsItself =
      spec.isTranslation || (spec.scaling != nullptr && form.interpolation == nuqInterLinear);
  if (spec.border.is(nuqBorderConstant) && !fillsItself) fillTile(tile);
  const NuqStatus drawn = spec.isTranslation ? drawTranslation(tile) : draw(tile);
  if (spec.hasSmoothEdge && !spec.isTranslation) ownWarpSmoothEdge(tile, form.type);
  // A tile that the source doesn't reach is nothing to warn of where it was filled.
  const bool isUntouched = drawn != nuqOk && (spec.isTranslation || spec.border.leavesPixels());
  return isUntouched && form.tellsOutside ? drawn : spec.checkCut(call.place, call.size);
}

// Both functions of one type and number of channels.
#define NUQI_WARP_AFFINE(interpolation, code, T, n, tellsOutside, draw)                            \
  NuqStatus nuqiWarpAffine##interpolation##_##code##_C##n##R(                                      \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize, \
      const void* spec, void* buffer) {                                                            \
    return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},              \
                      {nuqInter##interpolation, nuqDataType##code, n, tellsOutside}, draw);        \
  }                                                                                                \
  NuqStatus nuqiWarpAffine##interpolation##_##code##_C##n##R_L(                                    \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, const NuqPointL* dstOffset,          \
      const NuqSizeL* dstSize, const void* spec, void* buffer) {                                   \
    return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},              \
                      {nuqInter##interpolation, nuqDataType##code, n, tellsOutside}, draw);        \
  }
#define NUQI_WARP_AFFINE_LAYOUTS(form, code, T, tellsOutside) \
  form(code, T, 1, tellsOutside) form(code, T, 3, tellsOutside) form(code, T, 4, tellsOutside)

}  // namespace nuqi::warp
