/*
 * Checks image moments up to the third order, and the spatial, central, normalised and Hu values
 * derived from them. A State is sized and initialised first, then filled by one of the moment
 * functions, and only then queried; a later fill replaces its results and its number of channels.
 * momentOf sums the definition directly and supplies the tolerance for comparing it with the
 * library.
 */
#include <nuqi/moments.h>

#include <cmath>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// A state in a buffer of exactly the reported size.
class State {
 public:
  // The buffer is already allocated here, because its initialiser asks for the size before this
  // body runs.
  State() { EXPECT_EQ(nuqiMomentInit_64f(data(), nuqHintNone), nuqOk); }
  void* data() { return buffer_.data(); }

  double spatial(int p, int q, int channel = 0, NuqPoint offset = {0, 0}) {
    // Starting from NAN makes comparisons fail if the call leaves the value unwritten.
    double value = NAN;
    EXPECT_EQ(nuqiGetSpatialMoment_64f(data(), p, q, channel, offset, &value), nuqOk);
    return value;
  }
  double central(int p, int q, int channel = 0) {
    double value = NAN;
    EXPECT_EQ(nuqiGetCentralMoment_64f(data(), p, q, channel, &value), nuqOk);
    return value;
  }

 private:
  // This is static because it runs while buffer_ is being initialised.
  static int size() {
    int size = 0;
    EXPECT_EQ(nuqiMomentGetStateSize_64f(nuqHintNone, &size), nuqOk);
    return size;
  }
  ExactBuffer buffer_{size()};
};

// The sum of (x - x0)^p * (y - y0)^q * I(x, y), and the rounding error to be expected.
template <typename T>
double momentOf(const TestImage<T>& image, int channel, int p, int q, double x0, double y0,
                double* error) {
  double sum = 0, size = 0;
  image.forEach(
      [&](int x, int y, int) {
        // std::pow(0, 0) is 1, so pixels at x0 or y0 count fully when the exponent is zero.
        const double term = std::pow(x - x0, p) * std::pow(y - y0, q) * image.at(x, y, channel);
        // The tolerance follows the absolute terms, since these may cancel: 1e6 and -1e6 sum to 0,
        // but still allow an error of 2e-7.
        sum += term, size += std::abs(term);
      },
      1);
  *error = size * 1e-13;
  return sum;
}

template <typename T, typename Call>
void expectMoments(int channels, int processed, Call call) {
  auto geometries = geometriesFor(channels, processed, topDownGeometries());
  geometries.push_back({29, 300, Placement::EndsAtGuard});  // more rows than are summed at a time
  for (const Geometry& geometry : geometries) {
    TestImage<T> image(geometry, channels);
    State state;
    ASSERT_EQ(call(image.pixels(), image.step(), image.size(), state.data()), nuqOk);
    for (int c = 0; c < processed; ++c) {
      for (int p = 0; p < 4; ++p) {
        for (int q = 0; p + q < 4; ++q) {
          double error;
          double expected = momentOf(image, c, p, q, 0, 0, &error);
          ASSERT_NEAR(state.spatial(p, q, c), expected, error)
              << geometry << ", order " << p << ", " << q << " of channel " << c;
          // The offset is added to the coordinates, so {1000, -70} equals an origin at (-1000,
          // 70).
          expected = momentOf(image, c, p, q, -1000, 70, &error);
          ASSERT_NEAR(state.spatial(p, q, c, {1000, -70}), expected, error);
        }
      }
    }
    double value;
    // The index just behind the processed channels is refused; for AC4 this is the fourth channel,
    // although the image has it.
    ASSERT_EQ(
        nuqiGetSpatialMoment_64f(state.data(), 0, 0, processed, {0, 0}, &value), nuqErrChannel);
  }
}

TEST(Moments, AreSumsOfPowersTimesPixels) {
  expectMoments<uint8_t>(1, 1, nuqiMoments64f_8u_C1R);
  expectMoments<uint8_t>(3, 3, nuqiMoments64f_8u_C3R);
  expectMoments<uint8_t>(4, 3, nuqiMoments64f_8u_AC4R);
  expectMoments<uint16_t>(1, 1, nuqiMoments64f_16u_C1R);
  expectMoments<uint16_t>(3, 3, nuqiMoments64f_16u_C3R);
  expectMoments<uint16_t>(4, 3, nuqiMoments64f_16u_AC4R);
  expectMoments<float>(1, 1, nuqiMoments64f_32f_C1R);
  expectMoments<float>(3, 3, nuqiMoments64f_32f_C3R);
  expectMoments<float>(4, 3, nuqiMoments64f_32f_AC4R);
}

