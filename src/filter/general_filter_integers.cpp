// The general filter for integer images with 32f coefficients.
//
// Sums are floats, so the summation order can be part of the results. For some masks it is fixed by
// the texts below. For all others, only the order of lines and of groups of 8 columns is fixed.
//
// Parts narrower than 8 pixels have an order of their own (filter/general_filter_narrow.h). Only
// they follow the spec's rounding mode: all others are rounded in the thread's current mode.
#include <array>
#include <limits>

#include "core/convert_loop.h"
#include "filter/general_filter_narrow.h"
#include "filter/general_filter_sparse.h"
#include "filter/general_filter_sums.h"

namespace nuqi {
namespace {

// Turns sums into results, in the thread's rounding mode. NaNs become 0 in 16u images, and the
// largest value in others. In 16s images, sums are clamped to the range of an int, since converting
// others would raise an exception.
template <typename T>
struct Round {
  Register<float> offset;

  explicit Round(const FilterSpec& spec)
      : offset(Register<float>::repeat(static_cast<float>(spec.offset))) {}

  NUQI_INLINE Register<int32_t> operator()(Register<float> sum) const {
    sum = sum + offset;
    if constexpr (std::is_same_v<T, uint16_t>) sum = maximum(sum, Register<float>::zero());
    sum = minimum(sum, Register<float>::repeat(std::numeric_limits<T>::max()));
    if constexpr (std::is_signed_v<T>) sum = maximum(sum, Register<float>::repeat(-0x1p31f));
    return {_mm256_cvtps_epi32(sum.floats())};
  }
};

// ---- Any order ---------------------------------------------------------------------------------

template <typename T>
struct FloatSums {
  using Coefficient = float;
  static constexpr int taps = 1, parts = 4 / sizeof(T), atOnce = sizeof(T);
  static constexpr int64_t group = 8;
  using Floats = std::array<__m256, parts>;

  Floats sums;

