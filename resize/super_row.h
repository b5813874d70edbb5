// Super-sampling along a row: results out of floats, each the sum of the source's pixels that lie
// under a result in one column.
#pragma once

#include "resize/super_sum.h"

namespace nuqi::resize {

// The results of some neighbouring columns of a tile: what their sums are made of, worked out once
// for all rows.
class SuperColumns {
 public:
  // As many columns as there is room for, from one of the tile's on.
  SuperColumns(const SuperTile& tile, int64_t begin);

  int64_t width() const { return width_; }

  // The sums begin with the first pixel under the first column. So many floats behind them may be
  // read, but don't matter.
  static constexpr int readBehind = 31;
  void operator()(const float* sums, float* results) const;

  // Room for results: they are written eight at a time, and pixels of three channels as four.
  static constexpr int mostLanes = 1024;

 private:
  // How taps are added: by a formula, which has two, four or five entries in the tables, or else in
  // turn, as they are or each product rounded, or in lanes if there are many.
  enum class Shape {
    TwoEntries,
    FourEntries,
    FiveEntries,
    Fused,
    Rounded,
    Lanes
  };

  int lanesInPixel() const { return tile_.channels == 3 ? 4 : tile_.channels; }
  bool isEightToOne() const { return taps_ == 8 && tile_.channels == 1; }
  void fill();
  void fillLanes();
  template <Shape shape>
  void add(const float* sums, float* results) const;
  template <Shape shape, int reach>
  void add(const float* sums, float* results) const;
  void addLanes(const float* sums, float* results) const;

  SuperTile tile_;
  int64_t begin_, width_;
  Shape shape_;
  int taps_, reach_;

  // Of eight results at a time: where their pixels begin, and for each tap their places from there
  // on and their weights.
  static constexpr int mostTaps = 2048;
  int32_t begins_[mostLanes / 8];
  alignas(32) int32_t places_[mostTaps];
  alignas(32) float weights_[mostTaps], factors_[mostLanes], scales_[mostLanes];

  // Of results with many taps, one at a time: the place where each one's period begins, and its
  // pixels from there on.
  const int32_t* pixels_[mostLanes];
};

}  // namespace nuqi::resize
