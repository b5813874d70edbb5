// Direct convolution of integers.
//
// The products of two neighbouring taps are computed and added in one step, exactly. Sums of 8u
// stay exact. Those of 16s are floats, so the order in which the pairs are added is part of the
// result.
#include <bit>

#include "core/float_lanes.h"
#include "match/strips.h"

namespace nuqi {
namespace {

// The order in which the taps in a row of the kernel are added.
enum class Order {
  Up,  // blocks of four, the second pair of each block first
  UpOneByOne,
  Down,             // pairs from the end on; if one tap is left over, the first, it comes last
  DownWithSingles,  // the same, but taps that don't fill a block of four are added one by one
};

// A single tap, or two neighbouring ones.
struct Taps {
  int first, count;
};

// The next taps of a row, at most 32, in summation order. The number of entries is even: one of the
// last two may be empty.
struct TapList {
  static constexpr int maxTaps = 32;

  Taps taps[maxTaps];
  int count = 0;
  int64_t begin, end;  // the range of these taps in the row

  TapList(Order order, int64_t width, int64_t done) {
    const auto number = static_cast<int>(std::min<int64_t>(width - done, maxTaps));
    const bool isUp = order == Order::Up || order == Order::UpOneByOne;
    begin = isUp ? done : width - done - number;
    end = begin + number;
    if (order == Order::Up) {
      for (int i = 0; i < number; i += 4) {
        add(i + 2, std::clamp(number - i - 2, 0, 2));
        add(i, std::min(number - i, 2));
      }
    } else if (order == Order::UpOneByOne) {
      for (int i = 0; i < number; ++i) add(i, 1);
    } else {
      const int paired = order == Order::Down ? number / 2 * 2 : number / 4 * 4;
      for (int i = 0; i < paired; i += 2) add(number - i - 2, 2);
      for (int i = number - paired; i > 0; --i) add(i - 1, 1);
    }
    if (count % 2 != 0) add(0, 0);
  }

 private:
  void add(int first, int tapCount) { taps[count++] = {tapCount == 0 ? 0 : first, tapCount}; }
};

// The pixels that a pair of taps is multiplied by. For each of eight results, these are the pixel
// for the first tap and the one before it, for the second tap.
template <int channels>
NUQI_INLINE __m256i pairsOfPixels(const uint8_t* second) {
  constexpr auto places = [] {
    std::array<int8_t, 32> bytes{};
    for (int i = 0; i < 8; ++i) {
      bytes[4 * i] = static_cast<int8_t>(i + channels), bytes[4 * i + 2] = static_cast<int8_t>(i);
      bytes[4 * i + 1] = bytes[4 * i + 3] = -1;
    }
    return bytes;
  }();
  const __m256i pixels =
      _mm256_broadcastsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(second)));
  return _mm256_shuffle_epi8(pixels, Register<int8_t>::load(places.data()).bits);
}
template <int channels>
NUQI_INLINE __m256i pairsOfPixels(const int16_t* second) {
  constexpr auto places = [] {
    std::array<int8_t, 32> bytes{};
    for (int i = 0; i < 8; ++i) {
      for (int byte = 0; byte < 2; ++byte) {
        bytes[4 * i + byte] = static_cast<int8_t>((i % 4 + channels) * 2 + byte);
        bytes[4 * i + 2 + byte] = static_cast<int8_t>(i % 4 * 2 + byte);
      }
    }
    return bytes;
  }();
  const __m256i pixels = _mm256_loadu2_m128i(
      reinterpret_cast<const __m128i*>(second + 4), reinterpret_cast<const __m128i*>(second));
  return _mm256_shuffle_epi8(pixels, Register<int8_t>::load(places.data()).bits);
}

