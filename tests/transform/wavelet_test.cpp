/*
 * Compares the forward and inverse wavelet transforms with sums written out pixel by pixel. Spec
 * asks for the sizes, allocates and runs the init call, which has to precede any transform, and
 * Source gives each input just the margin its filters reach into. expectSplit and expectJoined
 * then recompute the output and compare. Both number the four half-size images alike: 0 and 1 take
 * the low filter along the rows, 2 and 3 the high one, and even numbers take the low filter down
 * the columns. The other tests pin floating point traps, reported sizes and the order of argument
 * checks.
 */
#include <nuqi/wavelet.h>

#include <cmath>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

// Tap n belongs to the sample at position + anchor - n, so the first tap meets the rightmost or
// lowest sample and the filter runs backwards over the image.
struct Filter {
  std::vector<float> taps;
  int anchor;

  int length() const { return static_cast<int>(taps.size()); }
};

struct Filters {
  Filter low, high;
};

// Even and odd lengths, anchors at both ends.
const Filters allFilters[] = {
    {{{0.5f, 0.5f}, 1}, {{-0.5f, 0.5f}, 1}},
    {{{0.25f, 0.5f, 0.3f}, 0}, {{1, -2}, 1}},
    {{{0.1f, 0.2f, 0.4f, 0.2f, 0.1f}, 2}, {{-0.3f, 0.6f, -0.2f}, 1}},
    {{{1, 2, 3, 4, 5, 6, 7}, 6}, {{2, -1, 1, 3, -4, 1}, 2}}};
const NuqSize sizes[] = {{1, 1}, {3, 2}, {9, 4}, {257, 2}};

// Holds what a transform needs besides the images. Both buffers get exactly the reported size, so
// they can be allocated only after the size query, hence the pointers.
struct Spec {
  std::unique_ptr<ExactBuffer> spec, buffer;

  template <typename GetSize, typename Init>
  Spec(const Filters& filters, int channels, GetSize getSize, Init init) {
    const Filter &low = filters.low, &high = filters.high;
    int32_t specSize = 0, bufferSize = 0;
    // A constructor can't use the ASSERT macros, because they return a value-less result from the
    // middle of a function. A failure is recorded here and the test carries on.
    EXPECT_EQ(getSize(channels, low.length(), low.anchor, high.length(), high.anchor, &specSize,
                      &bufferSize),
              nuqOk);
    spec = std::make_unique<ExactBuffer>(specSize);
    buffer = std::make_unique<ExactBuffer>(bufferSize);
    EXPECT_EQ(init(data(), low.taps.data(), low.length(), low.anchor, high.taps.data(),
                   high.length(), high.anchor),
              nuqOk);
  }
  void* data() const { return spec->data(); }
};

// An image with only as many pixels around it as the filters reach, and an unreadable page behind
// each row.
struct Source {
  // The margin to the left of and above the region. Adding it turns region coordinates into image
  // coordinates.
  int before, above;
  TestImage<float> image;

  Source(NuqSize size, int channels, int left, int right, int top, int bottom)
      : before(left),
        above(top),
        image({size.width + left + right, size.height + top + bottom, Placement::EndsAtGuard},
              channels) {}
  // Points at the first pixel of the region, not of the image. The step counts bytes, so rows are
  // skipped through a char pointer, while the margin on the left is counted in floats.
  const float* pixels() const {
    return reinterpret_cast<const float*>(
               reinterpret_cast<const char*>(image.pixels()) + int64_t{above} * image.step()) +
           before * image.channels();
  }
  // Takes region coordinates, which may be negative down to -before and -above.
  float at(int x, int y, int c) const { return image.at(x + before, y + above, c); }
};

// Compares results to the last bit. Down the columns, from the topmost row on, products are rounded
// before they are added. Along the rows, they are fused with the addition.
template <int channels, typename Init, typename Transform>
void expectSplit(Init init, Transform transform) {
  for (const Filters& filters : allFilters) {
    const Filter &low = filters.low, &high = filters.high;
    const Spec spec(filters, channels, nuqiWTFwdGetSize_32f, init);
    // The lowest position read is anchor - (length - 1), the highest 2 * (width - 1) + anchor,
    // which lies anchor - 1 past the last column. For the last pair of filters that makes max(7 -
    // 6, 6 - 2) - 1 = 3 pixels before and max(6, 2) - 1 = 5 after. One margin serves both filters
    // and both directions.
    const int before = std::max(low.length() - low.anchor, high.length() - high.anchor) - 1;
    const int after = std::max(low.anchor, high.anchor) - 1;
    for (const NuqSize& size : sizes) {
      const Source src({2 * size.width, 2 * size.height}, channels, before, after, before, after);
      const Geometry geometry{size.width, size.height, Placement::EndsAtGuard};
      // The expected images are copied before the call, so they start from the same contents as
      // the destinations.
      std::vector<TestImage<float>> dst(4, TestImage<float>(geometry, channels)), expected = dst;
      ASSERT_EQ(transform(src.pixels(), src.image.step(), dst[0].pixels(), dst[0].step(),
                          dst[1].pixels(), dst[1].step(), dst[2].pixels(), dst[2].step(),
                          dst[3].pixels(), dst[3].step(), size, spec.data(), spec.buffer->data()),
                nuqOk);
      for (int i = 0; i < 4; ++i) {
        const Filter& along = i < 2 ? low : high;
        const Filter& down = i % 2 == 0 ? low : high;
        dst[i].forEach([&](int x, int y, int c) {
          float sum = 0;
          for (int n = 0; n < along.length(); ++n) {
            float column = 0;
            for (int m = down.length() - 1; m >= 0; --m) {
              // Each result advances two source pixels. With two taps and anchor 1, x = 3 reads
              // columns 7 and 6.
              column += down.taps[m] * src.at(2 * x + along.anchor - n, 2 * y + down.anchor - m, c);
            }
            sum = std::fma(along.taps[n], column, sum);
          }
          expected[i].set(x, y, c, sum);
        });
        ASSERT_SAME_IMAGE(dst[i], expected[i]);
      }
      // Also catches failures that were only recorded, such as those in Spec, and spares the log
      // the remaining sizes and filters.
      if (testing::Test::HasFailure()) return;
    }
  }
}

