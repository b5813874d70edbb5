// The passes that make up a Fourier transform with small factors, for eight sequences at a time.
//
// With a length of r m, the r sequences of every r-th number are transformed first, each into m
// rows of lanes. A pass then turns number k of sequence l by lk / length of a circle, and combines
// the r numbers k in a short transform. Twiddles, the cosines and sines for this, lie together for
// eight successive k.
#pragma once

#include <algorithm>

#include "core/image.h"
#include "transform/butterfly.h"

namespace nuqi::passes {

// ---- Rows of lanes -----------------------------------------------------------------------------

// Where eight sequences, or fewer, lie while they are transformed. Row n holds the real parts of
// all numbers n, then the imaginary ones.
struct LaneRows {
  float* first;
  int64_t lanes;

  LaneRows from(int64_t n) const { return {first + 2 * lanes * n, lanes}; }
};

NUQI_INLINE void storeTwo(float* address, __m128 values) {
  storeElement(reinterpret_cast<double*>(address), _mm_cvtsd_f64(_mm_castps_pd(values)));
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
    toRegister(values.re).storeFirst(row, lanes);
    toRegister(values.im).storeFirst(row + lanes, lanes);
  }
}

// ---- Numbers in images -------------------------------------------------------------------------

// How lanes are filled from an image, and go back into it. Last passes take much code, so there are
// some of their own up to the factor `lastPasses`. From others, results go by way of rows of lanes.

// The inverse transform is the conjugate of the conjugate's: a sign is -0 for it, else 0.
NUQI_INLINE Lanes withSign(Lanes values, __m256 sign) {
  return {values.re, _mm256_xor_ps(values.im, sign)};
}

// Eight neighbouring pairs of real and imaginary parts. They come apart in this order, and go back
// out of it. Whatever else holds eight neighbours in its lanes, as twiddles do, has the same order.
constexpr int pairOfLane[8] = {0, 1, 4, 5, 2, 3, 6, 7};

struct EightPairs {
  static constexpr bool areWhole = true, fillsLanes = true;
  static constexpr int lastPasses = 16;

  __m256 sign;

  bool ownsRows() const { return true; }

  NUQI_INLINE Lanes load(const char* address) const {
    const auto* const pairs = reinterpret_cast<const float*>(address);
    const __m256 a = _mm256_loadu_ps(pairs), b = _mm256_loadu_ps(pairs + 8);
    return withSign({_mm256_shuffle_ps(a, b, 0x88), _mm256_shuffle_ps(a, b, 0xDD)}, sign);
  }
  NUQI_INLINE void store(char* address, Lanes results) const {
    const Lanes values = withSign(results, sign);
    auto* const pairs = reinterpret_cast<float*>(address);
    _mm256_storeu_ps(pairs, _mm256_unpacklo_ps(values.re, values.im));
    _mm256_storeu_ps(pairs + 8, _mm256_unpackhi_ps(values.re, values.im));
  }
};

// The same between two passes, where they stay apart.
struct EightLanes {
  static constexpr bool areWhole = true;
  static constexpr int lastPasses = 16;

  NUQI_INLINE Lanes load(const char* address) const {
    const auto* const floats = reinterpret_cast<const float*>(address);
    return {_mm256_loadu_ps(floats), _mm256_loadu_ps(floats + 8)};
  }
  NUQI_INLINE void store(char* address, Lanes values) const {
    auto* const floats = reinterpret_cast<float*>(address);
    _mm256_storeu_ps(floats, values.re);
    _mm256_storeu_ps(floats + 8, values.im);
  }
};

// One number of each of eight rows, or of fewer. Then the last one is in all lanes that are left.
template <bool areEight>
struct Rows {
  static constexpr bool areWhole = true;
  static constexpr int lastPasses = 0;

  int64_t srcStep, dstStep;
  __m256 sign;
  int64_t last = 7;

  NUQI_INLINE int64_t rowOf(int64_t lane) const { return areEight ? lane : std::min(lane, last); }

