// All interpolations at exact source points, and in other floating-point environments.
#include <immintrin.h>

#include <cfenv>
#include <cmath>
#include <functional>

#include "tests/warp/bilinear_support.h"

namespace nuqi::test {
namespace {

// The source point of a pixel, which is number `index` of its run, and the last columns and rows.
struct Sample {
  int lastColumn, lastRow;  // of the image
  // These equal the last column and row of the source region if points are tested, and those of
  // the image otherwise.
  int cellColumn, cellRow;  // the last ones that linear interpolation may read
  double x, y;
  // Runs are the neighbouring drawn pixels of a destination row. The index matters because the
  // last pixel of a run, and pairs of pixels within it, can be calculated differently.
  int index, runLength;
  bool isTested;  // whether the warp tests which points lie in the source region
  // Whether all taps of a cubic lie in the image, for a pixel of the run.
  std::function<bool(int)> isInner;
};

// The accepted results: a single value, or a range if the test doesn't reproduce the summation
// order.
struct Range {
  // Both ends are accepted. The constructor from a single value is implicit, so that functions
  // with an exact result can simply return a number.
  double lowest, highest;
  Range(double value) : lowest(value), highest(value) {}
  Range(double low, double high) : lowest(low), highest(high) {}
};
template <typename T>
Range about(double value, bool roundsUp = false) {
  // The error is 0.0655 for words: a sum of 100.48 may become 100 or 101, as 100.414 and 100.546
  // round to different integers.
  const double error = std::is_same_v<T, float> ? 0.02 : std::numeric_limits<T>::max() * 1e-6;
  const auto converted = [=](double result) {
    if constexpr (std::is_integral_v<T>) {
      // The two ways differ only in ties: 2.5 becomes 3 when rounding up, but 2 with nearbyint,
      // which takes the even neighbour in the default rounding mode.
      const double whole = roundsUp ? std::floor(result + 0.5) : std::nearbyint(result);
      // Cubic weights can be negative, so a sum can exceed the range of the pixels.
      return std::clamp<double>(whole, 0, std::numeric_limits<T>::max());
    }
    return result;
  };
  // Sums of bytes are exact if the value has few fractional bits.
  const bool isExact = sizeof(T) == 1 && value * 1024 == std::floor(value * 1024);
  return isExact ? Range(converted(value))
                 : Range{converted(value - error), converted(value + error)};
}

using Pixel = std::function<double(int, int)>;

template <typename T>
Range nearest(const Sample& s, const Pixel& pixel, bool isAffine) {
  // At 2.5, an affine map reads pixel 3, since adding a half and truncating rounds ties up. Other
  // maps round ties to even and read pixel 2.
  if (isAffine) return pixel(static_cast<int>(s.x + 0.5), static_cast<int>(s.y + 0.5));
  return pixel(static_cast<int>(std::nearbyint(s.x)), static_cast<int>(std::nearbyint(s.y)));
}

template <typename T>
Range linear(const Sample& s, const Pixel& pixel, int channels, bool isAffine) {
  int column = static_cast<int>(s.x), row = static_cast<int>(s.y);
  // On the last column, the cell before it is used with full weight for its right pixel: with a
  // last column of 18, x = 18 becomes column 17 and weight 1. The result is computed from another
  // pair of pixels, which matters for the last bits.
  if (column == s.cellColumn && column > 0) --column;
  if (row == s.cellRow && row > 0) --row;
  const float x = static_cast<float>(s.x - column), y = static_cast<float>(s.y - row);
  // If there is only one column or row, its neighbour has no weight.
  const int nextColumn = std::min(column + 1, s.lastColumn), nextRow = std::min(row + 1, s.lastRow);
  const auto at = [&](int i, int j) { return static_cast<float>(pixel(i, j)); };
  const float tl = at(column, row), tr = at(nextColumn, row), bl = at(column, nextRow),
              br = at(nextColumn, nextRow);
  // Single-channel bytes of an affine map are interpolated in floats with fused operations, which
  // round once per step. Separate products and sums could end up on the other side of a tie.
  if (std::is_same_v<T, uint8_t> && isAffine && channels == 1) {
    const float top = std::fma(x, tr - tl, tl), bottom = std::fma(x, br - bl, bl);
    return std::trunc(std::fma(y, bottom - top, top) + 0.5f);
  }
  if (std::is_same_v<T, uint8_t>) {
    // Weights are integers in units of 1/16384. The shift by 8 in `along` leaves 6 fractional
    // bits, and the second weight adds 14, which makes the 20 bits removed at the end.
    const int wx = static_cast<int>(std::lrint(x * 16384)),
              wy = static_cast<int>(std::lrint(y * 16384));
    const auto along = [&](float a, float b) {
      return (static_cast<int>(a) * (16384 - wx) + static_cast<int>(b) * wx) >> 8;
    };
    const int sum = along(tl, tr) * (16384 - wy) + along(bl, br) * wy;
    // Midway between 10 and 21, the sum is 15.5 * 2^20. Adding 524288, one half, gives 16 for an
    // affine map; adding 33 gives 15 for the others.
    return (sum + (isAffine ? 524288 : 33)) >> 20;
  }
  float value;
  const bool isLast = !s.isTested && s.index == s.runLength - 1;
  // Only words and floats get here. Their results are compared without tolerance, so the order of
  // summation must match: for affine maps it depends on the type, for others on whether this is
  // the last pixel of an untested run.
  const bool columnsFirst = isAffine ? std::is_same_v<T, uint16_t> : isLast;
  if (channels > 1) {
    const float top = (tr - tl) * x + tl, bottom = (br - bl) * x + bl;
    value = (bottom - top) * y + top;
  } else if (columnsFirst) {
    value = (tl * (1 - y) + bl * y) * (1 - x) + (tr * (1 - y) + br * y) * x;
  } else {
    value = (tl * (1 - x) + tr * x) * (1 - y) + (bl * (1 - x) + br * x) * y;
  }
  // Floats must match to the last bit; words are rounded to the nearest integer.
  return std::is_same_v<T, float> ? value : std::nearbyint(value);
}

// The cubic polynomial through four pixels.
template <typename T>
Range lagrange(const Sample& s, const Pixel& pixel) {
  // Returns the first of four taps, shifting them inwards at the borders instead of repeating
  // pixels. If the last column is 9, 0.5 uses columns 0 to 3, 3.5 uses 2 to 5, and 8.5 uses 6 to
  // 9. The image must have at least 4 columns and rows, which expectExact ensures.
  const auto first = [](double coordinate, int last) {
    const int at = std::min(static_cast<int>(coordinate), last - 2);
    return at > 0 ? at - 1 : at;
  };
  const int column = first(s.x, s.lastColumn), row = first(s.y, s.lastRow);
  if constexpr (std::is_same_v<T, uint8_t>) {
    // `t` is the distance from the first tap, from 0 to 3. Taps 2 and 3 mirror 1 and 0. At 1.5,
    // the weights are -1024, 9216, 9216 and -1024, with a sum of 16384.
    const auto weight = [](double t, int i) {
      const double u = i < 2 ? t : 3 - t;
      const double value =
          i == 0 || i == 3 ? -(u - 1) * (u - 2) * (u - 3) / 6 : u * (u - 2) * (u - 3) / 2;
      return static_cast<int>(std::lround(16384 * value));
    };
    // Byte weights exist only for multiples of 1/512 of a pixel, so the position is rounded before
    // they are calculated.
    const auto rounded = [](double t) { return std::nearbyint(t * 512) / 512; };
    const double x = rounded(s.x - column), y = rounded(s.y - row);
    int sum = 0;
    for (int j = 0; j < 4; ++j) {
      int along = 0;
      for (int i = 0; i < 4; ++i) {
        along += static_cast<int>(pixel(column + i, row + j)) * weight(x, i);
      }
      // Dropping 8 bits between the passes is part of the expected result, so the two sums can't
      // be merged.
      sum += (along >> 8) * weight(y, j);
    }
    return std::clamp((sum + 524288) >> 20, 0, 255);
  }
  // The product is 1 at tap i and 0 at the other three, so a point exactly on a pixel returns that
  // pixel.
  const auto weight = [](double t, int i) {
    double value = 1;
    for (int k = 0; k < 4; ++k) value *= k == i ? 1 : (t - k) / (i - k);
    return value;
  };
  double sum = 0;
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 4; ++i) {
      sum += pixel(column + i, row + j) * weight(s.x - column, i) * weight(s.y - row, j);
    }
  }
  return about<T>(sum);
}

