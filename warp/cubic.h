// Cubic interpolation between the sixteen pixels around a point, as Mitchell and Netravali weight
// them.
#pragma once

#include "warp/coordinates.h"
#include "warp/cubic_weights.h"
#include "warp/draw.h"
#include "warp/edge_pixels.h"

namespace nuqi::warp {

// In which order four products are added up: one to the other, or as the sum of two pairs. Sums are
// fused with their last product, but for pairs whose products are both rounded.
struct CubicSum {
  // order[i] names the value that takes part i-th, and its weight goes with it. A chain ignores
  // both fuses flags: they choose only how the pairs order[0], order[1] and order[2], order[3] are
  // added.
  int order[4];
  bool isChain;
  bool fusesFirst = true, fusesSecond = true;

  // Orders are compared at compile time and passed as template arguments, so the fields here and
  // in CubicOrder have to stay public and constexpr.
  bool operator==(const CubicSum&) const = default;
};

// Columns are added up before the four sums are, or rows.
struct CubicOrder {
  // If true, each row is summed along x with weightsX and the four results along y with weightsY;
  // if false, the other way round.
  bool isByRows;
  CubicSum first, second;
  // Exceptions: the sums of one column from a certain channel on, and those of the last channel.
  CubicSum other, secondOfLast;
  // Compared with the index of the first sums, 0 to 3, so -1 matches none of them and other stays
  // unused.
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
  // withColumn(2, 1, up) sums column 2 by up in channels 1 and later, while its channel 0 keeps
  // first. A second call replaces the exception, as there is room for one.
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
// Gives (v1*w1 + v0*w0) + (v3*w3 + v2*w2): the products of 1 and 3 are rounded, those of 0 and 2
// fused, and the last addition is a plain one.
constexpr CubicSum pairs = {{1, 0, 3, 2}, false};
constexpr CubicSum rounded = {{0, 1, 2, 3}, false, false, false};
// The first pair is fused as in pairs, but v2*w2 and v3*w3 are both rounded before they are added.
constexpr CubicSum halfRounded = {{1, 0, 2, 3}, false, true, false};
}  // namespace cubic_sums

// Of pixels inside the source, but for doubles.
template <typename T, Layout layout>
constexpr CubicOrder insideOrder(Part part) {
  using namespace cubic_sums;
  if (layout == Layout::C1) return {false, up, rounded};
  if (layout == Layout::C3) return {false, part == Part::OddLast ? fromSecond : down, halfRounded};
  if (part == Part::OddLast) return {true, fromSecond, fromLast};
  // Floats go by rows here and other elements by columns. The sums of rows differ in rounding from
  // those of columns, so the two can't be swapped without changing results.
  return std::is_same_v<T, float> ? CubicOrder{true, down, fromLast}
                                  : CubicOrder{false, down, pairs};
}

// orderOf(part, border) tells the orders of a family.
template <typename T, Layout layout, auto orderOf>
class Cubic {
 public:
  explicit Cubic(const Tile& tile)
      : src_(tile.source<T>()),
        border_(borderOf(tile.spec.border)),
        readable_(readableOf(tile.spec)),
        edge_(src_, readable_,
              border_ == CubicBorder::Constant ? reinterpret_cast<const T*>(tile.borderPixel)
                                               : nullptr) {
    // All four bounds are inclusive, so a difference of 3 means four pixels. With less, the range
    // left + 1 to right - 2 in sampleInside would be empty: for columns 0 to 2 it is 1 to 0.
    const auto& [left, top, right, bottom] = readable_;
    ownCubicBCCoeffs(tile.spec.cubicB, tile.spec.cubicC, coefficients_);
    isNarrow_ = right - left < 3 || bottom - top < 3;
    mayLackNeighbours_ = !tile.spec.border.leavesPixels() && tile.spec.border.sidesInMemory() != 0;
  }

  static constexpr bool hasFourLeft = false;

  template <Part part>
  NUQI_INLINE void sample(const CoordinatesOf<RealOf<T>>& x, const CoordinatesOf<RealOf<T>>& y,
                          T* dst, int written) const {
    if constexpr (part >= Part::Edge) return sampleEdge<part>(x, y, dst, written);
    // Some pixels that count as inner ones lack neighbours.
    int edge = 0;
    if (isNarrow_) {
      edge = written;
    } else if (mayLackNeighbours_) {
      const auto& [left, top, right, bottom] = readable_;
      edge = written & ~(x.bitsWithin(left + 1, right - 1) & y.bitsWithin(top + 1, bottom - 1));
    }
    // The two masks share no bit, so each written pixel is stored by just one of the paths.
    if (edge != 0) sampleEdge<Part::Edge>(x, y, dst, edge);
    if (edge != written) sampleInside<part>(x, y, dst, written & ~edge);
  }

