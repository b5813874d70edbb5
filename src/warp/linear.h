// Linear interpolation between the four pixels around a point, for remaps and bilinear warps.
#pragma once

#include "warp/blocks.h"

namespace nuqi::warp {

// The cell of 2 x 2 pixels around each point, and the point's position in it, from 0 to 1. A point
// on the last column or row lies at the far end of the last cell.
template <typename T>
struct Cells {
  Integers<T> column, row;
  Reals<T> x, y;

  NUQI_INLINE Cells(Reals<T> pointX, Reals<T> pointY, int32_t lastColumn, int32_t lastRow,
                    bool isSmall)
      : column(limit(toIntegers(pointX), 0, lastColumn - 1)),
        row(limit(toIntegers(pointY), 0, lastRow - 1)),
        x(offsetFrom(pointX, column, isSmall)),
        y(offsetFrom(pointY, row, isSmall)) {}
};

// Stores blend(topLeft, topRight, bottomLeft, bottomRight) for each channel, with the pixels of the
// cells that begin at these blocks.
template <typename T, Layout layout, typename Blend>
NUQI_INLINE void blendCells(const Blocks<T, layout>& blocks, T* dst, int written, Blend blend) {
  const typename Blocks<T, layout>::template Row<2> upper(blocks, 0), lower(blocks, 1);
  storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
    const int next = c + elementsOf(layout);
    return blend(upper[c], upper[next], lower[c], lower[next]);
  });
}

// The same for bytes, in fixed point. weightX and weightY are the weights of the right and the
// lower pixels, with 14 fractional bits. The result has 20 fractional bits, which are truncated
// after `addition` is added.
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

// How the four pixels are blended. The last bits of floats differ.
enum class Blend {
  Differences,  // a + (b - a) * x
  Sums,         // a * (1 - x) + b * x, along rows first
  ColumnSums,   // the same, along columns first
  FixedPoint    // in integers, truncated: only for bytes
};

// The default of remaps and bilinear warps.
template <typename T, Layout layout>
constexpr Blend defaultBlend = sizeof(T) == 1         ? Blend::FixedPoint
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
  int32_t lastColumn, lastRow;  // the last pixels that cells may include

  static constexpr int atOnce = 32, rows = 2;
  struct Found {
    Blocks<T, layout> blocks;
    Reals<T> x, y;
  };

  NUQI_INLINE Found find(Reals<T> x, Reals<T> y) const {
    const bool isSmall = Blocks<T, layout>::hasSmallOffsets(src, lastColumn, lastRow);
    const Cells<T> cells(x, y, lastColumn, lastRow, isSmall);
    return {Blocks<T, layout>(src, cells.column, cells.row, lastColumn, lastRow), cells.x, cells.y};
  }
  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    if constexpr (blend == Blend::FixedPoint) {
      // Results are truncated, but those up to 33 / 2^20 below an integer are rounded up.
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
