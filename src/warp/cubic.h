// Cubic interpolation between the sixteen pixels around a point, for affine and perspective warps,
// with the weights of Mitchell and Netravali.
#pragma once

#include "warp/coordinates.h"
#include "warp/cubic_weights.h"
#include "warp/draw.h"
#include "warp/edge_pixels.h"

namespace nuqi::warp {

// The order in which four products are summed: as a chain, or as the sum of two pairs. Each
// addition is fused with its product, except in pairs that don't fuse: there, both products are
// rounded.
struct CubicSum {
  int order[4];
  bool isChain;
  bool fusesFirst = true, fusesSecond = true;

  bool operator==(const CubicSum&) const = default;
};

// The summation order of 4 x 4 pixels: `first` sums each column, or each row with isByRows, and
// `second` the four results.
struct CubicOrder {
  bool isByRows;
  CubicSum first, second;
  // Exceptions: `other` is the order within one column (or row) from a certain channel on, and
  // `secondOfLast` that of the last channel's four sums.
  CubicSum other, secondOfLast;
  int otherColumn = -1, otherChannel = 0;

  constexpr CubicOrder(bool areRowsFirst, const CubicSum& firstSum, const CubicSum& secondSum)
      : isByRows(areRowsFirst),
        first(firstSum),
        second(secondSum),
        other(firstSum),
        secondOfLast(secondSum) {}

  constexpr CubicOrder withLast(const CubicSum& sum) const {
    CubicOrder order = *this;
    order.secondOfLast = sum;
    return order;
  }
  constexpr CubicOrder withColumn(int column, int channel, const CubicSum& sum) const {
    CubicOrder order = *this;
    order.other = sum, order.otherColumn = column, order.otherChannel = channel;
    return order;
  }

  bool operator==(const CubicOrder&) const = default;
};

enum class CubicBorder {
  InMemory,
  Transparent,
  Replicated,
  Constant
};

namespace cubic_sums {
constexpr CubicSum down = {{0, 1, 2, 3}, true}, up = {{3, 2, 1, 0}, true};
constexpr CubicSum fromSecond = {{1, 0, 2, 3}, true}, fromLast = {{3, 2, 0, 1}, true};
constexpr CubicSum pairs = {{1, 0, 3, 2}, false};
constexpr CubicSum rounded = {{0, 1, 2, 3}, false, false, false};
constexpr CubicSum halfRounded = {{1, 0, 2, 3}, false, true, false};
}  // namespace cubic_sums

// The order for points inside the source, except in images of doubles.
template <typename T, Layout layout>
constexpr CubicOrder insideOrder(Part part) {
  using namespace cubic_sums;
  if (layout == Layout::C1) return {false, up, rounded};
  if (layout == Layout::C3) return {false, part == Part::OddLast ? fromSecond : down, halfRounded};
  if (part == Part::OddLast) return {true, fromSecond, fromLast};
  return std::is_same_v<T, float> ? CubicOrder{true, down, fromLast}
                                  : CubicOrder{false, down, pairs};
}

// Sums the products value(i) * weights[i] in the given order.
template <typename Real, typename Value>
NUQI_INLINE Real sumOf(const CubicSum& sum, const Value& value,
                       const std::array<Real, 4>& weights) {
  const auto at = [&](int i) NUQI_INLINE_LAMBDA { return value(sum.order[i]); };
  const auto weight = [&](int i) NUQI_INLINE_LAMBDA { return weights[sum.order[i]]; };
  const auto add = [&](int i, Real others) NUQI_INLINE_LAMBDA {
    return fma(at(i), weight(i), others);
  };
  const Real product = at(0) * weight(0);
  if (sum.isChain) return add(3, add(2, add(1, product)));
  const Real first = sum.fusesFirst ? add(1, product) : product + at(1) * weight(1);
  const Real other = at(2) * weight(2);
  return first + (sum.fusesSecond ? add(3, other) : other + at(3) * weight(3));
}

// One channel of the results. pixel(i, k) is the one in row i and column k of the blocks.
template <typename Real, typename Pixel>
NUQI_INLINE Real cubicSum(const CubicOrder& order, int channel, bool isLast, const Pixel& pixel,
                          const std::array<Real, 4>& weightsX,
                          const std::array<Real, 4>& weightsY) {
  Real sums[4];
  unroll<4>([&](int i) NUQI_INLINE_LAMBDA {
    const auto value = [&](int k) NUQI_INLINE_LAMBDA {
      return order.isByRows ? pixel(i, k) : pixel(k, i);
    };
    const bool isOther = i == order.otherColumn && channel >= order.otherChannel;
    sums[i] =
        sumOf(isOther ? order.other : order.first, value, order.isByRows ? weightsX : weightsY);
  });
  return sumOf(
      isLast ? order.secondOfLast : order.second, [&](int i) NUQI_INLINE_LAMBDA { return sums[i]; },
      order.isByRows ? weightsY : weightsX);
}

// For integer types, clamps sums to the largest float that fits into 32 bits: larger ones would
// become negative.
template <typename T>
NUQI_INLINE Reals<T> limitedCubic(Reals<T> sum) {
  if constexpr (std::is_floating_point_v<T>) {
    return sum;
  } else {
    return _mm256_min_ps(_mm256_set1_ps(0x1.fffffep30f), sum);
  }
}

// Samples points at the source's edge, and those of Part::OddLast inside it. Points are given by
// the pixels before them and the distances from these. Here, the summation order is run-time data.
template <typename T>
__attribute__((noinline)) void sampleCubicEdge(
    const EdgePixels<T>& source, const CubicOrder& order,
    const CubicCoefficients<RealOf<T>>& coefficients, Polynomials polynomials, Integers<T> column,
    Integers<T> row, Reals<T> x, Reals<T> y, T* dst, int written) {
  const auto weightsX = cubicWeightsAt(x, coefficients, polynomials);
  const auto weightsY = cubicWeightsAt(y, coefficients, polynomials);
  Reals<T> pixels[4][4][4];
  source.read(moved(column, -1), moved(row, -1), written, pixels);
  Reals<T> results[4];
  const int elements = source.elements();
  for (int c = 0; c < elements; ++c) {
    const auto pixel = [&](int i, int k) NUQI_INLINE_LAMBDA { return pixels[c][i][k]; };
    results[c] = limitedCubic<T>(cubicSum(order, c, c == elements - 1, pixel, weightsX, weightsY));
  }
  source.store(results, dst, written);
}

// orderOf(part, border) returns the summation orders, which differ between affine and perspective
// warps.
template <typename T, Layout layout, auto orderOf>
class Cubic {
 public:
  using Coordinates = CoordinatesOf<RealOf<T>>;
  using Real = Reals<T>;
  static constexpr int elements = elementsOf(layout);

