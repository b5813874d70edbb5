// The sum of the pixels under a template, and of their squares, for all of its places in a row, and
// then one row further down.
#pragma once

#include <algorithm>

#include "core/image.h"
#include "core/register.h"
#include "transform/fourier_image.h"

namespace nuqi {

// Columns of pixels under the template have sums of their own. All sums are doubles: for integers
// they are exact.
template <typename T>
class MovingSums {
 public:
  // Pixels outside the rows count as zeros, and so do those after the last column. The work memory
  // has two numbers for each column.
  MovingSums(Image<const T> pixels, RowRange rows, int64_t columns, const Region& templateSize,
             double* work)
      : pixels_(pixels),
        rows_(rows),
        columns_(columns),
        size_(templateSize),
        sums_(work),
        squares_(work + columns) {
    std::fill_n(work, 2 * columns, 0.0);
    for (int64_t y = 0; y < size_.height; ++y) addRow<1>(y);
  }

  void moveDown() {
    addRow<-1>(y_);
    addRow<1>(y_ + size_.height);
    ++y_;
  }

  // Calls store(x, sums, squares) for four places at a time, the last of which may lie behind the
  // row.
  template <typename Store>
  void forRow(int64_t places, Store store) const {
    Running sums(sums_, size_.width, columns_), squares(squares_, size_.width, columns_);
    for (int64_t x = 0; x < places; x += 4) store(x, sums.next(x), squares.next(x));
  }

 private:
  template <int sign>
  void addRow(int64_t y) {
    if (y < rows_.first || y >= rows_.end) return;
    const T* const row = pixels_.row(y);
    for (int64_t x = 0; x < columns_; ++x) {
      const auto pixel = static_cast<double>(loadElement(row + x));
      sums_[x] += sign * pixel;
      squares_[x] += sign * (pixel * pixel);
    }
  }

  // Sums of neighbouring columns, from each column on.
  struct Running {
    const double* columns;
    int64_t width, count;
    __m256d kept;  // the sum at the next place, but for the column that comes last

    Running(const double* theColumns, int64_t neighbours, int64_t columnCount)
        : columns(theColumns), width(neighbours), count(columnCount) {
      double sum = 0;
      for (int64_t i = 0; i < std::min(width - 1, count); ++i) sum += columns[i];
      kept = _mm256_set1_pd(sum);
    }

    NUQI_INLINE __m256d load(int64_t x) const {
      if (x + 4 <= count) return _mm256_loadu_pd(columns + x);
      double rest[4] = {};
      if (x < count) std::copy(columns + x, columns + count, rest);
      return _mm256_loadu_pd(rest);
    }

    NUQI_INLINE __m256d next(int64_t x) {
      const __m256d zero = _mm256_setzero_pd(), leaving = load(x);
      __m256d change = load(x + width - 1) - leaving;
      change += _mm256_blend_pd(zero, _mm256_permute4x64_pd(change, 0x90), 0xE);
      change += _mm256_permute2f128_pd(change, change, 0x08);
      const __m256d sums = kept + change + leaving;
      kept += _mm256_permute4x64_pd(change, 0xFF);
      return sums;
    }
  };

  Image<const T> pixels_;
  RowRange rows_;
  int64_t columns_;
  Region size_;
  double *sums_, *squares_;
  int64_t y_ = 0;
};

}  // namespace nuqi
