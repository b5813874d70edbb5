// Finds the interval between sorted levels that a value lies in.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/image.h"
#include "core/register.h"

namespace nuqi {

// The range of the levels is cut into equal cells, which tell where to begin: where levels are
// spread evenly, no more than two intervals are left to choose from. All searches take the same
// number of steps, so that processors foresee their branches. Levels may lie at any address.
template <typename Level>
class LevelSearch {
 public:
  // For about so many values. There must be at least two levels.
  LevelSearch(const Level* levels, int64_t count, int64_t values)
      : levels_(levels),
        first_(loadElement(levels)),
        end_(loadElement(levels + count - 1)),
        cells_(values > 512 + count ? mostCells : 1),
        cellsPerUnit_(static_cast<float>(cells_) /
                      (static_cast<float>(end_) - static_cast<float>(first_))) {
    const auto intervals = static_cast<int32_t>(count - 1);
    int32_t most = intervals;
    if (cells_ > 1) {
      for (int64_t k = 0; k < count; ++k) ++begins_[cellOf(loadElement(levels + k))];
      most = 0;
      int32_t levelsBefore = 0;
      for (int cell = 0; cell < cells_; ++cell) {
        const int32_t here = begins_[cell];
        begins_[cell] = std::max(levelsBefore - 1, 0);
        levelsBefore += here;
        most = std::max(most, here + 1);
      }
    }
    // The last searches begin earlier, so that they end with the last interval.
    choices_ = std::min(most, intervals);
    for (int cell = 0; cell < cells_; ++cell) {
      begins_[cell] = std::min(begins_[cell], intervals - choices_);
    }
  }

  // For each value the last interval that doesn't begin above it, or -1 when the levels don't
  // contain it, as for NaNs.
  void operator()(const Level* values, int64_t count, int32_t* intervals) const {
    for (int64_t i = 0; i < count; ++i) intervals[i] = cellOf(values[i]);
    for (int64_t i = 0; i < count; ++i) {
      const Level value = values[i];
      int32_t interval = begins_[intervals[i]];
      for (int32_t choices = choices_; choices > 1;) {
        const int32_t half = choices / 2;
        int32_t isReached = loadElement(levels_ + interval + half) <= value;
        asm("" : "+r"(isReached));  // or GCC would make it a branch, which goes either way
        interval += half & -isReached;
        choices -= half;
      }
      intervals[i] = first_ <= value && value < end_ ? interval : -1;
    }
  }

 private:
  static constexpr int mostCells = 1024;

  // Never falls as values rise, however it is rounded.
  NUQI_INLINE int cellOf(Level value) const {
    const float place = (static_cast<float>(value) - static_cast<float>(first_)) * cellsPerUnit_;
    const auto last = static_cast<float>(cells_ - 1);
    return place > 0 ? static_cast<int>(place < last ? place : last) : 0;
  }

  const Level* levels_;
  Level first_, end_;
  int cells_;
  float cellsPerUnit_;
  int32_t choices_;
  int32_t begins_[mostCells] = {};
};

// Searches the elements of one channel of an image with so many in a pixel, and calls
// use(x, y, element, interval) for each.
template <typename Level, typename T, typename Search, typename Use>
NUQI_INLINE void searchChannel(const Image<const T>& src, int elements, const Region& region,
                               const Search& search, Use use) {
  constexpr int64_t part = 512;
  Level values[part];
  int32_t intervals[part];
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = 0; x < region.width; x += part) {
      const int64_t width = std::min(part, region.width - x);
      const T* const first = src.row(y) + x * elements;
      for (int64_t i = 0; i < width; ++i) values[i] = loadElement(first + i * elements);
      search(values, width, intervals);
      for (int64_t i = 0; i < width; ++i) use(x + i, y, values[i], intervals[i]);
    }
  }
}

}  // namespace nuqi
