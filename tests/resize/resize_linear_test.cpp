#include <nuqi/resize_linear.h>

#include "tests/resize/sums.h"

namespace nuqi::test {
namespace {

const std::vector<Ratio> ratios = {{{2, 2}, {4, 4}},     {{2, 3}, {1, 7}},     {{16, 8}, {8, 4}},
                                   {{34, 6}, {17, 3}},   {{34, 6}, {17, 9}},   {{33, 9}, {33, 9}},
                                   {{41, 9}, {47, 5}},   {{64, 7}, {45, 11}},  {{13, 6}, {130, 9}},
                                   {{700, 6}, {110, 3}}, {{30, 20}, {61, 33}}, {{900, 4}, {40, 4}},
                                   {{180, 3}, {256, 1}}, {{300, 4}, {1100, 3}}};

// The pixel before a result and what it lies behind it, along both axes.
struct Between {
  int x, y;
  double fractionX, fractionY;
};

// A 14-bit fraction, which is lifted where it lies just below a whole number.
int in16384ths(double fraction) {
  return static_cast<int>(1e-7 + 16384 * fraction);
}

template <typename V, typename F>
V interpolate(V a, V b, F fraction, bool isFused) {
  const V difference = b - a;
  return isFused ? std::fma(difference, fraction, a) : a + difference * fraction;
}

template <typename T, int channels, typename Pixel>
T interpolatedResult(const TileCase& tile, Pixel pixel, int x, int y, int c) {
  const auto place = [](const resize::Axis& axis, int i) {
    const int divisor = std::gcd(axis.srcSize, axis.dstSize);
    const double scale = static_cast<double>(axis.srcSize / divisor) / (axis.dstSize / divisor);
    return sizeof(T) == 8 ? std::fma(scale, i + 0.5, -0.5) : scale * (i + 0.5) - 0.5;
  };
  const double placeX = place(tile.spec.x, tile.place.x + x);
  const double placeY = place(tile.spec.y, tile.place.y + y);
  const int column = static_cast<int>(std::floor(placeX)),
            row = static_cast<int>(std::floor(placeY));
  const double fx = placeX - column, fy = placeY - row;
  const auto [left, right] = tile.innerColumns();
  const auto [top, bottom] = tile.innerRows();
  const bool isRowEdge = y < top || y >= bottom, isColumnEdge = x < left || x >= right;
  const T a = pixel(column, row, c), b = pixel(column + 1, row, c);
  const T below = pixel(column, row + 1, c), diagonal = pixel(column + 1, row + 1, c);
  const int width = right - left, element = (x - left) * channels + c;

  if constexpr (sizeof(T) == 1) {
    const int wx = in16384ths(fx), wy = in16384ths(fy);
    if (isRowEdge || isColumnEdge) {
      // To the nearest; 8191 of 16384 are rounded up behind an odd number.
      const int sum = isRowEdge ? (16384 - wx) * a + wx * b : (16384 - wy) * a + wy * below;
      const int whole = sum / 16384, rest = sum % 16384;
      return static_cast<T>(whole + (rest >= 8192 || (rest == 8191 && whole % 2 == 1)));
    }
    const auto alongRow = [=](int first, int second) {
      return ((16384 - wx) * first + wx * second + 128) / 256;
    };
    return static_cast<T>(
        ((16384 - wy) * alongRow(a, b) + wy * alongRow(below, diagonal) + (1 << 19)) >> 20);
  } else {
    using V = std::conditional_t<sizeof(T) == 8, double, float>;
    const V wx = static_cast<V>(fx), wy = static_cast<V>(fy);
    const auto store = [](V value) {
      if constexpr (std::is_same_v<V, double>) return value;
      if constexpr (std::is_same_v<V, float>) return rounded<T>(value);
    };
    if (isRowEdge) return store(interpolate<V>(a, b, wx, true));
    if (isColumnEdge) return store(interpolate<V>(a, below, wy, true));
    // The last elements of a row are rounded twice.
    const bool isFusedAlong = sizeof(T) == 8
                                  ? channels != 3 || width % 2 == 0 || element != 3 * width - 1
                                  : channels != 1 || x - left < width / 4 * 4;
    const int inGroup = sizeof(T) == 8 ? 2 : 4;
    const V upper = interpolate<V>(a, b, wx, isFusedAlong);
    const V lower = interpolate<V>(below, diagonal, wx, isFusedAlong);
    return store(interpolate(upper, lower, wy, element < width * channels / inGroup * inGroup));
  }
}

template <int channels, typename T>
void expectInterpolated(const Form<T>& form) {
  expectResized({nuqInterLinear}, channels, ratios, form,
                [](const TileCase& tile, auto pixel, int x, int y, int c) {
                  return interpolatedResult<T, channels>(tile, pixel, x, y, c);
                });
}

TEST(ResizeLinear, InterpolatesBetweenFourPixels) {
  FOR_EACH_FORM(nuqiResizeLinear, expectInterpolated);
  FOR_EACH_LAYOUT(nuqiResizeLinear, expectInterpolated, 64f, double);
}

}  // namespace
}  // namespace nuqi::test
