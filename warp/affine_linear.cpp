// Affine warps with linear interpolation between the four pixels around a point.
#include <nuqi/warp_affine.h>

#include "core/convert_loop.h"
#include "warp/linear_sampler.h"
#include "warp/scaling.h"
#include "warp/upright.h"

namespace nuqi::warp {
namespace {

// Whether warps that only scale are resizes.
template <typename T>
constexpr bool areResized = sizeof(T) == 2 || std::is_same_v<T, float>;

// The border's pixel lies beside the source on all sides.
template <typename T, int channels>
void drawScaledEdge(const Tile& tile, const Span& columns, const Span& rows) {
  // The tables start at the first scaled column and row, so a place in the tile must have
  // scaledColumns.first or scaledRows.first taken off before it is looked up. Spans passed in must
  // therefore lie within those of the tables.
  const auto& [x, y, scaledColumns, scaledRows] = *static_cast<const Scaling*>(tile.spec.scaling);
  const NuqSize size = tile.spec.srcSize;
  const Image<const T> src = tile.source<T>();
  // Each of the four neighbours is tested on its own, so a result may mix pixels of the source
  // with the border's. At column -1 both left neighbours are the border's pixel and the right ones
  // come from column 0.
  const auto pixel = [&](int32_t column, int32_t row) {
    const bool isInside = column >= 0 && column < size.width && row >= 0 && row < size.height;
    return isInside ? src.row(row) + int64_t{column} * channels
                    : reinterpret_cast<const T*>(tile.borderPixel);
  };
  for (int32_t row = rows.first; row <= rows.last; ++row) {
    const int32_t sy = y.index[row - scaledRows.first];
    const float fy = static_cast<const float*>(y.fractions)[row - scaledRows.first];
    for (int32_t column = columns.first; column <= columns.last; ++column) {
      const int32_t sx = x.index[column - scaledColumns.first];
      const float fx = static_cast<const float*>(x.fractions)[column - scaledColumns.first];
      const T *const tl = pixel(sx, sy), *const tr = pixel(sx + 1, sy);
      const T *const bl = pixel(sx, sy + 1), *const br = pixel(sx + 1, sy + 1);
      T* const dst = reinterpret_cast<T*>(tile.at(column, row));
      for (int c = 0; c < channels; ++c) {
        // A fraction of 0 gives exactly a. With a = 10, b = 20 and f = 0.25 the result is 10 + 10
        // * 0.25 = 12.5.
        const auto between = [&](float a, float b, float f) { return std::fma(b - a, f, a); };
        const float upper = between(loadElement(tl + c), loadElement(tr + c), fx);
        const float lower = between(loadElement(bl + c), loadElement(br + c), fx);
        const float value = between(upper, lower, fy);
        if constexpr (std::is_same_v<T, float>) {
          storeElement(dst + c, value);
        } else {
          // In the default rounding mode halves go to the even number: 2.5 becomes 2 and 3.5
          // becomes 4.
          storeElement(dst + c, static_cast<T>(std::lrint(value)));
        }
      }
    }
  }
}

// Cuts the tile down to the rectangle that the tables cover, then splits that by cost: results
// whose four neighbours all lie in the source go to resizeScaled, the others to drawScaledEdge.
template <typename T, int channels>
NuqStatus drawScaled(const Tile& tile) {
  const auto& scaling = *static_cast<const Scaling*>(tile.spec.scaling);
  const BorderWord& border = tile.spec.border;
  const bool hasBorder = border.word == nuqBorderConstant;
  Span columns = scaling.columns.within(tile.columns), rows = scaling.rows.within(tile.rows);
  // The same pixels are drawn as in other warps: the tables take in some just beyond the source.
  if (border.word != nuqBorderReplicate && !border.is(nuqBorderConstant)) {
    const RowTable& inner = tile.spec.inner;
    // A warp that only scales has the same columns in each row, so the span of the first row
    // stands for all of them.
    columns = columns.within(inner.of(inner.rows.first));
    rows = rows.within(inner.rows);
  }
  // The whole tile is filled first and the results are drawn over it. This has to stay before the
  // return below, or a tile wholly in the border would be left unfilled.
  if (hasBorder && columns.count() * rows.count() < tile.columns.count() * tile.rows.count()) {
    fillTile(tile);
  }
  if (columns.isEmpty() || rows.isEmpty()) return nuqOk;
  if (!hasBorder) {
    resizeScaled<T, channels>(tile, columns, rows);
    return nuqOk;
  }
  // Results with a neighbour in the border lie at the ends of an axis.
  const auto inside = [](const resize::Axis& axis, Span span, int32_t first) {
    // The neighbour at index + 1 must exist too. With a srcSize of 100, index 98 passes because it
    // reads 98 and 99, while 99 would need 100.
    const auto isInside = [&](int32_t i) {
      return axis.index[i - first] >= 0 && axis.index[i - first] <= axis.srcSize - 2;
    };
    while (!span.isEmpty() && !isInside(span.first)) ++span.first;
    while (!span.isEmpty() && !isInside(span.last)) --span.last;
    // Only the ends are tested, not what lies between them. With a srcSize of 1 no index passes,
    // so first moves beyond last and the span comes back empty.
    return span;
  };
  const Span innerColumns = inside(scaling.x, columns, scaling.columns.first);
  const Span innerRows = inside(scaling.y, rows, scaling.rows.first);
  if (innerColumns.isEmpty() || innerRows.isEmpty()) {
    drawScaledEdge<T, channels>(tile, columns, rows);
    return nuqOk;
  }
  // The strips above and below take the full width, those at the sides only the inner rows, so no
  // pixel is drawn twice. With columns 0 to 99 and inner ones 2 to 97, the sides are 0 to 1 and 98
  // to 99. A side without such pixels gives a span like 0 to -1, for which the loops do nothing.
  drawScaledEdge<T, channels>(tile, columns, {rows.first, innerRows.first - 1});
  drawScaledEdge<T, channels>(tile, {columns.first, innerColumns.first - 1}, innerRows);
  drawScaledEdge<T, channels>(tile, {innerColumns.last + 1, columns.last}, innerRows);
  drawScaledEdge<T, channels>(tile, columns, {innerRows.last + 1, rows.last});
  resizeScaled<T, channels>(tile, innerColumns, innerRows);
  return nuqOk;
}

// Rows of other warps without a turn: the two rows of the source around each of them are brought
// together first.
template <typename T, Layout layout>
class LinearRows {
 public:
  using Sampler = LinearSampler<T, layout>;
  using Coordinates = typename Sampler::Coordinates;

