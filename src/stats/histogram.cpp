// Histograms: the numbers of elements between neighbouring levels.
#include <nuqi/histogram.h>

#include <bit>
#include <cmath>
#include <limits>

#include "core/buffer.h"
#include "core/check.h"
#include "lookup/level_search.h"
#include "stats/count_bytes.h"

namespace nuqi {
namespace {

// ---- Levels ------------------------------------------------------------------------------------

// The header of a spec, which may lie at any address. The levels of all channels follow it, as
// floats for images of floats, else as 32-bit integers.
struct Spec {
  static constexpr uint32_t specId = 0x74736968;
  static constexpr int64_t headerBytes = 80;

  uint32_t id;
  int32_t isFloat;
  int32_t channels;
  int32_t counts[4];
  uint32_t evenId;  // specId again: from here on, specs of earlier versions hold arbitrary bytes
  UniformLevels even[4];

  UniformLevels evenOf(int channel, bool areFloats) const {
    return evenId == specId && areFloats == (isFloat != 0) ? even[channel] : UniformLevels{};
  }

  template <typename Level, typename Memory>
  Level* levelsIn(Memory* memory, int channel) const {
    int64_t before = 0;
    for (int c = 0; c < channel; ++c) before += counts[c];
    // With this step, row(1) is the address right behind the header.
    return Image<Level>{reinterpret_cast<Level*>(memory), headerBytes}.row(1) + before;
  }
};
static_assert(sizeof(Spec) <= Spec::headerBytes);

bool isSupported(NuqDataType type) {
  return type == nuqDataType8u || type == nuqDataType16u || type == nuqDataType16s ||
         type == nuqDataType32f;
}

// Truncates a level and clamps it to the range of 32 bits. A NaN becomes the lowest integer.
int32_t toInteger(double level) {
  using Limits = std::numeric_limits<int32_t>;
  const double lowest = Limits::min(), highest = Limits::max();
  return static_cast<int32_t>(level > lowest ? std::min(level, highest) : lowest);
}

// Writes a spec with the levels levelOf(channel, k). Its id comes last, when all else is complete.
template <typename LevelOf>
void writeSpec(void* memory, NuqDataType type, const int32_t* counts, int channels,
               LevelOf levelOf) {
  Spec spec{0, type == nuqDataType32f, channels, {}, Spec::specId, {}};
  std::copy_n(counts, channels, spec.counts);
  std::memcpy(memory, &spec, sizeof spec);
  for (int c = 0; c < channels; ++c) {
    for (int32_t k = 0; k < counts[c]; ++k) {
      const double level = levelOf(c, k);
      if (spec.isFloat) {
        storeElement(spec.levelsIn<float>(memory, c) + k, static_cast<float>(level));
      } else {
        storeElement(spec.levelsIn<int32_t>(memory, c) + k, toInteger(level));
      }
    }
    const auto measure = [&]<typename Level>(Level) {
      return UniformLevelSearch<Level>::measure(spec.levelsIn<const Level>(memory, c), counts[c]);
    };
    // Bytes are never searched for: each value has its own counter.
    if (type != nuqDataType8u) spec.even[c] = spec.isFloat ? measure(float{}) : measure(int32_t{});
  }
  spec.id = Spec::specId;
  std::memcpy(memory, &spec, sizeof spec);
}

// ---- Counting ----------------------------------------------------------------------------------

// Adds up the counters between each two levels of a channel. There is one counter for every 2^shift
// values, starting from the lowest value of T.
template <typename T>
void sumCounters(const uint32_t* counters, int shift, const int32_t* levels, int32_t count,
                 uint32_t* bins) {
  constexpr int64_t lowest = std::numeric_limits<T>::min();
  constexpr int64_t end = int64_t{std::numeric_limits<T>::max()} + 1;
  const auto placeOf = [=](int32_t level) {
    return (std::clamp<int64_t>(loadElement(levels + level), lowest, end) - lowest) >> shift;
  };
  int64_t place = placeOf(0);
  for (int32_t k = 0; k + 1 < count; ++k) {
    const int64_t next = placeOf(k + 1);
    uint32_t sum = 0;
    if (next == place + 1) {  // starting the loop below would take longer
      sum = loadElement(counters + place);
    } else {
      for (int64_t i = place; i < next; ++i) sum += loadElement(counters + i);
    }
    storeElement(bins + k, sum);
    place = next;
  }
}

// Whether a run of elements repeats itself with the given period.
template <int size, int period, typename T>
NUQI_INLINE bool isFlat(const T* elements) {
  // For most other runs, comparing the ends is enough.
  if (loadElement(elements) != loadElement(elements + size - period)) return false;
  int32_t differences = 0;
  for (int i = 0; i < size - period; ++i) {
    differences |= loadElement(elements + i) ^ loadElement(elements + i + period);
  }
  return differences == 0;
}

// Increments the bins of the given intervals, which are -1 for elements outside all levels. Runs of
// equal intervals are counted at once, since a counter that was just incremented can't be
// incremented again without a wait.
void countIntervals(int32_t* intervals, int32_t count, uint32_t* bins) {
  constexpr int maxRun = 32;
  for (int32_t size; count > 0; intervals += size, count -= size) {
    size = std::min(maxRun, count);
    if (size == maxRun && isFlat<maxRun, 1>(intervals)) {
      if (*intervals >= 0) storeElement(bins + *intervals, loadElement(bins + *intervals) + maxRun);
      continue;
    }
    // Elements outside the levels have counters of their own, which avoids a branch that can't be
    // predicted. Neighbours use different ones, so that they don't wait for each other.
    uint32_t outside[8] = {};
    uint32_t* const counters[] = {bins, outside + 8};
    int32_t signs = 0;
    for (int32_t i = 0; i < size; ++i) signs |= intervals[i];
    if (signs < 0) {
      for (int32_t i = 0; i < size; ++i) intervals[i] -= intervals[i] >> 31 & i % 8;
    }
    for (int32_t i = 0; i < size; ++i) {
      const int isOutside = static_cast<uint32_t>(intervals[i]) >> 31;
      uint32_t* const counter = (signs < 0 ? counters[isOutside] : bins) + intervals[i];
      storeElement(counter, loadElement(counter) + 1);
    }
  }
}

// Each channel of a 16-bit image has a counter for every 2^shift values, so at most this many. The
// counters lie in the work buffer, at any address.
constexpr int wordCounters = 65536;

template <int channels, typename T, typename Shift>
void countWords(const Image<const T>& src, const Region& region, Shift shift, uint32_t* counters) {
  constexpr int lowest = std::numeric_limits<T>::min();
  const int each = wordCounters >> shift;
  std::memset(counters, 0, channels * each * sizeof *counters);
  const auto raise = [=](const T* elements, int count, int times) NUQI_INLINE_LAMBDA {
    for (int i = 0; i < count; ++i) {
      const int place = (loadElement(elements + i) - lowest) >> shift;
      uint32_t* const counter = counters + i % channels * each + place;
      storeElement(counter, loadElement(counter) + times);
    }
  };
  // Even in a single channel, neighbours can alternate, as in raw images of colour sensors.
  constexpr int period = channels == 1 ? 4 : channels, periods = 8, size = periods * period;
  const int64_t width = region.width * channels;
  for (int64_t y = 0; y < region.height; ++y) {
    const T* const row = src.row(y);
    int64_t x = 0;
    for (; x + size <= width; x += size) {
      if (isFlat<size, period>(row + x)) {
        raise(row + x, period, periods);
      } else {
#pragma GCC unroll 4
        for (int i = 0; i < size; i += channels) raise(row + x + i, channels, 1);
      }
    }
// Unrolled, because a shorter loop runs slowly at some code addresses.
#pragma GCC unroll 4
    for (; x < width; x += channels) raise(row + x, channels, 1);
  }
}

// A call with checked arguments. Channels that the spec doesn't have are left alone.
template <typename T, int channels>
class Counting {
 public:
  Counting(const Image<const T>& src, const Region& region, uint32_t* const* hist,
           const void* memory)
      : src_(src),
        region_(region),
        hist_(hist),
        memory_(memory),
        spec_(loadElement(static_cast<const Spec*>(memory))) {}

