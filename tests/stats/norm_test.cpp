/*
 * Compares the norms of one image, of the difference of two, and the quotient of that difference's
 * norm and the second image's norm with a plain model in double precision. The model splits a
 * channel into rows, subtracts them and measures them; the expectation macros pass each function
 * with its pixel type and layout to one template that does the comparison. Integers have to match
 * exactly. Floats get a tolerance, and a checksum over the results fixes their bits, so inputs and
 * calls must keep their order. The remaining tests use inputs built by hand for overflow, wide
 * images, steps, NaNs and errors.
 */
#include <nuqi/norm.h>
#include <nuqi/norm_diff.h>
#include <nuqi/norm_rel.h>

#include <cmath>

#include "tests/support/checksum.h"

namespace nuqi::test {
namespace {

// The macros below paste these names into function names, so Inf has to be spelled as in
// nuqiNorm_Inf_8u_C1R.
enum Norm {
  Inf,
  L1,
  L2
};

// What is measured of one channel, row by row: the elements of an image, or the differences of two.
using Rows = std::vector<std::vector<double>>;

template <typename T>
Rows rowsOf(const TestImage<T>& image, int channel) {
  Rows rows(image.height(), std::vector<double>(image.width()));
  image.forEach([&](int x, int y, int) { rows[y][x] = image.at(x, y, channel); }, 1);
  return rows;
}

Rows differenceOf(const Rows& a, const Rows& b) {
  // Doubles hold differences that the element type can't: 32767 - -32768 is 65535, too much for
  // int16_t.
  Rows rows = a;
  for (size_t y = 0; y < a.size(); ++y) {
    for (size_t x = 0; x < a[y].size(); ++x) rows[y][x] -= b[y][x];
  }
  return rows;
}

// The largest magnitude, the sum of magnitudes, or the sum of squares. Exact for integers.
double measure(Norm norm, const Rows& rows) {
  double result = 0;
  for (const auto& row : rows) {
    for (double value : row) {
      if (norm == Inf) result = std::max(result, std::fabs(value));
      if (norm == L1) result += std::fabs(value);
      if (norm == L2) result += value * value;
    }
  }
  return result;
}

// The functions for one image and for two images, without the hint.
template <typename T>
using OfOne = NuqStatus (*)(const T* src, int step, NuqSize size, double* norms);
template <typename T>
using OfTwo = NuqStatus (*)(const T* src1, int step1, const T* src2, int step2, NuqSize size,
                            double* norms);

// Expects exact norms of integers. Floats are added up in a fixed order, which the checksum covers.
template <typename T>
void expectNorms(Norm norm, int channels, Checksums& checksums, OfOne<T> callNorm,
                 OfTwo<T> callDiff, OfTwo<T> callRel) {
  constexpr bool areFloats = std::is_same_v<T, float>;
  Checksum checksum;
  for (const Geometry& geometry :
       wholeStepGeometries({1, 2, 3, 4, 5, 7, 8, 9, 11, 15, 16, 17, 23, 31, 33, 47, 63, 97, 131})) {
    TestImage<T> a(geometry, channels), b(geometry, channels);
    if constexpr (areFloats) {
      // Elements of very different magnitudes, with differences that are just as different or have
      // many bits, so that every rounding shows.
      fillReproducibly(a);
      // In contiguous images, both a and b shrink by up to 2^-38 along a row, so their differences
      // vary just as much. Elsewhere a keeps its magnitude while b shrinks, which gives
      // differences with many bits.
      const bool areBothSmall = geometry.placement == Placement::Contiguous;
      a.forEach([&](int x, int y, int c) {
        const float value = a.at(x, y, c);
        a.set(x, y, c, std::ldexp(value, areBothSmall ? -2 * (x % 20) : 0));
        b.set(x, y, c, std::ldexp(0.7f * value + 9, -2 * (x % 20)));
      });
    }
    double ofB[5], ofBoth[5], quotients[5];
    // The element behind the last channel holds 77 in all three arrays. Their sum has to be 231
    // afterwards, or a function wrote more norms than there are channels.
    ofB[channels] = ofBoth[channels] = quotients[channels] = 77;
    ASSERT_EQ(callNorm(b.pixels(), b.step(), b.size(), ofB), nuqOk);
    ASSERT_EQ(callDiff(a.pixels(), a.step(), b.pixels(), b.step(), a.size(), ofBoth), nuqOk);
    const NuqStatus status =
        callRel(a.pixels(), a.step(), b.pixels(), b.step(), a.size(), quotients);
    EXPECT_EQ(ofB[channels] + ofBoth[channels] + quotients[channels], 3 * 77);

    bool hasZero = false;
    for (int c = 0; c < channels; ++c) {
      const Rows second = rowsOf(b, c), difference = differenceOf(rowsOf(a, c), second);
      const double sumOfB = measure(norm, second), sumOfBoth = measure(norm, difference);
      const auto rootOf = [&](double sum) { return norm == L2 ? std::sqrt(sum) : sum; };
      const auto expectNear = [&](double found, double expected) {
        // For integers the tolerance is 0, so even the last bit counts. A failed assertion leaves
        // only this lambda, not the function around it, which is why the loop asks for fatal
        // failures at its end.
        ASSERT_NEAR(found, expected, areFloats ? 3e-5 * expected : 0)
            << "norm " << norm << ", channel " << c << " of " << channels << ", " << geometry;
        checksum.add(found);
      };
      expectNear(ofB[c], rootOf(sumOfB));
      expectNear(ofBoth[c], rootOf(sumOfBoth));
      hasZero |= sumOfB == 0;
      // There is no finite quotient to compare here. The other channels are still checked, and one
      // zero among them is enough for the warning.
      if (sumOfB == 0) continue;
      // One channel: the root of the quotient of two sums. Several channels: the quotient of roots.
      expectNear(quotients[c],
                 channels == 1 ? rootOf(sumOfBoth / sumOfB) : rootOf(sumOfBoth) / rootOf(sumOfB));
    }
    ASSERT_EQ(status, hasZero ? nuqWarnDivideByZero : nuqOk);
    if (testing::Test::HasFatalFailure()) return;
  }
  // Each call adds one checksum for all geometries together, which is why the list of expected
  // values is in the order of the calls.
  checksums.push_back(checksum.value());
}

// The lambda captures nothing, so it converts to the plain function pointer OfTwo. A hint, if
// there is one, is fixed inside it, which gives functions with and without a hint the same type.
#define OF_TWO(function, T, ...)                                                  \
  [](const T* a, int aStep, const T* b, int bStep, NuqSize size, double* norms) { \
    return function(a, aStep, b, bStep, size, norms __VA_OPT__(, ) __VA_ARGS__);  \
  }
// Needs a local variable named checksums where it is used. The layout serves twice: as an object
// with a number of channels, and as part of the function's name, so C3 becomes C3R.
#define EXPECT_LAYOUT(norm, code, T, layout, ...)                                       \
  expectNorms<T>(                                                                       \
      norm, layout.channels, checksums,                                                 \
      [](const T* a, int step, NuqSize size, double* norms) {                           \
        return nuqiNorm_##norm##_##code##_##layout##R(                                  \
            a, step, size, norms __VA_OPT__(, ) __VA_ARGS__);                           \
      },                                                                                \
      OF_TWO(nuqiNormDiff_##norm##_##code##_##layout##R, T __VA_OPT__(, ) __VA_ARGS__), \
      OF_TWO(nuqiNormRel_##norm##_##code##_##layout##R, T __VA_OPT__(, ) __VA_ARGS__));
#define EXPECT_NORMS(norm, code, T, ...)                      \
  EXPECT_LAYOUT(norm, code, T, C1 __VA_OPT__(, ) __VA_ARGS__) \
  EXPECT_LAYOUT(norm, code, T, C3 __VA_OPT__(, ) __VA_ARGS__) \
  EXPECT_LAYOUT(norm, code, T, C4 __VA_OPT__(, ) __VA_ARGS__)

TEST(Norm, MeasuresIntegersExactly) {
  Checksums checksums;
  EXPECT_NORMS(Inf, 8u, uint8_t);
  EXPECT_NORMS(Inf, 16u, uint16_t);
  EXPECT_NORMS(Inf, 16s, int16_t);
  EXPECT_NORMS(L1, 8u, uint8_t);
  EXPECT_NORMS(L1, 16u, uint16_t);
  EXPECT_NORMS(L1, 16s, int16_t);
  EXPECT_NORMS(L2, 8u, uint8_t);
  EXPECT_NORMS(L2, 16u, uint16_t);
  EXPECT_NORMS(L2, 16s, int16_t);
}

TEST(Norm, AddsFloatsInAFixedOrder) {
  Checksums checksums;
  EXPECT_NORMS(Inf, 32f, float);
  EXPECT_NORMS(L1, 32f, float, 7);
  EXPECT_NORMS(L2, 32f, float, nuqHintFast);
  EXPECT_NORMS(L1, 32f, float, nuqHintAccurate);
  EXPECT_NORMS(L2, 32f, float, nuqHintAccurate);
  // Five calls with three layouts each make 15 values: the first three are Inf for C1, C3 and C4,
  // the next three L1 with the hint 7. Other widths or another fill would change them.
  EXPECT_EQ(checksums, (Checksums{1679669212, 1200423245, 3035736056, 1871495448, 33190394,
                                  218430511, 1959616988, 3710337729, 4293813116, 3603035678,
                                  435995040, 1671183779, 1003310322, 2730790582, 1446150406}));
}

// Overlapping rows make large images out of little memory.
TEST(Norm, DoesNotOverflow) {
  // Each row starts at most one element after the previous one. With 4 channels, a row has 280000
  // elements, and the last of 300 rows ends at 280299 at the latest, within the 280600 elements.
  const std::vector<int16_t> lowest(280600, -32768), highest(280600, 32767);
  const std::vector<uint16_t> ones(280600, 65535);
  const std::vector<uint8_t> bytes(280600, 255), zeros(280600, 0);
  const NuqSize size = {70000, 300}, wide = {280000, 90};
  const double count = 70000 * 300, wideCount = 280000 * 90;
  double norms[4];
  ASSERT_EQ(nuqiNorm_L1_16s_C1R(lowest.data(), 2, wide, norms), nuqOk);
  // 32768 * 25200000 is 825753600000, far more than 32 bits can hold.
  EXPECT_EQ(norms[0], 32768 * wideCount);
  ASSERT_EQ(nuqiNormRel_L1_16s_C4R(highest.data(), 1, lowest.data(), 1, size, norms), nuqOk);
  // Each difference is 32767 + 32768 = 65535, and each element of the reference has the magnitude
  // 32768. The number of pixels cancels out.
  for (double norm : norms) EXPECT_EQ(norm, 65535.0 / 32768);
  ASSERT_EQ(nuqiNormDiff_L1_8u_C4R(bytes.data(), 1, zeros.data(), 1, size, norms), nuqOk);
  for (double norm : norms) EXPECT_EQ(norm, 255 * count);
  ASSERT_EQ(nuqiNormDiff_L2_8u_C4R(bytes.data(), 1, zeros.data(), 1, size, norms), nuqOk);
  for (double norm : norms) EXPECT_EQ(norm, std::sqrt(255 * 255 * count));
  ASSERT_EQ(nuqiNormDiff_L2_8u_C3R(bytes.data(), 1, zeros.data(), 1, size, norms), nuqOk);
  EXPECT_EQ(norms[2], std::sqrt(255 * 255 * count));
  // Above 2^53, the sum is rounded only once.
  ASSERT_EQ(nuqiNorm_L2_16u_C1R(ones.data(), 2, wide, norms), nuqOk);
  // The factor 65535.0 makes the product a double. As an int, 65535 * 65535 = 4294836225 would
  // overflow.
  EXPECT_EQ(norms[0], std::sqrt(65535.0 * 65535 * wideCount));
}

// Lanes of 32 bits have to be added to the totals just before they would overflow.
TEST(Norm, AddsLanesToTotalsBeforeTheyOverflow) {
  // A single row, so that no end of a row comes in between to empty the lanes. The width is
  // divisible by 2 and by 3, for the calls that take the same bytes as words or as pixels of three
  // channels. The smallest of the three sums, 65025 * 2100000, is still about 31 times 2^32.
  const int width = 6300000;
  const std::vector<uint8_t> highest(width, 255), zeros(width, 0);
  const auto words = reinterpret_cast<const uint16_t*>(highest.data());
  double norms[4];
  ASSERT_EQ(nuqiNormDiff_L2_8u_C1R(highest.data(), 1, zeros.data(), 1, {width, 1}, norms), nuqOk);
  EXPECT_EQ(norms[0], std::sqrt(255.0 * 255 * width));
  ASSERT_EQ(
      nuqiNormDiff_L2_8u_C3R(highest.data(), 1, zeros.data(), 1, {width / 3, 1}, norms), nuqOk);
  EXPECT_EQ(norms[2], std::sqrt(255.0 * 255 * (width / 3)));
  ASSERT_EQ(nuqiNorm_L1_16u_C1R(words, 1, {width / 2, 1}, norms), nuqOk);
  EXPECT_EQ(norms[0], 65535.0 * (width / 2));
}

TEST(Norm, CombinesNormsOfPartsOfWideImages) {
  int visible = 0;
  for (int height = 1; height <= 8; ++height) {
    const TestImage<uint8_t> image({40000, height, Placement::Contiguous}, 4);
    double norms[4];
    ASSERT_EQ(nuqiNorm_L2_8u_C4R(image.pixels(), image.step(), image.size(), norms), nuqOk);
    for (int c = 0; c < 4; ++c) {
      Rows left = rowsOf(image, c), right;
      const double together = measure(L2, left);
      for (auto& row : left) {
        // The tail has to be copied before the row is cut to 32768 elements. For the same reason,
        // the norm of the whole row was measured above.
        right.emplace_back(row.begin() + 32768, row.end());
        row.resize(32768);
      }
      const double first = std::sqrt(measure(L2, left)), second = std::sqrt(measure(L2, right));
      // The roots of both parts, 32768 and 7232 pixels wide, are squared again and combined with a
      // single rounding of the last product and sum. This can differ in the last bit from the root
      // of one sum.
      ASSERT_EQ(norms[c], std::sqrt(std::fma(second, second, first * first)));
      visible += norms[c] != std::sqrt(together);
    }
  }
  // Without a single difference among the 32 norms, the test couldn't tell the two ways of
  // calculating apart.
  EXPECT_GT(visible, 0);
}

TEST(Norm, RoundsStepsDownToWholeElements) {
  const int16_t integers[] = {1, 2, 4, 8};
  const float floats[] = {1, 2, 4, 8};
  double norm;
  // 5 bytes are 2 whole elements of 2 bytes, so the second row starts at the 4. Likewise, 11 bytes
  // are 2 floats below.
  ASSERT_EQ(nuqiNorm_L1_16s_C1R(integers, 5, {1, 2}, &norm), nuqOk);
  EXPECT_EQ(norm, 1 + 4);
  ASSERT_EQ(nuqiNorm_L1_32f_C1R(floats, 11, {1, 2}, &norm, nuqHintFast), nuqOk);
  EXPECT_EQ(norm, 1 + 4);
  // In double precision, the step isn't rounded.
  char bytes[9];
  // The second float starts at byte 5, which is not a multiple of 4. Only a step of exactly 5
  // bytes finds the 8.
  std::memcpy(bytes, &floats[0], 4);
  std::memcpy(bytes + 5, &floats[3], 4);
  ASSERT_EQ(nuqiNorm_L1_32f_C1R(reinterpret_cast<float*>(bytes), 5, {1, 2}, &norm, nuqHintAccurate),
            nuqOk);
  EXPECT_EQ(norm, 1 + 8);
}

const float nan = std::numeric_limits<float>::quiet_NaN();
const double infinity = std::numeric_limits<double>::infinity();

TEST(Norm, DividesByZeroAndNan) {
  const uint8_t some[] = {3, 0, 5}, none[] = {0, 0, 10};
  double quotients[4];
  const auto defaultNan = [](double value) {
    uint64_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    // A NaN equals nothing, not even itself, so its bits are compared: the sign and the quiet bit
    // are set and the payload is 0.
    return bits == uint64_t{0xFFF8} << 48;
  };
  // The differences are 3, 0 and -5, which gives 3 / 0, 0 / 0 and 5 / 10. One call covers
  // infinity, NaN and an ordinary quotient.
  ASSERT_EQ(nuqiNormRel_L2_8u_C3R(some, 3, none, 3, {1, 1}, quotients), nuqWarnDivideByZero);
  EXPECT_EQ(quotients[0], infinity);
  EXPECT_TRUE(defaultNan(quotients[1]));
  EXPECT_EQ(quotients[2], 0.5);

  // If the reference's norm is a NaN, it counts as 0, except for the Inf norm of C1.
  const float numbers[8] = {1, 2, 3, 4, 5, 6, 7, nan}, tiny[8] = {1e-40f};
  // 1e-40 is below the smallest normal float. If it were flushed to 0, the quotient would be 0 /
  // 0, a NaN instead of infinity.
  ASSERT_EQ(
      nuqiNormRel_Inf_32f_C1R(tiny, 32, tiny + 1, 32, {1, 1}, quotients), nuqWarnDivideByZero);
  EXPECT_EQ(quotients[0], infinity);
  ASSERT_EQ(nuqiNormRel_Inf_32f_C1R(tiny + 1, 32, tiny, 32, {1, 1}, quotients), nuqOk);
  EXPECT_EQ(quotients[0], 1);
  // Both images are the same, yet the quotient isn't 0 or NaN: the divisor counts as 0, and the
  // result is infinity with a warning.
  ASSERT_EQ(nuqiNormRel_L1_32f_C1R(numbers, 32, numbers, 32, {8, 1}, quotients, nuqHintFast),
            nuqWarnDivideByZero);
  EXPECT_EQ(quotients[0], infinity);
  ASSERT_EQ(nuqiNormRel_Inf_32f_C1R(numbers, 32, numbers, 32, {8, 1}, quotients), nuqOk);
  EXPECT_TRUE(std::isnan(quotients[0]));
  const float pixel[4] = {nan, nan, nan, nan};
  ASSERT_EQ(nuqiNormRel_Inf_32f_C4R(pixel, 16, pixel, 16, {1, 1}, quotients), nuqWarnDivideByZero);
  for (double quotient : quotients) EXPECT_EQ(quotient, infinity);
}

// A NaN replaces what its lane held before, and the next element replaces the NaN.
TEST(Norm, LosesElementsBeforeANan) {
  const float zeros[16] = {};
  float image[16] = {9, 1, 1, 1, 1, 1, 1, 1, nan, 2, 2, 2, 2, 2, 2, nan};
  double norms[4];
  // The NaN at index 8 wipes out the 9 at index 0, and the largest element that remains is a 2.
  ASSERT_EQ(nuqiNormDiff_Inf_32f_C1R(image, 64, zeros, 64, {16, 1}, norms), nuqOk);
  EXPECT_EQ(norms[0], 2);
  // The first channel is 9, 1, NaN, 2 and ends with 2. The last one is 1, 1, 2, NaN, where nothing
  // follows to replace the NaN.
  ASSERT_EQ(nuqiNormDiff_Inf_32f_C4R(image, 64, zeros, 64, {4, 1}, norms), nuqOk);
  EXPECT_EQ(norms[0], 2);
  EXPECT_TRUE(std::isnan(norms[3]));
  ASSERT_EQ(nuqiNormDiff_L1_32f_C4R(image, 64, zeros, 64, {4, 1}, norms, nuqHintFast), nuqOk);
  EXPECT_EQ(norms[1], 6);
  EXPECT_TRUE(std::isnan(norms[3]));
}

TEST(Norm, ChecksItsArgumentsInOrder) {
  const uint8_t bytes[4] = {1};
  const uint16_t words[4] = {1};
  const float floats[4] = {1};
  double norm = 77;
  // Most calls break several rules at once, and the status tells which one is checked first. Here
  // it is the pointer, then the size, then the step.
  EXPECT_EQ(nuqiNorm_L2_8u_C1R(bytes, 0, {0, 1}, nullptr), nuqErrNullPointer);
  EXPECT_EQ(nuqiNorm_L2_8u_C1R(bytes, 0, {0, 1}, &norm), nuqErrSize);
  EXPECT_EQ(nuqiNorm_L2_8u_C1R(bytes, -4, {1, 1}, &norm), nuqErrStep);
  // This function looks at the step before the size, unlike the one above, so the order has to be
  // kept for each function separately.
  EXPECT_EQ(nuqiNorm_Inf_16u_C3R(words, 0, {0, 1}, &norm), nuqErrStep);
  EXPECT_EQ(nuqiNorm_Inf_16u_C3R(words, 1, {1, 0}, &norm), nuqErrSize);
  EXPECT_EQ(nuqiNormDiff_L1_32f_C1R(floats, 4, nullptr, 4, {1, 1}, &norm, 0), nuqErrNullPointer);
  EXPECT_EQ(nuqiNormDiff_L1_32f_C1R(floats, 4, floats, 0, {1, 0}, &norm, 0), nuqErrSize);
  EXPECT_EQ(nuqiNormRel_L1_16u_C1R(words, 4, words, 0, {1, 0}, &norm), nuqErrStep);
  EXPECT_EQ(nuqiNormRel_L1_8u_C1R(bytes, 4, bytes, 0, {1, 1}, &norm), nuqErrStep);
  // No failed call may write a result.
  EXPECT_EQ(norm, 77);
}

}  // namespace
}  // namespace nuqi::test
