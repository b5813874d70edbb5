// The source rows under a result are added up as floats, and then what lies under it in the sum.
#include "resize/super.h"

#include <algorithm>
#include <utility>

#include "core/convert_loop.h"
#include "core/float_environment.h"
#include "data/copy.h"
#include "resize/halve.h"
#include "resize/needs.h"
#include "resize/separable.h"
#include "resize/super_row.h"

namespace nuqi::resize {

void placeCovered(Axis& axis) {
  const double scale = axis.scale();
  auto set = [&, entry = 0](int32_t pixel, double covered) mutable {
    axis.index[entry] = std::min(pixel, axis.srcUnits - 1);
    axis.weights[entry++] = covered > 1e-7 ? static_cast<float>(covered) : 0;
  };
  double first = 1;  // what the result before has left of its last pixel
  for (int32_t i = 0; i < axis.dstUnits; ++i) {
    int32_t pixel = static_cast<int32_t>(scale * i), tap = 1;
    set(pixel++, first);
    double rest = scale - first;
    for (; tap < axis.taps - 1 && rest >= 1; ++tap, --rest) set(pixel++, 1);
    for (first = 1 - rest; tap < axis.taps; ++tap, rest = 0) {
      set(pixel, pixel < axis.srcUnits ? rest : 0);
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

  // Adds up what lies under a row of results, in some of its columns.
  void sum(int64_t result, int64_t firstElement, int64_t count, float* sums) const;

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
  const float* const weights = axis.weights + result % axis.dstUnits * axis.taps;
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
    ((sum = _mm256_fmadd_ps(elements.floats(), _mm256_set1_ps(held.weights[k]), sum)), ...);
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

// Of four floats. Negative zeros stay, as they don't in other sums.
struct SuperMean {
  template <typename V>
  static NUQI_INLINE V of(V a, V b, V c, V d) {
    return 0.25f * ((a + c) + (b + d));
  }
  static float ofLeftOver(float a, float b, float c, float d) { return of(a, b, c, d); }
};

template <int channels, typename T>
void halve(const Tile<T>& tile) {
  if constexpr (std::is_integral_v<T>) {
    halveImage<channels>(tile.src, tile.dst, tile.size);
  } else if constexpr (channels != 2) {
    halveFloats<channels, SuperMean>(tile.src, tile.dst, tile.size);
  }
}

// The sums of the columns under a tile, and what may be read behind them.
float* takeSums(const Axis& columns, int64_t width, int channels, BufferAreas& areas) {
  const int64_t most = columns.srcUnits * width / columns.dstUnits + 2;
  return areas.take<float>(
      std::min<int64_t>(most, columns.srcSize) * channels + SuperColumns::readBehind);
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
  const auto [width, height] = std::pair(tile.size.width, tile.size.height);
  const bool keepsWidth = columns.srcUnits == 1, keepsHeight = rows.srcUnits == 1;
  if (keepsWidth && keepsHeight) {
    return copyRegion(tile.src, tile.dst, width * channels, height);
  }
  const bool isHalved = columns.isHalved() && rows.isHalved();
  // Bytes of several channels are rounded as the caller's thread rounds.
  const bool roundsToNearest =
      sizeof(T) != 1 || channels == 1 || (ownGetMxcsr() & mxcsr::rounding) == mxcsr::roundNearest;
  if (isHalved && roundsToNearest) {
    return channels == 1   ? halve<1>(tile)
           : channels == 2 ? halve<2>(tile)
           : channels == 3 ? halve<3>(tile)
                           : halve<4>(tile);
  }
  const float rowScale = static_cast<float>(rows.dstUnits) / static_cast<float>(rows.srcUnits);
  const SourceRows<T> source = {rows, tile.src, tile.source.y};
  BufferAreas areas(tile.buffer, Spec::alignment);
  float* const sums = takeSums(columns, width, channels, areas);
  const auto store = [&](int64_t x, int64_t y, int64_t count, const float* results, float scale) {
    const auto kernel = [=](Register<float> result) NUQI_INLINE_LAMBDA {
      return toStored<T>(_mm256_set1_ps(scale) * result.floats());
    };
    convertRow(tile.dst.row(y) + x * channels, count, kernel, results);
  };
  if (keepsWidth) {
    for (int64_t y = 0; y < height; ++y) {
      source.sum(tile.place.y + y, 0, width * channels, sums);
      store(0, y, width * channels, sums, rowScale);
    }
    return;
  }
  const SuperTile setting = {
      .columns = columns,
      .place = tile.place.x,
      .width = width,
      .channels = channels,
      .isByte = sizeof(T) == 1,
      .isSigned = std::is_signed_v<T>,
      .isFloat = std::is_floating_point_v<T>,
      .keepsHeight = keepsHeight,
      .rowScale = rowScale};
  for (int64_t x = 0; x < width;) {
    const SuperColumns part(setting, x);
    const int64_t last = tile.place.x + x + part.width() - 1;
    const int64_t first = columns.pixel(tile.place.x + x, 0);
    const int64_t count = (columns.pixel(last, columns.taps - 1) + 1 - first) * channels;
    std::fill_n(sums + count, 2, 0.0f);  // what the last pixel's lanes without a channel find
    // Half a page more than they take: at the same places of a page, stores hold up the loads of
    // the tables.
    alignas(32) float results[SuperColumns::mostLanes + 512];
    for (int64_t y = 0; y < height; ++y) {
      source.sum(tile.place.y + y, (first - tile.source.x) * channels, count, sums);
      part(sums, results);
      store(x, y, part.width() * channels, results, 1);
    }
    x += part.width();
  }
}

template void resizeSuper(const Tile<uint8_t>&, int);
template void resizeSuper(const Tile<uint16_t>&, int);
template void resizeSuper(const Tile<int16_t>&, int);
template void resizeSuper(const Tile<float>&, int);

}  // namespace nuqi::resize
