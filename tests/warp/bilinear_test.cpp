/*
 * Tests bilinear warps against results computed pixel by pixel, against checksums of whole images,
 * and by the status returned for unusual arguments. For the first, expectExact draws an image,
 * maps each destination pixel back to its source point and asks a model of the interpolation for
 * the Range of results allowed there. Quadrangles are checked with a source whose values are its
 * own coordinates, so that a drawn pixel tells where it came from. Many calls go through warp and
 * warpQuad, which query the size of the work buffer before they draw. The quadrangles are shared
 * with the checksum test, so changing one also changes the constants there.
 */
#include <immintrin.h>
#include <nuqi/warp_bilinear.h>
#include <nuqi/warp_geometry.h>

#include <cfenv>
#include <cmath>
#include <functional>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

template <typename T>
struct Form {
  using Warp = NuqStatus (*)(const T*, NuqSize, int32_t, NuqRect, T*, int32_t, NuqRect,
                             const NuqBilinearCoeffs, NuqInterpolation, void*);
  using WarpQuad = NuqStatus (*)(const T*, NuqSize, int32_t, NuqRect, const NuqQuad, T*, int32_t,
                                 NuqRect, const NuqQuad, NuqInterpolation, void*);
  int channels;
  Warp forward, backward;
  WarpQuad quad;
};
// The values come in the order of the members: FORM(16u, 4) gives 4, then
// nuqiWarpBilinear_16u_C4R, nuqiWarpBilinearBack_16u_C4R and nuqiWarpBilinearQuad_16u_C4R.
#define FORM(code, channels)                                                                       \
  {                                                                                                \
    channels, nuqiWarpBilinear_##code##_C##channels##R,                                            \
        nuqiWarpBilinearBack_##code##_C##channels##R, nuqiWarpBilinearQuad_##code##_C##channels##R \
  }
// Tests pick forms by index: for each pixel type [0] has one channel, [1] three and [2] four, so
// the order in the specialisations matters.
template <typename T>
std::vector<Form<T>> forms();
template <>
std::vector<Form<uint8_t>> forms() {
  return {FORM(8u, 1), FORM(8u, 3), FORM(8u, 4)};
}
template <>
std::vector<Form<uint16_t>> forms() {
  return {FORM(16u, 1), FORM(16u, 3), FORM(16u, 4)};
}
template <>
std::vector<Form<float>> forms() {
  return {FORM(32f, 1), FORM(32f, 3), FORM(32f, 4)};
}

// Calls with a buffer of the reported size; what the size function refuses or warns of is returned.
template <typename T>
NuqStatus warp(const Form<T>& form, NuqWarpDirection direction, const TestImage<T>& src,
               NuqRect srcRoi, TestImage<T>& dst, NuqRect dstRoi, const NuqBilinearCoeffs coeffs,
               NuqInterpolation interpolation) {
  int32_t size = -1;
  const NuqStatus status = nuqiWarpBilinearGetBufferSize(
      src.size(), srcRoi, dstRoi, direction, coeffs, interpolation, &size);
  // The size is taken from a successful query only. Otherwise the call is expected to return the
  // query's status, for which one byte has to do.
  ExactBuffer buffer(status == nuqOk ? size : 1);
  const auto function = direction == nuqWarpForward ? form.forward : form.backward;
  const NuqStatus warped = function(src.pixels(), src.size(), src.step(), srcRoi, dst.pixels(),
                                    dst.step(), dstRoi, coeffs, interpolation, buffer.data());
  if (status != nuqOk) {
    EXPECT_EQ(warped, status);
  }
  return warped;
}
template <typename T>
NuqStatus warpQuad(const Form<T>& form, const TestImage<T>& src, NuqRect srcRoi,
                   const NuqQuad srcQuad, TestImage<T>& dst, NuqRect dstRoi, const NuqQuad dstQuad,
                   NuqInterpolation interpolation) {
  int32_t size = -1;
  const NuqStatus status = nuqiWarpBilinearQuadGetBufferSize(
      src.size(), srcRoi, srcQuad, dstRoi, dstQuad, interpolation, &size);
  ExactBuffer buffer(status == nuqOk ? size : 1);
  const NuqStatus warped =
      form.quad(src.pixels(), src.size(), src.step(), srcRoi, srcQuad, dst.pixels(), dst.step(),
                dstRoi, dstQuad, interpolation, buffer.data());
  // The statuses must agree in each case, success included. ReadsNothingBesideTheSource relies on
  // that, as it accepts refusals.
  EXPECT_EQ(warped, status);
  return warped;
}

// ---- Every interpolation, at points that can be computed exactly.

// The last columns and rows, and the source point of a pixel: the place-th one of a run.
struct Sample {
  int lastColumn, lastRow;  // of the image
  int cellColumn, cellRow;  // the last ones that linear interpolation reaches
  double x, y;
  // place counts from 0 at the first pixel of the run, an unbroken stretch of drawn pixels in one
  // destination row.
  int place, runLength;
  // Whether the warp isn't affine and a corner of the destination rectangle maps outside the
  // source. Then cells end at the source rectangle's last column and row instead of the image's.
  bool isTested;
  std::function<bool(int)> isInner;  // whether a pixel of the run has all its cubic's pixels
};

// What a result may be: one value, or several where a rule doesn't follow the order of sums.
struct Range {
  // Both ends belong to the range. The constructor from one double is implicit, so that a model
  // can simply return the value it computes.
  double lowest, highest;
  Range(double value) : lowest(value), highest(value) {}
  Range(double low, double high) : lowest(low), highest(high) {}
};
// Turns a computed sum into the results allowed for it, by converting both ends of a small
// interval around it. For words that reaches 65535 * 1e-6, about 0.066, to each side: 100.48 gives
// 100.41 to 100.55, and so 100 or 101, while 100.3 allows just 100.
template <typename T>
Range about(double value, bool roundsUp = false) {
  const double error = std::is_same_v<T, float> ? 0.02 : std::numeric_limits<T>::max() * 1e-6;
  const auto converted = [=](double result) {
    if constexpr (std::is_integral_v<T>) {
      // Halves go up or to the even neighbour: 2.5 becomes 3 with roundsUp and 2 without, as
      // nearbyint follows the default rounding mode. The clamp is needed because cubic weights can
      // carry a sum below 0 or beyond the type's maximum.
      const double whole = roundsUp ? std::floor(result + 0.5) : std::nearbyint(result);
      return std::clamp<double>(whole, 0, std::numeric_limits<T>::max());
    }
    return result;
  };
  // Sums of bytes with few digits are exact.
  const bool isExact = sizeof(T) == 1 && value * 1024 == std::floor(value * 1024);
  return isExact ? Range(converted(value))
                 : Range{converted(value - error), converted(value + error)};
}

using Pixel = std::function<double(int, int)>;

template <typename T>
Range nearest(const Sample& s, const Pixel& pixel, bool isAffine) {
  if (isAffine) return pixel(static_cast<int>(s.x + 0.5), static_cast<int>(s.y + 0.5));
  return pixel(static_cast<int>(std::nearbyint(s.x)), static_cast<int>(std::nearbyint(s.y)));
}

