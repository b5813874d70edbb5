/*
 * Compares the library's maxima and minima under a mask with plain loops over the same pixels. The
 * first test checks values for many masks and layouts. Signed zeros and NaNs also reveal the order
 * of the comparisons, so expectLargestInOrder replays that order with the same rule, extreme().
 * The remaining tests pin buffer sizes, the order in which arguments are checked, and the 3 x 3
 * dilation and erosion, which read the neighbours of the region from memory. Where results are
 * compared, the buffer size is requested first and the filter then gets a buffer of that size.
 */
#include <nuqi/extremum.h>

#include <cmath>

#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// If both are equal, or either is a NaN, the later one is kept.
template <bool isLargest, typename T>
T extreme(T a, T b) {
  // A comparison with a NaN is false, so the rule depends on the order: for the largest value,
  // (0.0f, -0.0f) gives -0.0f, (NaN, 1) gives 1 and (1, NaN) gives NaN. A NaN therefore lasts only
  // until the next comparison.
  return (isLargest ? a > b : a < b) ? a : b;
}

template <bool isLargest, typename T>
void expectExtremes(
    const char* name, NuqDataType type, int channels, int processed,
    Callable<NuqStatus(Neighbourhood<T>&, TestImage<T>&, NuqSize mask, void* buffer)> call) {
  for (const Mask& mask :
       {Mask(3, 3), Mask(1, 1), Mask(1, 4), Mask(6, 1), Mask(2, 2), Mask(5, 7), Mask(15, 6)}) {
    expectFiltered<T, T>(
        {.mask = mask,
         .channels = channels,
         .processed = processed,
         .name = name + std::to_string(mask.width) + " x " + std::to_string(mask.height),
         // Some three-channel rows are longer than a register by less than a pixel.
         .sizes = {{1, 1}, {2, 3}, {6, 3}, {11, 2}, {21, 4}, {33, 9}, {300, 1}}},
        [&](const auto& at, int x, int y, int c) {
          // Positions may lie outside the image: if mask.left is 1, the mask of pixel 0 starts in
          // column -1, and at() has to supply the border there.
          const int left = x - static_cast<int>(mask.left), top = y - static_cast<int>(mask.top);
          // Starting from a pixel needs no lowest or highest value of T. The loops meet this pixel
          // again, which doesn't change the result.
          T result = at(left, top, c);
          for (int i = 0; i < mask.height; ++i) {
            for (int j = 0; j < mask.width; ++j) {
              result = extreme<isLargest>(result, at(left + j, top + i, c));
            }
          }
          return result;
        },
        [&](auto& src, auto& dst) {
          const NuqSize maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
          int32_t size = 0;
          // The size is that for minima even if call computes maxima, so it has to suffice for
          // both.
          EXPECT_EQ(
              nuqiFilterMinBorderGetBufferSize(dst.size(), maskSize, type, channels, &size), nuqOk);
          ExactBuffer buffer(size);
          return call(src, dst, maskSize, buffer.data());
        });
  }
}

// The text of border is pasted into the lambda, which is why it can refer to src. T is given
// explicitly, since it can't be deduced from a generic lambda.
#define EXPECT_FORM(name, isLargest, code, T, layout, border)                                     \
  expectExtremes<isLargest, T>(                                                                   \
      #name " " #code " " #layout ", ", nuqDataType##code, layout.channels, layout.processed,     \
      [](auto& src, auto& dst, NuqSize maskSize, void* buffer) {                                  \
        return nuqiFilter##name##Border_##code##_##layout##R(                                     \
            src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), maskSize, src.type(), \
            border, buffer);                                                                      \
      });
// Functions for one channel take the border value itself, the others take a pointer to the values.
// EXPECT_FORM brings its own semicolon.
#define EXPECT_TYPE(name, isLargest, code, T)               \
  EXPECT_FORM(name, isLargest, code, T, C1, src.value()[0]) \
  EXPECT_FORM(name, isLargest, code, T, C3, src.value())    \
  EXPECT_FORM(name, isLargest, code, T, C4, src.value())    \
  EXPECT_FORM(name, isLargest, code, T, AC4, src.value())

