// One call of a warp, which draws a tile of the destination.
//
//   return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},
//                     {nuqInterLinear, nuqDataType8u, 1},
//                     [](const Tile& tile) { ... });
#pragma once

#include "core/check.h"
#include "core/register.h"
#include "warp/spec.h"

namespace nuqi::warp {

// What an entry point is for. The spec must match it.
struct Form {
  NuqInterpolation interpolation;
  NuqDataType type;
  int32_t channels;
  // Whether the function warns if the source doesn't reach a tile. This replaces the warning that
  // the tile was clipped.
  bool warnsIfOutside = false;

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

// The same, checked and clipped to the destination.
//
// Columns and rows are those of the whole destination, so that pixels show the same points however
// the caller divides it into tiles. Last bits can differ, though, since floating-point sums start
// at the edge of a tile.
struct Tile {
  const Spec& spec;
  Image<const char> src;  // from the source's first pixel on
  Image<char> dst;        // from the whole destination's first pixel on, which needn't be in memory
  Span columns, rows;
  int32_t pixelBytes;
  void* buffer;
  alignas(32) char borderPixel[32];  // the constant border's value, rounded and saturated

  // call.src points to the source's pixel at `sourcePlace`.
  Tile(const Spec& spec, const Form& form, const Arguments& call, const NuqPoint& sourcePlace = {});

  template <typename T>
  Image<const T> source() const {
    return {reinterpret_cast<const T*>(src.pixels), src.step};
  }
  char* at(int64_t x, int64_t y) const { return dst.row(y) + x * pixelBytes; }
};

void fillTile(const Tile& tile);

// Draws a source that is translated by whole pixels. Returns nuqWarnQuadOutside if it misses the
// tile and the border leaves everything as it is.
NuqStatus drawTranslation(const Tile& tile);

// Smooths edges: blends the pixels just outside the source's outline with their neighbours inside.
void ownWarpSmoothEdge(const Tile& tile, NuqDataType type);

// The last checks of all warps. Returns nuqWarnQuadOutside if the warp draws nothing anywhere in
// the destination.
NuqStatus checkTile(const Arguments& call, const Spec& spec, int32_t elementBytes);

inline bool isNoOperation(const Region& size) {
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
  if (isNoOperation(call.size)) return nuqWarnNoOperation;
  const Spec& spec = Spec::in(call.spec);
  if (!spec.isFor(nuqWarpAffine, form.interpolation, form.type, form.channels)) {
    return nuqErrSpecMismatch;
  }
  if (NuqStatus status = checkTile(call, spec, form.elementBytes())) return status;

  const Tile tile(spec, form, call);
  // Translations and linear resizes fill the pixels that they don't draw themselves.
  const bool fillsItself =
      spec.isTranslation || (spec.scaling != nullptr && form.interpolation == nuqInterLinear);
  if (spec.border.is(nuqBorderConstant) && !fillsItself) fillTile(tile);
  const NuqStatus drawn = spec.isTranslation ? drawTranslation(tile) : draw(tile);
  if (spec.hasSmoothEdge && !spec.isTranslation) ownWarpSmoothEdge(tile, form.type);
  // If the border has filled the tile, there is no warning that the source doesn't reach it.
  const bool isUntouched = drawn != nuqOk && (spec.isTranslation || spec.border.leavesPixels());
  return isUntouched && form.warnsIfOutside ? drawn : spec.checkClip(call.place, call.size);
}

// Defines the functions with 32-bit and with 64-bit sizes for one type and number of channels.
#define NUQI_WARP_AFFINE(interpolation, code, T, n, warnsIfOutside, draw)                          \
  NuqStatus nuqiWarpAffine##interpolation##_##code##_C##n##R(                                      \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize, \
      const void* spec, void* buffer) {                                                            \
    return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},              \
                      {nuqInter##interpolation, nuqDataType##code, n, warnsIfOutside}, draw);      \
  }                                                                                                \
  NuqStatus nuqiWarpAffine##interpolation##_##code##_C##n##R_L(                                    \
      const T* src, int64_t srcStep, T* dst, int64_t dstStep, const NuqPointL* dstOffset,          \
      const NuqSizeL* dstSize, const void* spec, void* buffer) {                                   \
    return warpAffine({src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},              \
                      {nuqInter##interpolation, nuqDataType##code, n, warnsIfOutside}, draw);      \
  }
#define NUQI_WARP_AFFINE_LAYOUTS(form, code, T, warnsIfOutside) \
  form(code, T, 1, warnsIfOutside) form(code, T, 3, warnsIfOutside) form(code, T, 4, warnsIfOutside)

}  // namespace nuqi::warp
