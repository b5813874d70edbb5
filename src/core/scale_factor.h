// Integer results with a scale factor: the exact result times 2 to the power of minus the scale
// factor, rounded half to even, then saturated.
//
// An operation on registers of T brings
//   exact               its exact results, as Halves of lanes wide enough for them,
//   plain               its result at scale factor 0, and for floats,
//   largestScaleFactor  above which every result is 0,
//   half                its result at scale factor 1, if there is a faster way to it.
// Any int32 is a valid scale factor.
#pragma once

#include <algorithm>

#include "core/rows.h"

namespace nuqi {

// Lanes twice as wide as the elements of one register, in the order of widenLower and widenUpper.
template <typename W>
struct Halves {
  Register<W> lower, upper;
};

template <typename T>
NUQI_INLINE Halves<Wide<T>> widen(Register<T> a) {
  return {widenLower(a), widenUpper(a)};
}
template <typename W>
NUQI_INLINE Halves<W> operator+(Halves<W> a, Halves<W> b) {
  return {a.lower + b.lower, a.upper + b.upper};
}
template <typename W>
NUQI_INLINE Halves<W> operator-(Halves<W> a, Halves<W> b) {
  return {a.lower - b.lower, a.upper - b.upper};
}

namespace scales {

// What a scale returns: lanes for narrow, which takes signed ones.
template <typename W>
using Scaled = Register<std::make_signed_t<W>>;

// Scale factor 0: unsigned lanes beyond the signed ones are beyond T as well.
struct Unscaled {
  template <typename W>
  NUQI_INLINE Scaled<W> operator()(Register<W> value) const {
    if constexpr (std::is_signed_v<W>) return value;
    constexpr W highest = static_cast<W>(~W{0}) / 2;
    return {minimum(value, Register<W>::repeat(highest)).bits};
  }
};

// Division by a power of two, up to the number of bits of unsigned lanes. A half is added, and
// where the quotient is even a little less, so that ties go to the even neighbour.
struct Divided {
  int shift;

  template <typename W>
  NUQI_INLINE Scaled<W> operator()(Register<W> value) const {
    const auto one = Register<W>::repeat(1);
    const Register<W> even = {_mm256_andnot_si256(shiftRight(value, shift).bits, one.bits)};
    if constexpr (std::is_signed_v<W>) {
      const auto half = Register<W>::repeat(static_cast<W>(W{1} << (shift - 1)));
      return shiftRight(value - even + half, shift);
    } else if constexpr (sizeof(W) == 2) {
      // The sum could overflow, so the half is added when it has become a 1.
      const Register<W> halves = shiftRight(subtractSaturated(value, even), shift - 1);
      return {_mm256_avg_epu16(halves.bits, _mm256_setzero_si256())};
    } else {
      // 0 counts as 1, which gives the same result and leaves room to subtract.
      const Register<W> halves = shiftRight(maximum(value, one) - even, shift - 1);
      return {shiftRight(halves + one, 1).bits};
    }
  }
};

// Multiplication by a power of two. Values are first clamped to where the product still fits the
// lanes, which is beyond the range of T. A shift by all bits of T saturates everything but 0, and
// so does every larger one.
struct Multiplied {
  int shift;

  template <typename W>
  NUQI_INLINE Scaled<W> operator()(Register<W> value) const {
    const W highest = static_cast<W>((int64_t{1} << (8 * sizeof(W) - 1 - shift)) - 1);
    Register<W> clamped = minimum(value, Register<W>::repeat(highest));
    if constexpr (std::is_signed_v<W>) {
      clamped = maximum(clamped, Register<W>::repeat(static_cast<W>(~highest)));
    }
    return {shiftLeft(clamped, _mm_cvtsi32_si128(shift)).bits};
  }
};

}  // namespace scales

// The exact results as elements of T, scaled.
template <typename T, typename W, typename Scale = scales::Unscaled>
NUQI_INLINE Register<T> narrow(Halves<W> exact, Scale scale = {}) {
  return narrow<T>(scale(exact.lower), scale(exact.upper));
}

// Runs an operation over a region with a scale factor, which floats don't have. Where every result
// is 0 the sources are not read. Inlined, since small images take twice as long otherwise.
template <typename Operation, Layout layout, typename T, typename... Sources>
NUQI_INLINE void mapScaled(Image<T> dst, const Region& region, int32_t scaleFactor,
                           const Sources&... sources) {
  const auto scaled = [&](auto scale) {
    const auto kernel = [=](auto... elements) NUQI_INLINE_LAMBDA {
      return narrow<T>(Operation::exact(elements...), scale);
    };
    mapPixels<layout>(dst, region, kernel, sources...);
  };
  if (std::is_floating_point_v<T> || scaleFactor == 0) {
    const auto kernel = [](auto... elements) NUQI_INLINE_LAMBDA {
      return Operation::plain(elements...);
    };
    mapPixels<layout>(dst, region, kernel, sources...);
  } else if constexpr (std::is_integral_v<T>) {
    constexpr int bits = 8 * sizeof(T);
    if constexpr (requires(Register<T> a) { Operation::half(a, a); }) {
      if (scaleFactor == 1) {
        const auto kernel = [](auto... elements) NUQI_INLINE_LAMBDA {
          return Operation::half(elements...);
        };
        return mapPixels<layout>(dst, region, kernel, sources...);
      }
    }
    if (scaleFactor > Operation::template largestScaleFactor<T>) {
      mapPixels<layout>(dst, region, [] { return Register<T>::zero(); });
    } else if (scaleFactor > 0) {
      scaled(scales::Divided{scaleFactor});
    } else {
      scaled(scales::Multiplied{-std::max(scaleFactor, -bits)});
    }
  }
}

}  // namespace nuqi
