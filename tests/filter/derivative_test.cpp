/*
 * Checks border-aware derivative filters by recomputing their results. Integer results are exact,
 * so they come from one product of taps with saturation. Float results depend on rounding, so
 * tables of formulas record the order of the sums, and FloatRule picks a formula for each pixel
 * from the region's size, the border type and whether the call is in place. It sums along rows
 * first and then down columns, except in some regions with all neighbours in memory, where the
 * passes swap. The Roberts filters subtract one diagonal neighbour and need no tables. The last
 * tests cover buffer sizes and argument checks.
 */
#include <nuqi/derivative.h>

#include <cmath>
#include <functional>

#include "tests/support/exact_buffer.h"
#include "tests/support/neighbourhood.h"

namespace nuqi::test {
namespace {

// All placements with even steps; odd ones are rejected.
const std::vector<Placement> placements = {
    Placement::EndsAtGuard, Placement::StartsAtGuard, Placement::Contiguous, Placement::BottomUp};

// ---- Integers: products of two sets of taps -----------------------------------------------------

template <typename T>
void expectProduct(const char* name, const std::vector<int>& across, const std::vector<int>& down,
                   Callable<NuqStatus(Neighbourhood<T>&, TestImage<int16_t>&, int mask)> call) {
  const int side = static_cast<int>(across.size()), reach = side / 2;
  expectFiltered<T, int16_t>(
      {.mask = {side, side}, .name = name + std::to_string(side), .placements = placements},
      [&](const auto& at, int x, int y, int c) {
        int sum = 0;
        for (int j = 0; j < side; ++j) {
          for (int i = 0; i < side; ++i) {
            sum += across[i] * down[j] * at(x + i - reach, y + j - reach, c);
          }
        }
        // Needed for 16-bit sources, where a 3 x 3 Sobel sum can reach 4 * 65535 = 262140. Sums of
        // 8-bit pixels fit, as the largest is 16 * 3 * 255 = 12240.
        return std::clamp(sum, -32768, 32767);
      },
      [&](auto& src, auto& dst) { return call(src, dst, side * 11); });
}

// Makes the work buffer from the size that the query reports, so the query and the filter are
// tested as a pair. The width of T selects the source type; results are 16-bit in either case.
#define EXPECT_PRODUCT(name, code, T, across, down)                                        \
  expectProduct<T>(#name " " #code " ", across, down, [](auto& src, auto& dst, int mask) { \
    int32_t size = 0;                                                                      \
    EXPECT_EQ(nuqiFilter##name##BorderGetBufferSize(                                       \
                  dst.size(), mask, sizeof(T) == 1 ? nuqDataType8u : nuqDataType16s,       \
                  nuqDataType16s, 1, &size),                                               \
              nuqOk);                                                                      \
    ExactBuffer buffer(size);                                                              \
    return nuqiFilter##name##Border_##code##_C1R(                                          \
        src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), mask, src.type(),  \
        src.value()[0], buffer.data());                                                    \
  });

using Taps = std::vector<int>;

TEST(Derivative, OfIntegersIsExact) {
  // A falling set gives left minus right, a rising one right minus left or bottom minus top.
  // SobelVert and PrewittVert fall across, while SobelNegVert and ScharrVertMask rise, so the same
  // edge gives them opposite signs.
  const Taps smooth = {1, 2, 1}, falls = {1, 0, -1}, rises = {-1, 0, 1}, curve = {1, -2, 1};
  const Taps smooth5 = {1, 4, 6, 4, 1}, falls5 = {1, 2, 0, -2, -1}, rises5 = {-1, -2, 0, 2, 1};
  const Taps curve5 = {1, 0, -2, 0, 1}, box = {1, 1, 1}, scharr = {3, 10, 3};
  EXPECT_PRODUCT(SobelHoriz, 8u16s, uint8_t, smooth, rises);
  EXPECT_PRODUCT(SobelHoriz, 8u16s, uint8_t, smooth5, rises5);
  EXPECT_PRODUCT(SobelHoriz, 16s, int16_t, smooth, rises);
  EXPECT_PRODUCT(SobelHoriz, 16s, int16_t, smooth5, rises5);
  EXPECT_PRODUCT(SobelVert, 8u16s, uint8_t, falls, smooth);
  EXPECT_PRODUCT(SobelVert, 8u16s, uint8_t, falls5, smooth5);
  EXPECT_PRODUCT(SobelVert, 16s, int16_t, falls, smooth);
  EXPECT_PRODUCT(SobelVert, 16s, int16_t, falls5, smooth5);
  EXPECT_PRODUCT(SobelNegVert, 8u16s, uint8_t, rises, smooth);
  EXPECT_PRODUCT(SobelNegVert, 8u16s, uint8_t, rises5, smooth5);
  EXPECT_PRODUCT(SobelHorizSecond, 8u16s, uint8_t, smooth, curve);
  EXPECT_PRODUCT(SobelHorizSecond, 8u16s, uint8_t, smooth5, curve5);
  EXPECT_PRODUCT(SobelVertSecond, 8u16s, uint8_t, curve, smooth);
  EXPECT_PRODUCT(SobelVertSecond, 8u16s, uint8_t, curve5, smooth5);
  EXPECT_PRODUCT(PrewittHoriz, 8u16s, uint8_t, box, rises);
  EXPECT_PRODUCT(PrewittHoriz, 16s, int16_t, box, rises);
  EXPECT_PRODUCT(PrewittVert, 8u16s, uint8_t, falls, box);
  EXPECT_PRODUCT(PrewittVert, 16s, int16_t, falls, box);
  EXPECT_PRODUCT(ScharrHorizMask, 8u16s, uint8_t, scharr, rises);
  EXPECT_PRODUCT(ScharrHorizMask, 16s, int16_t, scharr, rises);
  EXPECT_PRODUCT(ScharrVertMask, 8u16s, uint8_t, rises, scharr);
  EXPECT_PRODUCT(ScharrVertMask, 16s, int16_t, rises, scharr);
}

