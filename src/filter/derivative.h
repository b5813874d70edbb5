// Separable filters: the product of a set of taps along rows (Across) and one along columns (Down).
//
// Integers are summed along columns first, so that only a piece of a row has to be stored. For
// floats, the summation order affects the last bits and is fixed: along columns first if all
// neighbours are in memory, otherwise along rows first. Small regions and in-place calls are always
// summed along rows first. Row sums are kept in a ring buffer in the caller's work buffer.
#pragma once

#include "filter/mask_rows.h"
#include "filter/taps.h"

namespace nuqi {

template <typename AcrossTaps, typename DownTaps>
struct Separable {
  using Across = AcrossTaps;
  using Down = DownTaps;
  using AcrossFirst = Separable;  // for larger regions of floats, if summed along rows first
  static constexpr int reach = Across::reach, side = 2 * reach + 1;
};

namespace derivative {

using taps::Order;
using taps::sumNeighbours;
using taps::sumRows;

// The sums of this many results fit into the L1 cache.
constexpr int64_t pieceColumns = 512;

// Calls run(x, columns) for each piece of a row. The last piece has at least 16 columns, unless the
// row is shorter.
template <typename Run>
NUQI_INLINE void inPieces(int64_t width, Run run) {
  int64_t x = 0;
  for (; width - x >= pieceColumns + 16; x += pieceColumns) run(x, pieceColumns);
  run(x, width - x);
}

// ---- Integers -----------------------------------------------------------------------------------

// The two passes of a filter. Sums of 8u pixels fit into 16 bits; those of 16s pixels are saturated
// at the end.
template <typename T>
struct IntegerPasses {
  int side;
  void (*down)(Wide<T>* sums, int64_t width, const T* const* rows);
  void (*across)(int16_t* results, int64_t width, const Wide<T>* sums);
};
template <typename Filter, typename T>
constexpr IntegerPasses<T> integerPasses = {
    Filter::side, sumRows<Wide<T>, taps::Sum<typename Filter::Down>>,
    sumNeighbours<Wide<T>, taps::Sum<typename Filter::Across>>};

// Whether filterRows would split a region, which must not happen in place.
template <typename T>
bool isWide(const Region& region, const Mask& mask) {
  return region.width > columnsOfRows<T>(Layout::C1, mask);
}

template <typename T>
void filterIntegers(const IntegerPasses<T>& passes, Image<const T> src, Image<int16_t> dst,
                    const Region& region, const Border<T>& border, void* buffer) {
  const int side = passes.side;
  const Mask mask(side, side);
  const auto filterRow =
      [&](const MaskRows<T>& rows, int64_t firstColumn, int64_t y, int64_t width) {
        int16_t* const results = dst.row(y) + firstColumn;
        inPieces(width, [&](int64_t x, int64_t columns) {
          alignas(32) Wide<T> sums[pieceColumns + 32];
          const T* under[5];
          for (int i = 0; i < side; ++i) under[i] = rows.row(i) + x;
          passes.down(sums, columns + side - 1, under);
          passes.across(results + x, columns, sums);
        });
      };
  // In place, wide regions need the caller's work buffer. 8u images can't be filtered in place, as
  // their results are wider.
  if constexpr (std::is_same_v<T, int16_t>) {
    if (src.pixels == dst.pixels && isWide<T>(region, mask)) {
      return filterRowsInBuffer(Layout::C1, src, region, border, mask, buffer, filterRow);
    }
  }
  filterRows(Layout::C1, src, region, border, mask, filterRow);
}

// ---- Floats -------------------------------------------------------------------------------------

template <typename Taps, Order order = Order::Usual>
NUQI_INLINE void sumEightAcross(float* dst, const float* row) {
  Register<float> values[2 * Taps::reach + 1];
  for (int i = 0; i <= 2 * Taps::reach; ++i) values[i] = Register<float>::load(row + i);
  taps::Sum<Taps, order>::of(values + Taps::reach).store(dst);
}

// Sums along a row of at least 8 pixels. Up to endOfAlternation, groups of eight pixels alternate
// between two summation orders: Other and Usual.
template <typename Taps>
void sumAcross(float* dst, int64_t width, const float* row, int64_t endOfAlternation) {
  int64_t x = 0;
  for (; x < endOfAlternation; x += 16) {
    sumEightAcross<Taps, Order::Other>(dst + x, row + x);
    sumEightAcross<Taps>(dst + x + 8, row + x + 8);
  }
  for (; x < width - 8; x += 8) sumEightAcross<Taps>(dst + x, row + x);
  if (x < width) sumEightAcross<Taps>(dst + width - 8, row + width - 8);
}

// The number of pixels in a row over which the orders alternate. In a closed row, which nothing
// follows in memory, the last 16 of them use the usual order.
constexpr int64_t openAlternation(int64_t width) {
  return width / 16 * 16;
}
constexpr int64_t closedAlternation(int64_t width) {
  return std::max<int64_t>(openAlternation(width) - 16, 0);
}

// What lies beyond the ends of a row.
struct RowEnds {
  taps::End::Beyond left, right;
  float constant;
};

template <typename Taps>
NUQI_INLINE float sumAtEnd(const float* row, int64_t width, const taps::End& end, float constant) {
  constexpr int reach = Taps::reach;
  const int64_t last = width - 1;
  const auto pixelAt = [&](int64_t x) NUQI_INLINE_LAMBDA {
    if (end.beyond != taps::End::Memory && (x < 0 || x > last)) {
      if (end.beyond == taps::End::Constant) return constant;
      if (end.beyond == taps::End::Mirror) return loadElement(row + (x < 0 ? -x : 2 * last - x));
      x = x < 0 ? 0 : last;
    }
    return loadElement(row + x);
  };
  const int64_t first = (end.isRight ? last - end.distance : end.distance) - reach;
  float values[2 * reach + 1];
  for (int i = 0; i <= 2 * reach; ++i) values[i] = pixelAt(first + i);
  return Taps::end(end, values + reach);
}

// Sums along a whole row whose neighbours aren't all in memory. The orders alternate from the ninth
// pixel on.
template <typename Taps>
void sumWithEnds(float* sums, int64_t width, const float* row, const RowEnds& ends) {
  constexpr int reach = Taps::reach;
  const int64_t rest = width - reach - 8;
  sumEightAcross<Taps>(sums + reach, row);
  sumAcross<Taps>(sums + 8, rest, row + 8 - reach, closedAlternation(rest));
  for (int i = 0; i < reach; ++i) {
    sums[i] = sumAtEnd<Taps>(row, width, {ends.left, false, i}, ends.constant);
    sums[width - 1 - i] = sumAtEnd<Taps>(row, width, {ends.right, true, i}, ends.constant);
  }
}

// The passes of a filter. Small regions have summation orders of their own. Down their columns,
// these differ again in the last column of odd widths, and in the last row above a mirrored border.
struct FloatPasses {
  using SumRows = void(float* results, int64_t width, const float* const* rows);

