// Accumulates the products under a mask for full registers of results, for filters whose summation
// order allows it.
//
// Two rows of results are computed at a time. Their masks have all lines but one in common, so
// pixels are loaded and converted once for both. Nothing is read or written beyond the rows; the
// last register of a row may overlap the one before it. Under sparse masks, rows are computed one
// at a time, but only from the taps that aren't 0.
//
// A Sums class defines how pixels are multiplied:
//
//   struct Sums {                          // for a register of results
//     using Coefficient = float;
//     static constexpr int taps = 1;       // neighbours that are multiplied at once, 1 or 2
//     static constexpr int atOnce = 1;     // registers that are processed together
//     static constexpr int64_t group = 8;  // whole groups of columns come first; 0: any order
//     void start(const Finish&);
//     static Factors factors(const Coefficient*);
//     static Pixels pixels(row, const T* place, int64_t distance);  // to the neighbour, or 0
//     void add(const Pixels&, const Factors&);
//     Register<T> results(const Finish&) const;
//   };
#pragma once

#include <algorithm>
#include <type_traits>
#include <utility>

#include "core/rows.h"

namespace nuqi {

// A mask's coefficients, line by line. If these are multiplied in pairs, each line has an even
// number.
template <typename Coefficient>
struct MaskCoefficients {
  int64_t width, height;
  const Coefficient* first;
  int64_t step;  // from one line to the next
};

namespace registers {

template <typename T>
struct WholeRow {
  NUQI_INLINE Register<T> load(const T* pixels) const { return Register<T>::load(pixels); }
  NUQI_INLINE void store(T* pixels, Register<T> results) const { results.store(pixels); }
};

// A row shorter than a register. rows::loadShort puts its elements into the register in a special
// order.
template <typename T>
struct ShortRow {
  int64_t bytes;
  NUQI_INLINE Register<T> load(const T* pixels) const {
    return {rows::loadShort(reinterpret_cast<const char*>(pixels), bytes)};
  }
  NUQI_INLINE void store(T* pixels, Register<T> results) const {
    rows::storeShort(reinterpret_cast<char*>(pixels), bytes, results.bits);
  }
};

// The nonzero taps of a sparse mask in summation order, as runs of neighbours in a line. Other
// masks have no runs.
struct Runs {
  static constexpr int maxRuns = 128;
  struct Run {
    int64_t line, first, end;
  };
  int count = 0;
  Run all[maxRuns];

