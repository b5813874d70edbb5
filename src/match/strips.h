// Direct convolution, one strip of results after the other.
#pragma once

#include <algorithm>
#include <cstring>

#include "match/convolution.h"

namespace nuqi {

// Results are computed in strips of one row, of which the sums fit into the first cache.
struct Strip {
  static constexpr int mostRegisters = 60, mostSums = mostRegisters * 8;

  int64_t x, y;  // in the full convolution, and in elements along the row
  int64_t dstX, dstY;
  int64_t count;

  int registers() const { return static_cast<int>((count + 7) / 8); }
};

template <int channels, typename T, typename Compute>
void forEachStrip(const Convolution<T>& convolution, Compute compute) {
  const int64_t count = convolution.dstSize.width * channels;
  const NuqPointL first = convolution.first();
  for (int64_t y = 0; y < convolution.dstSize.height; ++y) {
    for (int64_t x = 0; x < count; x += Strip::mostSums) {
      compute(Strip{first.x * channels + x, first.y + y, x, y,
                    std::min<int64_t>(count - x, Strip::mostSums)});
    }
  }
}

// The image's rows that contribute to a row of the full convolution.
struct RowSpan {
  int64_t first, last;
};
template <typename T>
RowSpan contributingRows(const Convolution<T>& convolution, int64_t y) {
  return {std::max<int64_t>(y - convolution.kernelSize.height + 1, 0),
          std::min(y, convolution.imageSize.height - 1)};
}

// Elements of a row from first to before end, with zeros for those beyond its ends.
template <typename T, size_t most>
const T* withZeros(const T* row, int64_t length, int64_t first, int64_t end, T (&copy)[most]) {
  if (first >= 0 && end <= length) return row + first;
  const int64_t from = std::clamp<int64_t>(-first, 0, end - first);
  const int64_t to = std::clamp<int64_t>(length - first, from, end - first);
  std::memset(copy, 0, from * sizeof(T));
  copyBytes(copy + from, row + first + from, (to - from) * sizeof(T));
  std::memset(copy + to, 0, (end - first - to) * sizeof(T));
  return copy;
}

// Registers of 32-bit lanes meet the channels of a pixel in this many phases.
template <int channels>
constexpr int phasesOf = channels == 3 ? 3 : 1;

// The lanes of a pixel, of which lane(channel) gives the bits, in all lanes of the phases.
template <int channels, typename Lane>
NUQI_INLINE void repeatPixel(Lane lane, __m256i (&phases)[phasesOf<channels>]) {
  const auto laneOrZero = [&](int c) NUQI_INLINE_LAMBDA { return c < channels ? lane(c) : 0; };
  const __m128i pixel = _mm_setr_epi32(laneOrZero(0), laneOrZero(1), laneOrZero(2), laneOrZero(3));
  const __m256i twice = _mm256_broadcastsi128_si256(pixel);
  if constexpr (channels == 1) {
    phases[0] = _mm256_broadcastd_epi32(pixel);
  } else if constexpr (channels == 4) {
    phases[0] = twice;
  } else {
    phases[0] = _mm256_permutevar8x32_epi32(twice, _mm256_setr_epi32(0, 1, 2, 0, 1, 2, 0, 1));
    phases[1] = _mm256_permutevar8x32_epi32(twice, _mm256_setr_epi32(2, 0, 1, 2, 0, 1, 2, 0));
    phases[2] = _mm256_permutevar8x32_epi32(twice, _mm256_setr_epi32(1, 2, 0, 1, 2, 0, 1, 2));
  }
}

}  // namespace nuqi