template <typename T>
Range catmullRom(const Sample& s, const Pixel& pixel) {
  // A point just before a pixel counts as lying on it. That shifts all other points slightly, too.
  const auto cut = [](double coordinate) {
    // 4.99999995 becomes pixel 5 with a fraction near 0, rather than pixel 4 with a fraction near
    // 1. The fraction is a difference of floats, which reproduces their limited precision.
    const double pixel = std::trunc(coordinate + 1e-7);
    return std::pair(static_cast<int>(pixel),
                     double{static_cast<float>(coordinate + 1e-7) - static_cast<float>(pixel)});
  };
  const auto [column, x] = cut(s.x);
  const auto [row, y] = cut(s.y);
  // Weights of the pixels from one before the point's cell to two after its start. They are 0, 1,
  // 0, 0 for u = 0, and -0.0625, 0.5625, 0.5625, -0.0625 for u = 0.5.
  const auto weight = [](double u, int i) {
    const double weights[] = {((-0.5 * u + 1) * u - 0.5) * u, (1.5 * u - 2.5) * u * u + 1,
                              ((-1.5 * u + 2) * u + 0.5) * u, (0.5 * u - 0.5) * u * u};
    return weights[i];
  };
  double sum = 0;
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 4; ++i) {
      // Unlike in lagrange(), taps beyond the image repeat its border pixels: for column 0 they
      // are 0, 0, 1 and 2.
      sum += pixel(std::clamp(column - 1 + i, 0, s.lastColumn),
                   std::clamp(row - 1 + j, 0, s.lastRow)) *
             weight(x, i) * weight(y, j);
    }
  }
  // Pixels with taps beyond the image round ties up, the others round them to even.
  return about<T>(sum, !s.isInner(s.index));
}

