// The orders of the sums that cubic and Lanczos results are made of, one result at a time.
#pragma once

#include <cmath>

#include "tests/resize/support.h"

namespace nuqi::test {

template <typename T>
T rounded(float value) {
  if constexpr (std::is_same_v<T, float>) return value;
  const float whole = std::nearbyint(value);
  return static_cast<T>(
      std::clamp<float>(whole, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

// Taps are numbered from -1 or -2 on, as pixels from the one before the result.
class PlainSum {
 public:
  template <typename Tap, typename Weight>
  PlainSum(int taps, Tap tap, Weight weight) {
    const int first = 1 - taps / 2;
    for (int k = 0; k < taps; ++k) s_[k] = tap(k + first), w_[k] = weight(k);
  }

  // The result of one row of the source.
  template <typename T>
  float alongRow(int taps, int channels, bool isEdge, bool isLeftOver) const {
    const bool isFloat = std::is_same_v<T, float>, isByte = std::is_same_v<T, uint8_t>;
    const float *const s = s_, *const w = w_;
    const auto f = [](float a, float b, float sum) { return std::fma(a, b, sum); };
    const auto p = [&](int k) { return s[k] * w[k]; };
    if (isEdge && taps == 4) {
      return channels == 4 && !isFloat ? f(s[1], w[1], p(2)) + f(s[0], w[0], p(3))
                                       : f(s[3], w[3], p(1)) + f(s[0], w[0], p(2));
    }
    if (isEdge) {
      return channels == 1
                 ? f(s[5], w[5], f(s[1], w[1], p(2))) + f(s[0], w[0], f(s[4], w[4], p(3)))
                 : f(s[1], w[1], f(s[2], w[2], p(4))) + f(s[0], w[0], f(s[3], w[3], p(5)));
    }
    if (channels == 1) {
      if (taps == 4) {
        return isLeftOver ? f(s[0], w[0], p(2)) + f(s[1], w[1], p(3))
                          : (p(0) + p(1)) + (p(2) + p(3));
      }
      return isLeftOver ? (f(s[0], w[0], p(4)) + p(2)) + (f(s[1], w[1], p(5)) + p(3))
                        : f(s[4], w[4], p(0) + p(2)) + f(s[5], w[5], p(1) + p(3));
    }
    if (taps == 4) {
      if (!isLeftOver) return f(s[0], w[0], p(3)) + f(s[1], w[1], p(2));
      return channels == 3 ? f(s[1], w[1], f(s[3], w[3], f(s[0], w[0], p(2))))
                           : f(s[1], w[1], p(2)) + f(s[3], w[3], p(0));
    }
    if (isLeftOver) {
      return channels == 3
                 ? f(s[0], w[0], f(s[2], w[2], f(s[3], w[3], f(s[4], w[4], f(s[5], w[5], p(1))))))
                 : f(s[1], w[1], f(s[3], w[3], p(5))) + f(s[0], w[0], f(s[2], w[2], p(4)));
    }
    if (isFloat) return f(s[0], w[0], f(s[2], w[2], p(4))) + f(s[5], w[5], f(s[1], w[1], p(3)));
    if (channels == 3) {
      return f(s[5], w[5], f(s[4], w[4], f(s[0], w[0], p(2)) + f(s[3], w[3], p(1))));
    }
    if (isByte)
      return f(s[5], w[5], f(s[3], w[3], f(s[2], w[2], f(s[1], w[1], f(s[0], w[0], p(4))))));
    return f(s[5], w[5], f(s[4], w[4], f(s[1], w[1], p(3)) + f(s[0], w[0], p(2))));
  }

  // The result of a column of such results.
  float downColumn(int taps, bool isEdge, bool isLeftOver) const {
    const float *const r = s_, *const w = w_;
    const auto f = [](float a, float b, float sum) { return std::fma(a, b, sum); };
    const auto p = [&](int k) { return r[k] * w[k]; };
    if (taps == 4) {
      if (isEdge) return f(r[3], w[3], f(r[2], w[2], f(r[0], w[0], p(1))));
      return isLeftOver ? (p(0) + p(1)) + (p(2) + p(3)) : f(w[0], r[0], p(1)) + f(w[2], r[2], p(3));
    }
    if (isEdge) return f(r[5], w[5], f(r[3], w[3], p(0))) + f(r[4], w[4], f(r[2], w[2], p(1)));
    return isLeftOver ? ((p(0) + p(1)) + (p(2) + p(3))) + (p(4) + p(5))
                      : f(w[0], r[0], f(w[2], r[2], p(4))) + f(w[1], r[1], f(w[3], r[3], p(5)));
  }

 private:
  float s_[6] = {}, w_[6] = {};
};

// One result of a filter of 4 or 6 taps.
template <typename T, int channels, typename Pixel>
T filteredResult(const TileCase& tile, Pixel pixel, int x, int y, int c) {
  const resize::Axis &columns = tile.spec.x, &rows = tile.spec.y;
  const int taps = columns.taps, column = tile.place.x + x, row = tile.place.y + y;
  const auto [left, right] = tile.innerColumns();
  const auto [top, bottom] = tile.innerRows();
  const bool isEdge = x < left || x >= right || y < top || y >= bottom;
  const int width = right - left, inGroup = channels == 1 ? 4 : 2;
  const bool isLeftOver = x - left >= width / inGroup * inGroup;
  const auto alongRow = [&](int k) {
    const auto tap = [&](int i) {
      return static_cast<float>(pixel(columns.index[column] + i, rows.index[row] + k, c));
    };
    return PlainSum(taps, tap, [&](int i) { return columns.weight(column, i); })
        .alongRow<T>(taps, channels, isEdge, isLeftOver);
  };
  const bool isLastElement = (x - left) * channels + c >= width * channels / 4 * 4;
  return rounded<T>(PlainSum(taps, alongRow, [&](int k) {
                      return rows.weight(row, k);
                    }).downColumn(taps, isEdge, isLastElement));
}

inline const std::vector<Ratio> ratios = {
    {{6, 6}, {12, 13}},  {{6, 7}, {2, 2}},    {{9, 8}, {9, 8}},     {{11, 9}, {37, 30}},
    {{41, 9}, {47, 5}},  {{64, 7}, {45, 11}}, {{100, 12}, {33, 7}}, {{13, 6}, {130, 9}},
    {{700, 6}, {11, 3}}, {{30, 20}, {61, 33}}};

}  // namespace nuqi::test
