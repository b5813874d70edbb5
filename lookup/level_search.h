// Finds the interval between sorted levels that a value lies in.
#pragma once

#include <algorithm>
#include <cstdint>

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

  // Not so for NaNs.
  NUQI_INLINE bool contains(Level value) const { return first_ <= value && value < end_; }

  // The last interval that doesn't begin above a value that the levels contain.
  NUQI_INLINE int64_t operator()(Level value) const {
    int64_t interval = begins_[cellOf(value)];
    for (int32_t count = choices_; count > 1;) {
      const int32_t half = count / 2;
      interval += loadElement(levels_ + interval + half) <= value ? half : 0;
      count -= half;
    }
    return interval;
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

}  // namespace nuqi
