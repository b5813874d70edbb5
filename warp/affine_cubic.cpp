// Affine warps by cubic interpolation between sixteen pixels.
#include <nuqi/warp_affine.h>

#include "core/float_environment.h"
#include "warp/affine_points.h"
#include "warp/cubic.h"
#include "warp/scaling.h"

namespace nuqi::warp {
namespace {

// Floating-point sums round differently in another order, so the order of the sixteen terms is
// chosen for each layout, part and border. It must stay constexpr, as drawPixels hands orderOf to
// Cubic as a template argument.
template <typename T, Layout layout>
constexpr CubicOrder orderOfDoubles(Part part, CubicBorder border) {
  using namespace cubic_sums;
  constexpr CubicSum crossed = {{2, 0, 3, 1}, false};
  // This leans on the order of the enumerators of Part: whatever stands before Edge counts as
  // inside.
  const bool isInside = part < Part::Edge, isConstant = border == CubicBorder::Constant;
  if (layout == Layout::C1) {
    // A constant border starts with indices 0, 1, and the other borders with 1, 0; both go on with
    // 2, 3.
    const CubicSum atEdge = {{isConstant ? 0 : 1, isConstant ? 1 : 0, 2, 3}, false, !isConstant};
    return {false, isInside ? up : atEdge, crossed};
  }
  if (layout == Layout::C3) {
    const CubicSum across = {{3, 1, 2, 0}, true}, acrossLast = {{3, 1, 2, 0}, false};
    return CubicOrder(false, isInside ? fromSecond : down, across).withLast(acrossLast);
  }
  // Of the layouts that drawCubic asks for, only C4 gets this far.
  if (isInside) return {false, fromSecond, border == CubicBorder::InMemory ? fromLast : pairs};
  if (border == CubicBorder::Transparent) return {false, fromSecond, pairs};
  if (isConstant) return {false, down, pairs};
  return CubicOrder(false, down, pairs).withColumn(3, 2, {{2, 1, 0, 3}, true});
}

template <typename T, Layout layout>
constexpr CubicOrder orderOf(Part part, CubicBorder border) {
  using namespace cubic_sums;
  // Doubles leave here, but this is a plain if, so the rest is still instantiated for them and has
  // to compile.
  if (std::is_same_v<T, double>) return orderOfDoubles<T, layout>(part, border);
  if (part < Part::Edge) return insideOrder<T, layout>(part);
  // With a transparent border, runs below are summed like the other edges.
  const bool isBelow = part == Part::EdgeBelow && border != CubicBorder::Transparent;
  if (std::is_same_v<T, float>) {
    if (layout == Layout::C1) return {false, {{1, 0, 2, 3}, false}, rounded};
    if (layout == Layout::C3) return {false, down, halfRounded};
    const bool isChain = isBelow && border == CubicBorder::Replicated;
    return CubicOrder(false, fromSecond, isChain ? fromLast : pairs)
        .withColumn(1, 0, {{2, 1, 0, 3}, true});
  }
  // From here on the elements are integers.
  if (layout == Layout::C1) {
    return {false, isBelow ? CubicSum{{0, 1, 2, 3}, false} : pairs, rounded};
  }
  if (layout == Layout::C4) return {false, down, up};
  return {false, border == CubicBorder::Constant ? down : fromSecond, halfRounded};
}

// Samples the points of a block. Only the last one of a run may have an odd number.
template <typename T, Layout layout, Part part, typename Sampler>
void sampleBlock(const Sampler& sampler, const PointBlock& block, int32_t count, T* dst) {
  constexpr int lanes = lanesOf<T>;
  for (int32_t i = 0; i < count; i += lanes, dst += lanes * elementsOf(layout)) {
    const CoordinatesOf<RealOf<T>> x(block.x + i), y(block.y + i);
    const int32_t left = count - i;
    // One bit for each pixel that may be written. With 3 pixels left and more lanes than that,
    // this is (1 << 3) - 1 = 7, so pixels beyond the run stay as they are.
    int written = left < lanes ? (1 << left) - 1 : allLanes<T>;
    // An odd last pixel inside is sampled on its own as OddLast. With 3 left, last is 4 and
    // written shrinks from 7 to 3; with 1 left nothing remains, and the second call is skipped.
    if (part == Part::Inside && left < lanes && left % 2 == 1) {
      const int last = 1 << (left - 1);
      sampler.template sample<Part::OddLast>(x, y, dst, last);
      written &= ~last;
    }
    if (written != 0) sampler.template sample<part>(x, y, dst, written);
  }
}

// Not inlined where the rounding of small numbers is set.
template <typename T, Layout layout>
__attribute__((noinline)) NuqStatus drawPixels(const Tile& tile) {
  // 4 points for one channel and 2 for more, halved for doubles: 2 and 1. Only a group above 1 can
  // start as a pair.
  constexpr int group = (layout == Layout::C1 ? 4 : 2) / (std::is_same_v<T, double> ? 2 : 1);
  const Reach reach = cubicReachOf(tile.spec.border);
  const Cubic<T, layout, orderOf<T, layout>> sampler(tile);
  return drawRuns(tile, reach, AffinePoints(tile.spec), [&](const Run& run, AffinePoints& points) {
    T* const dst = reinterpret_cast<T*>(tile.at(run.x, run.y));
    // Carries the part in the argument's type, so that each kind of run gets a sampleBlock
    // compiled for it. The block's first counts pixels from the start of the run, hence the factor
    // of elements.
    const auto sampleAs = [&]<Part part>(std::integral_constant<Part, part>) {
      return [&, dst](const PointBlock& block, int32_t first, int32_t count) {
        sampleBlock<T, layout, part>(sampler, block, count,
                                     dst + int64_t{first} * elementsOf(layout));
      };
    };
    const auto edge = sampleAs(std::integral_constant<Part, Part::Edge>());
    const auto edgeBelow = sampleAs(std::integral_constant<Part, Part::EdgeBelow>());
    if (run.isInside()) {
      constexpr Start start = group > 1 ? Start::Pair : Start::Single;
      points.forEachBlock<group, start, false>(
          run, 0, sampleAs(std::integral_constant<Part, Part::Inside>()));
    } else if (reach != Reach::Tile) {
      run.isBelow ? points.forEachBlock<1, Start::Single>(run, 0, edgeBelow)
                  : points.forEachBlock<1, Start::Single>(run, 0, edge);
    } else if (run.isBelow) {
      points.forEachBlock<1, Start::Sum>(run, 0, edgeBelow);
    } else if (run.place == Run::Left && !run.isAbove && layout != Layout::C3) {
      // Only with a reach of Tile does the start depend on the place. Left runs that aren't above
      // start like those below, except with three channels.
      points.forEachBlock<1, Start::Sum>(run, 0, edge);
    } else {
      points.forEachBlock<1, Start::Single>(run, 0, edge);
    }
  });
}

template <typename T, int channels>
NuqStatus drawCubic(const Tile& tile) {
  // Has to live until drawPixels returns, since the setting holds for the arithmetic in there. Any
  // channel count but 1 and 3 is drawn as C4.
  const FloatScope scope(smallToZero);
  return drawPixels < T, channels == 1   ? Layout::C1
                         : channels == 3 ? Layout::C3
                                         : Layout::C4 > (tile);
}

}  // namespace
}  // namespace nuqi::warp

using namespace nuqi;
using namespace nuqi::warp;

// The parentheses keep the comma of the template arguments from splitting the macro's argument.
#define CUBIC(code, T, n, tellsOutside) \
  WARP_AFFINE(Cubic, code, T, n, tellsOutside, (drawCubic<T, n>))
WARP_AFFINE_LAYOUTS(CUBIC, 8u, uint8_t, true)
WARP_AFFINE_LAYOUTS(CUBIC, 16u, uint16_t, true)
WARP_AFFINE_LAYOUTS(CUBIC, 16s, int16_t, true)
WARP_AFFINE_LAYOUTS(CUBIC, 32f, float, true)
WARP_AFFINE_LAYOUTS(CUBIC, 64f, double, true)
