/*
 * Checks median filters against medians that are computed one pixel at a time from all values
 * under the mask. Four helpers share this work: expectMedians() covers borders and channel
 * layouts, expectOneChannel() in-place calls, expectInMemory() functions without borders, and
 * expectInWindows() single results beside NaNs. References are copied from an image before the
 * filter runs, so writes outside the processed pixels are found as well. Most helpers pass a
 * buffer of exactly the reported size. The last tests check buffer sizes and the order in which
 * arguments are rejected.
 */
#include <nuqi/median.h>

#include <bit>
#include <cfenv>
#include <cmath>

#include "filter/median_small.h"
#include "filter/median_sorted.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/many_sizes.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

template <typename At>
auto medianAt(const Mask& mask, At at) {
  std::vector<decltype(at(0, 0))> values;
  for (int y = 0; y < mask.height; ++y) {
    for (int x = 0; x < mask.width; ++x) {
      values.push_back(at(x - static_cast<int>(mask.left), y - static_cast<int>(mask.top)));
    }
  }
  // Rounding down gives the middle of an odd count: index 4 of 9 values. All masks here have odd
  // sides, so the median is one of the pixels.
  const auto middle = values.begin() + static_cast<int64_t>(values.size()) / 2;
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

// The smallest masks have networks of their own. Of the others, those with sides of up to nine and
// those of up to 65 pixels are sorted, and larger ones are counted in histograms. So are bytes in
// narrow images, and more than 33 doubles in images that aren't narrow.
const Mask masks[] = {
    {1, 1}, {1, 3}, {3, 1},  {1, 5},  {5, 1},  {3, 3},  {5, 5},   {3, 5},  {7, 7}, {9, 3},
    {9, 9}, {1, 9}, {27, 1}, {11, 3}, {13, 3}, {5, 13}, {13, 11}, {3, 67}, {67, 1}};

const Mask someMasks[] = {{3, 1}, {1, 5}, {3, 3}, {5, 5}, {7, 7}, {13, 11}};

// The mask array is passed by reference, so that its length is deduced.
template <typename T, size_t count>
void expectMedians(
    const char* name, const Mask (&sides)[count], NuqDataType type, int channels, int processed,
    Callable<NuqStatus(Neighbourhood<T>&, TestImage<T>&, NuqSize mask, void* buffer)> call) {
  // With one channel, steps must be a multiple of the element size.
  std::vector<Placement> placements = {
      Placement::EndsAtGuard, Placement::Contiguous, Placement::BottomUp};
  // Single bytes can have any step, so they get the odd placement even with one channel.
  if (channels > 1 || sizeof(T) == 1) placements.push_back(Placement::OddAddress);
  for (const Mask& mask : sides) {
    // The reference collects all values under the mask again for each pixel, so masks of more than
    // 50 pixels only run on two small sizes. With 9 pixels, one image has 51 rows and so goes
    // beyond the first band of 48.
    const int64_t pixels = mask.width * mask.height;
    expectFiltered<T, T>(
        {.mask = mask,
         .kinds = {nuqBorderReplicate, nuqBorderConstant},
         .channels = channels,
         .processed = processed,
         .name = name + std::to_string(mask.width) + " x " + std::to_string(mask.height),
         // Under 3 x 3 masks, the first and last 32 bytes of rows are processed separately, in
         // bands of 48 rows.
         .sizes = pixels > 50 ? std::vector<NuqSize>{{3, 2}, {70, 3}}
                              : std::vector<NuqSize>{{1, 1},
                                                     {2, 3},
                                                     {5, 4},
                                                     {11, 3},
                                                     {17, pixels == 9 ? 51 : 9},
                                                     {70, 4}},
         .placements = placements},
        [&](const auto& at, int x, int y, int c) {
          // Shifts the offsets to the pixel, so medianAt() needs no knowledge of the image.
          return medianAt(mask, [&](int dx, int dy) { return at(x + dx, y + dy, c); });
        },
        [&](auto& src, auto& dst) {
          const NuqSize maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
          int32_t size = 0;
          EXPECT_EQ(
              nuqiFilterMedianBorderGetBufferSize(dst.size(), maskSize, type, channels, &size),
              nuqOk);
          // Allocated for each call, with the size reported for just this region.
          ExactBuffer buffer(size);
          return call(src, dst, maskSize, buffer.data());
        });
    // A fatal failure only leaves the function that it occurs in, so the loop has to stop by
    // itself.
    if (testing::Test::HasFatalFailure()) return;
  }
}

#define EXPECT_FORM(code, T, layout, masks, border)                                                \
  expectMedians<T>(#code " " #layout ", ", masks, nuqDataType##code, layout.channels,              \
                   layout.processed, [](auto& src, auto& dst, NuqSize maskSize, void* buffer) {    \
                     return nuqiFilterMedianBorder_##code##_##layout##R(                           \
                         src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), maskSize, \
                         src.type(), border, buffer);                                              \
                   });
// One channel and AC4 run with all masks, the other layouts with the shorter list.
#define EXPECT_TYPE(code, T)                       \
  EXPECT_FORM(code, T, C1, masks, src.value()[0])  \
  EXPECT_FORM(code, T, C3, someMasks, src.value()) \
  EXPECT_FORM(code, T, C4, someMasks, src.value()) \
  EXPECT_FORM(code, T, AC4, masks, src.value())