TEST(Extremum, IsFoundUnderEveryMask) {
  EXPECT_TYPE(Max, true, 8u, uint8_t);
  EXPECT_TYPE(Min, false, 8u, uint8_t);
  EXPECT_TYPE(Max, true, 16u, uint16_t);
  EXPECT_TYPE(Min, false, 16s, int16_t);
  EXPECT_TYPE(Max, true, 32f, float);
  EXPECT_TYPE(Min, false, 32f, float);
}

// Compares pixels in the library's order: along rows, and then by slots of the ring buffer. This
// starts anew in every part of the region, that is, the edges and the inside.
template <typename T, typename Call>
void expectLargestInOrder(const Mask& mask, NuqSize region, const std::vector<T>& pixels,
                          NuqDataType dataType, Call call) {
  const int width = region.width, height = region.height;
  for (NuqBorderType type : {nuqBorderReplicate, nuqBorderMirror}) {
    Neighbourhood<T> src({width, height, Placement::EndsAtGuard}, 1, mask, type);
    src.image().fillWith(pixels);
    TestImage<T> dst({width, height, Placement::EndsAtGuard}, 1), expected = dst;
    const int left = static_cast<int>(mask.left), top = static_cast<int>(mask.top);
    const int below = static_cast<int>(mask.below());
    expected.forEach([&](int x, int y, int) {
      // The first row of the part that contains y, where the ring buffer starts at slot 0. With a
      // height of 9 and one row above and below the centre, the parts start in rows 0, 1 and 8.
      const int firstRow = y < top ? 0 : y >= height - below ? height - below : top;
      std::vector<T> ring(mask.height);
      for (int i = 0; i < mask.height; ++i) {
        int row = y - top + i;
        int column = x - left;
        // A mirrored border shows the last two pixels in reverse. They are compared in the order in
        // which they lie in the image.
        const bool isMirror = type == nuqBorderMirror;
        // With a height of 9, the mask covers rows 8 and 9 here, and row 9 mirrors row 7. The
        // order becomes 7, 8.
        if (isMirror && mask.height == 2 && y == height - 1) row = height - 2 + i;
        // In the upper and lower edges, columns keep the order of the mask even at the right-hand
        // border.
        const bool isSide = y >= top && y < height - below;
        if (isMirror && mask.width == 2 && x == width - 1 && isSide) column = width - 2;
        T found = src.at(column, row);
        for (int j = 1; j < mask.width; ++j) found = extreme<true>(found, src.at(column + j, row));
        // Each row of the mask replaces the oldest slot. Under 3 rows, one row after the start of
        // a part, the rows go to slots 1, 2 and 0, so the lowest row is compared first, not last.
        ring[(y - firstRow + i) % mask.height] = found;
      }
      T result = ring[0];
      for (int i = 1; i < mask.height; ++i) result = extreme<true>(result, ring[i]);
      expected.set(x, y, 0, result);
    });
    const NuqSize maskSize = {static_cast<int>(mask.width), static_cast<int>(mask.height)};
    int32_t size = 0;
    nuqiFilterMaxBorderGetBufferSize(dst.size(), maskSize, dataType, 1, &size);
    ExactBuffer buffer(size);
    // Replicated and mirrored borders repeat pixels of the image, so T{} merely fills the
    // parameter for a constant border.
    EXPECT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), maskSize, type,
                   T{}, buffer.data()),
              nuqOk);
    EXPECT_SAME_IMAGE(dst, expected) << mask.width << " x " << mask.height << ", " << type;
  }
}

