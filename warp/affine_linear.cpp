// Affine warps with linear interpolation between the four pixels around a point.
#include <nuqi/warp_affine.h>

#include "warp/affine_points.h"
#include "warp/linear_sampler.h"
#include "warp/scaling.h"

namespace nuqi::warp {
namespace {

// The border's pixel lies beside the source on all sides.
template <typename T, int channels>
void drawScaledEdge(const Tile& tile, const Span& columns, const Span& rows) {
  const auto& [x, y, scaledColumns, scaledRows] = *static_cast<const Scaling*>(tile.spec.scaling);
  const NuqSize size = tile.spec.srcSize;
  const Image<const T> src = tile.source<T>();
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
  const BorderWord& border = tile.spec.border;
  const bool hasBorder = border.word == nuqBorderConstant;
  Span columns = scaling.columns.within(tile.columns), rows = scaling.rows.within(tile.rows);
  // The same pixels are drawn as in other warps: the tables take in some just beyond the source.
  if (border.word != nuqBorderReplicate && !border.is(nuqBorderConstant)) {
    const RowTable& inner = tile.spec.inner;
    columns = columns.within(inner.of(inner.rows.first));
    rows = rows.within(inner.rows);
  }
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
  resizeScaled<T, channels>(tile, innerColumns, innerRows);
  return nuqOk;
}

template <typename T, int channels>
NuqStatus drawLinear(const Tile& tile) {
  if constexpr (sizeof(T) == 2 || std::is_same_v<T, float>) {
    if (tile.spec.scaling != nullptr) return drawScaled<T, channels>(tile);
  }
  constexpr Layout layout = channels == 1 ? Layout::C1 : channels == 3 ? Layout::C3 : Layout::C4;
  constexpr bool isDouble = std::is_same_v<T, double>;
  constexpr PointSums sums = {(channels == 1 ? 8 : 4) / (isDouble ? 2 : 1), PointSums::Pair};
  constexpr bool hasSums = std::is_same_v<T, float> ? channels != 4
                           : isDouble               ? channels != 1
                                                    : channels == 1 && std::is_same_v<T, int16_t>;
  const auto isRounded = [](const Run& run) { return hasSums && run.place == Run::Left; };
  const Reach reach = reachOf(tile.spec.border);
  return drawPixels<T, layout>(tile, reach,
                               AffinePoints(tile.spec, reach, sums, 1, isRounded, 0, !isDouble),
                               LinearSampler<T, layout>(tile, /*isAffine=*/true));
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

#define LINEAR(code, T, n, tellsOutside) \
  NUQI_WARP_AFFINE(Linear, code, T, n, tellsOutside, (drawLinear<T, n>))
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 8u, uint8_t, false)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 16u, uint16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 16s, int16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 32f, float, true)
NUQI_WARP_AFFINE_LAYOUTS(LINEAR, 64f, double, false)