  // The arrays are taken from what rows_ leaves of its areas, so rows_ has to be constructed
  // before them. Each has an entry for every column of the tile, enough for the longest run.
  LinearRows(const Tile& tile, const Sampler& sampler)
      : tile_(tile), sampler_(sampler), rows_(tile) {
    BufferAreas areas = rows_.areas();
    fractions_ = areas.take<Real>(tile.columns.count());
    columns_ = areas.take<int32_t>(tile.columns.count());
  }

  // Returns whether the run has been drawn; on false it is left to the caller. Columns are kept
  // from one row to the next, so one object has to serve all rows of a tile.
  bool draw(const Run& run, AffinePoints& points) {
    if (areResized<T> || !rows_.exist()) return false;
    // Rows farther outside the source than that are all the same.
    const double place = std::clamp(points.row(), -2.0, tile_.spec.srcSize.height + 1.0);
    // With 100 rows, the source rows 250 and 900 both arrive here as 101 and compare as equal.
    if (!run.isInside()) return rows_.copyAbove(run, place);
    // Written as a negation so that a coefficient that is no number is turned away too. The limit
    // also keeps drawGroups within its array.
    if (!(std::abs(tile_.spec.toSource[0][0]) <= mostReduced)) return false;
    // Rounds down to whole groups, as lanes is a power of two: with 8 lanes, 29 pixels give 24 in
    // groups and 5 left.
    const int32_t inGroups = run.count & -lanes, left = run.count - inGroups;
    // Stores pixel and fraction for whole groups. The rest, fewer than lanes, is kept as points in
    // left_ for the sampler.
    const auto find = [&](int32_t i, const double* x, int32_t count) {
      for (; count >= lanes; i += lanes, x += lanes, count -= lanes) {
        const auto [pixel, fraction] = sampler_.columnOf({x, lanes, true});
        std::memcpy(fractions_ + i, &fraction, sizeof fraction);
        std::memcpy(columns_ + i, &pixel, sizeof pixel);
      }
      std::copy_n(x, count, left_);
    };
    // When no columns are found anew, the arrays, left_ and areNeighbours_ all still hold those of
    // an earlier row and are used again together.
    if (rows_.findColumns(run, points, find)) areNeighbours_ = areNeighbours(columns_, inGroups);
    alignas(32) double places[8];
    std::fill_n(places, 8, points.row());
    const Coordinates y(places, lanes, true);
    T* const dst = reinterpret_cast<T*>(tile_.at(run.x, run.y));
    drawGroups(sampler_.rowOf(y), inGroups, dst);
    if (left > 0) {
      const Coordinates x(left_, left, true);
      sampler_.draw(sampler_.find(x, y), dst + int64_t{inGroups} * elements, lanesLeft<T>(left));
    }
    return true;
  }