TEST(Median, IsTheMiddleValueUnderTheMask) {
  EXPECT_TYPE(8u, uint8_t);
  EXPECT_TYPE(16u, uint16_t);
  EXPECT_TYPE(16s, int16_t);
  EXPECT_FORM(32f, float, C1, masks, src.value()[0]);
}

// Filters one channel into another image and in place.
template <typename T, typename Call>
void expectOneChannel(NuqDataType type, const Mask& mask, NuqSize size, Call call) {
  const NuqSize maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
  Neighbourhood<T> src(
      {size.width, size.height, Placement::EndsAtGuard}, 1, mask, nuqBorderReplicate);
  // Three images with the same layout: the source, which the second call overwrites, the
  // destination of the first call and the reference. This is why all of them can use the source's
  // step.
  TestImage<T> expected = src.image(), dst = expected;
  // The reference must be complete before any call, as the in-place call destroys the pixels that
  // it is computed from.
  expected.forEach([&](int x, int y, int) {
    expected.set(x, y, 0, medianAt(mask, [&](int dx, int dy) { return src.at(x + dx, y + dy); }));
  });
  int32_t bytes = 0;
  nuqiFilterMedianBorderGetBufferSize(size, maskSize, type, 1, &bytes);
  ExactBuffer buffer(bytes);
  // The in-place call comes last, because the other one needs the source unchanged.
  for (T* pixels : {dst.pixels(), src.image().pixels()}) {
    EXPECT_EQ(call(src.pixels(), src.step(), pixels, src.step(), size, maskSize, nuqBorderReplicate,
                   0, buffer.data()),
              nuqOk);
  }
  // A lambda, so the text is only put together when a comparison fails.
  const auto name = [&] {
    return testing::Message() << maskSize.width << " x " << maskSize.height << ", " << size.width
                              << " x " << size.height;
  };
  ASSERT_SAME_IMAGE(dst, expected) << name();
  ASSERT_SAME_IMAGE(src.image(), expected) << "in place, " << name();
}

TEST(Median, SingleChannelsCanBeFilteredInPlace) {
  for (const Mask& mask : masks) {
    for (NuqSize size : {NuqSize{1, 1}, {3, 9}, {40, 13}, {300, 2}, {2, 300}}) {
      expectOneChannel<uint8_t>(nuqDataType8u, mask, size, nuqiFilterMedianBorder_8u_C1R);
      expectOneChannel<uint16_t>(nuqDataType16u, mask, size, nuqiFilterMedianBorder_16u_C1R);
      expectOneChannel<float>(nuqDataType32f, mask, size, nuqiFilterMedianBorder_32f_C1R);
    }
  }
}

// With growing masks, counts need larger types, and small buffers have no room for histograms at
// all.
TEST(Median, SupportsLargeMasks) {
  // The masks have 1275, 257, 65535, 66045, 301 and 70001 pixels. 257 is too many for an 8-bit
  // count, and 65535 is the largest 16-bit one, which the fourth and the last mask exceed.
  const Mask large[] = {{255, 5}, {1, 257}, {255, 257}, {259, 255}, {301, 1}, {70001, 1}};
  for (const Mask& mask : large) {
    for (NuqSize size : {NuqSize{1, 1}, {5, 2}}) {
      expectOneChannel<uint8_t>(nuqDataType8u, mask, size, nuqiFilterMedianBorder_8u_C1R);
      expectOneChannel<int16_t>(nuqDataType16s, mask, size, nuqiFilterMedianBorder_16s_C1R);
      expectOneChannel<float>(nuqDataType32f, mask, size, nuqiFilterMedianBorder_32f_C1R);
    }
  }
  // Tiles of ranked types have sides of up to 256 or 65536 pixels, including those around the
  // results.
  for (int side : {115, 117, 127, 129}) {
    for (const Mask& mask : {Mask(side, 3), Mask(3, side)}) {
      const NuqSize size = mask.width == side ? NuqSize{side + 24, 1} : NuqSize{1, side + 24};
      expectOneChannel<uint16_t>(nuqDataType16u, mask, size, nuqiFilterMedianBorder_16u_C1R);
      expectOneChannel<float>(nuqDataType32f, mask, size, nuqiFilterMedianBorder_32f_C1R);
    }
  }
  // With this many results, several pixels of the ranked types share a byte.
  expectOneChannel<uint8_t>(nuqDataType8u, {13, 3}, {700, 2}, nuqiFilterMedianBorder_8u_C1R);
  expectOneChannel<float>(nuqDataType32f, {101, 101}, {30, 20}, nuqiFilterMedianBorder_32f_C1R);
  // An array of one mask, since expectMedians() takes its masks as an array.
  const Mask wide[] = {{301, 3}};
  EXPECT_FORM(8u, uint8_t, C3, wide, src.value());
}

