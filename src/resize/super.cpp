// Super-sampling in two passes: the source rows under a row of results are summed into one row of
// floats, and then the part of that row under each result.
#include "resize/super.h"

#include <algorithm>
#include <utility>

#include "core/convert_loop.h"
#include "core/float_environment.h"
#include "data/copy.h"
#include "resize/halve.h"
#include "resize/memory_needs.h"
#include "resize/separable.h"
#include "resize/super_row.h"

namespace nuqi::resize {

void placeCovered(Axis& axis) {
  const double scale = axis.scale();
  auto set = [&, entry = 0](int32_t pixel, double covered) mutable {
    axis.index[entry] = std::min(pixel, axis.srcPeriod - 1);
    axis.weights[entry++] = covered > 1e-7 ? static_cast<float>(covered) : 0;
  };
  double first = 1;  // the part of the first pixel that the previous result doesn't cover
  for (int32_t i = 0; i < axis.dstPeriod; ++i) {
    int32_t pixel = static_cast<int32_t>(scale * i), tap = 1;
    set(pixel++, first);
    double rest = scale - first;
    for (; tap < axis.taps - 1 && rest >= 1; ++tap, --rest) set(pixel++, 1);
    for (first = 1 - rest; tap < axis.taps; ++tap, rest = 0) {
      set(pixel, pixel < axis.srcPeriod ? rest : 0);
    }
  }
}

namespace {

// The source of a tile.
template <typename T>
struct SourceRows {
  const Axis& axis;
  Image<const T> src;
  int64_t origin;  // its first row

  // Sums the source rows under a row of results, for some of their elements. Multiplied by the
  // scale, the sums are means.
  void sum(int64_t result, int64_t firstElement, int64_t count, float* sums) const;
  float scale() const {
    return static_cast<float>(axis.dstPeriod) / static_cast<float>(axis.srcPeriod);
  }