  NUQI_INLINE Lanes load(const char* address) const {
    const auto two = [=, this](int64_t lane) NUQI_INLINE_LAMBDA {
      const auto at = [&](int64_t row) NUQI_INLINE_LAMBDA {
        return loadElement(reinterpret_cast<const double*>(address + row * srcStep));
      };
      return _mm_castpd_ps(_mm_setr_pd(at(rowOf(lane)), at(rowOf(lane + 1))));
    };
    const __m256 a = _mm256_set_m128(two(4), two(0)), b = _mm256_set_m128(two(6), two(2));
    return withSign({_mm256_shuffle_ps(a, b, 0x88), _mm256_shuffle_ps(a, b, 0xDD)}, sign);
  }
  NUQI_INLINE void store(char* address, Lanes results) const {
    const Lanes values = withSign(results, sign);
    const auto two = [=, this](int64_t lane, __m128 pairs) NUQI_INLINE_LAMBDA {
      const __m128d both = _mm_castps_pd(pairs);
      storeElement(reinterpret_cast<double*>(address + rowOf(lane) * dstStep), both[0]);
      storeElement(reinterpret_cast<double*>(address + rowOf(lane + 1) * dstStep), both[1]);
    };
    const __m256 a = _mm256_unpacklo_ps(values.re, values.im);
    const __m256 b = _mm256_unpackhi_ps(values.re, values.im);
    two(0, _mm256_castps256_ps128(a));
    two(2, _mm256_castps256_ps128(b));
    two(4, _mm256_extractf128_ps(a, 1));
    two(6, _mm256_extractf128_ps(b, 1));
  }
};

// Up to seven neighbouring pairs.
struct FewPairs {
  static constexpr bool areWhole = true;
  static constexpr int lastPasses = 0;

  int64_t count;
  __m256 sign;
  __m256i masks[2];

  FewPairs(int64_t count, __m256 sign) : count(count), sign(sign) {
    const __m256i places = _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7);
    for (int i = 0; i < 2; ++i) {
      const auto rest = static_cast<int>(2 * count - 8 * i);
      masks[i] = _mm256_cmpgt_epi32(_mm256_set1_epi32(rest), places);
    }
  }
  NUQI_INLINE Lanes load(const char* address) const {
    const auto* const pairs = reinterpret_cast<const float*>(address);
    const __m256 a = _mm256_maskload_ps(pairs, masks[0]);
    const __m256 b = _mm256_maskload_ps(pairs + 8, masks[1]);
    return withSign({_mm256_shuffle_ps(a, b, 0x88), _mm256_shuffle_ps(a, b, 0xDD)}, sign);
  }
  NUQI_INLINE void store(char* address, Lanes results) const {
    const Lanes values = withSign(results, sign);
    auto* const pairs = reinterpret_cast<float*>(address);
    const __m256 low = _mm256_unpacklo_ps(values.re, values.im);
    const __m256 high = _mm256_unpackhi_ps(values.re, values.im);
    if (count >= 4) _mm256_storeu_ps(pairs, low);
    toRegister(count >= 4 ? high : low).storeFirst(count >= 4 ? pairs + 8 : pairs, 2 * (count & 3));
  }
};

// The same as the first lanes, in their order.
struct FewParts : FewPairs {
  static constexpr bool areWhole = false;

  using FewPairs::FewPairs;

  NUQI_INLINE Lanes load(const char* address) const {
    const auto inOrder = [](__m256 mixed) NUQI_INLINE_LAMBDA {
      return _mm256_castpd_ps(_mm256_permute4x64_pd(_mm256_castps_pd(mixed), 0xD8));
    };
    const Lanes pairs = FewPairs::load(address);
    return {inOrder(pairs.re), inOrder(pairs.im)};
  }
};

// Four pixels of three or four channels: the first and the third hold real parts, the others the
// imaginary ones.
template <int channels>
struct FourPixels {
  static constexpr bool areWhole = true, fillsLanes = channels == 4;
  static constexpr int lastPasses = 8;

  int64_t pixelBytes;
  __m256 sign;

  // Whether nothing but these channels lies in between.
  bool ownsRows() const { return pixelBytes == 4 * channels; }

  NUQI_INLINE Lanes load(const char* address) const {
    const auto pixel = [&](int64_t i) NUQI_INLINE_LAMBDA {
      const auto* const floats = reinterpret_cast<const float*>(address + i * pixelBytes);
      // What lies behind three channels could raise exceptions, and needn't be there.
      return channels == 4 ? _mm_loadu_ps(floats)
                           : _mm_maskload_ps(floats, _mm_setr_epi32(-1, -1, -1, 0));
    };
    return withSign(
        {_mm256_set_m128(pixel(2), pixel(0)), _mm256_set_m128(pixel(3), pixel(1))}, sign);
  }
  NUQI_INLINE void store(char* address, Lanes results) const {
    const Lanes values = withSign(results, sign);
    const __m128 pixels[4] = {
        _mm256_castps256_ps128(values.re), _mm256_castps256_ps128(values.im),
        _mm256_extractf128_ps(values.re, 1), _mm256_extractf128_ps(values.im, 1)};
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
      auto* const floats = reinterpret_cast<float*>(address + i * pixelBytes);
      // A float too many falls into the next pixel, where it is written over.
      if (channels == 4 || (i < 3 && ownsRows())) {
        _mm_storeu_ps(floats, pixels[i]);
      } else {
        storeTwo(floats, pixels[i]);
        storeElement(floats + 2, pixels[i][2]);
      }
    }
  }
};

