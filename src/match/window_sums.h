// The sums of the pixels under a template, and of their squares, for every position of the template
// in a row.
#pragma once

#include <algorithm>

#include "core/image.h"
#include "core/register.h"
#include "transform/fourier_image.h"

namespace nuqi {

// Keeps the sums of each column of pixels under the template. All sums are doubles, which are exact
// for integers.
template <typename T>
class WindowSums {
 public:
  // Pixels outside the range of rows, or after the last column, count as zeros. The work buffer has
  // two doubles for each column.
  WindowSums(Image<const T> pixels, RowRange rows, int64_t columns, const Region& templateSize,
             bool areIntegers, double* work)
      : pixels_(pixels),
        rows_(rows),
        size_(templateSize),
        columns_(columns),
        areIntegers_(areIntegers),
        work_(work) {
    std::fill_n(work, 2 * columns, 0.0);
    for (int64_t y = 0; y < size_.height; ++y) addRow<1>(y);
    updateLargestEnergy();
  }

  void moveDown() {
    addRow<-1>(y_);
    addRow<1>(y_ + size_.height);
    ++y_;
    updateLargestEnergy();
  }

  // The largest error that rounding may have left in the sums of squares after the template has
  // passed brighter pixels: half a unit in the last place for each column and row on the way. At
  // least 128 such errors are assumed, which is fixed. Sums of integers are exact.
  double roundingError() const {
    if (areIntegers_ && largestEnergy_ < 0x1p53) return 0;
    const int64_t additions = std::max<int64_t>(columns_ + size_.height + 2 * y_, 128);
    return largestEnergy_ * 0x1p-53 * static_cast<double>(additions);
  }

  // Calls store(x, sums, squares) for four positions at a time, the last of which may lie beyond
  // the row. These are running sums: as the template moves along, columns are added and subtracted.
  template <typename Store>
  void forRow(int64_t places, Store store) const {
    Running sums(*this, 0), squares(*this, columns_);
    for (int64_t x = 0; x < places; x += 4) store(x, sums.next(x), squares.next(x));
  }
  // The same, but each sum is computed from scratch.
  template <typename Store>
  void forRowFromScratch(int64_t places, Store store) const {
    for (int64_t x = 0; x < places; x += 4) {
      __m256d sums = _mm256_setzero_pd(), squares = sums;
      for (int64_t i = x; i < x + size_.width; ++i) {
        sums += load(0, i), squares += load(columns_, i);
      }
      store(x, sums, squares);
    }
  }

 private:
  template <int sign>
  void addRow(int64_t y) {
    if (y < rows_.first || y >= rows_.end) return;
    const T* const row = pixels_.row(y);
    double *const sums = work_, *const squares = work_ + columns_;
    for (int64_t x = 0; x < columns_; ++x) {
      const auto pixel = static_cast<double>(loadElement(row + x));
      sums[x] += sign * pixel;
      squares[x] += sign * (pixel * pixel);
    }
  }

  void updateLargestEnergy() {
    __m256d energy = _mm256_setzero_pd();
    for (int64_t x = 0; x < columns_; x += 4) energy += load(columns_, x);
    largestEnergy_ = std::max(largestEnergy_, (energy[0] + energy[1]) + (energy[2] + energy[3]));
  }

  // Loads the sums of four columns, or those of their squares.
  NUQI_INLINE __m256d load(int64_t first, int64_t x) const {
    if (x + 4 <= columns_) return _mm256_loadu_pd(work_ + first + x);
    double rest[4] = {};
    if (x < columns_) std::copy(work_ + first + x, work_ + first + columns_, rest);
    return _mm256_loadu_pd(rest);
  }

  struct Running {
    const WindowSums& window;
    int64_t first;
    __m256d kept;  // the sum at the next position, without its last column

    Running(const WindowSums& theWindow, int64_t firstColumn)
        : window(theWindow), first(firstColumn) {
      double sum = 0;
      for (int64_t x = 0; x < std::min(window.size_.width - 1, window.columns_); ++x) {
        sum += window.work_[first + x];
      }
      kept = _mm256_set1_pd(sum);
    }
    NUQI_INLINE __m256d next(int64_t x) {
      const __m256d leaving = window.load(first, x);
      __m256d change = window.load(first, x + window.size_.width - 1) - leaving;
      change += _mm256_blend_pd(_mm256_setzero_pd(), _mm256_permute4x64_pd(change, 0x90), 0xE);
      change += _mm256_permute2f128_pd(change, change, 0x08);
      const __m256d sums = kept + change + leaving;
      kept += _mm256_permute4x64_pd(change, 0xFF);
      return sums;
    }
  };

  Image<const T> pixels_;
  RowRange rows_;
  Region size_;
  int64_t columns_;
  bool areIntegers_;
  double* work_;
  int64_t y_ = 0;
  double largestEnergy_ = 0;
};

}  // namespace nuqi
