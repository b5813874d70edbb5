#include "transform/fourier_plan.h"

#include <algorithm>
#include <array>
#include <limits>
#include <type_traits>

#include "transform/fourier_sizes.h"
#include "transform/pairs.h"
#include "transform/unit_root.h"

namespace nuqi {
namespace {

NuqComplex32f toComplex(UnitRoot root) {
  return {static_cast<float>(root.re), static_cast<float>(root.im)};
}

// The products of at least four numbers that lie a step apart with factors for the forward
// direction, or with their conjugates. The destination may be the source.
template <int step = 1>
void multiply(const NuqComplex32f* src, const NuqComplex32f* factors, Fourier::Direction direction,
              NuqComplex32f* dst, int64_t count) {
  const __m256 signs = _mm256_castsi256_ps(
      _mm256_set1_epi64x(direction == Fourier::Forward ? 0 : std::numeric_limits<int64_t>::min()));
  const auto fourAt = [=](int64_t n) NUQI_INLINE_LAMBDA {
    __m256 value = loadPairs(src + n * step);
    if constexpr (step == 2) {
      const __m256d low = _mm256_castps_pd(value),
                    high = _mm256_castps_pd(loadPairs(src + n * 2 + 3));
      value = _mm256_castpd_ps(_mm256_permute4x64_pd(_mm256_shuffle_pd(low, high, 0xA), 0xD8));
    }
    const __m256 factor = _mm256_xor_ps(loadPairs(factors + n), signs);
    return _mm256_fmaddsub_ps(_mm256_moveldup_ps(value), factor,
                              _mm256_movehdup_ps(value) * _mm256_permute_ps(factor, 0xB1));
  };
  const __m256 last = fourAt(count - 4);
  for (int64_t n = 0; n + 4 < count; n += 4) storePairs(dst + n, fourAt(n));
  storePairs(dst + count - 4, last);
}

// ---- Large prime factors -----------------------------------------------------------------------

// With w[n] = exp(-pi i n n / length), a transform is w times the convolution of x w with the
// conjugate of w. Longer transforms with small factors convolve. Even lengths are halved first,
// which keeps the tables small.
int64_t partsOf(int64_t length) {
  return length % 2 == 0 ? 2 : 1;
}

struct ConvolutionWork {
  NuqComplex32f* padded;
  void* inner;

