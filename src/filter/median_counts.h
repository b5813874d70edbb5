// Medians of bytes by histograms, in a time that doesn't depend on the mask's size.
//
// Each column has a histogram of its pixels under the mask. When the mask moves down by a row, one
// pixel enters each histogram and one leaves it. The window's histogram is the sum of its columns'
// histograms. When the mask moves right by a pixel, one column is added and one is subtracted.
//
// Counts are cumulative: each is the number of pixels up to a value. There are two levels. The
// sixteen coarse counts, up to 15, 31, ..., 255, show in which sixteenth of the range the median
// lies. Each sixteenth has sixteen fine counts for its own values; the window's are only updated
// when they are needed.
#pragma once

#include <bit>
#include <limits>

#include "core/buffer.h"
#include "core/convert_loop.h"
#include "filter/mask.h"

namespace nuqi::medians {

// Sixteen cumulative counts.
template <typename T>
struct Counts {
  static constexpr int pieces = sizeof(T) / 2;
  Register<T> all[pieces];

  static NUQI_INLINE Counts zero() {
    Counts counts;
    for (auto& some : counts.all) some = Register<T>::zero();
    return counts;
  }

  template <typename Column>
  NUQI_INLINE void add(const Column* column) {
    for (int i = 0; i < pieces; ++i) all[i] = all[i] + load(column, i);
  }
  template <typename Column>
  NUQI_INLINE void subtract(const Column* column) {
    for (int i = 0; i < pieces; ++i) all[i] = all[i] - load(column, i);
  }

  // Returns how many of the counts don't exceed the limit, and sets `last` to the last of these, or
  // to 0 if there are none.
  NUQI_INLINE int upTo(T limit, T& last) const {
    const auto limits = Register<T>::repeat(limit);
    int count = 0;
    alignas(64) T stored[32];
    stored[15] = 0;
    for (int i = 0; i < pieces; ++i) {
      const auto isNotAbove = areEqual(maximum(all[i], limits), limits);
      count += std::popcount(static_cast<uint32_t>(_mm256_movemask_epi8(isNotAbove.bits)));
      all[i].store(stored + 16 + i * Register<T>::count);
    }
    count /= sizeof(T);
    last = stored[15 + count];
    return count;
  }

