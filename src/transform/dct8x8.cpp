// Cosine transforms of 8 x 8 integers. Results are fixed to the last bit, and depend on where
// 16-bit arithmetic saturates, truncates or wraps around. So every step must stay exactly as it is.
//
// Columns are transformed in 16 bits, all eight at once, but not scaled. The constants for the
// rows, whose sums have 32 bits, include the missing scale factors.
#include <nuqi/dct8x8.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "core/check.h"
#include "core/register.h"

namespace nuqi {
namespace {

using V = __m128i;

NUQI_INLINE V add(V a, V b) {
  return _mm_adds_epi16(a, b);
}
NUQI_INLINE V subtract(V a, V b) {
  return _mm_subs_epi16(a, b);
}
// The upper halves of the 32-bit products.
NUQI_INLINE V multiply(V a, int16_t factor) {
  return _mm_mulhi_epi16(a, _mm_set1_epi16(factor));
}
NUQI_INLINE V makeOdd(V a) {
  return _mm_or_si128(a, _mm_set1_epi16(1));
}

// In units of 1 / 65536. Factors of a half or more don't fit into 16 bits: the constant is 65536
// less, and the value itself is added to the product.
constexpr int16_t cosineOf45 = 23170;  // in units of 1 / 32768
constexpr int16_t tangentOf22 = 27146, tangentOf11 = 13036, tangentOf34 = -21746;
constexpr int16_t cosineOf45Rest = -19195;

struct Block {
  V rows[8];

