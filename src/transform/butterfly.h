// Short Fourier transforms of eight sequences at once, one in each lane of the registers.
//
// The order of the operations, and which of them are fused, is part of the result and must not
// change.
#pragma once

#include <nuqi/types.h>

#include <array>
#include <numeric>

#include "core/register.h"
#include "transform/unit_root.h"

namespace nuqi::passes {

// Eight complex values.
struct Lanes {
  __m256 re, im;

  friend NUQI_INLINE Lanes operator+(Lanes a, Lanes b) { return {a.re + b.re, a.im + b.im}; }
  friend NUQI_INLINE Lanes operator-(Lanes a, Lanes b) { return {a.re - b.re, a.im - b.im}; }
};

// a + i b and a - i b.
NUQI_INLINE Lanes addTimesI(Lanes a, Lanes b) {
  return {a.re - b.im, a.im + b.re};
}
NUQI_INLINE Lanes subtractTimesI(Lanes a, Lanes b) {
  return {a.re + b.im, a.im - b.re};
}

// a times exp(-i t), given the cosine and the sine of t.
NUQI_INLINE Lanes rotate(Lanes a, __m256 cosine, __m256 sine) {
  return {fma(a.re, cosine, a.im * sine), _mm256_fmsub_ps(a.im, cosine, a.re * sine)};
}

// Values that are still to be multiplied by a scale. The first additions and subtractions do this.
struct ScaledLanes {
  Lanes value;
  __m256 scale;

  NUQI_INLINE operator Lanes() const { return {value.re * scale, value.im * scale}; }
  friend NUQI_INLINE Lanes operator+(ScaledLanes a, ScaledLanes b) {
    return {fma(a.value.re, a.scale, b.value.re * a.scale),
            fma(a.value.im, a.scale, b.value.im * a.scale)};
  }
  friend NUQI_INLINE Lanes operator-(ScaledLanes a, ScaledLanes b) {
    return {_mm256_fmsub_ps(a.value.re, a.scale, b.value.re * a.scale),
            _mm256_fmsub_ps(a.value.im, a.scale, b.value.im * a.scale)};
  }
};

// exp(2 pi i n / count) for all n.
template <int count>
constexpr auto rootsOf = [] {
  std::array<NuqComplex32f, count> roots{};
  for (int n = 0; n < count; ++n) {
    const UnitRoot root = unitRoot(n, count);
    roots[n] = {static_cast<float>(root.re), static_cast<float>(root.im)};
  }
  return roots;
}();

// The loops below have constant bounds and are unrolled, so that all values stay in registers.

// For odd prime lengths, from the sums and differences of mirrored elements.
template <int length>
struct PrimeButterfly {
  template <typename Input>
  static NUQI_INLINE void run(const Input (&x)[length], Lanes (&y)[length]) {
    constexpr int half = length / 2;
    const Lanes first = x[0];
    Lanes total = first, sums[half], differences[half];
#pragma GCC unroll 8
    for (int j = 0; j < half; ++j) {
      sums[j] = x[j + 1] + x[length - 1 - j];
      differences[j] = x[j + 1] - x[length - 1 - j];
      total = total + sums[j];
    }
    y[0] = total;
#pragma GCC unroll 8
    for (int k = 1; k <= half; ++k) {
      Lanes a = first, b;
#pragma GCC unroll 8
      for (int j = 0; j < half; ++j) {
        const NuqComplex32f root = rootsOf<length>[k * (j + 1) % length];
        const __m256 cosine = _mm256_set1_ps(root.re), sine = _mm256_set1_ps(root.im);
        a = {fma(sums[j].re, cosine, a.re), fma(sums[j].im, cosine, a.im)};
        b = j == 0 ? Lanes{differences[j].re * sine, differences[j].im * sine}
                   : Lanes{fma(differences[j].re, sine, b.re), fma(differences[j].im, sine, b.im)};
      }
      y[k] = subtractTimesI(a, b);
      y[length - k] = addTimesI(a, b);
    }
  }
};

// y[k] is the sum of all x[n] exp(-2 pi i nk / length).
//
// For composite lengths, transforms of one factor are followed by transforms of the other. If the
// factors are coprime, the elements are ordered so that no twiddle factors are needed in between
// (the prime-factor algorithm).
template <int length>
struct Butterfly {
  static constexpr int first = length % 4 == 0 ? 4 : length % 2 == 0 ? 2 : 3;
  static constexpr int second = length / first;
  static constexpr bool isCoprime = std::gcd(first, second) == 1;

