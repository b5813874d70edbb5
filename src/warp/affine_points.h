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

#include "warp/draw_points.h"

namespace nuqi::warp {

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
  // Whether a run at a replicated edge begins with a rounded product.
  using IsRounded = bool (*)(const Run& run);

  AffinePoints() = default;
  // The offset is added to the points that groups begin with. The beginnings of rows are added up
  // too, or each computed from its row.
  AffinePoints(const Spec& spec, Reach reach, const PointSums& inside, int groupAtEdge,
               IsRounded isRounded, double offset = 0, bool addsRows = true)
      : x_{spec.toSource[0], addsRows, 0, 0},
        y_{spec.toSource[1], addsRows, 0, 0},
        inside_(inside),
        atEdge_{groupAtEdge, PointSums::Single},
        isRounded_(reach == Reach::Tile ? isRounded : nullptr),
        offset_(offset) {}

  void startAt(int32_t row) {
    x_.startAt(row);
    y_.startAt(row);
  }
  void nextRow() {
    x_.nextRow();
    y_.nextRow();
  }

  Way wayOf(const Run& run) const {
    return {run.count * std::abs(x_.step()), run.count * std::abs(y_.step())};
  }

  void startRun(const Run& run) {
    const PointSums& sums = run.isInside() ? inside_ : atEdge_;
    const bool isRounded = !run.isInside() && isRounded_ != nullptr && isRounded_(run);
    const PointSums::Start start = isRounded ? PointSums::Product : sums.start;
    runX_.start(x_, run.x, sums, start, offset_);
    runY_.start(y_, run.x, sums, start, offset_);
  }
  // Only the last points of a run may end within a group of eight.
  int32_t next(double* x, double* y, int32_t count) {
    if (runX_.isSingle()) {
      Series::writeSingly(runX_, runY_, x, y, count);
    } else {
      runX_.write(x, count);
      runY_.write(y, count);
    }
    return 0;
  }

  // For warps that don't turn: the next columns alone, and the row that all of them lie in.
  void nextColumns(double* x, int32_t count) { runX_.write(x, count); }
  double row() const { return y_.row + offset_; }

 private:
  // One coordinate: row + column * step.
  struct Axis {
    const double* coefficients;
    bool addsRows;
    int32_t y;
    double row;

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
    void start(const Axis& axis, int32_t column, const PointSums& sums, PointSums::Start start,
               double offset);
    bool isSingle() const { return group_ == 1; }
    void write(double* points, int32_t count);
    // Groups of one, along both axes. Each sum waits for the one before.
    static void writeSingly(Series& x, Series& y, double* pointsX, double* pointsY, int32_t count);

   private:
    int group_;
    bool hasHalves_;
    double step_;
    __m256d next_[2];
  };

  Axis x_, y_;
  PointSums inside_, atEdge_;
  IsRounded isRounded_;
  double offset_;
  Series runX_, runY_;
};

}  // namespace nuqi::warp
