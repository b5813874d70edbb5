/*
 * Checks an index of the similarity of two images, channel by channel, against a direct
 * calculation in double precision that goes over the pixels twice. A template makes pairs of
 * related images, asks for the buffer size, calls the function with a buffer of that size and
 * compares the results. Further tests cover low contrast, exact bits, vanishing denominators,
 * argument checks and buffer sizes. The last one models how the mean of three out of four channels
 * is added up.
 */
#include <nuqi/quality_index.h>

#include <bit>
#include <cmath>

#include "stats/mean_ac4.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// The sums of squares and products aren't divided by the number of pixels, since it would cancel
// out. Two equal images with variation v and mean m give 4 * v * m * m / (2 * v * 2 * m * m) = 1.
template <typename T>
double qualityOf(const TestImage<T>& a, const TestImage<T>& b, int channel) {
  double mean1 = 0, mean2 = 0, variances = 0, covariance = 0;
  const double count = a.width() * a.height();
  a.forEach(
      [&](int x, int y, int) {
        mean1 += a.at(x, y, channel) / count, mean2 += b.at(x, y, channel) / count;
      },
      1);
  // A second pass, because the deviations need the finished means of the first one.
  a.forEach(
      [&](int x, int y, int) {
        const double value1 = a.at(x, y, channel) - mean1, value2 = b.at(x, y, channel) - mean2;
        variances += value1 * value1 + value2 * value2;
        covariance += value1 * value2;
      },
      1);
  return 4 * covariance * mean1 * mean2 / (variances * (mean1 * mean1 + mean2 * mean2));
}

template <typename T, typename Call>
void expectQuality(NuqDataType type, NuqChannelLayout layout, Call call) {
  // With AC4, four channels are stored but only three are compared, so the size of a pixel and the
  // number of results differ.
  const int processed = layout == nuqChannelLayoutC1 ? 1 : 3;
  const int channels = layout == nuqChannelLayoutAC4 ? 4 : processed;
  for (const Geometry& geometry : geometriesFor(channels, processed, topDownGeometries())) {
    // A single pixel has no variance, and its index would be 0 / 0. Leaving out this width keeps
    // such images away.
    if (geometry.width == 1) continue;
    TestImage<T> src1(geometry, channels), src2 = src1;
    if constexpr (std::is_same_v<T, float>) {  // keeps the means away from 0
      src1.forEach([&](int x, int y, int c) { src1.set(x, y, c, src1.at(x, y, c) / 9 + 500); });
    }
    // Every third element is the same.
    src2.forEach([&](int x, int y, int c) {
      // The result fits into every type: for bytes, it is at most 255 / 2 + 7 * 3 = 148.
      src2.set(x, y, c, T((x + c) % 3 == 0 ? src1.at(x, y, c) : src1.at(x, y, c) / 2 + 7 * c));
    });
    int size;
    ASSERT_EQ(nuqiQualityIndexGetBufferSize(type, layout, src1.size(), &size), nuqOk);
    // The buffer has the size that the query reported, so the query and the function are tested
    // together.
    ExactBuffer buffer(size);
    float values[4] = {9, 9, 9, 9};
    ASSERT_EQ(call(src1.pixels(), src1.step(), src2.pixels(), src2.step(), src1.size(), values,
                   buffer.data()),
              nuqOk);
    for (int c = 0; c < processed; ++c) {
      ASSERT_NEAR(values[c], qualityOf(src1, src2, c), 1e-5) << geometry << ", channel " << c;
    }
    // The index lies between -1 and 1, so a 9 can't be a result. It has to survive right behind
    // the last channel.
    ASSERT_EQ(values[processed], 9);
  }
}

