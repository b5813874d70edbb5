// Resizing whole 8u images with a windowed sinc. The vertical pass comes first, then the horizontal
// one; each rounds its results to bytes.
#include <nuqi/resize_filter.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <numeric>

#include "core/buffer.h"
#include "core/check.h"
#include "core/memory.h"
#include "resize/memory_needs.h"

namespace nuqi {
namespace {

// Along an axis, the pattern of taps repeats after `phases` results, `period` source pixels further
// on.
struct FilterAxis {
  int32_t srcSize, dstSize, period, phases;
  int64_t radius;

  FilterAxis(int32_t src, int32_t dst)
      : srcSize(src),
        dstSize(dst),
        period(src / std::gcd(src, dst)),
        phases(dst / std::gcd(src, dst)),
        radius(src <= dst ? 3
                          : static_cast<int64_t>(
                                static_cast<float>(period) * 3.0f / static_cast<float>(phases))) {}

  int64_t taps() const { return 2 * radius + 1; }
  int64_t paddedTaps() const { return (taps() + 7) & -8; }
  bool isUnchanged() const { return period == phases; }
};

// Weights are in 512ths. With these common ratios, the horizontal pass uses 256ths instead, except
// for the last results of a row, which are left over from groups of `step`. All of this is fixed.
struct CoarseRatio {
  int32_t period, phases, step;
};
constexpr CoarseRatio coarseRatios[] = {
    {1, 2, 16},  {1, 3, 12},  {1, 4, 16},   {1, 5, 10},   {2, 3, 12}, {2, 5, 10},  {3, 4, 16},
    {3, 5, 10},  {3, 8, 16},  {4, 5, 10},   {4, 9, 9},    {5, 6, 12}, {7, 10, 10}, {8, 9, 9},
    {8, 15, 15}, {9, 16, 16}, {10, 11, 11}, {11, 10, 10}, {16, 9, 9}, {9, 8, 16},  {15, 8, 8},
    {10, 7, 7},  {6, 5, 10},  {5, 4, 16},   {9, 4, 8},    {4, 3, 12}, {5, 3, 12},  {8, 3, 6},
    {3, 2, 8},   {5, 2, 8},   {2, 1, 8},    {3, 1, 4},    {4, 1, 4},  {5, 1, 4}};

int32_t coarseResults(const FilterAxis& axis) {
  for (const auto& [period, phases, step] : coarseRatios) {
    if (axis.period == period && axis.phases == phases) return axis.dstSize / step * step;
  }
  return 0;
}

struct FilterSpec {
  FilterAxis y, x;
  int32_t unused[24];  // keeps the id at its fixed offset
  uint32_t id;

  static constexpr uint32_t idOf(NuqResizeFilterType filter) { return 0x4B617378 + filter; }
};
static_assert(offsetof(FilterSpec, id) == 144);

// For each phase of an axis, the pixel at or before its position, and the weights of its taps in
// 512ths (fine) and 256ths (coarse).
struct FilterTables {
  int32_t* index;
  int16_t *fine, *coarse;

  FilterTables(BufferAreas& areas, const FilterAxis& axis)
      : index(areas.take<int32_t>(axis.phases)),
        fine(areas.take<int16_t>(axis.phases * axis.paddedTaps())),
        coarse(areas.take<int16_t>(axis.phases * axis.paddedTaps())) {}
};

struct FilterAreas {
  FilterTables y, x;
  float* kernel;         // only used while the tables are built
  const uint8_t** rows;  // under the taps of a row of results
  uint8_t* filtered;     // a row from the vertical pass, padded at both ends

