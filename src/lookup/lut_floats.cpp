// Lookup tables for floats: the polynomial of the interval that contains an element is evaluated.
#include "lookup/lut.h"

namespace nuqi {
namespace {

// Differences and linear slopes are rounded to floats, and cubics are computed from them in double
// precision. This affects results, so it must not change. Empty intervals are never looked up.
[[gnu::noinline]] void computeCoefficients(LutSpec<float>& spec, const LutAreas& data,
                                           const Curve<float>* curves, int channels) {
  // One pointer runs through the whole area, so the channels' coefficients lie back to back: one
  // double per interval if linear, three if cubic. LutAreas sizes the area by the same rule.
  double* coefficients = data.coefficients;
  for (int c = 0; c < channels; ++c) {
    const auto [levels, values, count] = curves[c];
    // This comes before the exit for nearest interpolation, which needs a search too. For unsorted
    // levels perUnit keeps its initial 0.
    if (spec.isSorted) spec.uniform[c] = UniformLevelSearch<float>::measure(levels, count);
    if (spec.interpolation == nuqInterNearest) continue;
    spec.coefficients[c] = coefficients;
    for (int64_t k = 0; k + 1 < count; ++k) {
      if (spec.interpolation == nuqInterLinear) {
        const float range = levels[k + 1] - levels[k];
        *coefficients++ = range == 0 ? 0 : (values[k + 1] - values[k]) / range;
      } else {
        // With 5 levels, intervals 0 to 3 have the origins 1, 1, 2, 2, so that x[-1] and x[2] stay
        // within the lists. This needs at least four levels, which possibleInterpolation()
        // ensures.
        const float* const x = levels + cubicOrigin(k, count);
        const float* const y = values + cubicOrigin(k, count);
        // Coordinates are relative to the origin point, so the cubic has no constant term. The
        // lookup must add values[origin] again.
        const CubicCoefficients cubic(
            x[-1] - x[0], y[-1] - y[0], x[1] - x[0], y[1] - y[0], x[2] - x[0], y[2] - y[0]);
        *coefficients++ = cubic.a, *coefficients++ = cubic.b, *coefficients++ = cubic.c;
      }
    }
  }
}

// Used instead of LevelSearch if levels aren't sorted. Finds the first of several overlapping
// intervals.
struct FirstInterval {
  const float* levels;
  int64_t count;

