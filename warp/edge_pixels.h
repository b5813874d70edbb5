// The pixels around points at the edge of a source or beyond it, which may lie anywhere. There are
// few of these points, so one function serves all layouts.
#pragma once

#include "warp/blocks.h"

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
  NUQI_INLINE void read(Integers<T> column, Integers<T> row, int wanted,
                        Reals<T> (&pixels)[4][side][side]) const {
    const auto& [left, top, right, bottom] = readable_;
    int32_t columns[side][lanesOf<T>], rows[side][lanesOf<T>];
    Reals<T> hasColumn[side], hasRow[side];
    for (int i = 0; i < side; ++i) {
      const Integers<T> x = limit(moved(column, i), left, right);
      const Integers<T> y = limit(moved(row, i), top, bottom);
      hasColumn[i] = areEqual(x, moved(column, i));
      hasRow[i] = areEqual(y, moved(row, i));
      std::memcpy(columns[i], &x, sizeof x);
      std::memcpy(rows[i], &y, sizeof y);
    }
    // What is left over from groups is mostly one point, which needn't wait for others.
    const bool isSingle = (wanted & (wanted - 1)) == 0;
    const int single = std::countr_zero(static_cast<unsigned>(wanted));
    for (int i = 0; i < side; ++i) {
      const T* start[lanesOf<T>];
      for (int point = 0; point < lanesOf<T>; ++point) start[point] = src_.row(rows[i][point]);
      for (int k = 0; k < side; ++k) {
        for (int c = 0; c < elements_; ++c) {
          const auto at = [&](int point) NUQI_INLINE_LAMBDA {
            return loadElement(start[point] + columns[k][point] * elements_ + c);
          };
          Reals<T>& pixel = pixels[c][i][k];
          if (isSingle) {
            pixel = static_cast<RealOf<T>>(at(single)) + Reals<T>{};
          } else if constexpr (std::is_same_v<T, double>) {
            pixel = _mm256_setr_pd(at(0), at(1), at(2), at(3));
          } else if constexpr (std::is_same_v<T, float>) {
            pixel = _mm256_setr_ps(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7));
          } else {
            pixel =
                toReals(_mm256_setr_epi32(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7)));
          }
          if (border_ != nullptr) {
            const Reals<T> border = static_cast<RealOf<T>>(border_[c]) + Reals<T>{};
            pixel = choose(both(hasColumn[k], hasRow[i]), pixel, border);
          }
        }
      }
    }
  }

  // Writes one channel of the results whose bits are set.
  static void store(const Elements<T>& results, T* dst, int elements, int written) {
    if (elements == 1 && written == allLanes<T>) {
      std::memcpy(dst, results.values, sizeof results.values);
      return;
    }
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
