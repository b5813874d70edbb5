// Perspective warps by linear interpolation between four pixels.
#include "warp/edge_pixels.h"
#include "warp/perspective.h"

namespace nuqi::warp {
namespace {

// Along columns, then between them. The last product is rounded by itself, or not.
template <bool isFused>
NUQI_INLINE __m256 blend(__m256 x, __m256 y, __m256 upperLeft, __m256 upperRight, __m256 lowerLeft,
                         __m256 lowerRight) {
  // With upper pixels 10 and 20, lower ones 30 and 40, x = 0.5 and y = 0.25, left becomes 15 and
  // right 25, and the result is 20.
  const __m256 left = _mm256_fmadd_ps(y, lowerLeft - upperLeft, upperLeft);
  const __m256 right = _mm256_fmadd_ps(y, lowerRight - upperRight, upperRight);
  return isFused ? _mm256_fmadd_ps(x, right - left, left) : left + (right - left) * x;
}

template <typename T, Layout layout>
class Linear {
 public:
  explicit Linear(const Tile& tile)
      : src_(tile.source<T>()),
        last_{tile.spec.srcSize.width - 1, tile.spec.srcSize.height - 1},
        isConstant_(tile.spec.border.is(nuqBorderConstant)),
        edge_(src_, {0, 0, last_.x, last_.y},
              isConstant_ ? reinterpret_cast<const T*>(tile.borderPixel) : nullptr) {}

  template <Part part>
  NUQI_INLINE void sample(const Coordinates& x, const Coordinates& y, T* dst, int written) const {
    if constexpr (part == Part::Edge) return sampleEdge(x, y, dst, written);
    // Single-channel pixels outside Part::Inside round the last product by itself, which can
    // change last bits.
    constexpr bool isFused = layout != Layout::C1 || part == Part::Inside;
    const auto [column, fractionX] = placeOf(x, last_.x);
    const auto [row, fractionY] = placeOf(y, last_.y);
    const Blocks<T, layout> blocks(src_, column, row);
    const typename Blocks<T, layout>::template Row<2> upper(blocks, 0), lower(blocks, 1);
    storePixels<T, layout>(dst, written, [&](int c) NUQI_INLINE_LAMBDA {
      // The same channel of the pixel to the right.
      const int next = c + elementsOf(layout);
      return blend<isFused>(fractionX, fractionY, upper[c], upper[next], lower[c], lower[next]);
    });
  }

 private:
  void sampleEdge(const Coordinates& x, const Coordinates& y, T* dst, int written) const {
    // With a constant border a point at -0.3 lies in column -1, with a fraction of 0.7 towards the
    // first pixel. With a replicated one it truncates to 0, and its fraction of -0.3 is raised to
    // 0 below, so it takes the edge pixel alone.
    const __m256i column = isConstant_ ? x.floor() : x.truncated();
    const __m256i row = isConstant_ ? y.floor() : y.truncated();
    // Before the first pixel of a replicated edge fractions are negative.
    const __m256 fractionX = _mm256_max_ps(x.behind(column), __m256{});
    const __m256 fractionY = _mm256_max_ps(y.behind(row), __m256{});
    const __m256i one = _mm256_set1_epi32(1);
    const __m256i nextColumn = _mm256_add_epi32(column, one), nextRow = _mm256_add_epi32(row, one);
    const auto a = edge_.at(column, row), b = edge_.at(nextColumn, row);
    const auto c = edge_.at(column, nextRow), d = edge_.at(nextColumn, nextRow);
    storePixels<T, layout>(dst, written, [&](int i) NUQI_INLINE_LAMBDA {
      return blend<layout != Layout::C1>(fractionX, fractionY, a[i], b[i], c[i], d[i]);
    });
  }

  struct Place {
    __m256i pixel;
    __m256 fraction;
  };

  // The pixel after the limited one has to exist, too. With last = 9 a point at 9.0 gets pixel 8
  // and a fraction of 1, which yields pixel 9.
  static NUQI_INLINE Place placeOf(const Coordinates& places, int32_t last) {
    if constexpr (sizeof(T) == 1) {
      // Points for 8-bit elements are turned into floats before they are split; for other elements
      // the point is split first, so the two branches can differ in last bits.
      const __m256 inFloats = places.inFloats();
      const __m256i pixel = limit(toIntegers(inFloats), 0, last - 1);
      return {pixel, inFloats - toReals(pixel)};
    } else {
      const __m256i pixel = limit(places.truncated(), 0, last - 1);
      return {pixel, places.behind(pixel)};
    }
  }

  // edge_ is built from the members above it, which are initialized in this order, so it has to
  // stay last.
  Image<const T> src_;
  NuqPoint last_;
  bool isConstant_;
  EdgePixels<T, layout> edge_;
};

template <typename T, Layout layout>
NuqStatus drawLinear(const Tile& tile) {
  return drawPixels<T, layout>(tile, reachOf(tile.spec.border), PerspectivePoints(tile),
                               Linear<T, layout>(tile));
}

}  // namespace
}  // namespace nuqi::warp

PERSPECTIVE_WARPS(Linear, nuqi::warp::drawLinear)
