// The universal quality index of two images: how similar they are in structure, mean and contrast.
#include <nuqi/quality_index.h>

#include <bit>
#include <cmath>
#include <functional>

#include "core/buffer.h"
#include "core/check.h"
#include "core/convert_loop.h"
#include "stats/fold.h"
#include "stats/mean.h"
#include "stats/mean_ac4.h"

namespace nuqi {
namespace {

// A whole number of pixels in every layout, as floats.
constexpr int blockElements = 24;
using Block = std::array<float, blockElements>;

// For each channel of a row, the sums of the squared deviations from the mean in the first and in
// the second image, and of the products of both.
template <Layout layout, typename T>
auto sumProducts(const T* row1, const T* row2, int64_t count, const Block& means1,
                 const Block& means2) {
  // The first index picks the kind of product, the second a register of eight neighbouring
  // elements. As 24 is a multiple of 1, 3 and 4, lane k belongs to channel k % channels in every
  // block.
  __m256 sums[3][3] = {};
  const auto add = [&](const T* a, const T* b, const Block& mean1,
                       const Block& mean2) NUQI_INLINE_LAMBDA {
    unroll<3>([&](int i) NUQI_INLINE_LAMBDA {
      const auto centred = [=](const T* elements, const Block& mean) NUQI_INLINE_LAMBDA {
        return lanes::load<float>(elements + 8 * i).floats() - _mm256_loadu_ps(mean.data() + 8 * i);
      };
      const __m256 value1 = centred(a, mean1), value2 = centred(b, mean2);
      sums[0][i] = fma(value1, value1, sums[0][i]);
      sums[1][i] = fma(value2, value2, sums[1][i]);
      sums[2][i] = fma(value1, value2, sums[2][i]);
    });
  };
  int64_t x = 0;
  for (; x + blockElements <= count; x += blockElements) add(row1 + x, row2 + x, means1, means2);
  // The remaining elements are padded with zeros, as loading a full block could pass the end of
  // the row. Their means are cut off at the same place, so that unused lanes add the square of 0 -
  // 0 and not that of a mean. With 30 elements, the second block has 6 real ones and 18 zeros.
  if (x < count) {
    T a[blockElements] = {}, b[blockElements] = {};
    Block mean1{}, mean2{};
    copyBytes(a, row1 + x, (count - x) * sizeof(T));
    copyBytes(b, row2 + x, (count - x) * sizeof(T));
    std::copy_n(means1.begin(), count - x, mean1.begin());
    std::copy_n(means2.begin(), count - x, mean2.begin());
    add(a, b, mean1, mean2);
  }
  std::array<Block, 3> results;
  std::memcpy(results.data(), sums, sizeof results);
  for (Block& result : results) foldLanes<elementsOf(layout)>(result, std::plus<float>());
  return results;
}

// AC4 has a function of its own, which takes a bare pointer and a 32-bit step. Both branches ask
// for accurate sums, since an error in a mean would enter every deviation.
template <Layout layout, typename T>
std::array<double, elementsOf(layout)> meansOf(const Image<const T>& src, NuqSize size) {
  if constexpr (layout == Layout::AC4) {
    std::array<double, 4> means{};
    ownMean_AC4(src.pixels, static_cast<int32_t>(src.step), size, means.data(), nuqHintAccurate);
    return means;
  } else {
    return ownMean<layout>(src, size, nuqHintAccurate);
  }
}

// Works in two passes, as the deviations need the finished means: first the means of both images,
// then the sums of products, row by row. The buffer is only checked for null.
template <Layout layout, typename T>
NuqStatus qualityIndex(const Image<const T>& src1, const Image<const T>& src2, NuqSize size,
                       float* value, const void* buffer) {
  const Region region = size;
  if (NuqStatus status = firstError(notNull(src1.pixels, src2.pixels, value, buffer),
                                    notEmpty(region), positiveSteps(src1.step, src2.step))) {
    return status;
  }
  constexpr int channels = elementsOf(layout), processed = processedChannels(layout);
  const auto means1 = meansOf<layout>(src1, size), means2 = meansOf<layout>(src2, size);
  Block block1, block2;
  // Repeats the means in the order of the elements, so that a block can be subtracted lane by
  // lane: for C3, m0, m1, m2, m0 and so on.
  for (int i = 0; i < blockElements; ++i) {
    block1[i] = static_cast<float>(means1[i % channels]);
    block2[i] = static_cast<float>(means2[i % channels]);
  }

  float variances1[processed] = {}, variances2[processed] = {}, covariances[processed] = {};
  // Taking the root of each row's sum and squaring it again affects the last bits of the result, so
  // it must not change.
  const auto addSquare = [](float& variance, float squares) {
    const auto norm = static_cast<float>(std::sqrt(static_cast<double>(squares)));
    variance = std::fma(norm, norm, variance);
  };
  // The last alpha of a row may lie beyond the image.
  const int64_t count = region.width * channels - (layout == Layout::AC4 ? 1 : 0);
  for (int64_t y = 0; y < region.height; ++y) {
    const auto sums = sumProducts<layout>(src1.row(y), src2.row(y), count, block1, block2);
    for (int c = 0; c < processed; ++c) {
      addSquare(variances1[c], sums[0][c]);
      addSquare(variances2[c], sums[1][c]);
      // Covariances may be negative, so they are added without the detour through a root.
      covariances[c] += sums[2][c];
    }
  }
  NuqStatus status = nuqOk;
  for (int c = 0; c < processed; ++c) {
    const double mean1 = means1[c], mean2 = means2[c];
    // The sums are not divided by the number of pixels, which would cancel out in the quotient.
    // The limit below therefore applies to undivided sums.
    const double variance = variances1[c] + variances2[c];
    const double denominator = variance * std::fma(mean1, mean1, mean2 * mean2);
    // Two equal images with a mean of 2 and squares that add up to 10 give 20 * (4 + 4) = 160 here
    // and 4 * 10 * 2 * 2 = 160 in the numerator, so an index of 1. A variance of 0 fails the test,
    // as does a NaN.
    if (denominator >= 0x1p-23) {
      storeElement(
          value + c, static_cast<float>(4.0 * covariances[c] * mean1 * mean2 / denominator));
    } else {
      // A quiet NaN marks a channel without an index. The loop goes on, so the other channels
      // still get their values although the call returns an error.
      storeElement(value + c, std::bit_cast<float>(0xFFC00000));
      status = nuqErrQualityDenominator;
    }
  }
  return status;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiQualityIndexGetBufferSize(NuqDataType srcType, NuqChannelLayout channels,
                                        NuqSize roiSize, int32_t* bufferSize) {
  if (NuqStatus status = firstError(notNull(bufferSize), notEmpty(roiSize))) return status;
  const bool is8u = srcType == nuqDataType8u, is16u = srcType == nuqDataType16u;
  if (!is8u && !is16u && srcType != nuqDataType32f) return nuqErrDataType;
  const bool isSingle = channels == nuqChannelLayoutC1;
  if (!isSingle && channels != nuqChannelLayoutC3 && channels != nuqChannelLayoutAC4) {
    return nuqErrChannel;
  }
  // Nothing is written to the buffer, but its reported size is fixed: callers rely on it.
  const int64_t bytesOfColumn = isSingle ? 8 : is8u ? 27 : is16u ? 30 : 24;
  // Only the width counts, not the height: for C1 and a width of 100, the size is 112 * 8 + 64 =
  // 960 bytes.
  return reportSize(ByteCount(roiSize.width).roundedUp(16) * bytesOfColumn + 64, bufferSize);
}

#define QUALITY_INDEX(name, T, layout)                                                   \
  NuqStatus nuqiQualityIndex_##name##_##layout##R(                                       \
      const T* src1, int32_t src1Step, const T* src2, int32_t src2Step, NuqSize roiSize, \
      float* value, void* buffer) {                                                      \
    return qualityIndex<Layout::layout, T>(                                              \
        {src1, src1Step}, {src2, src2Step}, roiSize, value, buffer);                     \
  }
#define LAYOUTS(name, T)     \
  QUALITY_INDEX(name, T, C1) \
  QUALITY_INDEX(name, T, C3) \
  QUALITY_INDEX(name, T, AC4)

LAYOUTS(8u32f, uint8_t)
LAYOUTS(16u32f, uint16_t)
LAYOUTS(32f, float)
