// Sums over windows that are one pixel high or wide. Each sum is updated from the one before it:
// the pixel that enters the window is added, and the one that leaves it is subtracted. Only short
// horizontal windows are summed from scratch.
#include <nuqi/sum_line.h>

#include <algorithm>

#include "core/check.h"
#include "core/convert_loop.h"
#include "core/running_sums.h"

namespace nuqi {
namespace {

// The anchor is the position of the result's pixel in the window.
struct Window {
  int64_t size, anchor;
};

NuqStatus check(const Window& window) {
  if (window.size < 1) return nuqErrMaskSize;
  return window.anchor < 0 || window.anchor >= window.size ? nuqErrAnchor : nuqOk;
}

// Loads four elements as 32-bit integers.
template <typename T>
auto fourFrom(const T* row) {
  using Four [[gnu::vector_size(16)]] = int32_t;
  const __m128i elements = sizeof(T) == 1 ? _mm_loadu_si32(row) : _mm_loadu_si64(row);
  return reinterpret_cast<Four>(sizeof(T) == 1          ? _mm_cvtepu8_epi32(elements)
                                : std::is_unsigned_v<T> ? _mm_cvtepu16_epi32(elements)
                                                        : _mm_cvtepi16_epi32(elements));
}

// Adds up `size` pixels, in their order.
template <int channels, typename Pixel, typename Sum, typename T>
Pixel sumPixels(const T* row, int64_t size) {
  if constexpr (channels == 1) {
    Sum sum = 0;
    for (int64_t i = 0; i < size; ++i) sum += loadElement(row + i);
    return Pixel{sum};
  } else {
    // Adds four elements at a time. The last pixel is added by channel, so that nothing beyond the
    // window is read.
    Pixel sum{};
    for (int64_t i = 0; i < size - 1; ++i) {
      sum += __builtin_convertvector(fourFrom(row + i * channels), Pixel);
    }
    for (int c = 0; c < channels; ++c) sum[c] += loadElement(row + (size - 1) * channels + c);
    return sum;
  }
}

// Computes the sums of a row, which starts with the first pixel of the first window.
template <int channels, typename Sum, typename T>
void sumRow(const T* row, int64_t size, int64_t width, float* results) {
  using Pixel [[gnu::vector_size(4 * sizeof(Sum))]] = Sum;
  using Floats [[gnu::vector_size(16)]] = float;
  using Changes [[gnu::vector_size(16)]] = int32_t;
  auto sum = sumPixels<channels, Pixel, Sum>(row, size);
  const auto store = [&](int64_t x) NUQI_INLINE_LAMBDA {
    const Floats floats = __builtin_convertvector(sum, Floats);
    copyBytes(results + x * channels, &floats, channels * sizeof(float));
  };
  store(0);
  constexpr int64_t piece = 1024 / channels;
  int32_t changes[1024 + 8];
  for (int64_t begin = 1; begin < width; begin += piece) {
    const int64_t pixels = std::min(piece, width - begin);
    const T* const leaving = row + (begin - 1) * channels;
    convertRow(
        changes, pixels * channels,
        [](Register<int32_t> entering, Register<int32_t> left)
            NUQI_INLINE_LAMBDA { return entering - left; },
        leaving + size * channels, leaving);
    std::fill_n(changes + pixels * channels, 3, 0);  // read with the last pixel
    int64_t x = 0;
    if constexpr (channels == 1 && std::is_same_v<Sum, int32_t>) {
      auto last = Register<int32_t>::repeat(sum[0]);
      for (; x + 8 <= pixels; x += 8) {
        const auto change = sums::accumulate(Register<int32_t>::load(changes + x));
        toRegister(toFloats(last + change)).store(results + begin + x);
        last = last + sums::repeatLast(change);
      }
      sum[0] = _mm256_cvtsi256_si32(last.bits);
    }
    for (; x < pixels; ++x) {
      const auto change = loadElement(reinterpret_cast<const Changes*>(changes + x * channels));
      sum += __builtin_convertvector(change, Pixel);
      store(begin + x);
    }
  }
}

// Windows of up to this many pixels are summed from scratch.
constexpr int fewPixels = 5;

template <typename T, int... i>
void sumFew(const Image<const T>& src, const Image<float>& dst, const Region& elements,
            int channels, int64_t size) {
  constexpr int count = sizeof...(i);
  if constexpr (count < fewPixels) {
    if (size > count) return sumFew<T, i..., count>(src, dst, elements, channels, size);
  }
  const auto sum = [](lanes::Each<Register<int32_t>, i>... pixels) NUQI_INLINE_LAMBDA {
    return toRegister(toFloats((pixels + ...)));
  };
  convertPixels<Layout::C1>(
      dst, elements, sum, Image<const T>{src.pixels + i * channels, src.step}...);
}

// Sums of 16u pixels are exact, whatever the window's size, and rounded only when they are stored.
// Other types are accumulated in floats, and so rounded in each step, if sums can exceed 2^24.
template <int channels, typename T>
void sumRows(Image<const T> src, Image<float> dst, const Region& region, const Window& window) {
  if (window.size <= fewPixels) {
    return sumFew<T, 0>({src.pixels - window.anchor * channels, src.step}, dst,
                        {region.width * channels, region.height}, channels, window.size);
  }
  constexpr bool isExact = std::is_same_v<T, uint16_t>;
  constexpr int64_t largest = isExact ? 0x8000 : sizeof(T) == 1 ? 0x1000000 / 255 : 512;
  using Other = std::conditional_t<isExact, int64_t, float>;
  const auto sum =
      window.size <= largest ? sumRow<channels, int32_t, T> : sumRow<channels, Other, T>;
  for (int64_t y = 0; y < region.height; ++y) {
    sum(src.row(y) - window.anchor * channels, window.size, region.width, dst.row(y));
  }
}

template <int channels, typename T>
NuqStatus sumWindowRow(Image<const T> src, Image<float> dst, const Region& region,
                       const Window& window) {
  constexpr bool is16u = std::is_same_v<T, uint16_t>;
  if (NuqStatus status = firstError(
          notNull(src.pixels, dst.pixels), is16u ? notEmpty(region) : nuqOk, check(window))) {
    return status;
  }
  // With a window of one pixel, this form is only a type conversion, which checks the steps.
  if (is16u && channels == 3 && window.size == 1) {
    if (NuqStatus status = positiveSteps(src.step, dst.step)) return status;
  }
  if (!region.isEmpty()) sumRows<channels>(src, dst, region, window);
  return nuqOk;
}

template <int channels, typename T>
NuqStatus sumWindowColumn(Image<const T> src, Image<float> dst, const Region& region,
                          const Window& window) {
  constexpr bool checksSizeFirst = channels == 3 && sizeof(T) == 2;
  if (NuqStatus status = firstError(checksSizeFirst ? notEmpty(region) : nuqOk,
                                    notNull(src.pixels, dst.pixels), check(window))) {
    return status;
  }
  if (region.isEmpty()) return nuqOk;
  const int64_t count = region.width * channels;
  src.pixels = src.row(-window.anchor);
  for (int64_t i = 0; i < count; ++i) storeElement(dst.pixels + i, 0.0f);
  for (int64_t i = 0; i < window.size; ++i) {
    convertRow(
        dst.pixels, count,
        [](Register<float> sum, Register<float> entering)
            NUQI_INLINE_LAMBDA { return sum + entering; },
        static_cast<const float*>(dst.pixels), src.row(i));
  }
  for (int64_t y = 1; y < region.height; ++y) {
    convertRow(
        dst.row(y), count,
        [](Register<float> sum, Register<float> entering, Register<float> leaving)
            NUQI_INLINE_LAMBDA { return sum + (entering - leaving); },
        static_cast<const float*>(dst.row(y - 1)), src.row(y - 1 + window.size), src.row(y - 1));
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define FORM(name, code, T, channels)                                                 \
  NuqStatus nuqiSumWindow##name##_##code##32f_C##channels##R(                         \
      const T* src, int32_t srcStep, float* dst, int32_t dstStep, NuqSize dstRoiSize, \
      int32_t maskSize, int32_t anchor) {                                             \
    return sumWindow##name<channels, T>(                                              \
        {src, srcStep}, {dst, dstStep}, dstRoiSize, {maskSize, anchor});              \
  }
#define TYPE(name, code, T) \
  FORM(name, code, T, 1)    \
  FORM(name, code, T, 3)    \
  FORM(name, code, T, 4)
#define FAMILY(name)        \
  TYPE(name, 8u, uint8_t)   \
  TYPE(name, 16u, uint16_t) \
  TYPE(name, 16s, int16_t)

FAMILY(Row)
FAMILY(Column)