// Repeats the arithmetic of each variant instead of allowing a tolerance, so results have to match
// to the last bit, floats too. The formula depends on the pixel type, the channels and whether the
// transform is affine.
template <typename T>
Range linear(const Sample& s, const Pixel& pixel, int channels, bool isAffine) {
  int column = static_cast<int>(s.x), row = static_cast<int>(s.y);
  // On the last column the cell before it is used, with the full weight on its right side: with a
  // cellColumn of 39, x = 39 gives column 38 and a fraction of 1. Column 0 has no cell before it
  // and stays.
  if (column == s.cellColumn && column > 0) --column;
  if (row == s.cellRow && row > 0) --row;
  const float x = static_cast<float>(s.x - column), y = static_cast<float>(s.y - row);
  // Beside a single column or row nothing counts.
  const int nextColumn = std::min(column + 1, s.lastColumn), nextRow = std::min(row + 1, s.lastRow);
  const auto at = [&](int i, int j) { return static_cast<float>(pixel(i, j)); };
  const float tl = at(column, row), tr = at(nextColumn, row), bl = at(column, nextRow),
              br = at(nextColumn, nextRow);
  // Adding 0.5 and truncating rounds halves up, so 2.5 becomes 3. The fused operations round once
  // per step, where a separate product and sum would round twice.
  if (std::is_same_v<T, uint8_t> && isAffine && channels == 1) {
    const float top = std::fma(x, tr - tl, tl), bottom = std::fma(x, br - bl, bl);
    return std::trunc(std::fma(y, bottom - top, top) + 0.5f);
  }
  if (std::is_same_v<T, uint8_t>) {
    // Weights have 14 fractional bits. along drops 8 of them, the second product brings the
    // remaining 6 to 20, and the last shift removes those. The largest sum is 16320 * 16384, about
    // 2.7e8, and fits an int.
    const int wx = static_cast<int>(std::lrint(x * 16384)),
              wy = static_cast<int>(std::lrint(y * 16384));
    const auto along = [&](float a, float b) {
      return (static_cast<int>(a) * (16384 - wx) + static_cast<int>(b) * wx) >> 8;
    };
    const int sum = along(tl, tr) * (16384 - wy) + along(bl, br) * wy;
    // Halfway between columns of 100 and 101, along gives 6432 and the sum is 105381888, which is
    // 100.5 * 2^20. An affine transform adds half of 2^20 and gets 101; others add 33 and get 100.
    return (sum + (isAffine ? 524288 : 33)) >> 20;
  }
  float value;
  // Both orders give the same value on paper but can differ in the last bit. With one channel, an
  // affine transform blends along the columns first for words only; any other does so just for the
  // last pixel of a run, and only where points aren't tested.
  const bool isLast = !s.isTested && s.place == s.runLength - 1;
  const bool columnsFirst = isAffine ? std::is_same_v<T, uint16_t> : isLast;
  if (channels > 1) {
    const float top = (tr - tl) * x + tl, bottom = (br - bl) * x + bl;
    value = (bottom - top) * y + top;
  } else if (columnsFirst) {
    value = (tl * (1 - y) + bl * y) * (1 - x) + (tr * (1 - y) + br * y) * x;
  } else {
    value = (tl * (1 - x) + tr * x) * (1 - y) + (bl * (1 - x) + br * x) * y;
  }
  return std::is_same_v<T, float> ? value : std::nearbyint(value);
}

// The polynomial through four pixels.
template <typename T>
Range lagrange(const Sample& s, const Pixel& pixel) {
  // Finds the first of the four columns or rows. Usually one lies before the point: 5.5 gives 4,
  // for 4 to 7. At the ends the four move inwards: with a last column of 39, 0.5 gives 0 and 39
  // gives 36. There must be four at all, which expectExact ensures by using linear interpolation
  // for smaller images.
  const auto first = [](double place, int last) {
    const int at = std::min(static_cast<int>(place), last - 2);
    return at > 0 ? at - 1 : at;
  };
  const int column = first(s.x, s.lastColumn), row = first(s.y, s.lastRow);
  if constexpr (std::is_same_v<T, uint8_t>) {
    // The weights are mirrored, so i = 2 and 3 use the formulas of 1 and 0 with 3 - t. At t = 1.5
    // they are -1024, 9216, 9216 and -1024, which add up to 16384.
    const auto weight = [](double t, int i) {
      const double u = i < 2 ? t : 3 - t;
      const double value =
          i == 0 || i == 3 ? -(u - 1) * (u - 2) * (u - 3) / 6 : u * (u - 2) * (u - 3) / 2;
      return static_cast<int>(std::lround(16384 * value));
    };
    const auto rounded = [](double t) { return std::nearbyint(t * 512) / 512; };
    const double x = rounded(s.x - column), y = rounded(s.y - row);
    int sum = 0;
    for (int j = 0; j < 4; ++j) {
      int along = 0;
      for (int i = 0; i < 4; ++i)
        along += static_cast<int>(pixel(column + i, row + j)) * weight(x, i);
      sum += (along >> 8) * weight(y, j);
    }
    // 524288 is half of 2^20, so the shift rounds to the nearest. Negative weights let the sum
    // overshoot beside a sharp edge, hence the clamp.
    return std::clamp((sum + 524288) >> 20, 0, 255);
  }
  // The product is 1 at t = i and 0 at the other three places, so the polynomial passes through
  // the pixels themselves.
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
  // A point just before a pixel counts as on it, and all others lie a little farther behind theirs.
  const auto cut = [](double place) {
    // 2.99999995 becomes 3.00000005, so the pixel is 3 and the fraction, taken in floats, is 0.
    // Without the addition it would be pixel 2 with a fraction of almost 1.
    const double pixel = std::trunc(place + 1e-7);
    return std::pair(static_cast<int>(pixel),
                     double{static_cast<float>(place + 1e-7) - static_cast<float>(pixel)});
  };
  const auto [column, x] = cut(s.x);
  const auto [row, y] = cut(s.y);
  // u is the way from the second of the four pixels to the third. At 0.5 the weights are -0.0625,
  // 0.5625, 0.5625 and -0.0625; at 0 just the second counts.
  const auto weight = [](double u, int i) {
    const double weights[] = {((-0.5 * u + 1) * u - 0.5) * u, (1.5 * u - 2.5) * u * u + 1,
                              ((-1.5 * u + 2) * u + 0.5) * u, (0.5 * u - 0.5) * u * u};
    return weights[i];
  };
  double sum = 0;
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 4; ++i) {
      // Columns and rows beyond the image repeat its outermost ones: at column 0 the four are 0,
      // 0, 1 and 2.
      sum += pixel(std::clamp(column - 1 + i, 0, s.lastColumn),
                   std::clamp(row - 1 + j, 0, s.lastRow)) *
             weight(x, i) * weight(y, j);
    }
  }
  // For integers, halves round up where some of the sixteen pixels lie outside the image, and to
  // even elsewhere.
  return about<T>(sum, !s.isInner(s.place));
}

// The transform runs from destination to source, whichever direction is tested. Its coefficients
// belong to x * y, x, y and 1: the first entry below takes (4, 3) to x = 2 + 0.75 + 2.5 = 5.25 and
// y = -2 + 0.75 + 12.25 = 11.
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

