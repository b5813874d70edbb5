/*
 * Checks the searches for minimum and maximum, alone, together and with positions. expectExtremes
 * compares all of them with a plain scan, while inOrder imitates the vector lanes of the float
 * searches, to predict their results bit by bit where zeros of both signs or NaNs make the order
 * matter. Both get their images from forEachImage. The other tests pin single cases: which zero is
 * kept, infinities, NaNs, the early end of a search and the order of argument checks.
 */
#include <nuqi/min_max.h>
#include <nuqi/min_max_index.h>

#include <cmath>
#include <functional>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

const float nan = std::numeric_limits<float>::quiet_NaN();
const float infinity = std::numeric_limits<float>::infinity();
// Minimum searches over several channels start from this value, and maximum searches from its
// negative.
const float largest = std::numeric_limits<float>::max();

// Calls call(image) for every geometry. Images repeat the given elements. Without any, images are
// random; those of even width lack the ends of the type's range, which would end the search early.
template <typename T, typename Call>
void forEachImage(int channels, int counted, const std::vector<T>& elements, Call call) {
  std::vector<Geometry> all = geometriesFor(channels, counted);
  all.push_back({4, 150, Placement::EndsAtGuard});
  for (const Geometry& geometry : all) {
    TestImage<T> image(geometry, channels);
    if (!elements.empty()) {
      image.fillWith(elements);
    } else if (geometry.width % 2 == 0) {
      image.forEach([&](int x, int y, int c) {
        // For uint8_t, 0 to 255 becomes 1 to 128, and for int16_t the range becomes -16383 to
        // 16384, so neither end of the type can occur.
        image.set(x, y, c, static_cast<T>(image.at(x, y, c) / 2 + 1));
      });
    }
    SCOPED_TRACE(testing::Message() << geometry << ", " << channels << " channels");
    call(image);
    // A failed ASSERT inside call only leaves that function, so the loop has to stop by itself.
    if (testing::Test::HasFatalFailure()) return;
  }
}

template <typename T, typename Min, typename Max, typename MinMax, typename MinIndx,
          typename MaxIndx>
void expectExtremes(int channels, int counted, Min min, Max max, MinMax minMax, MinIndx minIndx,
                    MaxIndx maxIndx) {
  const auto expectImage = [&](const TestImage<T>& image) {
    struct {
      T value;
      int x = 0, y = 0;
    } lowest[4], highest[4];
    // Starting from the first pixel, with position (0, 0), needs no artificial limit. The strict
    // comparisons below then replace a value only by a better one, so of duplicates the one
    // visited first keeps its position.
    for (int c = 0; c < counted; ++c) lowest[c].value = highest[c].value = image.at(0, 0, c);
    image.forEach(
        [&](int x, int y, int c) {
          const T value = image.at(x, y, c);
          if (value < lowest[c].value) lowest[c] = {value, x, y};
          if (value > highest[c].value) highest[c] = {value, x, y};
        },
        counted);

    const auto src = image.pixels();
    // There is one row for each output of values and one more column than the four channels at
    // most, so that a write behind the last counted channel shows up.
    T values[7][5] = {};
    int32_t x[2][5] = {}, y[2][5] = {};
    ASSERT_EQ(min(src, image.step(), image.size(), values[0]), nuqOk);
    ASSERT_EQ(max(src, image.step(), image.size(), values[1]), nuqOk);
    ASSERT_EQ(minMax(src, image.step(), image.size(), values[2], values[3]), nuqOk);
    ASSERT_EQ(minIndx(src, image.step(), image.size(), values[4], x[0], y[0]), nuqOk);
    ASSERT_EQ(maxIndx(src, image.step(), image.size(), values[5], x[1], y[1]), nuqOk);
    for (int c = 0; c < counted; ++c) {
      // Even rows hold minima and odd rows maxima; rows 2 and 3 both come from the combined
      // search.
      for (int i : {0, 2, 4}) ASSERT_EQ(values[i][c], lowest[c].value) << c << i;
      for (int i : {1, 3, 5}) ASSERT_EQ(values[i][c], highest[c].value) << c << i;
      ASSERT_EQ(std::pair(x[0][c], y[0][c]), std::pair(lowest[c].x, lowest[c].y)) << c;
      ASSERT_EQ(std::pair(x[1][c], y[1][c]), std::pair(highest[c].x, highest[c].y)) << c;
    }
    // For AC4 this is index 3, the channel that is left out, and for C4 it is index 4, just behind
    // the results. Both must still be zero.
    for (const auto& results : values) ASSERT_EQ(results[counted], 0);
    ASSERT_EQ(x[0][counted] | y[0][counted] | x[1][counted] | y[1][counted], 0);
  };
  forEachImage<T>(channels, counted, {}, expectImage);
  // Every value occurs many times: its first position counts, row by row.
  forEachImage<T>(channels, counted, {7, 8, 9, 7, 6, 8, 9}, expectImage);
}