  void run(void* buffer) const {
    if constexpr (sizeof(T) == 1) {
      uint32_t counters[channels][256];
      countBytes(src_, region_, counters);
      forEachChannel([&](int c, const int32_t* levels, int32_t count) {
        sumCounters<T>(counters[c], 0, levels, count, hist_[c]);
      });
    } else if constexpr (sizeof(T) == 2) {
      const int shift = shiftOfCounters();
      if (shift == noCounters) return search();
      auto* const counters = static_cast<uint32_t*>(buffer);
      if (shift == 0) {
        countWords<channels>(src_, region_, std::integral_constant<int, 0>(), counters);
      } else {
        countWords<channels>(src_, region_, shift, counters);
      }
      forEachChannel([&](int c, const int32_t* levels, int32_t count) {
        sumCounters<T>(counters + (wordCounters >> shift) * c, shift, levels, count, hist_[c]);
      });
    } else {
      search();
    }
  }

 private:
  using Level = std::conditional_t<std::is_same_v<T, float>, float, int32_t>;
  static constexpr int noCounters = -1;

  // Calls use(channel, levels, count).
  template <typename Use>
  void forEachChannel(Use use) const {
    for (int c = 0; c < channels; ++c) {
      if (spec_.counts[c] > 1) use(c, spec_.levelsIn<const Level>(memory_, c), spec_.counts[c]);
    }
  }

