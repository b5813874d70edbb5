// The two passes of a resize with weights: every source row is filtered along its columns once, and
// each row of results is put together out of a few filtered rows.
#pragma once

#include <algorithm>
#include <span>
#include <utility>

#include "core/convert_loop.h"
#include "resize/sums.h"
#include "resize/tile.h"

namespace nuqi::resize {

// The taps of results along an axis, from some result on.
template <typename Weight = float>
struct Taps {
  const int32_t* index;   // as in Axis, in rising or falling order
  const Weight* weights;  // of the first tap; of two taps, only the second one's is used
  int64_t tapStep;        // from the weight of a tap to that of the next
  int64_t resultStep;     // and to that of the next result

  int64_t origin;       // the pixel that the source pointer points to
  int64_t first, last;  // those that exist; what lies beyond repeats them

  Taps(const Axis& axis, int64_t sourceOrigin, bool isLowInMemory, bool isHighInMemory)
      : index(axis.index),
        weights(static_cast<const Weight*>(axis.fractions)),
        tapStep(0),
        resultStep(1),
        origin(sourceOrigin),
        first(isLowInMemory ? -everywhere : 0),
        last(isHighInMemory ? everywhere : axis.srcSize - 1) {
    if constexpr (std::is_same_v<Weight, float>) {
      if (axis.weights == nullptr) return;
      weights = axis.weights;
      tapStep = &axis.weight(0, 1) - weights, resultStep = &axis.weight(1, 0) - weights;
    }
  }
  Taps from(int64_t result) const {
    Taps taps = *this;
    taps.index += result, taps.weights += result * resultStep;
    return taps;
  }
  const Weight& weight(int64_t result, int64_t tap) const {
    return weights[result * resultStep + tap * tapStep];
  }
  // The place of a pixel that lies this far from a result's index, counted from the origin.
  NUQI_INLINE int64_t place(int64_t result, int64_t offset) const {
    return std::clamp(index[result] + offset, first, last) - origin;
  }

 private:
  static constexpr int64_t everywhere = int64_t{1} << 40;
};

// A ring of filtered rows. Each keeps its place until another one needs it.
template <typename Element>
class RowRing {
 public:
  RowRing(Element* memory, int64_t step, int64_t count)
      : memory_(memory), step_(step), count_(count) {}

  // Brings in the rows from begin to end, no more than there are places, and calls filter(y, row)
  // for those that aren't there yet. The first of all may be -count.
  template <typename Filter>
  void hold(int64_t begin, int64_t end, Filter filter) {
    for (int64_t y = begin; y < end; ++y) {
      if (y < begin_ || y >= end_) filter(y, row(y));
    }
    begin_ = begin, end_ = end;
  }

  Element* row(int64_t y) const { return memory_ + (y + count_) % count_ * step_; }

 private:
  Element* memory_;
  int64_t step_, count_, begin_ = 0, end_ = 0;
};

// Room for filtered rows. Long ones begin as far from a cache line as the results do, so that both
// can be loaded and stored without crossing one.
constexpr int64_t longRow = 1024;
template <typename Element, typename T>
RowRing<Element> ringFor(const T* results, int64_t elements, int64_t count, BufferAreas& areas) {
  constexpr int64_t line = 64 / sizeof(Element);
  if (elements < longRow) return {areas.take<Element>(elements * count), elements, count};
  const int64_t step = (elements + line - 1) & -line;
  const int64_t lead = reinterpret_cast<intptr_t>(results) / int64_t{sizeof(T)} % line;
  return {areas.take<Element>(step * count + line, 64) + lead, step, count};
}

// One row of results out of filtered rows.
template <typename T, typename Kernel, typename... Elements>
NUQI_INLINE void storeRow(T* results, int64_t count, Kernel kernel, const Elements*... rows) {
  const int64_t lead = (-reinterpret_cast<intptr_t>(results) & 31) / int64_t{sizeof(T)};
  if (count < longRow || lead == 0) return convertRow(results, count, kernel, rows...);
  convertRow(results, Register<T>::count, kernel, rows...);
  convertRow(results + lead, count - lead, kernel, (rows + lead)...);
}

// ---- Along a row -------------------------------------------------------------------------------

// The columns of a part: the taps of its results, and which results, from begin to end, have none
// outside the source.
struct Columns {
  Taps<> taps;
  int64_t width, begin, end;

