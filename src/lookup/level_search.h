// Finds the interval between sorted levels that contains a value.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "core/convert_loop.h"

namespace nuqi {

// A binary search that begins with a table lookup. The range from the second level to the last but
// one is divided into equal cells, and the table has the first candidate interval for each. Unless
// several levels share a cell, no more than two candidates remain. The outermost levels are left
// out, since they may be far away or infinite. All searches take the same number of steps, so that
// their branches are predictable. Levels may be unaligned.
template <typename Level>
class LevelSearch {
 public:
  // `values` is roughly how many values will be searched for: few aren't worth a table. There must
  // be at least two levels.
  LevelSearch(const Level* levels, int64_t count, int64_t values)
      : levels_(levels),
        first_(loadElement(levels)),
        end_(loadElement(levels + count - 1)),
        low_(loadElement(levels + 1)),
        high_(loadElement(levels + count - 2)) {
    const auto range = static_cast<double>(high_) - static_cast<double>(low_);
    const auto intervals = static_cast<int32_t>(count - 1);
    int32_t candidates = intervals;
    begins_[0] = 0;
    if (intervals > 1 && values > 512 + count && range > 0x1p-100 && range < 0x1p200) {
      cells_ = maxCells;
      std::fill_n(begins_, cells_, 0);
      cellsPerPair_ = static_cast<float>(2 * cells_ / range);
      for (int64_t k = 1; k < count - 1; ++k) {
        int32_t cell;
        findCells(levels + k, 1, &cell);
        ++begins_[cell];
      }
      candidates = 0;
      int32_t interval = 0;
      for (int cell = 0; cell < cells_; ++cell) {
        const int32_t here = begins_[cell];
        begins_[cell] = interval;
        interval += here;
        candidates = std::max(candidates, here + 1);
      }
    }
    // All searches have the same number of candidates. Those of the last cells begin earlier, so
    // that they don't go beyond the last interval.
    candidates_ = std::min(candidates, intervals);
    for (int cell = 0; cell < cells_; ++cell) {
      begins_[cell] = std::min(begins_[cell], intervals - candidates_);
    }
  }

  // Finds for each value the last interval that doesn't begin above it, or -1 if it lies outside
  // the levels or is a NaN.
  void operator()(const Level* values, int64_t count, int32_t* intervals) const {
    if (cells_ > 1) {
      findCells(values, count, intervals);
    } else {
      std::fill_n(intervals, count, 0);
    }
    for (int64_t i = 0; i < count; ++i) {
      const Level value = values[i];
      int32_t interval = begins_[intervals[i]];
      for (int32_t candidates = candidates_; candidates > 1;) {
        const int32_t half = candidates / 2;
        int32_t isReached = loadElement(levels_ + interval + half) <= value;
        asm("" : "+r"(isReached));  // keeps GCC from making an unpredictable branch of it
        interval += half & -isReached;
        candidates -= half;
      }
      intervals[i] = interval;
    }
    // A loop of its own, so that it is vectorized.
    for (int64_t i = 0; i < count; ++i) {
      const bool isInside = (first_ <= values[i]) & (values[i] < end_);
      intervals[i] = isInside ? intervals[i] : -1;
    }
  }

 private:
  static constexpr int maxCells = 1024;

  // Cells never decrease as values increase, however the arithmetic rounds. No finite value
  // overflows.
  [[gnu::noinline]] void findCells(const Level* values, int64_t count, int32_t* cells) const {
    const auto repeat = [](auto value) { return _mm256_set1_ps(static_cast<float>(value)); };
    const __m256 low = repeat(low_), high = repeat(high_), last = repeat(cells_ - 1);
    const auto cellOf = [=, this](Register<float> value) NUQI_INLINE_LAMBDA {
      const __m256 inside = _mm256_min_ps(_mm256_max_ps(value.floats(), low), high);
      return toRegister(_mm256_min_ps((0.5f * inside - 0.5f * low) * cellsPerPair_, last));
    };
    convertRow(cells, count, cellOf, values);
  }

  const Level* levels_;
  Level first_, end_;
  Level low_, high_;  // the range of the cells
  int cells_ = 1;
  float cellsPerPair_ = 0;  // cells per two units of value
  int32_t candidates_;
  int32_t begins_[maxCells];
};

// Levels that are evenly spaced, apart from rounding. The position of a value is its distance from
// the first level, in intervals, plus a shift. Values in interval k have positions from about k to
// k + 1.
struct UniformLevels {
  float perUnit = 0;  // intervals per unit of value; 0 if levels aren't evenly spaced
  float shift = 0;
  // Within this distance of k, a position doesn't tell on which side of level k the value lies.
  float margin = 0;
};

// Finds the same intervals as LevelSearch, but needs evenly spaced levels. It only reads a level if
// a value's position is within the margin.
template <typename Level>
class UniformLevelSearch {
 public:
  UniformLevelSearch(const Level* levels, int64_t count, UniformLevels uniform)
      : levels_(levels),
        first_(loadElement(levels)),
        end_(loadElement(levels + count - 1)),
        uniform_(uniform) {}