// Sums of 8u are integers, those of 16s are floats.
template <typename T>
NUQI_INLINE __m256i addProducts(__m256i sum, __m256i products) {
  if constexpr (sizeof(T) == 1) {
    return _mm256_add_epi32(sum, products);
  } else {
    // If both taps and both pixels are -32768, the sum is 2^31 and wraps around. The largest
    // integer takes its place, which becomes 2^31 when it is converted to float.
    const __m256i lowest = _mm256_set1_epi32(INT32_MIN);
    products = _mm256_xor_si256(products, _mm256_cmpeq_epi32(products, lowest));
    return _mm256_castps_si256(_mm256_castsi256_ps(sum) + _mm256_cvtepi32_ps(products));
  }
}
template <typename T>
NUQI_INLINE __m256 sumsToFloats(__m256i sums) {
  return sizeof(T) == 1 ? _mm256_cvtepi32_ps(sums) : _mm256_castsi256_ps(sums);
}

template <int channels>
struct Term {
  int64_t distance;  // from a result's position back to its pixel for the second tap
  __m256i factors[phasesOf<channels>];
};

template <typename T, int channels>
Term<channels> termOf(const T* kernel, Taps taps) {
  Term<channels> term;
  term.distance = (taps.first + 1) * channels;
  const T* const tap = kernel + taps.first * channels;
  repeatPixel<channels>(
      [&](int c) NUQI_INLINE_LAMBDA {
        const uint32_t first = taps.count > 0 ? static_cast<uint16_t>(loadElement(tap + c)) : 0;
        const uint32_t second = taps.count > 1 ? loadElement(tap + channels + c) : 0;
        return static_cast<int32_t>(first | second << 16);
      },
      term.factors);
  return term;
}

// Adds the products of two terms to the sums: first those of `first`, then those of `second`.
// `place` is the position of the first sum in the image's row.
//
// Sums of floats depend on this order, and for every four taps, one pixel in a row of results has
// it reversed: the third pixel for the kernel's first four taps, the seventh for the next four, and
// so on. With three channels, only the first two elements of the pixel are affected. `swapped` is
// where the pixel begins, counted from the first sum.
template <typename T, int channels, bool hasSwapped>
void addTerms(const T* place, Term<channels> first, Term<channels> second, __m256i* sums,
              int registers, int64_t swapped = 0) {
  constexpr int phases = phasesOf<channels>;
  for (int i = 0; i < registers; i += phases) {
    for (int phase = 0; phase < phases; ++phase) {
      const int x = (i + phase) * 8;
      const auto productsOf = [&](const Term<channels>& term) NUQI_INLINE_LAMBDA {
        return _mm256_madd_epi16(
            pairsOfPixels<channels>(place + x - term.distance), term.factors[phase]);
      };
      __m256i a = productsOf(first), b = productsOf(second);
      if constexpr (hasSwapped) {
        const auto begin = static_cast<int32_t>(swapped - x);
        const __m256i lanes = _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7);
        const __m256i end = _mm256_set1_epi32(begin + (channels == 3 ? 2 : channels));
        const __m256i isSwapped = _mm256_andnot_si256(
            _mm256_cmpgt_epi32(_mm256_set1_epi32(begin), lanes), _mm256_cmpgt_epi32(end, lanes));
        const __m256i difference = _mm256_and_si256(_mm256_xor_si256(a, b), isSwapped);
        a = _mm256_xor_si256(a, difference), b = _mm256_xor_si256(b, difference);
      }
      sums[i + phase] = addProducts<T>(addProducts<T>(sums[i + phase], a), b);
    }
  }
}

enum class RowOrder {
  Down,  // the image's rows from top to bottom
  Up,
  BottomFirst  // the last row first, then Down; only used for the last row of results
};

struct Rule {
  Order order;
  Rounding round;
  RowOrder rowOrder = RowOrder::Down;
  bool sumsRowsSeparately = false;  // one sum per row of the kernel, added as floats
};

