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
      intervals[i] = interval;
    }
    // On its own, this runs in registers.
    for (int64_t i = 0; i < count; ++i) {
      const bool isInside = (first_ <= values[i]) & (values[i] < end_);
      intervals[i] = isInside ? intervals[i] : -1;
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
  int32_t intervals[part], order[part];
  const auto useRow = [&](int64_t x, int64_t y, int64_t width, int64_t from) NUQI_INLINE_LAMBDA {
    const auto useOne = [&](int64_t i) NUQI_INLINE_LAMBDA {
      use(x + i, y, values[from + i], intervals[from + i]);
    };
    int32_t signs = 0;
    for (int64_t i = 0; i < width; ++i) signs |= intervals[from + i];
    if (signs >= 0 || width < 32) {
      for (int64_t i = 0; i < width; ++i) useOne(i);
      return;
    }
    // Elements outside come last, so that processors foresee a branch that tells them apart.
    for (int64_t i = 0, inside = 0; i < width; ++i) {
      order[inside] = order[width - 1 - i + inside] = static_cast<int32_t>(i);
      inside += intervals[from + i] >= 0;
    }
    for (int64_t k = 0; k < width; ++k) useOne(order[k]);
  };

  // Short rows are searched together.
  const int64_t rows = std::max<int64_t>(part / region.width, 1);
  for (int64_t top = 0; top < region.height; top += rows) {
    const int64_t bottom = std::min(top + rows, region.height);
    for (int64_t x = 0; x < region.width; x += part) {
      const int64_t width = std::min(part, region.width - x);
      int64_t count = 0;
      for (int64_t y = top; y < bottom; ++y) {
        const T* const first = src.row(y) + x * elements;
        for (int64_t i = 0; i < width; ++i) values[count++] = loadElement(first + i * elements);
      }
      search(values, count, intervals);
      for (int64_t y = top; y < bottom; ++y) useRow(x, y, width, (y - top) * width);
    }
  }
}

}  // namespace nuqi
