/*
 * Tests the Wiener filters, which pull each pixel towards the mean under a mask, the more so the
 * less the local variance exceeds the noise. Random images go through run(), which obtains a work
 * buffer, moves the source pointer to suit the anchor and calls the filter. Results are compared
 * either with computeExpected(), which repeats the float arithmetic in a fixed order, or with
 * expectExact(), which works in double precision within a tolerance. Noise levels are both input
 * and output: a level near 0 is replaced by an estimate, so some tests read the array back after
 * the call. The last tests cover buffer sizes and the order in which invalid arguments are
 * reported.
 */
#include <nuqi/wiener.h>

#include <cfenv>
#include <cmath>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// One signature serves all pixel types, so the helpers can take any variant of the filter. The
// float pointer isn't const because the filter writes estimated noise levels back through it.
template <typename T>
using Filter = NuqStatus (*)(const T*, int, T*, int, NuqSize, NuqSize, NuqPoint, float*, void*);

// Pixels have the given number of channels in memory, but only the first processed ones are
// filtered. The AC4R variants have 4 and 3.
struct Case {
  int channels, processed;
  NuqSize mask;
  NuqPoint anchor;
};

// ---- The rule in scalar code -------------------------------------------------------------------

// The sums of a row's elements and of their squares. Sums of bytes are exact. With floats, the
// order of operations is fixed: in the first row, the first four sums are computed in full, and all
// others update that of the previous pixel. A level is subtracted from all elements.
template <typename T>
struct Sums {
  using Sum = std::conditional_t<sizeof(T) == 1, int64_t, float>;

  const TestImage<T>& src;
  const Case& which;
  float level;
  int width;
  // Both vectors hold one sum per element of a row, and carry over from one row to the next.
  std::vector<Sum> values, squares;

  // The index i counts elements, not pixels: with 3 channels, i = 7 is channel 1 of pixel 2. Power
  // 0 gives the value and any other power its square, both after the level is subtracted.
  Sum at(int power, int y, int i) const {
    const Sum value = src.at(i / which.channels, y, i % which.channels) - static_cast<Sum>(level);
    return power == 0 ? value : value * value;
  }

  // Fills the sums for the mask rows 0 to height - 1. It has to run before advance(), which only
  // updates existing sums.
  void start(int power, std::vector<Sum>& sums) {
    const int step = which.channels;
    sums.assign(width * step, 0);
    for (int i = 0; i < width * step; ++i) {
      for (int y = 0; y < which.mask.height; ++y) {
        // From the fifth element on, this collects only the differences between the column that
        // enters the mask and the one that leaves it. The limit counts elements: with 3 channels,
        // element 3, the first of pixel 1, is still summed in full. As there are at most 4
        // channels, i - step can't be negative.
        if (i >= 4) {
          sums[i] += at(power, y, i + (which.mask.width - 1) * step) - at(power, y, i - step);
          continue;
        }
        for (int x = 0; x < which.mask.width; ++x) sums[i] += at(power, y, i + x * step);
      }
      // The differences of all rows are added up first and the previous pixel's sum comes last.
      // Adding them to that sum one by one could round differently.
      if (i >= 4) sums[i] = sums[i - step] + sums[i];
    }
  }

  // Moves the sums down by one row. Here y is the row that leaves the mask, and y + mask.height
  // the one that enters. Rows must be passed in order, without gaps, since each call builds on the
  // result of the previous one.
  void advance(int power, int y, std::vector<Sum>& sums) {
    const int step = which.channels, mask = which.mask.width;
    const auto change = [&](int i) {
      return at(power, y + which.mask.height, i) - at(power, y, i);
    };
    std::vector<Sum> changes(step);
    for (int i = 0; i < width * step; ++i) {
      // With one channel and a mask 3 or 5 wide, the changes of all columns are added afresh for
      // each pixel, so no rounding error travels along the row. The parentheses belong to the
      // rule: float addition isn't associative, and another grouping can alter the last bits.
      if (step == 1 && mask == 3) {
        sums[i] = (change(i) + change(i + 1)) + (change(i + 2) + sums[i]);
      } else if (step == 1 && mask == 5) {
        sums[i] = (change(i + 4) + sums[i]) +
                  ((change(i) + change(i + 1)) + (change(i + 2) + change(i + 3)));
      } else {
        // Otherwise each channel keeps a running sum of the changes under the mask. The first
        // pixel adds up all columns. Later ones add the entering column before they subtract the
        // leaving one.
        Sum& sum = changes[i % step];
        if (i < step) {
          for (int x = 0; x < mask; ++x) sum += change(i + x * step);
        } else {
          sum = (sum + change(i + (mask - 1) * step)) - change(i - step);
        }
        sums[i] += sum;
      }
    }
  }
};