// The results of 8u images are wider than their pixels, so these can't be filtered in place. Such a
// call still writes nothing outside the region.
TEST(Derivative, OfBytesWritesNothingOutsideTheRegionInPlace) {
  for (NuqMaskSize mask : {nuqMask3x3, nuqMask5x5}) {
    // Source and destination share address and step, but a row of results takes twice the bytes of
    // a row of pixels. The values aren't compared; the guard behind the image is there for stray
    // writes.
    TestImage<int16_t> image({9000, 3, Placement::EndsAtGuard}, 1);
    int32_t size = 0;
    EXPECT_EQ(nuqiFilterSobelHorizBorderGetBufferSize(
                  image.size(), mask, nuqDataType8u, nuqDataType16s, 1, &size),
              nuqOk);
    ExactBuffer buffer(size);
    EXPECT_EQ(nuqiFilterSobelHorizBorder_8u16s_C1R(
                  reinterpret_cast<const uint8_t*>(image.pixels()), image.step(), image.pixels(),
                  image.step(), image.size(), mask, nuqBorderReplicate, 0, buffer.data()),
              nuqOk);
  }
}

// ---- Floats: the order of every sum -------------------------------------------------------------

float fma(float a, float b, float c) {
  // Lets formulas pass integer factors. With an int argument std::fma would compute in double, but
  // here each factor becomes a float first and the result is rounded once to float.
  return std::fma(a, b, c);
}

// Formulas compute a sum from the values around a pixel (s) and the border's constant (c).
using Formula = std::function<float(const float* s, float c)>;
#define F(expression) \
  []([[maybe_unused]] const float* s, [[maybe_unused]] float c) -> float { return expression; }

// The summation orders of taps that are applied along rows.
struct Across {
  Formula first, second;  // groups of eight pixels alternate
  // For the first and last pixel of a row, beside pixels in memory and beside constant, mirrored
  // and replicated borders. s points to the first or last pixel. The inner formulas are for the
  // pixels next to these, under 5 x 5 masks.
  Formula left[4], right[4];
  // Here s still points to the border pixel, so the centre is s[1] on the left and s[-1] on the
  // right. Three taps leave these empty, since only the outermost pixel reaches past the edge.
  Formula innerLeft[4] = {}, innerRight[4] = {};
  // The sum of the taps, used for rows that consist of the border's constant. Differences leave it
  // at 0.
  float total = 0;
};

// Taps 1, 2, 1. The order matters: with s[0] = 8388608 and 1 on both sides, the first formula
// rounds 16777217 down to 16777216 twice, while the second adds 2 at once and gives 16777218. The
// edge formulas fold the border in. On the left, a mirrored neighbour equals s[1], hence (s[0] +
// s[1]) * 2, and a replicated one equals s[0], hence the factor 3.
const Across smooth3 = {
    F(fma(2, s[0], s[1]) + s[-1]),
    F(fma(2, s[0], s[-1] + s[1])),
    {F(fma(2, s[0], s[-1]) + s[1]), F(fma(2, s[0], s[1]) + c), F((s[0] + s[1]) * 2),
     F(fma(3, s[0], s[1]))},
    {F(fma(2, s[0], s[-1]) + s[1]), F(fma(2, s[0], c + s[-1])), F((s[-1] + s[0]) * 2),
     F(fma(3, s[0], s[-1]))},
    {},
    {},
    4};
// Taps 1, 4, 6, 4, 1. Beyond the first pixel lie two border values with weights 4 and 1, so a
// constant counts 5 times and a replicated pixel 6 + 4 + 1 = 11 times. For the pixel next to it
// just one value is outside, which gives 7 when mirrored and 5 when replicated. The last steps for
// a constant on the right run in double.
const Across smooth5 = {
    F(fma(4, s[-1] + s[1], s[2]) + fma(6, s[0], s[-2])),
    F(fma(4, s[-1] + s[1], fma(6, s[0], s[-2] + s[2]))),
    {F(fma(6, s[0], fma(4, s[-1] + s[1], s[2] + s[-2]))),
     F(fma(6, s[0], fma(4, s[1], fma(5, c, s[2])))), F(fma(6, s[0], fma(2, s[2], 8 * s[1]))),
     F(fma(11, s[0], fma(4, s[1], s[2])))},
    {F(fma(6, s[0], fma(4, s[-1] + s[1], s[-2] + s[2]))),
     F(static_cast<float>(
         std::fma(double(s[0]), 6.0, double(5 * c) + double(fma(4, s[-1], s[-2]))))),
     F(fma(6, s[0], fma(2, s[-2], 8 * s[-1]))), F(fma(11, s[0], fma(4, s[-1], s[-2])))},
    {F(fma(4, s[2] + s[0], fma(6, s[1], s[-1] + s[3]))),
     F(fma(4, s[2] + s[0], fma(6, s[1], c + s[3]))), F(fma(4, s[2] + s[0], fma(7, s[1], s[3]))),
     F(fma(5, s[0], fma(6, s[1], fma(4, s[2], s[3]))))},
    {F(fma(6, s[-1], fma(4, s[-2] + s[0], s[-3] + s[1]))),
     F(fma(6, s[-1], fma(4, s[-2] + s[0], c + s[-3]))),
     F(fma(4, s[-2] + s[0], fma(7, s[-1], s[-3]))),
     F(fma(5, s[0], fma(6, s[-1], fma(4, s[-2], s[-3]))))},
    16};
