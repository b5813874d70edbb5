/*
 * Multiplies images by Bartlett and Hamming windows and compares each pixel with a coefficient
 * computed in double precision. A coefficient rule, separable or radial, combines a
 * one-dimensional window over both axes, and expectWindow runs it against the copying and the
 * in-place form for several sizes and placements. Float results are additionally pinned by a
 * checksum, and further tests cover the rounding mode and the order of argument checks.
 */
#include <nuqi/window.h>

#include <cmath>

#include "core/float_environment.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

constexpr double pi = 3.14159265358979323846;

// Rises linearly from 0 at both ends to 1 in the middle: 0, 0.5, 1, 0.5, 0 for a size of 5. The
// size must be at least 2, or the division is by zero.
double bartlett(int i, int size) {
  return 1 - std::abs(2.0 * i / (size - 1) - 1);
}
// Runs from 0.08 at the ends to 1 in the middle, so unlike bartlett it doesn't blank the edges.
double hamming(int i, int size) {
  return 0.54 - 0.46 * std::cos(2 * pi * i / (size - 1));
}

using Window = double (*)(int, int);

double separable(Window window, int x, int y, NuqSize size) {
  return window(x, size.width) * window(y, size.height);
}

// Depends on the distance from the centre, except in the middle row and the middle column.
double radial(Window window, int x, int y, NuqSize size) {
  // Exists only for odd sizes. The axes divide by size - 1 and the rest by size, so the two rules
  // disagree: at x = 1 of 5, bartlett gives 0.5 in the middle row, whereas the horizontal distance
  // used elsewhere is 1 - 2 / 5 = 0.6.
  if (2 * y == size.height - 1) return window(x, size.width);
  if (2 * x == size.width - 1) return window(y, size.height);
  // The window is symmetric: use the distances in the first quadrant.
  const double across = 1 - 2.0 * std::min(x, size.width - 1 - x) / size.width;
  const double down = 1 - 2.0 * std::min(y, size.height - 1 - y) / size.height;
  // Corners lie farther out than 1. Without the limit, bartlett would turn negative and the cosine
  // would rise again.
  const double distance = std::min(std::hypot(across, down), 1.0);
  // The distance is 0 in the centre, where window() has its peak at half the size, so the cosine
  // is added here and subtracted in hamming(). Any window other than bartlett is treated as
  // hamming.
  return window == bartlett ? 1 - distance : 0.54 + 0.46 * std::cos(pi * distance);
}

template <typename T, typename Call, typename CallInPlace>
void expectWindow(double (*coefficient)(Window, int, int, NuqSize), Window window, Call call,
                  CallInPlace callInPlace) {
  for (NuqSize size :
       {NuqSize{3, 3}, {4, 4}, {8, 6}, {7, 5}, {37, 12}, {70, 9}, {999, 3}, {3, 300}}) {
    for (Placement placement : {Placement::EndsAtGuard, Placement::OddAddress}) {
      const Geometry geometry{size.width, size.height, placement};
      TestImage<T> src(geometry, 1), dst(geometry, 1), expected = dst;
      int32_t bytes = 0;
      // This one query sizes the buffer for all windows and pixel types under test, so none of
      // them may need more.
      EXPECT_EQ(nuqiWinHammingSepGetBufferSize(nuqDataType8u, size, &bytes), nuqOk);
      ExactBuffer buffer(bytes);
      ASSERT_EQ(
          call(src.pixels(), src.step(), dst.pixels(), dst.step(), size, buffer.data()), nuqOk);
      dst.forEach([&](int x, int y, int) {
        const double product = src.at(x, y) * coefficient(window, x, y, size);
        // Integers may be off by the rounding, 0.5, plus a little that grows with the pixel: a
        // value of 65535 is allowed about 0.566.
        const double error = std::is_integral_v<T> ? 0.5 + 1e-6 * src.at(x, y) + 1e-6 : 1e-3;
        EXPECT_NEAR(dst.at(x, y), product, error)
            << x << ", " << y << " of " << size.width << " x " << size.height;
        // Copying the results makes the pixels agree by construction. The comparison below can
        // then fail only through a change outside them.
        expected.set(x, y, 0, dst.at(x, y));
      });
      ASSERT_SAME_IMAGE(dst, expected);
      // The in-place form has to match the copying form exactly, not just within the tolerance.
      TestImage<T> inPlace = src;
      ASSERT_EQ(callInPlace(inPlace.pixels(), inPlace.step(), size, buffer.data()), nuqOk);
      for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) EXPECT_EQ(inPlace.at(x, y), dst.at(x, y));
      }
    }
  }
}