  static NUQI_INLINE Block load(const int16_t* elements, int64_t step = 16) {
    Block block;
    for (int y = 0; y < 8; ++y) {
      const auto* const row = Image<const int16_t>{elements, step}.row(y);
      block.rows[y] = _mm_loadu_si128(reinterpret_cast<const __m128i_u*>(row));
    }
    return block;
  }
  NUQI_INLINE void store(int16_t* elements, int64_t step = 16) const {
    for (int y = 0; y < 8; ++y) {
      auto* const row = Image<int16_t>{elements, step}.row(y);
      _mm_storeu_si128(reinterpret_cast<__m128i_u*>(row), rows[y]);
    }
  }
};

// Entry k is the cosine of k pi / 16, times 16384 sqrt(2) and the scale of the row. The four lines
// are for the rows 0 and 4, 1 and 7, 2 and 6, and 3 and 5.
constexpr int16_t cosines[4][8] = {
    {0, 22725, 21407, 19266, 16384, 12873, 8867, 4520},
    {0, 31521, 29692, 26722, 22725, 17855, 12299, 6270},
    {0, 29692, 27969, 25172, 21407, 16819, 11585, 5906},
    {0, 26722, 25172, 22654, 19266, 15137, 10426, 5315}};
constexpr int scaleOfRow[8] = {0, 1, 2, 3, 0, 3, 2, 1};

// The factors of four sums of four products each. An entry is the number of a cosine, negative if
// the product is subtracted. In `Factors`, they lie in pairs, as multiply-add instructions need
// them.
using Sums = std::array<std::array<int, 4>, 4>;
constexpr Sums forwardEven = {{{4, 4, 4, 4}, {2, 6, -6, -2}, {4, -4, -4, 4}, {6, -2, 2, -6}}};
constexpr Sums forwardOdd = {{{1, 3, 5, 7}, {3, -7, -1, -5}, {5, -1, 7, 3}, {7, -5, 3, -1}}};
constexpr Sums inverseEven = {{{4, 2, 4, 6}, {4, 6, -4, -2}, {4, -6, -4, 2}, {4, -2, 4, -6}}};
constexpr Sums inverseOdd = forwardOdd;

struct Factors {
  alignas(16) int16_t pairs[2][8];
};

template <const Sums& sums>
constexpr auto factorsOf = [] {
  std::array<Factors, 4> all{};
  for (int scale = 0; scale < 4; ++scale) {
    for (int sum = 0; sum < 4; ++sum) {
      for (int i = 0; i < 4; ++i) {
        const int cosine = sums[sum][i];
        all[scale].pairs[i / 2][2 * sum + i % 2] =
            static_cast<int16_t>(cosine < 0 ? -cosines[scale][-cosine] : cosines[scale][cosine]);
      }
    }
  }
  return all;
}();

// Four 32-bit sums of products from the lower or the upper four elements of a register.
template <bool isUpper>
NUQI_INLINE V sumsOf(V values, const Factors& factors) {
  const auto part = [&](int i, V pair) NUQI_INLINE_LAMBDA {
    return _mm_madd_epi16(pair, _mm_load_si128(reinterpret_cast<const V*>(factors.pairs[i])));
  };
  return _mm_add_epi32(part(0, _mm_shuffle_epi32(values, isUpper ? 0xAA : 0x00)),
                       part(1, _mm_shuffle_epi32(values, isUpper ? 0xFF : 0x55)));
}

NUQI_INLINE V reversed(V values) {
  return _mm_shuffle_epi8(
      values, _mm_setr_epi8(14, 15, 12, 13, 10, 11, 8, 9, 6, 7, 4, 5, 2, 3, 0, 1));
}

void transform(Block& block) {
  V(&x)[8] = block.rows;
  const auto times8 = [](V a) { return _mm_slli_epi16(a, 3); };
  const auto times16 = [](V a) { return _mm_slli_epi16(a, 4); };
  const V t0 = times8(add(x[0], x[7])), t7 = times8(subtract(x[0], x[7]));
  const V t1 = times8(add(x[1], x[6])), t6 = times16(subtract(x[1], x[6]));
  const V t2 = times8(add(x[2], x[5])), t5 = times16(subtract(x[2], x[5]));
  const V t3 = times8(add(x[3], x[4])), t4 = times8(subtract(x[3], x[4]));

  const V a0 = add(t0, t3), a3 = subtract(t0, t3), a1 = add(t1, t2), a2 = subtract(t1, t2);
  const V m0 = multiply(subtract(t6, t5), cosineOf45);
  const V m1 = makeOdd(multiply(add(t6, t5), cosineOf45));
  const V e1 = add(t7, m1), e4 = subtract(t7, m1), e2 = add(t4, m0), e3 = subtract(t4, m0);

  x[0] = add(a0, a1);
  x[4] = subtract(a0, a1);
  x[2] = makeOdd(add(a3, multiply(a2, tangentOf22)));
  x[6] = makeOdd(subtract(multiply(a3, tangentOf22), a2));
  x[1] = makeOdd(add(e1, multiply(e2, tangentOf11)));
  x[7] = subtract(multiply(e1, tangentOf11), e2);
  x[5] = add(add(multiply(e4, tangentOf34), e4), e3);
  x[3] = subtract(e4, add(multiply(e3, tangentOf34), e3));

  for (int y = 0; y < 8; ++y) {
    const int scale = scaleOfRow[y];
    const V backwards = reversed(x[y]);
    const auto finish = [](V sums) {
      return _mm_srai_epi32(_mm_add_epi32(sums, _mm_set1_epi32(1 << 19)), 20);
    };
    const V even = finish(sumsOf<false>(add(x[y], backwards), factorsOf<forwardEven>[scale]));
    const V odd = finish(sumsOf<false>(subtract(x[y], backwards), factorsOf<forwardOdd>[scale]));
    x[y] = _mm_packs_epi32(_mm_unpacklo_epi32(even, odd), _mm_unpackhi_epi32(even, odd));
  }
}

// How far the inverse transform shifts its rows and columns to the right, and what it adds to the
// sums of each row before that. The value for the first row rounds the shift of the columns.
struct InverseShifts {
  int row, column;
  int32_t rounding[8];
};
constexpr InverseShifts standardShifts = {11, 6, {65536, 2901, 2260, 1704, 1024, 455, 512, 373}};
constexpr InverseShifts largeShifts = {12, 5, {65536, 5802, 4520, 3408, 2048, 910, 1024, 746}};

// What the odd rows contribute to the columns. All inverse transforms share this.
struct OddRows {
  V b0, g, b3, h;

