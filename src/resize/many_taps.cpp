/*
 * Computes sums of many weighted taps in two passes: a row filter turns source pixels into floats
 * along a row, and a row combiner then sums such filtered rows and converts the totals to the
 * destination type. The two public functions at the end only choose template instances, by type,
 * channel count, number of taps and rounding. Float addition is not associative, so the order of
 * additions, and the choice between a fused and a separately rounded product, are part of the
 * result; regrouping a sum can change its last bits. The truncated variants sum differences from a
 * middle tap and add that tap back at the end, which presumes weights that add up to one.
 */
#include "resize/many_taps.h"

#include <array>
#include <cstring>

#include "resize/filter_row.h"

namespace nuqi::resize {
namespace {

// In truncated sums, each tap counts as its difference from the middle one, as in SumOfDifferences.
template <bool isTruncated, typename V, typename Middle>
NUQI_INLINE V centred(V tap, Middle middle) {
  if constexpr (isTruncated) return tap - middle;
  return tap;
}

// ---- Along a row -------------------------------------------------------------------------------

NUQI_INLINE __m128 lowerHalf(__m256 a) {
  return _mm256_castps256_ps128(a);
}
// Loads exactly four elements, so it may be used right up to the last tap.
template <typename T>
NUQI_INLINE __m128 loadFour(const T* elements) {
  return lowerHalf(lanes::widen<float, T>(loadBytes<4 * sizeof(T)>(elements)).floats());
}

// The group that a result of a row belongs to. It determines the summation order.
enum class Group {
  // Results before the last multiple of four in the width. Of 11 results, 0 to 7 are in Four, 8
  // and 9 in Pair, and 10 is Single.
  Four,
  Pair,   // after the last group of four
  Single  // the last of an odd number of results
};
// A value whose type carries the group, so that a lambda can deduce it as a template argument from
// an ordinary call.
template <Group group>
constexpr std::integral_constant<Group, group> in;

// Sums the taps of a single channel in lanes. The first two lanes of what it returns are still to
// be added. `rest` taps are left over from groups of eight.
template <Group group, int rest, bool isTruncated, typename T>
NUQI_INLINE __m128 sumTaps(const T* taps, const float* weights, int64_t count) {
  constexpr bool isByte = std::is_same_v<T, uint8_t>, isFloat = std::is_same_v<T, float>;
  // A multiple of eight, provided that `rest` is count % 8, which filterOf sees to.
  const int64_t eights = count - rest;
  // The left one of the two central taps: number 4 of the taps 0 to 9 when count is 10.
  const float middle = isTruncated ? static_cast<float>(loadElement(taps + count / 2 - 1)) : 0;
  const auto four = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return centred<isTruncated>(loadFour(taps + k), middle);
  };
  const auto eightAt = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return centred<isTruncated>(loadEight(taps + k), middle);
  };
  const auto addFour = [=](int64_t k, __m128 sum) NUQI_INLINE_LAMBDA {
    return fma(four(k), _mm_loadu_ps(weights + k), sum);
  };
  // Loads just two taps and two weights, so nothing beyond the last tap is read. The upper two
  // weights are zero, which leaves the upper lanes of the sum as they are, even where centring
  // makes their taps nonzero.
  const auto addLastTwo = [=](__m128 sum) NUQI_INLINE_LAMBDA {
    const T* const two = taps + count - 2;
    const __m128 last = _mm_setr_ps(loadElement(two), loadElement(two + 1), 0, 0);
    return fma(centred<isTruncated>(last, middle),
               _mm_castsi128_ps(_mm_loadu_si64(weights + count - 2)), sum);
  };
  bool hasFour = rest >= 4, hasTwo = rest % 4 == 2;
  __m128 sum;
  // Here each group of eight is folded into four lanes at once: the products of its upper four
  // taps are rounded, those of its lower four are fused onto them, and the result is added to the
  // sum. The other branch keeps eight running lanes and folds them only after the last group.
  if constexpr (isFloat || group == Group::Single) {
    const auto addEight = [=](int64_t k) NUQI_INLINE_LAMBDA {
      return addFour(k, four(k + 4) * _mm_loadu_ps(weights + k + 4));
    };
    sum = addEight(0);
    for (int64_t k = 8; k < eights; k += 8) sum += addEight(k);
  } else {
    __m256 eight = eightAt(0) * _mm256_loadu_ps(weights);
    for (int64_t k = 8; k < eights; k += 8) {
      eight = fma(eightAt(k), _mm256_loadu_ps(weights + k), eight);
    }
    __m128 lower = lowerHalf(eight), upper = _mm256_extractf128_ps(eight, 1);
    // In some cases the taps left over are added before the halves are combined.
    const bool isAllFirst = isByte && group == Group::Four && rest == 6 && count == 14;
    // A step done early clears its flag, so that the common code below does not add the same taps
    // again.
    if (hasFour && (isAllFirst || (!isByte && group == Group::Pair))) {
      lower = addFour(eights, lower), hasFour = false;
    }
    if (isAllFirst) upper = addLastTwo(upper), hasTwo = false;
    sum = lower + upper;
  }
  if (hasFour) sum = addFour(eights, sum);
  if (hasTwo && group != Group::Four) sum = addLastTwo(sum);
  // Folds lanes 2 and 3 onto lanes 0 and 1. The last two taps join before this fold for Pair and
  // Single, but after it for Four, which rounds differently.
  sum += _mm_movehl_ps(sum, sum);
  if (hasTwo && group == Group::Four) sum = addLastTwo(sum);
  // The middle goes into lane 0 alone. The caller adds lanes 0 and 1, so putting it into both
  // would count it twice.
  return isTruncated ? sum + _mm_set_ss(middle) : sum;
}

