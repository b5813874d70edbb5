// Super-sampling along a row: results out of floats, each the sum of the source's pixels that lie
// under a result in one column.
#pragma once

#include "resize/super_sum.h"

namespace nuqi::resize {

// A tap of eight results: its places from the first one of a group on, and its weights.
struct TapOfEight {
  alignas(32) int32_t places[8];
  alignas(32) float weights[8];
};

// The results of some neighbouring columns of a tile: what their sums are made of, worked out once
// for all rows.
class SuperColumns {
 public:
  // As many columns as there is room for, from one of the tile's on.
  SuperColumns(const SuperTile& tile, int64_t begin);
  SuperColumns(const SuperColumns&) = delete;

  int64_t width() const { return width_; }

  // The sums begin with the first pixel under the first column. So many floats behind them may be
  // read, but don't matter.
  static constexpr int readBehind = 31;
  void operator()(const float* sums, float* results) const;

  // Room for results: they are written eight at a time, and pixels of three channels as four.
  static constexpr int mostLanes = 1024;

 private:
  // How taps are added: by a ratio's own formula, which has two, four or five entries in the
  // tables, or else in turn, as they are or each product rounded, or in lanes if there are many.
  // Three taps may have the first one outside the scaled sum of the others.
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

  // Results are added in groups of eight. All repeats with the ratio's period, so that most groups
  // have the taps of an earlier one: calls for single rows would take longer to find taps than to
  // add them.
  struct Group {
    int64_t begin;
    const TapOfEight* taps;
  };
  Group groups_[mostLanes / 8];
  TapOfEight table_[256];
  int64_t groupCount_ = 0;
  TapOfEight* free_ = table_;
  int32_t longest_ = 0;  // from the first to the last place of a group

  // Of results with many taps, one at a time: the place where each one's period begins, and its
  // pixels from there on.
  int32_t origins_[mostLanes];
  const int32_t* pixels_[mostLanes];
};

}  // namespace nuqi::resize
