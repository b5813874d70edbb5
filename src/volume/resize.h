// The frame of volume resizes that interpolate. Each source plane that a result needs is resampled
// whole, and kept while the next results need it too; then planes are blended.
//
// Results whose taps all exist are called inner ones. Others, at the faces of the volume, are
// computed by rules of their own, one at a time, and differ in how they are rounded. The last inner
// columns that fill no group of four have their own rule too. All this is part of the result.
#pragma once

#include <algorithm>
#include <cmath>

#include "core/buffer.h"
#include "core/convert_loop.h"
#include "volume/volume.h"

namespace nuqi::resize3d {

// Where results lie in the source along one axis.
struct Mapping {
  int64_t srcSize;
  int64_t first, count;    // results
  double inverse, offset;  // of the factor, and of the shift

  double placeOf(int64_t i) const {
    return std::fma(static_cast<double>(first + i) + 0.5, inverse, offset - 0.5);
  }
};

// For each result the voxel at its place or before it, from -1 to the last one, and its weights.
template <int taps, typename Weight, int weightsPerResult>
struct Axis {
  int64_t count, srcSize = 0;
  int64_t innerBegin = 0, innerEnd = 0;
  int32_t* index;
  Weight* weights;

  Axis(int64_t results, BufferAreas& areas)
      : count(results),
        index(areas.take<int32_t>(count)),
        weights(areas.take<Weight>(ByteCount(count) * weightsPerResult)) {}

  // weigh(fraction, weights) finds the weights of one result.
  template <typename Weigh>
  void fill(const Mapping& mapping, Weigh weigh) {
    srcSize = mapping.srcSize;
    for (int64_t i = 0; i < count; ++i) {
      // So limited, no place is too large for an integer.
      const double place = std::clamp(mapping.placeOf(i), -0x1p31, 0x1p31);
      const double before = std::floor(place);
      index[i] = static_cast<int32_t>(std::clamp(before, -1.0, static_cast<double>(srcSize - 1)));
      weigh(place - before, weights + i * weightsPerResult);
      innerBegin += index[i] < taps / 2 - 1;
      innerEnd += index[i] < srcSize - taps / 2;
    }
    innerEnd = std::max(innerBegin, innerEnd);
  }

  bool isInner(int64_t i) const { return i >= innerBegin && i < innerEnd; }

  // A tap, or the nearest voxel where there is none.
  int64_t tap(int64_t i, int k) const {
    return std::clamp<int64_t>(index[i] + k - (taps / 2 - 1), 0, srcSize - 1);
  }
};

// What a method takes of the work buffer for this many results along each axis.
template <int taps, typename V, typename Weight, int weightsPerResult>
struct Memory {
  using Value = V;
  Axis<taps, Weight, weightsPerResult> x, y, z;
  Value *rows, *planes;

  Memory(const VolumeSize& results, BufferAreas& areas)
      : x(results.width, areas),
        y(results.height, areas),
        z(results.depth, areas),
        rows(areas.take<Value>(ByteCount(taps) * x.count)),
        planes(areas.take<Value>(ByteCount(taps) * x.count * y.count)) {}

  template <typename Weigh>
  void fillAxes(const Mapping& mapX, const Mapping& mapY, const Mapping& mapZ, Weigh weigh) {
    x.fill(mapX, weigh);
    y.fill(mapY, weigh);
    z.fill(mapZ, weigh);
  }
};

// The last rows or planes that were computed. Those that are needed at a time follow each other, so
// that each has its own place.
template <int size, typename T>
class Ring {
 public:
  Ring(T* memory, int64_t length) : memory_(memory), length_(length) {}

  template <typename Compute>
  const T* at(int64_t number, Compute compute) {
    T* const place = memory_ + number % size * length_;
    if (held_[number % size] != number + 1) {
      held_[number % size] = number + 1;
      compute(place);
    }
    return place;
  }