// Loads two of four neighbouring taps as floats, each in four lanes. With three channels, the last
// lane is unused, but four more bytes are read for it: after the taps or, with loadsBefore, in
// front of them.
template <int channels, int lower, int upper, bool loadsBefore, typename T>
NUQI_INLINE __m256 loadTwo(const T* taps) {
  // `inLoad` is how many whole pixels are taken from one load of 16 bytes: four of 8 bits, two of
  // 16 bits or one of floats.
  constexpr int bytes = sizeof(T), inLoad = 4 / bytes, before = loadsBefore ? 4 : 0;
  // One shuffle moves integers into their lanes and widens them to 32 bits.
  static constexpr auto places = [] {
    std::array<int8_t, 32> table{};
    for (int i = 0; i < 32; ++i) {
      const int pixel = (i < 16 ? lower : upper) % inLoad, channel = i % 16 / 4;
      // Signed elements go to the top of their 32-bit lane, so that the arithmetic shift at the
      // end extends the sign. Unsigned ones go to the bottom, below zeros.
      const int byte = std::is_signed_v<T> ? i % 4 - (4 - bytes) : i % 4;
      const bool isThere = channel < channels && byte >= 0 && byte < bytes;
      // An index of -1 makes the shuffle write a zero byte. For 8-bit elements with three
      // channels, channel 1 of pixel 1 comes from byte 1 * 3 + 1 = 4, or from byte 8 with
      // loadsBefore.
      table[i] =
          static_cast<int8_t>(isThere ? before + (pixel * channels + channel) * bytes + byte : -1);
    }
    return table;
  }();
  // Finds the load that contains a tap. With 16-bit elements, tap 3 lies in the load that starts
  // at pixel 2.
  const auto load = [=](int tap) NUQI_INLINE_LAMBDA {
    const char* const first =
        reinterpret_cast<const char*>(taps + tap / inLoad * inLoad * channels);
    return reinterpret_cast<const __m128i_u*>(first - before);
  };
  const __m256i loaded = lower / inLoad == upper / inLoad
                             ? _mm256_broadcastsi128_si256(_mm_loadu_si128(load(lower)))
                             : _mm256_loadu2_m128i(load(upper), load(lower));
  if constexpr (std::is_same_v<T, float>) {
    const __m256 floats = _mm256_castsi256_ps(loaded);
    // The element read in front lands in lane 0. The rotation moves it to the unused last lane and
    // the three channels to lanes 0 to 2.
    return loadsBefore ? _mm256_permute_ps(floats, 0x39) : floats;
  }
  const __m256i lanes = _mm256_shuffle_epi8(
      loaded, _mm256_loadu_si256(reinterpret_cast<const __m256i_u*>(places.data())));
  return _mm256_cvtepi32_ps(std::is_signed_v<T> ? _mm256_srai_epi32(lanes, 32 - 8 * bytes) : lanes);
}

