// The general filter with 32f coefficients, for parts narrower than 8 pixels, such as the left and
// right edges.
//
// Pixels are converted to floats and transposed, so that registers hold results from 8 rows and are
// full whatever the part's width. The summation order is fixed: line by line, and in each line
// whole groups of taps first, in which every tap has a partial sum (lane) of its own. Lanes are
// combined by halves. The remaining taps are added one by one.
#pragma once

#include <algorithm>

#include "core/convert_loop.h"
#include "core/unroll.h"
#include "data/transpose.h"
#include "filter/general_filter.h"

namespace nuqi {
namespace transposed {

constexpr int64_t registerRows = 8;

// A transposed copy, with its columns one after the other. `place` is where a register of results
// starts in it.
struct Copy {
  const float* first;
  int64_t tapStep;

  NUQI_INLINE __m256 load(int64_t place, int64_t tap, int64_t line) const {
    return _mm256_loadu_ps(first + place + tap * tapStep + line);
  }
};

// Pixels in the original image. A register holds up to seven results of one row, which starts at
// `place`.
template <typename T>
struct Original {
  Image<const T> windows;
  int64_t channels, bytes;

  NUQI_INLINE __m256 load(int64_t place, int64_t tap, int64_t line) const {
    const auto* const pixels = reinterpret_cast<const char*>(windows.row(line) + tap * channels);
    return lanes::widen<float, T>(rows::loadShort(pixels + place, bytes)).floats();
  }
};

// Registers with independent sums, which hides the latency of additions.
template <int count>
struct SumRegisters {
  __m256 values[count];

  NUQI_INLINE void load(const __m256* from) {
    unroll<count>([&](auto i) NUQI_INLINE_LAMBDA { values[i] = from[i]; });
  }
  NUQI_INLINE void store(__m256* to) const {
    unroll<count>([&](auto i) NUQI_INLINE_LAMBDA { to[i] = values[i]; });
  }
  template <bool isFused, typename Pixels>
  NUQI_INLINE void add(const Pixels& pixels, const int64_t* places, int64_t line, int64_t tap,
                       const float* coefficients) {
    const __m256 coefficient = _mm256_broadcast_ss(coefficients + tap);
    unroll<count>([&](auto i) NUQI_INLINE_LAMBDA {
      const __m256 column = pixels.load(places[i], tap, line);
      values[i] = isFused ? fma(column, coefficient, values[i]) : values[i] + column * coefficient;
    });
  }
  friend NUQI_INLINE SumRegisters operator+(SumRegisters a, const SumRegisters& b) {
    unroll<count>([&](auto i) NUQI_INLINE_LAMBDA { a.values[i] = a.values[i] + b.values[i]; });
    return a;
  }
};

// Adds the second half of the lanes to the first, and so on.
template <int lanes, int lane = 0, int distance = 1, typename SumOf>
NUQI_INLINE auto sumOfLanes(SumOf sumOf) {
  if constexpr (distance == lanes) {
    return sumOf(lane);
  } else {
    return sumOfLanes<lanes, lane, 2 * distance>(sumOf) +
           sumOfLanes<lanes, lane + distance, 2 * distance>(sumOf);
  }
}

constexpr int inLanes = 4, atOnce = 8;  // registers that are summed together

// Adds the products of some mask lines to registers of results.
template <int lanes, bool isFused, typename Pixels>
void addLines(const Pixels& pixels, const FilterSpec& spec, int64_t firstLine, int64_t lines,
              const int64_t* places, __m256* results) {
  const auto addTaps = [&](int64_t line, int64_t endLine, int64_t firstTap) {
    SumRegisters<atOnce> sums;
    sums.load(results);
    for (; line < endLine; ++line) {
      const float* const coefficients = spec.coefficients<float>(firstLine + line);
      for (int64_t tap = firstTap; tap < spec.maskWidth; ++tap) {
        sums.template add<isFused>(pixels, places, line, tap, coefficients);
      }
    }
    sums.store(results);
  };
  const int64_t filled = spec.maskWidth / lanes * lanes;
  if (filled == 0) return addTaps(0, lines, 0);
  for (int64_t line = 0; line < lines; ++line) {
    const float* const coefficients = spec.coefficients<float>(firstLine + line);
    for (int i = 0; i < atOnce; i += inLanes) {
      const auto sumOf = [&](int lane) NUQI_INLINE_LAMBDA {
        SumRegisters<inLanes> sums = {};
        if (lane == 0) sums.load(results + i);
        for (int64_t tap = lane; tap < filled; tap += lanes) {
          sums.template add<true>(pixels, places + i, line, tap, coefficients);
        }
        return sums;
      };
      sumOfLanes<lanes>(sumOf).store(results + i);
    }
    addTaps(line, line + 1, filled);
  }
}

// The number of pixels in a copy, which stays in the L1 cache, and the most rows and elements per
// row that are processed at once.
constexpr int64_t maxPixels = 6144, maxRows = 64, maxElements = 32;

// How much is filtered at once.
struct Portion {
  int64_t rows, lines;  // of results, and of the mask; lines is 0 if not even one fits

