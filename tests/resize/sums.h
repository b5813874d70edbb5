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
    // Gives -1 for 4 taps and -2 for 6, while weights count from 0: with 6 taps, tap(-2) goes with
    // weight(0). More than 6 taps wouldn't fit the arrays.
    const int first = 1 - taps / 2;
    for (int k = 0; k < taps; ++k) s_[k] = tap(k + first), w_[k] = weight(k);
  }

  // The result of one row of the source.
  template <typename T>
  float alongRow(int taps, int channels, bool isEdge, bool isLeftOver) const {
    // Each branch is a different order of the same sum, and the order matters because float
    // addition isn't associative: (16777216 + 1) + 1 stays 16777216, but 16777216 + (1 + 1) is
    // 16777218. Where f is used, product and sum are rounded once together; p rounds the product
    // on its own.
    const bool isFloat = std::is_same_v<T, float>, isByte = std::is_same_v<T, uint8_t>;
    const float *const s = s_, *const w = w_;
    const auto f = [](float a, float b, float sum) { return std::fma(a, b, sum); };
    const auto p = [&](int k) { return s[k] * w[k]; };
    // Edges come first and ignore isLeftOver, so the orders below hold for inner results only.
    if (isEdge && taps == 4) {
      return channels == 4 && !isFloat ? f(s[1], w[1], p(2)) + f(s[0], w[0], p(3))
                                       : f(s[3], w[3], p(1)) + f(s[0], w[0], p(2));
    }
    if (isEdge) {
      return channels == 1
                 ? f(s[5], w[5], f(s[1], w[1], p(2))) + f(s[0], w[0], f(s[4], w[4], p(3)))
                 : f(s[1], w[1], f(s[2], w[2], p(4))) + f(s[0], w[0], f(s[3], w[3], p(5)));
    }
    // Even and odd taps are summed apart, for leftover results too.
    if (channels == 2) {
      return taps == 4 ? f(s[0], w[0], p(2)) + f(s[1], w[1], p(3))
                       : f(s[4], w[4], f(s[0], w[0], p(2))) + f(s[5], w[5], f(s[1], w[1], p(3)));
    }
    if (channels == 1) {
      if (taps == 4) {
        // Full groups add neighboring products without fusing; leftover results fuse even and odd
        // taps instead.
        return isLeftOver ? f(s[0], w[0], p(2)) + f(s[1], w[1], p(3))
                          : (p(0) + p(1)) + (p(2) + p(3));
      }
      return isLeftOver ? (f(s[0], w[0], p(4)) + p(2)) + (f(s[1], w[1], p(5)) + p(3))
                        : f(s[4], w[4], p(0) + p(2)) + f(s[5], w[5], p(1) + p(3));
    }
    if (taps == 4) {
      if (!isLeftOver) return f(s[0], w[0], p(3)) + f(s[1], w[1], p(2));
      // With 3 channels, a leftover pixel is one chain over taps 2, 0, 3 and 1, not two halves.
      return channels == 3 ? f(s[1], w[1], f(s[3], w[3], f(s[0], w[0], p(2))))
                           : f(s[1], w[1], p(2)) + f(s[3], w[3], p(0));
    }
    if (isLeftOver) {
      return channels == 3
                 ? f(s[0], w[0], f(s[2], w[2], f(s[3], w[3], f(s[4], w[4], f(s[5], w[5], p(1))))))
                 : f(s[1], w[1], f(s[3], w[3], p(5))) + f(s[0], w[0], f(s[2], w[2], p(4)));
    }
    // From here on there are 6 taps, 3 or 4 channels and no leftover pixels, and the order depends
    // on the type as well.
    if (isFloat) return f(s[0], w[0], f(s[2], w[2], p(4))) + f(s[5], w[5], f(s[1], w[1], p(3)));
    if (channels == 3) {
      return f(s[5], w[5], f(s[4], w[4], f(s[0], w[0], p(2)) + f(s[3], w[3], p(1))));
    }
    // Bytes of 4 channels form a single chain, while 16-bit types below add two halves before the
    // last two taps.
    if (isByte)
      return f(s[5], w[5], f(s[3], w[3], f(s[2], w[2], f(s[1], w[1], f(s[0], w[0], p(4))))));
    return f(s[5], w[5], f(s[4], w[4], f(s[1], w[1], p(3)) + f(s[0], w[0], p(2))));
  }

  // The result of a column of such results.
  float downColumn(int taps, bool isEdge, bool isLeftOver) const {
    // Here the stored values are the row results, one for each source row, from top to bottom.
    const float *const r = s_, *const w = w_;
    const auto f = [](float a, float b, float sum) { return std::fma(a, b, sum); };
    const auto p = [&](int k) { return r[k] * w[k]; };
    if (taps == 4) {
      if (isEdge) return f(r[3], w[3], f(r[2], w[2], f(r[0], w[0], p(1))));
      // Leftover elements round each product separately, and the others fuse every second one, so
      // the two can differ in the last bit.
      return isLeftOver ? (p(0) + p(1)) + (p(2) + p(3)) : f(w[0], r[0], p(1)) + f(w[2], r[2], p(3));
    }
    if (isEdge) return f(r[5], w[5], f(r[3], w[3], p(0))) + f(r[4], w[4], f(r[2], w[2], p(1)));
    return isLeftOver ? ((p(0) + p(1)) + (p(2) + p(3))) + (p(4) + p(5))
                      : f(w[0], r[0], f(w[2], r[2], p(4))) + f(w[1], r[1], f(w[3], r[3], p(5)));
  }

 private:
  float s_[6] = {}, w_[6] = {};
};

