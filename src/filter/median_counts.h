// Medians of bytes in a time that does not depend on the mask.
//
// Every column has counts of its bytes under the mask, which change by two bytes from row to row.
// The window's are the sums of its columns', and change by two columns from pixel to pixel.
//
// Each count tells how many bytes are at most so large. Sixteen coarse ones, for 15, 31, ..., 255,
// find the sixteenth of all values in which the median lies. Each sixteenth has sixteen fine ones;
// only those that are asked for are brought up to date.
#pragma once

#include <bit>
#include <limits>

#include "core/buffer.h"
#include "core/convert_loop.h"
#include "filter/mask.h"

namespace nuqi::medians {

// Sixteen counts, in rising order.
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

  // How many of them are not above a limit, and the last of these or 0.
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
    return lanes::widen<T, Column>(lanes::load<count * sizeof(Column)>(column + i * count));
  }
};

// What one more byte adds to sixteen counts: nothing to the first ones, and 1 from a certain one
// on.
template <typename T>
constexpr T steps[32] = {
    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
template <typename T>
NUQI_INLINE const T* oneFrom(int first) {
  return steps<T> + 16 - first;
}

// The counts of columns must hold a mask's height, and those of the window all its pixels.
template <typename Column, typename Window>
class ByteCounts {
 public:
  static constexpr bool canServe(const Mask& mask) {
    return mask.height <= std::numeric_limits<Column>::max() &&
           (ByteCount(mask.width) * mask.height).value() <= std::numeric_limits<Window>::max();
  }

  // Columns lie a stride apart.
  ByteCounts(BufferAreas& areas, int64_t columns, int64_t stride, const Mask& mask)
      : counts_(areas.take<Column>(columns * countsOfColumn, 64)),
        columns_(columns),
        stride_(stride),
        maskWidth_(mask.width),
        half_(static_cast<Window>(mask.pixels() / 2)) {}

  // To begin with, no row is under the mask.
  void clear() {
    std::memset(counts_, 0, static_cast<size_t>(columns_ * countsOfColumn) * sizeof(Column));
  }

  // A row comes under the mask.
  void enter(const uint8_t* row) {
    for (int64_t x = 0; x < columns_; ++x) {
      const int value = row[x * stride_];
      change(coarse(x), oneFrom<Column>(value >> 4), none);
      change(fine(value >> 4, x), oneFrom<Column>(value & 15), none);
    }
  }
  // Another one leaves it at the same time.
  void replace(const uint8_t* leavingRow, const uint8_t* enteringRow) {
    for (int64_t x = 0; x < columns_; ++x) {
      const int leaving = leavingRow[x * stride_], entering = enteringRow[x * stride_];
      change(coarse(x), oneFrom<Column>(entering >> 4), oneFrom<Column>(leaving >> 4));
      change(fine(entering >> 4, x), oneFrom<Column>(entering & 15), none);
      change(fine(leaving >> 4, x), none, oneFrom<Column>(leaving & 15));
    }
  }

  // Finds the median of each window: store(x, median, rank), the rank being its place among its
  // equals.
  template <typename Store>
  void findMedians(Store store) const {
    struct Part {
      Counts<Window> counts;
      int64_t place;  // of the window that they belong to
    } parts[16];
    for (Part& part : parts) part.place = -maskWidth_;

    auto window = Counts<Window>::zero();
    for (int64_t x = 0; x < maskWidth_ - 1; ++x) window.add(coarse(x));
    for (int64_t x = 0; x + maskWidth_ <= columns_; ++x) {
      window.add(coarse(x + maskWidth_ - 1));
      Window below, belowInPart;
      const int i = window.upTo(half_, below) & 15;
      window.subtract(coarse(x));

      Part& part = parts[i];
      Counts<Window> counts = part.counts;
      if (x - part.place >= maskWidth_ / 2) {
        counts = Counts<Window>::zero();
        for (int64_t column = x; column < x + maskWidth_; ++column) counts.add(fine(i, column));
      } else {
        for (int64_t column = part.place; column < x; ++column) {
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
      return Register<Column>{lanes::load<bytes>(some)};
    };
    lanes::store<bytes>(counts, (load(counts) + load(more) - load(less)).bits);
  }

  // Neighbouring columns lie side by side, as they are read.
  NUQI_INLINE Column* coarse(int64_t x) const { return counts_ + x * 16; }
  NUQI_INLINE Column* fine(int part, int64_t x) const {
    return counts_ + ((part + 1) * columns_ + x) * 16;
  }

  Column* counts_;
  int64_t columns_, stride_, maskWidth_;
  Window half_;
};

// The same for masks of a single row, whose window is changed byte by byte.
class RowCounts {
 public:
  static constexpr bool canServe(const Mask& mask) {
    return mask.height == 1 && mask.width <= std::numeric_limits<uint16_t>::max();
  }

  RowCounts(BufferAreas&, int64_t columns, int64_t stride, const Mask& mask)
      : columns_(columns), stride_(stride), maskWidth_(mask.width) {}

  void clear() {}
  void enter(const uint8_t* row) { row_ = row; }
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