const Across curve3 = {
    F(fma(-2, s[0], s[1]) + s[-1]),
    F(fma(-2, s[0], s[-1] + s[1])),
    {F(fma(-2, s[0], s[-1]) + s[1]), F(fma(-2, s[0], c) + s[1]), F((s[1] - s[0]) * 2),
     F(s[1] - s[0])},
    {F(fma(-2, s[0], s[-1]) + s[1]), F(fma(-2, s[0], s[-1] + c)), F((s[-1] - s[0]) * 2),
     F(s[-1] - s[0])}};
// Taps 1, 0, -2, 0, 1. For the second pixel beside a mirrored left border, the value outside is
// s[1], the centre itself, so the sum shrinks to s[3] - s[1].
const Across curve5 = {
    F(fma(-2, s[0], s[2]) + s[-2]),
    F(fma(-2, s[0], s[-2] + s[2])),
    {F(fma(-2, s[0], s[-2]) + s[2]), F(fma(-2, s[0], c) + s[2]), F((s[2] - s[0]) * 2),
     F(s[2] - s[0])},
    {F(fma(-2, s[0], s[-2]) + s[2]), F(fma(-2, s[0], s[-2] + c)), F((s[-2] - s[0]) * 2),
     F(s[-2] - s[0])},
    {F(fma(-2, s[1], s[-1]) + s[3]), F(fma(-2, s[1], c) + s[3]), F(s[3] - s[1]),
     F(fma(-2, s[1], s[0]) + s[3])},
    {F(fma(-2, s[-1], s[-3]) + s[1]), F(fma(-2, s[-1], s[-3] + c)), F(s[-3] - s[-1]),
     F(fma(-2, s[-1], s[-3]) + s[0])}};
// Taps 1, 0, -1. A mirrored border puts the same pixel on both sides, so the difference is 0.
const Across fall3 = {F(s[-1] - s[1]),
                      F(s[-1] - s[1]),
                      {F(s[-1] - s[1]), F(c - s[1]), F(0), F(s[0] - s[1])},
                      {F(s[-1] - s[1]), F(s[-1] - c), F(0), F(s[-1] - s[0])}};
// Taps 1, 2, 0, -2, -1. The two ends round differently: a constant on the left is gathered into 3
// * c, while on the right it is subtracted from each pixel before the weights apply.
const Across fall5 = {
    F(fma(2, s[-1] - s[1], -s[2]) + s[-2]),
    F(fma(2, s[-1] - s[1], s[-2] - s[2])),
    {F(fma(2, s[-1] - s[1], s[-2] - s[2])), F(fma(-2, s[1], fma(3, c, -s[2]))), F(0),
     F(fma(3, s[0], -fma(2, s[1], s[2])))},
    {F(fma(2, s[-1] - s[1], s[-2] - s[2])), F(fma(2, s[-1] - c, s[-2] - c)), F(0),
     F(fma(2, s[-1] - s[0], s[-2] - s[0]))},
    {F(fma(2, s[0] - s[2], s[-1] - s[3])), F(fma(2, s[0] - s[2], c - s[3])),
     F(fma(2, s[0] - s[2], s[1] - s[3])), F(fma(3, s[0], -fma(2, s[2], s[3])))},
    {F(fma(2, s[-2] - s[0], s[-3] - s[1])), F(fma(2, s[-2] - s[0], s[-3] - c)),
     F(fma(2, s[-2] - s[0], s[-3] - s[-1])), F(fma(2, s[-2] - s[0], s[-3] - s[0]))}};
const Across box3 = {
    F((s[1] + s[0]) + s[-1]),
    F((s[-1] + s[0]) + s[1]),
    {F((s[0] + s[-1]) + s[1]), F((s[0] + s[1]) + c), F(fma(s[1], 2, s[0])), F(fma(s[0], 2, s[1]))},
    {F((s[-1] + s[0]) + s[1]), F((c + s[-1]) + s[0]), F(fma(s[-1], 2, s[0])),
     F(fma(s[0], 2, s[-1]))},
    {},
    {},
    3};
// Taps 3, 10, 3. Both groups of eight share one order. Under mirrored and replicated borders the
// left and right formulas aren't reflections of each other, as they differ in which product is
// fused and which is rounded first.
const Across scharr3 = {
    F(fma(s[0], 10, 3 * (s[-1] + s[1]))),
    F(fma(s[0], 10, 3 * (s[-1] + s[1]))),
    {F(fma(s[1] + s[-1], 3, 10 * s[0])), F(fma(s[1] + c, 3, 10 * s[0])), F(fma(s[0], 10, 6 * s[1])),
     F(fma(s[0], 13, 3 * s[1]))},
    {F(fma(s[-1] + s[1], 3, 10 * s[0])), F(fma(c + s[-1], 3, 10 * s[0])),
     F(fma(s[-1], 6, 10 * s[0])), F(fma(s[-1], 3, 13 * s[0]))},
    {},
    {},
    16};

// Zeros stay positive.
Across negative(const Across& taps) {
  // Subtracts from 0 because 0 - 0 is +0, where a unary minus would turn +0 into -0. Empty inner
  // formulas get wrapped too, and calling one would throw, but they are only used under 5 x 5
  // masks.
  const auto negate = [](const Formula& formula) -> Formula {
    return [=](const float* s, float c) { return 0 - formula(s, c); };
  };
  // The total is copied as it is, which fits the falling taps passed in, as theirs is 0.
  Across result = taps;
  result.first = negate(taps.first), result.second = negate(taps.second);
  for (int i = 0; i < 4; ++i) {
    result.left[i] = negate(taps.left[i]), result.right[i] = negate(taps.right[i]);
    result.innerLeft[i] = negate(taps.innerLeft[i]);
    result.innerRight[i] = negate(taps.innerRight[i]);
  }
  return result;
}
// Needs fall3 to be defined above it: globals of one file are initialised in the order of their
// definitions, and formulas are built at run time. The same holds for the filters below that copy
// parts of other tables.
const Across rise3 = negative(fall3);
const Across rise5 = [] {
  Across taps = negative(fall5);
  // Beside a constant border on the left the rising filter has an order of its own, with 3 * c
  // fused last, where the negated formula would fuse 2 * s[1] last.
  taps.left[1] = F(fma(-3, c, fma(2, s[1], s[2])));
  return taps;
}();

