// Integer results with a scale factor: the exact result times 2 to the power of minus the scale
// factor, rounded half to even, then saturated.
//
// An operation on registers of T provides
//   exact               its exact results, as Halves with lanes wide enough for them,
//   plain               its result at scale factor 0, and for floats,
//   largestScaleFactor  above which every result is 0,
//   half                its result at scale factor 1, if there is a faster way to compute it.
// Any int32 is a valid scale factor.
#pragma once

#include <algorithm>

#include "core/rows.h"

namespace nuqi {

// The elements of one register, widened to lanes of twice their size, in the order of widenLower
// and widenUpper.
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

// What a scale returns: signed lanes, since that is what narrow takes.
template <typename W>
using Scaled = Register<std::make_signed_t<W>>;

// Scale factor 0. Unsigned lanes are clamped to the largest signed value, which is beyond the range
// of T as well.
struct Unscaled {
  template <typename W>
  NUQI_INLINE Scaled<W> operator()(Register<W> value) const {
    if constexpr (std::is_signed_v<W>) return value;
    constexpr W highest = static_cast<W>(~W{0}) / 2;
    return {minimum(value, Register<W>::repeat(highest)).bits};
  }
};

// Divides by a power of two. Unsigned lanes can be shifted by up to their number of bits. Adds a
// half before the shift, or slightly less if the quotient is even, so that ties are rounded to
// even.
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
      // Adding the half directly could overflow. So the value is shifted by one bit less, and the
      // average with 0 then adds 1 and shifts the last bit out.
      const Register<W> halves = shiftRight(subtractSaturated(value, even), shift - 1);
      return {_mm256_avg_epu16(halves.bits, _mm256_setzero_si256())};
    } else {
      // 0 is replaced by 1, which gives the same result but can't wrap around in the subtraction.
      const Register<W> halves = shiftRight(maximum(value, one) - even, shift - 1);
      return {shiftRight(halves + one, 1).bits};
    }
  }
};

// Multiplies by a power of two. Values are first clamped so that the product fits into the lanes;
// this only affects products beyond the range of T. A shift by all bits of T saturates everything
// but 0, and so would larger shifts, which therefore are never needed.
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

// Scales exact results and packs them into elements of T.
template <typename T, typename W, typename Scale = scales::Unscaled>
NUQI_INLINE Register<T> packResults(Halves<W> exact, Scale scale = {}) {
  return narrow<T>(scale(exact.lower), scale(exact.upper));
}

// Runs an operation over a region with a scale factor, which is ignored for floats. If every result
// is 0, the sources aren't read. Inlined, since calls on small images take twice as long otherwise.
template <typename Operation, Layout layout, typename T, typename... Sources>
NUQI_INLINE void mapScaled(Image<T> dst, const Region& region, int32_t scaleFactor,
                           const Sources&... sources) {
  const auto scaled = [&](auto scale) {
    const auto kernel = [=](auto... elements) NUQI_INLINE_LAMBDA {
      return packResults<T>(Operation::exact(elements...), scale);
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
