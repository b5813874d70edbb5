/*
 * Tests products of packed spectra, their conversion to whole spectra and back, and their
 * magnitudes and phases. Everything but the rounding, exception and argument tests rests on one
 * model of the layout, valueOf, which maps a frequency to the floats that store it. The expected
 * results are then computed from those floats, exactly for products and conversions and within a
 * tolerance for magnitudes and phases. The sizes are shared as well, and mix odd and even widths
 * and heights because the layout depends on both.
 */
#include <nuqi/packed_spectrum.h>

#include <cfenv>
#include <cmath>
#include <complex>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

using Complex = std::complex<double>;

// Where the packed image holds the value of a frequency: the positions of its real and its
// imaginary part. Real values have no second position. Half of the frequencies are conjugates of
// others.
struct Value {
  // A negative imaginaryX marks a real value; readers must test it before using the second
  // position.
  int x, y, imaginaryX = -1, imaginaryY = -1;
  // The stored imaginary part belongs to the mirrored frequency, so its sign has to be flipped.
  bool isConjugate = false;
};

// Requires 0 <= u < width and 0 <= v < height. In an 8 x 6 image, u = 1 is in columns 1 and 2 of
// its own row, while u = 0 and u = 4 share their rows between real and imaginary parts, in columns
// 0 and 7.
Value valueOf(int u, int v, int width, int height) {
  const bool isColumn = u == 0 || 2 * u == width;
  if (isColumn) {
    const int column = u == 0 ? 0 : width - 1;
    if (v == 0) return {column, 0};
    if (2 * v == height) return {column, height - 1};
    // Rows v and height - v are conjugates and share one pair of floats. With a height of 6, v = 5
    // gives pair 1, stored in rows 1 and 2 and marked as a conjugate.
    const int pair = std::min(v, height - v);
    return {column, 2 * pair - 1, column, 2 * pair, v != pair};
  }
  if (2 * u < width) return {2 * u - 1, v, 2 * u, v};
  // The mirrored u lies strictly between 0 and width / 2, so the recursion ends after one step and
  // always finds an imaginary part. The modulo keeps v = 0 in row 0 instead of row height. For 8 x
  // 6, (6, 2) becomes (2, 4), found in columns 3 and 4 of row 4.
  Value other = valueOf(width - u, (height - v) % height, width, height);
  other.isConjugate = true;
  return other;
}

template <typename At>
Complex at(const Value& value, At pixel) {
  // Real values get an imaginary part of +0, so the phase of a negative one is +pi.
  const double imaginary = value.imaginaryX < 0 ? 0 : pixel(value.imaginaryX, value.imaginaryY);
  return {pixel(value.x, value.y), value.isConjugate ? -imaginary : imaginary};
}

const NuqSize sizes[] = {
    {1, 1}, {2, 2}, {1, 5}, {6, 1}, {3, 4}, {4, 3}, {5, 5}, {8, 6}, {19, 4}, {22, 3}};

// In the AC4 variants processed is 3 of 4 channels, and the products of the fourth are not
// checked.
template <int channels, int processed, typename Call, typename CallInPlace>
void expectProducts(bool isConjugate, Call call, CallInPlace callInPlace) {
  for (const NuqSize& size : sizes) {
    for (Placement placement : {Placement::EndsAtGuard, Placement::OddAddress}) {
      const Geometry geometry{size.width, size.height, placement};
      TestImage<float> a(geometry, channels), b(geometry, channels), dst(geometry, channels);
      ASSERT_EQ(
          call(a.pixels(), a.step(), b.pixels(), b.step(), dst.pixels(), dst.step(), size), nuqOk);
      for (int v = 0; v < size.height; ++v) {
        for (int u = 0; u < size.width; ++u) {
          for (int c = 0; c < processed; ++c) {
            const Value value = valueOf(u, v, size.width, size.height);
            // A conjugate has no floats of its own; the frequency it mirrors covers them, so each
            // stored float is still checked.
            if (value.isConjugate) continue;
            const bool isReal = value.imaginaryX < 0;
            const auto re = [&](const auto& image) { return image.at(value.x, value.y, c); };
            const auto im = [&](const auto& image) {
              return isReal ? 0 : image.at(value.imaginaryX, value.imaginaryY, c);
            };
            const float other = isConjugate ? -im(b) : im(b);
            // Exact equality depends on the order of rounding: the product of the imaginary parts
            // is rounded first, then the fused operation rounds once. Swapping the two products
            // could change the last bit.
            EXPECT_EQ(re(dst), std::fma(re(a), re(b), -(im(a) * other)));
            EXPECT_EQ(im(dst), isReal ? 0 : std::fma(re(a), other, im(a) * re(b)));
          }
        }
      }
      // In place, with either source as the destination, the results have the same bits, and
      // nothing else is written.
      for (bool isFirst : {true, false}) {
        // Working on a copy leaves a and b intact for the other pass. The expected pixels come
        // from dst, which was checked above.
        TestImage<float> image = isFirst ? a : b, expected = image;
        expected.forEach(
            [&](int x, int y, int c) { expected.set(x, y, c, dst.at(x, y, c)); }, processed);
        // The in-place functions overwrite their second source, so the first can only be the
        // destination through the call with three images.
        if (isFirst) {
          call(image.pixels(), image.step(), b.pixels(), b.step(), image.pixels(), image.step(),
               size);
        } else {
          callInPlace(a.pixels(), a.step(), image.pixels(), image.step(), size);
        }
        EXPECT_SAME_IMAGE(image, expected) << size.width << " x " << size.height;
      }
    }
  }
}

