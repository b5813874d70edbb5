// Fourier transforms of any length, which everything on spectra stands on.
//
// A plan is built once in the caller's memory, and then only read. Its tables are areas of a buffer
// like any others:
//
//   BufferAreas areas(spec, 64);
//   const FourierPlan plan(areas, length, scratch);
//   transformRow(plan, {Fourier::Forward, 1}, src, dst, work);
//   transformColumns(plan, {Fourier::Inverse, scale}, srcImage, dstImage, {width}, work);
//
// The destination may be the source. A sequence gives the same bits as a row and as a column, and
// at any address and step.
#pragma once

#include "transform/fourier_factors.h"

namespace nuqi {

struct FourierPlan {
  FourierPlan() = default;

  // With a large prime factor, this transforms a row, and takes scratch memory as work for it.
  FourierPlan(BufferAreas& areas, int64_t length, void* scratch = nullptr);

  int64_t length = 0;
  FactorPlan factors;  // none where they are too large, or the length is

  // Then others stand in.
  const FourierPlan* inner = nullptr;
  const NuqComplex32f *chirp = nullptr, *filter = nullptr;

  bool hasLargePrime() const { return !factors.exists() && (length & (length - 1)) != 0; }

  // How many bytes calls take, from the first multiple of 64 on.
  int64_t scratch() const;
  int64_t rowWork = 0;
  int64_t rowsWork(int64_t count) const;
  int64_t columnsWork() const { return 64 * length + rowWork; }
};

void transformRow(const FourierPlan& plan, Fourier transform, const NuqComplex32f* src,
                  NuqComplex32f* dst, void* work);

void transformRows(const FourierPlan& plan, Fourier transform, Image<const NuqComplex32f> src,
                   Image<NuqComplex32f> dst, int64_t count, void* work);

void transformColumns(const FourierPlan& plan, Fourier transform, Image<const NuqComplex32f> src,
                      Image<NuqComplex32f> dst, const PairColumns& columns, void* work);

}  // namespace nuqi
