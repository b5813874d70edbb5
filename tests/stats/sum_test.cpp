/*
 * Checks sums and means of image channels for equality down to the last bit. For floats this takes
 * models of the order of additions: each rule gets the rows of one channel and adds them in the
 * same lanes, groups and precision as the function under test. A template runs the sum and the
 * mean on many geometries and compares both with the rule's result. The final tests use hand-made
 * input for large sums, odd steps and errors.
 */
#include <nuqi/sum.h>

#include <cmath>
#include <numeric>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The elements of one channel, row by row.
template <typename T>
std::vector<std::vector<double>> rowsOf(const TestImage<T>& image, int channel) {
  std::vector<std::vector<double>> rows(image.height(), std::vector<double>(image.width()));
  image.forEach([&](int x, int y, int) { rows[y][x] = image.at(x, y, channel); }, 1);
  return rows;
}

using Rows = std::vector<std::vector<double>>;

// The flag is ignored and only gives this rule the same signature as those for floats. Integers
// this small are added without rounding, so their order doesn't matter.
double exactSum(const Rows& rows, bool) {
  double sum = 0;
  for (const auto& row : rows) sum += std::accumulate(row.begin(), row.end(), 0.0);
  return sum;
}

// Takes groups of four elements, with the total so far in the first lane, and the rest one by one.
double narrowSum(const Rows& rows) {
  double total = 0;
  for (const auto& row : rows) {
    // The total joins the first lane again in each row, so the rounding in one row depends on the
    // rows before it.
    double lanes[4] = {total};
    size_t x = 0;
    for (; x < row.size() / 4 * 4; ++x) lanes[x % 4] += row[x];
    total = (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]);
    // In a row of 7, the first four elements went to the lanes, and the last three are added to
    // the joined total.
    for (; x < row.size(); ++x) total += row[x];
  }
  return total;
}

double floatSumC1(const Rows& rows, bool isAccurate) {
  // Narrow images are added in double precision whatever the hint says.
  if (rows[0].size() <= 16) return narrowSum(rows);
  double lanes[4] = {};
  float eight[8] = {}, four[4] = {};
  for (const auto& row : rows) {
    size_t x = 0;
    // Both variants are tracked side by side: the four lanes are doubles, the others floats. A row
    // of 31 is split into 16, 8, 4 and 3 single elements.
    for (; x + 16 <= row.size(); x += 16) {
      for (int i = 0; i < 4; ++i) {
        lanes[i] += (row[x + i] + row[x + 4 + i]) + (row[x + 8 + i] + row[x + 12 + i]);
      }
      for (int i = 0; i < 8; ++i) {
        // Two elements are added to each other first and then to the lane. Adding them to the lane
        // in turn would round differently.
        eight[i] += static_cast<float>(row[x + 8 + i]) + static_cast<float>(row[x + i]);
      }
    }
    if (x + 8 <= row.size()) {
      for (int i = 0; i < 4; ++i) lanes[i] += row[x + i] + row[x + 4 + i];
      for (int i = 0; i < 8; ++i) eight[i] += static_cast<float>(row[x + i]);
      x += 8;
    }
    if (x + 4 <= row.size()) {
      for (int i = 0; i < 4; ++i) lanes[i] += row[x + i], four[i] += static_cast<float>(row[x + i]);
      x += 4;
    }
    // Single elements all go to the first lane, in both precisions.
    for (; x < row.size(); ++x) lanes[0] += row[x], four[0] += static_cast<float>(row[x]);
  }
  if (isAccurate) return (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]);
  // The lanes are joined in single precision too, and only the final result becomes a double.
  const auto t = [&](int i) { return eight[i] + (eight[i + 4] + four[i]); };
  return (t(1) + t(3)) + (t(0) + t(2));
}

// Wide images have four lanes of doubles for all rows, or eight lanes of floats for each row.
double floatSumC3(const Rows& rows, bool isAccurate) {
  if (rows[0].size() <= 13) return narrowSum(rows);
  double lanes[4] = {}, total = 0;
  for (const auto& row : rows) {
    // Unlike the sums for one channel, these start at 0 in each row. The row's sum is formed in
    // single precision and then added to a double.
    float eight[8] = {};
    for (size_t x = 0; x < row.size(); ++x) {
      lanes[x % 4] += row[x];
      eight[x % 8] += static_cast<float>(row[x]);
    }
    total += ((eight[0] + eight[4]) + (eight[2] + eight[6])) +
             ((eight[1] + eight[5]) + (eight[3] + eight[7]));
  }
  return isAccurate ? (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]) : total;
}

