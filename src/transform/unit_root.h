// Roots of unity, for constants and for tables.
#pragma once

#include <algorithm>
#include <cstdint>

namespace nuqi {

struct UnitRoot {
  double re, im;

  friend constexpr UnitRoot operator*(UnitRoot a, UnitRoot b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
  }
};

// exp(2 pi i n / count), for n from 0 to count - 1. Quarter turns are exact, and mirrored points
// are equal once they are converted to float.
constexpr UnitRoot unitRoot(int64_t n, int64_t count) {
  const int64_t quarter = 4 * n / count, rest = 4 * n % count;
  const bool isPastDiagonal = 2 * rest > count;
  const double angle =
      1.5707963267948966 * static_cast<double>(isPastDiagonal ? count - rest : rest) /
      static_cast<double>(count);
  double cosine = 1, sine = 1;
#pragma GCC unroll 8
  for (int i = 16; i > 0; i -= 2) {
    cosine = 1 - cosine * (angle * angle) * (1.0 / (i * (i - 1)));
    sine = 1 - sine * (angle * angle) * (1.0 / (i * (i + 1)));
  }
  sine *= angle;
  if (isPastDiagonal) std::swap(cosine, sine);
  switch (quarter) {
    case 0:
      return {cosine, sine};
    case 1:
      return {0 - sine, cosine};
    case 2:
      return {0 - cosine, 0 - sine};
    default:
      return {sine, 0 - cosine};
  }
}

// The same for many n, as products of a few roots from small tables: one table for each digit of n
// in base 64.
class UnitRoots {
 public:
  explicit UnitRoots(int64_t count) {
    int64_t unit = 1;
    for (auto& table : tables_) {
      for (int64_t i = 0; i < base && i * unit < count; ++i) table[i] = unitRoot(i * unit, count);
      unit *= base;
      if (unit >= count) break;
    }
  }

  UnitRoot operator[](int64_t n) const {
    UnitRoot root = tables_[0][n % base];
    for (int digit = 1; n >= base; ++digit) {
      n /= base;
      root = root * tables_[digit][n % base];
    }
    return root;
  }

 private:
  static constexpr int64_t base = 64;
  UnitRoot tables_[5][base];  // enough for 2^30 roots
};

}  // namespace nuqi
