/*
 * Checks the general filter functions against sums written out in the tests, and checks the sizes,
 * error codes and spec contents they report. The filtering tests with a border type build a
 * Filter, which queries the spec and buffer sizes, allocates exactly those and initialises the
 * spec; a templated helper then runs the function it got as its call. Integer pixels and
 * coefficients show which pixel meets which coefficient, as their sums don't depend on the order.
 * Other numbers show the order itself, because rounding depends on it. Further tests call the
 * size, init and mode functions directly, often on a zeroed SpecMemory.
 */
#include "filter/general_filter.h"

#include <cmath>
#include <functional>

#include "filter/parts.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/many_sizes.h"
#include "tests/support/neighbourhood.h"
#include "tests/support/spec_content.h"

namespace nuqi::test {
namespace {

// Overloaded on the kernel's type, so that Filter<T> reaches the init function for floats or
// doubles without a case of its own.
NuqStatus build(const float* kernel, NuqSize mask, int channels, void* spec) {
  return nuqiFilterBorderInit_32f(
      kernel, mask, nuqDataType32f, channels, nuqRoundNearestEven, spec);
}
NuqStatus build(const double* kernel, NuqSize mask, int channels, void* spec) {
  return nuqiFilterBorderInit_64f(
      kernel, mask, nuqDataType64f, channels, nuqRoundNearestEven, spec);
}

// A filter whose spec and buffer have exactly the reported sizes.
template <typename T>
struct Filter {
  // Runs in three stages: sizes() queries both sizes, the private constructor allocates them, and
  // only then does this body initialise the spec in that memory. The region matters only for the
  // sizes, so a Filter has to be built for the region it is later used with.
  Filter(const std::vector<T>& kernel, NuqSize mask, NuqSize region, int channels)
      : Filter(sizes(mask, region, channels)) {
    EXPECT_EQ(build(kernel.data(), mask, channels, spec()), nuqOk);
  }

  void* spec() { return memory.data(); }

  ExactBuffer memory, buffer;

 private:
  using Sizes = std::pair<int32_t, int32_t>;
  // Static, because it runs before any member of the Filter exists.
  static Sizes sizes(NuqSize mask, NuqSize region, int channels) {
    // A pair starts as {0, 0}, so a failed query leads to empty allocations and not to arbitrary
    // sizes.
    Sizes sizes;
    // EXPECT and not ASSERT, because ASSERT returns without a value and this function has to
    // return one.
    EXPECT_EQ(nuqiFilterBorderGetSize(mask, region, dataTypeOf<T>, dataTypeOf<T>, channels,
                                      &sizes.first, &sizes.second),
              nuqOk);
    return sizes;
  }
  explicit Filter(Sizes sizes) : memory(sizes.first), buffer(sizes.second) {}
};

// ---- Placement ---------------------------------------------------------------------------------

// Sums of integers are exact in any summation order, except for the sign of a zero. So zeros are
// replaced by 1.
template <typename T>
T nonzeroInteger(T value) {
  // For example, 2.6 becomes 3 and -0.4 becomes 1. Applying the function twice changes nothing
  // more, so it doesn't matter whether a pixel was already replaced.
  return std::round(value) == 0 ? 1 : std::round(value);
}

// For each mask, gives expectFiltered two functions: one computes a single expected value directly
// from the definition, the other prepares the source and runs the filter under test. Both pass
// pixels through nonzeroInteger, which keeps the two sides comparable.
template <typename T, typename Call>
void expectWeightedSums(int channels, const std::vector<NuqSize>& masks,
                        const std::vector<NuqSize>& regions, Call call) {
  for (NuqSize size : masks) {
    const Mask mask(size);
    const int left = static_cast<int>(mask.left), top = static_cast<int>(mask.top);
    std::vector<T> kernel;
    // Gives -6, 1, 8, 0, 7 and so on. As 7 and 15 have no common factor, all 15 values from -6 to
    // 8 appear before they repeat, so neighbouring taps differ and a shifted or mirrored mask
    // changes the sums.
    for (int i = 0; i < size.width * size.height; ++i) kernel.push_back(i * 7 % 15 - 6);
    expectFiltered<T, T>(
        {.mask = mask,
         .channels = channels,
         .name = std::to_string(size.width) + " x " + std::to_string(size.height),
         .sizes = regions,
         .placements = {Placement::EndsAtGuard, Placement::OddAddress, Placement::StartsAtGuard,
                        Placement::Contiguous}},
        [&](const auto& at, int x, int y, int c) {
          T sum = 0;
          for (int i = 0; i < size.height; ++i) {
            for (int j = 0; j < size.width; ++j) {
              sum += kernel[i * size.width + j] * nonzeroInteger(at(x - left + j, y - top + i, c));
            }
          }
          return sum;
        },
        [&](auto& src, auto& dst) {
          // Has to come before the call, which reads these pixels in place.
          src.image().forEach([&](int x, int y, int c) {
            src.image().set(x, y, c, nonzeroInteger(src.image().at(x, y, c)));
          });
          Filter<T> filter(kernel, size, dst.size(), channels);
          return call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), src.type(),
                      src.value(), filter.spec(), filter.buffer.data());
        });
  }
}

// Doubles appear with one channel only; ChecksTheSizesBeforeThePointers expects an error for three
// channels of them.
void expectAllWeightedSums(const std::vector<NuqSize>& masks, const std::vector<NuqSize>& regions) {
  expectWeightedSums<float>(1, masks, regions, nuqiFilterBorder_32f_C1R);
  expectWeightedSums<float>(3, masks, regions, nuqiFilterBorder_32f_C3R);
  expectWeightedSums<float>(4, masks, regions, nuqiFilterBorder_32f_C4R);
  expectWeightedSums<double>(1, masks, regions, nuqiFilterBorder_64f_C1R);
}

