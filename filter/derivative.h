// Filters that are the product of two rows of taps, one across and one down.
//
// Integers are added up down first, which needs no more than a piece of one row at a time. Floats
// have the order of their sums in the result: where all neighbours are in memory they go down first
// too, but elsewhere across first, into a ring of rows in the caller's buffer.
#pragma once

#include "filter/mask_rows.h"
#include "filter/taps.h"

namespace nuqi {

template <typename AcrossTaps, typename DownTaps>
struct Separable {
  using Across = AcrossTaps;
  using Down = DownTaps;
  using AcrossFirst = Separable;  // the same for floats that go across first
  static constexpr int reach = Across::reach, side = 2 * reach + 1;
};

namespace derivative {

using taps::sumNeighbours;
using taps::sumRows;

// So many results at once have their sums in the innermost cache.
constexpr int64_t pieceColumns = 512;

// Calls run(x, columns) for the pieces of a row. The last one is never shorter than 16 columns,
// unless the row is.
template <typename Run>
NUQI_INLINE void inPieces(int64_t width, Run run) {
  int64_t x = 0;
  for (; width - x >= pieceColumns + 16; x += pieceColumns) run(x, pieceColumns);
  run(x, width - x);
}

// ---- Integers -----------------------------------------------------------------------------------

// Sums of 8u pixels fit into 16 bits, those of 16s pixels are saturated in the end.
template <typename Filter, typename T>
void filterIntegers(Image<const T> src, Image<int16_t> dst, const Region& region,
                    const Border<T>& border, void* buffer) {
  using Sum = Wide<T>;
  constexpr int side = Filter::side;
  const Mask mask(side, side);
  const auto filterRow = [=](const MaskRows<T>& rows, int64_t firstColumn, int64_t y,
                             int64_t width) {
    int16_t* const results = dst.row(y) + firstColumn;
    inPieces(width, [&](int64_t x, int64_t columns) {
      alignas(32) Sum sums[pieceColumns + 32];
      const T* under[side];
      for (int i = 0; i < side; ++i) under[i] = rows.row(i) + x;
      sumRows<Sum, side>(sums, columns + side - 1, under, NUQI_SUM(Filter::Down, sum));
      sumNeighbours<Sum, side>(results + x, columns, sums, NUQI_SUM(Filter::Across, sum));
    });
  };
  // In place, wide rows need the caller's buffer. Bytes have none: their results are wider.
  if constexpr (std::is_same_v<T, int16_t>) {
    if (src.pixels == dst.pixels && region.width > columnsOfRows<T>(Layout::C1, mask)) {
      MaskRows<T> rows(Layout::C1, src, region, border, mask, 0, region.width,
                       alignedUp(buffer, 32));
      for (int64_t y = 0; y < region.height; ++y) {
        rows.advance();
        filterRow(rows, 0, y, region.width);
      }
      return;
    }
  }
  filterRows(Layout::C1, src, region, border, mask, filterRow);
}

// ---- Floats -------------------------------------------------------------------------------------

// Sums across. Pixels before the end of turns take the other order and the usual one, eight by
// eight; the row has at least 8.
template <typename Taps>
void sumAcross(float* dst, int64_t width, const float* row, int64_t endOfTurns) {
  using V = Register<float>;
  const auto at = [=](int64_t x, auto sum) NUQI_INLINE_LAMBDA {
    V values[2 * Taps::reach + 1];
    for (int i = 0; i <= 2 * Taps::reach; ++i) values[i] = V::load(row + x + i);
    sum(values + Taps::reach).store(dst + x);
  };
  int64_t x = 0;
  for (; x < endOfTurns; x += 16) {
    at(x, NUQI_SUM(Taps, otherSum));
    at(x + 8, NUQI_SUM(Taps, sum));
  }
  for (; x < width - 8; x += 8) at(x, NUQI_SUM(Taps, sum));
  if (x < width) at(width - 8, NUQI_SUM(Taps, sum));
}

// The last 16 pixels in turns have the usual order where nothing follows the row in memory.
constexpr int64_t openTurns(int64_t width) {
  return width / 16 * 16;
}
constexpr int64_t closedTurns(int64_t width) {
  return std::max<int64_t>(openTurns(width) - 16, 0);
}

// All neighbours are in memory, and the destination is another image.
template <typename Filter>
void filterInside(Image<const float> src, Image<float> dst, const Region& region) {
  constexpr int reach = Filter::reach, side = Filter::side;
  for (int64_t y = 0; y < region.height; ++y) {
    inPieces(region.width, [&](int64_t x, int64_t columns) {
      alignas(32) float sums[pieceColumns + 32];
      const float* under[side];
      for (int i = 0; i < side; ++i) under[i] = src.row(y + i - reach) + x - reach;
      sumRows<float, side>(sums, columns + side - 1, under, NUQI_SUM(Filter::Down, sum));
      const int64_t endOfTurns = std::min(closedTurns(region.width) - x, columns);
      sumAcross<typename Filter::Across>(dst.row(y) + x, columns, sums, endOfTurns);
    });
  }
}

// Rows of sums across, as many as the mask has, in the caller's buffer. Each row of the source is
// added up once, and before results take its place.
template <typename Filter>
class FloatRing {
 public:
  FloatRing(Image<const float> src, Image<float> dst, const Region& region,
            const Border<float>& border, void* buffer)
      : src_(src),
        dst_(dst),
        region_(region),
        border_(border),
        source_(Layout::C1, src, region, border,
                {-reach, -reach, region.width + 2 * reach, region.height + 2 * reach}),
        memory_(alignedUp<float>(buffer, 32)),
        step_((region.width + 7) / 8 * 8) {}

