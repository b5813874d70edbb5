// Medians of a few values in each lane, computed from minima and maxima only. These return their
// second operand if both are equal or one is a NaN. So for floats, the order of the operands is
// part of the result and must not change.
#pragma once

#include <iterator>
#include <utility>

#include "core/register.h"

namespace nuqi::medians {

// Networks for three and for five values. They are equivalent for integers. For floats, they differ
// if there are zeros of both signs or NaNs.
enum class Network {
  Three,
  ThreeHighFirst,
  ThreeLowFirst,
  Five,
  FiveInRow,
  FiveDoubles,
  FiveDoublesInRow
};

template <Network network, typename V>
NUQI_INLINE V medianOf(V a, V b, V c) {
  const V low = minimum(a, b), high = maximum(a, b);
  if constexpr (network == Network::Three) return minimum(maximum(low, c), high);
  if constexpr (network == Network::ThreeHighFirst) return minimum(high, maximum(c, low));
  if constexpr (network == Network::ThreeLowFirst) return maximum(low, minimum(high, c));
}

// The first four values are compared in pairs, and the fifth comes last.
template <Network network, typename V>
NUQI_INLINE V medianOf(V a, V b, V c, V d, V e) {
  const V minHigh = minimum(maximum(a, b), maximum(c, d));
  if constexpr (network == Network::FiveDoublesInRow) {
    const V maxLow = maximum(minimum(c, d), minimum(a, b));
    return minimum(maximum(minHigh, maxLow), maximum(minimum(maxLow, minHigh), e));
  }
  const V maxLow = maximum(minimum(a, b), minimum(c, d));
  if constexpr (network == Network::FiveInRow) {
    return minimum(maximum(maxLow, e), maximum(minimum(maxLow, e), minHigh));
  }
  const V high = maximum(minHigh, maxLow);
  if constexpr (network == Network::FiveDoubles) {
    return minimum(high, maximum(minimum(maxLow, minHigh), e));
  }
  return minimum(maximum(e, minimum(minHigh, maxLow)), high);
}

// A network for a mask of one row or column, and the order in which it takes the pixels under the
// mask.
struct LineOrder {
  Network network;
  int places[5];
};

// The position of a row of results. It only matters for floats and doubles of one channel.
struct RowPlace {
  bool isSecond;  // of two rows that are computed together
  bool isEnd;     // beyond the last full register of its part (filter/parts.h)
};

template <typename T>
constexpr LineOrder orderOf(bool isRow, int count, bool isOneChannel, RowPlace place) {
  constexpr bool isDouble = std::is_same_v<T, double>, isFloat = std::is_same_v<T, float>;
  const bool isSecond = place.isSecond && isOneChannel;
  if (count == 3) {
    if (isDouble && isRow) return {Network::Three, {0, 2, 1}};
    if (isDouble) {
      return {Network::ThreeLowFirst, {isSecond ? 1 : 2, isSecond ? 0 : 1, isSecond ? 2 : 0}};
    }
    if (isFloat && place.isEnd) return {Network::ThreeHighFirst, {0, isRow ? 2 : 1, isRow ? 1 : 2}};
    if (isRow) return {Network::Three, {2, 0, 1}};
    return {Network::Three, {0, 1, 2}};
  }
  if (isDouble && isRow) return {Network::FiveDoublesInRow, {0, 1, 2, 3, 4}};
  if (isDouble && isSecond) return {Network::FiveDoubles, {1, 0, 3, 2, 4}};
  if (isDouble) return {Network::FiveDoubles, {2, 1, 4, 3, 0}};
  if (isFloat && isRow && isOneChannel) return {Network::FiveInRow, {0, 1, 2, 3, 4}};
  if (isRow || isSecond) return {Network::Five, {0, 1, 2, 3, 4}};
  return {Network::Five, {1, 2, 3, 4, 0}};
}

// Sorts two values in ascending order.
template <typename V>
NUQI_INLINE void sort(V& a, V& b) {
  const V smaller = minimum(a, b);
  b = maximum(a, b);
  a = smaller;
}

// Sorts a column in ascending order. Medians under squares are computed from sorted columns.
template <typename V>
NUQI_INLINE void sortColumn(V (&v)[3]) {
  const V low = minimum(v[0], v[1]), high = maximum(v[0], v[1]), rest = maximum(v[2], low);
  v[0] = minimum(low, v[2]);
  v[1] = minimum(rest, high);
  v[2] = maximum(rest, high);
}

template <typename V>
NUQI_INLINE void sortColumn(V (&v)[5]) {
  sort(v[0], v[1]);
  sort(v[2], v[3]);
  sort(v[0], v[2]);
  sort(v[1], v[3]);
  sort(v[0], v[4]);
  sort(v[2], v[4]);
  sort(v[1], v[2]);
  sort(v[3], v[4]);
  sort(v[3], v[2]);
  std::swap(v[3], v[2]);
  sort(v[4], v[3]);
  std::swap(v[4], v[3]);
}

// The median of sorted columns: ranked(k, j) is the value of rank k in column j.
template <typename Ranked>
NUQI_INLINE auto medianOfColumns(std::integral_constant<int, 3>, Ranked ranked) {
  const auto largestMinimum = maximum(ranked(0, 1), maximum(ranked(0, 2), ranked(0, 0)));
  const auto smallestMaximum = minimum(ranked(2, 1), minimum(ranked(2, 2), ranked(2, 0)));
  const auto a = ranked(1, 0), b = ranked(1, 1), c = ranked(1, 2);
  const auto middle = minimum(maximum(minimum(b, a), c), maximum(b, a));
  return minimum(maximum(largestMinimum, smallestMaximum),
                 maximum(middle, minimum(largestMinimum, smallestMaximum)));
}

// The median of 25 values in five sorted columns, in 92 steps. Only 13 of them can be the median:
// each of the others has more than 12 values below or above it for certain. The 13 are ranked
// across the columns, and their median is selected.
//
// Operands 0 to 24 are the values: first those of the lowest rank, column by column, and so on.
// Operands from 25 on are the results of earlier steps.
struct Step {
  enum {
    Min,
    Max
  } operation;
  int first, second;
};
constexpr Step stepsOf5x5[] = {
    {Step::Min, 0, 1},     {Step::Min, 2, 3},     {Step::Max, 25, 26},   {Step::Max, 0, 1},
    {Step::Max, 2, 3},     {Step::Min, 28, 29},   {Step::Max, 28, 29},   {Step::Min, 31, 4},
    {Step::Max, 30, 32},   {Step::Max, 27, 33},   {Step::Min, 5, 6},     {Step::Min, 7, 8},
    {Step::Min, 35, 36},   {Step::Max, 5, 6},     {Step::Max, 7, 8},     {Step::Min, 38, 39},
    {Step::Max, 38, 39},   {Step::Min, 41, 9},    {Step::Min, 40, 42},   {Step::Max, 37, 43},
    {Step::Max, 35, 36},   {Step::Max, 40, 42},   {Step::Min, 45, 46},   {Step::Max, 44, 47},
    {Step::Max, 34, 48},   {Step::Min, 10, 11},   {Step::Min, 12, 13},   {Step::Min, 50, 51},
    {Step::Max, 10, 11},   {Step::Max, 12, 13},   {Step::Min, 53, 54},   {Step::Max, 53, 54},
    {Step::Min, 56, 14},   {Step::Min, 55, 57},   {Step::Min, 52, 58},   {Step::Max, 52, 58},
    {Step::Max, 50, 51},   {Step::Max, 55, 57},   {Step::Min, 61, 62},   {Step::Min, 60, 63},
    {Step::Max, 59, 64},   {Step::Max, 49, 65},   {Step::Min, 15, 16},   {Step::Min, 17, 18},
    {Step::Min, 67, 68},   {Step::Min, 69, 19},   {Step::Max, 66, 70},   {Step::Max, 41, 9},
    {Step::Max, 61, 62},   {Step::Min, 72, 73},   {Step::Max, 15, 16},   {Step::Max, 17, 18},
    {Step::Max, 75, 76},   {Step::Max, 67, 68},   {Step::Max, 69, 19},   {Step::Max, 78, 79},
    {Step::Min, 77, 80},   {Step::Min, 75, 76},   {Step::Min, 78, 79},   {Step::Max, 82, 83},
    {Step::Min, 81, 84},   {Step::Min, 74, 85},   {Step::Max, 20, 21},   {Step::Max, 22, 23},
    {Step::Min, 87, 88},   {Step::Min, 20, 21},   {Step::Min, 22, 23},   {Step::Max, 90, 91},
    {Step::Min, 90, 91},   {Step::Max, 93, 24},   {Step::Min, 92, 94},   {Step::Min, 89, 95},
    {Step::Min, 86, 96},   {Step::Max, 71, 97},   {Step::Max, 31, 4},    {Step::Max, 45, 46},
    {Step::Min, 99, 100},  {Step::Max, 60, 63},   {Step::Min, 82, 83},   {Step::Min, 102, 103},
    {Step::Max, 101, 104}, {Step::Max, 99, 100},  {Step::Max, 102, 103}, {Step::Min, 106, 107},
    {Step::Max, 105, 108}, {Step::Min, 105, 108}, {Step::Min, 93, 24},   {Step::Max, 110, 111},
    {Step::Min, 109, 112}, {Step::Min, 71, 97},   {Step::Max, 113, 114}, {Step::Min, 98, 115}};

template <typename Ranked>
NUQI_INLINE auto medianOfColumns(std::integral_constant<int, 5>, Ranked ranked) {
  constexpr int inputs = 25, steps = std::size(stepsOf5x5);
  using V = decltype(ranked(0, 0));
  V results[steps];
  [&]<int... i>(std::integer_sequence<int, i...>) NUQI_INLINE_LAMBDA {
    const auto operand = [&]<int place>(std::integral_constant<int, place>) NUQI_INLINE_LAMBDA {
      if constexpr (place < inputs) {
        return ranked(place / 5, place % 5);
      } else {
        return results[place - inputs];
      }
    };
    const auto take = [&]<int step>(std::integral_constant<int, step>) NUQI_INLINE_LAMBDA {
      constexpr Step s = stepsOf5x5[step];
      const V first = operand(std::integral_constant<int, s.first>{});
      const V second = operand(std::integral_constant<int, s.second>{});
      results[step] = s.operation == Step::Min ? minimum(first, second) : maximum(first, second);
    };
    (take(std::integral_constant<int, i>{}), ...);
  }
  (std::make_integer_sequence<int, steps>{});
  return results[steps - 1];
}

}  // namespace nuqi::medians