TEST(Moments, OfWideImagesAreExact) {
  const int width = 20000;
  const std::vector<uint16_t> pixels(width, 65535);
  State state;
  ASSERT_EQ(nuqiMoments64f_16u_C1R(pixels.data(), 2 * width, {width, 1}, state.data()), nuqOk);
  const double n = width - 1;
  EXPECT_EQ(state.spatial(0, 0), 65535.0 * width);
  // The sum of x from 0 to n is n * (n + 1) / 2, here 199990000. Times 65535 this is about 1.3e13,
  // which a double holds exactly. The sum of cubes is the square of that sum and exceeds 53 bits,
  // so it is compared as a ratio.
  EXPECT_EQ(state.spatial(1, 0), 65535 * (n * (n + 1) / 2));
  EXPECT_NEAR(state.spatial(3, 0) / (65535 * std::pow(n * (n + 1) / 2, 2)), 1, 1e-15);

  const std::vector<uint8_t> bytes(3 * width, 255);
  ASSERT_EQ(nuqiMoments64f_8u_C3R(bytes.data(), 3 * width, {width, 1}, state.data()), nuqOk);
  for (int c = 0; c < 3; ++c) {
    EXPECT_EQ(state.spatial(0, 0, c), 255.0 * width);
    EXPECT_EQ(state.spatial(1, 0, c), 255 * (n * (n + 1) / 2));
    EXPECT_NEAR(state.spatial(3, 0, c) / (255 * std::pow(n * (n + 1) / 2, 2)), 1, 1e-15);
  }
}

// Moments of large images aren't exact, so the summation order shows.
TEST(Moments, OfLargeImagesAreAddedInAFixedOrder) {
  TestImage<uint16_t> image({500, 400}, 1);
  // The expected checksum is a constant, so the pixels have to be the same in every run.
  fillReproducibly(image);
  State state;
  ASSERT_EQ(
      nuqiMoments64f_16u_C1R(image.pixels(), image.step(), image.size(), state.data()), nuqOk);
  Checksum checksum;
  for (int p = 0; p < 4; ++p) {
    for (int q = 0; p + q < 4; ++q) checksum.add(state.spatial(p, q));
  }
  EXPECT_EQ(checksum.value(), 3481906376);
}

TEST(Moments, CentralMomentsAreRelativeToTheCentroid) {
  TestImage<uint8_t> image({40, 30, Placement::Contiguous}, 1);
  State state;
  ASSERT_EQ(nuqiMoments64f_8u_C1R(image.pixels(), image.step(), image.size(), state.data()), nuqOk);
  const double mass = state.spatial(0, 0);
  const double x0 = state.spatial(1, 0) / mass, y0 = state.spatial(0, 1) / mass;
  for (int p = 0; p < 4; ++p) {
    for (int q = 0; p + q < 4; ++q) {
      double error;
      const double expected = momentOf(image, 0, p, q, x0, y0, &error);
      const double moment = state.central(p, q);
      // Around the centroid the first order is zero by definition. The state holds no pixels, so
      // central moments have to come from its sums, where large terms cancel; hence the wider
      // tolerance.
      ASSERT_NEAR(moment, p + q == 1 ? 0 : expected, 100 * error) << p << ", " << q;
      double value;
      ASSERT_EQ(nuqiGetNormalizedCentralMoment_64f(state.data(), p, q, 0, &value), nuqOk);
      // The exponent is 2 for the second order and 2.5 for the third, so the division must not be
      // one of integers.
      const double divisor = std::pow(mass, (p + q) / 2.0 + 1);
      ASSERT_NEAR(value, moment / divisor, std::abs(value) * 1e-14);
      ASSERT_EQ(nuqiGetNormalizedSpatialMoment_64f(state.data(), p, q, 0, {3, 4}, &value), nuqOk);
      ASSERT_NEAR(value, state.spatial(p, q, 0, {3, 4}) / divisor, std::abs(value) * 1e-14);
    }
  }
  EXPECT_EQ(state.central(1, 0), 0);
  EXPECT_EQ(state.central(0, 1), 0);
}

// Rotating an image by 90 degrees and moving it doesn't change them. Mirroring it changes the sign
// of the last one.
TEST(Moments, HuMomentsAreInvariant) {
  const float pixels[3][4] = {{1, 5, 2, 0}, {0, 7, 1, 3}, {4, 0, 0, 9}};
  float rotated[6][5] = {}, mirrored[3][4];
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 4; ++x) {
      // The 9 at x = 3, y = 2 moves to row 4, column 2. The spare rows and columns of the larger
      // array shift the image as well.
      rotated[x + 1][4 - y] = pixels[y][x];
      mirrored[y][3 - x] = pixels[y][x];
    }
  }
  State state;
  NuqHuMoments original, other;
  ASSERT_EQ(nuqiMoments64f_32f_C1R(pixels[0], 16, {4, 3}, state.data()), nuqOk);
  ASSERT_EQ(nuqiGetHuMoments_64f(state.data(), 0, original), nuqOk);
  // The first four follow their definition, by the image's normalised central moments.
  const auto eta = [&](int p, int q) {
    double value;
    EXPECT_EQ(nuqiGetNormalizedCentralMoment_64f(state.data(), p, q, 0, &value), nuqOk);
    return value;
  };
  // These values have to be taken before the state is filled again below, since eta reads whatever
  // it holds at the time.
  const double expected[] = {
      eta(2, 0) + eta(0, 2), std::pow(eta(2, 0) - eta(0, 2), 2) + 4 * std::pow(eta(1, 1), 2),
      std::pow(eta(3, 0) - 3 * eta(1, 2), 2) + std::pow(3 * eta(2, 1) - eta(0, 3), 2),
      std::pow(eta(3, 0) + eta(1, 2), 2) + std::pow(eta(2, 1) + eta(0, 3), 2)};
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(original[i] / expected[i], 1, 1e-12) << i;

  ASSERT_EQ(nuqiMoments64f_32f_C1R(rotated[0], 20, {5, 6}, state.data()), nuqOk);
  ASSERT_EQ(nuqiGetHuMoments_64f(state.data(), 0, other), nuqOk);
  for (int i = 0; i < 7; ++i) EXPECT_NEAR(other[i] / original[i], 1, 1e-9) << i;
  ASSERT_EQ(nuqiMoments64f_32f_C1R(mirrored[0], 16, {4, 3}, state.data()), nuqOk);
  ASSERT_EQ(nuqiGetHuMoments_64f(state.data(), 0, other), nuqOk);
  for (int i = 0; i < 7; ++i) EXPECT_NEAR(other[i] / original[i], i == 6 ? -1 : 1, 1e-9) << i;
}

