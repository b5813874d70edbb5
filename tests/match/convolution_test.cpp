/*
 * Checks the convolution functions for 8u, 16s and 32f pixels against sums that are recomputed
 * here, against checksums and against fixed statuses and buffer sizes. Pair decides which source
 * is the kernel and which pixel meets which tap, and the models of a result build on it: exactSum
 * where the order of additions doesn't matter, and fullSum, validSum and orderedSum where it
 * decides the last bits. expectResults asks for the buffer size first, runs the convolution
 * through call with a buffer of that size, and compares each pixel with the model it was given.
 */
#include <nuqi/convolution.h>
#include <nuqi/fourier.h>

#include <cfenv>
#include <cmath>
#include <functional>

#include "core/image.h"
#include "tests/support/checksum.h"
#include "tests/support/exact_buffer.h"
#include "tests/support/test_image.h"
#include "tests/support/traps.h"

namespace nuqi::test {
namespace {

// Picks the library function from the element size and the channel count. The size of dst isn't
// passed on, so it must already match what Pair computes from both sources and the shape. The
// divisor is dropped for 32f, whose functions take none.
template <typename T>
NuqStatus call(const TestImage<T>& src1, const TestImage<T>& src2, TestImage<T>& dst,
               int32_t divisor, NuqAlgorithmType algorithm, void* buffer) {
  // The pack lets one call expression serve both signatures: it expands to the divisor for
  // integers and to nothing for 32f.
  const auto run = [&](auto function, auto... divisors) {
    return function(src1.pixels(), src1.step(), src1.size(), src2.pixels(), src2.step(),
                    src2.size(), dst.pixels(), dst.step(), divisors..., algorithm, buffer);
  };
  // 1, 3 and 4 channels become 0, 1 and 2. Another count would also end at 2 and call a C4R
  // function, so callers must stay with these three.
  const int i = src1.channels() == 1 ? 0 : src1.channels() == 3 ? 1 : 2;
  if constexpr (sizeof(T) == 1) {
    return run(std::array{nuqiConv_8u_C1R, nuqiConv_8u_C3R, nuqiConv_8u_C4R}[i], divisor);
  } else if constexpr (sizeof(T) == 2) {
    return run(std::array{nuqiConv_16s_C1R, nuqiConv_16s_C3R, nuqiConv_16s_C4R}[i], divisor);
  } else {
    return run(std::array{nuqiConv_32f_C1R, nuqiConv_32f_C3R, nuqiConv_32f_C4R}[i]);
  }
}

// Both sources, of which the smaller one is the kernel, and the pixels that meet at a position.
template <typename T>
struct Pair {
  // These are references, so both images must outlive the pair. The kernel may be taller than the
  // image: in a full convolution of 5 x 1 with 3 x 6, the widths alone decide.
  const TestImage<T>&image, &kernel;
  bool isFull;

  // A full convolution swaps the sources only if the first one is narrower, so 2 x 9 with 5 x 2
  // makes the 2 x 9 source the kernel. A valid one also swaps if the first is lower. Equal sizes
  // keep their order.
  Pair(const TestImage<T>& a, const TestImage<T>& b, bool isFullShape)
      : Pair(a, b, isFullShape,
             a.width() < b.width() || (!isFullShape && a.height() < b.height())) {}

  // A kernel of n columns adds n - 1 columns to a full result and takes as many from a valid one:
  // 17 with 3 gives 19 or 15.
  int width() const { return image.width() + (isFull ? 1 : -1) * (kernel.width() - 1); }
  int height() const { return image.height() + (isFull ? 1 : -1) * (kernel.height() - 1); }

  // The pixel that is multiplied by a tap of the kernel for the result at (x, y), or 0 beyond the
  // image.
  T pixel(int x, int y, int c, int tap, int row) const {
    // The kernel is mirrored, so the pixel moves left as the tap grows. At x = 0 with three taps,
    // tap 0 meets column 0 in a full convolution. In a valid one it meets column 2, and tap 2
    // meets column 0.
    x += (isFull ? 0 : kernel.width() - 1) - tap, y += (isFull ? 0 : kernel.height() - 1) - row;
    return x < 0 || y < 0 || x >= image.width() || y >= image.height() ? T{} : image.at(x, y, c);
  }

