// Affine warps with cubic interpolation between sixteen pixels.
#include <nuqi/warp_affine.h>

#include "core/float_environment.h"
#include "warp/affine_points.h"
#include "warp/cubic.h"
#include "warp/scaling.h"

namespace nuqi::warp {
namespace {

// Draws affine warps with cubic interpolation for one, three or four channels. The macros at the
// end pass on drawCubic, which sets the float environment and then sends tiles with a scaling to
// drawScaled and the others to drawSampled. drawScaled resizes the middle of a tile and sends the
// frame around it back through drawSampled, which joins the points of the warp with a cubic
// sampler. orderOfDoubles and orderOf choose the order of the sums by element type, layout, part
// and border, because floating-point sums round differently in another order.
template <typename T, Layout layout>
constexpr CubicOrder orderOfDoubles(Part part, CubicBorder border) {
  using namespace cubic_sums;
  constexpr CubicSum crossed = {{2, 0, 3, 1}, false};
  // Relies on the order of the enumerators of Part: those before Edge count as inside.
  const bool isInside = part < Part::Edge, isConstant = border == CubicBorder::Constant;
  if (layout == Layout::C1) {
    const CubicSum atEdge = {{isConstant ? 0 : 1, isConstant ? 1 : 0, 2, 3}, false, !isConstant};
    return {false, isInside ? up : atEdge, crossed};
  }
  if (layout == Layout::C3) {
    const CubicSum across = {{3, 1, 2, 0}, true}, acrossLast = {{3, 1, 2, 0}, false};
    return CubicOrder(false, isInside ? fromSecond : down, across).withLast(acrossLast);
  }
  if (isInside) return {false, fromSecond, border == CubicBorder::InMemory ? fromLast : pairs};
  if (border == CubicBorder::Transparent) return {false, fromSecond, pairs};
  if (isConstant) return {false, down, pairs};
  return CubicOrder(false, fromSecond, pairs).withColumn(3, 2, {{2, 1, 0, 3}, true});
}

// Serves as a template argument of Cubic, so it must stay constexpr. Doubles branch off first and
// inside parts take insideOrder, so the lines after that only decide about edges.
template <typename T, Layout layout>
constexpr CubicOrder orderOf(Part part, CubicBorder border) {
  using namespace cubic_sums;
  if (std::is_same_v<T, double>) return orderOfDoubles<T, layout>(part, border);
  if (part < Part::Edge) return insideOrder<T, layout>(part);
  // With a transparent border, the part below gets the same order as the other edges.
  const bool isBelow = part == Part::EdgeBelow && border != CubicBorder::Transparent;
  if (std::is_same_v<T, float>) {
    if (layout == Layout::C1) return {false, {{1, 0, 2, 3}, false}, rounded};
    if (layout == Layout::C3) return {false, down, halfRounded};
    const bool isChain = isBelow && border == CubicBorder::Replicated;
    return CubicOrder(false, fromSecond, isChain ? fromLast : pairs)
        .withColumn(1, 0, {{2, 1, 0, 3}, true});
  }
  if (layout == Layout::C1) {
    return {false, isBelow ? CubicSum{{0, 1, 2, 3}, false} : pairs, rounded};
  }
  if (layout == Layout::C4) {
    // For 16-bit elements the part makes no difference here. Bytes take fromLast below and pairs
    // at the other edges.
    return {false, down, sizeof(T) == 2 ? up : isBelow ? fromLast : pairs};
  }
  return {false, border == CubicBorder::Constant ? down : fromSecond, halfRounded};
}

// If there are pixels in memory on some sides, a constant border has no table of outer pixels.
Reach availableReach(const BorderWord& border) {
  const bool lacksTable = !border.leavesPixels() && border.sidesInMemory() != 0;
  return lacksTable ? Reach::Tile : cubicReachOf(border);
}

// Not inlined into the scope that sets flush to zero (core/float_environment.h).
template <typename T, Layout layout>
__attribute__((noinline)) NuqStatus drawSampled(const Tile& tile) {
  // This gives 4 for one channel and 2 for other layouts, halved for doubles. Three or four
  // channels of doubles thus get 1, which leaves nothing to pair, so they use Single.
  constexpr int group = (layout == Layout::C1 ? 4 : 2) / (std::is_same_v<T, double> ? 2 : 1);
  constexpr PointSums sums = {group, group > 1 ? PointSums::Pair : PointSums::Single, false};
  const auto isRounded = [](const Run& run) {
    const bool isLeft = run.place == Run::Left && !run.isAbove;
    return run.isBelow || (isLeft && layout != Layout::C3);
  };
  // The points and the pixels must be given the same reach, so it is found once.
  const Reach reach = availableReach(tile.spec.border);
  return drawPixels<T, layout>(tile, reach, AffinePoints(tile.spec, reach, sums, 1, isRounded),
                               Cubic<T, layout, orderOf<T, layout>>(tile));
}

// Resizes the results whose taps all lie in the source, then draws a frame around them. At the left
// and the right, the frame includes their first and last column.
template <typename T, Layout layout>
__attribute__((noinline)) NuqStatus drawScaled(const Tile& tile) {
  const auto& scaling = *static_cast<const Scaling*>(tile.spec.scaling);
  const Span columns = scaling.columns.intersection(tile.columns),
             rows = scaling.rows.intersection(tile.rows);
  // A middle with fewer than 33 columns or rows isn't resized, and the whole tile is sampled
  // instead.
  if (columns.count() < 33 || rows.count() < 33) return drawSampled<T, layout>(tile);
  // This must come before the frame, whose side parts overwrite the first and last resized column.
  resizeScaled<T, elementsOf(layout)>(tile, columns, rows);
  const auto drawPart = [&](const Span& partColumns, const Span& partRows) {
    // If the middle starts at row 0 of the tile, the part above is {0, -1}, which is empty.
    if (partRows.isEmpty()) return;
    Tile part = tile;
    part.columns = partColumns, part.rows = partRows;
    drawSampled<T, layout>(part);
  };
  drawPart(tile.columns, {tile.rows.first, rows.first - 1});
  // With tile columns 0 to 99 and resized columns 2 to 97, the sides are 0 to 2 and 97 to 99. If
  // the middle starts at the tile's first column, there is no left part and that column stays
  // resized.
  if (columns.first > tile.columns.first) drawPart({tile.columns.first, columns.first}, rows);
  if (columns.last < tile.columns.last) drawPart({columns.last, tile.columns.last}, rows);
  drawPart(tile.columns, {rows.last + 1, tile.rows.last});
  return nuqOk;
}

template <typename T, int channels>
NuqStatus drawCubic(const Tile& tile) {
  constexpr Layout layout = channels == 1 ? Layout::C1 : channels == 3 ? Layout::C3 : Layout::C4;
  // The scope lasts until drawing returns, so it covers both paths below.
  const FloatScope scope(flushSubnormals);
  if constexpr (!std::is_same_v<T, double>) {
    if (tile.spec.scaling != nullptr) return drawScaled<T, layout>(tile);
  }
  return drawSampled<T, layout>(tile);
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

// The parentheses around the function keep the comma between its template arguments from splitting
// the macro's argument.
#define CUBIC(code, T, n, warnsIfOutside) \
  NUQI_WARP_AFFINE(Cubic, code, T, n, warnsIfOutside, (drawCubic<T, n>))
NUQI_WARP_AFFINE_LAYOUTS(CUBIC, 8u, uint8_t, true)
NUQI_WARP_AFFINE_LAYOUTS(CUBIC, 16u, uint16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(CUBIC, 16s, int16_t, true)
NUQI_WARP_AFFINE_LAYOUTS(CUBIC, 32f, float, true)
NUQI_WARP_AFFINE_LAYOUTS(CUBIC, 64f, double, true)
