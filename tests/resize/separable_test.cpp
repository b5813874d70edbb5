// As in the library: register types lose an attribute as template arguments, which is harmless.
#pragma GCC diagnostic ignored "-Wignored-attributes"

#include "resize/separable.h"

#include "tests/resize/support.h"

namespace nuqi::test {
namespace {

// Tests filtered rows of floats, since their summation order hardly ever shows in 8u results.
template <typename T>
uint32_t expectFilteredRow(const Interpolation& how, int channels, int srcWidth, int dstWidth) {
  // Only the x axis is used, so the height of 9 has no influence on the row.
  SpecBuffer<> buffer({srcWidth, 9}, {dstWidth, 9}, how);
  const resize::Axis& axis = buffer.spec().x;
  // The inner filter doesn't handle edges, so the row gets as many extra pixels on either side as
  // there are taps, and the filter starts behind the left ones.
  const int margin = axis.taps;
  TestImage<T> src({srcWidth + 2 * margin, 1}, channels);
  fillReproducibly(src);
  const resize::PartColumns columns(resize::Taps<>(axis, 0, true, true), dstWidth);
  // The extra element at the end keeps its 77 unless the filter writes too far.
  std::vector<float> found(dstWidth * channels + 1, 77);
  const auto filter = resize::rowFilter<T>(channels, axis.taps, resize::PartKind::Inner);
  filter(columns, src.pixels() + margin * channels, found.data());
  Checksum checksum;
  for (int i = 0; i < dstWidth * channels; ++i) {
    // The index names the tap just left of the result's center, which is tap taps / 2 - 1. With 4
    // taps and index 5, the first tap is pixel 4, found at 8 behind the margin.
    const int x = i / channels, first = axis.index[x] - (axis.taps / 2 - 1) + margin;
    double sum = 0, size = 0;
    for (int k = 0; k < axis.taps; ++k) {
      const double product = double{axis.weight(x, k)} * src.at(first + k, 0, i % channels);
      sum += product, size += std::abs(product);
    }
    // Negative weights can make the sum much smaller than its terms, while rounding errors grow
    // with the terms. The tolerance therefore follows the sum of their absolute values.
    EXPECT_NEAR(found[i], sum, 1e-6 * size)
        << how << ", " << axis.taps << " taps, " << channels << " channels, type "
        << dataTypeOf<T> << ", result " << x << " of " << dstWidth;
    // The tolerance above accepts any order of summation; the checksum of the filter's own results
    // doesn't.
    checksum.add(found[i]);
  }
  EXPECT_EQ(found.back(), 77);
  return checksum.value();
}

template <typename T>
uint32_t expectFilteredRows(int channels) {
  Checksum checksum;
  for (const Interpolation& how :
       {Interpolation{nuqInterCubic},
        {nuqInterLanczos, false, 3},
        {nuqInterLinear, true},
        {nuqInterCubic, true}}) {
    if (channels == 2 && how.isAntialiasing) continue;  // chroma is never antialiased
    // These widths leave every remainder from 0 to 3 when divided by 4, so full groups and
    // leftover results are both covered.
    for (int dstWidth : {13, 16, 19, 22, 71, 200}) {
      // Factors below 1 enlarge. With antialiasing, larger reductions need more taps and so reach
      // the sums of many taps. The width is cut to an integer: 13 times 1.9 gives 24.
      for (double reduction : {0.6, 1.0, 1.9, 2.4, 3.0, 3.4, 4.9, 6.2, 7.0}) {
        const int srcWidth = static_cast<int>(dstWidth * reduction);
        checksum.add(expectFilteredRow<T>(how, channels, srcWidth, dstWidth));
      }
    }
  }
  return checksum.value();
}

TEST(SeparableResize, SummationOrderOfRowsIsFixed) {
  const Checksums bytes = {expectFilteredRows<uint8_t>(1), expectFilteredRows<uint8_t>(2),
                           expectFilteredRows<uint8_t>(3), expectFilteredRows<uint8_t>(4)};
  // One value per channel count, in the order of the calls. A change of order, grouping or fusing
  // can alter them even where all results stay within the tolerance.
  EXPECT_EQ(bytes, (Checksums{2061926491, 3312487171, 2522344490, 3436396623}));
  const Checksums words = {expectFilteredRows<uint16_t>(1), expectFilteredRows<uint16_t>(3),
                           expectFilteredRows<uint16_t>(4), expectFilteredRows<int16_t>(1),
                           expectFilteredRows<int16_t>(3),  expectFilteredRows<int16_t>(4)};
  EXPECT_EQ(
      words, (Checksums{1364808747, 876419837, 2058714293, 1102512876, 436287054, 1018982173}));
  const Checksums floats = {
      expectFilteredRows<float>(1), expectFilteredRows<float>(3), expectFilteredRows<float>(4)};
  EXPECT_EQ(floats, (Checksums{1643659774, 468324118, 2263579480}));
}

// Warps that mirror images need tables in descending order. The widths leave no tail, whose results
// would have another summation order.
template <typename T, int channels>
void expectMirrored(int srcSize, int dstSize) {
  SpecBuffer<> buffer({srcSize, srcSize}, {dstSize, dstSize}, {nuqInterCubic});
  const resize::Axis& ascending = buffer.spec().x;
  std::vector<int32_t> index(ascending.index, ascending.index + dstSize);
  std::vector<float> weights(4 * dstSize);
  std::reverse(index.begin(), index.end());
  // Copies the sizes and the number of taps, then points to the local tables, which must outlive
  // both runs.
  resize::Axis descending = ascending;
  descending.index = index.data(), descending.weights = weights.data();
  for (int i = 0; i < dstSize; ++i) {
    // Only the order of the results is reversed. The taps of a result keep theirs, since they
    // still run from left to right in the source.
    for (int k = 0; k < 4; ++k) descending.weight(dstSize - 1 - i, k) = ascending.weight(i, k);
  }

  TestImage<T> src({srcSize, srcSize, Placement::EndsAtGuard}, channels);
  TestImage<T> found({dstSize, dstSize}, channels), mirrored = found, expected = found;
  std::vector<float> memory(4 * (dstSize * channels + 8) + 16);
  // One axis serves both directions, so a descending one turns the image by 180 degrees. That is
  // why the expected image swaps x and y places alike.
  const auto run = [&](const resize::Axis& axis, TestImage<T>& dst) {
    const resize::Taps<> taps(axis, 0, false, false);
    resize::resizePart(Image<const T>{src.pixels(), src.step()}, Image<T>{dst.pixels(), dst.step()},
                       dst.size(), channels, taps, taps, BufferAreas(memory.data(), 32));
  };
  run(ascending, found);
  run(descending, mirrored);
  expected.forEach([&](int x, int y, int c) {
    expected.set(x, y, c, found.at(dstSize - 1 - x, dstSize - 1 - y, c));
  });
  ASSERT_SAME_IMAGE(mirrored, expected) << srcSize << " to " << dstSize;
}

TEST(SeparableResize, AcceptsDescendingTables) {
  // All destination sizes are multiples of 8, for enlarging as well as reducing.
  for (auto [srcSize, dstSize] : {std::pair(20, 48), {64, 24}, {8, 32}}) {
    expectMirrored<uint8_t, 1>(srcSize, dstSize);
    expectMirrored<float, 3>(srcSize, dstSize);
    expectMirrored<int16_t, 4>(srcSize, dstSize);
  }
}

}  // namespace
}  // namespace nuqi::test