// The summation orders of a filter for floats, including those for small regions.
struct FloatFilter {
  int side;
  // Normally this condenses each row, border rows included, and down then combines the sums of 3
  // or 5 rows into a result.
  Across across;
  Formula down;
  Formula smallAcross, smallDown;
  Formula lastOfOddWidth;  // empty if it isn't a special case
  // For the last row if a mirrored border lies below it; it outranks the formula for the last
  // column.
  Formula lastUnderMirror;
  // For regions whose neighbours are all in memory. By default, these are the same.
  Across acrossSums = across;
  // Sums down the source's columns before acrossSums runs over those sums. The defaults copy
  // across and down, so both members have to stay behind them.
  Formula downFirst = down;
};

const Formula rise = F(s[1] - s[-1]), riseLarge = F(fma(2, s[1] - s[-1], s[2] - s[-2]));
const Formula twiceInMiddle = F(((s[-1] + s[0]) + s[0]) + s[1]);
const Formula curveSmall = F(((s[-1] - s[0]) - s[0]) + s[1]);
const Formula curveSmall5 = F(((s[-2] - s[0]) - s[0]) + s[2]);
// Below the last row a mirrored border repeats the values above it, so s[-1] and s[-2] stand for
// both sides and the sum is 6 * s[0] plus twice the same half.
const Formula mirrored5 = [](const float* s, float) {
  const float half = fma(4, s[-1], s[-2]);
  return fma(6, s[0], half) + half;
};
const Formula smallSmooth5 = F(fma(4, s[-1] + s[1], fma(6, s[0], s[-2])) + s[2]);

// In the last row, a mirrored border makes the sums above and below equal, so the difference is 0.
const FloatFilter sobelHoriz3 = {3, smooth3, rise, twiceInMiddle, rise, {}, F(0)};
const FloatFilter sobelHoriz5 = {5, smooth5, riseLarge, smallSmooth5, riseLarge, {}, F(0)};
const FloatFilter sobelVert3 = {
    3,
    fall3,
    smooth3.second,
    fall3.second,
    twiceInMiddle,
    F(((s[-1] + s[1]) + s[0]) + s[0]),
    twiceInMiddle};
const FloatFilter sobelVert5 = {
    5, fall5, smooth5.second, fall5.second, smallSmooth5, smooth5.second, mirrored5};
const FloatFilter sobelNegVert3 = {
    3,
    rise3,
    smooth3.second,
    rise3.second,
    twiceInMiddle,
    sobelVert3.lastOfOddWidth,
    twiceInMiddle};
const FloatFilter sobelNegVert5 = {
    5, rise5, smooth5.second, rise5.second, smallSmooth5, smooth5.second, mirrored5};
const FloatFilter sobelHorizSecond3 = {
    3, smooth3, curve3.second, twiceInMiddle, curveSmall, {}, curveSmall};
// Small regions need a row order of their own here: it is smooth5.first with s[-2] and s[2]
// swapped.
const FloatFilter sobelHorizSecond5 = {
    5,           smooth5, curve5.second, F(fma(4, s[-1] + s[1], s[-2]) + fma(6, s[0], s[2])),
    curveSmall5, {},      curveSmall5};
const FloatFilter sobelVertSecond3 = {
    3, curve3, smooth3.second, curveSmall, twiceInMiddle, {}, twiceInMiddle};
// The order down small regions differs from smallSmooth5 in adding s[2] inside the outer fma
// instead of after it.
const FloatFilter sobelVertSecond5 = {
    5,
    curve5,
    smooth5.second,
    curveSmall5,
    F(fma(4, s[-1] + s[1], fma(6, s[0], s[-2]) + s[2])),
    F(fma(6, s[0], fma(4, s[-1] + s[1], s[2] + s[-2]))),
    mirrored5};
const FloatFilter prewittHoriz = {3, box3, rise, box3.second, rise, {}, F(0)};
const FloatFilter prewittVert = {
    3,
    fall3,
    box3.second,
    fall3.second,
    box3.second,
    F((s[-1] + s[1]) + s[0]),
    F(fma(s[-1], 2, s[0]))};
const FloatFilter scharrHoriz = {
    3, scharr3, rise, F(fma(s[-1] + s[1], 3, 10 * s[0])), rise, {}, F(0)};
// Falls across and has negated weights down, so the signs cancel and the result is right minus
// left. Regions that are summed down first use rise3 with positive weights instead.
const FloatFilter scharrVert = {
    3,
    fall3,
    F(fma(s[0], -10, -3 * (s[-1] + s[1]))),
    rise,
    F(fma(s[-1] + s[1], 3, 10 * s[0])),
    {},
    F(fma(s[-1], 6, 10 * s[0])),
    rise3,
    scharr3.second};

// Computes the expected results with a filter's formulas.
class FloatRule {
 public:
  // Keeps references, so the filter and the source must outlive the rule. The sums along rows are
  // computed here once, unless the region is summed down first.
  FloatRule(const FloatFilter& filter, const Neighbourhood<float>& src, bool isInPlace)
      : filter_(filter),
        src_(src),
        reach_(filter.side / 2),
        width_(src.size().width),
        height_(src.size().height),
        type_(src.type()) {
    const bool isLarge = reach_ == 2;
    // Small means up to 16 columns or a single row for 3 x 3 masks, and up to 20 columns or 4 rows
    // for 5 x 5 ones. A region of 17 x 2 is thus small for the larger mask only.
    isSmall_ = width_ <= (isLarge ? 20 : 16) || height_ <= (isLarge ? 4 : 1);
    isInside_ = !isSmall_ && isAllInMemory(type_) && !isInPlace;
    if (isInside_) return;
    // The order from top to bottom matters, since rows below the region copy sums that are already
    // stored.
    for (int y = -reach_; y < height_ + reach_; ++y) sums_.push_back(sumsOfRow(y));
  }

