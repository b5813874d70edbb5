/*
 * Checks the fixed-point and floating-point cosine transforms of 8 x 8 blocks, and the zigzag
 * order, against several kinds of reference. forwardOf and inverseOf sum the definition in doubles
 * and are compared within a tolerance. The functions in plain repeat the 16-bit arithmetic step by
 * step and must agree to the bit, even for input that overflows. Checksums pin results that have
 * no scalar counterpart here. Random blocks are drawn from the engine that randomEngine() hands
 * out by reference, so the tests share one sequence of numbers.
 */
#include <nuqi/dct8x8.h>

#include <array>
#include <cmath>
#include <random>

#include "tests/support/checksum.h"
#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

constexpr double pi = 3.14159265358979323846;

template <typename T>
using Block = std::array<T, 64>;

// The scale makes the eight waves orthonormal, so the inverse uses the same numbers with place and
// frequency exchanged. In two dimensions, frequency 0 has the weight sqrt(0.125) squared, which is
// 1/8: a constant block of 7 gets the first coefficient 64 * 7 / 8 = 56.
double cosine(int place, int frequency) {
  return std::cos((2 * place + 1) * frequency * pi / 16) *
         (frequency == 0 ? std::sqrt(0.125) : 0.5);
}

template <typename T>
Block<double> forwardOf(const Block<T>& samples) {
  Block<double> result{};
  for (int i = 0; i < 64; ++i) {
    for (int j = 0; j < 64; ++j) {
      // Here i is the coefficient and j the sample, both counted as 8 * row + column.
      result[i] += samples[j] * cosine(j / 8, i / 8) * cosine(j % 8, i % 8);
    }
  }
  return result;
}
template <typename T>
Block<double> inverseOf(const Block<T>& coefficients) {
  Block<double> result{};
  for (int i = 0; i < 64; ++i) {
    for (int j = 0; j < 64; ++j) {
      // The roles are the reverse of those in forwardOf: i is the place and j the frequency.
      result[i] += coefficients[j] * cosine(i / 8, j / 8) * cosine(i % 8, j % 8);
    }
  }
  return result;
}

// Both bounds can occur. They must fit into int16_t, because the cast below would change larger
// numbers silently.
Block<int16_t> randomBlock(int lowest, int highest) {
  Block<int16_t> block;
  std::uniform_int_distribution<int> numbers(lowest, highest);
  for (int16_t& element : block) element = static_cast<int16_t>(numbers(randomEngine()));
  return block;
}

template <typename T>
void expectNear(const Block<T>& found, const Block<double>& expected, double error) {
  // ASSERT leaves only this function at the first wrong element. The calling test goes on.
  for (int i = 0; i < 64; ++i) ASSERT_NEAR(found[i], expected[i], error) << "element " << i;
}

TEST(Dct8x8, IsCloseToTheCosineTransform) {
  for (int i = 0; i < 200; ++i) {
    const Block<int16_t> samples = randomBlock(-256, 255);
    Block<int16_t> coefficients, back;
    EXPECT_EQ(nuqiDCT8x8Fwd_16s_C1(samples.data(), coefficients.data()), nuqOk);
    // Rounding to integers alone can cost 0.5, so 0.2 remain for the errors of the fixed-point
    // steps.
    expectNear(coefficients, forwardOf(samples), 0.7);
    EXPECT_EQ(nuqiDCT8x8Inv_16s_C1(coefficients.data(), back.data()), nuqOk);
    // The reference starts from the rounded coefficients, not from the samples, so errors of the
    // forward transform don't count here.
    expectNear(back, inverseOf(coefficients), 0.7);
    EXPECT_EQ(nuqiDCT8x8Inv_A10_16s_C1(coefficients.data(), back.data()), nuqOk);
    expectNear(back, inverseOf(coefficients), 1.2);

    Block<float> floats, transformed, restored;
    std::copy(samples.begin(), samples.end(), floats.begin());
    EXPECT_EQ(nuqiDCT8x8Fwd_32f_C1(floats.data(), transformed.data()), nuqOk);
    expectNear(transformed, forwardOf(samples), 2e-3);
    EXPECT_EQ(nuqiDCT8x8Inv_32f_C1(transformed.data(), restored.data()), nuqOk);
    expectNear(restored, inverseOf(transformed), 1e-3);
    // This overwrites transformed, so it has to follow the comparison that still needs the
    // coefficients. Afterwards both arrays must hold the same bits.
    EXPECT_EQ(nuqiDCT8x8Inv_32f_C1I(transformed.data()), nuqOk);
    EXPECT_EQ(transformed, restored);
  }
}

