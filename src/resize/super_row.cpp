#include "resize/super_row.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <utility>

#include "core/register.h"

namespace nuqi::resize {
namespace {

// Loads eight elements from any positions, in half the time of a gather instruction.
template <typename T>
NUQI_INLINE Register<T> pickEight(const T* from, const int32_t* places) {
  const auto at = [=](int i) NUQI_INLINE_LAMBDA { return std::bit_cast<int32_t>(from[places[i]]); };
  return {_mm256_setr_epi32(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7))};
}

// ---- Many taps ---------------------------------------------------------------------------------

// The pixels that a result covers.
struct Covered {
  const int32_t* pixels;
  const float* weights;
  int count;
};

// Sums many taps of a single channel in lanes, in blocks of 8 or 16. The first `lead` taps and
// those left over after the last block are added one after the other.
template <int block>
float sumLanes(const float* sums, const Covered& taps, int lead) {
  const int32_t* const index = taps.pixels;
  const float* const weights = taps.weights;
  const int count = taps.count;
  const auto addEight = [&](int k, __m256 sum) NUQI_INLINE_LAMBDA {
    const bool isRun = block == 16 && index[k + 7] == index[k] + 7;  // not if there is a filler
    const __m256 values =
        isRun ? _mm256_loadu_ps(sums + index[k]) : pickEight(sums, index + k).floats();
    return fma(values, _mm256_loadu_ps(weights + k), sum);
  };
  float first = 0;
  int k = 0;
  for (; k < lead; ++k) first += weights[k] * sums[index[k]];
  __m256 lanes = _mm256_setr_ps(first, 0, 0, 0, 0, 0, 0, 0), others = _mm256_setzero_ps();
  for (; k + block <= count; k += block) {
    lanes = addEight(k, lanes);
    if (block == 16) others = addEight(k + 8, others);
  }
  lanes += others;
  const __m128 four = _mm256_castps256_ps128(lanes) + _mm256_extractf128_ps(lanes, 1);
  const __m128 two = four + _mm_movehl_ps(four, four);
  float sum = two[0] + two[1];
  for (; k < count; ++k) sum += weights[k] * sums[index[k]];
  return sum;
}

// The same for pixels with several interleaved channels. isRounded only affects taps that are added
// one after the other: their products are rounded first. Those in blocks are always fused.
template <bool isRounded>
__m128 sumPixels(const float* sums, int channels, const Covered& taps, int lead) {
  const int32_t* const index = taps.pixels;
  const float* const weights = taps.weights;
  const int count = taps.count;
  const auto fuse = [&](int k, __m128 sum) NUQI_INLINE_LAMBDA {
    return fma(_mm_loadu_ps(sums + index[k] * channels), _mm_set1_ps(weights[k]), sum);
  };
  const auto add = [&](int k, __m128 sum) NUQI_INLINE_LAMBDA {
    return isRounded ? sum + fuse(k, _mm_setzero_ps()) : fuse(k, sum);
  };
  __m128 s[8] = {};
  int k = 0;
  for (; k < lead; ++k) s[0] = add(k, s[0]);
  for (; k + 8 <= count; k += 8) {
    for (int i = 0; i < 8; ++i) s[i] = fuse(k + i, s[i]);
  }
  __m128 sum = ((s[0] + s[4]) + (s[2] + s[6])) + ((s[1] + s[5]) + (s[3] + s[7]));
  for (; k < count; ++k) sum = add(k, sum);
  return sum;
}

// ---- Eight results at a time -------------------------------------------------------------------

// How eight lanes find their taps: a positive number says how many registers of floats hold all of
// them. If there are too many, taps are gathered. With three and four channels, whole pixels of
// four lanes are loaded.
constexpr int gathered = 0, inPixels = -1;

template <int reach>
struct TapReader {
  __m256 parts[reach];
  explicit TapReader(const float* from) {
    // Not a loop, which GCC would turn into a copy of memory.
    parts[0] = _mm256_loadu_ps(from);
    if constexpr (reach > 1) parts[1] = _mm256_loadu_ps(from + 8);
    if constexpr (reach > 2) parts[2] = _mm256_loadu_ps(from + 16);
    if constexpr (reach > 3) parts[3] = _mm256_loadu_ps(from + 24);
  }
  NUQI_INLINE __m256 operator()(const int32_t* places) const {
    return (*this)(Register<int32_t>::load(places).bits);
  }
  NUQI_INLINE __m256 operator()(__m256i places) const {
    const auto pick = [&](int part) NUQI_INLINE_LAMBDA {
      return _mm256_permutevar8x32_ps(parts[part], places);
    };
    // Where this bit of a position is set, the element is in `far`.
    const auto choose = [&](__m256 near, __m256 far, int bit) NUQI_INLINE_LAMBDA {
      const __m256i top = _mm256_slli_epi32(places, 31 - bit);
      return _mm256_blendv_ps(near, far, _mm256_castsi256_ps(top));
    };
    if constexpr (reach == 1) return pick(0);
    if constexpr (reach == 2) return choose(pick(0), pick(1), 3);
    if constexpr (reach == 3) return choose(choose(pick(0), pick(1), 3), pick(2), 4);
    if constexpr (reach == 4) {
      return choose(choose(pick(0), pick(1), 3), choose(pick(2), pick(3), 3), 4);
    }
  }
};
template <>
struct TapReader<gathered> {
  const float* from;
  explicit TapReader(const float* first) : from(first) {}
  NUQI_INLINE __m256 operator()(const int32_t* places) const {
    return pickEight(from, places).floats();
  }
};
template <>
struct TapReader<inPixels> {
  const float* from;
  explicit TapReader(const float* first) : from(first) {}
  NUQI_INLINE __m256 operator()(const int32_t* places) const {
    return _mm256_loadu2_m128(from + places[4], from + places[0]);
  }
};

// In the tables, the taps of a result lie side by side. This transposes those of eight results.
template <int taps>
void transposeTaps(const int32_t* index, const float* weights, int32_t origin, TapOfEight* out) {
  const TapReader<taps> pixelsAt(reinterpret_cast<const float*>(index)), weightsAt(weights);
  const auto take = [&](int k) NUQI_INLINE_LAMBDA {
    const auto at = [=](int i) NUQI_INLINE_LAMBDA { return i * taps + k; };
    const __m256i entries =
        _mm256_setr_epi32(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7));
    const __m256i places = _mm256_castps_si256(pixelsAt(entries));
    Register<int32_t>{_mm256_add_epi32(places, _mm256_set1_epi32(origin))}.store(out[k].places);
    _mm256_store_ps(out[k].weights, weightsAt(entries));
  };
  take(0);
  take(1);
  if constexpr (taps > 2) take(2);
  if constexpr (taps > 3) take(3);
}

}  // namespace