 private:
  using Real = Reals<T>;
  using Weights = std::array<Real, 4>;
  static constexpr int elements = elementsOf(layout);

  // The order of the tests counts: a border with all sides in memory is InMemory whatever else it
  // is, and whatever matches no test is treated as Replicated.
  static CubicBorder borderOf(const BorderWord& border) {
    if (border.isAllInMemory()) return CubicBorder::InMemory;
    if (border.is(nuqBorderTransparent)) return CubicBorder::Transparent;
    return border.is(nuqBorderConstant) ? CubicBorder::Constant : CubicBorder::Replicated;
  }

  // The first and last positions that may be read, both included. A source 10 pixels wide ends at
  // column 9, or at 10 if its right side is in memory.
  static Readable readableOf(const Spec& spec) {
    const auto has = [&](int32_t side) { return (spec.border.word & side) != 0; };
    const bool isOpen = spec.border.leavesPixels();
    return {isOpen && has(nuqBorderInMemoryLeft) ? -1 : 0,
            isOpen && has(nuqBorderInMemoryTop) ? -1 : 0,
            spec.srcSize.width - !has(nuqBorderInMemoryRight),
            spec.srcSize.height - !has(nuqBorderInMemoryBottom)};
  }

  template <Part part>
  NUQI_INLINE void sampleInside(const CoordinatesOf<RealOf<T>>& x,
                                const CoordinatesOf<RealOf<T>>& y, T* dst, int written) const {
    const auto& [left, top, right, bottom] = readable_;
    // Every lane is loaded, even one that isn't written, so all of them must be limited. It also
    // serves points at the end: with right = 9, a point at 8.0 gets column 7 and fraction 1, and
    // columns 6 to 9 are read instead of 7 to 10.
    const Integers<T> column = limit(x.truncated(), left + 1, right - 2);
    const Integers<T> row = limit(y.truncated(), top + 1, bottom - 2);
    // For example, the odd last part of a four-channel image of bytes uses powers with a
    // replicated border, but the nested form if all sides are in memory. With elements of 16 bits
    // it uses powers for both.
    const bool isOfPowers = part == Part::OddLast && layout == Layout::C4 &&
                            (sizeof(T) == 2 || border_ != CubicBorder::InMemory);
    const Polynomials polynomials = isOfPowers ? Polynomials::Powers : Polynomials::Nested;
    const Weights weightsX = cubicWeightsAt(x.behind(column), coefficients_, polynomials);
    const Weights weightsY = cubicWeightsAt(y.behind(row), coefficients_, polynomials);
    // The origin lies one row up and one pixel to the left, so that column 5 loads columns 4 to 7.
    // The fraction still counts from column 5, which has the weight of index 1.
    const Blocks<T, layout> blocks({src_.row(-1) - elements, src_.step}, column, row);
    const typename Blocks<T, layout>::template Row<4> rows[4] = {
        {blocks, 0}, {blocks, 1}, {blocks, 2}, {blocks, 3}};
    store<part>(dst, written, weightsX, weightsY,
                [&](int i, int k, int c) NUQI_INLINE_LAMBDA { return rows[i][k * elements + c]; });
  }

  template <Part part>
  __attribute__((noinline)) void sampleEdge(const CoordinatesOf<RealOf<T>>& x,
                                            const CoordinatesOf<RealOf<T>>& y, T* dst,
                                            int written) const {
    // Points may lie before pixel 0, where truncated() would take -0.5 to 0 and leave a negative
    // fraction. In Coordinates, floor() takes 3.0 to pixel 3 with fraction 0, and before() to
    // pixel 2 with fraction 1, so that pixels 1 to 4 are read instead of 2 to 5.
    const bool isFloor = border_ == CubicBorder::Constant && !std::is_same_v<T, double>;
    const Integers<T> column = isFloor ? x.floor() : x.before();
    const Integers<T> row = isFloor ? y.floor() : y.before();
    const Weights weightsX = cubicWeightsAt(x.behind(column), coefficients_, Polynomials::Powers);
    const Weights weightsY = cubicWeightsAt(y.behind(row), coefficients_, Polynomials::Powers);
    Real pixels[4][4][elements];
    for (int i = 0; i < 4; ++i) {
      for (int k = 0; k < 4; ++k) {
        // Positions may lie outside the readable pixels here; edge_ knows the bounds and, for a
        // constant border, the pixel to use.
        const auto pixel = edge_.at(moved(column, k - 1), moved(row, i - 1));
        for (int c = 0; c < elements; ++c) pixels[i][k][c] = pixel[c];
      }
    }
    store<part>(dst, written, weightsX, weightsY,
                [&](int i, int k, int c) NUQI_INLINE_LAMBDA { return pixels[i][k][c]; });
  }

