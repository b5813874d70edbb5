// Direct convolution of floats. The summation order is part of the result and must not change: taps
// are added in groups of eight, row by row, then the smaller last groups of all rows. TapOrders
// defines the order within a group. Valid convolutions with several channels begin with the
// kernel's last column, all others with its first one.
#include <array>
#include <bit>
#include <utility>

#include "core/finite.h"
#include "core/float_environment.h"
#include "core/order_text.h"
#include "match/strips.h"

namespace nuqi {
namespace {

struct TapOrders {
  static constexpr GroupOrders orders[] = {
      {},
      {"0", "s0"},
      {"10", "s01"},
      {"210", "s210"},
      {"30+21", "s03+21"},
      {"21304", "s21304"},
      {"5403+21", "104+s235"},
      {"(10+23)+654", "(s10+23)+654"},
      {"(10+23)+(64+75)", "(s10+23)+(64+75)"},
  };
};

// The products of a group of taps for one register of sums. The first tap meets the pixels from
// `place` on, and each further tap those one pixel before.
template <int channels>
struct TapProducts {
  const float* place;
  const __m256i (*factors)[phasesOf<channels>];
  int phase;

  template <int tap>
  NUQI_INLINE __m256 product() const {
    return _mm256_loadu_ps(place - tap * channels) * _mm256_castsi256_ps(factors[tap][phase]);
  }
  template <int tap>
  NUQI_INLINE __m256 addProduct(__m256 sum) const {
    return fma(
        _mm256_loadu_ps(place - tap * channels), _mm256_castsi256_ps(factors[tap][phase]), sum);
  }
};

// Adds the products of some taps to the sums or, if these are the first taps, initialises the sums.
template <int channels, int taps, bool isFirst>
void addTaps(const float* place, const float* kernel, __m256* sums, int registers) {
  constexpr int phases = phasesOf<channels>;
  __m256i factors[taps][phases];
  for (int tap = 0; tap < taps; ++tap) {
    repeatPixel<channels>(
        [&](int c) NUQI_INLINE_LAMBDA {
          return std::bit_cast<int32_t>(loadElement(kernel + tap * channels + c));
        },
        factors[tap]);
  }
  for (int i = 0; i < registers; i += phases) {
    for (int phase = 0; phase < phases; ++phase) {
      __m256& sum = sums[i + phase];
      const TapProducts<channels> products = {place + (i + phase) * 8, factors, phase};
      sum = sumInOrder<groupOrder<TapOrders, taps, !isFirst>, 0>(products, sum);
    }
  }
}

// Computes one strip. Infinite or NaN taps would turn the zeros beside the image into NaNs, so they
// count as 0 there. All results of such a strip must have the same taps inside the image.
template <int channels, bool areTapsFinite>
void convolveStrip(const Convolution<float>& convolution, const Strip& strip) {
  constexpr auto tables = []<int... i>(std::integer_sequence<int, i...>) {
    using AddTaps = void(const float*, const float*, __m256*, int);
    return std::array<std::array<AddTaps*, 8>, 2>{
        {{addTaps<channels, i + 1, false>...}, {addTaps<channels, i + 1, true>...}}};
  }
  (std::make_integer_sequence<int, 8>());

  const int64_t length = convolution.imageSize.width * channels;
  const int64_t width = convolution.kernelSize.width, grouped = width / 8 * 8;
  __m256 sums[Strip::maxRegisters];
  std::fill_n(sums, Strip::maxRegisters, _mm256_setzero_ps());
  const int registers = strip.registers();
  const auto addColumns = [&](int64_t row, int64_t done, int64_t taps) {
    const int64_t column = convolution.isFull || channels == 1 ? done : width - done - taps;
    const int64_t reach = (taps - 1) * channels;
    const int64_t x = strip.x - column * channels;
    // The last phases may lie beyond the strip.
    constexpr int phases = phasesOf<channels>;
    float copy[Strip::maxSums + 8 * 4];
    const float* const pixels = withZeros(convolution.image.row(row), length, x - reach,
                                          x + (registers + phases - 1) / phases * phases * 8, copy);
    const float* kernel = convolution.kernel.row(strip.y - row) + column * channels;
    float finite[8 * channels];
    if constexpr (!areTapsFinite) {
      for (int64_t i = 0; i < taps * channels; ++i) {
        const float tap = loadElement(kernel + i);
        const int64_t pixel = x - i / channels * channels;
        const bool isInImage = pixel >= 0 && pixel < length;
        finite[i] = isInImage || isFinite(tap) ? tap : 0;
      }
      kernel = finite;
    }
    // Only the image's first row initialises the sums. Results to which it doesn't contribute start
    // from 0, which is fixed.
    const bool isFirst = row == 0 && done == 0;
    tables[isFirst][taps - 1](pixels + reach, kernel, sums, registers);
  };
  const RowSpan rows = contributingRows(convolution, strip.y);
  for (int64_t row = rows.first; row <= rows.last; ++row) {
    for (int64_t done = 0; done < grouped; done += 8) addColumns(row, done, 8);
  }
  if (grouped < width) {
    for (int64_t row = rows.first; row <= rows.last; ++row) {
      addColumns(row, grouped, width - grouped);
    }
  }
  copyBytes(convolution.dst.row(strip.dstY) + strip.dstX, sums, strip.count * sizeof(float));
}

template <int channels>
void convolve(const Convolution<float>& convolution) {
  const int64_t length = convolution.imageSize.width * channels;
  const int64_t width = convolution.kernelSize.width * channels;
  if (!convolution.isFull ||
      areFinite(convolution.kernel, {width, convolution.kernelSize.height})) {
    return forEachStrip<channels>(convolution, [&](const Strip& strip) {
      convolveStrip<channels, true>(convolution, strip);
    });
  }
  // Surplus lanes may multiply infinity by 0.
  const FloatScope scope(ignoreInvalid);
  forEachStrip<channels>(convolution, [&](Strip strip) {
    for (const int64_t end = strip.x + strip.count; strip.x < end;) {
      // The strip is cut where the next column with an infinite or NaN tap enters or leaves the
      // image.
      int64_t next = end;
      for (int64_t x = 0; x < width; x += channels) {
        const int64_t edge = strip.x < x ? x : x + length;
        if (edge <= strip.x || edge >= next) continue;
        const Image<const float> column = {convolution.kernel.pixels + x, convolution.kernel.step};
        if (!areFinite(column, {channels, convolution.kernelSize.height})) next = edge;
      }
      strip.count = next - strip.x;
      convolveStrip<channels, false>(convolution, strip);
      strip.x += strip.count, strip.dstX += strip.count;
    }
  });
}

}  // namespace

void convolve32f(const Convolution<float>& convolution, int channels) {
  const auto function = channels == 1 ? convolve<1> : channels == 3 ? convolve<3> : convolve<4>;
  function(convolution);
}

}  // namespace nuqi