TEST(MulPack, MultipliesSpectra) {
  expectProducts<1, 1>(false, nuqiMulPack_32f_C1R, nuqiMulPack_32f_C1IR);
  expectProducts<3, 3>(false, nuqiMulPack_32f_C3R, nuqiMulPack_32f_C3IR);
  expectProducts<4, 4>(false, nuqiMulPack_32f_C4R, nuqiMulPack_32f_C4IR);
  expectProducts<4, 3>(false, nuqiMulPack_32f_AC4R, nuqiMulPack_32f_AC4IR);
  expectProducts<1, 1>(true, nuqiMulPackConj_32f_C1R, nuqiMulPackConj_32f_C1IR);
  expectProducts<3, 3>(true, nuqiMulPackConj_32f_C3R, nuqiMulPackConj_32f_C3IR);
  expectProducts<4, 4>(true, nuqiMulPackConj_32f_C4R, nuqiMulPackConj_32f_C4IR);
  expectProducts<4, 3>(true, nuqiMulPackConj_32f_AC4R, nuqiMulPackConj_32f_AC4IR);
}

// In every rounding mode, and at any position in a row.
TEST(MulPack, EqualPairsHaveEqualProducts) {
  constexpr int pairs = 11;
  std::vector<float> a(2 * pairs + 1), b = a, dst = a;
  // In this single row, index 0 is a real value and each pair starts at an odd index, so every
  // pair of a is (0.3, 0.1). The odd width of 23 leaves no real value at the end.
  for (int i = 0; i < 2 * pairs + 1; ++i) a[i] = i % 2 == 0 ? 0.1f : 0.3f, b[i] = 0.7f;
  for (int mode : {FE_TONEAREST, FE_UPWARD, FE_DOWNWARD, FE_TOWARDZERO}) {
    for (auto multiply : {nuqiMulPack_32f_C1R, nuqiMulPackConj_32f_C1R}) {
      // The mode is set back right after the call, so that only the multiplication runs with it.
      std::fesetround(mode);
      multiply(a.data(), 4, b.data(), 4, dst.data(), 4, {2 * pairs + 1, 1});
      std::fesetround(FE_TONEAREST);
      // Starts at 3 because dst[1] and dst[2] are the first pair and have no pair before them.
      for (int i = 3; i < 2 * pairs + 1; ++i) EXPECT_EQ(dst[i], dst[i - 2]) << i << ", " << mode;
    }
  }
}

// With three channels, registers hold a surplus fourth float, which must not be multiplied by that
// of another channel.
TEST(MulPack, RaisesNoFloatingPointExceptions) {
  // The large values are in channel 0 of a and channel 2 of b, both in the last pixel. Multiplied
  // channel by channel they only meet zeros, but with each other they would give 1e60 and overflow
  // a float.
  const float a[9] = {0, 0, 0, 0, 0, 0, 1e30f, 0, 0}, b[9] = {0, 0, 0, 0, 0, 0, 0, 0, 1e30f};
  float dst[9];
  const FloatScope scope(traps);
  EXPECT_EQ(nuqiMulPack_32f_C3R(a, 36, b, 36, dst, 36, {3, 1}), nuqOk);
  EXPECT_EQ(nuqiMulPackConj_32f_C3R(a, 36, b, 36, dst, 36, {3, 1}), nuqOk);
}

