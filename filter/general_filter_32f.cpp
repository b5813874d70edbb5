// The general filter for floats.
//
// The orders of the products are part of the results. In a row they depend on the step in which a
// pixel is computed: 8 pixels at a time, then once 4, 2 and 1, as many as are left.
#include "filter/general_filter.h"
#include "filter/sum_orders.h"

namespace nuqi {
namespace {

struct OneChannel : SumRule {
  static constexpr int pixelDistance = 1;
  // A step lists its pixels, its vectors, the floats in each vector and the kind of order each
  // vector takes. A row of 23 pixels is two steps of 8, then 4, 2 and 1, with the kinds 0, 0, 1, 2
  // and 3.
  static constexpr Step steps[] = {
      {8, 1, {8}, {0}}, {4, 1, {4}, {1}}, {2, 1, {2}, {2}}, {1, 1, {1}, {3}}};
  // Short rows take steps of 4 pixels from the start.
  static constexpr bool isSkipped(int step, int taps, int64_t width) {
    // This changes results and not just speed, because steps of 4 have another kind of order: with
    // three taps, a row of 12 pixels follows 102 throughout, where a step of 8 would follow 021.
    return step == 0 && width < 16 && taps > 1 && taps < 8;
  }
  // The index is the number of taps in a group. The first text is for the group that starts a sum,
  // the second for later ones, where s is the sum so far; spaces separate the kinds. Digits side
  // by side are fused and a plus adds two rounded values: 10 rounds the product of tap 1, then
  // adds that of tap 0 with a single rounding, while 0+1 rounds both products first.
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0 0 0", "s0 s0 s0 0+s"},
      {"10 10 10 0+1", "s01 s01 s01 (0+s)+1"},
      {"021 102 102 (0+2)+1", "s021 s210 s210 (0+2)+(1+s)"},
      {"1203 10+32 0321 (0+1)+(2+3)", "s1203 s10+32 s31+02 ((0+1)+s)+(2+3)"},
      {"12043 43210 03214 ((0+1)+(2+3))+4", "s40312 s43210 (s+0321)4 (((0+1)+(2+3))+s)+4"},
      {"120435 532104 532104 (((0+1)+(2+3))+5)+4",
       "432+s501 520+s431 520+s431 (((0+1)+(2+3))+5)+(4+s)"},
      {"(53+64)+012 (42+65)+310 (42+65)+310 (((0+1)+(2+3))+5)+(4+6)",
       "(s53+64)+012 (s42+65)+310 (s42+65)+310 (((0+1)+(2+3))+5)+((4+s)+6)"},
      {"(63+75)+(02+41) (65+74)+(20+31) (65+74)+(20+31) ((((0+1)+(2+3))+5)+(4+6))+7",
       "(s63+75)+(02+41) (s65+74)+(20+31) (s65+74)+(20+31) (((((0+1)+(2+3))+5)+(4+6))+s)+7"},
  };
};

// Pixels of three floats: steps of 8 are three vectors, of which the last one can have an order of
// its own.
struct ThreeChannels : SumRule {
  static constexpr int pixelDistance = 3, channels = 3;
  // Eight pixels are 24 floats, so three vectors of 8. The shorter steps have 12, 6 and 3 floats,
  // and a row of 15 pixels takes each step once.
  static constexpr Step steps[] = {
      {8, 3, {8, 8, 8}, {0, 0, 1}}, {4, 2, {8, 4}, {2, 3}}, {2, 1, {6}, {4}}, {1, 1, {3}, {5}}};
  // Kinds 0 and 1 differ in one place only, six taps behind an earlier sum: s421305 against
  // 410+s523. Kind 4 belongs to a pair of pixels and mostly goes its own way, such as 0213 for
  // four taps where the others have 30+21.
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0 0 0 0 0", "s0 s0 s0 s0 s0 s0"},
      {"10 10 10 10 10 10", "s01 s01 s01 10+s s01 s01"},
      {"210 210 210 210 210 210", "s210 s210 s210 210+s s210 s210"},
      {"30+21 30+21 30+21 30+21 0213 30+21", "s03+21 s03+21 s03+21 (30+21)+s 023+s1 s10+23"},
      {"21340 21340 21340 21340 043+12 21340", "s21340 s21340 s21340 21340+s (0+s4)3+12 s21340"},
      {"421305 421305 421305 021345 (03+12)45 421305",
       "s421305 410+s523 410+s523 021345+s (s5+04)+123 410+s523"},
      {"4213056 4213056 (51+64)+230 (51+64)+230 (03+21)456 (51+64)+230",
       "(3051+s64)2 (3051+s64)2 (s51+64)+230 ((51+64)+230)+s (06+215)+s43 (s51+64)+230"},
      {"641+30752 641+30752 (64+75)+(10+23) (64+75)+(10+23) (306+27)+451 (64+75)+(10+23)",
       "(3064+s75)+21 (3064+s75)+21 (s64+75)+(10+23) ((64+75)+(10+23))+s (s6+307)+(25+41) "
       "(s64+75)+(10+23)"},
  };
};

