// The source points of a perspective warp.
//
// Numerators and denominators grow by additions. Where these sums begin, and which pixels share a
// division, decides last bits, and to which pixel a point in the middle of two belongs, so it is
// part of the result.
#pragma once

#include "core/buffer.h"
#include "warp/draw.h"

namespace nuqi::warp {

// The points of some neighbouring pixels of a row.
class PointRow {
 public:
  // What it takes of a work buffer for so many pixels.
  static ByteCount bytes(int64_t pixels) {
    return ByteCount(2 * roomFor(pixels)) * sizeof(double) + 31;
  }

  // From a column on.
  const double* x(int32_t column) const { return x_ + (column - first_); }
  const double* y(int32_t column) const { return y_ + (column - first_); }

 protected:
  explicit PointRow(const Tile& tile)
      : toSource_(tile.spec.toSource),
        x_(alignedUp<double>(tile.buffer, 32)),
        y_(x_ + roomFor(tile.columns.count())) {}

  const double (&toSource_)[3][3];
  double *x_, *y_;
  int32_t first_ = 0;

 private:
  // Whole groups of eight, and another one.
  static int64_t roomFor(int64_t pixels) { return (pixels + 7) / 8 * 8 + 8; }
};

class PerspectivePoints : public PointRow {
 public:
  explicit PerspectivePoints(const Tile& tile) : PointRow(tile) {}

  void startAt(int32_t row);
  void nextRow();
  void findRow(const Span& columns);

 private:
  // At column 0; the denominator at column 1 has sums of its own.
  struct {
    double x, y, scale, nextScale;
  } row_{};
};

// The same with a division for each pixel, for tiles that reach the horizon.
class DividedPoints : public PointRow {
 public:
  explicit DividedPoints(const Tile& tile) : PointRow(tile) {}

  void startAt(int32_t row);
  void nextRow();
  void findRow(const Span& columns);

 private:
  double row_[3] = {};  // at column 0
};

}  // namespace nuqi::warp