// ---- Finding the taps --------------------------------------------------------------------------

SuperColumns::SuperColumns(const SuperTile& tile, int64_t begin)
    : tile_(tile),
      begin_(begin),
      first_(phaseOf(tile, begin)),
      hasFormula_(tile.hasFormula()),
      hasOwnFormula_(hasFormula_ && tile.hasOwnFormula()),
      scale_(tile.scale()),
      taps_(tile.columns.taps) {
  if (taps_ >= (tile.channels == 1 ? 16 : 8) || (hasFormula_ && taps_ == 8)) {
    shape_ = Shape::Lanes;
    fillLanes();
    return;
  }
  if (hasOwnFormula_) {
    // Entries that a sum doesn't need have a weight of 0.
    shape_ = taps_ == 2 ? Shape::TwoEntries : taps_ == 3 ? Shape::FourEntries : Shape::FiveEntries;
    taps_ = taps_ == 2 ? 2 : taps_ == 3 ? 4 : 5;
  } else if (hasFormula_ && taps_ == 3) {
    shape_ = Shape::OneAndTwo;
  } else {
    shape_ = !hasFormula_ && tile.roundsProducts() ? Shape::Rounded : Shape::Fused;
  }
  fill();
}

// The first element of a period, counted from the first tap of the first column.
int64_t SuperColumns::originOf(const Phase& at) const {
  const Axis& axis = tile_.columns;
  const int64_t periods = at.period - first_.period;
  return (periods * axis.srcPeriod - axis.index[int64_t{first_.phase} * axis.taps]) *
         tile_.channels;
}

void SuperColumns::fillLanes() {
  const Axis& axis = tile_.columns;
  width_ = std::min<int64_t>(maxLanes / lanesInPixel(), tile_.width - begin_);
  Phase at = first_;
  for (int64_t x = 0; x < width_; ++x, at.advance(axis.dstPeriod)) {
    origins_[x] = static_cast<int32_t>(originOf(at));
    pixels_[x] = isEightToOne() ? orderOfEight(at) : axis.index + int64_t{at.phase} * taps_;
  }
}