  NUQI_INLINE OddRows(V r1, V r3, V r5, V r7) {
    const V p17 = add(r1, multiply(r7, tangentOf11));
    const V m17 = subtract(multiply(r1, tangentOf11), r7);
    const V p35 = add(add(multiply(r5, tangentOf34), r5), r3);
    const V m35 = subtract(r5, add(multiply(r3, tangentOf34), r3));
    b0 = add(p17, p35), g = subtract(p17, p35);
    b3 = add(m17, m35), h = subtract(m17, m35);
  }
  static NUQI_INLINE V timesCosineOf45(V a) { return add(multiply(a, cosineOf45Rest), a); }
  NUQI_INLINE V b1() const { return timesCosineOf45(add(g, h)); }
  NUQI_INLINE V b2() const { return timesCosineOf45(subtract(g, h)); }
};

void invert(Block& block, const InverseShifts& shifts) {
  V(&x)[8] = block.rows;
  for (int y = 0; y < 8; ++y) {
    const int scale = scaleOfRow[y];
    const V sorted =
        _mm_shuffle_epi8(x[y], _mm_setr_epi8(0, 1, 4, 5, 8, 9, 12, 13, 2, 3, 6, 7, 10, 11, 14, 15));
    const V even = _mm_add_epi32(
        sumsOf<false>(sorted, factorsOf<inverseEven>[scale]), _mm_set1_epi32(shifts.rounding[y]));
    const V odd = sumsOf<true>(sorted, factorsOf<inverseOdd>[scale]);
    const V first = _mm_srai_epi32(_mm_add_epi32(even, odd), shifts.row);
    const V last = _mm_srai_epi32(_mm_sub_epi32(even, odd), shifts.row);
    x[y] = _mm_packs_epi32(first, _mm_shuffle_epi32(last, 0x1B));
  }

  const OddRows odd(x[1], x[3], x[5], x[7]);
  const V p26 = add(x[2], multiply(x[6], tangentOf22));
  const V m26 = subtract(multiply(x[2], tangentOf22), x[6]);
  const V p04 = add(x[0], x[4]), m04 = subtract(x[0], x[4]);
  const V a[4] = {add(p04, p26), add(m04, m26), subtract(m04, m26), subtract(p04, p26)};
  const V b[4] = {odd.b0, odd.b1(), odd.b2(), odd.b3};
  for (int y = 0; y < 4; ++y) {
    x[y] = _mm_srai_epi16(add(a[y], b[y]), shifts.column);
    x[7 - y] = _mm_srai_epi16(subtract(a[y], b[y]), shifts.column);
  }
}

// ---- Means of parts of the block ---------------------------------------------------------------

// A row of two or four means is computed directly from the row's eight coefficients. For each
// scale, these are the factors for the first half of the means. The second half has the same ones
// in reverse order, with those of odd coefficients negated. Two means don't need the rows 2 and 6,
// so their scale has no factors.
constexpr int16_t twoMeans[4][1][8] = {
    {{16384, 14846, 0, -5213, 0, 3483, 0, -2953}},
    {{22725, 20592, 0, -7231, 0, 4832, 0, -4096}},
    {},
    {{19266, 17457, 0, -6130, 0, 4096, 0, -3472}}};
constexpr int16_t fourMeans[4][2][8] = {
    {{16384, 20995, 15137, 7373, 0, -4926, -6270, -4176},
     {16384, 8697, -15137, -17799, 0, 11893, 6270, -1730}},
    {{22725, 29121, 20995, 10226, 0, -6833, -8697, -5793},
     {22725, 12063, -20995, -24688, 0, 16496, 8697, -2399}},
    {{21407, 27432, 19777, 9633, 0, -6436, -8192, -5457},
     {21407, 11363, -19777, -23256, 0, 15539, 8192, -2260}},
    {{19266, 24688, 17799, 8669, 0, -5793, -7373, -4911},
     {19266, 10226, -17799, -20929, 0, 13985, 7373, -2034}}};

template <const auto& means>
constexpr auto factorsOfMeans = [] {
  constexpr int half = std::size(means[0]), last = 2 * half - 1;
  std::array<std::array<Factors, 2>, 4> all{};
  for (int scale = 0; scale < 4; ++scale) {
    for (int sum = 0; sum <= last; ++sum) {
      for (int i = 0; i < 8; ++i) {
        const int factor = means[scale][std::min(sum, last - sum)][i];
        all[scale][i / 4].pairs[i % 4 / 2][2 * sum + i % 2] =
            static_cast<int16_t>(sum >= half && i % 2 != 0 ? -factor : factor);
      }
    }
  }
  return all;
}();

// Replaces the first elements of each row by its means.
template <const auto& means>
NUQI_INLINE Block meansOfRows(const int16_t* src, int32_t firstRounding) {
  const int32_t rounding[8] = {firstRounding, 5802, 4520, 3408, 0, 910, 1024, 746};
  Block block = Block::load(src);
  for (int y = 0; y < 8; ++y) {
    V& row = block.rows[y];
    const auto& [first, last] = factorsOfMeans<means>[scaleOfRow[y]];
    const V sums = _mm_add_epi32(sumsOf<false>(row, first), sumsOf<true>(row, last));
    const V rounded = _mm_add_epi32(sums, _mm_set1_epi32(rounding[y]));
    row = _mm_packs_epi32(_mm_srai_epi32(rounded, 12), V{});
  }
  return block;
}

void invertTo2x2(const int16_t* src, int16_t* dst) {
  const auto [rows] = meansOfRows<twoMeans>(src, 67072);
  const OddRows odd(rows[1], rows[3], rows[5], rows[7]);
  const V twice = add(rows[0], rows[0]), even = add(twice, twice),
          scaled = OddRows::timesCosineOf45(odd.g);
  const V sum = add(add(odd.b3, odd.b0), add(scaled, scaled));
  const V first = _mm_srai_epi16(add(even, sum), 7),
          second = _mm_srai_epi16(subtract(even, sum), 7);
  _mm_storeu_si64(dst, _mm_unpacklo_epi32(first, second));
}

void invertTo4x4(const int16_t* src, int16_t* dst) {
  const auto [rows] = meansOfRows<fourMeans>(src, 66560);
  const OddRows odd(rows[1], rows[3], rows[5], rows[7]);
  const V p26 = add(rows[2], multiply(rows[6], tangentOf22));
  const V m26 = subtract(multiply(rows[2], tangentOf22), rows[6]);
  const V twice = add(rows[0], rows[0]), even = add(p26, m26);
  const V a = add(twice, even), b = subtract(twice, even);
  const V outer = add(odd.b1(), odd.b0), inner = add(odd.b3, odd.b2());
  const V results[4] = {add(a, outer), add(b, inner), subtract(b, inner), subtract(a, outer)};
  for (int y = 0; y < 4; ++y) _mm_storeu_si64(dst + 4 * y, _mm_srai_epi16(results[y], 6));
}

// ---- Calls -------------------------------------------------------------------------------------

// Keeps the coefficients in the upper left corner, and sets all others to zero.
template <int side>
Block loadCorner(const int16_t* src) {
  Block block = Block::load(src);
  const V mask = side == 2 ? _mm_setr_epi32(-1, 0, 0, 0) : _mm_setr_epi32(-1, -1, 0, 0);
  for (int y = 0; y < 8; ++y) block.rows[y] = y < side ? _mm_and_si128(block.rows[y], mask) : V{};
  return block;
}

Block loadSamples(const uint8_t* src, int64_t step, int16_t added) {
  Block block;
  for (int y = 0; y < 8; ++y) {
    const V samples = _mm_cvtepu8_epi16(_mm_loadu_si64(Image<const uint8_t>{src, step}.row(y)));
    block.rows[y] = _mm_add_epi16(samples, _mm_set1_epi16(added));
  }
  return block;
}

NuqStatus checkBlock(const void* src, const void* dst, int64_t step = 1) {
  return firstError(
      notNull(static_cast<const char*>(src), static_cast<const char*>(dst)), positiveSteps(step));
}

NuqStatus forward(Block block, int16_t* dst) {
  transform(block);
  block.store(dst);
  return nuqOk;
}

NuqStatus inverse(Block block, int16_t* dst, int64_t step = 16,
                  const InverseShifts& shifts = standardShifts) {
  invert(block, shifts);
  block.store(dst, step);
  return nuqOk;
}

// The position of each coefficient in the block, in zigzag order: up and down the diagonals.
constexpr auto zigzag = [] {
  std::array<uint8_t, 64> places{};
  int count = 0;
  for (int diagonal = 0; diagonal < 15; ++diagonal) {
    for (int i = 0; i <= diagonal; ++i) {
      const int row = diagonal % 2 == 0 ? diagonal - i : i, column = diagonal - row;
      if (row < 8 && column < 8) places[count++] = static_cast<uint8_t>(8 * row + column);
    }
  }
  return places;
}();

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// Entry points that transform one block into another, which may be the same.
#define BLOCK_FORMS(name, run)                                        \
  NuqStatus nuqiDCT8x8##name##_C1(const int16_t* src, int16_t* dst) { \
    if (NuqStatus status = checkBlock(src, dst)) return status;       \
    run;                                                              \
    return nuqOk;                                                     \
  }                                                                   \
  NuqStatus nuqiDCT8x8##name##_C1I(int16_t* srcDst) {                 \
    return nuqiDCT8x8##name##_C1(srcDst, srcDst);                     \
  }