TEST(Dct8x8, ResultsOfFloatsAreFixedToTheLastBit) {
  // Each row of the image is one block. Without gaps between the rows, block i starts at element
  // 64 * i.
  TestImage<float> blocks({64, 50, Placement::Contiguous}, 1), dst = blocks;
  fillReproducibly(blocks);
  Checksum checksum;
  for (auto transform : {nuqiDCT8x8Fwd_32f_C1, nuqiDCT8x8Inv_32f_C1}) {
    for (int i = 0; i < 50; ++i) transform(blocks.pixels() + 64 * i, dst.pixels() + 64 * i);
    checksum.add(dst);
  }
  EXPECT_EQ(checksum.value(), 506562259);
}

// Scalar code with exactly the steps that determine every bit, for one column or row after the
// other.
namespace plain {

// Clamps to the range of int16_t, as saturating 16-bit instructions do. For example, add(30000,
// 10000) gives 32767.
int sat(int64_t a) {
  return static_cast<int>(std::clamp<int64_t>(a, -32768, 32767));
}
int add(int a, int b) {
  return sat(a + b);
}
int sub(int a, int b) {
  return sat(a - b);
}
// Keeps the upper half of a 32-bit product. The shift rounds down, also for negative numbers:
// mul(-1, 13036) is -1, not 0.
int mul(int a, int factor) {
  return static_cast<int>((int64_t{a} * factor) >> 16);
}
// For factors of a half or more. The constant is 65536 less, and the value itself is added.
int mulLarge(int a, int factor) {
  // With the factor -21746, which stands for 43790 / 65536 = 0.668, the value 100 gives -34 + 100
  // = 66. The final sum saturates.
  return add(mul(a, factor), a);
}
int shl(int a, int bits) {
  // Unlike add and sub, this wraps around: shl(4096, 3) is -32768. The multiplication stands in
  // for a shift of a possibly negative number.
  return static_cast<int16_t>(a * (1 << bits));
}

// Tangents of 22.5, 11.25 and 33.75 degrees, times 65536. The last one is greater than a half and
// stored for mulLarge, the others are meant for mul.
constexpr int tangent22 = 27146, tangent11 = 13036, tangent34 = -21746;

const int* rowFactors(int row) {
  static constexpr int factors[4][8] = {
      {0, 22725, 21407, 19266, 16384, 12873, 8867, 4520},
      {0, 31521, 29692, 26722, 22725, 17855, 12299, 6270},
      {0, 29692, 27969, 25172, 21407, 16819, 11585, 5906},
      {0, 26722, 25172, 22654, 19266, 15137, 10426, 5315}};
  // Rows 0 and 4 share the first line, 1 and 7 the second, 2 and 6 the third, 3 and 5 the last.
  // The column steps multiply by tangents and so leave out a cosine per row, which these factors
  // contain: 31521 / 22725 = 1.387 is sqrt(2) * cos(pi / 16). Element 0 of a line is not used.
  return factors[std::min(row, 8 - row) % 4];
}

// Columns come first, then rows. The order can't be exchanged, because each pass rounds and
// saturates in its own way and rowFactors corrects the scale that the column pass leaves in each
// row.
Block<int16_t> forward(Block<int16_t> b) {
  for (int c = 0; c < 8; ++c) {
    int16_t* const x = b.data() + c;
    const auto pair = [&](int i, bool isSum, int bits) {
      return shl(isSum ? add(x[8 * i], x[8 * (7 - i)]) : sub(x[8 * i], x[8 * (7 - i)]), bits);
    };
    const int t0 = pair(0, true, 3), t1 = pair(1, true, 3), t2 = pair(2, true, 3);
    // The differences t5 and t6 are shifted by one bit more, because the factor 23170 / 65536 =
    // 0.3536 below is only half of sqrt(0.5).
    const int t3 = pair(3, true, 3), t4 = pair(3, false, 3), t5 = pair(2, false, 4);
    const int t6 = pair(1, false, 4), t7 = pair(0, false, 3);
    const int a0 = add(t0, t3), a3 = sub(t0, t3), a1 = add(t1, t2), a2 = sub(t1, t2);
    // Setting the lowest bit raises even values by one and leaves odd ones alone, so even a
    // product of 0 becomes 1. These bits can decide later roundings and must be kept for exact
    // results.
    const int m0 = mul(sub(t6, t5), 23170), m1 = mul(add(t6, t5), 23170) | 1;
    const int e1 = add(t7, m1), e4 = sub(t7, m1), e2 = add(t4, m0), e3 = sub(t4, m0);
    const int y[] = {
        add(a0, a1),
        add(e1, mul(e2, tangent11)) | 1,
        add(a3, mul(a2, tangent22)) | 1,
        sub(e4, mulLarge(e3, tangent34)),
        sub(a0, a1),
        add(mulLarge(e4, tangent34), e3),
        sub(mul(a3, tangent22), a2) | 1,
        sub(mul(e1, tangent11), e2)};
    for (int i = 0; i < 8; ++i) x[8 * i] = static_cast<int16_t>(y[i]);
  }
  for (int v = 0; v < 8; ++v) {
    int16_t* const x = b.data() + 8 * v;
    const int* const c = rowFactors(v);
    int64_t s[4], d[4];
    for (int i = 0; i < 4; ++i) s[i] = add(x[i], x[7 - i]), d[i] = sub(x[i], x[7 - i]);
    const int64_t sums[] = {
        c[4] * (s[0] + s[1] + s[2] + s[3]),
        c[1] * d[0] + c[3] * d[1] + c[5] * d[2] + c[7] * d[3],
        c[2] * (s[0] - s[3]) + c[6] * (s[1] - s[2]),
        c[3] * d[0] - c[7] * d[1] - c[1] * d[2] - c[5] * d[3],
        c[4] * (s[0] - s[1] - s[2] + s[3]),
        c[5] * d[0] - c[1] * d[1] + c[7] * d[2] + c[3] * d[3],
        c[6] * (s[0] - s[3]) - c[2] * (s[1] - s[2]),
        c[7] * d[0] - c[5] * d[1] + c[3] * d[2] - c[1] * d[3]};
    for (int u = 0; u < 8; ++u) {
      // Adding half of 2^20 rounds to the nearest integer. The cast comes after the addition and
      // before the shift, so sums beyond 32 bits wrap around instead of saturating.
      x[u] = static_cast<int16_t>(static_cast<int32_t>(sums[u] + (1 << 19)) >> 20);
    }
  }
  return b;
}

// Rows come first here, then columns. The row pass keeps extra bits of precision, which the last
// shift by 6 removes.
Block<int16_t> inverse(Block<int16_t> b) {
  // Added before the shift by 11. In row 0, 65536 >> 11 is 32, half of the final divisor 64. It
  // reaches all samples through r0 and turns the last shift into rounding. In row 4, 1024 is half
  // of 2048.
  constexpr int rounding[] = {65536, 2901, 2260, 1704, 1024, 455, 512, 373};
  for (int v = 0; v < 8; ++v) {
    int16_t* const x = b.data() + 8 * v;
    const int* const c = rowFactors(v);
    const int64_t x0 = x[0], x1 = x[1], x2 = x[2], x3 = x[3], x4 = x[4], x5 = x[5], x6 = x[6],
                  x7 = x[7];
    const int64_t even[] = {
        c[4] * (x0 + x4) + c[2] * x2 + c[6] * x6, c[4] * (x0 - x4) + c[6] * x2 - c[2] * x6,
        c[4] * (x0 - x4) - c[6] * x2 + c[2] * x6, c[4] * (x0 + x4) - c[2] * x2 - c[6] * x6};
    const int64_t odd[] = {c[1] * x1 + c[3] * x3 + c[5] * x5 + c[7] * x7,
                           c[3] * x1 - c[7] * x3 - c[1] * x5 - c[5] * x7,
                           c[5] * x1 - c[1] * x3 + c[7] * x5 + c[3] * x7,
                           c[7] * x1 - c[5] * x3 + c[3] * x5 - c[1] * x7};
    const auto finish = [](int64_t sum) {
      // Wraps to 32 bits first, then shifts, then saturates to 16 bits.
      return static_cast<int16_t>(sat(static_cast<int32_t>(sum) >> 11));
    };
    for (int k = 0; k < 4; ++k) {
      // Waves of even frequency are symmetric about the middle of the row and those of odd
      // frequency antisymmetric, so one sum and one difference give two mirrored samples.
      x[k] = finish(even[k] + odd[k] + rounding[v]);
      x[7 - k] = finish(even[k] - odd[k] + rounding[v]);
    }
  }
  for (int c = 0; c < 8; ++c) {
    int16_t* const x = b.data() + c;
    const int r0 = x[0], r1 = x[8], r2 = x[16], r3 = x[24], r4 = x[32], r5 = x[40], r6 = x[48],
              r7 = x[56];
    const int p17 = add(r1, mul(r7, tangent11)), m17 = sub(mul(r1, tangent11), r7);
    const int p35 = add(mulLarge(r5, tangent34), r3), m35 = sub(r5, mulLarge(r3, tangent34));
    const int g = sub(p17, p35), h = sub(m17, m35);
    const int p26 = add(r2, mul(r6, tangent22)), m26 = sub(mul(r2, tangent22), r6);
    const int p04 = add(r0, r4), m04 = sub(r0, r4);
    const int even[] = {add(p04, p26), add(m04, m26), sub(m04, m26), sub(p04, p26)};
    const int odd[] = {
        add(p17, p35), mulLarge(add(g, h), -19195), mulLarge(sub(g, h), -19195), add(m17, m35)};
    for (int i = 0; i < 4; ++i) {
      // The sum saturates before the shift, which limits samples to -512 to 511.
      x[8 * i] = static_cast<int16_t>(add(even[i], odd[i]) >> 6);
      x[8 * (7 - i)] = static_cast<int16_t>(sub(even[i], odd[i]) >> 6);
    }
  }
  return b;
}

}  // namespace plain