// Writes only the processed channels of dst. The others keep what the caller has put there. The
// noise must already be multiplied by the number of pixels under the mask, like the variance
// below.
template <typename T>
void computeExpected(const TestImage<T>& src, const Case& which, float level, const float* noise,
                     TestImage<T>& dst) {
  Sums<T> sums{src, which, level, dst.width(), {}, {}};
  const float reciprocal = 1 / static_cast<float>(which.mask.width * which.mask.height);
  for (int y = 0; y < dst.height(); ++y) {
    if (y == 0) sums.start(0, sums.values), sums.start(1, sums.squares);
    // After this, the sums cover the source rows y to y + mask.height - 1.
    if (y > 0) sums.advance(0, y - 1, sums.values), sums.advance(1, y - 1, sums.squares);
    for (int x = 0; x < dst.width(); ++x) {
      for (int c = 0; c < which.processed; ++c) {
        const int i = x * which.channels + c;
        const auto sum = static_cast<float>(sums.values[i]);
        const float mean = sum * reciprocal + level;
        // This is the variance times the number of pixels. Values 0, 0, 0 and 8 have the sum 8 and
        // squares of 64, which gives 64 - 64 / 4 = 48. With a noise of 12, the factor below is 36
        // / 48 = 0.75, and the pixel 8 becomes 2 + 6 * 0.75 = 6.5. The maximum makes the factor 0
        // where noise prevails, and catches variances that rounding has made negative.
        const float variance =
            std::max(static_cast<float>(sums.squares[i]) - sum * sum * reciprocal, noise[c]);
        // The sums start at the source pixel (x, y), whereas the filtered pixel lies further right
        // and down, depending on the anchor. It is read without subtracting the level, as the mean
        // has got the level back.
        const float pixel = src.at(x + which.mask.width - 1 - which.anchor.x,
                                   y + which.mask.height - 1 - which.anchor.y, c);
        const float result = mean + (pixel - mean) * ((variance - noise[c]) / variance);
        if constexpr (std::is_same_v<T, float>) {
          dst.set(x, y, c, result);
        } else {
          using Limits = std::numeric_limits<T>;
          // In the default rounding mode, nearbyint rounds halves to even, so 6.5 becomes 6.
          // Clamping comes before the cast because converting a float that is out of range is
          // undefined.
          dst.set(x, y, c,
                  static_cast<T>(
                      std::clamp<float>(std::nearbyint(result), Limits::min(), Limits::max())));
        }
      }
    }
  }
}

// ---- Calls -------------------------------------------------------------------------------------

