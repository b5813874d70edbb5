// For pixels with three channels, selects the gradient of the channel in which it is longest, or of
// the first such channel if there is a tie.
#pragma once

#include "core/convert_loop.h"
#include "core/move_pixels.h"

namespace nuqi {

// Copies a row of interleaved pixels into one row per channel.
template <typename T, size_t size>
void deinterleave(const T* pixels, T (&planes)[3][size], int64_t width) {
  constexpr Channels toPlanes = {.source = 3, .destinationPlanes = 3};
  const auto bytes = [](auto* row) { return bytesOf(row, 0).pixels; };
  const PixelMover<toPlanes, sizeof(T)> mover = {
      {bytes(pixels)}, {bytes(planes[0]), bytes(planes[1]), bytes(planes[2])}};
  mover.moveRow(width);
}

// Squared lengths of gradients, which are only compared. Those of floats are rounded.
template <typename D>
struct SquaredLength;

template <>
struct SquaredLength<float> {
  __m256 square;

  SquaredLength(Register<float> x, Register<float> y)
      : square(fma(x.floats(), x.floats(), y.floats() * y.floats())) {}
  NUQI_INLINE __m256i isLongerThan(const SquaredLength& other) const {
    return _mm256_castps_si256(_mm256_cmp_ps(square, other.square, _CMP_GT_OQ));
  }
};

template <>
struct SquaredLength<int16_t> {
  Register<int32_t> lower, upper;  // for the two halves of each 128-bit lane

  SquaredLength(Register<int16_t> x, Register<int16_t> y) {
    const __m256i low = _mm256_unpacklo_epi16(x.bits, y.bits);
    const __m256i high = _mm256_unpackhi_epi16(x.bits, y.bits);
    lower = {_mm256_madd_epi16(low, low)}, upper = {_mm256_madd_epi16(high, high)};
  }
  NUQI_INLINE __m256i isLongerThan(const SquaredLength& other) const {
    return _mm256_packs_epi32(isGreater(lower, other.lower), isGreater(upper, other.upper));
  }
};

// The derivatives in x and y of three channels, each in a row of its own.
template <typename D>
struct Gradients3 {
  const D *x[3], *y[3];
};

// Stores one component, x or y, of each pixel's longest gradient.
template <bool isX, typename D>
void storeLongest(D* dst, int64_t width, const Gradients3<D>& gradients) {
  using V = Register<D>;
  const auto choose = [](V x0, V y0, V x1, V y1, V x2, V y2) NUQI_INLINE_LAMBDA {
    using Length = SquaredLength<D>;
    const __m256i isSecond = Length(x1, y1).isLongerThan(Length(x0, y0));
    const V x = select(x0, x1, isSecond), y = select(y0, y1, isSecond);
    const __m256i isThird = Length(x2, y2).isLongerThan(Length(x, y));
    return isX ? select(x, x2, isThird) : select(y, y2, isThird);
  };
  const auto& [x, y] = gradients;
  convertRow(dst, width, choose, x[0], y[0], x[1], y[1], x[2], y[2]);
}

}  // namespace nuqi
