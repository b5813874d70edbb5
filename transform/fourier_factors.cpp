#include "transform/fourier_factors.h"

#include <algorithm>
#include <array>
#include <bit>

#include "transform/butterfly.h"

namespace nuqi {
namespace {

// ---- Rows of lanes -----------------------------------------------------------------------------

// Where eight sequences, or fewer, lie while they are transformed. Row n holds the real parts of
// all numbers n, then the imaginary ones.
struct LaneRows {
  float* first;
  int64_t lanes;

  float* row(int64_t n) const { return first + 2 * lanes * n; }
  LaneRows from(int64_t n) const { return {row(n), lanes}; }
};

NUQI_INLINE void storeFirst(float* address, __m256 values, int64_t count) {
  __m128 rest = _mm256_castps256_ps128(values);
  if (count & 4) {
    _mm_storeu_ps(address, rest);
    rest = _mm256_extractf128_ps(values, 1);
    address += 4;
  }
  if (count & 2) {
    _mm_storel_pi(reinterpret_cast<__m64*>(address), rest);
    rest = _mm_movehl_ps(rest, rest);
    address += 2;
  }
  if (count & 1) _mm_store_ss(address, rest);
}

// Whole rows have eight lanes. Of others, what is read behind the last lane stays without effect.
template <bool isWhole>
NUQI_INLINE Lanes load(const float* row, int64_t lanes) {
  return {_mm256_loadu_ps(row), _mm256_loadu_ps(row + (isWhole ? 8 : lanes))};
}
template <bool isWhole>
NUQI_INLINE void store(float* row, int64_t lanes, Lanes values) {
  if constexpr (isWhole) {
    _mm256_storeu_ps(row, values.re);
    _mm256_storeu_ps(row + 8, values.im);
  } else {
    storeFirst(row, values.re, lanes);
    storeFirst(row + lanes, values.im, lanes);
  }
}

// ---- Pairs in memory ---------------------------------------------------------------------------

// Eight pairs come apart into registers in this order, and go back out of it. Fewer pairs keep
// their places.
constexpr int pairOfLane[8] = {0, 1, 4, 5, 2, 3, 6, 7};

// The inverse transform is the conjugate of the conjugate's.
NUQI_INLINE __m256 signOf(Transform::Direction direction) {
  return _mm256_set1_ps(direction == Transform::Forward ? 0.0f : -0.0f);
}

// The first pairs at any address.
struct Source {
  __m256 scale, sign;
  __m256i masks[2];

  Source(const Transform& transform, int64_t lanes)
      : scale(_mm256_set1_ps(transform.scale)), sign(signOf(transform.direction)) {
    const __m256i count = _mm256_set1_epi32(static_cast<int>(2 * lanes));
    const __m256i places = _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7);
    masks[0] = _mm256_cmpgt_epi32(count, places);
    masks[1] = _mm256_cmpgt_epi32(count, _mm256_add_epi32(places, _mm256_set1_epi32(8)));
  }