template <typename Format>
struct Source {
  Format format;
  __m256 scale;
};

// ---- Passes ------------------------------------------------------------------------------------

constexpr int64_t twiddleFloats(int64_t factor, int64_t length) {
  return (length + 7) / 8 * 16 * (factor - 1);
}
NUQI_INLINE const float* twiddlesOf(const float* tables, int64_t factor, int64_t k) {
  return tables + k / 8 * 16 * (factor - 1) + pairOfLane[k % 8];
}
NUQI_INLINE Lanes turnBy(Lanes values, const float* twiddles, int l) {
  return l == 0 ? values
                : turn(values, _mm256_set1_ps(twiddles[16 * l - 16]),
                       _mm256_set1_ps(twiddles[16 * l - 8]));
}

// The first pass: `count` sequences of as many numbers as the factor, into rows.
template <int factor, typename From>
void transformFirst(const Source<From>& source, const char* address, int64_t jump, int64_t step,
                    int64_t count, LaneRows rows) {
  const auto [from, scale] = source;
  const int64_t lanes = From::areWhole ? 8 : rows.lanes;
  float* row = rows.first;
  for (int64_t i = 0; i < count; ++i, address += jump, row += 2 * lanes * factor) {
    ScaledLanes x[factor];
    Lanes y[factor];
    if constexpr (factor > 8 && std::is_base_of_v<FewPairs, From>) {
      // valgrind can't take all these masked loads in one go, as clang puts them.
#pragma GCC unroll 1
      for (int l = 0; l < factor; ++l) x[l] = {from.load(address + l * step), scale};
    } else {
#pragma GCC unroll 16
      for (int l = 0; l < factor; ++l) x[l] = {from.load(address + l * step), scale};
    }
    Butterfly<factor>::run(x, y);
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) {
      // Of rows that aren't whole, what is too much falls into the next ones.
      _mm256_storeu_ps(row + 2 * lanes * l, y[l].re);
      _mm256_storeu_ps(row + 2 * lanes * l + lanes, y[l].im);
    }
  }
}

// A pass in between, in place.
template <int factor, bool isWhole>
void combine(LaneRows rows, int64_t length, const float* tables) {
  const int64_t lanes = isWhole ? 8 : rows.lanes, distance = 2 * lanes * length;
  float* row = rows.first;
  for (int64_t k = 0; k < length; ++k, row += 2 * lanes) {
    const float* const twiddles = twiddlesOf(tables, factor, k);
    Lanes x[factor], y[factor];
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) {
      x[l] = turnBy(load<isWhole>(row + l * distance, lanes), twiddles, l);
    }
    Butterfly<factor>::run(x, y);
    if constexpr (isWhole) {
#pragma GCC unroll 16
      for (int l = 0; l < factor; ++l) store<true>(row + l * distance, lanes, y[l]);
    } else {
      // Storing a few lanes takes too much code to have it once for each l.
#pragma GCC unroll 1
      for (int l = 0; l < factor; ++l) store<false>(row + l * distance, lanes, y[l]);
    }
  }
}

// The same for large prime factors. Their tables are the factor's own roots, then the twiddles of
// one k after the other.
constexpr int largestPrime = 149;

