// The packed form of a real image's spectrum, which holds every value once.
//
// Column 0 holds column 0 of the spectrum. If the width is even, the last column holds column
// width / 2 of the spectrum. Both begin with a real value at the top, followed by pairs of real and
// imaginary parts and, if the height is even, another real value. All other columns form pairs of
// real and imaginary parts along the rows. Values that are not stored are the conjugates of those
// on the opposite side of the zero frequency.
#include <nuqi/packed_spectrum.h>

#include <algorithm>

#include "core/buffer.h"
#include "core/check.h"
#include "core/register.h"
#include "frame/alias.h"
#include "transform/complex_values.h"
#include "transform/magnitude.h"

namespace nuqi {
namespace {

// ---- Products ----------------------------------------------------------------------------------

// Multiplies one complex value. The distance between its real and imaginary parts is the same in
// all images.
template <bool isConjugate>
NUQI_INLINE void multiplyPair(const float* a, const float* b, float* dst, int64_t distance) {
  const float ar = loadElement(a), ai = loadElement(a + distance), br = loadElement(b);
  const float bi = isConjugate ? -loadElement(b + distance) : loadElement(b + distance);
  storeElement(dst, fma(ar, br, -(ai * bi)));
  storeElement(dst + distance, fma(ar, bi, ai * br));
}

// Multiplies a register of complex values, whose real and imaginary parts lie in neighbouring lanes
// (one channel) or in the two halves of the register (four channels).
template <bool isConjugate, int channels>
NUQI_INLINE Register<float> multiplyPairs(const float* a, const float* b) {
  const __m256 left = Register<float>::load(a).floats();
  __m256 right = Register<float>::load(b).floats();
  if constexpr (channels == 1) {
    if (isConjugate) {
      right = _mm256_xor_ps(right, _mm256_castsi256_ps(_mm256_set1_epi64x(INT64_MIN)));
    }
    const __m256 cross = _mm256_movehdup_ps(left) * _mm256_permute_ps(right, 0xB1);
    return toRegister(_mm256_fmaddsub_ps(_mm256_moveldup_ps(left), right, cross));
  } else {
    const __m256 minusLow = _mm256_setr_ps(-0.0f, -0.0f, -0.0f, -0.0f, 0, 0, 0, 0);
    if (isConjugate) right = _mm256_xor_ps(right, _mm256_permute2f128_ps(minusLow, minusLow, 1));
    const __m256 cross =
        _mm256_permute2f128_ps(left, left, 0x11) * _mm256_permute2f128_ps(right, right, 0x01);
    return toRegister(
        fma(_mm256_permute2f128_ps(left, left, 0x00), right, _mm256_xor_ps(cross, minusLow)));
  }
}

// Multiplies one complex value in each of three channels: three real parts, then three imaginary
// ones.
template <bool isConjugate>
NUQI_INLINE void multiplyThree(const float* a, const float* b, float* dst) {
  // The fourth lane repeats the third, so that it raises no floating-point exceptions of its own.
  const auto real = [](const float* pair) NUQI_INLINE_LAMBDA {
    return _mm_permute_ps(_mm_loadu_ps(pair), 0xA4);
  };
  const auto imaginary = [](const float* pair) NUQI_INLINE_LAMBDA {
    return _mm_permute_ps(_mm_loadu_ps(pair + 2), 0xF9);
  };
  const __m128 ar = real(a), ai = imaginary(a), br = real(b);
  const __m128 bi = isConjugate ? _mm_xor_ps(imaginary(b), _mm_set1_ps(-0.0f)) : imaginary(b);
  const __m128 re = _mm_fmsub_ps(ar, br, ai * bi);
  const __m128 im = fma(ar, bi, ai * br);
  _mm_storeu_ps(dst, _mm_blend_ps(re, _mm_permute_ps(im, 0x00), 0x8));
  _mm_storeu_ps(dst + 2, _mm_blend_ps(_mm_permute_ps(im, 0x90), _mm_permute_ps(re, 0x02), 0x1));
}

template <bool isConjugate, Layout layout>
void multiplyRow(const float* a, const float* b, float* dst, int64_t pairs) {
  constexpr int64_t stride = elementsOf(layout);
  int64_t i = 0;
  if constexpr (layout == Layout::C1 || layout == Layout::C4) {
    constexpr int64_t pairsInRegister = 4 / stride;
    for (; i + pairsInRegister <= pairs; i += pairsInRegister) {
      const int64_t place = 2 * i * stride;
      multiplyPairs<isConjugate, stride>(a + place, b + place).store(dst + place);
    }
  }
  for (; i < pairs && layout == Layout::C3; ++i) {
    multiplyThree<isConjugate>(a + 6 * i, b + 6 * i, dst + 6 * i);
  }
  for (; i < pairs; ++i) {
    for (int64_t c = 0; c < processedChannels(layout); ++c) {
      const int64_t place = 2 * i * stride + c;
      multiplyPair<isConjugate>(a + place, b + place, dst + place, stride);
    }
  }
}

// Multiplies one channel of a column in which real and imaginary parts alternate.
template <bool isConjugate>
void multiplyColumn(Image<const float> a, Image<const float> b, Image<float> dst, int64_t height) {
  const auto multiplyReal = [&](int64_t y) {
    storeElement(dst.row(y), loadElement(a.row(y)) * loadElement(b.row(y)));
  };
  multiplyReal(0);
  for (int64_t y = 1; y + 1 < height; y += 2) {
    const float left[2] = {loadElement(a.row(y)), loadElement(a.row(y + 1))};
    const float right[2] = {loadElement(b.row(y)), loadElement(b.row(y + 1))};
    float product[2];
    multiplyPair<isConjugate>(left, right, product, 1);
    storeElement(dst.row(y), product[0]);
    storeElement(dst.row(y + 1), product[1]);
  }
  if (height % 2 == 0) multiplyReal(height - 1);
}

// Every value is read from both images before its product is written, so either may be the
// destination.
template <bool isConjugate, Layout layout>
NuqStatus multiply(Image<const float> a, Image<const float> b, Image<float> dst,
                   const Region& region) {
  if (NuqStatus status = firstError(notNull(a.pixels, b.pixels, dst.pixels),
                                    positiveSteps(a.step, b.step, dst.step), notEmpty(region))) {
    return status;
  }
  constexpr int64_t stride = elementsOf(layout);
  const auto multiplyColumns = [&](int64_t column) {
    for (int64_t i = column * stride; i < column * stride + processedChannels(layout); ++i) {
      multiplyColumn<isConjugate>({a.pixels + i, a.step}, {b.pixels + i, b.step},
                                  {dst.pixels + i, dst.step}, region.height);
    }
  };
  multiplyColumns(0);
  if (region.width % 2 == 0) multiplyColumns(region.width - 1);
  for (int64_t y = 0; y < region.height; ++y) {
    multiplyRow<isConjugate, layout>(
        a.row(y) + stride, b.row(y) + stride, dst.row(y) + stride, pairsOf(region.width));
  }
  return nuqOk;
}

// ---- Whole spectra -----------------------------------------------------------------------------

NuqComplex32f conjugateOf(NuqComplex32f value) {
  return {value.re, -value.im};
}

// Expands one row of the whole spectrum from the packed image.
template <int channels>
void unpackRow(Image<const float> packed, const Region& region, int64_t y, NuqComplex32f* row) {
  const int64_t width = region.width, height = region.height, pairs = pairsOf(width);
  const int64_t mirrored = y == 0 ? 0 : height - y;
  const auto at = [&](int64_t line, int64_t column, int c) {
    return loadElement(packed.row(line) + column * channels + c);
  };
  const auto alongColumn = [&](int64_t column, int c) -> NuqComplex32f {
    if (y == 0) return {at(0, column, c), 0};
    if (2 * y == height) return {at(height - 1, column, c), 0};
    const int64_t pair = std::min(y, mirrored);
    const NuqComplex32f value = {at(2 * pair - 1, column, c), at(2 * pair, column, c)};
    return y == pair ? value : conjugateOf(value);
  };
  for (int c = 0; c < channels; ++c) {
    const auto store = [&](int64_t column, NuqComplex32f value) {
      storeElement(row + column * channels + c, value);
    };
    store(0, alongColumn(0, c));
    if (width % 2 == 0) store(width / 2, alongColumn(width - 1, c));
    for (int64_t x = 1; x <= pairs; ++x) {
      store(x, {at(y, 2 * x - 1, c), at(y, 2 * x, c)});
      store(width - x, {at(mirrored, 2 * x - 1, c), -at(mirrored, 2 * x, c)});
    }
  }
}

template <int channels>
NuqStatus pack(Image<const NuqComplex32f> src, const Region& region, Image<float> dst) {
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), notEmpty(region), positiveSteps(src.step, dst.step))) {
    return status;
  }
  const int64_t height = region.height;
  for (int c = 0; c < channels; ++c) {
    const auto at = [&](int64_t y, int64_t x) {
      return loadElement(src.row(y) + x * channels + c);
    };
    const auto store = [&](int64_t y, int64_t x, float value) {
      storeElement(dst.row(y) + x * channels + c, value);
    };
    const auto packColumn = [&](int64_t from, int64_t to) {
      store(0, to, at(0, from).re);
      for (int64_t y = 1; y <= pairsOf(height); ++y) {
        store(2 * y - 1, to, at(y, from).re);
        store(2 * y, to, at(y, from).im);
      }
      if (height % 2 == 0) store(height - 1, to, at(height / 2, from).re);
    };
    packColumn(0, 0);
    if (region.width % 2 == 0) packColumn(region.width / 2, region.width - 1);
    for (int64_t y = 0; y < height; ++y) {
      for (int64_t x = 1; x <= pairsOf(region.width); ++x) {
        store(y, 2 * x - 1, at(y, x).re);
        store(y, 2 * x, at(y, x).im);
      }
    }
  }
  return nuqOk;
}

