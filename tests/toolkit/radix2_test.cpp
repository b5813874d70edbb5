/*
 * Checks the two halves of a radix-2 transform: putting numbers in bit-reversed order, and the
 * passes that combine short transforms into longer ones. The passes are entered at every possible
 * block size, with input computed by a plain sum, so an error in a late pass shows up without the
 * earlier ones. The same plain sum over all numbers gives the expected result.
 */
#include "toolkit/radix2.h"

#include <gtest/gtest.h>

#include <complex>
#include <vector>

namespace nuqi::test {
namespace {

using Complex = std::complex<double>;

// The count must be a power of 2. With 8, index 3 (011) becomes 6 (110), and with a count of 1 the
// result is 0.
int reversedBits(int index, int count) {
  int reversed = 0;
  for (int bit = 1; bit < count; bit *= 2) reversed = 2 * reversed + index / bit % 2;
  return reversed;
}

template <typename T>
void expectReversedBits() {
  for (int count = 1; count <= 4096; count *= 2) {
    std::vector<T> numbers, expected, results(count);
    for (int i = 0; i < count; ++i) {
      numbers.emplace_back(i);
      expected.emplace_back(reversedBits(i, count));
    }
    ownBitRev(numbers.data(), results.data(), count);
    EXPECT_EQ(results, expected);
    ownBitRevInPlace(numbers.data(), count);
    EXPECT_EQ(numbers, expected);
  }
}

TEST(Radix2, ReversesBits) {
  expectReversedBits<float>();
  expectReversedBits<double>();
  expectReversedBits<Complex>();
}

template <Fourier::Direction direction>
void expectCombinedTransforms() {
  constexpr int count = 64;
  constexpr double circle = 2 * M_PI / count;
  // The plain sum over every step-th number.
  const auto transformOf = [](int first, int step, int k) {
    Complex sum;
    for (int n = first; n < count; n += step) {
      const double angle = circle * k * (n - first);
      sum += std::polar(1.0, n * n + (direction == Fourier::Forward ? -angle : angle));
    }
    return sum;
  };
  std::complex<float> roots[count / 2], data[count];
  // The roots are those of the forward transform in both directions, so the inverse passes have to
  // conjugate them.
  for (int k = 0; k < count / 2; ++k) roots[k] = std::polar(1.0f, static_cast<float>(-circle * k));
  for (int block = 1; block < count; block *= 2) {
    const int blocks = count / block;
    for (int i = 0; i < count; ++i) {
      // Each block holds the transform of every blocks-th number, and the blocks are in
      // bit-reversed order of their first number. With block = 16, there are 4 blocks, and the
      // second one covers the numbers 2, 6, 10 and so on.
      const Complex number = transformOf(reversedBits(i / block, blocks), blocks, i % block);
      data[i] = std::complex<float>(number);
    }
    ownFftRadix2Passes<direction>(reinterpret_cast<NuqComplex32f*>(data), count, block,
                                  reinterpret_cast<const NuqComplex32f*>(roots));
    for (int k = 0; k < count; ++k) {
      EXPECT_LT(std::abs(Complex(data[k]) - transformOf(0, 1, k)), 1e-5) << block << ", " << k;
    }
  }
}

TEST(Radix2, CombinesTransforms) {
  expectCombinedTransforms<Fourier::Forward>();
  expectCombinedTransforms<Fourier::Inverse>();
}

}  // namespace
}  // namespace nuqi::test