// The sums of one strip.
template <int channels, typename T>
struct Sums {
  const Convolution<T>& convolution;
  const Rule& rule;
  const Strip& strip;
  __m256i sums[Strip::maxRegisters];
  __m256 sumsOfRows[Strip::maxRegisters];

  Sums(const Convolution<T>& theConvolution, const Rule& theRule, const Strip& theStrip)
      : convolution(theConvolution), rule(theRule), strip(theStrip) {
    std::fill_n(sums, Strip::maxRegisters, _mm256_setzero_si256());
    if (rule.sumsRowsSeparately) std::fill_n(sumsOfRows, Strip::maxRegisters, _mm256_setzero_ps());
  }

  void addRow(int64_t row) {
    const int64_t width = convolution.kernelSize.width;
    const T* const kernel = convolution.kernel.row(strip.y - row);
    for (int64_t done = 0; done < width; done += TapList::maxTaps) {
      const TapList taps(rule.order, width, done);
      // A single tap is multiplied like a pair, and the last phases may lie beyond the strip. Both
      // read additional pixels.
      const int registers = strip.registers();
      const int64_t x = strip.x - taps.begin * channels;
      const int64_t reach = (taps.end - taps.begin) * channels;
      T copy[Strip::maxSums + (TapList::maxTaps + 8) * channels];
      const T* const place =
          withZeros(convolution.image.row(row), convolution.imageSize.width * channels, x - reach,
                    x + (registers + 2) / 3 * 3 * 8 + 8, copy) +
          reach;
      for (int i = 0; i < taps.count; i += 2) {
        const T* const firstTap = kernel + taps.begin * channels;
        const auto first = termOf<T, channels>(firstTap, taps.taps[i]);
        const auto second = termOf<T, channels>(firstTap, taps.taps[i + 1]);
        if constexpr (sizeof(T) == 2 && channels > 1) {
          const int64_t swapped = (2 * i + 2) * channels - x;
          if (rule.order == Order::Up && swapped >= 0 && swapped < registers * 8) {
            addTerms<T, channels, true>(place, first, second, sums, registers, swapped);
            continue;
          }
        }
        addTerms<T, channels, false>(place, first, second, sums, registers);
      }
    }
    if (rule.sumsRowsSeparately) {
      for (int i = 0; i < strip.registers(); ++i) {
        sumsOfRows[i] = sumsOfRows[i] + sumsToFloats<T>(sums[i]);
        sums[i] = _mm256_setzero_si256();
      }
    }
  }

  void addRows(RowSpan rows) {
    if constexpr (sizeof(T) == 1) {
      if (convolution.kernelSize.width == 1 && !rule.sumsRowsSeparately) {
        for (; rows.first <= rows.last; rows.first += 2) addTwoRows(rows);
        return;
      }
    }
    for (int64_t row = rows.first; row <= rows.last; ++row) addRow(row);
  }

  // Adds the first two rows, or the only one, for a kernel with one column. The taps of the two
  // rows form a pair.
  [[gnu::noinline]] void addTwoRows(const RowSpan& rows) {
    constexpr int phases = phasesOf<channels>;
    const int registers = (strip.registers() + phases - 1) / phases * phases;
    const int64_t first = rows.first, second = std::min(first + 1, rows.last);
    T copies[2][Strip::maxSums];
    const auto pixelsOf = [&](int64_t row, auto& copy) {
      return withZeros(convolution.image.row(row), convolution.imageSize.width * channels, strip.x,
                       strip.x + registers * 8, copy);
    };
    const T *const a = pixelsOf(first, copies[0]), *const b = pixelsOf(second, copies[1]);
    __m256i factors[phases];
    repeatPixel<channels>(
        [&](int c) NUQI_INLINE_LAMBDA {
          const int32_t tap = convolution.kernel.row(strip.y - first)[c];
          return first == second ? tap : tap | convolution.kernel.row(strip.y - second)[c] << 16;
        },
        factors);
    for (int i = 0; i < registers; i += phases) {
      for (int phase = 0; phase < phases; ++phase) {
        const int x = (i + phase) * 8;
        const __m128i pairs = _mm_unpacklo_epi8(_mm_loadu_si64(a + x), _mm_loadu_si64(b + x));
        sums[i + phase] = addProducts<T>(
            sums[i + phase], _mm256_madd_epi16(_mm256_cvtepu8_epi16(pairs), factors[phase]));
      }
    }
  }

