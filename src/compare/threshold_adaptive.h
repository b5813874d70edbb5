// Adaptive thresholds: each pixel is compared with the mean of its neighbourhood.
//
// One loop goes down the rows. The caller's buffer holds the rows under the mask, with their
// borders. Each source row is copied there before the destination's row is written, so that calls
// in place see unchanged pixels.
//
// Means are summed up in one of two orders, rows first or columns first. If a pixel differs from
// its mean by no more than rounding errors, the result depends on the order. So it is fixed where
// each order is used. Mostly, rows come first in regions at least 32 pixels wide, and inside
// narrower regions that are processed in place; Call::rowsFirstAt has the exact rule.
#pragma once

#include <algorithm>

#include "core/buffer.h"
#include "core/convert_loop.h"
#include "data/border.h"

namespace nuqi::adaptive {

// The number of floats in a register.
constexpr int64_t block = Register<float>::count;

// Rounds up to whole registers, as the rows of the buffer need them.
constexpr int64_t padded(ByteCount bytes) {
  return bytes.roundedUp(sizeof(__m256i)).value();
}

struct Columns {
  int64_t begin, end;

  // Extended to the start of the first block, so that no block reaches beyond a padded row. The
  // additional columns get their own results afterwards.
  Columns withWholeBlock() const { return {begin / block * block, end}; }
};

// The arguments of a call, after the checks.
struct Call {
  Image<const uint8_t> src;
  Image<uint8_t> dst;
  Region region;
  int64_t mask;  // pixels per side
  float delta;
  uint8_t valueAbove, valueElse;
  NuqBorderType borderType;
  uint8_t borderValue;
  char* buffer;
  const float* weights = nullptr;  // the centre's is in the middle; null for plain means

  int64_t radius() const { return mask / 2; }
  bool isInPlace() const { return src.pixels == dst.pixels && src.step == dst.step; }
  bool isWide() const { return region.width >= 32; }

  // How many rows or columns on this side need border pixels that aren't in memory.
  int64_t marginAt(NuqBorderInMemory side) const { return (borderType & side) != 0 ? 0 : radius(); }
  int64_t firstInside() const { return marginAt(nuqBorderInMemoryTop); }
  int64_t firstBelow() const { return region.height - marginAt(nuqBorderInMemoryBottom); }

  bool hasRowsFirst() const {
    const bool isCovered = mask > region.width || mask > region.height;
    return (isWide() || isInPlace()) &&
           (!isCovered || (borderType & nuqBorderInMemoryAll) == nuqBorderInMemoryAll);
  }

  // The columns of row y whose means are summed up rows first.
  Columns rowsFirstAt(int64_t y) const {
    if (!hasRowsFirst()) return {0, 0};
    if (y >= firstInside() && y < firstBelow()) {
      return {marginAt(nuqBorderInMemoryLeft), region.width - marginAt(nuqBorderInMemoryRight)};
    }
    return {0, isWide() ? region.width : 0};
  }
  bool hasOnlyRowsFirst() const { return hasRowsFirst() && isAllInMemory(borderType); }

  // With plain means, totals are floats if rows come first and the mask isn't small, and under all
  // masks whose totals can exceed 32 bits.
  bool hasFloatTotals() const {
    return mask > largest32BitMask || (hasRowsFirst() && mask >= (isWide() ? 13 : 7));
  }
  static constexpr int64_t largest32BitMask = 2051;
};

// The parts of the caller's buffer, which may start at any address. The reported size is fixed; a
// test makes sure that it is always enough.
struct Areas {
  int64_t sums, rowBytes;  // in each row of the window: the offset of its sums, and its size
  char *rows, *table;
  char *floatTotals = nullptr, *totals = nullptr;  // for plain means
  char* columnMeans = nullptr;                     // for weighted ones

