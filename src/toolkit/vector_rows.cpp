/*
 * Arithmetic on contiguous rows of floats, complex values and 16-bit integers. Most routines
 * validate their pointers and count, then pass a register kernel to mapRow, which runs it over an
 * image one row high. Complex rows go through the same path as 2 * count plain numbers, with real
 * parts in the even lanes and imaginary parts in the odd ones. ownMemConj_16sc and ownSqrt_32f do
 * no checks of their own.
 */
#include "toolkit/vector_rows.h"

#include <cmath>

#include "core/convert_loop.h"
#include "core/float_environment.h"
#include "toolkit/pair_rows.h"

namespace nuqi {
namespace {

// An empty row is an error here, so callers that split a row must not pass on a piece of length 0.
NuqStatus check(int64_t count, auto... pointers) {
  return firstError(notNull(pointers...), atLeastOne(count));
}

// The steps can be 0 because there is no second row to reach.
template <typename Kernel, typename T, typename... Sources>
void mapRow(T* dst, int64_t count, Kernel kernel, const Sources*... sources) {
  mapElements(Image<T>{dst, 0}, count, 1, kernel, Image<const Sources>{sources, 0}...);
}

// One product: re = fl(a.re * b.re - fl(a.im * b.im)), im = fl(a.re * b.im + fl(a.im * b.re)).
NuqComplex32f multiply(NuqComplex32f a, NuqComplex32f b) {
  const __m128 real = _mm_fmsub_ss(_mm_set_ss(a.re), _mm_set_ss(b.re), _mm_set_ss(a.im * b.im));
  const __m128 imaginary =
      _mm_fmadd_ss(_mm_set_ss(a.re), _mm_set_ss(b.im), _mm_set_ss(a.im * b.re));
  return {_mm_cvtss_f32(real), _mm_cvtss_f32(imaginary)};
}

// Four products: re = fl(b.re * a.re - fl(b.im * a.im)), im = fl(b.re * a.im + fl(b.im * a.re)).
NUQI_INLINE __m256 multiplyFour(__m256 a, __m256 b) {
  // For a = 1 + 2i and b = 3 + 4i, the rounded products are (4 * 2, 4 * 1) = (8, 4). The last step
  // subtracts them in even lanes and adds them in odd ones: (3 * 1 - 8, 3 * 2 + 4) = (-5, 10).
  const __m256 swapped = _mm256_permute_ps(a, 0xB1);
  const __m256 rounded = _mm256_movehdup_ps(b) * swapped;
  return _mm256_fmaddsub_ps(_mm256_moveldup_ps(b), a, rounded);
}

}  // namespace

NuqStatus ownVecSub_32f(const float* src1, const float* src2, float* dst, int64_t count) {
  if (NuqStatus status = check(count, src1, src2, dst)) return status;
  // The first source is the one subtracted: 5 in src1 and 8 in src2 give 3.
  mapRow(
      dst, count, [](auto a, auto b) NUQI_INLINE_LAMBDA { return b - a; }, src1, src2);
  return nuqOk;
}

NuqStatus ownVecSubC_32f(const float* src, float value, float* dst, int64_t count) {
  // This also catches -0, and copying preserves elements of -0, which subtracting -0 would turn
  // into +0.
  if (value == 0) return ownVecCopy(src, dst, count);
  if (NuqStatus status = check(count, src, dst)) return status;
  const auto constant = Register<float>::repeat(value);
  mapRow(
      dst, count, [=](auto a) NUQI_INLINE_LAMBDA { return a - constant; }, src);
  return nuqOk;
}

NuqStatus ownVecMulC_32f(const float* src, float value, float* dst, int64_t count) {
  if (NuqStatus status = check(count, src, dst)) return status;
  // Stores zeros even where the product would be a NaN, as for infinite elements, or -0, as for
  // negative ones.
  if (value == 0) return ownVecZero(dst, count);
  if (value == 1) return src == dst ? nuqOk : ownVecCopy(src, dst, count);
  const __m256 factor = _mm256_set1_ps(value);
  const auto kernel = [=](auto a) NUQI_INLINE_LAMBDA { return toRegister(factor * a.floats()); };
  mapRow(dst, count, kernel, src);
  return nuqOk;
}

NuqStatus ownVecMulC_32f_I(float value, float* srcDst, int64_t count) {
  return ownVecMulC_32f(srcDst, value, srcDst, count);
}

NuqStatus ownVecMul_32fc(const NuqComplex32f* src1, const NuqComplex32f* src2, NuqComplex32f* dst,
                         int64_t count) {
  if (NuqStatus status = check(count, src1, src2, dst)) return status;
  const auto kernel = [](auto a, auto b) NUQI_INLINE_LAMBDA {
    return toRegister(multiplyFour(a.floats(), b.floats()));
  };
  mapRow(&dst->re, 2 * count, kernel, &src1->re, &src2->re);
  return nuqOk;
}

NuqStatus ownVecMul_32fc_I(const NuqComplex32f* src, NuqComplex32f* srcDst, int64_t count) {
  if (NuqStatus status = check(count, src, srcDst)) return status;
  const auto address = reinterpret_cast<uintptr_t>(srcDst);
  // The number of elements before the next multiple of 32 bytes. An address 8 past such a multiple
  // gives 24 / 8 = 3; with a count of 20, a block part of 16 and a tail of 1 follow.
  int64_t head = static_cast<int64_t>(-address & 31) / 8;
  int64_t blocks = 0;  // the number of elements in whole blocks of eight
  // Everything goes one by one if no whole block fits behind the head, or if the address is not a
  // multiple of 8 and so whole elements can't reach the boundary.
  if (count < 8 || address % 8 != 0 || count < head + 8) {
    head = count;
  } else {
    blocks = (count - head) / 8 * 8;
  }
  // multiply and multiplyFour round different products of the imaginary part first, so its last
  // bit can depend on whether an element falls into the blocks. Swapping the arguments here would
  // change results.
  const auto single = [&](int64_t i) {
    storeElement(srcDst + i, multiply(loadElement(src + i), loadElement(srcDst + i)));
  };
  for (int64_t i = 0; i < head; ++i) single(i);
  // The guard is needed because ownVecMul_32fc rejects a count of 0. Its status can be ignored, as
  // the pointers were checked above.
  if (blocks > 0) ownVecMul_32fc(src + head, srcDst + head, srcDst + head, blocks);
  for (int64_t i = head + blocks; i < count; ++i) single(i);
  return nuqOk;
}

NuqStatus ownVecConj_32fc(const NuqComplex32f* src, NuqComplex32f* dst, int64_t count) {
  if (NuqStatus status = check(count, src, dst)) return status;
  // Sets only the top bit of each 64-bit pair, which is the sign of the imaginary part. No
  // arithmetic takes place, so zeros and NaNs have their signs flipped too.
  const Register<float> signs{_mm256_set1_epi64x(INT64_MIN)};
  mapRow(
      &dst->re, 2 * count, [=](auto a) NUQI_INLINE_LAMBDA { return a ^ signs; }, &src->re);
  return nuqOk;
}

void ownMemConj_16sc(const int16_t* src, int16_t* dst, int64_t count) {
  // -x is (x xor -1) + 1, and the saturating sum keeps -32768 from wrapping.
  const auto inverted = Register<int16_t>{_mm256_set1_epi32(static_cast<int32_t>(0xFFFF0000))};
  // The even lanes hold 0 in both constants, which leaves real parts unchanged. An imaginary 5
  // becomes -6, then -5, and -32768 becomes 32767 and stays there.
  const auto one = Register<int16_t>{_mm256_set1_epi32(0x10000)};
  const auto kernel = [=](auto a) NUQI_INLINE_LAMBDA { return addSaturated(a ^ inverted, one); };
  mapRow(dst, 2 * count, kernel, src);
}

NuqStatus ownVecFlip_32f(const float* src, float* dst, int64_t count) {
  return ownVecFlip(src, dst, count);
}

NuqStatus ownVecFlip_32f_I(float* srcDst, int64_t count) {
  return ownVecFlip_I(srcDst, count);
}

NuqStatus ownVecMagnitude_16s_Sfs(const int16_t* x, const int16_t* y, int16_t* dst, int64_t count,
                                  int32_t scaleFactor) {
  if (NuqStatus status = check(count, x, y, dst)) return status;
  // Beyond this range nothing changes: all results but 0 are saturated, or all are 0.
  const __m256d scale = _mm256_set1_pd(std::ldexp(1.0, -std::clamp(scaleFactor, -15, 17)));
  // The sum of squares is at most 2^31 and thus exact in a double. Ties round to even: 3 and 4
  // with a scale factor of 1 give 2.5, stored as 2. The upper limit is 17 because at 16 the
  // largest magnitude, about 46341, still rounds to 1.
  const auto kernel = [=](Register<double> a, Register<double> b) NUQI_INLINE_LAMBDA {
    const __m256d sum = a.doubles() * a.doubles() + b.doubles() * b.doubles();
    return toRegister(_mm256_round_pd(_mm256_sqrt_pd(sum) * scale, _MM_FROUND_TO_NEAREST_INT));
  };
  convertRow(dst, count, kernel, x, y);
  return nuqOk;
}

NuqStatus ownVecReImToCplx_32f(const float* re, const float* im, NuqComplex32f* dst,
                               int64_t count) {
  if (NuqStatus status = check(count, dst)) return status;
  // One missing part is allowed and is filled with zeros below, but not both.
  if (re == nullptr && im == nullptr) return nuqErrNullPointer;
  auto* const pairs = reinterpret_cast<float*>(dst);
  if (im == nullptr) {
    ownVecJoinZero<0>(re, pairs, count);
  } else if (re == nullptr) {
    ownVecJoinZero<1>(im, pairs, count);
  } else {
    ownVecJoin(re, im, pairs, count);
  }
  return nuqOk;
}

NuqStatus ownVecCplxToReIm_32fc(const NuqComplex32f* src, float* re, float* im, int64_t count) {
  if (NuqStatus status = check(count, src, re, im)) return status;
  const auto* const pairs = reinterpret_cast<const float*>(src);
  ownVecPick<0>(pairs, re, count);
  ownVecPick<1>(pairs, im, count);
  return nuqOk;
}

int32_t ownSqrt_32f(const float* src, float* dst, int64_t count) {
  const FloatScope scope(maskAllExceptions);
  __m256 negative = _mm256_setzero_ps();
  // Captures by reference, so that the comparison results of all registers collect in one mask.
  // Neither -0 nor a NaN counts as negative.
  const auto kernel = [&](auto a) NUQI_INLINE_LAMBDA {
    const __m256 isNegative = _mm256_cmp_ps(a.floats(), _mm256_setzero_ps(), _CMP_LT_OQ);
    negative = _mm256_or_ps(negative, isNegative);
    return toRegister(_mm256_sqrt_ps(a.floats()));
  };
  mapRow(dst, count, kernel, src);
  // Not 0 if a negative element was seen. The bits name register lanes, merged over the whole row,
  // so they don't give the element's index.
  return _mm256_movemask_ps(negative);
}

}  // namespace nuqi
