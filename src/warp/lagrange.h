// Lagrange interpolation: along each axis, the cubic polynomial through four pixels, two on either
// side of the point. At the image's edge, it is the polynomial through the four outermost pixels.
#pragma once

#include "warp/block_sum.h"

namespace nuqi::warp {

// The first of the four pixels. `last` is the last pixel of the axis.
template <typename T>
NUQI_INLINE Integers<T> firstOfFour(Reals<T> coordinate, int32_t last) {
  return limit(moved(toIntegers(coordinate), -1), 0, last - 3);
}

// How the weights are computed. Their last bits differ.
enum class Polynomial {
  Factors,  // in factored form
  Powers,   // as sums of powers
  Table     // fixed-point weights from a lookup table: only for bytes
};

// The default of remaps and bilinear warps.
template <typename T>
constexpr Polynomial defaultPolynomial = sizeof(T) == 1             ? Polynomial::Table
                                         : std::is_same_v<T, float> ? Polynomial::Powers
                                                                    : Polynomial::Factors;

template <Polynomial polynomial, typename T, Layout layout>
struct Lagrange {
  Image<const T> src;
  int32_t lastColumn, lastRow;  // of the image

  static constexpr int atOnce = 32, rows = 4;
  struct Found {
    Blocks<T, layout> blocks;
    Reals<T> x, y;  // the distances from the first pixels
  };

  NUQI_INLINE Found find(Reals<T> x, Reals<T> y) const {
    const Integers<T> column = firstOfFour<T>(x, lastColumn), row = firstOfFour<T>(y, lastRow);
    const bool isSmall = Blocks<T, layout>::hasSmallOffsets(src, lastColumn, lastRow);
    return {Blocks<T, layout>(src, column, row, lastColumn, lastRow),
            offsetFrom(x, column, isSmall), offsetFrom(y, row, isSmall)};
  }
  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    storeBlockSums<T, layout, 4>(
        found.blocks, weightsAt(found.x - 1), weightsAt(found.y - 1), dst, written);
  }

 private:
  // `d` is the distance from the second pixel to the point.
  static NUQI_INLINE Weights<T, 4> weightsAt(Reals<T> d) {
    constexpr RealOf<T> half = 0.5, third = 1.0 / 3, sixth = 1.0 / 6;
    const Reals<T> square = d * d;
    if constexpr (polynomial == Polynomial::Factors) {
      return {d * (d * (half - d * sixth) - third), (square - 1) * (half * d - 1),
              d + half * d * (d - square), (square - 1) * (d * sixth)};
    } else {
      const Reals<T> cube = d * square;
      const auto weight =
          [=](RealOf<T> a, RealOf<T> b, RealOf<T> c, RealOf<T> constant)
              NUQI_INLINE_LAMBDA { return (cube * a + square * b) + (d * c + constant); };
      return {weight(-sixth, half, -third, 0), weight(half, -1, -half, 1),
              weight(-half, half, 1, 0), weight(sixth, 0, -sixth, 0)};
    }
  }
};

// The weights of the first two of the four pixels, with 14 fractional bits, at 512 positions per
// pixel. The last two have the same weights, mirrored.
struct LagrangeTable {
  static constexpr int perPixel = 512, positions = 3 * perPixel;
  static constexpr auto weights = [] {
    std::array<int16_t, 2 * (positions + 1)> all{};
    // Divides a product of three distances and rounds to the nearest integer. There are no ties.
    const auto round = [](int64_t product, int64_t divisor) {
      return static_cast<int16_t>(
          (2 * product + (product < 0 ? -divisor : divisor)) / (2 * divisor));
    };
    for (int64_t k = 0; k <= positions; ++k) {
      const int64_t fromSecond = k - perPixel, fromThird = k - 2 * perPixel,
                    fromLast = k - positions;
      constexpr int64_t unit = int64_t{perPixel} * perPixel * perPixel / 16384;
      all[2 * k] = round(-fromSecond * fromThird * fromLast, 6 * unit);
      all[2 * k + 1] = round(k * fromThird * fromLast, 2 * unit);
    }
    return all;
  }();
};

// Bytes are summed in integers, with weights from the table.
template <Layout layout>
struct Lagrange<Polynomial::Table, uint8_t, layout> {
  Image<const uint8_t> src;
  int32_t lastColumn, lastRow;

  static constexpr int atOnce = 32, rows = 4;
  struct Found {
    Blocks<uint8_t, layout> blocks;
    __m256 x, y;
  };

  NUQI_INLINE Found find(__m256 x, __m256 y) const {
    const __m256i column = firstOfFour<uint8_t>(x, lastColumn);
    const __m256i row = firstOfFour<uint8_t>(y, lastRow);
    const bool isSmall = Blocks<uint8_t, layout>::hasSmallOffsets(src, lastColumn, lastRow);
    return {Blocks<uint8_t, layout>(src, column, row, lastColumn, lastRow),
            offsetFrom(x, column, isSmall), offsetFrom(y, row, isSmall)};
  }
  NUQI_INLINE void draw(const Found& found, uint8_t* dst, int written) const {
    const PairedWeights weightsX(found.x), weightsY(found.y);
    __m256i sums[processedChannels(layout)][4];
#pragma GCC unroll 1
    for (int i = 0; i < 4; ++i) {
      const typename Blocks<uint8_t, layout>::template Row<4> pixels(found.blocks, i);
      for (int c = 0; c < processedChannels(layout); ++c) {
        constexpr int next = elementsOf(layout);
        const __m256i sum =
            weightsX.sum(pixels.pair(c, c + next), pixels.pair(c + 3 * next, c + 2 * next));
        sums[c][i] = _mm256_srai_epi32(sum, 8);
      }
    }
    storePixels<uint8_t, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
      const __m256i(&rows)[4] = sums[c];
      const __m256i sum = weightsY.sum(pairsOf(rows[0], rows[1]), pairsOf(rows[3], rows[2]));
      return _mm256_srai_epi32(_mm256_add_epi32(sum, _mm256_set1_epi32(1 << 19)), 20);
    });
  }

 private:
  struct PairedWeights {
    __m256i first, last;

    NUQI_INLINE explicit PairedWeights(__m256 distance) {
      const __m256i position = _mm256_cvtps_epi32(distance * float{LagrangeTable::perPixel});
      const int* const pairs = reinterpret_cast<const int*>(LagrangeTable::weights.data());
      first = _mm256_i32gather_epi32(pairs, position, 4);
      last = _mm256_i32gather_epi32(
          pairs, _mm256_sub_epi32(_mm256_set1_epi32(LagrangeTable::positions), position), 4);
    }
    NUQI_INLINE __m256i sum(__m256i firstPair, __m256i lastPair) const {
      return _mm256_add_epi32(
          _mm256_madd_epi16(firstPair, first), _mm256_madd_epi16(lastPair, last));
    }
  };
};

}  // namespace nuqi::warp