// Medians don't change a monotonic line, so no reference needs to be computed. The line is
// processed in several tiles.
TEST(Median, SupportsTheLongestLinesThatCanBeRanked) {
  // With side + 24 results, a mask of 32755 needs 65533 pixels and one of 32757 needs 65537, just
  // below and above the limit of 65536. The line has three times as many results.
  for (int side : {32755, 32757, 32767}) {
    const int count = 3 * (side + 24);
    std::vector<uint16_t> line(count), results(count);
    // Values fall by one every two pixels, so there are equal neighbours. The line has at most
    // 98373 pixels, so the largest value is 49186 and fits into 16 bits.
    for (int i = 0; i < count; ++i) line[i] = static_cast<uint16_t>((count - i) / 2);
    for (const bool isRow : {true, false}) {
      const NuqSize size = isRow ? NuqSize{count, 1} : NuqSize{1, count};
      const NuqSize mask = isRow ? NuqSize{side, 1} : NuqSize{1, side};
      int32_t bytes = 0;
      nuqiFilterMedianBorderGetBufferSize(size, mask, nuqDataType16u, 1, &bytes);
      ExactBuffer buffer(bytes);
      // Steps are in bytes, and each pixel has two. For a column, the width is 1 and the step 2.
      nuqiFilterMedianBorder_16u_C1R(line.data(), size.width * 2, results.data(), size.width * 2,
                                     size, mask, nuqBorderReplicate, 0, buffer.data());
      // Replicated ends keep the extended line monotonic, so even there the middle value is the
      // pixel itself.
      EXPECT_TRUE(results == line) << mask.width << " x " << mask.height;
    }
  }
}

// The other functions don't support in-place calls. Results are then undefined, but nothing outside
// the region and the buffer may be written.
TEST(Median, UnsupportedInPlaceCallsStayInsideRegionAndBuffer) {
  for (const Mask& mask : masks) {
    const NuqSize size = {40, 13},
                  maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
    int32_t bytes = 0;
    nuqiFilterMedianBorderGetBufferSize(size, maskSize, nuqDataType8u, 3, &bytes);
    ExactBuffer buffer(bytes);
    // The guard after the image and the exact buffer reveal stray accesses. The results aren't
    // compared.
    TestImage<uint8_t> image({size.width, size.height, Placement::EndsAtGuard}, 3);
    EXPECT_EQ(
        nuqiFilterMedianBorder_8u_C3R(image.pixels(), image.step(), image.pixels(), image.step(),
                                      size, maskSize, nuqBorderReplicate, nullptr, buffer.data()),
        nuqOk);
    // The size for a region of 1 x 1 is used for 200 x 3 pixels below, so it must not depend on
    // the region.
    nuqiFilterMedianGetBufferSize_64f({1, 1}, maskSize, 1, &bytes);
    ExactBuffer small(bytes);
    // All pixels under the mask are in memory, as this function has no border handling.
    Neighbourhood<double> src({200, 3, Placement::EndsAtGuard}, 1, mask, nuqBorderInMemoryAll);
    auto* const pixels = const_cast<double*>(src.pixels());
    const int step = static_cast<int>(src.step());
    EXPECT_EQ(nuqiFilterMedian_64f_C1R(pixels, step, pixels, step, {200, 3}, maskSize,
                                       {maskSize.width / 2, maskSize.height / 2}, small.data()),
              nuqOk);
  }
}

// Among equal values and beside a NaN, the networks' results depend on the order of their operands.
// Floats of one channel have several orders.
template <typename T>
struct Window {
  // The region decides which order of operands applies to the pixel at x, y, whose window holds
  // the values row by row.
  Mask mask;
  NuqSize region;
  int x, y;
  std::vector<T> values;
  T expected;
  NuqBorderType type = nuqBorderInMemoryAll;
  bool isInPlace = false;
};

template <typename T, typename Call>
void expectInWindows(const std::vector<Window<T>>& windows, Call call) {
  for (const auto& [mask, region, x, y, values, expected, type, isInPlace] : windows) {
    // Leaves two pixels around the region, enough for masks of up to 5 x 5. The pixel at 0, 0 has
    // index 2 * 40 + 2 = 82.
    constexpr int step = 40, reach = 2;
    std::vector<T> image(step * step), results(step * step);
    const auto place = [](int column, int row) { return (row + reach) * step + column + reach; };
    const int width = static_cast<int>(mask.width), height = static_cast<int>(mask.height);
    // Puts the window around the pixel. In a 3 x 3 mask, value 5 is in column 2 and row 1, so it
    // lands at x + 1, y. The rest of the image stays 0, so only this one result is checked.
    for (int i = 0; i < width * height; ++i) {
      image[place(x - width / 2 + i % width, y - height / 2 + i / width)] = values[i];
    }
    std::vector<uint8_t> buffer(100000);
    T* const src = &image[place(0, 0)];
    T* const dst = isInPlace ? src : &results[place(0, 0)];
    EXPECT_EQ(call(src, step * sizeof(T), dst, region, NuqSize{width, height}, type, buffer.data()),
              nuqOk);
    const T found = dst[y * step + x];
    // A NaN differs from itself, so two NaNs count as equal here.
    EXPECT_TRUE(found == expected || (found != found && expected != expected))
        << width << " x " << height << " at " << x << ", " << y << " of " << region.width << " x "
        << region.height << ": " << found << ", not " << expected;
  }
}