  template <bool isWhole>
  NUQI_INLINE ScaledLanes load(const char* address) const {
    const auto* const pairs = reinterpret_cast<const float*>(address);
    if constexpr (isWhole) {
      const __m256 a = _mm256_loadu_ps(pairs), b = _mm256_loadu_ps(pairs + 8);
      return {{_mm256_shuffle_ps(a, b, 0x88), _mm256_xor_ps(_mm256_shuffle_ps(a, b, 0xDD), sign)},
              scale};
    } else {
      const auto inOrder = [](__m256 mixed) NUQI_INLINE_LAMBDA {
        return _mm256_castpd_ps(_mm256_permute4x64_pd(_mm256_castps_pd(mixed), 0xD8));
      };
      const __m256 a = _mm256_maskload_ps(pairs, masks[0]);
      const __m256 b = _mm256_maskload_ps(pairs + 8, masks[1]);
      return {{inOrder(_mm256_shuffle_ps(a, b, 0x88)),
               _mm256_xor_ps(inOrder(_mm256_shuffle_ps(a, b, 0xDD)), sign)},
              scale};
    }
  }
};

// ---- Passes ------------------------------------------------------------------------------------

constexpr int largestRadix = 16;  // that has code of its own

// The first pass: `count` sequences of as many numbers as the radix, into rows.
template <int radix, bool isWhole>
void transformFirst(const Source& from, const char* address, int64_t jump, int64_t step,
                    int64_t count, LaneRows rows) {
  const Source source = from;
  const int64_t lanes = isWhole ? 8 : rows.lanes;
  float* row = rows.first;
  for (int64_t i = 0; i < count; ++i, address += jump, row += 2 * lanes * radix) {
    ScaledLanes x[radix];
    Lanes y[radix];
    unrolled<radix>([&](auto l)
                        NUQI_INLINE_LAMBDA { x[l] = source.load<isWhole>(address + l * step); });
    Butterfly<radix>::run(x, y);
    unrolled<radix>([&](auto l)
                        NUQI_INLINE_LAMBDA { store<isWhole>(row + 2 * lanes * l, lanes, y[l]); });
  }
}

// A pass in between: transforms that lie one behind the other, as many as the radix, become one.
template <int radix, bool isWhole>
void combine(LaneRows rows, int64_t length, const float* twiddles) {
  const int64_t lanes = isWhole ? 8 : rows.lanes, distance = 2 * lanes * length;
  float* row = rows.first;
  for (int64_t k = 0; k < length; ++k, row += 2 * lanes, twiddles += 2 * (radix - 1)) {
    Lanes x[radix], y[radix];
    unrolled<radix>([&](auto l) NUQI_INLINE_LAMBDA {
      x[l] = load<isWhole>(row + l * distance, lanes);
      if constexpr (l > 0) {
        x[l] = turn(x[l], _mm256_set1_ps(twiddles[2 * l - 2]), _mm256_set1_ps(twiddles[2 * l - 1]));
      }
    });
    Butterfly<radix>::run(x, y);
    unrolled<radix>([&](auto l)
                        NUQI_INLINE_LAMBDA { store<isWhole>(row + l * distance, lanes, y[l]); });
  }
}

// The same for large prime factors, whose roots lie in front of the twiddles.
constexpr int largestPrime = 149;

template <bool isWhole>
void combineMany(LaneRows rows, int64_t length, const float* tables, int radix) {
  const int64_t lanes = isWhole ? 8 : rows.lanes, distance = 2 * lanes * length;
  const float *const roots = tables, *twiddles = tables + 2 * radix;
  const int half = radix / 2;
  float* row = rows.first;
  for (int64_t k = 0; k < length; ++k, row += 2 * lanes, twiddles += 2 * (radix - 1)) {
    const auto at = [&](int l) NUQI_INLINE_LAMBDA {
      return turn(load<isWhole>(row + l * distance, lanes), _mm256_set1_ps(twiddles[2 * l - 2]),
                  _mm256_set1_ps(twiddles[2 * l - 1]));
    };
    Lanes sums[largestPrime / 2], differences[largestPrime / 2];
    const Lanes first = load<isWhole>(row, lanes);
    Lanes total = first;
    for (int j = 0; j < half; ++j) {
      const Lanes a = at(j + 1), b = at(radix - 1 - j);
      sums[j] = a + b;
      differences[j] = a - b;
      total = total + sums[j];
    }
    store<isWhole>(row, lanes, total);
    for (int l = 1; l <= half; ++l) {
      Lanes a = first, b = {_mm256_setzero_ps(), _mm256_setzero_ps()};
      int angle = 0;
      for (int j = 0; j < half; ++j) {
        angle += l;
        if (angle >= radix) angle -= radix;
        const __m256 cosine = _mm256_set1_ps(roots[2 * angle]);
        const __m256 sine = _mm256_set1_ps(roots[2 * angle + 1]);
        a = {_mm256_fmadd_ps(sums[j].re, cosine, a.re), _mm256_fmadd_ps(sums[j].im, cosine, a.im)};
        b = {_mm256_fmadd_ps(differences[j].re, sine, b.re),
             _mm256_fmadd_ps(differences[j].im, sine, b.im)};
      }
      store<isWhole>(row + l * distance, lanes, subtractTurned(a, b));
      store<isWhole>(row + (radix - l) * distance, lanes, addTurned(a, b));
    }
  }
}

// The last pass down columns: combines, and writes eight pairs to each row of an image. Here and
// in the next pass, the twiddles of eight successive k lie together.
template <int radix>
void combineColumns(const float* row, int64_t length, const float* twiddles,
                    Image<NuqComplex32f> dst, __m256 sign) {
  for (int64_t k = 0; k < length; ++k, row += 16) {
    const float* const factors = twiddles + k / 8 * 16 * (radix - 1) + k % 8;
    Lanes x[radix], y[radix];
    unrolled<radix>([&](auto l) NUQI_INLINE_LAMBDA {
      x[l] = load<true>(row + 16 * l * length, 8);
      if constexpr (l > 0) {
        x[l] =
            turn(x[l], _mm256_set1_ps(factors[16 * l - 16]), _mm256_set1_ps(factors[16 * l - 8]));
      }
    });
    Butterfly<radix>::run(x, y);
    unrolled<radix>([&](auto l) NUQI_INLINE_LAMBDA {
      auto* const pairs = reinterpret_cast<float*>(dst.row(k + l * length));
      const __m256 im = _mm256_xor_ps(y[l].im, sign);
      _mm256_storeu_ps(pairs, _mm256_unpacklo_ps(y[l].re, im));
      _mm256_storeu_ps(pairs + 8, _mm256_unpackhi_ps(y[l].re, im));
    });
  }
}

// Eight rows of eight floats as columns.
NUQI_INLINE void loadTurned(const float* const (&rows)[8], int64_t offset, __m256 (&columns)[8]) {
  for (int half = 0; half < 2; ++half) {
    __m256 pairs[4];
    for (int i = 0; i < 4; ++i) {
      const __m256 low = _mm256_castps128_ps256(_mm_loadu_ps(rows[i] + offset + 4 * half));
      pairs[i] = _mm256_insertf128_ps(low, _mm_loadu_ps(rows[i + 4] + offset + 4 * half), 1);
    }
    const __m256 a = _mm256_unpacklo_ps(pairs[0], pairs[1]);
    const __m256 b = _mm256_unpackhi_ps(pairs[0], pairs[1]);
    const __m256 c = _mm256_unpacklo_ps(pairs[2], pairs[3]);
    const __m256 d = _mm256_unpackhi_ps(pairs[2], pairs[3]);
    columns[4 * half] = _mm256_shuffle_ps(a, c, 0x44);
    columns[4 * half + 1] = _mm256_shuffle_ps(a, c, 0xEE);
    columns[4 * half + 2] = _mm256_shuffle_ps(b, d, 0x44);
    columns[4 * half + 3] = _mm256_shuffle_ps(b, d, 0xEE);
  }
}

NUQI_INLINE void storePairs(NuqComplex32f* pairs, __m256 re, __m256 im, int64_t count) {
  auto* const floats = reinterpret_cast<float*>(pairs);
  const __m256 a = _mm256_unpacklo_ps(re, im), b = _mm256_unpackhi_ps(re, im);
  const __m256 low = _mm256_permute2f128_ps(a, b, 0x20), high = _mm256_permute2f128_ps(a, b, 0x31);
  if (count >= 8) {
    _mm256_storeu_ps(floats, low);
    _mm256_storeu_ps(floats + 8, high);
  } else {
    if (count >= 4) _mm256_storeu_ps(floats, low);
    storeFirst(count >= 4 ? floats + 8 : floats, count >= 4 ? high : low, 2 * (count & 3));
  }
}

// The last pass along a row. The lanes hold every residue of the place in the row, in blocks of
// eight that lie one behind the other, and are combined with each other.
template <int radix>
void combineLanes(const float* blocks, int64_t length, const float* twiddles, NuqComplex32f* dst,
                  __m256 sign) {
  for (int64_t k = 0; k < length; k += 8, twiddles += 16 * (radix - 1)) {
    Lanes x[radix], y[radix];
    unrolled<(radix + 7) / 8>([&](auto block) NUQI_INLINE_LAMBDA {
      constexpr int lanes = std::min(radix - 8 * block, 8);
      const float* rows[8];
      for (int i = 0; i < 8; ++i) {
        rows[i] = blocks + 16 * block * length + 2 * lanes * std::min(k + i, length - 1);
      }
      __m256 re[8], im[8];
      loadTurned(rows, 0, re);
      loadTurned(rows, lanes, im);
      unrolled<lanes>([&](auto i) NUQI_INLINE_LAMBDA {
        constexpr int l = 8 * block + (lanes == 8 ? pairOfLane[i] : i);
        x[l] = {re[i], im[i]};
        if constexpr (l > 0) {
          x[l] = turn(x[l], _mm256_loadu_ps(twiddles + 16 * l - 16),
                      _mm256_loadu_ps(twiddles + 16 * l - 8));
        }
      });
    });
    Butterfly<radix>::run(x, y);
    unrolled<radix>([&](auto l) NUQI_INLINE_LAMBDA {
      storePairs(dst + k + l * length, y[l].re, _mm256_xor_ps(y[l].im, sign), length - k);
    });
  }
}

// ---- Factors -----------------------------------------------------------------------------------

// A function for each factor up to 16.
template <typename Entry>
constexpr auto forFactors(Entry entry) {
  return [&]<int... i>(std::integer_sequence<int, i...>) {
    return std::array{entry(std::integral_constant<int, i + 1>())...};
  }
  (std::make_integer_sequence<int, 16>());
}

// Between the first factor and the end, products go by their factors, which is as fast.
constexpr bool isInner(int factor) {
  return factor <= 8 || factor == 11 || factor == 13;
}

using FirstPass = void (*)(const Source&, const char*, int64_t, int64_t, int64_t, LaneRows);
using Pass = void (*)(LaneRows, int64_t, const float*);

template <bool isWhole>
constexpr auto firstPasses = forFactors([](auto radix) -> FirstPass {
  if constexpr (isInner(radix)) return transformFirst<radix, isWhole>;
  return nullptr;
});
template <bool isWhole>
constexpr auto passes = forFactors([](auto radix) -> Pass {
  if constexpr (isInner(radix)) return combine<radix, isWhole>;
  return nullptr;
});
constexpr auto columnPasses = forFactors([](auto radix) { return &combineColumns<radix>; });
constexpr auto lanePasses = forFactors([](auto radix) { return &combineLanes<radix>; });

// The twiddles of the pass that runs last.
constexpr int64_t lastTableFloats(int64_t radix, int64_t length) {
  return 16 * (radix - 1) * ((length + 7) / 8);
}

// `count` sequences of numbers that lie a step apart, each a jump behind the one before it, into
// rows that follow each other.
template <bool isWhole>
void transformLanes(const uint8_t* radices, int64_t length, const float* tables,
                    const Source& source, const char* address, int64_t jump, int64_t step,
                    int64_t count, LaneRows rows) {
  const int radix = length == 1 ? 1 : radices[0];
  if (length == radix && radix <= 16) {
    firstPasses<isWhole>[radix - 1](source, address, jump, step, count, rows);
    return;
  }
  const int64_t inner = length / radix;
  const int64_t floats = 2 * (radix - 1) * inner + (radix > 16 ? 2 * radix : 0);
  for (int64_t i = 0; i < count; ++i) {
    const LaneRows results = rows.from(i * length);
    transformLanes<isWhole>(radices + 1, inner, tables + floats, source, address + i * jump, step,
                            step * radix, radix, results);
    if (radix > 16) {
      combineMany<isWhole>(results, inner, tables, radix);
    } else {
      passes<isWhole>[radix - 1](results, inner, tables);
    }
  }
}

// The twiddles of the last pass: for eight successive k at a time, the cosines and the sines of
// each factor.
template <typename Roots>
constexpr float* fillLast(float* tables, int64_t radix, int64_t length, const Roots& roots) {
  for (int64_t first = 0; first < length; first += 8) {
    for (int64_t l = 1; l < radix; ++l, tables += 16) {
      for (int64_t i = 0; i < 8; ++i) {
        const UnitRoot root = roots(l * std::min(first + i, length - 1));
        tables[i] = static_cast<float>(root.re);
        tables[i + 8] = static_cast<float>(root.im);
      }
    }
  }
  return tables;
}

// Those of short lengths, for which no room in specs was ever reported.
template <int radix, int length>
constexpr auto shortTable = [] {
  std::array<float, lastTableFloats(radix, length)> table{};
  fillLast(table.data(), radix, length, [](int64_t n) { return unitRoot(n, radix * length); });
  return table;
}();

// All others: in the order of the passes, the last one first.
void fillTables(const uint8_t* radices, int64_t length, float* tables) {
  const UnitRoots roots(length);
  const auto add = [&](int64_t n) {
    const UnitRoot root = roots[n];
    *tables++ = static_cast<float>(root.re);
    *tables++ = static_cast<float>(root.im);
  };
  int64_t distance = *radices, inner = length / distance;
  tables = fillLast(tables, distance, inner, [&](int64_t n) { return roots[n]; });
  while (inner > 1) {
    const int64_t radix = *++radices;
    inner /= radix;
    if (radix > 16) {
      for (int64_t n = 0; n < radix; ++n) add(n * (length / radix));
    }
    if (inner > 1 || radix > 16) {
      for (int64_t k = 0; k < inner; ++k) {
        for (int64_t l = 1; l < radix; ++l) add(k * l * distance);
      }
    }
    distance *= radix;
  }
}

int64_t tableFloats(const uint8_t* radices, int64_t length) {
  int64_t inner = length / *radices, floats = lastTableFloats(*radices, inner);
  while (inner > 1) {
    const int64_t radix = *++radices;
    inner /= radix;
    if (inner > 1 || radix > 16) floats += 2 * (radix - 1) * inner;
    if (radix > 16) floats += 2 * radix;
  }
  return floats;
}

}  // namespace