  Columns(const Taps<>& columnTaps, int64_t partWidth, int64_t tapCount)
      : taps(columnTaps), width(partWidth), begin(0), end(partWidth) {
    const auto isInside = [&](int64_t x) {
      const int64_t first = taps.index[x] - (tapCount / 2 - 1);
      return first >= taps.first && first + tapCount - 1 <= taps.last;
    };
    while (begin < width && !isInside(begin)) ++begin;
    while (end > begin && !isInside(end - 1)) --end;
  }
};

template <typename T>
NUQI_INLINE __m256 loadEight(const T* elements) {
  return lanes::widen<float, T>(lanes::load<8 * sizeof(T)>(elements)).floats();
}

template <int channels, int taps, bool isLeftOver, typename Sums, typename T>
void filterPixel(const Columns& columns, const T* row, int64_t x, float* out) {
  for (int c = 0; c < channels; ++c) {
    Products<float, taps> s;
    for (int k = 0; k < taps; ++k) {
      const int64_t pixel = columns.taps.place(x, k - (taps / 2 - 1));
      s.tap[k] = static_cast<float>(loadElement(row + pixel * channels + c));
      s.weight[k] = columns.taps.weight(x, k);
    }
    float& sum = out[x * channels + c];
    if constexpr (isLeftOver) {
      sum = Sums::alongLeftOver(s);
    } else {
      sum = Sums::along(s);
    }
  }
}

// A value for each element of eight, out of one for each pixel.
template <int channels, typename V>
NUQI_INLINE Register<V> forEachChannel(const V* values) {
  if constexpr (channels == 1) return Register<V>::load(values);
  const __m256i four = lanes::load<16>(values);
  return {_mm256_permutevar8x32_epi32(four, _mm256_setr_epi32(0, 0, 1, 1, 2, 2, 3, 3))};
}

// Eight elements of pixels with one or two channels at a time, without taps outside the source.
// Returns the first pixel that is not done.
template <int channels, int taps, typename Sums, typename T>
int64_t filterEights(const Columns& columns, const T* row, float* out) {
  constexpr int pixels = 8 / channels;
  const int64_t begin = columns.begin, end = columns.end;
  if (end - begin < pixels) return begin;
  const int32_t* const index = columns.taps.index;
  const float* const weights = columns.taps.weights;
  const int64_t tapStep = columns.taps.tapStep;
  // Where among these results the first and the last pixel are found.
  const int64_t near = index[begin] <= index[end - 1] ? 0 : pixels - 1, far = pixels - 1 - near;
  const int64_t lastFrom = std::max(index[begin], index[end - 1]) - (pixels - 1);
  if (lastFrom < std::min(index[begin], index[end - 1])) return begin;
  row -= (columns.taps.origin + (taps / 2 - 1)) * channels;
  // The element of a pixel's first channel, less that of the pixel `from`, and the channel.
  const auto placesFrom = [=](int64_t x, int64_t from) NUQI_INLINE_LAMBDA {
    const __m256i pixel = _mm256_sub_epi32(forEachChannel<channels>(index + x).bits,
                                           _mm256_set1_epi32(static_cast<int>(from)));
    if constexpr (channels == 1) return pixel;
    return _mm256_add_epi32(_mm256_add_epi32(pixel, pixel),
                            _mm256_setr_epi32(0, 1, 0, 1, 0, 1, 0, 1));
  };
  for (int64_t group = begin; group < end; group += pixels) {
    const int64_t x = std::min(group, end - pixels);
    // Each tap is picked out of eight neighbouring elements, and out of the next eight where the
    // image is reduced.
    int64_t from = std::min<int64_t>(index[x + near], lastFrom);
    __m256i places = placesFrom(x, from);
    Products<__m256, taps> s;
    for (int k = 0; k < taps; ++k) {
      s.tap[k] = _mm256_permutevar8x32_ps(loadEight(row + (from + k) * channels), places);
      s.weight[k] = forEachChannel<channels>(weights + k * tapStep + x).floats();
    }
    while (index[x + far] - from > pixels - 1) {
      from = std::min(from + pixels, lastFrom);
      places = placesFrom(x, from);
      for (int k = 0; k < taps; ++k) {
        const __m256 others =
            _mm256_permutevar8x32_ps(loadEight(row + (from + k) * channels), places);
        s.tap[k] = _mm256_blendv_ps(others, s.tap[k], _mm256_castsi256_ps(places));
      }
    }
    _mm256_storeu_ps(out + x * channels, Sums::along(s));
  }
  return end;
}

// Four elements from each of two places.
template <typename T>
NUQI_INLINE __m256 loadFours(const T* first, const T* second) {
  constexpr int bytes = 4 * sizeof(T);
  const __m128i a = _mm256_castsi256_si128(lanes::load<bytes>(first));
  const __m128i b = _mm256_castsi256_si128(lanes::load<bytes>(second));
  const __m256i both = bytes == 16  ? _mm256_set_m128i(b, a)
                       : bytes == 8 ? _mm256_castsi128_si256(_mm_unpacklo_epi64(a, b))
                                    : _mm256_castsi128_si256(_mm_unpacklo_epi32(a, b));
  return lanes::widen<float, T>(both).floats();
}

// One tap of two results with several channels. Of three channels, the fourth element belongs to
// the next tap; behind the last one, nothing may be read.
template <int channels, typename T>
NUQI_INLINE __m256 loadPair(const T* first, const T* second, int64_t tap, bool isLast) {
  const int64_t place = tap * channels;
  if (channels == 4 || !isLast) return loadFours(first + place, second + place);
  return _mm256_permute_ps(loadFours(first + place - 1, second + place - 1), 0x39);
}

// Two pixels with several channels at a time.
template <int channels, int taps, typename Sums, typename T>
int64_t filterPairs(const Columns& columns, const T* row, float* out) {
  // A pair with three channels writes one element more.
  const int64_t end = std::min(columns.end, channels == 3 ? columns.width - 1 : columns.width);
  row -= (columns.taps.origin + (taps / 2 - 1)) * channels;
  const int32_t* const index = columns.taps.index;
  const float* const weights = columns.taps.weights;
  const int64_t tapStep = columns.taps.tapStep;
  int64_t x = columns.begin;
  for (; x + 2 <= end; x += 2) {
    const T* const first = row + index[x] * int64_t{channels};
    const T* const second = row + index[x + 1] * int64_t{channels};
    Products<__m256, taps> s;
    for (int k = 0; k < taps; ++k) {
      s.tap[k] = loadPair<channels>(first, second, k, k == taps - 1);
      const __m256d both =
          _mm256_broadcast_sd(reinterpret_cast<const double*>(weights + k * tapStep + x));
      s.weight[k] =
          _mm256_permutevar_ps(_mm256_castpd_ps(both), _mm256_setr_epi32(0, 0, 0, 0, 1, 1, 1, 1));
    }
    const __m256 sum = Sums::along(s);
    _mm_storeu_ps(out + x * channels, _mm256_castps256_ps128(sum));
    _mm_storeu_ps(out + (x + 1) * channels, _mm256_extractf128_ps(sum, 1));
  }
  return x;
}

// Filters a row of T into a row of floats.
template <int channels, int taps, typename Sums, typename T>
void filterRow(const Columns& columns, const T* row, float* out) {
  int64_t done;
  if constexpr (channels <= 2) {
    done = filterEights<channels, taps, Sums>(columns, row, out);
  } else {
    done = filterPairs<channels, taps, Sums>(columns, row, out);
  }
  for (int64_t x = 0; x < columns.begin; ++x) {
    filterPixel<channels, taps, false, Sums>(columns, row, x, out);
  }
  for (int64_t x = done; x < columns.width; ++x) {
    filterPixel<channels, taps, false, Sums>(columns, row, x, out);
  }
  if constexpr (Sums::pixelsInGroup > 1) {
    for (int64_t x = columns.width & -Sums::pixelsInGroup; x < columns.width; ++x) {
      filterPixel<channels, taps, true, Sums>(columns, row, x, out);
    }
  }
}

// ---- Down the rows -----------------------------------------------------------------------------

enum class Rounding {
  Current,  // as the caller's thread rounds
  TowardZero
};

// What convertRow has to be given to store sums of floats as T.
template <typename T, Rounding rounding>
NUQI_INLINE auto toStored(__m256 sum) {
  if constexpr (std::is_integral_v<T> && rounding == Rounding::Current) {
    return roundFloats<nuqRoundNearestEven>(sum);
  } else {
    return toRegister(sum);
  }
}

template <size_t>
using Floats = Register<float>;

// The elements of one row of results from some element on, out of filtered rows of as many
// elements.
template <Rounding rounding, typename T, int taps, typename Add, size_t... k>
NUQI_INLINE void combineFrom(int64_t first, T* dst, int64_t count, const float* const* rows,
                             const Products<__m256, taps>& weighted, Add add,
                             std::index_sequence<k...>) {
  const auto kernel = [=](Floats<k>... elements) NUQI_INLINE_LAMBDA {
    Products<__m256, taps> products = weighted;
    ((products.tap[k] = elements.floats()), ...);
    return toStored<T, rounding>(add(products));
  };
  storeRow(dst + first, count - first, kernel, rows[k] + first...);
}

template <int taps, typename Sums, Rounding rounding = Rounding::Current, typename T>
void combineRows(T* dst, int64_t count, const float* const* rows, const Taps<>& weights,
                 int64_t y) {
  constexpr std::make_index_sequence<taps> all;
  Products<__m256, taps> weighted = {};
  for (int k = 0; k < taps; ++k) weighted.weight[k] = _mm256_set1_ps(weights.weight(y, k));
  const auto add = [](const auto& s) NUQI_INLINE_LAMBDA { return Sums::down(s); };
  combineFrom<rounding>(0, dst, count, rows, weighted, add, all);
  if constexpr (Sums::elementsInGroup > 1) {
    const auto addLeftOver = [](const auto& s) NUQI_INLINE_LAMBDA { return Sums::downLeftOver(s); };
    const int64_t first = count & -Sums::elementsInGroup;
    if (first < count) combineFrom<rounding>(first, dst, count, rows, weighted, addLeftOver, all);
  }
}

// Makes rows of results out of as many filtered rows each: filter(source row, filtered row) makes
// one of these, and combine(y) a row of results out of those in `held`.
template <typename Element, typename Weight, typename Filter, typename Combine>
void resizeRows(const Taps<Weight>& rows, int64_t height, RowRing<Element> ring,
                std::span<const Element*> held, Filter filter, Combine combine) {
  const int64_t taps = static_cast<int64_t>(held.size()), before = taps / 2 - 1;
  for (int64_t y = 0; y < height; ++y) {
    ring.hold(rows.place(y, -before), rows.place(y, taps / 2) + 1, filter);
    for (int64_t k = 0; k < taps; ++k) held[k] = ring.row(rows.place(y, k - before));
    combine(y);
  }
}

// The results of a rectangle, through rows of floats.
template <int channels, int taps, typename Sums, typename T>
void resizePart(Image<const T> src, Image<T> dst, const Region& part, const Taps<>& columns,
                const Taps<>& rows, BufferAreas areas) {
  const int64_t elements = part.width * channels;
  const Columns partColumns(columns, part.width, taps);
  const float* held[taps];
  resizeRows<float>(
      rows, part.height, ringFor<float>(dst.pixels, elements, taps, areas), held,
      [&](int64_t y, float* filtered) {
        filterRow<channels, taps, Sums>(partColumns, src.row(y), filtered);
      },
      [&](int64_t y) { combineRows<taps, Sums>(dst.row(y), elements, held, rows, y); });
}

template <typename Weight, typename T>
Taps<Weight> columnsOf(const Tile<T>& tile) {
  const Taps<Weight> all(tile.spec.x, tile.source.x, tile.isInMemory(nuqBorderInMemoryLeft),
                         tile.isInMemory(nuqBorderInMemoryRight));
  return all.from(tile.place.x);
}
template <typename Weight, typename T>
Taps<Weight> rowsOf(const Tile<T>& tile) {
  const Taps<Weight> all(tile.spec.y, tile.source.y, tile.isInMemory(nuqBorderInMemoryTop),
                         tile.isInMemory(nuqBorderInMemoryBottom));
  return all.from(tile.place.y);
}

// A whole tile, whose parts differ in the order of their sums.
template <typename T, int channels, int taps>
void resizeSeparably(const Tile<T>& tile) {
  const auto resize = [&]<typename Sums>(const NuqRectL& part, Sums) {
    resizePart<channels, taps, Sums>(tile.src, tile.dstAt(part, channels),
                                     {part.width, part.height}, columnsOf<float>(tile).from(part.x),
                                     rowsOf<float>(tile).from(part.y),
                                     BufferAreas(tile.buffer, Spec::alignment));
  };
  splitTile(
      tile, [&](const NuqRectL& part) { resize(part, EdgeSums<T, channels, taps>()); },
      [&](const NuqRectL& part) { resize(part, InnerSums<T, channels, taps>()); });
}

}  // namespace nuqi::resize