template <int channels, typename Run>
NuqStatus unpackAndRun(Image<const float> src, Image<float> dst, const Region& region, void* buffer,
                       Run run) {
  if (NuqStatus status = firstError(notNull(src.pixels, dst.pixels, buffer), notEmpty(region),
                                    positiveSteps(src.step, dst.step))) {
    return status;
  }
  auto* const row = alignedUp<NuqComplex32f>(buffer, 64);
  for (int64_t y = 0; y < region.height; ++y) {
    unpackRow<channels>(src, region, y, row);
    run(row, dst.row(y), region.width * channels);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define PRODUCT(name, isConjugate, layout)                                                     \
  NuqStatus nuqi##name##_32f_##layout##R(                                                      \
      const float* src1, int32_t src1Step, const float* src2, int32_t src2Step, float* dst,    \
      int32_t dstStep, NuqSize roiSize) {                                                      \
    return multiply<isConjugate, Layout::layout>(                                              \
        {src1, src1Step}, {src2, src2Step}, {dst, dstStep}, roiSize);                          \
  }                                                                                            \
  NuqStatus nuqi##name##_32f_##layout##IR(                                                     \
      const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, NuqSize roiSize) { \
    return multiply<isConjugate, Layout::layout>(                                              \
        {src, srcStep}, {srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize);                  \
  }
#define PRODUCTS(name, isConjugate) \
  PRODUCT(name, isConjugate, C1)    \
  PRODUCT(name, isConjugate, C3)    \
  PRODUCT(name, isConjugate, C4)    \
  PRODUCT(name, isConjugate, AC4)
#define WHOLE_FORMS(channels)                                                                      \
  NuqStatus nuqiCplxExtendToPack_32fc32f_C##channels##R(                                           \
      const NuqComplex32f* src, int32_t srcStep, NuqSize srcSize, float* dst, int32_t dstStep) {   \
    return pack<channels>({src, srcStep}, srcSize, {dst, dstStep});                                \
  }                                                                                                \
  NuqStatus nuqiMagnitudePack_32f_C##channels##R(const float* src, int32_t srcStep, float* dst,    \
                                                 int32_t dstStep, NuqSize roiSize, void* buffer) { \
    return unpackAndRun<channels>(                                                                 \
        {src, srcStep}, {dst, dstStep}, roiSize, buffer, ownMagnitude_32fc);                       \
  }                                                                                                \
  NuqStatus nuqiPhasePack_32f_C##channels##R(const float* src, int32_t srcStep, float* dst,        \
                                             int32_t dstStep, NuqSize roiSize, void* buffer) {     \
    return unpackAndRun<channels>({src, srcStep}, {dst, dstStep}, roiSize, buffer, ownPhase_32fc); \
  }