  // Computes the sums of the strip's last pixel over one row, tap by tap from the last one on.
  void setLastPixel(int64_t row) {
    const int64_t width = convolution.kernelSize.width;
    const T* const kernel = convolution.kernel.row(strip.y - row);
    const T* const pixels = convolution.image.row(row) + strip.x + strip.count - channels;
    float* const last = reinterpret_cast<float*>(sums) + strip.count - channels;
    for (int c = 0; c < channels; ++c) {
      float sum = 0;
      for (int64_t tap = width - 1; tap >= 0; --tap) {
        sum += static_cast<float>(
            loadElement(pixels + c - tap * channels) * loadElement(kernel + c + tap * channels));
      }
      std::memcpy(last + c, &sum, sizeof sum);
    }
  }

  void store() {
    T results[Strip::maxSums];
    for (int i = 0; i < strip.registers(); ++i) {
      const Rounding& round = rule.round;
      storeSaturated(results + i * 8,
                     round.shift > 0           ? round.shifted(sums[i])
                     : rule.sumsRowsSeparately ? round.toResults<T>(sumsOfRows[i])
                                               : round.toResults<T>(sumsToFloats<T>(sums[i])));
    }
    copyBytes(convolution.dst.row(strip.dstY) + strip.dstX, results, strip.count * sizeof(T));
  }
};

template <int channels, typename T>
void convolve(const Convolution<T>& convolution, const Rule& rule) {
  forEachStrip<channels>(convolution, [&](const Strip& strip) {
    Sums<channels, T> sums(convolution, rule, strip);
    auto [first, last] = contributingRows(convolution, strip.y);
    if (rule.rowOrder == RowOrder::Up) {
      for (int64_t row = last; row >= first; --row) sums.addRow(row);
      return sums.store();
    }
    if (rule.rowOrder == RowOrder::BottomFirst && strip.dstY == convolution.dstSize.height - 1) {
      sums.addRow(last);
      if (strip.dstX + strip.count == convolution.dstSize.width * channels) sums.setLastPixel(last);
      --last;
    }
    sums.addRows({first, last});
    sums.store();
  });
}

template <typename T>
void convolve(const Convolution<T>& convolution, const Rule& rule, int channels) {
  const auto function = channels == 1   ? convolve<1, T>
                        : channels == 3 ? convolve<3, T>
                                        : convolve<4, T>;
  function(convolution, rule);
}

// Narrow images are rounded or summed up in other ways.
template <typename T>
bool isNarrow(const Convolution<T>& convolution) {
  return convolution.isFull ? convolution.imageSize.width < 4
                            : convolution.dstSize.width + convolution.kernelSize.width < 12;
}

// The full convolution of one channel with a single value: the value is scaled instead of the sum,
// and fractions are truncated.
template <typename T>
bool convolveWithOneValue(const Convolution<T>& convolution, int channels) {
  const Region& size = convolution.kernelSize;
  if (channels > 1 || !convolution.isFull || size.width > 1 || size.height > 1) return false;
  const float value = loadElement(convolution.kernel.pixels);
  const __m256 factor = _mm256_set1_ps(value * (1 / static_cast<float>(convolution.divisor)));
  mapPixels<Layout::C1>(
      convolution.dst, convolution.dstSize,
      [&](Register<T> pixels) {
        return computeAsFloats<T, nuqRoundZero>(
            [&](__m256 floats) { return floats * factor; }, pixels);
      },
      convolution.image);
  return true;
}

