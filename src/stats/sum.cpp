// The sums and the means of images.
#include <nuqi/sum.h>

#include "core/check.h"
#include "stats/float_sums.h"
#include "stats/integer_sums.h"
#include "stats/mean.h"

namespace nuqi {
namespace {

// Takes the integers; floats go to the more specialised overload below. The hint has no effect
// here and is a parameter only so that both can be called alike.
template <Layout layout, typename T>
auto sumElements(const Image<const T>& src, const Region& region, NuqHint) {
  return sumIntegers<OfElements, PlainSums, layout>(region, src)[0];
}

// Sums of floats have an order of their own in each layout. Images with one or three channels that
// are no wider than this are always added up in double precision, whatever the hint.
template <Layout layout>
constexpr int64_t narrowWidth =
    layout == Layout::C1   ? 16
    : layout == Layout::C3 ? 13
                           : 0;

NUQI_INLINE __m256d doublesAt(const float* elements) {
  return _mm256_cvtps_pd(_mm_loadu_ps(elements));
}

// Adds up in four lanes that run on across the rows. Element k of a group of 16, 8 or 4 goes to
// lane k % 4, while the last one to three of a row all go to lane 0. A row of 31 is taken as 16 +
// 8 + 4 + 3. Rounding depends on this grouping, so another one could change the last bits.
double sumInDouble(const Image<const float>& src, const Region& region) {
  __m256d lanes = {};
  for (int64_t y = 0; y < region.height; ++y) {
    const float *element = src.row(y), *const end = element + region.width;
    for (; end - element >= 16; element += 16) {
      lanes = lanes + ((doublesAt(element) + doublesAt(element + 4)) +
                       (doublesAt(element + 8) + doublesAt(element + 12)));
    }
    if (end - element >= 8) {
      lanes = lanes + (doublesAt(element) + doublesAt(element + 4));
      element += 8;
    }
    if (end - element >= 4) {
      lanes = lanes + doublesAt(element);
      element += 4;
    }
    for (; element < end; ++element) lanes[0] += loadElement(element);
  }
  return (lanes[0] + lanes[2]) + (lanes[1] + lanes[3]);
}

// Like sumInDouble, but with eight lanes of floats. Groups of four and single elements go to a
// register of their own, rest. The totals stay in single precision across the whole image and are
// widened only on return, so large images can lose accuracy.
double sumInSingle(const Image<const float>& src, const Region& region) {
  __m256 lanes = {};
  __m128 rest = {};
  for (int64_t y = 0; y < region.height; ++y) {
    const float *element = src.row(y), *const end = element + region.width;
    for (; end - element >= 16; element += 16) {
      lanes = lanes + (_mm256_loadu_ps(element + 8) + _mm256_loadu_ps(element));
    }
    if (end - element >= 8) {
      lanes = lanes + _mm256_loadu_ps(element);
      element += 8;
    }
    if (end - element >= 4) {
      rest = rest + _mm_loadu_ps(element);
      element += 4;
    }
    for (; element < end; ++element) rest[0] += loadElement(element);
  }
  // The upper half of the lanes is added to rest before the lower half joins them; another order
  // could round differently.
  const __m128 sums = _mm256_castps256_ps128(lanes) + (_mm256_extractf128_ps(lanes, 1) + rest);
  return (sums[1] + sums[3]) + (sums[0] + sums[2]);
}

// Takes four pixels at a time, each with lanes of its own (V). What is left of each row goes to a
// fifth set of lanes.
template <typename V>
std::array<double, 4> sumPixels(const Image<const float>& src, const Region& region) {
  const auto pixelAt = [](const float* pixel) {
    if constexpr (std::is_same_v<V, __m128>) {
      return _mm_loadu_ps(pixel);
    } else {
      return doublesAt(pixel);
    }
  };
  V pixels[4] = {}, rest = {};
  for (int64_t y = 0; y < region.height; ++y) {
    const float *pixel = src.row(y), *const end = pixel + 4 * region.width;
    for (; end - pixel >= 16; pixel += 16) {
      for (int i = 0; i < 4; ++i) pixels[i] = pixels[i] + pixelAt(pixel + 4 * i);
    }
    for (; pixel < end; pixel += 4) rest = rest + pixelAt(pixel);
  }
  // The five sets are combined in double precision even if V holds floats, beginning with rest.
  // For a width of 6, pixels 0 to 3 have a set each, and pixels 4 and 5 share rest.
  std::array<double, 4> sums;
  for (int c = 0; c < 4; ++c) {
    sums[c] = rest[c];
    for (const V& pixel : pixels) sums[c] += pixel[c];
  }
  return sums;
}

// What nuqHintNone means depends on the layout: four channels are added up in single precision
// only for nuqHintFast, whereas wider images with one or three channels get double precision
// throughout only for nuqHintAccurate.
template <Layout layout>
std::array<double, elementsOf(layout)> sumElements(const Image<const float>& src,
                                                   const Region& region, NuqHint hint) {
  if constexpr (layout == Layout::C4) {
    return hint == nuqHintFast ? sumPixels<__m128>(src, region) : sumPixels<__m256d>(src, region);
  } else if (region.width <= narrowWidth<layout>) {
    constexpr int channels = elementsOf(layout);
    constexpr DoubleOrder order = {
        .channels = channels, .lanes = 4 * channels, .isFoldedByRow = true};
    return sumDoubles<OfElements, Measure::Sum, order, layout>(region, src)[0];
  } else if constexpr (layout == Layout::C1) {
    return {hint == nuqHintAccurate ? sumInDouble(src, region) : sumInSingle(src, region)};
  } else {
    if (hint == nuqHintAccurate) {
      constexpr DoubleOrder order = {.channels = 3, .lanes = 12, .rest = DoubleOrder::InLanes};
      return sumDoubles<OfElements, Measure::Sum, order, layout>(region, src)[0];
    }
    // Each row is added up in single precision on its own and its total is added in double, so
    // that the rounding errors of a long running sum do not build up over the height. The step can
    // be 0 because each call sees one row.
    std::array<double, 3> sums{};
    for (int64_t y = 0; y < region.height; ++y) {
      const Image<const float> row = {src.row(y), 0};
      const auto sumsOfRow =
          sumFloats<OfElements, Measure::Sum, FloatOrder{FloatOrder::Triple}, layout>(
              {region.width, 1}, row)[0];
      for (int c = 0; c < 3; ++c) sums[c] += sumsOfRow[c];
    }
    return sums;
  }
}

// The image as it is summed: its step is rounded down to whole elements, except for floats with
// four channels and narrow images of floats.
template <Layout layout, typename T>
Image<const T> withEffectiveStep(const Image<const T>& src, const Region& region) {
  // For example, a C1 image of floats that is 20 wide with a step of 83 bytes is read with a step
  // of 80, but one that is 16 wide keeps its 83.
  const bool takesAnyStep =
      std::is_same_v<T, float> && (layout == Layout::C4 || region.width <= narrowWidth<layout>);
  return takesAnyStep ? src : withRoundedSteps(src);
}

template <Layout layout, typename T>
NuqStatus sum(const Image<const T>& src, const Region& region, double* sums,
              NuqHint hint = nuqHintNone) {
  if (NuqStatus status = firstError(notNull(src.pixels, sums), notEmpty(region))) return status;
  const auto results = sumElements<layout>(withEffectiveStep<layout>(src, region), region, hint);
  for (size_t c = 0; c < results.size(); ++c) storeElement(sums + c, results[c]);
  return nuqOk;
}

template <Layout layout, typename T>
NuqStatus mean(const Image<const T>& src, const Region& region, double* means,
               NuqHint hint = nuqHintNone) {
  if (NuqStatus status = firstError(notNull(src.pixels, means), notEmpty(region))) return status;
  const auto results = ownMean<layout>(withEffectiveStep<layout>(src, region), region, hint);
  for (size_t c = 0; c < results.size(); ++c) storeElement(means + c, results[c]);
  return nuqOk;
}

}  // namespace

// The region must not be empty, as its number of pixels is the divisor. Nothing is checked here
// and the step is used as given: both are up to the caller, as in mean above.
template <Layout layout, typename T>
std::array<double, elementsOf(layout)> ownMean(const Image<const T>& src, const Region& region,
                                               NuqHint hint) {
  auto means = sumElements<layout>(src, region, hint);
  const auto count = static_cast<double>(region.width * region.height);
  // The sums of several channels are multiplied by the reciprocal, which can change the last bit.
  for (double& mean : means) mean = layout == Layout::C1 ? mean / count : mean * (1 / count);
  return means;
}

// The template is defined in this source file, so the instances that other source files link to
// must be instantiated explicitly. Those for int16_t and C4 arise from the calls in mean.
#define MEAN(T, layout)                                            \
  template std::array<double, elementsOf(layout)> ownMean<layout>( \
      const Image<const T>&, const Region&, NuqHint);
#define MEANS(T)      \
  MEAN(T, Layout::C1) \
  MEAN(T, Layout::C3)

MEANS(uint8_t)
MEANS(uint16_t)
MEANS(float)

}  // namespace nuqi