TEST(PackedSpectrum, ConvertsToTheWholeSpectrumAndBack) {
  for (const NuqSize& size : sizes) {
    TestImage<float> packed({size.width, size.height, Placement::EndsAtGuard}, 1), back = packed;
    // A negative zero equals 0 but has its sign bit set; a plain copy keeps the sign, while adding
    // 0 would lose it.
    packed.set(0, 0, 0, -0.0f);
    TestImage<float> whole({size.width, size.height, Placement::EndsAtGuard}, 2), expected = whole;
    auto* const values = reinterpret_cast<NuqComplex32f*>(whole.pixels());
    EXPECT_EQ(nuqiPackToCplxExtend_32f32fc_C1R(
                  packed.pixels(), size, packed.step(), values, whole.step()),
              nuqOk);
    expected.forEach([&](int u, int v, int part) {
      const Value value = valueOf(u, v, size.width, size.height);
      const float imaginary =
          value.imaginaryX < 0 ? 0 : packed.at(value.imaginaryX, value.imaginaryY);
      // Part 0 is the real part, part 1 the imaginary one. In a 3 x 4 image, (2, 1) mirrors (1,
      // 3), so it takes columns 1 and 2 of row 3 and negates the latter.
      expected.set(u, v, part,
                   part == 0                                    ? packed.at(value.x, value.y)
                   : value.isConjugate && value.imaginaryX >= 0 ? -imaginary
                                                                : imaginary);
    });
    EXPECT_SAME_IMAGE(whole, expected) << size.width << " x " << size.height;
    EXPECT_EQ(
        nuqiCplxExtendToPack_32fc32f_C1R(values, whole.step(), size, back.pixels(), back.step()),
        nuqOk);
    EXPECT_SAME_IMAGE(back, packed) << size.width << " x " << size.height;
  }
}

// The destination has one float for each frequency, conjugates included, so it is indexed by u and
// v while the source is read through valueOf. As function is a plain pointer, only lambdas without
// captures can be passed.
template <int channels, typename Call>
void expectOfEachValue(double (*function)(Complex), Call call) {
  for (const NuqSize& size : sizes) {
    TestImage<float> packed({size.width, size.height, Placement::EndsAtGuard}, channels),
        dst = packed;
    int32_t bytes = 0;
    // The size queried for magnitudes must also be enough for the phase functions, which get the
    // same buffer.
    EXPECT_EQ(nuqiMagnitudePackGetBufferSize_32f(channels, size, &bytes), nuqOk);
    ExactBuffer buffer(bytes);
    EXPECT_EQ(
        call(packed.pixels(), packed.step(), dst.pixels(), dst.step(), size, buffer.data()), nuqOk);
    dst.forEach([&](int u, int v, int c) {
      const double expected =
          function(at(valueOf(u, v, size.width, size.height),
                      [&](int x, int y) { return double{packed.at(x, y, c)}; }));
      // The tolerance is relative, so an expected 0, such as the phase of a positive real value,
      // must be met exactly.
      EXPECT_NEAR(dst.at(u, v, c), expected, 1e-6 * std::abs(expected));
    });
  }
}

TEST(PackedSpectrum, ComputesMagnitudesAndPhases) {
  const auto magnitude = [](Complex value) { return std::abs(value); };
  const auto phase = [](Complex value) { return std::arg(value); };
  expectOfEachValue<1>(magnitude, nuqiMagnitudePack_32f_C1R);
  expectOfEachValue<3>(magnitude, nuqiMagnitudePack_32f_C3R);
  expectOfEachValue<1>(phase, nuqiPhasePack_32f_C1R);
  expectOfEachValue<3>(phase, nuqiPhasePack_32f_C3R);
}

TEST(PackedSpectrum, ChecksItsArgumentsInOrder) {
  float image[4] = {};
  NuqComplex32f whole[4] = {};
  uint8_t buffer[128];
  int32_t size = 7;
  // Products check the step before the size, whereas the conversion to the whole spectrum and the
  // phases report the size first.
  EXPECT_EQ(nuqiMulPack_32f_C1IR(nullptr, 0, image, 4, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiMulPack_32f_C1IR(image, 0, image, 4, {0, 1}), nuqErrStep);
  EXPECT_EQ(nuqiMulPack_32f_C1IR(image, 4, image, 4, {0, 1}), nuqErrSize);
  EXPECT_EQ(nuqiPackToCplxExtend_32f32fc_C1R(image, {0, 1}, 0, whole, 8), nuqErrSize);
  EXPECT_EQ(nuqiCplxExtendToPack_32fc32f_C1R(whole, 0, {1, 1}, image, 4), nuqErrStep);
  EXPECT_EQ(nuqiPhasePack_32f_C1R(image, 0, image, 4, {0, 1}, buffer), nuqErrSize);
  EXPECT_EQ(nuqiPhasePack_32f_C1R(image, 0, image, 4, {1, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiPhasePackGetBufferSize_32f(2, {0, 1}, &size), nuqErrSize);
  EXPECT_EQ(nuqiPhasePackGetBufferSize_32f(2, {1, 1}, &size), nuqErrChannelCount);
  // A row of 3 * 2^28 floats takes 3 * 2^30 bytes, more than an int32_t can hold.
  EXPECT_EQ(nuqiPhasePackGetBufferSize_32f(3, {1 << 28, 1}, &size), nuqErrSize);
  // Failed queries leave the output as it was.
  EXPECT_EQ(size, 7);
  // A height of 0 is accepted here, unlike the width of 0 above.
  EXPECT_EQ(nuqiPhasePackGetBufferSize_32f(1, {10, 0}, &size), nuqOk);
  EXPECT_EQ(size, 144);
}

}  // namespace
}  // namespace nuqi::test
