/*
 * Compares the remap functions with slow reference rules. expectSampled() fills maps of
 * coordinates with special and random points, calls the function and asks a rule for the accepted
 * values at each point inside the source region. Points outside must leave the destination as it
 * was, unless smooth edges are requested; then faded() gives the expected blend. Rules see a point
 * as a Sample and answer with a Range, which is a single value where the exact order of operations
 * is reproduced. The tests at the end use hand-picked calls for rounding, argument checks and huge
 * images.
 */
#include <nuqi/remap.h>

#include <cmath>
#include <optional>

#include "core/float_environment.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// Coordinates are floats for all pixel types but double.
template <typename T>
using RealOf = std::conditional_t<std::is_same_v<T, double>, double, float>;

template <typename T>
using Function = NuqStatus (*)(const T*, NuqSize, int32_t, NuqRect, const RealOf<T>*, int32_t,
                               const RealOf<T>*, int32_t, T*, int32_t, NuqSize, NuqInterpolation);

// The arguments of a rule: one channel of the source, the last column and row of the image and of
// the source region, and a point in the region.
template <typename T>
struct Sample {
  using Real = RealOf<T>;
  const TestImage<T>& src;
  int channel;
  int lastColumn, lastRow;
  int regionColumn, regionRow;
  Real x, y;

  // Rules have to stay within the image themselves; convolve(), for example, clamps its
  // coordinates before it calls this.
  T pixel(int column, int row) const {
    EXPECT_TRUE(column >= 0 && column <= lastColumn && row >= 0 && row <= lastRow);
    return src.at(column, row, channel);
  }
};

// The accepted results: a single value, or a range if the test doesn't reproduce the summation
// order.
struct Range {
  // Both ends are accepted.
  double lowest, highest;
  Range(double value) : lowest(value), highest(value) {}
  Range(double low, double high) : lowest(low), highest(high) {}
};

// Rounds to an integer and saturates for integral types: as uint8_t, 2.5 becomes 2 in the default
// rounding mode, 300 becomes 255 and -3 becomes 0. Other types keep the value.
template <typename T>
double converted(double value) {
  if constexpr (std::is_integral_v<T>) {
    using Limits = std::numeric_limits<T>;
    return std::clamp<double>(std::nearbyint(value), Limits::min(), Limits::max());
  } else {
    return value;
  }
}

// A value with a tolerance for the rounding errors of sums.
template <typename T>
Range about(double value) {
  // The tolerance grows with the largest value of the type. For bytes it is 255 * 8 * 2^-23, about
  // 0.00024, so the range is a single integer except close to a tie: 10.5 accepts 10 and 11.
  const double largest = std::is_integral_v<T> ? double{std::numeric_limits<T>::max()} : 1000;
  // For images of doubles, the test isn't more precise than the function.
  const double error =
      largest * (std::is_same_v<T, double> ? 1e-13 : 8 * std::numeric_limits<float>::epsilon());
  return {converted<T>(value - error), converted<T>(value + error)};
}

// Points where a decision may flip: the region's first and last pixel, the limits of smooth edges
// one pixel further out, and the next representable number beyond each. For a region from 5 to 16,
// these are 5, 16, 4 and 17 and their neighbours. The final values, such as NaN and 3e9, don't fit
// into an int at all.
template <typename T>
std::vector<T> interestingCoordinates(int first, int last, int size) {
  const auto after = [](T coordinate) { return std::nextafter(coordinate, T(1e9)); };
  const auto before = [](T coordinate) { return std::nextafter(coordinate, T(-1e9)); };
  const T a = static_cast<T>(first), b = static_cast<T>(last), end = static_cast<T>(size - 1);
  return {
      a,
      b,
      a - 1,
      b + 1,
      before(a),
      after(b),
      before(a - 1),
      after(b + 1),
      a - T(0.25),
      b + T(0.5),
      (a + b) / 2,
      end,
      end - T(0.5),
      end - T(1.25),
      before(a + 1),
      before(a + 2),
      T(0.5),
      T(1.5),
      T(2.75),
      std::numeric_limits<T>::quiet_NaN(),
      std::numeric_limits<T>::infinity(),
      T(-1e30),
      T(3e9)};
}

// The small sizes reach the fallbacks: an image of 2 x 3 is too small for four pixels along an
// axis, and 4 x 5 and 5 x 5 are too small for the six of Lanczos.
struct SourceRegion {
  NuqSize size;
  NuqRect region;
};
// Whole images, regions of larger ones, a single column at the left edge, and a region that reaches
// beyond the image.
const std::vector<SourceRegion> sources = {
    {{40, 30}, {0, 0, 40, 30}}, {{33, 21}, {5, 4, 12, 9}}, {{9, 8}, {0, 0, 1, 8}},
    {{9, 8}, {3, 7, 90, 1}},    {{6, 6}, {0, 0, 6, 6}},    {{5, 5}, {0, 0, 5, 5}},
    {{4, 5}, {0, 0, 4, 5}},     {{2, 3}, {0, 0, 2, 3}}};