 private:
  using Real = RealOf<T>;
  static constexpr int elements = elementsOf(layout), lanes = lanesOf<T>;
  // Pixels at a time, and how many pixels of the source there can be for each. From there on most
  // of them would be brought together for nothing.
  static constexpr int32_t atOnce = 256, mostReduced = 3;

  void drawGroups(const typename Sampler::Place& row, int32_t count, T* dst) const {
    const Image<const T> src = tile_.source<T>();
    // All lanes hold the same row, so the first one speaks for them.
    const T* const upper = src.row(static_cast<int32_t>(row.pixel[0]));
    const auto between = [y = row.fraction](Register<Real> a, Register<Real> b) NUQI_INLINE_LAMBDA {
      return toRegister(fma(y, realsOf(b) - realsOf(a), realsOf(a)));
    };
    // At 3 pixels of the source for each result, 256 results span about 255 * 3 = 765 pixels. With
    // the extra ones on both sides that is some 769, and there is room for 258 * 3 = 774.
    Real pixels[(atOnce + 2) * mostReduced * elements];
    for (int32_t i = 0; i < count;) {
      const int32_t end = std::min(i + atOnce, count);
      // Columns run backwards in a mirrored warp, so either end of the piece can be the lowest.
      const auto [low, high] = std::minmax(columns_[i], columns_[end - 1]);
      // Rounding can put a point between these two into the pixel beside.
      const int64_t first = std::max(low - 1, 0);
      // One more for the right neighbour and one for rounding, but never beyond the row: in a
      // width of 100, a high of 98 gives 99.
      const int64_t last = std::min(high + 2, tile_.spec.srcSize.width - 1);
      const Image<const T> part = {upper + first * elements, src.step};
      convertRow(pixels, (last + 1 - first) * elements, between, part.row(0), part.row(1));
      const auto pixelOf = [&](int32_t result) NUQI_INLINE_LAMBDA {
        return pixels + (columns_[result] - first) * elements;
      };
      // If this loop runs, it takes the whole piece and leaves nothing for the one below.
      for (; areNeighbours_ && i < end; i += lanes) {
        drawNeighbours(pixelOf(i), load(fractions_ + i), dst + int64_t{i} * elements);
      }
      for (; i < end; i += lanes) {
        const auto cellAt = [&](int k) NUQI_INLINE_LAMBDA { return pixelOf(i + k); };
        const typename Blocks<Real, layout>::template Row<2> row({0, cellAt}, 0);
        const Reals<T> x = load(fractions_ + i);
        const auto result = [&](int c) NUQI_INLINE_LAMBDA {
          return fma(x, row[c + elements] - row[c], row[c]);
        };
        storePixels<T, layout>(dst + int64_t{i} * elements, allLanes<T>, result);
      }
    }
  }