TEST(Dct8x8, MatchesScalarCodeAlsoBeyondItsRange) {
  // The last range covers all values of int16_t. The same random block serves as samples and as
  // coefficients.
  for (int range : {256, 2000, 32768}) {
    for (int i = 0; i < 100; ++i) {
      const Block<int16_t> block = randomBlock(-range, range - 1);
      Block<int16_t> found;
      nuqiDCT8x8Fwd_16s_C1(block.data(), found.data());
      ASSERT_EQ(found, plain::forward(block));
      nuqiDCT8x8Inv_16s_C1(block.data(), found.data());
      ASSERT_EQ(found, plain::inverse(block));
    }
  }
}

// Where 16-bit steps saturate, truncate and wrap around.
TEST(Dct8x8, HasKnownResultsAtTheEdgesOfItsRange) {
  const auto constant = [](int16_t value) {
    Block<int16_t> block;
    block.fill(value);
    return block;
  };
  const auto onlyFirst = [](int16_t value) {
    Block<int16_t> block{};
    block[0] = value;
    return block;
  };
  for (int value : {-256, -1, 0, 7, 255}) {
    Block<int16_t> block = constant(static_cast<int16_t>(value));
    nuqiDCT8x8Fwd_16s_C1I(block.data());
    // The first coefficient is eight times the mean. For -256, the row sum is -2^31 and just fits
    // into 32 bits.
    EXPECT_EQ(block, onlyFirst(static_cast<int16_t>(8 * value)));
    nuqiDCT8x8Inv_16s_C1I(block.data());
    EXPECT_EQ(block, constant(static_cast<int16_t>(value)));
  }
  Block<int16_t> block = constant(256);
  nuqiDCT8x8Fwd_16s_C1I(block.data());
  // The columns give 16384, pairs of which saturate at 32767. Then 4 * 32767 * 16384 + 2^19
  // exceeds 2^31 - 1, wraps around, and ends as -2048 instead of 2048.
  EXPECT_EQ(block[0], -2048);
  // 2047 becomes 2047 * 8 + 32 = 16408 after the rows, and 16408 >> 6 is 256. 8000 would become
  // 64032, saturates at 32767, and gives 511.
  const std::pair<int16_t, int16_t> inverses[] = {{2047, 256}, {8000, 511}};
  for (const auto& [coefficient, sample] : inverses) {
    block = onlyFirst(coefficient);
    nuqiDCT8x8Inv_16s_C1I(block.data());
    EXPECT_EQ(block, constant(sample));
  }
  // The A10 variant has to deliver the full 8000 / 8 here.
  block = onlyFirst(8000);
  nuqiDCT8x8Inv_A10_16s_C1I(block.data());
  EXPECT_EQ(block, constant(1000));
}