bool FactorPlan::find(int64_t wholeLength) {
  length = wholeLength;
  const int64_t largest = length % 4 == 0 ? largestPrime : 47;
  int64_t rest = length;
  uint8_t* next = radices;
  const auto take = [&](int64_t radix) {
    *next++ = static_cast<uint8_t>(radix);
    rest /= radix;
  };
  // A row is spread over as many lanes as the first factor says.
  const auto lanesInUse = [](int64_t radix) { return 64 * radix / ((radix + 7) / 8); };
  int64_t best = 1;
  for (int64_t radix = 2; radix <= 16; ++radix) {
    if (length % radix == 0 && lanesInUse(radix) > lanesInUse(best)) best = radix;
  }
  take(length <= 16 ? length : best);
  int64_t large = rest;
  for (int64_t prime : {2, 3, 5, 7, 11, 13}) {
    while (large % prime == 0) large /= prime;
  }
  for (int64_t prime = 17; large > 1; prime += 2) {
    if (prime > largest) return false;
    for (; large % prime == 0; large /= prime) take(prime);
  }
  for (int64_t prime : {13, 11, 7, 5}) {
    while (rest % prime == 0) take(prime);
  }
  while (rest > 1) {
    const int twos = std::countr_zero(static_cast<uint64_t>(rest));
    take(twos == 0 ? 3 : twos % 3 == 0 ? 8 : twos > 1 ? 4 : rest > 2 ? 6 : 2);
  }
  return true;
}

