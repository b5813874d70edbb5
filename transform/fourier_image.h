// Fourier transforms of images. The spectra of real images are packed, as packed_spectrum.cpp has
// them.
#pragma once

#include "transform/fourier_plan.h"

namespace nuqi {

// What the caller's spec holds from its first multiple of 64 on.
struct FourierSpec {
  enum Id : int32_t {
    ComplexFft = 25,
    RealFft = 26,
    ComplexDft = 27,
    RealDft = 28
  };

  int32_t id;
  float rowScales[2], columnScales[2];  // forward and inverse
  FourierPlan rows, columns;

  Transform forRows(Transform::Direction direction) const {
    return {direction, rowScales[direction]};
  }
  Transform forColumns(Transform::Direction direction) const {
    return {direction, columnScales[direction]};
  }
};

// The destination may be the source in all of them.
void transformImage(const FourierSpec& spec, Transform::Direction direction,
                    Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, void* work);
void transformRealImage(const FourierSpec& spec, Layout layout, Image<const float> src,
                        Image<float> dst, void* work);
void invertRealImage(const FourierSpec& spec, Layout layout, Image<const float> src,
                     Image<float> dst, void* work);

// An image that is zero outside of these rows, where it need not even exist.
struct RowRange {
  int64_t first, end;
};
void transformRealImage(const FourierSpec& spec, Image<const float> src, Image<float> dst,
                        RowRange range, void* work);

}  // namespace nuqi