TEST(Dct8x8, UsesOnlyTheCoefficientsInTheCorner) {
  for (int side : {2, 4}) {
    Block<int16_t> block = randomBlock(-300, 300), corner{}, expected, found;
    // Only the reference gets a cleared block. The functions under test see nonzero numbers
    // outside the corner and must ignore them.
    for (int i = 0; i < 64; ++i) corner[i] = i / 8 < side && i % 8 < side ? block[i] : 0;
    nuqiDCT8x8Inv_16s_C1(corner.data(), expected.data());
    (side == 2 ? nuqiDCT8x8Inv_2x2_16s_C1 : nuqiDCT8x8Inv_4x4_16s_C1)(block.data(), found.data());
    EXPECT_EQ(found, expected);
  }
}

TEST(Dct8x8, ComputesMeansOfPartsOfTheBlock) {
  for (int i = 0; i < 100; ++i) {
    Block<int16_t> coefficients;
    nuqiDCT8x8Fwd_16s_C1(randomBlock(-200, 200).data(), coefficients.data());
    const Block<double> whole = inverseOf(coefficients);
    for (int side : {2, 4}) {
      Block<int16_t> block = coefficients;
      (side == 2 ? nuqiDCT8x8To2x2Inv_16s_C1I : nuqiDCT8x8To4x4Inv_16s_C1I)(block.data());
      const int size = 8 / side;
      for (int j = 0; j < side * side; ++j) {
        double mean = 0;
        for (int k = 0; k < size * size; ++k) {
          // Part j starts at row j / side * size and column j % side * size. For side 2, part 3
          // starts at row 4 and column 4, which is element 36.
          mean +=
              whole[(j / side * size + k / size) * 8 + j % side * size + k % size] / (size * size);
        }
        ASSERT_NEAR(block[j], mean, 0.8) << "part " << j << " of " << side << " x " << side;
      }
      // The results are packed at the front, and the rest of the block must keep its coefficients.
      for (int j = side * side; j < 64; ++j) EXPECT_EQ(block[j], coefficients[j]);
    }
  }
}

