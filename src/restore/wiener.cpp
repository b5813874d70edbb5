// The Wiener filter removes noise by moving each pixel towards the mean of those under the mask. Of
// its distance from the mean, the fraction (variance - noise) / variance remains, or nothing if the
// variance is below the noise. If the caller doesn't know the noise, it is estimated as the mean of
// all variances.
//
// The values under the mask, and their squares, are added up in running sums, which are updated
// from row to row and from pixel to pixel: what enters the mask is added, and what leaves it is
// subtracted. With floats, the order of these operations is part of the result. Rounding errors
// left by bright pixels accumulate in the running sums, and show up below and to the right. Images
// where that would be visible are filtered in double precision.
#include <nuqi/min_max.h>
#include <nuqi/sum.h>
#include <nuqi/wiener.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "core/buffer.h"
#include "core/check.h"
#include "core/convert_loop.h"
#include "core/running_sums.h"
#include "data/copy.h"
#include "filter/mask.h"
#include "stats/mean_ac4.h"
#include "stats/row_mean.h"

namespace nuqi {
namespace {

// ---- Buffers -----------------------------------------------------------------------------------

// A row of sums of the values, and one of their squares, as integers, floats or doubles.
struct Rows {
  void* of[2];

  template <typename Sum>
  Sum* row(int power) const {
    return static_cast<Sum*>(of[power]);
  }
};

struct Work {
  Rows rows[2];