void SuperColumns::fill() {
  const int64_t width = tile_.width - begin_, pixels = 8 / lanesInPixel();
  const int64_t phases = tile_.columns.dstPeriod;
  // The taps repeat after this many columns. Formulas only do so after two periods, and only
  // between begin and end, where periods are taken in groups of four.
  const int64_t cycle = std::lcm(hasOwnFormula_ ? 2 * phases : phases, pixels);
  int64_t begin = 0, end = width;
  if (hasOwnFormula_) {
    const int64_t firstWhole = -first_.period * phases - first_.phase;
    begin = std::max<int64_t>(firstWhole, 0);
    end = firstWhole + (first_.periods & -4) * phases;
  }
  const int64_t all = std::min<int64_t>((width + pixels - 1) / pixels, maxLanes / 8);
  const int64_t firstRepeated = std::min((begin + cycle + pixels - 1) / pixels, all);
  fillTo(firstRepeated);
  if (groupCount_ == firstRepeated) {
    const int64_t places = cycle / phases * tile_.columns.srcPeriod * tile_.channels;
    for (; groupCount_ < std::min(end / pixels, all); ++groupCount_) {
      const Group& same = groups_[groupCount_ - cycle / pixels];
      groups_[groupCount_] = {same.begin + places, same.taps};
    }
    fillTo(all);
  }
  width_ = std::min(groupCount_ * pixels, width);
  reach_ = tile_.channels > 2 ? inPixels : longest_ <= 32 ? (longest_ + 7) / 8 : gathered;
}

// Walks through the columns and stays at the last one, which is repeated in lanes without a result.
struct SuperColumns::Walk : Phase {
  int64_t remaining;             // columns after this one
  int64_t entry;                 // in the axis' tables
  int64_t origin;                // the first element of the period
  int64_t phases, taps, places;  // results, taps per result and elements of a period

  Walk(const SuperColumns& all, int64_t x)
      : Phase(phaseOf(all.tile_, all.begin_ + x)),
        remaining(all.tile_.width - all.begin_ - x - 1),
        entry(int64_t{phase} * all.tile_.columns.taps),
        origin(all.originOf(*this)),
        phases(all.tile_.columns.dstPeriod),
        taps(all.tile_.columns.taps),
        places(int64_t{all.tile_.columns.srcPeriod} * all.tile_.channels) {}

  NUQI_INLINE void advance() {
    if (remaining-- <= 0) return;
    entry += taps;
    Phase::advance(static_cast<int>(phases));
    if (phase == 0) entry = 0, origin += places;
  }
};

// Pixels with three and four channels are loaded as a whole, so that only the position of their
// first lane matters.
NUQI_INLINE void SuperColumns::fillPixels(Walk& at, TapOfEight* taps) const {
  const int channels = tile_.channels;
  const int64_t count = at.taps;
  const bool isFloat = tile_.isFloat;
  const int32_t* const index = tile_.columns.index;
  const float* const weights = tile_.columns.weights;
  for (int i : {0, 4}) {
    const auto set = [=](int64_t k, int64_t place, float weight) NUQI_INLINE_LAMBDA {
      taps[k].places[i] = static_cast<int32_t>(place);
      _mm_store_ps(taps[k].weights + i, _mm_set1_ps(weight));
    };
    const int64_t first = at.origin + int64_t{index[at.entry]} * channels;
    const int64_t last = at.entry + count - 1;
    // A filler repeats the last pixel. That may be infinite, and 0 times infinity is NaN: so each
    // of the two taps gets half of the weight.
    const bool isFiller = isFloat && weights[last] == 0;
    const float half = weights[last - 1] / 2;
    for (int64_t k = 0; k < count - 2; ++k) set(k, first + k * channels, weights[at.entry + k]);
    set(count - 2, first + (count - 2) * channels, isFiller ? half : weights[last - 1]);
    set(count - 1, at.origin + int64_t{index[last]} * channels, isFiller ? half : weights[last]);
    at.advance();
  }
}

// Prepares the taps of all groups before this one, as long as there is room.
void SuperColumns::fillTo(int64_t group) {
  const int entries = hasOwnFormula_ ? taps_ + 2 : taps_;
  Walk at(*this, groupCount_ * (8 / lanesInPixel()));
  for (; groupCount_ < group && std::end(table_) - free_ >= entries; ++groupCount_) {
    const int64_t begin = at.origin + int64_t{tile_.columns.index[at.entry]} * tile_.channels;
    groups_[groupCount_] = {begin, free_};
    at.origin -= begin;
    if (hasOwnFormula_) {
      fillFormulas(at, free_);
    } else if (tile_.channels > 2) {
      fillPixels(at, free_);
    } else {
      fillTaps(at, free_);
    }
    at.origin += begin;
    free_ += entries;
  }
}

