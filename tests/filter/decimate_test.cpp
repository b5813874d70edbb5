/*
 * Compares the decimating row and column filters with a plain integer model of them. A table gives
 * the source period, the results per period and the weights of each result; expectDecimated()
 * turns it into an image just large enough for the sums, computes the expected pixels and runs the
 * filter. Both directions share the table and the model, and only the axis of the weights changes.
 * The other tests cover saturation and argument checks.
 */
#include <nuqi/decimate.h>

#include "tests/support/test_image.h"

namespace nuqi::test {
namespace {

// A period of source pixels yields a fixed number of results, and each result has its own phase.
// The field first is the offset of its first weight from the start of the period, so -4 reaches
// four pixels back.
struct Ratio {
  int pixels, results;
  struct {
    int first;
    std::vector<int> weights;
  } phases[7];
};

// The ratio's enumerator is the index, so the order has to match the enumeration. Each set of
// weights sums to 256, which the shift by 8 divides out, so even areas keep their value.
const Ratio ratios[] = {
    {2, 1, {{-4, {2, -6, -15, 33, 114, 114, 33, -15, -6, 2}}}},
    {5,
     3,
     {{-4, {1, -2, -18, 49, 151, 92, -10, -9, 2}},
      {-2, {2, -9, -10, 92, 151, 49, -18, -2, 1}},
      {0, {1, -16, 13, 130, 130, 13, -16, 1}}}},
    {3, 2, {{-3, {2, -18, 27, 163, 102, -16, -5, 1}}, {-2, {1, -5, -16, 102, 163, 27, -18, 2}}}},
    {10,
     7,
     {{-3, {3, -17, 25, 171, 94, -20, -1, 1}},
      {-2, {1, -5, -15, 119, 160, 7, -13, 2}},
      {0, {2, -21, 46, 180, 70, -22, 1}},
      {1, {2, -9, -6, 141, 141, -6, -9, 2}},
      {3, {1, -22, 70, 180, 46, -21, 2}},
      {4, {2, -13, 7, 160, 119, -15, -5, 1}},
      {5, {1, -1, -20, 94, 171, 25, -17, 3}}}},
    {4,
     3,
     {{-3, {2, -15, 22, 187, 81, -23, 2}},
      {-2, {1, -4, -14, 145, 145, -14, -4, 1}},
      {0, {2, -23, 81, 187, 22, -15, 2}}}},
};

// Checks one direction. The source only has the pixels that the sums need; beyond them lies an
// unreadable page.
void expectDecimated(NuqDecimateRatio fraction, int length, int other, Placement placement,
                     bool isRow) {
  const auto& [pixels, results, phases] = ratios[fraction];
  const int resultLength = length / pixels * results, before = -phases[0].first;
  const auto& last = phases[results - 1];
  // The last phase of the last period reaches furthest. For 2:1 and a length of 10, this is 4 + 8
  // - 4 + 10 = 18 pixels. The formula needs at least one whole period, so callers pass lengths
  // from 10 on.
  const int sourceLength =
      before + (length / pixels - 1) * pixels + last.first + static_cast<int>(last.weights.size());
  const auto geometry = [&](int along) {
    return isRow ? Geometry{along, other, placement} : Geometry{other, along, placement};
  };
  TestImage<uint8_t> src(geometry(sourceLength), 1), dst(geometry(resultLength), 1);
  TestImage<uint8_t> expected = dst;
  expected.forEach([&, &phases = phases, results = results, pixels = pixels](int x, int y, int) {
    const int result = isRow ? x : y;
    const auto& [first, weights] = phases[result % results];
    int sum = 0, place = before + result / results * pixels + first;
    for (int weight : weights) {
      sum += weight * (isRow ? src.at(place, y) : src.at(x, place));
      ++place;
    }
    expected.set(x, y, 0, static_cast<uint8_t>(std::clamp((sum + 128) >> 8, 0, 255)));
  });
  const uint8_t* const start = src.pixels() + int64_t{before} * (isRow ? 1 : src.step());
  const auto call = isRow ? nuqiDecimateFilterRow_8u_C1R : nuqiDecimateFilterColumn_8u_C1R;
  EXPECT_EQ(call(start, src.step(), isRow ? NuqSize{length, other} : NuqSize{other, length},
                 dst.pixels(), dst.step(), fraction),
            nuqOk);
  ASSERT_SAME_IMAGE(dst, expected) << "ratio " << fraction << ", " << length << " pixels";
}

TEST(Decimate, ComputesWeightedSums) {
  for (NuqDecimateRatio fraction = nuqDecimate1by2; fraction <= nuqDecimate3by4; ++fraction) {
    for (Placement placement : {Placement::EndsAtGuard, Placement::StartsAtGuard,
                                Placement::OddAddress, Placement::Contiguous}) {
      for (int length : {10, 11, 19, 20, 37, 64, 80, 250}) {
        expectDecimated(fraction, length, 3, placement, true);
        if (length < 64) expectDecimated(fraction, length, 45, placement, false);
      }
      for (int width : {1, 31, 32}) expectDecimated(fraction, 20, width, placement, false);
    }
  }
}

// The largest sums have white pixels under all positive weights, the smallest ones under all
// negative weights.
TEST(Decimate, SaturatesTheLargestSums) {
  for (NuqDecimateRatio fraction = nuqDecimate1by2; fraction <= nuqDecimate3by4; ++fraction) {
    const auto& [pixels, results, phases] = ratios[fraction];
    for (int phase = 0; phase < results; ++phase) {
      for (bool isWhite : {true, false}) {
        uint8_t src[64] = {}, row[8], column[8];
        // For 2:1 the positive weights sum to 298, so white pixels under them give (298 * 255 +
        // 128) >> 8 = 297, which has to clamp to 255.
        for (size_t i = 0; i < phases[phase].weights.size(); ++i) {
          src[8 + phases[phase].first + i] = (phases[phase].weights[i] > 0) == isWhite ? 255 : 0;
        }
        nuqiDecimateFilterRow_8u_C1R(src + 8, 64, {pixels, 1}, row, 8, fraction);
        nuqiDecimateFilterColumn_8u_C1R(src + 8, 1, {1, pixels}, column, 1, fraction);
        EXPECT_EQ(row[phase], isWhite ? 255 : 0);
        EXPECT_EQ(column[phase], isWhite ? 255 : 0);
      }
    }
  }
}

TEST(Decimate, ChecksItsArgumentsInOrder) {
  const uint8_t src[32] = {};
  uint8_t dst[8] = {7};
  for (const auto call : {nuqiDecimateFilterRow_8u_C1R, nuqiDecimateFilterColumn_8u_C1R}) {
    // Up to the ratio, each call mends the argument reported before it and leaves later ones
    // wrong, which pins the order.
    EXPECT_EQ(call(src, 0, {0, 0}, nullptr, 0, 5), nuqErrNullPointer);
    EXPECT_EQ(call(src, 1, {0, 0}, dst, 0, 5), nuqErrStep);
    EXPECT_EQ(call(src, 1, {0, 1}, dst, 1, 5), nuqErrSize);
    EXPECT_EQ(call(src, 1, {1, 1}, dst, 1, 5), nuqErrDecimateRatio);
    EXPECT_EQ(call(src, 1, {1, 1}, dst, 1, -1), nuqErrDecimateRatio);
    // Sources shorter than a period give no results.
    EXPECT_EQ(call(src, 1, {9, 9}, dst, 1, nuqDecimate7by10), nuqOk);
    // The initial 7 survives only if nothing was written.
    EXPECT_EQ(dst[0], 7);
  }
}

}  // namespace
}  // namespace nuqi::test
