// The horizontal pass of super-sampling. It works on a row of floats that holds, for each source
// column, the sum of the pixels under a row of results.
#pragma once

#include "resize/super_sum.h"

namespace nuqi::resize {

// One tap of eight results: its positions, relative to the first one of the group, and its weights.
struct TapOfEight {
  alignas(32) int32_t places[8];
  alignas(32) float weights[8];
};

// Computes the results of some neighbouring columns of a tile. Their taps are prepared once for all
// rows.
class SuperColumns {
 public:
  // Takes as many columns as there is room for, starting with column `begin` of the tile.
  SuperColumns(const SuperTile& tile, int64_t begin);
  SuperColumns(const SuperColumns&) = delete;

  int64_t width() const { return width_; }

  // `sums` starts with the first pixel under the first column. Up to this many floats beyond its
  // end are read, but don't affect the results.
  static constexpr int readBeyond = 31;
  void operator()(const float* sums, float* results) const;

  // The room for results, in lanes. They are written eight at a time, and a pixel with three
  // channels takes four lanes.
  static constexpr int maxLanes = 1024;

 private:
  // How the taps of a result are added. Ratios with a formula of their own have two, four or five
  // table entries. Other taps are added one after the other, with fused or rounded products, or in
  // lanes if there are many. In OneAndTwo, the first of three taps is added to the scaled sum of
  // the others.
  enum class Shape {
    TwoEntries,
    FourEntries,
    FiveEntries,
    OneAndTwo,
    Fused,
    Rounded,
    Lanes
  };

  struct Walk;
  int lanesInPixel() const { return tile_.channels == 3 ? 4 : tile_.channels; }
  bool isEightToOne() const { return taps_ == 8 && tile_.channels == 1; }
  int64_t originOf(const Phase& at) const;
  void fill();
  void fillTo(int64_t group);
  void fillFormulas(Walk& at, TapOfEight* taps);
  void fillPixels(Walk& at, TapOfEight* taps) const;
  void fillTaps(Walk& at, TapOfEight* taps);
  void fillLanes();
  template <Shape shape>
  void add(const float* sums, float* results) const;
  template <Shape shape, int reach>
  void add(const float* sums, float* results) const;
  void addLanes(const float* sums, float* results) const;

  SuperTile tile_;
  int64_t begin_, width_;
  Phase first_;
  bool hasFormula_, hasOwnFormula_;
  float scale_;
  Shape shape_;
  int taps_, reach_;

  // Results are computed in groups of eight lanes. Taps repeat with the period of the ratio, so
  // that most groups share those of an earlier one. Otherwise, calls for single rows would spend
  // more time on preparing taps than on adding them.
  struct Group {
    int64_t begin;  // in `sums`; the positions of its taps count from there
    const TapOfEight* taps;
  };
  Group groups_[maxLanes / 8];
  TapOfEight table_[256];
  int64_t groupCount_ = 0;
  TapOfEight* free_ = table_;
  int32_t longest_ = 0;  // the most elements that the taps of a group extend over

  // Results with many taps are computed one at a time. For each of them, this is where its period
  // begins, and the pixels of its taps relative to that.
  int32_t origins_[maxLanes];
  const int32_t* pixels_[maxLanes];
};

}  // namespace nuqi::resize
