// The two passes of a separable resize: each source row is filtered horizontally once, and each row
// of results is a weighted sum of a few filtered rows.
#pragma once

#include <algorithm>
#include <span>
#include <utility>

#include "core/convert_loop.h"
#include "resize/tile.h"

namespace nuqi::resize {

// The taps of consecutive results along an axis.
template <typename Weight = float>
struct Taps {
  const int32_t* index;   // as in Axis, in ascending or descending order
  const Weight* weights;  // of the first tap; Axis::fractions are those of the second one
  int64_t tapStep;        // from the weight of a tap to that of the next one
  int64_t resultStep;     // from the weight of a result to that of the next one
  int32_t count;          // taps per result

  int64_t origin;       // the pixel at the source pointer
  int64_t first, last;  // the pixels that exist; beyond them, they are replicated

  Taps(const Axis& axis, int64_t sourceOrigin, bool isLowInMemory, bool isHighInMemory)
      : index(axis.index),
        weights(static_cast<const Weight*>(axis.fractions)),
        tapStep(0),
        resultStep(1),
        count(axis.taps),
        origin(sourceOrigin),
        first(isLowInMemory ? -unlimited : 0),
        last(isHighInMemory ? unlimited : axis.srcSize - 1) {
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
  // The pixel `offset` pixels after a result's index, counted from the origin.
  NUQI_INLINE int64_t place(int64_t result, int64_t offset) const {
    return std::clamp(index[result] + offset, first, last) - origin;
  }

 private:
  static constexpr int64_t unlimited = int64_t{1} << 40;
};

// A ring buffer of filtered rows. A row stays valid until another one takes its slot.
template <typename Element>
class RowRing {
 public:
  RowRing(Element* memory, int64_t step, int64_t count)
      : memory_(memory), step_(step), count_(count) {}

  // Makes the rows from begin to end available, at most as many as there are slots, and calls
  // filter(y, row) for those that the ring doesn't hold yet. The lowest possible row is -count.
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

// Rows with at least this many elements are worth aligning.
constexpr int64_t longRow = 1024;

// Allocates a ring buffer. Rows are padded to whole registers; the reported sizes have no room for
// larger gaps between them. Long rows start as many elements after a 32-byte boundary as the
// results, so that registers of both can be loaded and stored without crossing a cache line.
template <typename Element, typename T>
RowRing<Element> ringFor(const T* results, int64_t elements, int64_t count, BufferAreas& areas) {
  constexpr int64_t inRegister = 32 / sizeof(Element);
  const int64_t step = (elements + inRegister - 1) & -inRegister;
  if (elements < longRow) return {areas.take<Element>(step * count, 32), step, count};
  const int64_t lead = reinterpret_cast<intptr_t>(results) / int64_t{sizeof(T)} % inRegister;
  return {areas.take<Element>(step * count + inRegister, 32) + lead, step, count};
}

// Computes a row of results from filtered rows. In long rows the first register is stored
// separately, so that all others are aligned.
template <typename T, typename Kernel, typename... Elements>
NUQI_INLINE void storeRow(T* results, int64_t count, Kernel kernel, const Elements*... rows) {
  int64_t lead = (-reinterpret_cast<intptr_t>(results) & 31) / int64_t{sizeof(T)};
  if (count < longRow) lead = 0;
  if (lead != 0) convertRow(results, Register<T>::count, kernel, rows...);
  convertRow(results + lead, count - lead, kernel, (rows + lead)...);
}

// Runs both passes. filter(y, row) filters source row y into a row of the ring; combine(y) computes
// row y of the results from the filtered rows under its taps, to which `held` points.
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

// ---- Sums of weighted floats -------------------------------------------------------------------

// Prepares sums for convertRow to store as T. Integers are rounded in the caller's rounding mode or
// truncated. Sums to be truncated are first moved away from 0 by a few ulps, so that one that falls
// short of an integer only through rounding errors gives that integer.
template <typename T, bool isTruncated = false>
NUQI_INLINE auto toStored(__m256 sum) {
  if constexpr (std::is_floating_point_v<T>) {
    return toRegister(sum);
  } else if constexpr (isTruncated) {
    return toRegister(fma(sum, _mm256_set1_ps(0x1p-22f), sum));
  } else {
    return roundFloats<nuqRoundNearestEven>(sum);
  }
}

// Turns a pack of indices into as many parameters of type Register<float>.
template <size_t>
using Floats = Register<float>;

// The columns of one part of a tile: the taps of its results, and the range from begin to end of
// those that have no taps outside the source.
struct PartColumns {
  Taps<> taps;
  int64_t width, begin, end;

  PartColumns(const Taps<>& columnTaps, int64_t partWidth)
      : taps(columnTaps), width(partWidth), begin(0), end(partWidth) {
    const auto isInside = [&](int64_t x) {
      const int64_t first = taps.index[x] - (taps.count / 2 - 1);
      return first >= taps.first && first + taps.count - 1 <= taps.last;
    };
    while (begin < width && !isInside(begin)) ++begin;
    while (end > begin && !isInside(end - 1)) --end;
  }
};

// Determines the summation order and the rounding in a part.
enum class PartKind {
  Inner,         // no tap lies outside the source
  Edge,          // some taps do
  TruncatedEdge  // the same, but integers are truncated instead of rounded
};

// Filters a source row horizontally into a row of floats.
template <typename T>
using RowFilter = void (*)(const PartColumns& columns, const T* row, float* filtered);
template <typename T>
RowFilter<T> rowFilter(int channels, int taps, PartKind kind);

// Computes row y of the results from filtered rows.
template <typename T>
using RowCombiner = void (*)(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                             int64_t elements);
template <typename T>
RowCombiner<T> rowCombiner(int taps, PartKind kind);

// The areas of the work buffer that one part needs.
struct PartAreas {
  RowRing<float> ring;
  std::span<const float*> held;  // the filtered rows under the taps of a result

  template <typename T>
  PartAreas(const T* results, int64_t elements, int64_t taps, BufferAreas& areas)
      : ring(ringFor<float>(results, elements, taps, areas)),
        held(areas.take<const float*>(taps), taps) {}
};

// Resizes a rectangle by way of filtered rows of floats.
template <typename T>
void resizePart(Image<const T> src, Image<T> dst, const Region& part, int channels,
                const Taps<>& columns, const Taps<>& rows, BufferAreas areas,
                PartKind kind = PartKind::Inner);

// Whether pixels stay unchanged when neighbours with a weight of 0 are added. They don't if a
// neighbour is infinite or NaN, and other floating-point modes than the default can change
// subnormals or the sign of a zero.
template <typename T>
bool keepsPixels(const Tile<T>& tile, int channels);

// Whether a tile is a plain copy of the source.
template <typename T>
bool isCopy(const Tile<T>& tile, int channels) {
  return tile.spec.x.isCopy() && tile.spec.y.isCopy() &&
         (std::is_integral_v<T> || keepsPixels(tile, channels));
}

// Resizes a whole tile. Its inner part and its edges have different summation orders.
template <typename T>
void resizeSeparably(const Tile<T>& tile, int channels, PartKind edge = PartKind::Edge);

// ---- Tiles -------------------------------------------------------------------------------------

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

}  // namespace nuqi::resize
