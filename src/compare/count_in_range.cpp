// Counts the elements between two bounds in each channel.
#include <nuqi/count_in_range.h>

#include <array>
#include <limits>

#include "core/check.h"
#include "stats/fold.h"

namespace nuqi {
namespace {

// The mask of the elements in range. NaNs never are. A lower bound that is a NaN excludes nothing.
template <typename T>
NUQI_INLINE __m256i areInRange(Register<T> elements, Register<T> lower, Register<T> upper) {
  // An element that is a NaN passes the unordered lower test but fails the ordered upper one. An
  // upper bound that is a NaN therefore excludes everything.
  if constexpr (std::is_same_v<T, float>) {
    const __m256 isNotBelow = _mm256_cmp_ps(elements.floats(), lower.floats(), _CMP_NLT_UQ);
    const __m256 isNotAbove = _mm256_cmp_ps(elements.floats(), upper.floats(), _CMP_LE_OQ);
    return _mm256_castps_si256(_mm256_and_ps(isNotBelow, isNotAbove));
  } else {
    // Clamping leaves just the elements in range unchanged. With bounds 10 and 20, 25 becomes 20
    // and differs from itself, while 15 stays 15.
    return areEqual(minimum(maximum(elements, lower), upper), elements).bits;
  }
}

// Each lane has a counter that is as wide as its element.
template <typename T>
struct CountLanes {
  using Counter = std::conditional_t<sizeof(T) == 1, uint8_t, uint32_t>;
  // The mask of an element is used as a number in its counter's lane, so both need the same width.
  static_assert(sizeof(Counter) == sizeof(T));

  Register<T> lower[blockRegisters], upper[blockRegisters];
  Register<Counter> counts[blockRegisters];

  template <int place>
  NUQI_INLINE void add(Register<char> areNew, Register<T> elements) {
    const Register<Counter> areCounted{areInRange(elements, lower[place], upper[place])};
    // A counted lane holds all ones, which is -1, so subtracting it adds 1. Lanes that aren't new
    // are cleared first and add 0.
    counts[place] = counts[place] - (areCounted & areNew.template as<Counter>());
  }
};

template <Layout layout, typename T>
void countInRange(Image<const T> src, const Region& region, const T* lower, const T* upper,
                  int32_t* counts) {
  using Counter = typename CountLanes<T>::Counter;
  CountLanes<T> lanes;
  const auto lowerBounds = Pattern<T>::template of<layout>(lower);
  const auto upperBounds = Pattern<T>::template of<layout>(upper);
  std::memcpy(lanes.lower, lowerBounds.at(0), blockBytes);
  std::memcpy(lanes.upper, upperBounds.at(0), blockBytes);
  std::memset(lanes.counts, 0, blockBytes);

  // AC4 has four totals as well, since lane i belongs to channel i % 4. The one for alpha is
  // summed but not stored.
  std::array<uint32_t, elementsOf(layout)> totals{};
  const auto flush = [&] {
    std::array<Counter, blockBytes / sizeof(T)> counters;
    std::memcpy(counters.data(), lanes.counts, blockBytes);
    for (size_t i = 0; i < counters.size(); ++i) totals[i % totals.size()] += counters[i];
    // Without this, the next flush would add the same counts again.
    std::memset(lanes.counts, 0, blockBytes);
  };
  // An add raises a counter by at most 1, so 8-bit counters can take 255 adds before they must be
  // flushed. The totals are read right after this call, so no counts may be left in the lanes by
  // then.
  foldRegion<layout>(lanes, std::numeric_limits<Counter>::max(), flush, region, src);
  for (int i = 0; i < processedChannels(layout); ++i) {
    storeElement(counts + i, static_cast<int32_t>(totals[i]));
  }
}

template <Layout layout, typename T>
NuqStatus checkAndCount(Image<const T> src, const Region& region, int32_t* counts, const T* lower,
                        const T* upper) {
  if (NuqStatus status = firstError(
          notNull(src.pixels, counts, lower, upper), positiveSteps(src.step), notEmpty(region))) {
    return status;
  }
  for (int i = 0; i < processedChannels(layout); ++i) {
    // Equal bounds are valid and count the elements with just that value. A bound that is a NaN
    // passes too, as no comparison with it holds.
    if (loadElement(lower + i) > loadElement(upper + i)) return nuqErrRangeOrder;
  }
  countInRange<layout>(src, region, lower, upper, counts);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The bounds may be values or pointers, since addressOf turns either into a pointer for the shared
// check.
#define COUNT(code, T, layout)                                                    \
  NuqStatus nuqiCountInRange_##code##_##layout##R(                                \
      const T* src, int32_t srcStep, NuqSize size, int32_t* counts,               \
      PerChannel<T, Layout::layout> lower, PerChannel<T, Layout::layout> upper) { \
    return checkAndCount<Layout::layout, T>(                                      \
        {src, srcStep}, size, counts, addressOf(lower), addressOf(upper));        \
  }
#define TYPE(code, T) \
  COUNT(code, T, C1)  \
  COUNT(code, T, C3)  \
  COUNT(code, T, AC4)

TYPE(8u, uint8_t)
TYPE(32f, float)