// Sums the taps of a pixel. The last of an odd number of pixels has a summation order of its own.
template <int channels, bool isLast, bool isTruncated, typename T>
NUQI_INLINE __m128 sumPixel(const T* taps, const float* weights, int64_t count) {
  // Like the loop below, this needs an even number of taps, and at least eight of them: the first
  // four are read without loadsBefore, which with three channels needs further taps behind them.
  constexpr bool isByte = sizeof(T) == 1;
  // Which of four taps go into the halves of two registers.
  constexpr std::array<int, 4> at =
      channels == 3 ? std::array{0, 1, 2, 3}
      : isLast      ? std::array{0, 2, 1, 3}
      : isByte      ? std::array{1, 3, 0, 2}
                    : std::array{0, 1, 2, 3};
  const __m128 middle =
      isTruncated ? loadFour(taps + (count / 2 - 1) * channels) : _mm_setzero_ps();
  const __m256 middles = _mm256_set_m128(middle, middle);
  __m256 first = _mm256_setzero_ps(), second = first;
  const auto addFour =
      [&]<bool loadsBefore>(int64_t k, std::bool_constant<loadsBefore>) NUQI_INLINE_LAMBDA {
        const __m256 four = _mm256_broadcast_ps(reinterpret_cast<const __m128*>(weights + k));
        // Spreads one weight over the four lanes of each half. The permutation works within
        // halves, which is why all four weights are broadcast to both.
        const auto weightsOf = [=](int lower, int upper) NUQI_INLINE_LAMBDA {
          return _mm256_permutevar_ps(
              four, _mm256_setr_epi32(lower, lower, lower, lower, upper, upper, upper, upper));
        };
        const T* const pixels = taps + k * channels;
        const __m256 a = centred<isTruncated>(
                         loadTwo<channels, at[0], at[1], loadsBefore>(pixels), middles),
                     weightsA = weightsOf(at[0], at[1]);
        const __m256 b = centred<isTruncated>(
                         loadTwo<channels, at[2], at[3], loadsBefore>(pixels), middles),
                     weightsB = weightsOf(at[2], at[3]);
        // Three channels keep two running registers, fused from group to group and joined after
        // the loop. Four channels reduce each group to one register first and then add it.
        if constexpr (channels == 3) {
          first = k == 0 ? a * weightsA : fma(a, weightsA, first);
          second = k == 0 ? b * weightsB : fma(b, weightsB, second);
        } else {
          const __m256 sum = fma(a, weightsA, b * weightsB);
          first = k == 0 ? sum : first + sum;
        }
      };
  // Nothing may be read beyond the last tap. With three channels and no taps left over, the last
  // four are therefore read with loadsBefore.
  const int64_t fours = count & -4, plain = channels == 3 && fours == count ? fours - 4 : fours;
  addFour(0, std::false_type());
  for (int64_t k = 4; k < plain; k += 4) addFour(k, std::false_type());
  if (plain < fours) addFour(plain, std::true_type());
  if (channels == 3) first += second;
  __m128 sum = lowerHalf(first) + _mm256_extractf128_ps(first, 1);
  if (fours < count) {
    const T* const two = taps + fours * channels;
    // With three channels, the second pixel is elements 3 to 5. Loading from element 2 ends
    // exactly at the last one, and the rotation brings the pixel to lanes 0 to 2.
    const __m128 last = channels == 4 ? loadFour(two + 4) : _mm_permute_ps(loadFour(two + 2), 0x39);
    sum = fma(centred<isTruncated>(loadFour(two), middle), _mm_set1_ps(weights[fours]), sum);
    sum = fma(centred<isTruncated>(last, middle), _mm_set1_ps(weights[fours + 1]), sum);
  }
  if (isTruncated) return middle + sum;
  return isLast ? sum + _mm_setzero_ps() : sum;  // turns -0 into 0
}