 private:
  T* memory_;
  int64_t length_;
  int64_t held_[size] = {};  // numbers from 1 on
};

// Calls edge(x) for the results of a row that aren't inner ones, then inner(first, count).
template <typename Axis, typename Edge, typename Inner>
NUQI_INLINE void forRow(const Axis& columns, bool isInnerRow, Edge edge, Inner inner) {
  const int64_t begin = isInnerRow ? columns.innerBegin : columns.count;
  const int64_t end = isInnerRow ? columns.innerEnd : columns.count;
  for (int64_t x = 0; x < begin; ++x) edge(x);
  for (int64_t x = end; x < columns.count; ++x) edge(x);
  if (begin < end) inner(begin, end - begin);
}

// Inner results from the same places of some rows: whole groups of four, and the others.
template <typename T, typename Whole, typename Rest, typename... Sources>
NUQI_INLINE void blendRows(T* dst, int64_t count, Whole whole, Rest rest,
                           const Sources*... sources) {
  const int64_t groups = count & -4;
  if (groups > 0) convertRow(dst, groups, whole, sources...);
  if (groups < count) convertRow(dst + groups, count - groups, rest, (sources + groups)...);
}

// A method has axes x, y and z, and says how voxels become values and values results.
template <typename Method, typename Out, typename T>
void resamplePlane(const Method& method, Image<const T> src, Image<Out> out) {
  using Value = typename Method::Value;
  Ring<Method::taps, Value> rows(method.rows, method.x.count);
  for (int64_t y = 0; y < method.y.count; ++y) {
    Out* const row = out.row(y);
    forRow(
        method.x, method.y.isInner(y),
        [&](int64_t x) { storeElement(row + x, method.template edge<Out>(src, x, y)); },
        [&](int64_t x, int64_t count) {
          const Value* taps[Method::taps];
          for (int k = 0; k < Method::taps; ++k) {
            const int64_t number = method.y.tap(y, k);
            taps[k] = rows.at(number, [&](Value* values) {
              method.resampleRow(src.row(number), x, count, values);
            });
          }
          method.blendRows(taps, y, count, row + x);
        });
  }
}

template <typename Method, typename Source, typename Destination>
void resizeVolume(const Method& method, const Source& src, const Destination& dst) {
  using Value = typename Method::Value;
  const int64_t width = method.x.count, height = method.y.count;
  Ring<Method::taps, Value> planes(method.planes, width * height);
  for (int64_t z = 0; z < method.z.count; ++z) {
    if constexpr (Method::copiesEdgePlanes) {
      if (!method.z.isInner(z)) {
        resamplePlane(method, src.plane(method.z.tap(z, 0)), dst.plane(z));
        continue;
      }
    }
    const Value* taps[Method::taps];
    for (int k = 0; k < Method::taps; ++k) {
      const int64_t number = method.z.tap(z, k);
      taps[k] = planes.at(number, [&](Value* plane) {
        resamplePlane(
            method, src.plane(number), Image<Value>{plane, width * int64_t{sizeof(Value)}});
      });
    }
    for (int64_t y = 0; y < height; ++y) {
      auto* const row = dst.plane(z).row(y);
      forRow(
          method.x, method.y.isInner(y),
          [&](int64_t x) { storeElement(row + x, method.blendEdge(taps, y * width + x, z)); },
          [&](int64_t x, int64_t count) {
            const Value* inner[Method::taps];
            for (int k = 0; k < Method::taps; ++k) inner[k] = taps[k] + y * width + x;
            method.blendPlanes(inner, z, count, row + x);
          });
    }
  }
}

// Halves, and what lies less than a ten-millionth below them, go up. Floats stay as they are.
template <typename T>
T roundedUp(float value) {
  if constexpr (std::is_same_v<T, float>) {
    return value;
  } else {
    return static_cast<T>(std::clamp<double>(value + 0.5000001, 0, std::numeric_limits<T>::max()));
  }
}

}  // namespace nuqi::resize3d
