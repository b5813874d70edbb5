/*
 * Adds up columns for a strip of results when an image is reduced by super-sampling. The
 * constructor chooses a shape of sum from the number of taps and the kind of image, takes as many
 * results as the tables have room for, and writes down where they find their taps. The call
 * operator then only reads these tables, so one object serves all rows of the strip. Long sums are
 * done one result at a time by addLanes, others eight lanes at a time by add. Places count from
 * the first tap of the first result, so the sums passed in must begin there.
 */
#include "resize/super_row.h"

#include <algorithm>

#include "core/register.h"

namespace nuqi::resize {
namespace {

// Takes half as long as a gather.
NUQI_INLINE __m256 pickEight(const float* from, const int32_t* places) {
  const auto at = [=](int i) NUQI_INLINE_LAMBDA { return from[places[i]]; };
  return _mm256_setr_ps(at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7));
}

// ---- Many taps ---------------------------------------------------------------------------------

// The pixels under a result.
struct Covered {
  // These count pixels, not floats, and from the start of a period. sumPixels multiplies by the
  // channels, and the pointer to the sums already accounts for the period.
  const int32_t* pixels;
  const float* weights;
  int count;
};

// Many taps of a single channel are added in lanes, and what is left over at both ends in turn. A
// block is 8 or 16 taps.
template <int block>
float sumLanes(const float* sums, const Covered& taps, int lead) {
  const int32_t* const index = taps.pixels;
  const float* const weights = taps.weights;
  const int count = taps.count;
  const auto addEight = [&](int k, __m256 sum) NUQI_INLINE_LAMBDA {
    // Indices go up by one or repeat at a filler, so comparing both ends is enough: 4 to 11 is a
    // run, while 4 to 10 with 10 repeated is not and is picked one by one. Blocks of 8 come in an
    // order of their own and are always picked.
    const bool isRun = block == 16 && index[k + 7] == index[k] + 7;  // or the last tap is a filler
    const __m256 values = isRun ? _mm256_loadu_ps(sums + index[k]) : pickEight(sums, index + k);
    return _mm256_fmadd_ps(values, _mm256_loadu_ps(weights + k), sum);
  };
  float first = 0;
  int k = 0;
  for (; k < lead; ++k) first += weights[k] * sums[index[k]];
  // The sum of the leading taps goes into lane 0, from where the blocks carry on.
  __m256 lanes = _mm256_setr_ps(first, 0, 0, 0, 0, 0, 0, 0), others = _mm256_setzero_ps();
  for (; k + block <= count; k += block) {
    lanes = addEight(k, lanes);
    // A second register of sums takes the other half of a block of 16, so the two chains of
    // additions don't wait for each other. With blocks of 8 it stays zero.
    if (block == 16) others = addEight(k + 8, others);
  }
  lanes += others;
  // The lanes are folded in halves, from eight to four to two to one. The order decides how the
  // result is rounded.
  const __m128 four = _mm256_castps256_ps128(lanes) + _mm256_extractf128_ps(lanes, 1);
  const __m128 two = four + _mm_movehl_ps(four, four);
  float sum = two[0] + two[1];
  for (; k < count; ++k) sum += weights[k] * sums[index[k]];
  return sum;
}

// The same for pixels of several channels, which lie side by side.
template <bool isRounded>
__m128 sumPixels(const float* sums, int channels, const Covered& taps, int lead) {
  const int32_t* const index = taps.pixels;
  const float* const weights = taps.weights;
  const int count = taps.count;
  const auto fuse = [&](int k, __m128 sum) NUQI_INLINE_LAMBDA {
    // Four floats are loaded however many channels there are. With two or three, the upper lanes
    // hold values of other pixels, which the caller drops when it stores.
    return _mm_fmadd_ps(_mm_loadu_ps(sums + index[k] * channels), _mm_set1_ps(weights[k]), sum);
  };
  const auto add = [&](int k, __m128 sum) NUQI_INLINE_LAMBDA {
    // Fusing with zero yields the product rounded on its own, and the addition rounds again. This
    // concerns only the taps before and after the blocks: the blocks of eight are fused either
    // way.
    return isRounded ? sum + fuse(k, _mm_setzero_ps()) : fuse(k, sum);
  };
  __m128 s[8] = {};
  int k = 0;
  for (; k < lead; ++k) s[0] = add(k, s[0]);
  for (; k + 8 <= count; k += 8) {
    // Tap k + i goes to sum i, so each of the eight sums gets every eighth tap. The leading taps
    // are all in the first one.
    for (int i = 0; i < 8; ++i) s[i] = fuse(k + i, s[i]);
  }
  __m128 sum = ((s[0] + s[4]) + (s[2] + s[6])) + ((s[1] + s[5]) + (s[3] + s[7]));
  for (; k < count; ++k) sum = add(k, sum);
  return sum;
}

// ---- Eight results at a time -------------------------------------------------------------------

// Where lanes find their taps: among so many times eight floats, or else they are gathered. Pixels
// of three and four channels lie in four lanes.
constexpr int gathered = 0, inPixels = -1;

template <int reach>
struct TapReader {
  __m256 parts[reach];
  explicit TapReader(const float* from) {
    // Whole registers are loaded, so up to seven floats behind the farthest tap are read and must
    // be readable.
    for (int i = 0; i < reach; ++i) parts[i] = _mm256_loadu_ps(from + 8 * i);
  }
  NUQI_INLINE __m256 operator()(const int32_t* eightPlaces) const {
    const __m256i places = Register<int32_t>::load(eightPlaces).bits;
    const auto pick = [&](int part) NUQI_INLINE_LAMBDA {
      // The permutation looks only at the lowest three bits of a place, so each part offers its
      // element at the place modulo 8. The higher bits then choose the part.
      return _mm256_permutevar8x32_ps(parts[part], places);
    };
    // Where the bit of a place is set, it lies further on.
    const auto choose = [&](__m256 near, __m256 far, int bit) NUQI_INLINE_LAMBDA {
      // The blend looks at the sign bit, so the deciding bit is shifted up there. Place 13 is 8 +
      // 5: lane 5 is picked from both parts, and bit 3, being set, takes that of the second.
      const __m256i top = _mm256_slli_epi32(places, 31 - bit);
      return _mm256_blendv_ps(near, far, _mm256_castsi256_ps(top));
    };
    if constexpr (reach == 1) return pick(0);
    if constexpr (reach == 2) return choose(pick(0), pick(1), 3);
    // Places are below 24 here, so bit 4 alone tells that a place is in the third part: 20 is its
    // element 4.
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
  NUQI_INLINE __m256 operator()(const int32_t* places) const { return pickEight(from, places); }
};
template <>
struct TapReader<inPixels> {
  const float* from;
  explicit TapReader(const float* first) : from(first) {}
  NUQI_INLINE __m256 operator()(const int32_t* places) const {
    // Only the place of each pixel's first channel is used, since its other channels follow in
    // memory. Places 0 and 4 belong to the first channels of the two pixels.
    return _mm256_loadu2_m128(from + places[4], from + places[0]);
  }
};

}  // namespace

SuperColumns::SuperColumns(const SuperTile& tile, int64_t begin)
    : tile_(tile), begin_(begin), taps_(tile.columns.taps) {
  const bool hasFormula = tile.hasFormula();
  if (taps_ >= (tile.channels == 1 ? 16 : 8) || (hasFormula && taps_ == 8)) {
    shape_ = Shape::Lanes;
  } else if (hasFormula) {
    // Entries that a sum doesn't need weigh nothing.
    shape_ = taps_ == 2 ? Shape::TwoEntries : taps_ == 3 ? Shape::FourEntries : Shape::FiveEntries;
    // From here on taps_ is the number of entries for each lane, which may differ from the taps of
    // the axis. Only shapes that leave it alone may use it to step through the axis's tables.
    taps_ = taps_ == 2 ? 2 : taps_ == 3 ? 4 : 5;
  } else {
    shape_ = tile.roundsProducts() ? Shape::Rounded : Shape::Fused;
  }
  // Entries for all lanes must fit in mostTaps, and lanes come in groups of eight, so the quotient
  // is rounded down to a multiple of eight: room for 100 entries at 5 per lane gives 20, hence 16
  // lanes. Shape::Lanes keeps no entries per tap and isn't bound by this.
  const int room = shape_ == Shape::Lanes ? mostLanes : std::min(mostLanes, mostTaps / taps_ & -8);
  width_ = std::min<int64_t>(room / lanesInPixel(), tile.width - begin);
  if (shape_ == Shape::Lanes) {
    fillLanes();
  } else {
    fill();
  }
}

void SuperColumns::fillLanes() {
  const Axis& axis = tile_.columns;
  const int64_t origin = axis.pixel(tile_.place + begin_, 0);
  for (int64_t x = 0; x < width_; ++x) {
    const int64_t column = tile_.place + begin_ + x;
    // Where the result's period begins, seen from the first pixel of the strip. This may be
    // negative: with 5 pixels to 2 results and a strip from column 3, the origin is 5 + 2 = 7 and
    // the period begins at -2. Index 2 of the table then leads to 0.
    const int64_t period = column / axis.dstUnits * axis.srcUnits - origin;
    places_[x] = static_cast<int32_t>(period * tile_.channels);
    pixels_[x] = isEightToOne() ? orderOfEight(phaseOf(tile_, begin_ + x))
                                : axis.index + column % axis.dstUnits * taps_;
  }
}

// Writes down the taps of every result.
void SuperColumns::fill() {
  const Axis& axis = tile_.columns;
  const int channels = tile_.channels;
  const float scale = tile_.scale();
  const int64_t origin = axis.pixel(tile_.place + begin_, 0);
  const int perPixel = lanesInPixel();
  // Rounded up to whole groups: 5 pixels of four lanes are 20 lanes and take 3 groups.
  const int groups = (static_cast<int>(width_) * perPixel + 7) / 8;
  for (int i = 0; i < 8 * groups; ++i) {
    // Lanes without a result repeat others.
    const int64_t column = begin_ + std::min<int64_t>(i / perPixel, width_ - 1);
    // With three channels, the fourth lane repeats the third channel, so its place is a valid one.
    // Its result is not kept.
    const int channel = std::min(i % perPixel, channels - 1);
    const Phase at = phaseOf(tile_, column);
    const int64_t period = (tile_.place + column) / axis.dstUnits;
    const auto set = [&](int k, const Tap& tap) {
      const int64_t pixel = period * axis.srcUnits + tap.pixel - origin;
      // Entries lie by group, then by tap, then by lane, so that add can load a tap of eight lanes
      // at once. With 4 taps, lane 11 has its tap 2 at 32 + 16 + 3 = 51.
      const int entry = i / 8 * 8 * taps_ + 8 * k + i % 8;
      places_[entry] = static_cast<int32_t>(pixel * channels + channel);
      weights_[entry] = tap.weight;
    };
    if (shape_ == Shape::Fused || shape_ == Shape::Rounded) {
      const float* const weights = axis.weights + int64_t{at.phase} * taps_;
      const int32_t* const index = axis.index + int64_t{at.phase} * taps_;
      for (int k = 0; k < taps_; ++k) set(k, {weights[k], index[k]});
      // Infinity times a weight of 0 would be NaN. As the last two entries name the same pixel, a
      // weight of 0.5 can be split into 0.25 and 0.25 without changing the sum.
      if (tile_.isFloat && weights[taps_ - 1] == 0) {
        // A filler repeats the last pixel, which may be infinite: each gets half of the weight.
        for (int k : {taps_ - 2, taps_ - 1}) set(k, {weights[taps_ - 2] / 2, index[k]});
      }
      scales_[i] = scale;
      continue;
    }
    const TapSum sum = sumOf(tile_, at, channel, scale);
    // The order is the one that add expects: two entries to start with, two that are multiplied by
    // the factor together, and a last one. Shapes with fewer entries use only the front of the
    // list.
    const Tap taps[] = {sum.start.first, sum.start.fused, sum.pair.pair.first, sum.pair.pair.fused,
                        sum.last};
    for (int k = 0; k < taps_; ++k) set(k, taps[k]);
    factors_[i] = sum.pair.factor, scales_[i] = sum.scale;
  }
  // Places are made relative to the lowest one of their group, so that few registers reach them
  // all. If a group spans 40 to 59, it begins at 40 and is 20 long, which takes 3 registers.
  int32_t longest = 0;
  for (int i = 0; i < groups; ++i) {
    int32_t* const places = places_ + 8 * taps_ * i;
    const auto [first, last] = std::minmax_element(places, places + 8 * taps_);
    begins_[i] = *first;
    longest = std::max(longest, *last - *first + 1);
    for (int k = 0; k < 8 * taps_; ++k) places[k] -= begins_[i];
  }
  // One reach serves all groups, so the longest group decides. More than 32 floats are too many
  // for four registers, and the taps are then picked singly.
  reach_ = channels > 2 ? inPixels : longest <= 32 ? (longest + 7) / 8 : gathered;
}

template <SuperColumns::Shape shape, int reach>
void SuperColumns::add(const float* sums, float* results) const {
  const int lanes = static_cast<int>(width_) * lanesInPixel();
  // For three of the shapes this is a constant equal to taps_, so their steps through the tables
  // are known when compiling.
  const int taps = shape == Shape::TwoEntries    ? 2
                   : shape == Shape::FourEntries ? 4
                   : shape == Shape::FiveEntries ? 5
                                                 : taps_;
  for (int i = 0; i < lanes; i += 8) {
    const TapReader<reach> read(sums + begins_[i / 8]);
    const auto tap = [&](int k) NUQI_INLINE_LAMBDA { return read(places_ + i * taps + 8 * k); };
    const auto weight = [&](int k) NUQI_INLINE_LAMBDA {
      return _mm256_load_ps(weights_ + i * taps + 8 * k);
    };
    const auto fuse = [&](int k, __m256 sum)
                          NUQI_INLINE_LAMBDA { return _mm256_fmadd_ps(tap(k), weight(k), sum); };
    __m256 sum = tap(0) * weight(0);
    if constexpr (shape == Shape::Fused || shape == Shape::Rounded) {
      for (int k = 1; k < taps; ++k) {
        // A fused step rounds once, the other rounds the product and then the sum. They can differ
        // in the last bit, so they aren't interchangeable.
        sum = shape == Shape::Fused ? fuse(k, sum) : sum + tap(k) * weight(k);
      }
    } else {
      sum = fuse(1, sum);
      if constexpr (shape != Shape::TwoEntries) {
        // The pair is summed by itself first, then multiplied by its factor and added in one fused
        // step.
        const __m256 pair = fuse(3, tap(2) * weight(2));
        sum = _mm256_fmadd_ps(_mm256_load_ps(factors_ + i), pair, sum);
      }
      if constexpr (shape == Shape::FiveEntries) sum = fuse(4, sum);
    }
    sum *= _mm256_load_ps(scales_ + i);
    if (reach == inPixels && tile_.channels == 3) {
      // The fourth lane is overwritten by the next pixel.
      _mm_storeu_ps(results + i / 4 * 3, _mm256_castps256_ps128(sum));
      // Lanes i to i + 7 are two pixels, and the results lie without gaps: lane 8 belongs to pixel
      // 2, which begins at float 6. The upper half must be stored second, as it overwrites the
      // surplus float of the lower.
      _mm_storeu_ps(results + i / 4 * 3 + 3, _mm256_extractf128_ps(sum, 1));
    } else {
      // Whole groups are stored, so lanes that only repeat others may land behind the last result.
      _mm256_storeu_ps(results + i, sum);
    }
  }
}

template <SuperColumns::Shape shape>
void SuperColumns::add(const float* sums, float* results) const {
  // Turns the reach found by fill into a template argument, once per row instead of once per tap.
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
  const float scale = tile_.scale();
  constexpr float ones[8] = {1, 1, 1, 1, 1, 1, 1, 1};
  for (int64_t x = 0; x < width_; ++x) {
    const float* const first = sums + places_[x];
    // This must come first: pixels_ then points to an order of eight outside the axis's table, and
    // the subtraction below would make no sense. The eight weights are equal, so ones and the
    // scale will do.
    if (isEightToOne()) {
      results[x] = scale * sumLanes<8>(first, {pixels_[x], ones, 8}, 0);
      continue;
    }
    const int64_t entry = pixels_[x] - axis.index;
    Covered taps = {pixels_[x], axis.weights + entry, taps_};
    // Leaving the filler out keeps zero times infinity from giving NaN. The number of taps can
    // vary here, so the weight needn't be split as in fill.
    if (tile_.isFloat && taps.weights[taps_ - 1] == 0) --taps.count;  // a filler
    // Very long sums begin where the table of weights has a multiple of eight.
    const bool isVeryLong = taps_ >= (channels == 1 ? 57 : 1200);
    // The number of taps up to the next multiple of eight in the table: entry 21 has a lead of 3,
    // so the blocks begin at 24.
    const int lead = isVeryLong ? static_cast<int>(-entry & 7) : 0;
    if (channels == 1) {
      results[x] = scale * sumLanes<16>(first, taps, lead);
    } else {
      const __m128 sum = tile_.roundsProducts() ? sumPixels<true>(first, channels, taps, lead)
                                                : sumPixels<false>(first, channels, taps, lead);
      const __m128 pixel = _mm_set1_ps(scale) * sum;
      // Two channels are stored alone. With three, four floats are written and the next pixel
      // overwrites the last, so results must be done in rising order.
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
    case Shape::Fused:
      return add<Shape::Fused>(sums, results);
    case Shape::Rounded:
      return add<Shape::Rounded>(sums, results);
    case Shape::Lanes:
      return addLanes(sums, results);
  }
}

}  // namespace nuqi::resize