template <typename T>
struct Form {
  // Only the first `processed` channels are compared with a rule. In the AC4 forms that leaves out
  // the fourth, which must keep its old value.
  int channels, processed;
  Function<T> function;
};

// Smooth edges: the region's edge is blended with what the destination held before.
template <typename T>
std::optional<Range> faded(const Sample<T>& sample, const NuqRect& region, T before,
                           NuqInterpolation interpolation) {
  using Real = RealOf<T>;
  // An empty result means that the pixel must stay untouched. NaN has to be sorted out here, since
  // it would pass both comparisons in `nearest` and reach the conversion to int.
  if (std::isnan(sample.x) || std::isnan(sample.y)) return {};
  // Returns the pixel used along one axis and the distance from the region. Within the region the
  // coordinate is truncated, not interpolated, whatever the interpolation.
  const auto nearest = [](Real at, int first, int last) -> std::pair<int, Real> {
    if (at < static_cast<Real>(first)) return {first, static_cast<Real>(first) - at};
    if (at > static_cast<Real>(last)) return {last, at - static_cast<Real>(last)};
    return {static_cast<int>(at), Real(0)};
  };
  const auto [column, x] = nearest(sample.x, region.x, sample.regionColumn);
  const auto [row, y] = nearest(sample.y, region.y, sample.regionRow);
  // The blend ends one pixel outside the region. At a distance of exactly 1, the old value has the
  // full share.
  if (!(x <= 1 && y <= 1)) return {};
  // The share of the old value. At distances of 0.25 and 0.5 it is 1 - 0.75 * 0.5 = 0.625, so a
  // source pixel of 100 over an old 20 gives 50. Beside an edge, only one distance counts.
  const Real share = x > 0 && y > 0 ? 1 - (1 - x) * (1 - y) : x + y;
  const Real from = static_cast<Real>(sample.pixel(column, row)), to = static_cast<Real>(before);
  // With Lanczos, doubles are rounded differently.
  const bool isLanczos = interpolation == (nuqInterLanczos | nuqInterSmoothEdge) &&
                         std::min(sample.lastColumn, sample.lastRow) >= 5;
  // Mathematically the same blend, as (1 - x) * (1 - y) equals 1 - share. But a single value is
  // expected, so the order of operations matters.
  if (std::is_same_v<T, double> && isLanczos) {
    return Range(share * to + (1 - x) * (1 - y) * from);
  }
  return Range(converted<T>(from + (to - from) * share));
}

template <typename T>
void expectSampled(const Form<T>& form, NuqInterpolation interpolation,
                   Callable<std::optional<Range>(const Sample<T>&)> rule) {
  using Real = RealOf<T>;
  for (const auto& source : sources) {
    const NuqSize& size = source.size;
    const NuqRect& region = source.region;
    for (const Geometry& geometry : topDownGeometries(geometries({1, 7, 8, 45}))) {
      const TestImage<T> src({size.width, size.height, geometry.placement}, form.channels);
      TestImage<Real> x(geometry, 1), y(geometry, 1);
      // Cuts the region to the image: columns 3 to 92 of an image nine pixels wide end at 8.
      const int right = std::min(region.x + region.width, size.width) - 1;
      const int bottom = std::min(region.y + region.height, size.height) - 1;
      const auto fill = [](TestImage<Real>& map, int first, int last, int length) {
        const std::vector<Real> given = interestingCoordinates<Real>(first, last, length);
        std::uniform_real_distribution<Real> any(-1, static_cast<Real>(length));
        std::uniform_real_distribution<Real> within(
            static_cast<Real>(first), static_cast<Real>(last));
        map.forEach([&](int i, int j, int) {
          // Of eight points, about one is a special value, one lies anywhere from -1 to the
          // image's length, one is a whole number in the region, and five are arbitrary points in
          // the region. Both maps are filled independently, so special values also meet ordinary
          // ones.
          const unsigned choice = randomEngine()() % 8;
          map.set(i, j, 0,
                  choice == 0   ? given[randomEngine()() % given.size()]
                  : choice == 1 ? any(randomEngine())
                  : choice == 2 ? std::round(within(randomEngine()))
                                : within(randomEngine()));
        });
      };
      fill(x, region.x, right, size.width);
      fill(y, region.y, bottom, size.height);

      // The copy must be made before the call: it preserves the old destination, which faded()
      // needs and which untouched pixels are compared with.
      TestImage<T> dst(geometry, form.channels), expected = dst;
      ASSERT_EQ(
          form.function(src.pixels(), size, src.step(), region, x.pixels(), x.step(), y.pixels(),
                        y.step(), dst.pixels(), dst.step(), dst.size(), interpolation),
          nuqOk);
      expected.forEach(
          [&](int i, int j, int c) {
            const Sample<T> sample = {
                src, c, size.width - 1, size.height - 1, right, bottom, x.at(i, j), y.at(i, j)};
            // NaN fails these comparisons and so counts as outside.
            const bool isInside =
                sample.x >= static_cast<Real>(region.x) && sample.x <= static_cast<Real>(right) &&
                sample.y >= static_cast<Real>(region.y) && sample.y <= static_cast<Real>(bottom);
            std::optional<Range> range;
            if (isInside) {
              range = rule(sample);
            } else if ((interpolation & nuqInterSmoothEdge) != 0) {
              range = faded(sample, region, expected.at(i, j, c), interpolation);
            }
            // Without a range, `expected` keeps the old value, and the comparison of the images
            // below finds any change.
            if (!range) return;
            const T found = dst.at(i, j, c);
            EXPECT_TRUE(static_cast<double>(found) >= range->lowest &&
                        static_cast<double>(found) <= range->highest)
                << +found << " instead of " << range->lowest << " to " << range->highest << " at "
                << sample.x << ", " << sample.y << ", " << size.width << " x " << size.height
                << ", region " << region.x << ", " << region.y << " to " << right << ", " << bottom
                << ", " << form.channels << " channels";
            // The value has been checked against its range, so it is adopted. The comparison below
            // then concerns what should not have changed.
            expected.set(i, j, c, found);
          },
          form.processed);
      ASSERT_SAME_IMAGE(dst, expected) << geometry;
      // Stops at the first failing image instead of reporting thousands of pixels. A failure in an
      // earlier form of the same test also ends this one after its first image.
      if (testing::Test::HasFailure()) return;
    }
  }
}

