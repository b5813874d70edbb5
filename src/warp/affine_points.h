// The source points of an affine warp, computed by repeated addition.
//
// Each point is the one a few pixels before it plus a multiple of the step. How many pixels that
// is, and which products are rounded, decides which pixel is nearest if a point lies midway between
// two. So this order is part of the result and must not change.
#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "warp/draw_points.h"

namespace nuqi::warp {

// How the points of a run are accumulated.
struct PointSums {
  // Points are accumulated in groups of 1, 2, 4 or 8: each group from the one before. With
  // hasHalves, the tail is split into groups of 4, 2 and 1; otherwise it is the start of another
  // full group.
  int group;
  enum Start {
    Pair,    // the first two points are each computed from their column
    Single,  // only the first point is
    Product  // the same, but with a rounded product
  } start;
  bool hasHalves = true;
};

class AffinePoints {
 public:
  // Whether a run outside the source starts with a rounded product. Only asked if all of a tile is
  // drawn, as with a replicated border.
  using IsRounded = bool (*)(const Run& run);

  AffinePoints() = default;
  // `offset` is added to the points that a run starts with. With addsRows, the start of each row is
  // accumulated from the row above; otherwise it is computed from the row's number.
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

  SourceExtent sourceExtent(const Run& run) const {
    return {run.count * std::abs(x_.step()), run.count * std::abs(y_.step())};
  }

  void startRun(const Run& run) {
    const PointSums& sums = run.isInside() ? inside_ : atEdge_;
    const bool isRounded = !run.isInside() && isRounded_ != nullptr && isRounded_(run);
    const PointSums::Start start = isRounded ? PointSums::Product : sums.start;
    runX_.start(x_, run.x, sums, start, offset_);
    runY_.start(y_, run.x, sums, start, offset_);
  }
  // `count` must be a multiple of eight, except in the last call for a run.
  int32_t next(double* x, double* y, int32_t count) {
    if (runX_.isSingle()) {
      Series::writeSingly(runX_, runY_, x, y, count);
    } else {
      runX_.write(x, count);
      runY_.write(y, count);
    }
    return 0;
  }

  // For axis-aligned warps: only the x coordinates of the next points, and the y coordinate that a
  // whole row shares.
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

  // One coordinate of a run's points.
  class Series {
   public:
    void start(const Axis& axis, int32_t column, const PointSums& sums, PointSums::Start start,
               double offset);
    bool isSingle() const { return group_ == 1; }
    void write(double* points, int32_t count);
    // Groups of one, for both coordinates at once, because each sum has to wait for the one before.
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
