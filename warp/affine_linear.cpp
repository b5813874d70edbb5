// Affine warps with linear interpolation between the four pixels around a point.
#include <nuqi/warp_affine.h>

#include "warp/affine_points.h"
#include "warp/lanes.h"
#include "warp/scaling.h"

namespace nuqi::warp {
namespace {

// Where a pixel lies decides how floats are grouped.
enum class Place {
  Groups,  // of a run inside the source
  Four,    // and what is left of it: four pixels
  Single,  // and one
  Replicated,
  Constant,  // around the source, with neighbours from the border
  WideInside,
  WideReplicated,
  WideConstant
};
constexpr bool isWide(Place place) {
  return place >= Place::WideInside;
}
constexpr bool isInside(Place place) {
  return place <= Place::Single || place == Place::WideInside;
}
constexpr bool isConstant(Place place) {
  return place == Place::Constant || place == Place::WideConstant;
}

// Two pixels above one another are brought together first, or two beside one another.
enum class Order {
  Columns,         // all steps fused
  ColumnsRounded,  // the last product rounded
  Rows,            // all steps fused
  RowsByChange     // the lower row as what it adds to the upper one
};

template <typename T, int channels>
constexpr Order orderOf(Place place, int channel) {
  constexpr bool isDouble = std::is_same_v<T, double>;
  const bool isThirdOfThree = channels == 3 && channel == 2;
  if (place == Place::WideConstant) {
    const bool isByChange = channels == 1 || (channels == 3 && std::is_same_v<T, float>) ||
                            (isThirdOfThree && (isDouble || sizeof(T) == 1));
    return isByChange ? Order::RowsByChange : Order::Rows;
  }
  if (isWide(place)) return Order::RowsByChange;
  if (place == Place::Groups) return Order::Columns;
  if (place == Place::Four) {
    return channels == 1 && std::is_unsigned_v<T> ? Order::Rows : Order::Columns;
  }
  return channels == 1 || (isDouble && isThirdOfThree) ? Order::ColumnsRounded : Order::Columns;
}

template <typename T, typename Real>
NUQI_INLINE Real blend(Order order, Real tl, Real tr, Real bl, Real br, Real x, Real y) {
  if (order == Order::Columns || order == Order::ColumnsRounded) {
    const Real left = fused(y, bl - tl, tl), right = fused(y, br - tr, tr);
    return order == Order::Columns ? fused(x, right - left, left) : left + (right - left) * x;
  }
  const Real top = fused(x, tr - tl, tl);
  if (order == Order::Rows) return fused(y, fused(x, br - bl, bl) - top, top);
  const Real change =
      std::is_integral_v<T> ? fused(x, br - bl, -top) + bl : fused(x, br - bl, bl - top);
  return fused(y, change, top);
}

// Along one axis: the first of the two neighbours of some points, and how far a point is from it.
template <typename T, Place place>
struct Neighbours {
  Integers<T> index;
  Reals<T> fraction;

  NUQI_INLINE Neighbours(const double* points, int32_t last) {
    if constexpr (std::is_same_v<T, double>) {
      find(points, last, index, fraction);
    } else if constexpr (std::is_same_v<T, uint8_t> && place <= Place::Single) {
      const __m256 point = _mm256_set_m128(_mm256_cvtpd_ps(_mm256_load_pd(points + 4)),
                                           _mm256_cvtpd_ps(_mm256_load_pd(points)));
      index = limit(toIntegers(point), 0, last - 1);
      fraction = point - toReals(index);
    } else {
      __m128i low, high;
      __m256d lowFraction, highFraction;
      find(points, last, low, lowFraction);
      find(points + 4, last, high, highFraction);
      index = _mm256_set_m128i(high, low);
      fraction = _mm256_set_m128(_mm256_cvtpd_ps(highFraction), _mm256_cvtpd_ps(lowFraction));
    }
    if constexpr (place == Place::Replicated) fraction = fraction > 0 ? fraction : Reals<T>{};
  }

