/*
 * Checks a resize of single-channel bytes whose weights are integers in 512ths or 256ths. A table
 * of known weights drives a reference for one axis, with which the vertical and horizontal tests
 * compare whole images. Further ratios are pinned by one checksum, and flat images have to stay
 * flat. These tests share a helper that builds a spec from the sizes of two images and then
 * resizes with it. The last test goes through the order in which arguments are checked.
 */
#include <nuqi/resize_filter.h>

#include <vector>

#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

using Rows = std::vector<std::vector<int>>;

// The weights of a ratio: a row for each phase, in units of 1 / total.
struct Known {
  // The ratio in lowest terms: after dst results the weights repeat, src pixels farther on.
  int src, dst;
  NuqResizeFilterType filter;
  // Either 512 or 256, because filtered() divides by a shift of 9 or 8 bits. The weights of a row
  // add up to this number, so flat areas keep their value.
  int total;
  Rows rows;
};
// The order of the first four entries matters: FiltersHorizontally uses the filter's value as an
// index, and adds 2 to get the coarser weights of the same filter.
const Known known[] = {
    {1,
     2,
     nuqResizeFilterHann,
     512,
     {{0, 1, -24, 132, 453, -58, 8}, {0, 8, -58, 453, 132, -24, 1}}},
    {1,
     2,
     nuqResizeFilterLanczos,
     512,
     {{0, 4, -35, 139, 457, -68, 15}, {0, 15, -68, 457, 139, -35, 4}}},
    {1, 2, nuqResizeFilterHann, 256, {{0, 0, -12, 66, 227, -29, 4}, {0, 4, -29, 227, 66, -12, 0}}},
    {1,
     2,
     nuqResizeFilterLanczos,
     256,
     {{0, 2, -17, 69, 228, -34, 8}, {0, 8, -34, 228, 69, -17, 2}}},
    {2, 1, nuqResizeFilterHann, 512, {{0, 0, 4, -12, -29, 66, 227, 227, 66, -29, -12, 4, 0}}},
    {2, 1, nuqResizeFilterLanczos, 512, {{0, 2, 8, -17, -34, 69, 228, 228, 69, -34, -17, 8, 2}}},
    {3,
     4,
     nuqResizeFilterHann,
     512,
     {{0, 0, -10, 57, 497, -38, 6},
      {0, 2, -41, 217, 389, -62, 7},
      {0, 7, -62, 389, 217, -41, 2},
      {0, 6, -38, 497, 57, -10, 0}}},
};

// Computes a result along one axis. pixel(i) must also be defined beyond both ends.
template <typename Pixel>
uint8_t filtered(const Known& ratio, int result, Pixel pixel) {
  // For 3 to 4, result 6 has phase 2 and starts from pixel 3, the beginning of the second period.
  const int phase = result % ratio.dst, period = result / ratio.dst * ratio.src;
  const std::vector<int>& weights = ratio.rows[phase];
  // The last pixel at or before the centre of the result, relative to the period. For 1 to 2,
  // phase 0 lies at -0.25, so it is -1; without the floor, the cast would give 0 and shift the
  // weights by a pixel.
  const int before = static_cast<int>(std::floor((phase + 0.5) * ratio.src / ratio.dst - 0.5));
  // Starting with half of the total makes the shift below round to the nearest integer, with
  // halves going up.
  int sum = ratio.total / 2;
  for (int k = 0; k < static_cast<int>(weights.size()); ++k) {
    // The middle weight falls on the pixel `before`. In the example of 3 to 4, result 6 lies at
    // 4.375: pixel 4 gets 389 and pixel 5 gets 217.
    sum += weights[k] * pixel(period + before + k - static_cast<int>(weights.size()) / 2);
  }
  // Negative weights can push the sum below 0 or above the range, so it must be clamped before the
  // cast, which would turn -1 into 255.
  return static_cast<uint8_t>(std::clamp(sum >> (ratio.total == 512 ? 9 : 8), 0, 255));
}