// A warp described by its map from destination to source. expectExact evaluates this map for each
// pixel, and inverts it if the warp is to run forwards.
struct ExactWarp {
  const char* name;
  NuqSize src;
  NuqRect srcRoi;
  NuqSize dst;
  NuqRect dstRoi;
  NuqBilinearCoeffs toSource;

  bool isAffine() const { return toSource[0][0] == 0 && toSource[1][0] == 0; }
  double x(int dx, int dy) const { return at(toSource[0], dx, dy); }
  double y(int dx, int dy) const { return at(toSource[1], dx, dy); }
  static double at(const double* c, int x, int y) {
    return c[0] * x * y + c[1] * x + c[2] * y + c[3];
  }
};

// Coefficients with few significant bits, so that all sums are exact.
const std::vector<ExactWarp> exactWarps = {
    {"rotated and sheared",
     {40, 30},
     {3, 2, 33, 17},
     {60, 50},
     {4, 3, 50, 44},
     {{0, 0.5, 0.25, 2.5}, {0, -0.5, 0.25, 12.25}}},
    {"halved, mirrored",
     {37, 33},
     {0, 0, 33, 33},
     {23, 40},
     {0, 0, 23, 40},
     {{0, -2, 0, 33}, {0, 0, 1, -2.5}}},
    {"a few pixels",
     {3, 3},
     {0, 0, 3, 3},
     {19, 21},
     {0, 0, 19, 21},
     {{0, 0.125, 0, 0}, {0, 0, 0.125, 0}}},
    {"everything maps inside",
     {50, 40},
     {1, 1, 48, 38},
     {31, 17},
     {5, 2, 25, 13},
     {{0.03125, 0.5, 0.25, 2}, {-0.015625, 0.25, 1.5, 3.5}}},
    {"parts map outside",
     {24, 18},
     {4, 3, 15, 90},
     {45, 35},
     {2, 1, 41, 33},
     {{0.015625, 0.5, 0.25, -2}, {0.03125, -0.25, 0.5, 5.5}}},
    {"one column",
     {12, 9},
     {0, 2, 1, 5},
     {21, 17},
     {0, 0, 21, 17},
     {{0.0078125, 0.25, 0, -0.5}, {0, 0.125, 0.5, 1}}},
    {"one row of a thin image",
     {9, 1},
     {2, 0, 7, 1},
     {17, 9},
     {1, 0, 16, 9},
     {{0.0625, 0.5, 0, 0.5}, {0, 0, 0.25, -1}}},
};