// A sum of 8 or more taps along a row of one channel, in the order for a result's place.
template <typename T>
float sumManyTaps(const std::vector<float>& t, const std::vector<float>& w, int x, int width) {
  // Results come in blocks of four, then a pair, then a single one: for a width of 7, places 0 to
  // 3, 4 and 5, and 6. The number of taps must be even, as at the end only a rest of two is added.
  const int count = static_cast<int>(t.size()), eights = count / 8, left = count % 8;
  const bool isBlock = x < width / 4 * 4, isPair = !isBlock && x < width / 2 * 2;
  const bool isFloat = std::is_same_v<T, float>, isByte = std::is_same_v<T, uint8_t>;
  const auto add = [&](int k, float sum) { return std::fma(t[k], w[k], sum); };
  float a[8], b[4];
  // Floats, and the single last result of any type, use four running sums. Taps m and m + 4 of a
  // group of eight are joined before they are added.
  if (isFloat || (!isBlock && !isPair)) {
    for (int m = 0; m < 4; ++m) {
      for (int c = 0; c < eights; ++c) {
        const float group = add(8 * c + m, t[8 * c + m + 4] * w[8 * c + m + 4]);
        b[m] = c == 0 ? group : b[m] + group;
      }
      if (left >= 4) b[m] = add(8 * eights + m, b[m]);
    }
  } else {
    // Other results keep eight running sums over all groups and fold them to four only afterwards.
    for (int m = 0; m < 8; ++m) {
      a[m] = t[m] * w[m];
      for (int c = 1; c < eights; ++c) a[m] = add(8 * c + m, a[m]);
    }
    // For blocks of bytes with 14 taps, the last six all join the eight sums before folding, so no
    // rest remains for the code below.
    if (isByte && isBlock && count == 14) {
      for (int m = 0; m < 6; ++m) a[m] = add(8 + m, a[m]);
      return ((a[0] + a[4]) + (a[2] + a[6])) + ((a[1] + a[5]) + (a[3] + a[7]));
    }
    // Decides whether four remaining taps are added before the fold or after it. Only pairs of
    // 16-bit types add them before.
    const bool isFourFirst = isPair && !isByte;
    for (int m = 0; m < 4; ++m) {
      if (left >= 4 && isFourFirst) a[m] = add(8 * eights + m, a[m]);
      b[m] = a[m] + a[m + 4];
      if (left >= 4 && !isFourFirst) b[m] = add(8 * eights + m, b[m]);
    }
  }
  // With 10 taps, these are taps 8 and 9. Blocks add them to the even and odd halves, other
  // results to the first two of the four sums.
  const bool hasTwo = count % 4 == 2;
  if (isBlock) {
    const float even = b[0] + b[2], odd = b[1] + b[3];
    return hasTwo ? add(count - 2, even) + add(count - 1, odd) : even + odd;
  }
  if (hasTwo) b[0] = add(count - 2, b[0]), b[1] = add(count - 1, b[1]);
  return (b[0] + b[2]) + (b[1] + b[3]);
}

