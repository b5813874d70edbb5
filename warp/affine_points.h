// The source points of an affine warp, by additions.
//
// A point is the one a few places before it plus a multiple of the step. How many places these are,
// and where products are rounded, decides to which pixel a point in the middle of two belongs, so
// it is part of the result.
#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "warp/draw.h"

namespace nuqi::warp {

// The points of neighbouring pixels, in pieces that stay in the innermost cache.
struct PointBlock {
  static constexpr int32_t size = 256;
  alignas(32) double x[size], y[size];
};

// How the points of a run are added up.
struct PointSums {
  // Points are added up in groups of 1, 2, 4 or 8. What is left of the groups goes in halves, or is
  // the beginning of another one.
  int group;
  enum Start {
    Pair,    // the first two each from their column
    Single,  // the first from its column
    Product  // the same, the product rounded
  } start;
  bool hasHalves = true;
};

class AffinePoints {
 public:
  // The beginnings of rows are added up too, or each computed from its row.
  explicit AffinePoints(const Spec& spec, bool addsRows = true)
      : x_{spec.toSource[0], addsRows}, y_{spec.toSource[1], addsRows} {}

  void startAt(int32_t row) {
    x_.startAt(row);
    y_.startAt(row);
  }
  void nextRow() {
    x_.nextRow();
    y_.nextRow();
  }

  // Calls use(block, first, count) for the pixels of a run from `first` on. The offset is added to
  // the points that groups begin with.
  template <typename Use>
  void forEachBlock(const Run& run, const PointSums& sums, double offset, Use use) const {
    PointBlock block;
    Series x(x_, run.x, sums, offset), y(y_, run.x, sums, offset);
    for (int32_t first = 0; first < run.count; first += PointBlock::size) {
      const int32_t count = std::min(run.count - first, PointBlock::size);
      if (sums.group == 1) {
        Series::writeSingly(x, y, block, count);
      } else {
        x.write(block.x, count);
        y.write(block.y, count);
      }
      use(block, first, count);
    }
  }

 private:
  // One coordinate: row + column * step.
  struct Axis {
    const double* coefficients;
    bool addsRows;
    int32_t y = 0;
    double row = 0;

    double step() const { return coefficients[0]; }
    void startAt(int32_t first) {
      y = first;
      row = std::fma(coefficients[1], y, coefficients[2]);
    }
    void nextRow() {
      if (addsRows) {
        row += coefficients[1];
      } else {
        startAt(y + 1);
      }
    }
    double at(int32_t column) const { return std::fma(column, step(), row); }
  };

  // The points of a run along one axis.
  class Series {
   public:
    Series(const Axis& axis, int32_t column, const PointSums& sums, double offset);
    // Only the last block of a run may end within a group.
    void write(double* points, int32_t count);
    // Groups of one, along both axes. Each sum waits for the one before.
    static void writeSingly(Series& x, Series& y, PointBlock& points, int32_t count);

   private:
    int group_;
    bool hasHalves_;
    double step_;
    __m256d next_[2];
  };

  Axis x_, y_;
};

}  // namespace nuqi::warp