void SuperColumns::fillFormulas(Walk& at, TapOfEight* taps) {
  const int perPixel = lanesInPixel(), channels = tile_.channels;
  for (int i = 0; i < 8; ++i) {
    const int channel = std::min(i % perPixel, channels - 1);
    const TapSum sum = sumOf(tile_, at, channel, scale_);
    const Tap all[] = {
        sum.start.first, sum.start.fused, sum.pair.pair.first, sum.pair.pair.fused, sum.last};
    for (int k = 0; k < taps_; ++k) {
      const auto place = static_cast<int32_t>(at.origin + all[k].pixel * channels + channel);
      taps[k].places[i] = place;
      taps[k].weights[i] = all[k].weight;
      longest_ = std::max(longest_, place + 1);
    }
    taps[taps_].weights[i] = sum.pair.factor;
    taps[taps_ + 1].weights[i] = sum.scale;
    if ((i + 1) % perPixel == 0) at.advance();
  }
}

// For one or two channels.
void SuperColumns::fillTaps(Walk& at, TapOfEight* taps) {
  const auto [index, weights] = std::pair(tile_.columns.index, tile_.columns.weights);
  const int channels = tile_.channels;
  if (channels == 1 && taps_ <= 4 && at.remaining >= 8 && at.phase + 8 < at.phases) {
    (taps_ == 2   ? transposeTaps<2>
     : taps_ == 3 ? transposeTaps<3>
                  : transposeTaps<4>)(index + at.entry, weights + at.entry,
                                      static_cast<int32_t>(at.origin), taps);
    longest_ =
        std::max(longest_, static_cast<int32_t>(at.origin) + index[at.entry + 8 * taps_ - 1] + 1);
    at.entry += 8 * taps_, at.phase += 8, at.remaining -= 8;
  } else {
    alignas(32) int32_t entries[8], origins[8];
    for (int i = 0; i < 8; ++i) {
      entries[i] = static_cast<int32_t>(at.entry);
      origins[i] = static_cast<int32_t>(at.origin) + i % channels;
      if ((i + 1) % channels == 0) at.advance();
    }
    for (int k = 0; k < taps_; ++k) {
      const __m256i pixels = pickEight(index + k, entries).bits;
      const __m256i places = _mm256_slli_epi32(pixels, channels - 1);
      Register<int32_t>{_mm256_add_epi32(places, Register<int32_t>::load(origins).bits)}.store(
          taps[k].places);
      pickEight(weights + k, entries).store(taps[k].weights);
    }
    longest_ = std::max(longest_, taps[taps_ - 1].places[7] + 1);
  }
  if (shape_ == Shape::OneAndTwo) {
    for (float& weight : taps[0].weights) weight *= scale_;
  } else if (hasFormula_) {
    std::swap(taps[0], taps[1]);  // the second one is added first
  }
  if (tile_.isFloat) {
    // Fillers get half of the weight, as in fillPixels.
    float *const last = taps[taps_ - 1].weights, *const before = taps[taps_ - 2].weights;
    const __m256 full = _mm256_load_ps(before), rest = _mm256_load_ps(last), half = 0.5f * full;
    const __m256 isFiller = _mm256_cmp_ps(rest, _mm256_setzero_ps(), _CMP_EQ_OQ);
    _mm256_store_ps(before, _mm256_blendv_ps(full, half, isFiller));
    _mm256_store_ps(last, _mm256_blendv_ps(rest, half, isFiller));
  }
}

// ---- Adding them -------------------------------------------------------------------------------

