// Fourier transforms of any length. All code that works with spectra builds on them.
//
// A plan is built once in the caller's memory and is only read afterwards. Its tables are areas of
// a buffer like any others:
//
//   BufferAreas areas(spec, 64);
//   const FourierPlan plan(areas, length, scratch);
//   transformRow(plan, {Fourier::Forward, 1}, src, dst, work);
//   transformColumns(plan, {Fourier::Inverse, scale}, srcImage, dstImage, {width}, work);
//
// The destination may be the source. A sequence gives the same bits whether it is a row or a
// column, at any address and step.
#pragma once

#include "transform/fourier_factors.h"

namespace nuqi {

struct FourierPlan {
  FourierPlan() = default;

  // If the length has a large prime factor, building the plan takes a transform, which uses the
  // scratch memory as its work buffer.
  FourierPlan(BufferAreas& areas, int64_t length, void* scratch = nullptr);

  int64_t length = 0;
  FactorPlan factors;  // absent if a prime factor is too large, or a power of two too long

  // These replace the factors where those are absent.
  const FourierPlan* inner = nullptr;
  const NuqComplex32f *chirp = nullptr, *filter = nullptr;

  bool hasLargePrime() const { return !factors.exists() && (length & (length - 1)) != 0; }

  // The bytes that scratch memory and work buffers need, counted from their first 64-byte boundary.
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
