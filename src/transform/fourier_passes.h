// The passes of a Fourier transform with small factors, for eight sequences at a time.
//
// A length of r m is split into r interleaved sequences, each of which takes every r-th element.
// These are transformed first, each into m rows of lanes. A pass then multiplies element k of
// sequence l by exp(-2 pi i l k / length), and combines the r elements k in a short transform. The
// tables for these factors, the twiddles, store the cosines and sines for eight consecutive k
// together.
#pragma once

#include <algorithm>

#include "core/image.h"
#include "transform/butterfly.h"

namespace nuqi::passes {

// ---- Rows of lanes -----------------------------------------------------------------------------

// Work memory for up to eight sequences, each in a lane of its own. Row n holds element n of all
// sequences: first the real parts, then the imaginary ones.
struct LaneRows {
  float* first;
  int64_t lanes;

  LaneRows from(int64_t n) const { return {first + 2 * lanes * n, lanes}; }
};

NUQI_INLINE void storeTwo(float* address, __m128 values) {
  storeElement(reinterpret_cast<double*>(address), _mm_cvtsd_f64(_mm_castps_pd(values)));
}

// Whole rows have eight lanes. In narrower ones, loads read past the last lane, but those values
// are never used.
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

// ---- Formats -----------------------------------------------------------------------------------

// A format loads lanes from an image and stores them back. `areWhole` says that all its rows have
// eight lanes. Last passes take much code, so a format has its own only for factors up to
// `lastPasses`. For larger factors, the results go through rows of lanes.

// The inverse transform conjugates its input, transforms it forward, and conjugates the result.
// `sign` is -0 for the inverse transform and 0 for the forward one.
NUQI_INLINE Lanes withSign(Lanes values, __m256 sign) {
  return {values.re, _mm256_xor_ps(values.im, sign)};
}

// Eight consecutive complex values. Separating their real and imaginary parts leaves them in this
// order, and storing them restores the original one. Everything else that holds eight consecutive
// elements in its lanes, such as twiddles, uses the same order.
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

// The same between two passes, where real and imaginary parts stay separate.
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

// One element of each of eight rows. If there are fewer rows, the surplus lanes repeat the last
// one.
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

// Up to seven consecutive complex values.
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

// The same, but the rows of lanes are only `count` lanes wide, and the values keep their order.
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

// Four pixels of three or four channels: pixels 0 and 2 hold real parts, pixels 1 and 3 the
// imaginary ones.
template <int channels>
struct FourPixels {
  static constexpr bool areWhole = true, fillsLanes = channels == 4;
  static constexpr int lastPasses = 8;

  int64_t pixelBytes;
  __m256 sign;

  // Whether rows consist of these channels only. In AC4, a fourth element lies between the pixels.
  bool ownsRows() const { return pixelBytes == 4 * channels; }

  NUQI_INLINE Lanes load(const char* address) const {
    const auto pixel = [&](int64_t i) NUQI_INLINE_LAMBDA {
      const auto* const floats = reinterpret_cast<const float*>(address + i * pixelBytes);
      // The element after three channels could raise floating-point exceptions, and may not exist.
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
      // The surplus fourth float spills into the next pixel, which is stored afterwards.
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
NUQI_INLINE Lanes applyTwiddle(Lanes values, const float* twiddles, int l) {
  return l == 0 ? values
                : rotate(values, _mm256_set1_ps(twiddles[16 * l - 16]),
                         _mm256_set1_ps(twiddles[16 * l - 8]));
}

// The first pass transforms `count` sequences of `factor` elements into rows. Both steps are in
// bytes.
template <int factor, typename From>
void transformFirst(const Source<From>& source, const char* address, int64_t sequenceStep,
                    int64_t elementStep, int64_t count, LaneRows rows) {
  const auto [from, scale] = source;
  const int64_t lanes = From::areWhole ? 8 : rows.lanes;
  float* row = rows.first;
  for (int64_t i = 0; i < count; ++i, address += sequenceStep, row += 2 * lanes * factor) {
    ScaledLanes x[factor];
    Lanes y[factor];
    if constexpr (factor > 8 && std::is_base_of_v<FewPairs, From>) {
      // Not unrolled: clang would put all these masked loads next to each other, and valgrind can't
      // handle that many.
#pragma GCC unroll 1
      for (int l = 0; l < factor; ++l) x[l] = {from.load(address + l * elementStep), scale};
    } else {
#pragma GCC unroll 16
      for (int l = 0; l < factor; ++l) x[l] = {from.load(address + l * elementStep), scale};
    }
    Butterfly<factor>::run(x, y);
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) {
      // In narrow rows, surplus lanes spill into the rows that follow, which are stored afterwards.
      _mm256_storeu_ps(row + 2 * lanes * l, y[l].re);
      _mm256_storeu_ps(row + 2 * lanes * l + lanes, y[l].im);
    }
  }
}

// An intermediate pass, in place.
template <int factor, bool isWhole>
void combine(LaneRows rows, int64_t length, const float* tables) {
  const int64_t lanes = isWhole ? 8 : rows.lanes, distance = 2 * lanes * length;
  float* row = rows.first;
  for (int64_t k = 0; k < length; ++k, row += 2 * lanes) {
    const float* const twiddles = twiddlesOf(tables, factor, k);
    Lanes x[factor], y[factor];
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) {
      x[l] = applyTwiddle(load<isWhole>(row + l * distance, lanes), twiddles, l);
    }
    Butterfly<factor>::run(x, y);
    if constexpr (isWhole) {
#pragma GCC unroll 16
      for (int l = 0; l < factor; ++l) store<true>(row + l * distance, lanes, y[l]);
    } else {
      // Storing a few lanes takes too much code to repeat it for each l.
#pragma GCC unroll 1
      for (int l = 0; l < factor; ++l) store<false>(row + l * distance, lanes, y[l]);
    }
  }
}

// Large prime factors, from 17 on, share the code below. Their tables hold the roots of unity for
// the factor, then the twiddles for one k after the other.
constexpr int largestPrime = 149;

// A single short transform: at(l) returns input l, with the twiddles applied, and store(l, result)
// takes output l.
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
      a = {fma(sums[j].re, cosine, a.re), fma(sums[j].im, cosine, a.im)};
      b = {fma(differences[j].re, sine, b.re), fma(differences[j].im, sine, b.im)};
    }
    store(l, subtractTimesI(a, b));
    store(factor - l, addTimesI(a, b));
  }
}

