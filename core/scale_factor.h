// Integer results with a scale factor: the exact result times 2 to the power of minus the scale
// factor, rounded half to even, then saturated.
//
// An operation brings its exact result over wide registers, its saturating form for scale factor 0,
// and the largest scale factor at which some result is not 0. Any int32 is a valid scale factor.
#pragma once

#include <algorithm>

#include "core/rows.h"

namespace nuqi {

// Division by a power of two, rounded half to even. The sum with the rounding term must fit the
// lanes, which holds for every scale factor at which a result is not 0.
template <typename W>
class ShiftRight {
 public:
  explicit ShiftRight(int shift)
      : shift_(_mm_cvtsi32_si128(shift)),
        bias_(Register<W>::repeat(static_cast<W>((W{1} << (shift - 1)) - 1))) {}

  NUQI_INLINE Register<W> operator()(Register<W> value) const {
    const Register<W> odd = shifted(value) & Register<W>::repeat(1);
    return shifted(value + bias_ + odd);
  }

 private:
  NUQI_INLINE Register<W> shifted(Register<W> value) const {
    if constexpr (sizeof(W) == 2) {
      return {_mm256_sra_epi16(value.bits, shift_)};
    } else {
      return {_mm256_sra_epi32(value.bits, shift_)};
    }
  }

  __m128i shift_;
  Register<W> bias_;
};

// Multiplication by a power of two, saturated to T by the narrowing that follows: values are first
// clamped to where the shifted ones still fit the lanes, which is beyond the range of T. A shift by
// all bits of T saturates everything but 0, and so does every larger one.
template <typename T>
class ShiftLeft {
 public:
  using W = Wide<T>;

  explicit ShiftLeft(int64_t shift) {
    const int bits = static_cast<int>(std::min<int64_t>(shift, 8 * sizeof(T)));
    const int largest = (1 << (8 * sizeof(W) - 1 - bits)) - 1;
    shift_ = _mm_cvtsi32_si128(bits);
    lowest_ = Register<W>::repeat(static_cast<W>(-largest - 1));
    highest_ = Register<W>::repeat(static_cast<W>(largest));
  }

  NUQI_INLINE Register<W> operator()(Register<W> value) const {
    const Register<W> clamped = minimum(maximum(value, lowest_), highest_);
    if constexpr (sizeof(W) == 2) {
      return {_mm256_sll_epi16(clamped.bits, shift_)};
    } else {
      return {_mm256_sll_epi32(clamped.bits, shift_)};
    }
  }

 private:
  __m128i shift_;
  Register<W> lowest_, highest_;
};

// Runs an operation over a region with a scale factor. Where every result is 0 the sources are not
// read. Operation::saturated works on registers of T, Operation::exact on the wide ones.
template <typename Operation, Layout layout, typename T, typename... Sources>
void mapScaled(Image<T> dst, const Region& region, int32_t scaleFactor, const Sources&... sources) {
  const auto scaled = [&](auto scale) {
    const auto kernel = [=](auto... elements) NUQI_INLINE_LAMBDA {
      return narrow<T>(scale(Operation::exact(widenLower(elements)...)),
                       scale(Operation::exact(widenUpper(elements)...)));
    };
    mapPixels<layout>(dst, region, kernel, sources...);
  };
  if (scaleFactor == 0) {
    const auto kernel = [](auto... elements)
                            NUQI_INLINE_LAMBDA { return Operation::saturated(elements...); };
    mapPixels<layout>(dst, region, kernel, sources...);
  } else if (scaleFactor > Operation::template largestScaleFactor<T>) {
    mapPixels<layout>(dst, region, [] { return Register<T>::zero(); });
  } else if (scaleFactor > 0) {
    scaled(ShiftRight<Wide<T>>(scaleFactor));
  } else {
    scaled(ShiftLeft<T>(-static_cast<int64_t>(scaleFactor)));
  }
}

}  // namespace nuqi
