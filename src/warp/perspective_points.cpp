/*
 * Maps destination pixels to source points by evaluating three linear functions of column and row
 * and dividing the first two by the third. Both classes keep the three values at column 0 of the
 * current row: startAt sets them, nextRow moves them down by additions, and findRow continues from
 * them for a span of columns. PerspectivePoints only prepares ramps there and hands out the points
 * in portions through next, while DividedPoints computes the whole span at once.
 */
#include "warp/perspective_points.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace nuqi::warp {
namespace {

// The reciprocals of four denominators. Two denominators share one division by their product,
// unless a product is too small or too large for that.
__m256d reciprocals(__m256d scale) {
  const __m256d other = _mm256_permute2f128_pd(scale, scale, 1);
  const __m256d product = scale * other;
  const __m256d size = _mm256_andnot_pd(_mm256_set1_pd(-0.0), product);
  // NaN fails these ordered comparisons too. One unfit product sends all four denominators to the
  // plain division.
  const __m256d isNormal = _mm256_and_pd(_mm256_cmp_pd(size, _mm256_set1_pd(0x1p-1022), _CMP_GE_OQ),
                                         _mm256_cmp_pd(size, _mm256_set1_pd(0x1p1022), _CMP_LE_OQ));
  if (_mm256_movemask_pd(isNormal) != 0xF) return 1 / scale;
  // For {2, 4, 5, 10}, the products are {10, 40} and shared is {0.1, 0.025}. Multiplied by the
  // swapped halves {5, 10, 2, 4}, this gives {0.5, 0.25, 0.2, 0.1}.
  const __m128d shared = 1 / _mm256_castpd256_pd128(product);
  return _mm256_set_m128d(shared, shared) * other;
}

double rowStart(const double (&coefficients)[3], int32_t row) {
  return std::fma(row, coefficients[1], coefficients[2]);
}

}  // namespace

void PerspectivePoints::startAt(int32_t row) {
  const auto& c = toSource_;
  const double scale = rowStart(c[2], row);
  // nextScale is the denominator one column further on. It is stepped down the rows separately,
  // and findRow makes it the second value of the ramp.
  row_ = {rowStart(c[0], row), rowStart(c[1], row), scale, scale + c[2][0]};
}

void PerspectivePoints::nextRow() {
  const auto& c = toSource_;
  row_ = {row_.x + c[0][1], row_.y + c[1][1], row_.scale + c[2][1], row_.nextScale + c[2][1]};
}

void PerspectivePoints::findRow(const Span& columns) {
  const double start = columns.first;
  const auto ramp = [](double first, double second, double step) {
    return Ramp{_mm256_setr_pd(first, second, 2 * step + first, 2 * step + second), step};
  };
  const auto numerators = [&](double row, double step) {
    const double first = std::fma(step, start, row);
    return ramp(first, step + first, step);
  };
  x_ = numerators(row_.x, toSource_[0][0]), y_ = numerators(row_.y, toSource_[1][0]);
  const double step = toSource_[2][0];
  scale_ = ramp(std::fma(step, start, row_.scale), std::fma(step, start, row_.nextScale), step);
  left_ = columns.count(), isFirst_ = true, pending_ = 0;
}