struct FourChannels : SumRule {
  static constexpr int pixelDistance = 4, channels = 4;
  // The second of the four vectors has a kind of its own. It matters only for groups of 8 taps, as
  // the texts of kinds 0 and 1 are equal for fewer.
  static constexpr Step steps[] = {{8, 4, {8, 8, 8, 8}, {0, 1, 0, 0}},
                                   {4, 2, {8, 8}, {2, 3}},
                                   {2, 1, {8}, {4}},
                                   {1, 1, {4}, {5}}};
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0 0 0 0 0", "s0 s0 s0 s0 s0 s0"},
      {"10 10 10 10 01 10", "s01 s01 s01 s01 (0+s)1 s10"},
      {"201 201 201 201 021 102", "s201 s201 s201 s201 (0+s2)1 s210"},
      {"10+32 10+32 10+32 10+32 10+23 10+32", "s10+32 s10+32 s10+32 s10+32 (0+(1+s))+23 s20+31"},
      {"43210 43210 43210 43210 (10+23)4 43210", "s43210 s43210 s43210 s43210 ((10+23)+s)4 s43210"},
      {"420+531 420+531 420+531 420+531 (10+32)+45 420+531",
       "420+s531 420+s531 420+s531 420+s531 ((10+32)+s)+45 420+s531"},
      {"(42+56)+310 (42+56)+310 (42+56)+310 (42+56)+310 (10+32)6+45 (52+64)+310",
       "(s42+56)+310 (s42+56)+310 (s42+56)+310 (s42+56)+310 ((10+32)+s)6+45 (s52+64)+310"},
      {"472+10563 672+10453 (47+56)+(20+31) (67+45)+(20+31) ((10+32)7+6)+54 (57+64)+(20+31)",
       "(1047+s56)+32 (1067+s45)+32 (s47+56)+(20+31) (s67+45)+(20+31) (((10+32)+s)7+6)+54 "
       "(s57+64)+(20+31)"},
  };
};

// Masks of one column: rows of floats, whatever their channels, and taps a row apart.
struct Column : SumRule {
  // Taps are a source row apart here, a distance known only at run time, unlike the fixed number
  // of floats between neighbouring pixels in the other rules.
  static constexpr int pixelDistance = 0;
  static constexpr Step steps[] = {
      {8, 1, {8}, {0}}, {4, 1, {4}, {0}}, {2, 1, {2}, {0}}, {1, 1, {1}, {1}}};
  // Kind 1 is for the last single float of a row, and it rounds every product before adding it.
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0", "s0 0+s"},
      {"10 0+1", "s10 (0+1)+s"},
      {"102 (0+1)+2", "s210 ((0+1)+2)+s"},
      {"10+32 (0+1)+(2+3)", "s20+31 ((0+1)+(2+3))+s"},
      {"32104 4+((0+1)+(2+3))", "s32104 (4+((0+1)+(2+3)))+s"},
      {"420+531 (4+5)+((0+1)+(2+3))", "420+s531 ((4+5)+((0+1)+(2+3)))+s"},
      {"(30+62)+541 (4+5)+(6+((0+1)+(2+3)))", "(s30+62)+541 ((4+5)+(6+((0+1)+(2+3))))+s"},
      {"(62+73)+(40+51) (4+5)+(6+(7+((0+1)+(2+3))))",
       "(s62+73)+(40+51) ((4+5)+(6+(7+((0+1)+(2+3)))))+s"},
  };
};

// Lines are taken in groups of 8 taps, all lines of the mask first, and then the taps that remain
// of each.
template <typename Rule>
void filterInGroups(const Window<float>& windows, Image<float> dst, const Region& part,
                    int64_t channels) {
  // A line of 19 taps has two groups of 8 and a rest of 3. The rests of all lines come after the
  // groups of all lines, which is part of the order of the sum.
  const int64_t groups = windows.taps / 8, rest = windows.taps % 8;
  forEachTile(windows, dst, part, channels, [=](const auto& window, const auto& tile) {
    // The two flags tell whether these groups start the sum and whether they end it. Without a
    // rest, nothing follows them.
    if (groups > 0) addGroups<Rule, 8>(window, groups, true, rest == 0, tile);
    // The number of taps selects an order at compile time, so the rest is compared with each
    // constant from 1 to 7.
    unroll<8>([&](auto taps) {
      if constexpr (taps > 0) {
        if (taps == rest) {
          addGroups<Rule, taps>(window.from(0, groups * 8), 1, groups == 0, true, tile);
        }
      }
    });
  });
}

