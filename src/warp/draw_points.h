// How affine and perspective warps draw the points of their runs, some at a time:
//
//   drawPoints(tile, reach, points, [&](const Run& run, const PointBlock& block) { ... });
//
// Where a picture is turned, rows wait for each other, and a few columns of all of them are drawn
// at a time.
#pragma once

#include "warp/draw.h"

namespace nuqi::warp {

// Some points of one run, side by side, or of some rows, as many of each.
struct PointBlock {
  static constexpr int32_t most = 256;
  struct Group {
    int64_t points, results;  // counted from the first ones, the results in bytes
  };

  const double *x, *y;
  char* results;
  int32_t count, sideBySide;
  const Group* groups;  // of eight, or of those side by side
};

// Gives drawPoints the runs of a tile. Points are told each run by startRun(run), and then find the
// next ones by next(x, y, count), at some distance behind x and y, which it returns.
template <typename Points, typename Draw>
class PointDrawing {
 public:
  // Nearest pixels are copied row by row, unless rows of the source share few places in the cache.
  PointDrawing(const Tile& tile, bool areNearest, const Draw& draw)
      : tile_(tile),
        sideBySide_(areNearest && tile.src.step % 2048 != 0 ? columns : 8),
        draw_(draw) {}

  void add(const Run& run, Points& points) {
    if (run.place == Run::Right && waiting_ > 0 && rows_[waiting_ - 1].inside.y == run.y) {
      rows_[waiting_ - 1].right = run;
      return;
    }
    points.startRun(run);
    if (!waits(run, points)) return drawRun(run, points);
    if (waiting_ == mostRows) drawWaiting();
    Row& row = rows_[waiting_++];
    row.points = points, row.inside = run, row.right.count = 0;
  }

  void drawWaiting() {
    while (drawColumns()) continue;
    for (int i = 0; i < waiting_; ++i) {
      auto& [points, inside, right] = rows_[i];
      drawRun(inside, points);
      if (right.count == 0) continue;
      points.startRun(right);
      drawRun(right, points);
    }
    waiting_ = 0;
  }

 private:
  static constexpr int32_t most = PointBlock::most, mostRows = 16, columns = 64;
  static constexpr int32_t room = columns + 8;  // for the points of a row, and where they begin

  struct Row {
    Points points;
    Run inside, right;
  };

  bool waits(const Run& run, const Points& points) const {
    return run.isInside() && run.count >= columns &&
           isTurned(points.wayOf(run), tile_.src.step, run.count, 1.5);
  }

  void drawRun(const Run& run, Points& points) {
    char* results = tile_.at(run.x, run.y);
    for (int32_t left = run.count; left > 0; left -= most) {
      const int32_t count = std::min(left, most), first = points.next(x_, y_, count);
      for (; 8 * neighbourCount_ < count; ++neighbourCount_) {
        const int64_t i = 8 * neighbourCount_;
        neighbours_[neighbourCount_] = {i, i * tile_.pixelBytes};
      }
      draw_(run, PointBlock{x_ + first, y_ + first, results, count, count, neighbours_});
      results += int64_t{count} * tile_.pixelBytes;
    }
  }

  // The next columns of all rows that still have as many. False when there are none.
  bool drawColumns() {
    PointBlock::Group groups[mostRows];
    int32_t count = 0;
    for (int i = 0; i < waiting_; ++i) {
      auto& [points, inside, right] = rows_[i];
      if (inside.count < columns) continue;
      const int32_t start = count * room, first = points.next(x_ + start, y_ + start, columns);
      groups[count++] = {start + first, tile_.at(inside.x, inside.y) - tile_.dst.pixels};
      inside.x += columns, inside.count -= columns;
    }
    if (count == 0) return false;
    // Lines of the cache hold pixels for several rows, so that few have to ask for them.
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
  int32_t sideBySide_;  // so many columns of the waiting rows are drawn at a time
  const Draw& draw_;
  PointBlock::Group neighbours_[most / 8];
  int32_t neighbourCount_ = 0, waiting_ = 0;
  // To initialise all of them would take longer than to draw a small picture.
  union {
    Row rows_[mostRows];
  };
  alignas(32) double x_[mostRows * room], y_[mostRows * room];
};

// What lies inside the source may have been drawn already.
template <typename Points, typename Draw>
__attribute__((noinline)) NuqStatus drawPoints(const Tile& tile, Reach reach, Points&& source,
                                               bool areNearest, const Draw& draw,
                                               bool isInsideDrawn = false) {
  PointDrawing<Points, Draw> drawing(tile, areNearest, draw);
  const auto add = [&](const Run& run, Points& points) {
    if (!(isInsideDrawn && run.isInside())) drawing.add(run, points);
  };
  const NuqStatus status = drawRuns(tile, reach, std::move(source), add);
  drawing.drawWaiting();
  return status;
}

// Samples the points of a block. For those that may lie outside the source, samplers have one of
//
//   sampler.atEdge()   another sampler
//   sampler.sampleEdge(x, y, dst, written, isBelow)
//
// unless they make no difference.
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
