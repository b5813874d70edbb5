/*
 * Checks box filters against reference results that the tests compute in plain loops. Integer
 * means come from exact sums, while float and double references repeat a given order of additions,
 * since each order rounds differently and results are compared for equality. The shared helpers
 * take a rule for the expected pixels and a callable that runs the filter, and a scratch buffer is
 * first sized through bufferSize for the same region, mask, type and channels. Further tests cover
 * filtering in place, border types, extreme values, floating-point traps, argument errors and the
 * reported buffer sizes.
 */
#include <nuqi/box.h>

#include <cmath>
#include <functional>
#include <limits>

#include "filter/box_sums.h"
#include "tests/filter/box_orders.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

const std::vector<Placement> topDown = {
    Placement::EndsAtGuard, Placement::OddAddress, Placement::StartsAtGuard, Placement::Contiguous};

NuqSize sizeOf(const Mask& mask) {
  return {static_cast<int>(mask.width), static_cast<int>(mask.height)};
}

std::string nameOf(const Mask& mask) {
  return std::to_string(mask.width) + " x " + std::to_string(mask.height);
}

// Returns either the size or, on failure, the status itself, so that a test can compare both with
// one call. The initial -1 shows up if the function reports success without writing a size.
int32_t bufferSize(NuqSize region, NuqSize mask, NuqDataType type, int channels) {
  int32_t size = -1;
  const NuqStatus status = nuqiFilterBoxBorderGetBufferSize(region, mask, type, channels, &size);
  return status == nuqOk ? size : status;
}

