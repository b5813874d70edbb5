// Affine warps that don't turn. All their rows inside the source show the same columns, which are
// found once, and some rows are the same as the one above.
#pragma once

#include <algorithm>

#include "core/buffer.h"
#include "core/memory.h"
#include "warp/affine_points.h"

namespace nuqi::warp {

class UprightRows {
 public:
  explicit UprightRows(const Tile& tile)
      : tile_(tile), memory_(tile.columns.count() > mostNarrow ? tile.buffer : narrow_) {}

  bool exist() const { return tile_.spec.toSource[0][1] == 0 && tile_.spec.toSource[1][0] == 0; }

  // Copies a run from the row above where that shows the same place of the source, unless rows of
  // the destination overlap.
  bool copyAbove(const Run& run, double place) {
    auto& [next, placeAbove] = last_[run.place];
    const bool areApart = std::abs(tile_.dst.step) >= tile_.columns.count() * tile_.pixelBytes;
    const bool isSame = run == next && place == placeAbove && areApart;
    next = run, ++next.y, placeAbove = place;
    if (!isSame) return false;
    char* const dst = tile_.at(run.x, run.y);
    ownMemCopyRow(dst - tile_.dst.step, dst, int64_t{run.count} * tile_.pixelBytes);
    return true;
  }

  // For tables of the columns, up to 12 bytes for each. For long these warps didn't use their
  // buffer, and programs bring too small ones to narrow tiles.
  BufferAreas areas() { return BufferAreas(memory_, alignof(double)); }

  // Calls find(i, x, count) with the points of some columns, from the i-th one on, for all columns
  // of a run. Does nothing and returns false where they are those of the run before.
  template <typename Find>
  bool findColumns(const Run& run, AffinePoints& points, Find find) {
    if (run.x == first_ && run.count == count_) return false;
    first_ = run.x, count_ = run.count;
    points.startRun(run);
    alignas(32) double x[PointBlock::most], y[PointBlock::most];
    for (int32_t i = 0; i < run.count; i += PointBlock::most) {
      const int32_t count = std::min(run.count - i, PointBlock::most);
      points.next(x, y, count);
      find(i, x, count);
    }
    return true;
  }

 private:
  static constexpr int64_t mostNarrow = 1024;

  const Tile& tile_;
  struct {
    Run next;  // the same one row further down
    double place;
  } last_[3] = {};
  void* memory_;
  int32_t first_ = 0, count_ = 0;
  char narrow_[12 * mostNarrow + 64];
};

// Whether columns are neighbours, from the first one to the last.
inline bool areNeighbours(const int32_t* columns, int32_t count) {
  const auto isGap = [](int32_t a, int32_t b) { return b != a + 1; };
  return std::adjacent_find(columns, columns + count, isGap) == columns + count;
}

}  // namespace nuqi::warp
