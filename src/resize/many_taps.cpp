#include "resize/many_taps.h"

#include <array>
#include <cstring>

#include "resize/filter_row.h"

namespace nuqi::resize {
namespace {

// Of what is cut off, taps count as what they differ from the one in the middle, as in FromMiddle.
template <bool isCut, typename V, typename Middle>
NUQI_INLINE V counted(V tap, Middle middle) {
  if constexpr (isCut) return tap - middle;
  return tap;
}

// ---- Along a row -------------------------------------------------------------------------------

NUQI_INLINE __m128 lowerHalf(__m256 a) {
  return _mm256_castps256_ps128(a);
}
template <typename T>
NUQI_INLINE __m128 loadFour(const T* elements) {
  return lowerHalf(lanes::widen<float, T>(lanes::load<4 * sizeof(T)>(elements)).floats());
}

// Results of a row in groups: the order of a sum depends on them.
enum class Group {
  Four,
  Pair,   // behind the last group of four
  Single  // the last of an odd number
};
template <Group group>
constexpr std::integral_constant<Group, group> in;

// Eight and more taps of a single channel are added up in lanes. The first two of them are left to
// be added. `rest` taps are left over from groups of eight.
template <Group group, int rest, bool isCut, typename T>
NUQI_INLINE __m128 sumTaps(const T* taps, const float* weights, int64_t count) {
  constexpr bool isByte = std::is_same_v<T, uint8_t>, isFloat = std::is_same_v<T, float>;
  const int64_t eights = count - rest;
  const float middle = isCut ? static_cast<float>(loadElement(taps + count / 2 - 1)) : 0;
  const auto four = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return counted<isCut>(loadFour(taps + k), middle);
  };
  const auto eightAt = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return counted<isCut>(loadEight(taps + k), middle);
  };
  const auto addFour = [=](int64_t k, __m128 sum) NUQI_INLINE_LAMBDA {
    return _mm_fmadd_ps(four(k), _mm_loadu_ps(weights + k), sum);
  };
  const auto addLastTwo = [=](__m128 sum) NUQI_INLINE_LAMBDA {
    const T* const two = taps + count - 2;
    const __m128 last = _mm_setr_ps(loadElement(two), loadElement(two + 1), 0, 0);
    return _mm_fmadd_ps(
        counted<isCut>(last, middle), _mm_castsi128_ps(_mm_loadu_si64(weights + count - 2)), sum);
  };
  bool hasFour = rest >= 4, hasTwo = rest % 4 == 2;
  __m128 sum;
  if constexpr (isFloat || group == Group::Single) {
    const auto addEight = [=](int64_t k) NUQI_INLINE_LAMBDA {
      return addFour(k, four(k + 4) * _mm_loadu_ps(weights + k + 4));
    };
    sum = addEight(0);
    for (int64_t k = 8; k < eights; k += 8) sum += addEight(k);
  } else {
    __m256 eight = eightAt(0) * _mm256_loadu_ps(weights);
    for (int64_t k = 8; k < eights; k += 8) {
      eight = _mm256_fmadd_ps(eightAt(k), _mm256_loadu_ps(weights + k), eight);
    }
    __m128 lower = lowerHalf(eight), upper = _mm256_extractf128_ps(eight, 1);
    // In some cases what is left of the taps comes first.
    const bool isAllFirst = isByte && group == Group::Four && rest == 6 && count == 14;
    if (hasFour && (isAllFirst || (!isByte && group == Group::Pair))) {
      lower = addFour(eights, lower), hasFour = false;
    }
    if (isAllFirst) upper = addLastTwo(upper), hasTwo = false;
    sum = lower + upper;
  }
  if (hasFour) sum = addFour(eights, sum);
  if (hasTwo && group != Group::Four) sum = addLastTwo(sum);
  sum += _mm_movehl_ps(sum, sum);
  if (hasTwo && group == Group::Four) sum = addLastTwo(sum);
  return isCut ? sum + _mm_set_ss(middle) : sum;
}

