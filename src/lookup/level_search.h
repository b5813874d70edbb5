// Finds the interval between sorted levels that a value lies in.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "core/convert_loop.h"

namespace nuqi {

// The range between the second level and the last but one is cut into equal cells, which tell where
// to begin: where levels are spread evenly, no more than two intervals are left to choose from. The
// outermost levels may be far away, or infinite. All searches take the same number of steps, so
// that processors foresee their branches. Levels may lie at any address.
template <typename Level>
class LevelSearch {
 public:
  // For about so many values. There must be at least two levels.
  LevelSearch(const Level* levels, int64_t count, int64_t values)
      : levels_(levels),
        first_(loadElement(levels)),
        end_(loadElement(levels + count - 1)),
        low_(loadElement(levels + 1)),
        high_(loadElement(levels + count - 2)) {
    const auto range = static_cast<double>(high_) - static_cast<double>(low_);
    const auto intervals = static_cast<int32_t>(count - 1);
    int32_t most = intervals;
    begins_[0] = 0;
    if (intervals > 1 && values > 512 + count && range > 0x1p-100 && range < 0x1p200) {
      cells_ = mostCells;
      std::fill_n(begins_, cells_, 0);
      cellsPerPair_ = static_cast<float>(2 * cells_ / range);
      for (int64_t k = 1; k < count - 1; ++k) {
        int32_t cell;
        findCells(levels + k, 1, &cell);
        ++begins_[cell];
      }
      most = 0;
      int32_t interval = 0;
      for (int cell = 0; cell < cells_; ++cell) {
        const int32_t here = begins_[cell];
        begins_[cell] = interval;
        interval += here;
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
    const __m256 low = repeat(low_), high = repeat(high_), last = repeat(cells_ - 1);
    const auto cellOf = [=, this](Register<float> value) NUQI_INLINE_LAMBDA {
      const __m256 inside = _mm256_min_ps(_mm256_max_ps(value.floats(), low), high);
      return toRegister(_mm256_min_ps((0.5f * inside - 0.5f * low) * cellsPerPair_, last));
    };
    convertRow(cells, count, cellOf, values);
  }

  const Level* levels_;
  Level first_, end_;
  Level low_, high_;  // of the cells
  int cells_ = 1;
  float cellsPerPair_ = 0;  // for every two units
  int32_t choices_;
  int32_t begins_[mostCells];
};

// Levels that are even but for their rounding. The place of a value is its distance from the first
// level, in intervals and moved by a shift: in interval k, places lie between about k and k + 1.
struct EvenLevels {
  float perUnit = 0;  // intervals; 0 where levels aren't even
  float shift = 0;
  float doubt = 0;  // so close to k, places don't tell on which side of level k a value lies
};

// Finds between even levels what a LevelSearch finds, and reads levels only where there is a doubt.
template <typename Level>
class EvenLevelSearch {
 public:
  EvenLevelSearch(const Level* levels, int64_t count, EvenLevels even)
      : levels_(levels),
        first_(loadElement(levels)),
        end_(loadElement(levels + count - 1)),
        even_(even) {}

  static EvenLevels measure(const Level* levels, int64_t count) {
    const double first = loadElement(levels), end = loadElement(levels + count - 1);
    // Up to here floats hold all integers, and nothing overflows.
    const double most = isInteger ? 0x1p23 : 0x1p90;
    if (!(first >= -most && end <= most && end - first >= 1 / most)) return {};
    const auto perUnit = static_cast<float>(static_cast<double>(count - 1) / (end - first));
    // The last integer of an interval lies a unit below the next level.
    const double unit = isInteger ? perUnit : 0;
    double lowest = 0, highest = 0;
    for (int64_t k = 0; k < count; ++k) {
      const double error = (loadElement(levels + k) - first) * perUnit - static_cast<double>(k);
      if (!(std::abs(error) <= 1 + unit)) return {};
      lowest = std::min(lowest, error);
      highest = std::max(highest, error);
    }
    // Interval k begins at k + lowest or later, and the one before it ends at k + highest - unit or
    // earlier. The shift moves the middle between the two to k.
    const double middle = (lowest + highest - unit) / 2;
    const double rounding = static_cast<double>(count + 1) * 0x1p-22;  // twice, in any mode
    const double doubt = middle - lowest + rounding;
    if (doubt >= 0.5) return {};
    return {perUnit, static_cast<float>(-middle), static_cast<float>(doubt)};
  }

  void operator()(const Level* values, int64_t count, int32_t* intervals) const {
    const auto repeat = [](auto x) { return _mm256_set1_ps(static_cast<float>(x)); };
    const __m256 first = repeat(first_), end = repeat(end_), last = repeat(end_ - isInteger);
    const __m256 perUnit = repeat(even_.perUnit), shift = repeat(even_.shift);
    const __m256 doubt = repeat(even_.doubt);
    const auto intervalOf = [=, levels = levels_](Register<Level> value) NUQI_INLINE_LAMBDA {
      const __m256 x = toFloats(value.bits);
      const __m256 isOutside =
          _mm256_or_ps(_mm256_cmp_ps(x, first, _CMP_NGE_UQ), _mm256_cmp_ps(x, end, _CMP_NLT_UQ));
      const __m256 inside = _mm256_min_ps(_mm256_max_ps(x, first), last);
      const __m256 place = fma(inside - first, perUnit, shift);
      const __m256 nearest = _mm256_round_ps(place, _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC);
      const __m256i level = _mm256_cvtps_epi32(nearest);
      const __m256 distance = _mm256_andnot_ps(_mm256_set1_ps(-0.0f), place - nearest);
      const __m256 isDoubtful = _mm256_cmp_ps(distance, doubt, _CMP_LE_OQ);
      __m256 isBelow = _mm256_cmp_ps(place, nearest, _CMP_LT_OQ);
      if (!_mm256_testc_ps(isOutside, isDoubtful)) {
        const auto* const from = reinterpret_cast<const int*>(levels);
        isBelow = _mm256_cmp_ps(x, toFloats(_mm256_i32gather_epi32(from, level, 4)), _CMP_LT_OQ);
      }
      const __m256i interval = _mm256_add_epi32(level, _mm256_castps_si256(isBelow));
      return Register<int32_t>{_mm256_or_si256(interval, _mm256_castps_si256(isOutside))};
    };
    convertRow(intervals, count, intervalOf, values);
  }

 private:
  static constexpr bool isInteger = std::is_integral_v<Level>;

  static NUQI_INLINE __m256 toFloats(__m256i levels) {
    return isInteger ? _mm256_cvtepi32_ps(levels) : _mm256_castsi256_ps(levels);
  }

  const Level* levels_;
  Level first_, end_;
  EvenLevels even_;
};

constexpr int64_t elementsAtOnce = 512;

// Searches the elements of one channel of an image with so many in a pixel, part by part, and calls
// use(part, elements, intervals) for each. Short rows are searched together.
template <typename Level, typename T, typename Search, typename Use>
NUQI_INLINE void searchChannel(const Image<const T>& src, int elements, const Region& region,
                               const Search& search, Use use) {
  constexpr int64_t most = elementsAtOnce;
  Level values[most];
  int32_t intervals[most];
  const int64_t rows = std::max<int64_t>(most / region.width, 1);
  for (int64_t y = 0; y < region.height; y += rows) {
    for (int64_t x = 0; x < region.width; x += most) {
      const NuqRectL part = {
          x, y, std::min(most, region.width - x), std::min(rows, region.height - y)};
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