// Pastes the window's name and the type suffix together and covers the copying and the in-place
// function for each of the three pixel types.
#define EXPECT_FORMS(name, rule, window)                                                   \
  expectWindow<uint8_t>(rule, window, nuqiWin##name##_8u_C1R, nuqiWin##name##_8u_C1IR);    \
  expectWindow<uint16_t>(rule, window, nuqiWin##name##_16u_C1R, nuqiWin##name##_16u_C1IR); \
  expectWindow<float>(rule, window, nuqiWin##name##_32f_C1R, nuqiWin##name##_32f_C1IR);

TEST(Window, FallsOffTowardsTheEdges) {
  EXPECT_FORMS(BartlettSep, separable, bartlett);
  EXPECT_FORMS(HammingSep, separable, hamming);
  EXPECT_FORMS(Bartlett, radial, bartlett);
  EXPECT_FORMS(Hamming, radial, hamming);
}

TEST(Window, ResultsOfFloatsAreFixedToTheLastBit) {
  Checksum checksum;
  for (NuqSize size : {NuqSize{37, 12}, {38, 13}, {83, 5}, {40, 6}}) {
    TestImage<float> src({size.width, size.height}, 1), dst = src;
    // The checksum is a fixed number, so the input has to be the same in every run.
    fillReproducibly(src);
    ExactBuffer buffer(512);
    for (auto window : {nuqiWinBartlett_32f_C1R, nuqiWinBartlettSep_32f_C1R, nuqiWinHamming_32f_C1R,
                        nuqiWinHammingSep_32f_C1R}) {
      window(src.pixels(), src.step(), dst.pixels(), dst.step(), size, buffer.data());
      checksum.add(dst);
    }
  }
  EXPECT_EQ(checksum.value(), 1476044482);
}

TEST(Window, IsTheSameInEveryRoundingMode) {
  const NuqSize size = {16, 12};
  // Both copies are taken before either is windowed, so they start out equal.
  TestImage<float> src({size.width, size.height, Placement::Contiguous}, 1),
      nearest = src, up = src;
  ExactBuffer buffer(256);
  nuqiWinHamming_32f_C1IR(nearest.pixels(), nearest.step(), size, buffer.data());
  // The returned state is masked below so that only its rounding bits are passed back. Restoring
  // it matters because the mode belongs to the thread and would reach the comparison and later
  // tests.
  const uint32_t previous = ownSetRoundMode(mxcsr::roundUp);
  nuqiWinHamming_32f_C1IR(up.pixels(), up.step(), size, buffer.data());
  ownSetRoundMode(previous & mxcsr::rounding);
  src.forEach([&](int x, int y, int) { EXPECT_NEAR(up.at(x, y), nearest.at(x, y), 1e-3); });
}

TEST(Window, ChecksItsArgumentsInOrder) {
  uint8_t pixels[16] = {}, buffer[128];
  int32_t size = 7;
  // The first call has a null buffer, a width below 3 and a zero step; the next ones remove one
  // fault at a time. The order is pointer, size, step.
  EXPECT_EQ(nuqiWinBartlett_8u_C1IR(pixels, 0, {2, 3}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiWinBartlett_8u_C1IR(pixels, 0, {2, 3}, buffer), nuqErrSize);
  EXPECT_EQ(nuqiWinBartlett_8u_C1R(pixels, 3, pixels, 0, {3, 3}, buffer), nuqErrStep);
  // The size is checked before the data type. The initial 7 must survive all three failing
  // queries.
  EXPECT_EQ(nuqiWinBartlettGetBufferSize(7, {2, 3}, &size), nuqErrSize);
  EXPECT_EQ(nuqiWinBartlettGetBufferSize(7, {3, 3}, &size), nuqErrDataType);
  EXPECT_EQ(nuqiWinBartlettGetBufferSize(1, {1 << 29, 3}, &size), nuqErrSize);
  EXPECT_EQ(size, 7);
  EXPECT_EQ(nuqiWinHammingGetBufferSize(1, {640, 480}, &size), nuqOk);
  EXPECT_EQ(size, 4544);
}

}  // namespace
}  // namespace nuqi::test