  NUQI_INLINE void start(const Round<T>&) { sums.fill(_mm256_setzero_ps()); }
  NUQI_INLINE static __m256 factors(const float* coefficient) {
    return _mm256_broadcast_ss(coefficient);
  }
  template <typename Row>
  NUQI_INLINE static Floats pixels(Row row, const T* place, int64_t) {
    T copy[Register<T>::count];
    if constexpr (std::is_same_v<Row, registers::ShortRow<T>>) {
      row.load(place).store(copy);
      place = copy;
    }
    Floats floats;
    for (int i = 0; i < parts; ++i) {
      floats[i] = lanes::load<float>(place + 8 * i).floats();
    }
    return floats;
  }
  NUQI_INLINE void add(const Floats& pixels, __m256 coefficient) {
    for (int i = 0; i < parts; ++i) sums[i] = fma(pixels[i], coefficient, sums[i]);
  }
  NUQI_INLINE Register<T> results(const Round<T>& round) const {
    return {lanes::narrowBlock<T>([&](int i) NUQI_INLINE_LAMBDA {
      return round(toRegister(sums[i]));
    })};
  }
};

// ---- Fixed orders ------------------------------------------------------------------------------

// Whether the summation order is fixed: for 8u, if a line has a group of 8 taps; for 16s, if the
// mask is a single row or column; for 16u, never. With several channels, it is only fixed under
// masks of one column.
template <typename T>
bool hasFixedOrder(int channels, const FilterSpec& spec) {
  const bool isColumn = spec.maskWidth == 1;
  if (sizeof(T) == 1) {
    return isColumn ? spec.maskHeight >= 8 : channels == 1 && spec.maskWidth >= 8;
  }
  return isColumn || (channels == 1 && spec.maskHeight == 1);
}

// Single-channel rows. Under some masks, the last full step has an order of its own.
struct Row : SumRule {
  static constexpr Step steps[] = {
      {8, 1, {8}, {0}, 8}, {8, 1, {8}, {1}}, {4, 1, {4}, {2}}, {1, 1, {1}, {3}}};
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0 0 0", "s0 s0 s0 s0"},
      {"01 01 10 10", "s01 (0+s)1 s01 s01"},
      {"120 012 102 102", "s012 s012 s201 s201"},
      {"12+03 0312 21+30 21+30", "12+s03 12+s03 s21+30 s21+30"},
      {"40312 40312 041+32 10234", "s40312 s40312 024+s31 s43201"},
      {"403125 403125 032154 421+530", "432+s501 432+s501 (052+s43)1 035+s124"},
      {"(53+64)+012 (53+64)+012 431+0652 (46+35)+102",
       "(s53+64)+012 (s53+64)+012 (042+s65)+31 (s46+35)+102"},
      {"(54+67)+(32+01) (54+67)+(32+01) (075+64)+321 (57+46)+(03+12)",
       "(s54+67)+(32+01) (s54+67)+(32+01) (075+s64)+321 (s57+46)+(03+12)"},
  };
};

// Masks of one column. The last element of an odd row has an order of its own.
struct Column : SumRule {
  static constexpr int pixelDistance = 0;
  static constexpr Step steps[] = {
      {8, 1, {8}, {0}}, {4, 1, {4}, {0}}, {2, 1, {2}, {0}}, {1, 1, {1}, {1}}};
  static constexpr GroupOrders orders[] = {
      {},
      {"0 0", "s0 s0"},
      {"10 10", "s10 s01"},
      {"102 102", "s210 s201"},
      {"10+32 21+30", "s20+31 s21+30"},
      {"43210 10234", "s43210 s43201"},
      {"420+531 421+530", "420+s531 035+s124"},
      {"(30+62)+541 (46+35)+102", "(s30+62)+541 (s46+35)+102"},
      {"(62+73)+(40+51) (57+46)+(03+12)", "(s62+73)+(40+51) (s57+46)+(03+12)"},
  };
};

// The taps of 8u masks that remain after groups of 8 are added one by one.
template <typename Rule>
struct Rest : Rule {
  static constexpr GroupOrders orders[] = {
      {},
      {"", "s0 s0 s0 s0"},
      {"", "s01 s01 s01 s01"},
      {"", "s012 s012 s012 s012"},
      {"", "s0123 s0123 s0123 s0123"},
      {"", "s01234 s01234 s01234 s01234"},
      {"", "s012345 s012345 s012345 s012345"},
      {"", "s0123456 s0123456 s0123456 s0123456"},
  };
};

template <typename T>
[[gnu::noinline]] void convertToFloats(Image<const T> pixels, Image<float> floats,
                                       const Region& region) {
  for (int64_t y = 0; y < region.height; ++y) {
    convertRow(
        floats.row(y), region.width, [](Register<float> pixel) NUQI_INLINE_LAMBDA { return pixel; },
        pixels.row(y));
  }
}

constexpr int64_t tileColumns = 128, tileSize = 2048;

// Adds groups of taps to a tile's sums. Pixels are converted only once for all rows of the tile,
// for as many lines and groups at a time as fit into the array for them.
template <typename Rule, int taps, typename T>
void addConverted(const Window<float, T>& window, int64_t groups, bool isFirst,
                  const SumTile<float>& tile) {
  constexpr bool isColumn = Rule::pixelDistance == 0;
  constexpr int64_t maxFloats = 6144, floatBytes = sizeof(float);
  alignas(32) float memory[maxFloats];
  // Whatever the tile, there must be room for seven more lines, otherwise no taps would ever be
  // added.
  constexpr int64_t around = 32 + 6;
  static_assert(maxFloats >= tileSize + maxTileRows * around + 7 * (2 * tileColumns + around));
  const int64_t width = tile.region.width, height = tile.region.height;
  const int64_t across = isColumn ? 1 : std::min<int64_t>(groups, 4) * taps;
  const int64_t step = (width + across + 6) / 8 * 8, maxLines = maxFloats / step - height + 1;
  const int64_t groupsAtOnce = (isColumn ? maxLines : across) / taps;
  const int64_t linesAtOnce = isColumn || groupsAtOnce < groups ? 1 : maxLines;
  const Image<float> floats = {memory, step * floatBytes};
  for (int64_t line = 0; line < window.lines; line += linesAtOnce) {
    const int64_t lines = std::min(linesAtOnce, window.lines - line);
    for (int64_t group = 0; group < groups; group += groupsAtOnce, isFirst = false) {
      const int64_t groupsNow = std::min(groupsAtOnce, groups - group);
      const Window<float, T> piece = window.from(line, group * taps);
      const Region region = isColumn ? Region(width, height + groupsNow * taps - 1)
                                     : Region(width + groupsNow * taps - 1, height + lines - 1);
      convertToFloats(Image<const T>{piece.pixels, window.lineStep}, floats, region);
      addGroups<Rule, taps>(Window<float>{memory, lines, floats.step, window.taps,
                                          isColumn ? floats.step : floatBytes, piece.coefficients},
                            groupsNow, isFirst, false, tile);
    }
  }
}

// A SparseSum converts pixels itself.
template <typename Rule, int taps, typename T>
void addConverted(const Window<float, T>& window, int64_t groups, bool isFirst,
                  SparseSum<float, T>& sum) {
  addGroups<Rule, taps>(window, groups, isFirst, false, sum);
}

// Adds groups of 8 taps first, then the remaining ones.
template <typename Rule, typename T, typename Tile>
void filterTile(const Window<float, T>& window, Tile& tile) {
  using RestRule = std::conditional_t<sizeof(T) == 1, Rest<Rule>, Rule>;
  const int64_t rest = window.taps % 8, grouped = window.taps - rest;
  if (grouped > 0) addConverted<Rule, 8>(window, grouped / 8, true, tile);
  unroll<8>([&](auto taps) {
    if constexpr (taps > 0) {
      if (taps == rest) {
        addConverted<RestRule, taps>(window.from(0, grouped), 1, grouped == 0, tile);
      }
    }
  });
}

template <typename T>
void filterInOrder(Image<const T> windows, Image<T> dst, const Region& part, int64_t channels,
                   const FilterSpec& spec) {
  Window<float, T> all = {windows.pixels, spec.maskHeight, windows.step,
                          spec.maskWidth, sizeof(T),       spec.coefficients<float>(0)};
  const bool isColumn = spec.maskWidth == 1;
  if (isColumn) all.lines = 1, all.taps = spec.maskHeight, all.pixelStep = windows.step;
  const Region region(part.width * channels, part.height);
  const Round<T> round(spec);
  const auto roundSums = [&](int64_t columns, auto sumUp) {
    forEachTile<float>(region, 1, columns, tileSize, [&](int64_t x, int64_t y, const auto& tile) {
      Window<float, T> window = all;
      window.pixels = windows.row(y) + x;
      sumUp(window, tile);
      for (int64_t i = 0; i < tile.region.height; ++i) {
        convertRow(
            dst.row(y + i) + x, tile.region.width,
            [=](Register<float> sum) NUQI_INLINE_LAMBDA { return round(sum); },
            static_cast<const float*>(tile.sums.row(i)));
      }
    });
  };
  const auto sumAll = [=](const auto& window, auto& tile) {
    isColumn ? filterTile<Column>(window, tile) : filterTile<Row>(window, tile);
  };
  if (!SparseSum<float, T>::isFor(all, region, 1)) return roundSums(tileColumns, sumAll);
  SparseSum<float, T> sparse(all);
  sumAll(all, sparse);
  roundSums(tileSize, [&](const auto& window, const auto& tile) { sparse.filter(window, tile); });
}

// ---- Narrow parts ------------------------------------------------------------------------------

// Rounds a value in this mode, whatever the thread's mode.
template <NuqRoundMode mode>
NUQI_INLINE __m256 rounded(__m256 value) {
  if constexpr (mode == nuqRoundNearestEven) {
    return _mm256_round_ps(value, _MM_FROUND_TO_NEAREST_INT);
  } else {
    const __m256 truncated = _mm256_round_ps(value, _MM_FROUND_TO_ZERO);
    if constexpr (mode == nuqRoundZero) return truncated;
    const __m256 fraction = value - truncated;
    return truncated + _mm256_round_ps(fraction + fraction, _MM_FROUND_TO_ZERO);
  }
}

template <typename T>
void roundNarrow(const float* sums, T* results, int64_t count, const FilterSpec& spec) {
  const auto offset = Register<float>::repeat(static_cast<float>(spec.offset));
  const auto lowest = Register<float>::repeat(std::numeric_limits<T>::min());
  const auto highest = Register<float>::repeat(std::numeric_limits<T>::max());
  withRoundMode(spec.roundMode, [&]<NuqRoundMode mode>(RoundMode<mode>) {
    convertRow(
        results, count,
        [=](Register<float> sum) NUQI_INLINE_LAMBDA {
          sum = sum + offset;
          const __m256 isNumber = _mm256_cmp_ps(sum.floats(), sum.floats(), _CMP_ORD_Q);
          const auto number = toRegister(_mm256_and_ps(sum.floats(), isNumber));
          return toRegister(rounded<mode>(minimum(maximum(number, lowest), highest).floats()));
        },
        sums);
  });
}

template <typename T>
void filter(Image<const T> windows, Image<T> dst, const Region& part, int channels,
            const FilterSpec& spec) {
  const bool isNarrow = part.width < 8 || (part.width == 8 && channels == 4 && sizeof(T) == 1);
  if (isNarrow) {
    const auto round = [&](const float* sums, T* results, int64_t count) {
      roundNarrow(sums, results, count, spec);
    };
    return channels == 1 ? filterNarrow<16, false>(windows, dst, part, 1, spec, round)
                         : filterNarrow<8, true>(windows, dst, part, channels, spec, round);
  }
  if constexpr (!std::is_same_v<T, uint16_t>) {
    if (hasFixedOrder<T>(channels, spec)) return filterInOrder(windows, dst, part, channels, spec);
  }
  filterRegisters<FloatSums<T>>(
      windows, dst, part, channels,
      {spec.maskWidth, spec.maskHeight, spec.coefficients<float>(0), spec.coefficientsPerRow()},
      Round<T>(spec));
}

}  // namespace

void ownFilterBorder32f(Image<const uint8_t> windows, Image<uint8_t> dst, const Region& part,
                        int channels, const FilterSpec& spec) {
  filter(windows, dst, part, channels, spec);
}
void ownFilterBorder32f(Image<const int16_t> windows, Image<int16_t> dst, const Region& part,
                        int channels, const FilterSpec& spec) {
  filter(windows, dst, part, channels, spec);
}
void ownFilterBorder32f(Image<const uint16_t> windows, Image<uint16_t> dst, const Region& part,
                        int channels, const FilterSpec& spec) {
  filter(windows, dst, part, channels, spec);
}

}  // namespace nuqi
