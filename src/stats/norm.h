// The norms of an image, of the difference of two images, and both in one pass.
#pragma once

#include <cmath>

#include "core/check.h"
#include "core/scalar_math.h"
#include "stats/extremes.h"
#include "stats/float_sums.h"
#include "stats/integer_sums.h"

namespace nuqi {

// Magnitudes and distances of integers are unsigned, so that -32768 has a magnitude, too.
template <typename T>
NUQI_INLINE auto magnitude(Register<T> a) {
  if constexpr (std::is_signed_v<T>) {
    return Register<uint16_t>{_mm256_abs_epi16(a.bits)};
  } else {
    return a;
  }
}
template <typename T>
NUQI_INLINE auto distance(Register<T> a, Register<T> b) {
  return (maximum(a, b) - minimum(a, b)).template as<std::make_unsigned_t<T>>();
}

// What a norm is taken of: the magnitudes of integers, but floats as they are. It also says in
// which order sums of floats are added up.
struct OfImage : OfElements {
  static NUQI_INLINE auto terms(auto a) { return std::array{magnitude(a)}; }
  static constexpr FloatOrder floatOrder(Measure measure, int channels) {
    if (channels == 3) return {FloatOrder::Triple, true};
    return {measure == Measure::L1 ? FloatOrder::Joined : FloatOrder::Apart};
  }
  static constexpr DoubleOrder doubleOrder(Measure measure, int channels) {
    if (channels == 1) return {.channels = 2, .lanes = 16, .isFoldedByRow = true};
    const bool takesPairs = measure == Measure::L1 && channels == 3;
    return {.channels = channels, .lanes = 4 * channels, .turns = takesPairs ? 2 : 1};
  }
};

struct OfDifference {
  static NUQI_INLINE auto terms(auto a, auto b) { return std::array{distance(a, b)}; }
  template <typename V>
  static NUQI_INLINE std::array<V, 1> values(V a, V b) {
    return {a - b};
  }
  static constexpr FloatOrder floatOrder(Measure measure, int channels) {
    if (channels == 3) return {FloatOrder::Triple, true};
    const bool isSingle = measure == Measure::L2 || (measure == Measure::Inf && channels == 1);
    return {isSingle ? FloatOrder::Single : FloatOrder::Apart};
  }
  static constexpr DoubleOrder doubleOrder(Measure measure, int channels) {
    if (channels > 1) return {.channels = channels, .lanes = 4 * channels};
    if (measure == Measure::L1) return {.channels = 2, .lanes = 16, .isFoldedByRow = true};
    return {.channels = 1, .lanes = 8, .rest = DoubleOrder::Rounded};
  }
};

// The difference and the second image. There is an order in double precision for C1 only.
struct OfBoth {
  static NUQI_INLINE auto terms(auto a, auto b) { return std::array{distance(a, b), magnitude(b)}; }
  template <typename V>
  static NUQI_INLINE std::array<V, 2> values(V a, V b) {
    return {a - b, b};
  }
  static constexpr FloatOrder floatOrder(Measure measure, int channels) {
    if (channels == 3) return {FloatOrder::Triple, true};
    if (channels == 1) return {FloatOrder::Single, true};
    return {measure == Measure::Inf ? FloatOrder::Single : FloatOrder::Joined, true, 4};
  }
  static constexpr DoubleOrder doubleOrder(Measure, int channels) {
    if (channels > 1) return {};
    return {.channels = 1, .lanes = 8, .isFoldedByRow = true};
  }
};

// Measures each quantity in each channel. L2 gives sums of squares. Steps are rounded down to whole
// elements, except for sums of floats in double precision.
template <typename Quantities, Measure measure, Layout layout, typename... T>
auto measureImages(const Region& region, NuqHint hint, const Image<const T>&... images) {
  constexpr int channels = elementsOf(layout);
  if constexpr (std::is_same_v<std::common_type_t<T...>, float>) {
    constexpr DoubleOrder order = Quantities::doubleOrder(measure, channels);
    if constexpr (measure != Measure::Inf && order.lanes > 0) {
      if (hint == nuqHintAccurate) {
        return sumDoubles<Quantities, measure, order, layout>(region, images...);
      }
    }
    return sumFloats<Quantities, measure, Quantities::floatOrder(measure, channels), layout>(
        region, withRoundedSteps(images)...);
  } else if constexpr (measure == Measure::L1) {
    return sumIntegers<Quantities, PlainSums, layout>(region, withRoundedSteps(images)...);
  } else if constexpr (measure == Measure::L2) {
    return sumIntegers<Quantities, ProductSums, layout>(region, withRoundedSteps(images)...);
  } else {
    constexpr int quantities = std::tuple_size_v<TermsOf<Quantities, T...>>;
    std::array<ChannelExtremes<layout, TermOf<Quantities, T...>>, quantities> found{};
    if constexpr (quantities == 1) {
      findExtremes<Quantities, Extreme::Largest>(found, region, withRoundedSteps(images)...);
    } else {
      findExtremes<Quantities, Extreme::Largest, Extreme::Largest>(
          found, region, withRoundedSteps(images)...);
    }
    std::array<std::array<double, channels>, quantities> results;
    for (int q = 0; q < quantities; ++q) {
      std::copy_n(found[q].values.begin(), channels, results[q].begin());
    }
    return results;
  }
}

// 16u images check their steps before the region's size, all others after it.
template <typename... T>
NuqStatus checkNorm(const double* results, const Region& region, const Image<const T>&... images) {
  const NuqStatus size = notEmpty(region), steps = positiveSteps(images.step...);
  constexpr bool isSizeFirst = !std::is_same_v<std::common_type_t<T...>, uint16_t>;
  return firstError(
      notNull(images.pixels..., results), isSizeFirst ? size : steps, isSizeFirst ? steps : size);
}

// The norms of a single quantity.
template <typename Quantities, Measure measure, Layout layout, typename... T>
auto normsOf(const Region& region, NuqHint hint, const Image<const T>&... images) {
  auto norms = measureImages<Quantities, measure, layout>(region, hint, images...)[0];
  if (measure == Measure::L2) {
    for (double& norm : norms) norm = ownScalarSqrt_64f(norm);
  }
  return norms;
}

template <Layout layout>
using Norms = std::array<double, elementsOf(layout)>;

// The norms of one image, and of the difference of two. They are instantiated beside their entry
// points, in norm.cpp and norm_diff.cpp.
template <Measure measure, Layout layout, typename T>
Norms<layout> ownNorm(const Region& region, NuqHint hint, const Image<const T>& image);
template <Measure measure, Layout layout, typename T>
Norms<layout> ownNormDiff(const Region& region, NuqHint hint, const Image<const T>& image1,
                          const Image<const T>& image2);

template <size_t channels>
void storeResults(const std::array<double, channels>& results, double* dst) {
  for (size_t c = 0; c < channels; ++c) storeElement(dst + c, results[c]);
}

}  // namespace nuqi

// The table of entry points. A family defines NUQI_NORM(measure, code, type, layout, ...), which
// gets `hint` as a last argument where a function takes one: for sums of floats.
#define NUQI_NORM_LAYOUTS(measure, code, T, ...)     \
  NUQI_NORM(measure, code, T, C1 __VA_OPT__(, hint)) \
  NUQI_NORM(measure, code, T, C3 __VA_OPT__(, hint)) \
  NUQI_NORM(measure, code, T, C4 __VA_OPT__(, hint))
#define NUQI_NORM_TYPES(measure, ...)       \
  NUQI_NORM_LAYOUTS(measure, 8u, uint8_t)   \
  NUQI_NORM_LAYOUTS(measure, 16u, uint16_t) \
  NUQI_NORM_LAYOUTS(measure, 16s, int16_t)  \
  NUQI_NORM_LAYOUTS(measure, 32f, float __VA_OPT__(, hint))
#define NUQI_NORMS          \
  NUQI_NORM_TYPES(Inf)      \
  NUQI_NORM_TYPES(L1, hint) \
  NUQI_NORM_TYPES(L2, hint)
