// Draws the runs of affine and perspective warps, a block of points at a time:
//
//   drawPoints(tile, reach, points, areNearest, [&](const Run& run, const PointBlock& block) {
//     ...
//   });
//
// In rotated images, runs are deferred until several rows can be drawn together, a few columns at a
// time.
#pragma once

#include "warp/draw.h"

namespace nuqi::warp {

// Consecutive points of one run, or equally many consecutive points from each of several rows.
// `count` is the number of all points, `sideBySide` that of consecutive ones.
struct PointBlock {
  static constexpr int32_t maxPoints = 256;  // of one run; several rows can have more
  struct Group {
    int64_t points, results;  // offsets from the first ones, those of results in bytes
  };

  const double *x, *y;
  char* results;
  int32_t count, sideBySide;
  const Group* groups;  // one for every eight points, or one for each row
};

// Draws the runs of a tile for drawPoints. points.startRun(run) starts a run; after that,
// points.next(x, y, count) stores its next points and returns the offset from x and y at which they
// begin.
template <typename Points, typename Draw>
class PointDrawing {
 public:
  // Nearest warps draw all `columns` of one row before the next row, unless the step makes the
  // source's rows compete for the same cache sets.
  PointDrawing(const Tile& tile, bool areNearest, const Draw& draw)
      : tile_(tile),
        sideBySide_(areNearest && tile.src.step % 2048 != 0 ? columns : 8),
        draw_(draw) {}

  void add(const Run& run, Points& points) {
    if (run.place == Run::Right && deferredCount_ > 0 &&
        rows_[deferredCount_ - 1].inside.y == run.y) {
      rows_[deferredCount_ - 1].right = run;
      return;
    }
    points.startRun(run);
    if (!isDeferred(run, points)) return drawRun(run, points);
    if (deferredCount_ == maxRows) drawDeferred();
    Row& row = rows_[deferredCount_++];
    row.points = points, row.inside = run, row.right.count = 0;
  }

  void drawDeferred() {
    while (drawColumns()) continue;
    for (int i = 0; i < deferredCount_; ++i) {
      auto& [points, inside, right] = rows_[i];
      drawRun(inside, points);
      if (right.count == 0) continue;
      points.startRun(right);
      drawRun(right, points);
    }
    deferredCount_ = 0;
  }

 private:
  static constexpr int32_t maxPoints = PointBlock::maxPoints, maxRows = 16, columns = 64;
  static constexpr int32_t room = columns + 8;  // a row's points and their offset

  struct Row {
    Points points;
    Run inside, right;
  };

  bool isDeferred(const Run& run, const Points& points) const {
    return run.isInside() && run.count >= columns &&
           shouldDrawRowsTogether(points.sourceExtent(run), tile_.src.step, run.count, 1.5);
  }

  void drawRun(const Run& run, Points& points) {
    char* results = tile_.at(run.x, run.y);
    for (int32_t left = run.count; left > 0; left -= maxPoints) {
      const int32_t count = std::min(left, maxPoints), first = points.next(x_, y_, count);
      for (; 8 * neighbourCount_ < count; ++neighbourCount_) {
        const int64_t i = 8 * neighbourCount_;
        neighbours_[neighbourCount_] = {i, i * tile_.pixelBytes};
      }
      draw_(run, PointBlock{x_ + first, y_ + first, results, count, count, neighbours_});
      results += int64_t{count} * tile_.pixelBytes;
    }
  }

  // Draws the next columns of all deferred rows that have enough left. Returns false if there are
  // none.
  bool drawColumns() {
    PointBlock::Group groups[maxRows];
    int32_t count = 0;
    for (int i = 0; i < deferredCount_; ++i) {
      auto& [points, inside, right] = rows_[i];
      if (inside.count < columns) continue;
      const int32_t start = count * room, first = points.next(x_ + start, y_ + start, columns);
      groups[count++] = {start + first, tile_.at(inside.x, inside.y) - tile_.dst.pixels};
      inside.x += columns, inside.count -= columns;
    }
    if (count == 0) return false;
    // A cache line holds pixels for several rows of results, so only every eighth row is
    // prefetched.
    for (int32_t i = count - 1; i >= 0; i -= 8) {
      for (int32_t k = 0; k < columns; ++k) {
        const int64_t at = groups[i].points + k;
        const char* const row = tile_.src.row(static_cast<int64_t>(y_[at]));
        _mm_prefetch(row + static_cast<int64_t>(x_[at]) * tile_.pixelBytes, _MM_HINT_T0);
      }
    }
    for (int32_t i = 0; i < columns; i += sideBySide_) {
      draw_(rows_[0].inside, PointBlock{x_ + i, y_ + i, tile_.dst.pixels + i * tile_.pixelBytes,
                                        count * sideBySide_, sideBySide_, groups});
    }
    return true;
  }