// Two of four neighbouring taps as floats. Pixels of three channels have four lanes, too, the last
// of which doesn't matter: four bytes more are loaded for it, behind the taps or in front of them.
template <int channels, int lower, int upper, bool loadsBefore, typename T>
NUQI_INLINE __m256 loadTwo(const T* taps) {
  constexpr int bytes = sizeof(T), inLoad = 4 / bytes, before = loadsBefore ? 4 : 0;
  // Integers are made as wide as floats by the shuffle that puts them in their places.
  static constexpr auto places = [] {
    std::array<int8_t, 32> table{};
    for (int i = 0; i < 32; ++i) {
      const int pixel = (i < 16 ? lower : upper) % inLoad, channel = i % 16 / 4;
      const int byte = std::is_signed_v<T> ? i % 4 - (4 - bytes) : i % 4;
      const bool isThere = channel < channels && byte >= 0 && byte < bytes;
      table[i] =
          static_cast<int8_t>(isThere ? before + (pixel * channels + channel) * bytes + byte : -1);
    }
    return table;
  }();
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
    return loadsBefore ? _mm256_permute_ps(floats, 0x39) : floats;
  }
  const __m256i lanes = _mm256_shuffle_epi8(
      loaded, _mm256_loadu_si256(reinterpret_cast<const __m256i_u*>(places.data())));
  return _mm256_cvtepi32_ps(std::is_signed_v<T> ? _mm256_srai_epi32(lanes, 32 - 8 * bytes) : lanes);
}

// The sum of a pixel's taps. The last of an odd number of pixels has its own order.
template <int channels, bool isLast, bool isCut, typename T>
NUQI_INLINE __m128 sumPixel(const T* taps, const float* weights, int64_t count) {
  constexpr bool isByte = sizeof(T) == 1;
  // Which of four taps stand in the halves of two registers.
  constexpr std::array<int, 4> at =
      channels == 3 ? std::array{0, 1, 2, 3}
      : isLast      ? std::array{0, 2, 1, 3}
      : isByte      ? std::array{1, 3, 0, 2}
                    : std::array{0, 1, 2, 3};
  const __m128 middle = isCut ? loadFour(taps + (count / 2 - 1) * channels) : _mm_setzero_ps();
  const __m256 middles = _mm256_set_m128(middle, middle);
  __m256 first = _mm256_setzero_ps(), second = first;
  const auto addFour = [&]<bool loadsBefore>(
                           int64_t k, std::bool_constant<loadsBefore>) NUQI_INLINE_LAMBDA {
    const __m256 four = _mm256_broadcast_ps(reinterpret_cast<const __m128*>(weights + k));
    const auto weightsOf = [=](int lower, int upper) NUQI_INLINE_LAMBDA {
      return _mm256_permutevar_ps(
          four, _mm256_setr_epi32(lower, lower, lower, lower, upper, upper, upper, upper));
    };
    const T* const pixels = taps + k * channels;
    const __m256 a = counted<isCut>(loadTwo<channels, at[0], at[1], loadsBefore>(pixels), middles),
                 weightsA = weightsOf(at[0], at[1]);
    const __m256 b = counted<isCut>(loadTwo<channels, at[2], at[3], loadsBefore>(pixels), middles),
                 weightsB = weightsOf(at[2], at[3]);
    if constexpr (channels == 3) {
      first = k == 0 ? a * weightsA : _mm256_fmadd_ps(a, weightsA, first);
      second = k == 0 ? b * weightsB : _mm256_fmadd_ps(b, weightsB, second);
    } else {
      const __m256 sum = _mm256_fmadd_ps(a, weightsA, b * weightsB);
      first = k == 0 ? sum : first + sum;
    }
  };
  // Nothing is read behind the last tap.
  const int64_t fours = count & -4, plain = channels == 3 && fours == count ? fours - 4 : fours;
  addFour(0, std::false_type());
  for (int64_t k = 4; k < plain; k += 4) addFour(k, std::false_type());
  if (plain < fours) addFour(plain, std::true_type());
  if (channels == 3) first += second;
  __m128 sum = lowerHalf(first) + _mm256_extractf128_ps(first, 1);
  if (fours < count) {
    const T* const two = taps + fours * channels;
    const __m128 last = channels == 4 ? loadFour(two + 4) : _mm_permute_ps(loadFour(two + 2), 0x39);
    sum = _mm_fmadd_ps(counted<isCut>(loadFour(two), middle), _mm_set1_ps(weights[fours]), sum);
    sum = _mm_fmadd_ps(counted<isCut>(last, middle), _mm_set1_ps(weights[fours + 1]), sum);
  }
  if (isCut) return middle + sum;
  return isLast ? sum + _mm_setzero_ps() : sum;  // which has no negative zeros
}