TEST(Wavelet, DecomposesAnImage) {
  expectSplit<1>(nuqiWTFwdInit_32f_C1R, nuqiWTFwd_32f_C1R);
  expectSplit<3>(nuqiWTFwdInit_32f_C3R, nuqiWTFwd_32f_C3R);
}

// Mirrors expectSplit for the way back: four images of the given size go in, one of twice the
// width and height comes out.
template <int channels, typename Init, typename Transform>
void expectJoined(Init init, Transform transform) {
  for (const Filters& filters : allFilters) {
    const Filter &low = filters.low, &high = filters.high;
    const Spec spec(filters, channels, nuqiWTInvGetSize_32f, init);
    // Half of the positions a filter covers fall between samples, so the margins are about half as
    // wide as in expectSplit. Six taps with anchor 2 reach back to position -3; the last even one
    // is -2, which is sample -1, and (6 - 2 - 1) / 2 = 1. Each image gets the margin of its own
    // two filters.
    const auto before = [](const Filter& f) { return (f.length() - f.anchor - 1) / 2; };
    const auto after = [](const Filter& f) { return (f.anchor + 1) / 2; };
    for (const NuqSize& size : sizes) {
      std::vector<Source> src;
      for (int i = 0; i < 4; ++i) {
        const Filter& along = i < 2 ? low : high;
        const Filter& down = i % 2 == 0 ? low : high;
        src.emplace_back(size, channels, before(along), after(along), before(down), after(down));
      }
      TestImage<float> dst({2 * size.width, 2 * size.height, Placement::EndsAtGuard}, channels);
      TestImage<float> expected = dst;
      ASSERT_EQ(
          transform(src[0].pixels(), src[0].image.step(), src[1].pixels(), src[1].image.step(),
                    src[2].pixels(), src[2].image.step(), src[3].pixels(), src[3].image.step(),
                    size, dst.pixels(), dst.step(), spec.data(), spec.buffer->data()),
          nuqOk);
      dst.forEach([&](int x, int y, int c) {
        // Only samples at even positions exist.
        const auto column = [&](int first, int fromX) {
          // One running sum goes through the low image and then the high one that share a filter
          // along the rows. Starting a second sum for the high image could round differently.
          float sum = 0;
          for (int i : {first, first + 1}) {
            const Filter& down = i % 2 == 0 ? low : high;
            for (int m = down.length() - 1; m >= 0; --m) {
              const int fromY = y + down.anchor - m;
              // The remainder of a negative odd number is -1, so comparing with 0 is right on both
              // sides of the origin. Division by 2 is exact for the even positions that pass.
              if (fromY % 2 == 0) sum += down.taps[m] * src[i].at(fromX, fromY / 2, c);
            }
          }
          return sum;
        };
        // The low and the high half are summed separately along the row and joined by one last
        // addition, which again fixes the rounding.
        float sums[2] = {};
        for (int i : {0, 1}) {
          const Filter& along = i == 0 ? low : high;
          for (int n = 0; n < along.length(); ++n) {
            const int fromX = x + along.anchor - n;
            if (fromX % 2 != 0) continue;
            sums[i] = std::fma(along.taps[n], column(2 * i, fromX / 2), sums[i]);
          }
        }
        expected.set(x, y, c, sums[0] + sums[1]);
      });
      ASSERT_SAME_IMAGE(dst, expected);
      if (testing::Test::HasFailure()) return;
    }
  }
}

TEST(Wavelet, ReconstructsAnImage) {
  expectJoined<1>(nuqiWTInvInit_32f_C1R, nuqiWTInv_32f_C1R);
  expectJoined<3>(nuqiWTInvInit_32f_C3R, nuqiWTInv_32f_C3R);
}