  // Takes time proportional to the number of levels for an element. With levels 0, 5, 3, 8, the
  // element 4 is in intervals 0 and 2 and gets 0. Interval 1 descends and contains nothing. A NaN
  // fails the comparisons and keeps -1.
  void operator()(const float* elements, int64_t elementCount, int32_t* intervals) const {
    for (int64_t i = 0; i < elementCount; ++i) {
      intervals[i] = -1;
      for (int32_t k = 0; k + 1 < count && intervals[i] < 0; ++k) {
        if (levels[k] <= elements[i] && elements[i] < levels[k + 1]) intervals[i] = k;
      }
    }
  }
};

// Processes one channel of an image with `elements` elements per pixel. valueIn(interval, element)
// interpolates.
template <typename Elements, typename Search, typename ValueIn>
void lookUpChannel(const Image<const float>& src, const Image<float>& dst, const Region& region,
                   Elements elements, const Search& search, ValueIn valueIn) {
  // `row` points into the destination, where neighbours are `elements` apart, whereas values and
  // intervals are packed without gaps.
  const auto lookUpRow = [=](float* row, int64_t width, const float* values,
                             const int32_t* intervals) NUQI_INLINE_LAMBDA {
    const auto store = [=](int64_t i) NUQI_INLINE_LAMBDA {
      const int32_t interval = intervals[i];
      // Elements outside the levels, and NaNs, are copied unchanged.
      storeElement(row + i * elements, interval < 0 ? values[i] : valueIn(interval, values[i]));
    };
    // The result is negative if and only if some interval is -1: 3 | 5 is 7, but 3 | -1 is -1.
    int32_t signs = 0;
    for (int64_t i = 0; i < width; ++i) signs |= intervals[i];
    if (signs >= 0) {  // all are inside the levels: no branches
      for (int64_t i = 0; i < width; ++i) {
        storeElement(row + i * elements, valueIn(intervals[i], values[i]));
      }
      return;
    }
    if (width < 32) {
      for (int64_t i = 0; i < width; ++i) store(i);
      return;
    }
    // Processes the elements outside the levels last, so that the branch between the two kinds is
    // predictable.
    int32_t order[elementsAtOnce];
    // Each index is written to both the next free slot at the front and the one at the back, but
    // only one of them is then used up; the other is overwritten later. Intervals 2, -1, 0, -1
    // give the order 0, 2, 3, 1. The order within the back part is reversed, which doesn't matter,
    // as each index has its own destination.
    for (int64_t i = 0, inside = 0; i < width; ++i) {
      order[inside] = order[width - 1 - i + inside] = static_cast<int32_t>(i);
      inside += intervals[i] >= 0;
    }
    for (int64_t k = 0; k < width; ++k) store(order[k]);
  };
  // A part may hold several short rows, one after the other: at a width of 100 it has up to 5, and
  // row i begins at values + 100 * i.
  const auto lookUpPart = [=](const NuqRectL& part, const float* values, const int32_t* intervals) {
    for (int64_t i = 0; i < part.height; ++i) {
      lookUpRow(dst.row(part.y + i) + part.x * elements, part.width, values + i * part.width,
                intervals + i * part.width);
    }
  };
  // A part is copied to a buffer before its results are stored, which is what makes calls in place
  // work.
  searchChannel<float>(src, elements, region, search, lookUpPart);
}

// Chooses the interpolation once per channel, outside the loops, and hands it to the overload
// above as a lambda.
template <typename Elements, typename Search>
void lookUpChannel(const Image<const float>& src, const Image<float>& dst, const Region& region,
                   Elements elements, const Search& search, NuqInterpolation interpolation,
                   const Curve<float>& curve, const double* coefficients) {
  const auto [levels, values, count] = curve;
  const auto run = [&](auto valueIn) {
    lookUpChannel(src, dst, region, elements, search, valueIn);
  };
  if (interpolation == nuqInterNearest) {
    // Takes the value of the level at which the interval begins, even if the next level is closer.
    run([values = values](int32_t k, float) { return values[k]; });
  } else if (interpolation == nuqInterLinear) {
    // The difference is rounded to a float before it is widened, as in the slope's computation.
    // For levels 1 and 3 with values 10 and 14 the slope is 2, and x = 2 gives 10 + 1 * 2 = 12.
    run([=, levels = levels, values = values](int32_t k, float x) {
      return static_cast<float>(
          std::fma(double{x - levels[k]}, coefficients[k], double{values[k]}));
    });
  } else {
    // Evaluates a, b, c by Horner's rule. The origin must be the one used in
    // computeCoefficients(). In interval 0 it is the upper level, so t is negative or, after
    // underflow, 0.
    run([=, levels = levels, values = values, count = count](int32_t k, float x) {
      const int64_t origin = cubicOrigin(k, count);
      const double t = x - levels[origin], *const cubic = coefficients + int64_t{3} * k;
      return static_cast<float>(std::fma(
          std::fma(std::fma(cubic[0], t, cubic[1]), t, cubic[2]), t, double{values[origin]}));
    });
  }
}

template <Layout layout>
NuqStatus lookUpLut(const Image<const float>& src, const Image<float>& dst, const Region& region,
                    const void* memory) {
  // Filled only if findSpec() succeeds, which requires a spec that was built for this element type
  // and layout.
  LutSpec<float> spec;
  if (NuqStatus status = findSpec(memory, layout, region, spec, src, dst)) return status;
  // A constant 1 makes the loops a third faster. Constants for the other layouts would make them
  // slower in narrow images.
  const auto elements = [] {
    if constexpr (layout == Layout::C1) return std::integral_constant<int, 1>();
    if constexpr (layout != Layout::C1) return elementsOf(layout);
  }();
  for (int c = 0; c < processedChannels(layout); ++c) {
    const auto run = [&](const auto& search) {
      // Moving the pointer by c makes channel c the first element of each pixel. Elements of
      // channels that aren't processed are never written.
      lookUpChannel({src.pixels + c, src.step}, {dst.pixels + c, dst.step}, region, elements,
                    search, spec.interpolation, spec.curves[c], spec.coefficients[c]);
    };
    const auto [levels, values, count] = spec.curves[c];
    // isSorted covers all channels together, so a single unsorted list sends each of them to the
    // linear scan. It must be tested first, because the other two searches rely on ascending
    // levels.
    if (!spec.isSorted) {
      run(FirstInterval{levels, count});
    } else if (spec.uniform[c].perUnit > 0) {
      run(UniformLevelSearch<float>(levels, count, spec.uniform[c]));
    } else {
      // The search is built anew for each channel in each call, so it gets the number of pixels to
      // decide whether a table pays: 16 by 16 pixels are too few, as 256 is below 512 + count.
      run(LevelSearch<float>(levels, count, region.width * region.height));
    }
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

// The lists are copied into the spec, so the caller's arrays aren't needed afterwards. The header
// keeps pointers into this memory, so a spec copied elsewhere still depends on the original.
NuqStatus nuqiLUT_Init_32f(NuqInterpolation interpolation, NuqChannelLayout channels,
                           NuqSize roiSize, const float* const values[],
                           const float* const levels[], const int32_t levelCounts[], void* spec) {
  return initLut<float>(
      interpolation, channels, roiSize, values, levels, levelCounts, spec, computeCoefficients);
}

// Defines two functions for a layout, one with separate images and one in place, which passes the
// same image as source and destination.
#define LUT(layout)                                                                              \
  NuqStatus nuqiLUT_32f_##layout##R(const float* src, int32_t srcStep, float* dst,               \
                                    int32_t dstStep, NuqSize roiSize, const void* spec) {        \
    return lookUpLut<Layout::layout>({src, srcStep}, {dst, dstStep}, roiSize, spec);             \
  }                                                                                              \
  NuqStatus nuqiLUT_32f_##layout##IR(                                                            \
      float* srcDst, int32_t srcDstStep, NuqSize roiSize, const void* spec) {                    \
    return lookUpLut<Layout::layout>({srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize, spec); \
  }

LUT(C1)
LUT(C3)
LUT(C4)
LUT(AC4)