class Spec {
 public:
  Spec(NuqSize src, NuqSize dst, NuqResizeFilterType filter) {
    int32_t size = 0;
    EXPECT_EQ(nuqiResizeFilterGetSize_8u_C1R(src, dst, filter, &size), nuqOk);
    // The buffer has just the reported size, and the initialisation must get the same sizes and
    // filter as the query.
    buffer_ = std::make_unique<ExactBuffer>(size);
    EXPECT_EQ(nuqiResizeFilterInit_8u_C1R(buffer_->data(), src, dst, filter), nuqOk);
  }
  void* data() { return buffer_->data(); }

 private:
  std::unique_ptr<ExactBuffer> buffer_;
};

// Takes the sizes from the images, so that spec and call agree. A failing assertion leaves only
// this helper, and the caller still compares the images.
void resize(const TestImage<uint8_t>& src, TestImage<uint8_t>& dst, NuqResizeFilterType filter) {
  Spec spec(src.size(), dst.size(), filter);
  for (int i = 0; i < 2; ++i) {  // a spec can be used again
    ASSERT_EQ(nuqiResizeFilter_8u_C1R(src.pixels(), src.step(), src.size(), dst.pixels(),
                                      dst.step(), dst.size(), spec.data()),
              nuqOk);
  }
}

TEST(ResizeFilter, FiltersVertically) {
  for (const Known& ratio : known) {
    // The entries in 256ths apply to groups of results along a row, not to columns.
    if (ratio.total != 512) continue;
    for (int width : {1, 15, 16, 37}) {
      TestImage<uint8_t> src({width, 12 * ratio.src, Placement::EndsAtGuard}, 1);
      TestImage<uint8_t> dst({width, 12 * ratio.dst, Placement::OddAddress}, 1), expected = dst;
      expected.forEach([&](int x, int y, int) {
        expected.set(x, y, 0, filtered(ratio, y, [&](int row) {
                       return src.at(x, std::clamp(row, 0, src.height() - 1));
                     }));
      });
      resize(src, dst, ratio.filter);
      ASSERT_SAME_IMAGE(dst, expected) << ratio.src << " to " << ratio.dst << ", width " << width;
    }
  }
}

// For common ratios, whole groups of 16 results have coarser weights.
TEST(ResizeFilter, FiltersHorizontally) {
  for (NuqResizeFilterType filter : {nuqResizeFilterHann, nuqResizeFilterLanczos}) {
    const Known &fine = known[filter], &coarse = known[2 + filter];
    for (int width : {1, 7, 8, 20, 33}) {
      for (int scaleY : {1, 2}) {
        TestImage<uint8_t> src({width, 9, Placement::StartsAtGuard}, 1);
        TestImage<uint8_t> dst({2 * width, 9 * scaleY, Placement::EndsAtGuard}, 1), expected = dst;
        // The vertical pass comes first and is rounded to a byte before the horizontal one uses
        // it. Another order would round differently.
        const auto alongRow = [&](int column, int y) {
          const int x = std::clamp(column, 0, width - 1);
          if (scaleY == 1) return src.at(x, y);
          return filtered(fine, y, [&](int row) { return src.at(x, std::clamp(row, 0, 8)); });
        };
        expected.forEach([&](int x, int y, int) {
          // With width 20 there are 40 results: 0 to 31 form two whole groups and are coarse, 32
          // to 39 are fine. With width 7 there are 14, so no group is complete.
          const Known& ratio = x < 2 * width / 16 * 16 ? coarse : fine;
          expected.set(
              x, y, 0, filtered(ratio, x, [&](int column) { return alongRow(column, y); }));
        });
        resize(src, dst, filter);
        ASSERT_SAME_IMAGE(dst, expected) << "width " << width;
      }
    }
  }
}

// Common ratios have coarser weights for some of their results.
TEST(ResizeFilter, WeightsOfAllRatiosAreFixed) {
  Checksum checksum;
  for (int period = 1; period <= 16; ++period) {
    for (int phases = 1; phases <= 16; ++phases) {
      // Twenty periods give at least 20 results, enough for a whole group of 16. The height stays
      // 2, so only the rows are filtered.
      TestImage<uint8_t> src({20 * period, 2, Placement::Contiguous}, 1);
      TestImage<uint8_t> dst({20 * phases, 2, Placement::Contiguous}, 1);
      fillReproducibly(src);
      // The parity of the phases picks the filter, so a ratio is covered with one of the two
      // filters.
      resize(src, dst, phases % 2);
      checksum.add(dst);
    }
  }
  EXPECT_EQ(checksum.value(), 3371550234u);
}

