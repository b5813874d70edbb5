#include "transform/fourier_plan.h"

#include <algorithm>
#include <array>
#include <limits>
#include <type_traits>

#include "transform/complex_values.h"
#include "transform/fourier_sizes.h"
#include "transform/unit_root.h"

namespace nuqi {
namespace {

NuqComplex32f toComplex(UnitRoot root) {
  return {static_cast<float>(root.re), static_cast<float>(root.im)};
}

// Multiplies at least four elements, which lie `step` elements apart in the source, by `factors`
// for the forward direction, or by their conjugates for the inverse one. The destination may be the
// source.
template <int step = 1>
void multiply(const NuqComplex32f* src, const NuqComplex32f* factors, Fourier::Direction direction,
              NuqComplex32f* dst, int64_t count) {
  const __m256 signs = _mm256_castsi256_ps(
      _mm256_set1_epi64x(direction == Fourier::Forward ? 0 : std::numeric_limits<int64_t>::min()));
  const auto fourAt = [=](int64_t n) NUQI_INLINE_LAMBDA {
    __m256 value = loadComplex(src + n * step);
    if constexpr (step == 2) {
      const __m256d low = _mm256_castps_pd(value),
                    high = _mm256_castps_pd(loadComplex(src + n * 2 + 3));
      value = _mm256_castpd_ps(_mm256_permute4x64_pd(_mm256_shuffle_pd(low, high, 0xA), 0xD8));
    }
    const __m256 factor = _mm256_xor_ps(loadComplex(factors + n), signs);
    return _mm256_fmaddsub_ps(_mm256_moveldup_ps(value), factor,
                              _mm256_movehdup_ps(value) * _mm256_permute_ps(factor, 0xB1));
  };
  const __m256 last = fourAt(count - 4);
  for (int64_t n = 0; n + 4 < count; n += 4) storeComplex(dst + n, fourAt(n));
  storeComplex(dst + count - 4, last);
}

// ---- Large prime factors -----------------------------------------------------------------------

// Bluestein's algorithm: with w[n] = exp(-pi i n n / length), the transform of x is w times the
// convolution of x w with the conjugate of w. The convolution uses longer transforms with small
// factors. Even lengths are halved first, which keeps the tables small.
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
    // The results of the first half wait where its input was. There may be no other room, and in
    // place, the input of the second half is still needed.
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

// From 2^19 on, tables and work buffers would exceed the sizes that are reported. The sequence is
// therefore treated as a three-dimensional array of 512 x height x 512 elements, which is
// transformed in place along each axis. In between, each element is multiplied by a twiddle, which
// depends on the product of its frequency along one axis and its position on the others. Finally,
// the first and the last axis are swapped.
constexpr int64_t side = 512;

// Multiplies element x of a row by exp(-2 pi i frequency x / count), or by the conjugate in the
// inverse direction.
void applyTwiddles(NuqComplex32f* row, int64_t width, int64_t frequency, int64_t count,
                   Fourier::Direction direction) {
  UnitRoot rotations[side] = {{1, 0}};
  for (int64_t filled = 1; filled < side; filled *= 2) {
    const UnitRoot rotation = unitRoot(frequency * filled % count, count);
    for (int64_t i = 0; i < filled; ++i) rotations[filled + i] = rotations[i] * rotation;
  }
  NuqComplex32f factors[side];
  for (int64_t x = 0; x < width; x += side) {
    const UnitRoot start = unitRoot(frequency * x % count, count);
    for (int64_t i = 0; i < side; ++i) {
      const NuqComplex32f root = toComplex(start * rotations[i]);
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
    applyTwiddles(rows, layer, i, plan.length, transform.direction);
    transformColumns(middle, unscaled, asImage<const NuqComplex32f>(rows, side),
                     asImage(rows, side), {side}, work);
    for (int64_t j = 0; j < height; ++j) {
      NuqComplex32f* const row = rows + j * side;
      applyTwiddles(row, side, j, layer, transform.direction);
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
    spectrum[longer + n] = {root.re, -root.im};  // twiddles for the second half's results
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
  // The remaining columns are copied into rows, up to eight at a time.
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