// One combination: at(l) gives the numbers, turned, and store(l, result) takes the results.
template <typename At, typename Store>
NUQI_INLINE void combinePrime(const float* roots, int factor, At at, Store store) {
  const int half = factor / 2;
  Lanes sums[largestPrime / 2], differences[largestPrime / 2];
  const Lanes first = at(0);
  Lanes total = first;
  for (int j = 0; j < half; ++j) {
    const Lanes a = at(j + 1), b = at(factor - 1 - j);
    sums[j] = a + b;
    differences[j] = a - b;
    total = total + sums[j];
  }
  store(0, total);
  for (int l = 1; l <= half; ++l) {
    Lanes a = first, b = {_mm256_setzero_ps(), _mm256_setzero_ps()};
    int angle = 0;
    for (int j = 0; j < half; ++j) {
      angle += l;
      if (angle >= factor) angle -= factor;
      const __m256 cosine = _mm256_set1_ps(roots[2 * angle]);
      const __m256 sine = _mm256_set1_ps(roots[2 * angle + 1]);
      a = {_mm256_fmadd_ps(sums[j].re, cosine, a.re), _mm256_fmadd_ps(sums[j].im, cosine, a.im)};
      b = {_mm256_fmadd_ps(differences[j].re, sine, b.re),
           _mm256_fmadd_ps(differences[j].im, sine, b.im)};
    }
    store(l, subtractTurned(a, b));
    store(factor - l, addTurned(a, b));
  }
}

template <bool isWhole>
void combineMany(LaneRows rows, int64_t length, const float* tables, int factor) {
  const int64_t lanes = isWhole ? 8 : rows.lanes, distance = 2 * lanes * length;
  float* row = rows.first;
  const float* twiddles = tables + 2 * factor;
  for (int64_t k = 0; k < length; ++k, row += 2 * lanes, twiddles += 2 * factor) {
    combinePrime(
        tables, factor,
        [&](int l) NUQI_INLINE_LAMBDA {
          return turn(load<isWhole>(row + l * distance, lanes), _mm256_set1_ps(twiddles[2 * l]),
                      _mm256_set1_ps(twiddles[2 * l + 1]));
        },
        [&](int l, Lanes result)
            NUQI_INLINE_LAMBDA { store<isWhole>(row + l * distance, lanes, result); });
  }
}

// The same in rows of a single lane, which hold pairs. Eight sums are formed at once: those of
// neighbouring k or, with a length of 1, of neighbouring transforms.
inline void combineManyPairs(float* row, int64_t transforms, int64_t length, const float* tables,
                             int factor) {
  const int64_t count = length > 1 ? length : transforms;
  const int64_t apart = length > 1 ? 8 : 8 * factor, turnsApart = length > 1 ? 8 * factor : 0;
  for (int64_t rest = transforms * length; rest > 0; rest -= count, row += 2 * factor * length) {
    for (int64_t i = 0; i < count; i += 8) {
      const int64_t last = std::min<int64_t>(count - i, 8) - 1;
      const Rows<false> pairs = {apart, apart, _mm256_setzero_ps(), last};
      const Rows<false> turns = {turnsApart, 0, _mm256_setzero_ps(), last};
      char* const first = reinterpret_cast<char*>(row) + i * apart;
      const char* const twiddles =
          reinterpret_cast<const char*>(tables + 2 * factor) + i * turnsApart;
      combinePrime(
          tables, factor,
          [&](int l) NUQI_INLINE_LAMBDA {
            const Lanes root = turns.load(twiddles + 8 * l);
            return turn(pairs.load(first + 8 * l * length), root.re, root.im);
          },
          [&](int l, Lanes result)
              NUQI_INLINE_LAMBDA { pairs.store(first + 8 * l * length, result); });
    }
  }
}

// The last pass down columns, into an image.
template <int factor, typename To>
void combineColumns(const float* row, int64_t length, const float* tables, Image<char> dst,
                    const To& destination) {
  const To to = destination;
  for (int64_t k = 0; k < length; ++k, row += 16) {
    const float* const twiddles = twiddlesOf(tables, factor, k);
    Lanes x[factor], y[factor];
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) {
      x[l] = turnBy(load<true>(row + 16 * l * length, 8), twiddles, l);
    }
    Butterfly<factor>::run(x, y);
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) to.store(dst.row(k + l * length), y[l]);
  }
}

// Any pass down columns that stay in an image, one inner transform behind the other. It runs along
// whole rows. The first one scales.
template <int factor, bool isFirst, typename From, typename To>
void combineRows(Image<char> image, int64_t length, const float* tables, int64_t blocks,
                 int64_t blockBytes, const Source<From>& source, const To& destination) {
  const auto [from, scale] = source;
  const To to = destination;
  const int64_t distance = length * image.step;
  for (int64_t k = 0; k < length; ++k) {
    const float* const twiddles = twiddlesOf(tables, factor, k);
    char* address = image.row(k);
    for (int64_t block = 0; block < blocks; ++block, address += blockBytes) {
      std::conditional_t<isFirst, ScaledLanes, Lanes> x[factor];
      Lanes y[factor];
#pragma GCC unroll 16
      for (int l = 0; l < factor; ++l) {
        const Lanes values = from.load(address + l * distance);
        if constexpr (isFirst) {
          x[l] = {values, scale};
        } else {
          x[l] = turnBy(values, twiddles, l);
        }
      }
      Butterfly<factor>::run(x, y);
#pragma GCC unroll 16
      for (int l = 0; l < factor; ++l) to.store(address + l * distance, y[l]);
    }
  }
}