 private:
  // Only rounding leaves points of runs inside beyond the last pixels. Others may be anywhere; from
  // two pixels beyond the source on, they are all the same.
  static NUQI_INLINE void find(const double* points, int32_t last, __m128i& index,
                               __m256d& fraction) {
    __m256d point = _mm256_load_pd(points);
    if constexpr (isInside(place)) {
      index = limit(toIntegers(point), 0, last - 1);
    } else {
      point = _mm256_min_pd(_mm256_max_pd(point, _mm256_set1_pd(-2)), _mm256_set1_pd(last + 2));
      index = toIntegers(place == Place::Replicated ? point : _mm256_floor_pd(point));
    }
    fraction = point - toReals(index);
  }
};

// The pixels around some points that needn't all lie in the source.
template <typename T, bool isConstant>
class EdgePixels {
 public:
  NUQI_INLINE EdgePixels(Integers<T> column, Integers<T> row, int32_t lastColumn, int32_t lastRow)
      : x_(column, lastColumn), y_(row, lastRow) {}

  // Moves the four pixels of a block within the source to where the neighbours are, and takes the
  // border's value for those outside.
  NUQI_INLINE void move(Reals<T>& tl, Reals<T>& tr, Reals<T>& bl, Reals<T>& br,
                        Reals<T> border) const {
    y_.move(tl, bl);
    y_.move(tr, br);
    x_.move(tl, tr);
    x_.move(bl, br);
    if constexpr (isConstant) {
      const auto hide = [&](Reals<T>& pixel, const auto& outside, const auto& alsoOutside) {
        pixel = (outside | alsoOutside) != 0 ? border : pixel;
      };
      hide(tl, x_.firstOutside, y_.firstOutside);
      hide(tr, x_.secondOutside, y_.firstOutside);
      hide(bl, x_.firstOutside, y_.secondOutside);
      hide(br, x_.secondOutside, y_.secondOutside);
    }
  }

 private:
  using Mask = decltype(Reals<T>{} > Reals<T>{});

  struct Axis {
    Mask beforeFirst, atLast;  // the second neighbour is the first pixel, the first the last
    Mask firstOutside, secondOutside;

    NUQI_INLINE Axis(Integers<T> index, int32_t last) {
      const Reals<T> place = toReals(index);
      const auto end = static_cast<RealOf<T>>(last);
      beforeFirst = place < 0;
      atLast = place >= end;
      firstOutside = (place < 0) | (place > end);
      secondOutside = (place < -1) | (place >= end);
    }
    NUQI_INLINE void move(Reals<T>& first, Reals<T>& second) const {
      const Reals<T> a = first, b = second;
      first = atLast ? b : a;
      second = beforeFirst ? a : b;
    }
  };

  Axis x_, y_;
};

// Draws lanes of pixels, those whose bit is set.
template <typename T, int channels, Place place>
NUQI_INLINE void drawLanes(const Tile& tile, const double* x, const double* y, T* dst,
                           int written) {
  constexpr Layout layout = channels == 1 ? Layout::C1 : channels == 3 ? Layout::C3 : Layout::C4;
  const int32_t lastColumn = tile.spec.srcSize.width - 1, lastRow = tile.spec.srcSize.height - 1;
  const Neighbours<T, place> column(x, lastColumn), row(y, lastRow);
  const Image<const T> src = {reinterpret_cast<const T*>(tile.src.pixels), tile.src.step};
  const Blocks<T, layout> blocks(src, limit(column.index, 0, lastColumn - 1),
                                 limit(row.index, 0, lastRow - 1));
  const typename Blocks<T, layout>::template Row<2> upper(blocks, 0), lower(blocks, 1);
  const EdgePixels<T, isConstant(place)> edge(column.index, row.index, lastColumn, lastRow);
  storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
    Reals<T> tl = upper[c], tr = upper[c + channels], bl = lower[c], br = lower[c + channels];
    if constexpr (!isInside(place)) {
      const auto value = loadElement(reinterpret_cast<const T*>(tile.borderPixel) + c);
      edge.move(tl, tr, bl, br, static_cast<RealOf<T>>(value) + Reals<T>{});
    }
    return blend<T>(orderOf<T, channels>(place, c), tl, tr, bl, br, column.fraction, row.fraction);
  });
}

