#include "warp/scaling.h"

#include <cmath>

#include "core/float_environment.h"
#include "resize/memory_needs.h"
#include "resize/weights.h"

namespace nuqi::warp {
namespace {

// The number of taps of warps that are resizes. 0 if warps with this type and interpolation never
// are.
int64_t tapsOf(NuqDataType type, NuqInterpolation interpolation) {
  if (interpolation == nuqInterCubic) return type == nuqDataType64f ? 0 : 4;
  const bool isLinear =
      interpolation == nuqInterLinear &&
      (type == nuqDataType16u || type == nuqDataType16s || type == nuqDataType32f);
  return isLinear ? 2 : 0;
}

bool isScaling(const Spec& spec, const NuqAffineCoeffs toDestination) {
  const double *const x = toDestination[0], *const y = toDestination[1];
  if (x[1] != 0 || y[0] != 0 || tapsOf(spec.dataType, spec.interpolation) == 0) return false;
  // Cubic warps with a stronger reduction are sampled point by point. The limit is fixed, because
  // the last bits depend on it.
  return spec.interpolation == nuqInterLinear ||
         std::min(std::abs(x[0]), std::abs(y[1])) >= 2.0 / 3;
}

// Maps a coordinate of the source to the destination, along one axis.
struct AxisMap {
  double factor, shift;
  int32_t dstSize;

