// Exponentials. Those of integers have a scale factor.
#include <nuqi/unary.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "arith/unary.h"
#include "core/float_environment.h"
#include "core/scalar_math.h"
#include "core/vector_math/vector_math.h"

namespace nuqi {
namespace {

// e^x times 2 to the power of minus the scale factor, with halves rounded up. The last x whose
// result is 0 and the first one whose result saturates are at most 14 apart, so a table of 16
// results holds the whole function.
template <typename T>
class ScaledExp {
 public:
  // Not inlined, so that its arithmetic stays inside the caller's FloatScope.
  [[gnu::noinline]] explicit ScaledExp(int32_t scaleFactor) {
    // Infinity beyond the range of doubles, so that everything saturates, even 0 times infinity.
    // ldexp can't be used there: some libraries compute it with x87 instructions, whose rounding
    // mode a FloatScope doesn't set, so it could return the largest finite double.
    const double scale = scaleFactor < -1023 ? std::numeric_limits<double>::infinity()
                                             : std::ldexp(1, -std::min(scaleFactor, 3000));
    constexpr double ln2 = 0.693147180559945;
    // From x = 710 on, e^x is infinity as well.
    const int first =
        static_cast<int>(std::clamp(std::floor((scaleFactor - 1.0) * ln2) - 1, -32767.0, 708.0));
    first_ = static_cast<T>(std::clamp(first, 0, highest));
    offset_ = static_cast<T>(std::clamp(-first, 0, highest));

    double power = ownScalarExp_64f(first);
    for (uint8_t i = 0; i < 16; ++i, power *= 0x1.5bf0a8b145769p+1) {
      const double result = power * scale;
      const int value = result <= highest ? static_cast<int>(result + 0.5) : highest;
      low_[i] = low_[i + 16] = static_cast<uint8_t>(value);
      high_[i] = high_[i + 16] = static_cast<uint8_t>(value >> 8);
    }
  }

  NUQI_INLINE Register<T> operator()(Register<T> a) const {
    auto step = subtractSaturated(
        addSaturated(a, Register<T>::repeat(offset_)), Register<T>::repeat(first_));
    step = minimum(step, Register<T>::repeat(15));
    if constexpr (std::is_signed_v<T>) step = maximum(step, Register<T>::zero());
    const __m256i low = _mm256_load_si256(reinterpret_cast<const __m256i*>(low_));
    if constexpr (sizeof(T) == 1) return {_mm256_shuffle_epi8(low, step.bits)};
    const __m256i high = _mm256_load_si256(reinterpret_cast<const __m256i*>(high_));
    // The upper byte of an index is 0, for which the shuffle would return the table's first entry.
    // With its top bit set, the shuffle returns 0.
    const __m256i lowBytes = _mm256_shuffle_epi8(
        low, _mm256_or_si256(step.bits, _mm256_set1_epi16(static_cast<int16_t>(0x8000))));
    const __m256i highBytes = _mm256_shuffle_epi8(
        high, _mm256_or_si256(_mm256_slli_epi16(step.bits, 8), _mm256_set1_epi16(0x80)));
    return {_mm256_or_si256(lowBytes, highBytes)};
  }

 private:
  static constexpr int highest = std::numeric_limits<T>::max();

  // The index into the table is x + offset_ - first_. One of the two is always 0.
  T first_, offset_;
  alignas(32) uint8_t low_[32], high_[32];
};

struct Exp {
  template <typename T>
  static constexpr bool roundsSteps = false;

  template <Layout, typename T>
  static NuqStatus apply(Image<const T> src, Image<T> dst, const Region& region,
                         int32_t scaleFactor) {
    if constexpr (std::is_same_v<T, float>) {
      return unary::firstRowStatus(src, dst, region, ownVmExpEntry_32f);
    } else {
      const auto exp = [=] {
        // Integer results must not depend on the caller's floating-point modes. Exceptions neither
        // trap nor leave a flag.
        constexpr uint32_t wholeRegister = 0xFFFF;
        const FloatScope scope({mxcsr::allMasks, wholeRegister, wholeRegister});
        return ScaledExp<T>(scaleFactor);
      }();
      mapElements(
          dst, region.width, region.height, [=](auto a) NUQI_INLINE_LAMBDA { return exp(a); }, src);
      return nuqOk;
    }
  }
};

}  // namespace
}  // namespace nuqi

#define EXPONENTIALS(layout)                    \
  NUQI_UNARY_SCALED(Exp, 8u, uint8_t, layout)   \
  NUQI_UNARY_SCALED(Exp, 16u, uint16_t, layout) \
  NUQI_UNARY_SCALED(Exp, 16s, int16_t, layout)  \
  NUQI_UNARY(Exp, 32f, float, layout)

EXPONENTIALS(C1)
EXPONENTIALS(C3)
