/*
 * Checks magnitudes, phases and the conversion from polar coordinates against formulas evaluated
 * in double, for one and three channels. One template sweeps image sizes for functions that read
 * complex values, the other for functions that write them. Both compare each result within a
 * tolerance and then copy it into the expected image, so the final comparison can only fail on
 * something other than those results. The remaining tests pin down overflow, underflow, exact bits
 * and the order of argument checks.
 */
#include <nuqi/magnitude.h>

#include <cmath>
#include <limits>

#include "tests/support/checksum.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();

// A complex image is a float image with twice as many channels.
NuqComplex32f* valuesOf(TestImage<float>& image) {
  return reinterpret_cast<NuqComplex32f*>(image.pixels());
}

template <int channels, typename Rule, typename Call>
void expectOfComplex(Rule rule, Call call) {
  for (const Geometry& geometry :
       topDownGeometries(geometries({1, 3, 8, 9, 15, 16, 17, 40, 129}))) {
    TestImage<float> src(geometry, 2 * channels), dst(geometry, channels), expected = dst;
    // The first value is -1 + 0i, which lies on the cut of atan2: its phase must be +pi, not -pi.
    src.set(0, 0, 0, -1);
    src.set(0, 0, 1, 0);
    ASSERT_EQ(call(valuesOf(src), src.step(), dst.pixels(), dst.step(), dst.size()), nuqOk);
    expected.forEach([&](int x, int y, int c) {
      const double value = rule(src.at(x, y, 2 * c), src.at(x, y, 2 * c + 1));
      EXPECT_NEAR(dst.at(x, y, c), value, 3e-7 * std::abs(value)) << geometry;
      expected.set(x, y, c, dst.at(x, y, c));
    });
    ASSERT_SAME_IMAGE(dst, expected) << geometry;
  }
}

TEST(Magnitude, IsTheRootOfTheSumOfSquares) {
  const auto magnitude = [](double re, double im) { return std::hypot(re, im); };
  expectOfComplex<1>(magnitude, nuqiMagnitude_32fc32f_C1R);
  expectOfComplex<3>(magnitude, nuqiMagnitude_32fc32f_C3R);
}

TEST(Magnitude, DoesNotScaleToAvoidOverflow) {
  // 1e20 squared is 1e40, beyond the largest float of about 3.4e38, so infinity is expected
  // although 1e20 itself fits. The 18 values form one block of 16 and a rest of two.
  NuqComplex32f values[18] = {{0, 0}, {1e20f, 0}, {infinity, 1}, {3, -4}, {1e-20f, 0}};
  values[16] = {1e-20f, 0}, values[17] = {0x1p-63f, 0};
  float magnitudes[18];
  EXPECT_EQ(nuqiMagnitude_32fc32f_C1R(values, 1, magnitudes, 1, {18, 1}), nuqOk);
  const float expected[] = {0, infinity, infinity, 5};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(magnitudes[i], expected[i]);
  // The square is subnormal: whole blocks of 16 take its root, and the rest of a row counts it as
  // 0.
  EXPECT_NEAR(magnitudes[4], 1e-20f, 1e-22f);
  EXPECT_EQ(magnitudes[16], 0);
  // 2^-63 squared is 2^-126, the smallest normal float, so here the rest of a row still finds the
  // root.
  EXPECT_EQ(magnitudes[17], 0x1p-63f);
}

TEST(Magnitude, ResultsAreFixedToTheLastBit) {
  TestImage<float> src({61, 5}, 2), dst({61, 5}, 1);
  fillReproducibly(src);
  Checksum checksum;
  for (auto call : {nuqiMagnitude_32fc32f_C1R, nuqiPhase_32fc32f_C1R}) {
    call(valuesOf(src), src.step(), dst.pixels(), dst.step(), dst.size());
    checksum.add(dst);
  }
  EXPECT_EQ(checksum.value(), 3429240729);
}

TEST(Phase, IsTheAngle) {
  const auto phase = [](double re, double im) { return std::atan2(im, re); };
  expectOfComplex<1>(phase, nuqiPhase_32fc32f_C1R);
  expectOfComplex<3>(phase, nuqiPhase_32fc32f_C3R);
}

template <int channels, typename Call>
void expectComplex(Call call) {
  for (const Geometry& geometry : topDownGeometries(geometries({1, 15, 128, 129, 257}))) {
    TestImage<float> magnitude(geometry, channels), phase(geometry, channels);
    TestImage<float> dst(geometry, 2 * channels), expected = dst;
    // Both sources share one step, which works because they have the same geometry.
    ASSERT_EQ(call(magnitude.pixels(), phase.pixels(), phase.step(), dst.size(), valuesOf(dst),
                   dst.step()),
              nuqOk);
    expected.forEach([&](int x, int y, int c) {
      const double angle = phase.at(x, y, c / 2), length = magnitude.at(x, y, c / 2);
      const double value = length * (c % 2 == 0 ? std::cos(angle) : std::sin(angle));
      // The tolerance follows the length, not the value: near a zero of the cosine or sine the
      // value almost vanishes, while the error of the angle still scales with the length.
      EXPECT_NEAR(dst.at(x, y, c), value, 3e-7 * std::abs(length)) << geometry;
      expected.set(x, y, c, dst.at(x, y, c));
    });
    ASSERT_SAME_IMAGE(dst, expected) << geometry;
  }
}

TEST(PolarToCart, ConvertsPolarCoordinates) {
  expectComplex<1>(nuqiPolarToCart_32fc_C1R);
  expectComplex<3>(nuqiPolarToCart_32fc_C3R);
}

TEST(Magnitude, ChecksItsArgumentsInOrder) {
  NuqComplex32f value = {};
  float result = 7;
  // Several arguments are wrong at once, so the status shows which check comes first: pointers,
  // then size, then step.
  EXPECT_EQ(nuqiMagnitude_32fc32f_C1R(nullptr, 0, &result, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiMagnitude_32fc32f_C1R(&value, 0, &result, 4, {0, 1}), nuqErrSize);
  EXPECT_EQ(nuqiMagnitude_32fc32f_C1R(&value, 0, &result, 4, {1, 1}), nuqErrStep);
  EXPECT_EQ(nuqiPolarToCart_32fc_C1R(&result, nullptr, 4, {0, 1}, &value, 8), nuqErrNullPointer);
  EXPECT_EQ(nuqiPolarToCart_32fc_C1R(&result, &result, 4, {1, 1}, &value, 0), nuqErrStep);
  EXPECT_EQ(result, 7);
}

}  // namespace
}  // namespace nuqi::test