// The layout argument serves twice: as an object that knows its channels and processed channels,
// and as a part of the function names.
#define EXPECT_EXTREMES(code, T, layout)                                             \
  expectExtremes<T>(layout.channels, layout.processed, nuqiMin_##code##_##layout##R, \
                    nuqiMax_##code##_##layout##R, nuqiMinMax_##code##_##layout##R,   \
                    nuqiMinIndx_##code##_##layout##R, nuqiMaxIndx_##code##_##layout##R);
#define EXPECT_LAYOUTS(code, T) \
  EXPECT_EXTREMES(code, T, C1)  \
  EXPECT_EXTREMES(code, T, C3)  \
  EXPECT_EXTREMES(code, T, C4)  \
  EXPECT_EXTREMES(code, T, AC4)

TEST(MinMax, FindsExtremesAndTheirPositions) {
  EXPECT_LAYOUTS(8u, uint8_t);
  EXPECT_LAYOUTS(16u, uint16_t);
  EXPECT_LAYOUTS(16s, int16_t);
  EXPECT_LAYOUTS(32f, float);
}

// Finds one extreme of floats in the library's order. Of two that are equal, or one of which is a
// NaN, the later one is kept.
template <typename IsBetter>
std::vector<float> inOrder(const TestImage<float>& image, int counted, float start,
                           IsBetter isBetter) {
  const int width = image.width(), channels = image.channels();
  // With std::less, folding a NaN into 1 gives the NaN, and folding 3 into that gives 3. A NaN
  // therefore survives only if nothing is folded in after it.
  const auto fold = [&](float held, float value) { return isBetter(held, value) ? held : value; };
  std::vector<float> results;
  for (int c = 0; c < counted; ++c) {
    const auto at = [&](int x, int y) { return image.at(x, y, c); };
    // One channel starts from its first pixel, so infinities can be found. The others start from
    // the finite limit, which an infinity on the far side never replaces.
    std::vector<float> lanes(16, channels == 1 ? at(0, 0) : start);
    for (int y = 0; y < image.height(); ++y) {
      const auto add = [&](int lane, int x) { lanes[lane] = fold(lanes[lane], at(x, y)); };
      if (channels == 1 && width >= 8) {
        int x = 0;
        // Blocks of 16 go to lanes 0 to 15, and a remaining eight to lanes 0 to 7. The row's end
        // is covered by its last eight elements, even if some were read before. Width 27 reads 0
        // to 15, 16 to 23 and then 19 to 26 into lanes 8 to 15; width 23 reads 15 to 22 into lanes
        // 0 to 7. The repeated reads must be imitated, as they can change which zero or NaN comes
        // last.
        for (; x + 16 <= width; x += 16) {
          for (int i = 0; i < 16; ++i) add(i, x + i);
        }
        const bool hasEight = x + 8 <= width;
        for (int i = 0; i < 8 && hasEight; ++i) add(i, x + i);
        for (int i = 0; i < 8 && x < width; ++i) add(hasEight ? 8 + i : i, width - 8 + i);
      } else if (channels == 3) {
        for (int x = 0; x < width; ++x) add(x % 4, x);
        // The last vector of four elements in a row is filled up with the initial value.
        const int rest = 3 * (width % 4);
        // With width % 4 = 2, six elements remain and are filled up to eight. Elements 6 and 7
        // belong to channels 0 and 1 of lane 2, so start is folded into these and can replace a
        // NaN there.
        for (int i = rest; i < (rest + 3) / 4 * 4; ++i) {
          if (i % 3 == c) lanes[i / 3] = fold(lanes[i / 3], start);
        }
      } else {
        for (int x = 0; x < width; ++x) add(channels == 4 ? x % 2 : 0, x);
      }
    }
    // On a tie the right operand wins, so the order in which lanes are paired is part of the
    // result.
    const auto four = [&](int a, int b, int c, int d) {
      return fold(fold(lanes[a], lanes[b]), fold(lanes[c], lanes[d]));
    };
    if (channels == 1 && width >= 8) {
      // The upper half is folded into the lower one, from 16 lanes to 8 and then to 4.
      for (int i = 0; i < 8; ++i) lanes[i] = fold(lanes[i], lanes[8 + i]);
      for (int i = 0; i < 4; ++i) lanes[i] = fold(lanes[i], lanes[4 + i]);
      results.push_back(four(0, 2, 1, 3));
    } else if (channels == 3) {
      // Channel c of pixel x lies at position (3 * x + c) % 4 of its vector. Each of the three
      // orders therefore takes the positions 3, 1, 2, 0: for channel 0, pixels 1, 3, 2, 0 are at
      // 3, 1, 2, 0.
      results.push_back(c == 0 ? four(1, 3, 2, 0) : c == 1 ? four(2, 0, 3, 1) : four(3, 1, 0, 2));
    } else {
      results.push_back(channels == 4 ? fold(lanes[0], lanes[1]) : lanes[0]);
    }
  }
  return results;
}

template <typename Min, typename Max>
void expectInOrder(int channels, int counted, Min min, Max max) {
  // The lengths 5, 17 and 7 share no factor with 4, 8 or 16, so along a row the special values
  // wander through the lanes.
  const std::vector<float> elements[] = {
      {0.0f, -0.0f, 0.0f, 0.0f, -0.0f},
      {1, 2, nan, 3, 4, 5, -6, 7, nan, nan, 8, -9, 10, 11, nan, 12, 13},
      {infinity, 1, infinity, nan, infinity, infinity, infinity},
      {-infinity}};
  for (const auto& values : elements) {
    forEachImage<float>(channels, counted, values, [&](const TestImage<float>& image) {
      float found[2][4];
      ASSERT_EQ(min(image.pixels(), image.step(), image.size(), found[0]), nuqOk);
      ASSERT_EQ(max(image.pixels(), image.step(), image.size(), found[1]), nuqOk);
      const auto smallest = inOrder(image, counted, largest, std::less<float>());
      const auto greatest = inOrder(image, counted, -largest, std::greater<float>());
      // The bytes are compared because == would accept a zero of the wrong sign and reject a NaN
      // that is expected.
      ASSERT_EQ(std::memcmp(found[0], smallest.data(), counted * sizeof(float)), 0) << found[0][0];
      ASSERT_EQ(std::memcmp(found[1], greatest.data(), counted * sizeof(float)), 0) << found[1][0];
    });
  }
}

TEST(MinMax, ComparesFloatsInAFixedOrder) {
  expectInOrder(1, 1, nuqiMin_32f_C1R, nuqiMax_32f_C1R);
  expectInOrder(3, 3, nuqiMin_32f_C3R, nuqiMax_32f_C3R);
  expectInOrder(4, 4, nuqiMin_32f_C4R, nuqiMax_32f_C4R);
  expectInOrder(4, 3, nuqiMin_32f_AC4R, nuqiMax_32f_AC4R);
}

// If both extremes of a narrow image are searched for together, the first of equal zeros is kept.
TEST(MinMax, KeepsTheFirstZeroOfNarrowRows) {
  const auto expectFirst = [](int channels, int width, auto minMax) {
    // Each channel holds -1, then -0, then only +0, so the sign of the maximum tells whether the
    // first zero was kept. Negating all pixels turns this into the same question for the minimum.
    std::vector<float> pixels(channels * width, 0.0f);
    std::fill_n(pixels.begin(), channels, -1.0f);
    std::fill_n(pixels.begin() + channels, channels, -0.0f);
    float min[4], max[4];
    const int step = 4 * channels * width;
    ASSERT_EQ(minMax(pixels.data(), step, NuqSize{width, 1}, min, max), nuqOk);
    EXPECT_TRUE(max[0] == 0 && std::signbit(max[0])) << channels << " x " << width;
    for (float& pixel : pixels) pixel = -pixel;
    ASSERT_EQ(minMax(pixels.data(), step, NuqSize{width, 1}, min, max), nuqOk);
    EXPECT_TRUE(min[2 % channels] == 0 && !std::signbit(min[2 % channels]));
  };
  for (int width : {3, 8}) {
    expectFirst(1, width + 2, nuqiMinMax_32f_C1R);
    expectFirst(3, width + 6, nuqiMinMax_32f_C3R);
    expectFirst(4, width, nuqiMinMax_32f_C4R);
    expectFirst(4, width, nuqiMinMax_32f_AC4R);
  }
}

TEST(MinMax, ReturnsTheZeroAtTheReportedPosition) {
  // The two rows differ in the order of the zeros, so a search that prefers one sign fails for one
  // of them.
  const float sets[][4] = {{1, -0.0f, 0.0f, 5}, {1, 0.0f, -0.0f, 5}};
  for (const auto& row : sets) {
    float min, max, negated[4];
    int32_t x, y;
    std::transform(row, row + 4, negated, std::negate<float>());
    ASSERT_EQ(nuqiMinIndx_32f_C1R(row, 16, {4, 1}, &min, &x, &y), nuqOk);
    ASSERT_EQ(nuqiMaxIndx_32f_C1R(negated, 16, {4, 1}, &max, &x, &y), nuqOk);
    EXPECT_EQ(std::signbit(min), std::signbit(row[1]));
    EXPECT_EQ(std::signbit(max), std::signbit(negated[1]));
  }
}

TEST(MinMax, ReportsInfinities) {
  float min[4], max[4];
  int32_t x[4], y[4];
  const std::vector<float> infinities(400, -infinity);
  for (int width : {1, 20}) {
    const float* const src = infinities.data();
    ASSERT_EQ(nuqiMax_32f_C3R(src, 240, {width, 2}, max), nuqOk);
    // The plain search over three channels starts from -largest, which -infinity doesn't exceed.
    // The searches below do report the infinity.
    EXPECT_EQ(max[2], -largest);
    ASSERT_EQ(nuqiMax_32f_C1R(src, 240, {width, 2}, max), nuqOk);
    EXPECT_EQ(max[0], -infinity);
    ASSERT_EQ(nuqiMinMax_32f_C3R(src, 240, {width, 2}, min, max), nuqOk);
    EXPECT_EQ(max[1], -infinity);
    ASSERT_EQ(nuqiMaxIndx_32f_C4R(src, 320, {width, 2}, max, x, y), nuqOk);
    EXPECT_EQ(max[3], -infinity);
    EXPECT_EQ(x[3] | y[3], 0);
  }
  // The search ends with a row that completes both outermost finite values.
  const float rows[2][2] = {{-largest, largest}, {-infinity, 0}};
  ASSERT_EQ(nuqiMinMax_32f_C1R(rows[0], 8, {2, 2}, min, max), nuqOk);
  // The -infinity of the second row isn't reported, as the first row already held both limits.
  EXPECT_EQ(min[0], -largest);
}

TEST(MinMax, FindsPositionsAmongNans) {
  for (int width : {1, 5, 20}) {
    // One channel has only NaNs, the others end with a finite value and with an infinity.
    std::vector<float> image(6 * width, nan);
    // The last two elements are channels 1 and 2 of the last pixel, at (width - 1, 1).
    image[6 * width - 2] = 5;
    image[6 * width - 1] = infinity;
    float values[3];
    int32_t x[3], y[3];
    ASSERT_EQ(nuqiMinIndx_32f_C3R(image.data(), 12 * width, {width, 2}, values, x, y), nuqOk);
    EXPECT_TRUE(std::isnan(values[0]));
    EXPECT_EQ(x[0] | y[0], 0);
    EXPECT_EQ(values[1], 5);
    EXPECT_EQ(values[2], infinity);
    for (int c : {1, 2}) EXPECT_EQ(std::pair(x[c], y[c]), std::pair(width - 1, 1));

    // Searched for together, both extremes keep a NaN in the first pixel, but ignore all others.
    float max[3];
    // This is channel 1 of the first pixel. Its extremes are then 5 and 7, while channel 2 still
    // starts with a NaN and keeps it despite the infinity at the end.
    image[1] = 7;
    ASSERT_EQ(nuqiMinMax_32f_C3R(image.data(), 12 * width, {width, 2}, values, max), nuqOk);
    EXPECT_TRUE(std::isnan(values[2]) && std::isnan(max[2]));
    EXPECT_EQ(values[1], 5);
    EXPECT_EQ(max[1], 7);
  }
}

TEST(MinMax, StopsReadingOnceNothingCanBeBetter) {
  // The rows after the third one can't be read.
  TestImage<uint8_t> image({40, 3, Placement::EndsAtGuard}, 1);
  image.fillWith({9, 8, 7});
  image.set(7, 1, 0, 0);
  image.set(9, 2, 0, 255);
  uint8_t min, max;
  int32_t x, y;
  EXPECT_EQ(nuqiMaxIndx_8u_C1R(image.pixels(), image.step(), {40, 9}, &max, &x, &y), nuqOk);
  EXPECT_EQ(std::pair(x, y), std::pair(9, 2));
  // The 0 in the second row must not end this search alone: the 255 in the third row is still to
  // come, and only both together make further rows pointless.
  EXPECT_EQ(nuqiMinMax_8u_C1R(image.pixels(), image.step(), {40, 9}, &min, &max), nuqOk);
  EXPECT_EQ(std::pair(+min, +max), std::pair(0, 255));
}

TEST(MinMax, ChecksItsArgumentsInOrder) {
  const uint8_t src[4] = {1, 2, 3, 4};
  uint8_t min = 77, max = 77;
  int32_t x = 77, y = 77;
  // Null outputs are reported before the empty size, and a side of zero or less is an error, not
  // an empty search.
  EXPECT_EQ(nuqiMin_8u_C1R(src, 1, {0, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiMinMax_8u_C1R(src, 1, {0, 1}, &min, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiMaxIndx_8u_C1R(src, 1, {0, 1}, &max, &x, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiMax_8u_C1R(src, 1, {1, 0}, &max), nuqErrSize);
  EXPECT_EQ(nuqiMinMax_8u_C1R(src, 1, {-1, 1}, &min, &max), nuqErrSize);
  EXPECT_EQ(nuqiMinIndx_8u_C1R(src, 1, {0, 1}, &min, &x, &y), nuqErrSize);
  EXPECT_EQ(min & max & x & y, 77);
}

}  // namespace
}  // namespace nuqi::test