// Two neighbours whose sum would overflow, but that no filter adds to each other.
TEST(Wavelet, RaisesNoFloatingPointExceptions) {
  const Spec spec({{{1, 1}, 1}, {{-1, 1}, 1}}, 3, nuqiWTFwdGetSize_32f, nuqiWTFwdInit_32f_C3R);
  float src[2][8][3] = {}, dst[4][4][3];
  // Two taps with anchor 1 pair pixels 0 and 1, then 2 and 3. Pixels 1 and 2 hold 3e38 each;
  // adding them would exceed the largest float, about 3.4e38, so a transform that adds across
  // pairs would overflow.
  src[0][1][0] = src[0][2][0] = 3e38f;
  const FloatScope scope(traps);
  EXPECT_EQ(nuqiWTFwd_32f_C3R(src[0][0], 96, dst[0][0], 48, dst[1][0], 48, dst[2][0], 48, dst[3][0],
                              48, {4, 1}, spec.data(), spec.buffer->data()),
            nuqOk);
}

TEST(Wavelet, ReportsSizes) {
  int32_t spec = 0, buffer = 0;
  // The four filter numbers are low length, low anchor, high length and high anchor.
  const auto expectSizes =
      [&](auto getSize, int channels, std::array<int, 4> filters, int specSize, int bufferSize) {
        EXPECT_EQ(getSize(channels, filters[0], filters[1], filters[2], filters[3], &spec, &buffer),
                  nuqOk);
        EXPECT_EQ(spec, specSize);
        EXPECT_EQ(buffer, bufferSize);
      };
  expectSizes(nuqiWTFwdGetSize_32f, 1, {2, 1, 2, 1}, 352, 4112);
  expectSizes(nuqiWTFwdGetSize_32f, 3, {2, 1, 2, 1}, 320, 12304);
  expectSizes(nuqiWTFwdGetSize_32f, 1, {9, 4, 7, 3}, 704, 4172);
  expectSizes(nuqiWTInvGetSize_32f, 1, {2, 0, 2, 0}, 512, 2064);
  expectSizes(nuqiWTInvGetSize_32f, 3, {2, 0, 2, 0}, 560, 6160);
  // A failing query must leave the outputs alone: spec still holds the 560 of the last successful
  // one.
  EXPECT_EQ(nuqiWTFwdGetSize_32f(1, 1 << 28, 0, 2, 0, &spec, &buffer), nuqErrSize);
  EXPECT_EQ(spec, 560);
}

TEST(Wavelet, ChecksItsArgumentsInOrder) {
  int32_t size = 0;
  // Each call repairs the fault reported by the one before and keeps the later ones, which proves
  // the order: null pointer, channel count, length, anchor. A length of 1 is too short, and an
  // anchor equal to the length is out of range.
  EXPECT_EQ(nuqiWTInvGetSize_32f(4, 1, 2, 2, 2, &size, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiWTInvGetSize_32f(4, 1, 2, 2, 2, &size, &size), nuqErrChannelCount);
  EXPECT_EQ(nuqiWTInvGetSize_32f(3, 1, 2, 2, 2, &size, &size), nuqErrSize);
  EXPECT_EQ(nuqiWTInvGetSize_32f(3, 2, 1, 2, 2, &size, &size), nuqErrAnchor);

  const Spec one(allFilters[0], 1, nuqiWTFwdGetSize_32f, nuqiWTFwdInit_32f_C1R);
  const Spec three(allFilters[0], 3, nuqiWTFwdGetSize_32f, nuqiWTFwdInit_32f_C3R);
  float src[12] = {}, dst[3];
  const auto split =
      [&](auto transform, const Spec& spec, float* approximation, int width, int step) {
        return transform(src, step, approximation, 4, dst, 4, dst, 4, dst, 4, {width, 1},
                         spec.data(), spec.buffer->data());
      };
  // The forms differ in what they check first. With both a null image and a foreign spec, C1R
  // reports the pointer and C3R the spec.
  EXPECT_EQ(split(nuqiWTFwd_32f_C1R, three, nullptr, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(split(nuqiWTFwd_32f_C3R, one, nullptr, 0, 0), nuqErrSpecMismatch);
  EXPECT_EQ(split(nuqiWTFwd_32f_C3R, three, nullptr, 0, 0), nuqErrNullPointer);
  // Width 0 wins over step 0. A width of 1 reads two source floats per row, so a step of 8 bytes
  // is enough.
  EXPECT_EQ(split(nuqiWTFwd_32f_C1R, one, dst, 0, 0), nuqErrSize);
  EXPECT_EQ(split(nuqiWTFwd_32f_C1R, one, dst, 1, 0), nuqErrStep);
  EXPECT_EQ(split(nuqiWTFwd_32f_C1R, one, dst, 1, 8), nuqOk);
  // A spec made for the forward transform is refused by the inverse one, even with the same
  // channel count.
  EXPECT_EQ(nuqiWTInv_32f_C1R(
                src, 4, src, 4, src, 4, src, 4, {1, 1}, dst, 4, one.data(), one.buffer->data()),
            nuqErrSpecMismatch);
}

}  // namespace
}  // namespace nuqi::test