  // `taps` taps are added at once. The first columnsFirst columns of all lines come before the
  // others.
  template <typename Coefficient>
  void find(const MaskCoefficients<Coefficient>& mask, int taps, int64_t columnsFirst) {
    int64_t left = std::min<int64_t>((mask.width + taps - 1) / taps * mask.height / 2, maxRuns);
    for (int64_t first = 0, end = columnsFirst; first < mask.width; first = end, end = mask.width) {
      for (int64_t line = 0; line < mask.height; ++line) {
        const Coefficient* const coefficients = mask.first + line * mask.step;
        for (int64_t tap = first; tap < end; tap += taps) {
          if (coefficients[tap] == 0 && coefficients[tap + taps - 1] == 0) continue;
          if (left-- == 0) {
            count = 0;
            return;
          }
          const bool isNext = count > 0 && all[count - 1].line == line && all[count - 1].end == tap;
          if (!isNext) all[count++] = {line, tap, tap};
          all[count - 1].end = std::min(tap + taps, end);
        }
      }
    }
  }
};

template <typename Sums>
constexpr int64_t columnsFirst(int64_t maskWidth) {
  if constexpr (Sums::group > 0) return maskWidth / Sums::group * Sums::group;
  return 0;
}

// Used instead of Runs for all taps, which allows two rows at a time.
struct AllTaps {};

template <typename Sums, int rows, int count, typename T, typename Taps, typename Finish,
          typename Row>
NUQI_INLINE void filter(Image<const T> windows, Image<T> dst, int64_t channels,
                        MaskCoefficients<typename Sums::Coefficient> mask, const Taps& taps,
                        const Finish& finish, Row row) {
  constexpr int elements = Register<T>::count;
  Sums sums[rows][count];
  for (auto& ofRow : sums) {
    for (Sums& ofRegister : ofRow) ofRegister.start(finish);
  }

  // Adds a line of pixels to the sums of some rows. In the mask of the lower row, it is one line
  // higher.
  const auto addLine =
      [&]<int first, int end>(std::integer_sequence<int, first, end>, int64_t line,
                              int64_t firstTap, int64_t endTap) NUQI_INLINE_LAMBDA {
        const T* place = windows.row(line) + firstTap * channels;
        const auto* coefficients = mask.first + line * mask.step + firstTap;
        const auto addTaps = [&](auto distance) NUQI_INLINE_LAMBDA {
          decltype(Sums::factors(coefficients)) factors[rows];
          for (int i = first; i < end; ++i) {
            factors[i] = Sums::factors(coefficients - i * mask.step);
          }
      // Unrolled, since clang otherwise keeps all sums in memory.
#pragma GCC unroll 4
          for (int i = 0; i < count; ++i) {
            const auto pixels = Sums::pixels(row, place + i * elements, distance);
#pragma GCC unroll 4
            for (int j = first; j < end; ++j) sums[j][i].add(pixels, factors[j]);
          }
          place += Sums::taps * channels, coefficients += Sums::taps;
        };
        int64_t left = endTap - firstTap;
        // If this were computed after the loop, some compilers would keep all sums twice.
        const bool isOdd = left % Sums::taps != 0;
        for (; left >= Sums::taps; left -= Sums::taps) addTaps(channels);
        // There may be no pixel behind the last one, so it is loaded as its own neighbour, with a
        // coefficient of 0.
        if (isOdd) addTaps(std::integral_constant<int, 0>());
      };
  const auto addColumns = [&](int64_t first, int64_t end) NUQI_INLINE_LAMBDA {
    if constexpr (rows == 2) addLine(std::integer_sequence<int, 0, 1>(), 0, first, end);
    for (int64_t line = rows - 1; line < mask.height; ++line) {
      addLine(std::integer_sequence<int, 0, rows>(), line, first, end);
    }
    if constexpr (rows == 2) addLine(std::integer_sequence<int, 1, 2>(), mask.height, first, end);
  };
  if constexpr (std::is_same_v<Taps, Runs>) {
    for (int i = 0; i < taps.count; ++i) {
      const Runs::Run& run = taps.all[i];
      addLine(std::integer_sequence<int, 0, 1>(), run.line, run.first, run.end);
    }
  } else {
    const int64_t grouped = columnsFirst<Sums>(mask.width);
    if (grouped > 0) addColumns(0, grouped);
    if (grouped < mask.width) addColumns(grouped, mask.width);
  }

  for (int i = 0; i < rows; ++i) {
    for (int j = 0; j < count; ++j) {
      row.store(dst.row(i) + j * elements, sums[i][j].results(finish));
    }
  }
}

}  // namespace registers

// Calls filterRow(windows, results, width) for narrow parts. Copies of edges have no gaps between
// rows, so several of their rows are filtered as a single one, and the results in between are
// dropped. Widths are in elements; windowsWidth is the width of a row of windows.
template <typename T, typename FilterRow>
void filterNarrowPart(Image<const T> windows, Image<T> dst, int64_t width, int64_t height,
                      int64_t windowsWidth, FilterRow filterRow) {
  constexpr int64_t maxElements = 256;
  T results[maxElements];
  const bool hasGaps = windows.step != windowsWidth * int64_t{sizeof(T)};
  const int64_t maxRows = hasGaps ? 1 : std::max<int64_t>(maxElements / windowsWidth, 1);
  for (int64_t y = 0; y < height; y += maxRows) {
    const int64_t rows = std::min(height - y, maxRows);
    filterRow(
        Image<const T>{windows.row(y), windows.step}, results, (rows - 1) * windowsWidth + width);
    for (int64_t i = 0; i < rows; ++i) {
      T* const row = dst.row(y + i);
      for (int64_t x = 0; x < width; ++x) storeElement(row + x, results[i * windowsWidth + x]);
    }
  }
}

// Filters a part. With skipsZeros, taps whose coefficients are 0 are left out under sparse masks.
template <typename Sums, bool skipsZeros = true, typename T, typename Finish>
void filterRegisters(Image<const T> windows, Image<T> dst, const Region& part, int64_t channels,
                     MaskCoefficients<typename Sums::Coefficient> mask, Finish finish) {
  constexpr int64_t elements = Register<T>::count, elementsAtOnce = Sums::atOnce * elements;
  const auto filterRows = [&]<int rows>(std::integral_constant<int, rows>, const auto& taps,
                                        Image<const T> source, Image<T> results, int64_t width) {
    const auto filter =
        [&]<int count>(std::integral_constant<int, count>, int64_t x, auto row) NUQI_INLINE_LAMBDA {
          registers::filter<Sums, rows, count>(
              Image<const T>{source.pixels + x, source.step},
              Image<T>{results.pixels + x, results.step}, channels, mask, taps, finish, row);
        };
    constexpr std::integral_constant<int, 1> one;
    if constexpr (rows == 1) {
      if (width < elements) {
        return filter(one, 0, registers::ShortRow<T>{width * int64_t{sizeof(T)}});
      }
    }
    constexpr registers::WholeRow<T> whole;
    int64_t x = 0;
    if constexpr (elementsAtOnce > elements) {
      for (; width >= elementsAtOnce && x + elements < width; x += elementsAtOnce) {
        filter(std::integral_constant<int, Sums::atOnce>(), std::min(x, width - elementsAtOnce),
               whole);
      }
    }
    for (; x < width; x += elements) filter(one, std::min(x, width - elements), whole);
  };
  constexpr std::integral_constant<int, 1> one;
  constexpr std::integral_constant<int, 2> two;
  constexpr registers::AllTaps allTaps;
  const int64_t width = part.width * channels;
  registers::Runs runs;
  if constexpr (skipsZeros) {
    // For fewer results, the search takes longer than it saves.
    if (part.width * part.height >= 512) {
      runs.find(mask, Sums::taps, registers::columnsFirst<Sums>(mask.width));
    }
  }
  if (width < elements) {
    return filterNarrowPart(windows, dst, width, part.height, width + (mask.width - 1) * channels,
                            [&](Image<const T> source, T* results, int64_t count) {
                              const Image<T> row = {results, 0};
                              runs.count > 0 ? filterRows(one, runs, source, row, count)
                                             : filterRows(one, allTaps, source, row, count);
                            });
  }
  int64_t y = 0;
  const auto filterAt = [&](auto rows, const auto& taps) {
    filterRows(rows, taps, Image<const T>{windows.row(y), windows.step},
               Image<T>{dst.row(y), dst.step}, width);
  };
  for (; runs.count > 0 && y < part.height; ++y) filterAt(one, runs);
  for (; y + 2 <= part.height; y += 2) filterAt(two, allTaps);
  if (y < part.height) filterAt(one, allTaps);
}

}  // namespace nuqi
