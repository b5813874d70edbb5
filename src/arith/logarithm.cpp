// Natural logarithms. Those of integers have a scale factor.
#include <nuqi/unary.h>

#include <algorithm>
#include <bit>
#include <limits>

#include "arith/unary.h"
#include "core/byte_table.h"
#include "core/float_environment.h"
#include "core/float_lanes.h"
#include "core/vector_math/vector_math.h"

namespace nuqi {
namespace {

// The natural logarithm of positive integers, times a power of two, in single precision.
class ScaledLn {
 public:
  explicit ScaledLn(float scale) : scale_(scale) {}

  NUQI_INLINE __m256 operator()(__m256 a) const {
    // a = m * 2^e with m close to 1, and ln(m) is an odd series in (m - 1) / (m + 1).
    const __m256i bits = _mm256_castps_si256(a);
    const __m256i one = _mm256_castps_si256(_mm256_set1_ps(1));
    const __m256 significand = _mm256_castsi256_ps(
        _mm256_or_si256(_mm256_and_si256(bits, _mm256_set1_epi32(0x7FFFFF)), one));
    const __m256 isLarge = _mm256_cmp_ps(significand, _mm256_set1_ps(1.41421342f), _CMP_GE_OQ);
    const __m256 m = _mm256_blendv_ps(significand, significand * _mm256_set1_ps(0.5f), isLarge);
    const __m256i exponent =
        _mm256_sub_epi32(_mm256_sub_epi32(_mm256_srli_epi32(bits, 23), _mm256_set1_epi32(127)),
                         _mm256_castps_si256(isLarge));

    const __m256 u = (m - _mm256_set1_ps(1)) / (m + _mm256_set1_ps(1));
    const __m256 v = u * u;
    __m256 series = _mm256_set1_ps(0.237624556f);
    for (float coefficient : {0.285253823f, 0.400005966f, 0.666666627f, 2.0f}) {
      series = series * v + _mm256_set1_ps(coefficient);
    }
    return _mm256_cvtepi32_ps(exponent) * _mm256_set1_ps(0.693147182f * scale_) +
           u * _mm256_set1_ps(scale_) * series;
  }

 private:
  float scale_;
};

// The warning for the first element without a logarithm, row by row. In place, the search has to
// come before the image is overwritten.
template <typename T>
NuqStatus firstWarning(Image<const T> src, const Region& region) {
  const auto statusOf = [](T a) {
    return a > 0 ? nuqOk : a == 0 ? nuqWarnLnZero : nuqWarnLnNegative;
  };
  constexpr int count = Register<T>::count;
  for (int64_t y = 0; y < region.height; ++y) {
    const T* const row = src.row(y);
    int64_t x = 0;
    for (; x + count <= region.width; x += count) {
      const auto a = Register<T>::load(row + x);
      const auto clamped = std::is_signed_v<T> ? maximum(a, Register<T>::zero()) : a;
      const __m256i isOutside = areEqual(clamped, Register<T>::zero()).bits;
      if (const uint32_t mask = _mm256_movemask_epi8(isOutside)) {
        return statusOf(loadElement(row + x + std::countr_zero(mask) / sizeof(T)));
      }
    }
    for (; x < region.width; ++x) {
      if (NuqStatus status = statusOf(loadElement(row + x))) return status;
    }
  }
  return nuqOk;
}

struct Ln {
  template <typename T>
  static constexpr bool roundsSteps = false;

  template <Layout>
  static NuqStatus apply(Image<const float> src, Image<float> dst, const Region& region, int32_t) {
    const int32_t status = unary::firstRowStatus(src, dst, region, ownVmLnEntry_32f);
    return status == nuqOk ? nuqOk : status == nuqVmSingularity ? nuqWarnLnZero : nuqWarnLnNegative;
  }

  template <Layout, typename T>
  static NuqStatus apply(Image<const T> src, Image<T> dst, const Region& region,
                         int32_t scaleFactor) {
    const NuqStatus status = firstWarning(src, region);
    // Beyond these limits, every logarithm but that of 1 saturates, or all are less than a half.
    const int exponent = -std::clamp(scaleFactor, -17, 8);
    const ScaledLn ln(std::bit_cast<float>((127 + exponent) << 23));
    const auto kernel = [=](Register<T> a) NUQI_INLINE_LAMBDA {
      const Register<T> result = computeAsFloats<T>(ln, a);
      if constexpr (std::is_unsigned_v<T>) return result;
      const auto lowest = Register<T>::repeat(std::numeric_limits<T>::min());
      return select(lowest, result, _mm256_cmpgt_epi16(a.bits, _mm256_setzero_si256()));
    };
    // With these scale factors, 16-bit results take many different values. They are rounded in the
    // caller's rounding mode, all others to nearest.
    constexpr int first = std::is_signed_v<T> ? -13 : -14, last = std::is_signed_v<T> ? -1 : -2;
    const bool isCallersMode = sizeof(T) == 2 && scaleFactor >= first && scaleFactor <= last;
    const FloatScope scope(isCallersMode ? FloatSetting{} : toNearest);
    if constexpr (sizeof(T) == 1) {
      mapBytes(dst, region.width, region.height, kernel, src);
    } else {
      mapElements(dst, region.width, region.height, kernel, src);
    }
    return status;
  }
};

}  // namespace
}  // namespace nuqi

#define LOGARITHMS(layout)                     \
  NUQI_UNARY_SCALED(Ln, 8u, uint8_t, layout)   \
  NUQI_UNARY_SCALED(Ln, 16u, uint16_t, layout) \
  NUQI_UNARY_SCALED(Ln, 16s, int16_t, layout)  \
  NUQI_UNARY(Ln, 32f, float, layout)

LOGARITHMS(C1)
LOGARITHMS(C3)