TEST(Median, ResultsBesideNaNsDependOnTheFixedOrderOfOperands) {
  const float nan = std::nanf("");
  // Pairs with the same values differ only in the region. Rows of eight columns use another order
  // than the columns left over, so 1, 2, NaN gives 2 in a row of 8 but 1 in a row of 7.
  std::vector<Window<float>> floats = {
      {{1, 3}, {8, 1}, 0, 0, {1, 2, nan}, 2},
      {{1, 3}, {7, 1}, 0, 0, {1, 2, nan}, 1},
      {{3, 1}, {8, 1}, 0, 0, {nan, 1, 2}, nan},
      {{3, 1}, {7, 1}, 0, 0, {nan, 1, 2}, 2},
      // The outermost columns are parts of their own, so eight columns remain for the inside.
      {{3, 1}, {10, 2}, 8, 0, {nan, 1, 2}, nan, nuqBorderReplicate},
      {{5, 1}, {8, 1}, 0, 0, {1, 3, 2, 4, nan}, 3},
      {{1, 5}, {8, 6}, 0, 4, {1, 2, 3, 4, nan}, nan},
      {{1, 5}, {8, 6}, 0, 5, {1, 2, 3, 4, nan}, 2},
      {{1, 5}, {8, 6}, 0, 5, {1, 2, 3, 4, nan}, nan, nuqBorderInMemoryAll, true}};
  // 19 columns are two groups of eight and a rest of three. The three windows show that the first
  // group, the second and the rest differ from each other.
  for (int x = 0; x < 19; ++x) {
    const bool isFirst = x < 8, isLast = x >= 16;
    floats.push_back({{3, 3}, {19, 1}, x, 0, {1, 2, 3, 4, 5, 6, nan, 7, 8}, isFirst ? nan : 4});
    floats.push_back({{3, 3}, {19, 1}, x, 0, {1, 2, 3, nan, 5, 6, 4, 7, 8}, isFirst ? 4 : nan});
    floats.push_back({{3, 3}, {19, 1}, x, 0, {1, 2, 3, 4, 5, nan, 6, 7, 8}, isLast ? 5.0f : 6});
  }
  expectInWindows(floats, [](auto src, int step, auto dst, NuqSize region, NuqSize mask,
                             NuqBorderType type, uint8_t* buffer) {
    return nuqiFilterMedianBorder_32f_C1R(src, step, dst, step, region, mask, type, 0, buffer);
  });
  const double wideNan = std::nan("");
  // Doubles have other orders. In columns these change from one row to the next, so the same
  // values are expected to give different results in rows 0 and 1.
  expectInWindows<double>(
      {{{3, 1}, {1, 1}, 0, 0, {wideNan, 1, 2}, 2},
       {{5, 1}, {1, 1}, 0, 0, {1, 3, 2, 4, wideNan}, wideNan},
       {{1, 3}, {1, 2}, 0, 0, {wideNan, 1, 2}, wideNan},
       {{1, 3}, {1, 2}, 0, 1, {wideNan, 1, 2}, 2},
       {{1, 5}, {1, 2}, 0, 0, {1, 2, 3, 4, wideNan}, 3},
       {{1, 5}, {1, 2}, 0, 1, {1, 2, 3, 4, wideNan}, wideNan}},
      [](auto src, int step, auto dst, NuqSize region, NuqSize mask, NuqBorderType, uint8_t* work) {
        return nuqiFilterMedian_64f_C1R(
            src, step, dst, step, region, mask, {mask.width / 2, mask.height / 2}, work);
      });
}

// Runs a filter with all pixels under the mask in memory.
template <typename T, int channels, int processed = channels, typename Rule, typename Call>
void expectInMemory(const Mask& mask, Rule rule, Call call, NuqStatus status = nuqOk,
                    std::vector<NuqSize> sizes = {
                        {1, 1}, {2, 3}, {21, 4}, {70, 5}, {16, 16}, {3, 19}}) {
  // The rule computes a reference from offsets and a channel, and the call gets the images'
  // pointers and steps and the size. Callers append what else their function takes, such as the
  // mask or a buffer.
  for (NuqSize size : sizes) {
    Neighbourhood<T> src(
        {size.width, size.height, Placement::EndsAtGuard}, channels, mask, nuqBorderInMemoryAll);
    // Uses multiples of 1/4, whose sums are exact.
    src.image().forEach([&](int x, int y, int c) {
      // Cuts off what is left after quarters: 2.3 becomes 9 / 4 = 2.25. Integers stay the same.
      src.image().set(x, y, c, static_cast<T>(static_cast<int>(4 * src.image().at(x, y, c)) / 4.0));
    });
    TestImage<T> dst({size.width, size.height, Placement::EndsAtGuard}, channels), expected = dst;
    expected.forEach(
        [&](int x, int y, int c) {
          expected.set(
              x, y, c,
              rule(
                  [&](int dx, int dy, int channel) { return src.at(x + dx, y + dy, channel); }, c));
        },
        processed);
    // The status is an argument because some calls succeed with a warning, and their results are
    // compared all the same.
    EXPECT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size()), status);
    ASSERT_SAME_IMAGE(dst, expected) << size.width << " x " << size.height;
  }
}