  // A group whose pixels lie side by side in the source as well.
  static NUQI_INLINE void drawNeighbours(const Real* pixels, Reals<T> x, T* dst) {
#pragma GCC unroll 4
    for (int i = 0; i < elements * lanes; i += lanes) {
      // The fraction of each element's pixel, in words of 32 bits.
      constexpr int words = 8 / lanes;
      // With three channels and 8 lanes, the second register (i = 8) takes the fractions 2, 3, 3,
      // 3, 4, 4, 4, 5. A double is moved as two words: with three channels the first register
      // takes 0, 1, 0, 1, 0, 1, 2, 3, which is the first fraction three times and then the second.
      alignas(32) int32_t places[8];
      for (int k = 0; k < 8; ++k) places[k] = (i + k / words) / elements * words + k % words;
      const __m256i fractions = _mm256_permutevar8x32_epi32(reinterpret_cast<__m256i>(x),
                                                            Register<int32_t>::load(places).bits);
      // The same channel of the next pixel is `elements` further on, which holds for a whole
      // register only because the pixels are side by side.
      const Reals<T> left = load(pixels + i), right = load(pixels + i + elements);
      Elements<T>(fma(realsOf({fractions}), right - left, left)).store(dst + i);
    }
  }

  static NUQI_INLINE Reals<T> realsOf(Register<Real> reals) {
    return reinterpret_cast<Reals<T>>(reals.bits);
  }
  static NUQI_INLINE Reals<T> load(const Real* reals) {
    return realsOf(Register<Real>::load(reals));
  }

  const Tile& tile_;
  const Sampler& sampler_;
  UprightRows rows_;
  // Of the columns in whole groups. Of the others, the points are kept.
  Real* fractions_;
  int32_t* columns_;
  bool areNeighbours_ = false;
  double left_[8] = {};
};

template <typename T, int channels>
NuqStatus drawLinear(const Tile& tile) {
  if constexpr (areResized<T>) {
    if (tile.spec.scaling != nullptr) return drawScaled<T, channels>(tile);
  }
  constexpr Layout layout = channels == 1 ? Layout::C1 : channels == 3 ? Layout::C3 : Layout::C4;
  constexpr bool isDouble = std::is_same_v<T, double>;
  // Groups are 8 points for one channel and 4 for several; doubles halve that to 4 and 2.
  constexpr PointSums sums = {(channels == 1 ? 8 : 4) / (isDouble ? 2 : 1), PointSums::Pair};
  constexpr bool hasSums = std::is_same_v<T, float> ? channels != 4
                           : isDouble               ? channels != 1
                                                    : channels == 1 && std::is_same_v<T, int16_t>;
  const auto isRounded = [](const Run& run) { return hasSums && run.place == Run::Left; };
  const Reach reach = reachOf(tile.spec.border);
  const LinearSampler<T, layout> sampler(tile, /*isAffine=*/true);
  // Keeps references to tile and sampler, so it must not outlive either.
  LinearRows<T, layout> rows(tile, sampler);
  return drawPixels<T, layout>(
      tile, reach, AffinePoints(tile.spec, reach, sums, 1, isRounded, 0, !isDouble), sampler,
      [&](const Run& run, AffinePoints& points) { return rows.draw(run, points); });
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

// The parentheses around drawLinear<T, n> keep its comma from splitting the macro's argument.
#define LINEAR(code, T, n, tellsOutside) \
  NUQI_WARP_AFFINE(Linear, code, T, n, tellsOutside, (drawLinear<T, n>))
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 8u, uint8_t, false)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 16u, uint16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 16s, int16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 32f, float, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 64f, double, false)
