// Arithmetic on contiguous rows of floats and complex floats. Each routine checks its pointers,
// then its count of elements. Floats are computed under the caller's control register.
//
// They are a set for programs that link the library's objects; the library itself calls only
// ownVecMagnitude_32f.
#pragma once

#include "core/memory.h"
#include "core/move_pixels.h"

namespace nuqi {

// dst = src2 - src1
NuqStatus ownVecSub_32f(const float* src1, const float* src2, float* dst, int64_t count);
// dst = src - value; subtracting 0 copies, NaNs and signed zeros included.
NuqStatus ownVecSubC_32f(const float* src, float value, float* dst, int64_t count);
// dst = value * src; 1 copies, and 0 writes +0 whatever the source holds.
NuqStatus ownVecMulC_32f(const float* src, float value, float* dst, int64_t count);
NuqStatus ownVecMulC_32f_I(float value, float* srcDst, int64_t count);

// Complex products. In place, the elements that lie outside the aligned blocks of eight round the
// other product of the imaginary part first, so their last bit can differ.
NuqStatus ownVecMul_32fc(const NuqComplex32f* src1, const NuqComplex32f* src2, NuqComplex32f* dst,
                         int64_t count);
NuqStatus ownVecMul_32fc_I(const NuqComplex32f* src, NuqComplex32f* srcDst, int64_t count);

// Flips the sign bit of every imaginary part.
NuqStatus ownVecConj_32fc(const NuqComplex32f* src, NuqComplex32f* dst, int64_t count);

// The same for pairs of 16-bit integers; -32768 becomes 32767. Source and destination may be the
// same.
void ownMemConj_16sc(const int16_t* src, int16_t* dst, int64_t count);

// Reverses the order of the elements; a row may be its own destination.
template <typename T>
NuqStatus ownVecFlip_I(T* srcDst, int64_t count) {
  if (NuqStatus status = firstError(notNull(srcDst), atLeastOne(count))) return status;
  T* const last = srcDst + count - 1;
  for (int64_t i = 0; i < count / 2; ++i) {
    const T value = loadElement(srcDst + i);
    storeElement(srcDst + i, loadElement(last - i));
    storeElement(last - i, value);
  }
  return nuqOk;
}
template <typename T>
NuqStatus ownVecFlip(const T* src, T* dst, int64_t count) {
  if (src == dst) return ownVecFlip_I(dst, count);
  if (NuqStatus status = firstError(notNull(src, dst), atLeastOne(count))) return status;
  PixelMover<Channels{}, sizeof(T), true>{
      {reinterpret_cast<const char*>(src)}, {reinterpret_cast<char*>(dst)}}
      .moveRow(count);
  return nuqOk;
}
NuqStatus ownVecFlip_32f(const float* src, float* dst, int64_t count);
NuqStatus ownVecFlip_32f_I(float* srcDst, int64_t count);

// dst = sqrt(x * x + y * y), the sum rounded once after the rounded square of y. Never traps.
NuqStatus ownVecMagnitude_32f(const float* x, const float* y, float* dst, int64_t count);

// sqrt(x * x + y * y) times 2 to the power of minus the scale factor, rounded half to even and
// saturated.
NuqStatus ownVecMagnitude_16s_Sfs(const int16_t* x, const int16_t* y, int16_t* dst, int64_t count,
                                  int32_t scaleFactor);

// Complex numbers out of their parts, one of which may be missing and is 0 then.
NuqStatus ownVecReImToCplx_32f(const float* re, const float* im, NuqComplex32f* dst, int64_t count);

// Correctly rounded square roots; source and destination may be the same. Not 0 when some element
// is below zero, whose root is a NaN. Takes any count and checks nothing. Never traps, and leaves
// the caller's flags for invalid operations and division by zero.
int32_t ownSqrt_32f(const float* src, float* dst, int64_t count);

}  // namespace nuqi
