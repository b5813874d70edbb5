// Downscaling by fixed ratios. Each result is a weighted sum of up to 10 pixels along a row or a
// column. The weights of a sum add up to 256.
#include <nuqi/decimate.h>

#include <algorithm>
#include <array>

#include "core/check.h"
#include "core/convert_loop.h"

namespace nuqi {
namespace {

constexpr int maxTaps = 10, maxPhases = 7;

// How to compute one of the results in a period, such as 5 pixels that become 3 results.
struct Phase {
  int first = 0;  // the first pixel under its taps, relative to the period's first one
  std::array<int16_t, maxTaps> weights = {};

  constexpr int taps() const {
    int count = maxTaps;
    while (weights[count - 1] == 0) --count;
    return count;
  }
};

struct Ratio {
  int pixels, results;  // per period
  Phase phases[maxPhases];

  constexpr const Phase& phase(int64_t result) const { return phases[result % results]; }
  constexpr int64_t firstPixel(int64_t result) const {
    return result / results * pixels + phase(result).first;
  }
};

constexpr Ratio ratios[] = {
    {2, 1, {{-4, {2, -6, -15, 33, 114, 114, 33, -15, -6, 2}}}},
    {5,
     3,
     {{-4, {1, -2, -18, 49, 151, 92, -10, -9, 2}},
      {-2, {2, -9, -10, 92, 151, 49, -18, -2, 1}},
      {0, {1, -16, 13, 130, 130, 13, -16, 1}}}},
    {3, 2, {{-3, {2, -18, 27, 163, 102, -16, -5, 1}}, {-2, {1, -5, -16, 102, 163, 27, -18, 2}}}},
    {10,
     7,
     {{-3, {3, -17, 25, 171, 94, -20, -1, 1}},
      {-2, {1, -5, -15, 119, 160, 7, -13, 2}},
      {0, {2, -21, 46, 180, 70, -22, 1}},
      {1, {2, -9, -6, 141, 141, -6, -9, 2}},
      {3, {1, -22, 70, 180, 46, -21, 2}},
      {4, {2, -13, 7, 160, 119, -15, -5, 1}},
      {5, {1, -1, -20, 94, 171, 25, -17, 3}}}},
    {4,
     3,
     {{-3, {2, -15, 22, 187, 81, -23, 2}},
      {-2, {1, -4, -14, 145, 145, -14, -4, 1}},
      {0, {2, -23, 81, 187, 22, -15, 2}}}},
};

// Divides sums by 256 and rounds them. They need 32-bit lanes.
NUQI_INLINE __m256i rounded(__m256i sums) {
  return _mm256_srai_epi32(_mm256_add_epi32(sums, _mm256_set1_epi32(128)), 8);
}

// ---- Along rows --------------------------------------------------------------------------------

// How to compute eight results, four in each half of a register: the pixels of four sums never span
// more than 16 bytes. For each pair of taps, a shuffle moves the pixels into 16-bit words.
struct Eight {
  int firstPixels[2] = {};  // for each half
  struct Pair {
    alignas(32) std::array<uint8_t, 32> shuffle = {};
    alignas(32) std::array<int16_t, 16> weights = {};
  } pairs[maxTaps / 2] = {};
};

// The pattern repeats after as many steps of eight results as a period has results.
constexpr auto steps = [] {
  std::array<std::array<Eight, maxPhases>, std::size(ratios)> all{};
  for (size_t r = 0; r < all.size(); ++r) {
    for (int i = 0; i < 8 * ratios[r].results; ++i) {
      Eight& eight = all[r][i / 8];
      const int64_t lane = i % 8, first = ratios[r].firstPixel(i - i % 4);
      eight.firstPixels[lane / 4] = static_cast<int>(first);
      for (int tap = 0; tap < maxTaps; ++tap) {
        Eight::Pair& pair = eight.pairs[tap / 2];
        const int16_t weight = ratios[r].phase(i).weights[tap];
        const int64_t word = 2 * lane + tap % 2;
        pair.weights[word] = weight;
        pair.shuffle[2 * word] =
            static_cast<uint8_t>(weight == 0 ? 128 : ratios[r].firstPixel(i) + tap - first);
        pair.shuffle[2 * word + 1] = 128;  // shuffles in a zero
      }
    }
  }
  return all;
}();

NUQI_INLINE int64_t eightSums(const uint8_t* lower, const uint8_t* upper, const Eight& eight) {
  const __m256i pixels = _mm256_loadu2_m128i(
      reinterpret_cast<const __m128i_u*>(upper), reinterpret_cast<const __m128i_u*>(lower));
  __m256i sums = _mm256_setzero_si256();
#pragma GCC unroll 5
  for (const Eight::Pair& pair : eight.pairs) {
    const __m256i words = _mm256_shuffle_epi8(pixels, Register<uint8_t>::load(&pair.shuffle).bits);
    const __m256i weights = Register<int16_t>::load(&pair.weights).bits;
    sums = _mm256_add_epi32(sums, _mm256_madd_epi16(words, weights));
  }
  sums = rounded(sums);
  const __m128i words =
      _mm_packs_epi32(_mm256_castsi256_si128(sums), _mm256_extracti128_si256(sums, 1));
  return _mm_cvtsi128_si64(_mm_packus_epi16(words, words));
}

void decimateRow(const uint8_t* src, uint8_t* dst, int64_t width, NuqDecimateRatio fraction) {
  const Ratio& ratio = ratios[fraction];
  const uint8_t* const end = src + ratio.firstPixel(width - 1) + ratio.phase(width - 1).taps();
  for (int64_t x = 0, step = 0; x < width; x += 8, ++step) {
    if (step == ratio.results) step = 0, src += 8 * ratio.pixels;
    const Eight& eight = steps[fraction][step];
    const uint8_t* const lower = src + eight.firstPixels[0];
    const int64_t distance = eight.firstPixels[1] - eight.firstPixels[0];
    if (x + 8 <= width && lower + distance + 16 <= end) {
      storeElement(reinterpret_cast<int64_t*>(dst + x), eightSums(lower, lower + distance, eight));
    } else {
      // Pixels beyond the last sum must not be read.
      uint8_t pixels[32] = {};
      std::copy(lower, std::min(lower + 32, end), pixels);
      const int64_t results = eightSums(pixels, pixels + distance, eight);
      std::memcpy(dst + x, &results, std::min<int64_t>(width - x, 8));
    }
  }
}

// ---- Along columns -----------------------------------------------------------------------------

// The weighted sums of 32 columns, in four registers. Rows are added in pairs.
struct ColumnSums {
  __m256i sums[4] = {};