template <typename T, int channels, Place place>
void drawBlock(const Tile& tile, const PointBlock& block, int32_t count, T* dst) {
  constexpr int lanes = lanesOf<T>;
  int32_t i = 0;
  for (; i + lanes <= count; i += lanes) {
    drawLanes<T, channels, place>(tile, block.x + i, block.y + i, dst + i * channels, allLanes<T>);
  }
  const int left = count - i;
  if (left == 0) return;
  const auto drawRest = [&]<Place rest>(std::integral_constant<Place, rest>, int written) {
    drawLanes<T, channels, rest>(tile, block.x + i, block.y + i, dst + i * channels, written);
  };
  drawRest(std::integral_constant<Place, place>(), (1 << left) - 1);
  // Pixels that are grouped in another way are drawn again.
  constexpr int lastChannel = channels - 1;
  if constexpr (place == Place::Groups) {
    constexpr auto order = orderOf<T, channels>;
    if constexpr (order(Place::Four, 0) != order(place, 0)) {
      if ((left & 4) != 0) drawRest(std::integral_constant<Place, Place::Four>(), 0x0F);
    }
    if constexpr (order(Place::Single, lastChannel) != order(place, lastChannel)) {
      if ((left & 1) != 0)
        drawRest(std::integral_constant<Place, Place::Single>(), 1 << (left - 1));
    }
  }
}

// The border's pixel lies beside the source on all sides.
template <typename T, int channels>
void drawScaledEdge(const Tile& tile, const Span& columns, const Span& rows) {
  const auto& [x, y, scaledColumns, scaledRows] = *static_cast<const Scaling*>(tile.spec.scaling);
  const auto [width, height] = tile.spec.srcSize;
  const Image<const T> src = tile.source<T>();
  const auto pixel = [&](int32_t column, int32_t row) {
    const bool isInside = column >= 0 && column < width && row >= 0 && row < height;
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
        const auto between = [&](float a, float b, float f) { return std::fma(b - a, f, a); };
        const float upper = between(loadElement(tl + c), loadElement(tr + c), fx);
        const float lower = between(loadElement(bl + c), loadElement(br + c), fx);
        const float value = between(upper, lower, fy);
        if constexpr (std::is_same_v<T, float>) {
          storeElement(dst + c, value);
        } else {
          storeElement(dst + c, static_cast<T>(std::lrint(value)));
        }
      }
    }
  }
}