 private:
  Pair(const TestImage<T>& a, const TestImage<T>& b, bool isFullShape, bool isSwapped)
      : image(isSwapped ? b : a), kernel(isSwapped ? a : b), isFull(isFullShape) {}
};

// Sums in double. Products of 16s values are at most 2^30 in size and stay exact when added up for
// the kernels used here, so the order of rows and taps has no influence. Skipping zero pixels
// keeps 0 times infinity, which is NaN, out of the sum.
template <typename T>
double exactSum(const Pair<T>& pair, int x, int y, int c) {
  double sum = 0;
  for (int row = 0; row < pair.kernel.height(); ++row) {
    for (int tap = 0; tap < pair.kernel.width(); ++tap) {
      // Beyond the image, there are only zeros, and infinite taps don't count.
      const T pixel = pair.pixel(x, y, c, tap, row);
      if (pixel != 0) sum += 1.0 * pixel * pair.kernel.at(tap, row, c);
    }
  }
  return sum;
}

// Convolves two images with a buffer of the reported size, and compares the results with
// result(pair, x, y, c).
template <typename T>
void expectResults(const TestImage<T>& a, const TestImage<T>& b, int32_t divisor,
                   NuqAlgorithmType algorithm,
                   const std::function<T(const Pair<T>&, int, int, int)>& result) {
  // A missing valid bit means full, whatever the algorithm in the low byte. The pair needs the
  // same shape as the call below, since it also gives dst its size.
  const Pair<T> pair(a, b, (algorithm & nuqShapeValid) == 0);
  int bytes = -1;
  ASSERT_EQ(
      nuqiConvGetBufferSize(a.size(), b.size(), dataTypeOf<T>, a.channels(), algorithm, &bytes),
      nuqOk);
  ExactBuffer buffer(bytes);
  // The direct full convolution for one channel of 16s rounds steps down to whole elements.
  const bool hasWholeSteps = sizeof(T) == 2 && a.channels() == 1 && pair.isFull;
  TestImage<T> dst(
      {pair.width(), pair.height(), hasWholeSteps ? Placement::Contiguous : Placement::OddAddress},
      a.channels());
  TestImage<T> expected = dst;
  expected.forEach([&](int x, int y, int c) { expected.set(x, y, c, result(pair, x, y, c)); });
  ASSERT_EQ(call(a, b, dst, divisor, algorithm, buffer.data()), nuqOk);
  EXPECT_SAME_IMAGE(dst, expected)
      << a.width() << " x " << a.height() << " with " << b.width() << " x " << b.height() << ", "
      << a.channels() << " channels, algorithm " << std::hex << algorithm;
}

// First and second source. In two pairs the second is wider or taller than the first, and others
// have equal sizes, a single value as the kernel, or one long row or column. The largest kernel,
// 21 x 21 with 441 taps, sets the bound on which tests with exact float sums rely, so a larger one
// needs their limits checked again.
const std::pair<NuqSize, NuqSize> sizes[] = {
    {{1, 1}, {1, 1}},    {{3, 2}, {1, 1}},   {{3, 3}, {2, 2}},     {{5, 1}, {3, 6}},
    {{2, 9}, {5, 2}},    {{4, 4}, {4, 4}},   {{17, 5}, {3, 3}},    {{20, 6}, {4, 3}},
    {{9, 4}, {5, 1}},    {{23, 3}, {7, 2}},  {{30, 9}, {8, 9}},    {{31, 3}, {17, 2}},
    {{70, 2}, {37, 2}},  {{500, 2}, {3, 2}}, {{24, 24}, {21, 21}}, {{3000, 1}, {5, 1}},
    {{1, 3000}, {1, 5}}, {{500, 9}, {1, 5}}};

// Runs all shapes and algorithms that suit the sizes.
template <typename Run>
void forEachCase(Run run) {
  for (const auto& [a, b] : sizes) {
    for (NuqAlgorithmType shape : {nuqShapeFull, nuqShapeValid}) {
      // Valid results are requested only if the second source fits into the first. 5 x 1 with 3 x
      // 6 and 2 x 9 with 5 x 2 therefore run as full convolutions only.
      if (shape == nuqShapeValid && (a.width < b.width || a.height < b.height)) continue;
      for (int algorithm : {nuqAlgorithmAuto, nuqAlgorithmDirect, nuqAlgorithmFft}) {
        // Shape and algorithm occupy separate bits, so the tests can take their sum apart again,
        // with & 0xFF for the algorithm and a comparison with nuqShapeValid for the shape.
        for (int channels : {1, 3, 4}) run(a, b, channels, shape + algorithm);
      }
    }
  }
}

template <typename T>
TestImage<T> image(NuqSize size, int channels, Placement placement = Placement::EndsAtGuard) {
  return TestImage<T>({size.width, size.height, placement}, channels);
}

// Clamps before the cast, because converting a double outside the range of an integer type is
// undefined. By default, nearbyint sends ties to the even neighbour: 2.5 becomes 2 and 3.5 becomes
// 4. For uint8_t, 300 becomes 255 and -3 becomes 0.
template <typename T>
T rounded(double value) {
  using Limits = std::numeric_limits<T>;
  return static_cast<T>(std::clamp<double>(std::nearbyint(value), Limits::lowest(), Limits::max()));
}

// Limits the values, so that sums are exact in any order, and also through the Fourier transform.
// Zeros become 1, since the sign of a zero result would depend on the order.
template <typename T>
void limitTo(TestImage<T>& image, int limit) {
  // The remainder keeps the sign of the value, so a limit of 9 leaves -8 to 8 without 0. Fractions
  // of floats are cut off first.
  image.forEach([&](int x, int y, int c) {
    const int value = static_cast<int>(image.at(x, y, c)) % limit;
    image.set(x, y, c, static_cast<T>(value == 0 ? 1 : value));
  });
}

// With the limits 100 and 9, the largest kernel gives sums of at most 441 * 99 * 8 = 349272. That
// is far below 2^24, so a float holds each sum exactly, and what remains to be tested is the
// scaling and rounding.
template <typename T>
void expectScaledSums() {
  forEachCase([](NuqSize sizeA, NuqSize sizeB, int channels, NuqAlgorithmType algorithm) {
    // The general filter divides each coefficient, which keeps ties exact only for some divisors.
    const bool dividesFirst = sizeof(T) == 2 && channels == 1 && algorithm >= nuqShapeValid;
    // 2, 8 and -4 are powers of two, so coefficients can be divided by them without loss.
    // Elsewhere, 6 and -5 add divisors whose reciprocals aren't exact.
    for (int32_t divisor : {1, dividesFirst ? 2 : 6, 8, dividesFirst ? -4 : -5}) {
      TestImage<T> a = image<T>(sizeA, channels, Placement::StartsAtGuard);
      TestImage<T> b = image<T>(sizeB, channels);
      limitTo(a, 100), limitTo(b, 9);
      // Auto is treated like direct. This matters for the two special cases below, which need a
      // kernel of one value or an image less than four pixels wide.
      const bool isDirect = (algorithm & 0xFF) != nuqAlgorithmFft;
      expectResults<T>(a, b, divisor, algorithm, [&](const Pair<T>& pair, int x, int y, int c) {
        if (isDirect && pair.isFull && channels == 1 && pair.kernel.width() == 1 &&
            pair.kernel.height() == 1) {
          // A kernel of one value is merged with the divisor into one factor, and the product is
          // cut off instead of rounded. A tap of 5 with divisor 8 gives 0.625, so a pixel of 3
          // becomes 1.875 and then 1, where the other path would give 2.
          const float factor = pair.kernel.at(0, 0) * (1 / static_cast<float>(divisor));
          return rounded<T>(std::trunc(pair.image.at(x, y) * factor));
        }
        const float sum = static_cast<float>(exactSum(pair, x, y, c));
        // The sum is multiplied by the rounded reciprocal instead of being divided. Both can
        // differ in the last bit and so fall on different sides of a tie.
        const float scaled = sum * (1 / static_cast<float>(divisor));
        // In this case ties go up instead of to the even neighbour: 2.5 becomes floor(2.5 + 0.5) =
        // 3, while rounded alone would give 2.
        const bool roundsUp =
            isDirect && sizeof(T) == 1 && pair.isFull && channels > 1 && pair.image.width() < 4;
        return rounded<T>(roundsUp ? std::floor(scaled + 0.5f) : scaled);
      });
    }
  });
}

TEST(Convolution, SumsOf8uAreScaledAndRounded) {
  expectScaledSums<uint8_t>();
}

TEST(Convolution, SumsOf16sAreScaledAndRounded) {
  expectScaledSums<int16_t>();
}

struct RoundingCase {
  NuqSize a, b;
  int channels;
  NuqAlgorithmType algorithm;
  // Whether FE_UPWARD changes at least one result.
  bool usesTheCallersMode;
};

// Runs the same convolution in the default mode and in FE_UPWARD, and counts the pixels that
// differ. The divisor 8 leaves eighths as fractions: 33 / 8 = 4.125 is 4 to the nearest but 5
// upwards. A path that doesn't depend on the mode shows no difference.
template <typename T>
void expectRounding(const RoundingCase& c) {
  TestImage<T> a = image<T>(c.a, c.channels), b = image<T>(c.b, c.channels);
  limitTo(a, 100), limitTo(b, 9);
  const Pair<T> pair(a, b, (c.algorithm & nuqShapeValid) == 0);
  TestImage<T> toNearest({pair.width(), pair.height()}, c.channels), upwards = toNearest;
  int bytes = 0;
  ASSERT_EQ(nuqiConvGetBufferSize(c.a, c.b, dataTypeOf<T>, c.channels, c.algorithm, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  ASSERT_EQ(call(a, b, toNearest, 8, c.algorithm, buffer.data()), nuqOk);
  // Just the call runs in this mode. Its status is checked after the mode is restored, because a
  // failing ASSERT_EQ returns at once and would leave FE_UPWARD to the tests that follow.
  std::fesetround(FE_UPWARD);
  const NuqStatus status = call(a, b, upwards, 8, c.algorithm, buffer.data());
  std::fesetround(FE_TONEAREST);
  ASSERT_EQ(status, nuqOk);
  int differences = 0;
  toNearest.forEach([&](int x, int y, int channel) {
    differences += toNearest.at(x, y, channel) != upwards.at(x, y, channel);
  });
  EXPECT_EQ(differences > 0, c.usesTheCallersMode)
      << c.a.width << " x " << c.a.height << ", " << c.channels << " channels, algorithm "
      << std::hex << c.algorithm;
}

TEST(Convolution, RoundsToNearestOrInTheCallersMode) {
  constexpr NuqAlgorithmType valid = nuqShapeValid, fft = nuqAlgorithmFft;
  expectRounding<uint8_t>({{20, 6}, {4, 3}, 1, fft, false});
  expectRounding<uint8_t>({{20, 6}, {4, 3}, 3, 0, true});
  // The last three cases lie on both sides of a limit: with several channels, images three pixels
  // wide ignore the caller's mode, while four pixels are enough to follow it. The same limit
  // appears in fullSum.
  const RoundingCase cases[] = {
      {{20, 6}, {4, 3}, 4, valid + fft, false},
      {{24, 24}, {21, 21}, 1, valid, false},
      {{3, 9}, {2, 2}, 3, 0, false},
      {{3, 9}, {2, 2}, 4, 0, false},
      {{4, 9}, {2, 2}, 4, 0, true}};
  for (const RoundingCase& c : cases) expectRounding<int16_t>(c);
}

// With the limits 1000 and 10, sums reach at most 441 * 999 * 9 = 3965031. This is below 2^24, so
// floats hold each partial sum exactly in any order. The Fourier transform is left out, since it
// multiplies by rounded factors.
TEST(Convolution, SumsOfIntegersIn32fAreExact) {
  forEachCase([](NuqSize sizeA, NuqSize sizeB, int channels, NuqAlgorithmType algorithm) {
    if ((algorithm & 0xFF) == nuqAlgorithmFft) return;
    TestImage<float> a = image<float>(sizeA, channels);
    TestImage<float> b = image<float>(sizeB, channels, Placement::OddAddress);
    limitTo(a, 1000), limitTo(b, 10);
    expectResults<float>(a, b, 1, algorithm, [](const Pair<float>& pair, int x, int y, int c) {
      return static_cast<float>(exactSum(pair, x, y, c));
    });
  });
}

TEST(Convolution, InfinitiesDontSpreadToOtherResults) {
  for (int width : {2, 7, 9, 19}) {
    for (int channels : {1, 3, 4}) {
      for (NuqAlgorithmType shape : {nuqShapeFull, nuqShapeValid}) {
        // Column of the infinite value in row 1 of the kernel: the first, second or last tap. -1
        // puts it into the first column of the image instead.
        for (int place : {0, 1, width - 1, -1}) {
          for (int imageWidth : {width, 500}) {
            TestImage<float> a = image<float>({imageWidth, 3}, channels);
            TestImage<float> b = image<float>({width, 2}, channels);
            // This has to run before the infinities are set, since limitTo casts to int. It also
            // leaves no zeros, so a zero pixel in exactSum can only come from beyond the image.
            limitTo(a, 1000), limitTo(b, 10);
            (place < 0 ? a : b).set(std::max(place, 0), 1, channels - 1, INFINITY);
            // Puts a second infinity into the other row. With one channel, both can enter the same
            // sum.
            if (place == 1) b.set(width / 2, 0, 0, INFINITY);
            expectResults<float>(a, b, 1, shape + nuqAlgorithmDirect,
                                 [](const Pair<float>& pair, int x, int y, int c) {
                                   return static_cast<float>(exactSum(pair, x, y, c));
                                 });
          }
        }
      }
    }
  }
}

// Nine pixels and four taps give 9 + 4 - 1 = 12 full results. The steps 36, 16 and 48 are the
// lengths of the three rows in bytes.
TEST(Convolution, NonFiniteTapsRaiseNoExceptions) {
  const float image[] = {1, 1, 1, 1, 1, 1, 1, 1, 1};
  float dst[12];
  int32_t bytes = 0;
  ASSERT_EQ(
      nuqiConvGetBufferSize({9, 1}, {4, 1}, nuqDataType32f, 1, nuqAlgorithmDirect, &bytes), nuqOk);
  ExactBuffer buffer(bytes);
  for (float tap : {NAN, INFINITY}) {
    const float kernel[] = {2, tap, 2, 2};
    {
      // The block ends this scope before the results are checked.
      const FloatScope scope(traps);
      nuqiConv_32f_C1R(
          image, 36, {9, 1}, kernel, 16, {4, 1}, dst, 48, nuqAlgorithmDirect, buffer.data());
    }
    // The first result meets tap 0 alone and the last one tap 3 alone, so both are 1 * 2. If the
    // zero beyond the image were multiplied by the second tap, dst[0] would be NaN. dst[1] is the
    // first result that this tap really reaches.
    EXPECT_EQ(dst[0], 2);
    EXPECT_FALSE(std::isfinite(dst[1]));
    EXPECT_EQ(dst[11], 2);
  }
}

// ---- The summation order -----------------------------------------------------------------------

// Sums of 16s are floats. The products of two neighbouring taps are added to each other first,
// exactly.
struct FloatSum {
  const Pair<int16_t>& pair;
  int x, y, c;
  float sum = 0;

  // Taps outside the kernel give 0, so callers can form pairs that reach beyond its last column.
  // The factor 1.0 moves the product into double, where it is exact.
  double product(int row, int tap) const {
    return tap < 0 || tap >= pair.kernel.width()
               ? 0
               : 1.0 * pair.pixel(x, y, c, tap, row) * pair.kernel.at(tap, row, c);
  }
  void add(int row, int tap) { sum += static_cast<float>(product(row, tap)); }
  // Rounds twice: first the exact sum of both products to float, then the new total. Two calls of
  // add would round at other points and could change the last bits.
  void addPair(int row, int tap, int neighbour) {
    sum += static_cast<float>(product(row, tap) + product(row, neighbour));
  }
};

// Adds up one full result in the order that the library must keep. Rows go from first to last only
// with one channel and at most eight taps per row, otherwise from last to first.
float fullSum(const Pair<int16_t>& pair, int x, int y, int c) {
  FloatSum sum = {pair, x, y, c};
  const int channels = pair.image.channels(), last = pair.kernel.height() - 1;
  const bool isUp = channels == 1 && pair.kernel.width() <= 8;
  for (int i = 0; i <= last; ++i) {
    const int row = isUp ? i : last - i;
    // Narrow images with several channels have no pairs: each product is rounded and added alone.
    if (pair.image.width() < 4 && channels > 1) {
      for (int tap = 0; tap < pair.kernel.width(); ++tap) sum.add(row, tap);
      continue;
    }
    for (int tap = 0; tap < pair.kernel.width(); tap += 4) {
      // In each group of four taps, the second pair comes before the first. x - tap is the image
      // column below the group's first tap. Where it is 2, all of four channels, and the first two
      // of three, swap the pairs. At x = 6 this is the group from tap 4, whose taps 4 and 5 meet
      // columns 2 and 1.
      const bool isFirstPairFirst = x - tap == 2 && (channels == 4 || (channels == 3 && c < 2));
      if (isFirstPairFirst) sum.addPair(row, tap, tap + 1);
      sum.addPair(row, tap + 2, tap + 3);
      if (!isFirstPairFirst) sum.addPair(row, tap, tap + 1);
    }
  }
  return sum.sum;
}

// Adds up one valid result, each row from its last tap to its first. A width of 7 gives the pairs
// (6, 5), (4, 3) and (2, 1), then tap 0 alone. The total runs on from row to row, except in narrow
// images.
float validSum(const Pair<int16_t>& pair, int x, int y, int c) {
  const int width = pair.kernel.width(), height = pair.kernel.height();
  // The widths of result and kernel add up to the image's width plus 1, so this means at most 10
  // columns. Each row then starts from 0 and is added to the total as a whole, and taps left after
  // the groups of four are added singly.
  const bool isNarrow = pair.image.channels() == 3 && pair.width() + width < 12;
  FloatSum sum = {pair, x, y, c};
  const auto addRow = [&](int row) {
    FloatSum ofRow = {pair, x, y, c, isNarrow ? 0 : sum.sum};
    int tap = width - 1;
    for (; tap >= 3; tap -= 4) {
      ofRow.addPair(row, tap, tap - 1);
      ofRow.addPair(row, tap - 2, tap - 3);
    }
    if (!isNarrow && tap >= 1) {
      ofRow.addPair(row, tap, tap - 1);
      tap -= 2;
    }
    for (; tap >= 0; --tap) ofRow.add(row, tap);
    sum.sum = isNarrow ? sum.sum + ofRow.sum : ofRow.sum;
  };
  // For the last line of results, kernel row 0 meets the bottom row of the image. With four
  // channels it is added first, and tap by tap in the last column. The final loop then stops at
  // row 1, so that row 0 isn't counted twice.
  const bool isLastRow = pair.image.channels() == 4 && y == pair.height() - 1;
  if (isLastRow && x == pair.width() - 1) {
    for (int tap = width - 1; tap >= 0; --tap) sum.add(0, tap);
  } else if (isLastRow) {
    addRow(0);
  }
  for (int row = height - 1; row >= (isLastRow ? 1 : 0); --row) addRow(row);
  return sum.sum;
}

TEST(Convolution, SummationOrderOf16sIsFixed) {
  forEachCase([](NuqSize sizeA, NuqSize sizeB, int channels, NuqAlgorithmType algorithm) {
    if ((algorithm & 0xFF) != nuqAlgorithmDirect) return;
    // With a single value, pixels are scaled instead of sums. Valid results of one channel come
    // from the general filter.
    if (channels == 1 && (algorithm >= nuqShapeValid || sizeB.width * sizeB.height == 1)) return;
    TestImage<int16_t> a = image<int16_t>(sizeA, channels), b = image<int16_t>(sizeB, channels);
    // Captures a and b by reference, so each call works with the values they have at that moment.
    const auto expectOrder = [&](int32_t divisor) {
      expectResults<int16_t>(
          a, b, divisor, algorithm, [&](const Pair<int16_t>& pair, int x, int y, int c) {
            const float sum = (pair.isFull ? fullSum : validSum)(pair, x, y, c);
            return rounded<int16_t>(sum * (1 / static_cast<float>(divisor)));
          });
    };
    // Products that nearly cancel out, so that their rounding errors become visible.
    a.forEach([&](int x, int y, int c) { a.set(x, y, c, 30000 + a.at(x, y, c) % 3); });
    // b is overwritten for each pattern, so its variation comes from this copy. Pixels and taps
    // have sizes from 29998 to 30002, which makes products of about 9 * 10^8, where neighbouring
    // floats are 64 apart.
    const TestImage<int16_t> random = b;
    // width is the number of columns in a stripe, and height tells whether the sign also changes
    // from row to row: single columns, pairs of columns, rows, and pairs of columns that alternate
    // by row. A width of 0 is caught before the division.
    for (const NuqSize& stripes : {NuqSize{1, 0}, {2, 0}, {0, 1}, {2, 1}}) {
      b.forEach([&](int x, int y, int c) {
        const int sign =
            ((stripes.width > 0 ? x / stripes.width : 0) + y * stripes.height) % 2 == 0 ? 1 : -1;
        b.set(x, y, c, static_cast<int16_t>(sign * (30000 + random.at(x, y, c) % 3)));
      });
      expectOrder(16);
    }
    // If both taps and both pixels have the lowest value, the sum of their products is 2^31.
    for (TestImage<int16_t>* lowest : {&a, &b}) {
      lowest->forEach([&](int x, int y, int c) {
        if (x + y > 3 && y % 2 == 0) lowest->set(x, y, c, INT16_MIN);
      });
    }
    // 2^31 no longer fits into a signed 32 bit integer. With this divisor, such a pair contributes
    // 2^31 / 2^18 = 8192 to the result.
    expectOrder(1 << 18);
  });
}

// Few results with a large kernel: each row has four sums, to which the products of eight pixels at
// a time are added pair by pair. Two such steps form a block. The blocks begin at a multiple of
// eight pixels from the start of the row. The products before the first block are added one by one.
TEST(Convolution, SmallResultsOf16sAreSummedInBlocks) {
  // Each image exceeds its kernel by 10 columns and 1 row, which leaves 11 x 2 results.
  for (NuqSize kernelSize : {NuqSize{21, 20}, {40, 10}, {15, 30}, {33, 13}}) {
    const TestImage<int16_t> a = image<int16_t>({kernelSize.width + 10, kernelSize.height + 1}, 1);
    const TestImage<int16_t> b = image<int16_t>(kernelSize, 1);
    const float scale = 1 / static_cast<float>(1 << 20);
    expectResults<int16_t>(
        a, b, 1 << 20, nuqShapeValid, [&](const Pair<int16_t>& pair, int x, int y, int c) {
          const int width = kernelSize.width;
          float sum = 0;
          for (int row = kernelSize.height - 1; row >= 0; --row) {
            float sums[4] = {};
            int done = 0;
            // Takes count products from left to right: the tap falls while the column x + done + i
            // rises. Each pair has its own sum, so eight products fill all four sums and four
            // products the first two. A single product goes to sums[0].
            const auto add = [&](int count) {
              for (int i = 0; i < count; i += 2) {
                const FloatSum at = {pair, x, y, c};
                const int tap = width - 1 - done - i;
                sums[i / 2] += static_cast<float>(
                    at.product(row, tap) + (count > 1 ? at.product(row, tap - 1) : 0));
              }
              done += count;
            };
            // Splits a count below 16 into powers of two, the largest first: 11 becomes 8, 2 and
            // 1.
            const auto addRest = [&](int count) {
              for (int step : {8, 4, 2, 1}) {
                if (count & step) add(step);
              }
            };
            // With 21 taps and x = 3, five single products lead up to column 8. No whole block is
            // left, so 16 - 5 = 11 products follow and then 21 % 16 = 5, together 21. At x = 0,
            // the row consists of two steps of eight, then 4 and 1.
            const int single = width < 16 ? 0 : (8 - x % 8) % 8;
            for (int i = 0; i < single; ++i) add(1);
            const int blocks = width / 16 - (single > 0);
            for (int i = 0; i < 2 * blocks; ++i) add(8);
            if (single > 0) addRest(16 - single);
            addRest(width % 16);
            sum += (sums[0] + sums[2]) + (sums[1] + sums[3]);
          }
          return rounded<int16_t>(sum * scale);
        });
  }
}

// The order in which up to eight taps of a row are added. `sum` is the previous sum, if there is
// one.
float sumOfTaps(int taps, const float* s, const float* k, const float* sum) {
  // std::fma rounds once, after the product has been added, while product rounds by itself. Each
  // case below is thus a fixed tree of roundings, and regrouping its terms can change the last
  // bit.
  const auto product = [&](int i) { return s[i] * k[i]; };
  const auto add = [&](int i, float to) { return std::fma(s[i], k[i], to); };
  const auto begin = [&](int i) { return sum == nullptr ? product(i) : add(i, *sum); };
  // Without a previous sum, the order can change too. Two taps then begin with the product of tap
  // 1, to which tap 0 is added; otherwise tap 0 is added to the sum before tap 1. Passing a sum of
  // 0 is therefore not the same as passing none.
  const bool stores = sum == nullptr;
  switch (taps) {
    case 1:
      return begin(0);
    case 2:
      return stores ? add(0, product(1)) : add(1, add(0, *sum));
    case 3:
      return add(0, add(1, begin(2)));
    case 4:
      return (stores ? add(0, product(3)) : add(3, add(0, *sum))) + add(1, product(2));
    case 5:
      return add(4, add(0, add(3, add(1, begin(2)))));
    case 6:
      return stores ? add(3, add(0, add(4, product(5)))) + add(1, product(2))
                    : add(4, add(0, product(1))) + add(5, add(3, add(2, *sum)));
    case 7:
      return (add(0, begin(1)) + add(3, product(2))) + add(4, add(5, product(6)));
    // Stands for eight taps, so taps must lie between 1 and 8.
    default:
      return (add(0, begin(1)) + add(3, product(2))) + (add(4, product(6)) + add(5, product(7)));
  }
}

// Groups of taps begin at the kernel's first column or, in a valid convolution, at its last one.
float orderedSum(const Pair<float>& pair, int x, int y, int c) {
  // With 19 taps, grouped is 16: each row first adds two groups of eight, and the other three taps
  // follow in a second pass over all rows.
  const int width = pair.kernel.width(), grouped = width / 8 * 8;
  // The last row of the image that contributes.
  const int last = pair.isFull ? y : y + pair.kernel.height() - 1;
  float sum = 0;
  const auto addTaps = [&](int row, int done, int taps) {
    // Valid groups are counted from the right: with 19 taps they begin at 11 and 3, and the
    // remaining three at 0.
    const int first = pair.isFull ? done : width - done - taps;
    float s[8], k[8];
    for (int i = 0; i < taps; ++i) {
      s[i] = pair.pixel(x, y, c, first + i, row), k[i] = pair.kernel.at(first + i, row, c);
    }
    // This kernel row meets image row last - row, so the condition selects the first group on the
    // image's first row. Results that don't reach that row start from a sum of 0, which is passed
    // like any previous sum.
    sum = sumOfTaps(taps, s, k, last == row && done == 0 ? nullptr : &sum);
  };
  const auto addRows = [&](int begin, int end, int taps) {
    // Image rows rise while kernel rows fall. The start value leaves out rows above the image, and
    // the next line those below it.
    for (int row = std::min(last, pair.kernel.height() - 1); row >= 0; --row) {
      if (last - row >= pair.image.height()) continue;
      for (int done = begin; done < end; done += 8) addTaps(row, done, taps);
    }
  };
  addRows(0, grouped, 8);
  if (grouped < width) addRows(grouped, width, width - grouped);
  return sum;
}

TEST(Convolution, SummationOrderOf32fIsFixed) {
  // These widths give rows with no, one and two groups of eight, and each remainder from 0 to 7.
  for (int width = 1; width <= 19; ++width) {
    for (int channels : {1, 3, 4}) {
      const TestImage<float> a = image<float>({40, 3}, channels);
      const TestImage<float> b = image<float>({width, 2}, channels);
      expectResults<float>(a, b, 1, nuqAlgorithmDirect, orderedSum);
      // With one channel, this is a general filter.
      if (channels > 1) expectResults<float>(a, b, 1, nuqShapeValid, orderedSum);
    }
  }
}

TEST(Convolution, TransformsOf32fAreFixedToTheLastBit) {
  Checksum checksum;
  for (int channels : {1, 3, 4}) {
    TestImage<float> a = image<float>({70, 30}, channels), b = image<float>({6, 11}, channels);
    // The expected checksum is a constant, so the pixels must be the same in each run.
    fillReproducibly(a), fillReproducibly(b);
    for (NuqAlgorithmType shape : {nuqShapeFull, nuqShapeValid}) {
      const NuqAlgorithmType algorithm = shape + nuqAlgorithmFft;
      const Pair<float> pair(a, b, shape == nuqShapeFull);
      TestImage<float> dst = image<float>({pair.width(), pair.height()}, channels);
      int bytes = 0;
      nuqiConvGetBufferSize(a.size(), b.size(), nuqDataType32f, channels, algorithm, &bytes);
      ExactBuffer buffer(bytes);
      ASSERT_EQ(call(a, b, dst, 1, algorithm, buffer.data()), nuqOk);
      checksum.add(dst);
    }
  }
  EXPECT_EQ(checksum.value(), 2519980381);
}

TEST(Convolution, SumsOfExtremeIntegersAreFixed) {
  Checksum checksum;
  // The first argument only carries the type T; its value isn't used.
  const auto addResults =
      [&]<typename T>(T, NuqSize a, NuqSize b, int channels, NuqAlgorithmType algorithm) {
        TestImage<T> src = image<T>(a, channels, Placement::Contiguous);
        TestImage<T> kernel = image<T>(b, channels, Placement::Contiguous);
        fillReproducibly(src), fillReproducibly(kernel);
        const Pair<T> pair(src, kernel, algorithm < nuqShapeValid);
        TestImage<T> dst = image<T>({pair.width(), pair.height()}, channels, Placement::Contiguous);
        int bytes = 0;
        nuqiConvGetBufferSize(a, b, dataTypeOf<T>, channels, algorithm, &bytes);
        ExactBuffer buffer(bytes);
        for (int32_t divisor : {1, 4096, -300000, INT32_MIN}) {
          // The flags stay set until they are cleared, so this has to happen before each call.
          // Converting a float that is too large to an integer would raise FE_INVALID.
          std::feclearexcept(FE_ALL_EXCEPT);
          ASSERT_EQ(call(src, kernel, dst, divisor, algorithm, buffer.data()), nuqOk);
          EXPECT_EQ(std::fetestexcept(FE_INVALID), 0);
          checksum.add(dst);
        }
      };
  forEachCase([&](NuqSize a, NuqSize b, int channels, NuqAlgorithmType algorithm) {
    if (std::max(a.width, a.height) > 100 || (algorithm & 0xFF) == nuqAlgorithmFft) return;
    addResults(uint8_t{}, a, b, channels, algorithm);
    addResults(int16_t{}, a, b, channels, algorithm);
  });
  EXPECT_EQ(checksum.value(), 3355836326);
}

// ---- Large kernels and sizes -------------------------------------------------------------------

template <typename T>
void fill(TestImage<T>& image, T value) {
  image.forEach([&](int x, int y, int c) { image.set(x, y, c, value); });
}

// The sums of products exceed 31 bits.
TEST(Convolution, LargeKernelsOf8uDontWrapAround) {
  for (int channels : {1, 3}) {
    // 186 * 182 * 255 * 255 = 2201226300 is more than 2^31, and a sum that wrapped to a negative
    // number would end as 0. Divisor 1 must saturate to 255 instead, and 2^24 must give 131.
    TestImage<uint8_t> a = image<uint8_t>({190, 183}, channels);
    TestImage<uint8_t> b = image<uint8_t>({186, 182}, channels);
    fill(a, uint8_t{255}), fill(b, uint8_t{255});
    for (int32_t divisor : {1, 1 << 24}) {
      expectResults<uint8_t>(a, b, divisor, nuqAlgorithmDirect + nuqShapeValid,
                             [&](const Pair<uint8_t>& pair, int x, int y, int c) {
                               return rounded<uint8_t>(exactSum(pair, x, y, c) / divisor);
                             });
    }
  }
}

// With narrow kernels, sums are floats, to which the sums of rows are added one by one. From 2^24
// on, adding 1 has no effect.
TEST(Convolution, TallKernelsOf8uAreRoundedRowByRow) {
  // The kernel is mirrored, so its 259 bright rows meet those of the image. Added first, they make
  // 259 * 255 * 255 = 16841475, as a float 16841476, and the 1000 products of 1 no longer change
  // it. Divided by 167580, this is 100.498 and becomes 100, while the exact sum would become 101.
  constexpr int height = 1259, bright = 259;
  TestImage<uint8_t> a = image<uint8_t>({3, height}, 1), b = image<uint8_t>({1, height}, 1);
  a.forEach([&](int x, int y, int) { a.set(x, y, 0, y < bright ? 255 : 1); });
  b.forEach([&](int x, int y, int) { b.set(x, y, 0, y >= height - bright ? 255 : 1); });
  // The exact sum is 100.504 times this divisor.
  expectResults<uint8_t>(a, b, 167580, nuqAlgorithmDirect + nuqShapeValid,
                         [](const Pair<uint8_t>&, int, int, int) { return 100; });
}

struct Query {
  NuqSize a, b;
  NuqDataType type;
  int channels;
  NuqAlgorithmType algorithm;
  NuqStatus status;
  int bytes;  // -1 if nothing is written
};

TEST(Convolution, BufferSizesAreReported) {
  // Expected size with a transform: the three sizes that the FFT reports, 8 bytes per channel for
  // each of the 2^(orderX + orderY) elements, and 64 more. For the orders 4 and 4 with one
  // channel, the middle part is 8 << 8 = 2048.
  const auto ofTiles = [](int orderX, int orderY, int channels) {
    int bytes[3];
    nuqiFFTGetSize_R_32f(
        orderX, orderY, nuqFftDivideInverse, nuqHintNone, &bytes[0], &bytes[1], &bytes[2]);
    return bytes[0] + bytes[1] + bytes[2] + (8 * channels << (orderX + orderY)) + 64;
  };
  constexpr NuqAlgorithmType fft = nuqAlgorithmFft, valid = nuqShapeValid;
  constexpr NuqDataType floats = nuqDataType32f;
  // Failing queries break several rules at once, so the status shows which check comes first. From
  // 0 x 5 on, each of the next four rows repairs what the row before reported. The first three
  // errors leave bytes alone, and the later ones set it to 0.
  const Query queries[] = {
      {{100, 100}, {3, 3}, floats, 1, 0, nuqOk, 64},
      {{100, 100}, {3, 3}, floats, 1, fft, nuqOk, ofTiles(4, 4, 1)},
      {{4, 4}, {3, 3}, floats, 4, fft, nuqOk, ofTiles(3, 3, 4)},
      {{1, 1}, {1, 1}, floats, 1, fft, nuqOk, 1024},  // a tile has 32 bytes, but takes 64
      // At the limits of direct sums.
      {{64, 27}, {11, 11}, floats, 1, 0, nuqOk, 64},
      {{64, 40}, {11, 11}, floats, 1, 0, nuqOk, ofTiles(6, 6, 1)},
      {{100, 100}, {3, 3}, nuqDataType8u, 1, 0, nuqOk, 448 + 64},
      {{100, 100}, {3, 3}, nuqDataType16s, 3, 0, nuqOk, 1280 + 64},
      {{100, 100}, {3, 3}, nuqDataType8u, 1, valid, nuqOk, 4 * (98 + 4 * 9) + 64},
      {{24, 24}, {20, 20}, nuqDataType8u, 1, valid, nuqOk, 64 + 64},
      // In the order of the checks.
      {{0, 5}, {3, 3}, 5, 2, 3, nuqErrSize, -1},
      {{5, 5}, {3, 3}, 5, 2, 3, nuqErrAlgorithmType, -1},
      {{5, 5}, {3, 3}, 5, 2, 0x20000, nuqErrChannelCount, -1},
      {{5, 5}, {3, 3}, 5, 1, 0x20000, nuqErrAlgorithmType, 0},
      {{5, 5}, {3, 3}, 5, 1, 0, nuqErrDataType, 0},
      {{10, 3}, {5, 5}, floats, 1, valid, nuqErrSize, 0},
      {{20000, 20000}, {16000, 16000}, floats, 1, 0, nuqErrSizeOverflow, 0},
  };
  for (const Query& query : queries) {
    int bytes = -1;
    EXPECT_EQ(nuqiConvGetBufferSize(
                  query.a, query.b, query.type, query.channels, query.algorithm, &bytes),
              query.status);
    EXPECT_EQ(bytes, query.bytes) << query.a.width << " x " << query.a.height << ", algorithm "
                                  << std::hex << query.algorithm;
  }
  EXPECT_EQ(nuqiConvGetBufferSize({0, 0}, {1, 1}, 1, 1, 0, nullptr), nuqErrNullPointer);
}

TEST(Convolution, BufferSizesAreFixed) {
  Checksum checksum;
  for (int size = 1; size < 25; ++size) {
    for (NuqDataType type : {nuqDataType8u, nuqDataType16s, nuqDataType32f}) {
      for (int channels : {1, 3, 4}) {
        for (NuqAlgorithmType algorithm : {0, 1, 2, 0x10000, 0x10001, 0x10002}) {
          for (NuqSize image : {NuqSize{100, 90}, {30, 30}}) {
            // The status is ignored here. If a call wrote nothing, this 0 would enter the
            // checksum.
            int bytes = 0;
            nuqiConvGetBufferSize(image, {size, 20}, type, channels, algorithm, &bytes);
            checksum.add(bytes);
          }
        }
      }
    }
  }
  EXPECT_EQ(checksum.value(), 3459336430);
}

TEST(Convolution, ArgumentsAreCheckedInOrder) {
  // Source, kernel and destination share these pixels, so a write by a rejected call would show in
  // the loop at the end.
  int16_t pixels[4] = {1, 2, 3, 4};
  uint8_t buffer[1];
  const auto call = [&](const int16_t* src, NuqSize size, int step, uint8_t* work, int divisor,
                        NuqAlgorithmType algorithm) {
    return nuqiConv_16s_C1R(
        src, 4, size, pixels, step, {2, 1}, pixels, 4, divisor, algorithm, work);
  };
  // The calls repair one argument after another, which reveals the order of the checks: null
  // images, sizes, steps, null buffer, divisor, algorithm. The last call fails because the 2 x 1
  // kernel doesn't fit into the 1 x 2 source.
  EXPECT_EQ(call(nullptr, {0, 1}, 0, nullptr, 0, 3), nuqErrNullPointer);
  EXPECT_EQ(call(pixels, {0, 1}, 0, nullptr, 0, 3), nuqErrSize);
  EXPECT_EQ(call(pixels, {1, 2}, 0, nullptr, 0, 3), nuqErrStep);
  EXPECT_EQ(call(pixels, {1, 2}, 4, nullptr, 0, 3), nuqErrNullPointer);
  EXPECT_EQ(call(pixels, {1, 2}, 4, buffer, 0, 3), nuqErrFilterDivisor);
  EXPECT_EQ(call(pixels, {1, 2}, 4, buffer, 1, 3), nuqErrAlgorithmType);
  EXPECT_EQ(call(pixels, {1, 2}, 4, buffer, 1, 0x20000), nuqErrAlgorithmType);
  EXPECT_EQ(call(pixels, {1, 2}, 4, buffer, 1, nuqShapeValid), nuqErrSize);
  for (int16_t i = 0; i < 4; ++i) EXPECT_EQ(pixels[i], i + 1);
}

}  // namespace
}  // namespace nuqi::test
