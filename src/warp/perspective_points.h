// The source points of a perspective warp.
//
// Numerators and denominators grow by additions. Where these sums begin, and which pixels share a
// division, decides last bits, and to which pixel a point in the middle of two belongs, so it is
// part of the result.
#pragma once

#include "core/buffer.h"
#include "warp/draw_points.h"

namespace nuqi::warp {

// A value that grows by the same step from pixel to pixel, at four of them.
struct Line {
  __m256d values;
  double step;

  void advance(int pixels) { values += pixels * step; }
};

// The points of a row, a few at a time. They needn't be asked for in whole groups.
class PerspectivePoints {
 public:
  PerspectivePoints() = default;
  explicit PerspectivePoints(const Tile& tile) : toSource_(tile.spec.toSource) {}

  void startAt(int32_t row);
  void nextRow();
  void findRow(const Span& columns);

  Way wayOf(const Run& run) const;
  // The runs of a row share their points.
  void startRun(const Run&) {}
  int32_t next(double* x, double* y, int32_t count);

 private:
  const double (*toSource_)[3];
  // The next group of four pixels, and how many of the row are left from there on.
  Line x_, y_, scale_;
  int64_t left_;
  bool isFirst_;
  // The group before it, of which so many points are still to come.
  __m256d lastX_, lastY_;
  int32_t rest_;
  // At column 0; the denominator at column 1 has sums of its own.
  struct {
    double x, y, scale, nextScale;
  } row_;
};

// The same with a division for each pixel, for tiles that reach the horizon. A row is found whole.
class DividedPoints {
 public:
  explicit DividedPoints(const Tile& tile)
      : toSource_(tile.spec.toSource),
        x_(alignedUp<double>(tile.buffer, 32)),
        y_(x_ + roomFor(tile.columns.count())) {}

  // What it takes of a work buffer for so many pixels.
  static ByteCount bytes(int64_t pixels) {
    return ByteCount(2 * roomFor(pixels)) * sizeof(double) + 31;
  }

  void startAt(int32_t row);
  void nextRow();
  void findRow(const Span& columns);

  // From a column on.
  const double* x(int32_t column) const { return x_ + (column - first_); }
  const double* y(int32_t column) const { return y_ + (column - first_); }

 private:
  // Whole groups of eight, and another one.
  static int64_t roomFor(int64_t pixels) { return (pixels + 7) / 8 * 8 + 8; }

  const double (&toSource_)[3][3];
  double *x_, *y_;
  int32_t first_ = 0;
  double row_[3] = {};  // at column 0
};

}  // namespace nuqi::warp