// Digits are lanes here, with a to f for 10 to 15. Lanes 8 apart are added first, then those 4 and
// 2 apart, and at last the even half and the odd half.
constexpr Orders sixteenLanes = "(((0+8)+(4+c))+((2+a)+(6+e)))+(((1+9)+(5+d))+((3+b)+(7+f)))";
constexpr Orders eightLanes = "((0+4)+(2+6))+((1+5)+(3+7))";

// Some rows of up to 8 results: taps one by one, each product rounded, behind those that fill
// lanes.
template <bool isGrey, int rows>
void filterNarrowRows(const Window<float>& window, Image<float> dst, int64_t elements) {
  constexpr int lanes = isGrey ? 16 : 8;
  // With 21 taps, 16 go through the lanes and 5 follow one by one. With 10 taps, one channel has
  // no full set of 16 lanes, but three channels fill 8 and leave 2.
  const int64_t filled = window.taps / lanes * lanes;
  __m256 sums[rows] = {};
  // Each line is finished, lanes and single taps, before the next one begins. That differs from
  // filterInGroups, which leaves the remaining taps of all lines to the end.
  for (int64_t i = 0; i < window.lines; ++i) {
    if (filled > 0) {
      for (int64_t y = 0; y < rows; ++y) {
        Window<float> line = window.from(i, 0);
        line.pixels = movedBy(y * window.lineStep, line.pixels);
        sums[y] = addInLanes < isGrey ? sixteenLanes : eightLanes, lanes,
        true > (line, elements, sums[y]);
      }
    }
    for (int64_t tap = filled; tap < window.taps; ++tap) {
      const Window<float> column = window.from(i, tap);
      const __m256 coefficient = column.coefficient(0);
      unroll<rows>([&](auto y) NUQI_INLINE_LAMBDA {
        // Product and sum are rounded separately; a fused operation would give other results.
        sums[y] += loadFirst(movedBy(y * window.lineStep, column.pixels), elements) * coefficient;
      });
    }
  }
  for (int64_t y = 0; y < rows; ++y) storeFirst(dst.row(y), elements, sums[y]);
}

// Parts of one or three channels that are narrower than 8 pixels. Several rows at a time don't wait
// for one another's sums.
template <bool isGrey>
void filterNarrow(const Window<float>& windows, Image<float> dst, const Region& part,
                  int64_t channels) {
  // Counted in floats: 7 pixels of three channels are 21, taken as strips of 8, 8 and 5. A strip
  // may end within a pixel, since each float meets only floats of its own channel.
  const int64_t width = part.width * channels;
  for (int64_t x = 0; x < width; x += 8) {
    const auto filter = [&](auto rows, int64_t y) {
      Window<float> window = windows;
      window.pixels = movedBy(y * windows.lineStep, windows.pixels) + x;
      filterNarrowRows<isGrey, rows>(window, {dst.row(y) + x, dst.step},
                                     std::min<int64_t>(width - x, 8));
    };
    int64_t y = 0;
    // A height of 19 gives two blocks of 8 rows and three single rows. Each row is summed in the
    // same order either way.
    for (; y + 8 <= part.height; y += 8) filter(std::integral_constant<int, 8>(), y);
    for (; y < part.height; ++y) filter(std::integral_constant<int, 1>(), y);
  }
}

}  // namespace

// The order of these tests matters: a narrow part of one or three channels takes the narrow path
// even if the mask is a single column. Four channels have no narrow path.
void ownFilterBorder32f(Image<const float> windows, Image<float> dst, const Region& part,
                        int channels, const FilterSpec& spec) {
  const int64_t pixelStep = channels * int64_t{sizeof(float)};
  Window<float> window = {windows.pixels, spec.maskHeight, windows.step,
                          spec.maskWidth, pixelStep,       spec.coefficients<float>(0)};
  if (part.width < 8 && channels == 1) return filterNarrow<true>(window, dst, part, 1);
  if (part.width < 8 && channels == 3) return filterNarrow<false>(window, dst, part, 3);
  if (spec.maskWidth == 1 && spec.maskHeight > 1) {
    // The column becomes a single line whose taps are a source row apart, so the code for lines
    // serves here too.
    window.lines = 1, window.taps = spec.maskHeight, window.pixelStep = windows.step;
    // Channels don't matter down a column, so the width is given in floats: 10 pixels of four
    // channels are 40 results of one channel.
    return filterInGroups<Column>(window, dst, {part.width * channels, part.height}, 1);
  }
  if (channels == 1) return filterInGroups<OneChannel>(window, dst, part, 1);
  if (channels == 3) return filterInGroups<ThreeChannels>(window, dst, part, 3);
  // Whatever is neither one nor three channels is taken for four, so callers must not pass another
  // number.
  filterInGroups<FourChannels>(window, dst, part, 4);
}

}  // namespace nuqi