  std::vector<float> row(int y) const {
    if (isInside_) {
      std::vector<float> sums;
      // Covers reach_ extra columns on each side, as the pass along the row needs their sums for
      // its first and last results.
      for (int x = -reach_; x < width_ + reach_; ++x) {
        sums.push_back(down(filter_.downFirst, [&](int i) { return src_.at(x, y + i); }));
      }
      return alternating(filter_.acrossSums, sums, 0, width_, true);
    }
    std::vector<float> results;
    for (int x = 0; x < width_; ++x) {
      const bool isLast = isSmall_ && width_ % 2 == 1 && x == width_ - 1 && filter_.lastOfOddWidth;
      const bool isMirrored = isSmall_ && y == height_ - 1 && kind() == nuqBorderMirror &&
                              (type_ & nuqBorderInMemoryBottom) == 0;
      // The mirrored last row is tested first, so the bottom right result of an odd width follows
      // lastUnderMirror. Row y has index y + reach_ in sums_.
      results.push_back(down(isMirrored ? filter_.lastUnderMirror
                             : isLast   ? filter_.lastOfOddWidth
                             : isSmall_ ? filter_.smallDown
                                        : filter_.down,
                             [&](int i) { return sums_[y + i + reach_][x]; }));
    }
    return results;
  }

 private:
  NuqBorderType kind() const { return type_ & ~nuqBorderInMemoryAll; }

  template <typename At>
  float down(const Formula& formula, At at) const {
    float values[5] = {};
    // Values are centred on index 2 for both sizes; with three taps the outer two stay 0 and
    // aren't read. The formulas for columns don't use the constant, so 0 is passed for it.
    for (int i = -reach_; i <= reach_; ++i) values[i + 2] = at(i);
    return formula(values + 2, 0);
  }

  // The first 8 of every 16 pixels use the first formula, except for the last 16 in a closed row.
  std::vector<float> alternating(const Across& across, const std::vector<float>& pixels, int first,
                                 int count, bool isClosed) const {
    std::vector<float> sums;
    // For 37 pixels an open row gives 32, so pixels 0 to 7 and 16 to 23 use the first formula; a
    // closed row gives 16, so only 0 to 7 do. Closed rows of fewer than 32 pixels get 0 or less
    // and use the second formula throughout.
    const int end = count / 16 * 16 - (isClosed ? 16 : 0);
    for (int i = 0; i < count; ++i) {
      const float* const s = pixels.data() + reach_ + first + i;
      sums.push_back(i < end && i % 16 < 8 ? across.first(s, 0) : across.second(s, 0));
    }
    return sums;
  }

  std::vector<float> sumsOfRow(int y) const {
    const Across& across = filter_.across;
    std::vector<float> pixels;
    for (int x = -reach_; x < width_ + reach_; ++x) pixels.push_back(src_.at(x, y));
    // Small regions have no edge formulas. The border values in pixels serve as ordinary
    // neighbours, also in rows outside the region.
    if (isSmall_) {
      std::vector<float> sums;
      for (int x = 0; x < width_; ++x) {
        sums.push_back(filter_.smallAcross(pixels.data() + reach_ + x, 0));
      }
      return sums;
    }
    const float constant = src_.value()[0];
    const bool isAbove = y < 0 && (type_ & nuqBorderInMemoryTop) == 0;
    const bool isBelow = y >= height_ && (type_ & nuqBorderInMemoryBottom) == 0;
    if (kind() == nuqBorderConstant && !isAllInMemory(type_) && (isAbove || isBelow)) {
      // Such a row counts as constant throughout, even if its sides are in memory, so each sum is
      // one product: 4 * 3 = 12 for smooth3 and a constant of 3.
      return std::vector<float>(width_, across.total * constant);
    }
    // Rows that the border adds below the region reuse the sums in the ring buffer.
    if (isBelow) {
      // Mirroring skips the last row itself: with a height of 5, row 5 takes the sums of row 3 and
      // row 6 those of row 2. Replicating takes row 4 for both. The index can't be negative,
      // because regions with no more than reach_ rows are small.
      const int row = kind() == nuqBorderMirror ? 2 * (height_ - 1) - y : height_ - 1;
      return sums_[row + reach_];
    }
    const bool hasLeft = (type_ & nuqBorderInMemoryLeft) != 0;
    const bool hasRight = (type_ & nuqBorderInMemoryRight) != 0;
    // With 5 rows, a reach of 2 and the bottom in memory, this is row 6. If both sides are in
    // memory, only this row is closed.
    const int lastRead = height_ - 1 + ((type_ & nuqBorderInMemoryBottom) != 0 ? reach_ : 0);
    // Rows above the region take the path for edges even with both sides in memory, unless all
    // neighbours are.
    if (hasLeft && hasRight && (y >= 0 || isAllInMemory(type_))) {
      return alternating(across, pixels, 0, width_, y == lastRead);
    }
    // The first 8 pixels form a closed row of their own and so use the second formula. The
    // alternation restarts at pixel 8: a width of 45 and a reach of 1 leave 36 pixels, of which 8
    // to 15 use the first formula.
    std::vector<float> sums = alternating(across, pixels, 0, 8, true);
    const std::vector<float> rest = alternating(across, pixels, 8, width_ - 8 - reach_, true);
    sums.insert(sums.end(), rest.begin(), rest.end());
    // Makes room for the last reach_ pixels, whose sums are set below.
    sums.resize(width_);
    const int way = kind() == nuqBorderConstant ? 1 : kind() == nuqBorderMirror ? 2 : 3;
    // Indexes the formula arrays of Across: 0 is memory, followed by constant, mirrored and
    // replicated.
    const int left = hasLeft ? 0 : way, right = hasRight ? 0 : way;
    const float* const first = pixels.data() + reach_;
    const float* const last = first + width_ - 1;
    sums[0] = across.left[left](first, constant);
    sums[width_ - 1] = across.right[right](last, constant);
    if (reach_ == 2) {
      sums[1] = across.innerLeft[left](first, constant);
      sums[width_ - 2] = across.innerRight[right](last, constant);
    }
    return sums;
  }