  // Small regions have orders of their own.
  void run(bool isSmall) {
    for (int64_t y = -reach; y < region_.height + reach; ++y) {
      enter(y, isSmall);
      if (y >= reach) isSmall ? storeSmall(y - reach) : store(y - reach);
    }
  }

 private:
  using Across = typename Filter::Across;
  using Down = typename Filter::Down;
  static constexpr int reach = Filter::reach, side = Filter::side;

  bool isInMemory(int side) const { return (border_.type & side) != 0; }
  bool isMade(NuqBorderType kind) const { return (border_.type & ~nuqBorderInMemoryAll) == kind; }

  // Rows below the region that repeat one of it find its sums in the ring.
  void enter(int64_t y, bool isSmall) {
    std::copy(rows_ + 1, rows_ + side, rows_);
    const int64_t repeated = y < 0 ? y : source_.repeatedRow(y);
    float* const sums = memory_ + (repeated + reach) % side * step_;
    rows_[side - 1] = sums;
    if (repeated == y) isSmall ? sumSmallRow(y, sums) : sumRow(y, sums);
  }

  void sumRow(int64_t y, float* sums) {
    const int64_t width = region_.width, height = region_.height;
    const bool isAbove = y < 0 && !isInMemory(nuqBorderInMemoryTop);
    const bool isBelow = y >= height && !isInMemory(nuqBorderInMemoryBottom);
    if (isMade(nuqBorderConstant) && (isAbove || isBelow)) {
      std::fill_n(sums, width, Across::total == 0 ? 0 : Across::total * *border_.value);
      return;
    }
    const float* const row = src_.row(isAbove ? source_.repeatedRow(y) : y);
    const bool hasEnds = isInMemory(nuqBorderInMemoryLeft) && isInMemory(nuqBorderInMemoryRight);
    if (hasEnds && (y >= 0 || isAllInMemory(border_.type))) {
      const bool isLast = y == height - 1 + (isInMemory(nuqBorderInMemoryBottom) ? reach : 0);
      return sumAcross<Across>(sums, width, row - reach,
                               isLast ? closedTurns(width) : openTurns(width));
    }
    // The turns begin with the ninth pixel.
    const int64_t rest = width - reach - 8;
    sumAcross<Across>(sums + reach, 8, row, 0);
    sumAcross<Across>(sums + 8, rest, row + 8 - reach, closedTurns(rest));
    for (int i = 0; i < reach; ++i) {
      sums[i] = sumAtEnd(row, i, false, i);
      sums[width - 1 - i] = sumAtEnd(row, width - 1 - i, true, i);
    }
  }

  float sumAtEnd(const float* row, int64_t x, bool isRight, int distance) const {
    const taps::End end{isInMemory(isRight ? nuqBorderInMemoryRight : nuqBorderInMemoryLeft)
                            ? taps::End::Memory
                        : isMade(nuqBorderConstant) ? taps::End::Constant
                        : isMade(nuqBorderMirror)   ? taps::End::Mirror
                                                    : taps::End::Replicate,
                        isRight, distance};
    float values[side];
    for (int i = 0; i < side; ++i) values[i] = pixelAt(row, x + i - reach, end.beyond);
    return Across::end(end, values + reach);
  }

  float pixelAt(const float* row, int64_t x, taps::End::Beyond beyond) const {
    const int64_t last = region_.width - 1;
    if (beyond != taps::End::Memory && (x < 0 || x > last)) {
      if (beyond == taps::End::Constant) return *border_.value;
      if (beyond == taps::End::Mirror) return loadElement(row + (x < 0 ? -x : 2 * last - x));
      x = x < 0 ? 0 : last;
    }
    return loadElement(row + x);
  }

  void store(int64_t y) {
    sumRows<float, side>(dst_.row(y), region_.width, rows_, NUQI_SUM(Down, sum));
  }

  void sumSmallRow(int64_t y, float* sums) {
    for (int64_t x = 0; x < region_.width; x += pieceColumns) {
      const int64_t columns = std::min(region_.width - x, pieceColumns);
      float pixels[pieceColumns + 2 * reach];
      const NuqRectL part = {x - reach, -reach, columns + 2 * reach, region_.height + 2 * reach};
      BorderedRows<float>(Layout::C1, src_, region_, border_, part).copy(y, pixels);
      sumNeighbours<float, side>(sums + x, columns, pixels, NUQI_SUM(Across, smallSum));
    }
  }

  void storeSmall(int64_t y) {
    const int64_t width = region_.width;
    float* const results = dst_.row(y);
    if (y == region_.height - 1 && isMade(nuqBorderMirror) &&
        !isInMemory(nuqBorderInMemoryBottom)) {
      return sumRows<float, side>(results, width, rows_, NUQI_SUM(Down, mirroredSum));
    }
    sumRows<float, side>(results, width, rows_, NUQI_SUM(Down, smallSum));
    if (width % 2 == 1) {
      const float* last[side];
      for (int i = 0; i < side; ++i) last[i] = rows_[i] + width - 1;
      sumRows<float, side>(results + width - 1, 1, last, NUQI_SUM(Down, lastSmallSum));
    }
  }

  Image<const float> src_;
  Image<float> dst_;
  Region region_;
  Border<float> border_;
  BorderedRows<float> source_;
  float* memory_;
  int64_t step_;
  const float* rows_[side] = {};
};

}  // namespace derivative
}  // namespace nuqi