template <typename T, int channels, typename GetSize, typename Call>
void expectAtAnchors(GetSize getSize, Call call) {
  // A copy, because its anchor changes below.
  for (Mask mask : masks) {
    // The two upper corners. From the left one, the mask extends only to the right and down, from
    // the right one only to the left and down.
    for (NuqPoint anchor : {NuqPoint{0, 0}, {static_cast<int>(mask.width) - 1, 0}}) {
      // Both the memory around the region and medianAt() follow these two fields, so they must
      // agree with the anchor that is passed to the filter.
      mask.left = anchor.x;
      mask.top = anchor.y;
      const NuqSize maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
      int32_t bytes = 0;
      // As before, the size for a single pixel has to be enough for all regions.
      EXPECT_EQ(getSize({1, 1}, maskSize, channels, &bytes), nuqOk);
      ExactBuffer buffer(bytes);
      expectInMemory<T, channels>(
          mask,
          [&](auto at, int c) {
            return medianAt(mask, [&](int dx, int dy) { return at(dx, dy, c); });
          },
          [&](auto... arguments) { return call(arguments..., maskSize, anchor, buffer.data()); });
    }
  }
}

TEST(Median, FunctionsWithoutABorderHaveAnAnchor) {
  expectAtAnchors<float, 3>(nuqiFilterMedianGetBufferSize_32f, nuqiFilterMedian_32f_C3R);
  expectAtAnchors<float, 4>(nuqiFilterMedianGetBufferSize_32f, nuqiFilterMedian_32f_C4R);
  expectAtAnchors<double, 1>(nuqiFilterMedianGetBufferSize_64f, nuqiFilterMedian_64f_C1R);
}

TEST(Median, SupportsBuffersWithRoomForASingleMask) {
  // 91 x 91 are 8281 pixels for each channel. The anchor 45 is the middle, and the region is the
  // one that the size was queried for.
  const NuqSize mask = {91, 91};
  int32_t bytes = 0;
  nuqiFilterMedianGetBufferSize_32f({2, 3}, mask, 3, &bytes);
  ExactBuffer buffer(bytes);
  expectInMemory<float, 3>(
      mask,
      [&](auto at, int c) { return medianAt(mask, [&](int dx, int dy) { return at(dx, dy, c); }); },
      [&](auto... arguments) {
        return nuqiFilterMedian_32f_C3R(arguments..., mask, {45, 45}, buffer.data());
      },
      nuqOk, {{2, 3}});
}

template <typename T, int channels, int processed, typename Call>
void expectCrosses(Call call) {
  // The mask passed on only tells how much memory surrounds the region. The rule itself uses the
  // centre and four pixels for each distance: 5 values, or 9 for a reach of 2.
  for (int reach : {1, 2}) {
    expectInMemory<T, channels, processed>(
        Mask(2 * reach + 1, 2 * reach + 1),
        [&](auto at, int c) {
          std::vector<T> values = {at(0, 0, c)};
          for (int i = 1; i <= reach; ++i) {
            values.insert(values.end(), {at(i, 0, c), at(-i, 0, c), at(0, i, c), at(0, -i, c)});
          }
          std::sort(values.begin(), values.end());
          return values[values.size() / 2];
        },
        [&](auto... arguments) {
          return call(arguments..., reach == 1 ? nuqMask3x3 : nuqMask5x5);
        });
  }
}

TEST(Median, SupportsCrosses) {
  expectCrosses<uint8_t, 1, 1>(nuqiFilterMedianCross_8u_C1R);
  expectCrosses<uint8_t, 4, 3>(nuqiFilterMedianCross_8u_AC4R);
  expectCrosses<int16_t, 3, 3>(nuqiFilterMedianCross_16s_C3R);
  expectCrosses<uint16_t, 4, 3>(nuqiFilterMedianCross_16u_AC4R);
}

TEST(Median, CountsAWeightedCentreSeveralTimes) {
  for (int weight : {1, 2, 3, 4, 5, 7, 8, 9, 10, 100}) {
    expectInMemory<uint8_t, 1>(
        Mask(3, 3),
        [&](auto at, int) {
          // The centre counts an odd number of times, so together with its 8 neighbours the count
          // is odd. Even weights are lowered by one: 4 gives 3 | 1 = 3 and 100 gives 99. From a
          // weight of 9 on, the centre has the majority and is the result, as 9 of 17 values.
          std::vector<uint8_t> values((weight - 1) | 1, at(0, 0, 0));
          for (int i = 0; i < 9; ++i) {
            if (i != 4) values.push_back(at(i % 3 - 1, i / 3 - 1, 0));
          }
          std::sort(values.begin(), values.end());
          return values[values.size() / 2];
        },
        [&](auto... arguments) {
          // Even weights return a warning, but the image is still filtered.
          return nuqiFilterMedianWeightedCenter3x3_8u_C1R(arguments..., weight);
        },
        weight % 2 == 0 ? nuqWarnEvenWeight : nuqOk);
  }
}

// Computes distances between all pairs of pixels under the mask. The result is the pixel whose sum
// is smallest, so all its channels come from the same place.
template <typename T, int channels, typename Call>
void expectNearestColour(Call call) {
  for (int side : {3, 5}) {
    expectInMemory<T, channels, 3>(
        Mask(side, side),
        [&](auto at, int channel) {
          const int reach = side / 2;
          // Places count row by row from the upper left corner. With a side of 3, place 5 is the
          // pixel to the right of the centre.
          const auto channelOf = [&](int place, int c) {
            return static_cast<double>(at(place % side - reach, place / side - reach, c));
          };
          // The sum of absolute differences over the first three channels. A fourth one has no
          // influence.
          const auto distance = [&](int a, int b) {
            double sum = 0;
            for (int c = 0; c < 3; ++c) sum += std::abs(channelOf(a, c) - channelOf(b, c));
            return sum;
          };
          int nearest = 0;
          double smallest = 1e30;
          for (int a = 0; a < side * side; ++a) {
            double sum = 0;
            for (int b = 0; b < side * side; ++b) sum += distance(a, b);
            // Only a smaller sum replaces the current one, so the first of equal pixels is kept.
            if (sum < smallest) smallest = sum, nearest = a;
          }
          return at(nearest % side - reach, nearest / side - reach, channel);
        },
        [&](auto... arguments) { return call(arguments..., side == 3 ? nuqMask3x3 : nuqMask5x5); });
  }
}