  Work(BufferAreas& areas, int64_t width, const Mask& mask, int64_t channels) {
    const int64_t cells = (channels * width + (channels == 1 ? mask.width : 0) + 6) & ~int64_t{3};
    for (Rows& row : rows) {
      for (void*& power : row.of) power = areas.take<float>(cells);
    }
  }
};

// ---- Sums --------------------------------------------------------------------------------------

constexpr int powers = 2;

// The source, from the first pixel under the mask of the first result on. `level` is subtracted
// from its pixels if the sums are floats.
template <typename Sum, typename T>
struct Windows : Image<const T> {
  Sum level;
};

NUQI_INLINE Register<float> squareOf(Register<float> value) {
  return toRegister(value.floats() * value.floats());
}
NUQI_INLINE Register<double> squareOf(Register<double> value) {
  return toRegister(value.doubles() * value.doubles());
}
NUQI_INLINE Register<int32_t> squareOf(Register<int32_t> value) {
  return {_mm256_mullo_epi32(value.bits, value.bits)};
}

// Calls run with a function that turns pixels into what is summed: their values, or the squares.
template <typename Sum, typename Run>
void withPower(int power, Sum level, Run run) {
  const auto valueOf = [=](Register<Sum> pixel) NUQI_INLINE_LAMBDA {
    return std::is_integral_v<Sum> ? pixel : pixel - Register<Sum>::repeat(level);
  };
  if (power == 0) {
    run(valueOf);
  } else {
    run([=](Register<Sum> pixel) NUQI_INLINE_LAMBDA { return squareOf(valueOf(pixel)); });
  }
}
template <typename Sum, typename T>
Sum powerOf(int power, Sum level, const T* element) {
  const Sum value = loadElement(element) - level;
  return power == 0 ? value : value * value;
}

template <typename Sum, typename T>
void sumFirstRow(Layout layout, const Windows<Sum, T>& windows, const Mask& mask, int64_t width,
                 const Rows& rows) {
  const int64_t stride = elementsOf(layout), alpha = stride - processedChannels(layout);
  const int64_t count = width * stride - alpha;
  for (int power = 0; power < powers; ++power) {
    Sum* const sums = rows.row<Sum>(power);
    std::fill_n(sums, count + alpha, Sum{0});
    for (int64_t i = 0; i < std::min<int64_t>(count, 4); ++i) {
      for (int64_t y = 0; y < mask.height; ++y) {
        for (int64_t x = 0; x < mask.width; ++x) {
          sums[i] += powerOf(power, windows.level, windows.row(y) + i + x * stride);
        }
      }
    }
    // Each sum is that of the previous pixel, plus what enters the mask, minus what leaves it.
    for (int64_t y = 0; y < mask.height && count > 4; ++y) {
      const T* const leaving = windows.row(y) + 4 - stride;
      withPower(power, windows.level, [&](auto valueOf) {
        convertRow(
            sums + 4, count - 4,
            [=](Register<Sum> sum, Register<Sum> a, Register<Sum> b)
                NUQI_INLINE_LAMBDA { return sum + (valueOf(b) - valueOf(a)); },
            sums + 4, leaving, leaving + mask.width * stride);
      });
    }
    for (int64_t i = 4; i < count; ++i) sums[i] += sums[i - stride];
  }
}

// The differences between the row that enters the mask at the bottom and the one that leaves it at
// the top.
template <typename Sum, typename T>
void getChanges(int power, Sum level, const T* top, const T* below, int64_t count, Sum* changes) {
  if (count < 1) return;
  withPower(power, level, [&](auto valueOf) {
    convertRow(
        changes, count,
        [=](Register<Sum> a, Register<Sum> b)
            NUQI_INLINE_LAMBDA { return valueOf(b) - valueOf(a); },
        top, below);
  });
}

// With one channel, masks with 3 and 5 columns use no running sums along the row: for each result,
// they add up the changes of their columns in this order. Integers, whose order doesn't matter, are
// summed here under masks of all widths.
template <typename Sum>
void addChanges(Sum* changes, int64_t maskWidth, int64_t width, const Sum* oldSums) {
  const auto from = [=](int64_t column) { return Image<const Sum>{changes + column, 0}; };
  const Image<Sum> sums = {changes, 0};
  const Image<const Sum> old = {oldSums, 0};
  if (maskWidth == 3) {
    mapElements(
        sums, width, 1,
        [](auto a, auto b, auto c, auto sum) NUQI_INLINE_LAMBDA { return (a + b) + (c + sum); },
        from(0), from(1), from(2), old);
  } else if (maskWidth == 5) {
    mapElements(
        sums, width, 1,
        [](auto a, auto b, auto c, auto d, auto e, auto sum)
            NUQI_INLINE_LAMBDA { return (e + sum) + ((a + b) + (c + d)); },
        from(0), from(1), from(2), from(3), from(4), old);
  } else if constexpr (std::is_integral_v<Sum>) {
    const int64_t whole = width & -Register<Sum>::count;  // the elements that fill whole registers
    sumNeighbours(changes, maskWidth, whole, changes);
    for (int64_t i = whole; i < width; ++i) {
      changes[i] = std::accumulate(changes + i, changes + i + maskWidth, Sum{0});
    }
    mapElements(
        sums, width, 1, [](auto a, auto sum) NUQI_INLINE_LAMBDA { return a + sum; }, from(0), old);
  }
}
template <typename Sum, typename T>
void addColumns(const Windows<Sum, T>& windows, const Mask& mask, int64_t width, const Rows& rows,
                const Rows& next) {
  for (int power = 0; power < powers; ++power) {
    Sum* const sums = next.row<Sum>(power);
    getChanges(power, windows.level, windows.row(0), windows.row(mask.height),
               width + mask.width - 1, sums);
    addChanges(sums, mask.width, width, rows.row<Sum>(power));
  }
}

// Every pixel is processed as four elements. Integers wrap around in the unused ones.
template <typename Sum>
using Pixel [[gnu::vector_size(4 * sizeof(Sum))]] =
    std::conditional_t<std::is_integral_v<Sum>, uint32_t, Sum>;

template <typename Sum>
NUQI_INLINE Pixel<Sum> loadPixel(const Sum* elements) {
  return loadElement(reinterpret_cast<const Pixel<Sum>*>(elements));
}

template <typename Sum, typename T>
void sumNextRow(Layout layout, const Windows<Sum, T>& windows, const Mask& mask, int64_t width,
                const Rows& rows, const Rows& next) {
  if (layout == Layout::C1 && (std::is_integral_v<Sum> || mask.width == 3 || mask.width == 5)) {
    return addColumns(windows, mask, width, rows, next);
  }
  const int64_t stride = elementsOf(layout), channels = processedChannels(layout);
  constexpr int64_t block = 504;  // a whole number of pixels
  const int64_t reach = mask.width * stride, count = width * stride - (stride - channels);
  const Sum level = windows.level;
  const T *const top = windows.row(0), *const below = windows.row(mask.height);
  Sum first[powers][4] = {};
  for (int power = 0; power < powers; ++power) {
    for (int64_t pixel = 0; pixel < reach; pixel += stride) {
      for (int64_t c = 0; c < channels; ++c) {
        first[power][c] +=
            powerOf(power, level, below + pixel + c) - powerOf(power, level, top + pixel + c);
      }
    }
  }
  Pixel<Sum> changes[powers] = {loadPixel(first[0]), loadPixel(first[1])};
  // What leaves the mask at each pixel. What enters it there lies `ahead` elements further on.
  const int64_t ahead = std::min(reach, block + 4);
  Sum leaving[powers][2 * block + 12];
  for (int64_t start = 0; start < count; start += block) {
    const int64_t end = std::min(count - start, block);
    for (int power = 0; power < powers; ++power) {
      const T *const a = top + start, *const b = below + start;
      Sum *const left = leaving[power], *const entering = left + ahead;
      getChanges(power, level, a, b, std::min(ahead, end), left);
      std::fill_n(left + end, 4, Sum{0});
      // After the last pixel, nothing enters.
      const int64_t entered = std::clamp<int64_t>(count - stride - start, 0, end);
      getChanges(power, level, a + reach, b + reach, entered, entering);
      std::fill_n(entering + entered, 8, Sum{0});
    }
    for (int64_t i = 0; i < end; i += stride) {
      // Surplus elements are overwritten by the next pixels, or lie beyond the row.
      for (int power = 0; power < powers; ++power) {
        const Sum* const left = leaving[power] + i;
        storeElement(reinterpret_cast<Pixel<Sum>*>(next.row<Sum>(power) + start + i),
                     changes[power] + loadPixel(rows.row<Sum>(power) + start + i));
        changes[power] = (changes[power] + loadPixel(left + ahead)) - loadPixel(left);
      }
    }
  }
}

// Calls run(y, sums) for each row of a region until it returns false.
template <typename Sum, typename T, typename Run>
bool forRows(Layout layout, Windows<Sum, T> windows, const Mask& mask, const Region& region,
             const Rows (&rows)[2], Run run) {
  sumFirstRow(layout, windows, mask, region.width, rows[0]);
  for (int64_t y = 0; y < region.height; ++y) {
    if (y + 1 < region.height) {
      sumNextRow(layout, windows, mask, region.width, rows[y % 2], rows[(y + 1) % 2]);
      windows.pixels = windows.row(1);
    }
    if (!run(y, rows[y % 2])) return false;
  }
  return true;
}

// The same in double precision, but with run(x, y, width, sums), whose sums are converted to
// floats. The region is processed in blocks of columns, so that their sums fit on the stack.
template <typename T, typename Run>
void forBlocks(Layout layout, const Windows<float, T>& windows, const Mask& mask,
               const Region& region, Run run) {
  constexpr int64_t block = 2016;  // a whole number of pixels
  const int64_t stride = elementsOf(layout);
  double sums[2][powers][block + 8] = {};
  const Rows rows[2] = {{{sums[0][0], sums[0][1]}}, {{sums[1][0], sums[1][1]}}};
  for (int64_t x = 0; x < region.width; x += block / stride) {
    const int64_t width = std::min(block / stride, region.width - x);
    const Windows<double, T> first = {{windows.pixels + x * stride, windows.step}, windows.level};
    forRows(layout, first, mask, {width, region.height}, rows, [&](int64_t y, const Rows& row) {
      for (int power = 0; power < powers; ++power) {
        convertRow(
            row.row<float>(power), width * stride,
            [](Register<double> sum) NUQI_INLINE_LAMBDA { return sum; }, row.row<double>(power));
      }
      run(x, y, width, row);
      return true;
    });
  }
}

// ---- The noise ---------------------------------------------------------------------------------

// Replaces a row of sums of squares by the variances, times the number of pixels, or by the gains.
// A gain is the fraction of a pixel's distance from the mean that remains. It is 0 if the variance
// is below the noise.
enum class Replacement {
  Variances,
  Gains
};
template <typename Sum, Replacement replacement>
float* replaceSquares(const Rows& rows, int64_t count, float reciprocal,
                      const Pattern<float>& noise) {
  auto* const results = static_cast<float*>(rows.of[1]);
  const auto fromSums =
      [factor = _mm256_set1_ps(reciprocal)](
          Register<Sum> sum, Register<Sum> square, Register<float> power) NUQI_INLINE_LAMBDA {
        const __m256 value = toFloats(sum), least = power.floats();
        const __m256 variance = _mm256_max_ps(toFloats(square) - value * value * factor, least);
        return toRegister(
            replacement == Replacement::Variances ? variance : (variance - least) / variance);
      };
  mapElements(Image<float>{results, 0}, count, 1, fromSums, Image<const Sum>{rows.row<Sum>(0), 0},
              Image<const Sum>{rows.row<Sum>(1), 0}, noise);
  return results;
}

template <Layout layout>
void getMeans(const float* values, int64_t width, double* means) {
  const NuqSize row = {static_cast<int32_t>(width), 1};
  const int32_t step = 4 * elementsOf(layout) * row.width;
  if constexpr (layout == Layout::C1) {
    float mean = 0;
    ownVecMean_32f(values, row.width, &mean, nuqHintFast);
    means[0] = mean;
  }
  if constexpr (layout == Layout::C3) nuqiMean_32f_C3R(values, step, row, means, nuqHintFast);
  if constexpr (layout == Layout::C4) nuqiMean_32f_C4R(values, step, row, means, nuqHintFast);
  if constexpr (layout == Layout::AC4) ownMean_AC4(values, step, row, means, nuqHintFast);
}

// The minimum and the maximum of all pixels under the masks, for each channel.
template <Layout layout, typename T>
void findExtremes(Image<const T> windows, const Mask& mask, const Region& region, T* least,
                  T* largest) {
  const NuqSize size = {static_cast<int32_t>(region.width + mask.width - 1),
                        static_cast<int32_t>(region.height + mask.height - 1)};
  const auto find = [&](auto minMax) {
    minMax(windows.pixels, static_cast<int32_t>(windows.step), size, least, largest);
  };
  if constexpr (sizeof(T) == 2) {
    if constexpr (layout == Layout::C1) find(nuqiMinMax_16s_C1R);
    if constexpr (layout == Layout::C3) find(nuqiMinMax_16s_C3R);
    if constexpr (layout == Layout::C4) find(nuqiMinMax_16s_C4R);
    if constexpr (layout == Layout::AC4) find(nuqiMinMax_16s_AC4R);
  } else {
    if constexpr (layout == Layout::C1) find(nuqiMinMax_32f_C1R);
    if constexpr (layout == Layout::C3) find(nuqiMinMax_32f_C3R);
    if constexpr (layout == Layout::C4) find(nuqiMinMax_32f_C4R);
    if constexpr (layout == Layout::AC4) find(nuqiMinMax_32f_AC4R);
  }
}

// The noise of each channel is estimated as the mean of its variances.
template <Layout layout, typename Sum, typename T>
void estimateNoise(const Windows<Sum, T>& windows, const Mask& mask, const Region& region,
                   const Work& work, float* noise) {
  constexpr int channels = processedChannels(layout);
  double sums[channels] = {};
  forRows(layout, windows, mask, region, work.rows, [&](int64_t, const Rows& rows) {
    const float* const variances = replaceSquares<Sum, Replacement::Variances>(
        rows, region.width * elementsOf(layout), mask.reciprocal(), Pattern<float>(0.0f));
    double means[4];
    getMeans<layout>(variances, region.width, means);
    for (int c = 0; c < channels; ++c) sums[c] += means[c];
    return true;
  });
  for (int c = 0; c < channels; ++c) {
    noise[c] = static_cast<float>(sums[c] / static_cast<double>(region.height));
  }
}

// ---- The filter --------------------------------------------------------------------------------

// Channels with less noise than this remain unchanged.
constexpr float epsilon = 0x1p-23f;

// Whether a row has faint pixels, other than black ones, whose neighbours under the mask are also
// faint. There, rounding errors of the running sums would be visible.
template <Layout layout>
bool hasFaintPixels(const float* pixels, const float* squares, int64_t width, const Mask& mask,
                    const float* faint) {
  constexpr int stride = elementsOf(layout);
  const float factor = mask.reciprocal();
  bool isFound = false;
  for (int c = 0; c < processedChannels(layout); ++c) {
    for (int64_t i = c; i < width * stride; i += stride) {
      const float pixel = loadElement(pixels + i);
      isFound |= pixel != 0 && pixel * pixel < faint[c] && squares[i] * factor < faint[c];
    }
  }
  return isFound;
}

template <Layout layout, typename Sum, typename T>
void removeNoise(const Windows<Sum, T>& windows, Image<const T> src, Image<T> dst,
                 const Region& region, const Mask& mask, const float* noise, const float* faint,
                 const Work& work) {
  constexpr int stride = elementsOf(layout), channels = processedChannels(layout);
  float divisors[channels];  // none may be 0; alpha gets a 1 in the pattern
  for (int c = 0; c < channels; ++c) divisors[c] = noise[c] < epsilon ? 1 : noise[c];
  const auto pattern = Pattern<float>::template of<layout>(divisors, 1);
  const float factor = mask.reciprocal();
  const Sum level = windows.level;
  const auto restoreRow = [&](int64_t x, int64_t y, int64_t width, const Rows& rows) {
    const float* const gains =
        replaceSquares<Sum, Replacement::Gains>(rows, width * stride, factor, pattern);
    const auto restore =
        [=](Register<float> pixel, Register<float> sum, Register<float> gain) NUQI_INLINE_LAMBDA {
          __m256 mean = sum.floats() * factor;
          if constexpr (std::is_same_v<Sum, float>) mean = mean + level;
          const __m256 value = mean + (pixel.floats() - mean) * gain.floats();
          if constexpr (std::is_same_v<T, float>) {
            return toRegister(value);
          } else {
            return roundFloats<nuqRoundNearestEven>(value);
          }
        };
    const T* const from = src.row(y) + x * stride;
    T* const to = dst.row(y) + x * stride;
    convertPixels<layout>(Image<T>{to, 0}, {width, 1}, restore, Image<const T>{from, 0},
                          Image<const Sum>{rows.row<Sum>(0), 0}, Image<const float>{gains, 0});
    for (int c = 0; c < channels; ++c) {
      for (int64_t i = c; noise[c] < epsilon && i < width * stride; i += stride) {
        storeElement(to + i, loadElement(from + i));
      }
    }
  };
  const auto run = [&](int64_t y, const Rows& rows) {
    if constexpr (std::is_same_v<T, float>) {
      // Checking every eighth row finds all areas that are large enough to be visible.
      if (y % 8 == 0 && level == 0 &&
          hasFaintPixels<layout>(src.row(y), rows.row<float>(1), region.width, mask, faint)) {
        return false;
      }
    }
    restoreRow(0, y, region.width, rows);
    return true;
  };
  bool isNoiseFaint = false;
  for (int c = 0; c < channels; ++c) {
    isNoiseFaint |= noise[c] >= epsilon && noise[c] * factor < faint[c];
  }
  if (!isNoiseFaint && forRows(layout, windows, mask, region, work.rows, run)) return;
  if constexpr (std::is_same_v<Sum, float>) forBlocks(layout, windows, mask, region, restoreRow);
}

template <typename Sum, Layout layout, typename T>
void filter(Image<const T> src, Image<T> dst, const Region& region, const Mask& mask,
            NuqPoint anchor, float* levels, const Work& work) {
  constexpr int channels = processedChannels(layout);
  Windows<Sum, T> windows = {
      {src.row(anchor.y + 1 - mask.height) + (anchor.x + 1 - mask.width) * elementsOf(layout),
       src.step},
      0};
  float range = sizeof(T) == 1 ? 65025.0f : 65535.0f * 65535.0f;  // squared
  T leasts[channels] = {}, largests[channels] = {};
  if constexpr (sizeof(T) > 1) {
    findExtremes<layout, T>(windows, mask, region, leasts, largests);
    const float least = *std::min_element(leasts, leasts + channels);
    const float largest = *std::max_element(largests, largests + channels);
    const float contrast = largest - least;
    if (sizeof(T) == 4) range = contrast * contrast;
    // If pixels differ by less than their common level, the variances would get lost when the
    // squares are rounded. Subtracting the pixel nearest to 0 makes all values small, and is exact.
    if (least > contrast) windows.level = least;
    if (-largest > contrast) windows.level = largest;
  }
  float noise[channels];  // the variance, times the number of pixels
  if (std::any_of(
          levels, levels + channels, [](float level) { return std::abs(level) < epsilon; })) {
    estimateNoise<layout>(windows, mask, region, work, noise);
    for (int c = 0; c < channels; ++c) {
      // Rounding errors aren't noise: a channel whose pixels are all equal has none.
      if (sizeof(T) > 1 && leasts[c] == largests[c]) noise[c] = 0;
      levels[c] = range == 0      ? 0
                  : sizeof(T) < 4 ? noise[c] * (mask.reciprocal() * (1 / range))
                                  : noise[c] * mask.reciprocal() / range;
    }
  } else {
    for (int c = 0; c < channels; ++c) {
      noise[c] = static_cast<float>(mask.pixels()) * range * levels[c];
    }
  }
  if (std::all_of(noise, noise + channels, [](float power) { return power < epsilon; })) {
    if constexpr (layout == Layout::AC4) {
      mapPixels<layout>(
          dst, region, [](auto pixel) NUQI_INLINE_LAMBDA { return pixel; }, src);
    } else {
      copyRegion(src, dst, region.width * elementsOf(layout), region.height);
    }
  } else {
    float faint[channels];  // the square of a 512th of the brightest pixel
    for (int c = 0; c < channels; ++c) {
      const float least = leasts[c] - windows.level, largest = largests[c] - windows.level;
      faint[c] = std::max(least * least, largest * largest) * 0x1p-18f;
    }
    removeNoise<layout>(windows, src, dst, region, mask, noise, faint, work);
  }
}

template <typename T, Layout layout>
NuqStatus checkAndFilter(Image<const T> src, Image<T> dst, const Region& region, NuqSize maskSize,
                         NuqPoint anchor, float* levels, void* buffer) {
  const Mask mask = {maskSize.width, maskSize.height};
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels, levels, buffer), notEmpty(region),
          std::min(mask.width, mask.height) < 2 ? nuqErrMaskSize : nuqOk,
          anchor.x < 0 || anchor.x >= mask.width || anchor.y < 0 || anchor.y >= mask.height
              ? nuqErrAnchor
              : nuqOk,
          positiveSteps(src.step, dst.step))) {
    return status;
  }
  const auto isWrong = [](float level) { return level < 0 || level >= 1; };
  if (std::any_of(levels, levels + processedChannels(layout), isWrong)) return nuqErrNoiseRange;

  BufferAreas areas(buffer, 16);
  const Work work(areas, region.width, mask, elementsOf(layout));
  // Unless the mask is huge, sums of squared bytes fit into an int.
  if (sizeof(T) == 1 && mask.pixels() <= 33025) {
    filter<std::conditional_t<sizeof(T) == 1, int32_t, float>, layout>(
        src, dst, region, mask, anchor, levels, work);
  } else {
    filter<float, layout>(src, dst, region, mask, anchor, levels, work);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiFilterWienerGetBufferSize(NuqSize roiSize, NuqSize maskSize, int32_t channels,
                                        int32_t* bufferSize) {
  if (NuqStatus status =
          firstError(notNull(bufferSize), notEmpty(roiSize), oneThreeOrFour(channels),
                     std::min(maskSize.width, maskSize.height) < 2 ? nuqErrMaskSize : nuqOk)) {
    return status;
  }
  BufferAreas areas;
  Work(areas, roiSize.width, {maskSize.width, maskSize.height}, channels);
  return reportSize(areas.bytes() + 15, bufferSize);
}

#define WIENER(code, T, layout)                                                                  \
  NuqStatus nuqiFilterWiener_##code##_##layout##R(                                               \
      const T* src, int32_t srcStep, T* dst, int32_t dstStep, NuqSize roiSize, NuqSize maskSize, \
      NuqPoint anchor, float* noise, void* buffer) {                                             \
    return checkAndFilter<T, Layout::layout>(                                                    \
        {src, srcStep}, {dst, dstStep}, roiSize, maskSize, anchor, noise, buffer);               \
  }
#define LAYOUTS(code, T) \
  WIENER(code, T, C1)    \
  WIENER(code, T, C3)    \
  WIENER(code, T, C4)    \
  WIENER(code, T, AC4)

LAYOUTS(8u, uint8_t)
LAYOUTS(16s, int16_t)
LAYOUTS(32f, float)