  // Small images don't repay 65536 counters per channel. There, values that no level separates
  // share a counter. Returns noCounters if even that takes longer than searching for each value.
  int shiftOfCounters() const {
    // The work buffer only has counters for the channels of the spec.
    if (spec_.channels < channels) return noCounters;
    // Evenly spaced levels are found so fast that counters only pay off from five pixels per level
    // on, or from two pixels per counter on.
    int64_t fewest = 2 * wordCounters;
    forEachChannel([&](int c, const int32_t*, int32_t count) {
      fewest = std::min(fewest, spec_.evenOf(c, false).perUnit > 0 ? int64_t{5} * count : 0);
    });
    const int64_t pixels = region_.width * region_.height;
    int shift = pixels < 16384 ? 8 : 0;
    const auto areWorthIt = [&] {
      return pixels >= std::max<int64_t>((wordCounters >> shift) / 4, fewest);
    };
    forEachChannel([&](int, const int32_t* levels, int32_t count) {
      for (int32_t k = 0; k < count && shift > 0 && areWorthIt(); ++k) {
        const int32_t level = loadElement(levels + k);
        shift = std::min(shift, std::countr_zero(static_cast<uint32_t>(level)));
        // A level that was a NaN is out of order. The search counts differently then, so small
        // images have to stay with it.
        if (k > 0 && level < loadElement(levels + k - 1)) shift = 0;
      }
    });
    return areWorthIt() ? shift : noCounters;
  }

  // Searches for the interval of each element.
  void search() const {
    forEachChannel([&](int c, const Level* levels, int32_t count) {
      const auto countPart = [&](const NuqRectL& part, const Level*, int32_t* intervals) {
        countIntervals(intervals, static_cast<int32_t>(part.width * part.height), hist_[c]);
      };
      const auto countBy = [&](const auto& levelSearch) {
        searchChannel<Level>(
            Image<const T>{src_.pixels + c, src_.step}, channels, region_, levelSearch, countPart);
      };
      std::memset(hist_[c], 0, (count - int64_t{1}) * sizeof *hist_[c]);
      const UniformLevels even = spec_.evenOf(c, std::is_same_v<T, float>);
      if (even.perUnit > 0) {
        countBy(UniformLevelSearch<Level>(levels, count, even));
      } else {
        countBy(LevelSearch<Level>(levels, count, region_.width * region_.height));
      }
    });
  }

