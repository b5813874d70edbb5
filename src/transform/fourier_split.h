// Fourier transforms of complex numbers whose real and imaginary parts lie in rows of their own:
// for programs that link the library's objects.
//
// Results are those of transformRow to the last bit, and not scaled. The destination's rows may be
// the source's. Work takes plan.columnsWork() bytes, from the first multiple of 64 on.
#pragma once

#include "core/pair_rows.h"
#include "transform/fourier_plan.h"
#include "transform/radix2.h"

namespace nuqi {

// Forward if the direction is 1, else inverse.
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

// In place, from numbers in the order of ownBitRev. Results are in the natural one.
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