TEST(MedianColor, IsTheColourNearestToAllOthers) {
  expectNearestColour<uint8_t, 3>(nuqiFilterMedianColor_8u_C3R);
  expectNearestColour<uint8_t, 4>(nuqiFilterMedianColor_8u_AC4R);
  expectNearestColour<int16_t, 3>(nuqiFilterMedianColor_16s_C3R);
  expectNearestColour<float, 4>(nuqiFilterMedianColor_32f_AC4R);
}

// Four colours have the same, smallest distance to all others. The first one is in the middle of
// the top row.
TEST(MedianColor, TakesTheFirstOfEquallyNearColours) {
  // Four colours occur twice each. Each of them is 10 away from the first pixel and 2 away from
  // the six pixels of other colours, 22 in total, while the first pixel has 80. Only the colour at
  // place 1 has a 2 in its first channel, so that value identifies it.
  const int points[9][3] = {{1, 1, 9}, {2, 1, 0}, {0, 1, 0}, {1, 2, 0}, {1, 0, 0},
                            {2, 1, 0}, {0, 1, 0}, {1, 2, 0}, {1, 0, 0}};
  float floats[9][3], nearestFloats[3];
  int16_t integers[9][3], nearestIntegers[3];
  for (int i = 0; i < 27; ++i) {
    floats[i / 3][i % 3] = points[i / 3][i % 3];
    integers[i / 3][i % 3] = points[i / 3][i % 3];
  }
  // The pointer is to the centre pixel, and the steps are those of three pixels: 9 floats have 36
  // bytes, 9 shorts 18.
  nuqiFilterMedianColor_32f_C3R(floats[4], 36, nearestFloats, 12, {1, 1}, nuqMask3x3);
  nuqiFilterMedianColor_16s_C3R(integers[4], 18, nearestIntegers, 6, {1, 1}, nuqMask3x3);
  EXPECT_EQ(nearestFloats[0], 2);
  EXPECT_EQ(nearestIntegers[0], 2);
}

// A column of huge values leaves rounding errors in the running sums. In the row's last window,
// these select another pixel than newly computed sums would.
TEST(MedianColor, RunningSumsOfFloatsKeepRoundingErrors) {
  const float values[3][5] = {{1e8f, 0, 3, 0, 0}, {2e8f, 2, 1, 1, 4}, {3e8f, 4, 3, 4, 2}};
  float image[3][5][3] = {}, alone[3], carried[3][3];
  // Only the first channel is set, so distances are plain differences and the exact choice is the
  // median.
  for (int i = 0; i < 15; ++i) image[i / 5][i % 5][0] = values[i / 5][i % 5];
  constexpr int step = sizeof image[0];
  // This window covers columns 2 to 4 and never sees the huge values. Sorted, they are 0, 0, 1, 1,
  // 2, 3, 3, 4, 4, with 2 in the middle.
  nuqiFilterMedianColor_32f_C3R(image[1][3], step, alone, step, {1, 1}, nuqMask3x3);
  // Starts at column 1, so the first window contains the huge column 0. The third result belongs
  // to the same window as the call above.
  nuqiFilterMedianColor_32f_C3R(image[1][1], step, carried[0], step, {3, 1}, nuqMask3x3);
  EXPECT_EQ(alone[0], 2);
  EXPECT_EQ(carried[2][0], 1);
}

// With values in tenths, distances that should be equal differ by their summation order.
TEST(MedianColor, AddsDistancesInAFixedOrder) {
  // The source has two more pixels on each side, as the 5 x 5 mask needs.
  TestImage<float> src({44, 34}, 3), dst({40, 30}, 3);
  fillReproducibly(src);
  src.forEach([&](int x, int y, int c) {
    // Gives values from 0.0 to 0.7. Most tenths have no exact float, so sums in different orders
    // can differ in the last bit.
    src.set(x, y, c, std::fmod(std::abs(std::trunc(src.at(x, y, c))), 8.0f) / 10);
  });
  // Skips two pixels of three channels, and two rows. Steps are in bytes, hence the casts.
  const auto* const first = reinterpret_cast<const float*>(
      reinterpret_cast<const char*>(src.pixels() + 6) + 2 * src.step());
  Checksums checksums;
  for (NuqMaskSize mask : {nuqMask3x3, nuqMask5x5}) {
    Checksum checksum;
    // Both masks write to the same image, so it has to be added to the checksum before the next
    // call.
    nuqiFilterMedianColor_32f_C3R(first, src.step(), dst.pixels(), dst.step(), dst.size(), mask);
    checksum.add(dst);
    checksums.push_back(checksum.value());
  }
  EXPECT_EQ(checksums, (Checksums{690276040, 2285823628}));
}