// The same with several channels.
template <typename T, int channels>
float sumManyPixels(const std::vector<float>& t, const std::vector<float>& w, bool isLast) {
  const int count = static_cast<int>(t.size());
  const auto add = [&](int k, float sum) { return std::fma(t[k], w[k], sum); };
  const auto product = [&](int k) { return t[k] * w[k]; };
  float sum;
  if (channels == 3) {
    float a[4];
    for (int m = 0; m < 4; ++m) {
      // Fusing with 0 gives the same value as the plain product, except that a negative zero
      // becomes positive.
      a[m] = isLast ? add(m, 0.0f) : product(m);
      for (int k = 4 + m; k < count / 4 * 4; k += 4) a[m] = add(k, a[m]);
    }
    sum = (a[0] + a[2]) + (a[1] + a[3]);
  } else {
    float first = 0, second = 0;
    for (int k = 0; k + 4 <= count; k += 4) {
      // Each group of four taps yields two partial sums. The last pixel of an odd width and bytes
      // both join neighbors but fuse opposite ones; other types join taps 0 with 2 and 1 with 3.
      const float low = isLast                       ? add(k, product(k + 1))
                        : std::is_same_v<T, uint8_t> ? add(k + 1, product(k))
                                                     : add(k, product(k + 2));
      const float high = isLast                       ? add(k + 2, product(k + 3))
                         : std::is_same_v<T, uint8_t> ? add(k + 3, product(k + 2))
                                                      : add(k + 1, product(k + 3));
      const bool isFirst = k == 0 && !isLast;
      first = isFirst ? low : first + low;
      second = isFirst ? high : second + high;
    }
    sum = first + second;
  }
  // Two remaining taps are fused onto the finished sum one after the other, the earlier one first.
  return count % 4 == 2 ? add(count - 1, add(count - 2, sum)) : sum;
}

// Needs an even number of rows, at least 4 for integers: they take four rows at a time and then a
// rest of two, so 10 rows are 4, 4 and 2. Floats are summed from the top with no fusing at all.
template <typename T>
float sumManyRows(const std::vector<float>& r, const std::vector<float>& w, bool isLeftOver) {
  const int count = static_cast<int>(r.size());
  const auto p = [&](int k) { return r[k] * w[k]; };
  const auto f = [&](int k, float sum) { return std::fma(w[k], r[k], sum); };
  float s = 0;
  if (std::is_same_v<T, float>) {
    for (int k = 0; k < count; ++k) s = s + p(k);
    return s;
  }
  s = isLeftOver ? (p(0) + p(1)) + (p(2) + p(3)) : f(0, p(1)) + f(2, p(3));
  int k = 4;
  for (; k + 4 <= count; k += 4) {
    s = isLeftOver ? ((p(k) + p(k + 1)) + s) + (p(k + 2) + p(k + 3))
                   : f(k, f(k + 1, s)) + f(k + 2, p(k + 3));
  }
  if (k < count) s = isLeftOver ? (p(k) + s) + p(k + 1) : f(k + 1, f(k, s));
  return s;
}

// The fraction is the second tap's weight: 10 and 20 with 0.25 give 12.5. Both forms mean the same
// and differ only in rounding.
inline float interpolate(const std::vector<float>& t, float fraction, bool isFused) {
  const float difference = t[1] - t[0];
  return isFused ? std::fma(difference, fraction, t[0]) : t[0] + difference * fraction;
}

// One result of a row, from all taps and weights.
template <typename T, int channels>
float sumAlongRow(const std::vector<float>& taps, const std::vector<float>& weights, int x,
                  int width) {
  // Chooses the order by the number of taps: 2 interpolate, more than 6 use the long sums, and 4
  // or 6 use PlainSum. Inner results are assumed throughout.
  const int count = static_cast<int>(taps.size());
  if (count == 2) return interpolate(taps, weights[1], channels > 1 || x < width / 4 * 4);
  if (count > 6) {
    // The last argument holds only for the final pixel of an odd width: place 6 of 7, but no place
    // of 8.
    return channels == 1 ? sumManyTaps<T>(taps, weights, x, width)
                         : sumManyPixels<T, channels>(taps, weights, x == width / 2 * 2);
  }
  const int inGroup = channels == 1 ? 4 : 2;
  return PlainSum(
             count, [&](int i) { return taps[i + count / 2 - 1]; },
             [&](int i) { return weights[i]; })
      .template alongRow<T>(count, channels, false, x >= width / inGroup * inGroup);
}