// Runs a rule for one, three and four channels, and for four of which the last is left alone.
#define EXPECT_FORMS(code, T, interpolation, rule)                       \
  expectSampled<T>({1, 1, nuqiRemap_##code##_C1R}, interpolation, rule); \
  expectSampled<T>({3, 3, nuqiRemap_##code##_C3R}, interpolation, rule); \
  expectSampled<T>({4, 4, nuqiRemap_##code##_C4R}, interpolation, rule); \
  expectSampled<T>({4, 3, nuqiRemap_##code##_AC4R}, interpolation, rule)
#define EXPECT_ALL_TYPES(interpolation, rule)       \
  EXPECT_FORMS(8u, uint8_t, interpolation, rule);   \
  EXPECT_FORMS(16u, uint16_t, interpolation, rule); \
  EXPECT_FORMS(16s, int16_t, interpolation, rule);  \
  EXPECT_FORMS(32f, float, interpolation, rule);    \
  EXPECT_FORMS(64f, double, interpolation, rule)

// ---- Nearest and linear ------------------------------------------------------------------------

const auto nearestRule = [](const auto& s) {
  using Real = decltype(s.x);
  // The sum is formed in the type of the coordinates, as its rounding can decide: the float just
  // below 0.5 plus 0.5 is 1, so pixel 1 is expected and not 0.
  return Range(static_cast<double>(
      s.pixel(static_cast<int>(s.x + Real(0.5)), static_cast<int>(s.y + Real(0.5)))));
};

// The first pixel of a point's cell. The last cell ends at the last pixel.
template <typename T>
int cellOf(T coordinate, int last) {
  // With last = 8, coordinate 8 belongs to cell 7 at a fraction of 1, so pixel i + 1 exists. A
  // region of a single column has last = 0 and gets cell 0 rather than -1.
  return std::max(std::min(static_cast<int>(coordinate), last - 1), 0);
}

const auto linearRule = [](const auto& s) {
  using T = decltype(s.pixel(0, 0));
  const int i = cellOf(s.x, s.lastColumn), j = cellOf(s.y, s.lastRow);
  const double x = s.x - i, y = s.y - j;
  const auto row = [&](int k) {
    return (1 - x) * static_cast<double>(s.pixel(i, k)) +
           x * static_cast<double>(s.pixel(i + 1, k));
  };
  return about<T>((1 - y) * row(j) + y * row(j + 1));
};

TEST(Remap, NearestCopiesTheNearestPixel) {
  EXPECT_ALL_TYPES(nuqInterNearest, nearestRule);
  EXPECT_ALL_TYPES(nuqInterNearest | nuqInterSmoothEdge, nearestRule);
}

// Bytes, 16u and floats have stricter rules of their own below. With smooth edges, all types
// follow this one within its tolerance.
TEST(Remap, LinearInterpolatesBetweenFourPixels) {
  EXPECT_FORMS(16s, int16_t, nuqInterLinear, linearRule);
  EXPECT_FORMS(64f, double, nuqInterLinear, linearRule);
  EXPECT_ALL_TYPES(nuqInterLinear | nuqInterSmoothEdge, linearRule);
}

const auto linearBytesRule = [](const Sample<uint8_t>& s) {
  // Cells are limited by the region here, not by the image as in linearRule.
  const int i = cellOf(s.x, s.regionColumn), j = cellOf(s.y, s.regionRow);
  // Weights are integers in units of 1 / 16384.
  const int x = static_cast<int>(std::lrint((s.x - static_cast<float>(i)) * 16384));
  const int y = static_cast<int>(std::lrint((s.y - static_cast<float>(j)) * 16384));
  const auto row = [&](int k) {
    // Dropping eight bits keeps the next product within an int: a row is at most 255 * 16384 / 256
    // = 16320, and 16320 * 16384 is below 2^31.
    return (s.pixel(i, k) * (16384 - x) + s.pixel(i + 1, k) * x) >> 8;
  };
  return Range((row(j) * (16384 - y) + row(j + 1) * y + 33) >> 20);
};

TEST(Remap, LinearTruncatesBytes) {
  EXPECT_FORMS(8u, uint8_t, nuqInterLinear, linearBytesRule);

  // 33 / 2^20 below 1 is rounded up to 1, 34 / 2^20 isn't.
  const uint8_t src[] = {0, 1, 1, 1};
  // The rows give 16200 >> 8 = 63 and 16384 >> 8 = 64. With y = 16351 the sum is 63 * 33 + 64 *
  // 16351 + 33 = 2^20, which yields 1. With y = 16350 it is 2^20 - 1, which yields 0.
  const float x[] = {16200 / 16384.0f, 16200 / 16384.0f},
              y[] = {16351 / 16384.0f, 16350 / 16384.0f};
  uint8_t dst[] = {9, 9};
  nuqiRemap_8u_C1R(src, {2, 2}, 2, {0, 0, 2, 2}, x, 8, y, 8, dst, 2, {2, 1}, nuqInterLinear);
  EXPECT_EQ(dst[0], 1);
  EXPECT_EQ(dst[1], 0);
}

// Sums are rounded differently for a single channel and for several.
const auto exactLinearRule = [](const auto& s) {
  using T = decltype(s.pixel(0, 0));
  // The region's last column is reached from the cell before it, at a fraction of 1. That matters
  // for the rounding of the second formula below.
  const int i = cellOf(s.x, s.regionColumn), j = cellOf(s.y, s.regionRow);
  const float x = s.x - static_cast<float>(i), y = s.y - static_cast<float>(j);
  const auto at = [&](int column, int row) { return static_cast<float>(s.pixel(column, row)); };
  const float a = at(i, j), b = at(i + 1, j), c = at(i, j + 1), d = at(i + 1, j + 1);
  // The two formulas aren't interchangeable. For a = 1e8, b = 1 and x = 1, the weighted sum gives
  // 1, but (b - a) * x + a gives 0, because 1 - 1e8 is rounded to -1e8.
  if (s.src.channels() == 1) {
    return Range(converted<T>((a * (1 - x) + b * x) * (1 - y) + (c * (1 - x) + d * x) * y));
  }
  const float top = (b - a) * x + a, bottom = (d - c) * x + c;
  return Range(converted<T>((bottom - top) * y + top));
};

TEST(Remap, LinearSumsFloatsInAFixedOrder) {
  EXPECT_FORMS(16u, uint16_t, nuqInterLinear, exactLinearRule);
  EXPECT_FORMS(32f, float, nuqInterLinear, exactLinearRule);
}

// ---- Lagrange ----------------------------------------------------------------------------------

// Images with fewer than four pixels along an axis are interpolated linearly.
template <typename Rule, typename Smaller>
auto forFour(Rule rule, Smaller smaller) {
  return
      [=](const auto& s) { return std::min(s.lastColumn, s.lastRow) < 3 ? smaller(s) : rule(s); };
}

template <typename T>
int firstOfFour(T coordinate, int last) {
  // The point lies between the middle two of the four pixels if possible. Near an edge the window
  // is shifted instead of replicating pixels: with last = 9, 4.3 uses pixels 3 to 6, 0.5 uses 0 to
  // 3, and 9 uses 6 to 9. Needs last >= 3.
  return std::max(std::min(static_cast<int>(coordinate), last - 2) - 1, 0);
}

// The weight of pixel `node` in the cubic polynomial through the pixels 0 to 3.
double lagrangeWeight(int node, double coordinate) {
  // The product is 1 at the node itself and 0 at the others. Halfway, at 1.5, the weights are
  // -1/16, 9/16, 9/16 and -1/16.
  double weight = 1;
  for (int other = 0; other < 4; ++other) {
    if (other != node) weight *= (coordinate - other) / (node - other);
  }
  return weight;
}

const auto lagrangeRule = [](const auto& s) {
  using T = decltype(s.pixel(0, 0));
  const int i = firstOfFour(s.x, s.lastColumn), j = firstOfFour(s.y, s.lastRow);
  double sum = 0;
  for (int k = 0; k < 16; ++k) {
    // k counts through the window row by row, and the coordinates are taken relative to its first
    // pixel.
    sum += static_cast<double>(s.pixel(i + k % 4, j + k / 4)) *
           lagrangeWeight(k % 4, double{s.x} - i) * lagrangeWeight(k / 4, double{s.y} - j);
  }
  return about<T>(sum);
};

const auto lagrangeBytesRule = [](const Sample<uint8_t>& s) {
  const int i = firstOfFour(s.x, s.lastColumn), j = firstOfFour(s.y, s.lastRow);
  const auto weight = [](int node, float coordinate) {
    // The position is rounded to 1 / 512 pixel before the weight is computed, and the weight to 1
    // / 16384. At 1.5, the weights are -1024, 9216, 9216 and -1024.
    const double rounded = static_cast<double>(std::lrint(coordinate * 512)) / 512;
    return static_cast<int>(std::lrint(16384 * lagrangeWeight(node, rounded)));
  };
  // Half of 2^20, so the final shift rounds to the nearest integer, unlike the linear rule for
  // bytes.
  int sum = 1 << 19;
  for (int row = 0; row < 4; ++row) {
    int along = 0;
    for (int column = 0; column < 4; ++column) {
      along += s.pixel(i + column, j + row) * weight(column, s.x - static_cast<float>(i));
    }
    sum += (along >> 8) * weight(row, s.y - static_cast<float>(j));
  }
  // Negative weights let the polynomial overshoot, so the sum may leave the range of bytes.
  return Range(std::clamp(sum >> 20, 0, 255));
};

const auto lagrangeFloatsRule = [](const Sample<float>& s) {
  const int i = firstOfFour(s.x, s.lastColumn), j = firstOfFour(s.y, s.lastRow);
  const auto weights = [](float u) {
    // u is relative to the second pixel, from -1 to 2. These are the polynomials of
    // lagrangeWeight() multiplied out. The parentheses are part of the expected result: regrouping
    // the terms changes the last bits.
    const float square = u * u, cube = u * square, third = 1.0f / 3, sixth = 1.0f / 6;
    return std::array{(cube * -sixth + square * 0.5f) + (u * -third + 0.0f),
                      (cube * 0.5f + square * -1.0f) + (u * -0.5f + 1.0f),
                      (cube * -0.5f + square * 0.5f) + (u * 1.0f + 0.0f),
                      (cube * sixth + square * 0.0f) + (u * -sixth + 0.0f)};
  };
  const auto x = weights(s.x - static_cast<float>(i) - 1);
  const auto y = weights(s.y - static_cast<float>(j) - 1);
  const auto row = [&](int k) {
    return (s.pixel(i, j + k) * x[0] + s.pixel(i + 1, j + k) * x[1]) +
           (s.pixel(i + 2, j + k) * x[2] + s.pixel(i + 3, j + k) * x[3]);
  };
  // Rows are paired as 0 with 2 and 1 with 3, whereas the pixels of a row are paired with their
  // neighbours.
  return Range((row(0) * y[0] + row(2) * y[2]) + (row(1) * y[1] + row(3) * y[3]));
};

TEST(Remap, LagrangeFollowsThePolynomialThroughFourPixels) {
  const auto rule = forFour(lagrangeRule, linearRule);
  EXPECT_FORMS(64f, double, nuqInterLagrange, rule);
  EXPECT_FORMS(16s, int16_t, nuqInterLagrange, rule);
  EXPECT_FORMS(16u, uint16_t, nuqInterLagrange, forFour(lagrangeRule, exactLinearRule));
  EXPECT_ALL_TYPES(nuqInterLagrange | nuqInterSmoothEdge, rule);
}

TEST(Remap, LagrangeOfBytesUsesALookupTable) {
  EXPECT_FORMS(8u, uint8_t, nuqInterLagrange, forFour(lagrangeBytesRule, linearBytesRule));
}

TEST(Remap, LagrangeSumsFloatsInAFixedOrder) {
  EXPECT_FORMS(32f, float, nuqInterLagrange, forFour(lagrangeFloatsRule, exactLinearRule));
}

// ---- Catmull-Rom and Lanczos -------------------------------------------------------------------

// Convolves the source around a point with a kernel of the distance along each axis. The image's
// edge is replicated.
template <typename T, typename Kernel>
double convolve(const Sample<T>& s, int reach, Kernel kernel) {
  // With a reach of 2, x = 5.3 uses columns 4 to 7; with 3, it uses 3 to 8. Pixels outside the
  // region but inside the image count as well.
  const int i = static_cast<int>(s.x), j = static_cast<int>(s.y);
  double sum = 0, weightsX = 0, weightsY = 0;
  for (int row = j + 1 - reach; row <= j + reach; ++row) {
    double along = 0;
    // Each row has the same weights along x, so their sum starts again and isn't accumulated over
    // the rows.
    weightsX = 0;
    for (int column = i + 1 - reach; column <= i + reach; ++column) {
      const double weight = kernel(std::abs(column - static_cast<double>(s.x)));
      along += weight * static_cast<double>(s.pixel(
                            std::clamp(column, 0, s.lastColumn), std::clamp(row, 0, s.lastRow)));
      weightsX += weight;
    }
    const double weight = kernel(std::abs(row - static_cast<double>(s.y)));
    sum += weight * along;
    weightsY += weight;
  }
  // Lanczos weights don't add up to exactly one. Without this division, a constant image wouldn't
  // stay constant.
  return sum / weightsX / weightsY;
}

const auto catmullRomRule = [](const auto& s) {
  using T = decltype(s.pixel(0, 0));
  // The kernel is 1 at distance 0 and 0 at 1 and 2, so whole coordinates return the pixel itself.
  // At 0.5 and 1.5 it is 9/16 and -1/16.
  return about<T>(convolve(s, 2, [](double d) {
    return d < 1 ? (1.5 * d - 2.5) * d * d + 1 : d < 2 ? ((-0.5 * d + 2.5) * d - 4) * d + 2 : 0;
  }));
};

TEST(Remap, CatmullRomInterpolatesBetweenSixteenPixels) {
  const auto rule = forFour(catmullRomRule, linearRule);
  EXPECT_FORMS(8u, uint8_t, nuqInterCubic, forFour(catmullRomRule, linearBytesRule));
  EXPECT_FORMS(16u, uint16_t, nuqInterCubic, forFour(catmullRomRule, exactLinearRule));
  EXPECT_FORMS(16s, int16_t, nuqInterCubic, rule);
  EXPECT_FORMS(32f, float, nuqInterCubic, forFour(catmullRomRule, exactLinearRule));
  EXPECT_FORMS(64f, double, nuqInterCubic, rule);
  EXPECT_ALL_TYPES(nuqInterCubic | nuqInterSmoothEdge, rule);
}

double lanczosKernel(double d) {
  // The limit at zero avoids 0 / 0.
  const auto sinc = [](double x) { return x == 0 ? 1 : std::sin(M_PI * x) / (M_PI * x); };
  return d < 3 ? sinc(d) * sinc(d / 3) : 0;
}

// Lanczos needs six pixels along each axis. Smaller images use a different interpolation.
template <typename Smaller>
auto lanczosRule(Smaller smaller) {
  return [=](const auto& s) {
    using T = decltype(s.pixel(0, 0));
    if (std::min(s.lastColumn, s.lastRow) < 5) return smaller(s);
    // If all taps lie in the image, the kernel is interpolated linearly between samples.
    const auto isWithin = [](auto coordinate, int last) {
      // The small addition matters just below the limit: the largest float under 2 is rounded up
      // to 2 and counts as within.
      coordinate += static_cast<decltype(coordinate)>(1e-7);
      // The taps run from two pixels before the point's pixel to three after it, which explains
      // both limits.
      return coordinate >= 2 && coordinate < static_cast<decltype(coordinate)>(last - 2);
    };
    const bool hasSamples =
        !std::is_same_v<T, double> && isWithin(s.x, s.lastColumn) && isWithin(s.y, s.lastRow);
    return about<T>(convolve(s, 3, [=](double d) {
      if (!hasSamples) return lanczosKernel(d);
      // Samples are 0.01 apart: a distance of 1.234 lies between 1.23 and 1.24, at a fraction of
      // 0.4.
      const double before = std::floor(100 * d) / 100;
      return std::lerp(lanczosKernel(before), lanczosKernel(before + 0.01), 100 * (d - before));
    }));
  };
}

TEST(Remap, LanczosInterpolatesBetweenThirtySixPixels) {
  const auto small = forFour(lagrangeRule, linearRule);
  EXPECT_FORMS(
      8u, uint8_t, nuqInterLanczos, lanczosRule(forFour(lagrangeBytesRule, linearBytesRule)));
  EXPECT_FORMS(16u, uint16_t, nuqInterLanczos, lanczosRule(forFour(lagrangeRule, exactLinearRule)));
  EXPECT_FORMS(16s, int16_t, nuqInterLanczos, lanczosRule(small));
  EXPECT_FORMS(
      32f, float, nuqInterLanczos, lanczosRule(forFour(lagrangeFloatsRule, exactLinearRule)));
  EXPECT_FORMS(64f, double, nuqInterLanczos, lanczosRule(small));
  EXPECT_ALL_TYPES(nuqInterLanczos | nuqInterSmoothEdge, lanczosRule(small));
}

// Ties are rounded to even inside the image, and up at its edge.
TEST(Remap, KernelsRoundHalfUpAtTheImageEdge) {
  // Halfway between columns 5 and 6, the weights of the odd pixels add up to one half, which makes
  // a tie. -3 gives -2 inside and -1 at the edge, and 1 gives 0 and 1; for -5 and 7 both ways
  // agree.
  for (int odd : {-5, -3, 1, 7}) {
    TestImage<int16_t> src({12, 12}, 1), dst({2, 1}, 1);
    src.forEach([&](int x, int y, int) {
      src.set(x, y, 0, static_cast<int16_t>(x < 6 ? 0 : odd));
    });
    const float x[] = {5.5f, 5.5f}, y[] = {5, 0};
    nuqiRemap_16s_C1R(src.pixels(), src.size(), src.step(), {0, 0, 12, 12}, x, 8, y, 8,
                      dst.pixels(), dst.step(), dst.size(), nuqInterCubic);
    EXPECT_EQ(dst.at(0, 0), std::nearbyint(odd / 2.0));
    EXPECT_EQ(dst.at(1, 0), std::floor(odd / 2.0 + 0.5));
  }
}

TEST(Remap, KernelsFlushSubnormalsToZeroAtTheImageEdge) {
  TestImage<float> src({8, 8}, 1), dst({2, 1}, 1);
  src.fillWith({-1e-39f});
  const float x[] = {3, 3}, y[] = {3, 0};
  nuqiRemap_32f_C1R(src.pixels(), src.size(), src.step(), {0, 0, 8, 8}, x, 8, y, 8, dst.pixels(),
                    dst.step(), dst.size(), nuqInterCubic);
  EXPECT_EQ(dst.at(0, 0), -1e-39f);
  // Compares bits because -0 would equal 0 as a float.
  EXPECT_EQ(std::bit_cast<uint32_t>(dst.at(1, 0)), 0u);
}

// ---- Sizes and errors --------------------------------------------------------------------------

struct Call {
  // A valid call by default: every point is (2, 2), as one map serves for both coordinates. Steps
  // are in bytes, so ten floats need 40.
  std::vector<uint8_t> pixels = std::vector<uint8_t>(100, 7);
  std::vector<float> map = std::vector<float>(100, 2);
  const uint8_t* src = pixels.data();
  NuqSize srcSize = {10, 10};
  NuqRect region = {0, 0, 10, 10};
  int srcStep = 10, xStep = 40, yStep = 40, dstStep = 10;
  NuqSize size = {10, 10};
  NuqInterpolation interpolation = nuqInterLinear;
  std::vector<uint8_t> dst = std::vector<uint8_t>(100, 9);

  NuqStatus run() {
    return nuqiRemap_8u_C1R(src, srcSize, srcStep, region, map.data(), xStep, map.data(), yStep,
                            dst.data(), dstStep, size, interpolation);
  }
};

TEST(Remap, ChecksItsArgumentsInOrder) {
  // Changes are cumulative, and the last one is detected first.
  const std::pair<void (*)(Call&), NuqStatus> changes[] = {
      {[](Call& call) { call.region.y = 10; }, nuqWarnSourceOutside},
      {[](Call& call) { call.yStep = 0; }, nuqErrStep},
      {[](Call& call) { call.interpolation = nuqInterSmoothEdge | 3; }, nuqErrInterpolation},
      {[](Call& call) { call.size.width = 0; }, nuqErrSize},
      {[](Call& call) { call.src = nullptr; }, nuqErrNullPointer}};
  Call call;
  for (const auto& [change, status] : changes) {
    change(call);
    EXPECT_EQ(call.run(), status);
  }
  // None of the calls above has written anything, not even the one that only warned.
  EXPECT_EQ(call.dst, Call().dst);

  // Each change starts from a valid call. A region that starts behind the image is a warning, one
  // that starts before it an error.
  const std::pair<void (*)(Call&), NuqStatus> others[] = {
      {[](Call&) {}, nuqOk},
      {[](Call& call) {
         // x or y plus the size may exceed an int; the region is still cut to the one pixel that
         // remains.
         call.region = {9, 9, 5000, INT32_MAX};
       },
       nuqOk},
      {[](Call& call) { call.region.x = 10; }, nuqWarnSourceOutside},
      {[](Call& call) { call.region.x = -1; }, nuqErrSize},
      {[](Call& call) { call.region.height = 0; }, nuqErrSize},
      {[](Call& call) { call.srcSize.height = 0; }, nuqErrSize},
      {[](Call& call) { call.srcStep = -10; }, nuqErrStep},
      {[](Call& call) { call.xStep = 0; }, nuqErrStep},
      {[](Call& call) { call.dstStep = 0; }, nuqErrStep},
      {[](Call& call) { call.interpolation = nuqInterSuper; }, nuqErrInterpolation}};
  for (const auto& [change, status] : others) {
    Call other;
    change(other);
    EXPECT_EQ(other.run(), status);
  }
}

// From 2^24 on, floats don't represent odd integers. The last column of a region must not grow when
// it is rounded.
TEST(Remap, StopsAtTheLastColumnOfVeryWideImages) {
  // The last column is 2^24 + 3, which as a float becomes 2^24 + 4, the second point's coordinate.
  // That point lies outside and must keep its 9.
  const int width = (1 << 24) + 4;
  std::vector<uint8_t> src(width, 1);
  src[width - 2] = 5;
  const float x[] = {static_cast<float>(width - 2), static_cast<float>(width)}, y[] = {0, 0};
  uint8_t dst[] = {9, 9};
  EXPECT_EQ(nuqiRemap_8u_C1R(src.data(), {width, 1}, width, {0, 0, width, 1}, x, 8, y, 8, dst, 2,
                             {2, 1}, nuqInterNearest),
            nuqOk);
  EXPECT_EQ(dst[0], 5);
  EXPECT_EQ(dst[1], 9);
}

// A point must not lose its neighbours through rounding, either. The rows of these sources overlap.
TEST(Remap, FindsRowsOfVeryTallImages) {
  for (int height = (1 << 24) + 3; height < (1 << 24) + 8; ++height) {
    // With a step of 1, the last row starts at height - 1 and has six pixels, which makes height +
    // 5 bytes.
    const std::vector<uint8_t> src(height + 5, 100);
    const std::vector<float> x(16, 2);
    std::vector<float> y;
    for (int i = 0; i < 16; ++i) y.push_back(static_cast<float>(height - 14 + i));
    for (NuqInterpolation interpolation :
         {nuqInterNearest, nuqInterLinear, nuqInterLagrange, nuqInterCubic, nuqInterLanczos}) {
      for (NuqInterpolation edge : {0, int{nuqInterSmoothEdge}}) {
        // Filled with the source's value, so points outside the region pass whether they are
        // skipped or blended. Only pixels from elsewhere can make a difference.
        std::vector<uint8_t> dst(16, 100);
        nuqiRemap_8u_C1R(src.data(), {6, height}, 1, {0, 0, 6, height}, x.data(), 64, y.data(), 64,
                         dst.data(), 16, {16, 1}, interpolation | edge);
        EXPECT_EQ(dst, std::vector<uint8_t>(16, 100)) << height << ", " << interpolation;
      }
    }
  }
}

// When rounding upwards, the next float can be the next pixel. These rows overlap, too.
TEST(Remap, LanczosOfVeryTallImagesStaysCloseInAnyRoundingMode) {
  for (int row : {1 << 16, 1 << 17, 1 << 20, 1 << 23}) {
    std::vector<uint8_t> src(row + 20), dst(8);
    // At column 3 and row (row - 3 + i), the overlapping rows lead to byte row + i. Neighbouring
    // rows differ by 5, so the tolerance below allows an error of one row.
    for (int i = -8; i < 20; ++i) src[row + i] = static_cast<uint8_t>(100 + 5 * i);
    const std::vector<float> x(8, 3);
    std::vector<float> y;
    for (int i = 0; i < 8; ++i) y.push_back(static_cast<float>(row - 3 + i));
    {
      // Closed before the results are checked, so that only the function runs in this rounding
      // mode.
      const FloatScope scope(upwards);
      nuqiRemap_8u_C1R(src.data(), {8, row + 12}, 1, {0, 0, 8, row + 12}, x.data(), 32, y.data(),
                       32, dst.data(), 8, {8, 1}, nuqInterLanczos);
    }
    for (int i = 0; i < 8; ++i) EXPECT_NEAR(dst[i], src[row + i], 5) << row << ", " << i;
  }
}

TEST(Remap, FindsRowsBeyondTwoGigabytes) {
  // The step is the largest multiple of 4096 that an int holds. From the third row on, offsets
  // exceed the range of an int.
  const int64_t step = INT32_MAX - 4095, size = 9 * step;
  void* const memory = mmap(
      nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (memory == MAP_FAILED) GTEST_SKIP() << "no room for a large image";
  uint8_t* const src = static_cast<uint8_t*>(memory);
  // Only eight bytes of each row are written, so little of the reserved range of about 19 GB needs
  // real memory.
  for (int row = 0; row < 8; ++row) std::memset(src + row * step, 10 * row, 8);
  for (NuqInterpolation interpolation :
       {nuqInterNearest, nuqInterLinear, nuqInterLagrange, nuqInterCubic, nuqInterLanczos}) {
    // At whole coordinates, each of these interpolations returns the pixel itself, here ten times
    // its row.
    const float x[] = {3, 4}, y[] = {4, 7};
    uint8_t dst[2] = {};
    nuqiRemap_8u_C1R(src, {8, 8}, static_cast<int>(step), {0, 0, 8, 8}, x, 8, y, 8, dst, 2, {2, 1},
                     interpolation);
    EXPECT_EQ(dst[0], 40) << interpolation;
    EXPECT_EQ(dst[1], 70) << interpolation;
  }
  munmap(memory, size);
}

}  // namespace
}  // namespace nuqi::test
