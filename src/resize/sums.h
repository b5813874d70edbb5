// The summation orders of the results. They decide the last bit and are therefore fixed: most
// results have one order, those in the tail of a row another one, and those near the edges of the
// source a third one.
//
// s(k) is the rounded product of tap k and its weight; s(k, sum) adds the product to a sum with a
// single rounding (fma).
#pragma once

#include <immintrin.h>

#include <cmath>
#include <type_traits>

#include "core/register.h"

namespace nuqi::resize {

// One result, or eight of them.
template <typename V, int taps>
struct Products {
  V tap[taps], weight[taps];

  NUQI_INLINE V operator()(int k) const { return tap[k] * weight[k]; }
  NUQI_INLINE V operator()(int k, V sum) const { return fma(tap[k], weight[k], sum); }
};

// Two taps are interpolated with the weight of the second one.
template <typename V>
NUQI_INLINE V interpolate(const Products<V, 2>& s) {
  return fma(s.tap[1] - s.tap[0], s.weight[1], s.tap[0]);
}

// ---- Along a row, where no tap lies outside the source -----------------------------------------

template <typename T, int channels, int taps>
struct InnerRowSums {
  template <typename V>
  static NUQI_INLINE V add(const Products<V, taps>& s) {
    constexpr bool isByte = std::is_same_v<T, uint8_t>, isFloat = std::is_same_v<T, float>;
    if constexpr (taps == 2) {
      return interpolate(s);
    } else if constexpr (taps == 4) {
      if constexpr (channels == 1) return (s(0) + s(1)) + (s(2) + s(3));
      if constexpr (channels == 2) return s(0, s(2)) + s(1, s(3));
      return s(0, s(3)) + s(1, s(2));
    } else if constexpr (channels == 1) {
      return s(4, s(0) + s(2)) + s(5, s(1) + s(3));
    } else if constexpr (channels == 2) {
      return s(4, s(0, s(2))) + s(5, s(1, s(3)));
    } else if constexpr (isFloat) {
      return s(0, s(2, s(4))) + s(5, s(1, s(3)));
    } else if constexpr (channels == 3) {
      return s(5, s(4, s(0, s(2)) + s(3, s(1))));
    } else if constexpr (isByte) {
      return s(5, s(3, s(2, s(1, s(0, s(4))))));
    } else {
      return s(5, s(4, s(1, s(3)) + s(0, s(2))));
    }
  }

  // For the tail of a row: pixels left over from groups of four or, with three or four channels,
  // from pairs.
  static constexpr int pixelsInGroup = channels == 1 ? 4 : channels == 2 ? 1 : 2;
  template <typename V>
  static NUQI_INLINE V addTail(const Products<V, taps>& s) {
    if constexpr (taps == 2) {
      if constexpr (channels > 1) return interpolate(s);
      return s.tap[0] + (s.tap[1] - s.tap[0]) * s.weight[1];
    } else if constexpr (taps == 4) {
      if constexpr (channels == 1) return s(0, s(2)) + s(1, s(3));
      if constexpr (channels == 3) return s(1, s(3, s(0, s(2))));
      return s(1, s(2)) + s(3, s(0));
    } else {
      if constexpr (channels == 1) return (s(0, s(4)) + s(2)) + (s(1, s(5)) + s(3));
      if constexpr (channels == 3) return s(0, s(2, s(3, s(4, s(5, s(1))))));
      return s(1, s(3, s(5))) + s(0, s(2, s(4)));
    }
  }
};

// ---- Along a row, where taps lie outside the source --------------------------------------------

template <typename T, int channels, int taps>
struct EdgeRowSums {
  static constexpr int pixelsInGroup = 1;

  template <typename V>
  static NUQI_INLINE V add(const Products<V, taps>& s) {
    if constexpr (taps == 2) {
      return s(1, s(0));
    } else if constexpr (taps == 4) {
      if constexpr (channels == 4 && !std::is_same_v<T, float>) return s(1, s(2)) + s(0, s(3));
      return s(3, s(1)) + s(0, s(2));
    } else {
      if constexpr (channels == 1) return s(5, s(1, s(2))) + s(0, s(4, s(3)));
      return s(1, s(2, s(4))) + s(0, s(3, s(5)));
    }
  }
};

// ---- Down the rows: the same for all types and layouts -----------------------------------------

template <int taps>
struct InnerColumnSums {
  template <typename V>
  static NUQI_INLINE V add(const Products<V, taps>& s) {
    if constexpr (taps == 2) return interpolate(s);
    if constexpr (taps == 4) return s(0, s(1)) + s(2, s(3));
    if constexpr (taps == 6) return s(0, s(2, s(4))) + s(1, s(3, s(5)));
  }

  // For the tail of a row: elements left over from groups of four.
  template <typename V>
  static NUQI_INLINE V addTail(const Products<V, taps>& s) {
    if constexpr (taps == 2) return s.tap[0] + (s.tap[1] - s.tap[0]) * s.weight[1];
    if constexpr (taps == 4) return (s(0) + s(1)) + (s(2) + s(3));
    if constexpr (taps == 6) return ((s(0) + s(1)) + (s(2) + s(3))) + (s(4) + s(5));
  }
};

template <int taps>
struct EdgeColumnSums {
  template <typename V>
  static NUQI_INLINE V add(const Products<V, taps>& s) {
    if constexpr (taps == 2) return s(1, s(0));
    if constexpr (taps == 4) return s(3, s(2, s(0, s(1))));
    if constexpr (taps == 6) return s(5, s(3, s(0))) + s(4, s(2, s(1)));
  }
};

// ---- Truncated sums ----------------------------------------------------------------------------

// Rounded weights hardly ever add up to exactly 1, so truncating a plain sum would turn white into
// grey. Instead, this adds the weighted differences from the middle tap to that tap: flat areas
// stay flat, whatever the weights are.
template <typename Sums>
struct SumOfDifferences : Sums {
  template <typename V, int taps>
  static NUQI_INLINE V add(Products<V, taps> s) {
    const V middle = s.tap[taps / 2 - 1];
    for (V& tap : s.tap) tap = tap - middle;
    return middle + Sums::add(s);
  }
};

}  // namespace nuqi::resize
