// Convolutions of integers, one image row with one kernel row at a time. (The library itself
// convolves whole images.)
//
// Each result has a 32-bit accumulator, which may be unaligned. The caller clears the accumulators,
// every call adds to them, and the last call stores the results. Some accumulators are floats,
// whose summation order is fixed.
#pragma once

#include <algorithm>

#include "core/convert_loop.h"
#include "match/convolution.h"

namespace nuqi {

// One row of the full convolution, or of its valid part, where the whole kernel row overlaps the
// image row. Only the last call has a scale.
template <bool isFull, Layout layout, typename T>
void convolveRow(const T* src, int64_t width, const T* kernel, int64_t kernelWidth,
                 void* accumulators, T* dst, const float* scale) {
  constexpr int channels = elementsOf(layout);
  // The sum over a range of taps, for one element of the full convolution.
  const auto sumOf = [=](int64_t i, int64_t firstTap, int64_t taps) {
    int64_t sum = 0;
    const int64_t end = std::min(firstTap + taps, kernelWidth);
    for (int64_t tap = std::max<int64_t>(firstTap, 0); tap < end; ++tap) {
      const int64_t index = i - tap * channels;
      if (index < 0 || index >= width * channels) continue;
      sum += loadElement(src + index) * loadElement(kernel + tap * channels + i % channels);
    }
    return sum;
  };
  // -32768 * -32768 * 2 is 2^31, one above the largest 32-bit integer.
  const auto pairOf = [=](int64_t i, int64_t firstTap) {
    return static_cast<float>(std::min<int64_t>(sumOf(i, firstTap, 2), INT32_MAX));
  };
  const auto isAlpha = [](int64_t i) { return layout == Layout::AC4 && i % 4 == 3; };
  const auto store = [=](auto* accumulator, auto sum, int64_t i) {
    if (scale == nullptr) {
      storeElement(accumulator + i, sum);
    } else if (!isAlpha(i)) {
      T results[8];
      const __m256 sums = _mm256_set1_ps(static_cast<float>(sum));
      storeSaturated(results, Rounding{*scale}.toResults<T>(sums));
      storeElement(dst + i, results[0]);
    }
  };

  const int64_t before = isFull ? 0 : (kernelWidth - 1) * channels;
  const int64_t count = (width + kernelWidth - 1) * channels - 2 * before;
  for (int64_t i = 0; i < count; ++i) {
    const int64_t index = before + i;
    // 8u accumulates integers, but floats in short rows of the valid part.
    if (sizeof(T) == 1 && (isFull || width >= 11)) {
      auto* const integers = static_cast<int32_t*>(accumulators);
      const int64_t sum = loadElement(integers + i) + sumOf(index, 0, kernelWidth);
      store(integers, static_cast<int32_t>(sum), i);
      continue;
    }
    auto* const floats = static_cast<float*>(accumulators);
    float sum = loadElement(floats + i);
    if (sizeof(T) == 1) {
      if (!isAlpha(i)) sum += static_cast<float>(sumOf(index, 0, kernelWidth));
    } else if (!isFull) {
      for (int64_t tap = kernelWidth - 2; tap >= -1; tap -= 2) sum += pairOf(index, tap);
    } else {
      // Of two pairs of taps, the second is added first, except in a few pixels. With one channel
      // it is the other way round.
      for (int64_t tap = 0; tap < kernelWidth; tap += 4) {
        const int64_t x = i / channels - tap;
        const bool isInOrder =
            channels == 1 ? x != width || width % 4 != 0 : x == 2 && (channels == 4 || i % 3 < 2);
        const float first = pairOf(i, tap), second = pairOf(i, tap + 2);
        sum = isInOrder ? sum + first + second : sum + second + first;
      }
    }
    store(floats, sum, i);
  }
}

// Gives width + kernelWidth - 1 pixels. callsLeft is the number of calls that follow this one.
template <Layout layout, typename T>
void ownConvFullRow(const T* src, int32_t width, const T* kernel, int32_t kernelWidth,
                    void* accumulators, int32_t callsLeft, T* dst, const float* scale) {
  if (kernelWidth == 0) return;
  convolveRow<true, layout>(
      src, width, kernel, kernelWidth, accumulators, dst, callsLeft == 0 ? scale : nullptr);
}

// Gives width pixels of four elements. callsLeft includes this call.
template <Layout layout, typename T>
void ownConvValidRow(const T* src, int32_t width, const T* kernel, int32_t kernelWidth,
                     void* accumulators, T* dst, int32_t callsLeft, const float* scale) {
  static_assert(elementsOf(layout) == 4);
  convolveRow<false, layout>(src, int64_t{width} + kernelWidth - 1, kernel, kernelWidth,
                             accumulators, dst, callsLeft == 1 ? scale : nullptr);
}

// Copies an image to 32-bit integers.
template <typename T>
void ownConvWiden(const T* src, int32_t srcStep, int32_t* dst, int32_t dstStep, int32_t width,
                  int32_t height) {
  convertPixels<Layout::C1>(
      Image<int32_t>{dst, dstStep}, {width, height},
      [](Register<int32_t> a) NUQI_INLINE_LAMBDA { return a; }, Image<const T>{src, srcStep});
}

}  // namespace nuqi