TEST(QualityIndex, ComparesChannelByChannel) {
  expectQuality<uint8_t>(nuqDataType8u, nuqChannelLayoutC1, nuqiQualityIndex_8u32f_C1R);
  expectQuality<uint8_t>(nuqDataType8u, nuqChannelLayoutC3, nuqiQualityIndex_8u32f_C3R);
  expectQuality<uint8_t>(nuqDataType8u, nuqChannelLayoutAC4, nuqiQualityIndex_8u32f_AC4R);
  expectQuality<uint16_t>(nuqDataType16u, nuqChannelLayoutC1, nuqiQualityIndex_16u32f_C1R);
  expectQuality<uint16_t>(nuqDataType16u, nuqChannelLayoutC3, nuqiQualityIndex_16u32f_C3R);
  expectQuality<uint16_t>(nuqDataType16u, nuqChannelLayoutAC4, nuqiQualityIndex_16u32f_AC4R);
  expectQuality<float>(nuqDataType32f, nuqChannelLayoutC1, nuqiQualityIndex_32f_C1R);
  expectQuality<float>(nuqDataType32f, nuqChannelLayoutC3, nuqiQualityIndex_32f_C3R);
  expectQuality<float>(nuqDataType32f, nuqChannelLayoutAC4, nuqiQualityIndex_32f_AC4R);
}

// The contrast is so low that the means of large images have to be very precise.
TEST(QualityIndex, ComparesBrightImagesWithLowContrast) {
  using Call = decltype(&nuqiQualityIndex_32f_C1R);
  // The 4 stands for the stored channels of AC4. The comparison below stops at the third.
  const std::pair<int, Call> calls[] = {
      {1, nuqiQualityIndex_32f_C1R}, {3, nuqiQualityIndex_32f_C3R}, {4, nuqiQualityIndex_32f_AC4R}};
  for (const auto& [channels, call] : calls) {
    TestImage<float> src1({200000, 2}, channels), src2 = src1;
    for (TestImage<float>* src : {&src1, &src2}) {
      src->forEach([&](int x, int y, int c) {
        // Floats hold 1000000 to 1000003 exactly. Their variance is about 1.25, so a mean that is
        // off by 1 would add 1 to it and nearly double it.
        src->set(x, y, c, static_cast<float>(1000000 + randomEngine()() % 4));
      });
    }
    float values[3];
    ASSERT_EQ(
        call(src1.pixels(), src1.step(), src2.pixels(), src2.step(), src1.size(), values, values),
        nuqOk);
    for (int c = 0; c < std::min(channels, 3); ++c) {
      EXPECT_NEAR(values[c], qualityOf(src1, src2, c), 0.001) << channels << " channels";
    }
  }
}

TEST(QualityIndex, ResultsAreFixedToTheLastBit) {
  TestImage<float> src1({77, 20}, 3), src2 = src1;
  fillReproducibly(src1);
  src2.forEach([&](int x, int y, int c) {
    // The second image is derived from the first one after 500 was added, so these two lines can't
    // be swapped.
    src1.set(x, y, c, src1.at(x, y, c) + 500);
    src2.set(x, y, c, src1.at(x, y, c) / static_cast<float>(1 + (x + y) % 3));
  });
  Checksum checksum;
  // The images stay the same and only the width grows, so every possible remainder at the end of a
  // row occurs. The checksum covers 77 * 3 values.
  for (int width = 1; width <= 77; ++width) {
    float values[3];
    nuqiQualityIndex_32f_C3R(
        src1.pixels(), src1.step(), src2.pixels(), src2.step(), {width, 20}, values, values);
    for (float value : values) checksum.add(value);
  }
  EXPECT_EQ(checksum.value(), 1922596149);
}

TEST(QualityIndex, IsNanWhereTheDenominatorVanishes) {
  const uint8_t rising[] = {0, 2}, falling[] = {2, 0};
  float values[3];
  // Both means are 1, and the deviations are opposite: the covariance is -2 and the variances add
  // up to 4, so the index is 4 * -2 / (4 * 2) = -1.
  ASSERT_EQ(nuqiQualityIndex_8u32f_C1R(rising, 2, falling, 2, {2, 1}, values, values), nuqOk);
  EXPECT_FLOAT_EQ(values[0], -1);
  // Only the second channel is constant, but all values are written.
  const uint8_t pixels[] = {1, 5, 3, 2, 5, 9};
  EXPECT_EQ(nuqiQualityIndex_8u32f_C3R(pixels, 6, pixels, 6, {2, 1}, values, values),
            nuqErrQualityDenominator);
  EXPECT_NEAR(values[0], 1, 1e-6);
  // The bits of a quiet NaN with its sign set, compared as an integer because a NaN never equals
  // itself.
  EXPECT_EQ(std::bit_cast<uint32_t>(values[1]), 0xFFC00000);
  EXPECT_NEAR(values[2], 1, 1e-6);
  // A denominator that is so small that it counts as 0.
  const float faint[] = {0.001f, 0.002f};
  EXPECT_EQ(nuqiQualityIndex_32f_C1R(faint, 8, faint, 8, {2, 1}, values, values),
            nuqErrQualityDenominator);
}