// Pixels go to four sums in turn, and those left at the end of each row to a fifth one.
template <typename Sum>
double sumOfPixels(const Rows& rows) {
  // The sums run on through all rows. In a row of 7 pixels, the first four go to one sum each and
  // the other three to the rest.
  Sum pixels[4] = {}, rest = 0;
  for (const auto& row : rows) {
    for (size_t x = 0; x < row.size(); ++x) {
      (x < row.size() / 4 * 4 ? pixels[x % 4] : rest) += static_cast<Sum>(row[x]);
    }
  }
  // Converting the rest to double makes every addition in this line one of doubles, even if the
  // sums are floats.
  return pixels[3] + (pixels[2] + (pixels[1] + (double{rest} + pixels[0])));
}

// A single channel's sum is divided, those of several channels are multiplied by the reciprocal.
template <typename T, typename Rule, typename Sum, typename Mean>
void expectSums(int channels, bool isAccurate, Rule rule, Sum sum, Mean mean) {
  const std::vector<int> widths = {
      1, 2, 3, 4, 5, 7, 8, 11, 13, 14, 15, 16, 17, 23, 31, 33, 64, 95, 100, 131};
  std::vector<Geometry> all = geometries(widths);
  all.push_back({9000, 3, Placement::Contiguous});  // more than the lanes can hold
  for (const Geometry& geometry : all) {
    // Only single bytes can start at an odd address. Larger types would be misaligned there.
    if (sizeof(T) > 1 && geometry.placement == Placement::OddAddress) continue;
    TestImage<T> image(geometry, channels);
    if constexpr (std::is_same_v<T, float>) {  // of many magnitudes: every rounding shows
      image.forEach([&](int x, int y, int c) {
        image.set(x, y, c, std::ldexp(image.at(x, y, c), -2 * (x % 20)));
      });
    }
    // One element more than the largest number of channels. The first one that isn't used has to
    // stay 0.
    double sums[5] = {}, means[5] = {};
    ASSERT_EQ(sum(image.pixels(), image.step(), image.size(), sums), nuqOk);
    ASSERT_EQ(mean(image.pixels(), image.step(), image.size(), means), nuqOk);
    const double count = geometry.width * geometry.height;
    for (int c = 0; c < channels; ++c) {
      const double expected = rule(rowsOf(image, c), isAccurate);
      ASSERT_EQ(sums[c], expected) << geometry << ", channel " << c << " of " << channels;
      // The two ways can differ in the last bit: 49 / 49 is 1, but 49 * (1.0 / 49) is slightly
      // less.
      ASSERT_EQ(means[c], channels == 1 ? expected / count : expected * (1 / count));
    }
    ASSERT_EQ(sums[channels] + means[channels], 0);
  }
}

