// Generated images: rings that get finer towards the edges, and ramps.
#include <nuqi/test_images.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/round_floats.h"
#include "core/vector_math/vector_math.h"
#include "data/copy.h"

namespace nuqi {
namespace {

// Values are computed in blocks for this many pixels.
constexpr int blockWidth = 256;

// Writes each value to the processed channels of its pixel. If isReversed is set, the pixels follow
// in reverse order.
template <Layout layout, bool isReversed = false, typename T>
void spreadValues(const T* values, T* pixels, int64_t count) {
  static constexpr Channels channels = {
      .destination = elementsOf(layout),
      .from = {0, 0, 0, layout == Layout::AC4 ? -1 : 0},
      .restoresKept = restoresAlpha<T>};
  PixelMover<channels, sizeof(T), isReversed>{
      {reinterpret_cast<const char*>(values)}, {reinterpret_cast<char*>(pixels)}}
      .moveRow(count);
}

template <typename T>
NuqStatus checkArguments(Image<T> dst, const Region& region) {
  return firstError(notNull(dst.pixels), positiveSteps(dst.step), notEmpty(region));
}

// ---- Rings

// The factor for the sines. For unsigned types and floats, it also is the value for a sine of 0.
template <typename T>
constexpr float amplitude = std::is_same_v<T, float> ? 0.5f : 1 << (8 * sizeof(T) - 1);
template <>
constexpr float amplitude<int16_t> = 16384;

// The scaled sines of one row, from column `first` on. Not inlined, since the conversion that
// follows changes the rounding mode.
template <typename T>
[[gnu::noinline]] void computeRings(float* values, int first, int count, int y, NuqSize size) {
  constexpr float pi = 0x1.921FB6p+1f;
  const float centreX = 0.5f * static_cast<float>(size.width - 1);
  const float dy = static_cast<float>(y) - 0.5f * static_cast<float>(size.height - 1);
  const float divisor = static_cast<float>(size.height) + static_cast<float>(size.height);
  const float estimate = _mm_cvtss_f32(_mm_rcp_ss(_mm_set_ss(divisor)));
  const float reciprocal = std::fma(-(estimate * divisor), estimate, estimate + estimate);
  for (int i = 0; i < count; i += 8) {
    const __m256i columns =
        _mm256_add_epi32(_mm256_set1_epi32(first + i), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
    const __m256 dx = _mm256_cvtepi32_ps(columns) - centreX;
    const __m256 dividends = pi * fma(dx, dx, _mm256_set1_ps(dy * dy));
    __m256 phases = dividends * reciprocal;
    if (count - i < 8) {
      // Only the columns that don't fill a group of four are divided. All others are multiplied by
      // the reciprocal.
      const __m256 quotients = dividends / divisor;
      phases = count - i < 4 ? quotients : _mm256_blend_ps(phases, quotients, 0xF0);
    }
    _mm256_store_ps(values + i, phases);
  }

  ownVmSinEntry_32f(values, values, count);
  const __m256 factor = _mm256_set1_ps(amplitude<T>);
  const __m256 middle = std::is_same_v<T, int16_t> ? _mm256_setzero_ps() : factor;
  for (int i = 0; i < count; i += 8) {
    _mm256_store_ps(values + i, fma(factor, _mm256_load_ps(values + i), middle));
  }
}

// Computes one quadrant, and writes each of its values to all four.
template <Layout layout, typename T>
NuqStatus drawRings(Image<T> dst, NuqSize size) {
  if (NuqStatus status = checkArguments(dst, size)) return status;
  const int columns = size.width - size.width / 2, rows = size.height - size.height / 2;
  for (int y = 0; y < rows; ++y) {
    for (int x = 0; x < columns; x += blockWidth) {
      const int count = std::min(blockWidth, columns - x);
      alignas(32) float sines[blockWidth];
      computeRings<T>(sines, x, count, y, size);
      T* const values = reinterpret_cast<T*>(sines);
      if constexpr (std::is_integral_v<T>) {
        ownVecConvert_32f_Sfs(sines, values, count, nuqRoundNearestEven, 0);
      }
      for (int row : {y, size.height - 1 - y}) {
        T* const pixels = dst.row(row);
        const int64_t mirrored = size.width - x - count;
        spreadValues<layout>(values, pixels + int64_t{x} * elementsOf(layout), count);
        spreadValues<layout, true>(values, pixels + mirrored * elementsOf(layout), count);
      }
    }
  }
  return nuqOk;
}

// ---- Ramps

// Clamps floats to the range of T. NaNs become 0.
template <typename T>
NUQI_INLINE __m256 saturate(__m256 x) {
  using Limits = std::numeric_limits<T>;
  const __m256 numbers = _mm256_and_ps(x, _mm256_cmp_ps(x, x, _CMP_ORD_Q));
  return _mm256_max_ps(
      _mm256_min_ps(numbers, _mm256_set1_ps(Limits::max())), _mm256_set1_ps(Limits::min()));
}

// Rounds halves away from zero: adds a half in single precision. convertRow truncates.
template <typename T>
NUQI_INLINE Register<float> prepareForStore(Register<float> values) {
  if constexpr (std::is_same_v<T, float>) return values;
  const __m256 x = values.floats();
  const __m256 half = _mm256_or_ps(_mm256_set1_ps(0.5f), _mm256_and_ps(x, _mm256_set1_ps(-0.0f)));
  return toRegister(saturate<T>(x + half));
}

template <typename T>
void convertValues(const float* values, T* converted, int64_t count) {
  convertRow(
      converted, count, [](Register<float> x) NUQI_INLINE_LAMBDA { return prepareForStore<T>(x); },
      values);
}

// Converts eight elements of a ramp, in the processor's current rounding mode. 16-bit ramps are
// summed up around zero, so unsigned ones are moved up here.
template <typename T>
NUQI_INLINE Register<T> toElements(__m256 values) {
  if constexpr (std::is_same_v<T, float>) {
    return toRegister(values);
  } else if constexpr (std::is_same_v<T, uint16_t>) {
    return toElements<int16_t>(values).template as<uint16_t>() ^ Register<T>::repeat(0x8000);
  } else {
    return {lanes::narrowOne<T>(Register<int32_t>{_mm256_cvtps_epi32(saturate<T>(values))})};
  }
}

// Stores up to 16 elements.
template <typename T>
void storeFew(T* dst, int64_t count, const float* values) {
  for (int64_t i = 0; i < count; i += 8) {
    toElements<T>(_mm256_load_ps(values + i)).storeFirst(dst + i, std::min<int64_t>(8, count - i));
  }
}

// Draws a ramp with running sums, from this position in a row on. The summation order, and with it
// the last bits, depends on the row's groups of 16 bytes. The elements before the next group are
// summed one by one. Then come blocks of 16 elements, each of which adds 16 slopes to the same
// element of the previous block. The rest is summed one by one again.
template <typename T>
void sumRamp(T* dst, int64_t position, int64_t count, float offset, float slope) {
  if (std::is_same_v<T, uint16_t>) offset += -32768;
  constexpr int block = 16, group = 16 / sizeof(T);
  alignas(32) float few[block] = {};
  __m128 next = _mm_setr_ps(0, 1, 2, 3) * slope;
  const int64_t single = std::min(count, (group - position % group) % group);
  for (int64_t i = 0; i < single; ++i) {
    few[i] = next[0] + offset;
    next += slope;
  }
  storeFew(dst, single, few);
  dst += single;
  count -= single;

  const __m128 second = next + 4 * slope, third = second + 4 * slope, fourth = third + 4 * slope;
  __m256 lower = _mm256_set_m128(second, next) + offset;
  __m256 upper = _mm256_set_m128(fourth, third) + offset;
  for (; count >= block; dst += block, count -= block) {
    storeBytes<8 * sizeof(T)>(dst, toElements<T>(lower).bits);
    storeBytes<8 * sizeof(T)>(dst + 8, toElements<T>(upper).bits);
    lower += block * slope;
    upper += block * slope;
  }
  float value = lower[0];
  for (int64_t i = 0; i < count; ++i) {
    few[i] = value;
    value += slope;
  }
  storeFew(dst, count, few);
}

// Draws a ramp in consecutive elements. Integers are filled in, not summed, where they saturate.
template <typename T>
void ownVecRamp(T* dst, int64_t count, float offset, float slope) {
  int64_t filled = 0;
  if constexpr (std::is_integral_v<T>) {
    if (slope == 0) {
      T value;
      convertValues(&offset, &value, 1);
      ownVecSet(value, dst, count);
      return;
    }
    const T first = slope > 0 ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max();
    const T last = slope > 0 ? std::numeric_limits<T>::max() : std::numeric_limits<T>::min();
    // The first integer position after the point where the ramp reaches a limit.
    const auto positionBehind = [offset, perUnit = 1 / slope](T limit) -> int64_t {
      const float position = std::fma(static_cast<float>(limit) - offset, perUnit, 1.0f);
      return static_cast<int64_t>(position > 0 ? std::min(position, 0x1p31f) : 0);
    };
    const int64_t start = positionBehind(first), end = positionBehind(last);
    if (end > 0 && end < count) {
      ownVecSet(last, dst + end, count - end);
      count = end;
    }
    if (start > 0) {
      filled = std::min(start, count);
      ownVecSet(first, dst, filled);
      offset = std::fma(static_cast<float>(filled), slope, offset);
    }
  }
  sumRamp(dst + filled, filled, count - filled, offset, slope);
}

// Draws the same ramp in every row.
template <Layout layout, typename T>
void drawHorizontalRamp(Image<T> dst, const Region& region, float offset, float slope) {
  constexpr int channels = elementsOf(layout);
  if constexpr (layout == Layout::AC4) {
    // Each piece is a ramp of its own.
    constexpr int piece = 1024 / sizeof(T);
    alignas(64) T values[piece];
    for (int64_t x = 0; x < region.width; x += piece) {
      const int64_t count = std::min<int64_t>(piece, region.width - x);
      ownVecRamp(values, count, offset, slope);
      for (int64_t y = 0; y < region.height; ++y) {
        spreadValues<layout>(values, dst.row(y) + x * channels, count);
      }
      offset = std::fma(static_cast<float>(count), slope, offset);
    }
  } else {
    ownVecRamp(dst.pixels, region.width, offset, slope);
    if constexpr (channels > 1) {
      // From the end, so that no value is overwritten before it is read.
      for (int64_t x = region.width - 1; x >= 0; --x) {
        const T value = loadElement(dst.pixels + x);
        for (int c = 0; c < channels; ++c) storeElement(dst.pixels + x * channels + c, value);
      }
    }
    copyRegion<T>(
        {dst.pixels, 0}, {dst.row(1), dst.step}, region.width * channels, region.height - 1);
  }
}

template <Layout layout, typename T>
void drawVerticalRamp(Image<T> dst, const Region& region, float offset, float slope) {
  for (int64_t y = 0; y < region.height; ++y) {
    const float exact = std::fma(static_cast<float>(y), slope, offset);
    T values[3];
    convertValues(&exact, values, 1);
    if constexpr (layout == Layout::AC4) {
      values[1] = values[2] = values[0];
      setElements<3, 4>(values, Image<T>{dst.row(y), 0}, {region.width, 1});
    } else {
      ownVecSet(values[0], dst.row(y), region.width * elementsOf(layout));
    }
  }
}

// Draws a ramp that follows the product of column and row.
template <Layout layout, typename T>
void drawProductRamp(Image<T> dst, const Region& region, float offset, float slope) {
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = 0; x < region.width; x += blockWidth) {
      const int count = static_cast<int>(std::min<int64_t>(blockWidth, region.width - x));
      alignas(32) float exact[blockWidth];
      T values[blockWidth];
      // Products of doubles are as exact as those of integers, and exist as vector instructions.
      const auto productsFrom = [&](int64_t column) {
        const __m256d columns = _mm256_setr_pd(0, 1, 2, 3) + static_cast<double>(column);
        return _mm256_cvtpd_ps(columns * static_cast<double>(y));
      };
      for (int i = 0; i < count; i += 8) {
        const __m256 products = _mm256_set_m128(productsFrom(x + i + 4), productsFrom(x + i));
        _mm256_store_ps(exact + i, fma(products, _mm256_set1_ps(slope), _mm256_set1_ps(offset)));
      }
      convertValues(exact, values, count);
      spreadValues<layout>(values, dst.row(y) + x * elementsOf(layout), count);
    }
  }
}

template <Layout layout, typename T>
NuqStatus drawRamp(Image<T> dst, const Region& region, float offset, float slope, NuqAxis axis) {
  if (NuqStatus status = checkArguments(dst, region)) return status;
  // Steps are rounded down to whole elements.
  dst.step -= dst.step % static_cast<int64_t>(sizeof(T));
  if (axis == nuqAxisHorizontal) drawHorizontalRamp<layout>(dst, region, offset, slope);
  if (axis == nuqAxisVertical) drawVerticalRamp<layout>(dst, region, offset, slope);
  if (axis == nuqAxisBoth) drawProductRamp<layout>(dst, region, offset, slope);
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define LAYOUT(type, T, layout)                                                              \
  NuqStatus nuqiImageJaehne_##type##_##layout##R(T* dst, int32_t dstStep, NuqSize roiSize) { \
    return drawRings<Layout::layout>(Image<T>{dst, dstStep}, roiSize);                       \
  }                                                                                          \
  NuqStatus nuqiImageRamp_##type##_##layout##R(                                              \
      T* dst, int32_t dstStep, NuqSize roiSize, float offset, float slope, NuqAxis axis) {   \
    return drawRamp<Layout::layout>(Image<T>{dst, dstStep}, roiSize, offset, slope, axis);   \
  }
#define TYPE(type, T) \
  LAYOUT(type, T, C1) \
  LAYOUT(type, T, C3) \
  LAYOUT(type, T, C4) \
  LAYOUT(type, T, AC4)

TYPE(8u, uint8_t)
TYPE(16u, uint16_t)
TYPE(16s, int16_t)
TYPE(32f, float)
