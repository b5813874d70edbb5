// Generated images: rings that get finer outwards, and ramps.
#include <nuqi/test_images.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/round_floats.h"
#include "core/vector_math/vector_math.h"
#include "data/copy.h"

namespace nuqi {
namespace {

// Values are computed in blocks of this many, one per pixel.
constexpr int blockWidth = 256;

// Writes each value to the processed channels of its pixel, or of the pixels in reverse order.
template <Layout layout, bool isReversed = false, typename T>
void spreadValues(const T* values, T* pixels, int64_t count) {
  static constexpr Channels channels = {.destination = elementsOf(layout),
                                        .from = {0, 0, 0, layout == Layout::AC4 ? -1 : 0},
                                        .restoresKept = restoresAlpha<T>};
  PixelMover<channels, sizeof(T), isReversed>{{reinterpret_cast<const char*>(values)},
                                              {reinterpret_cast<char*>(pixels)}}
      .moveRow(count);
}

template <typename T>
NuqStatus checkArguments(Image<T> dst, const Region& region) {
  return firstError(notNull(dst.pixels), positiveSteps(dst.step), notEmpty(region));
}

// ---- Rings

// What a sine is multiplied by. Unsigned types and floats have their zero in the middle.
template <typename T>
constexpr float amplitude = std::is_same_v<T, float> ? 0.5f : 1 << (8 * sizeof(T) - 1);
template <>
constexpr float amplitude<int16_t> = 16384;

// The scaled sines of one row, from a column on. Not inlined, since the conversion that follows
// changes the rounding mode.
template <typename T>
[[gnu::noinline]] void computeRings(float* values, int first, int count, int y, NuqSize size) {
  constexpr float pi = 0x1.921FB6p+1f;
  const float centreX = 0.5f * static_cast<float>(size.width - 1);
  const float dy = static_cast<float>(y) - 0.5f * static_cast<float>(size.height - 1);
  const float dySquared = dy * dy;
  const auto phaseTimesDivisor = [=](int i) {
    const float dx = static_cast<float>(first + i) - centreX;
    return pi * std::fma(dx, dx, dySquared);
  };
  // Only the columns that don't fill a group of four are really divided.
  const float divisor = static_cast<float>(size.height) + static_cast<float>(size.height);
  const float estimate = _mm_cvtss_f32(_mm_rcp_ss(_mm_set_ss(divisor)));
  const float reciprocal = std::fma(-(estimate * divisor), estimate, estimate + estimate);
  const int grouped = count / 4 * 4;
  for (int i = 0; i < grouped; ++i) values[i] = phaseTimesDivisor(i) * reciprocal;
  for (int i = grouped; i < count; ++i) values[i] = phaseTimesDivisor(i) / divisor;

  ownVmSinEntry_32f(values, values, count);
  constexpr float middle = std::is_same_v<T, int16_t> ? 0 : amplitude<T>;
  for (int i = 0; i < count; ++i) values[i] = std::fma(amplitude<T>, values[i], middle);
}

// One quadrant is computed, and each of its values written to its four places.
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

// Rounds half away from zero by adding a half, in single precision, and cutting off the fraction,
// which convertRow does. NaNs become 0.
template <typename T>
NUQI_INLINE Register<float> prepareForStore(Register<float> values) {
  if constexpr (std::is_same_v<T, float>) return values;
  const __m256 x = values.floats();
  const __m256 half = _mm256_or_ps(_mm256_set1_ps(0.5f), _mm256_and_ps(x, _mm256_set1_ps(-0.0f)));
  const __m256 rounded =
      _mm256_min_ps(_mm256_add_ps(x, half), _mm256_set1_ps(std::numeric_limits<T>::max()));
  return toRegister(_mm256_and_ps(rounded, _mm256_cmp_ps(x, x, _CMP_ORD_Q)));
}

template <typename T>
void convertValues(const float* values, T* converted, int64_t count) {
  convertRow(
      converted, count, [](Register<float> x) NUQI_INLINE_LAMBDA { return prepareForStore<T>(x); },
      values);
}

// Rounds as the processor is set to.
template <typename T>
T roundAndSaturate(float value) {
  if constexpr (std::is_same_v<T, float>) return value;
  constexpr float lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
  return static_cast<T>(std::lrint(std::clamp(value, lowest, highest)));
}

// A ramp as running sums. Which sums, and so the last bits of the values, depends on where the row
// lies: elements in front of a 16-byte boundary are summed one by one, then come blocks of 16
// elements whose every element grows by 16 slopes, and the rest is summed one by one again. A row
// that never comes to such a boundary has no blocks.
template <typename T>
void sumRamp(T* dst, int64_t count, float offset, float slope) {
  constexpr int block = 16;
  // 16-bit values are summed around zero, whether signed or not.
  constexpr bool isBiased = std::is_same_v<T, uint16_t>;
  using Signed = std::conditional_t<isBiased, int16_t, T>;
  if (isBiased) offset += -32768;
  const auto store = [&](int64_t i, float value) {
    const Signed element = roundAndSaturate<Signed>(value);
    storeElement(dst + i, static_cast<T>(isBiased ? element + 32768 : element));
  };

  float values[block];
  for (int i = 0; i < 4; ++i) values[i] = static_cast<float>(i) * slope;
  int64_t x = 0;
  for (; x < count && reinterpret_cast<uintptr_t>(dst + x) % 16 != 0; ++x) {
    store(x, values[0] + offset);
    for (int i = 0; i < 4; ++i) values[i] += slope;
  }
  for (int i = 4; i < block; ++i) values[i] = values[i - 4] + 4 * slope;
  for (float& value : values) value += offset;
  for (; x + block <= count; x += block) {
    for (int i = 0; i < block; ++i) {
      store(x + i, values[i]);
      values[i] += block * slope;
    }
  }
  for (; x < count; ++x) {
    store(x, values[0]);
    values[0] += slope;
  }
}

// A ramp in consecutive elements. Integers beyond the range of T are not summed but filled in.
template <typename T>
void ownVecRamp(T* dst, int64_t count, float offset, float slope) {
  if constexpr (std::is_integral_v<T>) {
    if (slope == 0) {
      T value;
      convertValues(&offset, &value, 1);
      ownVecSet(value, dst, count);
      return;
    }
    const T first = slope > 0 ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max();
    const T last = slope > 0 ? std::numeric_limits<T>::max() : std::numeric_limits<T>::min();
    // The first whole position behind the point where the ramp comes to a limit.
    const auto positionBehind = [offset, perUnit = 1 / slope](T limit) -> int64_t {
      const float position = std::fma(static_cast<float>(limit) - offset, perUnit, 1.0f);
      if (position > 0x1p31f) return std::numeric_limits<int32_t>::max();
      return position > 0 && position < 0x1p31f ? static_cast<int64_t>(position) : 0;
    };
    const int64_t start = positionBehind(first), end = positionBehind(last);
    if (end > 0 && end < count) {
      ownVecSet(last, dst + end, count - end);
      count = end;
    }
    if (start > 0) {
      const int64_t filled = std::min(start, count);
      ownVecSet(first, dst, filled);
      dst += filled;
      count -= filled;
      offset = std::fma(static_cast<float>(filled), slope, offset);
    }
  }
  sumRamp(dst, count, offset, slope);
}

// The same ramp in every row.
template <Layout layout, typename T>
void drawHorizontalRamp(Image<T> dst, const Region& region, float offset, float slope) {
  constexpr int channels = elementsOf(layout);
  if constexpr (layout == Layout::AC4) {
    // In pieces that are ramps of their own.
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
    copyRegion<T>({dst.pixels, 0}, {dst.row(1), dst.step}, region.width * channels,
                  region.height - 1);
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

// Follows the product of column and row.
template <Layout layout, typename T>
void drawProductRamp(Image<T> dst, const Region& region, float offset, float slope) {
  for (int64_t y = 0; y < region.height; ++y) {
    for (int64_t x = 0; x < region.width; x += blockWidth) {
      const int count = static_cast<int>(std::min<int64_t>(blockWidth, region.width - x));
      float exact[blockWidth];
      T values[blockWidth];
      // Products of doubles, which vectors have and which are as exact as those of integers.
      const double firstColumn = static_cast<double>(x), row = static_cast<double>(y);
      for (int i = 0; i < count; ++i) {
        exact[i] = std::fma(static_cast<float>((firstColumn + i) * row), slope, offset);
      }
      convertValues(exact, values, count);
      spreadValues<layout>(values, dst.row(y) + x * elementsOf(layout), count);
    }
  }
}

template <Layout layout, typename T>
NuqStatus drawRamp(Image<T> dst, const Region& region, float offset, float slope, NuqAxis axis) {
  if (NuqStatus status = checkArguments(dst, region)) return status;
  // Rows are whole elements apart.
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
  NuqStatus nuqiImageRamp_##type##_##layout##R(T* dst, int32_t dstStep, NuqSize roiSize,     \
                                               float offset, float slope, NuqAxis axis) {    \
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
