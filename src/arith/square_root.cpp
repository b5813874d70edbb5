// Square roots. Those of integers have a scale factor.
#include <nuqi/unary.h>

#include <algorithm>
#include <bit>

#include "arith/unary.h"
#include "core/byte_table.h"
#include "core/float_environment.h"
#include "core/float_lanes.h"

namespace nuqi {
namespace {

// Roots times 2 to the power of minus the scale factor, as floats that round to the same integers
// as the exact ones. Float roots are good enough while the scaled square has at most 20 bits.
struct RoundedRoot {
  float squaredScale;

  NUQI_INLINE __m256 operator()(__m256 a) const {
    return _mm256_sqrt_ps(a * _mm256_set1_ps(squaredScale));
  }
};

// Larger squares need a correction. The truncated float root leaves an exact remainder of the
// square, which tells whether the exact root is beyond the half.
struct CorrectedRoot {
  float squaredScale;

  NUQI_INLINE __m256 operator()(__m256 a) const {
    constexpr int towardZero = _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC;
    const __m256 square = a * _mm256_set1_ps(squaredScale);
    const __m256 truncated = _mm256_round_ps(_mm256_sqrt_ps(square), towardZero);
    const __m256 rest = _mm256_fnmadd_ps(truncated, truncated, square);
    const __m256 isBeyond = _mm256_cmp_ps(rest, truncated, _CMP_GT_OQ);
    return truncated + _mm256_and_ps(isBeyond, _mm256_set1_ps(1));
  }
};

struct Sqrt {
  template <typename T>
  static constexpr bool roundsSteps = true;

  template <Layout layout, typename T>
  static NuqStatus apply(Image<const T> src, Image<T> dst, const Region& region,
                         int32_t scaleFactor) {
    if constexpr (std::is_same_v<T, float>) {
      // Nothing traps, and the flags for invalid operations and divisions by zero are restored.
      constexpr uint32_t kept = mxcsr::allMasks | mxcsr::invalidFlag | mxcsr::divideByZeroFlag;
      const FloatScope scope({mxcsr::allMasks, mxcsr::allMasks, kept});
      const auto isNegative = [](auto a) NUQI_INLINE_LAMBDA {
        return toRegister(_mm256_cmp_ps(a.floats(), _mm256_setzero_ps(), _CMP_LT_OQ));
      };
      const auto root = [](auto, auto a) NUQI_INLINE_LAMBDA {
        return toRegister(_mm256_sqrt_ps(a.floats()));
      };
      return statusOf(mapAndDetect<layout>(dst, region, isNegative, root, src));
    } else {
      // Beyond these limits, every root but that of 0 saturates, or every root is less than a half.
      const int exponent = -2 * std::clamp(scaleFactor, -16, 9);
      const float squaredScale = std::bit_cast<float>((127 + exponent) << 23);
      const FloatScope scope(toNearest);
      return scaleFactor > -3 ? mapRoots<layout>(src, dst, region, RoundedRoot{squaredScale})
                              : mapRoots<layout>(src, dst, region, CorrectedRoot{squaredScale});
    }
  }

 private:
  static NuqStatus statusOf(bool anyNegative) { return anyNegative ? nuqWarnSqrtNegative : nuqOk; }

  template <Layout layout, typename T, typename Root>
  static NuqStatus mapRoots(Image<const T> src, Image<T> dst, const Region& region, Root root) {
    if constexpr (std::is_signed_v<T>) {
      const auto isNegative = [](auto a) NUQI_INLINE_LAMBDA {
        return Register<T>{isGreater(Register<T>::zero(), a)};
      };
      const auto kernel = [=](auto, auto a) NUQI_INLINE_LAMBDA {
        return computeAsFloats<T>(root, maximum(a, Register<T>::zero()));
      };
      return statusOf(mapAndDetect<layout>(dst, region, isNegative, kernel, src));
    } else {
      const auto kernel = [=](auto a) NUQI_INLINE_LAMBDA { return computeAsFloats<T>(root, a); };
      if constexpr (sizeof(T) == 1 && layout == Layout::C1) {
        mapBytes(dst, region.width, region.height, kernel, src);
      } else {
        mapPixels<layout>(dst, region, kernel, src);
      }
      return nuqOk;
    }
  }
};

}  // namespace
}  // namespace nuqi

#define ROOTS(layout)                            \
  NUQI_UNARY_SCALED(Sqrt, 8u, uint8_t, layout)   \
  NUQI_UNARY_SCALED(Sqrt, 16u, uint16_t, layout) \
  NUQI_UNARY_SCALED(Sqrt, 16s, int16_t, layout)  \
  NUQI_UNARY(Sqrt, 32f, float, layout)

ROOTS(C1)
ROOTS(C3)
ROOTS(AC4)
NUQI_UNARY_IN_PLACE(Sqrt, 32f, float, C4)