  int reach;
  float totalAcross;  // sum of the taps
  void (*across)(float* sums, int64_t width, const float* row, int64_t endOfAlternation);
  void (*smallAcross)(float* sums, int64_t width, const float* row);
  void (*acrossWithEnds)(float* sums, int64_t width, const float* row, const RowEnds& ends);
  SumRows *down, *smallDown, *lastSmallDown, *mirroredDown;
};
template <typename Filter, typename Across = typename Filter::Across,
          typename Down = typename Filter::Down>
constexpr FloatPasses floatPasses = {
    Filter::reach,
    Across::total,
    sumAcross<Across>,
    sumNeighbours<float, taps::Sum<Across, Order::Small>>,
    sumWithEnds<Across>,
    sumRows<float, taps::Sum<Down>>,
    sumRows<float, taps::Sum<Down, Order::Small>>,
    sumRows<float, taps::Sum<Down, Order::LastSmall>>,
    sumRows<float, taps::Sum<Down, Order::Mirrored>>};

// For larger regions that aren't filtered in place, if all neighbours are in memory.
inline void filterInside(const FloatPasses& passes, Image<const float> src, Image<float> dst,
                         const Region& region) {
  const int reach = passes.reach, side = 2 * reach + 1;
  for (int64_t y = 0; y < region.height; ++y) {
    inPieces(region.width, [&](int64_t x, int64_t columns) NUQI_INLINE_LAMBDA {
      alignas(32) float sums[pieceColumns + 32];
      const float* under[5];
      for (int i = 0; i < side; ++i) under[i] = src.row(y + i - reach) + x - reach;
      passes.down(sums, columns + side - 1, under);
      const int64_t endOfAlternation = std::min(closedAlternation(region.width) - x, columns);
      passes.across(dst.row(y) + x, columns, sums, endOfAlternation);
    });
  }
}

// Filters along rows first, into a ring buffer with as many rows of sums as the mask has. It lies
// in the caller's work buffer. Each source row is summed once, before results overwrite it.
template <int reach>
class FloatRing {
 public:
  FloatRing(const FloatPasses& passes, Image<const float> src, Image<float> dst,
            const Region& region, const Border<float>& border, void* buffer)
      : passes_(passes),
        src_(src),
        dst_(dst),
        region_(region),
        border_(border),
        source_(Layout::C1, src, region, border,
                {-reach, -reach, region.width + 2 * reach, region.height + 2 * reach}),
        ends_{beyond(nuqBorderInMemoryLeft), beyond(nuqBorderInMemoryRight), border.value[0]},
        memory_(alignedUp<float>(buffer, 32)),
        step_(stepOf(region)) {}