// Draws once, then recomputes every destination pixel from the source. Pixels whose point lies
// outside the source region must keep their former value.
template <typename T>
void expectExact(const ExactWarp& warped, const Form<T>& form, NuqWarpDirection direction,
                 NuqInterpolation interpolation, Placement placement) {
  const TestImage<T> src({warped.src.width, warped.src.height, placement}, form.channels);
  TestImage<T> dst({warped.dst.width, warped.dst.height, placement}, form.channels);
  const TestImage<T> before = dst;
  const auto& [x, y] = warped.toSource;
  NuqBilinearCoeffs coeffs;
  std::copy_n(&warped.toSource[0][0], 8, &coeffs[0][0]);
  // A forward warp takes the map from source to destination, so the affine map is inverted here;
  // the xy terms are dropped, so the map must have none. For the mirrored warp, x = 33 - 2 * dx
  // becomes dx = 16.5 - 0.5 * x.
  if (direction == nuqWarpForward) {
    const double d = x[1] * y[2] - x[2] * y[1];
    const NuqBilinearCoeffs inverse = {{0, y[2] / d, -x[2] / d, (x[2] * y[3] - y[2] * x[3]) / d},
                                       {0, -y[1] / d, x[1] / d, (y[1] * x[3] - x[1] * y[3]) / d}};
    std::copy_n(&inverse[0][0], 8, &coeffs[0][0]);
  }
  ASSERT_EQ(
      warp(form, direction, src, warped.srcRoi, dst, warped.dstRoi, coeffs, interpolation), nuqOk);

  const NuqRect& roi = warped.srcRoi;
  // A source region may exceed its image: one of them has 90 rows from row 3 on in an image of 18,
  // so its last row is 17.
  const int left = roi.x, right = std::min(left + roi.width, src.width()) - 1;
  const int top = roi.y, bottom = std::min(top + roi.height, src.height()) - 1;
  const NuqRect& tile = warped.dstRoi;
  const auto isInside = [&](int dx, int dy) {
    const double px = warped.x(dx, dy), py = warped.y(dx, dy);
    return dx >= tile.x && dx < tile.x + tile.width && dy >= tile.y && dy < tile.y + tile.height &&
           px >= left && px <= right && py >= top && py <= bottom;
  };
  const int lastX = tile.x + tile.width - 1, lastY = tile.y + tile.height - 1;
  // A bilinear map keeps a rectangle within the convex hull of its mapped corners. If all four
  // corners of the destination region map inside the source region, so does everything between
  // them.
  const bool isTested =
      !warped.isAffine() && !(isInside(tile.x, tile.y) && isInside(lastX, tile.y) &&
                              isInside(tile.x, lastY) && isInside(lastX, lastY));
  const int smaller = std::min(src.width(), src.height());
  // Small images fall back to simpler methods: 3 x 3 pixels turn the Lagrange cubic into linear,
  // and a single row turns either into nearest. The warp has already been called, so this only
  // changes the expectation.
  if (smaller < 4 && interpolation == nuqInterLagrange) interpolation = nuqInterLinear;
  if (smaller < 2) interpolation = nuqInterNearest;

  int wrong = 0;
  before.forEach([&](int dx, int dy, int c) {
    const double result = dst.at(dx, dy, c);
    Range range(before.at(dx, dy, c));
    if (isInside(dx, dy)) {
      // Widens the run in both directions from the current pixel. Both loops end at the latest at
      // the destination region's border, since isInside() is false beyond it.
      int begin = dx, end = dx + 1;
      while (isInside(begin - 1, dy)) --begin;
      while (isInside(end, dy)) ++end;
      const int lastColumn = src.width() - 1, lastRow = src.height() - 1;
      const auto isInnerPoint = [&](int index) {
        const double px = warped.x(begin + index, dy), py = warped.y(begin + index, dy);
        // Taps reach from one pixel before to two pixels after the point's column, so the column
        // may be at most lastColumn - 2. The same holds for rows.
        return px >= 1 && py >= 1 && px < lastColumn - 1 && py < lastRow - 1;
      };
      const auto isInner = [&](int index) {
        // Flipping the lowest bit pairs pixels 0 and 1, 2 and 3, and so on. A float pixel counts
        // as inner only if its partner does, too, unless the run ends before that partner.
        const int other = index ^ 1;
        return isInnerPoint(index) &&
               (!std::is_same_v<T, float> || other >= end - begin || isInnerPoint(other));
      };
      const Sample sample = {
          lastColumn,
          lastRow,
          isTested ? right : lastColumn,
          isTested ? bottom : lastRow,
          warped.x(dx, dy),
          warped.y(dx, dy),
          dx - begin,
          end - begin,
          isTested,
          isInner};
      const Pixel pixel = [&](int i, int j) { return double(src.at(i, j, c)); };
      const bool isAffine = warped.isAffine();
      range = interpolation == nuqInterNearest  ? nearest<T>(sample, pixel, isAffine)
              : interpolation == nuqInterLinear ? linear<T>(sample, pixel, form.channels, isAffine)
              : interpolation == nuqInterLagrange ? lagrange<T>(sample, pixel)
                                                  : catmullRom<T>(sample, pixel);
    }
    // The negated condition also catches NaN, for which each comparison is false. At most three
    // pixels per call are reported.
    if (!(result >= range.lowest && result <= range.highest) && ++wrong <= 3) {
      ADD_FAILURE() << warped.name << ", interpolation " << interpolation << ", direction "
                    << direction << ", C" << form.channels << ", " << sizeof(T) << " bytes: " << dx
                    << ", " << dy << " from " << warped.x(dx, dy) << ", " << warped.y(dx, dy)
                    << " is " << result << ", not " << range.lowest << " to " << range.highest;
    }
  });
}

