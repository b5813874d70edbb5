// Perspective warps by cubic interpolation between sixteen pixels.
#include "warp/cubic_weights.h"
#include "warp/edge_pixels.h"
#include "warp/perspective.h"

namespace nuqi::warp {
namespace {

// In which order four products are added up: one to the other, or as the sum of two pairs. Sums are
// fused with their last product, but for pairs whose products are both rounded.
struct Sum {
  int order[4];
  // In a chain each further product is fused onto the running sum, so that only the first product
  // is rounded by itself.
  bool isChain;
  // Read for pairs only: {1, 0, 3, 2} with both set gives fma(v0, w0, v1 * w1) + fma(v2, w2, v3 *
  // w3). Where one is false, that pair is the sum of two rounded products.
  bool fusesFirst = true, fusesSecond = true;
};

template <Sum sum, typename Value>
NUQI_INLINE __m256 sumOf(const Value& value, const CubicWeights& weights) {
  constexpr auto& order = sum.order;
  const auto product = [&](int i)
                           NUQI_INLINE_LAMBDA { return value(order[i]) * weights[order[i]]; };
  const auto add = [&](int i, __m256 others) NUQI_INLINE_LAMBDA {
    return _mm256_fmadd_ps(value(order[i]), weights[order[i]], others);
  };
  if constexpr (sum.isChain) return add(3, add(2, add(1, product(0))));
  const __m256 first = sum.fusesFirst ? add(1, product(0)) : product(0) + product(1);
  return first + (sum.fusesSecond ? add(3, product(2)) : product(2) + product(3));
}

// Columns are added up before the four sums are, or rows.
struct Order {
  // By rows, the first sums run along a row with the weights of x, and the second adds up the four
  // rows with those of y.
  bool isByRows;
  Sum first, second;
};

// Picks the order of addition at compile time from element type, layout and part. It decides last
// bits of the result, so a change here changes pixels. isConstant counts only for Part::Edge.
template <typename T, Layout layout>
constexpr Order orderOf(Part part, bool isConstant) {
  constexpr Sum down = {{0, 1, 2, 3}, true}, up = {{3, 2, 1, 0}, true};
  constexpr Sum fromSecond = {{1, 0, 2, 3}, true}, fromLast = {{3, 2, 0, 1}, true};
  constexpr Sum rounded = {{0, 1, 2, 3}, false, false, false};
  constexpr Sum halfRounded = {{1, 0, 2, 3}, false, true, false};
  constexpr Sum fused = {{1, 0, 3, 2}, false};
  constexpr bool isFloat = std::is_same_v<T, float>;
  if (part == Part::Edge) {
    if (layout == Layout::C3) return {false, isConstant ? down : fromSecond, halfRounded};
    if (layout == Layout::C4) return {false, down, sizeof(T) == 2 ? up : fused};
    const Sum ofFloats =
        isConstant ? Sum{{0, 1, 2, 3}, false, false, true} : Sum{{1, 0, 2, 3}, false};
    return {false, isFloat ? ofFloats : fused, rounded};
  }
  if (layout == Layout::C1) return {false, up, rounded};
  if (layout == Layout::C3) return {false, part == Part::OddLast ? fromSecond : down, halfRounded};
  if (part == Part::OddLast) return {true, fromSecond, fromLast};
  return isFloat ? Order{true, down, fromLast} : Order{false, down, fused};
}

template <typename T, Layout layout>
class Cubic {
 public:
  explicit Cubic(const Tile& tile)
      : src_(tile.source<T>()),
        readable_(readableOf(tile.spec)),
        isAllInMemory_(tile.spec.border.isAllInMemory()),
        isConstant_(!isAllInMemory_ && tile.spec.border.is(nuqBorderConstant)),
        edge_(src_, readable_,
              isConstant_ ? reinterpret_cast<const T*>(tile.borderPixel) : nullptr) {
    const auto& [left, top, right, bottom] = readable_;
    ownCubicBCCoeffs(tile.spec.cubicB, tile.spec.cubicC, coefficients_);
    // The bounds are inclusive, so a block of four needs a difference of at least three: columns 0
    // to 2 differ by 2 and are too narrow.
    isNarrow_ = right - left < 3 || bottom - top < 3;
    mayLackFirst_ = !tile.spec.border.leavesPixels() && tile.spec.border.sidesInMemory() != 0;
  }