TEST(QualityIndex, ChecksItsArgumentsInOrder) {
  const float src[2] = {};
  float value = 77;
  // The buffer is checked along with the other pointers, before the size and the steps, which are
  // wrong here as well.
  EXPECT_EQ(nuqiQualityIndex_32f_C1R(src, 0, src, 0, {0, 1}, &value, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiQualityIndex_32f_C1R(src, 0, src, 0, {0, 1}, &value, &value), nuqErrSize);
  EXPECT_EQ(nuqiQualityIndex_32f_C1R(src, 8, src, 0, {1, 1}, &value, &value), nuqErrStep);
  EXPECT_EQ(value, 77);

  int size = 77;
  const auto query = nuqiQualityIndexGetBufferSize;
  EXPECT_EQ(query(0, 0, {0, 0}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(query(0, 0, {1, 0}, &size), nuqErrSize);
  // The type 16s is rejected before the layout is looked at. C4 is rejected below, although AC4
  // has as many channels.
  EXPECT_EQ(query(nuqDataType16s, 0, {1, 1}, &size), nuqErrDataType);
  EXPECT_EQ(query(nuqDataType8u, nuqChannelLayoutC4, {1, 1}, &size), nuqErrChannel);
  // One row of 2^28 pixels is enough to make the size in bytes too large for an int.
  EXPECT_EQ(query(nuqDataType8u, nuqChannelLayoutC1, {1 << 28, 1}, &size), nuqErrSizeOverflow);
  EXPECT_EQ(size, 77);
  const struct {
    NuqDataType type;
    NuqChannelLayout layout;
    int width, bytes;
  } cases[] = {{nuqDataType32f, nuqChannelLayoutC1, 17, 320},
               {nuqDataType8u, nuqChannelLayoutC3, 1, 496},
               {nuqDataType16u, nuqChannelLayoutAC4, 16, 544},
               {nuqDataType32f, nuqChannelLayoutC3, 1, 448}};
  for (const auto& [type, layout, width, bytes] : cases) {
    ASSERT_EQ(query(type, layout, {width, 9}, &size), nuqOk);
    EXPECT_EQ(size, bytes);
  }
}

// In single precision, the even and the odd pixels of a row are summed separately.
TEST(MeanAC4, AddsFloatsInAFixedOrder) {
  for (int width : {1, 2, 3, 8, 21}) {
    TestImage<float> image({width, 3, Placement::EndsAtGuard}, 4);
    double fast[3], accurate[3];
    ASSERT_EQ(ownMean_AC4(image.pixels(), image.step(), image.size(), fast, nuqHintFast), nuqOk);
    ASSERT_EQ(
        ownMean_AC4(image.pixels(), image.step(), image.size(), accurate, nuqHintAccurate), nuqOk);
    for (int c = 0; c < 3; ++c) {
      double total = 0, exact = 0;
      for (int y = 0; y < 3; ++y) {
        // The two sums start at 0 in each row and are joined in single precision. Only the sum of
        // a row is added in double precision.
        float sums[2] = {};
        for (int x = 0; x < width; ++x) {
          sums[x % 2] += image.at(x, y, c);
          exact += image.at(x, y, c);
        }
        total += sums[0] + sums[1];
      }
      // The exact comparison needs the multiplication by the reciprocal. A division could round
      // differently.
      EXPECT_EQ(fast[c], total * (1.0 / (width * 3))) << width;
      EXPECT_NEAR(accurate[c], exact / (width * 3), 1e-12) << width;
    }
  }
}

}  // namespace
}  // namespace nuqi::test
