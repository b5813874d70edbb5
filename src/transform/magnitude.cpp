#include "transform/magnitude.h"

#include <nuqi/magnitude.h>

#include <algorithm>
#include <cmath>

#include "core/check.h"
#include "core/complex_rows.h"
#include "core/float_environment.h"
#include "core/vector_math/vector_math.h"
#include "transform/complex_values.h"

namespace nuqi {
namespace {

// Phases and polar values are computed in pieces of this many elements, on the stack.
constexpr int64_t piece = 128;

// In whole blocks of 16 elements, both squares are rounded, and then their sum. In the rest of a
// row, only one square is rounded before the sum, and sums below the smallest normal number count
// as 0.
[[gnu::noinline]] void magnitudes(const NuqComplex32f* src, float* dst, int64_t count) {
  const int64_t inBlocks = count / 16 * 16;
  for (int64_t i = 0; i < inBlocks; i += 8) {
    const auto [re, im] = loadParts(src + i);
    const __m256 sum = re * re + im * im;
    toRegister(_mm256_sqrt_ps(sum)).store(dst + i);
  }
  const auto first = [](int64_t floats) NUQI_INLINE_LAMBDA {
    return _mm256_cmpgt_epi32(
        _mm256_set1_epi32(static_cast<int>(floats)), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
  };
  for (int64_t i = inBlocks; i < count; i += 8) {
    const auto* const floats = reinterpret_cast<const float*>(src + i);
    const int64_t rest = count - i;
    const auto [re, im] = partsOf(_mm256_maskload_ps(floats, first(2 * rest)),
                                  _mm256_maskload_ps(floats + 8, first(2 * rest - 8)));
    const __m256 sum = fma(re, re, im * im);
    const __m256 isTiny = _mm256_cmp_ps(sum, _mm256_set1_ps(0x1p-126f), _CMP_LT_OQ);
    _mm256_maskstore_ps(dst + i, first(rest), _mm256_sqrt_ps(_mm256_andnot_ps(isTiny, sum)));
  }
}

void polarToComplex(const float* magnitude, const float* phase, NuqComplex32f* dst, int64_t count) {
  alignas(32) float sines[piece], cosines[piece];
  for (int64_t i = 0; i < count; i += piece) {
    const int64_t size = std::min(piece, count - i);
    ownVmSinCosEntry_32f(phase + i, sines, cosines, static_cast<int32_t>(size));
    for (int64_t j = 0; j < size; ++j) {
      const float length = loadElement(magnitude + i + j);
      sines[j] *= length;
      cosines[j] *= length;
    }
    ownVecJoin(cosines, sines, reinterpret_cast<float*>(dst + i), size);
  }
}

template <int channels, typename Source, typename Run>
NuqStatus forRows(Image<const Source> src, Image<float> dst, const Region& region, Run run) {
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), notEmpty(region), positiveSteps(src.step, dst.step))) {
    return status;
  }
  for (int64_t y = 0; y < region.height; ++y) run(src.row(y), dst.row(y), region.width * channels);
  return nuqOk;
}

template <int channels>
NuqStatus polarToCart(Image<const float> magnitude, const float* phase, const Region& region,
                      Image<NuqComplex32f> dst) {
  if (NuqStatus status = firstError(notNull(magnitude.pixels, phase, dst.pixels), notEmpty(region),
                                    positiveSteps(magnitude.step, dst.step))) {
    return status;
  }
  for (int64_t y = 0; y < region.height; ++y) {
    polarToComplex(magnitude.row(y), Image<const float>{phase, magnitude.step}.row(y), dst.row(y),
                   region.width * channels);
  }
  return nuqOk;
}

}  // namespace

void ownMagnitude_32fc(const NuqComplex32f* src, float* dst, int64_t count) {
  const FloatScope scope(maskAllExceptions);
  magnitudes(src, dst, count);
}

void ownPhase_32fc(const NuqComplex32f* src, float* dst, int64_t count) {
  alignas(32) float re[piece], im[piece];
  for (int64_t i = 0; i < count; i += piece) {
    const int64_t size = std::min(piece, count - i);
    ownVecPick<0>(reinterpret_cast<const float*>(src + i), re, size);
    ownVecPick<1>(reinterpret_cast<const float*>(src + i), im, size);
    ownVmAtan2Entry_32f(im, re, dst + i, static_cast<int32_t>(size));
  }
}

}  // namespace nuqi

using namespace nuqi;

#define FORMS(channels)                                                                           \
  NuqStatus nuqiMagnitude_32fc32f_C##channels##R(                                                 \
      const NuqComplex32f* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize) {  \
    const FloatScope scope(maskAllExceptions);                                                    \
    return forRows<channels, NuqComplex32f>({src, srcStep}, {dst, dstStep}, roiSize, magnitudes); \
  }                                                                                               \
  NuqStatus nuqiPhase_32fc32f_C##channels##R(                                                     \
      const NuqComplex32f* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize roiSize) {  \
    return forRows<channels, NuqComplex32f>(                                                      \
        {src, srcStep}, {dst, dstStep}, roiSize, ownPhase_32fc);                                  \
  }                                                                                               \
  NuqStatus nuqiPolarToCart_32fc_C##channels##R(                                                  \
      const float* srcMagnitude, const float* srcPhase, int32_t srcStep, NuqSize roiSize,         \
      NuqComplex32f* dst, int32_t dstStep) {                                                      \
    return polarToCart<channels>({srcMagnitude, srcStep}, srcPhase, roiSize, {dst, dstStep});     \
  }

FORMS(1)
FORMS(3)