TEST(Moments, ChecksItsArgumentsInOrder) {
  const uint8_t pixels[12] = {};
  State state;
  double value = 77;
  // An initialised state without any moments has no channel, not even channel 0.
  EXPECT_EQ(nuqiGetSpatialMoment_64f(state.data(), 0, 0, 0, {0, 0}, &value), nuqErrChannel);
  EXPECT_EQ(nuqiMoments64f_8u_C1R(nullptr, 0, {0, 0}, state.data()), nuqErrNullPointer);
  EXPECT_EQ(nuqiMoments64f_8u_C1R(pixels, 0, {0, 0}, state.data()), nuqErrStep);
  EXPECT_EQ(nuqiMoments64f_8u_C1R(pixels, 1, {2, 0}, state.data()), nuqErrSize);
  EXPECT_EQ(nuqiMoments64f_8u_C3R(pixels, 5, {2, 2}, state.data()), nuqErrStepTooSmall);
  // A row of 2^28 pixels of 16 bytes is 2^32 bytes long, which would wrap to 0 in 32 bits and seem
  // to fit the step.
  EXPECT_EQ(nuqiMoments64f_32f_AC4R(
                reinterpret_cast<const float*>(pixels), 16, {1 << 28, 1}, state.data()),
            nuqErrStepTooSmall);
  ASSERT_EQ(nuqiMoments64f_8u_C3R(pixels, 6, {2, 2}, state.data()), nuqOk);
  // The state now has one channel instead of three, and as all pixels are zero, its mass is zero
  // too.
  ASSERT_EQ(nuqiMoments64f_8u_C1R(pixels, 6, {2, 2}, state.data()), nuqOk);

  void* const data = state.data();
  // INT32_MAX + 1 would overflow if the orders were simply added, and 4 - 1 = 3 looks valid though
  // one order is negative. Channel 9 doesn't exist either, so the orders are evidently checked
  // first.
  for (auto [p, q] : {std::pair(2, 2), {-1, 0}, {0, -1}, {INT32_MAX, 1}, {4, -1}}) {
    EXPECT_EQ(nuqiGetSpatialMoment_64f(data, p, q, 9, {0, 0}, &value), nuqErrSize);
    EXPECT_EQ(nuqiGetNormalizedCentralMoment_64f(data, p, q, 9, &value), nuqErrSize);
  }
  EXPECT_EQ(nuqiGetCentralMoment_64f(data, 1, 1, 1, &value), nuqErrChannel);
  EXPECT_EQ(nuqiGetCentralMoment_64f(data, 0, 0, -1, &value), nuqErrChannel);
  EXPECT_EQ(nuqiGetCentralMoment_64f(data, 0, 0, 0, &value), nuqErrMomentZero);
  EXPECT_EQ(nuqiGetNormalizedSpatialMoment_64f(data, 0, 0, 0, {1, 1}, &value), nuqErrMomentZero);
  EXPECT_EQ(nuqiGetHuMoments_64f(data, 0, &value), nuqErrMomentZero);
  EXPECT_EQ(value, 77);
  // Spatial moments need no division by the mass and can still be read.
  EXPECT_EQ(state.spatial(3, 0), 0);

  // Once the state's first four bytes are cleared it is no longer recognised, which is reported
  // ahead of the bad step, size, order and channel.
  std::memset(data, 0, 4);
  EXPECT_EQ(nuqiMoments64f_8u_C1R(pixels, 0, {0, 0}, data), nuqErrSpecMismatch);
  EXPECT_EQ(nuqiGetSpatialMoment_64f(data, 9, 9, 9, {0, 0}, &value), nuqErrSpecMismatch);
}

}  // namespace
}  // namespace nuqi::test