// With more taps, sums can exceed 31 bits.
constexpr int64_t maxTapsOf8u = INT32_MAX / (255 * 255);

void convolveWithManyTaps(const Convolution<uint8_t>& convolution, const Rule& rule,
                          int64_t channels) {
  const NuqPointL corner = convolution.first();
  for (int64_t dstY = 0; dstY < convolution.dstSize.height; ++dstY) {
    const int64_t y = corner.y + dstY;
    const auto [firstRow, lastRow] = contributingRows(convolution, y);
    for (int64_t i = 0; i < convolution.dstSize.width * channels; ++i) {
      const int64_t x = corner.x + i / channels, c = i % channels;
      const int64_t first = std::max<int64_t>(x - convolution.kernelSize.width + 1, 0);
      const int64_t last = std::min(x, convolution.imageSize.width - 1);
      int64_t sum = 0;
      for (int64_t row = firstRow; row <= lastRow; ++row) {
        const uint8_t* const kernel = convolution.kernel.row(y - row) + x * channels + c;
        const uint8_t* const pixels = convolution.image.row(row) + c;
        for (int64_t column = first * channels; column <= last * channels; column += channels) {
          sum += pixels[column] * kernel[-column];
        }
      }
      uint8_t results[8];
      storeSaturated(
          results, rule.round.toResults<uint8_t>(_mm256_set1_ps(static_cast<float>(sum))));
      convolution.dst.row(dstY)[i] = results[0];
    }
  }
}

// Multiplies up to eight pixels by as many taps, from the last one backwards, and adds the products
// to four sums, pair by pair.
template <int taps>
NUQI_INLINE __m128 addDotProduct(__m128 sums, const int16_t* pixels, const int16_t* lastTap) {
  int16_t values[2][8] = {};
  copyBytes(values[0], pixels, taps * sizeof(int16_t));
  for (int i = 0; i < taps; ++i) values[1][i] = loadElement(lastTap - i);
  const auto load = [&](int i) { return _mm_load_si128(reinterpret_cast<__m128i*>(values[i])); };
  // The upper half must be zeros: other values could raise floating-point exceptions.
  return _mm256_castps256_ps128(_mm256_castsi256_ps(addProducts<int16_t>(
      _mm256_zextsi128_si256(_mm_castps_si128(sums)),
      _mm256_zextsi128_si256(_mm_madd_epi16(load(0), load(1))))));
}

}  // namespace

void convolve8u(const Convolution<uint8_t>& convolution, int channels, bool isSmallResult) {
  if (convolveWithOneValue(convolution, channels)) return;
  const Region &kernel = convolution.kernelSize, &dst = convolution.dstSize;
  Rule rule = {Order::Up, {1 / static_cast<float>(convolution.divisor)}};
  if (channels > 1 && isNarrow(convolution)) {
    if (convolution.isFull) {
      rule.round.mode = Rounding::HalvesUp;
    } else {
      rule.sumsRowsSeparately = true;
    }
  }
  if (channels == 1 && !convolution.isFull) {
    rule.sumsRowsSeparately = isSmallResult || kernel.width < 3 || dst.width < 16;
    const auto divisor = static_cast<uint32_t>(convolution.divisor);
    if (!rule.sumsRowsSeparately && std::has_single_bit(divisor) && convolution.divisor > 0) {
      rule.round.shift = std::countr_zero(divisor);
    }
  }
  // Up to 2^24, sums of floats are exact as well.
  if (kernel.width * kernel.height <= (1 << 24) / (255 * 255)) rule.sumsRowsSeparately = false;
  if (kernel.width * kernel.height > maxTapsOf8u) {
    return convolveWithManyTaps(convolution, rule, channels);
  }
  convolve(convolution, rule, channels);
}

