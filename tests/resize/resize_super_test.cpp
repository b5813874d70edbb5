/*
 * Checks super sampling, where a result is the mean of the source area that it covers. Two tests
 * compare many ratios with a reference made of covered lengths. The others look at the choice
 * between formulas and tabulated weights, at the rounding mode, at negative zeros and at infinite
 * pixels. The last three of these use one helper, which builds a spec, asks it for the size of the
 * work buffer and then reduces the image.
 */
#include <nuqi/resize_super.h>

#include <numeric>

#include "core/float_environment.h"
#include "resize/super_sum.h"
#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// The weights of the pixels that a result covers: the covered lengths.
Weights coveredBy(double scale, int result) {
  // With a scale of 1.5, result 1 covers 1.5 to 3: half of pixel 1 and all of pixel 2, so its
  // weights are 1/3 and 2/3.
  const double begin = result * scale, end = begin + scale;
  Weights weights = {static_cast<int>(begin), {}};
  for (int i = weights.first; i < end; ++i) {
    // Dividing by the scale makes the weights add up to 1, unlike those in the tables of a spec,
    // which are plain lengths.
    weights.values.push_back((std::min(end, i + 1.0) - std::max<double>(begin, i)) / scale);
  }
  return weights;
}

// With these heights, many means lie midway between two integers, where the last bit of a sum or of
// its scale decides.
constexpr Ratio heights[] = {
    {{0, 48}, {0, 24}}, {{0, 48}, {0, 36}}, {{0, 48}, {0, 8}}, {{0, 3}, {0, 3}}};

// Combines each pair of widths with each entry of the table above, whose own widths are 0 and are
// never used.
std::vector<Ratio> withHeights(const std::vector<std::pair<int, int>>& widths) {
  std::vector<Ratio> images;
  for (const auto& [src, dst] : widths) {
    for (const auto& [from, to] : heights) images.push_back({{src, from.height}, {dst, to.height}});
  }
  return images;
}

// Ratios with formulas, which take several periods at a time.
TEST(ResizeSuper, TakesTheMeanOfTheCoveredArea) {
  const std::pair<int, int> ratios[] = {
      {2, 1}, {3, 2}, {4, 3}, {5, 4},  {6, 5}, {9, 8}, {3, 1}, {5, 2},
      {5, 3}, {7, 3}, {9, 4}, {10, 7}, {4, 1}, {7, 2}, {8, 3}, {8, 1}};
  std::vector<std::pair<int, int>> widths;
  for (const auto& [src, dst] : ratios) {
    // A single period is less than a formula takes at once, while 22 periods allow several such
    // steps.
    for (int periods : {1, 7, 22}) widths.emplace_back(src * periods, dst * periods);
  }
  const Resize resize = {{nuqInterSuper}, withHeights(widths), coveredBy, 2e-6};
  const auto found = ALL_RESIZED(nuqiResizeSuper, resize);
  EXPECT_EQ(
      found, (ChecksumsOfAll{3287637707, 2152842844, 2154871312, 3339126909, 232736284, 2029632703,
                             1386150401, 3230614622, 138393923, 2323755977, 2634704925, 52613661}));
}

TEST(ResizeSuper, SupportsAnyRatio) {
  // The first ten pairs reduce to shorter periods, such as 84 to 72, which is 7 to 6. The last
  // three don't, so that their period is the whole width.
  std::vector<Ratio> images = withHeights(
      {{84, 72},
       {84, 48},
       {70, 21},
       {100, 20},
       {200, 60},
       {180, 24},
       {112, 16},
       {150, 20},
       {120, 30},
       {170, 10},
       {500, 23},
       {1900, 31},
       {1100, 997}});
  for (const Ratio& image :
       {Ratio{{5, 9}, {5, 9}},
        {{70, 100}, {70, 7}},
        {{3601, 2}, {3, 1}},
        {{100, 20}, {37, 9}},
        {{300, 9}, {11, 1}},
        {{4, 700}, {3, 300}},
        // More columns and more taps than are prepared at once.
        {{1560, 6}, {1040, 4}},
        {{1500, 6}, {1009, 4}},
        {{2000, 6}, {151, 4}}}) {
    // These keep their own heights and aren't combined with the table.
    images.push_back(image);
  }
  const Resize resize = {{nuqInterSuper}, images, coveredBy, 2e-6};
  const auto found = ALL_RESIZED(nuqiResizeSuper, resize);
  EXPECT_EQ(found,
            (ChecksumsOfAll{1572908723, 1041951174, 565213818, 3553284478, 591735989, 2322384799,
                            1598492950, 492288108, 3654454836, 1178950057, 1131780018, 869302536}));
}

// hasOwnFormula and sumOf must agree on the ratios with formulas. All other sums take their weights
// from the table. With four channels, every formula is in use.
TEST(ResizeSuper, UsesTheFormulasOfAllRatios) {
  // The value 1000 marks weights read from the table, since a covered length is at most 1 there.
  std::vector<float> weights(100, 1000);
  std::vector<int32_t> index(100);
  for (int src = 2; src <= 16; ++src) {
    for (int dst = 1; dst < src; ++dst) {
      // Ratios that can be reduced are the same as smaller ones in these loops.
      if (std::gcd(src, dst) > 1) continue;
      resize::Axis columns(src, dst, 4);
      // The axis only points to the two vectors, which therefore have to outlive it.
      columns.weights = weights.data();
      columns.index = index.data();
      const resize::SuperTile tile = {columns, 0, dst, 4, true, false, false, false, 1};
      bool hasFormula = false;
      for (int phase = 0; phase < dst; ++phase) {
        const resize::TapSum sum = resize::sumOf(tile, {phase, 0, 1}, 0, 1);
        // One phase whose first weight isn't the marker is enough to show that the ratio has a
        // formula.
        hasFormula |= sum.start.first.weight != weights[0];
      }
      EXPECT_EQ(tile.hasOwnFormula(), hasFormula) << src << " to " << dst;
    }
  }
}