  Areas(BufferAreas& areas, const Call& call) {
    const bool isPlain = call.weights == nullptr, hasEdges = !call.hasOnlyRowsFirst();
    const int64_t width = call.region.width, sumBytes = padded(4 * width);
    sums = padded(width + call.mask - 1);
    rowBytes = sums + (isPlain || call.hasRowsFirst() ? sumBytes : 0);
    rows = areas.take<char>(ByteCount(rowBytes) * call.mask);
    table = areas.take<char>(call.mask * int64_t{sizeof(char*)});
    if (!isPlain) {
      const int64_t means = width + call.mask - 1 + block - 1;
      columnMeans = areas.take<char>(hasEdges ? padded(4 * means) : 0);
    } else if (!call.hasFloatTotals()) {
      totals = areas.take<char>(sumBytes);
    } else {
      floatTotals = areas.take<char>(sumBytes);
      totals = areas.take<char>(hasEdges ? totalsApart + 4 * (width + block - 1) : 0);
    }
  }

  // Keeps the last register of the left columns out of the totals of the right columns.
  static constexpr int64_t totalsApart = sizeof(__m256i);
};

// The rows under the mask, from top to bottom. Each has the region's pixels with a border of one
// radius on both sides, and after them space for one 32-bit sum per column of the region.
class Window {
 public:
  Window(const Call& call, const Areas& areas)
      : call_(call), sums_(areas.sums), table_(areas.table) {
    for (int64_t i = 0; i < call.mask; ++i) place(i, areas.rows + i * areas.rowBytes);
  }

  const uint8_t* pixels(int64_t i) const { return reinterpret_cast<const uint8_t*>(row(i)); }
  char* sums(int64_t i) const { return row(i) + sums_; }

  // Moves the window down by one row: row y of the region replaces the topmost one.
  void enter(int64_t y) {
    char* const entering = row(0);
    std::memmove(table_, table_ + sizeof(char*), (call_.mask - 1) * sizeof(char*));
    place(call_.mask - 1, entering);
    copyRow(y, entering);
  }

 private:
  // Copies a row and adds its borders. This runs for each row, also of small images, and has to be
  // faster than the general code for borders.
  void copyRow(int64_t y, char* row) const {
    const int64_t radius = call_.radius(), bytes = call_.region.width + 2 * radius;
    const int64_t left = call_.marginAt(nuqBorderInMemoryLeft);
    const int64_t right = call_.marginAt(nuqBorderInMemoryRight);
    const int64_t nearest =
        std::clamp(y, call_.firstInside() - radius, call_.firstBelow() + radius - 1);
    const bool isConstant = kindOf(call_.borderType) == nuqBorderConstant;
    if (isConstant && nearest != y) {
      std::memset(row, call_.borderValue, bytes);
      return;
    }
    char* const end = row + bytes - right;
    std::memcpy(row + left, call_.src.row(nearest) + left - radius, bytes - left - right);
    std::memset(row, isConstant ? call_.borderValue : row[left], left);
    std::memset(end, isConstant ? call_.borderValue : end[-1], right);
  }

  // The table of rows may be unaligned.
  char* row(int64_t i) const { return loadElement(reinterpret_cast<char* const*>(table_) + i); }
  void place(int64_t i, char* row) { storeElement(reinterpret_cast<char**>(table_) + i, row); }

  const Call& call_;
  int64_t sums_;
  char* table_;
};

// Writes the results of some columns of a row. isAbove(x) returns masks for columns from x on.
template <typename IsAbove>
NUQI_INLINE void writeResults(const Call& call, int64_t y, Columns columns, IsAbove isAbove) {
  constexpr int count = decltype(isAbove(0))::count;
  const auto valueAbove = Register<uint8_t>::repeat(call.valueAbove);
  const auto valueElse = Register<uint8_t>::repeat(call.valueElse);
  uint8_t* const dst = call.dst.row(y);
  for (int64_t x = columns.begin; x < columns.end; x += count) {
    const auto results = select(valueElse, valueAbove, lanes::narrowOne<int8_t>(isAbove(x)));
    if (x + count <= columns.end) {
      storeBytes<count>(dst + x, results.bits);
    } else {
      uint8_t last[sizeof results];
      results.store(last);
      std::memcpy(dst + x, last, columns.end - x);
    }
  }
}

void thresholdBox(const Call& call);
void thresholdGauss(const Call& call);

}  // namespace nuqi::adaptive