BLOCK_FORMS(Fwd_16s, forward(Block::load(src), dst))
BLOCK_FORMS(Inv_16s, inverse(Block::load(src), dst))
BLOCK_FORMS(Inv_A10_16s, inverse(Block::load(src), dst, 16, largeShifts))
BLOCK_FORMS(Inv_2x2_16s, inverse(loadCorner<2>(src), dst))
BLOCK_FORMS(Inv_4x4_16s, inverse(loadCorner<4>(src), dst))
BLOCK_FORMS(To2x2Inv_16s, invertTo2x2(src, dst))
BLOCK_FORMS(To4x4Inv_16s, invertTo4x4(src, dst))

NuqStatus nuqiDCT8x8Fwd_16s_C1R(const int16_t* src, int32_t srcStep, int16_t* dst) {
  if (NuqStatus status = checkBlock(src, dst, srcStep)) return status;
  return forward(Block::load(src, srcStep), dst);
}
NuqStatus nuqiDCT8x8Fwd_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst) {
  return nuqiDCT8x8FwdLS_8u16s_C1R(src, srcStep, dst, 0);
}
NuqStatus nuqiDCT8x8FwdLS_8u16s_C1R(const uint8_t* src, int32_t srcStep, int16_t* dst,
                                    int16_t addVal) {
  if (NuqStatus status = checkBlock(src, dst, srcStep)) return status;
  return forward(loadSamples(src, srcStep, addVal), dst);
}