template <typename T>
void expectExactWarps() {
  for (const ExactWarp& warped : exactWarps) {
    for (const Form<T>& form : forms<T>()) {
      for (Placement placement :
           {Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::OddAddress}) {
        for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
          expectExact(warped, form, nuqWarpBackward, interpolation, placement);
          // Only affine maps can be inverted into coefficients for a forward warp. The Catmull-Rom
          // cubic is tested forwards only.
          if (warped.isAffine()) {
            expectExact(warped, form, nuqWarpForward, interpolation, placement);
          }
        }
        if (warped.isAffine()) expectExact(warped, form, nuqWarpForward, nuqInterCubic, placement);
      }
    }
  }
}

TEST(WarpBilinear, InterpolatesBytes) {
  expectExactWarps<uint8_t>();
}
TEST(WarpBilinear, InterpolatesWords) {
  expectExactWarps<uint16_t>();
}
TEST(WarpBilinear, InterpolatesFloats) {
  expectExactWarps<float>();
}

TEST(WarpBilinear, StaysWhiteWhenRoundingUpwards) {
  constexpr uint16_t white = 65535;
  const NuqBilinearCoeffs coeffs = {{0.001, 0.7, 0.003, 0.1}, {0, 0, 0.07, 0.1}};
  TestImage<uint16_t> src({16, 16}, 1), dst({15, 200}, 1);
  // The source alternates between 65535 and 65534, so no correct average is below 65534. If
  // rounding upwards pushed a sum past 65535 and it wrapped around, the result would be a small
  // number.
  src.forEach([&](int x, int y, int) { src.set(x, y, 0, white - (x + y) % 3 % 2); });
  dst.fillWith({white});
  std::fesetround(FE_UPWARD);
  const NuqStatus status = warp(forms<uint16_t>()[0], nuqWarpBackward, src, {0, 0, 16, 16}, dst,
                                {0, 0, 15, 200}, coeffs, nuqInterLinear);
  // The rounding mode applies to the whole thread, so it is restored before any further
  // calculation or check.
  std::fesetround(FE_TONEAREST);
  EXPECT_EQ(status, nuqOk);
  dst.forEach([&](int x, int y, int) { EXPECT_GE(dst.at(x, y, 0), white - 1); });
}