template <typename T>
NuqStatus run(Filter<T> filter, const TestImage<T>& src, const Case& which, float* levels,
              TestImage<T>& dst) {
  int bytes = 0;
  EXPECT_EQ(nuqiFilterWienerGetBufferSize(dst.size(), which.mask, which.channels, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  // The anchor counts from the right and bottom edges of the mask. For a mask of 5 x 2 and the
  // anchor (0, 1), the pointer moves by 0 rows and 4 pixels, so the mask of the first result
  // starts exactly at the first source pixel.
  const int64_t before = int64_t{which.mask.height - 1 - which.anchor.y} * src.step() +
                         (which.mask.width - 1 - which.anchor.x) * which.channels * sizeof(T);
  return filter(
      reinterpret_cast<const T*>(reinterpret_cast<const char*>(src.pixels()) + before), src.step(),
      dst.pixels(), dst.step(), dst.size(), which.mask, which.anchor, levels, buffer.data());
}

// Both ends are inclusive. A least value of 0 means that there is no range, so a real range can't
// start at 0.
struct Range {
  int least, largest;
};

// The pixels of 16s and 32f are arbitrary, or lie in a range. If they differ by less than their
// common level, it is subtracted.
template <typename T>
void expectFilter(Filter<T> filter, int channels, int processed, Range range = {0, 0}) {
  // With one channel, the first two masks take the special branches for widths 3 and 5 in
  // Sums::advance(), and the other two take the running sum. The anchors include corners of the
  // mask.
  const Case cases[] = {{channels, processed, {3, 3}, {1, 1}},
                        {channels, processed, {5, 2}, {0, 1}},
                        {channels, processed, {2, 5}, {1, 0}},
                        {channels, processed, {7, 4}, {6, 3}}};
  for (const Case& which : cases) {
    for (int width : {1, 2, 3, 4, 7, 8, 9, 16, 33, 602}) {
      const Placement placement = width % 2 == 0 ? Placement::EndsAtGuard : Placement::OddAddress;
      // For these widths, the height is between 2 and 5, so each image has at least one row whose
      // sums are updated from the row above.
      const Geometry geometry{width, 1 + width % 6, placement};
      SCOPED_TRACE(testing::Message() << geometry << ", " << channels << " channels, mask "
                                      << which.mask.width << " x " << which.mask.height);
      TestImage<T> src(
          {width + which.mask.width - 1, geometry.height + which.mask.height - 1, placement},
          channels);
      if (range.least != 0) {
        src.forEach(
            [&](int x, int y, int c) {
              // The remainder is always less than the contrast, so random pixels never reach the
              // largest value.
              const int above = randomEngine()() % (range.largest - range.least);
              src.set(x, y, c, static_cast<T>(range.least + above));
            },
            processed);
        // Both ends of the range must occur, since the contrast decides whether a level is
        // subtracted. Even the narrowest source, for width 1 and a mask 2 wide, has the two pixels
        // needed.
        src.set(0, 0, 0, static_cast<T>(range.least));
        src.set(1, 0, 0, static_cast<T>(range.largest));
      }
      // The expected image starts as a copy of dst. Channels that aren't processed thus keep their
      // initial contents in it, and the filter must not write to them.
      TestImage<T> dst(geometry, channels), expected = dst;
      float levels[4] = {0.05f, 0.2f, 0.1f, 0.3f}, noise[4], least = 0, largest = 255;
      // Ranges need a low noise level. With 0.05, the noise of 16s would be 0.05 * 65535² or about
      // 2.1e8, far above the variance of about 8.3e6 of values spread evenly over 10000. Nearly
      // all results would be plain means.
      if (range.least != 0) levels[0] = levels[1] = levels[2] = levels[3] = 0.001f;
      if (sizeof(T) == 2) largest = 65535;
      // A noise level is a fraction of the squared range of values. For integers, that is the
      // range of the type, but for floats it is the range that occurs in the processed channels of
      // the whole source.
      if (sizeof(T) == 4) {
        least = largest = src.at(0, 0);
        src.forEach(
            [&](int x, int y, int c) {
              least = std::min<float>(least, src.at(x, y, c));
              largest = std::max<float>(largest, src.at(x, y, c));
            },
            processed);
      }
      for (int c = 0; c < processed; ++c) {
        noise[c] = static_cast<float>(which.mask.width * which.mask.height) *
                   ((largest - least) * (largest - least)) * levels[c];
      }
      const int contrast = range.largest - range.least;
      // The level is the end of the range that is nearer to 0, if its distance from 0 exceeds the
      // contrast. The range 10001 to 20000 has the contrast 9999 and so the level 10001, and
      // -20000 to -10001 has the level -10001. From 10000 to 20000, both numbers are 10000, and
      // nothing is subtracted.
      const int common = range.least > contrast      ? range.least
                         : -range.largest > contrast ? range.largest
                                                     : 0;
      computeExpected(src, which, static_cast<float>(common), noise, expected);
      // Flags are cleared after the expected image is computed, so that only exceptions from the
      // call itself count.
      std::feclearexcept(FE_ALL_EXCEPT);
      ASSERT_EQ(run(filter, src, which, levels, dst), nuqOk);
      EXPECT_EQ(std::fetestexcept(FE_INVALID | FE_DIVBYZERO), 0);
      ASSERT_SAME_IMAGE(dst, expected);
    }
  }
}

TEST(Wiener, MovesPixelsTowardsTheMean) {
  expectFilter<uint8_t>(nuqiFilterWiener_8u_C1R, 1, 1);
  expectFilter<uint8_t>(nuqiFilterWiener_8u_C3R, 3, 3);
  expectFilter<uint8_t>(nuqiFilterWiener_8u_C4R, 4, 4);
  expectFilter<uint8_t>(nuqiFilterWiener_8u_AC4R, 4, 3);
  expectFilter<int16_t>(nuqiFilterWiener_16s_C1R, 1, 1);
  expectFilter<int16_t>(nuqiFilterWiener_16s_C3R, 3, 3);
  expectFilter<int16_t>(nuqiFilterWiener_16s_C4R, 4, 4);
  expectFilter<int16_t>(nuqiFilterWiener_16s_AC4R, 4, 3);
  expectFilter<float>(nuqiFilterWiener_32f_C1R, 1, 1);
  expectFilter<float>(nuqiFilterWiener_32f_C3R, 3, 3);
  expectFilter<float>(nuqiFilterWiener_32f_C4R, 4, 4);
  expectFilter<float>(nuqiFilterWiener_32f_AC4R, 4, 3);
}

TEST(Wiener, SubtractsALevelFromBrightPixels) {
  // The first range lies just at the limit where no level is subtracted, the second just beyond
  // it, and the third mirrors the second below 0.
  for (const Range& range : {Range{10000, 20000}, {10001, 20000}, {-20000, -10001}}) {
    expectFilter<int16_t>(nuqiFilterWiener_16s_C1R, 1, 1, range);
    expectFilter<int16_t>(nuqiFilterWiener_16s_C4R, 4, 4, range);
    expectFilter<int16_t>(nuqiFilterWiener_16s_AC4R, 4, 3, range);
    expectFilter<float>(nuqiFilterWiener_32f_C1R, 1, 1, range);
    expectFilter<float>(nuqiFilterWiener_32f_C3R, 3, 3, range);
    expectFilter<float>(nuqiFilterWiener_32f_AC4R, 4, 3, range);
  }
}

// The sums of squares under these masks just fit into an int, or exceed it.
TEST(Wiener, HandlesHugeMasksOf8u) {
  // The first two masks have 33025 pixels, and 33025 * 255² = 2147450625 is just below the largest
  // int, 2147483647. The third has 33856. At most 4 pixels in each of its rows are 0, so at least
  // 33120 * 255² = 2153628000 remains. The anchor makes the filtered pixel the first one under the
  // mask, which is why dst(x, y) is compared with src(x, y).
  for (NuqSize mask : {NuqSize{1321, 25}, {25, 1321}, {184, 184}}) {
    const Case which = {1, 1, mask, {mask.width - 1, mask.height - 1}};
    TestImage<uint8_t> src({mask.width + 9, mask.height + 1}, 1), dst({10, 2}, 1);
    src.forEach([&](int x, int y, int) { src.set(x, y, 0, (x + y) % 50 == 0 ? 0 : 255); });
    // The lowest level that isn't replaced by an estimate. It leaves these pixels unchanged.
    float level = 0x1p-23f;
    ASSERT_EQ(run(nuqiFilterWiener_8u_C1R, src, which, &level, dst), nuqOk);
    // An unchanged level shows that the filter has used it and not estimated one.
    EXPECT_EQ(level, 0x1p-23f);
    dst.forEach([&](int x, int y, int) { EXPECT_EQ(dst.at(x, y), src.at(x, y)); });
  }
}

// ---- The noise level ---------------------------------------------------------------------------

template <typename T>
void expectEstimate(Filter<T> filter, int channels, int processed, double range,
                    int brightness = 0) {
  SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, " << channels << " channels");
  const Case which = {channels, processed, {4, 3}, {1, 1}};
  const NuqSize size = {61, 20};
  TestImage<T> src({size.width + 3, size.height + 2}, channels);
  src.forEach([&](int x, int y, int c) {
    // The offset and spread grow with the channel, so that mixed-up channels would give wrong
    // estimates. Values lie between 20 and 78.
    const int value = 20 + 3 * c + randomEngine()() % (20 + 10 * c);
    src.set(x, y, c, static_cast<T>(brightness + value));
  });
  // These two pixels are the extremes of the image, as all others lie between them. They fix the
  // range of float images at exactly 100, which the callers pass as the range.
  src.set(0, 0, 0, static_cast<T>(brightness)), src.set(1, 0, 0, static_cast<T>(brightness + 100));
  TestImage<T> dst({size.width, size.height}, channels), again = dst;
  float levels[4] = {0.5f, 0.5f, 0.5f, 0.5f};
  levels[processed - 1] = 0x1p-24f;  // a single level near 0 is enough to estimate all
  ASSERT_EQ(run(filter, src, which, levels, dst), nuqOk);
  // The expected level is the mean of the variances under all mask positions, divided by the
  // squared range. The 12 pixels are those of the 4 x 3 mask. Brightness is subtracted first, as
  // it doesn't affect variances but would cost precision. Channels that aren't processed must keep
  // their 0.5.
  for (int c = 0; c < 4; ++c) {
    double variances = 0;
    for (int y = 0; y < size.height && c < processed; ++y) {
      for (int x = 0; x < size.width; ++x) {
        double sum = 0, squares = 0;
        for (int i = 0; i < 12; ++i) {
          const double value = src.at(x + i % 4, y + i / 4, c) - brightness;
          sum += value, squares += value * value;
        }
        variances += squares / 12 - sum * sum / 144;
      }
    }
    const double expected = variances / (size.width * size.height) / (range * range);
    EXPECT_NEAR(levels[c], c < processed ? expected : 0.5, 1e-5 * levels[c]) << c;
  }
  // This call starts with the levels returned by the first one, and must give the same pixels up
  // to a difference of 1.
  ASSERT_EQ(run(filter, src, which, levels, again), nuqOk);
  again.forEach(
      [&](int x, int y, int c) { EXPECT_NEAR(dst.at(x, y, c), again.at(x, y, c), 1); }, processed);
}

TEST(Wiener, EstimatesTheNoise) {
  expectEstimate<uint8_t>(nuqiFilterWiener_8u_C1R, 1, 1, 255);
  expectEstimate<uint8_t>(nuqiFilterWiener_8u_AC4R, 4, 3, 255);
  expectEstimate<int16_t>(nuqiFilterWiener_16s_C3R, 3, 3, 65535);
  expectEstimate<float>(nuqiFilterWiener_32f_C1R, 1, 1, 100);
  expectEstimate<float>(nuqiFilterWiener_32f_C4R, 4, 4, 100);
  expectEstimate<float>(nuqiFilterWiener_32f_AC4R, 4, 3, 100);
  for (int brightness : {30000, -30000}) {
    expectEstimate<int16_t>(nuqiFilterWiener_16s_C1R, 1, 1, 65535, brightness);
    expectEstimate<int16_t>(nuqiFilterWiener_16s_AC4R, 4, 3, 65535, brightness);
    // Floats represent integers exactly up to 2^24, or 16777216, so adding 3000000 to the pixels
    // doesn't round them.
    expectEstimate<float>(nuqiFilterWiener_32f_C1R, 1, 1, 100, 100 * brightness);
    expectEstimate<float>(nuqiFilterWiener_32f_C3R, 3, 3, 100, 100 * brightness);
  }
}

// Long rows are summed up in parts.
TEST(Wiener, SummationOrderOfVariancesIsFixed) {
  const Case which = {1, 1, {4, 3}, {1, 1}};
  Checksum checksum;
  for (int i = 0; i < 30; ++i) {
    // The widths run from 1 to 324 and then from 8350 to 8440, which covers both short and long
    // rows.
    const int width = i < 20 ? 1 + 17 * i : 8150 + 10 * i;
    TestImage<float> src({width + 3, 3}, 1), dst({width, 1}, 1);
    fillReproducibly(src);
    float level = 0;
    ASSERT_EQ(run(nuqiFilterWiener_32f_C1R, src, which, &level, dst), nuqOk);
    // One checksum covers the estimates of all 30 widths. A changed rounding in any of them makes
    // the test fail, without telling which width it was.
    checksum.add(level);
  }
  EXPECT_EQ(checksum.value(), 1504565846);
}

TEST(Wiener, CopiesFlatImages) {
  const Case which = {4, 3, {3, 3}, {1, 1}};
  TestImage<float> src({12, 6}, 4), dst({10, 4}, 4), expected = dst;
  src.fillWith({7});
  expected.forEach([&](int x, int y, int c) { expected.set(x, y, c, 7); }, 3);
  // The single 0 makes the filter estimate all three processed channels. Their variance and noise
  // are both 0, where the usual formula would divide 0 by 0. The pixels must be copied instead,
  // and the fourth level must stay as it is.
  float levels[4] = {0, 0.5f, 0.5f, 0.5f};
  ASSERT_EQ(run(nuqiFilterWiener_32f_AC4R, src, which, levels, dst), nuqOk);
  EXPECT_SAME_IMAGE(dst, expected);
  for (int c = 0; c < 4; ++c) EXPECT_EQ(levels[c], c < 3 ? 0 : 0.5f);
}

// ---- Bright pixels and uniform channels --------------------------------------------------------

// The filter in double precision, with the noise levels that the call has returned.
template <typename T>
void expectExact(const TestImage<T>& src, const Case& which, double range, const float* levels,
                 const TestImage<T>& dst) {
  const int width = which.mask.width, height = which.mask.height;
  const double pixels = width * height;
  int wrong = 0;
  dst.forEach(
      [&](int x, int y, int c) {
        double mean = 0, variance = 0;
        // The mean is computed first and the distances from it second. That avoids subtracting two
        // large sums, which is where bright pixels lose precision.
        for (int i = 0; i < pixels; ++i) mean += src.at(x + i % width, y + i / width, c) / pixels;
        for (int i = 0; i < pixels; ++i) {
          const double distance = src.at(x + i % width, y + i / width, c) - mean;
          variance += distance * distance / pixels;
        }
        const double noise = levels[c] * range * range;
        const double pixel =
            src.at(x + width - 1 - which.anchor.x, y + height - 1 - which.anchor.y, c);
        const double gain = variance > noise ? 1 - noise / variance : 0;
        const double expected = noise == 0 ? pixel : mean + gain * (pixel - mean);
        // Without noise, pixels must be copied exactly. Integers may be off by 0.5 from rounding
        // to the nearest, plus 0.01 for errors in the arithmetic. For floats, the tolerance grows
        // with the mean and the standard deviation.
        const double tolerance =
            noise == 0      ? 0
            : sizeof(T) < 4 ? 0.51
                            : 1e-5 * (std::abs(mean) + std::sqrt(variance));
        // The counter only increases when a pixel is wrong, so the first three errors are reported
        // in detail and the rest are skipped.
        if (std::abs(dst.at(x, y, c) - expected) <= tolerance || ++wrong > 3) return;
        ADD_FAILURE() << x << ", " << y << ", channel " << c << ": " << +dst.at(x, y, c)
                      << " instead of " << expected;
      },
      which.processed);
}

// One channel is uniform, such as an opaque alpha. Its value is far from the level that is
// subtracted from all channels.
template <typename T>
void expectUniformChannel(Filter<T> filter, int channels, int processed, double range, T least) {
  const Case which = {channels, processed, {7, 5}, {3, 2}};
  for (int uniform = 0; uniform < processed; ++uniform) {
    TestImage<T> src({46, 24}, channels), dst({40, 20}, channels);
    src.forEach([&](int x, int y, int c) {
      // The uniform channel lies 50 steps above the least value and the others at most 29. With
      // floats a step is 0.01, so the range is 0.5 if some pixel has the least value.
      const int above = c == uniform ? 50 : randomEngine()() % 30;
      src.set(x, y, c, static_cast<T>(least + static_cast<T>(above) * (sizeof(T) == 4 ? 0.01 : 1)));
    });
    float levels[4] = {};
    std::feclearexcept(FE_ALL_EXCEPT);
    ASSERT_EQ(run(filter, src, which, levels, dst), nuqOk);
    EXPECT_EQ(std::fetestexcept(FE_INVALID | FE_DIVBYZERO), 0);
    // The estimate of the uniform channel must be exactly 0, not merely small, even if its value
    // has no exact float representation. Otherwise its pixels would be filtered and not copied.
    // The other channels must get a level above or below 0, but not 0 itself.
    for (int c = 0; c < processed; ++c) EXPECT_EQ(levels[c] == 0, c == uniform);
    expectExact(src, which, range, levels, dst);
  }
}

TEST(Wiener, LeavesOnlyUniformChannelsUnchanged) {
  expectUniformChannel<uint8_t>(nuqiFilterWiener_8u_C4R, 4, 4, 255, 0);
  expectUniformChannel<int16_t>(nuqiFilterWiener_16s_C3R, 3, 3, 65535, 10000);
  expectUniformChannel<float>(nuqiFilterWiener_32f_C4R, 4, 4, 0.5, 0.67f);
  expectUniformChannel<float>(nuqiFilterWiener_32f_AC4R, 4, 3, 0.5, 0.2f);
}

// Bright pixels leave rounding errors in sums of floats. If pixels or noise are more than 512 times
// fainter, sums are in double precision. Up to that ratio, the results of float sums are fixed.
void expectBrightPixels(Filter<float> filter, const Case& which, int width, float brightness,
                        float level, bool isExact) {
  SCOPED_TRACE(testing::Message() << which.channels << " channels, mask " << which.mask.width
                                  << " x " << which.mask.height << ", brightness " << brightness
                                  << ", level " << level);
  TestImage<float> src({width + which.mask.width - 1, 40 + which.mask.height - 1}, which.channels);
  src.forEach([&](int x, int y, int c) {
    // The bright patches fill rows 4 to 9 in 8 of every 50 columns. Many faint rows follow below
    // them, where errors left in running sums would show.
    const bool isBright = y >= 4 && y < 10 && x % 50 < 8;
    const float texture = static_cast<float>(randomEngine()() % 1000) * 1e-5f;
    src.set(x, y, c, isBright ? brightness * (1 - 10 * texture) : 1 + texture);
  });
  // These pixels make the range exactly brightness - 1 in each channel. The texture alone might
  // miss either end.
  for (int c = 0; c < which.channels; ++c) src.set(0, 0, c, 1), src.set(0, 4, c, brightness);
  TestImage<float> dst({width, 40}, which.channels), expected = dst;
  float levels[4] = {level, level, level, level}, noise[4];
  ASSERT_EQ(run(filter, src, which, levels, dst), nuqOk);
  const float range = brightness - 1;
  if (isExact) return expectExact(src, which, range, levels, dst);
  for (float& power : noise) {
    power = static_cast<float>(which.mask.width * which.mask.height) * (range * range) * level;
  }
  computeExpected(src, which, 0, noise, expected);
  EXPECT_SAME_IMAGE(dst, expected);
}

TEST(Wiener, BrightPixelsLeaveNoVisibleErrors) {
  const Case grey = {1, 1, {3, 3}, {1, 1}}, wide = {1, 1, {9, 4}, {2, 2}};
  const Case colours = {3, 3, {5, 5}, {2, 2}}, alpha = {4, 3, {2, 9}, {0, 4}};
  const struct {
    float brightness, level;
    // The first two cases lie on either side of the ratio of 512 for pixels, as the faintest pixel
    // is 1. The two with a level near 4e-6 do so for noise: its standard deviation is sqrt(4.0e-6)
    // * 499 = 0.998, or 1 / 501 of the brightness, but with 3.7e-6 it is 0.960, or 1 / 521. A
    // level of 0 is replaced by an estimate, which expectExact() then uses.
    bool isExact;
  } cases[] = {{500, 1e-3f, false},   {530, 1e-3f, true},   {1e7f, 1e-3f, true},
               {500, 4.0e-6f, false}, {500, 3.7e-6f, true}, {1e7f, 0, true}};
  for (const auto& [brightness, level, isExact] : cases) {
    expectBrightPixels(nuqiFilterWiener_32f_C1R, grey, 70, brightness, level, isExact);
    expectBrightPixels(nuqiFilterWiener_32f_C1R, wide, 2100, brightness, level, isExact);
    expectBrightPixels(nuqiFilterWiener_32f_C3R, colours, 700, brightness, level, isExact);
    expectBrightPixels(nuqiFilterWiener_32f_AC4R, alpha, 60, brightness, level, isExact);
  }
}

// With 16 bits, rounding errors only show in the faintest noise, below many rows of extreme values.
TEST(Wiener, ExtremePixelsLeaveNoVisibleErrors) {
  const Case which = {3, 3, {5, 5}, {2, 2}};
  TestImage<int16_t> src({104, 404}, 3), dst({100, 400}, 3);
  src.forEach([&](int x, int y, int c) {
    const int number = static_cast<int>(randomEngine()() % 65536);
    // Rows from 380 on have values from 1000 to 1074, with a variance of about 469. The noise of
    // the first two channels is 65535² / 2^23, or about 512. Being so close, small errors in a
    // variance can decide whether a pixel is changed.
    src.set(x, y, c, static_cast<int16_t>(y < 380 ? number - 32768 : 1000 + number % 75));
  });
  float levels[3] = {0x1p-23f, 0x1p-23f, 0x1p-22f};
  ASSERT_EQ(run(nuqiFilterWiener_16s_C3R, src, which, levels, dst), nuqOk);
  expectExact(src, which, 65535, levels, dst);
}

// ---- Invalid arguments -------------------------------------------------------------------------

TEST(Wiener, ReportsBufferSizes) {
  const struct {
    NuqSize size, mask;
    int channels;
    NuqStatus status;
    int bytes;
  } cases[] = {{{10, 1}, {5, 2}, 1, nuqOk, 335},
               {{10, 1}, {5, 2}, 3, nuqOk, 591},
               {{10, 1}, {5, 2}, 4, nuqOk, 719},
               {{0, 1}, {1, 1}, 2, nuqErrSize, 7},
               {{1, 1}, {1, 1}, 9, nuqErrChannelCount, 7},
               {{1, 1}, {1, 2}, 3, nuqErrMaskSize, 7},
               {{1 << 27, 1}, {2, 2}, 1, nuqErrSizeOverflow, 7}};
  for (const auto& [size, mask, channels, status, expected] : cases) {
    int bytes = 7;
    EXPECT_EQ(nuqiFilterWienerGetBufferSize(size, mask, channels, &bytes), status);
    EXPECT_EQ(bytes, expected);
  }
}

TEST(Wiener, ChecksArgumentsInOrder) {
  const uint8_t src[16] = {};
  uint8_t dst[16] = {}, buffer[1024];
  // The first level is 0, which would ask for an estimate, so finding it still 0 shows that a
  // failed call hasn't written to the levels. The third level, 2, is out of range in all calls.
  const auto call = [&](int size, int mask, int anchor, int step, float second, uint8_t* work) {
    float levels[3] = {0, second, 2};
    const NuqStatus status =
        nuqiFilterWiener_8u_C3R(src, step, dst, 6, {size, 1}, {2, mask}, {0, anchor}, levels, work);
    EXPECT_EQ(levels[0], 0);
    return status;
  };
  // Each step corrects the argument that was reported before and leaves later ones invalid, so the
  // status reveals the order of the checks. The anchor is tried on both sides of its valid range,
  // which is 0 to 1 for a mask of height 2.
  EXPECT_EQ(call(0, 1, 2, 0, 1, nullptr), nuqErrNullPointer);
  EXPECT_EQ(call(0, 1, 2, 0, 1, buffer), nuqErrSize);
  EXPECT_EQ(call(1, 1, 2, 0, 1, buffer), nuqErrMaskSize);
  EXPECT_EQ(call(1, 2, 2, 0, 1, buffer), nuqErrAnchor);
  EXPECT_EQ(call(1, 2, -1, 0, 1, buffer), nuqErrAnchor);
  EXPECT_EQ(call(1, 2, 1, 0, 1, buffer), nuqErrStep);
  EXPECT_EQ(call(1, 2, 1, 6, 1, buffer), nuqErrNoiseRange);
  EXPECT_EQ(call(1, 2, 1, 6, -0.1f, buffer), nuqErrNoiseRange);
}

}  // namespace
}  // namespace nuqi::test
