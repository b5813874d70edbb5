#include "warp/scaling.h"

#include <cmath>

#include "core/float_environment.h"
#include "resize/needs.h"
#include "resize/weights.h"

namespace nuqi::warp {
namespace {

// How many taps the resizes have that warps of such pixels can be; 0 where none is one.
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
  // Cubics that reduce by more would skip pixels. The limit is fixed: last bits follow.
  return spec.interpolation == nuqInterLinear ||
         std::min(std::abs(x[0]), std::abs(y[1])) >= 2.0 / 3;
}

// Where an axis of the source lies in the destination.
struct Line {
  double factor, shift;
  int32_t dstSize;

  // The results between two pixels.
  Span within(double first, double last) const {
    const double a = std::fma(factor, first, shift), b = std::fma(factor, last, shift);
    const Span all = {0, dstSize - 1};
    return factor > 0 ? all.between(a, b) : all.between(b, a);
  }
};

struct Lines {
  Line x, y;
};

struct Rect {
  Span columns, rows;
  bool isEmpty() const { return columns.isEmpty() || rows.isEmpty(); }
};

// Whether a cubic may read the pixel before a side. With a border of pixels it never has.
bool readsBefore(const BorderWord& border, int32_t side) {
  return border.leavesPixels() && (border.word & side) != 0;
}

// The results whose taps all lie in the source.
Rect innerRect(const Spec& spec, const Lines& lines) {
  const auto& [x, y] = lines;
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

// Tables of one axis: calls use(result, fraction) for each result with the part of its place that
// lies behind the index.
template <typename Use>
void placeResults(resize::Axis& axis, const Line& line, int32_t first, int32_t lowest,
                  int32_t highest, Use use) {
  const double inverse = 1 / line.factor;
  for (int32_t i = 0; i < axis.dstSize; ++i) {
    const double place = inverse * (first + i - line.shift);
    if (!(place >= lowest)) {  // also where a factor is too small to have an inverse
      axis.index[i] = lowest;
      use(i, 0);
    } else if (place >= highest + 1) {
      axis.index[i] = highest;
      use(i, 1);
    } else {
      axis.index[i] = static_cast<int32_t>(std::floor(place));
      use(i, static_cast<float>(place - axis.index[i]));
    }
  }
}

// Small weights become 0, as in resizes.
[[gnu::noinline]] void fillCubic(const Spec& spec, const Lines& lines, const resize::Cubic& cubic,
                                 Scaling& scaling) {
  const auto fill =
      [&](resize::Axis& axis, const Line& line, int32_t first, int32_t lowSide, int32_t highSide) {
        const bool hasHigh = (spec.border.word & highSide) != 0;
        placeResults(axis, line, first, readsBefore(spec.border, lowSide) ? 0 : 1,
                     axis.srcSize - (hasHigh ? 2 : 3), [&](int32_t i, float fraction) {
                       float weights[4];
                       resize::cubicWeights(cubic, fraction, weights);
                       for (int k = 0; k < 4; ++k) axis.weight(i, k) = weights[k];
                     });
      };
  fill(scaling.x, lines.x, scaling.columns.first, nuqBorderInMemoryLeft, nuqBorderInMemoryRight);
  fill(scaling.y, lines.y, scaling.rows.first, nuqBorderInMemoryTop, nuqBorderInMemoryBottom);
}

void fillLinear(const Spec& spec, const Lines& lines, Scaling& scaling) {
  // A constant border has a pixel on either side of the source.
  const bool hasBorder = spec.border.word == nuqBorderConstant;
  const auto fill = [&](resize::Axis& axis, const Line& line, int32_t first) {
    placeResults(
        axis, line, first, hasBorder ? -1 : 0, axis.srcSize - (hasBorder ? 1 : 2),
        [&](int32_t i, float fraction) { static_cast<float*>(axis.fractions)[i] = fraction; });
  };
  fill(scaling.x, lines.x, scaling.columns.first);
  fill(scaling.y, lines.y, scaling.rows.first);
}

}  // namespace

const Scaling* takeScaling(const Spec& spec, const NuqAffineCoeffs toDestination,
                           BufferAreas& areas) {
  if (!isScaling(spec, toDestination)) return nullptr;
  const Lines lines = {{toDestination[0][0], toDestination[0][2], spec.dstSize.width},
                       {toDestination[1][1], toDestination[1][2], spec.dstSize.height}};
  const Rect inner = innerRect(spec, lines);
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
    fillLinear(spec, lines, scaling);
  } else {
    const FloatScope scope(smallToZero);
    const auto b = static_cast<float>(spec.cubicB), c = static_cast<float>(spec.cubicC);
    fillCubic(spec, lines, resize::exactCubicOf(b, c), scaling);
  }
  return new (memory) Scaling(scaling);
}

ByteCount scalingBytes(const Region& dst, NuqDataType type, NuqInterpolation interpolation) {
  const int64_t taps = tapsOf(type, interpolation);
  if (taps == 0) return 0;
  // Each column and row has an index and weights. Of two weights, only the second one is kept.
  const int64_t numbers = taps == 2 ? 2 : 1 + taps;
  return ByteCount(dst.width + dst.height) * (4 * numbers) + sizeof(Scaling);
}

ByteCount scalingBufferBytes(const Spec& spec, int64_t width) {
  const int64_t taps = tapsOf(spec.dataType, spec.interpolation);
  return taps == 0 ? 0 : resize::filterNeeds(width, spec.channels, taps) + 63;
}

}  // namespace nuqi::warp
