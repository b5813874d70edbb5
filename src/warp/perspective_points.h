// The source points of a perspective warp.
//
// Numerators and denominators are accumulated from pixel to pixel. Where these running sums start,
// and which pixels share a division, decides the last bits, and which pixel is nearest to a point
// midway between two. So it is part of the result and must not change.
#pragma once

#include "core/buffer.h"
#include "warp/draw_points.h"

namespace nuqi::warp {

// A linear function of the column, at four pixels.
struct Ramp {
  __m256d values;
  double step;

  void advance(int pixels) { values += pixels * step; }
};

// Computes the points of a row, any number of them at a time.
class PerspectivePoints {
 public:
  PerspectivePoints() = default;
  explicit PerspectivePoints(const Tile& tile) : toSource_(tile.spec.toSource) {}

  void startAt(int32_t row);
  void nextRow();
  void findRow(const Span& columns);

  SourceExtent sourceExtent(const Run& run) const;
  // The runs of a row continue one sequence of points.
  void startRun(const Run&) {}
  int32_t next(double* x, double* y, int32_t count);

 private:
  const double (*toSource_)[3];
  // The next group of four pixels, and the number of pixels in the row from there on.
  Ramp x_, y_, scale_;
  int64_t left_;
  bool isFirst_;
  // The previous group, whose last `pending_` points haven't been returned yet.
  __m256d lastX_, lastY_;
  int32_t pending_;
  // At column 0. The denominator at column 1 is accumulated separately.
  struct {
    double x, y, scale, nextScale;
  } row_;
};

// The same with one division per pixel, for nearest warps whose source reaches the horizon
// (Spec::drawsAllRows). Computes a whole row at once.
class DividedPoints {
 public:
  explicit DividedPoints(const Tile& tile)
      : toSource_(tile.spec.toSource),
        x_(alignedUp<double>(tile.buffer, 32)),
        y_(x_ + roomFor(tile.columns.count())) {}

  // The work buffer that it needs for rows of this many pixels.
  static ByteCount bytes(int64_t pixels) {
    return ByteCount(2 * roomFor(pixels)) * sizeof(double) + 31;
  }

  void startAt(int32_t row);
  void nextRow();
  void findRow(const Span& columns);

  // The coordinates from a column on.
  const double* x(int32_t column) const { return x_ + (column - first_); }
  const double* y(int32_t column) const { return y_ + (column - first_); }

 private:
  // Room for full groups of eight, plus one more group.
  static int64_t roomFor(int64_t pixels) { return (pixels + 7) / 8 * 8 + 8; }

  const double (&toSource_)[3][3];
  double *x_, *y_;
  int32_t first_ = 0;
  double row_[3] = {};  // at column 0
};

}  // namespace nuqi::warp