NuqStatus nuqiDCT8x8Inv_16s_C1R(const int16_t* src, int16_t* dst, int32_t dstStep) {
  if (NuqStatus status = checkBlock(src, dst, dstStep)) return status;
  return inverse(Block::load(src), dst, dstStep);
}
NuqStatus nuqiDCT8x8Inv_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStep) {
  return nuqiDCT8x8InvLSClip_16s8u_C1R(src, dst, dstStep, 0, 0, 255);
}
NuqStatus nuqiDCT8x8InvLSClip_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStep,
                                        int16_t addVal, uint8_t clipMin, uint8_t clipMax) {
  if (NuqStatus status = checkBlock(src, dst, dstStep)) return status;
  Block block = Block::load(src);
  invert(block, standardShifts);
  const V lowest = _mm_set1_epi8(static_cast<char>(clipMin));
  const V highest = _mm_set1_epi8(static_cast<char>(clipMax));
  for (int y = 0; y < 8; ++y) {
    const V samples = _mm_add_epi16(block.rows[y], _mm_set1_epi16(addVal));
    const V bytes = _mm_packus_epi16(samples, samples);
    _mm_storeu_si64(
        Image<uint8_t>{dst, dstStep}.row(y), _mm_min_epu8(_mm_max_epu8(bytes, lowest), highest));
  }
  return nuqOk;
}

NuqStatus nuqiZigzagFwd8x8_16s_C1(const int16_t* src, int16_t* dst) {
  if (NuqStatus status = checkBlock(src, dst)) return status;
  int16_t block[64];
  copyBytes(block, src, sizeof block);
  for (int i = 0; i < 64; ++i) storeElement(dst + i, block[zigzag[i]]);
  return nuqOk;
}
NuqStatus nuqiZigzagInv8x8_16s_C1(const int16_t* src, int16_t* dst) {
  if (NuqStatus status = checkBlock(src, dst)) return status;
  int16_t block[64];
  for (int i = 0; i < 64; ++i) block[zigzag[i]] = loadElement(src + i);
  copyBytes(dst, block, sizeof block);
  return nuqOk;
}