// The lambdas take whatever arguments they get and append the hint, if there is one, so that sum
// and mean are called alike with and without it.
#define EXPECT_SUMS(code, T, layout, isAccurate, rule, ...)                                    \
  expectSums<T>(                                                                               \
      layout.channels, isAccurate, rule,                                                       \
      [](auto... a) { return nuqiSum_##code##_##layout##R(a... __VA_OPT__(, ) __VA_ARGS__); }, \
      [](auto... a) { return nuqiMean_##code##_##layout##R(a... __VA_OPT__(, ) __VA_ARGS__); });

TEST(Sum, AddsIntegersExactly) {
  EXPECT_SUMS(8u, uint8_t, C1, false, exactSum);
  EXPECT_SUMS(8u, uint8_t, C3, false, exactSum);
  EXPECT_SUMS(8u, uint8_t, C4, false, exactSum);
  EXPECT_SUMS(16u, uint16_t, C1, false, exactSum);
  EXPECT_SUMS(16u, uint16_t, C3, false, exactSum);
  EXPECT_SUMS(16u, uint16_t, C4, false, exactSum);
  EXPECT_SUMS(16s, int16_t, C1, false, exactSum);
  EXPECT_SUMS(16s, int16_t, C3, false, exactSum);
  EXPECT_SUMS(16s, int16_t, C4, false, exactSum);
}

TEST(Sum, AddsFloatsInAFixedOrder) {
  const auto inDouble = [](const Rows& rows, bool) { return sumOfPixels<double>(rows); };
  const auto inSingle = [](const Rows& rows, bool) { return sumOfPixels<float>(rows); };
  EXPECT_SUMS(32f, float, C1, false, floatSumC1, nuqHintNone);
  EXPECT_SUMS(32f, float, C1, true, floatSumC1, nuqHintAccurate);
  EXPECT_SUMS(32f, float, C3, false, floatSumC3, nuqHintFast);
  EXPECT_SUMS(32f, float, C3, true, floatSumC3, nuqHintAccurate);
  EXPECT_SUMS(32f, float, C4, false, inSingle, nuqHintFast);
  // Without a hint, four channels are added in double precision, whereas a single channel without
  // a hint follows the rule for single precision.
  EXPECT_SUMS(32f, float, C4, true, inDouble, nuqHintNone);
  EXPECT_SUMS(32f, float, C4, true, inDouble, nuqHintAccurate);
}

TEST(Sum, DoesNotOverflow) {
  // Rows of 100000 elements, each starting one element after the previous one: the last of 300
  // ends at element 100299.
  const std::vector<uint16_t> highest(100300, 65535);
  const std::vector<int16_t> lowest(100300, -32768);
  const std::vector<uint8_t> bytes(100300, 255);
  const double count = 100000 * 300;
  double sums[4];
  ASSERT_EQ(nuqiSum_16u_C1R(highest.data(), 2, {100000, 300}, sums), nuqOk);
  EXPECT_EQ(sums[0], 65535 * count);
  ASSERT_EQ(nuqiSum_16s_C1R(lowest.data(), 2, {100000, 300}, sums), nuqOk);
  EXPECT_EQ(sums[0], -32768 * count);
  ASSERT_EQ(nuqiSum_8u_C4R(bytes.data(), 1, {25000, 300}, sums), nuqOk);
  // A row holds 25000 pixels of four channels, so each channel gets a quarter of the bytes.
  EXPECT_EQ(sums[3], 255 * count / 4);
  // Many short rows with gaps between them.
  ASSERT_EQ(nuqiSum_8u_C1R(bytes.data(), 100, {96, 1000}, sums), nuqOk);
  EXPECT_EQ(sums[0], 255 * 96000);
  // No gaps between the rows, and then more than 2^31 pixels.
  ASSERT_EQ(nuqiSum_8u_C1R(bytes.data(), 1, {1, 100000}, sums), nuqOk);
  EXPECT_EQ(sums[0], 255 * 100000);
  // With a step of 0, all 31000 rows are the same memory. They make 2170000000 pixels, so a count
  // of 32 bits with a sign would overflow.
  ASSERT_EQ(nuqiMean_8u_C1R(bytes.data(), 0, {70000, 31000}, sums), nuqOk);
  EXPECT_EQ(sums[0], 255);
}

TEST(Sum, RoundsStepsDownToWholeElements) {
  const int16_t elements[] = {1, 2, 4, 8};
  double sum;
  // 5 bytes become 2 elements, which leads from the 1 to the 4.
  ASSERT_EQ(nuqiSum_16s_C1R(elements, 5, {1, 2}, &sum), nuqOk);
  EXPECT_EQ(sum, 1 + 4);
  // Negative steps are rounded down as well, not towards 0: -3 bytes become -2 elements, from the
  // 8 to the 2. With -1 element, the sum would be 12.
  ASSERT_EQ(nuqiSum_16s_C1R(elements + 3, -3, {1, 2}, &sum), nuqOk);
  EXPECT_EQ(sum, 8 + 2);
}

TEST(Sum, ChecksItsArgumentsInOrder) {
  const uint8_t src[4] = {1, 2, 3, 4};
  double result = 77;
  // The pointers are checked before the size, and a failed call leaves the result as it was.
  EXPECT_EQ(nuqiSum_8u_C1R(nullptr, 1, {0, 1}, &result), nuqErrNullPointer);
  EXPECT_EQ(nuqiMean_8u_C1R(src, 1, {0, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiSum_8u_C1R(src, 1, {1, 0}, &result), nuqErrSize);
  EXPECT_EQ(nuqiMean_8u_C1R(src, 1, {-1, 1}, &result), nuqErrSize);
  EXPECT_EQ(result, 77);
}

}  // namespace
}  // namespace nuqi::test