// Computes a result with taps outside the source, where the first or the last pixel is replicated.
template <int channels, bool isTruncated, typename T>
void filterEdgePixel(const PartColumns& columns, const T* row, int64_t x, float* sums) {
  // Taps are split into three runs: `before` ones left of the first available pixel, those inside,
  // and `after` ones right of the last. With 8 taps, index 1 and a first pixel of 0, the taps
  // start at 1 + 1 - 4 = -2, so `before` is 2 and pixel 0 is used three times, twice for the
  // missing ones and once for itself.
  const Taps<>& taps = columns.taps;
  const int64_t first = taps.index[x] + 1 - taps.count / 2;
  const int64_t before = std::max<int64_t>(taps.first - first, 0);
  const int64_t after = std::max<int64_t>(first + taps.count - 1 - taps.last, 0);
  const auto valueOf = [](const T* element) { return static_cast<float>(loadElement(element)); };
  const T* const middle = row + taps.place(x, 0) * channels;
  const T* pixel = row + (first + before - taps.origin) * channels;
  const float* weight = &taps.weight(x, 0);
  float sum[channels] = {};
  // A step of 0 stays on the same pixel while the weights advance. Weights are thus consumed in
  // order across the three calls, which must not be reordered.
  const auto add = [&](int64_t count, int64_t step) {
    for (; count > 0; --count, pixel += step, ++weight) {
      for (int c = 0; c < channels; ++c) {
        const float tap = centred<isTruncated>(valueOf(pixel + c), valueOf(middle + c));
        sum[c] = std::fma(tap, *weight, sum[c]);
      }
    }
  };
  add(before, 0);
  add(taps.count - before - after, channels);
  // The inner run ends one pixel past the last one it used, so this steps back to the pixel to be
  // replicated.
  pixel -= channels;
  add(after, 0);
  for (int c = 0; c < channels; ++c) sums[c] = isTruncated ? valueOf(middle + c) + sum[c] : sum[c];
}

// Filters a row with a single channel; filterPixels does the same for several.
template <int rest, bool isTruncated, typename T>
void filterSingles(const PartColumns& columns, const T* row, float* out) {
  const Taps<>& taps = columns.taps;
  const int64_t width = columns.width, count = taps.count;
  // Shifted so that adding an index gives the first tap of that result, the same position that
  // filterPixels computes for each pixel.
  const T* const origin = row - (count / 2 - 1 + taps.origin);
  const auto sumOf =
      [=]<Group group>(int64_t x, std::integral_constant<Group, group>) NUQI_INLINE_LAMBDA {
        return sumTaps<group, rest, isTruncated>(origin + taps.index[x], &taps.weight(x, 0), count);
      };
  for (int64_t x = 0; x < width;) {
    // Four results are computed together only if the whole group keeps clear of the edges. In a
    // group cut by an edge, the inner results are computed singly below, still in the order of
    // Group::Four, so their values do not depend on where the edge lies.
    if (x % 4 == 0 && x >= columns.begin && x + 4 <= columns.end) {
      const __m128 two = _mm_movelh_ps(sumOf(x, in<Group::Four>), sumOf(x + 1, in<Group::Four>));
      const __m128 others =
          _mm_movelh_ps(sumOf(x + 2, in<Group::Four>), sumOf(x + 3, in<Group::Four>));
      _mm_storeu_ps(out + x, _mm_hadd_ps(two, others));
      x += 4;
      continue;
    }
    if (x < columns.begin || x >= columns.end) {
      filterEdgePixel<1, isTruncated>(columns, row, x, out + x);
    } else {
      const __m128 sum = x < (width & -4)   ? sumOf(x, in<Group::Four>)
                         : x < (width & -2) ? sumOf(x, in<Group::Pair>)
                                            : sumOf(x, in<Group::Single>);
      out[x] = sum[0] + sum[1];
    }
    ++x;
  }
}

