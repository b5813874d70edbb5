// Direct convolution, one strip of results after the other.
#pragma once

#include <algorithm>
#include <cstring>

#include "match/convolution.h"

namespace nuqi {

// A strip is a part of one row of results. It is short enough for its sums to stay in the L1 cache.
struct Strip {
  static constexpr int maxRegisters = 60, maxSums = maxRegisters * 8;

  int64_t x, y;  // within the full convolution; x counts elements, not pixels
  int64_t dstX, dstY;
  int64_t count;

  int registers() const { return static_cast<int>((count + 7) / 8); }
};

template <int channels, typename T, typename Compute>
void forEachStrip(const Convolution<T>& convolution, Compute compute) {
  const int64_t count = convolution.dstSize.width * channels;
  const NuqPointL first = convolution.first();
  for (int64_t y = 0; y < convolution.dstSize.height; ++y) {
    for (int64_t x = 0; x < count; x += Strip::maxSums) {
      compute(Strip{
          first.x * channels + x, first.y + y, x, y, std::min<int64_t>(count - x, Strip::maxSums)});
    }
  }
}

// The rows of the image that contribute to a row of the full convolution.
struct RowSpan {
  int64_t first, last;
};
template <typename T>
RowSpan contributingRows(const Convolution<T>& convolution, int64_t y) {
  return {std::max<int64_t>(y - convolution.kernelSize.height + 1, 0),
          std::min(y, convolution.imageSize.height - 1)};
}

// Returns the elements of a row from `first` up to, but not including, `end`. If some lie beyond
// the row's ends, the result is in `copy`, with zeros for these.
template <typename T, size_t size>
const T* withZeros(const T* row, int64_t length, int64_t first, int64_t end, T (&copy)[size]) {
  if (first >= 0 && end <= length) return row + first;
  const int64_t from = std::clamp<int64_t>(-first, 0, end - first);
  const int64_t to = std::clamp<int64_t>(length - first, from, end - first);
  std::memset(copy, 0, from * sizeof(T));
  copyBytes(copy + from, row + first + from, (to - from) * sizeof(T));
  std::memset(copy + to, 0, (end - first - to) * sizeof(T));
  return copy;
}

// How many registers it takes until the channels of pixels line up with the lanes again. Each of
// these registers is a phase.
template <int channels>
constexpr int phasesOf = channels == 3 ? 3 : 1;

// Repeats one pixel across the lanes of all phases. lane(channel) returns its 32 bits for a
// channel.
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