  NUQI_INLINE void add(Register<uint8_t> a, Register<uint8_t> b, const int16_t* pair) {
    const __m256i weights = _mm256_set1_epi32(loadElement(reinterpret_cast<const int32_t*>(pair)));
    const Register<uint8_t> lower{_mm256_unpacklo_epi8(a.bits, b.bits)},
        upper{_mm256_unpackhi_epi8(a.bits, b.bits)};
    const __m256i words[] = {widenLower(lower).bits, widenUpper(lower).bits, widenLower(upper).bits,
                             widenUpper(upper).bits};
    for (int i = 0; i < 4; ++i) {
      sums[i] = _mm256_add_epi32(sums[i], _mm256_madd_epi16(words[i], weights));
    }
  }
  NUQI_INLINE Register<uint8_t> results() const {
    const auto pack = [&](int i) NUQI_INLINE_LAMBDA {
      return narrow<int16_t>({rounded(sums[i])}, {rounded(sums[i + 1])});
    };
    return narrow<uint8_t>(pack(0), pack(2));
  }
};

void decimateColumns(Image<const uint8_t> windows, uint8_t* dst, int64_t width,
                     const Phase& phase) {
  // There may be no rows beyond the last tap, so its row is repeated, with weights of 0.
  const uint8_t* rows[maxTaps];
  for (int tap = 0; tap < maxTaps; ++tap) {
    rows[tap] = windows.row(std::min(tap, phase.taps() - 1));
  }
  const int16_t* const weights = phase.weights.data();
  convertRows<uint8_t, maxTaps>(
      dst, width, rows, [=](const Register<uint8_t>* v) NUQI_INLINE_LAMBDA {
        ColumnSums sums;
        sums.add(v[0], v[1], weights);
        sums.add(v[2], v[3], weights + 2);
        sums.add(v[4], v[5], weights + 4);
        sums.add(v[6], v[7], weights + 6);
        sums.add(v[8], v[9], weights + 8);
        return sums.results();
      });
}

NuqStatus check(const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize, const uint8_t* dst,
                int32_t dstStep, NuqDecimateRatio fraction) {
  return firstError(
      notNull(src, dst), positiveSteps(srcStep, dstStep), notEmpty(srcRoiSize),
      fraction < nuqDecimate1by2 || fraction > nuqDecimate3by4 ? nuqErrDecimateRatio : nuqOk);
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiDecimateFilterRow_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize,
                                       uint8_t* dst, int32_t dstStep, NuqDecimateRatio fraction) {
  if (NuqStatus status = check(src, srcStep, srcRoiSize, dst, dstStep, fraction)) return status;
  const int64_t width = srcRoiSize.width / ratios[fraction].pixels * ratios[fraction].results;
  const Image<const uint8_t> source{src, srcStep};
  const Image<uint8_t> result{dst, dstStep};
  for (int64_t y = 0; width > 0 && y < srcRoiSize.height; ++y) {
    decimateRow(source.row(y), result.row(y), width, fraction);
  }
  return nuqOk;
}

NuqStatus nuqiDecimateFilterColumn_8u_C1R(const uint8_t* src, int32_t srcStep, NuqSize srcRoiSize,
                                          uint8_t* dst, int32_t dstStep,
                                          NuqDecimateRatio fraction) {
  if (NuqStatus status = check(src, srcStep, srcRoiSize, dst, dstStep, fraction)) return status;
  const Ratio& ratio = ratios[fraction];
  const Image<const uint8_t> source{src, srcStep};
  const Image<uint8_t> result{dst, dstStep};
  for (int64_t y = 0; y < srcRoiSize.height / ratio.pixels * ratio.results; ++y) {
    decimateColumns({source.row(ratio.firstPixel(y)), srcStep}, result.row(y), srcRoiSize.width,
                    ratio.phase(y));
  }
  return nuqOk;
}