// One result of a filter of 4 or 6 taps.
template <typename T, int channels, typename Pixel>
T filteredResult(const TileCase& tile, Pixel pixel, int x, int y, int c) {
  const resize::Axis &columns = tile.spec.x, &rows = tile.spec.y;
  // The number of taps is taken from the columns, so the rows must have the same.
  const int taps = columns.taps, column = tile.place.x + x, row = tile.place.y + y;
  const auto [left, right] = tile.innerColumns();
  const auto [top, bottom] = tile.innerRows();
  const bool isEdge = x < left || x >= right || y < top || y >= bottom;
  const int width = right - left, inGroup = channels == 1 ? 4 : 2;
  // Groups are counted from the start of the inner part. With inner columns 3 to 11 and one
  // channel, two groups of four end at column 10, and column 11 is left over.
  const bool isLeftOver = x - left >= width / inGroup * inGroup;
  const auto alongRow = [&](int k) {
    const auto tap = [&](int i) {
      return static_cast<float>(pixel(columns.index[column] + i, rows.index[row] + k, c));
    };
    return PlainSum(taps, tap, [&](int i) { return columns.weight(column, i); })
        .alongRow<T>(taps, channels, isEdge, isLeftOver);
  };
  // Columns are summed by element rather than by pixel: 9 inner pixels of 3 channels are 27
  // elements, of which the last 3 are left over.
  const bool isLastElement = (x - left) * channels + c >= width * channels / 4 * 4;
  // Rows are filtered first and their floats then summed downwards, so an integer result is
  // rounded just once.
  return rounded<T>(PlainSum(taps, alongRow, [&](int k) {
                      return rows.weight(row, k);
                    }).downColumn(taps, isEdge, isLastElement));
}

// What a filter means, without tables or orders: every pixel weighs as the kernel has it at its
// distance. Results of integers are the nearest ones, and the kernel may be this far off.
template <typename T, typename Kernel, typename Pixel>
Near weightedMean(const TileCase& tile, Kernel kernel, double kernelError, Pixel pixel, int x,
                  int y, int c) {
  struct Weights {
    int first;
    std::vector<double> values;
  };
  const auto weightsOf = [&](const resize::Axis& axis, int i) {
    const double place = (i + 0.5) * axis.srcSize / axis.dstSize - 0.5;
    // Covers one pixel more on either side than the filter does. With 4 taps and a place of 5.3,
    // these are pixels 3 to 8, while the filter reads 4 to 7.
    Weights weights = {static_cast<int>(std::floor(place)) - axis.taps / 2, {}};
    for (int k = 0; k < axis.taps + 2; ++k) {
      weights.values.push_back(kernel(std::abs(weights.first + k - place)));
    }
    return weights;
  };
  const Weights columns = weightsOf(tile.spec.x, tile.place.x + x);
  const Weights rows = weightsOf(tile.spec.y, tile.place.y + y);
  double sum = 0, weights = 0, largest = 0;
  for (size_t j = 0; j < rows.values.size(); ++j) {
    for (size_t i = 0; i < columns.values.size(); ++i) {
      const double weight = columns.values[i] * rows.values[j];
      // Skipping zero weights also keeps pixels outside the kernel from being read or counted in
      // the largest value.
      if (weight == 0) continue;
      const double value = pixel(columns.first + i, rows.first + j, c);
      sum += weight * value, weights += weight, largest = std::max(largest, std::abs(value));
    }
  }
  // Dividing by the sum of the weights makes them add up to 1. The kernel's error scales with the
  // largest pixel involved.
  const double mean = sum / weights, error = kernelError * largest;
  if constexpr (std::is_same_v<T, float>) return {mean, error};
  using Limits = std::numeric_limits<T>;
  // The filter clamps too, so the mean has to be clamped before comparing; 0.5 allows for rounding
  // to an integer.
  return {std::clamp<double>(mean, Limits::min(), Limits::max()), 0.5 + error};
}

inline const std::vector<Ratio> fewRatios = {
    {{6, 6}, {12, 13}}, {{41, 9}, {47, 5}}, {{64, 7}, {45, 11}}, {{13, 6}, {30, 9}}};

// Sources are at least 6 x 6, as many pixels as the 6 taps of the longer PlainSum. The sizes
// include an unchanged one and range from 13 to 130 columns up to 700 to 11.
inline const std::vector<Ratio> ratios = {
    {{6, 6}, {12, 13}},  {{6, 7}, {2, 2}},     {{9, 8}, {9, 8}},      {{11, 9}, {37, 30}},
    {{41, 9}, {47, 5}},  {{64, 7}, {45, 11}},  {{100, 12}, {33, 7}},  {{13, 6}, {130, 9}},
    {{700, 6}, {11, 3}}, {{200, 6}, {257, 1}}, {{300, 7}, {1030, 2}}, {{30, 20}, {61, 33}}};

}  // namespace nuqi::test