// Steps with few digits, so that every sum is exact.
const std::vector<ExactWarp> exactWarps = {
    {"turned and sheared",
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

// Draws one warp and compares each pixel and channel of the destination with what the models
// allow. Pixels outside the destination rectangle, or whose point lies outside the source
// rectangle, must keep their value from before.
template <typename T>
void expectExact(const ExactWarp& warped, const Form<T>& form, NuqWarpDirection direction,
                 NuqInterpolation interpolation, Placement placement) {
  const TestImage<T> src({warped.src.width, warped.src.height, placement}, form.channels);
  TestImage<T> dst({warped.dst.width, warped.dst.height, placement}, form.channels);
  const TestImage<T> before = dst;
  const auto& [x, y] = warped.toSource;
  NuqBilinearCoeffs coeffs;
  std::copy_n(&warped.toSource[0][0], 8, &coeffs[0][0]);
  // The forward function takes the transform from source to destination, so the 2 by 2 part is
  // inverted by its determinant. For the mirrored entry, x = 33 - 2 * dx, d is -2 and the inverse
  // is dx = 16.5 - 0.5 * x. Only affine warps may come here with this direction, as the x * y
  // terms aren't looked at.
  if (direction == nuqWarpForward) {
    const double d = x[1] * y[2] - x[2] * y[1];
    const NuqBilinearCoeffs inverse = {{0, y[2] / d, -x[2] / d, (x[2] * y[3] - y[2] * x[3]) / d},
                                       {0, -y[1] / d, x[1] / d, (y[1] * x[3] - x[1] * y[3]) / d}};
    std::copy_n(&inverse[0][0], 8, &coeffs[0][0]);
  }
  ASSERT_EQ(
      warp(form, direction, src, warped.srcRoi, dst, warped.dstRoi, coeffs, interpolation), nuqOk);

  const NuqRect& roi = warped.srcRoi;
  // The source rectangle can reach beyond the image, and the part inside counts: 90 rows from row
  // 3 in an image of 18 end at row 17. right and bottom are the last ones, not one past them.
  const int left = roi.x, right = std::min(left + roi.width, src.width()) - 1;
  const int top = roi.y, bottom = std::min(top + roi.height, src.height()) - 1;
  const NuqRect& tile = warped.dstRoi;
  const auto isInside = [&](int dx, int dy) {
    const double px = warped.x(dx, dy), py = warped.y(dx, dy);
    return dx >= tile.x && dx < tile.x + tile.width && dy >= tile.y && dy < tile.y + tile.height &&
           px >= left && px <= right && py >= top && py <= bottom;
  };
  const int lastX = tile.x + tile.width - 1, lastY = tile.y + tile.height - 1;
  // Along each row and column of the destination the transform is linear, so its extremes over the
  // rectangle lie at the corners. If all four map inside, so does everything between them, and no
  // point needs a test.
  const bool isTested =
      !warped.isAffine() && !(isInside(tile.x, tile.y) && isInside(lastX, tile.y) &&
                              isInside(tile.x, lastY) && isInside(lastX, lastY));
  const int smaller = std::min(src.width(), src.height());
  // Lagrange interpolation needs four pixels each way, and linear two. The image's size decides,
  // not the rectangle's: one column of an image of 12 by 9 still gets all the kinds.
  if (smaller < 4 && interpolation == nuqInterLagrange) interpolation = nuqInterLinear;
  if (smaller < 2) interpolation = nuqInterNearest;

  int wrong = 0;
  before.forEach([&](int dx, int dy, int c) {
    const double result = dst.at(dx, dy, c);
    Range range(before.at(dx, dy, c));
    if (isInside(dx, dy)) {
      // The run grows to both sides while the neighbours are drawn too. It ends at the latest at
      // the sides of the destination rectangle, where isInside turns false.
      int begin = dx, end = dx + 1;
      while (isInside(begin - 1, dy)) --begin;
      while (isInside(end, dy)) ++end;
      const int lastColumn = src.width() - 1, lastRow = src.height() - 1;
      const auto isInnerPoint = [&](int place) {
        const double px = warped.x(begin + place, dy), py = warped.y(begin + place, dy);
        // The cubic reads from one pixel before the point's to two after it: with a last column of
        // 39, x must be at least 1 and below 38.
        return px >= 1 && py >= 1 && px < lastColumn - 1 && py < lastRow - 1;
      };
      const auto isInner = [&](int place) {
        const int other = place ^ 1;
        return isInnerPoint(place) &&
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
    // Negating the whole test makes a result that isn't a number count as wrong too. One call
    // reports three pixels at most.
    if (!(result >= range.lowest && result <= range.highest) && ++wrong <= 3) {
      ADD_FAILURE() << warped.name << ", interpolation " << interpolation << ", direction "
                    << direction << ", C" << form.channels << ", " << sizeof(T) << " bytes: " << dx
                    << ", " << dy << " from " << warped.x(dx, dy) << ", " << warped.y(dx, dy)
                    << " is " << result << ", not " << range.lowest << " to " << range.highest;
    }
  });
}

// Warps that aren't affine go backward only, since expectExact can't invert them. Cubic
// interpolation goes forward and affine only; RefusesArguments expects it to be refused elsewhere.
template <typename T>
void expectExactWarps() {
  for (const ExactWarp& warped : exactWarps) {
    for (const Form<T>& form : forms<T>()) {
      for (Placement placement :
           {Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::OddAddress}) {
        for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
          expectExact(warped, form, nuqWarpBackward, interpolation, placement);
          if (warped.isAffine())
            expectExact(warped, form, nuqWarpForward, interpolation, placement);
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

// ---- Where points come from: a source that holds its own columns and rows tells.

struct Place {
  // Either a point of an image or one in the square of side 1 that is laid onto a quadrangle.
  double x, y;
};

// Blends the vertices: (0, 0), (1, 0), (1, 1) and (0, 1) go to the first, second, third and
// fourth. For {3, 2}, {28, 2}, {28, 19}, {3, 19} the middle, (0.5, 0.5), gives (15.5, 10.5).
Place onto(const NuqQuad quad, const Place& at) {
  const auto axis = [&, u = at.x, v = at.y](int i) {
    return (quad[0][i] * (1 - u) + quad[1][i] * u) * (1 - v) +
           (quad[3][i] * (1 - u) + quad[2][i] * u) * v;
  };
  return {axis(0), axis(1)};
}

// Where in a square of side 1 a point of a quadrangle lies.
Place into(const NuqQuad quad, double x, double y) {
  // Newton's method, from the middle of the square and with a fixed number of steps instead of a
  // test for convergence.
  Place at = {0.5, 0.5};
  for (int i = 0; i < 50; ++i) {
    // onto is linear in each coordinate by itself, so the difference over a whole step of 1 is the
    // derivative, without the rounding that a tiny step would bring.
    const Place here = onto(quad, at), right = onto(quad, {at.x + 1, at.y}),
                below = onto(quad, {at.x, at.y + 1});
    const Place u = {right.x - here.x, right.y - here.y}, v = {below.x - here.x, below.y - here.y};
    const Place miss = {x - here.x, y - here.y};
    // Solves the two linear equations for the next step by Cramer's rule. The determinant is 0
    // where the quadrangle has no area around the point, so such quadrangles can't be used here.
    const double determinant = u.x * v.y - u.y * v.x;
    at.x += (miss.x * v.y - miss.y * v.x) / determinant;
    at.y += (u.x * miss.y - u.y * miss.x) / determinant;
  }
  return at;
}

// Just enough to change a vertex: the doubles next to 44 are about 7e-15 away.
const double noise = 1.4e-14;
const NuqQuad destinations[] = {
    {{5.3, 4.1}, {50.7, 2.2}, {61.4, 48.9}, {9.6, 37.5}},    // no sides are parallel
    {{10, 8}, {40, 8}, {55, 38}, {2, 38}},                   // top and bottom are
    {{5, 12}, {45, 2}, {45, 50}, {5, 30}},                   // left and right
    {{4, 10}, {40, 3}, {58, 31}, {22, 38}},                  // both
    {{10.5, 7}, {50.25, 7}, {50.25, 44}, {10.5, 44}},        // a rectangle
    {{10, 44}, {10, 7}, {50, 7}, {50, 44}},                  // turned,
    {{10, 44 - noise}, {10 + noise, 7}, {50, 7}, {50, 44}},  // by almost a quarter,
    {{50, 7}, {10, 7}, {10, 44}, {50, 44}},                  // and mirrored
    {{5.3, 37}, {61, 48.5}, {50, 3}, {9, 4}},
    {{-30, -20}, {90, -4}, {70, 80}, {-10, 60}},     // reaches beyond the image
    {{20, 20}, {40, 20 + 1e-7}, {40, 40}, {20, 40}}  // almost a rectangle
};

// Turns of the source's vertices, one that isn't a rectangle, and two that reach beyond it.
const NuqQuad sources[] = {
    {{3, 2}, {28, 2}, {28, 19}, {3, 19}},
    {{28, 2}, {28, 19}, {3, 19}, {3, 2}},
    {{6.5, 3}, {25, 5.5}, {27, 18}, {4, 14}},
    {{-5, 3}, {25, -4}, {40, 18}, {4, 30}},
    {{-5.3, 2.1}, {25.4, 2.1}, {25.4, 30}, {-5.3, 30}}};

// Channel 0 holds the column and the others the row. Linear interpolation of such a ramp gives the
// coordinates of the point itself, which can be compared with the place that into and onto
// compute.
TEST(WarpBilinear, TakesVerticesToVertices) {
  const Form<float> form = forms<float>()[1];
  TestImage<float> src({32, 24}, 3);
  src.forEach([&](int x, int y, int c) { src.set(x, y, c, static_cast<float>(c == 0 ? x : y)); });
  const NuqRect srcRoi = {3, 2, 26, 18}, dstRoi = {2, 1, 60, 50};
  const auto expectPlaces = [&](const TestImage<float>& dst, const TestImage<float>& before,
                                const NuqQuad from, const NuqQuad to) {
    int drawn = 0;
    for (int y = 0; y < dst.height(); ++y) {
      for (int x = 0; x < dst.width(); ++x) {
        const Place at = into(to, x, y), place = onto(from, at);
        const auto depth = [](double value, double first, double last) {
          return std::min(value - first, last - value);
        };
        // The smallest distance to a limit: of the quadrangle, in units of its square, of the
        // source rectangle, with columns 3 to 28 and rows 2 to 19, and of the destination
        // rectangle. The 1 keeps the latter's outermost pixels positive: column 2 has a distance
        // of 0 and gets 1. Only the sign and the closeness to 0 count, so the units may differ.
        const double inside =
            std::min({depth(at.x, 0, 1), depth(at.y, 0, 1), depth(place.x, 3, 28),
                      depth(place.y, 2, 19), depth(x, 2, 61) + 1, depth(y, 1, 50) + 1});
        if (std::abs(inside) < 1e-4) continue;  // rounding decides
        const double expected[] = {
            inside > 0 ? place.x : before.at(x, y, 0), inside > 0 ? place.y : before.at(x, y, 1)};
        // A failure ends this comparison alone; the loops below go on with the next quadrangles.
        ASSERT_NEAR(dst.at(x, y, 0), expected[0], 1e-3) << x << ", " << y;
        ASSERT_NEAR(dst.at(x, y, 1), expected[1], 1e-3) << x << ", " << y;
        drawn += inside > 0;
      }
    }
    // drawn counts the pixels that are expected to be drawn, so that quadrangles that hardly meet
    // can't leave the comparison empty.
    EXPECT_GT(drawn, 100);
  };

  int i = 0;
  for (const NuqQuad& to : destinations) {
    for (const NuqQuad& from : sources) {
      SCOPED_TRACE(::testing::Message() << "destination " << i << ", source " << &from - sources);
      TestImage<float> dst({64, 56}, 3);
      const TestImage<float> before = dst;
      EXPECT_EQ(warpQuad(form, src, srcRoi, from, dst, dstRoi, to, nuqInterLinear), nuqOk);
      expectPlaces(dst, before, from, to);
    }
    SCOPED_TRACE(::testing::Message() << "destination " << i++ << ", forward");
    TestImage<float> dst({64, 56}, 3);
    const TestImage<float> before = dst;
    NuqBilinearCoeffs coeffs;
    // The transform takes the corners of srcRoi to the vertices. sources[0] has just these
    // corners, columns 3 to 28 and rows 2 to 19, so the two must be changed together.
    ASSERT_EQ(nuqiGetBilinearTransform(srcRoi, to, coeffs), nuqOk);
    EXPECT_EQ(warp(form, nuqWarpForward, src, srcRoi, dst, dstRoi, coeffs, nuqInterLinear), nuqOk);
    expectPlaces(dst, before, sources[0], to);
  }
}

// Sums of floats and points have an order, which decides last bits and which of two pixels is the
// nearest.
TEST(WarpBilinear, KeepsItsLastBits) {
  const NuqRect srcRoi = {3, 2, 26, 18}, dstRoi = {2, 1, 60, 50};
  const NuqBilinearCoeffs turned = {{0, 0.7, 0.3, -1.3}, {0, -0.2, 0.6, 4.1}},
                          bent = {{0.002, 0.5, 0.1, -1.3}, {-0.003, 0.1, 0.4, 1.1}},
                          enlarged = {{0, 1.7, 0.3, -1.3}, {0, -0.2, 1.9, 4.1}};
  // dst isn't filled again between the calls, so pixels that one warp leaves alone still show
  // earlier ones. The order of the loops is therefore part of the result, like the contents from
  // fillAsAlways, which must be the same in each run.
  const auto checksum = [&]<typename T>(const std::vector<Form<T>>& all) {
    Checksum sum;
    for (const Form<T>& form : all) {
      TestImage<T> src({32, 24}, form.channels), dst({64, 56}, form.channels);
      fillAsAlways(src);
      fillAsAlways(dst);
      for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
        for (const NuqQuad& to : destinations) {
          for (const NuqQuad& from : sources) {
            EXPECT_EQ(warpQuad(form, src, srcRoi, from, dst, dstRoi, to, interpolation), nuqOk);
            sum.add(dst);
          }
        }
        EXPECT_EQ(
            warp(form, nuqWarpBackward, src, srcRoi, dst, dstRoi, turned, interpolation), nuqOk);
        sum.add(dst);
        EXPECT_EQ(
            warp(form, nuqWarpBackward, src, srcRoi, dst, dstRoi, bent, interpolation), nuqOk);
        sum.add(dst);
      }
      EXPECT_EQ(
          warp(form, nuqWarpForward, src, {0, 0, 32, 24}, dst, dstRoi, enlarged, nuqInterCubic),
          nuqOk);
      sum.add(dst);
    }
    return sum.value();
  };
  // One sum for each pixel type, over all its channel counts. Reordering the tables of quadrangles
  // or the calls changes these constants just as different rounding does.
  EXPECT_EQ(checksum(forms<uint8_t>()), 63941907);
  EXPECT_EQ(checksum(forms<uint16_t>()), 3368372052);
  EXPECT_EQ(checksum(forms<float>()), 2560620696);
}

// ---- Edges, sizes and refusals.

constexpr NuqInterpolation smoothNearest = nuqInterNearest | nuqInterSmoothEdge;

// Softens the slanted edges of an upright quadrangle that was drawn without. Midway between two
// integers, the last bits of the weights decide, so there the result holds.
template <typename T>
void soften(TestImage<T>& image, const TestImage<T>& result, const NuqQuad quad,
            const NuqRect& roi) {
  // Gives the pixel beside an edge a mixture: weight of its own value and the rest from its
  // neighbour inside. Both must lie in the destination rectangle, or the pixel stays as it is.
  const auto blend = [&](double x, double y, double insideX, double insideY, double weight) {
    const auto isWithin = [&](double px, double py) {
      return px >= roi.x && px < roi.x + roi.width && py >= roi.y && py < roi.y + roi.height;
    };
    if (!isWithin(x, y) || !isWithin(insideX, insideY)) return;
    for (int c = 0; c < image.channels(); ++c) {
      const double own = image.at(static_cast<int>(x), static_cast<int>(y), c);
      const double other = image.at(static_cast<int>(insideX), static_cast<int>(insideY), c);
      double value = own * weight + other * (1 - weight);
      if (std::is_integral_v<T>) {
        const double found = result.at(static_cast<int>(x), static_cast<int>(y), c);
        // A found value is taken over if it is no more than half away. One further off isn't, so
        // the caller's comparison then fails.
        value = std::abs(found - value) < 0.5 + 1e-9 ? found : std::floor(value + 0.5);
      }
      // The image is changed in place: where two edges touch the same pixel, the later one mixes
      // what the earlier one left.
      image.set(static_cast<int>(x), static_cast<int>(y), c, static_cast<T>(value));
    }
  };
  for (int i = 0; i < 4; ++i) {
    const double *const from = quad[i], *const to = quad[(i + 1) % 4];
    const double dx = to[0] - from[0], dy = to[1] - from[1];
    if (dx == 0 || dy == 0) continue;
    // A steep edge is followed row by row and a flat one column by column, so that the slope is
    // never more than 1 and each row or column is crossed once.
    const int along = std::abs(dy) > std::abs(dx) ? 1 : 0;  // rows that a steep edge crosses
    const double slope = along == 1 ? dx / dy : dy / dx;
    const double first = std::min(from[along], to[along]), last = std::max(from[along], to[along]);
    for (double k = std::ceil(first); k <= last; ++k) {
      // From (12.5, 20.7) to (10.25, 5) the slope is 2.25 / 15.7, and row 5 is crossed at 10.25.
      // This edge goes up, so the inside begins at column 11: column 10 keeps 0.25 of itself and
      // takes 0.75 of column 11.
      const double place = from[1 - along] + slope * (k - from[along]);
      // At the centre of a pixel there is nothing to mix, and rounding would decide which
      // neighbour is taken for the outside.
      if (std::abs(place - std::round(place)) < 1e-9) continue;
      // The inside lies to the right of an edge that one follows.
      const bool isBefore = along == 1 ? dy > 0 : dx < 0;
      const double inside = isBefore ? std::floor(place) : std::ceil(place);
      const double outside = isBefore ? std::ceil(place) : std::floor(place);
      const double weight = std::abs(place - outside);
      if (along == 1) {
        blend(outside, k, inside, k, weight);
      } else {
        blend(k, outside, k, inside, weight);
      }
    }
  }
}

// The smooth result must equal the plain one after soften. As soften also looks at the smooth
// image, that is drawn first. Both start from the same contents, which show through beside the
// edges.
TEST(WarpBilinear, SoftensSlantedEdges) {
  const NuqRect srcRoi = {0, 0, 17, 17}, dstRoi = {2, 3, 35, 30};
  const NuqQuad quads[] = {{{10.25, 5}, {30, 5}, {27.3, 29.6}, {12.5, 20.7}},
                           {{6, 6}, {26, 10}, {30, 30}, {10, 26}},  // passes centres of pixels
                           {{-5, 10.2}, {12.7, -8}, {50.1, 19}, {20, 45}}};
  const auto expectSoft = [&]<typename T>(const Form<T>& form) {
    const TestImage<T> src({20, 20}, form.channels);
    const TestImage<T> before({40, 36}, form.channels);
    for (const NuqQuad& quad : quads) {
      NuqBilinearCoeffs coeffs;
      ASSERT_EQ(nuqiGetBilinearTransform(srcRoi, quad, coeffs), nuqOk);
      const auto draw = [&](TestImage<T>& dst, NuqInterpolation interpolation) {
        return warp(form, nuqWarpForward, src, srcRoi, dst, dstRoi, coeffs, interpolation);
      };
      TestImage<T> dst = before, expected = before;
      EXPECT_EQ(draw(dst, smoothNearest), nuqOk);
      EXPECT_EQ(draw(expected, nuqInterNearest), nuqOk);
      soften(expected, dst, quad, dstRoi);
      dst.forEach([&](int x, int y, int c) {
        ASSERT_NEAR(dst.at(x, y, c), expected.at(x, y, c), std::is_integral_v<T> ? 0 : 1e-3)
            << x << ", " << y << " in " << &quad - quads;
      });
    }
  };
  expectSoft(forms<uint8_t>()[0]);
  expectSoft(forms<uint16_t>()[1]);
  expectSoft(forms<float>()[2]);
}

// Asking for smooth edges isn't an error where they aren't drawn; the output then equals the plain
// one. The first case is softened, which shows that isSoftened can tell.
TEST(WarpBilinear, SomeEdgesAreNotSoftened) {
  const Form<uint8_t> form = forms<uint8_t>()[0];
  const TestImage<uint8_t> src({20, 20}, 1);
  const NuqRect srcRoi = {0, 0, 17, 17}, dstRoi = {0, 0, 40, 36};
  const NuqQuad slanted = {{10.25, 5}, {30, 5}, {27.3, 29.6}, {12.5, 20.7}};
  const NuqQuad level = {{10.25, 5.5}, {30.5, 5.5}, {30.5, 20.5}, {10.25, 20.5}};
  // The source rectangle ends at column and row 16. inside stays within it, while beyond has a
  // vertex at column 19.
  const NuqQuad inside = {{1, 1}, {9, 2}, {10, 11}, {2, 10}},
                beyond = {{1, 1}, {19, 2}, {9, 9}, {2, 9}};
  const auto isSoftened = [&](const auto& draw) {
    TestImage<uint8_t> dst({40, 36}, 1), plain = dst;
    EXPECT_EQ(draw(dst, smoothNearest), nuqOk);
    EXPECT_EQ(draw(plain, nuqInterNearest), nuqOk);
    bool isSame = true;
    dst.forEach([&](int x, int y, int) { isSame &= dst.at(x, y) == plain.at(x, y); });
    return !isSame;
  };
  const auto quads = [&](const NuqQuad& from, const NuqQuad& to) {
    return [&](TestImage<uint8_t>& dst, NuqInterpolation interpolation) {
      return warpQuad(form, src, srcRoi, from, dst, dstRoi, to, interpolation);
    };
  };
  EXPECT_TRUE(isSoftened(quads(inside, slanted)));
  EXPECT_FALSE(isSoftened(quads(beyond, slanted)));
  EXPECT_FALSE(isSoftened(quads(inside, level)));
  const NuqBilinearCoeffs turn = {{0, 0.5, 0.25, 0}, {0, -0.25, 0.5, 4}};
  EXPECT_FALSE(isSoftened([&](TestImage<uint8_t>& dst, NuqInterpolation interpolation) {
    return warp(form, nuqWarpBackward, src, srcRoi, dst, dstRoi, turn, interpolation);
  }));
}

// Slivers magnify rounding, so that points come out far beside the source.
TEST(WarpBilinear, ReadsNothingBesideTheSource) {
  std::uniform_real_distribution<double> place(-10, 50), size(-14, 2);
  auto& random = randomEngine();
  const NuqRect srcRoi = {0, 0, 30, 9}, dstRoi = {0, 0, 40, 36};
  int drawn = 0;
  for (int i = 0; i < 3000; ++i) {
    // The periods 3, 2 and 5 have no common factor, so 30 rounds go through each combination of
    // channels, placement and source quadrangle.
    const Form<uint8_t> form = forms<uint8_t>()[i % 3];
    const Placement placement = i % 2 == 0 ? Placement::EndsAtGuard : Placement::StartsAtGuard;
    TestImage<uint8_t> src({30, 9, placement}, form.channels), dst({40, 36}, form.channels);
    // With a source of nothing but 100 and a destination of 0, a result other than 0 or 99 to 101
    // can't come from the source.
    src.forEach([&](int x, int y, int c) { src.set(x, y, c, 100); });
    dst.forEach([&](int x, int y, int c) { dst.set(x, y, c, 0); });
    // A line with a little width.
    const double x = place(random), y = place(random), dx = place(random), dy = place(random);
    // The exponents are spread evenly from -14 to 2, so hairlines of 1e-14 come up as often as
    // widths of many pixels.
    const double width = std::pow(10, size(random)), slant = std::pow(10, size(random));
    const NuqQuad quad = {
        {x, y}, {x + dx, y + dy}, {x + dx + slant, y + dy + width}, {x, y + width}};
    // The remainder is taken before the shift, so this is 1, 2 or 4.
    const NuqInterpolation interpolation = 1 << random() % 3;
    const NuqQuad from = {{0, 0}, {29, 0}, {29, 8}, {0, 8}},
                  turned = {{0, 4}, {10, 0}, {29, 4}, {9, 8}};
    // The status needn't be nuqOk, as a sliver can be too thin to draw. warpQuad still checks that
    // the query and the call agree.
    const NuqStatus status =
        warpQuad(form, src, srcRoi, i % 5 == 0 ? turned : from, dst, dstRoi, quad, interpolation);
    drawn += status == nuqOk;
    dst.forEach([&](int px, int py, int c) {
      const int value = dst.at(px, py, c);
      ASSERT_TRUE(value == 0 || std::abs(value - 100) <= 1) << value;
    });
  }
  EXPECT_GT(drawn, 300);
}

// Vertices so far away that rounding moves what is left of the outline beside the destination.
TEST(WarpBilinear, DrawsNothingBesideTheDestination) {
  const Form<uint8_t> form = forms<uint8_t>()[0];
  const TestImage<uint8_t> src({8, 8}, 1);
  const NuqBilinearCoeffs transforms[] = {
      {{0, -1e16, 1, 0}, {0, -1e16, 0, 3}},
      {{0, 0, 3e20, 0}, {0, 3e20, 2e20, -1}},
      {{0, 2, 3e20, 0}, {0, -3e20, 1e20, 1}},
      {{0, 1e10, 1, 0}, {0, 1e300, 0, 0}}};
  for (const NuqBilinearCoeffs& coeffs : transforms) {
    for (int height : {1, 8}) {
      for (NuqInterpolation interpolation : {smoothNearest, +nuqInterLinear}) {
        // surroundings is a copy from before the warp. The drawn pixels are copied into it
        // afterwards, so a difference that remains lies outside the pixels.
        TestImage<uint8_t> dst({8, height, Placement::OddAddress}, 1), surroundings = dst;
        EXPECT_EQ(warp(form, nuqWarpForward, src, {0, 0, 8, 8}, dst, {0, 0, 8, height}, coeffs,
                       interpolation),
                  nuqOk);
        dst.forEach([&](int x, int y, int) { surroundings.set(x, y, 0, dst.at(x, y)); });
        EXPECT_SAME_IMAGE(dst, surroundings) << &coeffs - transforms << ", " << height << " rows";
      }
    }
  }
}

// Columns and rows up to 2^31 - 1, from a source turned by a quarter.
TEST(WarpBilinear, DrawsTheLastPixelsThereAre) {
  constexpr int end = INT32_MAX, step = 8;
  const uint8_t src[] = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  std::vector<uint8_t> dst(3 * step), buffer(4096);
  // Moved back so that pixel (end - 2, end - 2) is dst[0]. The offset of that row is about 1.7e10
  // bytes, which needs a product of 64 bits.
  uint8_t* const origin = dst.data() - int64_t{end - 2} * step - (end - 2);
  // Source (0, 0) goes to (end, end - 2), the third byte of the first row, and (0, 2) to (end - 2,
  // end - 2), the first one: the row reads 7, 4, 1. One past the rectangle's last column is 2^31,
  // which no longer fits an int.
  const NuqBilinearCoeffs toDestination = {{0, 0, -1, end}, {0, 1, 0, end - 2}};
  for (NuqInterpolation interpolation : {smoothNearest, +nuqInterLinear}) {
    EXPECT_EQ(nuqiWarpBilinear_8u_C1R(
                  src, {3, 3}, 3, {0, 0, 3, 3}, origin, step, {end - 2, end - 2, 3, 3},
                  toDestination, interpolation, buffer.data()),
              nuqOk);
    EXPECT_EQ(dst, (std::vector<uint8_t>{
                       7, 4, 1, 0, 0, 0, 0, 0, 8, 5, 2, 0, 0, 0, 0, 0, 9, 6, 3, 0, 0, 0, 0, 0}));
  }
}

// Points are tested, since the way back isn't straight. The last row shows the source's first one,
// but for rounding, or lies a little more than that above it.
TEST(WarpBilinear, DrawsTheOutermostRow) {
  const std::vector<uint8_t> src(8 * 8, 9);
  std::vector<uint8_t> dst(4 * 4), buffer(4096);
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
    for (double above : {0.0, 5e-8, 7e-8}) {
      // The source row is 0.3 - 0.1 * y - above, which in row 3 is 0 but for rounding. A point
      // 5e-8 above the source still has to be drawn, and one 7e-8 above it not.
      const NuqBilinearCoeffs bent = {{0.25, 1, 0, 0}, {0, 0, -0.1, 0.3 - above}};
      std::ranges::fill(dst, 0);
      EXPECT_EQ(nuqiWarpBilinearBack_8u_C1R(src.data(), {8, 8}, 8, {0, 0, 8, 8}, dst.data(), 4,
                                            {0, 0, 4, 4}, bent, interpolation, buffer.data()),
                nuqOk);
      std::vector<uint8_t> expected(4 * 4, 9);
      if (above > 6e-8) std::fill_n(&expected[12], 4, 0);
      EXPECT_EQ(dst, expected) << interpolation << ", " << above;
    }
  }
}

// Halfway down its right side, the quadrangle shows the source's first pixel.
TEST(WarpBilinear, DrawsTheFirstPixelOfASlantedSide) {
  // Down column 74, rows 0 to 16 show source rows 9 to -9 of column 0. Row 8 is the middle and
  // maps to (0, 0); row 9 maps to row -1.125, outside the source.
  const NuqQuad source = {{64, 9}, {0, 9}, {0, -9}, {64, -9}},
                image = {{6, 4}, {74, 0}, {74, 16}, {7, 16}};
  const std::vector<uint8_t> src(57 * 5, 9);
  std::vector<uint8_t> dst(75 * 17), buffer(4096);
  EXPECT_EQ(nuqiWarpBilinearQuad_8u_C1R(src.data(), {57, 5}, 57, {0, 0, 57, 5}, source, dst.data(),
                                        75, {0, 0, 75, 17}, image, nuqInterNearest, buffer.data()),
            nuqOk);
  EXPECT_EQ(dst[8 * 75 + 74], 9);
  EXPECT_EQ(dst[9 * 75 + 74], 0);
}

// Floats have no odd numbers from 2^24 on. The rows of these sources overlap, and grow brighter
// towards the end.
TEST(WarpBilinear, FindsRowsOfVeryHighImages) {
  for (int height = (1 << 24) - 1; height < (1 << 24) + 8; ++height) {
    // The step is 1 for a width of 4, so pixel (x, y) is src[y + x] and the last row needs three
    // bytes more. Brightness grows by 8 per row and ends at 176, within a byte.
    std::vector<uint8_t> src(height + 3);
    const auto brightness = [&](double row) { return 8 * (row - (height - 20)); };
    for (int i = height - 20; i < height + 3; ++i) src[i] = static_cast<uint8_t>(brightness(i));
    std::vector<uint8_t> buffer(4096);
    // The last rows, half a pixel apart: straight, a little bent, and the straight way back.
    const double last = height - 1;
    // All three draw the same picture: row 0 shows source row last - 3.5 and row 7 shows last.
    // wayBack is the inverse of straight. bent moves points by 2.1e-8 at most, but its x * y term
    // makes it count as not affine.
    const NuqBilinearCoeffs straight = {{0, 1, 0, 0}, {0, 0, 0.5, last - 3.5}},
                            bent = {{0, 1, 0, 0}, {-1e-9, 0, 0.5, last - 3.5}},
                            wayBack = {{0, 1, 0, 0}, {0, 0, 2, 7 - 2 * last}};
    const auto expectFound =
        [&](auto warp, const NuqBilinearCoeffs& coeffs, NuqInterpolation interpolation) {
          std::vector<uint8_t> dst(4 * 8);
          EXPECT_EQ(warp(src.data(), {4, height}, 1, {0, 0, 4, height}, dst.data(), 4, {0, 0, 4, 8},
                         coeffs, interpolation, buffer.data()),
                    nuqOk);
          // Below 2^24, floats have no halves: results can be half a pixel away.
          for (int i = 0; i < 4 * 8; ++i) {
            // With 8 steps of brightness per row, half a pixel is 4.
            EXPECT_NEAR(dst[i], brightness(i % 4 + last - 3.5 + 0.5 * (i / 4)), 4)
                << height << ", " << interpolation << ", pixel " << i;
          }
        };
    for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterLagrange}) {
      expectFound(nuqiWarpBilinearBack_8u_C1R, straight, interpolation);
      expectFound(nuqiWarpBilinearBack_8u_C1R, bent, interpolation);
    }
    expectFound(nuqiWarpBilinear_8u_C1R, wayBack, nuqInterCubic);
  }
}

TEST(WarpBilinear, NothingTraps) {
  const Form<float> form = forms<float>()[0];
  TestImage<float> src({9, 9}, 1), dst({30, 30}, 1);
  // Every other column holds 3e-38, which is a normal float. A quarter of it, 7.5e-39, is below
  // the smallest normal one, about 1.2e-38, so interpolation gives such results.
  src.forEach([&](int x, int y, int) { src.set(x, y, 0, 3e-38f * static_cast<float>(x % 2)); });
  const NuqRect srcRoi = {0, 0, 9, 9}, dstRoi = {0, 0, 30, 30};
  // Calls with exceptions that the caller wants to know of, and no flag for them set.
  const auto expectQuiet = [&](unsigned masks, unsigned flags, auto call) {
    const unsigned before = _mm_getcsr();
    // With its mask bit cleared, an exception traps instead of just setting its flag, which would
    // end the test. The flags are cleared as well, so that one found afterwards comes from the
    // call.
    _mm_setcsr(before & ~(masks | flags));
    const NuqStatus status = call();
    const unsigned after = _mm_getcsr();
    // Restored before the checks, so that these run with the usual settings.
    _mm_setcsr(before);
    EXPECT_EQ(status, nuqOk);
    // The call must leave the masks as its caller set them, and no flag behind.
    EXPECT_EQ(after & (masks | flags), 0u);
  };
  // Results too small for normal floats.
  expectQuiet(0x800, 0x10, [&] {
    const NuqBilinearCoeffs coeffs = {{0, 2.1, 0, 0}, {0, 0, 2.1, 0}};
    return warp(form, nuqWarpForward, src, srcRoi, dst, dstRoi, coeffs, nuqInterLinear);
  });
  // Two sides that meet at the centre of a pixel, right behind the last one drawn.
  expectQuiet(0x280, 0x5, [&] {
    // The lines y = x / 2 and y = 21 - x / 2 meet at x = 21, one column past the quadrangle's
    // last.
    const NuqQuad from = {{0, 0}, {8, 0}, {8, 8}, {0, 8}},
                  to = {{0, 0}, {20, 10}, {20, 11}, {0, 21}};
    return warpQuad(form, src, srcRoi, from, dst, dstRoi, to, nuqInterLinear);
  });
}

TEST(WarpBilinear, StaysWhiteAlsoWhereSumsAreRoundedUp) {
  constexpr uint16_t white = 65535;
  const NuqBilinearCoeffs coeffs = {{0.001, 0.7, 0.003, 0.1}, {0, 0, 0.07, 0.1}};
  TestImage<uint16_t> src({16, 16}, 1), dst({15, 200}, 1);
  // The remainders are taken from left to right, so x + y = 0, 1, 2 subtract 0, 1, 0: the source
  // holds 65535 and 65534 alone.
  src.forEach([&](int x, int y, int) { src.set(x, y, 0, white - (x + y) % 3 % 2); });
  dst.fillWith({white});
  // When sums are rounded up, a result can come out above 65535, and must not wrap round to a dark
  // value. Rounding to nearest is set again before anything is checked.
  std::fesetround(FE_UPWARD);
  const NuqStatus status = warp(forms<uint16_t>()[0], nuqWarpBackward, src, {0, 0, 16, 16}, dst,
                                {0, 0, 15, 200}, coeffs, nuqInterLinear);
  std::fesetround(FE_TONEAREST);
  EXPECT_EQ(status, nuqOk);
  dst.forEach([&](int x, int y, int) { EXPECT_GE(dst.at(x, y, 0), white - 1); });
}

// halved is the inverse of doubled: source (4, 4) goes to (11, 9), and 0.5 * 11 - 1.5 and 0.5 * 9
// - 0.5 give 4 again. skewed adds an x * y term to doubled, so that it isn't affine.
const NuqBilinearCoeffs doubled = {{0, 2, 0, 3}, {0, 0, 2, 1}},
                        halved = {{0, 0.5, 0, -1.5}, {0, 0, 0.5, -0.5}},
                        skewed = {{0.25, 2, 0, 3}, {0, 0, 2, 1}};

// A buffer is asked for once, also with a transform that draws nothing, and is enough for all.
TEST(WarpBilinear, KeepsItsBuffer) {
  const TestImage<uint8_t> src({5, 5}, 1);
  TestImage<uint8_t> dst({20, 20}, 1);
  const NuqRect all = {0, 0, 5, 5}, outside = {5, 0, 5, 5}, image = {0, 0, 20, 20};
  const NuqQuad from = {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, upright = {{1, 1}, {9, 1}, {9, 9}, {1, 9}},
                turned = {{0, 19}, {0, 0}, {19, 0}, {19, 19}},
                beside = {{30, 0}, {40, 1}, {40, 4}, {30, 4}};
  const NuqBilinearCoeffs wide = {{0, 5, 0, 0}, {0, 0, 5, 0}},
                          bent = {{0.25, 4, 0, 0}, {0, 0, 5, 0}},
                          wayBack = {{0, 0.2, 0, 0}, {0, 0, 0.2, 0}},
                          away = {{0, 2, 0, 30}, {0, 0, 2, 1}};
  // Both query functions begin with the source's size and rectangle and end with the interpolation
  // and the size, so what lies between is passed on as it comes. The reported size, also one that
  // comes with a warning, must do for four other draws, which use the whole source.
  const auto expectEnough = [&](NuqStatus status, auto query, const NuqRect& srcRoi,
                                const auto&... arguments) {
    int32_t size = 0;
    EXPECT_EQ(query(src.size(), srcRoi, arguments..., nuqInterLinear, &size), status);
    ExactBuffer buffer(size);
    const auto draw = [&](auto warp, const NuqBilinearCoeffs coeffs) {
      EXPECT_EQ(warp(src.pixels(), src.size(), src.step(), all, dst.pixels(), dst.step(), image,
                     coeffs, nuqInterLinear, buffer.data()),
                nuqOk);
    };
    draw(nuqiWarpBilinear_8u_C1R, wide);
    draw(nuqiWarpBilinear_8u_C1R, bent);
    draw(nuqiWarpBilinearBack_8u_C1R, wayBack);
    EXPECT_EQ(
        nuqiWarpBilinearQuad_8u_C1R(src.pixels(), src.size(), src.step(), all, from, dst.pixels(),
                                    dst.step(), image, turned, nuqInterLinear, buffer.data()),
        nuqOk);
  };
  for (NuqWarpDirection direction : {nuqWarpForward, nuqWarpBackward}) {
    const auto query = nuqiWarpBilinearGetBufferSize;
    expectEnough(nuqOk, query, all, image, direction, doubled);
    expectEnough(nuqOk, query, all, image, direction, skewed);
    expectEnough(nuqWarnQuadOutside, query, all, image, direction, away);
    expectEnough(nuqWarnSourceOutside, query, outside, image, direction, doubled);
  }
  const auto query = nuqiWarpBilinearQuadGetBufferSize;
  expectEnough(nuqOk, query, all, from, image, upright);
  expectEnough(nuqWarnQuadOutside, query, all, from, image, beside);
  expectEnough(nuqWarnSourceOutside, query, outside, from, image, upright);
}

// All rows of the destination can be too many for an int. Then the size is for those drawn.
TEST(WarpBilinear, TakesTheHighestDestinations) {
  // Eight bytes for each row come to 2^31 - 8 at the first height, which still fits an int32_t,
  // and to 2^31 at the second, which doesn't.
  for (int height : {(1 << 28) - 1, 1 << 28, INT32_MAX}) {
    const NuqRect image = {0, 0, INT32_MAX, height};
    int32_t size = 0;
    EXPECT_EQ(nuqiWarpBilinearGetBufferSize(
                  {5, 5}, {0, 0, 5, 5}, image, nuqWarpForward, doubled, nuqInterLinear, &size),
              nuqOk);
    if (height < 1 << 28) {
      EXPECT_GE(size, 8 * height);
      continue;
    }
    ExactBuffer buffer(size);
    const std::vector<uint8_t> src(5 * 5, 9);
    // The destination rectangle is far larger than this vector, but doubled reaches only columns 3
    // to 11 and rows 1 to 9, so 20 by 20 is enough.
    std::vector<uint8_t> dst(20 * 20);
    EXPECT_EQ(nuqiWarpBilinear_8u_C1R(src.data(), {5, 5}, 5, {0, 0, 5, 5}, dst.data(), 20, image,
                                      doubled, nuqInterLinear, buffer.data()),
              nuqOk);
    EXPECT_EQ(dst[9 * 20 + 11], 9);
  }
}

TEST(WarpBilinear, RefusesArguments) {
  const TestImage<uint8_t> src({5, 5}, 1);
  TestImage<uint8_t> dst({20, 20}, 1);
  const TestImage<uint8_t> before = dst;
  ExactBuffer buffer(4096);
  // The defaults suit calls that return before drawing: steps of 4096 don't belong to these small
  // images. Each check changes just the members it is about, in the order of declaration, as
  // designated initialisers require.
  struct Call {
    NuqSize srcSize = {5, 5};
    NuqRect srcRoi = {0, 0, 5, 5}, dstRoi = {0, 0, 20, 20};
    int srcStep = 4096, dstStep = 4096;
    NuqInterpolation interpolation = nuqInterLinear;
    bool hasSource = true;
  };
  const auto run = [&](auto function, const Call& call, const NuqBilinearCoeffs coeffs) {
    return function(
        call.hasSource ? src.pixels() : nullptr, call.srcSize, call.srcStep, call.srcRoi,
        dst.pixels(), call.dstStep, call.dstRoi, coeffs, call.interpolation, buffer.data());
  };
  const auto forward = [&](const Call& call, const NuqBilinearCoeffs coeffs) {
    return run(nuqiWarpBilinear_8u_C1R, call, coeffs);
  };
  const auto backward = [&](const Call& call, const NuqBilinearCoeffs coeffs) {
    return run(nuqiWarpBilinearBack_8u_C1R, call, coeffs);
  };
  const auto quad = [&](const Call& call, const NuqQuad from, const NuqQuad to) {
    return nuqiWarpBilinearQuad_8u_C1R(
        src.pixels(), call.srcSize, call.srcStep, call.srcRoi, from, dst.pixels(), call.dstStep,
        call.dstRoi, to, call.interpolation, buffer.data());
  };
  const double nan = std::numeric_limits<double>::quiet_NaN();
  // flat has a determinant of 2 * 2 - 4 * 1 = 0, so it squeezes the plane onto a line. That of
  // flatInPart is 0.2 * y - 0.1 * x, which is 0 where x = 2 * y and so already at (0, 0).
  const NuqBilinearCoeffs flat = {{0, 2, 4, 0}, {0, 1, 2, 0}},
                          flatInPart = {{0.1, 2, 4, 0}, {0, 1, 2, 0}},
                          noNumbers = {{nan, nan, nan, nan}, {nan, nan, nan, nan}},
                          infinite = {{0, 2, 0, INFINITY}, {0, 0, 2, 1}},
                          away = {{0, 2, 0, 30}, {0, 0, 2, 1}},
                          skewedAway = {{0.25, 2, 0, 30}, {0, 0, 2, 1}};

  // Steps come first for affine transforms, pointers for others.
  EXPECT_EQ(forward({.dstStep = 0, .hasSource = false}, doubled), nuqErrStep);
  EXPECT_EQ(forward({.dstStep = 0, .hasSource = false}, skewed), nuqErrNullPointer);
  EXPECT_EQ(backward({.srcStep = -1, .hasSource = false}, halved), nuqErrStep);
  EXPECT_EQ(backward({.srcStep = -1, .hasSource = false}, skewed), nuqErrNullPointer);
  EXPECT_EQ(forward({.dstStep = 0}, nullptr), nuqErrNullPointer);
  // std::function gives the two lambdas one type, without which they couldn't share a list.
  for (const auto& coeffs : {&doubled, &skewed}) {
    for (const auto& call : {std::function(forward), std::function(backward)}) {
      EXPECT_EQ(call({.srcSize = {0, 5}, .dstStep = 4}, *coeffs), nuqErrSize);
      EXPECT_EQ(call({.srcRoi = {-1, 0, 5, 5}}, *coeffs), nuqErrSize);
      EXPECT_EQ(call({.dstRoi = {0, 0, 20, 0}}, *coeffs), nuqErrSize);
      // A rectangle beside the source gives a warning by itself, but an error in another argument
      // comes before it.
      EXPECT_EQ(call({.srcRoi = {5, 0, 5, 5}, .interpolation = 3}, *coeffs), nuqErrInterpolation);
      EXPECT_EQ(call({.srcRoi = {5, 0, 5, 5}}, *coeffs), nuqWarnSourceOutside);
      EXPECT_EQ(call({}, noNumbers), nuqErrCoefficients);
      EXPECT_EQ(call({}, infinite), nuqErrCoefficients);
      EXPECT_EQ(call({.srcRoi = {5, 0, 5, 5}}, flat), nuqErrCoefficients);
    }
    // Only one column of this rectangle, the source's last, lies in the image.
    EXPECT_EQ(forward({.srcRoi = {4, 0, 5, 5}}, *coeffs), nuqErrRectangle);
  }
  EXPECT_EQ(forward({.interpolation = nuqInterCubic}, skewed), nuqErrInterpolation);
  EXPECT_EQ(backward({.interpolation = nuqInterCubic}, halved), nuqErrInterpolation);
  EXPECT_EQ(backward({}, flatInPart), nuqErrCoefficients);
  EXPECT_EQ(backward({.srcRoi = {4, 0, 5, 5}}, halved), nuqErrCoefficients);
  EXPECT_EQ(backward({.dstRoi = {3, 3, 1, 4}}, skewed), nuqErrCoefficients);
  // Column 30 lies beyond the destination's 20 columns and the source's 5, so the same
  // coefficients miss in both directions.
  EXPECT_EQ(forward({}, away), nuqWarnQuadOutside);
  EXPECT_EQ(forward({}, skewedAway), nuqWarnQuadOutside);
  EXPECT_EQ(backward({}, away), nuqWarnQuadOutside);
  EXPECT_EQ(backward({}, skewedAway), nuqWarnQuadOutside);

  // crossed has its last two vertices swapped, so that two sides intersect. narrow lies between
  // columns 3 and 4 and covers no pixel.
  const NuqQuad good = {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, crossed = {{0, 0}, {4, 0}, {0, 4}, {4, 4}},
                lost = {{0, 0}, {4, nan}, {4, 4}, {0, 4}},
                narrow = {{3.2, 1}, {3.8, 1}, {3.8, 9}, {3.2, 9}},
                far = {{30, 0}, {40, 1}, {40, 4}, {30, 4}},
                beside = {{4, 0}, {14, 1}, {14, 4}, {4, 4}};
  EXPECT_EQ(quad({}, nullptr, good), nuqErrNullPointer);
  EXPECT_EQ(quad({.srcStep = 0}, crossed, good), nuqErrStep);
  EXPECT_EQ(quad({.interpolation = nuqInterCubic}, good, good), nuqErrInterpolation);
  // A bad quadrangle is an error and so comes before the warning of a source outside.
  EXPECT_EQ(quad({.srcRoi = {5, 0, 5, 5}}, good, crossed), nuqErrQuad);
  EXPECT_EQ(quad({}, lost, good), nuqErrQuad);
  EXPECT_EQ(quad({}, good, lost), nuqErrQuad);
  EXPECT_EQ(quad({.srcRoi = {5, 0, 5, 5}}, good, good), nuqWarnSourceOutside);
  EXPECT_EQ(quad({}, far, good), nuqWarnQuadOutside);
  EXPECT_EQ(quad({}, good, far), nuqWarnQuadOutside);
  EXPECT_EQ(quad({}, good, narrow), nuqWarnQuadOutside);
  // None of the calls so far may have drawn, those with warnings included. This must be checked
  // before the next call, which succeeds and therefore gets the images' real steps.
  EXPECT_SAME_IMAGE(dst, before);
  // This one begins at the source's last column.
  EXPECT_EQ(quad({.srcStep = src.step(), .dstStep = dst.step()}, beside, good), nuqOk);

  // The 7 shows whether a size was written: the three refused queries below must leave it.
  int32_t size = 7;
  const auto getSize =
      [&](const NuqRect& srcRoi, NuqWarpDirection direction, const NuqBilinearCoeffs coeffs) {
        return nuqiWarpBilinearGetBufferSize(
            {5, 5}, srcRoi, {0, 0, 20, 20}, direction, coeffs, nuqInterLinear, &size);
      };
  EXPECT_EQ(getSize({0, 0, 5, 5}, 2, nullptr), nuqErrNullPointer);
  EXPECT_EQ(getSize({0, 0, 5, 5}, 2, doubled), nuqErrWarpDirection);
  EXPECT_EQ(getSize({5, 0, 5, 5}, nuqWarpForward, flat), nuqErrCoefficients);
  EXPECT_EQ(size, 7);
  // Backward, the query passes over flat and gets to the warning, while the warp itself refuses
  // these coefficients above.
  EXPECT_EQ(getSize({5, 0, 5, 5}, nuqWarpBackward, flat), nuqWarnSourceOutside);
}

}  // namespace
}  // namespace nuqi::test