// Returns the index in x and y where the requested points start. Both arrays need 32-byte
// alignment and room for count + 4 values, rounded up to a multiple of 4. In a long row, a first
// call for 6 points fills 4 to 11 and returns 4. Two points stay pending, so the next call finds
// them at 2 and 3 and returns 2.
int32_t PerspectivePoints::next(double* x, double* y, int32_t count) {
  // The points that are left from the last group come first.
  _mm256_store_pd(x, lastX_);
  _mm256_store_pd(y, lastY_);
  const int32_t first = 4 - pending_, end = first + count;
  // Local copies, which stores to x and y can't alias.
  Ramp rampX = x_, rampY = y_, scale = scale_;
  int64_t left = left_;
  int32_t i = 4;
  // The groups of four stop while one to four pixels are left, which the pairs below finish.
  if (i < end && left > 4) {
    __m256d reciprocal = isFirst_ ? 1 / scale.values : reciprocals(scale.values);
    isFirst_ = false;
    while (true) {
      _mm256_store_pd(x + i, rampX.values * reciprocal);
      _mm256_store_pd(y + i, rampY.values * reciprocal);
      for (Ramp* each : {&rampX, &rampY, &scale}) each->advance(4);
      i += 4, left -= 4;
      if (i >= end || left <= 4) break;
      reciprocal = reciprocals(scale.values);
    }
  }
  if (i < end) {
    // The last one to four pixels are computed in pairs. A pixel past the last one may lie on the
    // horizon, so it takes the last one's denominator.
    for (; left > 0; i += 2, left -= 2) {
      __m128d pair = _mm256_castpd256_pd128(scale.values);
      if (left == 1) pair = _mm_unpacklo_pd(pair, pair);
      const __m128d reciprocal = 1 / pair;
      _mm_store_pd(x + i, _mm256_castpd256_pd128(rampX.values) * reciprocal);
      _mm_store_pd(y + i, _mm256_castpd256_pd128(rampY.values) * reciprocal);
      for (Ramp* each : {&rampX, &rampY, &scale}) each->advance(2);
    }
    // Goes back to a multiple of 4, for the aligned loads below and to keep pending_ under 4.
    i = (i + 3) / 4 * 4;
  }
  x_ = rampX, y_ = rampY, scale_ = scale, left_ = left;
  lastX_ = _mm256_load_pd(x + i - 4), lastY_ = _mm256_load_pd(y + i - 4);
  pending_ = i - end;
  return first;
}

// Works from row_, so the object has to be at the row of the run. Only the first and last pixels
// are compared, so a run of one pixel gives 0.
SourceExtent PerspectivePoints::sourceExtent(const Run& run) const {
  const auto extent = [&](double row, double step) {
    const auto coordinateAt = [&](double column) {
      return (row + column * step) / (row_.scale + column * toSource_[2][0]);
    };
    return std::abs(coordinateAt(run.x + run.count - 1) - coordinateAt(run.x));
  };
  return {extent(row_.x, toSource_[0][0]), extent(row_.y, toSource_[1][0])};
}

void DividedPoints::startAt(int32_t row) {
  for (int i = 0; i < 3; ++i) row_[i] = rowStart(toSource_[i], row);
}

void DividedPoints::nextRow() {
  for (int i = 0; i < 3; ++i) row_[i] += toSource_[i][1];
}

void DividedPoints::findRow(const Span& columns) {
  first_ = columns.first;
  const auto count = static_cast<int32_t>(columns.count());
  double next[3];
  for (int i = 0; i < 3; ++i) next[i] = std::fma(toSource_[i][0], first_, row_[i]);
  const auto findOne = [&](int32_t i) {
    const double reciprocal = 1 / next[2];
    x_[i] = next[0] * reciprocal;
    y_[i] = next[1] * reciprocal;
    for (int k = 0; k < 3; ++k) next[k] += toSource_[k][0];
  };
  // In long rows, the first pixels are computed singly, so that the last group of four is full.
  const int32_t single = count < 423 ? 0 : -count & 3;
  int32_t i = 0;
  while (i < single) findOne(i++);
  Ramp ramps[3];
  for (int k = 0; k < 3; ++k) {
    const double step = toSource_[k][0];
    // Equals row_[k] + step * (first_ + i), computed by going one column too far and back. With
    // step 2, row_[k] 5 and column 10, it is 2 * 11 - (2 - 5) = 25.
    const double start = std::fma(step, static_cast<double>(first_) + i + 1, -(step - row_[k]));
    const auto at = [&](int j) { return std::fma(step, j, start); };
    ramps[k] = {_mm256_setr_pd(at(0), at(1), at(2), at(3)), step};
  }
  for (; i + 4 <= count; i += 4) {
    const __m256d reciprocal = 1 / ramps[2].values;
    _mm256_storeu_pd(x_ + i, ramps[0].values * reciprocal);
    _mm256_storeu_pd(y_ + i, ramps[1].values * reciprocal);
    // next has to keep pace with the ramps, because findOne continues from it after the last full
    // group.
    for (int k = 0; k < 3; ++k) {
      ramps[k].advance(4);
      next[k] += 4 * ramps[k].step;
    }
  }
  while (i < count) findOne(i++);
}

}  // namespace nuqi::warp
