/*
 * Compares the drawn ring and ramp images with values computed in double precision. expectDrawn()
 * draws into images of many geometries and then compares them with an expected copy, for which a
 * callback supplies each value. Rings are checked within a tolerance and for exact symmetry, while
 * ramps must match exactly. Separate tests fix what the general formula cannot show: the order of
 * float sums, the rounding of steps, NaNs and the order of error checks.
 */
#include <nuqi/test_images.h>

#include <cmath>

#include "tests/support/checksum.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

// Draws images in all geometries, and expects value(image, x, y) in all channels that are drawn.
template <typename T, typename Draw, typename Value>
void expectDrawn(int channels, int drawn, const char* name, Draw draw, Value value) {
  for (Geometry geometry : topDownGeometries(geometries({1, 2, 5, 17, 32, 100, 515}))) {
    // Some forms round steps to whole elements.
    if (geometry.placement == Placement::OddAddress && sizeof(T) > 1) geometry.height = 1;
    TestImage<T> image(geometry, channels), expected = image;
    ASSERT_EQ(draw(image), nuqOk);
    // The callback also sees the drawn image, which lets expectRings() derive expected values from
    // it.
    expected.forEach(
        [&](int x, int y, int c) { expected.set(x, y, c, value(image, x, y)); }, drawn);
    ASSERT_SAME_IMAGE(image, expected) << name << ", " << geometry;
  }
}

// The range of the rings: the value for a sine of 0, and the amplitude.
struct Range {
  double middle, amplitude;
};

template <typename T, typename Draw>
void expectRings(int channels, int drawn, const char* name, Range range, Draw draw) {
  expectDrawn<T>(channels, drawn, name, draw, [&](const auto& image, int x, int y) {
    const int width = image.width(), height = image.height();
    // The center lies between pixels if a side is even: for a width of 4, the distances are -1.5,
    // -0.5, 0.5 and 1.5.
    const double dx = x - 0.5 * (width - 1), dy = y - 0.5 * (height - 1);
    const double phase = M_PI * (dx * dx + dy * dy) / (2 * height);
    // The peak of a ring can exceed the type: for 8u, 128 + 128 is 256 and must become 255.
    const double exact =
        std::min<double>(range.middle + range.amplitude * std::sin(phase),
                         std::is_integral_v<T> ? std::numeric_limits<T>::max() : 1);
    // Integers may be off by half a unit from rounding. The other part grows with the phase,
    // because a float phase loses absolute precision as it gets larger.
    const double rounding = std::is_integral_v<T> ? 0.501 : 1e-6;
    EXPECT_NEAR(image.at(x, y), exact, rounding + range.amplitude * phase * 0x1p-21)
        << name << " " << x << ", " << y << " of " << width << " x " << height;
    // All four quadrants and all channels have the same bits.
    return image.at(std::min(x, width - 1 - x), std::min(y, height - 1 - y));
  });
}

#define EXPECT_RINGS(T, type, layout, ...)                                                        \
  expectRings<T>(                                                                                 \
      layout.channels, layout.processed, #type "_" #layout, Range{__VA_ARGS__}, [](auto& image) { \
        return nuqiImageJaehne_##type##_##layout##R(image.pixels(), image.step(), image.size());  \
      });
#define EXPECT_RINGS_IN_ALL_LAYOUTS(T, type, ...) \
  EXPECT_RINGS(T, type, C1, __VA_ARGS__)          \
  EXPECT_RINGS(T, type, C3, __VA_ARGS__)          \
  EXPECT_RINGS(T, type, C4, __VA_ARGS__)          \
  EXPECT_RINGS(T, type, AC4, __VA_ARGS__)

TEST(ImageJaehne, DrawsRingsInAllTypesAndLayouts) {
  EXPECT_RINGS_IN_ALL_LAYOUTS(uint8_t, 8u, 128, 128);
  EXPECT_RINGS_IN_ALL_LAYOUTS(uint16_t, 16u, 32768, 32768);
  EXPECT_RINGS_IN_ALL_LAYOUTS(int16_t, 16s, 0, 16384);
  EXPECT_RINGS_IN_ALL_LAYOUTS(float, 32f, 0.5, 0.5);
}