  template <Part part>
  NUQI_INLINE void sample(const Coordinates& x, const Coordinates& y, T* dst, int written) const {
    if constexpr (part == Part::Edge) return sampleEdge(x, y, dst, written);
    // Some pixels that count as inner ones lack neighbours.
    int edge = 0;
    if (isNarrow_) {
      edge = written;
    } else if (mayLackFirst_) {
      // A point at column 0.4 truncates to 0. Its block would begin at column -1, and sampleInside
      // would move it to column 1 and weight it with a fraction below 0, so it goes to sampleEdge.
      edge = written &
             ~(bitsWithin(x.truncated(), 1, INT32_MAX) & bitsWithin(y.truncated(), 1, INT32_MAX));
    }
    if (edge != 0) sampleEdge(x, y, dst, edge);
    if (edge != written) sampleInside<part>(x, y, dst, written & ~edge);
  }

 private:
  // Gives inclusive bounds. A source 100 pixels wide can be read up to column 99, or up to 100 if
  // its right side is in memory. On the left and at the top, the additional pixel counts only with
  // borders that leave pixels.
  static Readable readableOf(const Spec& spec) {
    const auto has = [&](int32_t side) { return (spec.border.word & side) != 0; };
    const bool isOpen = spec.border.leavesPixels();
    return {isOpen && has(nuqBorderInMemoryLeft) ? -1 : 0,
            isOpen && has(nuqBorderInMemoryTop) ? -1 : 0,
            spec.srcSize.width - !has(nuqBorderInMemoryRight),
            spec.srcSize.height - !has(nuqBorderInMemoryBottom)};
  }

  template <Part part>
  NUQI_INLINE void sampleInside(const Coordinates& x, const Coordinates& y, T* dst,
                                int written) const {
    const auto& [left, top, right, bottom] = readable_;
    // The block spans column - 1 to column + 2, so these limits keep it readable: with columns 0
    // to 9, column lies between 1 and 7. That holds only if isNarrow_ is false.
    const __m256i column = limit(x.truncated(), left + 1, right - 2);
    const __m256i row = limit(y.truncated(), top + 1, bottom - 2);
    const bool isOfPowers =
        part == Part::OddLast && layout == Layout::C4 && (sizeof(T) == 2 || !isAllInMemory_);
    const Polynomials polynomials = isOfPowers ? Polynomials::Powers : Polynomials::Nested;
    const CubicWeights weightsX = cubicWeightsAt(x.behind(column), coefficients_, polynomials);
    const CubicWeights weightsY = cubicWeightsAt(y.behind(row), coefficients_, polynomials);
    // The image starts one row higher and one pixel further left, so that a block begins at the
    // first of the sixteen pixels instead of at the point's own.
    const Blocks<T, layout> blocks({src_.row(-1) - elementsOf(layout), src_.step}, column, row);
    const typename Blocks<T, layout>::template Row<4> rows[4] = {
        {blocks, 0}, {blocks, 1}, {blocks, 2}, {blocks, 3}};
    store<orderOf<T, layout>(part, false)>(dst, written, weightsX, weightsY,
                                           [&](int i, int k, int c) NUQI_INLINE_LAMBDA {
                                             return rows[i][k * elementsOf(layout) + c];
                                           });
  }

