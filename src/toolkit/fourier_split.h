// Fourier transforms of complex rows whose real and imaginary parts are stored separately.
//
// Results are unscaled and equal those of transformRow to the last bit. All transforms work in
// place. The work buffer takes plan.columnsWork() bytes, starting at the first multiple of 64.
#pragma once

#include <initializer_list>

#include "core/complex_rows.h"
#include "toolkit/radix2.h"
#include "transform/fourier_plan.h"

namespace nuqi {

// A direction of 1 is forward, any other inverse.
inline void ownDftDirectSplit_32fc(const float* srcRe, const float* srcIm, float* dstRe,
                                   float* dstIm, const FourierPlan& plan, int direction,
                                   void* work) {
  BufferAreas areas(work, 64);
  auto* const row = areas.take<NuqComplex32f>(plan.length);
  auto* const pairs = reinterpret_cast<float*>(row);
  ownVecJoin(srcRe, srcIm, pairs, plan.length);
  transformRow(plan, {direction == 1 ? Fourier::Forward : Fourier::Inverse, 1}, row, row,
               areas.take<char>(plan.rowWork, 64));
  ownVecPick<0>(pairs, dstRe, plan.length);
  ownVecPick<1>(pairs, dstIm, plan.length);
}

inline void ownFftRadixFwdSplit_32f(const float* srcRe, const float* srcIm, float* dstRe,
                                    float* dstIm, const FourierPlan& plan, void* work) {
  ownDftDirectSplit_32fc(srcRe, srcIm, dstRe, dstIm, plan, 1, work);
}
inline void ownFftRadixInvSplit_32f(const float* srcRe, const float* srcIm, float* dstRe,
                                    float* dstIm, const FourierPlan& plan, void* work) {
  ownDftDirectSplit_32fc(srcRe, srcIm, dstRe, dstIm, plan, -1, work);
}

// In place, from values in bit-reversed order (see ownBitRev) to results in natural order.
inline void ownFftRadixFwdSplitInPlace_32f(float* re, float* im, const FourierPlan& plan,
                                           void* work) {
  for (float* row : {re, im}) ownBitRevInPlace(row, plan.length);
  ownFftRadixFwdSplit_32f(re, im, re, im, plan, work);
}
inline void ownFftRadixInvSplitInPlace_32f(float* re, float* im, const FourierPlan& plan,
                                           void* work) {
  for (float* row : {re, im}) ownBitRevInPlace(row, plan.length);
  ownFftRadixInvSplit_32f(re, im, re, im, plan, work);
}

}  // namespace nuqi