 private:
  template <typename Column>
  static NUQI_INLINE Register<T> load(const Column* column, int i) {
    constexpr int count = Register<T>::count;
    return lanes::load<T>(column + i * count);
  }
};

// What one more byte adds to sixteen cumulative counts: 0 to those below its value, 1 to all
// others.
template <typename T>
constexpr T steps[32] = {
    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
template <typename T>
NUQI_INLINE const T* oneFrom(int first) {
  return steps<T> + 16 - first;
}

// Column and Window are the types of the counts for a column and for the whole window. They must
// hold the mask's height and its number of pixels.
template <typename Column, typename Window>
class ColumnHistograms {
 public:
  static constexpr bool canServe(const Mask& mask) {
    return mask.height <= std::numeric_limits<Column>::max() &&
           (ByteCount(mask.width) * mask.height).value() <= std::numeric_limits<Window>::max();
  }

  // `stride` is the distance between neighbouring pixels of a row, in bytes.
  ColumnHistograms(BufferAreas& areas, int64_t columns, int64_t stride, const Mask& mask)
      : counts_(areas.take<Column>(columns * countsOfColumn, 64)),
        columns_(columns),
        stride_(stride),
        maskWidth_(mask.width),
        half_(static_cast<Window>(mask.pixels() / 2)) {}

  // Starts with no rows under the mask.
  void clear() {
    std::memset(counts_, 0, static_cast<size_t>(columns_ * countsOfColumn) * sizeof(Column));
  }

  // Adds a row.
  void addRow(const uint8_t* row) {
    for (int64_t x = 0; x < columns_; ++x) {
      const int value = row[x * stride_];
      change(coarse(x), oneFrom<Column>(value >> 4), none);
      change(fine(value >> 4, x), oneFrom<Column>(value & 15), none);
    }
  }
  // Adds a row and removes another one.
  void replace(const uint8_t* leavingRow, const uint8_t* enteringRow) {
    for (int64_t x = 0; x < columns_; ++x) {
      const int leaving = leavingRow[x * stride_], entering = enteringRow[x * stride_];
      change(coarse(x), oneFrom<Column>(entering >> 4), oneFrom<Column>(leaving >> 4));
      change(fine(entering >> 4, x), oneFrom<Column>(entering & 15), none);
      change(fine(leaving >> 4, x), none, oneFrom<Column>(leaving & 15));
    }
  }

  // Calls store(x, median, rank) for each window. The rank is the median's index among the pixels
  // of the same value.
  template <typename Store>
  void findMedians(Store store) const {
    struct Part {
      Counts<Window> counts;
      int64_t firstColumn;  // of the window to which they belong
    } parts[16];
    for (Part& part : parts) part.firstColumn = -maskWidth_;

    auto window = Counts<Window>::zero();
    for (int64_t x = 0; x < maskWidth_ - 1; ++x) window.add(coarse(x));
    for (int64_t x = 0; x + maskWidth_ <= columns_; ++x) {
      window.add(coarse(x + maskWidth_ - 1));
      Window below, belowInPart;
      const int i = window.upTo(half_, below) & 15;
      window.subtract(coarse(x));

      Part& part = parts[i];
      Counts<Window> counts = part.counts;
      if (x - part.firstColumn >= maskWidth_ / 2) {
        counts = Counts<Window>::zero();
        for (int64_t column = x; column < x + maskWidth_; ++column) counts.add(fine(i, column));
      } else {
        for (int64_t column = part.firstColumn; column < x; ++column) {
          counts.add(fine(i, column + maskWidth_));
          counts.subtract(fine(i, column));
        }
      }
      part = {counts, x};
      const auto rank = static_cast<Window>(half_ - below);
      const int value = counts.upTo(rank, belowInPart) & 15;
      store(x, static_cast<uint8_t>(i * 16 + value), static_cast<int64_t>(rank - belowInPart));
    }
  }

 private:
  static constexpr int64_t countsOfColumn = 17 * 16;
  static constexpr const Column* none = steps<Column>;

  static NUQI_INLINE void change(Column* counts, const Column* more, const Column* less) {
    constexpr int64_t bytes = 16 * sizeof(Column);
    const auto load = [](const Column* some) NUQI_INLINE_LAMBDA {
      return Register<Column>{loadBytes<bytes>(some)};
    };
    storeBytes<bytes>(counts, (load(counts) + load(more) - load(less)).bits);
  }

  // The counts of neighbouring columns are adjacent, since they are read one after the other.
  NUQI_INLINE Column* coarse(int64_t x) const { return counts_ + x * 16; }
  NUQI_INLINE Column* fine(int part, int64_t x) const {
    return counts_ + ((part + 1) * columns_ + x) * 16;
  }

  Column* counts_;
  int64_t columns_, stride_, maskWidth_;
  Window half_;
};

// The same for masks of a single row. Pixels enter and leave the window one by one, so columns need
// no counts.
class RowHistogram {
 public:
  static constexpr bool canServe(const Mask& mask) {
    return mask.height == 1 && mask.width <= std::numeric_limits<uint16_t>::max();
  }

  RowHistogram(BufferAreas&, int64_t columns, int64_t stride, const Mask& mask)
      : columns_(columns), stride_(stride), maskWidth_(mask.width) {}

  void clear() {}
  void addRow(const uint8_t* row) { row_ = row; }
  void replace(const uint8_t*, const uint8_t* enteringRow) { row_ = enteringRow; }

  template <typename Store>
  void findMedians(Store store) const {
    using Window = Counts<uint16_t>;
    const uint8_t* const row = row_;
    const int64_t width = maskWidth_, stride = stride_;
    Window coarse = Window::zero(), fine[16];
    for (Window& counts : fine) counts = Window::zero();
    for (int64_t x = 0; x < columns_; ++x) {
      const int entering = row[x * stride];
      coarse.add(oneFrom<uint16_t>(entering >> 4));
      fine[entering >> 4].add(oneFrom<uint16_t>(entering & 15));
      const int64_t first = x - width + 1;
      if (first < 0) continue;
      uint16_t below, belowInPart;
      const auto half = static_cast<uint16_t>(width / 2);
      const int part = coarse.upTo(half, below) & 15;
      const auto rank = static_cast<uint16_t>(half - below);
      const int value = fine[part].upTo(rank, belowInPart) & 15;
      store(first, static_cast<uint8_t>(part * 16 + value), int64_t{rank} - belowInPart);
      const int leaving = row[first * stride];
      coarse.subtract(oneFrom<uint16_t>(leaving >> 4));
      fine[leaving >> 4].subtract(oneFrom<uint16_t>(leaving & 15));
    }
  }

 private:
  int64_t columns_, stride_, maskWidth_;
  const uint8_t* row_ = nullptr;
};

}  // namespace nuqi::medians