void FactorPlan::takeTables(BufferAreas& areas) {
  if (length <= 16) {
    tables = shortTable<16, 1>.data();
  } else if (length == 32) {
    tables = shortTable<8, 4>.data();
  } else if (length == 64) {
    tables = shortTable<8, 8>.data();
  } else {
    auto* const own = areas.take<float>(tableFloats(radices, length), 64);
    if (own != nullptr) fillTables(radices, length, own);
    tables = own;
  }
}

void transformRow(const FactorPlan& plan, Transform transform, const NuqComplex32f* src,
                  NuqComplex32f* dst, void* work) {
  alignas(64) float ownWork[2 * FactorPlan::longestWithoutWork + 8];
  float* const blocks =
      plan.length <= FactorPlan::longestWithoutWork ? ownWork : alignedUp<float>(work, 64);
  const int64_t radix = plan.radices[0], length = plan.length / radix;
  for (int64_t first = 0; first < radix; first += 8) {
    const LaneRows rows = {blocks + 2 * first * length, std::min<int64_t>(radix - first, 8)};
    const auto run = rows.lanes == 8 ? transformLanes<true> : transformLanes<false>;
    run(plan.radices + 1, length, plan.tables + lastTableFloats(radix, length),
        Source(transform, rows.lanes), reinterpret_cast<const char*>(src + first), 0, 8 * radix, 1,
        rows);
  }
  lanePasses[radix - 1](blocks, length, plan.tables, dst, signOf(transform.direction));
}

void transformEightColumns(const FactorPlan& plan, Transform transform,
                           Image<const NuqComplex32f> src, Image<NuqComplex32f> dst, void* work) {
  const int64_t radix = plan.radices[0], length = plan.length / radix;
  const LaneRows rows = {alignedUp<float>(work, 64), 8};
  transformLanes<true>(plan.radices + 1, length, plan.tables + lastTableFloats(radix, length),
                       Source(transform, 8), reinterpret_cast<const char*>(src.pixels), src.step,
                       src.step * radix, radix, rows);
  columnPasses[radix - 1](rows.first, length, plan.tables, dst, signOf(transform.direction));
}

}  // namespace nuqi