// An intermediate pass, in place.
template <bool isWhole>
void combineLargePrime(LaneRows rows, int64_t length, const float* tables, int factor) {
  const int64_t lanes = isWhole ? 8 : rows.lanes, distance = 2 * lanes * length;
  float* row = rows.first;
  const float* twiddles = tables + 2 * factor;
  for (int64_t k = 0; k < length; ++k, row += 2 * lanes, twiddles += 2 * factor) {
    combinePrime(
        tables, factor,
        [&](int l) NUQI_INLINE_LAMBDA {
          return rotate(load<isWhole>(row + l * distance, lanes), _mm256_set1_ps(twiddles[2 * l]),
                        _mm256_set1_ps(twiddles[2 * l + 1]));
        },
        [&](int l, Lanes result)
            NUQI_INLINE_LAMBDA { store<isWhole>(row + l * distance, lanes, result); });
  }
}

// The same for rows with a single lane, which hold complex values. Eight short transforms run at
// once: those for eight consecutive k or, with a length of 1, those of eight consecutive sequences.
inline void combineLargePrimePairs(float* row, int64_t sequences, int64_t length,
                                   const float* tables, int factor) {
  const int64_t count = length > 1 ? length : sequences;
  const int64_t apart = length > 1 ? 8 : 8 * factor, twiddleStep = length > 1 ? 8 * factor : 0;
  for (int64_t rest = sequences * length; rest > 0; rest -= count, row += 2 * factor * length) {
    for (int64_t i = 0; i < count; i += 8) {
      const int64_t last = std::min<int64_t>(count - i, 8) - 1;
      const Rows<false> pairs = {apart, apart, _mm256_setzero_ps(), last};
      const Rows<false> twiddleRows = {twiddleStep, 0, _mm256_setzero_ps(), last};
      char* const first = reinterpret_cast<char*>(row) + i * apart;
      const char* const twiddles =
          reinterpret_cast<const char*>(tables + 2 * factor) + i * twiddleStep;
      combinePrime(
          tables, factor,
          [&](int l) NUQI_INLINE_LAMBDA {
            const Lanes root = twiddleRows.load(twiddles + 8 * l);
            return rotate(pairs.load(first + 8 * l * length), root.re, root.im);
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
      x[l] = applyTwiddle(load<true>(row + 16 * l * length, 8), twiddles, l);
    }
    Butterfly<factor>::run(x, y);
#pragma GCC unroll 16
    for (int l = 0; l < factor; ++l) to.store(dst.row(k + l * length), y[l]);
  }
}

// Any pass down the columns of an image in which the inner transforms lie one below the other. It
// works in place, row by row. The first pass applies the scale.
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
          x[l] = applyTwiddle(values, twiddles, l);
        }
      }
      Butterfly<factor>::run(x, y);
#pragma GCC unroll 16
      for (int l = 0; l < factor; ++l) to.store(address + l * distance, y[l]);
    }
  }
}

// Transposes eight rows of eight floats while loading them.
NUQI_INLINE void loadTransposed(const float* const (&rows)[8], int64_t offset,
                                __m256 (&columns)[8]) {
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

// Loads up to eight elements of up to eight sequences, from sequence `first` on, and applies the
// twiddles.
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
  loadTransposed(rows, 0, re);
  loadTransposed(rows, lanes, im);
#pragma GCC unroll 8
  for (int i = 0; i < lanes; ++i) {
    const int l = first + (lanes == 8 ? pairOfLane[i] : i);
    x[l] = {re[i], im[i]};
    if (l > 0) {
      x[l] = rotate(
          x[l], _mm256_loadu_ps(twiddles + 16 * l - 16), _mm256_loadu_ps(twiddles + 16 * l - 8));
    }
  }
}

// The last pass along rows, which combines the lanes with each other: lane l holds the transform of
// a row's l-th interleaved sequence. Factors above 8 have their lanes in two blocks, one after the
// other.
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
    if constexpr (!std::is_same_v<To, EightLanes>) {  // which only come in whole blocks
      if (k < length) run(std::false_type(), FewPairs(length - k, to.sign), k);
    }
  }
}

}  // namespace nuqi::passes