TEST(Dct8x8, PartsAndLargeRangesAreFixedToTheLastBit) {
  TestImage<int16_t> blocks({64, 200, Placement::Contiguous}, 1);
  fillReproducibly(blocks);
  Checksum checksum;
  for (int i = 0; i < 200; ++i) {
    const int16_t* const block = blocks.pixels() + 64 * i;
    // Zeroed, because all 64 elements enter the checksum, including those that a function may
    // leave alone.
    Block<int16_t> dst{};
    Block<uint8_t> samples;
    for (auto inverse :
         {nuqiDCT8x8Inv_A10_16s_C1, nuqiDCT8x8To2x2Inv_16s_C1, nuqiDCT8x8To4x4Inv_16s_C1}) {
      inverse(block, dst.data());
      for (int16_t sample : dst) checksum.add(sample);
    }
    // With a shift of 32700, samples above 67 push the sum beyond the range of int16_t.
    nuqiDCT8x8InvLSClip_16s8u_C1R(block, samples.data(), 8, 32700, 3, 250);
    for (uint8_t sample : samples) checksum.add(sample);
  }
  EXPECT_EQ(checksum.value(), 442668338);
}

TEST(Dct8x8, ReadsAndWritesImages) {
  TestImage<uint8_t> samples({8, 8, Placement::EndsAtGuard}, 1), back = samples;
  TestImage<int16_t> wide({8, 8, Placement::EndsAtGuard}, 1);
  Block<int16_t> shifted, coefficients, expected;
  for (int i = 0; i < 64; ++i) {
    wide.set(i % 8, i / 8, 0, samples.at(i % 8, i / 8));
    shifted[i] = static_cast<int16_t>(samples.at(i % 8, i / 8) - 128);
  }
  // The level shift of -128 must act like subtracting 128 from each sample before the transform.
  nuqiDCT8x8Fwd_16s_C1(shifted.data(), expected.data());
  EXPECT_EQ(nuqiDCT8x8FwdLS_8u16s_C1R(samples.pixels(), samples.step(), coefficients.data(), -128),
            nuqOk);
  EXPECT_EQ(coefficients, expected);

  Block<int16_t> inverse;
  nuqiDCT8x8Inv_16s_C1(coefficients.data(), inverse.data());
  TestImage<uint8_t> clipped = back;
  for (int i = 0; i < 64; ++i) {
    clipped.set(i % 8, i / 8, 0, static_cast<uint8_t>(std::clamp(inverse[i] + 128, 16, 235)));
  }
  EXPECT_EQ(
      nuqiDCT8x8InvLSClip_16s8u_C1R(coefficients.data(), back.pixels(), back.step(), 128, 16, 235),
      nuqOk);
  EXPECT_SAME_IMAGE(back, clipped);

  Block<int16_t> fromBytes, fromWords;
  nuqiDCT8x8Fwd_8u16s_C1R(samples.pixels(), samples.step(), fromBytes.data());
  nuqiDCT8x8Fwd_16s_C1R(wide.pixels(), wide.step(), fromWords.data());
  EXPECT_EQ(fromBytes, fromWords);
  // This overwrites wide, which was a source until here.
  EXPECT_EQ(nuqiDCT8x8Inv_16s_C1R(coefficients.data(), wide.pixels(), wide.step()), nuqOk);
  for (int i = 0; i < 64; ++i) EXPECT_EQ(wide.at(i % 8, i / 8), inverse[i]);

  EXPECT_EQ(nuqiDCT8x8Inv_16s8u_C1R(coefficients.data(), back.pixels(), 0), nuqErrStep);
  // The step is wrong as well, so this shows that null pointers are reported before steps.
  EXPECT_EQ(nuqiDCT8x8Inv_16s8u_C1R(nullptr, back.pixels(), 0), nuqErrNullPointer);
}

TEST(Zigzag, GoesUpAndDownTheDiagonals) {
  Block<int16_t> natural, sorted;
  // As each element holds its own index, sorted lists the order of reading: 1 is right of the
  // start, 8 is below it, and 16, 9, 2 run up the next diagonal.
  for (int i = 0; i < 64; ++i) natural[i] = static_cast<int16_t>(i);
  EXPECT_EQ(nuqiZigzagFwd8x8_16s_C1(natural.data(), sorted.data()), nuqOk);
  const int16_t first[] = {0, 1, 8, 16, 9, 2, 3, 10, 17, 24}, last[] = {61, 54, 47, 55, 62, 63};
  EXPECT_TRUE(std::equal(std::begin(first), std::end(first), sorted.begin()));
  EXPECT_TRUE(std::equal(std::begin(last), std::end(last), sorted.end() - 6));
  // Runs in place, so the function must not overwrite elements that it has yet to read.
  EXPECT_EQ(nuqiZigzagInv8x8_16s_C1(sorted.data(), sorted.data()), nuqOk);
  EXPECT_EQ(sorted, natural);
}

}  // namespace
}  // namespace nuqi::test
