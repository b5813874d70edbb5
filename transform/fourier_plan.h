// Fourier transforms of complex numbers, of any length, which everything on spectra stands on.
//
// A plan is built once in the caller's memory, and then only read. It is described like any buffer:
//
//   BufferAreas areas(spec, 64);
//   const FourierPlan plan(areas, length, scratch);
//   transformRow(plan, {Transform::Forward, 1}, src, dst, work);
//   transformColumns(plan, {Transform::Inverse, scale}, srcImage, dstImage, width, work);
//
// A sequence gives the same bits as a row and as a column, in place and not, and at any address.
#pragma once

#include "transform/fourier_factors.h"

namespace nuqi {

struct FourierPlan {
  FourierPlan() = default;

  // The scratch memory is needed for lengths with large prime factors: as much as a row's work.
  FourierPlan(BufferAreas& areas, int64_t length, void* scratch = nullptr);

  int64_t length = 0;
  FactorPlan factors;  // without length where they are too large

  // Otherwise, other transforms lead to this one.
  const FourierPlan* inner = nullptr;
  const NuqComplex32f *chirp = nullptr, *filter = nullptr, *halves = nullptr;
};

// A row takes 8 bytes of work for each number and 96 more; with a prime factor above 47, ...
void transformRow(const FourierPlan& plan, Transform transform, const NuqComplex32f* src,
                  NuqComplex32f* dst, void* work);

void transformColumns(const FourierPlan& plan, Transform transform, Image<const NuqComplex32f> src,
                      Image<NuqComplex32f> dst, PairColumns columns, void* work);

}  // namespace nuqi