  // The results whose points lie between two source coordinates.
  Span within(double first, double last) const {
    const double a = std::fma(factor, first, shift), b = std::fma(factor, last, shift);
    const Span all = {0, dstSize - 1};
    return factor > 0 ? all.between(a, b) : all.between(b, a);
  }
};

struct AxisMaps {
  AxisMap x, y;
};

struct Rect {
  Span columns, rows;
  bool isEmpty() const { return columns.isEmpty() || rows.isEmpty(); }
};

// Whether a cubic may read the pixel beyond the left or the top side. With a replicated or constant
// border, it may only if there are pixels in memory on all sides.
bool readsBefore(const BorderWord& border, int32_t side) {
  return border.leavesPixels() && (border.word & side) != 0;
}

// The results whose taps all lie in the source, or in memory around it.
Rect innerRect(const Spec& spec, const AxisMaps& maps) {
  const auto& [x, y] = maps;
  const NuqSize src = spec.srcSize;
  const BorderWord border = spec.border;
  if (spec.interpolation == nuqInterLinear) {
    return {x.within(0, src.width - 2), y.within(0, src.height - 2)};
  }
  const auto lacks = [&](int32_t side) { return (border.word & side) == 0 ? 2 : 0; };
  const auto first = [&](int32_t side) { return readsBefore(border, side) ? 0 : 1; };
  return {x.within(first(nuqBorderInMemoryLeft), src.width - 1 - lacks(nuqBorderInMemoryRight)),
          y.within(first(nuqBorderInMemoryTop), src.height - 1 - lacks(nuqBorderInMemoryBottom))};
}

// The results that a linear warp draws.
Rect drawnRect(const Spec& spec) {
  if (spec.border.word == nuqBorderReplicate) {
    return {{0, spec.dstSize.width - 1}, {0, spec.dstSize.height - 1}};
  }
  const RowTable& table = spec.border.word == nuqBorderConstant ? spec.outer : spec.inner;
  return {table.of(table.rows.first), table.rows};
}

// Fills the index table of one axis, and calls use(result, fraction) with the distance from the
// indexed pixel to the result's point.
template <typename Use>
void mapResults(resize::Axis& axis, const AxisMap& map, int32_t first, int32_t lowest,
                int32_t highest, Use use) {
  const double inverse = 1 / map.factor;
  for (int32_t i = 0; i < axis.dstSize; ++i) {
    const double coordinate = inverse * (first + i - map.shift);
    if (!(coordinate >= lowest)) {  // also NaN, if a factor is too small to be inverted
      axis.index[i] = lowest;
      use(i, 0);
    } else if (coordinate >= highest + 1) {
      axis.index[i] = highest;
      use(i, 1);
    } else {
      axis.index[i] = static_cast<int32_t>(std::floor(coordinate));
      use(i, static_cast<float>(coordinate - axis.index[i]));
    }
  }
}

// Subnormal weights become 0, as in resizes. Not inlined, since the caller sets flush to zero.
[[gnu::noinline]] void fillCubic(const Spec& spec, const AxisMaps& maps, const resize::Cubic& cubic,
                                 Scaling& scaling) {
  const auto fill = [&](resize::Axis& axis, const AxisMap& map, int32_t first, int32_t lowSide,
                        int32_t highSide) {
    const bool hasHigh = (spec.border.word & highSide) != 0;
    mapResults(axis, map, first, readsBefore(spec.border, lowSide) ? 0 : 1,
               axis.srcSize - (hasHigh ? 2 : 3), [&](int32_t i, float fraction) {
                 float weights[4];
                 resize::cubicWeights(cubic, fraction, weights);
                 for (int k = 0; k < 4; ++k) axis.weight(i, k) = weights[k];
               });
  };
  fill(scaling.x, maps.x, scaling.columns.first, nuqBorderInMemoryLeft, nuqBorderInMemoryRight);
  fill(scaling.y, maps.y, scaling.rows.first, nuqBorderInMemoryTop, nuqBorderInMemoryBottom);
}

void fillLinear(const Spec& spec, const AxisMaps& maps, Scaling& scaling) {
  // A constant border adds a pixel on either side of the source.
  const bool hasBorder = spec.border.word == nuqBorderConstant;
  const auto fill = [&](resize::Axis& axis, const AxisMap& map, int32_t first) {
    mapResults(
        axis, map, first, hasBorder ? -1 : 0, axis.srcSize - (hasBorder ? 1 : 2),
        [&](int32_t i, float fraction) { static_cast<float*>(axis.fractions)[i] = fraction; });
  };
  fill(scaling.x, maps.x, scaling.columns.first);
  fill(scaling.y, maps.y, scaling.rows.first);
}

}  // namespace

const Scaling* takeScaling(const Spec& spec, const NuqAffineCoeffs toDestination,
                           BufferAreas& areas) {
  if (!isScaling(spec, toDestination)) return nullptr;
  const AxisMaps maps = {{toDestination[0][0], toDestination[0][2], spec.dstSize.width},
                         {toDestination[1][1], toDestination[1][2], spec.dstSize.height}};
  const Rect inner = innerRect(spec, maps);
  if (inner.isEmpty()) return nullptr;
  const bool isLinear = spec.interpolation == nuqInterLinear;
  const auto& [columns, rows] = isLinear ? drawnRect(spec) : inner;
  if (columns.isEmpty() || rows.isEmpty()) return nullptr;

  const int64_t taps = tapsOf(spec.dataType, spec.interpolation);
  auto* const memory = areas.take<Scaling>(1);
  Scaling scaling = {{spec.srcSize.width, columns.count(), taps},
                     {spec.srcSize.height, rows.count(), taps},
                     columns,
                     rows};
  for (resize::Axis* axis : {&scaling.x, &scaling.y}) {
    axis->index = areas.take<int32_t>(axis->dstSize);
    if (isLinear) {
      axis->fractions = areas.take<float>(axis->dstSize);
    } else {
      axis->weights = areas.take<float>(4 * axis->dstSize);
    }
  }
  if (isLinear) {
    fillLinear(spec, maps, scaling);
  } else {
    const FloatScope scope(flushSubnormals);
    const auto b = static_cast<float>(spec.cubicB), c = static_cast<float>(spec.cubicC);
    fillCubic(spec, maps, resize::exactCubicOf(b, c), scaling);
  }
  return new (memory) Scaling(scaling);
}

ByteCount scalingBytes(const Region& dst, NuqDataType type, NuqInterpolation interpolation) {
  const int64_t taps = tapsOf(type, interpolation);
  if (taps == 0) return 0;
  // Each column and row has an index and weights. Of two weights, only the second one is stored.
  const int64_t numbers = taps == 2 ? 2 : 1 + taps;
  return ByteCount(dst.width + dst.height) * (4 * numbers) + sizeof(Scaling);
}

ByteCount scalingBufferBytes(const Spec& spec, int64_t width) {
  const int64_t taps = tapsOf(spec.dataType, spec.interpolation);
  return taps == 0 ? 0 : resize::filterNeeds(width, spec.channels, taps) + 63;
}

}  // namespace nuqi::warp
