// Linear interpolation between the four pixels around a point.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

// The cells of four pixels around points, and where the points lie in them, 0 to 1. A point on the
// last column or row lies at the end of the cell before it.
template <typename T>
struct Cells {
  Integers<T> column, row;
  Reals<T> x, y;

  NUQI_INLINE Cells(Reals<T> pointX, Reals<T> pointY, int32_t lastColumn, int32_t lastRow)
      : column(limit(toIntegers(pointX), 0, lastColumn - 1)),
        row(limit(toIntegers(pointY), 0, lastRow - 1)),
        x(pointX - toReals(column)),
        y(pointY - toReals(row)) {}
};

// How the four pixels are brought together; the last bits of floats differ.
enum class Blend {
  Differences,  // what a pixel differs from its neighbour, added to it
  Sums,         // weighted sums
  Whole         // in whole numbers, fractions cut off: only for bytes
};

template <Blend blend, typename T, Layout layout>
struct Linear {
  Image<const T> src;
  int32_t lastColumn, lastRow;  // of the pixels that cells reach

  NUQI_INLINE void operator()(Reals<T> x, Reals<T> y, T* dst, int written) const {
    const Cells<T> cells(x, y, lastColumn, lastRow);
    const Blocks<T, layout> blocks(src, cells.column, cells.row);
    const typename Blocks<T, layout>::template Row<2> upper(blocks, 0), lower(blocks, 1);
    if constexpr (blend == Blend::Whole) {
      const __m256i weightsX = weightsOf(cells.x), weightsY = weightsOf(cells.y);
      storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
        const auto along = [&](const auto& row) NUQI_INLINE_LAMBDA {
          const __m256i both = row.pair(c, c + elementsOf(layout));
          return _mm256_srai_epi32(_mm256_madd_epi16(both, weightsX), 8);
        };
        const __m256i both = pairsOf(along(upper), along(lower));
        // Fractions are cut off, but for the last 33 of 2^20 parts below a whole number.
        const __m256i sum =
            _mm256_add_epi32(_mm256_madd_epi16(both, weightsY), _mm256_set1_epi32(33));
        return _mm256_srai_epi32(sum, 20);
      });
    } else {
      storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
        const int next = c + elementsOf(layout);
        if constexpr (blend == Blend::Sums) {
          const Reals<T> otherX = 1 - cells.x, otherY = 1 - cells.y;
          return (upper[c] * otherX + upper[next] * cells.x) * otherY +
                 (lower[c] * otherX + lower[next] * cells.x) * cells.y;
        } else {
          const Reals<T> top = (upper[next] - upper[c]) * cells.x + upper[c];
          const Reals<T> bottom = (lower[next] - lower[c]) * cells.x + lower[c];
          return (bottom - top) * cells.y + top;
        }
      });
    }
  }

 private:
  // In 14 digits, the one of the farther pixel in the upper half.
  static NUQI_INLINE __m256i weightsOf(__m256 fraction) {
    const __m256i weight = _mm256_cvtps_epi32(fraction * 16384);
    return pairsOf(_mm256_sub_epi32(_mm256_set1_epi32(16384), weight), weight);
  }
};

}  // namespace nuqi::warp