template <int channels, bool isTruncated, typename T>
void filterPixels(const PartColumns& columns, const T* row, float* out) {
  const Taps<>& taps = columns.taps;
  const int64_t width = columns.width, count = taps.count;
  for (int64_t x = 0; x < width; ++x) {
    float* const sums = out + x * channels;
    if (x < columns.begin || x >= columns.end) {
      filterEdgePixel<channels, isTruncated>(columns, row, x, sums);
      continue;
    }
    const T* const first = row + (taps.index[x] + 1 - count / 2 - taps.origin) * channels;
    const float* const weights = &taps.weight(x, 0);
    // True only for the last pixel of an odd width: pixel 6 of 7. For a width of 8 the comparison
    // is with 8, which x never reaches.
    const __m128 sum =
        x == (width & -2) ? sumPixel<channels, true, isTruncated>(first, weights, count)
                          : sumPixel<channels, false, isTruncated>(first, weights, count);
    // Copies just the channels, since with three the fourth lane would spill into the next pixel
    // or past the end of the row.
    std::memcpy(sums, &sum, channels * sizeof(float));
  }
}

// ---- Down the rows -----------------------------------------------------------------------------

template <typename V>
NUQI_INLINE V repeated(float value) {
  if constexpr (std::is_same_v<V, float>) return value;
  if constexpr (!std::is_same_v<V, float>) return _mm256_set1_ps(value);
}
// Together with `repeated`, this lets sumRows be written once for single floats and for registers,
// so that both follow the same order of additions.
template <typename V>
NUQI_INLINE V elementsAt(const float* row) {
  if constexpr (std::is_same_v<V, float>) return *row;
  if constexpr (!std::is_same_v<V, float>) return _mm256_loadu_ps(row);
}

// Computes the weighted sum of all filtered rows, for one element or for eight. In the tail of a
// row, left over from groups of four, each product is rounded.
template <bool isFloat, bool isTruncated, typename V, bool isTail = false>
NUQI_INLINE V sumRows(const float* const* rows, const float* weights, int64_t count, int64_t i) {
  const V middle = isTruncated ? elementsAt<V>(rows[count / 2 - 1] + i) : V{};
  const auto tap = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return centred<isTruncated>(elementsAt<V>(rows[k] + i), middle);
  };
  const auto product = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return tap(k) * repeated<V>(weights[k]);
  };
  const auto add = [=](int64_t k, V sum) NUQI_INLINE_LAMBDA {
    return isTail ? sum + product(k) : fma(tap(k), repeated<V>(weights[k]), sum);
  };
  // Floats round every product and add them one after another, from the first row to the last, so
  // isTail makes no difference to them.
  if constexpr (isFloat) {
    V sum = {};
    for (int64_t k = 0; k < count; ++k) sum += product(k);
    return sum;
  } else {
    // Rows are added in pairs, in groups of four, and two may be left over, so the number of rows
    // must be even. With 10 rows, 0 to 3 start the sum, 4 to 7 pass through the loop, and 8 and 9
    // are added last.
    V sum = add(0, product(1)) + add(2, product(3));
    int64_t k = 4;
    for (; k + 4 <= count; k += 4) {
      const V second = add(k + 2, product(k + 3));
      // Outside the tail, rows k + 1 and k are fused onto the running sum in turn. In the tail,
      // they first form a sum of their own.
      sum = (isTail ? add(k, product(k + 1)) + sum : add(k, add(k + 1, sum))) + second;
    }
    if (k < count) sum = add(k + 1, add(k, sum));
    return isTruncated ? middle + sum : sum;
  }
}

