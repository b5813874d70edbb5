// The two passes of a resize with weights: every source row is filtered along its columns once, and
// each row of results is put together out of a few filtered rows.
#pragma once

#include <algorithm>
#include <span>
#include <utility>

#include "core/convert_loop.h"
#include "resize/tile.h"

namespace nuqi::resize {

// The taps of results along an axis, from some result on.
template <typename Weight = float>
struct Taps {
  const int32_t* index;   // as in Axis, in rising or falling order
  const Weight* weights;  // of the first tap; of two taps, only the second one's is used
  int64_t tapStep;        // from the weight of a tap to that of the next
  int64_t resultStep;     // and to that of the next result
  int32_t count;          // of the taps of a result

  int64_t origin;       // the pixel that the source pointer points to
  int64_t first, last;  // those that exist; what lies beyond repeats them

  Taps(const Axis& axis, int64_t sourceOrigin, bool isLowInMemory, bool isHighInMemory)
      : index(axis.index),
        weights(static_cast<const Weight*>(axis.fractions)),
        tapStep(0),
        resultStep(1),
        count(axis.taps),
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

// Room for filtered rows of whole registers: reported sizes have room for that, but not for more.
// Long ones begin as far from a multiple of 32 as the results do, so that registers of both can be
// loaded and stored without crossing a cache line.
constexpr int64_t longRow = 1024;
template <typename Element, typename T>
RowRing<Element> ringFor(const T* results, int64_t elements, int64_t count, BufferAreas& areas) {
  constexpr int64_t inRegister = 32 / sizeof(Element);
  const int64_t step = (elements + inRegister - 1) & -inRegister;
  if (elements < longRow) return {areas.take<Element>(step * count, 32), step, count};
  const int64_t lead = reinterpret_cast<intptr_t>(results) / int64_t{sizeof(T)} % inRegister;
  return {areas.take<Element>(step * count + inRegister, 32) + lead, step, count};
}

// One row of results out of filtered rows. Long ones are aligned: the first register is stored
// apart.
template <typename T, typename Kernel, typename... Elements>
NUQI_INLINE void storeRow(T* results, int64_t count, Kernel kernel, const Elements*... rows) {
  int64_t lead = (-reinterpret_cast<intptr_t>(results) & 31) / int64_t{sizeof(T)};
  if (count < longRow) lead = 0;
  if (lead != 0) convertRow(results, Register<T>::count, kernel, rows...);
  convertRow(results + lead, count - lead, kernel, (rows + lead)...);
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

// ---- Sums of weighted floats -------------------------------------------------------------------

// What convertRow has to be given to store a sum as T, rounded as the caller's thread rounds or cut
// off. Sums that are cut off and miss a whole number by their last bits only are that number.
template <typename T, bool isCut = false>
NUQI_INLINE auto toStored(__m256 sum) {
  if constexpr (std::is_floating_point_v<T>) {
    return toRegister(sum);
  } else if constexpr (isCut) {
    return toRegister(fma(sum, _mm256_set1_ps(0x1p-22f), sum));
  } else {
    return roundFloats<nuqRoundNearestEven>(sum);
  }
}

// One register for each of some numbers.
template <size_t>
using Floats = Register<float>;

// The columns of a part: the taps of its results, and which results, from begin to end, have none
// outside the source.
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

// How the results of a part are added and rounded.
enum class PartKind {
  Inner,   // no tap lies outside the source
  Edge,    // some do
  CutEdge  // the same, but integers are cut off, not rounded
};

// Filters a row of the source into a row of floats.
template <typename T>
using RowFilter = void (*)(const PartColumns& columns, const T* row, float* filtered);
template <typename T>
RowFilter<T> rowFilter(int channels, int taps, PartKind kind);

// Makes row y of the results out of filtered rows.
template <typename T>
using RowCombiner = void (*)(const float* const* filtered, const Taps<>& rows, int64_t y, T* dst,
                             int64_t elements);
template <typename T>
RowCombiner<T> rowCombiner(int taps, PartKind kind);

// What a part takes of the work buffer.
struct PartAreas {
  RowRing<float> ring;
  std::span<const float*> held;  // the filtered rows under the taps of a result

  template <typename T>
  PartAreas(const T* results, int64_t elements, int64_t taps, BufferAreas& areas)
      : ring(ringFor<float>(results, elements, taps, areas)),
        held(areas.take<const float*>(taps), taps) {}
};

// The results of a rectangle, through rows of floats.
template <typename T>
void resizePart(Image<const T> src, Image<T> dst, const Region& part, int channels,
                const Taps<>& columns, const Taps<>& rows, BufferAreas areas,
                PartKind kind = PartKind::Inner);

// Whether sums with neighbours that weigh nothing are the pixels in their places. Infinite ones
// still have a say, and modes other than the usual one can change small numbers or the sign of 0.
template <typename T>
bool keepsPixels(const Tile<T>& tile, int channels);

// Whether the results of a tile are the pixels in their places.
template <typename T>
bool isCopy(const Tile<T>& tile, int channels) {
  return tile.spec.x.isCopy() && tile.spec.y.isCopy() &&
         (std::is_integral_v<T> || keepsPixels(tile, channels));
}

// A whole tile, whose parts differ in the order of their sums.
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