PRODUCTS(MulPack, false)
PRODUCTS(MulPackConj, true)
WHOLE_FORMS(1)
WHOLE_FORMS(3)

NuqStatus nuqiPackToCplxExtend_32f32fc_C1R(const float* src, NuqSize srcSize, int32_t srcStep,
                                           NuqComplex32f* dst, int32_t dstStep) {
  if (NuqStatus status =
          firstError(notNull(src, dst), notEmpty(srcSize), positiveSteps(srcStep, dstStep))) {
    return status;
  }
  for (int64_t y = 0; y < srcSize.height; ++y) {
    unpackRow<1>({src, srcStep}, srcSize, y, Image<NuqComplex32f>{dst, dstStep}.row(y));
  }
  return nuqOk;
}

// The buffer holds one row of the whole spectrum, at a 64-byte boundary. The height is not checked.
NuqStatus nuqiMagnitudePackGetBufferSize_32f(int32_t numChannels, NuqSize roiSize,
                                             int32_t* bufferSize) {
  if (bufferSize == nullptr) return nuqErrNullPointer;
  if (roiSize.width < 1) return nuqErrSize;
  if (numChannels != 1 && numChannels != 3) return nuqErrChannelCount;
  const ByteCount bytes = ByteCount(roiSize.width) * (8 * numChannels) + 64;
  return reportSize(bytes, bufferSize) == nuqOk ? nuqOk : nuqErrSize;
}
NUQI_ALIAS(nuqiPhasePackGetBufferSize_32f, nuqiMagnitudePackGetBufferSize_32f);