TEST(GeneralFilter, ComputesWeightedSums) {
  expectAllWeightedSums(
      {{1, 1}, {3, 3}, {2, 2}, {1, 4}, {6, 1}, {5, 7}, {8, 2}, {1, 9}, {19, 1}, {11, 3}, {16, 2}},
      {{1, 1}, {2, 5}, {7, 3}, {12, 9}, {23, 4}, {70, 11}, {1, 130}});
  expectAllWeightedSums({{3, 1}}, {{9000, 1}});  // more than a tile
}

// ---- Summation orders --------------------------------------------------------------------------

// The products for one result, in the order of the mask.
template <typename T>
struct Products {
  // Both have one entry for each tap, counted line by line: in a mask 3 wide, taps 3 to 5 are the
  // second line.
  std::vector<T> pixels, coefficients;

  // Rounds the product itself, unlike onto(). So p.onto(p[0], 2, 1) rounds product 0, adds product
  // 2 with one rounding, then product 1 with another.
  T operator[](int tap) const { return pixels[tap] * coefficients[tap]; }
  // Adds products one after the other, with a single rounding for each.
  T onto(T sum, auto... taps) const {
    ((sum = std::fma(pixels[taps], coefficients[taps], sum)), ...);
    return sum;
  }
};

// A pixel of a row and the order in which its products are expected to be added. The tables below
// fill the fields by position, so their sequence matters there and in the structured binding of
// expectOrder.
template <typename T>
struct Order {
  int channels;
  NuqSize mask;
  int width, x, channel;
  std::function<T(const Products<T>&)> sum;
  NuqBorderType type = nuqBorderInMemoryAll;
};

// Computes one pixel twice, with the filter and with order.sum, and expects equal values without
// any tolerance. The other pixels of the row only determine which step of the filter the pixel
// belongs to.
template <typename T, typename Call>
void expectOrder(const Order<T>& order, Call call) {
  const auto& [channels, size, width, x, channel, sum, type] = order;
  const Mask mask(size);
  // Different orders often round to the same sum, so several images are compared.
  for (int turn = 0; turn < 20; ++turn) {
    const Geometry geometry = {width, 5, Placement::EndsAtGuard};
    // The middle one of the 5 rows.
    const int y = 2;
    Neighbourhood<T> src(geometry, channels, mask, type);
    TestImage<T> dst(geometry, channels);
    const TestImage<T> numbers({size.width, size.height, Placement::Contiguous}, 1);
    Products<T> products;
    for (int i = 0; i < size.height; ++i) {
      for (int j = 0; j < size.width; ++j) {
        // Pixels and coefficients are collected in the same loop, so that tap i * size.width + j
        // means the same position in both.
        products.coefficients.push_back(numbers.at(j, i));
        products.pixels.push_back(src.at(
            x - static_cast<int>(mask.left) + j, y - static_cast<int>(mask.top) + i, channel));
      }
    }
    Filter<T> filter(products.coefficients, size, dst.size(), channels);
    EXPECT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), type,
                   src.value(), filter.spec(), filter.buffer.data()),
              nuqOk);
    // ASSERT leaves this function at the first difference, so an order reports one failure and not
    // up to 20; the caller goes on with its next order.
    ASSERT_EQ(dst.at(x, y, channel), sum(products))
        << channels << " channels, " << size.width << " x " << size.height << ", pixel " << x
        << " of " << width;
  }
}

// One case for each rule that selects a summation order.
TEST(GeneralFilter, FollowsTheSummationOrderOfFloats) {
  // Taps 0 to 8 are the first line, 9 to 17 the second. The second line repeats the chains of the
  // first one with 9 added: 6, 3 becomes 15, 12, and 7, 5 becomes 16, 14. Only the chain of 15 and
  // 12 starts from the first line's sum. Taps 8 and 17, the ninth column, follow at the end.
  const auto twoLinesOfNine = [](auto& p) {
    const float first = (p.onto(p[6], 3) + p.onto(p[7], 5)) + (p.onto(p[0], 2) + p.onto(p[4], 1));
    const float both =
        (p.onto(first, 15, 12) + p.onto(p[16], 14)) + (p.onto(p[9], 11) + p.onto(p[13], 10));
    return p.onto(both, 8, 17);
  };
  // Widths are chosen next to the limits. With a 3 x 1 mask, pixel 7 is in a step of 8 if the row
  // has 16 pixels, but not if it has 15, and a row of 17 leaves pixel 16 to a step of 1. With a
  // replicated border, the first and last pixel are edges: a width of 18 leaves 16 pixels inside
  // and gives the order of 16, while 17 leaves 15 and gives the order of 15.
  const Order<float> orders[] = {
      // Steps of 8, 4 and 1 pixels; short rows don't use steps of 8.
      {1, {3, 1}, 16, 7, 0, [](auto& p) { return p.onto(p[0], 2, 1); }},
      {1, {3, 1}, 15, 7, 0, [](auto& p) { return p.onto(p[1], 0, 2); }},
      {1, {3, 1}, 17, 16, 0, [](auto& p) { return (p[0] + p[2]) + p[1]; }},
      // Narrow parts add taps one by one.
      {1, {3, 1}, 7, 3, 0, [](auto& p) { return (p[0] + p[1]) + p[2]; }},
      // Edges are parts of their own. Behind them, the steps of the inside start anew.
      {1, {3, 1}, 18, 0, 0, [](auto& p) { return (p[0] + p[1]) + p[2]; }, nuqBorderReplicate},
      {1, {3, 1}, 18, 1, 0, [](auto& p) { return p.onto(p[0], 2, 1); }, nuqBorderReplicate},
      {1, {3, 1}, 17, 1, 0, [](auto& p) { return p.onto(p[1], 0, 2); }, nuqBorderReplicate},
      // The second line is added to the first one; the ninth column comes after all groups of 8.
      {1, {3, 2}, 24, 3, 0, [](auto& p) { return p.onto(p.onto(p[0], 2, 1), 3, 5, 4); }},
      {1, {9, 2}, 24, 3, 0, twoLinesOfNine},
      {1, {1, 4}, 9, 7, 0, [](auto& p) { return p.onto(p[1], 0) + p.onto(p[3], 2); }},
      {1, {1, 4}, 9, 8, 0, [](auto& p) { return (p[0] + p[1]) + (p[2] + p[3]); }},
      // The last 4 floats of a step of 4 pixels, and the third and fourth pixel of a step of 8.
      {3, {6, 1}, 12, 11, 2, [](auto& p) { return p.onto(p[0], 2, 1, 3, 4, 5); }},
      {4, {8, 1}, 8, 2, 3, [](auto& p) { return p.onto(p[6], 7, 2) + p.onto(p[1], 0, 4, 5, 3); }},
  };
  for (const Order<float>& order : orders) {
    expectOrder(order, order.channels == 1   ? nuqiFilterBorder_32f_C1R
                       : order.channels == 3 ? nuqiFilterBorder_32f_C3R
                                             : nuqiFilterBorder_32f_C4R);
  }
}

