// As in the library: registers lose an attribute as template arguments, which changes nothing.
#pragma GCC diagnostic ignored "-Wignored-attributes"

#include "resize/separable.h"

#include "tests/resize/sums.h"

namespace nuqi::test {
namespace {

// Filtered rows hardly ever show the order of their sums in images of bytes.
template <typename T, int channels>
void expectFilteredRows(const Interpolation& how, int srcWidth, int dstWidth) {
  SpecBuffer<> buffer({srcWidth, 9}, {dstWidth, 9}, how);
  const resize::Axis& axis = buffer.spec().x;
  const int margin = axis.taps;
  TestImage<T> src({srcWidth + 2 * margin, 1}, channels);
  const resize::Columns columns(resize::Taps<>(axis, 0, true, true), dstWidth);
  std::vector<float> found(dstWidth * channels + 1, 77);
  const auto filter = resize::rowFilter<T>(channels, axis.taps, resize::PartKind::Inner);
  filter(columns, src.pixels() + margin * channels, found.data());
  for (int x = 0; x < dstWidth; ++x) {
    for (int c = 0; c < channels; ++c) {
      std::vector<float> taps, weights;
      for (int k = 0; k < axis.taps; ++k) {
        taps.push_back(src.at(axis.index[x] + k - (axis.taps / 2 - 1) + margin, 0, c));
        weights.push_back(axis.weight(x, k));
      }
      ASSERT_EQ(found[x * channels + c], (sumAlongRow<T, channels>(taps, weights, x, dstWidth)))
          << how << ", " << axis.taps << " taps, " << channels << " channels, type "
          << dataType<T> << ", result " << x << " of " << dstWidth;
    }
  }
  ASSERT_EQ(found.back(), 77);
}

template <typename T>
void expectFilteredRows() {
  for (const Interpolation& how : {Interpolation{nuqInterCubic},
                                   {nuqInterLanczos, false, 3},
                                   {nuqInterLinear, true},
                                   {nuqInterCubic, true}}) {
    for (int dstWidth : {13, 16, 19, 22, 71, 200}) {
      for (double reduction : {0.6, 1.0, 1.9, 2.4, 3.0, 3.4, 4.9, 6.2, 7.0}) {
        const int srcWidth = static_cast<int>(dstWidth * reduction);
        expectFilteredRows<T, 1>(how, srcWidth, dstWidth);
        if constexpr (sizeof(T) == 1) {
          // Chroma has two channels, and no antialiasing.
          if (!how.isAntialiasing) expectFilteredRows<T, 2>(how, srcWidth, dstWidth);
        }
        expectFilteredRows<T, 3>(how, srcWidth, dstWidth);
        expectFilteredRows<T, 4>(how, srcWidth, dstWidth);
      }
    }
  }
}

TEST(SeparableResize, AddsTheTapsOfARowInOrder) {
  expectFilteredRows<uint8_t>();
  expectFilteredRows<uint16_t>();
  expectFilteredRows<int16_t>();
  expectFilteredRows<float>();
}

// Mirrored images, as warps need them, have falling tables. Widths are chosen so that no result is
// left over from a group, whose sum would have another order.
template <typename T, int channels>
void expectMirrored(int srcSize, int dstSize) {
  SpecBuffer<> buffer({srcSize, srcSize}, {dstSize, dstSize}, {nuqInterCubic});
  const resize::Axis& rising = buffer.spec().x;
  std::vector<int32_t> index(rising.index, rising.index + dstSize);
  std::vector<float> weights(4 * dstSize);
  std::reverse(index.begin(), index.end());
  resize::Axis falling = rising;
  falling.index = index.data(), falling.weights = weights.data();
  for (int i = 0; i < dstSize; ++i) {
    for (int k = 0; k < 4; ++k) falling.weight(dstSize - 1 - i, k) = rising.weight(i, k);
  }

  TestImage<T> src({srcSize, srcSize, Placement::EndsAtGuard}, channels);
  TestImage<T> found({dstSize, dstSize}, channels), mirrored = found, expected = found;
  std::vector<float> memory(4 * (dstSize * channels + 8) + 16);
  const auto run = [&](const resize::Axis& axis, TestImage<T>& dst) {
    const resize::Taps<> taps(axis, 0, false, false);
    resize::resizePart(Image<const T>{src.pixels(), src.step()}, Image<T>{dst.pixels(), dst.step()},
                       dst.size(), channels, taps, taps, BufferAreas(memory.data(), 32));
  };
  run(rising, found);
  run(falling, mirrored);
  expected.forEach([&](int x, int y, int c) {
    expected.set(x, y, c, found.at(dstSize - 1 - x, dstSize - 1 - y, c));
  });
  ASSERT_SAME_IMAGE(mirrored, expected) << srcSize << " to " << dstSize;
}

TEST(SeparableResize, TakesFallingTables) {
  for (auto [srcSize, dstSize] : {std::pair(20, 48), {64, 24}, {8, 32}}) {
    expectMirrored<uint8_t, 1>(srcSize, dstSize);
    expectMirrored<float, 3>(srcSize, dstSize);
    expectMirrored<int16_t, 4>(srcSize, dstSize);
  }
}

}  // namespace
}  // namespace nuqi::test
