// Reducing by super-sampling: the source rows under a result are added up as floats, and then what
// lies under it in the sum.
#pragma once

#include <algorithm>
#include <utility>

#include "core/convert_loop.h"
#include "core/float_environment.h"
#include "data/copy.h"
#include "resize/halve.h"
#include "resize/separable.h"
#include "resize/super_row.h"

namespace nuqi::resize {

// Adds weighted rows to sums, or begins with them.
template <typename T, size_t... k>
void addRows(float* sums, int64_t count, bool isFirst, const T* const* rows, const float* weights,
             std::index_sequence<k...>) {
  // The products are added in the order of the rows, each with a single rounding, so another order
  // could change the last bits of a sum.
  const auto add = [=](__m256 sum, auto... elements) NUQI_INLINE_LAMBDA {
    ((sum = _mm256_fmadd_ps(elements.floats(), _mm256_set1_ps(weights[k]), sum)), ...);
    return toRegister(sum);
  };
  // The first rows start from zero, so the caller needn't clear the sums, and what an earlier row
  // of results left there is not read.
  if (isFirst) {
    const auto kernel = [=](Floats<k>... elements)
                            NUQI_INLINE_LAMBDA { return add(_mm256_setzero_ps(), elements...); };
    convertRow(sums, count, kernel, rows[k]...);
  } else {
    const auto kernel = [=](Register<float> sum, Floats<k>... elements)
                            NUQI_INLINE_LAMBDA { return add(sum.floats(), elements...); };
    convertRow(sums, count, kernel, static_cast<const float*>(sums), rows[k]...);
  }
}

// What lies under a row of results. The source begins with the row `origin`.
template <typename T>
void sumRows(const Axis& axis, int64_t result, Image<const T> src, int64_t origin, int64_t count,
             float* sums) {
  // Taking four rows at once means that the sums are loaded and stored once for four rows rather
  // than for each.
  constexpr int atOnce = 4;
  const T* rows[atOnce];
  float weights[atOnce];
  int held = 0;
  bool isFirst = true;
  // The number of rows comes as a type, so that it is a constant where addRows is instantiated.
  // Resetting `held` here is what lets the next rows be collected.
  const auto add = [&]<int number>(std::integral_constant<int, number>) {
    addRows(sums, count, isFirst, rows, weights, std::make_index_sequence<number>());
    held = 0, isFirst = false;
  };
  // The table has weights for one period only, hence the remainder. axis.pixel is given the whole
  // result number instead.
  const float* const tapWeights = axis.weights + result % axis.dstUnits * axis.taps;
  for (int k = 0; k < axis.taps; ++k) {
    if (tapWeights[k] == 0) continue;  // such a row may lie outside the tile's source
    rows[held] = src.row(axis.pixel(result, k) - origin);
    weights[held++] = tapWeights[k];
    if (held == atOnce) add(std::integral_constant<int, 4>());
  }
  // At most three rows are left, and add sets `held` to 0, so no more than one of these lines
  // runs. Six rows with weight are added as four and two.
  if (held == 1) add(std::integral_constant<int, 1>());
  if (held == 2) add(std::integral_constant<int, 2>());
  if (held == 3) add(std::integral_constant<int, 3>());
}

template <int channels, typename T>
void resizeSuper(const Tile<T>& tile) {
  const Axis &columns = tile.spec.x, &rows = tile.spec.y;
  const auto [width, height] = std::pair(tile.size.width, tile.size.height);
  // Units are the sizes in lowest terms. As this only reduces, a single source unit means that the
  // size stays the same.
  const bool keepsWidth = columns.srcUnits == 1, keepsHeight = rows.srcUnits == 1;
  if (keepsWidth && keepsHeight) {
    return copyRegion(tile.src, tile.dst, width * channels, height);
  }
  if constexpr (std::is_integral_v<T>) {
    // Bytes of several channels are rounded as the caller's thread rounds.
    const bool roundsToNearest =
        sizeof(T) == 2 || channels == 1 || (ownGetMxcsr() & mxcsr::rounding) == mxcsr::roundNearest;
    if (columns.isHalved() && rows.isHalved() && roundsToNearest) {
      return halveImage<channels>(tile.src, tile.dst, tile.size);
    }
  }
  // Weights add up to the number of source rows per result, so the sum is divided by it: going
  // from 5 rows to 2, they add up to 2.5 and the factor is 0.4.
  const float rowScale = static_cast<float>(rows.dstUnits) / static_cast<float>(rows.srcUnits);
  BufferAreas areas(tile.buffer, Spec::alignment);
  float* const sums = areas.take<float>(0);
  const auto store = [&](int64_t x, int64_t y, int64_t count, const float* results, float scale) {
    const auto kernel = [=](Register<float> result) NUQI_INLINE_LAMBDA {
      return toStored<T, Rounding::Current>(_mm256_set1_ps(scale) * result.floats());
    };
    convertRow(tile.dst.row(y) + x * channels, count, kernel, results);
  };
  // Without a change of width, the sums of the rows are the results except for their scale.
  if (keepsWidth) {
    for (int64_t y = 0; y < height; ++y) {
      sumRows(rows, tile.place.y + y, tile.src, tile.source.y, width * channels, sums);
      store(0, y, width * channels, sums, rowScale);
    }
    return;
  }
  const SuperTile setting = {columns,
                             tile.place.x,
                             width,
                             channels,
                             sizeof(T),
                             std::is_signed_v<T>,
                             std::is_floating_point_v<T>,
                             keepsHeight,
                             rowScale};
  // The tile is done in strips from top to bottom. The taps of a strip are worked out once and
  // used for all its rows, and its width is decided by SuperColumns.
  for (int64_t x = 0; x < width;) {
    const SuperColumns part(setting, x);
    // The strip needs the source from the first tap of its first result to the last tap of its
    // last. The sums start at pixel `first`, which is also where SuperColumns counts its places
    // from.
    const int64_t first = columns.pixel(tile.place.x + x, 0);
    const int64_t end = columns.pixel(tile.place.x + x + part.width() - 1, columns.taps - 1) + 1;
    const Image<const T> src = {tile.src.pixels + (first - tile.source.x) * channels,
                                tile.src.step};
    alignas(32) float results[SuperColumns::mostLanes];
    const int64_t count = (end - first) * channels;
    // Two are enough: sumPixels loads four floats for a pixel, which is two too many with two
    // channels and one too many with three. They lie behind the `count` sums, so filling them once
    // per strip will do.
    std::fill_n(sums + count, 2, 0.0f);  // what the last pixel's lanes without a channel find
    for (int64_t y = 0; y < height; ++y) {
      sumRows(rows, tile.place.y + y, src, tile.source.y, count, sums);
      part(sums, results);
      // The scale is 1 because the part has already multiplied by the scale of both directions.
      store(x, y, part.width() * channels, results, 1);
    }
    x += part.width();
  }
}

}  // namespace nuqi::resize
