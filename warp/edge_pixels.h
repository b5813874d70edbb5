// The pixels around points at the edge of a source or beyond it, which may lie anywhere. There are
// few of these points, so one function serves all layouts.
#pragma once

#include "warp/lanes.h"

namespace nuqi::warp {

// The pixels that may be read, counted from the source's first one.
struct Readable {
  int32_t left, top, right, bottom;
};

template <typename T>
class EdgePixels {
 public:
  // Pixels beyond the readable ones are the border's, or, without one, the nearest of them.
  EdgePixels(Image<const T> src, int elements, const Readable& readable, const T* border)
      : src_(src), elements_(elements), readable_(readable), border_(border) {}

  int elements() const { return elements_; }

  // Reads a square of pixels for each point whose bit is set, from some column and row on. They are
  // sorted by channel, row and column.
  template <int side>
  void read(Integers<T> column, Integers<T> row, int wanted,
            Reals<T> (&pixels)[4][side][side]) const {
    int32_t columns[lanesOf<T>], rows[lanesOf<T>];
    std::memcpy(columns, &column, sizeof columns);
    std::memcpy(rows, &row, sizeof rows);
    std::memset(pixels, 0, elements_ * sizeof pixels[0]);
    const auto& [left, top, right, bottom] = readable_;
    for (; wanted != 0; wanted &= wanted - 1) {
      const int point = std::countr_zero(static_cast<unsigned>(wanted));
      for (int i = 0; i < side; ++i) {
        const int32_t y = rows[point] + i, nearestY = std::clamp(y, top, bottom);
        for (int k = 0; k < side; ++k) {
          const int32_t x = columns[point] + k, nearestX = std::clamp(x, left, right);
          const bool isBeyond = x != nearestX || y != nearestY;
          const T* const pixel = isBeyond && border_ != nullptr
                                     ? border_
                                     : src_.row(nearestY) + int64_t{nearestX} * elements_;
          for (int c = 0; c < elements_; ++c) {
            reinterpret_cast<RealOf<T>*>(&pixels[c][i][k])[point] = loadElement(pixel + c);
          }
        }
      }
    }
  }

  // Writes one channel of the results whose bits are set.
  static void store(const Elements<T>& results, T* dst, int elements, int written) {
    for (; written != 0; written &= written - 1) {
      const int point = std::countr_zero(static_cast<unsigned>(written));
      storeElement(dst + point * elements, results.values[point]);
    }
  }

 private:
  Image<const T> src_;
  int elements_;
  Readable readable_;
  const T* border_;
};

}  // namespace nuqi::warp