  const FloatFilter& filter_;
  const Neighbourhood<float>& src_;
  int reach_, width_, height_;
  NuqBorderType type_;
  bool isSmall_, isInside_;
  std::vector<std::vector<float>> sums_;  // sums along rows, from row -reach on
};

template <typename Query, typename Call>
void expectFloats(const char* name, const FloatFilter& filter, Query query, Call call) {
  // The sizes lie on both sides of the limits for small regions, 16 and 20 columns and 1 and 4
  // rows, and go far beyond them.
  const NuqSize sizes[] = {
      {1, 1},  {2, 3},  {3, 1},  {16, 5}, {17, 2},  {20, 7},   {21, 5},  {25, 4}, {37, 6},
      {45, 5}, {61, 3}, {64, 5}, {81, 6}, {531, 5}, {1100, 5}, {600, 1}, {1, 90}};
  // Each run moves on to the next placement, which spreads the placements over the cases without
  // multiplying their number.
  size_t turn = 0;
  for (const NuqSize& size : sizes) {
    for (NuqBorderType kind : {nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant}) {
      for (int sides : sidesInMemory) {
        for (bool isInPlace : {false, true}) {
          const Placement placement = placements[turn++ % placements.size()];
          Neighbourhood<float> src(
              {size.width, size.height, placement}, 1, {filter.side, filter.side}, kind | sides);
          TestImage<float> other({size.width, size.height, Placement::StartsAtGuard}, 1);
          // In place, the region is part of the image that contains its neighbours.
          const FloatRule rule(filter, src, isInPlace);
          TestImage<float> expected = isInPlace ? src.image() : other;
          TestImage<float>& dst = isInPlace ? src.image() : other;
          const int64_t offset = isInPlace ? src.pixels() - src.image().pixels() : 0;
          // The expected image is indexed from the corner of the whole image, so the region begins
          // filter.side / 2 rows or columns in where that side is in memory.
          const int top = isInPlace && (sides & nuqBorderInMemoryTop) != 0 ? filter.side / 2 : 0;
          const int left = isInPlace && (sides & nuqBorderInMemoryLeft) != 0 ? filter.side / 2 : 0;
          // The expected image has to be complete before the call, since an in-place call
          // overwrites the source.
          for (int y = 0; y < size.height; ++y) {
            const std::vector<float> row = rule.row(y);
            for (int x = 0; x < size.width; ++x) expected.set(x + left, y + top, 0, row[x]);
          }
          int32_t bytes = 0;
          EXPECT_EQ(
              query(size, filter.side * 11, nuqDataType32f, nuqDataType32f, 1, &bytes), nuqOk);
          ExactBuffer buffer(bytes);
          ASSERT_EQ(call(src.pixels(), src.step(), dst.pixels() + offset, dst.step(), size,
                         filter.side * 11, src.type(), src.value()[0], buffer.data()),
                    nuqOk);
          ASSERT_SAME_IMAGE(dst, expected)
              << name << filter.side << ", " << size.width << " x " << size.height << ", border "
              << src.type() << (isInPlace ? ", in place" : "");
        }
      }
    }
  }
}

#define EXPECT_FLOATS(name, filter) \
  expectFloats(                     \
      #name " ", filter, nuqiFilter##name##BorderGetBufferSize, nuqiFilter##name##Border_32f_C1R)

TEST(Derivative, OfFloatsFollowsTheFixedSummationOrder) {
  EXPECT_FLOATS(SobelHoriz, sobelHoriz3);
  EXPECT_FLOATS(SobelHoriz, sobelHoriz5);
  EXPECT_FLOATS(SobelVert, sobelVert3);
  EXPECT_FLOATS(SobelVert, sobelVert5);
  EXPECT_FLOATS(SobelNegVert, sobelNegVert3);
  EXPECT_FLOATS(SobelNegVert, sobelNegVert5);
  EXPECT_FLOATS(SobelHorizSecond, sobelHorizSecond3);
  EXPECT_FLOATS(SobelHorizSecond, sobelHorizSecond5);
  EXPECT_FLOATS(SobelVertSecond, sobelVertSecond3);
  EXPECT_FLOATS(SobelVertSecond, sobelVertSecond5);
  EXPECT_FLOATS(PrewittHoriz, prewittHoriz);
  EXPECT_FLOATS(PrewittVert, prewittVert);
  EXPECT_FLOATS(ScharrHorizMask, scharrHoriz);
  EXPECT_FLOATS(ScharrVertMask, scharrVert);
}

// ---- Roberts ------------------------------------------------------------------------------------

template <typename T, typename Result, typename Call>
void expectDiagonal(const char* name, bool isUp, Call call) {
  // Regions of at least two rows and columns: in others, borders differ between types.
  expectFiltered<T, Result>(
      {.mask = {3, 3},
       .name = name,
       .sizes = {{2, 2}, {3, 5}, {33, 9}, {70, 11}, {16000, 2}},
       .placements = placements},
      [=](const auto& at, int x, int y, int c) {
        // Up subtracts the pixel to the upper right, down the one to the upper left. Bytes are
        // promoted to int, so the difference can be negative.
        const auto difference = at(x, y, c) - at(x + (isUp ? 1 : -1), y - 1, c);
        if constexpr (std::is_same_v<T, float>) return difference;
        // Needed for 16-bit sources, where differences reach 65535. This line is compiled for
        // floats as well, so the type for clamp follows the difference.
        return std::clamp<decltype(+difference)>(difference, -32768, 32767);
      },
      call);
}

// The filters get a single byte as their work buffer here and have to manage with it, although the
// size queries further down report 64 bytes and more.
#define EXPECT_DIAGONAL(name, isUp, code, T, Result)                                            \
  expectDiagonal<T, Result>(#name " " #code ", ", isUp, [](auto& src, auto& dst) {              \
    uint8_t buffer;                                                                             \
    return nuqiFilterRoberts##name##Border_##code##_C1R(                                        \
        src.pixels(), src.step(), dst.pixels(), dst.step(), dst.size(), nuqMask3x3, src.type(), \
        src.value()[0], &buffer);                                                               \
  });