  static constexpr int inputAt(int i, int j) {
    return isCoprime ? (second * i + first * j) % length : second * i + j;
  }
  // The frequency k of each result. If the factors are coprime, outputs[i][j] is the k with the
  // remainders i modulo `first` and j modulo `second`, otherwise i + first * j.
  static constexpr auto outputs = [] {
    std::array<std::array<int, second>, first> places{};
    for (int k = 0; k < length; ++k) places[k % first][isCoprime ? k % second : k / first] = k;
    return places;
  }();

  template <typename Input>
  static NUQI_INLINE void run(const Input (&x)[length], Lanes (&y)[length]) {
    Lanes middle[first][second];
#pragma GCC unroll 8
    for (int j = 0; j < second; ++j) {
      Input column[first];
      Lanes results[first];
#pragma GCC unroll 4
      for (int i = 0; i < first; ++i) column[i] = x[inputAt(i, j)];
      Butterfly<first>::run(column, results);
#pragma GCC unroll 4
      for (int i = 0; i < first; ++i) {
        const NuqComplex32f root = rootsOf<length>[i * j];
        middle[i][j] = isCoprime || i * j == 0
                           ? results[i]
                           : rotate(results[i], _mm256_set1_ps(root.re), _mm256_set1_ps(root.im));
      }
    }
#pragma GCC unroll 4
    for (int i = 0; i < first; ++i) {
      Lanes results[second];
      Butterfly<second>::run(middle[i], results);
#pragma GCC unroll 8
      for (int j = 0; j < second; ++j) y[outputs[i][j]] = results[j];
    }
  }
};

template <>
struct Butterfly<1> {
  template <typename Input>
  static NUQI_INLINE void run(const Input (&x)[1], Lanes (&y)[1]) {
    y[0] = x[0];
  }
};

template <>
struct Butterfly<2> {
  template <typename Input>
  static NUQI_INLINE void run(const Input (&x)[2], Lanes (&y)[2]) {
    y[0] = x[0] + x[1];
    y[1] = x[0] - x[1];
  }
};

template <>
struct Butterfly<3> : PrimeButterfly<3> {};
template <>
struct Butterfly<5> : PrimeButterfly<5> {};
template <>
struct Butterfly<7> : PrimeButterfly<7> {};
template <>
struct Butterfly<11> : PrimeButterfly<11> {};
template <>
struct Butterfly<13> : PrimeButterfly<13> {};

template <>
struct Butterfly<4> {
  template <typename Input>
  static NUQI_INLINE void run(const Input (&x)[4], Lanes (&y)[4]) {
    const Lanes s02 = x[0] + x[2], d02 = x[0] - x[2], s13 = x[1] + x[3], d13 = x[1] - x[3];
    y[0] = s02 + s13;
    y[1] = subtractTimesI(d02, d13);
    y[2] = s02 - s13;
    y[3] = addTimesI(d02, d13);
  }
};

template <>
struct Butterfly<8> {
  template <typename Input>
  static NUQI_INLINE void run(const Input (&x)[8], Lanes (&y)[8]) {
    const Lanes s04 = x[0] + x[4], d04 = x[0] - x[4], s26 = x[2] + x[6], d26 = x[2] - x[6];
    const Lanes s15 = x[1] + x[5], d15 = x[1] - x[5], s37 = x[3] + x[7], d37 = x[3] - x[7];
    const Lanes e0 = s04 + s26, e2 = s04 - s26, o0 = s15 + s37, o2 = s15 - s37;
    y[0] = e0 + o0;
    y[4] = e0 - o0;
    y[2] = subtractTimesI(e2, o2);
    y[6] = addTimesI(e2, o2);
    const __m256 root = _mm256_set1_ps(rootsOf<8>[1].re);
    const Lanes product = {d37.re * root, d37.im * root};
    const Lanes r = {
        _mm256_fmsub_ps(d15.re, root, product.re), _mm256_fmsub_ps(d15.im, root, product.im)};
    const Lanes v = {fma(d15.re, root, product.re), fma(d15.im, root, product.im)};
    const Lanes a1 = d04 + r, a3 = d04 - r, b1 = d26 + v, b3 = d26 - v;
    y[1] = subtractTimesI(a1, b1);
    y[7] = addTimesI(a1, b1);
    y[3] = addTimesI(a3, b3);
    y[5] = subtractTimesI(a3, b3);
  }
};

}  // namespace nuqi::passes
