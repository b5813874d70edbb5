// Medians of a few values, lane by lane, out of minima and maxima alone. Of equal floats, and where
// one is a NaN, the second operand stays, so the order of the operands is part of the result.
#pragma once

#include <iterator>
#include <utility>

#include "core/register.h"

namespace nuqi::medians {

// Three and five values. One network would do for integers; floats have several.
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

// Four values are compared in pairs, and the fifth comes last.
template <Network network, typename V>
NUQI_INLINE V medianOf(V a, V b, V c, V d, V e) {
  const V leastHigh = minimum(maximum(a, b), maximum(c, d));
  if constexpr (network == Network::FiveDoublesInRow) {
    const V mostLow = maximum(minimum(c, d), minimum(a, b));
    return minimum(maximum(leastHigh, mostLow), maximum(minimum(mostLow, leastHigh), e));
  }
  const V mostLow = maximum(minimum(a, b), minimum(c, d));
  if constexpr (network == Network::FiveInRow) {
    return minimum(maximum(mostLow, e), maximum(minimum(mostLow, e), leastHigh));
  }
  const V high = maximum(leastHigh, mostLow);
  if constexpr (network == Network::FiveDoubles) {
    return minimum(high, maximum(minimum(mostLow, leastHigh), e));
  }
  return minimum(maximum(e, minimum(leastHigh, mostLow)), high);
}

// A network and the places under a mask of one row or column that it takes, in their order.
struct LineOrder {
  Network network;
  int places[5];
};

// Where the results of a row lie. Only floats of one channel look at that.
struct RowPlace {
  bool isSecond;  // of two rows that are computed together
  bool isEnd;     // beyond the last whole register
};

template <typename T>
constexpr LineOrder orderOf(bool isRow, int count, bool isOneChannel, RowPlace place) {
  constexpr bool isDouble = std::is_same_v<T, double>, isFloat = std::is_same_v<T, float>;
  const bool isSecond = place.isSecond && isOneChannel;
  if (count == 3) {
    if (isDouble && isRow) return {Network::Three, {0, 2, 1}};
    if (isDouble)
      return {Network::ThreeLowFirst, {isSecond ? 1 : 2, isSecond ? 0 : 1, isSecond ? 2 : 0}};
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

// Puts two values in order.
template <typename V>
NUQI_INLINE void sort(V& a, V& b) {
  const V smaller = minimum(a, b);
  b = maximum(a, b);
  a = smaller;
}

// The squares are put together from their columns, each in rising order.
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

// ranked(k, j) is the value of rank k in column j.
template <typename Ranked>
NUQI_INLINE auto medianOfColumns(std::integral_constant<int, 3>, Ranked ranked) {
  const auto largestMinimum = maximum(ranked(0, 1), maximum(ranked(0, 2), ranked(0, 0)));
  const auto smallestMaximum = minimum(ranked(2, 1), minimum(ranked(2, 2), ranked(2, 0)));
  const auto a = ranked(1, 0), b = ranked(1, 1), c = ranked(1, 2);
  const auto middle = minimum(maximum(minimum(b, a), c), maximum(b, a));
  return minimum(maximum(largestMinimum, smallestMaximum),
                 maximum(middle, minimum(largestMinimum, smallestMaximum)));
}

// Of 25 values in sorted columns, 13 can be the median: those that have no more than 12 values
// certainly below and above them. They are ranked across the columns, and their median is taken, in
// 92 steps. A step takes the values 0 to 24, column by column within each rank, and those of the
// steps before it, from 25 on.
struct Step {
  enum {
    least,
    most
  } operation;
  int first, second;
};
constexpr Step stepsOf5x5[] = {
    {Step::least, 0, 1},    {Step::least, 2, 3},     {Step::most, 25, 26},
    {Step::most, 0, 1},     {Step::most, 2, 3},      {Step::least, 28, 29},
    {Step::most, 28, 29},   {Step::least, 31, 4},    {Step::most, 30, 32},
    {Step::most, 27, 33},   {Step::least, 5, 6},     {Step::least, 7, 8},
    {Step::least, 35, 36},  {Step::most, 5, 6},      {Step::most, 7, 8},
    {Step::least, 38, 39},  {Step::most, 38, 39},    {Step::least, 41, 9},
    {Step::least, 40, 42},  {Step::most, 37, 43},    {Step::most, 35, 36},
    {Step::most, 40, 42},   {Step::least, 45, 46},   {Step::most, 44, 47},
    {Step::most, 34, 48},   {Step::least, 10, 11},   {Step::least, 12, 13},
    {Step::least, 50, 51},  {Step::most, 10, 11},    {Step::most, 12, 13},
    {Step::least, 53, 54},  {Step::most, 53, 54},    {Step::least, 56, 14},
    {Step::least, 55, 57},  {Step::least, 52, 58},   {Step::most, 52, 58},
    {Step::most, 50, 51},   {Step::most, 55, 57},    {Step::least, 61, 62},
    {Step::least, 60, 63},  {Step::most, 59, 64},    {Step::most, 49, 65},
    {Step::least, 15, 16},  {Step::least, 17, 18},   {Step::least, 67, 68},
    {Step::least, 69, 19},  {Step::most, 66, 70},    {Step::most, 41, 9},
    {Step::most, 61, 62},   {Step::least, 72, 73},   {Step::most, 15, 16},
    {Step::most, 17, 18},   {Step::most, 75, 76},    {Step::most, 67, 68},
    {Step::most, 69, 19},   {Step::most, 78, 79},    {Step::least, 77, 80},
    {Step::least, 75, 76},  {Step::least, 78, 79},   {Step::most, 82, 83},
    {Step::least, 81, 84},  {Step::least, 74, 85},   {Step::most, 20, 21},
    {Step::most, 22, 23},   {Step::least, 87, 88},   {Step::least, 20, 21},
    {Step::least, 22, 23},  {Step::most, 90, 91},    {Step::least, 90, 91},
    {Step::most, 93, 24},   {Step::least, 92, 94},   {Step::least, 89, 95},
    {Step::least, 86, 96},  {Step::most, 71, 97},    {Step::most, 31, 4},
    {Step::most, 45, 46},   {Step::least, 99, 100},  {Step::most, 60, 63},
    {Step::least, 82, 83},  {Step::least, 102, 103}, {Step::most, 101, 104},
    {Step::most, 99, 100},  {Step::most, 102, 103},  {Step::least, 106, 107},
    {Step::most, 105, 108}, {Step::least, 105, 108}, {Step::least, 93, 24},
    {Step::most, 110, 111}, {Step::least, 109, 112}, {Step::least, 71, 97},
    {Step::most, 113, 114}, {Step::least, 98, 115}};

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
      results[step] = s.operation == Step::least ? minimum(first, second) : maximum(first, second);
    };
    (take(std::integral_constant<int, i>{}), ...);
  }
  (std::make_integer_sequence<int, steps>{});
  return results[steps - 1];
}

}  // namespace nuqi::medians
