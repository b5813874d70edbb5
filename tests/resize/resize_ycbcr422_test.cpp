/*
 * Runs the 4:2:2 resize over a table of sizes and regions and compares the results with
 * independently computed ones. expectResized builds a source, asks for the buffer size, resizes,
 * and hands luma, U and V results to a rule; the tests differ in that rule. For the filters,
 * Places finds where a result lies in the source and whether it is an edge, which decides how
 * rounded treats a tie. The last two tests skip this path and check buffer sizes and the order of
 * argument checks.
 */
#include <nuqi/resize_ycbcr422.h>

#include "resize/weights.h"
#include "tests/resize/pairs.h"
#include "tests/support/exact_buffer.h"

namespace nuqi::test {
namespace {

struct Case {
  NuqSize src;
  NuqRect roi;
  NuqSize dst;
  bool isExact = false;  // the weights are so simple that sums need no rounding
};

// The first three cases have scales 0.5, 2 and 1, so luma positions have simple fractions such as
// 0.75, 0.5 and 0. The rest use regions that start before the source or end far behind it, odd
// sizes, and sources of one or two pixels. Keep the order in mind when adding cases, as it selects
// the placements.
const std::vector<Case> cases = {
    {{12, 10}, {0, 0, 12, 10}, {24, 20}, true},
    {{480, 400}, {0, 0, 480, 400}, {240, 200}, true},
    {{24, 20}, {4, 3, 12, 8}, {12, 8}, true},
    {{40, 17}, {0, 0, 40, 17}, {60, 23}},
    {{61, 30}, {0, 0, 61, 30}, {41, 17}},
    {{60, 30}, {7, 5, 31, 20}, {91, 33}},
    {{60, 30}, {30, 20, 2000, 2000000000}, {50, 7}},
    {{60, 30}, {-5, -3, 40, 20}, {33, 41}},
    {{60, 30}, {-2000000000, -7, 2000000040, 20}, {20, 8}},
    {{2, 1}, {0, 0, 2, 1}, {8, 3}},
    {{2, 2}, {0, 0, 2, 2}, {6, 2}},
    {{2, 3}, {1, 0, 5, 3}, {6, 5}},
    {{5, 4}, {3, 1, 2, 3}, {300, 4}},
    {{1000, 8}, {10, 0, 900, 8}, {22, 5}},
    {{300, 6}, {0, 0, 300, 6}, {1100, 7}},
    {{6, 5}, {0, 0, 6, 5}, {4, 1100}},
};

// The position of a result of one plane in the source, and whether it belongs to an edge, for a
// filter of this radius.
struct Places {
  double column, row;
  bool isRowEdge, isPairEdge;