TEST(WarpBilinear, RaisesNoFloatExceptions) {
  const Form<float> form = forms<float>()[0];
  TestImage<float> src({9, 9}, 1), dst({30, 30}, 1);
  // 3e-38 is still a normal float, but a quarter of it, as interpolation next to a zero column
  // yields, is subnormal.
  src.forEach([&](int x, int y, int) { src.set(x, y, 0, 3e-38f * static_cast<float>(x % 2)); });
  const NuqRect srcRoi = {0, 0, 9, 9}, dstRoi = {0, 0, 30, 30};
  // Calls a function with some exceptions unmasked and their flags clear, and checks that both stay
  // so.
  const auto expectQuiet = [&](unsigned masks, unsigned flags, auto call) {
    // The bits are those of MXCSR: 0x800 and 0x10 stand for underflow, 0x280 and 0x5 for invalid
    // operations and division by zero. Clearing a mask bit makes the exception trap, and the flags
    // are sticky. The register is restored before the checks, so that they run in the usual
    // environment.
    const unsigned before = _mm_getcsr();
    _mm_setcsr(before & ~(masks | flags));
    const NuqStatus status = call();
    const unsigned after = _mm_getcsr();
    _mm_setcsr(before);
    EXPECT_EQ(status, nuqOk);
    EXPECT_EQ(after & (masks | flags), 0u);
  };
  // Subnormal results.
  expectQuiet(0x800, 0x10, [&] {
    const NuqBilinearCoeffs coeffs = {{0, 2.1, 0, 0}, {0, 0, 2.1, 0}};
    return warp(form, nuqWarpForward, src, srcRoi, dst, dstRoi, coeffs, nuqInterLinear);
  });
  // Two sides that meet exactly at a pixel's centre, just past the last pixel drawn.
  expectQuiet(0x280, 0x5, [&] {
    // The upper side follows y = x / 2, the lower one y = 21 - x / 2. Extended to column 21, both
    // reach 10.5, so dividing by the distance between them there would be a division by zero.
    const NuqQuad from = {{0, 0}, {8, 0}, {8, 8}, {0, 8}},
                  to = {{0, 0}, {20, 10}, {20, 11}, {0, 21}};
    return warpQuad(form, src, srcRoi, from, dst, dstRoi, to, nuqInterLinear);
  });
}

}  // namespace
}  // namespace nuqi::test