TEST(Roberts, SubtractsADiagonalNeighbour) {
  EXPECT_DIAGONAL(Down, false, 8u16s, uint8_t, int16_t);
  EXPECT_DIAGONAL(Down, false, 16s, int16_t, int16_t);
  EXPECT_DIAGONAL(Down, false, 32f, float, float);
  EXPECT_DIAGONAL(Up, true, 8u16s, uint8_t, int16_t);
  EXPECT_DIAGONAL(Up, true, 16s, int16_t, int16_t);
  EXPECT_DIAGONAL(Up, true, 32f, float, float);
}

TEST(Roberts, WorksInPlace) {
  for (int width : {1, 2, 17, 6142, 16000}) {
    for (int height : {1, 4}) {
      for (NuqBorderType type : {nuqBorderReplicate, nuqBorderMirror, nuqBorderConstant}) {
        TestImage<float> image({width, height, Placement::EndsAtGuard}, 1);
        // An in-place call may overwrite a pixel that a later result still subtracts. Equality
        // with the results in a separate destination shows that the filter keeps the original
        // values.
        const TestImage<float> source = image;
        TestImage<float> expected = image;
        uint8_t buffer;
        for (auto filter :
             {nuqiFilterRobertsDownBorder_32f_C1R, nuqiFilterRobertsUpBorder_32f_C1R}) {
          TestImage<float> inPlace = source;
          EXPECT_EQ(filter(source.pixels(), source.step(), expected.pixels(), expected.step(),
                           source.size(), nuqMask3x3, type, 3, &buffer),
                    nuqOk);
          EXPECT_EQ(filter(inPlace.pixels(), inPlace.step(), inPlace.pixels(), inPlace.step(),
                           source.size(), nuqMask3x3, type, 3, &buffer),
                    nuqOk);
          EXPECT_SAME_IMAGE(inPlace, expected) << width << " x " << height << ", " << type;
        }
      }
    }
  }
}

// A mirrored border above a single row reflects the row below it, if that is in memory. Which
// results depend on it differs between types and directions.
TEST(Roberts, OfOneRowMirrorsTheRowBelow) {
  // Two rows of three pixels and one of padding, hence steps of 8, 16 and 4 bytes. Only the first
  // row is the region; the second is its neighbour below.
  const int16_t words[] = {1, 2, 4, 0, 10, 20, 40, 0};
  const float floats[] = {1, 2, 4, 0, 10, 20, 40, 0};
  const uint8_t bytes[] = {1, 2, 4, 0, 10, 20, 40, 0};
  const NuqBorderType type = NuqBorderType{nuqBorderMirror} | nuqBorderInMemoryBottom;
  int16_t word[3];
  float real[3];
  uint8_t buffer;
  nuqiFilterRobertsDownBorder_16s_C1R(words, 8, word, 6, {3, 1}, nuqMask3x3, type, 0, &buffer);
  // For words, only a diagonal that also leaves the row sideways uses the row below. At column 0,
  // column -1 reflects to 1, which gives 1 - 20; the others subtract from the row itself.
  EXPECT_EQ((std::vector{word[0], word[1], word[2]}), (std::vector<int16_t>{1 - 20, 2 - 1, 4 - 2}));
  nuqiFilterRobertsUpBorder_16s_C1R(words, 8, word, 6, {3, 1}, nuqMask3x3, type, 0, &buffer);
  EXPECT_EQ((std::vector{word[0], word[1], word[2]}), (std::vector<int16_t>{1 - 2, 2 - 4, 4 - 20}));
  nuqiFilterRobertsUpBorder_32f_C1R(floats, 16, real, 12, {3, 1}, nuqMask3x3, type, 0, &buffer);
  // Floats use the row below for each of these results; the last one reflects sideways as well, to
  // column 1.
  EXPECT_EQ((std::vector{real[0], real[1], real[2]}), (std::vector<float>{1 - 20, 2 - 40, 4 - 20}));
  nuqiFilterRobertsUpBorder_8u16s_C1R(bytes, 4, word, 6, {3, 1}, nuqMask3x3, type, 0, &buffer);
  // Bytes don't use the row below here: the last result reflects column 3 to 1 within its own row.
  EXPECT_EQ((std::vector{word[0], word[1], word[2]}), (std::vector<int16_t>{1 - 2, 2 - 4, 4 - 2}));
}

// ---- Arguments ----------------------------------------------------------------------------------

TEST(Derivative, WorksInPlaceOnRowsOfAnyWidth) {
  // The widest rows don't fit on the stack, so they use the work buffer.
  for (int width : {5, 17, 300, 4500}) {
    for (NuqMaskSize mask : {nuqMask3x3, nuqMask5x5}) {
      const NuqSize size = {width, 7};
      TestImage<int16_t> image({width, 7, Placement::EndsAtGuard}, 1), expected = image;
      int32_t bytes = 0;
      nuqiFilterSobelVertBorderGetBufferSize(size, mask, nuqDataType16s, nuqDataType16s, 1, &bytes);
      ExactBuffer buffer(bytes);
      const auto filter = [&](const TestImage<int16_t>& src, TestImage<int16_t>& dst) {
        return nuqiFilterSobelVertBorder_16s_C1R(src.pixels(), src.step(), dst.pixels(), dst.step(),
                                                 size, mask, nuqBorderMirror, 0, buffer.data());
      };
      const TestImage<int16_t> source = image;
      EXPECT_EQ(filter(source, expected), nuqOk);
      EXPECT_EQ(filter(image, image), nuqOk);
      EXPECT_SAME_IMAGE(image, expected) << width;
    }
  }
}