// The mean of integers whose sum is exact in a float.
template <typename T>
T meanOf(int64_t sum, const Mask& mask, int channels) {
  // The sum is multiplied by a rounded reciprocal instead of being divided, so the expected value
  // has the same rounding as a filter that scales.
  const float scale = 1 / static_cast<float>(mask.width * mask.height);
  float mean = std::nearbyint(static_cast<float>(sum) * scale);
  // Halves round to even above, but upwards for four channels of 16 bits: a sum of 10 under 2 x 2
  // gives 2.5, hence 2 above and floor(2.5 + 0.5) = 3 here. Signed sums are first shifted to be
  // non-negative: -10 becomes 131062, its mean 32765.5 becomes 32766, and taking off 32768 leaves
  // -2.
  if (sizeof(T) == 2 && channels == 4) {
    const int offset = std::is_signed_v<T> ? 32768 : 0;
    const int64_t shifted = sum + offset * mask.width * mask.height;
    mean = std::floor(std::fma(static_cast<float>(shifted), scale, 0.5f)) - offset;
  }
  // Clamping comes before the cast, because converting a float that is out of T's range is
  // undefined.
  return static_cast<T>(
      std::clamp<float>(mean, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

template <typename T, typename Call>
void expectMeans(const std::string& name, NuqDataType type, int channels, int processed,
                 Call call) {
  // The largest mask here has 240 pixels, so that even 16-bit sums stay below 2^24 and are exact
  // in a float: 240 * 65535 = 15728400. The masks added below for 8 bits have 280 and 260 pixels,
  // which would break this for 16 bits.
  std::vector<Mask> masks = {{1, 1}, {3, 3}, {5, 5}, {7, 7}, {2, 2}, {7, 2}, {9, 8}, {30, 8}};
  // Sums under these masks need more than 16 bits.
  if (sizeof(T) == 1) masks.insert(masks.end(), {{20, 14}, {2, 130}});
  for (const Mask& mask : masks) {
    Filtered filtered = {
        .mask = mask,
        .channels = channels,
        .processed = processed,
        .name = name + nameOf(mask),
        .placements = topDown};
    // Wider than the pieces in which rows are computed.
    if (mask.width == 7 && mask.height == 2) filtered.sizes.push_back({2100, 3});
    expectFiltered<T, T>(
        filtered,
        [&](const auto& at, int x, int y, int c) {
          // The mask's left and top are the distances from the result's pixel to the first pixel
          // of its window, so the window starts that far before (x, y).
          const int left = x - static_cast<int>(mask.left), top = y - static_cast<int>(mask.top);
          int64_t sum = 0;
          for (int i = 0; i < mask.height; ++i) {
            for (int j = 0; j < mask.width; ++j) sum += at(left + j, top + i, c);
          }
          return meanOf<T>(sum, mask, channels);
        },
        [&](auto& src, auto& dst) {
          // The size is asked for with the same arguments as the filter call below, so the buffer
          // offers just what the library says it needs.
          ExactBuffer buffer(bufferSize(dst.size(), sizeOf(mask), type, channels));
          return call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), sizeOf(mask),
                      src.type(), src.value(), buffer.data());
        });
  }
}

// The layout serves twice: as an object that has the channel counts, and as part of the function's
// name. The macro ends in a semicolon, which lets EXPECT_TYPE put several in a row.
#define EXPECT_FORM(code, T, layout)                                                           \
  expectMeans<T>(#code " " #layout ", ", nuqDataType##code, layout.channels, layout.processed, \
                 nuqiFilterBoxBorder_##code##_##layout##R);
#define EXPECT_TYPE(code, T) \
  EXPECT_FORM(code, T, C1)   \
  EXPECT_FORM(code, T, C3)   \
  EXPECT_FORM(code, T, C4)   \
  EXPECT_FORM(code, T, AC4)

TEST(Box, IntegersHaveExactMeans) {
  EXPECT_TYPE(8u, uint8_t);
  EXPECT_TYPE(16u, uint16_t);
  EXPECT_TYPE(16s, int16_t);
}

// Makes a callable for expectParts. It takes the region's size from dst, and the border type and
// value from src, so one lambda fits all regions and borders of a test.
#define BOX(code, layout)                                                                 \
  [&](auto& src, auto& dst, NuqSize mask) {                                               \
    ExactBuffer buffer(bufferSize(dst.size(), mask, nuqDataType##code, layout.channels)); \
    return nuqiFilterBoxBorder_##code##_##layout##R(                                      \
        src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), mask, src.type(), \
        src.value(), buffer.data());                                                      \
  }

TEST(Box, SingleChannelFloatsFollowTheSummationOrder) {
  for (int width = 1; width <= 33; ++width) {
    // For five columns, the factor is rounded twice, which shows under masks of 23 rows.
    for (int height : {1, 2, 3, width == 5 ? 23 : 6}) {
      // A single pixel has no order of summation to check.
      if (width * height == 1) continue;
      const Mask mask(width, height);
      // All remainders modulo 8, for the inside and for whole regions.
      for (int i = 0; i < 8; ++i) {
        // The index (i + height) % 3 rotates through the border types instead of multiplying the
        // number of cases by three. For a height of 2, i = 0 takes the third type and i = 1 the
        // first.
        const NuqBorderType types[] = {0xF0, 0x03, 0x91};
        expectParts<float, float>(
            {width + 8 + i, 4 + i % 4 * 2, Placement::EndsAtGuard}, mask, types[(i + height) % 3],
            1, 1,
            [&](const Part& part, const PixelAt& at) { return FloatSums(part, mask, at, true)(); },
            BOX(32f, C1));
      }
    }
  }
}

// Under a mask of two pixels, a mirrored edge is two results wide. In place, the parts beside it
// extend to the first of these.
TEST(Box, PartsOfFloatsExtendToMirroredEdgesInPlace) {
  // Filters src onto itself and then copies the results to dst, because that is the image in which
  // the caller of this lambda gets its results. The copy has to follow the filter call, as src
  // holds the unfiltered pixels until then.
  const auto inPlace = [](auto& src, auto& dst, NuqSize mask) {
    ExactBuffer buffer(bufferSize(dst.size(), mask, nuqDataType32f, 1));
    float* const pixels = const_cast<float*>(src.pixels());
    const NuqStatus status = nuqiFilterBoxBorder_32f_C1R(
        pixels, src.step(), pixels, src.step(), dst.size(), mask, src.type(), src.value(),
        buffer.data());
    dst.forEach([&](int x, int y, int c) { dst.set(x, y, c, src.at(x, y, c)); });
    return status;
  };
  for (const Mask& mask : {Mask(2, 2), Mask(2, 7), Mask(11, 2)}) {
    for (int type : {0x03, 0x13, 0x93, 0x43}) {
      for (int width = 12; width < 28; width += 3) {
        for (int height : {3, 9, 15}) {
          expectParts<float, float>(
              {width, height, Placement::OddAddress}, mask, type, 1, 1,
              [&](const Part& part, const PixelAt& at) {
                return FloatSums(part, mask, at, true)();
              },
              inPlace, {.edges = true, .inside = true});
        }
      }
    }
  }
}

TEST(Box, OwnFilterBoxW1ComputesMeans) {
  for (const Mask& mask : {Mask(1, 2), Mask(1, 5), Mask(5, 3), Mask(13, 2)}) {
    for (const NuqSize& size : {NuqSize{9, 2}, {10, 3}, {11, 7}, {24, 9}}) {
      const NuqSize maskSize = sizeOf(mask);
      TestImage<float> dst({size.width, size.height}, 1);
      // This function has no border handling, so the source must contain each window completely:
      // for 9 x 2 results under a 5 x 3 mask, it has 13 x 4 pixels.
      TestImage<float> src({size.width + maskSize.width - 1, size.height + maskSize.height - 1}, 1);
      TestImage<float> inPlace = src, expected = src;
      box::ownFilterBoxW1_32f_C1R(
          src.pixels(), src.step(), dst.pixels(), dst.step(), size, maskSize);
      // Four bytes for each float, in rows as wide as the region. The number of rows is the
      // smaller of the two heights: 9 x 2 results under a 5 x 3 mask get 4 * 9 * 2 = 72 bytes.
      ExactBuffer buffer(4 * size.width * std::min(size.height, maskSize.height));
      const Image<float> image = {inPlace.pixels(), inPlace.step()};
      // In place, the pointer refers to the pixel that gets the first result, not to the start of
      // the first window. That pixel lies the mask's left and top inside the image.
      box::ownFilterBoxW1_32f_C1IR(
          image.row(mask.top) + mask.left, inPlace.step(), size, maskSize, buffer.data());
      dst.forEach([&](int x, int y, int) {
        double sum = 0;
        // Walks through the window row by row: the remainder is the column and the quotient the
        // row. The tolerance below allows for any order of summation, as this loop adds in double
        // precision.
        for (int i = 0; i < mask.pixels(); ++i) {
          sum += src.at(x + i % maskSize.width, y + i / maskSize.width);
        }
        EXPECT_NEAR(dst.at(x, y), sum / static_cast<double>(mask.pixels()), 0.01);
        // Results in place land at an offset of left and top. The pixels around them keep the
        // source's values in the expected image, so a write outside the region makes the
        // comparison fail.
        expected.set(
            x + static_cast<int>(mask.left), y + static_cast<int>(mask.top), 0, dst.at(x, y));
      });
      EXPECT_SAME_IMAGE(inPlace, expected) << nameOf(mask) << ", " << size.width;
    }
  }
  // The rounding error that the first pixel causes stays in every fourth sum.
  const float pixels[3][9] = {{1e8f, 1, 2, 4}},
              expected[] = {5e7f, 0.5f, 1, 2, 0.5f, 0, 0, 0, 0.5f};
  float means[2][9];
  box::ownFilterBoxW1_32f_C1R(
      pixels[0], sizeof pixels[0], means[0], sizeof means[0], {9, 2}, {1, 2});
  // Columns 4 to 8 of the source are zero, yet 0.5 is expected in columns 4 and 8: an error of 1
  // in the sum, times the factor 1/2. Comparing bytes demands exactly this error, and also tells 0
  // from -0. Just the first row of the means is compared.
  EXPECT_EQ(std::memcmp(means[0], expected, sizeof expected), 0);
}

// Also for integers whose sums exceed 2^24.
TEST(Box, FloatSumsStartAnewInEveryPart) {
  // Turns a part's sums into results. The summation order is up to CarriedSums, and the way of
  // scaling and rounding to finish, so that the formats below can combine them freely.
  const auto means = [](const Sums& sums, const Mask& mask, auto finish) {
    const float scale = 1 / static_cast<float>(mask.width * mask.height);
    Sums results = sums;
    for (auto& row : results) {
      for (float& sum : row) sum = finish(sum, scale);
    }
    return results;
  };
  const auto scaled = [](float sum, float scale) { return sum * scale; };
  // Rounds halves to even and then clamps. The bounds are captured by value, since the returned
  // lambda outlives this call.
  const auto rounded = [](float low, float high) {
    return
        [=](float sum, float scale) { return std::clamp(std::nearbyint(sum * scale), low, high); };
  };
  // Adds the half within the fused operation, so that product and half are rounded once. The clamp
  // applies to the shifted range, and the offset comes off last: with 32768, the range from 0 to
  // 65535 becomes -32768 to 32767.
  const auto roundedHalfUp = [](float offset) {
    return [=](float sum, float scale) {
      return std::clamp(std::floor(std::fma(sum, scale, 0.5f)), 0.0f, 65535.0f) - offset;
    };
  };
  // The unnamed first argument only carries the pixel type, because a lambda's template parameter
  // can't be given in a plain call.
  const auto expect = [&]<typename T>(T, int channels, int processed, const Mask& mask,
                                      const CarriedSums& sums, auto finish, auto call) {
    for (int type : {0xF0, 0x03, 0x91}) {
      for (NuqSize size : {NuqSize{45, 31}, {53, 48}, {7, 5}}) {
        // A guard page behind each row uses up memory mappings, whose number is limited.
        const bool hasGuards = size.height + mask.height < 50;
        // With 31 rows, a mask of 17 rows still gets guards (48), but one of 20 doesn't (51).
        expectParts<T, T>(
            {size.width, size.height, hasGuards ? Placement::EndsAtGuard : Placement::OddAddress},
            mask, type, channels, processed,
            [&](const Part& part, const PixelAt& at) {
              return means(sums(part, mask, at), mask, finish);
            },
            call);
      }
    }
  };
  for (const Mask& mask :
       {Mask(3, 2), Mask(1, 1), Mask(2, 2), Mask(4, 5), Mask(5, 3), Mask(7, 1), Mask(17, 4)}) {
    // Three channels of floats follow another order under masks of 3, 5 and 7 columns than under
    // other widths. Four channels have no such exception.
    const bool isShort = mask.width == 3 || mask.width == 5 || mask.width == 7;
    expect(0.0f, 3, 3, mask, {.isDirect = isShort}, scaled, BOX(32f, C3));
    expect(0.0f, 4, 4, mask, {}, scaled, BOX(32f, C4));
    expect(0.0f, 4, 3, mask, {}, scaled, BOX(32f, AC4));
  }
  for (const Mask& mask : {Mask(17, 16), Mask(18, 17), Mask(19, 20), Mask(32, 12), Mask(1, 260)}) {
    // All masks here have more than 256 pixels. From 257 on, white unsigned 16-bit pixels sum to
    // over 2^24 (257 * 65535 = 16842495), where floats can't represent every integer and the order
    // of additions shows.
    const CarriedSums byFours{.isByFours = true, .startsInPairs = true},
        inLanes{.startsInLanes = true};
    expect(uint16_t{}, 1, 1, mask, byFours, rounded(0, 65535), BOX(16u, C1));
    expect(int16_t{}, 1, 1, mask, byFours, rounded(-32768, 32767), BOX(16s, C1));
    expect(int16_t{}, 3, 3, mask, {}, rounded(-32768, 32767), BOX(16s, C3));
    expect(uint16_t{}, 4, 3, mask, inLanes, roundedHalfUp(0), BOX(16u, AC4));
    // The offset given to the sums and the one given to the rounding belong together: the rounding
    // takes off what the sums contain for each pixel. Changing one without the other shifts all
    // means.
    expect(int16_t{}, 4, 4, mask, {.startsInLanes = true, .offset = 32768}, roundedHalfUp(32768),
           BOX(16s, C4));
  }
}

// Compares results in place with others. Regions that aren't larger than the mask are copied whole,
// and the edges of all others are copied first.
template <typename T, typename Call>
void expectSameInPlace(int channels, int processed, Call call) {
  // Together with the sizes below, these reach both ways of copying. For example, 6 x 4 is larger
  // than 3 x 3 in both directions, but not larger than 4 x 5, while 50 x 45 exceeds each mask.
  for (const Mask& mask :
       {Mask(1, 1), Mask(3, 3), Mask(4, 5), Mask(2, 2), Mask(7, 1), Mask(1, 6), Mask(18, 17)}) {
    for (NuqSize size : {NuqSize{1, 1}, {6, 4}, {5, 17}, {12, 9}, {50, 45}, {1, 90}, {300, 1}}) {
      for (int type : {0x01, 0x03, 0x06, 0x56, 0xA3, 0xF0}) {
        Neighbourhood<T> src(
            {size.width, size.height, Placement::OddAddress}, channels, mask, type);
        TestImage<T> dst({size.width, size.height, Placement::OddAddress}, channels);
        // Copied before the calls, with all pixels around the region. Filtering to dst must also
        // come first, as the call in place overwrites its source.
        TestImage<T> expected = src.image();
        ASSERT_EQ(call(src, src.pixels(), src.step(), dst.pixels(), dst.step(), size, sizeOf(mask)),
                  nuqOk);
        // On sides whose border is in memory, the image has extra pixels before the region, so the
        // region's origin is shifted by the mask's left or top. On other sides the region starts
        // at the image's edge.
        const int left = (type & nuqBorderInMemoryLeft) != 0 ? static_cast<int>(mask.left) : 0;
        const int top = (type & nuqBorderInMemoryTop) != 0 ? static_cast<int>(mask.top) : 0;
        dst.forEach(
            [&](int x, int y, int c) { expected.set(x + left, y + top, c, dst.at(x, y, c)); },
            processed);
        T* const pixels = const_cast<T*>(src.pixels());
        // The source's step only matters if the region isn't larger than the mask.
        const bool isLarge = size.width > mask.width && size.height > mask.height;
        // A step of 1 is far too small for these rows, so results can only be right if the filter
        // doesn't use it. This also holds for small regions if all borders are in memory.
        const int sourceStep = type == nuqBorderInMemoryAll || isLarge ? 1 : src.step();
        ASSERT_EQ(call(src, pixels, sourceStep, pixels, src.step(), size, sizeOf(mask)), nuqOk);
        ASSERT_SAME_IMAGE(src.image(), expected)
            << nameOf(mask) << ", " << size.width << " x " << size.height << ", border " << type
            << ", " << channels << " channels";
      }
    }
  }
}

// Takes both pointers and steps as parameters, unlike BOX, so that the same lambda can write to
// another image or to the source.
#define EXPECT_IN_PLACE(code, T, layout)                                                          \
  expectSameInPlace<T>(                                                                           \
      layout.channels, layout.processed,                                                          \
      [](auto& src, const T* from, int fromStep, T* to, int toStep, NuqSize size, NuqSize mask) { \
        ExactBuffer buffer(bufferSize(size, mask, nuqDataType##code, layout.channels));           \
        return nuqiFilterBoxBorder_##code##_##layout##R(                                          \
            from, fromStep, to, toStep, size, mask, src.type(), src.value(), buffer.data());      \
      });

TEST(Box, GivesTheSameResultsInPlace) {
  EXPECT_IN_PLACE(8u, uint8_t, C1);
  EXPECT_IN_PLACE(8u, uint8_t, AC4);
  EXPECT_IN_PLACE(16u, uint16_t, C1);
  EXPECT_IN_PLACE(16s, int16_t, C3);
  EXPECT_IN_PLACE(16u, uint16_t, AC4);
  EXPECT_IN_PLACE(32f, float, C1);
  EXPECT_IN_PLACE(32f, float, C3);
  EXPECT_IN_PLACE(32f, float, AC4);
}

// An infinity or a large value must not affect windows that it isn't in.
TEST(Box, FourChannelsUnder3x3SumEachWindowOnItsOwn) {
  const Mask mask(3, 3);
  // Computes each window afresh, first down the columns and then across. A running sum would
  // subtract an infinity from itself once it leaves the window, and the resulting NaN would stay
  // in all later sums. The brackets fix the order, which matters because float addition isn't
  // associative.
  const auto rule = [](const Part& part, const PixelAt& at) {
    Sums means(part.height, std::vector<float>(part.width));
    for (int y = 0; y < part.height; ++y) {
      for (int x = 0; x < part.width; ++x) {
        const auto column = [&](int i) {
          return (at(x + i, y) + at(x + i, y + 1)) + at(x + i, y + 2);
        };
        means[y][x] = ((column(0) + column(1)) + column(2)) * (1 / 9.0f);
      }
    }
    return means;
  };
  for (int type : {0xF0, 0x03}) {
    expectParts<float, float>(
        {19, 12, Placement::OddAddress}, mask, type, 4, 4, rule, BOX(32f, C4));
    expectParts<float, float>(
        {19, 12, Placement::OddAddress}, mask, type, 4, 3, rule, BOX(32f, AC4));
  }
}

TEST(Box, WhiteStaysWhiteUnderLargeMasks) {
  const int height = 600;
  std::vector<uint16_t> white(4 * height, 65535), means = white;
  // One column of 600 pixels under a mask just as high: each sum is 600 * 65535 = 39321000, beyond
  // 2^24. The step of 8 bytes is one pixel of four channels.
  std::vector<uint8_t> buffer(bufferSize({1, height}, {1, height}, nuqDataType16u, 4));
  EXPECT_EQ(nuqiFilterBoxBorder_16u_C4R(white.data(), 8, means.data(), 8, {1, height}, {1, height},
                                        nuqBorderReplicate, nullptr, buffer.data()),
            nuqOk);
  EXPECT_EQ(means, white);
  // The largest 16-bit sum, sums just beyond it, and one that isn't exact in floats.
  for (NuqSize mask : {NuqSize{1, 257}, {2, 129}, {9, 29}, {9, 300}, {300, 300}}) {
    // The same 60 bytes serve as 60 pixels of one channel and as 20 pixels of three. The first
    // mask has 257 pixels, and 257 * 255 is exactly 65535. The next one has 258 and reaches 65790.
    const std::vector<uint8_t> white(3 * 20, 255);
    std::vector<uint8_t> means(white.size());
    std::vector<uint8_t> buffer(bufferSize({60, 1}, mask, nuqDataType8u, 3));
    nuqiFilterBoxBorder_8u_C1R(white.data(), 60, means.data(), 60, {60, 1}, mask,
                               nuqBorderReplicate, nullptr, buffer.data());
    EXPECT_EQ(means, white) << mask.width << " x " << mask.height;
    // Cleared so that the second comparison can't succeed with the results of the first call.
    means.assign(means.size(), 0);
    nuqiFilterBoxBorder_8u_C3R(white.data(), 60, means.data(), 60, {20, 1}, mask,
                               nuqBorderReplicate, nullptr, buffer.data());
    EXPECT_EQ(means, white) << mask.width << " x " << mask.height;
  }
}

// The expected means of doubles. Rows are summed first, in an order that depends on the mask's
// width, and then columns.
class DoubleMeans {
 public:
  using PixelAt = std::function<double(int x, int y)>;

  // Here at(x, y) counts from the first pixel of the first window, not from the anchor. The region
  // needs mask.height - 1 rows more than it has results.
  static std::vector<std::vector<double>> of(NuqSize region, NuqSize mask, const PixelAt& at) {
    const double scale = 1 / (static_cast<double>(mask.width) * mask.height);
    std::vector<std::vector<double>> rows, means;
    std::vector<double> running(region.width);
    const int end = region.height + mask.height - 1;
    for (int y = 0; y < end; ++y) {
      rows.push_back(row(region.width, mask, y == end - 1, [&](int x) { return at(x, y); }));
      const int result = y - mask.height + 1;
      if (result >= 0) means.emplace_back();
      for (int x = 0; x < region.width; ++x) {
        // Between rows, running[x] holds the sum of the last mask.height - 1 rows. For a height of
        // 2, row 0 is just stored, row 1 gives the first mean from r1 + r0, and r0 is then
        // subtracted from that total, with its rounding error, before row 2 is added.
        const double total = y == 0 ? rows[y][x] : rows[y][x] + running[x];
        if (result >= 0) means[result].push_back(scale * total);
        running[x] = result >= 0 && mask.height > 1 ? total - rows[result][x] : total;
        // With a single row, nothing may be carried over: each mean comes from its own row.
        if (mask.height == 1) running[x] = 0;
      }
    }
    return means;
  }

 private:
  // Sums every window of one row, where h[x] belongs to the window that starts at s(x). Later sums
  // may build on earlier ones in h, so x has to ascend.
  static std::vector<double> row(int width, NuqSize mask, bool isLast,
                                 const std::function<double(int)>& s) {
    const int count = mask.width;
    std::vector<double> h;
    for (int x = 0; x < width; ++x) {
      // A running sum: the first window is added from left to right, and each further one drops a
      // pixel before it takes in the next. For two columns, h[1] = (h[0] - s(0)) + s(2).
      if (count <= 2 || mask.height == 1) {
        double sum = 0;
        for (int i = 0; i < count - 1; ++i) sum += s(i);
        h.push_back(x == 0 ? sum + s(count - 1) : (h[x - 1] - s(x - 1)) + s(x - 1 + count));
      } else if (count == 3) {
        h.push_back((s(x) + s(x + 1)) + s(x + 2));
      } else if (count == 5) {
        h.push_back(((s(x) + s(x + 1)) + (s(x + 2) + s(x + 3))) + s(x + 4));
      } else {
        h.push_back(stepOfTwo(x, count, isLast, s, h));
      }
    }
    return h;
  }

  // Derives a sum from the one two pixels before, so even and odd positions form separate chains
  // of rounding errors. Two pixels leave and two enter. In the last row, the entering pair is
  // added up first; in others, one pixel enters before the subtractions and one after them.
  static double stepOfTwo(int x, int count, bool isLast, const std::function<double(int)>& s,
                          const std::vector<double>& h) {
    // The number of leading pixels that p covers for the first two windows. The remaining one or
    // two are added in the return statement.
    const int before = isLast ? count - 2 : count - 1;
    double p = 0;
    if (x >= 2) {
      p = isLast ? (h[x - 2] - s(x - 1)) - s(x - 2)
                 : ((h[x - 2] + s(x - 2 + count)) - s(x - 1)) - s(x - 2);
    } else {
      const bool isPair = isLast && count % 2 == 0;
      // For six columns in the last row, p is (s2 + s3) + (s0 + s1), to which s4 + s5 is added. In
      // other rows, p is (s3 + s4) + (s0 + (s1 + s2)), and s5 follows. With seven columns, those
      // rows also have a single s5 left over, which is added to p before s6.
      p = isPair ? s(x) + s(x + 1) : s(x) + (s(x + 1) + s(x + 2));
      int i = isPair ? 2 : 3;
      for (; i + 1 < before; i += 2) p = (s(x + i) + s(x + i + 1)) + p;
      if (i < before) p += s(x + i);
    }
    return isLast ? (s(x + count - 2) + s(x + count - 1)) + p : s(x + count - 1) + p;
  }
};

TEST(Box, DoublesFollowTheSummationOrder) {
  for (int width = 1; width <= 11; ++width) {
    for (int height : {1, 2, 5}) {
      for (const Geometry& geometry : wholeStepGeometries({1, 2, 5, 12})) {
        Mask mask(width, height);
        // The anchor is the mask's top right pixel, so a window extends to the left and downwards.
        // It must match the anchor {width - 1, 0} passed to the filter below. The lambda for the
        // means undoes the shift, because DoubleMeans counts from the window's start.
        mask.left = width - 1;
        mask.top = 0;
        Neighbourhood<double> src(geometry, 1, mask, nuqBorderInMemoryAll);
        TestImage<double> dst(geometry, 1), expected = dst;
        const auto means = DoubleMeans::of(dst.size(), {width, height}, [&](int x, int y) {
          return src.at(x - static_cast<int>(mask.left), y);
        });
        expected.forEach([&](int x, int y, int c) { expected.set(x, y, c, means[y][x]); });
        ASSERT_EQ(nuqiFilterBox_64f_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                        dst.size(), {width, height}, {width - 1, 0}),
                  nuqOk);
        ASSERT_SAME_IMAGE(dst, expected) << geometry << ", mask " << width << " x " << height;
      }
    }
  }
  double pixels[8] = {}, mean = 0;
  const auto filter =
      [&](const double* src, int srcStep, int dstStep, NuqSize region, NuqSize mask) {
        return nuqiFilterBox_64f_C1R(src, srcStep, &mean, dstStep, region, mask, {0, 0});
      };
  // Arguments of which several are invalid pin down the order of the checks: a null pointer is
  // reported before an empty region, and in the next line an empty mask before steps of 0.
  EXPECT_EQ(filter(nullptr, 0, 0, {0, 1}, {1, 1}), nuqErrNullPointer);
  EXPECT_EQ(filter(pixels, 0, 0, {1, 1}, {1, 0}), nuqErrSize);
  // One result under three columns reads 3 doubles, or 24 bytes, from each row and writes 8. Steps
  // one byte short of these are errors, and the exact ones are accepted.
  EXPECT_EQ(filter(pixels, 23, 8, {1, 1}, {3, 2}), nuqErrStep);
  EXPECT_EQ(filter(pixels, 24, 7, {1, 1}, {3, 2}), nuqErrStep);
  EXPECT_EQ(filter(pixels, 24, 8, {1, 1}, {3, 2}), nuqOk);
  // A row of 2^28 doubles takes 2^31 bytes, one more than an int can hold. In 32 bits the size
  // would wrap to a negative number, and any step would seem large enough.
  EXPECT_EQ(filter(pixels, 24, 8, {1 << 28, 1}, {3, 2}), nuqErrStep);
}

// Float sums are loaded in full registers, but what the buffer held before must not take part in
// calculations.
TEST(Box, DoesNotTrap) {
  // Rows of 21 pixels have 63 floats in three channels or 21 values in one. Neither is a multiple
  // of four, so the last register of a row is only partly filled.
  const NuqSize size = {21, 4}, mask = {30, 30};
  const std::vector<float> src(63 * 4, 1.0f), border(3);
  const std::vector<uint16_t> integers(21 * 4, 0xFFFF);
  const uint16_t black = 0;
  std::vector<float> dst(63 * 4);
  std::vector<uint16_t> means(21 * 4);
  constexpr uint32_t signallingNaN = 0x7FA00000;
  const auto expectQuiet = [&](NuqDataType type, int channels, auto call) {
    int32_t bytes = 0;
    nuqiFilterBoxBorderGetBufferSize(size, mask, type, channels, &bytes);
    // Stored as integers, so that filling the buffer involves no float operation that could trap
    // or quiet the NaNs. Adding 1 makes up for the bytes that the division drops.
    std::vector<uint32_t> buffer(bytes / 4 + 1, signallingNaN);
    // Declared after the setup, so that it covers the filter call and ends with this lambda.
    const FloatScope scope(traps);
    EXPECT_EQ(call(buffer.data()), nuqOk);
  };
  expectQuiet(nuqDataType32f, 3, [&](void* buffer) {
    return nuqiFilterBoxBorder_32f_C3R(
        src.data(), 252, dst.data(), 252, size, mask, nuqBorderReplicate, border.data(), buffer);
  });
  expectQuiet(nuqDataType16u, 1, [&](void* buffer) {
    return nuqiFilterBoxBorder_16u_C1R(
        integers.data(), 42, means.data(), 42, size, mask, nuqBorderReplicate, &black, buffer);
  });
}

TEST(Box, ReportsTheBufferSize) {
  EXPECT_EQ(bufferSize({1, 1}, {1, 1}, nuqDataType8u, 1), 124);
  EXPECT_EQ(bufferSize({6, 6}, {3, 3}, nuqDataType8u, 1), 576);
  EXPECT_EQ(bufferSize({6, 2}, {3, 3}, nuqDataType8u, 1), 480);
  EXPECT_EQ(bufferSize({6, 6}, {3, 3}, nuqDataType16u, 1), 656);
  EXPECT_EQ(bufferSize({4, 4}, {2, 2}, nuqDataType8u, 3), 848);
  EXPECT_EQ(bufferSize({4, 4}, {2, 2}, nuqDataType32f, 1), 364);
  // In these four calls, each one corrects the argument that the previous one was rejected for and
  // leaves the later ones invalid. This fixes the order of the checks: region, mask, data type,
  // channels.
  EXPECT_EQ(bufferSize({0, 1}, {0, 1}, nuqDataType32s, 2), nuqErrSize);
  EXPECT_EQ(bufferSize({1, 1}, {0, 1}, nuqDataType32s, 2), nuqErrMaskSize);
  EXPECT_EQ(bufferSize({1, 1}, {1, 1}, nuqDataType32s, 2), nuqErrDataType);
  EXPECT_EQ(bufferSize({1, 1}, {1, 1}, nuqDataType32f, 2), nuqErrChannelCount);
  // Sizes that overflow don't wrap around to small ones.
  EXPECT_EQ(bufferSize({2, 1 << 29}, {1 << 29, 1}, nuqDataType32f, 4), nuqErrSizeOverflow);
  // Here 64 bits aren't enough either if signed: width times height times four channels is just
  // under 2^64.
  EXPECT_EQ(bufferSize({INT32_MAX, INT32_MAX}, {INT32_MAX, INT32_MAX}, nuqDataType8u, 4),
            nuqErrSizeOverflow);
  EXPECT_EQ(nuqiFilterBoxBorderGetBufferSize({1, 1}, {1, 1}, nuqDataType8u, 1, nullptr),
            nuqErrNullPointer);
}

}  // namespace
}  // namespace nuqi::test