TEST(GeneralFilter, FollowsTheSummationOrderOfDoubles) {
  // The 1 x 3 mask changes its order between widths of 16 and 15. For the same mask,
  // nuqiFilterGetBufSize_64f_C1R is expected to report 96 bytes at a width of 16 and 0 at 15.
  const Order<double> orders[] = {
      {1, {5, 1}, 9, 7, 0, [](auto& p) { return p.onto(p[2], 0, 1, 3, 4); }},
      {1, {6, 1}, 9, 7, 0, [](auto& p) { return ((p[0] + p[1] + p[3]) + (p[2] + p[4])) + p[5]; }},
      // The last 4 pixels before the end add the second line in the order of a step of two.
      {1, {3, 2}, 9, 3, 0, [](auto& p) { return p.onto(p.onto(p[2], 0, 1), 3, 5, 4); }},
      {1, {3, 2}, 9, 7, 0, [](auto& p) { return p.onto(p.onto(p[2], 0, 1), 3, 4, 5); }},
      {1, {1, 3}, 16, 3, 0, [](auto& p) { return p.onto(p[1], 0, 2); }},
      {1, {1, 3}, 15, 3, 0, [](auto& p) { return p.onto(p[0] + p[1], 2); }},
  };
  for (const Order<double>& order : orders) expectOrder(order, nuqiFilterBorder_64f_C1R);
}

// Covers all summation orders, with rows that use steps of every size.
template <typename T, typename Call>
uint32_t checksumOfOrders(int channels, Call call) {
  Checksum checksum;
  // Adds 17 * 3 * 3 = 153 results to one checksum. The constants in ReproducesAllSummationOrders
  // belong to exactly these masks, widths and fills, so a change to any of them calls for new
  // constants.
  for (int taps = 1; taps <= 17; ++taps) {
    for (NuqSize size : {NuqSize{taps, 1}, {1, taps}, {taps, 4}}) {
      // 7 is a narrow row, 15 is too short for steps of 8, and 39 is long enough for them.
      for (int width : {7, 15, 39}) {
        TestImage<T> src({width, 5}, channels), dst = src, numbers({size.width, size.height}, 1);
        fillReproducibly(src);
        fillReproducibly(numbers);
        std::vector<T> kernel;
        numbers.forEach([&](int x, int y, int) { kernel.push_back(numbers.at(x, y)); });
        Filter<T> filter(kernel, size, dst.size(), channels);
        EXPECT_EQ(call(src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(),
                       nuqBorderReplicate, nullptr, filter.spec(), filter.buffer.data()),
                  nuqOk);
        checksum.add(dst);
      }
    }
  }
  return checksum.value();
}

TEST(GeneralFilter, ReproducesAllSummationOrders) {
  EXPECT_EQ(checksumOfOrders<float>(1, nuqiFilterBorder_32f_C1R), 2139810422);
  EXPECT_EQ(checksumOfOrders<float>(3, nuqiFilterBorder_32f_C3R), 833065193);
  EXPECT_EQ(checksumOfOrders<float>(4, nuqiFilterBorder_32f_C4R), 2517335976);
  EXPECT_EQ(checksumOfOrders<double>(1, nuqiFilterBorder_64f_C1R), 1206252665);
}

