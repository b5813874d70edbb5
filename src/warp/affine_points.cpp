#include "warp/affine_points.h"

namespace nuqi::warp {

void AffinePoints::Series::start(const Axis& axis, int32_t column, const PointSums& sums,
                                 PointSums::Start startOfSums, double offset) {
  group_ = sums.group, hasHalves_ = sums.hasHalves, step_ = axis.step();
  const bool isPair = startOfSums == PointSums::Pair;
  const double start =
      startOfSums == PointSums::Product ? axis.row + step_ * column : axis.at(column);
  const double first = start + offset;
  const double second = isPair ? axis.at(column + 1) + offset : first + step_;
  // Three steps are one plus two, rounded.
  const double fourth = isPair ? second + 2 * step_ : first + (step_ + 2 * step_);
  next_[0] = _mm256_setr_pd(first, second, first + 2 * step_, fourth);
  next_[1] = next_[0] + 4 * step_;
}

void AffinePoints::Series::write(double* points, int32_t count) {
  int32_t i = 0;
  const double steps = group_ * step_;
  if (group_ == 8) {
    __m256d first = next_[0], second = next_[1];
    for (; i + 8 <= count; i += 8, first += steps, second += steps) {
      _mm256_store_pd(points + i, first);
      _mm256_store_pd(points + i + 4, second);
    }
    next_[0] = first, next_[1] = second;
  } else if (group_ == 4) {
    __m256d next = next_[0];
    for (; i + 4 <= count; i += 4, next += steps) _mm256_store_pd(points + i, next);
    next_[0] = next;
  } else {
    __m128d next = _mm256_castpd256_pd128(next_[0]);
    for (; i + 2 <= count; i += 2, next += steps) _mm_store_pd(points + i, next);
    next_[0] = _mm256_castpd128_pd256(next);
  }
  if (i == count) return;

  // The tail is the start of another full group, or continues in groups of half the size, each from
  // the first points of the group before. There is room to store full groups.
  __m256d rest = next_[0];
  if (group_ == 2) {
    _mm_store_pd(points + i, _mm256_castpd256_pd128(rest));
    return;
  }
  if (hasHalves_) {
    if (count - i >= 4) {
      _mm256_store_pd(points + i, rest);
      rest += 4 * step_;
      i += 4;
    }
    // Two points, and one more that may follow.
    rest = _mm256_insertf128_pd(rest, _mm256_castpd256_pd128(rest + 2 * step_), 1);
  }
  _mm256_store_pd(points + i, rest);
}

void AffinePoints::Series::writeSingly(Series& x, Series& y, double* pointsX, double* pointsY,
                                       int32_t count) {
  const __m128d steps = _mm_setr_pd(x.step_, y.step_);
  __m128d next = _mm_setr_pd(x.next_[0][0], y.next_[0][0]);
  for (int32_t i = 0; i < count; ++i, next += steps) {
    _mm_storel_pd(pointsX + i, next);
    _mm_storeh_pd(pointsY + i, next);
  }
  x.next_[0][0] = next[0], y.next_[0][0] = next[1];
}

}  // namespace nuqi::warp
