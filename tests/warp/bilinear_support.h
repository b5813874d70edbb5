// Helpers for tests of bilinear warps: the functions of each type, called with buffers of exactly
// the reported sizes.
#pragma once

#include <gtest/gtest.h>
#include <nuqi/warp_bilinear.h>

#include <vector>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {

// The using types fix each function's signature, so a function for another pixel type can't end up
// in a form.
template <typename T>
struct Form {
  using Warp = NuqStatus (*)(const T*, NuqSize, int32_t, NuqRect, T*, int32_t, NuqRect,
                             const NuqBilinearCoeffs, NuqInterpolation, void*);
  using WarpQuad = NuqStatus (*)(const T*, NuqSize, int32_t, NuqRect, const NuqQuad, T*, int32_t,
                                 NuqRect, const NuqQuad, NuqInterpolation, void*);
  int channels;
  Warp forward, backward;
  WarpQuad quad;
};
// FORM(8u, 3) pastes together nuqiWarpBilinear_8u_C3R, nuqiWarpBilinearBack_8u_C3R and
// nuqiWarpBilinearQuad_8u_C3R, after the 3 itself. Forward and backward have one type, so swapping
// them here would still compile.
#define FORM(code, channels)                                                                       \
  {                                                                                                \
    channels, nuqiWarpBilinear_##code##_C##channels##R,                                            \
        nuqiWarpBilinearBack_##code##_C##channels##R, nuqiWarpBilinearQuad_##code##_C##channels##R \
  }
// Declared without a body, so that a pixel type without a specialisation below fails to link.
template <typename T>
std::vector<Form<T>> forms();
// A full specialisation isn't implicitly inline. Without the word, two sources that include this
// header would define it twice.
template <>
inline std::vector<Form<uint8_t>> forms() {
  return {FORM(8u, 1), FORM(8u, 3), FORM(8u, 4)};
}
template <>
inline std::vector<Form<uint16_t>> forms() {
  return {FORM(16u, 1), FORM(16u, 3), FORM(16u, 4)};
}
template <>
inline std::vector<Form<float>> forms() {
  return {FORM(32f, 1), FORM(32f, 3), FORM(32f, 4)};
}

// Calls a function with a buffer of the reported size, and checks that it returns the same errors
// and warnings as the size query.
template <typename T>
NuqStatus warp(const Form<T>& form, NuqWarpDirection direction, const TestImage<T>& src,
               NuqRect srcRoi, TestImage<T>& dst, NuqRect dstRoi, const NuqBilinearCoeffs coeffs,
               NuqInterpolation interpolation) {
  int32_t size = -1;
  const NuqStatus status = nuqiWarpBilinearGetBufferSize(
      src.size(), srcRoi, dstRoi, direction, coeffs, interpolation, &size);
  // After a refusal or a warning the size isn't used. One byte then replaces it, and the function
  // is called all the same, so that its status can be compared.
  ExactBuffer buffer(status == nuqOk ? size : 1);
  const auto function = direction == nuqWarpForward ? form.forward : form.backward;
  const NuqStatus warped = function(src.pixels(), src.size(), src.step(), srcRoi, dst.pixels(),
                                    dst.step(), dstRoi, coeffs, interpolation, buffer.data());
  // Where the query succeeds, the status isn't compared: the caller gets it and has to check it.
  if (status != nuqOk) {
    EXPECT_EQ(warped, status);
  }
  return warped;
}
template <typename T>
NuqStatus warpQuad(const Form<T>& form, const TestImage<T>& src, NuqRect srcRoi,
                   const NuqQuad srcQuad, TestImage<T>& dst, NuqRect dstRoi, const NuqQuad dstQuad,
                   NuqInterpolation interpolation) {
  int32_t size = -1;
  const NuqStatus status = nuqiWarpBilinearQuadGetBufferSize(
      src.size(), srcRoi, srcQuad, dstRoi, dstQuad, interpolation, &size);
  ExactBuffer buffer(status == nuqOk ? size : 1);
  const NuqStatus warped =
      form.quad(src.pixels(), src.size(), src.step(), srcRoi, srcQuad, dst.pixels(), dst.step(),
                dstRoi, dstQuad, interpolation, buffer.data());
  // Unlike in warp, the function must also succeed whenever the query does.
  EXPECT_EQ(warped, status);
  return warped;
}

}  // namespace nuqi::test
