// Lookup tables of floats: each element is evaluated in the interval that it lies in.
#include "lookup/level_search.h"
#include "lookup/lut.h"

namespace nuqi {
namespace {

// Differences are taken between floats, all else is computed in double precision. Empty intervals
// are never looked up.
void fillTerms(LutSpec<float>& spec, const LutAreas& data, const Curve<float>* curves,
               int channels) {
  // The cursor runs on from channel to channel without gaps: if channel 0 has 5 levels, the terms
  // of channel 1 begin 4 doubles further with linear interpolation and 12 with cubic. Nearest
  // stores none, and its spec.terms stay unset here.
  double* terms = data.terms;
  for (int c = 0; c < channels && spec.interpolation != nuqInterNearest; ++c) {
    const auto [levels, values, count] = curves[c];
    spec.terms[c] = terms;
    for (int64_t k = 0; k + 1 < count; ++k) {
      // Empty intervals get their terms too, since lookups index by interval: terms[k] when
      // linear, terms + 3 * k when cubic.
      if (spec.interpolation == nuqInterLinear) {
        *terms++ = (values[k + 1] - values[k]) / (levels[k + 1] - levels[k]);
      } else {
        // The cubic passes through four points, x[-1] to x[2], taken relative to x[0]. The origin
        // must therefore have one level before it and two after it.
        const float* const x = levels + cubicOrigin(k, count);
        const float* const y = values + cubicOrigin(k, count);
        const CubicTerms cubic(x[-1] - x[0], y[-1] - y[0], x[1] - x[0], y[1] - y[0], x[2] - x[0],
                               y[2] - y[0]);
        *terms++ = cubic.a, *terms++ = cubic.b, *terms++ = cubic.c;
      }
    }
  }
}

// One channel of an image, whose elements are so far apart.
void lookUpChannel(const Image<const float>& src, const Image<float>& dst, const Region& region,
                   int elements, const Curve<float>& curve, const double* terms,
                   const LutSpec<float>& spec) {
  const auto [levels, values, count] = curve;
  // The interpolation and the search are chosen once, outside the loops over pixels. find returns
  // a negative number for elements in no interval, and these are copied unchanged.
  const auto run = [&](auto find, auto valueIn) {
    for (int64_t y = 0; y < region.height; ++y) {
      const float* from = src.row(y);
      float* to = dst.row(y);
      for (int64_t x = 0; x < region.width; ++x, from += elements, to += elements) {
        const float element = loadElement(from);
        const int64_t interval = find(element);
        storeElement(to, interval < 0 ? element : valueIn(interval, element));
      }
    }
  };
  const auto interpolate = [&, levels = levels, values = values, count = count](auto find) {
    if (spec.interpolation == nuqInterNearest) {
      // The value at the interval's lower level, even if the upper one is closer: with levels 0
      // and 10, 9 takes the value of 0.
      run(find, [=](int64_t k, float) { return values[k]; });
    } else if (spec.interpolation == nuqInterLinear) {
      run(find, [=](int64_t k, float x) {
        // Levels 10 and 20 with values 100 and 200 have the slope 10, so 12.5 becomes 2.5 * 10 +
        // 100 = 125.
        return static_cast<float>(std::fma(double{x - levels[k]}, terms[k], double{values[k]}));
      });
    } else {
      run(find, [=](int64_t k, float x) {
        // Must be the same origin as in fillTerms, because the terms hold only for distances from
        // that level. At the origin itself t is 0, which gives its value exactly.
        const int64_t origin = cubicOrigin(k, count);
        const double t = x - levels[origin], *const cubic = terms + 3 * k;
        return static_cast<float>(std::fma(std::fma(std::fma(cubic[0], t, cubic[1]), t, cubic[2]),
                                           t, double{values[origin]}));
      });
    }
  };
  if (spec.isSorted) {
    // Built anew for each channel and call. The number of pixels matters, as LevelSearch sets up
    // its cells only for more than 512 + count values.
    const LevelSearch<float> search(levels, count, region.width * region.height);
    interpolate([&](float x) { return search.contains(x) ? search(x) : -1; });
  } else {
    // Intervals can overlap; the first one counts.
    interpolate([=, levels = levels, count = count](float x) {
      for (int64_t k = 0; k + 1 < count; ++k) {
        // With levels 0, 10, 5, 20, the element 7 lies in intervals 0 and 2, and takes 0. Interval
        // 1 is empty. NaNs fail every comparison.
        if (levels[k] <= x && x < levels[k + 1]) return k;
      }
      // Typed like k, because both returns must deduce the same type.
      return int64_t{-1};
    });
  }
}

template <Layout layout>
NuqStatus lookUpLut(const Image<const float>& src, const Image<float>& dst, const Region& region,
                    const void* buffer) {
  LutSpec<float> spec;
  if (NuqStatus status = findSpec(buffer, layout, region, spec, src, dst)) return status;
  // Each channel is a separate pass that touches only its own elements, so src and dst may be the
  // same image.
  for (int c = 0; c < processedChannels(layout); ++c) {
    lookUpChannel({src.pixels + c, src.step}, {dst.pixels + c, dst.step}, region,
                  elementsOf(layout), spec.curves[c], spec.terms[c], spec);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

NuqStatus nuqiLUT_Init_32f(NuqInterpolation interpolation, NuqChannelLayout channels,
                           NuqSize roiSize, const float* const values[],
                           const float* const levels[], const int32_t levelCounts[], void* spec) {
  // Values come before levels here, and both have the same type, so the compiler wouldn't notice a
  // swap.
  return initLut<float>(interpolation, channels, roiSize, values, levels, levelCounts, spec,
                        fillTerms);
}

#define NUQI_LUT(layout)                                                                         \
  NuqStatus nuqiLUT_32f_##layout##R(const float* src, int32_t srcStep, float* dst,               \
                                    int32_t dstStep, NuqSize roiSize, const void* spec) {        \
    return lookUpLut<Layout::layout>({src, srcStep}, {dst, dstStep}, roiSize, spec);             \
  }                                                                                              \
  NuqStatus nuqiLUT_32f_##layout##IR(float* srcDst, int32_t srcDstStep, NuqSize roiSize,         \
                                     const void* spec) {                                         \
    return lookUpLut<Layout::layout>({srcDst, srcDstStep}, {srcDst, srcDstStep}, roiSize, spec); \
  }

NUQI_LUT(C1)
NUQI_LUT(C3)
NUQI_LUT(C4)
NUQI_LUT(AC4)