TEST(Extremum, KeepsTheLaterOfEqualValuesAndNaNs) {
  const float nan = std::nanf("");
  const std::vector<float> many = {0.0f, -0.0f, -0.0f, -1, nan, 0.0f, -0.0f, 0.0f, -5, -0.0f, nan};
  std::vector<float> few(101), late(1000);
  // Lies between -13 and -1, for example -12 for i = 1, so that zeros are larger than all of these
  // pixels.
  const auto pixel = [](int i) { return static_cast<float>(-(i * 37 % 13) - 1); };
  for (int i = 0; i < 101; ++i) few[i] = pixel(i);
  for (int i = 0; i < 1000; ++i) late[i] = pixel(i);
  // The two zeros are equal but differ in sign, so a result shows which one was kept. In late, the
  // special values only start at index 500, after many ordinary pixels.
  few[10] = 0, few[40] = -0.0f, few[70] = nan;
  late[500] = 0, late[600] = -0.0f, late[700] = nan;
  const auto expect = [](const Mask& mask, NuqSize region, const std::vector<float>& pixels) {
    expectLargestInOrder(mask, region, pixels, nuqDataType32f, nuqiFilterMaxBorder_32f_C1R);
  };
  for (const Mask& mask : {Mask(3, 3), Mask(2, 2), Mask(1, 2), Mask(7, 8)}) {
    expect(mask, {12, 9}, many);
  }
  expect({3, 3}, {40, 21}, late);
  // Large enough for running extrema.
  for (const Mask& mask : {Mask(24, 9), Mask(7, 9), Mask(24, 1)}) expect(mask, {300, 40}, few);
  expect({7, 9}, {300, 40}, late);
}

TEST(Extremum, UsesRunningExtremaInLargeImages) {
  std::vector<uint8_t> pixels(1009);
  for (int i = 0; i < 1009; ++i) pixels[i] = static_cast<uint8_t>(i * i % 251);
  // One region is long in both directions, the other is a single column, in which 14 of the 15
  // mask columns lie in the border. Equal integers look the same, so this checks values rather
  // than the order.
  for (NuqSize size : {NuqSize{600, 40}, {1, 200}}) {
    expectLargestInOrder({15, 9}, size, pixels, nuqDataType8u, nuqiFilterMaxBorder_8u_C1R);
  }
}

TEST(Extremum, ReportsTheBufferSize) {
  const auto sizeOf = [](NuqSize region, NuqSize mask, NuqDataType type, int channels) {
    int32_t size = -1;
    const NuqStatus status = nuqiFilterMaxBorderGetBufferSize(region, mask, type, channels, &size);
    // Returns the size or the error in one number, so that a single comparison covers both. The
    // initial -1 would show if a successful call left the size unset.
    return status == nuqOk ? size : status;
  };
  EXPECT_EQ(sizeOf({100, 50}, {5, 3}, nuqDataType8u, 1), 768);
  // This call and the next two are wrong in two ways each, and show which check comes first: the
  // region before the mask, the mask before the channels, the channels before the data type.
  EXPECT_EQ(sizeOf({0, 50}, {0, 3}, nuqDataType8u, 1), nuqErrSize);
  EXPECT_EQ(sizeOf({100, 50}, {0, 3}, nuqDataType8u, 2), nuqErrMaskSize);
  EXPECT_EQ(sizeOf({100, 50}, {5, 3}, nuqDataType64f, 2), nuqErrChannelCount);
  EXPECT_EQ(sizeOf({100, 50}, {5, 3}, nuqDataType64f, 1), nuqErrDataType);
  // One row has 2^30 pixels of 4 floats, or 2^34 bytes, which an int32_t can't hold.
  EXPECT_EQ(sizeOf({1 << 30, 2}, {3, 3}, nuqDataType32f, 4), nuqErrSizeOverflow);
  EXPECT_EQ(nuqiFilterMinBorderGetBufferSize({1, 1}, {1, 1}, nuqDataType8u, 1, nullptr),
            nuqErrNullPointer);
}