// Narrow results are computed from a copy of the pixels, unless the mask's lines are too long for
// it. The longer mask ends with taps of 0, which change no sum.
TEST(GeneralFilter, SumsLongLinesInTheSameOrder) {
  constexpr int shorter = 764, longer = 767;
  const NuqSize size = {5, 11};
  // Wide enough for the longer mask: the last of 5 results reads up to pixel 4 + 766 = 770 of 772.
  TestImage<float> src({size.width + longer, size.height}, 1);
  TestImage<float> dst({size.width, size.height}, 1), same = dst;
  TestImage<float> numbers({longer, 1}, 1);
  fillReproducibly(src);
  fillReproducibly(numbers);
  for (TestImage<float>* results : {&dst, &same}) {
    const int taps = results == &dst ? shorter : longer;
    std::vector<float> kernel(taps);
    // Copies 764 coefficients in both turns. In the second one, the last 3 of the 767 taps keep
    // the 0 they got from the vector.
    std::copy_n(numbers.pixels(), shorter, kernel.begin());
    Filter<float> filter(kernel, {taps, 1}, size, 1);
    // The source pointer skips the pixels left of the mask's centre, 763 / 2 = 381 or 766 / 2 =
    // 383. Thus tap 0 falls on the row's first pixel with either mask, and both sum the same 764
    // products.
    EXPECT_EQ(nuqiFilterBorder_32f_C1R(
                  src.pixels() + (taps - 1) / 2, src.step(), results->pixels(), results->step(),
                  size, nuqBorderInMemoryAll, nullptr, filter.spec(), filter.buffer.data()),
              nuqOk);
  }
  EXPECT_SAME_IMAGE(dst, same);
}

// Under sparse masks, products with 0 are skipped, unless there is an infinity among the pixels. So
// an image with an infinity must give the same results wherever it isn't under the mask.
template <typename T, typename Call>
void expectZerosToBeAdded(int channels, Call call) {
  // The place of the infinity. It is away from the image's edges, as nuqBorderReplicate would
  // otherwise repeat it outside and it could be under the mask more than once.
  const int x = 61, y = 17, c = channels - 1;
  for (const auto& [maskSize, products] :
       {std::pair(NuqSize{11, 9}, std::vector{3, 14, 25, 26, 37, 48, 49, 50, 51, 53, 54, 82, 83}),
        {{9, 9}, {0, 10, 20, 30, 40, 50, 60, 70, 80}},
        {{6, 5}, {0, 1, 2, 9, 10, 11, 24, 28}},
        {{17, 1}, {3, 4, 6, 14}},
        {{1, 17}, {5, 8, 9, 16}}}) {
    const NuqSize size = maskSize;
    TestImage<T> src({130, 40}, channels), dst = src, expected = src;
    fillReproducibly(src);
    // The turn with -0 has to be the last one, because it overwrites the left part of src and the
    // image isn't filled again for the same mask.
    for (const T zero : {T(0), -T(0)}) {
      std::vector<T> kernel(size.width * size.height, zero);
      // The + 1 keeps tap 0 from becoming a zero as well; its coefficient is 1 / 7.
      for (int tap : products) kernel[tap] = static_cast<T>(tap + 1) / 7;
      Filter<T> filter(kernel, size, dst.size(), channels);
      // On the left, pixels are -0. Results are 0 there, but would be -0 if products with the
      // coefficient -0 were skipped.
      src.forEach([&](int column, int row, int channel) {
        // signbit is needed because -0 == 0 holds. Here -0 * (1 / 7) is -0, but -0 * -0 is +0, and
        // adding +0 to -0 gives +0.
        if (std::signbit(zero) && column < 30) src.set(column, row, channel, zero);
      });
      const auto run = [&](TestImage<T>& results) {
        EXPECT_EQ(call(src.pixels(), src.step(), results.pixels(), results.step(), results.size(),
                       nuqBorderReplicate, nullptr, filter.spec(), filter.buffer.data()),
                  nuqOk);
      };
      // The first run sees finite pixels only. The second one differs in a single pixel, so
      // results that don't read this pixel have to agree.
      run(dst);
      const T pixel = src.at(x, y, c);
      src.set(x, y, c, std::numeric_limits<T>::infinity());
      run(expected);
      // Restores the pixel, as the next turn's first run has to be without an infinity.
      src.set(x, y, c, pixel);
      const Mask mask(size);
      expected.forEach([&](int column, int row, int channel) {
        const int i = y - row + static_cast<int>(mask.top);
        const int j = x - column + static_cast<int>(mask.left);
        if (channel != c || i < 0 || i >= size.height || j < 0 || j >= size.width) return;
        const bool isZero = kernel[i * size.width + j] == 0;
        // 0 * infinity is NaN, while any other finite coefficient gives an infinity. So NaN shows
        // that the product with a zero was added and not skipped.
        EXPECT_EQ(std::isnan(expected.at(column, row, channel)), isZero) << column << ", " << row;
        // Results that read the infinity can't match the first run. They are replaced, so that the
        // comparison below covers just the others.
        expected.set(column, row, channel, dst.at(column, row, channel));
      });
      EXPECT_SAME_IMAGE(dst, expected) << size.width << " x " << size.height;
    }
  }
}

TEST(GeneralFilter, AddsZerosForInfinitiesAndSignedZeros) {
  expectZerosToBeAdded<float>(1, nuqiFilterBorder_32f_C1R);
  expectZerosToBeAdded<float>(3, nuqiFilterBorder_32f_C3R);
  expectZerosToBeAdded<float>(4, nuqiFilterBorder_32f_C4R);
  expectZerosToBeAdded<double>(1, nuqiFilterBorder_64f_C1R);
}