[[gnu::noinline]] void fillStack() {
  // The frame is left behind filled with 0xFF when the function returns, and the filter's frame
  // then overlaps it. Four such bytes are a NaN as a float. The volatile array keeps the writes,
  // and noinline keeps the frame separate.
  volatile uint8_t stack[100000];
  for (auto& byte : stack) byte = 0xFF;
}

// Callers may have unmasked the exception that NaNs raise. For in-place calls, rows are kept in the
// buffer.
TEST(Median, DataBesideThePixelsRaisesNoExceptions) {
  for (NuqSize mask : {NuqSize{1, 3}, {3, 1}, {3, 3}, {5, 5}, {7, 7}}) {
    for (int width = 1; width <= 20; ++width) {
      // The pixels are all 1, so an invalid operation can only come from data beside them.
      std::vector<float> pixels(4 * width, 1.0f);
      std::vector<uint8_t> buffer(100000, 0xFF);
      // Each call overwrites part of the stack, so it is filled again every time. The flags are
      // cleared after that, right before the filter.
      fillStack();
      std::feclearexcept(FE_ALL_EXCEPT);
      nuqiFilterMedianBorder_32f_C1R(pixels.data(), 4 * width, pixels.data(), 4 * width, {width, 4},
                                     mask, nuqBorderReplicate, 0, buffer.data());
      EXPECT_FALSE(std::fetestexcept(FE_INVALID))
          << mask.width << " x " << mask.height << ", " << width;
    }
  }
}

TEST(Median, ReportsItsBufferSize) {
  const auto sizeOf = [](NuqSize region, NuqSize mask, NuqDataType type, int channels) {
    int32_t size = -1;
    const NuqStatus status =
        nuqiFilterMedianBorderGetBufferSize(region, mask, type, channels, &size);
    return status == nuqOk ? size : status;
  };
  EXPECT_EQ(sizeOf({100, 100}, {3, 3}, nuqDataType8u, 1), 1696);
  EXPECT_EQ(sizeOf({100, 100}, {3, 3}, nuqDataType8u, 3), 928);
  EXPECT_EQ(sizeOf({100, 100}, {1, 1}, nuqDataType8u, 3), 1);
  // The work areas for masks of 49, 81 and 625 floats differ.
  const int others = sizeOf({1, 1}, {7, 7}, nuqDataType32f, 1) - (4 * 16 + 12 * 64);
  // The factor before 32 is twice the side of the mask: 14 here, and 18 and 50 below.
  EXPECT_EQ(others, 14 * 32 + 224);
  EXPECT_EQ(sizeOf({1, 1}, {9, 9}, nuqDataType32f, 1), 22144 + 18 * 32 + 352);
  EXPECT_EQ(sizeOf({1, 1}, {25, 25}, nuqDataType32f, 1), 8 * 640 + 28672 + 50 * 32 + 2528);
  EXPECT_EQ(sizeOf({0, 1}, {2, 3}, nuqDataType8u, 1), nuqErrSize);
  // Size comes before mask, mask before channels and, in the next two lines, channels before data
  // type. The queries for high-pass filters check the last two the other way round.
  EXPECT_EQ(sizeOf({1, 1}, {2, 3}, nuqDataType8u, 2), nuqErrMaskSize);
  EXPECT_EQ(sizeOf({1, 1}, {3, 3}, nuqDataType64f, 2), nuqErrChannelCount);
  EXPECT_EQ(sizeOf({1, 1}, {3, 3}, nuqDataType32f, 3), nuqErrDataType);
  EXPECT_EQ(sizeOf({1 << 30, 1}, {3, 3}, nuqDataType8u, 1), nuqErrSizeOverflow);
  int32_t size = 0;
  EXPECT_EQ(nuqiFilterMedianGetBufferSize_32f({1, 1}, {3, 3}, 1, &size), nuqOk);
  EXPECT_EQ(size, 36);
  EXPECT_EQ(nuqiFilterMedianGetBufferSize_64f({1, 1}, {3, 3}, 1, &size), nuqOk);
  EXPECT_EQ(size, 1424);
  EXPECT_EQ(nuqiFilterMedianGetBufferSize_64f({1, 1}, {5, 5}, 1, &size), nuqOk);
  EXPECT_EQ(size, 3600);
  EXPECT_EQ(
      nuqiFilterMedianGetBufferSize_32f({1, 1}, {32769, 32769}, 1, &size), nuqErrSizeOverflow);
  // The failed query leaves the size from the one before.
  EXPECT_EQ(size, 3600);
}

// In place, the buffer holds either the rows under the mask, or two bands of results and the pixels
// under a large mask.
template <typename T>
void expectToFit(NuqDataType type) {
  uint32_t turn = 0;
  for (const NuqSize size : manySizes(200000)) {
    // Skips the first mask, 1 x 1, and goes through the other 18 in turn.
    const Mask& mask = masks[1 + turn++ % (std::size(masks) - 1)];
    const NuqSize maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
    int32_t reported = 0;
    // Sizes for which the query reports an error, such as an overflow, have nothing to compare.
    if (nuqiFilterMedianBorderGetBufferSize(size, maskSize, type, 1, &reported) != nuqOk) continue;
    const bool isInRows = medians::isSmall(mask) || medians::arePixelsSorted<T>(mask, size);
    // For 100 columns of floats and a 13 x 11 mask, the second formula gives (200 + 13) * 11 * 4 =
    // 9372 bytes.
    const ByteCount bytes =
        isInRows ? MaskRows<T>::bytes(Layout::C1, mask, size.width) + 31
                 : ByteCount(size.width * 2 + mask.width) * mask.height * sizeof(T);
    ASSERT_LE(bytes.value(), reported)
        << maskSize.width << " x " << maskSize.height << ", " << size.width << " x " << size.height;
  }
}