// Reduces a whole image without gaps between its rows.
template <typename T, typename Function>
std::vector<T> reduced(Function function, const std::vector<T>& pixels, int channels, NuqSize src,
                       NuqSize dst) {
  SpecBuffer<> spec(src, dst, {nuqInterSuper});
  int32_t bytes = 0;
  // These are expectations rather than assertions because an assertion can't leave a function that
  // returns a value.
  EXPECT_EQ(nuqiResizeGetBufferSize_8u(spec.data(), dst, channels, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  std::vector<T> result(dst.width * dst.height * channels);
  const int pixelBytes = channels * sizeof(T);
  EXPECT_EQ(function(pixels.data(), src.width * pixelBytes, result.data(), dst.width * pixelBytes,
                     {0, 0}, dst, spec.data(), buffer.data()),
            nuqOk);
  return result;
}

// The exceptions are 16-bit images and single-channel 8u images that are halved.
TEST(ResizeSuper, FollowsTheCallersRoundingMode) {
  // Every other row is 3, the others 0: 1.5 on average.
  const std::vector<uint8_t> ones = {3, 3, 0, 0},
                             fours = {3, 3, 3, 3, 3, 3, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0};
  std::vector<uint16_t> words(6 * 6);
  for (int i = 0; i < 36; ++i) words[i] = i / 6 % 2 == 0 ? 3 : 0;
  const auto reduceAll = [&] {
    // The first and the third are the exceptions: a halved single-channel 8u image and a halved
    // 16-bit one. The second has four channels, and the fourth reduces its width by 3.
    return std::vector<int>{reduced(nuqiResizeSuper_8u_C1R, ones, 1, {2, 2}, {1, 1})[0],
                            reduced(nuqiResizeSuper_8u_C4R, fours, 4, {2, 2}, {1, 1})[0],
                            reduced(nuqiResizeSuper_16u_C1R, words, 1, {6, 6}, {3, 3})[0],
                            reduced(nuqiResizeSuper_16u_C1R, words, 1, {6, 6}, {2, 3})[0]};
  };
  EXPECT_EQ(reduceAll(), (std::vector<int>{2, 2, 2, 2}));
  // Set only after the first round, which needs the default mode, where 1.5 goes to the even 2.
  // Toward zero, 1.5 becomes 1 except in the two exceptional cases.
  const FloatScope scope(towardZero);
  EXPECT_EQ(reduceAll(), (std::vector<int>{2, 1, 2, 1}));
}

TEST(ResizeSuper, KeepsNegativeZerosOfHalvedImages) {
  // Eight pixels serve both calls, as 4 x 2 and as 2 x 4. Adding a negative zero to a positive one
  // gives a positive zero, so the sign only lasts if no positive zero enters the sum.
  const std::vector<float> zeros(8, -0.0f);
  EXPECT_TRUE(std::signbit(reduced(nuqiResizeSuper_32f_C1R, zeros, 1, {4, 2}, {2, 1})[0]));
  EXPECT_FALSE(std::signbit(reduced(nuqiResizeSuper_32f_C1R, zeros, 1, {2, 4}, {1, 1})[0]));
}

TEST(ResizeSuper, IsInfiniteWhereItCoversAnInfinitePixel) {
  const float infinity = std::numeric_limits<float>::infinity();
  for (int width : {5, 7, 8, 10, 31, 50}) {
    for (int results : {1, 2, 3, 4}) {
      if (results > width) continue;
      // The parity of i picks the axis and the rest the pixel, so one loop moves the infinite
      // pixel along rows and columns.
      for (int i = 0; i < 2 * width; ++i) {
        const bool isDown = i % 2 == 1;
        const int at = i / 2;
        std::vector<float> pixels(width * 2, 1);
        // Downwards the image is two pixels wide, so row `at` begins at 2 * at. Otherwise the
        // pixel lies in the first of two rows.
        pixels[isDown ? 2 * at : at] = infinity;
        const auto found =
            isDown ? reduced(nuqiResizeSuper_32f_C1R, pixels, 1, {2, width}, {1, results})
                   : reduced(nuqiResizeSuper_32f_C1R, pixels, 1, {width, 2}, {results, 1});
        for (int x = 0; x < results; ++x) {
          // Compares the ranges of pixel and result in integers, multiplied by the number of
          // results, to avoid rounding. From 5 to 2, pixel 2 spans 4 to 6 and the results meet at
          // 5, so both cover it.
          const bool covers = at * results < (x + 1) * width && (at + 1) * results > x * width;
          if (covers) {
            EXPECT_EQ(found[x], infinity) << width << " to " << results << ", " << at;
          } else {
            // A neighbour must not take part even with weight 0, because 0 times infinity is not a
            // number.
            EXPECT_FLOAT_EQ(found[x], 1) << width << " to " << results << ", " << at;
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace nuqi::test
