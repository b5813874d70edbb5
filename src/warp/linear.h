// Linear interpolation between the four pixels around a point.
#pragma once

#include "warp/blocks.h"

namespace nuqi::warp {

// The cells of four pixels around points, and where the points lie in them, 0 to 1. A point on the
// last column or row lies at the end of the cell before it.
template <typename T>
struct Cells {
  Integers<T> column, row;
  Reals<T> x, y;

  NUQI_INLINE Cells(Reals<T> pointX, Reals<T> pointY, int32_t lastColumn, int32_t lastRow,
                    bool isSmall)
      : column(limit(toIntegers(pointX), 0, lastColumn - 1)),
        row(limit(toIntegers(pointY), 0, lastRow - 1)),
        x(behind(pointX, column, isSmall)),
        y(behind(pointY, row, isSmall)) {}
};

// Calls blend(left, right, lowerLeft, lowerRight) for each channel of the cells that begin at these
// pixels, which gives the results.
template <typename T, Layout layout, typename Blend>
NUQI_INLINE void blendCells(const Blocks<T, layout>& blocks, T* dst, int written, Blend blend) {
  const typename Blocks<T, layout>::template Row<2> upper(blocks, 0), lower(blocks, 1);
  storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
    const int next = c + elementsOf(layout);
    return blend(upper[c], upper[next], lower[c], lower[next]);
  });
}

// The same for bytes in whole numbers. Weights are those of the right and the lower pixels, in 14
// digits; of the result's 20 digits behind the point, what is left after the addition is cut off.
template <Layout layout>
NUQI_INLINE void blendBytes(const Blocks<uint8_t, layout>& blocks, __m256i weightX, __m256i weightY,
                            int32_t addition, uint8_t* dst, int written) {
  const auto withOther = [](__m256i weight) NUQI_INLINE_LAMBDA {
    return pairsOf(_mm256_sub_epi32(_mm256_set1_epi32(16384), weight), weight);
  };
  const __m256i weightsX = withOther(weightX), weightsY = withOther(weightY);
  const typename Blocks<uint8_t, layout>::template Row<2> upper(blocks, 0), lower(blocks, 1);
  storePixels<uint8_t, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
    const auto along = [&](const auto& pixels) NUQI_INLINE_LAMBDA {
      const __m256i both = pixels.pair(c, c + elementsOf(layout));
      return _mm256_srai_epi32(_mm256_madd_epi16(both, weightsX), 8);
    };
    const __m256i both = pairsOf(along(upper), along(lower));
    const __m256i sum =
        _mm256_add_epi32(_mm256_madd_epi16(both, weightsY), _mm256_set1_epi32(addition));
    return _mm256_srai_epi32(sum, 20);
  });
}

// How the four pixels are brought together; the last bits of floats differ.
enum class Blend {
  Differences,  // what a pixel differs from its neighbour, added to it
  Sums,         // weighted sums, along rows first
  ColumnSums,   // along columns first
  Whole         // in whole numbers, fractions cut off: only for bytes
};

// That of remaps and bilinear warps.
template <typename T, Layout layout>
constexpr Blend usualBlend = sizeof(T) == 1         ? Blend::Whole
                             : layout == Layout::C1 ? Blend::Sums
                                                    : Blend::Differences;

template <Blend blend, typename V>
NUQI_INLINE V blended(V tl, V tr, V bl, V br, V x, V y) {
  if constexpr (blend == Blend::Differences) {
    const V top = (tr - tl) * x + tl, bottom = (br - bl) * x + bl;
    return (bottom - top) * y + top;
  } else if constexpr (blend == Blend::Sums) {
    return (tl * (1 - x) + tr * x) * (1 - y) + (bl * (1 - x) + br * x) * y;
  } else {
    return (tl * (1 - y) + bl * y) * (1 - x) + (tr * (1 - y) + br * y) * x;
  }
}

template <Blend blend, typename T, Layout layout>
struct Linear {
  Image<const T> src;
  int32_t lastColumn, lastRow;  // of the pixels that cells reach

  static constexpr int atOnce = 32, rows = 2;
  struct Found {
    Blocks<T, layout> blocks;
    Reals<T> x, y;
  };

  NUQI_INLINE Found find(Reals<T> x, Reals<T> y) const {
    const bool isSmall = Blocks<T, layout>::areSmall(src, lastColumn, lastRow);
    const Cells<T> cells(x, y, lastColumn, lastRow, isSmall);
    return {Blocks<T, layout>(src, cells.column, cells.row, lastColumn, lastRow), cells.x, cells.y};
  }
  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    if constexpr (blend == Blend::Whole) {
      // Fractions are cut off, but for the last 33 of 2^20 parts below a whole number.
      blendBytes<layout>(found.blocks, _mm256_cvtps_epi32(found.x * 16384),
                         _mm256_cvtps_epi32(found.y * 16384), 33, dst, written);
    } else {
      const auto blendFour = [&](auto... pixels) NUQI_INLINE_LAMBDA {
        return blended<blend>(pixels..., found.x, found.y);
      };
      blendCells<T, layout>(found.blocks, dst, written, blendFour);
    }
  }
};

}  // namespace nuqi::warp
