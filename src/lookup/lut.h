// Lookup tables that are defined by levels and values: what all types have in common.
//
// Each channel has a list of levels, which delimit its intervals, and a value for each level. The
// spec holds what is computed from them: for integers, tables with an entry for every element of
// the type; for floats, the polynomials of the intervals.
#pragma once

#include <nuqi/lut.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "core/buffer.h"
#include "core/check.h"
#include "core/float_environment.h"
#include "core/register.h"
#include "lookup/level_search.h"

namespace nuqi {

// The lists of one channel. Interval k extends from level k up to the next, which it excludes.
template <typename Level>
struct Curve {
  const Level* levels;
  const Level* values;
  int64_t count;
};

// The header of a spec, which may be unaligned. The data behind it begins at the next multiple of
// 64.
template <typename T>
struct LutSpec {
  using Level = std::conditional_t<std::is_integral_v<T>, int32_t, float>;

  int32_t id;
  NuqInterpolation interpolation;  // after possibleInterpolation()
  bool isSorted;                   // no level is below the one before it
  const T* tables[4];              // pointers to the entries of element 0
  Curve<Level> curves[4];
  const double* coefficients[4];
  UniformLevels uniform[4];  // only for sorted floats

  static constexpr int32_t idOf(NuqInterpolation interpolation, Layout layout) {
    const int kind = interpolation == nuqInterNearest ? 0 : interpolation == nuqInterLinear ? 1 : 2;
    const int type = sizeof(T) == 1 ? 0 : sizeof(T) == 4 ? 3 : std::is_signed_v<T> ? 2 : 1;
    return 0x1234567 + 16 * kind + 4 * type + static_cast<int>(layout);
  }
};

// The part of the reported size for the header and for the alignment of the data.
constexpr int64_t lutHeaderBytes = 288;
static_assert(sizeof(LutSpec<float>) + 64 <= lutHeaderBytes);

constexpr bool isLutInterpolation(NuqInterpolation interpolation) {
  return interpolation == nuqInterNearest || interpolation == nuqInterLinear ||
         interpolation == nuqInterCubic;
}

// Cubic interpolation needs four levels in every channel. If one has fewer, all are linear.
inline NuqInterpolation possibleInterpolation(NuqInterpolation interpolation, int channels,
                                              const int32_t* counts) {
  const auto isFew = [](int32_t count) { return count < 4; };
  return interpolation == nuqInterCubic && std::any_of(counts, counts + channels, isFew)
             ? nuqInterLinear
             : interpolation;
}

// The data of a spec.
struct LutAreas {
  bool hasLists;
  char* tables;
  char* lists;           // for each channel its values, then its levels
  double* coefficients;  // the coefficients of the intervals' polynomials, channel by channel

  LutAreas(BufferAreas& areas, int elementBytes, NuqInterpolation interpolation, Layout layout,
           const int32_t* counts) {
    const bool isFloat = elementBytes == 4, isNearest = interpolation == nuqInterNearest;
    const bool isSingle = layout == Layout::C1;
    hasLists = isFloat || (elementBytes == 2 && isNearest && isSearched(layout));
    const int channels = processedChannels(layout);
    ByteCount levels = 0, intervals = 0;
    for (int c = 0; c < channels; ++c) {
      levels = levels + counts[c];
      intervals = intervals + (counts[c] - 1);
    }
    const int coefficientsPerInterval =
        !isFloat || isNearest            ? 0
        : interpolation == nuqInterCubic ? 3
                                         : 1;
    tables = areas.take<char>(isFloat ? 0 : channels * (elementBytes == 1 ? 256 : 0x20000), 64);
    lists = areas.take<char>(levels * (hasLists ? 8 : 0), 1);
    // The alignment adds to the reported size even if there are no coefficients. This is fixed.
    coefficients =
        areas.take<double>(intervals * coefficientsPerInterval, isSingle && isNearest ? 1 : 64);
  }

  // In these layouts, small 16-bit images can be looked up by searching the lists.
  static constexpr bool isSearched(Layout layout) {
    return layout == Layout::C1 || layout == Layout::C3;
  }
};

// The coefficients of the cubic a * x^3 + b * x^2 + c * x through three points.
struct CubicCoefficients {
  double a, b, c;