  FilterAreas(const FilterSpec& spec, BufferAreas& areas)
      : y(areas, spec.y),
        x(areas, spec.x),
        kernel(areas.take<float>(std::max(spec.y.taps(), spec.x.taps()))),
        rows(areas.take<const uint8_t*>(spec.y.paddedTaps())),
        filtered(areas.take<uint8_t>(spec.x.srcSize + 2 * spec.x.paddedTaps()) +
                 spec.x.paddedTaps()) {}
  // The areas in the memory of a spec, which may be at any address.
  static FilterAreas in(void* buffer, const FilterSpec& spec) {
    BufferAreas areas(static_cast<char*>(buffer) + sizeof spec, 16);
    return FilterAreas(spec, areas);
  }
};

// ---- Tables ------------------------------------------------------------------------------------

float kernelAt(float angle, NuqResizeFilterType filter) {
  if (std::abs(angle) < 1e-7) return 1;
  const double x = angle, third = angle / 3.0f;
  if (filter == nuqResizeFilterLanczos) {
    return static_cast<float>(std::sin(x) / x * (std::sin(third) / third));
  }
  const double half = 0.5 * std::sin(x);
  return static_cast<float>(std::fma(std::cos(third), half, half) / x);
}

// Rounds the weights to integers that add up to `total`: what rounding leaves over goes to the
// largest taps. It is dropped if that would break the symmetry, or if the weights of a result on a
// pixel have lost theirs through rounding errors in its position.
void quantise(const float* kernel, int64_t taps, int total, bool isOnPixel, int16_t* weights) {
  const float sum = std::accumulate(kernel, kernel + taps, 0.0f);
  int rest = total;
  for (int64_t k = 0; k < taps; ++k) {
    const float exact = static_cast<float>(total) * kernel[k] / sum;
    const int size = static_cast<int>(std::abs(exact) + 0.5);
    weights[k] = static_cast<int16_t>(exact < 0 ? -size : size);
    rest -= weights[k];
  }
  // For a position between two pixels, the first tap isn't used.
  const int64_t first = isOnPixel ? 0 : 1, half = taps / 2, last = taps - 1;
  bool isSymmetric = true;
  for (int64_t m = 0; m < half; ++m) isSymmetric &= weights[first + m] == weights[last - m];

  const int step = rest < 0 ? -1 : 1;
  if (isOnPixel && !isSymmetric) return;
  if (isSymmetric && rest % 2 != 0) {
    if (!isOnPixel) return;
    weights[half] = static_cast<int16_t>(weights[half] + step);
    rest -= step;
  }
  while (rest != 0) {
    int64_t best = isSymmetric ? first : 0;
    float lowest = 100;
    for (int64_t k = first; k < (isSymmetric ? first + half : taps); ++k) {
      const auto next = static_cast<float>(weights[k] + step);
      const float score = kernel[k] < next ? -(kernel[k] + next) : kernel[k] - next;
      if (score < lowest) lowest = score, best = k;
    }
    const auto change = [&](int64_t k) {
      weights[k] = static_cast<int16_t>(weights[k] + step);
      rest -= step;
    };
    change(best);
    if (isSymmetric) change(last - (best - first));
  }
}

// Positions are computed in single precision, which affects some of the weights and is fixed.
void buildTables(const FilterAxis& axis, NuqResizeFilterType filter, const FilterTables& tables,
                 float* kernel) {
  const auto period = static_cast<float>(axis.period), phases = static_cast<float>(axis.phases);
  const float scale = period / phases, start = period / (2.0f * phases) - 0.5f;
  float place = start;
  for (int64_t phase = 0; phase < axis.phases; ++phase) {
    if (filter == nuqResizeFilterLanczos) place = std::fma(scale, static_cast<float>(phase), start);
    const int64_t doubled = (2 * phase + 1) * axis.period - axis.phases;
    const float before = std::floor(static_cast<float>(doubled) / (2.0f * phases));
    tables.index[phase] = static_cast<int32_t>(before);
    const bool isOnPixel = place - before <= 1e-7;
    for (int64_t k = 0; k < axis.taps(); ++k) {
      const float distance = static_cast<float>(k - axis.radius) - place + before;
      auto angle = static_cast<float>(std::numbers::pi * distance);
      if (axis.srcSize > axis.dstSize) angle *= phases / period;
      kernel[k] = kernelAt(angle, filter);
    }
    if (!isOnPixel) kernel[0] = 0;
    for (auto [weights, total] : {std::pair(tables.fine, 512), std::pair(tables.coarse, 256)}) {
      int16_t* const row = weights + phase * axis.paddedTaps();
      std::fill_n(row, axis.paddedTaps(), int16_t{0});
      quantise(kernel, axis.taps(), total, isOnPixel, row);
    }
    place += scale;
  }
}

// ---- Passes ------------------------------------------------------------------------------------

// Rounds a weighted sum to a byte. The weights have `bits` fractional bits.
template <int bits>
NUQI_INLINE uint8_t toByte(int32_t sum) {
  return static_cast<uint8_t>(std::clamp((sum + (1 << (bits - 1))) >> bits, 0, 255));
}

// The vertical pass: computes one row from the rows under its taps. Taps are multiplied in pairs;
// the weight after the last one is 0.
void sumRows(const uint8_t* const* rows, const int16_t* weights, int64_t taps, int64_t width,
             uint8_t* dst) {
  if (width < 16) {
    for (int64_t x = 0; x < width; ++x) {
      int32_t sum = 0;
      for (int64_t k = 0; k < taps; ++k) sum += rows[k][x] * weights[k];
      dst[x] = toByte<9>(sum);
    }
    return;
  }
  for (int64_t block = 0; block < width; block += 16) {
    const int64_t x = std::min(block, width - 16);
    const auto load = [=](int64_t k) NUQI_INLINE_LAMBDA {
      return _mm256_cvtepu8_epi16(_mm_loadu_si128(reinterpret_cast<const __m128i_u*>(rows[k] + x)));
    };
    __m256i lower = _mm256_set1_epi32(256), upper = lower;
    for (int64_t k = 0; k < taps; k += 2) {
      const __m256i a = load(k), b = load(k + 1);
      const __m256i both =
          _mm256_set1_epi32(loadElement(reinterpret_cast<const int32_t*>(weights + k)));
      lower = _mm256_add_epi32(lower, _mm256_madd_epi16(_mm256_unpacklo_epi16(a, b), both));
      upper = _mm256_add_epi32(upper, _mm256_madd_epi16(_mm256_unpackhi_epi16(a, b), both));
    }
    const __m256i sums =
        _mm256_packs_epi32(_mm256_srai_epi32(lower, 9), _mm256_srai_epi32(upper, 9));
    const __m128i bytes =
        _mm_packus_epi16(_mm256_castsi256_si128(sums), _mm256_extracti128_si256(sums, 1));
    _mm_storeu_si128(reinterpret_cast<__m128i_u*>(dst + x), bytes);
  }
}

// The horizontal pass: computes the results of a row from `first` to `end`. Taps are read eight at
// a time, up to seven beyond the last one.
template <int bits>
void sumColumns(const uint8_t* row, const FilterAxis& axis, const int32_t* index,
                const int16_t* weights, int64_t first, int64_t end, uint8_t* dst) {
  const int64_t phases = axis.phases, padded = axis.paddedTaps();
  const uint8_t* period = row + first / phases * axis.period - axis.radius;
  const int32_t* place = index + first % phases;
  const int16_t* weight = weights + first % phases * padded;
  // The next result, as four partial sums.
  const auto next = [&]() NUQI_INLINE_LAMBDA {
    const auto sumsAt = [=](int64_t k) NUQI_INLINE_LAMBDA {
      const __m128i taps = _mm_cvtepu8_epi16(_mm_loadu_si64(period + *place + k));
      return _mm_madd_epi16(taps, _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(weight + k)));
    };
    // Often these are all the taps, so they are kept out of the loop, which is slow to start.
    __m128i sums = sumsAt(0);
    for (int64_t k = 8; k < padded; k += 8) sums = _mm_add_epi32(sums, sumsAt(k));
    weight += padded;
    if (++place == index + phases) place = index, weight = weights, period += axis.period;
    return sums;
  };
  int64_t x = first;
  for (; x + 4 <= end; x += 4) {
    const __m128i a = next(), b = next(), c = next(), d = next();
    const __m128i sums = _mm_hadd_epi32(_mm_hadd_epi32(a, b), _mm_hadd_epi32(c, d));
    const __m128i rounded = _mm_add_epi32(sums, _mm_set1_epi32(1 << (bits - 1)));
    const __m128i words = _mm_packs_epi32(_mm_srai_epi32(rounded, bits), rounded);
    storeElement(
        reinterpret_cast<int32_t*>(dst + x), _mm_cvtsi128_si32(_mm_packus_epi16(words, words)));
  }
  for (; x < end; ++x) {
    const __m128i sums = next(), pairs = _mm_hadd_epi32(sums, sums);
    dst[x] = toByte<bits>(_mm_extract_epi32(pairs, 0) + _mm_extract_epi32(pairs, 1));
  }
}

void resizeFiltered(Image<const uint8_t> src, Image<uint8_t> dst, const FilterSpec& spec,
                    const FilterAreas& areas) {
  const auto& [y, x] = std::pair(spec.y, spec.x);
  const int64_t width = x.srcSize, margin = x.paddedTaps(), coarse = coarseResults(x);
  for (int64_t row = 0; row < y.dstSize; ++row) {
    uint8_t* const filtered = x.isUnchanged() ? dst.row(row) : areas.filtered;
    if (y.isUnchanged()) {
      ownMemCopyRow(src.row(row), filtered, width);
    } else {
      const int64_t phase = row % y.phases;
      const int64_t first = row / y.phases * y.period + areas.y.index[phase] - y.radius;
      for (int64_t k = 0; k < y.paddedTaps(); ++k) {
        areas.rows[k] = src.row(std::clamp<int64_t>(first + k, 0, y.srcSize - 1));
      }
      sumRows(areas.rows, areas.y.fine + phase * y.paddedTaps(), y.taps(), width, filtered);
    }
    if (x.isUnchanged()) continue;
    std::memset(filtered - margin, filtered[0], margin);
    std::memset(filtered + width, filtered[width - 1], margin);
    sumColumns<8>(filtered, x, areas.x.index, areas.x.coarse, 0, coarse, dst.row(row));
    sumColumns<9>(filtered, x, areas.x.index, areas.x.fine, coarse, x.dstSize, dst.row(row));
  }
}

NuqStatus checkFilter(NuqResizeFilterType filter) {
  return filter == nuqResizeFilterHann || filter == nuqResizeFilterLanczos
             ? nuqOk
             : nuqErrNotSupported;
}

}  // namespace

