// The two passes of a resize with weights: every source row is filtered along its columns once, and
// each row of results is put together out of a few filtered rows.
#pragma once

#include <algorithm>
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
  int64_t step;           // from the weights of one tap to those of the next

  int64_t origin;       // the pixel that the source pointer points to
  int64_t first, last;  // those that exist; what lies beyond repeats them

  Taps(const Axis& axis, int64_t result, int64_t sourceOrigin, bool isLowInMemory,
       bool isHighInMemory)
      : index(axis.index + result),
        weights((axis.weights == nullptr ? static_cast<const Weight*>(axis.fractions)
                                         : reinterpret_cast<const Weight*>(axis.weights)) +
                result),
        step(axis.weights == nullptr ? 0 : axis.dstSize),
        origin(sourceOrigin),
        first(isLowInMemory ? -everywhere : 0),
        last(isHighInMemory ? everywhere : axis.srcSize - 1) {}

  Taps from(int64_t result) const {
    Taps taps = *this;
    taps.index += result, taps.weights += result;
    return taps;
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

// ---- Along a row -------------------------------------------------------------------------------

// Filters a row of T into a row of floats: eight pixels at a time, or pairs of pixels with several
// channels. The rest, and what has taps outside the source, is done one by one.
template <typename T, int channels, int taps, typename Sums>
class RowFilter {
 public:
  RowFilter(const Taps<>& columns, int64_t width) : columns_(columns), width_(width), end_(width) {
    const auto isInside = [&](int64_t x) {
      return columns.index[x] - before >= columns.first && columns.index[x] + after <= columns.last;
    };
    while (begin_ < width && !isInside(begin_)) ++begin_;
    while (end_ > begin_ && !isInside(end_ - 1)) --end_;
  }

  void filter(const T* row, float* out) const {
    const int64_t done = channels == 1 ? filterEights(row, out) : filterPairs(row, out);
    for (int64_t x = 0; x < begin_; ++x) filterPixel<false>(row, x, out);
    for (int64_t x = done; x < width_; ++x) filterPixel<false>(row, x, out);
    if constexpr (Sums::pixelsInGroup > 1) {
      for (int64_t x = width_ - width_ % Sums::pixelsInGroup; x < width_; ++x) {
        filterPixel<true>(row, x, out);
      }
    }
  }

 private:
  static constexpr int before = taps / 2 - 1, after = taps / 2;

  template <bool isLeftOver>
  void filterPixel(const T* row, int64_t x, float* out) const {
    for (int c = 0; c < channels; ++c) {
      Products<float, taps> s;
      for (int k = 0; k < taps; ++k) {
        const T* const pixel = row + columns_.place(x, k - before) * channels;
        s.tap[k] = static_cast<float>(loadElement(pixel + c));
        s.weight[k] = columns_.weights[k * columns_.step + x];
      }
      float& sum = out[x * channels + c];
      if constexpr (isLeftOver) {
        sum = Sums::alongLeftOver(s);
      } else {
        sum = Sums::along(s);
      }
    }
  }

  // Returns the first pixel that is not done.
  int64_t filterEights(const T* row, float* out) const {
    const int32_t* const index = columns_.index;
    const int64_t highest = std::max(index[begin_], index[end_ - 1]);
    if (end_ - begin_ < 8 || highest - std::min(index[begin_], index[end_ - 1]) < 7) return begin_;
    row -= columns_.origin + before;
    for (int64_t eight = begin_; eight < end_; eight += 8) {
      const int64_t x = std::min(eight, end_ - 8);
      // The taps are picked out of eight pixels in a row, and of the next eight where the image is
      // reduced.
      const int64_t nearest = std::min(index[x], index[x + 7]);
      const int64_t furthest = std::max(index[x], index[x + 7]);
      int64_t from = std::min(nearest, highest - 7);
      __m256i places = _mm256_sub_epi32(Register<int32_t>::load(index + x).bits,
                                        _mm256_set1_epi32(static_cast<int>(from)));
      Products<__m256, taps> s;
      for (int k = 0; k < taps; ++k) {
        s.tap[k] = _mm256_permutevar8x32_ps(loadFloats(row + from + k), places);
        s.weight[k] = _mm256_loadu_ps(columns_.weights + k * columns_.step + x);
      }
      while (furthest - from > 7) {
        const int64_t next = std::min(from + 8, highest - 7);
        places = _mm256_sub_epi32(places, _mm256_set1_epi32(static_cast<int>(next - from)));
        from = next;
        for (int k = 0; k < taps; ++k) {
          const __m256 others = _mm256_permutevar8x32_ps(loadFloats(row + from + k), places);
          s.tap[k] = _mm256_blendv_ps(others, s.tap[k], _mm256_castsi256_ps(places));
        }
      }
      _mm256_storeu_ps(out + x, Sums::along(s));
    }
    return end_;
  }

  int64_t filterPairs(const T* row, float* out) const {
    // A pair with three channels writes one element more.
    const int64_t end = std::min(end_, channels == 3 ? width_ - 1 : width_);
    int64_t x = begin_;
    for (; x + 2 <= end; x += 2) {
      const auto pixel = [&](int64_t i) {
        return row + (columns_.index[i] - before - columns_.origin) * channels;
      };
      const T *const first = pixel(x), *const second = pixel(x + 1);
      Products<__m256, taps> s;
      for (int k = 0; k < taps; ++k) {
        s.tap[k] = loadPair<taps - 1>(first, second, k);
        const __m256 weights = _mm256_castpd_ps(_mm256_broadcast_sd(
            reinterpret_cast<const double*>(columns_.weights + k * columns_.step + x)));
        s.weight[k] = _mm256_permutevar_ps(weights, _mm256_setr_epi32(0, 0, 0, 0, 1, 1, 1, 1));
      }
      const __m256 sum = Sums::along(s);
      _mm_storeu_ps(out + x * channels, _mm256_castps256_ps128(sum));
      _mm_storeu_ps(out + (x + 1) * channels, _mm256_extractf128_ps(sum, 1));
    }
    return x;
  }

  static NUQI_INLINE __m256 loadFloats(const T* elements) {
    return lanes::widen<float, T>(lanes::load<8 * sizeof(T)>(elements)).floats();
  }

  // Four elements from each of two places.
  static NUQI_INLINE __m256 loadFours(const T* first, const T* second) {
    constexpr int bytes = 4 * sizeof(T);
    const __m128i a = _mm256_castsi256_si128(lanes::load<bytes>(first));
    const __m128i b = _mm256_castsi256_si128(lanes::load<bytes>(second));
    const __m256i both = bytes == 16  ? _mm256_set_m128i(b, a)
                         : bytes == 8 ? _mm256_castsi128_si256(_mm_unpacklo_epi64(a, b))
                                      : _mm256_castsi128_si256(_mm_unpacklo_epi32(a, b));
    return lanes::widen<float, T>(both).floats();
  }

  // One tap of two results. With three channels the fourth element belongs to the next tap; behind
  // the last one nothing may be read.
  template <int last>
  static NUQI_INLINE __m256 loadPair(const T* first, const T* second, int tap) {
    const int64_t place = tap * channels;
    if (channels == 4 || tap < last) return loadFours(first + place, second + place);
    return _mm256_permute_ps(loadFours(first + place - 1, second + place - 1), 0x39);
  }

  Taps<> columns_;
  int64_t width_, begin_ = 0, end_;
};

// ---- Down the rows -----------------------------------------------------------------------------

enum class Rounding {
  Current,  // as the caller's thread rounds
  TowardZero
};

// One row of results, as many elements as there are in each filtered row.
template <typename T, typename Sums, Rounding rounding, int taps>
void combineRows(T* dst, int64_t count, const float* const (&rows)[taps],
                 const float (&weights)[taps]) {
  [&]<size_t... k>(std::index_sequence<k...>) {
    const auto combine = [&](int64_t from, auto add) NUQI_INLINE_LAMBDA {
      const auto kernel =
          [=](std::enable_if_t<k + 1 != 0, Register<float>>... elements) NUQI_INLINE_LAMBDA {
            const __m256 sum = add(
                Products<__m256, taps>{{elements.floats()...}, {_mm256_set1_ps(weights[k])...}});
            if constexpr (std::is_integral_v<T> && rounding == Rounding::Current) {
              return roundFloats<nuqRoundNearestEven>(sum);
            } else {
              return toRegister(sum);
            }
          };
      convertRow(dst + from, count - from, kernel, rows[k] + from...);
    };
    combine(0, [](const auto& s) NUQI_INLINE_LAMBDA { return Sums::down(s); });
    if constexpr (Sums::elementsInGroup > 1) {
      if (const int64_t leftOver = count % Sums::elementsInGroup) {
        combine(count - leftOver,
                [](const auto& s) NUQI_INLINE_LAMBDA { return Sums::downLeftOver(s); });
      }
    }
  }
  (std::make_index_sequence<taps>{});
}

// Makes rows of results out of filtered rows: filter(source row, filtered row) makes one of these,
// and combine(y, rows) a row of results.
template <int taps, typename Element, typename Weight, typename Filter, typename Combine>
void resizeRows(const Taps<Weight>& rows, int64_t height, RowRing<Element> ring, Filter filter,
                Combine combine) {
  constexpr int before = taps / 2 - 1;
  for (int64_t y = 0; y < height; ++y) {
    ring.hold(rows.place(y, -before), rows.place(y, taps / 2) + 1, filter);
    const Element* held[taps];
    for (int k = 0; k < taps; ++k) held[k] = ring.row(rows.place(y, k - before));
    combine(y, held);
  }
}

// The results of a rectangle, through rows of floats.
template <typename T, int channels, int taps, typename Sums, Rounding rounding = Rounding::Current>
void resizePart(Image<const T> src, Image<T> dst, const Region& part, const Taps<>& columns,
                const Taps<>& rows, BufferAreas areas) {
  const int64_t elements = part.width * channels, step = (elements + 7) & -8;
  const RowFilter<T, channels, taps, Sums> rowFilter(columns, part.width);
  resizeRows<taps>(
      rows, part.height, RowRing(areas.take<float>(step * taps), step, taps),
      [&](int64_t y, float* filtered) { rowFilter.filter(src.row(y), filtered); },
      [&](int64_t y, const float* const(&held)[taps]) {
        float weights[taps];
        for (int k = 0; k < taps; ++k) weights[k] = rows.weights[k * rows.step + y];
        combineRows<T, Sums, rounding>(dst.row(y), elements, held, weights);
      });
}

template <typename Weight, typename T>
Taps<Weight> columnsOf(const Tile<T>& tile) {
  return {tile.spec.x, tile.place.x, tile.source.x, tile.isInMemory(nuqBorderInMemoryLeft),
          tile.isInMemory(nuqBorderInMemoryRight)};
}
template <typename Weight, typename T>
Taps<Weight> rowsOf(const Tile<T>& tile) {
  return {tile.spec.y, tile.place.y, tile.source.y, tile.isInMemory(nuqBorderInMemoryTop),
          tile.isInMemory(nuqBorderInMemoryBottom)};
}

// A whole tile, whose parts differ in the order of their sums.
template <typename T, int channels, int taps>
void resizeSeparably(const Tile<T>& tile) {
  const auto resize = [&]<typename Sums>(const NuqRectL& part, Sums) {
    resizePart<T, channels, taps, Sums>(
        tile.src, tile.dstAt(part, channels), {part.width, part.height},
        columnsOf<float>(tile).from(part.x), rowsOf<float>(tile).from(part.y),
        BufferAreas(tile.buffer, Spec::alignment));
  };
  splitTile(
      tile, [&](const NuqRectL& part) { resize(part, EdgeSums<T, channels, taps>()); },
      [&](const NuqRectL& part) { resize(part, InnerSums<T, channels, taps>()); });
}

}  // namespace nuqi::resize
