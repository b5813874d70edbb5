// Perspective warps that copy the nearest pixel of the source, bit for bit.
#include "warp/perspective.h"

namespace nuqi::warp {
namespace {

template <typename T, Layout layout>
struct NearestOrBorder {
  Image<const T> src;
  NuqPoint last;
  bool isChecked;  // whether points outside the source show the border, and have to be left out

  static constexpr int atOnce = 1;
  struct Found {
    Blocks<T, layout> pixels;
    int inside;
  };

  // Ties go to the right or lower pixel. Points outside the source take the pixel at its edge.
  NUQI_INLINE Found find(const Coordinates& x, const Coordinates& y) const {
    const __m256i column = isChecked ? x.nearest() : (x + 0.5).truncated();
    const __m256i row = isChecked ? y.nearest() : (y + 0.5).truncated();
    return {{src, limit(column, 0, last.x), limit(row, 0, last.y), last.x, last.y},
            isChecked ? bitsWithin(column, 0, last.x) & bitsWithin(row, 0, last.y) : 0xFF};
  }
  NUQI_INLINE void draw(const Found& found, T* dst, int written) const {
    copyPixels(found.pixels, dst, written & found.inside);
  }
};

template <typename T, Layout layout>
NuqStatus drawNearest(const Tile& tile) {
  const Spec& spec = tile.spec;
  const NearestOrBorder<T, layout> nearest = {
      tile.source<T>(), {spec.srcSize.width - 1, spec.srcSize.height - 1}, spec.drawsAllRows};
  if (spec.drawsAllRows) {
    const auto draw = [&](const Run& run, const DividedPoints& points) {
      const double *const x = points.x(run.x), *const y = points.y(run.x);
      samplePoints<T, layout>(nearest, run.count, reinterpret_cast<T*>(tile.at(run.x, run.y)),
                              [&](int64_t i) NUQI_INLINE_LAMBDA {
                                return pointsAt<T>(x + i, y + i, run.count - i, run.isInside());
                              });
    };
    return drawRuns(tile, Reach::Outer, DividedPoints(tile), draw);
  }
  return drawPixels<T, layout>(tile, reachOf(spec.border), PerspectivePoints(tile), nearest);
}

}  // namespace
}  // namespace nuqi::warp

NUQI_PERSPECTIVE_WARPS(Nearest, nuqi::warp::drawNearest)