TEST(Median, FitsIntoItsBuffer) {
  expectToFit<uint8_t>(nuqDataType8u);
  expectToFit<int16_t>(nuqDataType16s);
  expectToFit<float>(nuqDataType32f);
}

TEST(Median, ChecksItsArgumentsInOrder) {
  int16_t pixels[64] = {}, dst = 7;
  const int16_t value[4] = {};
  uint8_t buffer[1024];
  const auto one = [&](int step, NuqSize region, NuqSize mask, NuqBorderType type) {
    return nuqiFilterMedianBorder_16s_C1R(
        pixels + 30, step, &dst, 2, region, mask, type, 0, buffer);
  };
  // Each call corrects one argument. A step of 3 bytes isn't a multiple of the two bytes of a
  // pixel, which is only reported once the size is valid.
  EXPECT_EQ(one(3, {0, 1}, {2, 3}, 3), nuqErrSize);
  EXPECT_EQ(one(3, {1, 1}, {2, 3}, 3), nuqErrStepAlignment);
  EXPECT_EQ(one(2, {1, 1}, {2, 3}, 3), nuqErrMaskSize);
  // Adding 0 turns the constant into an int, so that all elements of the list have the same type.
  for (NuqBorderType type : {nuqBorderMirror + 0, 0x10, 0x13, 0x101, -15}) {
    EXPECT_EQ(one(2, {1, 1}, {1, 1}, type), nuqErrBorderType) << type;
  }
  // A step of 9 bytes is odd, but it is accepted with three channels.
  const auto three = [&](const int16_t* border, NuqBorderType type) {
    return nuqiFilterMedianBorder_16s_C3R(
        pixels + 30, 9, pixels, 9, {1, 1}, {3, 1}, type, border, buffer);
  };
  // A border value is only needed for a constant border.
  EXPECT_EQ(three(nullptr, nuqBorderConstant), nuqErrNullPointer);
  EXPECT_EQ(three(nullptr, nuqBorderReplicate), nuqOk);
  EXPECT_EQ(three(value, nuqBorderConstant), nuqOk);

  double doubles[9] = {}, result = 7;
  const auto anchored = [&](int step, NuqSize mask, NuqPoint anchor, uint8_t* work) {
    return nuqiFilterMedian_64f_C1R(doubles + 4, step, &result, 8, {1, 1}, mask, anchor, work);
  };
  // The order is pointers, step, mask and anchor. With a width of 3, the last valid anchor is 2.
  EXPECT_EQ(anchored(0, {2, 3}, {3, 0}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(anchored(0, {2, 3}, {3, 0}, buffer), nuqErrStep);
  EXPECT_EQ(anchored(24, {2, 3}, {3, 0}, buffer), nuqErrMaskSize);
  EXPECT_EQ(anchored(24, {3, 3}, {3, 0}, buffer), nuqErrAnchor);
  float floats[27] = {}, found[3];
  // Three pixels of three floats have 36 bytes, so 35 are one too few. Under a 3 x 3 mask the
  // buffer may be null.
  EXPECT_EQ(
      nuqiFilterMedian_32f_C3R(floats, 35, found, 12, {1, 1}, {3, 3}, {0, 0}, nullptr), nuqErrStep);
  EXPECT_EQ(
      nuqiFilterMedian_32f_C3R(floats, 36, found, 12, {1, 1}, {3, 3}, {0, 0}, nullptr), nuqOk);
  // A 7 x 1 mask does need a buffer.
  EXPECT_EQ(nuqiFilterMedian_32f_C3R(floats, 1 << 30, found, 12, {1, 1}, {7, 1}, {0, 0}, nullptr),
            nuqErrNullPointer);
  // The row has 357913942 * 12 = 2^32 + 8 bytes. In 32 bits this would wrap around to 8, and the
  // step of 8 would seem large enough.
  EXPECT_EQ(nuqiFilterMedian_32f_C3R(floats, 8, found, 12, {357913942, 1}, {1, 1}, {0, 0}, nullptr),
            nuqErrStep);
  uint8_t byte = 7;
  // The step is checked before the mask, whose sides differ.
  EXPECT_EQ(nuqiFilterMedianCross_8u_C1R(buffer + 9, 0, &byte, 1, {1, 1}, 35), nuqErrStep);
  EXPECT_EQ(nuqiFilterMedianCross_8u_C1R(buffer + 9, 3, &byte, 1, {1, 1}, 35), nuqErrMaskSize);
  EXPECT_EQ(
      nuqiFilterMedianWeightedCenter3x3_8u_C1R(buffer + 9, 3, &byte, 1, {1, 1}, 0), nuqErrWeight);
  // The three calls that got this pixel as their destination all failed, so it must be unchanged.
  EXPECT_EQ(byte, 7);
}

}  // namespace
}  // namespace nuqi::test