  CubicCoefficients(double x0, double y0, double x1, double y1, double x2, double y2) {
    const double square0 = x0 * x0, square1 = x1 * x1, square2 = x2 * x2;
    const double determinant =
        x0 * square1 * square2 * (x1 - x2) - square0 * x1 * square2 * (x0 - x2) -
        square0 * square1 * x2 * (x1 - x0);
    const double reciprocal = 1 / determinant;
    a = (x0 * x1 * (x0 - x1) * y2 + x0 * x2 * (x2 - x0) * y1 + x1 * x2 * (x1 - x2) * y0) *
        reciprocal;
    b = (x0 * x1 * (square1 - square0) * y2 + x0 * x2 * (square0 - square2) * y1 +
         x1 * x2 * (square2 - square1) * y0) *
        reciprocal;
    c = (square1 * square2 * (x1 - x2) * y0 - square0 * square2 * (x0 - x2) * y1 -
         square0 * square1 * (x1 - x0) * y2) *
        reciprocal;
  }
};

// The index of the point that is the origin of an interval's cubic. The cubic goes through this
// point, the one before it and the two after it.
constexpr int64_t cubicOrigin(int64_t interval, int64_t count) {
  return std::clamp<int64_t>(interval - 1, 0, count - 4) + 1;
}

// Converts a layout's code. Returns false if it is unknown.
inline bool findLayout(NuqChannelLayout code, Layout& layout) {
  switch (code) {
    case nuqChannelLayoutC1:
      layout = Layout::C1;
      return true;
    case nuqChannelLayoutC3:
      layout = Layout::C3;
      return true;
    case nuqChannelLayoutC4:
      layout = Layout::C4;
      return true;
    case nuqChannelLayoutAC4:
      layout = Layout::AC4;
      return true;
    default:
      return false;
  }
}

// Checks the lists channel by channel, or all pointers before the first count. This decides which
// error is returned.
template <typename Level>
NuqStatus checkLists(const Level* const* values, const Level* const* levels, const int32_t* counts,
                     int channels, bool isByChannel) {
  NuqStatus few = nuqOk;
  for (int c = 0; c < channels; ++c) {
    if (NuqStatus status = notNull(values[c], levels[c])) return status;
    if (counts[c] < 2) few = nuqErrLutLevels;
    if (isByChannel && few != nuqOk) return few;
  }
  return few;
}

// Builds a spec. fill(spec, data, curves, channels) computes its tables or coefficients. Its
// arithmetic must be in a function that is not inlined, so that all of it runs with masked
// exceptions: cubics through two equal levels divide by 0, which must not trap.
template <typename T, typename Level, typename Fill>
NuqStatus initLut(NuqInterpolation interpolation, NuqChannelLayout channelLayout,
                  const Region& region, const Level* const* values, const Level* const* levels,
                  const int32_t* counts, void* memory, Fill fill) {
  if (!isLutInterpolation(interpolation)) return nuqErrInterpolation;
  if (NuqStatus status = firstError(notEmpty(region), notNull(values, levels, counts, memory))) {
    return status;
  }
  Layout layout;
  if (!findLayout(channelLayout, layout)) return nuqErrChannel;
  const int channels = processedChannels(layout);
  const bool isNearest = interpolation == nuqInterNearest;
  const bool isByChannel =
      sizeof(T) == 2 ? isNearest : sizeof(T) == 4 && interpolation != nuqInterCubic;
  if (NuqStatus status = checkLists(values, levels, counts, channels, isByChannel)) return status;

  LutSpec<T> spec{};
  spec.id = spec.idOf(interpolation, layout);
  spec.interpolation = possibleInterpolation(interpolation, channels, counts);
  spec.isSorted = true;
  BufferAreas areas(static_cast<char*>(memory) + sizeof spec, 64);
  const LutAreas data(areas, sizeof(T), spec.interpolation, layout, counts);
  auto* copy = reinterpret_cast<Level*>(data.lists);
  Curve<Level> curves[4];
  for (int c = 0; c < channels; ++c) {
    const int64_t count = counts[c];
    for (int64_t k = 1; k < count; ++k) spec.isSorted &= levels[c][k - 1] <= levels[c][k];
    curves[c] = {levels[c], values[c], count};
    if (data.hasLists) {
      std::copy_n(values[c], count, copy);
      std::copy_n(levels[c], count, copy + count);
      spec.curves[c] = {copy + count, copy, count};
      copy += 2 * count;
    }
  }
  {
    const FloatScope scope(maskAllExceptions);
    fill(spec, data, curves, channels);
  }
  std::memcpy(memory, &spec, sizeof spec);
  return nuqOk;
}

// Checks a call's arguments and copies the header of its spec.
template <typename T, typename... Images>
NuqStatus findSpec(const void* memory, Layout layout, const Region& region, LutSpec<T>& spec,
                   const Images&... images) {
  if (NuqStatus status = firstError(
          notNull(images.pixels..., memory), positiveSteps(images.step...), notEmpty(region))) {
    return status;
  }
  const int32_t id = loadElement(static_cast<const int32_t*>(memory));
  for (NuqInterpolation interpolation : {nuqInterNearest, nuqInterLinear, nuqInterCubic}) {
    if (id == spec.idOf(interpolation, layout)) {
      std::memcpy(&spec, memory, sizeof spec);
      return nuqOk;
    }
  }
  return nuqErrBadArgument;
}

}  // namespace nuqi