TEST(Derivative, ReportsTheBufferSize) {
  const auto sizeOf = [](auto query, NuqSize region, NuqMaskSize mask, NuqDataType src,
                         NuqDataType dst, int channels) {
    int32_t size = -1;
    const NuqStatus status = query(region, mask, src, dst, channels, &size);
    // A failed query has to leave the size at its initial -1.
    EXPECT_TRUE(status == nuqOk || size == -1);
    return status == nuqOk ? size : status;
  };
  constexpr NuqDataType bytes = nuqDataType8u, words = nuqDataType16s, floats = nuqDataType32f;
  const auto sobel = nuqiFilterSobelHorizBorderGetBufferSize;
  EXPECT_EQ(sizeOf(sobel, {17, 2}, nuqMask3x3, floats, floats, 1), 416);
  EXPECT_EQ(sizeOf(sobel, {100, 2}, nuqMask5x5, words, words, 1), 2272);
  // For 8-bit sources the size is 32 even at this width, while for 16-bit ones the same region
  // needs more than an int32_t can hold.
  EXPECT_EQ(sizeOf(sobel, {1 << 30, 2}, nuqMask5x5, bytes, words, 1), 32);
  EXPECT_EQ(sizeOf(sobel, {1 << 30, 2}, nuqMask5x5, words, words, 1), nuqErrSizeOverflow);
  EXPECT_EQ(
      sizeOf(nuqiFilterRobertsUpBorderGetBufferSize, {17, 2}, nuqMask3x3, words, words, 1), 192);
  EXPECT_EQ(
      sizeOf(nuqiFilterRobertsUpBorderGetBufferSize, {16, 2}, nuqMask3x3, floats, floats, 1), 192);
  EXPECT_EQ(
      sizeOf(nuqiFilterRobertsUpBorderGetBufferSize, {17, 2}, nuqMask3x3, bytes, words, 1), 64);
  // Each query corrects the argument reported before it, so the checks run in the order size,
  // mask, data type, channels.
  EXPECT_EQ(sizeOf(sobel, {0, 2}, 35, words, floats, 3), nuqErrSize);
  EXPECT_EQ(sizeOf(sobel, {1, 2}, 35, words, floats, 3), nuqErrMaskSize);
  EXPECT_EQ(sizeOf(sobel, {1, 2}, nuqMask3x3, words, floats, 3), nuqErrDataType);
  EXPECT_EQ(sizeOf(sobel, {1, 2}, nuqMask3x3, words, words, 3), nuqErrChannelCount);
  EXPECT_EQ(sobel({1, 2}, nuqMask3x3, words, words, 1, nullptr), nuqErrNullPointer);
  // These queries check another argument before the pointer.
  EXPECT_EQ(
      nuqiFilterScharrVertMaskBorderGetBufferSize({0, 2}, nuqMask5x5, words, words, 1, nullptr),
      nuqErrMaskSize);
  // The data type is reported although the width is 0, so it is checked before the size as well.
  EXPECT_EQ(nuqiFilterSobelNegVertBorderGetBufferSize({0, 2}, nuqMask5x5, words, words, 1, nullptr),
            nuqErrDataType);
}

TEST(Derivative, ChecksItsArgumentsInOrder) {
  int16_t pixels[16] = {}, results[16] = {};
  uint8_t buffer[512];
  const auto filter =
      [&](int16_t* dst, NuqSize size, int step, NuqMaskSize mask, NuqBorderType type) {
        // The source pointer is row 1, column 1 of an image with four columns, so the nine pixels
        // around a 1 x 1 region lie inside the array, as the call with all sides in memory needs.
        return nuqiFilterPrewittHorizBorder_16s_C1R(
            pixels + 5, step, dst, 8, size, mask, type, 0, buffer);
      };
  EXPECT_EQ(filter(nullptr, {0, 1}, 7, 0, 0), nuqErrNullPointer);
  EXPECT_EQ(filter(results, {0, 1}, 7, 0, 0), nuqErrSize);
  EXPECT_EQ(filter(results, {1, 1}, 7, 0, 0), nuqErrStepAlignment);
  EXPECT_EQ(filter(results, {1, 1}, 8, nuqMask5x5, 0), nuqErrMaskSize);
  for (NuqBorderType type : {0, 4, 0x30, 0x101, -15}) {
    EXPECT_EQ(filter(results, {1, 1}, 8, nuqMask3x3, type), nuqErrBorderType) << type;
  }
  // No kind of border is needed if all sides are in memory, since no value has to be made up.
  EXPECT_EQ(filter(results, {1, 1}, 8, nuqMask3x3, nuqBorderInMemoryAll), nuqOk);
  const uint8_t bytes[16] = {};
  // Byte sources may have an odd step; only the step of the 16-bit results has to be even.
  EXPECT_EQ(nuqiFilterSobelVertBorder_8u16s_C1R(
                bytes, 3, results, 8, {2, 2}, nuqMask5x5, nuqBorderReplicate, 0, buffer),
            nuqOk);
  EXPECT_EQ(nuqiFilterSobelVertBorder_8u16s_C1R(
                bytes, 3, results, 7, {2, 2}, nuqMask5x5, nuqBorderReplicate, 0, buffer),
            nuqErrStepAlignment);
}

}  // namespace
}  // namespace nuqi::test
