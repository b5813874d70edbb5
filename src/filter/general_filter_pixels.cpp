// The general filter for 32f images with 3 or 4 channels. As for a single channel, the summation
// order depends on the step in which a pixel is computed.
#include "filter/general_filter.h"
#include "filter/general_filter_sparse.h"

namespace nuqi {
namespace {

// A step of 8 pixels consists of three vectors. The last one can have a summation order of its own.
struct ThreeChannels : SumRule {
  // Neighbouring taps are 3 floats apart, so Products loads a whole vector every 4 floats and
  // joins the rest: tap 1 starts 3 floats into the first of these.
  static constexpr int pixelDistance = 3, channels = 3;
  // The elements of a step add up to its pixels times 3, as in 8 + 4 = 12 for 4 pixels. A row of
  // 15 pixels takes each step once: 8 + 4 + 2 + 1.
  static constexpr Step steps[] = {
      {8, 3, {8, 8, 8}, {0, 0, 1}}, {4, 2, {8, 4}, {2, 3}}, {2, 1, {6}, {4}}, {1, 1, {3}, {5}}};
  // The index is the number of taps, up to the 8 that filterInGroups puts in a group. The first
  // text starts a sum, the second continues the sum s. A step's kind selects one of the six orders
  // in a text.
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
  // A pixel is half a register, so a whole vector at an odd tap is joined from two halves, except
  // at the last tap, which is loaded.
  static constexpr int pixelDistance = 4, channels = 4;
  // These steps have 8 vectors in total, as many as SparseSum allows. Kinds 0 and 1 differ only
  // for 8 taps.
  static constexpr Step steps[] = {
      {8, 4, {8, 8, 8, 8}, {0, 1, 0, 0}},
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

}  // namespace

// Channels must be 3 or 4, since any value but 3 gets the orders for 4.
void filterFloatPixels(Image<const float> windows, Image<float> dst, const Region& part,
                       int channels, const FilterSpec& spec) {
  const int64_t pixelStep = channels * int64_t{sizeof(float)};
  // The same row step leads to the next mask row and to the next row of results.
  const Window<float> window = {windows.pixels, spec.maskHeight, windows.step,
                                spec.maskWidth, pixelStep,       spec.coefficients<float>(0)};
  if (channels == 3) return filterInGroups<ThreeChannels>(window, dst, part, 3);
  filterInGroups<FourChannels>(window, dst, part, 4);
}

}  // namespace nuqi