  Image<const T> src_;
  Region region_;
  uint32_t* const* hist_;
  const void* memory_;
  Spec spec_;
};

template <typename T, int channels>
NuqStatus countElements(const Image<const T>& src, const Region& region, uint32_t* const* hist,
                        const void* memory, void* buffer) {
  constexpr bool isFloat = std::is_same_v<T, float>;
  if (NuqStatus status = notNull(src.pixels, hist, memory, isFloat ? memory : buffer)) {
    return status;
  }
  for (int c = 0; c < channels; ++c) {
    if (hist[c] == nullptr) return nuqErrNullPointer;
  }
  if (region.isEmpty()) return nuqErrSize;
  if (src.step < region.width * static_cast<int64_t>(channels * sizeof(T))) return nuqErrStep;
  if (loadElement(static_cast<const uint32_t*>(memory)) != Spec::specId) return nuqErrBadArgument;
  Counting<T, channels>(src, region, hist, memory).run(buffer);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiHistogramGetBufferSize(NuqDataType dataType, NuqSize roiSize,
                                     const int32_t levelCounts[], int32_t channels, int32_t,
                                     int32_t* specSize, int32_t* bufferSize) {
  if (NuqStatus status = firstError(notNull(levelCounts, specSize, bufferSize), notEmpty(roiSize),
                                    oneThreeOrFour(channels))) {
    return status;
  }
  ByteCount levels = 0;
  for (int c = 0; c < channels; ++c) {
    if (levelCounts[c] < 2) return nuqErrHistogramLevels;
    levels = levels + levelCounts[c];
  }
  if (NuqStatus status = reportSize(levels * 4 + Spec::headerBytes, specSize)) return status;
  const bool is16Bits = dataType == nuqDataType16u || dataType == nuqDataType16s;
  const int counters = is16Bits ? wordCounters : dataType == nuqDataType8u ? 256 : 0;
  *bufferSize = channels * counters * static_cast<int>(sizeof(uint32_t));
  return isSupported(dataType) ? nuqOk : nuqErrDataType;
}

NuqStatus nuqiHistogramInit(NuqDataType dataType, const float* const levels[],
                            const int32_t levelCounts[], int32_t channels, void* spec) {
  if (!isSupported(dataType)) return nuqErrDataType;
  if (NuqStatus status = firstError(notNull(levels, levelCounts, spec), oneThreeOrFour(channels))) {
    return status;
  }
  for (int c = 0; c < channels; ++c) {
    if (levels[c] == nullptr) return nuqErrNullPointer;
    if (levelCounts[c] < 2) return nuqErrHistogramLevels;
    for (int32_t k = 1; k < levelCounts[c]; ++k) {
      if (levels[c][k - 1] >= levels[c][k]) return nuqErrRangeOrder;
    }
  }
  const bool isFloat = dataType == nuqDataType32f;
  writeSpec(spec, dataType, levelCounts, channels,
            [=](int c, int32_t k) { return isFloat ? levels[c][k] : std::ceil(levels[c][k]); });
  return nuqOk;
}

NuqStatus nuqiHistogramUniformInit(NuqDataType dataType, const float lowerLevels[],
                                   const float upperLevels[], const int32_t levelCounts[],
                                   int32_t channels, void* spec) {
  if (!isSupported(dataType)) return nuqErrDataType;
  if (NuqStatus status = firstError(
          notNull(lowerLevels, upperLevels, levelCounts, spec), oneThreeOrFour(channels))) {
    return status;
  }
  for (int c = 0; c < channels; ++c) {
    if (levelCounts[c] < 2) return nuqErrHistogramLevels;
    if (lowerLevels[c] >= upperLevels[c]) return nuqErrRangeOrder;
  }
  double steps[4] = {};
  for (int c = 0; c < channels; ++c) {
    steps[c] = (double{upperLevels[c]} - lowerLevels[c]) / (levelCounts[c] - 1);
  }
  writeSpec(spec, dataType, levelCounts, channels, [&](int c, int32_t k) {
    return k + 1 == levelCounts[c] ? upperLevels[c] : std::fma(k, steps[c], lowerLevels[c]);
  });
  // Levels that are less than 1 apart can't separate integers.
  for (int c = 0; c < channels && dataType != nuqDataType32f; ++c) {
    if (steps[c] < 1) return nuqWarnAdjusted;
  }
  return nuqOk;
}

NuqStatus nuqiHistogramGetLevels(const void* spec, float* const levels[]) {
  if (NuqStatus status = notNull(spec, levels)) return status;
  if (loadElement(static_cast<const uint32_t*>(spec)) != Spec::specId) return nuqErrBadArgument;
  const Spec header = loadElement(static_cast<const Spec*>(spec));
  for (int c = 0; c < header.channels; ++c) {
    if (levels[c] == nullptr) return nuqErrNullPointer;
  }
  for (int c = 0; c < header.channels; ++c) {
    for (int32_t k = 0; k < header.counts[c]; ++k) {
      levels[c][k] =
          header.isFloat
              ? loadElement(header.levelsIn<const float>(spec, c) + k)
              : static_cast<float>(loadElement(header.levelsIn<const int32_t>(spec, c) + k));
    }
  }
  return nuqOk;
}

// C1 takes one array of counts, the other layouts take a list of them.
#define HISTOGRAM(code, T, layout)                                                                \
  NuqStatus nuqiHistogram_##code##_##layout##R(                                                   \
      const T* src, int32_t srcStep, NuqSize roiSize, PerChannel<uint32_t*, Layout::layout> hist, \
      const void* spec, void* buffer) {                                                           \
    return countElements<T, elementsOf(Layout::layout)>(                                          \
        {src, srcStep}, roiSize, addressOf(hist), spec, buffer);                                  \
  }
#define TYPE(code, T) HISTOGRAM(code, T, C1) HISTOGRAM(code, T, C3) HISTOGRAM(code, T, C4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
TYPE(32f, float)