TEST(Extremum, ChecksItsArgumentsInOrder) {
  uint8_t pixels[64] = {}, buffer[512];
  const auto filter =
      [&](uint8_t* dst, NuqSize region, NuqSize mask, NuqBorderType type, const uint8_t* value) {
        return nuqiFilterMaxBorder_8u_C3R(pixels, 12, dst, 12, region, mask, type, value, buffer);
      };
  // The arguments are wrong in several ways at once, and the expected error is the one that is
  // checked first: pointers, region, mask, then border type.
  EXPECT_EQ(filter(nullptr, {0, 1}, {1, 1}, 1, nullptr), nuqErrNullPointer);
  EXPECT_EQ(filter(pixels + 30, {0, 1}, {0, 1}, 1, nullptr), nuqErrSize);
  EXPECT_EQ(filter(pixels + 30, {1, 1}, {1, 0}, 7, nullptr), nuqErrMaskSize);
  for (NuqBorderType type : {0, 7, 0x30, 0x106, -10}) {
    EXPECT_EQ(filter(pixels + 30, {1, 1}, {1, 1}, type, nullptr), nuqErrBorderType) << type;
  }
  // This border type requires a value even though a 1 x 1 mask doesn't reach the border. The next
  // one works without a value.
  EXPECT_EQ(filter(pixels + 30, {1, 1}, {1, 1}, 0xF6, nullptr), nuqErrNullPointer);
  EXPECT_EQ(filter(pixels + 30, {1, 1}, {1, 1}, 0xF0, nullptr), nuqOk);
}

TEST(Dilate, ReadsTheNeighboursOutsideTheRegion) {
  for (int width : {1, 2, 3, 4, 9}) {
    for (int height : {1, 2, 5}) {
      const Mask mask(3, 3);
      Neighbourhood<double> src(
          {width, height, Placement::EndsAtGuard}, 1, mask, nuqBorderInMemoryAll);
      TestImage<double> largest({width, height, Placement::EndsAtGuard}, 1), smallest = largest;
      TestImage<double> expectedLargest = largest, expectedSmallest = largest;
      largest.forEach([&](int x, int y, int) {
        double most = src.at(x, y), least = most;
        for (int i = 0; i < 9; ++i) {
          // Counts through the mask by rows: i = 5 is column x + 1 in row y.
          most = std::max(most, src.at(x - 1 + i % 3, y - 1 + i / 3));
          least = std::min(least, src.at(x - 1 + i % 3, y - 1 + i / 3));
        }
        expectedLargest.set(x, y, 0, most);
        expectedSmallest.set(x, y, 0, least);
      });
      EXPECT_EQ(nuqiDilate3x3_64f_C1R(
                    src.pixels(), src.step(), largest.pixels(), largest.step(), largest.size()),
                nuqOk);
      EXPECT_EQ(nuqiErode3x3_64f_C1R(
                    src.pixels(), src.step(), smallest.pixels(), smallest.step(), smallest.size()),
                nuqOk);
      EXPECT_SAME_IMAGE(largest, expectedLargest);
      EXPECT_SAME_IMAGE(smallest, expectedSmallest);
    }
  }
  double pixels[9] = {};
  double result = 0;
  // The null pointer is reported before the step of 0, that step before the empty region, and the
  // empty region before a step that is too small.
  EXPECT_EQ(nuqiDilate3x3_64f_C1R(nullptr, 0, &result, 8, {0, 1}), nuqErrNullPointer);
  EXPECT_EQ(nuqiDilate3x3_64f_C1R(pixels + 4, 0, &result, 8, {0, 1}), nuqErrStep);
  EXPECT_EQ(nuqiDilate3x3_64f_C1R(pixels + 4, 8, &result, 8, {0, 1}), nuqErrSize);
  // Under the mask, a single result needs 3 doubles per source row, or 24 bytes, so 23 are too
  // few. The result itself needs 8.
  EXPECT_EQ(nuqiDilate3x3_64f_C1R(pixels + 4, 23, &result, 8, {1, 1}), nuqErrStepTooSmall);
  EXPECT_EQ(nuqiDilate3x3_64f_C1R(pixels + 4, 24, &result, 7, {1, 1}), nuqErrStepTooSmall);
  // A row of 2^29 doubles has 2^32 bytes. In 32 bits this would wrap to 0, and the step of 8 would
  // seem large enough.
  EXPECT_EQ(nuqiDilate3x3_64f_C1R(pixels + 4, 8, &result, 8, {1 << 29, 1}), nuqErrStepTooSmall);
}

}  // namespace
}  // namespace nuqi::test
