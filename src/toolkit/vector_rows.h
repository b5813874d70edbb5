// Arithmetic on contiguous rows of floats and complex values. Each routine checks its pointers
// first, then the number of elements, and computes in the caller's rounding mode.
#pragma once

#include "core/complex_rows.h"
#include "core/memory.h"
#include "core/move_pixels.h"

namespace nuqi {

// dst = src2 - src1
NuqStatus ownVecSub_32f(const float* src1, const float* src2, float* dst, int64_t count);
// dst = src - value. Subtracting 0 copies, which preserves NaNs and signed zeros.
NuqStatus ownVecSubC_32f(const float* src, float value, float* dst, int64_t count);
// dst = value * src. A factor of 1 copies, and 0 writes +0 whatever the source holds.
NuqStatus ownVecMulC_32f(const float* src, float value, float* dst, int64_t count);
NuqStatus ownVecMulC_32f_I(float value, float* srcDst, int64_t count);

// Complex products. In place, the last bits of some imaginary parts can differ: each is a sum of
// two products, one of which is rounded before the addition, and elements outside the blocks of
// eight that start at multiples of 32 bytes round the other one.
NuqStatus ownVecMul_32fc(const NuqComplex32f* src1, const NuqComplex32f* src2, NuqComplex32f* dst,
                         int64_t count);
NuqStatus ownVecMul_32fc_I(const NuqComplex32f* src, NuqComplex32f* srcDst, int64_t count);

// Flips the sign bit of every imaginary part.
NuqStatus ownVecConj_32fc(const NuqComplex32f* src, NuqComplex32f* dst, int64_t count);

// Complex conjugates of 16-bit integers; -32768 becomes 32767. Works in place and checks nothing.
void ownMemConj_16sc(const int16_t* src, int16_t* dst, int64_t count);

// Reverses the order of the elements, also in place.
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

// sqrt(x * x + y * y) times 2 to the power of -scaleFactor, rounded half to even and saturated.
NuqStatus ownVecMagnitude_16s_Sfs(const int16_t* x, const int16_t* y, int16_t* dst, int64_t count,
                                  int32_t scaleFactor);

// Complex values from their parts. One of the two may be null and then counts as 0.
NuqStatus ownVecReImToCplx_32f(const float* re, const float* im, NuqComplex32f* dst, int64_t count);
// The inverse, which needs both destinations.
NuqStatus ownVecCplxToReIm_32fc(const NuqComplex32f* src, float* re, float* im, int64_t count);

// Correctly rounded square roots, also in place. Returns a value other than 0 if any element is
// negative; its root is a NaN. Checks nothing, accepts any count, never traps, and leaves the
// caller's invalid and divide-by-zero flags alone.
int32_t ownSqrt_32f(const float* src, float* dst, int64_t count);

}  // namespace nuqi
