// Perspective warps with cubic interpolation between sixteen pixels.
#include "warp/cubic.h"
#include "warp/perspective.h"

namespace nuqi::warp {
namespace {

// Picks the order of the sampler's sums at compile time, as an argument of Cubic. Floating-point
// sums depend on their order in the last bits, so another order can change results.
template <typename T, Layout layout>
constexpr CubicOrder orderOf(Part part, CubicBorder border) {
  using namespace cubic_sums;
  // Relies on the order of the enumerators in Part: those before Edge use the inside order,
  // whatever the border is.
  if (part < Part::Edge) return insideOrder<T, layout>(part);
  const bool isConstant = border == CubicBorder::Constant;
  if (layout == Layout::C3) return {false, isConstant ? down : fromSecond, halfRounded};
  if (layout == Layout::C4) return {false, down, sizeof(T) == 2 ? up : pairs};
  // C3 and C4 have returned by now, so the rest is for one channel.
  constexpr CubicSum constantFloats = {{0, 1, 2, 3}, false, false, true};
  constexpr CubicSum otherFloats = {{1, 0, 2, 3}, false};
  if (!std::is_same_v<T, float>) return {false, pairs, rounded};
  return {false, isConstant ? constantFloats : otherFloats, rounded};
}

// Not inlined into the scope that sets flush to zero (core/float_environment.h).
template <typename T, Layout layout>
__attribute__((noinline)) NuqStatus drawCubic(const Tile& tile) {
  using Sampler = Cubic<T, layout, orderOf<T, layout>>;
  const Sampler cubic(tile);
  const auto draw = [&](const auto& sampler) {
    return drawPixels<T, layout>(
        tile, cubicReachOf(tile.spec.border), PerspectivePoints(tile), sampler);
  };
  // The inner table has no rows if, for example, takeTables found that the inner quad isn't
  // convex.
  return tile.spec.inner.rows.isEmpty() ? draw(typename Sampler::AtHorizon{cubic}) : draw(cubic);
}

}  // namespace
}  // namespace nuqi::warp

NUQI_PERSPECTIVE_WARPS(Cubic, nuqi::warp::drawCubic)