ByteCount resize::resizeFilterNeeds(const Region& src, const Region& dst) {
  BufferAreas areas;
  areas.take<FilterSpec>(1);
  const auto along = [](int64_t srcSize, int64_t dstSize) {
    return FilterAxis(static_cast<int32_t>(srcSize), static_cast<int32_t>(dstSize));
  };
  FilterAreas({along(src.height, dst.height), along(src.width, dst.width), {}, 0}, areas);
  return areas.bytes();
}

}  // namespace nuqi

using namespace nuqi;

// The reported size is fixed. It is larger than needed: it allows for longer tables, and for whole
// images between the passes.
NuqStatus nuqiResizeFilterGetSize_8u_C1R(NuqSize srcSize, NuqSize dstSize,
                                         NuqResizeFilterType filter, int32_t* size) {
  if (NuqStatus status =
          firstError(notEmpty(srcSize), notEmpty(dstSize), checkFilter(filter), notNull(size))) {
    return status;
  }
  const FilterAxis y(srcSize.height, dstSize.height), x(srcSize.width, dstSize.width);
  const auto tables = [](const FilterAxis& axis) {
    const int64_t phases = axis.phases;
    return 704 * phases + 2 * (((8 * axis.radius + 19) * phases) & -16);
  };
  const auto padded = [](const FilterAxis& axis) {
    return (axis.srcSize + 2 * axis.radius + 17) & -16;
  };
  // If an image is low or narrow, specs for smaller ones can take more memory.
  const auto maxTableBytes = [](const FilterAxis& axis) {
    const int64_t src = axis.srcSize, dst = axis.dstSize;
    return std::max(96 * src, src + 36 * dst);
  };
  const ByteCount width = (int64_t{x.srcSize} + 15) & -16, height = y.dstSize;
  const ByteCount bytes =
      width * padded(y) + width * height + height * padded(x) + (tables(y) + tables(x) + 400);
  return resize::reportSpecSize(bytes.value(), maxTableBytes(y) + maxTableBytes(x) + 400, size);
}