// Includes sizes whose tables are long compared to the image.
TEST(ResizeFilter, KeepsFlatImagesFlat) {
  const NuqSize sizes[] = {{1, 1}, {40, 30}, {3000, 2}, {2, 3000}, {97, 89}, {5, 700}, {640, 5}};
  for (NuqSize from : sizes) {
    for (NuqSize to : sizes) {
      TestImage<uint8_t> src({from.width, from.height, Placement::EndsAtGuard}, 1);
      TestImage<uint8_t> dst({to.width, to.height, Placement::EndsAtGuard}, 1), expected = dst;
      src.fillWith({201});
      expected.fillWith({201});
      resize(src, dst, from.width % 2);
      ASSERT_SAME_IMAGE(dst, expected)
          << from.width << " x " << from.height << " to " << to.width << " x " << to.height;
    }
  }
}

TEST(ResizeFilter, ChecksItsArgumentsInOrder) {
  // Most calls below carry several errors at once, and the status shows which check comes first.
  const NuqSize one = {1, 1}, none = {1, 0}, two = {2, 2};
  int32_t size = 7;
  EXPECT_EQ(nuqiResizeFilterGetSize_8u_C1R(one, none, 2, nullptr), nuqErrSize);
  EXPECT_EQ(nuqiResizeFilterGetSize_8u_C1R(one, one, 2, nullptr), nuqErrNotSupported);
  EXPECT_EQ(nuqiResizeFilterGetSize_8u_C1R(one, one, 0, nullptr), nuqErrNullPointer);
  EXPECT_EQ(
      nuqiResizeFilterGetSize_8u_C1R({40000, 40000}, {50000, 50000}, 0, &size), nuqErrSizeOverflow);
  for (const NuqSize src : {NuqSize{715827882, 1}, {1, 1000000000}}) {
    EXPECT_EQ(nuqiResizeFilterGetSize_8u_C1R(src, one, 0, &size), nuqErrSizeOverflow);
  }
  EXPECT_EQ(size, 7);
  EXPECT_EQ(nuqiResizeFilterGetSize_8u_C1R({100, 100}, {200, 200}, 0, &size), nuqOk);
  EXPECT_EQ(size, 60880);

  uint8_t garbage[1000] = {}, pixels[4] = {}, result = 7;
  EXPECT_EQ(nuqiResizeFilterInit_8u_C1R(nullptr, none, one, 2), nuqErrNullPointer);
  EXPECT_EQ(nuqiResizeFilterInit_8u_C1R(garbage, none, one, 2), nuqErrSize);
  EXPECT_EQ(nuqiResizeFilterInit_8u_C1R(garbage, one, one, 2), nuqErrNotSupported);
  // Failed initialisations must leave the memory untouched.
  EXPECT_EQ(std::count(garbage, garbage + 1000, 0), 1000);

  Spec spec(two, one, nuqResizeFilterHann);
  const auto call = [&](int srcStep, NuqSize srcSize, int dstStep, NuqSize dstSize, void* used) {
    return nuqiResizeFilter_8u_C1R(pixels, srcStep, srcSize, &result, dstStep, dstSize, used);
  };
  // The calls repair one argument after the other, which reveals the order: null pointers, source
  // step, source size, destination step, destination size, and the spec last.
  EXPECT_EQ(call(0, none, 0, none, nullptr), nuqErrNullPointer);
  EXPECT_EQ(call(0, none, 0, none, garbage), nuqErrStep);
  EXPECT_EQ(call(2, none, 0, none, garbage), nuqErrSize);
  EXPECT_EQ(call(2, two, 0, none, garbage), nuqErrStep);
  EXPECT_EQ(call(2, two, 1, none, garbage), nuqErrSize);
  EXPECT_EQ(call(2, two, 1, one, garbage), nuqErrSpecMismatch);
  EXPECT_EQ(call(2, one, 1, one, spec.data()), nuqErrSize);  // not those of the spec
  EXPECT_EQ(result, 7);
  EXPECT_EQ(call(2, two, 1, one, spec.data()), nuqOk);
  // The source is all zeros, so the change from 7 to 0 shows that the result was written.
  EXPECT_EQ(result, 0);
}

}  // namespace
}  // namespace nuqi::test