  Places(const Case& call, const NuqRect& roi, Plane plane, int x, int y, int radius) {
    // Clearing the lowest bit rounds down to even, also for negative numbers. Part 7, 31 wide, to
    // width 91 counts as part 6, 30 wide, to width 90: the scale is 1/3 and luma 0 lies at 1/6 +
    // 5.5 = 5.667.
    const int width = call.dst.width & -2, pairs = width / 2, srcPairs = call.src.width / 2;
    const double scale = static_cast<double>(roi.width & -2) / width, left = roi.x & -2;
    const double down = static_cast<double>(roi.height) / call.dst.height;
    // The left half rounds the product before adding, the right half rounds once. The last bit can
    // differ, and that can move a position across a whole number and so select other pixels.
    const auto luma = [=](int i) {
      return i < pairs ? scale * (i + 0.5) + (left - 0.5) : std::fma(scale, i + 0.5, left - 0.5);
    };
    const auto chroma = [=](int i) { return scale * (i + 0.5) + (left / 2 - 0.5); };
    column = plane == Y ? luma(x) : chroma(x);
    row = std::fma(y + 0.5, down, roi.y - 0.5);
    // A filter reads from floor(row) + 1 - radius to floor(row) + radius, and a row is an edge if
    // that range leaves the source. With radius 2 and 30 rows, rows from 1 up to but excluding 28
    // are inside.
    isRowEdge = row < radius - 1 || row >= call.src.height - radius;
    // As many pairs belong to an edge as luma pixels. For wider filters, so do those whose chroma
    // does.
    const int pair = plane == Y ? x / 2 : x;
    // The first term counts pairs from the left end, the second from the right end: width - pairs
    // + pair is the luma pixel as far from the right end as this pair is among the pairs.
    isPairEdge = luma(pair) < radius - 1 || luma(width - pairs + pair) >= 2 * srcPairs - radius ||
                 (radius > 1 && (chroma(pair) < radius - 1 || chroma(pair) >= srcPairs - radius));
  }
};

// Resizes with one interpolation, and compares the results with a rule: rule(call, clipped roi,
// source, plane, x, y, found).
template <typename Rule>
void expectResized(NuqInterpolation interpolation, Rule rule) {
  const Placement placements[] = {
      Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::OddAddress, Placement::BottomUp};
  size_t turn = 0;
  for (const Case& call : cases) {
    // Sources take turns through four placements and destinations through the first three, so 12
    // cases in a row meet all combinations. The turn advances in the second line, after both have
    // used the same value.
    PairSource source({call.src.width, call.src.height, placements[turn % 4]}, 0);
    TestImage<uint8_t> found({call.dst.width, call.dst.height, placements[turn++ % 3]}, 2);
    const TestImage<uint8_t> before = found;
    NuqRect roi = call.roi;
    int32_t bytes = 0;
    // Comparing with 0 also recognises negative odd numbers, since -5 % 2 is -1.
    const auto isOdd = [](auto... sizes) { return ((sizes % 2 != 0) || ...); };
    ASSERT_EQ(nuqiResizeYCbCr422GetBufSize(roi, call.dst, interpolation, &bytes),
              isOdd(roi.x, roi.width, call.dst.width) ? nuqWarnOddSize : nuqOk);
    ExactBuffer buffer(bytes);
    // The function gets the unclipped region; the clipped one is for the expectations. Just the
    // right and bottom ends are cut, so 2000 x 2000000000 at 30, 20 of 60 x 30 becomes 30 x 10,
    // while a negative origin stays and still counts in the scale.
    roi.width = static_cast<int>(std::min<int64_t>(roi.width, int64_t{call.src.width} - roi.x));
    roi.height = std::min(roi.height, call.src.height - roi.y);
    ASSERT_EQ(nuqiResizeYCbCr422_8u_C2R(
                  source.at({0, 0}), call.src, source.step(), call.roi, found.pixels(),
                  found.step(), call.dst, interpolation, buffer.data()),
              isOdd(roi.x, call.src.width, roi.width, call.dst.width) ? nuqWarnOddSize : nuqOk);
    if (interpolation != nuqInterNearest) source.cutToPairs();
    SCOPED_TRACE(testing::Message()
                 << "interpolation " << interpolation << ", from " << call.src.width << " x "
                 << call.src.height << ", part at " << roi.x << ", " << roi.y << " of " << roi.width
                 << " x " << roi.height << ", to " << call.dst.width << " x " << call.dst.height);
    expectPairs(found, before, [&](Plane plane, int x, int y) {
      // Channel 0 holds luma and channel 1 alternates U and V, so V of pair 3 is in pixel 7.
      const uint8_t result = plane == Y ? found.at(x, y, 0) : found.at(2 * x + (plane == V), y, 1);
      return rule(call, roi, source, plane, x, y, result);
    });
    // A fatal failure inside a helper ends just that helper, so the loop has to stop by itself.
    if (testing::Test::HasFatalFailure()) return;
  }
}

TEST(ResizeYCbCr422, RepeatsTheNearestPixelAndPair) {
  expectResized(nuqInterNearest, [](const Case& call, const NuqRect& roi, const PairSource& source,
                                    Plane plane, int x, int y, uint8_t) {
    // The small subtraction sends ties to the lower pixel: halving the size puts result 0 at 0.5 *
    // 2 = 1, which becomes 0.9999999999 and truncates to 0. Unlike in Places, odd sizes enter the
    // ratio unchanged.
    const auto nearest = [](int i, int srcSize, int dstSize) {
      return static_cast<int>(std::fma(i + 0.5, static_cast<double>(srcSize) / dstSize, -1e-10));
    };
    const int left = plane == Y ? roi.x : roi.x >> 1;
    return source(plane, left + nearest(x, roi.width, call.dst.width),
                  roi.y + nearest(y, roi.height, call.dst.height));
  });
}

// Edges round halves up and the rest rounds them to even, so 2.5 gives 3 on an edge and 2
// elsewhere. The excess over 0.5 also lifts edge sums that fall just short of a half.
uint8_t rounded(double value, bool isEdge) {
  const double integer = isEdge ? std::trunc(value + 0.5000001) : std::nearbyint(value);
  return static_cast<uint8_t>(std::clamp(integer, 0.0, 255.0));
}

TEST(ResizeYCbCr422, InterpolatesPixelsAndPairs) {
  expectResized(nuqInterLinear, [](const Case& call, const NuqRect& roi, const PairSource& source,
                                   Plane plane, int x, int y, uint8_t) {
    const Places places(call, roi, plane, x, y, 1);
    const bool isEdge = places.isRowEdge || places.isPairEdge;
    const Between column(places.column, source.widthOf(plane));
    const Between row(places.row, call.src.height);
    return rounded(interpolated(source, plane, column, row, isEdge, places.isPairEdge), isEdge);
  });
}

TEST(ResizeYCbCr422, InterpolatesWithFourAndSixTaps) {
  for (const int interpolation :
       {int{nuqInterLagrange}, int{nuqInterCubic}, int{nuqInterLanczos}}) {
    const int taps = interpolation == nuqInterLanczos ? 6 : 4;
    const auto weigh = [=](double place, float* weights) {
      const auto fraction = static_cast<float>(place - std::floor(place));
      if (taps == 6) return resize::lanczosWeights(3, fraction, weights);
      resize::cubicWeights(interpolation == nuqInterCubic ? resize::catmullRom : resize::lagrange,
                           fraction, weights);
    };
    expectResized(interpolation, [=](const Case& call, const NuqRect& roi, const PairSource& source,
                                     Plane plane, int x, int y, uint8_t found) {
      const Places places(call, roi, plane, x, y, taps / 2);
      float columnWeights[6], rowWeights[6];
      weigh(places.column, columnWeights);
      weigh(places.row, rowWeights);
      // Four taps at position 5.667 start at 5 + 1 - 2 = 4 and use pixels 4 to 7.
      const int left = static_cast<int>(std::floor(places.column)) + 1 - taps / 2;
      const int top = static_cast<int>(std::floor(places.row)) + 1 - taps / 2;
      const bool isEdge = places.isRowEdge || places.isPairEdge;
      double sum = 0;
      float alongRow[6];
      for (int i = 0; i < taps; ++i) {
        float s[6];
        for (int k = 0; k < taps; ++k) {
          s[k] = columnWeights[k] * source(plane, left + k, top + i);
          sum += double{rowWeights[i]} * columnWeights[k] * source(plane, left + k, top + i);
        }
        // Float results depend on the order of additions, so this grouping and the fma chain from
        // the last row to the first are part of the expectation. With six taps this value is
        // incomplete, but then it isn't read.
        alongRow[i] = (s[0] + s[1]) + (s[2] + s[3]);
      }
      if (taps == 4 && !isEdge) {
        float value = alongRow[3] * rowWeights[3];
        for (int i = 2; i >= 0; --i) value = std::fma(alongRow[i], rowWeights[i], value);
        return rounded(value, false);
      }
      // Elsewhere the summation order is free, and can decide between two values.
      const bool isExact = call.isExact && interpolation == nuqInterCubic;
      // For a sum of 99.5004, both 99 and 100 are about 0.5 away and either is accepted. Clamping
      // first keeps an overshoot beyond 0 or 255 from counting as distance.
      const double distance = std::abs(found - std::clamp(sum, 0.0, 255.0));
      if (!isExact && std::abs(distance - 0.5) < 1e-3) return found;
      return rounded(sum, isEdge);
    });
  }
}

TEST(ResizeYCbCr422, ReportsTheBufferSize) {
  // Width 35 counts as 34 pixels or 17 pairs. The terms 32, 48 and 16 equal 17, 34 and 14 rounded
  // up to multiples of 16.
  const int indices = 4 * (32 + 48 + 16), cubic = 2 * indices + 12 * 128 + 8 * 256 + 4 * 160 + 64;
  for (const auto& [interpolation, expected] :
       {std::pair(1, indices + 64),
        {2, 2 * indices + 4 * 128 + 8 * 64 + 64},
        {4, cubic},
        {6, cubic},
        {16, 2 * indices + 12 * 192 + 8 * 384 + 4 * 256 + 64}}) {
    int32_t bytes = 0;
    EXPECT_EQ(nuqiResizeYCbCr422GetBufSize({0, 0, 2, 1}, {35, 14}, interpolation, &bytes),
              nuqWarnOddSize);
    EXPECT_EQ(bytes, expected) << "interpolation " << interpolation;
  }
}

TEST(ResizeYCbCr422, ChecksItsArgumentsInOrder) {
  std::vector<uint8_t> src(8 * 16, 100), dst(8 * 16, 7), buffer(2000);
  // Starts with several invalid arguments at once. They are corrected one by one, and the status
  // shows which remaining one is reported first.
  struct {
    uint8_t* dst = nullptr;
    NuqSize srcSize = {1, 8};
    NuqRect roi = {8, -8, 8, 8};
    NuqSize dstSize = {8, 0};
    NuqInterpolation interpolation = nuqInterLinear | nuqInterSmoothEdge;
  } call;
  const auto status = [&] {
    return nuqiResizeYCbCr422_8u_C2R(src.data(), call.srcSize, 16, call.roi, call.dst, 16,
                                     call.dstSize, call.interpolation, buffer.data());
  };
  int32_t bytes = 0;
  EXPECT_EQ(status(), nuqErrNullPointer);
  // The size query reports a bad size before a bad interpolation, and both before the null
  // pointer, whereas the resize reports the null pointer first.
  EXPECT_EQ(nuqiResizeYCbCr422GetBufSize(call.roi, call.dstSize, 5, nullptr), nuqErrSize);
  call.dst = dst.data();
  EXPECT_EQ(status(), nuqErrSize);
  call.srcSize.width = 8;
  EXPECT_EQ(status(), nuqErrSize);
  call.dstSize.height = 8;
  EXPECT_EQ(nuqiResizeYCbCr422GetBufSize(call.roi, call.dstSize, 5, nullptr), nuqErrInterpolation);
  for (int code : {int{nuqInterLinear | nuqInterSmoothEdge}, 0, 5, 7, 8}) {
    call.interpolation = code;
    EXPECT_EQ(status(), nuqErrInterpolation);
  }
  call.interpolation = nuqInterLinear;
  EXPECT_EQ(nuqiResizeYCbCr422GetBufSize(call.roi, call.dstSize, 1, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiResizeYCbCr422GetBufSize(call.roi, {1 << 30, 8}, 2, &bytes), nuqErrSize);
  EXPECT_EQ(bytes, 0);
  EXPECT_EQ(status(), nuqWarnSourceOutside);
  // The region still ends at row 0, just above the source, so nothing is written.
  call.roi.x = 0;
  EXPECT_EQ(status(), nuqWarnSourceOutside);
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 7), 128);
  // Now one source row lies in the region, which is enough to fill all 128 bytes. The source is
  // uniform, so every result is 100.
  call.roi.y = -7;
  EXPECT_EQ(status(), nuqOk);
  EXPECT_EQ(std::count(dst.begin(), dst.end(), 100), 128);
}

}  // namespace
}  // namespace nuqi::test