// The source's rows may be one pixel apart. Even then, a mask with several rows and columns reaches
// further than a single column: the last result reads the line's last pixel.
template <typename T, typename Call>
void expectZerosToBeAddedInOverlappingRows(int channels, Call call) {
  const NuqSize size = {70, 70}, maskSize = {5, 4};
  const Mask mask(maskSize);
  // With rows one pixel apart, pixel (x, y) is pixel x + y of the line. The last result, at (69,
  // 69), reads with its last tap, at (4, 3), pixel 69 + 69 + 4 + 3 = 145, which is 70 + 70 + 5 + 4
  // - 4.
  const int last = size.width + size.height + maskSize.width + maskSize.height - 4;
  TestImage<T> line({last + 1, 1}, channels), dst({size.width, size.height}, channels);
  fillReproducibly(line);
  line.set(last, 0, 0, std::numeric_limits<T>::infinity());
  std::vector<T> kernel(maskSize.width * maskSize.height);
  // All other taps are 0, among them the one that reaches the infinity. So the last result becomes
  // NaN, but only if the filter notices the infinity and adds the zeros.
  kernel[0] = 1;
  Filter<T> filter(kernel, maskSize, size, channels);
  // Starting at mask.left + mask.top lets the first result's tap 0 read pixel 0 of the line. The
  // step is in bytes, hence channels * sizeof(T) for a single pixel.
  EXPECT_EQ(
      call(line.pixels() + (mask.left + mask.top) * channels, channels * sizeof(T), dst.pixels(),
           dst.step(), size, nuqBorderInMemoryAll, nullptr, filter.spec(), filter.buffer.data()),
      nuqOk);
  dst.forEach([&](int x, int y, int c) {
    const bool isLast = x == size.width - 1 && y == size.height - 1 && c == 0;
    EXPECT_EQ(std::isnan(dst.at(x, y, c)), isLast) << x << ", " << y;
  });
}

TEST(GeneralFilter, AddsZerosInOverlappingRows) {
  expectZerosToBeAddedInOverlappingRows<float>(1, nuqiFilterBorder_32f_C1R);
  expectZerosToBeAddedInOverlappingRows<float>(3, nuqiFilterBorder_32f_C3R);
  expectZerosToBeAddedInOverlappingRows<float>(4, nuqiFilterBorder_32f_C4R);
  expectZerosToBeAddedInOverlappingRows<double>(1, nuqiFilterBorder_64f_C1R);
}

// ---- Specs, sizes and arguments ----------------------------------------------------------------

TEST(GeneralFilter, ReportsSpecAndBufferSizes) {
  struct Case {
    NuqSize mask, region;
    NuqDataType dataType, kernelType;
    int channels, specSize, bufferSize;
  };
  // The spec sizes are one less than a multiple of 64, the buffer sizes one less than a multiple
  // of 32: 319 = 5 * 64 - 1 and 1375 = 43 * 32 - 1.
  for (const auto& [mask, region, dataType, kernelType, channels, specSize, bufferSize] : {
           Case{{2, 2}, {10, 10}, nuqDataType32f, nuqDataType32f, 1, 319, 511},
           {{3, 2}, {100, 50}, nuqDataType16s, nuqDataType16s, 1, 383, 1375},
           // Integer coefficients that are stored as floats.
           {{2, 5}, {100, 50}, nuqDataType16s, nuqDataType16s, 1, 447, 3231},
           {{2, 5}, {100, 50}, nuqDataType16s, nuqDataType32f, 1, 447, 3231},
           // A mask as wide as the region, which is copied whole.
           {{9, 3}, {9, 100}, nuqDataType8u, nuqDataType16s, 2, 767, 3583},
           {{1, 3}, {16, 9}, nuqDataType64f, nuqDataType64f, 1, 255, 671},
       }) {
    int32_t spec = 0, buffer = 0;
    EXPECT_EQ(nuqiFilterBorderGetSize(mask, region, dataType, kernelType, channels, &spec, &buffer),
              nuqOk);
    EXPECT_EQ(spec, specSize) << mask.width << " x " << mask.height;
    EXPECT_EQ(buffer, bufferSize) << mask.width << " x " << mask.height;
  }
}

TEST(GeneralFilter, FitsIntoTheReportedBufferSize) {
  constexpr int count = 300000, alignment = 32;
  const std::vector<NuqSize> regions = manySizes(count), masks = manySizes(count, 2);
  const struct {
    NuqDataType type;
    Layout layout;
  } images[] = {{nuqDataType8u, Layout::C3}, {nuqDataType32f, Layout::C1}};
  for (int i = 0; i < count; ++i) {
    const NuqSize region = regions[i];
    // Odd turns use small masks, 1 to 7 wide and 1 to 64 high. For i = 9 the width is 9 % 7 + 1 =
    // 3.
    const NuqSize mask = i % 2 == 0 ? masks[i] : NuqSize{i % 7 + 1, masks[i].height % 64 + 1};
    for (const auto& [type, layout] : images) {
      int32_t spec, reported;
      // Some sizes are refused, and then there is no reported size to compare with.
      if (nuqiFilterBorderGetSize(
              mask, region, type, nuqDataType32f, elementsOf(layout), &spec, &reported) != nuqOk) {
        continue;
      }
      if (mask.width == 1 && mask.height == 1) continue;  // copies nothing
      const ByteCount elements = elementsOfStrips(layout, region, mask);
      // The added 31 bytes are what it can take to move the start of a buffer up to a multiple of
      // 32.
      ASSERT_LE((elements * sizeOf(type)).value() + alignment - 1, reported)
          << region.width << " x " << region.height << ", mask " << mask.width << " x "
          << mask.height;
    }
  }
}

