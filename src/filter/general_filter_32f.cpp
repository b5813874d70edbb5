// The general filter for 32f images: those with a single channel, all others under masks of one
// column, and narrow parts of those with three channels.
//
// The summation order is part of the results. It depends on the step along the row in which a pixel
// is computed: first 8 pixels at a time, then 4, 2 and 1 for the remainder.
#include "filter/general_filter_narrow.h"
#include "filter/general_filter_sparse.h"

namespace nuqi {
namespace {

struct OneChannel : SumRule {
  static constexpr Step steps[] = {
      {8, 1, {8}, {0}}, {4, 1, {4}, {1}}, {2, 1, {2}, {2}}, {1, 1, {1}, {3}}};
  // Short rows use steps of 4 pixels from the start.
  static constexpr bool isSkipped(int step, int taps, int64_t width) {
    return step == 0 && width < 16 && taps > 1 && taps < 8;
  }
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

// Masks of one column. Taps are one row apart, and every float of a row counts as a pixel, whatever
// the number of channels.
struct Column : SumRule {
  static constexpr int pixelDistance = 0;
  static constexpr Step steps[] = {
      {8, 1, {8}, {0}}, {4, 1, {4}, {0}}, {2, 1, {2}, {0}}, {1, 1, {1}, {1}}};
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

}  // namespace

void ownFilterBorder32f(Image<const float> windows, Image<float> dst, const Region& part,
                        int channels, const FilterSpec& spec) {
  const bool isColumn = spec.maskWidth == 1 && spec.maskHeight > 1;
  const bool isNarrow = part.width < 8 && channels != 4;
  if (channels > 1 && !isColumn && !isNarrow) {
    return filterFloatPixels(windows, dst, part, channels, spec);
  }
  const int64_t pixelStep = channels * int64_t{sizeof(float)};
  Window<float> window = {windows.pixels, spec.maskHeight, windows.step,
                          spec.maskWidth, pixelStep,       spec.coefficients<float>(0)};
  if (isNarrow) {
    const auto copy = [](const float* sums, float* results, int64_t count) {
      std::copy_n(sums, count, results);
    };
    return channels == 1 ? filterNarrow<16, false>(windows, dst, part, 1, spec, copy)
                         : filterNarrow<8, false>(windows, dst, part, channels, spec, copy);
  }
  if (!isColumn) return filterInGroups<OneChannel>(window, dst, part, 1);
  window.lines = 1, window.taps = spec.maskHeight, window.pixelStep = windows.step;
  filterInGroups<Column>(window, dst, {part.width * channels, part.height}, 1);
}

}  // namespace nuqi