  ConvolutionWork(BufferAreas& areas, const FourierPlan& longer)
      : padded(areas.take<NuqComplex32f>(longer.length, 64)),
        inner(areas.take<char>(longer.rowWork, 64)) {}
};

void transformByConvolution(const FourierPlan& plan, const Fourier& transform,
                            const NuqComplex32f* src, NuqComplex32f* dst, void* work) {
  const FourierPlan& longer = *plan.inner;
  const int64_t parts = partsOf(plan.length), length = plan.length / parts;
  const auto direction = transform.direction;
  BufferAreas areas(work, 64);
  const auto [padded, innerWork] = ConvolutionWork(areas, longer);
  for (int64_t part = 0; part < parts; ++part) {
    const auto load = parts == 1 ? multiply<1> : multiply<2>;
    load(src + part, plan.chirp, direction, padded, length);
    std::fill(padded + length, padded + longer.length, NuqComplex32f{0, 0});
    transformRow(longer, {Fourier::Forward, transform.scale}, padded, padded, innerWork);
    multiply(padded, plan.filter, direction, padded, longer.length);
    transformRow(longer, {Fourier::Inverse, 1}, padded, padded, innerWork);
    multiply(padded, plan.chirp, direction, parts == 1 ? dst : padded, length);
    // The first half's results wait where its numbers were, since there may be no other room.
    for (int64_t k = 0; k < length && part + 1 < parts; ++k) storeElement(dst + 2 * k, padded[k]);
  }
  if (parts == 1) return;
  NuqComplex32f* const first = padded + length;
  for (int64_t k = 0; k < length; ++k) first[k] = loadElement(dst + 2 * k);
  multiply(padded, plan.filter + longer.length, direction, padded, length);
  for (int64_t k = 0; k < length; ++k) {
    const NuqComplex32f a = first[k], b = padded[k];
    storeElement(dst + k, {a.re + b.re, a.im + b.im});
    storeElement(dst + k + length, {a.re - b.re, a.im - b.im});
  }
}

// ---- Long powers of two ------------------------------------------------------------------------

// From 2^19 on, tables and work would take more than the sizes that are reported. A cube of
// numbers, with sides of 512 and the rest as its height, is transformed in place along each axis.
// In between, numbers are turned by the product of their frequency on one axis and their place on
// the others, and at the end the first and the last axis change places.
constexpr int64_t side = 512;

// Each number of a row times exp(-2 pi i frequency place / count).
void turnRow(NuqComplex32f* row, int64_t width, int64_t frequency, int64_t count,
             Fourier::Direction direction) {
  UnitRoot turns[side] = {{1, 0}};
  for (int64_t filled = 1; filled < side; filled *= 2) {
    const UnitRoot turn = unitRoot(frequency * filled % count, count);
    for (int64_t i = 0; i < filled; ++i) turns[filled + i] = turns[i] * turn;
  }
  NuqComplex32f factors[side];
  for (int64_t x = 0; x < width; x += side) {
    const UnitRoot start = unitRoot(frequency * x % count, count);
    for (int64_t i = 0; i < side; ++i) {
      const NuqComplex32f root = toComplex(start * turns[i]);
      factors[i] = {root.re, -root.im};
    }
    multiply(row + x, factors, direction, row + x, side);
  }
}

template <typename T>
Image<T> asImage(T* pixels, int64_t width) {
  return {pixels, width * static_cast<int64_t>(sizeof(T))};
}

void transformLong(const FourierPlan& plan, const Fourier& transform, const NuqComplex32f* src,
                   NuqComplex32f* dst, void* work) {
  const FourierPlan &outer = plan.inner[0], &middle = plan.inner[1];
  const int64_t height = middle.length, layer = height * side;
  const Fourier unscaled = {transform.direction, 1};
  transformColumns(outer, transform, asImage(src, layer), asImage(dst, layer), {layer}, work);
  for (int64_t i = 0; i < side; ++i) {
    NuqComplex32f* const rows = dst + i * layer;
    turnRow(rows, layer, i, plan.length, transform.direction);
    transformColumns(middle, unscaled, asImage<const NuqComplex32f>(rows, side),
                     asImage(rows, side), {side}, work);
    for (int64_t j = 0; j < height; ++j) {
      NuqComplex32f* const row = rows + j * side;
      turnRow(row, side, j, layer, transform.direction);
      transformRow(outer, unscaled, row, row, work);
    }
  }
  constexpr int64_t tile = 8;
  for (int64_t j = 0; j < height; ++j) {
    const auto at = [&](int64_t a, int64_t b) -> NuqComplex32f* {
      return dst + a * layer + j * side + b;
    };
    for (int64_t y = 0; y < side; y += tile) {
      for (int64_t x = 0; x <= y; x += tile) {
        for (int64_t a = y; a < y + tile; ++a) {
          for (int64_t b = x; b < std::min(a, x + tile); ++b) {
            const NuqComplex32f value = loadElement(at(a, b));
            storeElement(at(a, b), loadElement(at(b, a)));
            storeElement(at(b, a), value);
          }
        }
      }
    }
  }
}

}  // namespace

// ---- Plans -------------------------------------------------------------------------------------

FourierPlan::FourierPlan(BufferAreas& areas, int64_t wholeLength, void* scratch)
    : length(wholeLength) {
  const auto takeInner = [&](auto... lengths) {
    auto* const memory = areas.take<FourierPlan>(sizeof...(lengths), 64);
    const std::array plans = {FourierPlan(areas, lengths)...};
    if (memory != nullptr) std::copy(plans.begin(), plans.end(), memory);
    inner = memory;
    return plans;
  };
  if (length >= side * side * 2 && (length & (length - 1)) == 0) {
    const auto [outer, middle] = takeInner(side, length / (side * side));
    rowWork = std::max(outer.columnsWork(), middle.columnsWork());
    return;
  }
  if (factors.find(length)) {
    factors.takeTables(areas);
    rowWork = factors.rowWork();
    return;
  }
  factors = {};
  const int64_t part = length / partsOf(length), longer = convolutionLength(part);
  const auto [plan] = takeInner(longer);
  BufferAreas work;
  ConvolutionWork(work, plan);
  rowWork = work.bytes().value();
  auto* const chirps = areas.take<NuqComplex32f>(part, 64);
  auto* const spectrum = areas.take<NuqComplex32f>(longer + length - part, 64);
  chirp = chirps, filter = spectrum;
  if (inner == nullptr) return;
  const UnitRoots roots(2 * part);
  std::fill(spectrum, spectrum + longer, NuqComplex32f{0, 0});
  for (int64_t n = 0, square = 0; n < part; ++n) {
    const NuqComplex32f root = toComplex(roots[square]);
    chirps[n] = {root.re, -root.im};
    spectrum[n] = spectrum[(longer - n) % longer] = root;
    square = (square + 2 * n + 1) % (2 * part);
  }
  for (int64_t n = 0; n < length - part; ++n) {
    const NuqComplex32f root = toComplex(roots[n]);
    spectrum[longer + n] = {root.re, -root.im};  // which turn the second half's results
  }
  transformRow(
      *inner, {Fourier::Forward, 1 / static_cast<float>(longer)}, spectrum, spectrum, scratch);
}

int64_t FourierPlan::scratch() const {
  return hasLargePrime() ? rowWork - 8 * convolutionLength(length / partsOf(length)) : 0;
}

int64_t FourierPlan::rowsWork(int64_t count) const {
  return factors.exists() ? factors.rowsWork(count) : rowWork;
}

// ---- Calls -------------------------------------------------------------------------------------

void transformRow(const FourierPlan& plan, Fourier transform, const NuqComplex32f* src,
                  NuqComplex32f* dst, void* work) {
  if (plan.factors.exists()) {
    transformRowByFactors(plan.factors, transform, src, dst, work);
  } else if (plan.hasLargePrime()) {
    transformByConvolution(plan, transform, src, dst, work);
  } else {
    transformLong(plan, transform, src, dst, work);
  }
}

void transformRows(const FourierPlan& plan, Fourier transform, Image<const NuqComplex32f> src,
                   Image<NuqComplex32f> dst, int64_t count, void* work) {
  if (count > 1 && plan.factors.exists()) {
    transformRowsByFactors(plan.factors, transform, src, dst, count, work);
  } else {
    for (int64_t y = 0; y < count; ++y) transformRow(plan, transform, src.row(y), dst.row(y), work);
  }
}

void transformColumns(const FourierPlan& plan, Fourier transform, Image<const NuqComplex32f> src,
                      Image<NuqComplex32f> dst, const PairColumns& columns, void* work) {
  int64_t first = 0;
  if (plan.factors.exists()) {
    first = transformColumnsByFactors(
        plan.factors, transform, bytesOf(src), bytesOf(dst), columns, work);
  }
  // All others become rows, up to eight at a time.
  BufferAreas areas(work, 64);
  auto* const rows = areas.take<NuqComplex32f>(8 * plan.length, 64);
  void* const rowWork = areas.take<char>(plan.rowWork, 64);
  for (; first < columns.count; first += 8) {
    const int64_t count = std::min<int64_t>(columns.count - first, 8);
    int64_t places[8];
    for (int64_t i = 0; i < count; ++i) places[i] = columns.placeOf(first + i);
    for (int64_t y = 0; y < plan.length; ++y) {
      const auto* const row = reinterpret_cast<const float*>(src.row(y));
      for (int64_t i = 0; i < count; ++i) {
        const float* const pair = row + places[i];
        rows[i * plan.length + y] = {loadElement(pair), loadElement(pair + columns.stride)};
      }
    }
    transformRows(
        plan, transform, {rows, 8 * plan.length}, {rows, 8 * plan.length}, count, rowWork);
    for (int64_t y = 0; y < plan.length; ++y) {
      auto* const row = reinterpret_cast<float*>(dst.row(y));
      for (int64_t i = 0; i < count; ++i) {
        float* const pair = row + places[i];
        storeElement(pair, rows[i * plan.length + y].re);
        storeElement(pair + columns.stride, rows[i * plan.length + y].im);
      }
    }
  }
}

}  // namespace nuqi
