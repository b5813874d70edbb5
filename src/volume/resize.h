// What all interpolating resizes of volumes share. Each source plane that a result needs is
// resampled as a whole, and kept as long as the next results need it. Then planes are blended.
//
// Results whose taps all exist are called inner ones. The others, at the faces of the volume, are
// computed one at a time, by rules of their own, and rounded differently. Inner columns left over
// from groups of four have a rule of their own, too. All this is fixed.
#pragma once

#include <algorithm>
#include <cmath>

#include "core/buffer.h"
#include "core/convert_loop.h"
#include "volume/volume.h"

namespace nuqi::resize3d {

// Maps results to positions in the source, along one axis.
struct Mapping {
  int64_t srcSize;
  int64_t first, count;    // results
  double inverse, offset;  // 1 / factor, -shift / factor

  double positionOf(int64_t i) const {
    return std::fma(static_cast<double>(first + i) + 0.5, inverse, offset - 0.5);
  }
};

// For each result, the voxel at or before its position, from -1 to the last one, and the weights.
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

  // weigh(fraction, weights) computes the weights of one result.
  template <typename Weigh>
  void fill(const Mapping& mapping, Weigh weigh) {
    srcSize = mapping.srcSize;
    for (int64_t i = 0; i < count; ++i) {
      // Clamped, so that the position fits into an integer.
      const double position = std::clamp(mapping.positionOf(i), -0x1p31, 0x1p31);
      const double before = std::floor(position);
      index[i] = static_cast<int32_t>(std::clamp(before, -1.0, static_cast<double>(srcSize - 1)));
      weigh(position - before, weights + i * weightsPerResult);
      innerBegin += index[i] < taps / 2 - 1;
      innerEnd += index[i] < srcSize - taps / 2;
    }
    innerEnd = std::max(innerBegin, innerEnd);
  }

  bool isInner(int64_t i) const { return i >= innerBegin && i < innerEnd; }

  // The voxel under a tap, or the nearest one if the tap lies outside.
  int64_t tap(int64_t i, int k) const {
    return std::clamp<int64_t>(index[i] + k - (taps / 2 - 1), 0, srcSize - 1);
  }
};

// The areas of the work buffer that a method needs for this many results along each axis.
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

// A ring buffer of the rows or planes computed last. Those needed at the same time are consecutive,
// so that each has a slot of its own.
template <int size, typename T>
class Ring {
 public:
  Ring(T* memory, int64_t length) : memory_(memory), length_(length) {}

  template <typename Compute>
  const T* at(int64_t number, Compute compute) {
    T* const slot = memory_ + number % size * length_;
    if (held_[number % size] != number + 1) {
      held_[number % size] = number + 1;
      compute(slot);
    }
    return slot;
  }

 private:
  T* memory_;
  int64_t length_;
  int64_t held_[size] = {};  // number + 1, or 0 for none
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

// Computes inner results from the same positions of several rows: `whole` is for groups of four,
// `rest` for the tail.
template <typename T, typename Whole, typename Rest, typename... Sources>
NUQI_INLINE void blendRows(T* dst, int64_t count, Whole whole, Rest rest,
                           const Sources*... sources) {
  const int64_t groups = count & -4;
  if (groups > 0) convertRow(dst, groups, whole, sources...);
  if (groups < count) convertRow(dst + groups, count - groups, rest, (sources + groups)...);
}

// Resamples a source plane. A method has axes x, y and z, and functions that compute intermediate
// values from voxels and results from those.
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

// Rounds half up, and also what is up to 1e-7 below a half. Floats stay as they are.
template <typename T>
T roundHalfUp(float value) {
  if constexpr (std::is_same_v<T, float>) {
    return value;
  } else {
    return static_cast<T>(std::clamp<double>(value + 0.5000001, 0, std::numeric_limits<T>::max()));
  }
}

}  // namespace nuqi::resize3d
