// Fourier transforms of images. The spectra of real images are packed, as packed_spectrum.cpp has
// them.
#pragma once

#include "transform/fourier_plan.h"

namespace nuqi {

// What the caller's spec holds from its first multiple of 64 on.
struct FourierSpec {
  enum Id : int64_t {  // leaves no gap in front of the plans
    None,
    ComplexFft = 25,
    RealFft = 26,
    ComplexDft = 27,
    RealDft = 28
  };

  Id id;
  float rowScales[2], columnScales[2];  // forward and inverse
  FourierPlan rows, columns;

  // Columns as long as the rows share their plan.
  void planFor(const Region& size, BufferAreas& areas, void* scratch = nullptr) {
    rows = FourierPlan(areas, size.width, scratch);
    columns = size.width == size.height ? rows : FourierPlan(areas, size.height, scratch);
  }

  Fourier forRows(Fourier::Direction direction) const { return {direction, rowScales[direction]}; }
  Fourier forColumns(Fourier::Direction direction) const {
    return {direction, columnScales[direction]};
  }
};

// How many bytes of work the calls below take, from the first multiple of 64 on.
int64_t workOfPairs(const FourierSpec& spec);
int64_t workOfRealImage(const FourierSpec& spec);

// The destination may be the source.
void transformImage(const FourierSpec& spec, Fourier::Direction direction,
                    Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, void* work);

// Rows of the source outside of the range count as zeros, and need not exist. An inverse transform
// gives the rows in the range, and others are left unfinished.
struct RowRange {
  int64_t first, end;
};
void transformRealImage(const FourierSpec& spec, Layout layout, Image<const float> src,
                        RowRange range, Image<float> dst, void* work);
void invertRealImage(const FourierSpec& spec, Layout layout, Image<const float> src, RowRange range,
                     Image<float> dst, void* work);

}  // namespace nuqi