using namespace nuqi;

// The argument function names both the template to call and the output parameter. The parameter
// hides the template, hence the qualification with nuqi. Without a last argument, no hint is
// declared and the default nuqHintNone applies.
#define SUM(name, function, code, T, layout, ...)                      \
  NuqStatus nuqi##name##_##code##_##layout##R(                         \
      const T* src, int32_t srcStep, NuqSize roiSize,                  \
      double* function __VA_OPT__(, NuqHint) __VA_ARGS__) {            \
    return nuqi::function<Layout::layout, T>(                          \
        {src, srcStep}, roiSize, function __VA_OPT__(, ) __VA_ARGS__); \
  }
#define LAYOUTS(name, function, code, T, ...)                 \
  SUM(name, function, code, T, C1 __VA_OPT__(, ) __VA_ARGS__) \
  SUM(name, function, code, T, C3 __VA_OPT__(, ) __VA_ARGS__) \
  SUM(name, function, code, T, C4 __VA_OPT__(, ) __VA_ARGS__)
// Only the functions for floats take a hint, as the sums of integers ignore it.
#define TYPES(name, function)            \
  LAYOUTS(name, function, 8u, uint8_t)   \
  LAYOUTS(name, function, 16u, uint16_t) \
  LAYOUTS(name, function, 16s, int16_t)  \
  LAYOUTS(name, function, 32f, float, hint)

TYPES(Sum, sum)
TYPES(Mean, mean)
