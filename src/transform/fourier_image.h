// Fourier transforms of images. The spectra of real images are packed, as packed_spectrum.cpp
// describes.
#pragma once

#include "transform/fourier_plan.h"

namespace nuqi {

// The contents of the caller's spec, from its first 64-byte boundary on.
struct FourierSpec {
  enum Id : int64_t {  // 64 bits, which leaves no padding in front of the plans
    None,
    ComplexFft = 25,
    RealFft = 26,
    ComplexDft = 27,
    RealDft = 28
  };

  Id id;
  float rowScales[2], columnScales[2];  // forward and inverse
  FourierPlan rows, columns;

  // Rows and columns of the same length share a plan.
  void planFor(const Region& size, BufferAreas& areas, void* scratch = nullptr) {
    rows = FourierPlan(areas, size.width, scratch);
    columns = size.width == size.height ? rows : FourierPlan(areas, size.height, scratch);
  }

  Fourier forRows(Fourier::Direction direction) const { return {direction, rowScales[direction]}; }
  Fourier forColumns(Fourier::Direction direction) const {
    return {direction, columnScales[direction]};
  }
};

// The bytes that the work buffers of the calls below need, counted from their first 64-byte
// boundary.
int64_t workOfComplexImage(const FourierSpec& spec);
int64_t workOfRealImage(const FourierSpec& spec);

// The destination may be the source.
void transformImage(const FourierSpec& spec, Fourier::Direction direction,
                    Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, void* work);

// The rows of an image that matter. In a forward transform, source rows outside the range count as
// zeros and need not exist. An inverse transform only completes the rows in the range; the others
// are left with intermediate values.
struct RowRange {
  int64_t first, end;
};
void transformRealImage(const FourierSpec& spec, Layout layout, Image<const float> src,
                        RowRange range, Image<float> dst, void* work);
void invertRealImage(const FourierSpec& spec, Layout layout, Image<const float> src, RowRange range,
                     Image<float> dst, void* work);

}  // namespace nuqi
