// Finds the interval between sorted levels that a value lies in.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/convert_loop.h"

namespace nuqi {

// The range of the levels is cut into equal cells, which tell where to begin: where levels are
// spread evenly, no more than two intervals are left to choose from. All searches take the same
// number of steps, so that processors foresee their branches. Levels may lie at any address.
template <typename Level>
class LevelSearch {
 public:
  // For about so many values. There must be at least two levels.
  LevelSearch(const Level* levels, int64_t count, int64_t values)
      : levels_(levels), first_(loadElement(levels)), end_(loadElement(levels + count - 1)) {
    const auto range = static_cast<double>(end_) - static_cast<double>(first_);
    const auto intervals = static_cast<int32_t>(count - 1);
    int32_t most = intervals;
    begins_[0] = 0;
    if (intervals > 1 && values > 512 + count && range > 0x1p-100 && range < 0x1p200) {
      cells_ = mostCells;
      std::fill_n(begins_, cells_, 0);
      cellsPerPair_ = static_cast<float>(2 * cells_ / range);
      for (int64_t k = 0; k < count; ++k) {
        int32_t cell;
        findCells(levels + k, 1, &cell);
        ++begins_[cell];
      }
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
    if (cells_ > 1) {
      findCells(values, count, intervals);
    } else {
      std::fill_n(intervals, count, 0);
    }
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

  // Cells never fall as values rise, however these are rounded. No finite value overflows.
  [[gnu::noinline]] void findCells(const Level* values, int64_t count, int32_t* cells) const {
    const auto repeat = [](auto value) { return _mm256_set1_ps(static_cast<float>(value)); };
    const __m256 first = repeat(first_), end = repeat(end_), last = repeat(cells_ - 1);
    const auto cellOf = [=, this](Register<float> value) NUQI_INLINE_LAMBDA {
      const __m256 inside = _mm256_min_ps(_mm256_max_ps(value.floats(), first), end);
      return toRegister(_mm256_min_ps((0.5f * inside - 0.5f * first) * cellsPerPair_, last));
    };
    convertRow(cells, count, cellOf, values);
  }

  const Level* levels_;
  Level first_, end_;
  int cells_ = 1;
  float cellsPerPair_ = 0;  // for every two units
  int32_t choices_;
  int32_t begins_[mostCells];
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