template <SuperColumns::Shape shape, int reach>
void SuperColumns::add(const float* sums, float* results) const {
  const int taps =
      shape == Shape::TwoEntries    ? 2
      : shape == Shape::FourEntries ? 4
      : shape == Shape::FiveEntries ? 5
      : shape == Shape::OneAndTwo   ? 3
                                    : taps_;
  const __m256 scale = _mm256_set1_ps(scale_);
  const bool hasThreeChannels = reach == inPixels && tile_.channels == 3;
  for (const Group *next = groups_, *end = next + groupCount_; next < end; ++next) {
    const Group group = *next;
    const TapReader<reach> read(sums + group.begin);
    const auto tap = [&](int k) NUQI_INLINE_LAMBDA { return read(group.taps[k].places); };
    const auto weight = [&](int k) NUQI_INLINE_LAMBDA {
      return _mm256_load_ps(group.taps[k].weights);
    };
    const auto fuse = [&](int k, __m256 sum) NUQI_INLINE_LAMBDA {
      return fma(tap(k), weight(k), sum);
    };
    __m256 sum = tap(0) * weight(0);
    if constexpr (shape == Shape::Fused || shape == Shape::Rounded) {
      int k = 1;  // there are two taps at least
      do {
        sum = shape == Shape::Fused ? fuse(k, sum) : sum + tap(k) * weight(k);
      } while (++k < taps);
      sum *= scale;
    } else if constexpr (shape == Shape::OneAndTwo) {
      sum = fma(scale, fuse(1, tap(2) * weight(2)), sum);
    } else {
      sum = fuse(1, sum);
      if constexpr (shape != Shape::TwoEntries) {
        const __m256 pair = fuse(3, tap(2) * weight(2));
        sum = fma(weight(taps), pair, sum);
      }
      if constexpr (shape == Shape::FiveEntries) sum = fuse(4, sum);
      sum *= weight(taps + 1);
    }
    if (hasThreeChannels) {
      // The fourth lane is overwritten by the next pixel.
      _mm_storeu_ps(results, _mm256_castps256_ps128(sum));
      _mm_storeu_ps(results + 3, _mm256_extractf128_ps(sum, 1));
      results += 6;
    } else {
      _mm256_storeu_ps(results, sum);
      results += 8;
    }
  }
}

template <SuperColumns::Shape shape>
void SuperColumns::add(const float* sums, float* results) const {
  switch (reach_) {
    case 1:
      return add<shape, 1>(sums, results);
    case 2:
      return add<shape, 2>(sums, results);
    case 3:
      return add<shape, 3>(sums, results);
    case 4:
      return add<shape, 4>(sums, results);
    case inPixels:
      return add<shape, inPixels>(sums, results);
    default:
      return add<shape, gathered>(sums, results);
  }
}

void SuperColumns::addLanes(const float* sums, float* results) const {
  const Axis& axis = tile_.columns;
  const int channels = tile_.channels;
  const float scale = scale_;
  constexpr float ones[8] = {1, 1, 1, 1, 1, 1, 1, 1};
  for (int64_t x = 0; x < width_; ++x) {
    const float* const first = sums + origins_[x];
    if (isEightToOne()) {
      results[x] = scale * sumLanes<8>(first, {pixels_[x], ones, 8}, 0);
      continue;
    }
    const int64_t entry = pixels_[x] - axis.index;
    Covered taps = {pixels_[x], axis.weights + entry, taps_};
    if (tile_.isFloat && taps.weights[taps_ - 1] == 0) --taps.count;  // a filler
    // In very long sums, blocks start at entries of the weight table that are multiples of eight.
    const bool isVeryLong = taps_ >= (channels == 1 ? 57 : 1200);
    const int lead = isVeryLong ? static_cast<int>(-entry & 7) : 0;
    if (channels == 1) {
      results[x] = scale * sumLanes<16>(first, taps, lead);
    } else {
      const __m128 sum = tile_.roundsProducts() ? sumPixels<true>(first, channels, taps, lead)
                                                : sumPixels<false>(first, channels, taps, lead);
      const __m128 pixel = _mm_set1_ps(scale) * sum;
      if (channels == 2) {
        _mm_storel_pi(reinterpret_cast<__m64*>(results + 2 * x), pixel);
      } else {
        _mm_storeu_ps(results + x * channels, pixel);
      }
    }
  }
}

void SuperColumns::operator()(const float* sums, float* results) const {
  switch (shape_) {
    case Shape::TwoEntries:
      return add<Shape::TwoEntries>(sums, results);
    case Shape::FourEntries:
      return add<Shape::FourEntries>(sums, results);
    case Shape::FiveEntries:
      return add<Shape::FiveEntries>(sums, results);
    case Shape::OneAndTwo:
      return add<Shape::OneAndTwo>(sums, results);
    case Shape::Fused:
      return add<Shape::Fused>(sums, results);
    case Shape::Rounded:
      return add<Shape::Rounded>(sums, results);
    case Shape::Lanes:
      return addLanes(sums, results);
  }
}

}  // namespace nuqi::resize
