// The source points of bilinear warps, eight at a time, in double precision.
//
// Coordinates are accumulated from row to row and from pixel to pixel. The order of these sums
// decides which pixel is nearest to a point midway between two, so it is part of the result and
// must not change.
#pragma once

#include <cmath>

#include "core/unroll.h"
#include "core/vectors.h"
#include "warp/bilinear_map.h"

namespace nuqi::warp {

struct SourcePoints {
  Doubles x, y;
};

// The interface between the drawing loops and the rule that computes source points. startAt and
// nextRow select the row, and startRun the column where a run of pixels begins. findGroups then
// computes the run's next points, in full groups of eight.
//
// The functions aren't pure, because clang's debug builds would then need the C++ library.
class PointRule {
 public:
  virtual void startAt(int32_t /*row*/) {}
  virtual void nextRow() {}
  virtual void startRun(int32_t /*column*/) {}
  virtual void findGroups(SourcePoints* /*groups*/, int /*count*/) {}

 protected:
  ~PointRule() = default;
};

// How the points of a run are accumulated.
enum class Order {
  Rounded,  // each from the one before; all products are rounded
  Fused,    // the same, but with fused products at the start of rows and runs
  Fours     // fused as well, but each from the fourth one before
};

// The points of a bilinear map from the destination to the source. Those of a row lie on a straight
// line, at equal distances.
template <Order order>
class LinePoints final : public PointRule {
 public:
  // The offset is added to the first point of each run.
  explicit LinePoints(const BilinearMap& toSource, double offset = 0)
      : x_{toSource.c[0], offset}, y_{toSource.c[1], offset} {}

  void startAt(int32_t row) override {
    x_.startAt(row);
    y_.startAt(row);
  }
  void nextRow() override {
    x_.nextRow();
    y_.nextRow();
  }
  void startRun(int32_t column) override {
    if constexpr (order == Order::Fours) {
      points_ = {x_.fourAt(column), y_.fourAt(column)};
    } else {
      steps_ = Steps(_mm256_setr_pd(x_.at(column), y_.at(column), 0, 0),
                     _mm256_setr_pd(x_.step, y_.step, 0, 0));
    }
  }
  void findGroups(SourcePoints* groups, int count) override {
    for (int i = 0; i < count; ++i) groups[i] = next();
  }
  NUQI_INLINE SourcePoints next() {
    if constexpr (order == Order::Fours) {
      const auto eight = [](__m256d& four, double step) NUQI_INLINE_LAMBDA {
        const __m256d first = four, second = first + 4 * step;
        four = second + 4 * step;
        return Doubles{first, second};
      };
      return {eight(points_[0], x_.step), eight(points_[1], y_.step)};
    } else {
      const auto [x, y, unused] = steps_.next();
      return {x, y};
    }
  }

 private:
  struct Axis {
    const double* c;
    double offset, step = 0, start = 0;  // of this row, at column 0

    static double sum(double a, double b, double c) {
      return order == Order::Rounded ? a * b + c : std::fma(a, b, c);
    }
    void startAt(int32_t row) {
      step = sum(c[0], row, c[1]);
      start = sum(c[2], row, c[3]);
    }
    void nextRow() {
      step += c[0];
      start += c[2];
    }
    double at(int32_t column) const { return sum(step, column, start) + offset; }
    __m256d fourAt(int32_t column) const {
      return fma(_mm256_set1_pd(column) + _mm256_setr_pd(0, 1, 2, 3), _mm256_set1_pd(step),
                 _mm256_set1_pd(start));
    }
  };

  Axis x_, y_;
  std::array<__m256d, 2> points_{};
  Steps steps_{};
};

// The points of the inverse of a bilinear map from a rectangle of the source. With `toSource`, the
// map is one from the unit square, which `toSource` maps to the source.
class InversePoints final : public PointRule {
 public:
  explicit InversePoints(const BilinearInverse& inverse, const BilinearMap* toSource = nullptr)
      : inverse_(inverse), toSource_(toSource) {}

  void startAt(int32_t row) override {
    const auto& k = inverse_.k;
    row_ = row;
    q_ = std::fma(row, k[6], k[8]);
    r_ = std::fma(row, k[7], k[9]);
  }
  void nextRow() override {
    ++row_;
    q_ += inverse_.k[6];
    r_ += inverse_.k[7];
  }
  void startRun(int32_t column) override {
    const auto& k = inverse_.k;
    const double p = std::fma(row_, k[1], k[2]);
    steps_ = Steps(_mm256_setr_pd(std::fma(column, k[0], p), std::fma(column, k[4], q_),
                                  std::fma(column, k[5], r_), 0),
                   _mm256_setr_pd(k[0], k[4], k[5], 0));
  }
  void findGroups(SourcePoints* groups, int count) override {
    for (int i = 0; i < count; ++i) groups[i] = next();
  }
  NUQI_INLINE SourcePoints next() {
    const auto sums = steps_.next();
    SourcePoints points;
    unroll<2>([&](int i) NUQI_INLINE_LAMBDA {
      const auto [x, y] = solve(sums.first.parts[i], sums.second.parts[i], sums.third.parts[i]);
      points.x.parts[i] = toSource_ == nullptr ? x : mapped(toSource_->c[0], x, y);
      points.y.parts[i] = toSource_ == nullptr ? y : mapped(toSource_->c[1], x, y);
    });
    return points;
  }

 private:
  struct Four {
    __m256d x, y;
  };
  NUQI_INLINE Four solve(__m256d p, __m256d q, __m256d r) const {
    const double offset = inverse_.k[10];
    switch (inverse_.kind) {
      case BilinearInverse::None: {
        // Only rounding errors can make the difference negative, at a vertex.
        const __m256d square = _mm256_max_pd(_mm256_fmsub_pd(p, p, q), _mm256_setzero_pd());
        const __m256d root = _mm256_sqrt_pd(square), s = inverse_.addsRoot ? p + root : p - root;
        return {s + offset, fma(s, _mm256_set1_pd(inverse_.k[3]), r)};
      }
      case BilinearInverse::TopAndBottom:
        return {offset + q / p, r};
      case BilinearInverse::LeftAndRight:
        return {q, offset + r / p};
      default:
        return {q, r};
    }
  }
  NUQI_INLINE __m256d mapped(const double* c, __m256d x, __m256d y) const {
    // The last bits depend on which sums come first.
    const bool swaps = inverse_.kind == BilinearInverse::TopAndBottom;
    const __m256d a = swaps ? y : x, b = swaps ? x : y;
    const __m256d ofA = _mm256_set1_pd(c[swaps ? 2 : 1]), ofB = _mm256_set1_pd(c[swaps ? 1 : 2]);
    return fma(a, fma(b, _mm256_set1_pd(c[0]), ofA), fma(b, ofB, _mm256_set1_pd(c[3])));
  }

  BilinearInverse inverse_;
  const BilinearMap* toSource_;
  double row_ = 0, q_ = 0, r_ = 0;
  Steps steps_{};
};

}  // namespace nuqi::warp
