// Absolute values and squares.
#include <nuqi/unary.h>

#include "arith/multiply.h"
#include "arith/unary.h"

namespace nuqi {
namespace {

struct Abs {
  template <typename T>
  static constexpr bool roundsSteps = true;

  // The unnamed last parameter is a scale factor that Abs ignores; it keeps the signature equal to
  // that of Sqr.
  template <Layout layout, typename T>
  static NuqStatus apply(Image<const T> src, Image<T> dst, const Region& region, int32_t) {
    const auto kernel = [](Register<T> a) NUQI_INLINE_LAMBDA {
      if constexpr (std::is_same_v<T, float>) {
        // Clears the sign bit alone, so -2.5 becomes 2.5 and -0.0 becomes 0.0.
        return a & Register<int32_t>::repeat(0x7FFFFFFF).as<float>();
      } else {
        // The negation must saturate: -32768 has no positive counterpart in 16 bits and gives
        // 32767, where wrapping would return -32768 again.
        return maximum(a, subtractSaturated(Register<T>::zero(), a));
      }
    };
    mapPixels<layout>(dst, region, kernel, src);
    return nuqOk;
  }
};

// A square is the product of a register with itself, so arithmetic and scale limit both come from
// Mul and follow any change made there.
struct Sqr {
  template <typename T>
  static constexpr bool roundsSteps = std::is_integral_v<T>;
  template <typename T>
  static constexpr int largestScaleFactor = Mul::largestScaleFactor<T>;

  template <typename T>
  static NUQI_INLINE auto exact(Register<T> a) {
    return Mul::exact(a, a);
  }
  template <typename T>
  static NUQI_INLINE Register<T> plain(Register<T> a) {
    return Mul::plain(a, a);
  }

  template <Layout layout, typename T>
  static NuqStatus apply(Image<const T> src, Image<T> dst, const Region& region,
                         int32_t scaleFactor) {
    mapScaled<Sqr, layout>(dst, region, scaleFactor, src);
    return nuqOk;
  }
};

}  // namespace
}  // namespace nuqi

// Unsigned types are absent because their absolute values equal the input.
#define ABSOLUTE(layout)                \
  NUQI_UNARY(Abs, 16s, int16_t, layout) \
  NUQI_UNARY(Abs, 32f, float, layout)
// Only the integer squares take a scale factor.
#define SQUARE(layout)                          \
  NUQI_UNARY_SCALED(Sqr, 8u, uint8_t, layout)   \
  NUQI_UNARY_SCALED(Sqr, 16u, uint16_t, layout) \
  NUQI_UNARY_SCALED(Sqr, 16s, int16_t, layout)  \
  NUQI_UNARY(Sqr, 32f, float, layout)

ABSOLUTE(C1)
ABSOLUTE(C3)
ABSOLUTE(C4)
ABSOLUTE(AC4)

SQUARE(C1)
SQUARE(C3)
SQUARE(C4)
SQUARE(AC4)
