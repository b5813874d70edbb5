// One call of a perspective warp, and the macros for its entry points.
//
//   NUQI_PERSPECTIVE_WARPS(Linear, drawLinear)
//
// defines those of one interpolation, for all types and layouts. drawLinear<T, layout>(tile) draws.
#pragma once

#include <nuqi/warp_affine.h>
#include <nuqi/warp_perspective.h>

#include <optional>

#include "core/float_environment.h"
#include "warp/blocks.h"
#include "warp/perspective_points.h"

namespace nuqi::warp {

// The perspective counterpart of warpAffine. With an affine spec, it calls the affine warp for the
// same interpolation, type and layout.
template <typename Affine, typename Draw>
NuqStatus warpPerspective(const Arguments& call, const Form& form, Affine affine, Draw draw) {
  // Null pointers are ruled out first because the spec is read below. A size that counts as no
  // operation gets its warning before notEmpty can return an error for it.
  if (NuqStatus status = notNull(call.src, call.dst, call.spec, call.buffer)) return status;
  if (isNoOperation(call.size)) return nuqWarnNoOperation;
  if (NuqStatus status = notEmpty(call.size)) return status;
  const Spec& spec = Spec::in(call.spec);
  const bool isAffine = spec.transform == nuqWarpAffine;
  // An affine spec must also match this entry point's interpolation, type and channels, because
  // the affine warp called below is the one for the same three.
  if (!spec.isFor(isAffine ? nuqWarpAffine : nuqWarpPerspective, form.interpolation, form.type,
                  form.channels)) {
    return nuqErrSpecMismatch;
  }
  if (NuqStatus status = checkTile(call, spec, form.elementBytes())) return status;
  if (isAffine) {
    // The affine warp gets the clipped size with the unchanged offset. Its status is returned as
    // it is, without the checkClip at the end.
    const Region size = spec.clip(call.place, call.size);
    return affine(NuqSize{static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)});
  }

  const Tile tile(spec, form, call, {spec.srcRect.x, spec.srcRect.y});
  // The fill has to come before draw, which then overwrites the pixels that show the source. With
  // a source rectangle, nothing is filled.
  if (spec.border.is(nuqBorderConstant) && !spec.hasSourceRect) fillTile(tile);
  // Cubic warps flush subnormal results to 0.
  std::optional<FloatScope> scope;
  // The scope lasts until the return, so it also covers the smooth edge of a cubic warp.
  if (form.interpolation == nuqInterCubic) scope.emplace(flushSubnormals);
  const NuqStatus drawn = draw(tile);
  if (spec.hasSmoothEdge) ownWarpSmoothEdge(tile, form.type);
  // A status from draw counts only if the border leaves pixels as they were. Otherwise, and after
  // nuqOk, checkClip decides.
  return drawn != nuqOk && spec.border.leavesPixels()
             ? drawn
             : spec.checkClip(call.place, call.size);
}

}  // namespace nuqi::warp

// The layout is pasted into the function's name and also picks the enumerator. Linear, 8u, uint8_t
// and C3 give nuqiWarpPerspectiveLinear_8u_C3R, which hands affine specs to
// nuqiWarpAffineLinear_8u_C3R.
#define NUQI_PERSPECTIVE_WARP(Interpolation, draw, code, T, layout)                                \
  NuqStatus nuqiWarpPerspective##Interpolation##_##code##_##layout##R(                             \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqPoint dstOffset, NuqSize dstSize, \
      const void* spec, void* buffer) {                                                            \
    return nuqi::warp::warpPerspective(                                                            \
        {src, srcStep, dst, dstStep, dstOffset, dstSize, spec, buffer},                            \
        {nuqInter##Interpolation, nuqDataType##code, nuqi::elementsOf(nuqi::Layout::layout)},      \
        [&](NuqSize size) {                                                                        \
          return nuqiWarpAffine##Interpolation##_##code##_##layout##R(                             \
              src, srcStep, dst, dstStep, dstOffset, size, spec, buffer);                          \
        },                                                                                         \
        draw<T, nuqi::Layout::layout>);                                                            \
  }
#define NUQI_PERSPECTIVE_WARPS_OF(Interpolation, draw, code, T) \
  NUQI_PERSPECTIVE_WARP(Interpolation, draw, code, T, C1)       \
  NUQI_PERSPECTIVE_WARP(Interpolation, draw, code, T, C3)       \
  NUQI_PERSPECTIVE_WARP(Interpolation, draw, code, T, C4)
// Each use defines twelve functions, for four types in three layouts. Outside nuqi::warp, draw has
// to be a qualified name.
#define NUQI_PERSPECTIVE_WARPS(Interpolation, draw)             \
  NUQI_PERSPECTIVE_WARPS_OF(Interpolation, draw, 8u, uint8_t)   \
  NUQI_PERSPECTIVE_WARPS_OF(Interpolation, draw, 16u, uint16_t) \
  NUQI_PERSPECTIVE_WARPS_OF(Interpolation, draw, 16s, int16_t)  \
  NUQI_PERSPECTIVE_WARPS_OF(Interpolation, draw, 32f, float)
