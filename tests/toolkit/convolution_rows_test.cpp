/*
 * Drives the row kernels of a convolution by hand and checks sums, summation order and accumulator
 * types. The main helper clears one row of accumulators for each row of results, adds the products
 * of each source row with its kernel row, and passes the number of rows still to come, so that the
 * last call can write the scaled results. The other tests call a kernel once, with rows still
 * pending, and read the accumulators directly. Widening of narrow integers to 32 bits is checked
 * separately.
 */
#include "toolkit/convolution_rows.h"

#include <nuqi/convolution.h>

#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

constexpr int32_t divisor = 16;

// Convolves an image row by row and compares the result with that of the library's convolution of
// whole images, which has the same summation order. Only the last row of a valid convolution
// differs, and is left out.
template <Layout layout, typename T>
void expectWholeImage(NuqSize size, NuqSize kernelSize, bool isFull, auto convolve) {
  constexpr int channels = elementsOf(layout);
  TestImage<T> image({size.width, size.height}, channels);
  TestImage<T> kernel({kernelSize.width, kernelSize.height}, channels);
  if (sizeof(T) == 2) {
    // Large products that nearly cancel each other out reveal the summation order.
    image.forEach([&](int x, int y, int c) { image.set(x, y, c, 30000 + image.at(x, y, c) % 4); });
    kernel.forEach([&](int x, int y, int c) {
      kernel.set(x, y, c, ((x + y) % 2 == 0 ? 30000 : -30000) + kernel.at(x, y, c) % 8);
    });
  }
  // A full result has a pixel wherever image and kernel overlap, a valid one only where the kernel
  // lies inside the image. With an image width of 5 and a kernel width of 3, that makes 7 and 3
  // pixels.
  const int more = (isFull ? 1 : -1), width = size.width + more * (kernelSize.width - 1);
  const int height = size.height + more * (kernelSize.height - 1);
  TestImage<T> dst({width, height}, channels), expected = dst, whole = dst;
  const NuqAlgorithmType algorithm = nuqAlgorithmDirect + (isFull ? nuqShapeFull : nuqShapeValid);
  int bytes = 0;
  nuqiConvGetBufferSize(size, kernelSize, sizeof(T) == 1 ? nuqDataType8u : nuqDataType16s, channels,
                        algorithm, &bytes);
  // The temporary work buffer lives until the end of the full expression, and so until the
  // convolution has returned.
  ASSERT_EQ(convolve(image.pixels(), image.step(), size, kernel.pixels(), kernel.step(), kernelSize,
                     whole.pixels(), whole.step(), divisor, algorithm, ExactBuffer(bytes).data()),
            nuqOk);

  const float scale = 1.0f / divisor;
  const int rows = isFull ? height : height - 1, accumulatorBytes = width * channels * 4;
  ExactBuffer accumulators(accumulatorBytes);
  for (int y = 0; y < rows; ++y) {
    // Sums build up over several calls for one row of results, so they have to start from zero for
    // each y.
    std::memset(accumulators.data(), 0, accumulatorBytes);
    // This is the lowest source row under the kernel, which is flipped: source row r meets kernel
    // row lowest - r. With 6 image rows and 4 kernel rows, the last full row has y = 8, so only
    // source row 5 is left, with kernel row 3. The first valid row has lowest = 3 and uses source
    // rows 0 to 3.
    const int lowest = isFull ? y : y + kernelSize.height - 1;
    const int last = std::min(lowest, size.height - 1);
    T* const results = Image<T>{dst.pixels(), dst.step()}.row(y);
    for (int row = std::max(lowest - kernelSize.height + 1, 0); row <= last; ++row) {
      const T* const pixels = Image<const T>{image.pixels(), image.step()}.row(row);
      const T* const taps = Image<const T>{kernel.pixels(), kernel.step()}.row(lowest - row);
      if (isFull) {
        // The two kernels count differently: this one gets the rows that follow the current one, 0
        // for the last, while the valid one also counts the current row and gets 1 for the last.
        ownConvFullRow<layout>(pixels, size.width, taps, kernelSize.width, accumulators.data(),
                               last - row, results, &scale);
      } else if constexpr (channels == 4) {
        ownConvValidRow<layout>(pixels, width, taps, kernelSize.width, accumulators.data(), results,
                                last - row + 1, &scale);
      }
    }
  }
  expected.forEach(
      [&](int x, int y, int c) {
        // Rows that aren't computed keep the initial contents of dst, so a stray write to them
        // fails the comparison.
        if (y < rows) expected.set(x, y, c, whole.at(x, y, c));
      },
      processedChannels(layout));
  EXPECT_SAME_IMAGE(dst, expected)
      << width << " x " << height << ", kernel " << kernelSize.width << " x " << kernelSize.height
      << ", " << channels << " channels";
}