 private:
  static constexpr int atOnce = 4;
  struct Weighted {
    const T* rows[atOnce];
    float weights[atOnce];
  };
  template <size_t... k>
  void add(const Weighted& held, bool isFirst, int64_t count, float* sums,
           std::index_sequence<k...>) const;
};

template <typename T>
void SourceRows<T>::sum(int64_t result, int64_t firstElement, int64_t count, float* sums) const {
  const float* const weights = axis.weights + result % axis.dstPeriod * axis.taps;
  Weighted held;
  int number = 0;
  bool isFirst = true;
  const auto addHeld = [&] {
    const auto addRows = [&](auto rows) { add(held, isFirst, count, sums, rows); };
    switch (number) {
      case 1:
        return addRows(std::make_index_sequence<1>());
      case 2:
        return addRows(std::make_index_sequence<2>());
      case 3:
        return addRows(std::make_index_sequence<3>());
      case atOnce:
        return addRows(std::make_index_sequence<atOnce>());
    }
  };
  for (int k = 0; k < axis.taps; ++k) {
    if (weights[k] == 0) continue;  // such a row may lie outside the tile's source
    held.rows[number] = src.row(axis.pixel(result, k) - origin) + firstElement;
    held.weights[number++] = weights[k];
    if (number < atOnce) continue;
    addHeld();
    number = 0, isFirst = false;
  }
  addHeld();
}

template <typename T>
template <size_t... k>
void SourceRows<T>::add(const Weighted& held, bool isFirst, int64_t count, float* sums,
                        std::index_sequence<k...>) const {
  const auto addTo = [=](__m256 sum, auto... elements) NUQI_INLINE_LAMBDA {
    ((sum = fma(elements.floats(), _mm256_set1_ps(held.weights[k]), sum)), ...);
    return toRegister(sum);
  };
  if (isFirst) {
    const auto kernel = [=](Floats<k>... elements) NUQI_INLINE_LAMBDA {
      return addTo(_mm256_setzero_ps(), elements...);
    };
    convertRow(sums, count, kernel, held.rows[k]...);
  } else {
    const auto kernel = [=](Register<float> sum, Floats<k>... elements) NUQI_INLINE_LAMBDA {
      return addTo(sum.floats(), elements...);
    };
    convertRow(sums, count, kernel, static_cast<const float*>(sums), held.rows[k]...);
  }
}

// The mean of four floats. Unlike other sums, it keeps negative zeros.
struct SuperMean {
  template <typename V>
  static NUQI_INLINE V of(V a, V b, V c, V d) {
    return 0.25f * ((a + c) + (b + d));
  }
  static float ofTail(float a, float b, float c, float d) { return of(a, b, c, d); }
};

template <int channels, typename T>
void halve(const Tile<T>& tile) {
  if constexpr (std::is_integral_v<T>) {
    halveImage<channels>(tile.src, tile.dst, tile.size);
  } else if constexpr (channels != 2) {
    halveFloats<channels, SuperMean>(tile.src, tile.dst, tile.size);
  }
}

// Allocates the sums of the columns under a tile, and room for what may be read beyond them.
float* takeSums(const Axis& columns, int64_t width, int channels, BufferAreas& areas) {
  const int64_t maxColumns = columns.srcPeriod * width / columns.dstPeriod + 2;
  return areas.take<float>(
      std::min<int64_t>(maxColumns, columns.srcSize) * channels + SuperColumns::readBeyond);
}

template <typename T>
void storeScaled(const float* results, float scale, T* dst, int64_t count) {
  const auto kernel = [=](Register<float> result) NUQI_INLINE_LAMBDA {
    return toStored<T>(_mm256_set1_ps(scale) * result.floats());
  };
  convertRow(dst, count, kernel, results);
}

// Resizes a tile that keeps its width.
template <typename T>
void resizeHeight(const Tile<T>& tile, const SourceRows<T>& source, int channels, float* sums) {
  const int64_t count = tile.size.width * channels;
  const float scale = source.scale();
  for (int64_t y = 0; y < tile.size.height; ++y) {
    source.sum(tile.place.y + y, 0, count, sums);
    storeScaled(sums, scale, tile.dst.row(y), count);
  }
}

// Resizes any other tile, a few columns at a time.
template <typename T>
void resizeColumns(const Tile<T>& tile, const SourceRows<T>& source, int channels, float* sums) {
  const Axis& columns = tile.spec.x;
  const SuperTile setting = {
      .columns = columns,
      .place = tile.place.x,
      .width = tile.size.width,
      .channels = channels,
      .isByte = sizeof(T) == 1,
      .isSigned = std::is_signed_v<T>,
      .isFloat = std::is_floating_point_v<T>,
      .keepsHeight = tile.spec.y.srcPeriod == 1,
      .rowScale = source.scale()};
  for (int64_t x = 0; x < tile.size.width;) {
    const SuperColumns part(setting, x);
    const int64_t last = tile.place.x + x + part.width() - 1;
    const int64_t first = columns.pixel(tile.place.x + x, 0);
    const int64_t count = (columns.pixel(last, columns.taps - 1) + 1 - first) * channels;
    std::fill_n(sums + count, 2, 0.0f);  // for the unused lanes of the last pixel
    // Half a page larger than needed: stores at the same page offsets as the tables would stall
    // loads from those (4K aliasing).
    alignas(32) float results[SuperColumns::maxLanes + 512];
    for (int64_t y = 0; y < tile.size.height; ++y) {
      source.sum(tile.place.y + y, (first - tile.source.x) * channels, count, sums);
      part(sums, results);
      storeScaled(results, 1, tile.dst.row(y) + x * channels, part.width() * channels);
    }
    x += part.width();
  }
}

}  // namespace

ByteCount superNeeds(const Axis& columns, int64_t width, int channels) {
  BufferAreas areas;
  takeSums(columns, width, channels, areas);
  return areas.bytes();
}

template <typename T>
void resizeSuper(const Tile<T>& tile, int channels) {
  const Axis &columns = tile.spec.x, &rows = tile.spec.y;
  const bool keepsWidth = columns.srcPeriod == 1, keepsHeight = rows.srcPeriod == 1;
  if (keepsWidth && keepsHeight) {
    return copyRegion(tile.src, tile.dst, tile.size.width * channels, tile.size.height);
  }
  const bool isHalved = columns.isHalved() && rows.isHalved();
  // 8u results with several channels follow the caller's rounding mode, which halving doesn't.
  const bool roundsToNearest =
      sizeof(T) != 1 || channels == 1 || (ownGetMxcsr() & mxcsr::rounding) == mxcsr::roundNearest;
  if (isHalved && roundsToNearest) {
    return channels == 1   ? halve<1>(tile)
           : channels == 2 ? halve<2>(tile)
           : channels == 3 ? halve<3>(tile)
                           : halve<4>(tile);
  }
  const SourceRows<T> source = {rows, tile.src, tile.source.y};
  BufferAreas areas(tile.buffer, Spec::alignment);
  float* const sums = takeSums(columns, tile.size.width, channels, areas);
  if (keepsWidth) {
    resizeHeight(tile, source, channels, sums);
  } else {
    resizeColumns(tile, source, channels, sums);
  }
}

template void resizeSuper(const Tile<uint8_t>&, int);
template void resizeSuper(const Tile<uint16_t>&, int);
template void resizeSuper(const Tile<int16_t>&, int);
template void resizeSuper(const Tile<float>&, int);

}  // namespace nuqi::resize
