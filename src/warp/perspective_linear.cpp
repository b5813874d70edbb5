// Perspective warps with linear interpolation between four pixels.
#include "warp/linear_sampler.h"
#include "warp/perspective.h"

namespace nuqi::warp {
namespace {

template <typename T, Layout layout>
NuqStatus drawLinear(const Tile& tile) {
  return drawPixels<T, layout>(tile, reachOf(tile.spec.border), PerspectivePoints(tile),
                               LinearSampler<T, layout>(tile, /*isAffine=*/false));
}

}  // namespace
}  // namespace nuqi::warp

NUQI_PERSPECTIVE_WARPS(Linear, nuqi::warp::drawLinear)