NuqStatus nuqiResizeFilterInit_8u_C1R(void* spec, NuqSize srcSize, NuqSize dstSize,
                                      NuqResizeFilterType filter) {
  if (NuqStatus status =
          firstError(notNull(spec), notEmpty(srcSize), notEmpty(dstSize), checkFilter(filter))) {
    return status;
  }
  const FilterSpec built = {
      {srcSize.height, dstSize.height},
      {srcSize.width, dstSize.width},
      {},
      FilterSpec::idOf(filter)};
  const FilterAreas areas = FilterAreas::in(spec, built);
  buildTables(built.y, filter, areas.y, areas.kernel);
  buildTables(built.x, filter, areas.x, areas.kernel);
  std::memcpy(spec, &built, sizeof built);
  return nuqOk;
}

NuqStatus nuqiResizeFilter_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize srcSize,
                                  uint8_t* dst, int32_t dstStep, NuqSize dstSize, void* spec) {
  if (NuqStatus status = firstError(notNull(src, dst, spec), positiveSteps(srcStep),
                                    notEmpty(srcSize), positiveSteps(dstStep), notEmpty(dstSize))) {
    return status;
  }
  FilterSpec built = {{1, 1}, {1, 1}, {}, 0};
  std::memcpy(&built, spec, sizeof built);
  if (built.id != FilterSpec::idOf(nuqResizeFilterHann) &&
      built.id != FilterSpec::idOf(nuqResizeFilterLanczos)) {
    return nuqErrSpecMismatch;
  }
  if (srcSize.width != built.x.srcSize || srcSize.height != built.y.srcSize ||
      dstSize.width != built.x.dstSize || dstSize.height != built.y.dstSize) {
    return nuqErrSize;
  }
  resizeFiltered({src, srcStep}, {dst, dstStep}, built, FilterAreas::in(spec, built));
  return nuqOk;
}