// A result with taps outside the source: the first pixel stands for those before it, too, and the
// last one for those behind it.
template <int channels, bool isCut, typename T>
void filterOutside(const PartColumns& columns, const T* row, int64_t x, float* sums) {
  const Taps<>& taps = columns.taps;
  const int64_t first = taps.index[x] + 1 - taps.count / 2;
  const int64_t before = std::max<int64_t>(taps.first - first, 0);
  const int64_t behind = std::max<int64_t>(first + taps.count - 1 - taps.last, 0);
  const auto valueOf = [](const T* element) { return static_cast<float>(loadElement(element)); };
  const T* const middle = row + taps.place(x, 0) * channels;
  const T* pixel = row + (first + before - taps.origin) * channels;
  const float* weight = &taps.weight(x, 0);
  float sum[channels] = {};
  const auto add = [&](int64_t count, int64_t step) {
    for (; count > 0; --count, pixel += step, ++weight) {
      for (int c = 0; c < channels; ++c) {
        const float tap = counted<isCut>(valueOf(pixel + c), valueOf(middle + c));
        sum[c] = std::fma(tap, *weight, sum[c]);
      }
    }
  };
  add(before, 0);
  add(taps.count - before - behind, channels);
  pixel -= channels;
  add(behind, 0);
  for (int c = 0; c < channels; ++c) sums[c] = isCut ? valueOf(middle + c) + sum[c] : sum[c];
}

// Rows of a single channel, and of several.
template <int rest, bool isCut, typename T>
void filterSingles(const PartColumns& columns, const T* row, float* out) {
  const Taps<>& taps = columns.taps;
  const int64_t width = columns.width, count = taps.count;
  const T* const origin = row - (count / 2 - 1 + taps.origin);
  const auto sumOf =
      [=]<Group group>(int64_t x, std::integral_constant<Group, group>) NUQI_INLINE_LAMBDA {
        return sumTaps<group, rest, isCut>(origin + taps.index[x], &taps.weight(x, 0), count);
      };
  for (int64_t x = 0; x < width;) {
    if (x % 4 == 0 && x >= columns.begin && x + 4 <= columns.end) {
      const __m128 two = _mm_movelh_ps(sumOf(x, in<Group::Four>), sumOf(x + 1, in<Group::Four>));
      const __m128 others =
          _mm_movelh_ps(sumOf(x + 2, in<Group::Four>), sumOf(x + 3, in<Group::Four>));
      _mm_storeu_ps(out + x, _mm_hadd_ps(two, others));
      x += 4;
      continue;
    }
    if (x < columns.begin || x >= columns.end) {
      filterOutside<1, isCut>(columns, row, x, out + x);
    } else {
      const __m128 sum = x < (width & -4)   ? sumOf(x, in<Group::Four>)
                         : x < (width & -2) ? sumOf(x, in<Group::Pair>)
                                            : sumOf(x, in<Group::Single>);
      out[x] = sum[0] + sum[1];
    }
    ++x;
  }
}

template <int channels, bool isCut, typename T>
void filterPixels(const PartColumns& columns, const T* row, float* out) {
  const Taps<>& taps = columns.taps;
  const int64_t width = columns.width, count = taps.count;
  for (int64_t x = 0; x < width; ++x) {
    float* const sums = out + x * channels;
    if (x < columns.begin || x >= columns.end) {
      filterOutside<channels, isCut>(columns, row, x, sums);
      continue;
    }
    const T* const first = row + (taps.index[x] + 1 - count / 2 - taps.origin) * channels;
    const float* const weights = &taps.weight(x, 0);
    const __m128 sum = x == (width & -2) ? sumPixel<channels, true, isCut>(first, weights, count)
                                         : sumPixel<channels, false, isCut>(first, weights, count);
    std::memcpy(sums, &sum, channels * sizeof(float));
  }
}

// ---- Down the rows -----------------------------------------------------------------------------

template <typename V>
NUQI_INLINE V repeated(float value) {
  if constexpr (std::is_same_v<V, float>) return value;
  if constexpr (!std::is_same_v<V, float>) return _mm256_set1_ps(value);
}
template <typename V>
NUQI_INLINE V elementsAt(const float* row) {
  if constexpr (std::is_same_v<V, float>) return *row;
  if constexpr (!std::is_same_v<V, float>) return _mm256_loadu_ps(row);
}

