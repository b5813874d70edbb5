// Multiplication of an image by constants in double precision, with a choice of precision and
// rounding mode.
#include <nuqi/multiply.h>

#include <algorithm>
#include <limits>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/float_environment.h"

namespace nuqi {
namespace {

template <typename T>
constexpr double highest = std::numeric_limits<T>::max();

// The product in single precision, rounded in the processor's current mode.
template <typename T>
struct SinglePrecision {
  NUQI_INLINE auto operator()(Register<float> pixel, Register<float> constant) const {
    const __m256 product = pixel.floats() * constant.floats();
    if constexpr (std::is_same_v<T, float>) {
      return toRegister(product);
    } else {
      const __m256 limit = _mm256_set1_ps(static_cast<float>(highest<T>));
      return Register<int32_t>{_mm256_cvtps_epi32(_mm256_min_ps(product, limit))};
    }
  }
};

// The same in double precision.
template <typename T>
struct DoublePrecision {
  NUQI_INLINE Register<double> operator()(Register<double> pixel, Register<double> constant) const {
    const __m256d product = pixel.doubles() * constant.doubles();
    if constexpr (std::is_same_v<T, float>) return toRegister(product);
    const __m256d limited = _mm256_min_pd(product, _mm256_set1_pd(highest<T>));
    return toRegister(_mm256_round_pd(limited, _MM_FROUND_CUR_DIRECTION));
  }
};

// The product in double precision, rounded to single precision first, then to integers with halves
// away from zero.
template <typename T>
struct HalfAwayFromZero {
  NUQI_INLINE Register<double> operator()(Register<double> pixel, Register<double> constant) const {
    const __m256d product = pixel.doubles() * constant.doubles();
    if constexpr (std::is_same_v<T, float>) return toRegister(product);
    const __m256d single = _mm256_cvtps_pd(_mm256_cvtpd_ps(product));
    const __m256d limited = _mm256_min_pd(single, _mm256_set1_pd(highest<T>));
    // The loop truncates what the kernel returns, so a half is added here.
    const __m256d sign = _mm256_and_pd(limited, _mm256_set1_pd(-0.0));
    return toRegister(limited + _mm256_or_pd(sign, _mm256_set1_pd(0.5)));
  }
};

// Clamps a constant for integers to limits at which every pixel but 0 already saturates, so that no
// product is a NaN or too low for 32 bits. A NaN becomes 0, and so do all results.
template <typename T>
double bounded(double value) {
  if constexpr (std::is_same_v<T, float>) return value;
  if (ownIsNan_64f(value)) return 0;
  return std::clamp(value, std::is_signed_v<T> ? -highest<T> - 1 : 0, highest<T> + 1);
}

// Not inlined, so that the constants are rounded and multiplied in the rounding mode that the
// caller has set.
template <typename T, typename Kernel>
[[gnu::noinline]] void multiplyRows(Image<const T> src, const double* value, int channels,
                                    Image<T> dst, const Region& region, Kernel kernel) {
  using W = typename lanes::KernelLanes<Kernel>::Type;
  // Rows are processed in pieces of whole pixels and registers, which share one row of constants.
  constexpr int64_t pieceElements = 480;
  W constants[pieceElements];
  const int64_t elements = region.width * channels;
  for (int64_t i = 0, channel = 0; i < std::min(elements, pieceElements); ++i) {
    constants[i] = static_cast<W>(bounded<T>(loadElement(value + channel)));
    if (++channel == channels) channel = 0;
  }
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = 0; x < elements; x += pieceElements) {
      convertRow(dst.row(y) + x, std::min(elements - x, pieceElements), kernel, src.row(y) + x,
                 static_cast<const W*>(constants));
    }
  }
}

// All rounding modes and hints are valid. Unknown modes leave the processor's current one in force.
template <typename T>
NuqStatus multiply(Image<const T> src, const double* value, int channels, Image<T> dst,
                   const Region& region, NuqHint hint, NuqRoundMode roundMode) {
  const NuqStatus status = firstError(notNull(src.pixels, dst.pixels, value), notEmpty(region));
  if (status != nuqOk) return status;
  const auto run = [&](auto kernel) {
    multiplyRows(src, value, channels, dst, region, kernel);
    return nuqOk;
  };
  if (roundMode == nuqRoundHalfAwayFromZero) return run(HalfAwayFromZero<T>());
  const FloatScope scope(roundMode == nuqRoundZero          ? towardZero
                         : roundMode == nuqRoundNearestEven ? toNearest
                                                            : FloatSetting{0, 0, 0});
  return hint == nuqHintAccurate ? run(DoublePrecision<T>()) : run(SinglePrecision<T>());
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define FORMS(code, T, channels)                                                                   \
  NuqStatus nuqiMulC64f_##code##_C##channels##R(                                                   \
      const T* src, int32_t srcStep, const double* value, T* dst, int32_t dstStep,                 \
      NuqSize roiSize, NuqHint hint, NuqRoundMode roundMode) {                                     \
    return multiply<T>({src, srcStep}, value, channels, {dst, dstStep}, roiSize, hint, roundMode); \
  }                                                                                                \
  NuqStatus nuqiMulC64f_##code##_C##channels##IR(                                                  \
      T* srcDst, int32_t srcDstStep, const double* value, NuqSize roiSize, NuqHint hint,           \
      NuqRoundMode roundMode) {                                                                    \
    return multiply<T>(                                                                            \
        {srcDst, srcDstStep}, value, channels, {srcDst, srcDstStep}, roiSize, hint, roundMode);    \
  }

#define TYPE(code, T) \
  FORMS(code, T, 1)   \
  FORMS(code, T, 3)   \
  FORMS(code, T, 4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
TYPE(32f, float)