void sumProducts8u(const Convolution<uint8_t>& convolution, int32_t* results) {
  const Rule rule = {Order::Up, {1}};
  forEachStrip<1>(convolution, [&](const Strip& strip) {
    Sums<1, uint8_t> sums(convolution, rule, strip);
    sums.addRows(contributingRows(convolution, strip.y));
    std::memcpy(results + strip.dstX, sums.sums, strip.count * sizeof(int32_t));
  });
}

void convolve16s(const Convolution<int16_t>& whole, int channels) {
  Convolution<int16_t> convolution = whole;
  if (channels == 1 && convolution.isFull) {
    convolution.image = withRoundedSteps(convolution.image);
    convolution.kernel = withRoundedSteps(convolution.kernel);
    convolution.dst = withRoundedSteps(convolution.dst);
  }
  if (convolveWithOneValue(convolution, channels)) return;
  Rule rule = {
      convolution.isFull ? Order::Up : Order::Down, {1 / static_cast<float>(convolution.divisor)}};
  if (convolution.isFull) {
    if (channels == 1 && convolution.kernelSize.width <= 8) rule.rowOrder = RowOrder::Up;
    if (channels > 1 && isNarrow(convolution)) {
      rule.order = Order::UpOneByOne;
      rule.round.mode = Rounding::ToNearest;
    }
  } else if (channels == 3 && isNarrow(convolution)) {
    rule.order = Order::DownWithSingles;
    rule.sumsRowsSeparately = true;
  } else if (channels == 4) {
    rule.rowOrder = RowOrder::BottomFirst;
  }
  convolve(convolution, rule, channels);
}

// The products in a row of the kernel are added up in blocks of 16, eight at a time. The blocks
// begin at a multiple of eight pixels from the start of the image's row, whatever its address.
// The products `before` the first block are added one by one. Those `after` the last block, which
// complete them to 16, and the remaining width % 16 are added in groups of 8, 4, 2 and 1.
void convolveSmallResult16s(const Convolution<int16_t>& convolution) {
  const int64_t width = convolution.kernelSize.width, height = convolution.kernelSize.height;
  const Rounding round = {1 / static_cast<float>(convolution.divisor), Rounding::ToNearest};
  const auto sumOfRow = [&](const int16_t* pixels, const int16_t* kernel, int64_t x) {
    __m128 sums = _mm_setzero_ps();
    int64_t tap = 0;
    const auto add = [&]<int taps>(std::integral_constant<int, taps>) {
      sums = addDotProduct<taps>(sums, pixels + x + tap, kernel + width - 1 - tap);
      tap += taps;
    };
    const auto addRest = [&](int64_t rest) {
      if (rest & 8) add(std::integral_constant<int, 8>());
      if (rest & 4) add(std::integral_constant<int, 4>());
      if (rest & 2) add(std::integral_constant<int, 2>());
      if (rest & 1) add(std::integral_constant<int, 1>());
    };
    const int64_t before = width >= 16 ? -x & 7 : 0;
    while (tap < before) add(std::integral_constant<int, 1>());
    const int64_t after = before > 0 ? 16 - before : 0;
    while (tap + 8 <= width - width % 16 - after) add(std::integral_constant<int, 8>());
    addRest(after);
    addRest(width % 16);
    const __m128 pairs = sums + _mm_movehl_ps(sums, sums);
    return _mm_cvtss_f32(_mm_add_ss(pairs, _mm_movehdup_ps(pairs)));
  };
  for (int64_t y = 0; y < convolution.dstSize.height; ++y) {
    for (int64_t x = 0; x < convolution.dstSize.width; ++x) {
      float sum = 0;
      for (int64_t row = 0; row < height; ++row) {
        sum +=
            sumOfRow(convolution.image.row(y + row), convolution.kernel.row(height - 1 - row), x);
      }
      int16_t results[8];
      storeSaturated(results, round.toResults<int16_t>(_mm256_set1_ps(sum)));
      storeElement(convolution.dst.row(y) + x, results[0]);
    }
  }
}

}  // namespace nuqi