template <typename T, int channels>
NuqStatus drawScaled(const Tile& tile) {
  const auto& scaling = *static_cast<const Scaling*>(tile.spec.scaling);
  const Span columns = scaling.columns.within(tile.columns), rows = scaling.rows.within(tile.rows);
  const bool hasBorder = tile.spec.border.word == nuqBorderConstant;
  if (hasBorder && columns.count() * rows.count() < tile.columns.count() * tile.rows.count()) {
    fillTile(tile);
  }
  if (columns.isEmpty() || rows.isEmpty()) return nuqOk;
  if (!hasBorder) {
    resizeScaled<T, channels, 2>(tile, columns, rows);
    return nuqOk;
  }
  // Results with a neighbour in the border lie at the ends of an axis.
  const auto inside = [](const resize::Axis& axis, Span span, int32_t first) {
    const auto isInside = [&](int32_t i) {
      return axis.index[i - first] >= 0 && axis.index[i - first] <= axis.srcSize - 2;
    };
    while (!span.isEmpty() && !isInside(span.first)) ++span.first;
    while (!span.isEmpty() && !isInside(span.last)) --span.last;
    return span;
  };
  const Span innerColumns = inside(scaling.x, columns, scaling.columns.first);
  const Span innerRows = inside(scaling.y, rows, scaling.rows.first);
  if (innerColumns.isEmpty() || innerRows.isEmpty()) {
    drawScaledEdge<T, channels>(tile, columns, rows);
    return nuqOk;
  }
  drawScaledEdge<T, channels>(tile, columns, {rows.first, innerRows.first - 1});
  drawScaledEdge<T, channels>(tile, {columns.first, innerColumns.first - 1}, innerRows);
  drawScaledEdge<T, channels>(tile, {innerColumns.last + 1, columns.last}, innerRows);
  drawScaledEdge<T, channels>(tile, columns, {innerRows.last + 1, rows.last});
  resizeScaled<T, channels, 2>(tile, innerColumns, innerRows);
  return nuqOk;
}

template <typename T, int channels>
NuqStatus drawLinear(const Tile& tile) {
  if constexpr (sizeof(T) == 2 || std::is_same_v<T, float>) {
    if (tile.spec.scaling != nullptr) return drawScaled<T, channels>(tile);
  }
  constexpr bool isDouble = std::is_same_v<T, double>;
  constexpr int group = (channels == 1 ? 8 : 4) / (isDouble ? 2 : 1);
  constexpr Start left =
      (channels == 1 && (std::is_same_v<T, int16_t> || std::is_same_v<T, float>)) ||
              (channels == 3 && std::is_floating_point_v<T>) || (channels == 4 && isDouble)
          ? Start::Sum
          : Start::Single;
  const Reach reach = reachOf(tile.spec.border);
  const bool isReplicated = reach == Reach::Tile;
  return drawRuns(
      tile, reach, AffinePoints(tile.spec, !isDouble), [&](const Run& run, AffinePoints& points) {
        T* const dst = reinterpret_cast<T*>(tile.at(run.x, run.y));
        const auto drawAs = [&]<Place place>(std::integral_constant<Place, place>) {
          return [&tile, dst](const PointBlock& block, int32_t first, int32_t count) {
            drawBlock<T, channels, place>(tile, block, count, dst + int64_t{first} * channels);
          };
        };
#define AS(place) drawAs(std::integral_constant<Place, Place::place>())
        if (tile.hasWideSteps()) {
          if (run.isInside()) {
            points.forEachBlock<1, Start::Carried>(run, 0, AS(WideInside));
          } else if (isReplicated) {
            points.forEachBlock<1, Start::Carried>(run, 0, AS(WideReplicated));
          } else {
            points.forEachBlock<1, Start::Carried>(run, 0, AS(WideConstant));
          }
        } else if (run.isInside()) {
          points.forEachBlock<group, Start::Pair>(run, 0, AS(Groups));
        } else if (!isReplicated) {
          points.forEachBlock<1, Start::Single>(run, 0, AS(Constant));
        } else if (run.place == Run::Left) {
          points.forEachBlock<1, left>(run, 0, AS(Replicated));
        } else {
          points.forEachBlock<1, Start::Single>(run, 0, AS(Replicated));
        }
#undef AS
      });
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

#define LINEAR(code, T, n, tellsOutside) \
  WARP_AFFINE(Linear, code, T, n, tellsOutside, (drawLinear<T, n>))
WARP_AFFINE_LAYOUTS(LINEAR, 8u, uint8_t, false)
WARP_AFFINE_LAYOUTS(LINEAR, 16u, uint16_t, true)
WARP_AFFINE_LAYOUTS(LINEAR, 16s, int16_t, true)
WARP_AFFINE_LAYOUTS(LINEAR, 32f, float, true)
WARP_AFFINE_LAYOUTS(LINEAR, 64f, double, false)
