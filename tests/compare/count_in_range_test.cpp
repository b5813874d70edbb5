/*
 * Counts, for each channel, the pixels between a lower and an upper bound and compares the counts
 * with those of a plain loop, in many geometries. EXPECT_COUNTS appends the bounds found in the
 * calling test to the arguments that expectCounts supplies. Further tests use counts beyond 16
 * bits and wrong arguments.
 */
#include <nuqi/count_in_range.h>

#include <cmath>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

template <typename T, typename Call>
void expectCounts(int channels, int counted, const T* lower, const T* upper,
                  const std::vector<T>& elements, Call call) {
  for (const Geometry& geometry : geometriesFor(channels, counted, topDownGeometries())) {
    TestImage<T> image(geometry, channels);
    if (!elements.empty()) image.fillWith(elements);
    // The 77s show what was written: after the call, the element behind the last counted channel
    // still has to be 77.
    int32_t expected[4] = {0, 0, 0, 77}, counts[4] = {77, 77, 77, 77};
    image.forEach(
        [&](int x, int y, int c) {
          const T value = image.at(x, y, c);
          // A NaN as lower bound lets everything through, one as upper bound nothing, and a NaN
          // pixel fails at its upper bound.
          expected[c] += !(value < lower[c]) && value <= upper[c];
        },
        counted);
    ASSERT_EQ(call(image.pixels(), image.step(), image.size(), counts), nuqOk);
    for (int c = 0; c < counted; ++c) {
      ASSERT_EQ(counts[c], expected[c]) << geometry << ", channel " << c << " of " << channels;
    }
    ASSERT_EQ(counts[counted], 77);
  }
}

// The parameter of is [0] for one channel, where the function takes plain numbers, and empty where
// it takes arrays.
#define EXPECT_COUNTS(code, layout, of)                                                            \
  expectCounts(layout.channels, layout.processed, lower, upper, elements, [&](auto... arguments) { \
    return nuqiCountInRange_##code##_##layout##R(arguments..., lower of, upper of);                \
  });

TEST(CountInRange, CountsBytes) {
  const uint8_t lower[3] = {0, 100, 127}, upper[3] = {126, 255, 127};
  const std::vector<uint8_t> elements;
  EXPECT_COUNTS(8u, C1, [0]);
  EXPECT_COUNTS(8u, C3, );
  EXPECT_COUNTS(8u, AC4, );
}

TEST(CountInRange, CountsFloats) {
  const float nan = std::nanf(""), infinity = std::numeric_limits<float>::infinity();
  // 1e-40f is subnormal but still above 0, so the range from 0 to 0 contains both zeros and not
  // this value.
  const std::vector<float> elements = {
      nan, 0.0f, -0.0f, 1, infinity, -infinity, 2, -1, 1e-40f, 1, 3};
  const float ranges[][3] = {{0, -infinity, nan}, {0, infinity, 1}, {-1, 0, 1}, {2, nan, infinity}};
  for (int i = 0; i < 4; i += 2) {
    const float *const lower = ranges[i], *const upper = ranges[i + 1];
    EXPECT_COUNTS(32f, C1, [0]);
    EXPECT_COUNTS(32f, C3, );
    EXPECT_COUNTS(32f, AC4, );
  }
}

TEST(CountInRange, CountsMoreThanAByteHolds) {
  const std::vector<uint8_t> pixels(400000, 5);
  const uint8_t bounds[3] = {5, 5, 5};
  const auto* const src = pixels.data();
  int32_t counts[3];
  EXPECT_EQ(nuqiCountInRange_8u_C1R(src, 100000, {100000, 4}, counts, 5, 5), nuqOk);
  EXPECT_EQ(counts[0], 400000);
  // Rows of 39 pixels in steps of 40 bytes leave out every 40th byte.
  EXPECT_EQ(nuqiCountInRange_8u_C1R(src, 40, {39, 10000}, counts, 0, 255), nuqOk);
  EXPECT_EQ(counts[0], 390000);
  EXPECT_EQ(nuqiCountInRange_8u_C3R(src, 400000, {133333, 1}, counts, bounds, bounds), nuqOk);
  EXPECT_EQ(counts[0], 133333);
  EXPECT_EQ(counts[2], 133333);
}

TEST(CountInRange, ChecksItsArgumentsInOrder) {
  const uint8_t src[12] = {}, lower[3] = {1, 2, 3}, upper[3] = {1, 2, 2};
  const uint8_t* const none = nullptr;
  int32_t counts[3] = {9, 9, 9};
  EXPECT_EQ(nuqiCountInRange_8u_C3R(src, 0, {0, 1}, counts, lower, none), nuqErrNullPointer);
  EXPECT_EQ(nuqiCountInRange_8u_C1R(src, 4, {4, 1}, nullptr, 0, 1), nuqErrNullPointer);
  EXPECT_EQ(nuqiCountInRange_8u_C3R(src, 0, {0, 1}, counts, lower, upper), nuqErrStep);
  EXPECT_EQ(nuqiCountInRange_8u_C3R(src, 1, {0, 1}, counts, lower, upper), nuqErrSize);
  for (int c = 0; c < 3; ++c) {
    // These equal the upper bounds, which is allowed, until one channel at a time is raised by 1.
    uint8_t lowest[3] = {1, 2, 2};
    ++lowest[c];
    EXPECT_EQ(nuqiCountInRange_8u_C3R(src, 1, {1, 1}, counts, lowest, upper), nuqErrRangeOrder);
  }
  EXPECT_EQ(counts[0] & counts[1] & counts[2], 9);
}

}  // namespace
}  // namespace nuqi::test