  static UniformLevels measure(const Level* levels, int64_t count) {
    const double first = loadElement(levels), end = loadElement(levels + count - 1);
    // Up to these limits, floats represent all integers exactly, and nothing overflows.
    const double limit = isInteger ? 0x1p23 : 0x1p90;
    if (!(first >= -limit && end <= limit && end - first >= 1 / limit)) return {};
    const auto perUnit = static_cast<float>(static_cast<double>(count - 1) / (end - first));
    // The last integer in an interval is one unit below the next level.
    const double unit = isInteger ? perUnit : 0;
    double lowest = 0, highest = 0;
    for (int64_t k = 0; k < count; ++k) {
      const double error = (loadElement(levels + k) - first) * perUnit - static_cast<double>(k);
      if (!(std::abs(error) <= 1 + unit)) return {};
      lowest = std::min(lowest, error);
      highest = std::max(highest, error);
    }
    // Interval k begins at position k + lowest or later. The one before it ends at position
    // k + highest - unit or earlier. The shift moves the midpoint of the two to k.
    const double middle = (lowest + highest - unit) / 2;
    const double rounding = static_cast<double>(count + 1) * 0x1p-22;  // two roundings, in any mode
    const double margin = middle - lowest + rounding;
    if (margin >= 0.5) return {};
    return {perUnit, static_cast<float>(-middle), static_cast<float>(margin)};
  }

  void operator()(const Level* values, int64_t count, int32_t* intervals) const {
    const auto repeat = [](auto x) { return _mm256_set1_ps(static_cast<float>(x)); };
    const __m256 first = repeat(first_), end = repeat(end_), last = repeat(end_ - isInteger);
    const __m256 perUnit = repeat(uniform_.perUnit), shift = repeat(uniform_.shift);
    const __m256 margin = repeat(uniform_.margin);
    const auto intervalOf = [=, levels = levels_](Register<Level> value) NUQI_INLINE_LAMBDA {
      const __m256 x = toFloats(value);
      const __m256 isOutside =
          _mm256_or_ps(_mm256_cmp_ps(x, first, _CMP_NGE_UQ), _mm256_cmp_ps(x, end, _CMP_NLT_UQ));
      const __m256 inside = _mm256_min_ps(_mm256_max_ps(x, first), last);
      const __m256 position = fma(inside - first, perUnit, shift);
      const __m256 nearest =
          _mm256_round_ps(position, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC);
      const __m256i level = _mm256_cvtps_epi32(nearest);
      const __m256 distance = _mm256_andnot_ps(_mm256_set1_ps(-0.0f), position - nearest);
      const __m256 isNearLevel = _mm256_cmp_ps(distance, margin, _CMP_LE_OQ);
      __m256 isBelow = _mm256_cmp_ps(position, nearest, _CMP_LT_OQ);
      if (!_mm256_testc_ps(isOutside, isNearLevel)) {
        const auto* const from = reinterpret_cast<const int*>(levels);
        const Register<Level> found{_mm256_i32gather_epi32(from, level, 4)};
        isBelow = _mm256_cmp_ps(x, toFloats(found), _CMP_LT_OQ);
      }
      const __m256i interval = _mm256_add_epi32(level, _mm256_castps_si256(isBelow));
      return Register<int32_t>{_mm256_or_si256(interval, _mm256_castps_si256(isOutside))};
    };
    convertRow(intervals, count, intervalOf, values);
  }

 private:
  static constexpr bool isInteger = std::is_integral_v<Level>;

  const Level* levels_;
  Level first_, end_;
  UniformLevels uniform_;
};

constexpr int64_t elementsAtOnce = 512;

// Searches for each element of one channel, part by part, and calls use(part, values, intervals)
// for each part. `elements` is the number of elements per pixel. Several short rows form one part.
template <typename Level, typename T, typename Search, typename Use>
NUQI_INLINE void searchChannel(const Image<const T>& src, int elements, const Region& region,
                               const Search& search, Use use) {
  constexpr int64_t maxElements = elementsAtOnce;
  Level values[maxElements];
  int32_t intervals[maxElements];
  const int64_t rows = std::max<int64_t>(maxElements / region.width, 1);
  for (int64_t y = 0; y < region.height; y += rows) {
    for (int64_t x = 0; x < region.width; x += maxElements) {
      const NuqRectL part = {
          x, y, std::min(maxElements, region.width - x), std::min(rows, region.height - y)};
      int64_t count = 0;
      for (int64_t i = 0; i < part.height; ++i) {
        const T* const first = src.row(y + i) + x * elements;
        for (int64_t k = 0; k < part.width; ++k) {
          values[count++] = loadElement(first + k * elements);
        }
      }
      search(values, count, intervals);
      use(part, values, intervals);
    }
  }
}

}  // namespace nuqi