  template <CubicSum sum, typename Value>
  static NUQI_INLINE Real sumOf(const Value& value, const Weights& weights) {
    constexpr auto& order = sum.order;
    const auto product = [&](int i)
                             NUQI_INLINE_LAMBDA { return value(order[i]) * weights[order[i]]; };
    const auto add = [&](int i, Real others) NUQI_INLINE_LAMBDA {
      return fused(value(order[i]), weights[order[i]], others);
    };
    // The first product is rounded, and each later one is fused with the sum so far.
    if constexpr (sum.isChain) return add(3, add(2, add(1, product(0))));
    const Real first = sum.fusesFirst ? add(1, product(0)) : product(0) + product(1);
    return first + (sum.fusesSecond ? add(3, product(2)) : product(2) + product(3));
  }

  // Turns the border, known only at run time, into a template argument. A border gets code of its
  // own only if its order differs from the transparent one, which serves all the rest.
  template <Part part, typename Pixel>
  NUQI_INLINE void store(T* dst, int written, const Weights& weightsX, const Weights& weightsY,
                         const Pixel& pixel) const {
    using enum CubicBorder;
    constexpr CubicOrder order = orderOf(part, Transparent);
    const auto storeAs = [&]<CubicBorder border>(std::integral_constant<CubicBorder, border>) {
      storeInOrder<orderOf(part, border)>(dst, written, weightsX, weightsY, pixel);
    };
    // In edge parts the order for InMemory has no effect: such a border takes the transparent one
    // there.
    if constexpr (orderOf(part, InMemory) != order && part < Part::Edge) {
      if (border_ == InMemory) return storeAs(std::integral_constant<CubicBorder, InMemory>());
    }
    if constexpr (orderOf(part, Replicated) != order) {
      if (border_ == Replicated) return storeAs(std::integral_constant<CubicBorder, Replicated>());
    }
    if constexpr (orderOf(part, Constant) != order) {
      if (border_ == Constant) return storeAs(std::integral_constant<CubicBorder, Constant>());
    }
    storeAs(std::integral_constant<CubicBorder, Transparent>());
  }

  template <CubicOrder order, typename Pixel>
  static NUQI_INLINE void storeInOrder(T* dst, int written, const Weights& weightsX,
                                       const Weights& weightsY, const Pixel& pixel) {
    const Weights& along = order.isByRows ? weightsX : weightsY;
    const Weights& across = order.isByRows ? weightsY : weightsX;
    storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
      Real sums[4];
      for (int i = 0; i < 4; ++i) {
        const auto value = [&](int k) NUQI_INLINE_LAMBDA {
          return order.isByRows ? pixel(i, k, c) : pixel(k, i, c);
        };
        // The index i counts columns only if the order isn't by rows; otherwise the exception
        // would fall on a row.
        const bool isOther = i == order.otherColumn && c >= order.otherChannel;
        sums[i] = isOther ? sumOf<order.other>(value, along) : sumOf<order.first>(value, along);
      }
      const auto sumAt = [&](int i) NUQI_INLINE_LAMBDA { return sums[i]; };
      // With a single channel the last is also the first, so secondOfLast alone decides and second
      // is never used.
      const Real sum = c == elements - 1 ? sumOf<order.secondOfLast>(sumAt, across)
                                         : sumOf<order.second>(sumAt, across);
      if constexpr (std::is_floating_point_v<T>) {
        return sum;
      } else {
        // The largest float that 32 bits hold: larger ones would become negative.
        return _mm256_min_ps(_mm256_set1_ps(0x1.fffffep30f), sum);
      }
    });
  }

  // Members are initialized in the order they are declared: edge_ is built from src_, readable_
  // and border_, and must stay behind them.
  Image<const T> src_;
  CubicBorder border_;
  Readable readable_;
  EdgePixels<T, layout> edge_;
  CubicCoefficients<RealOf<T>> coefficients_;
  bool isNarrow_;           // too few pixels for a whole block
  bool mayLackNeighbours_;  // inner pixels may lie at the source's edge
};

// With a transparent border, too, there are pixels at the source's edge.
inline Reach cubicReachOf(const BorderWord& border) {
  // As in borderOf, a border with all sides in memory is ruled out before the test for a
  // transparent one.
  return !border.isAllInMemory() && border.is(nuqBorderTransparent) ? Reach::Outer
                                                                    : reachOf(border);
}

}  // namespace nuqi::warp
