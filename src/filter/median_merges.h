// Merge sort as a network: the comparisons are determined at compile time, so that most values stay
// in registers.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

#include "core/unroll.h"
#include "filter/median_networks.h"

namespace nuqi::medians {

// Enumerates the pairs of indices that Batcher's odd-even merge compares. The two sorted lists are
// adjacent. The network is the one for two lists of equal length, a power of two, of which the
// first lacks its beginning and the second its end.
template <typename Compare>
constexpr void forEachPair(int count1, int count2, Compare compare) {
  const int middle =
      static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::max(count1, count2))));
  const int first = middle - count1, end = middle + count2;
  for (int i = first; i < std::min(middle, count2); ++i) compare(i - first, i - first + middle);
  for (int distance = middle / 2; distance > 0; distance /= 2) {
    for (int block = distance; block + distance < end; block += 2 * distance) {
      const int blockEnd = std::min(block + distance, end - distance);
      for (int i = std::max(block, first); i < blockEnd; ++i) {
        compare(i - first, i - first + distance);
      }
    }
  }
}

template <int count1, int count2>
constexpr auto pairsOfMerge = [] {
  constexpr int count = [] {
    int pairs = 0;
    forEachPair(count1, count2, [&](int, int) { ++pairs; });
    return pairs;
  }();
  std::array<std::pair<int, int>, count> pairs;
  int i = 0;
  forEachPair(count1, count2, [&](int first, int second) { pairs[i++] = {first, second}; });
  return pairs;
}();

template <int count1, int count2, typename V>
NUQI_INLINE void mergeSorted(V* values) {
  unroll<pairsOfMerge<count1, count2>.size()>([&](auto i) NUQI_INLINE_LAMBDA {
    constexpr auto pair = pairsOfMerge<count1, count2>[i];
    sort(values[pair.first], values[pair.second]);
  });
}

template <int count, typename V>
NUQI_INLINE void sortAll(V* values) {
  if constexpr (count > 1) {
    constexpr int half = count / 2;
    sortAll<half>(values);
    sortAll<count - half>(values + half);
    mergeSorted<half, count - half>(values);
  }
}

}  // namespace nuqi::medians