// Eight rows of eight floats as columns.
NUQI_INLINE void loadTurned(const float* const (&rows)[8], int64_t offset, __m256 (&columns)[8]) {
  const auto load = [&](int row, int half) NUQI_INLINE_LAMBDA {
    return _mm_loadu_ps(rows[row] + offset + half);
  };
#pragma GCC unroll 2
  for (int half = 0; half < 8; half += 4) {
    __m256 pairs[4];
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) pairs[i] = _mm256_set_m128(load(i + 4, half), load(i, half));
    const __m256 a = _mm256_unpacklo_ps(pairs[0], pairs[1]);
    const __m256 b = _mm256_unpackhi_ps(pairs[0], pairs[1]);
    const __m256 c = _mm256_unpacklo_ps(pairs[2], pairs[3]);
    const __m256 d = _mm256_unpackhi_ps(pairs[2], pairs[3]);
    columns[half] = _mm256_shuffle_ps(a, c, 0x44);
    columns[half + 1] = _mm256_shuffle_ps(a, c, 0xEE);
    columns[half + 2] = _mm256_shuffle_ps(b, d, 0x44);
    columns[half + 3] = _mm256_shuffle_ps(b, d, 0xEE);
  }
}

// Eight numbers, or fewer, of up to eight sequences from `first` on, turned.
template <int factor, int first, bool areEight>
NUQI_INLINE void loadSequences(const float* block, int64_t count, const float* twiddles,
                               Lanes (&x)[factor]) {
  constexpr int lanes = std::min(factor - first, 8);
  const float* rows[8];
#pragma GCC unroll 8
  for (int i = 0; i < 8; ++i) {
    rows[i] = block + 2 * lanes * (areEight || pairOfLane[i] < count ? pairOfLane[i] : count - 1);
  }
  __m256 re[8], im[8];
  loadTurned(rows, 0, re);
  loadTurned(rows, lanes, im);
#pragma GCC unroll 8
  for (int i = 0; i < lanes; ++i) {
    const int l = first + (lanes == 8 ? pairOfLane[i] : i);
    x[l] = {re[i], im[i]};
    if (l > 0) {
      x[l] = turn(
          x[l], _mm256_loadu_ps(twiddles + 16 * l - 16), _mm256_loadu_ps(twiddles + 16 * l - 8));
    }
  }
}

// The last pass along rows. The lanes hold sequence l of a row's numbers, in blocks of eight that
// lie one behind the other, and are combined with each other.
template <int factor, typename To>
void combineLanes(const float* blocks, int64_t length, const float* tables,
                  Image<NuqComplex32f> rows, int64_t count, const To& destination) {
  const To to = destination;
  NuqComplex32f* dst = rows.pixels;
  const auto run = [&](auto areEight, const auto& format, int64_t k) NUQI_INLINE_LAMBDA {
    const float* const twiddles = twiddlesOf(tables, factor, k);
    const float* const block = blocks + 2 * std::min(factor, 8) * k;
    Lanes x[factor], y[factor];
    loadSequences<factor, 0, areEight>(block, length - k, twiddles, x);
    if constexpr (factor > 8) {
      const float* const second = blocks + 16 * length + 2 * (factor - 8) * k;
      loadSequences<factor, 8, areEight>(second, length - k, twiddles, x);
    }
    Butterfly<factor>::run(x, y);
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) {
      format.store(reinterpret_cast<char*>(dst + k + l * length), y[l]);
    }
  };
  for (int64_t y = 0; y < count; ++y, blocks += 2 * factor * length, dst = rows.row(y)) {
    int64_t k = 0;
    for (; k + 8 <= length; k += 8) run(std::true_type(), to, k);
    if constexpr (!std::is_same_v<To, EightLanes>) {  // which are always whole
      if (k < length) run(std::false_type(), FewPairs(length - k, to.sign), k);
    }
  }
}

}  // namespace nuqi::passes