  Portion(int64_t columns, int64_t maskHeight) {
    const int64_t room = maxPixels / columns / registerRows * registerRows;
    const int64_t fitting = std::max(room / 2, room - maskHeight) / registerRows * registerRows;
    rows = std::clamp(fitting, registerRows, maxRows);
    lines = std::clamp<int64_t>(room - rows + 1, 0, maskHeight);
  }
};

// Transposes pixels and converts them to floats.
template <typename T>
void transposeToFloats(Image<const T> windows, const Region& region, int64_t columnStep, T* pixels,
                       float* floats) {
  transpose<sizeof(T)>(bytesOf(windows), bytesOf(pixels, columnStep * int64_t{sizeof(T)}), region);
  for (int64_t i = 0; i < region.width * columnStep; i += registerRows) {
    lanes::load<float>(pixels + i).store(floats + i);
  }
}

// For masks whose lines are too long for a copy.
template <int lanes, bool isFused, typename T, typename Finish>
void filterOriginal(Image<const T> windows, Image<T> dst, const Region& part, int64_t channels,
                    const FilterSpec& spec, Finish finish) {
  // The lower bound only keeps GCC from warning about empty rows.
  const int64_t elements = part.width * channels, count = std::clamp<int64_t>(elements, 1, 7);
  const Original<T> pixels = {windows, channels, count * int64_t{sizeof(T)}};
  for (int64_t i = 0; i < elements; i += count) {
    const int64_t x = std::min(i, elements - count);
    for (int64_t y = 0; y < part.height; y += atOnce) {
      int64_t places[atOnce];
      __m256 sums[atOnce] = {};
      for (int row = 0; row < atOnce; ++row) {
        places[row] = std::min(y + row, part.height - 1) * windows.step + x * int64_t{sizeof(T)};
      }
      addLines<lanes, isFused>(pixels, spec, 0, spec.maskHeight, places, sums);
      for (int row = 0; row < std::min<int64_t>(part.height - y, atOnce); ++row) {
        float floats[8];
        T results[8];
        // The element order of short rows doesn't depend on the element size.
        rows::storeShort(reinterpret_cast<char*>(floats), count * int64_t{sizeof(float)},
                         _mm256_castps_si256(sums[row]));
        finish(floats, results, count);
        copyBytes(dst.row(y + row) + x, results, static_cast<size_t>(pixels.bytes));
      }
    }
  }
}

}  // namespace transposed

// `finish` turns a row of sums into a row of results.
template <int lanes, bool isFused, typename T, typename Finish>
void filterNarrow(Image<const T> windows, Image<T> dst, const Region& part, int64_t channels,
                  const FilterSpec& spec, Finish finish) {
  using namespace transposed;
  // There are spare registers, so that the last ones can be processed like the others.
  constexpr int64_t maxRegisters = maxElements * maxRows / registerRows + atOnce;
  alignas(32) T pixels[maxPixels];
  alignas(32) float floats[maxPixels];
  __m256 sums[maxRegisters];
  int64_t places[maxRegisters];
  const int64_t elements = part.width * channels;
  const int64_t columns = elements + (spec.maskWidth - 1) * channels;
  const Portion portion(columns, spec.maskHeight);
  if (portion.lines == 0) {
    return filterOriginal<lanes, isFused>(windows, dst, part, channels, spec, finish);
  }

  for (int64_t y = 0; y < part.height; y += portion.rows) {
    const int64_t rows = std::min(part.height - y, portion.rows);
    const int64_t used = std::max(rows, registerRows) + portion.lines - 1;  // per column
    const int64_t columnStep = (used + 7) / 8 * 8;
    // The last register of a column may overlap the one before it.
    const auto forEachRegister = [&](auto function) {
      int64_t count = 0;
      for (int64_t x = 0; x < elements; ++x) {
        for (int64_t row = 0; row < rows; row += registerRows) {
          function(count++, x, std::max<int64_t>(std::min(row, rows - registerRows), 0));
        }
      }
      return count;
    };
    const int64_t count = forEachRegister([&](int64_t i, int64_t x, int64_t row) {
      places[i] = x * columnStep + row;
    });
    std::fill_n(places + count, atOnce, places[0]);
    std::fill_n(sums, count + atOnce, __m256());
    const auto addToAll = [&](auto source, int64_t line, int64_t lines) {
      for (int64_t i = 0; i < count; i += atOnce) {
        addLines<lanes, isFused>(source, spec, line, lines, places + i, sums + i);
      }
    };

    for (int64_t line = 0; line < spec.maskHeight; line += portion.lines) {
      const int64_t lines = std::min(portion.lines, spec.maskHeight - line);
      if (rows < registerRows) std::fill_n(pixels, columns * columnStep, T());
      transposeToFloats(Image<const T>{windows.row(y + line), windows.step},
                        Region(columns, rows + lines - 1), columnStep, pixels, floats);
      addToAll(Copy{floats, columnStep * channels}, line, lines);
    }

    // What a column's last register writes beyond the column is overwritten by the next one.
    forEachRegister([&](int64_t i, int64_t x, int64_t row) {
      _mm256_storeu_ps(floats + x * rows + row, sums[i]);
    });
    finish(floats, pixels, elements * rows);
    transpose<sizeof(T)>(bytesOf(static_cast<const T*>(pixels), rows * int64_t{sizeof(T)}),
                         bytesOf(dst.row(y), dst.step), Region(rows, elements));
  }
}

}  // namespace nuqi