  __attribute__((noinline)) void sampleEdge(const Coordinates& x, const Coordinates& y, T* dst,
                                            int written) const {
    // With a constant border a point at -0.3 belongs to column -1 with a fraction of 0.7, so it
    // blends the border's value with the first pixel.
    const __m256i column = isConstant_ ? x.floor() : x.before();
    const __m256i row = isConstant_ ? y.floor() : y.before();
    const CubicWeights weightsX =
        cubicWeightsAt(x.behind(column), coefficients_, Polynomials::Powers);
    const CubicWeights weightsY = cubicWeightsAt(y.behind(row), coefficients_, Polynomials::Powers);
    __m256 pixels[4][4][elementsOf(layout)];
    for (int i = 0; i < 4; ++i) {
      for (int k = 0; k < 4; ++k) {
        const auto pixel = edge_.at(_mm256_add_epi32(column, _mm256_set1_epi32(k - 1)),
                                    _mm256_add_epi32(row, _mm256_set1_epi32(i - 1)));
        for (int c = 0; c < elementsOf(layout); ++c) pixels[i][k][c] = pixel[c];
      }
    }
    const auto pixel = [&](int i, int k, int c) NUQI_INLINE_LAMBDA { return pixels[i][k][c]; };
    // The order of addition is a template argument, so the choice made at run time needs two
    // calls.
    if (isConstant_) {
      store<orderOf<T, layout>(Part::Edge, true)>(dst, written, weightsX, weightsY, pixel);
    } else {
      store<orderOf<T, layout>(Part::Edge, false)>(dst, written, weightsX, weightsY, pixel);
    }
  }

  template <Order order, typename Pixel>
  static NUQI_INLINE void store(T* dst, int written, const CubicWeights& weightsX,
                                const CubicWeights& weightsY, const Pixel& pixel) {
    const CubicWeights& along = order.isByRows ? weightsX : weightsY;
    const CubicWeights& across = order.isByRows ? weightsY : weightsX;
    storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
      __m256 sums[4];
      for (int i = 0; i < 4; ++i) {
        // pixel takes the row first. By columns, sums[i] therefore adds up pixel(0, i, c) to
        // pixel(3, i, c) with the weights of y, and the sum below uses those of x.
        sums[i] = sumOf<order.first>(
            [&](int k)
                NUQI_INLINE_LAMBDA { return order.isByRows ? pixel(i, k, c) : pixel(k, i, c); },
            along);
      }
      // For integers, a sum of 3e9 is lowered to 2147483520. The sum is the second operand of the
      // minimum, which returns that operand if one is not a number.
      const __m256 sum =
          sumOf<order.second>([&](int i) NUQI_INLINE_LAMBDA { return sums[i]; }, across);
      // The largest float that 32 bits hold: larger ones would become negative.
      return std::is_same_v<T, float> ? sum : _mm256_min_ps(_mm256_set1_ps(0x1.fffffep30f), sum);
    });
  }

  // Members are initialized in this order, and edge_ is built from the ones above it, so it has to
  // stay below them.
  Image<const T> src_;
  Readable readable_;
  bool isAllInMemory_, isConstant_;
  EdgePixels<T, layout> edge_;
  CubicCoefficients coefficients_;
  bool isNarrow_;      // too few pixels for a whole block
  bool mayLackFirst_;  // inner pixels may lie before the first whole block
};

// Not inlined where the rounding of small numbers is set.
template <typename T, Layout layout>
__attribute__((noinline)) NuqStatus drawCubic(const Tile& tile) {
  const BorderWord border = tile.spec.border;
  // With a transparent border, too, there are pixels at the source's edge.
  const Reach reach =
      !border.isAllInMemory() && border.is(nuqBorderTransparent) ? Reach::Outer : reachOf(border);
  return drawPixels<T, layout>(tile, reach, PerspectivePoints(tile), Cubic<T, layout>(tile));
}

}  // namespace
}  // namespace nuqi::warp

PERSPECTIVE_WARPS(Cubic, nuqi::warp::drawCubic)