TEST(ImageJaehne, RoundsToNearestInAnyRoundingMode) {
  uint8_t pixels[4][4];
  const unsigned mode = _mm_getcsr();
  // These two bits select rounding toward zero. The corner is about 253.54, so a conversion that
  // obeyed the mode would give 253 instead of 254. The old mode is restored before the comparison.
  _mm_setcsr(mode | 0x6000);
  EXPECT_EQ(nuqiImageJaehne_8u_C1R(pixels[0], 4, {4, 4}), nuqOk);
  EXPECT_EQ(_mm_getcsr() & 0x6000, 0x6000u);
  _mm_setcsr(mode);
  const uint8_t expected[4][4] = {
      {254, 234, 234, 254}, {234, 153, 153, 234}, {234, 153, 153, 234}, {254, 234, 234, 254}};
  EXPECT_EQ(std::memcmp(pixels, expected, sizeof pixels), 0);
}

// The value of a ramp if all sums are exact.
template <typename T>
T rampValue(double exact, bool halvesToEven) {
  if constexpr (std::is_same_v<T, float>) return static_cast<float>(exact);
  // The two functions differ only for halves: 2.5 becomes 2 with the first and 3 with the second.
  // The latter rounds away from zero.
  const double rounded = halvesToEven ? std::nearbyint(exact) : std::round(exact);
  return static_cast<T>(
      std::clamp<double>(rounded, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

struct Ramp {
  float offset, slope;
};

template <typename T, typename Draw>
void expectRamps(int channels, int drawn, const char* name, Draw draw) {
  // Ramps within the range, across one end and both, outside of it, and constant ones.
  const Ramp ramps[] = {
      {0.5, 0.25},     {-10.5, 2.5}, {300, -0.75}, {-40000, 512},  {70000, -4096.5}, {100000, 1},
      {-100000, -0.5}, {2.5, 0},     {-2.5, 0},    {70000, -0.0f}, {5e9f, 0},        {-5e9f, 0}};
  const FloatScope scope(traps);
  for (const Ramp& ramp : ramps) {
    for (NuqAxis axis : {nuqAxisHorizontal, nuqAxisVertical, nuqAxisBoth}) {
      expectDrawn<T>(
          channels, drawn, name,
          [&](auto& image) {
            return draw(image.pixels(), image.step(), image.size(), ramp.offset, ramp.slope, axis);
          },
          [&](const auto&, int x, int y) {
            // Along both axes the ramp follows the product of the coordinates, so the first row
            // and the first column hold just the offset.
            const int t = axis == nuqAxisHorizontal ? x : axis == nuqAxisVertical ? y : x * y;
            // Only horizontal ramps with a slope round halves to even. With an offset of 0.5, the
            // first pixel is 0 in a horizontal ramp but 1 in a vertical one. A slope of -0.0
            // counts as constant.
            return rampValue<T>(
                ramp.offset + double{ramp.slope} * t, axis == nuqAxisHorizontal && ramp.slope != 0);
          });
    }
  }
}

#define EXPECT_RAMPS(T, type)                                    \
  expectRamps<T>(1, 1, #type "_C1", nuqiImageRamp_##type##_C1R); \
  expectRamps<T>(3, 3, #type "_C3", nuqiImageRamp_##type##_C3R); \
  expectRamps<T>(4, 4, #type "_C4", nuqiImageRamp_##type##_C4R); \
  expectRamps<T>(4, 3, #type "_AC4", nuqiImageRamp_##type##_AC4R);

TEST(ImageRamp, RisesAlongEachAxisInAllTypesAndLayouts) {
  EXPECT_RAMPS(uint8_t, 8u);
  EXPECT_RAMPS(uint16_t, 16u);
  EXPECT_RAMPS(int16_t, 16s);
  EXPECT_RAMPS(float, 32f);
}

// The last bits depend on the summation order, which is the same for all addresses of a row.
TEST(ImageRamp, SumsHorizontalRamps) {
  constexpr int width = 40, blocksEnd = 32;
  float expected[width];
  for (int x = 0; x < width; ++x) {
    // The first four elements are products, and the next twelve add four slopes to the element
    // four places before. Up to index 32, each adds 16 slopes to the one 16 places before, and the
    // rest follow one by one. Each way rounds differently, so the branches must keep this order.
    expected[x] = x < 4            ? static_cast<float>(x) * 0.1f
                  : x < 16         ? expected[x - 4] + 4 * 0.1f
                  : x <= blocksEnd ? expected[x - 16] + 16 * 0.1f
                                   : expected[x - 1] + 0.1f;
  }
  alignas(16) char memory[sizeof expected + 16];
  // The starts are a 16-byte boundary, one element after it, and an address that is not even
  // aligned for a float.
  for (int start : {0, 4, 1}) {
    float* const row = reinterpret_cast<float*>(memory + start);
    ASSERT_EQ(nuqiImageRamp_32f_C1R(row, sizeof memory, {width, 1}, 0, 0.1f, nuqAxisHorizontal), 0);
    EXPECT_EQ(std::memcmp(row, expected, sizeof expected), 0) << start;
  }
}

// After elements that are filled in, the summation order depends on the position in the row.
TEST(ImageRamp, SumsIntegersAfterFilledOnes) {
  Checksum checksum;
  for (int i = 1; i < 400; ++i) {
    uint16_t row[300];
    // The ramp starts below the range and crosses 0 near index 17. For i = 10 it is -8.4 at index
    // 16 and 1.7 at index 17, so the elements before are filled with 0.
    nuqiImageRamp_16u_C1R(row, sizeof row, {300, 1}, -17 * static_cast<float>(i),
                          static_cast<float>(i) + 0.1f, nuqAxisHorizontal);
    for (uint16_t element : row) checksum.add(element);
  }
  EXPECT_EQ(checksum.value(), 3870460142);
}

// Each piece of 1024 bytes starts with an offset of its own.
TEST(ImageRamp, SumsHorizontalRampsBesideAlphaInPieces) {
  std::vector<float> pixels(4 * 512), piece(256);
  ASSERT_EQ(nuqiImageRamp_32f_AC4R(pixels.data(), 8192, {512, 1}, 5, 0.1f, nuqAxisHorizontal), 0);
  // 256 floats make 1024 bytes, so the second piece starts at index 256. Its offset is computed
  // with a single rounding, and the rest must match a separate ramp from there.
  ASSERT_EQ(nuqiImageRamp_32f_C1R(piece.data(), 1024, {256, 1}, std::fma(256.0f, 0.1f, 5.0f), 0.1f,
                                  nuqAxisHorizontal),
            0);
  for (int x = 0; x < 256; ++x) EXPECT_EQ(pixels[4 * (256 + x)], piece[x]) << x;
}

TEST(ImageRamp, RoundsStepsToWholeElements) {
  int16_t pixels[8] = {};
  // The step of 9 bytes counts as 8, so the second row starts at the fifth element. Its exact
  // values are 0, -0.5, -1 and -1.5, whose halves are rounded away from zero.
  EXPECT_EQ(nuqiImageRamp_16s_C1R(pixels, 9, {4, 2}, 0, -0.5f, nuqAxisBoth), nuqOk);
  const int16_t expected[8] = {0, 0, 0, 0, 0, -1, -1, -2};
  EXPECT_EQ(std::memcmp(pixels, expected, sizeof pixels), 0);
}

TEST(ImageRamp, TurnsNansIntoZeros) {
  // The initial values are not 0, so the test notices if nothing is written.
  int16_t pixels[2] = {1, 2};
  EXPECT_EQ(nuqiImageRamp_16s_C1R(pixels, 4, {2, 1}, std::nanf(""), 1, nuqAxisBoth), nuqOk);
  EXPECT_EQ(pixels[0], 0);
  EXPECT_EQ(pixels[1], 0);
}

TEST(TestImages, RejectInvalidArgumentsAndKeepTheImage) {
  uint16_t pixels[4] = {1, 2, 3, 4}, before[4] = {1, 2, 3, 4};
  const struct {
    uint16_t* dst;
    int32_t step;
    NuqSize size;
    NuqStatus status;
  } cases[] = {{nullptr, 0, {0, 0}, nuqErrNullPointer},
               {pixels, 0, {0, 0}, nuqErrStep},
               {pixels, -8, {1, 1}, nuqErrStep},
               {pixels, 8, {0, 1}, nuqErrSize},
               {pixels, 8, {1, -1}, nuqErrSize}};
  for (const auto& [dst, step, size, status] : cases) {
    EXPECT_EQ(nuqiImageJaehne_16u_C1R(dst, step, size), status);
    EXPECT_EQ(nuqiImageJaehne_16u_AC4R(dst, step, size), status);
    EXPECT_EQ(nuqiImageRamp_16u_C1R(dst, step, size, 0, 1, 0), status);
    EXPECT_EQ(nuqiImageRamp_16u_AC4R(dst, step, size, 0, 1, 0), status);
  }
  // Diagonal axes draw nothing, but are no error.
  EXPECT_EQ(nuqiImageRamp_16u_C1R(pixels, 8, {4, 1}, 0, 1, nuqAxisMainDiagonal), nuqOk);
  EXPECT_EQ(nuqiImageRamp_16u_C1R(pixels, 8, {4, 1}, 0, 1, -1), nuqOk);
  EXPECT_EQ(std::memcmp(pixels, before, sizeof pixels), 0);
}

}  // namespace
}  // namespace nuqi::test