// One element, or eight. The elements left over from groups of four round every product.
template <bool isFloat, bool isCut, typename V, bool isLeftOver = false>
NUQI_INLINE V sumRows(const float* const* rows, const float* weights, int64_t count, int64_t i) {
  const V middle = isCut ? elementsAt<V>(rows[count / 2 - 1] + i) : V{};
  const auto tap = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return counted<isCut>(elementsAt<V>(rows[k] + i), middle);
  };
  const auto product = [=](int64_t k) NUQI_INLINE_LAMBDA {
    return tap(k) * repeated<V>(weights[k]);
  };
  const auto add = [=](int64_t k, V sum) NUQI_INLINE_LAMBDA {
    return isLeftOver ? sum + product(k) : fma(tap(k), repeated<V>(weights[k]), sum);
  };
  if constexpr (isFloat) {
    V sum = {};
    for (int64_t k = 0; k < count; ++k) sum += product(k);
    return sum;
  } else {
    V sum = add(0, product(1)) + add(2, product(3));
    int64_t k = 4;
    for (; k + 4 <= count; k += 4) {
      const V second = add(k + 2, product(k + 3));
      sum = (isLeftOver ? add(k, product(k + 1)) + sum : add(k, add(k + 1, sum))) + second;
    }
    if (k < count) sum = add(k + 1, add(k, sum));
    return isCut ? middle + sum : sum;
  }
}

// Sums of the elements from `from` to `end`. Behind `inFours` they are left over.
template <bool isFloat, bool isCut>
void sumManyRows(const float* const* rows, const float* weights, int64_t taps, int64_t from,
                 int64_t end, int64_t inFours, float* sums) {
  int64_t i = from;
  for (; i + 8 <= std::min(end, inFours); i += 8) {
    _mm256_store_ps(sums + i - from, sumRows<isFloat, isCut, __m256>(rows, weights, taps, i));
  }
  for (; i < end; ++i) {
    sums[i - from] = i < inFours ? sumRows<isFloat, isCut, float>(rows, weights, taps, i)
                                 : sumRows<isFloat, isCut, float, true>(rows, weights, taps, i);
  }
}

template <typename T, bool isCut>
void combineManyRows(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                     int64_t elements) {
  constexpr int64_t most = 256;
  alignas(32) float sums[most];
  for (int64_t from = 0; from < elements; from += most) {
    const int64_t end = std::min(from + most, elements);
    sumManyRows<std::is_same_v<T, float>, isCut>(
        filtered, &rows.weight(y, 0), rows.count, from, end, elements & -4, sums);
    const auto kernel = [](Register<float> sum) NUQI_INLINE_LAMBDA {
      return toStored<T, isCut>(sum.floats());
    };
    convertRow(dst + from, end - from, kernel, static_cast<const float*>(sums));
  }
}

template <bool isCut, typename T>
RowFilter<T> filterOf(int channels, int taps) {
  if (channels != 1) return channels == 3 ? filterPixels<3, isCut, T> : filterPixels<4, isCut, T>;
  switch (taps % 8) {
    case 0:
      return filterSingles<0, isCut, T>;
    case 2:
      return filterSingles<2, isCut, T>;
    case 4:
      return filterSingles<4, isCut, T>;
    default:
      return filterSingles<6, isCut, T>;
  }
}

}  // namespace

template <typename T>
RowFilter<T> filterOfManyTaps(int channels, int taps, bool isCut) {
  if constexpr (std::is_integral_v<T>) {
    if (isCut) return filterOf<true, T>(channels, taps);
  }
  return filterOf<false, T>(channels, taps);
}
template <typename T>
RowCombiner<T> combinerOfManyTaps(bool isCut) {
  if constexpr (std::is_integral_v<T>) {
    if (isCut) return combineManyRows<T, true>;
  }
  return combineManyRows<T, false>;
}

#define FOR_TYPE(T)                                       \
  template RowFilter<T> filterOfManyTaps(int, int, bool); \
  template RowCombiner<T> combinerOfManyTaps(bool);
FOR_TYPE(uint8_t)
FOR_TYPE(uint16_t)
FOR_TYPE(int16_t)
FOR_TYPE(float)

}  // namespace nuqi::resize