TEST(ConvolutionRows, MatchConvolutionsOfWholeImages) {
  for (int width : {4, 5, 9, 23, 34}) {
    for (int kernelWidth : {1, 2, 3, 4, 5, 8, 11}) {
      // The image is at least as wide as the kernel, since a valid result would have no pixels
      // otherwise.
      const NuqSize size = {std::max(width, kernelWidth), 6}, kernel = {kernelWidth, 4};
      for (bool isFull : {true, false}) {
        expectWholeImage<Layout::AC4, uint8_t>(size, kernel, isFull, nuqiConv_8u_C4R);
        expectWholeImage<Layout::AC4, int16_t>(size, kernel, isFull, nuqiConv_16s_C4R);
      }
      expectWholeImage<Layout::C1, uint8_t>(size, kernel, true, nuqiConv_8u_C1R);
      expectWholeImage<Layout::C3, int16_t>(size, kernel, true, nuqiConv_16s_C3R);
    }
  }
}

// Adds two products to 2^40: one is half a unit in its last place, the other slightly more. The
// smaller one is lost if it is added first.
TEST(ConvolutionRows, AddTheFirstTwoTapsFirstWithOneChannel) {
  const int16_t pixels[] = {256, 256, 256, 256, 256, 256, 256, 256, 256}, taps[] = {0, 256, 257, 0};
  for (int width : {8, 9}) {
    std::vector<float> accumulators(width + 3, 0x1p40f);
    ownConvFullRow<Layout::C1, int16_t>(
        pixels, width, taps, 4, accumulators.data(), 1, nullptr, nullptr);
    // Only these sums contain both products. Near 2^40, floats are 2^17 apart. Adding 2^16 first
    // is a tie that rounds back to the even 2^40, and 257 * 256 then rounds up to 2^40 + 2^17. In
    // the other order, the tie comes second and rounds up to the even 2^40 + 2^18.
    for (int x = 2; x <= width; ++x) {
      EXPECT_EQ(accumulators[x] - 0x1p40f, x == 8 && width == 8 ? 0x1p18f : 0x1p17f)
          << x << " of " << width;
    }
  }
}

// 8u accumulates integers, but floats in short rows of the valid part.
TEST(ConvolutionRows, UseTheFixedAccumulatorType) {
  const std::vector<uint8_t> ones(48, 1);
  for (int width : {9, 10}) {
    std::vector<float> floats(40);
    std::vector<int32_t> integers(40);
    void* const accumulators = width == 9 ? static_cast<void*>(floats.data()) : integers.data();
    ownConvValidRow<Layout::AC4, uint8_t>(
        ones.data(), width, ones.data(), 2, accumulators, nullptr, 2, nullptr);
    // Both indices select the first channel of the last pixel: 8 * 4 and 9 * 4. Its sum is 1 * 1 +
    // 1 * 1.
    EXPECT_EQ(width == 9 ? floats[32] : static_cast<float>(integers[36]), 2);
    EXPECT_EQ(floats[3], 0);
  }
}

template <typename T>
void expectWidened() {
  for (const Geometry& geometry : topDownGeometries(geometries({1, 9, 33}))) {
    TestImage<T> src(geometry, 1);
    TestImage<int32_t> dst(geometry, 1), expected = dst;
    expected.forEach([&](int x, int y, int) { expected.set(x, y, 0, src.at(x, y)); });
    ownConvWiden(src.pixels(), src.step(), dst.pixels(), dst.step(), src.width(), src.height());
    EXPECT_SAME_IMAGE(dst, expected) << geometry;
  }
}
TEST(ConvolutionRows, CanBeWidened) {
  expectWidened<uint8_t>();
  expectWidened<int16_t>();
}

}  // namespace
}  // namespace nuqi::test
