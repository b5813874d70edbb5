// The source points of an affine warp, by additions.
//
// A point is the one a few places before it plus a multiple of the step. How many places these are,
// and where products are rounded, decides to which pixel a point in the middle of two belongs, so
// it is part of the result.
#pragma once

#include <immintrin.h>

#include <algorithm>
#include <cmath>

#include "warp/draw.h"

namespace nuqi::warp {

// The points of neighbouring pixels, in pieces that stay in the innermost cache.
struct PointBlock {
  static constexpr int32_t size = 256;
  alignas(32) double x[size], y[size];
};

// How the points of a run begin.
enum class Start {
  Pair,    // the first two each from their column
  Single,  // the first from its column
  Sum      // the same, the product rounded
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

  // Calls use(block, first, count) for the pixels of a run from `first` on. Points are added up in
  // groups; the offset is added to those that they begin with. What is left of the groups goes in
  // halves, or is the beginning of another one.
  template <int group, Start start, bool hasHalves = true, typename Use>
  void forEachBlock(const Run& run, double offset, Use use) {
    PointBlock block;
    Series<group, start, hasHalves> x(x_, run, offset), y(y_, run, offset);
    for (int32_t first = 0; first < run.count; first += PointBlock::size) {
      const int32_t count = std::min(run.count - first, PointBlock::size);
      x.write(block.x, count);
      y.write(block.y, count);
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

  template <int group, Start start, bool hasHalves>
  class Series {
   public:
    Series(const Axis& axis, const Run& run, double offset) : step_(axis.step()) {
      const int32_t column = run.x;
      const double first = start == Start::Sum ? axis.row + step_ * column : axis.at(column);
      next_[0] = first + offset;
      if constexpr (group > 1) {
        next_[1] = start == Start::Pair ? axis.at(column + 1) + offset : next_[0] + step_;
      }
      if constexpr (group > 2) {
        // Three steps are one and two.
        next_[2] = next_[0] + 2 * step_;
        next_[3] = start == Start::Pair ? next_[1] + 2 * step_ : next_[0] + (step_ + 2 * step_);
      }
      if constexpr (group > 4) {
        for (int i = 0; i < 4; ++i) next_[4 + i] = next_[i] + 4 * step_;
      }
    }

    // Only the last block of a run may end within a group.
    void write(double* points, int32_t count) {
      int32_t i = 0;
      if constexpr (group >= 4) {
        const __m256d steps = _mm256_set1_pd(group * step_);
        __m256d next[group / 4];
        for (int k = 0; k < group / 4; ++k) next[k] = _mm256_loadu_pd(next_ + 4 * k);
        for (; i + group <= count; i += group) {
          for (int k = 0; k < group / 4; ++k) {
            _mm256_store_pd(points + i + 4 * k, next[k]);
            next[k] = _mm256_add_pd(next[k], steps);
          }
        }
        for (int k = 0; k < group / 4; ++k) _mm256_storeu_pd(next_ + 4 * k, next[k]);
      } else {
        for (; i + group <= count; i += group) {
          for (int k = 0; k < group; ++k) {
            points[i + k] = next_[k];
            next_[k] += group * step_;
          }
        }
      }
      if constexpr (!hasHalves) {
        std::copy_n(next_, count - i, points + i);
        return;
      }
      // Each half begins with the first points of the one before.
      for (int half = group / 2; half > 0; half /= 2) {
        if ((count & half) == 0) continue;
        for (int k = 0; k < half; ++k) {
          points[i + k] = next_[k];
          next_[k] += half * step_;
        }
        i += half;
      }
    }

   private:
    double step_;
    double next_[group];
  };

  Axis x_, y_;
};

}  // namespace nuqi::warp