TEST(GeneralFilter, RefusesSizesBeyond31Bits) {
  // The largest int32_t, so even one byte more than this can't be reported.
  constexpr int32_t most = 0x7FFFFFFF;
  for (NuqDataType type : {nuqDataType32f, nuqDataType64f}) {
    for (const auto& [mask, region] : {std::pair(NuqSize{1, 1}, NuqSize{1, most}),
                                       {{most, most}, {1, 1}},
                                       {{3, 3}, {most, 9}}}) {
      int32_t spec = 7, buffer = 7;
      EXPECT_EQ(
          nuqiFilterBorderGetSize(mask, region, type, type, 1, &spec, &buffer), nuqErrSizeOverflow);
      // The two outputs differ after an overflow: the spec size keeps its old value, while the
      // buffer size is set to 0.
      EXPECT_EQ(spec, 7);
      EXPECT_EQ(buffer, 0);
    }
  }
  int32_t size = 7;
  EXPECT_EQ(nuqiFilterGetBufSize_64f_C1R({1, most}, 16, &size), nuqErrSizeOverflow);
  EXPECT_EQ(size, 7);
}

TEST(GeneralFilter, ChecksTheSizesBeforeThePointers) {
  // Both output pointers are null in every call, yet the null pointer is reported only once
  // region, types and channels are all valid. The calls go through the checks in order: size, data
  // type, channels, pointers.
  const auto query =
      [](NuqSize region, NuqDataType dataType, NuqDataType kernelType, int channels) {
        return nuqiFilterBorderGetSize(
            {3, 3}, region, dataType, kernelType, channels, nullptr, nullptr);
      };
  EXPECT_EQ(query({5, 0}, 0, 0, 0), nuqErrSize);
  EXPECT_EQ(query({5, 5}, nuqDataType64f, nuqDataType32f, 0), nuqErrDataType);
  EXPECT_EQ(query({5, 5}, nuqDataType32f, nuqDataType64f, 3), nuqErrDataType);
  EXPECT_EQ(query({5, 5}, nuqDataType64f, nuqDataType64f, 3), nuqErrChannel);
  EXPECT_EQ(query({5, 5}, nuqDataType8u, nuqDataType16s, 5), nuqErrChannel);
  EXPECT_EQ(query({5, 5}, nuqDataType8u, nuqDataType16s, 2), nuqErrNullPointer);
}

struct SpecMemory {
  // Zeros matter: SetsItsMode expects a mismatch for memory without a spec, and
  // ChecksItsArgumentsInOrder expects an id of 0 after failed inits. content() reads from the
  // first byte, so the tests also rely on the spec starting right there.
  alignas(64) uint8_t bytes[1024] = {};
  void* address() { return bytes; }
  const FilterSpec& content() const { return *reinterpret_cast<const FilterSpec*>(bytes); }
};

TEST(GeneralFilter, KeepsIntegerCoefficientsIfThereIsAKernel) {
  const int16_t kernel[9] = {1, -3, 5, 7, 32766, -32767, 2, 4, 6};
  const auto init =
      [&](SpecMemory& spec, NuqSize mask, NuqDataType type, int channels, NuqRoundMode mode) {
        return nuqiFilterBorderInit_16s(kernel, mask, 3, type, channels, mode, spec.address());
      };
  constexpr NuqRoundMode accurate = nuqRoundNearestEven | nuqRoundAccurate;
  SpecMemory spec;
  EXPECT_EQ(init(spec, {3, 3}, nuqDataType16s, 1, accurate), nuqOk);
  EXPECT_EQ(spec.content().coefficientType, nuqDataType16s);
  EXPECT_TRUE(spec.content().isAccurate);
  EXPECT_TRUE(spec.content().hasSafePairs);
  // Taps 3 to 5 of the kernel, followed by a 0 that fills the line up to 4 coefficients. The
  // comparison covers 8 bytes, so it includes this 0.
  const int16_t secondLine[4] = {7, 32766, -32767, 0};
  EXPECT_EQ(std::memcmp(spec.content().coefficients<int16_t>(1), secondLine, 8), 0);

  // With a mask of 2 x 3, the coefficients become floats already divided by the divisor 3: 1
  // becomes 1 / 3 and -3 becomes -1. The request for accuracy then results in a warning, not an
  // error.
  EXPECT_EQ(init(spec, {2, 3}, nuqDataType16s, 1, accurate), nuqWarnAccuracyIgnored);
  EXPECT_EQ(spec.content().coefficientType, nuqDataType32f);
  EXPECT_FALSE(spec.content().isAccurate);
  EXPECT_EQ(spec.content().coefficients<float>(0)[0], static_cast<float>(1.0 / 3));
  EXPECT_EQ(spec.content().coefficients<float>(0)[1], -1);

  // Three channels of 16s also lead to floats. There is no warning this time, because the mode
  // doesn't ask for accuracy.
  EXPECT_EQ(init(spec, {3, 3}, nuqDataType16s, 3, nuqRoundZero), nuqOk);
  EXPECT_EQ(spec.content().coefficientType, nuqDataType32f);
  EXPECT_EQ(init(spec, {3, 3}, nuqDataType16u, 1, accurate), nuqWarnAccuracyIgnored);
  EXPECT_EQ(spec.content().coefficientType, nuqDataType32f);
  EXPECT_EQ(init(spec, {1, 1}, nuqDataType8u, 3, accurate), nuqOk);
  EXPECT_EQ(spec.content().coefficientType, nuqDataType16s);
}