  const Tile& tile_;
  int32_t sideBySide_;  // how many columns of a deferred row are drawn before the next row's
  const Draw& draw_;
  PointBlock::Group neighbours_[maxPoints / 8];
  int32_t neighbourCount_ = 0, deferredCount_ = 0;
  // A union, because initialising all rows would take longer than drawing a small image.
  union {
    Row rows_[maxRows];
  };
  alignas(32) double x_[maxRows * room], y_[maxRows * room];
};

// With isInsideDrawn, runs inside the source are skipped: they have been drawn already.
template <typename Points, typename Draw>
__attribute__((noinline)) NuqStatus drawPoints(const Tile& tile, Reach reach, Points&& source,
                                               bool areNearest, const Draw& draw,
                                               bool isInsideDrawn = false) {
  PointDrawing<Points, Draw> drawing(tile, areNearest, draw);
  const auto add = [&](const Run& run, Points& points) {
    if (!(isInsideDrawn && run.isInside())) drawing.add(run, points);
  };
  const NuqStatus status = drawRuns(tile, reach, std::move(source), add);
  drawing.drawDeferred();
  return status;
}

// Samples the points of a block. If points that may lie outside the source need different
// treatment, the sampler has one of
//
//   sampler.atEdge()   returns a sampler for such points
//   sampler.sampleEdge(x, y, dst, written, isBelow)
template <typename T, Layout layout, typename Sampler>
void sampleBlock(const Sampler& sampler, const Run& run, const PointBlock& block) {
  const double *const x = block.x, *const y = block.y;
  char* const results = block.results;
  const int32_t count = block.count;
  const PointBlock::Group* const groups = block.groups;
  const bool isInside = run.isInside();
  if constexpr (requires { sampler.atEdge(); }) {
    if (!isInside) return sampleBlock<T, layout>(sampler.atEdge(), run, block);
  } else if constexpr (requires { &Sampler::sampleEdge; }) {
    if (!isInside) {
      for (int32_t i = 0; i < count; i += lanesOf<T>) {
        const auto points = pointsAt<T>(x + i, y + i, count - i, isInside);
        sampler.sampleEdge(
            points.x, points.y, reinterpret_cast<T*>(results) + i * elementsOf(layout),
            points.written, run.isBelow);
      }
      return;
    }
  }
  if constexpr (Sampler::atOnce == 1) {
    const int32_t sideBySide = block.sideBySide;
    for (int32_t i = 0; i * sideBySide < count; ++i) {
      const auto [first, result] = groups[i];
      samplePoints<T, layout>(
          sampler, sideBySide, reinterpret_cast<T*>(results + result),
          [=, first = first](int64_t k) NUQI_INLINE_LAMBDA {
            return pointsAt<T>(x + first + k, y + first + k, sideBySide - k, isInside);
          });
    }
  } else {
    const auto within = [](int64_t i) NUQI_INLINE_LAMBDA { return lanesOf<T> == 8 ? 0 : i % 8; };
    sampleGroups<T>(
        sampler, count,
        [=](int64_t i) NUQI_INLINE_LAMBDA {
          return reinterpret_cast<T*>(results + groups[i / 8].results) +
                 within(i) * elementsOf(layout);
        },
        [=](int64_t i) NUQI_INLINE_LAMBDA {
          const int64_t at = groups[i / 8].points + within(i);
          return pointsAt<T>(x + at, y + at, count - i, isInside);
        });
  }
}

// Draws a warp with a sampler (warp/sample_points.h).
template <typename T, Layout layout, typename Points, typename Sampler>
NuqStatus drawPixels(const Tile& tile, Reach reach, Points&& source, const Sampler& sampler,
                     bool isInsideDrawn = false) {
  const auto draw = [&](const Run& run, const PointBlock& block) {
    sampleBlock<T, layout>(sampler, run, block);
  };
  return drawPoints(tile, reach, std::move(source), Sampler::atOnce == 1, draw, isInsideDrawn);
}

}  // namespace nuqi::warp