  explicit Cubic(const Tile& tile)
      : src_(tile.source<T>()),
        border_(borderOf(tile.spec.border)),
        readable_(readableOf(tile.spec)),
        edge_(src_, elements, readable_,
              border_ == CubicBorder::Constant ? reinterpret_cast<const T*>(tile.borderPixel)
                                               : nullptr),
        orderOfLast_(orderOf(Part::OddLast, border_)),
        orderAtEdge_(orderOf(Part::Edge, border_)),
        orderBelow_(orderOf(Part::EdgeBelow, border_)) {
    const auto& [left, top, right, bottom] = readable_;
    ownCubicBCCoeffs(tile.spec.cubicB, tile.spec.cubicC, coefficients_);
    isNarrow_ = right - left < 3 || bottom - top < 3;
    mayLackNeighbours_ = !tile.spec.border.leavesPixels() && tile.spec.border.sidesInMemory() != 0;
  }

  static constexpr int atOnce = 32, rows = 4;
  struct Found {
    Coordinates pointX, pointY;
    Blocks<T, layout> blocks;
    Real x, y;  // the distances from the blocks' second column and row
    int edge;   // a bit for each point that lacks some of its pixels
  };

  NUQI_INLINE Found find(const Coordinates& x, const Coordinates& y) const {
    const auto& [left, top, right, bottom] = readable_;
    const Integers<T> column = limit(x.truncated(), left + 1, right - 2);
    const Integers<T> row = limit(y.truncated(), top + 1, bottom - 2);
    return {x, y, blocksAt(column, row), x.offsetFrom(column), y.offsetFrom(row), edgeOf(x, y)};
  }

  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    int inside = written & ~found.edge;
    if (inside != written) {
      sampleEdge(found.pointX, found.pointY, dst, written & found.edge, false);
    }
    constexpr bool hasOrder = layout != Layout::C1 && !std::is_same_v<T, double>;
    const int last = hasOrder ? oddLast(written) & inside : 0;
    if (last != 0) sampleLast(found, dst, last);
    inside &= ~last;
    if (inside != 0) drawInside<Part::Inside>(found, dst, inside);
  }

  __attribute__((noinline)) void sampleEdge(const Coordinates& x, const Coordinates& y, T* dst,
                                            int written, bool isBelow) const {
    const Integers<T> column = edgePixel(x), row = edgePixel(y);
    sampleCubicEdge(edge_, isBelow ? orderBelow_ : orderAtEdge_, coefficients_, Polynomials::Powers,
                    column, row, x.offsetFrom(column), y.offsetFrom(row), dst, written);
  }

  // For perspective warps whose horizon crosses the source, so that there are no inner pixels. All
  // points are summed like those at the edge, though most have all neighbours.
  struct AtHorizon {
    const Cubic& cubic;

    static constexpr int atOnce = Cubic::atOnce, rows = Cubic::rows;
    using Found = Cubic::Found;

    NUQI_INLINE Found find(const Coordinates& x, const Coordinates& y) const {
      const auto& [left, top, right, bottom] = cubic.readable_;
      const Integers<T> column = cubic.edgePixel(x), row = cubic.edgePixel(y);
      const int inside =
          bitsWithin(column, left + 1, right - 2) & bitsWithin(row, top + 1, bottom - 2);
      return {x,
              y,
              cubic.blocksAt(limit(column, left + 1, right - 2), limit(row, top + 1, bottom - 2)),
              x.offsetFrom(column),
              y.offsetFrom(row),
              ~inside};
    }

    NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
      const bool isSingle = (written & (written - 1)) == 0;  // then EdgePixels reads -0 as 0
      if (isSingle || (written & found.edge) != 0) {
        cubic.sampleEdge(found.pointX, found.pointY, dst, written, true);
      } else {
        cubic.template drawInside<Part::Edge>(found, dst, written);
      }
    }
  };

 private:
  static CubicBorder borderOf(const BorderWord& border) {
    if (border.isAllInMemory()) return CubicBorder::InMemory;
    if (border.is(nuqBorderTransparent)) return CubicBorder::Transparent;
    return border.is(nuqBorderConstant) ? CubicBorder::Constant : CubicBorder::Replicated;
  }

  static Readable readableOf(const Spec& spec) {
    const auto has = [&](int32_t side) { return (spec.border.word & side) != 0; };
    const bool isOpen = spec.border.leavesPixels();
    return {isOpen && has(nuqBorderInMemoryLeft) ? -1 : 0,
            isOpen && has(nuqBorderInMemoryTop) ? -1 : 0,
            spec.srcSize.width - !has(nuqBorderInMemoryRight),
            spec.srcSize.height - !has(nuqBorderInMemoryBottom)};
  }

  // The pixel before each point along an axis, and the blocks around these pixels.
  NUQI_INLINE Integers<T> edgePixel(const Coordinates& coordinates) const {
    const bool isFloor = border_ == CubicBorder::Constant && !std::is_same_v<T, double>;
    return isFloor ? coordinates.floor() : coordinates.before();
  }
  NUQI_INLINE Blocks<T, layout> blocksAt(Integers<T> column, Integers<T> row) const {
    return {{src_.row(-1) - elements, src_.step}, column, row, readable_.right, readable_.bottom};
  }

  // A bit for each point that lacks neighbours, although it counts as an inner one.
  NUQI_INLINE int edgeOf(const Coordinates& x, const Coordinates& y) const {
    if (isNarrow_) return allLanes<T>;
    if (!mayLackNeighbours_) return 0;
    const auto& [left, top, right, bottom] = readable_;
    return ~(x.bitsWithin(left + 1, right - 1) & y.bitsWithin(top + 1, bottom - 1));
  }

  // Draws points with all neighbours, in the summation order of their part.
  template <Part part>
  NUQI_INLINE void drawInside(const Found& found, T* dst, int written) const {
    constexpr Polynomials polynomials =
        part == Part::Inside ? Polynomials::Horner : Polynomials::Powers;
    const auto weightsX = cubicWeightsAt(found.x, coefficients_, polynomials);
    const auto weightsY = cubicWeightsAt(found.y, coefficients_, polynomials);
    const auto& blocks = found.blocks;
    const typename Blocks<T, layout>::template Row<4> rows[4] = {
        {blocks, 0}, {blocks, 1}, {blocks, 2}, {blocks, 3}};
    const auto store = [&]<CubicBorder border>(
                           std::integral_constant<CubicBorder, border>) NUQI_INLINE_LAMBDA {
      storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
        constexpr CubicOrder order = orderOf(part, border);
        const auto pixel = [&](int i, int k) NUQI_INLINE_LAMBDA {
          return rows[i][k * elements + c];
        };
        return limitedCubic<T>(cubicSum(order, c, c == elements - 1, pixel, weightsX, weightsY));
      });
    };
    // At most one border differs from the others here.
    using enum CubicBorder;
    constexpr CubicBorder other = part == Part::Inside ? InMemory : Constant;
    if constexpr (orderOf(part, other) != orderOf(part, Transparent)) {
      if (border_ == other) return store(std::integral_constant<CubicBorder, other>());
    }
    store(std::integral_constant<CubicBorder, Transparent>());
  }

  __attribute__((noinline)) void sampleLast(const Found& found, T* dst, int written) const {
    const auto& [left, top, right, bottom] = readable_;
    const Integers<T> column = limit(found.pointX.truncated(), left + 1, right - 2);
    const Integers<T> row = limit(found.pointY.truncated(), top + 1, bottom - 2);
    const bool usesPowers =
        layout == Layout::C4 && (sizeof(T) == 2 || border_ != CubicBorder::InMemory);
    sampleCubicEdge(
        edge_, orderOfLast_, coefficients_, usesPowers ? Polynomials::Powers : Polynomials::Horner,
        column, row, found.x, found.y, dst, written);
  }

  Image<const T> src_;
  CubicBorder border_;
  Readable readable_;
  EdgePixels<T> edge_;
  CubicOrder orderOfLast_, orderAtEdge_, orderBelow_;
  CubicCoefficients<RealOf<T>> coefficients_;
  bool isNarrow_;           // the source has too few pixels for a whole block
  bool mayLackNeighbours_;  // inner points may lie at the source's edge
};

// Unlike other warps, cubic ones also draw outer pixels with a transparent border: those at the
// source's edge.
inline Reach cubicReachOf(const BorderWord& border) {
  return !border.isAllInMemory() && border.is(nuqBorderTransparent)
             ? Reach::Outer
             : reachOf(border);
}

}  // namespace nuqi::warp