TEST(GeneralFilter, SetsItsMode) {
  const float kernel = 1;
  const int16_t integerKernel = 1;
  SpecMemory spec;
  EXPECT_EQ(nuqiFilterBorderSetMode(nuqHintNone, 0, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiFilterBorderSetMode(nuqHintNone, 0, spec.address()), nuqErrSpecMismatch);

  nuqiFilterBorderInit_32f(&kernel, {1, 1}, nuqDataType32f, 1, 1, spec.address());
  // A spec for float pixels takes no offset. Without one, the hint is accepted but has no effect
  // on isAccurate.
  EXPECT_EQ(nuqiFilterBorderSetMode(nuqHintAccurate, 5, spec.address()), nuqErrNotSupported);
  EXPECT_EQ(nuqiFilterBorderSetMode(nuqHintAccurate, 0, spec.address()), nuqOk);
  EXPECT_FALSE(spec.content().isAccurate);

  nuqiFilterBorderInit_16s(&integerKernel, {1, 1}, 1 << 30, nuqDataType8u, 1, 1, spec.address());
  EXPECT_EQ(nuqiFilterBorderSetMode(nuqHintAccurate, 5, spec.address()), nuqOk);
  EXPECT_TRUE(spec.content().isAccurate);
  EXPECT_EQ(spec.content().offset, 5);
  // The offset is scaled by the divisor, so that it can be added before the division. 5 * 2^30 =
  // 5368709120 is beyond 32-bit integers, but exact as a float.
  EXPECT_EQ(spec.content().offsetOfSum, 5.0f * (1 << 30));
  EXPECT_EQ(nuqiFilterBorderSetMode(nuqHintFast, 0, spec.address()), nuqOk);
  EXPECT_FALSE(spec.content().isAccurate);
}

TEST(GeneralFilter, LeaksNoStackMemoryIntoItsSpec) {
  const NuqSize mask = {3, 3};
  const float kernel[9] = {1, 2, 1, 2, 4, 2, 1, 2, 1};
  int32_t specBytes, bufferBytes;
  // ASSERT, because specBytes has no value to go on with if the query fails.
  ASSERT_EQ(nuqiFilterBorderGetSize(
                mask, {9, 9}, nuqDataType32f, nuqDataType32f, 1, &specBytes, &bufferBytes),
            nuqOk);
  EXPECT_TRUE(containsNoStackData(specBytes, [&](void* spec) {
    return nuqiFilterBorderInit_32f(kernel, mask, nuqDataType32f, 1, nuqRoundNearestEven, spec);
  }));
}

TEST(GeneralFilter, ChecksItsArgumentsInOrder) {
  const int16_t kernel[9] = {};
  SpecMemory spec;
  const auto init = [&](NuqSize mask, int divisor, NuqDataType type, int channels,
                        NuqRoundMode mode) {
    return nuqiFilterBorderInit_16s(kernel, mask, divisor, type, channels, mode, spec.address());
  };
  // Each call also has errors in arguments that are checked later, so the code returned shows
  // which check comes first: pointer, size, data type, channels, rounding mode, divisor.
  EXPECT_EQ(
      nuqiFilterBorderInit_16s(nullptr, {0, 0}, 0, 0, 0, 9, spec.address()), nuqErrNullPointer);
  EXPECT_EQ(init({0, 3}, 0, 0, 0, 9), nuqErrSize);
  EXPECT_EQ(init({3, 3}, 0, nuqDataType32f, 0, 9), nuqErrDataType);
  EXPECT_EQ(init({3, 3}, 0, nuqDataType8u, 5, 9), nuqErrChannel);
  EXPECT_EQ(init({3, 3}, 0, nuqDataType8u, 2, 0x13), nuqErrRoundMode);
  EXPECT_EQ(init({3, 3}, 0, nuqDataType8u, 2, 0x12), nuqErrFilterDivisor);
  const double one = 1;
  EXPECT_EQ(nuqiFilterBorderInit_64f(&one, {1, 1}, nuqDataType64f, 1, 0, spec.address()),
            nuqErrRoundMode);
  // None of the failed calls has marked the memory as a spec. The calls of filter below depend on
  // that: with valid arguments they stop at nuqErrSpecMismatch and compute nothing.
  EXPECT_EQ(spec.content().id, 0);

  float pixels[64] = {}, result[12], value[3] = {};
  uint8_t buffer[512];
  const auto filter = [&](int srcStep, int dstStep, NuqSize region, int type, const float* border) {
    return nuqiFilterBorder_32f_C3R(
        pixels + 20, srcStep, result, dstStep, region, type, border, spec.address(), buffer);
  };
  // With type 0x106 a border value is required, and its absence is reported even before the empty
  // region. Type 0xF0 below is accepted without one.
  EXPECT_EQ(filter(0, 0, {0, 1}, 0x106, nullptr), nuqErrNullPointer);
  EXPECT_EQ(filter(0, 0, {0, 1}, 0x106, value), nuqErrSize);
  EXPECT_EQ(filter(0, 12, {1, 1}, 0x106, value), nuqErrStep);
  // One pixel of 3 floats takes 12 bytes, so a step of 11 is one too small. A width of 1 << 30
  // needs far more than the step of 12.
  EXPECT_EQ(filter(12, 11, {1, 1}, 0x106, value), nuqErrStep);
  EXPECT_EQ(filter(12, -1, {1, 1}, 0x106, value), nuqErrStep);
  EXPECT_EQ(filter(12, 12, {1 << 30, 1}, 0x106, value), nuqErrStep);
  for (int type : {0x106, 0x10, 0, 7}) {
    EXPECT_EQ(filter(12, 12, {1, 1}, type, value), nuqErrBorderType);
  }
  EXPECT_EQ(filter(12, 12, {1, 1}, 0xF0, nullptr), nuqErrSpecMismatch);
  // Specs for other types.
  init({3, 3}, 1, nuqDataType8u, 3, 1);
  EXPECT_EQ(filter(12, 12, {1, 1}, 0xF0, nullptr), nuqErrSpecMismatch);
  // The data type fits the function called below, but the spec is for one channel and not three.
  init({3, 3}, 1, nuqDataType16s, 1, 1);
  int16_t words[3] = {}, results[3];
  EXPECT_EQ(nuqiFilterBorder_16s_C3R(
                words, 6, results, 6, {1, 1}, nuqBorderReplicate, nullptr, spec.address(), buffer),
            nuqErrSpecMismatch);
}

// ---- Without a border --------------------------------------------------------------------------

TEST(GeneralFilter64f, ConvolvesAroundAnyAnchor) {
  const NuqSize region = {19, 5};
  for (NuqSize size : {NuqSize{3, 3}, {1, 4}, {7, 1}, {10, 2}}) {
    for (NuqPoint anchor : {NuqPoint{0, 0}, {1, 1}, {5, -3}}) {
      // The image has exactly the pixels under the mask.
      TestImage<double> src({region.width + size.width - 1, region.height + size.height - 1}, 1);
      // Each pixel of expected is overwritten below; the copy just provides an image of the same
      // size.
      TestImage<double> dst({region.width, region.height}, 1), expected = dst;
      src.forEach([&](int x, int y, int) { src.set(x, y, 0, std::round(src.at(x, y))); });
      std::vector<double> kernel;
      for (int i = 0; i < size.width * size.height; ++i) kernel.push_back(i * 7 % 15 - 6);
      expected.forEach([&](int x, int y, int) {
        double sum = 0;
        for (int i = 0; i < size.height; ++i) {
          for (int j = 0; j < size.width; ++j) {
            // Convolution turns the mask by 180 degrees: the kernel's first coefficient meets the
            // last pixel under the mask. With 3 x 3 taps, tap (0, 0) reads (x + 2, y + 2).
            sum += kernel[i * size.width + j] *
                   src.at(x + size.width - 1 - j, y + size.height - 1 - i);
          }
        }
        expected.set(x, y, 0, sum);
      });
      // Moves the source pointer against the anchor, so that every anchor reads the same pixels
      // and one expected image fits all. For 3 x 3 taps, the anchor {1, 1} gives pixel (1, 1), and
      // {5, -3} gives column -3 of row 5. Rows are counted in bytes, hence the casts.
      const double* const centre = reinterpret_cast<const double*>(
          reinterpret_cast<const char*>(src.pixels() + (size.width - 1 - anchor.x)) +
          int64_t{src.step()} * (size.height - 1 - anchor.y));
      EXPECT_EQ(nuqiFilter_64f_C1R(centre, src.step(), dst.pixels(), dst.step(), region,
                                   kernel.data(), size, anchor, nullptr),
                nuqOk);
      EXPECT_SAME_IMAGE(dst, expected) << size.width << " x " << size.height;
    }
  }
}

TEST(GeneralFilter64f, ChecksItsArgumentsInOrder) {
  const double pixels[9] = {}, kernel[4] = {};
  double result[4];
  const auto filter = [&](int srcStep, int dstStep, NuqSize region, NuqSize mask) {
    return nuqiFilter_64f_C1R(
        pixels, srcStep, result, dstStep, region, kernel, mask, {1, 1}, nullptr);
  };
  // Sizes and steps are wrong here too, but the null kernel is reported first.
  EXPECT_EQ(nuqiFilter_64f_C1R(pixels, 0, result, 0, {0, 1}, nullptr, {0, 1}, {0, 0}, nullptr),
            nuqErrNullPointer);
  EXPECT_EQ(filter(0, 0, {0, 1}, {2, 2}), nuqErrSize);
  EXPECT_EQ(filter(0, 0, {2, 1}, {0, 2}), nuqErrSize);
  // Two results under a mask 2 wide read 3 doubles, or 24 bytes, and write 16. The steps 23 and 15
  // are each one byte short.
  EXPECT_EQ(filter(23, 16, {2, 1}, {2, 2}), nuqErrStep);
  EXPECT_EQ(filter(24, 15, {2, 1}, {2, 2}), nuqErrStep);
  EXPECT_EQ(filter(-24, 16, {2, 1}, {2, 2}), nuqErrStep);
  // 2^29 doubles take 2^32 bytes, more than any int step can express.
  EXPECT_EQ(filter(24, 16, {1 << 29, 1}, {2, 2}), nuqErrStep);

  int32_t size = 7;
  EXPECT_EQ(nuqiFilterGetBufSize_64f_C1R({0, 0}, 0, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiFilterGetBufSize_64f_C1R({1, 3}, 0, &size), nuqErrSize);
  // Only the first case needs a buffer. Each of the others changes one thing, the mask's height,
  // the region's width or the mask's width, and gets 0.
  for (const auto& [mask, width, expected] :
       {std::tuple(NuqSize{1, 3}, 16, 96), {{1, 2}, 16, 0}, {{1, 3}, 15, 0}, {{3, 3}, 16, 0}}) {
    EXPECT_EQ(nuqiFilterGetBufSize_64f_C1R(mask, width, &size), nuqOk);
    EXPECT_EQ(size, expected);
  }
}

}  // namespace
}  // namespace nuqi::test