  static ByteCount bytes(const Region& region) {
    return ByteCount(stepOf(region)) * (side * int64_t{sizeof(float)});
  }

  // Small regions have summation orders of their own.
  void run(bool isSmall) {
    for (int64_t y = -reach; y < region_.height + reach; ++y) {
      addRow(y, isSmall);
      if (y >= reach) isSmall ? storeSmall(y - reach) : store(y - reach);
    }
  }

 private:
  static constexpr int side = 2 * reach + 1;

  static int64_t stepOf(const Region& region) { return (region.width + 7) / 8 * 8; }
  bool isInMemory(int edge) const { return (border_.type & edge) != 0; }
  bool hasBorder(NuqBorderType kind) const { return kindOf(border_.type) == kind; }

  // Rows that the border adds below the region repeat one whose sums are still in the ring buffer.
  void addRow(int64_t y, bool isSmall) {
    std::copy(rows_ + 1, rows_ + side, rows_);
    const int64_t repeated = y < region_.height ? y : source_.repeatedRow(y);
    float* const sums = memory_ + (repeated + reach) % side * step_;
    rows_[side - 1] = sums;
    if (repeated == y) isSmall ? sumSmallRow(y, sums) : sumRow(y, sums);
  }

  void sumRow(int64_t y, float* sums) {
    const int64_t width = region_.width, height = region_.height;
    const bool isAbove = y < 0 && !isInMemory(nuqBorderInMemoryTop);
    const bool isBelow = y >= height && !isInMemory(nuqBorderInMemoryBottom);
    if (hasBorder(nuqBorderConstant) && (isAbove || isBelow)) {
      std::fill_n(
          sums, width, passes_.totalAcross == 0 ? 0 : passes_.totalAcross * border_.value[0]);
      return;
    }
    const float* const row = src_.row(isAbove ? source_.repeatedRow(y) : y);
    const bool areEndsInMemory =
        isInMemory(nuqBorderInMemoryLeft) && isInMemory(nuqBorderInMemoryRight);
    if (areEndsInMemory && (y >= 0 || isAllInMemory(border_.type))) {
      const bool isLast = y == height - 1 + (isInMemory(nuqBorderInMemoryBottom) ? reach : 0);
      return passes_.across(
          sums, width, row - reach, isLast ? closedAlternation(width) : openAlternation(width));
    }
    passes_.acrossWithEnds(sums, width, row, ends_);
  }

  taps::End::Beyond beyond(int edge) const {
    return isInMemory(edge)               ? taps::End::Memory
           : hasBorder(nuqBorderConstant) ? taps::End::Constant
           : hasBorder(nuqBorderMirror)   ? taps::End::Mirror
                                          : taps::End::Replicate;
  }

  void store(int64_t y) { passes_.down(dst_.row(y), region_.width, rows_); }

  void sumSmallRow(int64_t y, float* sums) {
    float pixels[pieceColumns + 2 * reach];
    if (region_.width <= pieceColumns) {
      source_.copy(y, pixels);
      return passes_.smallAcross(sums, region_.width, pixels);
    }
    for (int64_t x = 0; x < region_.width; x += pieceColumns) {
      const int64_t columns = std::min(region_.width - x, pieceColumns);
      const NuqRectL part = {x - reach, -reach, columns + 2 * reach, region_.height + 2 * reach};
      BorderedRows<float>(Layout::C1, src_, region_, border_, part).copy(y, pixels);
      passes_.smallAcross(sums + x, columns, pixels);
    }
  }

  void storeSmall(int64_t y) {
    const int64_t width = region_.width;
    float* const results = dst_.row(y);
    if (y == region_.height - 1 && hasBorder(nuqBorderMirror) &&
        !isInMemory(nuqBorderInMemoryBottom)) {
      return passes_.mirroredDown(results, width, rows_);
    }
    passes_.smallDown(results, width, rows_);
    if (width % 2 == 1) {
      const float* last[side];
      for (int i = 0; i < side; ++i) last[i] = rows_[i] + width - 1;
      passes_.lastSmallDown(results + width - 1, 1, last);
    }
  }

  const FloatPasses& passes_;
  Image<const float> src_;
  Image<float> dst_;
  Region region_;
  Border<float> border_;
  BorderedRows<float> source_;
  RowEnds ends_;
  float* memory_;
  int64_t step_;
  const float* rows_[side] = {};
};

}  // namespace derivative
}  // namespace nuqi
