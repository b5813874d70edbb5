// Elements between two bounds, counted by channel.
#include <nuqi/count_in_range.h>

#include <algorithm>
#include <array>
#include <limits>

#include "core/check.h"
#include "core/rows.h"

namespace nuqi {
namespace {

// The mask of the elements in range. NaNs never are, and a lower bound that is one excludes
// nothing.
template <typename T>
NUQI_INLINE __m256i areInRange(Register<T> elements, Register<T> lower, Register<T> upper) {
  if constexpr (std::is_same_v<T, float>) {
    const __m256 isNotBelow = _mm256_cmp_ps(elements.floats(), lower.floats(), _CMP_NLT_UQ);
    const __m256 isNotAbove = _mm256_cmp_ps(elements.floats(), upper.floats(), _CMP_LE_OQ);
    return _mm256_castps_si256(_mm256_and_ps(isNotBelow, isNotAbove));
  } else {
    return areEqual(minimum(maximum(elements, lower), upper), elements).bits;
  }
}

// Three registers hold whole pixels of every layout, so that each lane belongs to one channel.
constexpr int block = 96;
static_assert(block == Pattern<uint8_t>::period);

// Masks over the first bytes of a block: begin this many bytes before the middle.
constexpr auto firstBytes = [] {
  std::array<char, 2 * block> masks{};
  for (int i = 0; i < block; ++i) masks[i] = -1;
  return masks;
}();

template <Layout layout, typename T>
void countInRange(Image<const T> src, const Region& region, const T* lower, const T* upper,
                  int32_t* counts) {
  // Every lane has a counter as wide as its element. They are added up before one can wrap around.
  using Counter = std::conditional_t<sizeof(T) == 1, uint8_t, uint32_t>;
  constexpr int64_t limit = std::numeric_limits<Counter>::max();
  std::array<Counter, block / sizeof(T)> counters{};
  int64_t blocksLeft = limit;
  std::array<uint32_t, elementsOf(layout)> totals{};
  const auto addCounters = [&] {
    for (size_t i = 0; i < counters.size(); ++i) totals[i % totals.size()] += counters[i];
    counters.fill(0);
    blocksLeft = limit;
  };

  const auto lowerBounds = Pattern<T>::template of<layout>(lower);
  const auto upperBounds = Pattern<T>::template of<layout>(upper);
  const auto countBlocks = [&](const char* row, int64_t blocks, const char* counted) {
    for (int i = 0; i < block; i += 32) {
      const auto low = Register<T>::load(lowerBounds.at(i));
      const auto high = Register<T>::load(upperBounds.at(i));
      const auto mask = Register<Counter>::load(counted + i);
      char* const lanes = reinterpret_cast<char*>(counters.data()) + i;
      auto sum = Register<Counter>::load(lanes);
      for (int64_t n = 0; n < blocks; ++n) {
        const auto elements = Register<T>::load(row + n * block + i);
        sum = sum - (Register<Counter>{areInRange(elements, low, high)} & mask);
      }
      sum.store(lanes);
    }
    blocksLeft -= blocks;
    if (blocksLeft == 0) addCounters();
  };

  const int64_t elements = region.width * elementsOf(layout) - (layout == Layout::AC4);
  for (int64_t y = 0; y < region.height; ++y) {
    const char* row = reinterpret_cast<const char*>(src.row(y));
    int64_t bytes = elements * static_cast<int64_t>(sizeof(T));
    while (bytes >= block) {
      const int64_t blocks = std::min(bytes / block, blocksLeft);
      countBlocks(row, blocks, firstBytes.data());
      row += blocks * block;
      bytes -= blocks * block;
    }
    if (bytes > 0) {
      char last[block] = {};
      std::memcpy(last, row, bytes);
      countBlocks(last, 1, firstBytes.data() + block - bytes);
    }
  }
  addCounters();
  for (int i = 0; i < processedChannels(layout); ++i) {
    storeElement(counts + i, static_cast<int32_t>(totals[i]));
  }
}

template <Layout layout, typename T>
NuqStatus checkAndCount(Image<const T> src, const Region& region, int32_t* counts, const T* lower,
                        const T* upper) {
  if (NuqStatus status = firstError(notNull(src.pixels, counts, lower, upper),
                                    positiveSteps(src.step), notEmpty(region))) {
    return status;
  }
  for (int i = 0; i < processedChannels(layout); ++i) {
    if (loadElement(lower + i) > loadElement(upper + i)) return nuqErrRangeOrder;
  }
  countInRange<layout>(src, region, lower, upper, counts);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

// One channel's bounds come by value, so that their addresses are taken here.
#define NUQI_COUNT(code, T, layout, Bound, address)                                            \
  NuqStatus nuqiCountInRange_##code##_##layout##R(const T* src, int32_t srcStep, NuqSize size, \
                                                  int32_t* counts, Bound lower, Bound upper) { \
    return nuqi::checkAndCount<nuqi::Layout::layout, T>({src, srcStep}, size, counts,          \
                                                        address lower, address upper);         \
  }
#define NUQI_TYPE(code, T)            \
  NUQI_COUNT(code, T, C1, T, &)       \
  NUQI_COUNT(code, T, C3, const T*, ) \
  NUQI_COUNT(code, T, AC4, const T*, )

NUQI_TYPE(8u, uint8_t)
NUQI_TYPE(32f, float)