// Sums the elements from `from` to `end`. Those from `inFours` on are the tail of the row.
template <bool isFloat, bool isTruncated>
void sumManyRows(const float* const* rows, const float* weights, int64_t taps, int64_t from,
                 int64_t end, int64_t inFours, float* sums) {
  int64_t i = from;
  // Registers stop before the tail. Of 15 elements, 0 to 7 are computed together, 8 to 11 singly
  // but still fused, and 12 to 14 as the tail. The aligned store needs `sums` to be aligned to 32
  // bytes.
  for (; i + 8 <= std::min(end, inFours); i += 8) {
    _mm256_store_ps(sums + i - from, sumRows<isFloat, isTruncated, __m256>(rows, weights, taps, i));
  }
  for (; i < end; ++i) {
    sums[i - from] =
        i < inFours ? sumRows<isFloat, isTruncated, float>(rows, weights, taps, i)
                    : sumRows<isFloat, isTruncated, float, true>(rows, weights, taps, i);
  }
}

// Works in blocks, so that the sums fit into a small array on the stack. The tail is determined
// from the whole row and not from the block: with 258 elements, the second block holds only 256
// and 257, both of the tail. The block size has to stay a multiple of eight, or block boundaries
// would break up registers and groups of four.
template <typename T, bool isTruncated>
void combineManyRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                     int64_t elements) {
  constexpr int64_t maxSums = 256;
  alignas(32) float sums[maxSums];
  for (int64_t from = 0; from < elements; from += maxSums) {
    const int64_t end = std::min(from + maxSums, elements);
    sumManyRows<std::is_same_v<T, float>, isTruncated>(
        filtered, &rows.weight(y, 0), rows.count, from, end, elements & -4, sums);
    const auto kernel = [](Register<float> sum) NUQI_INLINE_LAMBDA {
      return toStored<T, isTruncated>(sum.floats());
    };
    convertRow(dst + from, end - from, kernel, static_cast<const float*>(sums));
  }
}

// For a single channel, the taps left over from groups of eight become a template argument; the
// default case stands for 6, as the number of taps is even. The filters for several channels work
// out their remainder at run time. A channel count other than 1 or 3 gets the filter for four.
template <bool isTruncated, typename T>
RowFilter<T> filterOf(int channels, int taps) {
  if (channels != 1) {
    return channels == 3 ? filterPixels<3, isTruncated, T> : filterPixels<4, isTruncated, T>;
  }
  switch (taps % 8) {
    case 0:
      return filterSingles<0, isTruncated, T>;
    case 2:
      return filterSingles<2, isTruncated, T>;
    case 4:
      return filterSingles<4, isTruncated, T>;
    default:
      return filterSingles<6, isTruncated, T>;
  }
}

}  // namespace

// For floats, isTruncated is ignored, and `if constexpr` keeps truncating filters from being
// instantiated for them.
template <typename T>
RowFilter<T> filterOfManyTaps(int channels, int taps, bool isTruncated) {
  if constexpr (std::is_integral_v<T>) {
    if (isTruncated) return filterOf<true, T>(channels, taps);
  }
  return filterOf<false, T>(channels, taps);
}
template <typename T>
RowCombiner<T> combinerOfManyTaps(bool isTruncated) {
  if constexpr (std::is_integral_v<T>) {
    if (isTruncated) return combineManyRows<T, true>;
  }
  return combineManyRows<T, false>;
}

// The templates are defined in this source file, so other sources can link only to the types
// instantiated here. A new element type needs a line of its own below.
#define FOR_TYPE(T)                                       \
  template RowFilter<T> filterOfManyTaps(int, int, bool); \
  template RowCombiner<T> combinerOfManyTaps(bool);
FOR_TYPE(uint8_t)
FOR_TYPE(uint16_t)
FOR_TYPE(int16_t)
FOR_TYPE(float)

}  // namespace nuqi::resize
