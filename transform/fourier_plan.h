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

  // With a large prime factor, this transforms a row, and takes scratch memory for it.
  FourierPlan(BufferAreas& areas, int64_t length, void* scratch = nullptr);

  int64_t length = 0;
  FactorPlan factors;  // none where they are too large, or the length is

  // Then others stand in.
  const FourierPlan* inner = nullptr;
  const NuqComplex32f *chirp = nullptr, *filter = nullptr, *halves = nullptr;
};

// Takes 8 bytes of work for each number and 96 more. With a prime factor above 47, or above 149
// where 4 divides the length, it also takes 16 bytes for each number of convolutionLength(), of the
// length or of half an even one, and 128 more.
void transformRow(const FourierPlan& plan, Fourier transform, const NuqComplex32f* src,
                  NuqComplex32f* dst, void* work);

// The same for many rows. Where they are as many as a row's numbers, or more, takes 64 bytes of
// work for each row at least.
void transformRows(const FourierPlan& plan, Fourier transform, Image<const NuqComplex32f> src,
                   Image<NuqComplex32f> dst, int64_t count, void* work);

// Takes 64 bytes of work for each row, and behind them what one column takes as a row.
void transformColumns(const FourierPlan& plan, Fourier transform, Image<const NuqComplex32f> src,
                      Image<NuqComplex32f> dst, const PairColumns& columns, void* work);

}  // namespace nuqi
