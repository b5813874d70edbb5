/*
 * Adds up the three colours over the region, then multiplies each sum by one over the number of
 * pixels. Floats are added pixel by pixel into four lanes, of which the fourth is dropped at the
 * end. Integers go through sumIntegers as four channels, except for the last column, which is
 * added element by element.
 */
#include "stats/mean_ac4.h"

#include "core/check.h"
#include "stats/float_sums.h"
#include "stats/integer_sums.h"

namespace nuqi {

template <typename T>
NuqStatus ownMean_AC4(const T* pixels, int32_t step, NuqSize size, double* means, NuqHint hint) {
  const Image<const T> src = {pixels, step};
  const Region region = size;
  if (NuqStatus status = firstError(notNull(pixels, means), notEmpty(region))) return status;
  std::array<double, 4> sums{};
  if constexpr (std::is_same_v<T, float>) {
    __m256d total = {};
    for (int64_t y = 0; y < region.height; ++y) {
      const float* const row = src.row(y);
      __m128 lanes[2] = {};
      for (int64_t x = 0; x < region.width; ++x) {
        const __m128 pixel = floats::loadFirst<__m128>(row + 4 * x, 3);
        if (hint == nuqHintAccurate) {
          total = total + _mm256_cvtps_pd(pixel);
        } else {
          lanes[x % 2] = lanes[x % 2] + pixel;
        }
      }
      // With nuqHintAccurate the lanes are still zero here, so this adds nothing.
      total = total + _mm256_cvtps_pd(lanes[0] + lanes[1]);
    }
    std::memcpy(sums.data(), &total, sizeof sums);
  } else {
    // The last column is held back because its alpha must not be read as a fourth channel. A
    // single column skips sumIntegers, which divides by the width.
    const int64_t last = region.width - 1;
    if (last > 0) {
      sums = sumIntegers<OfElements, PlainSums, Layout::C4>({last, region.height}, src)[0];
    }
    for (int64_t y = 0; y < region.height; ++y) {
      for (int c = 0; c < 3; ++c) sums[c] += loadElement(src.row(y) + 4 * last + c);
    }
  }
  const double reciprocal = 1 / static_cast<double>(region.width * region.height);
  for (int c = 0; c < 3; ++c) means[c] = sums[c] * reciprocal;
  return nuqOk;
}

template NuqStatus ownMean_AC4(const uint8_t*, int32_t, NuqSize, double*, NuqHint);
template NuqStatus ownMean_AC4(const uint16_t*, int32_t, NuqSize, double*, NuqHint);
template NuqStatus ownMean_AC4(const float*, int32_t, NuqSize, double*, NuqHint);

}  // namespace nuqi
