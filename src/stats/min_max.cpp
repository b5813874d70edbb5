// The smallest and the largest element of each channel.
#include <nuqi/min_max.h>

#include "core/check.h"
#include "stats/extremes.h"
#include "stats/float_sums.h"

namespace nuqi {
namespace {

// Finds one extreme of floats, for nuqiMin and nuqiMax. Of two floats that are equal, or one of
// which is a NaN, the later one is kept. So NaNs and the signs of zeros depend on the order, which
// is fixed for each layout.
template <Extreme extreme>
struct OrderedExtreme {
  static constexpr bool isSmallest = extreme == Extreme::Smallest;
  // The initial value for several channels: their smallest element is never reported as infinity,
  // nor the largest as minus infinity.
  static constexpr float start =
      isSmallest ? std::numeric_limits<float>::max() : std::numeric_limits<float>::lowest();

  static NUQI_INLINE float fold(float held, float value) {
    return (isSmallest ? held < value : held > value) ? held : value;
  }
  static NUQI_INLINE __m128 fold(__m128 held, __m128 value) {
    return isSmallest ? _mm_min_ps(held, value) : _mm_max_ps(held, value);
  }
  static NUQI_INLINE __m256 fold(__m256 held, __m256 value) {
    return isSmallest ? _mm256_min_ps(held, value) : _mm256_max_ps(held, value);
  }

  // Takes narrow images element by element, others 16 elements at a time. The last register of a
  // row can overlap the one before it.
  static std::array<float, 1> findSingle(const Image<const float>& src, const Region& region) {
    const int64_t width = region.width;
    std::array<float, 16> lanes;
    lanes.fill(loadElement(src.pixels));
    __m256 first = _mm256_loadu_ps(&lanes[0]), second = first;
    for (int64_t y = 0; y < region.height; ++y) {
      const float* const row = src.row(y);
      int64_t x = 0;
      if (width < 8) {
        for (; x < width; ++x) lanes[0] = fold(lanes[0], loadElement(row + x));
        continue;
      }
      for (; x + 16 <= width; x += 16) {
        first = fold(first, _mm256_loadu_ps(row + x));
        second = fold(second, _mm256_loadu_ps(row + x + 8));
      }
      if (x + 8 <= width) {
        first = fold(first, _mm256_loadu_ps(row + x));
        second = fold(second, _mm256_loadu_ps(row + width - 8));
      } else if (x < width) {
        first = fold(first, _mm256_loadu_ps(row + width - 8));
      }
    }
    if (width >= 8) {
      _mm256_storeu_ps(&lanes[0], first);
      _mm256_storeu_ps(&lanes[8], second);
      foldLanes<1>(lanes, [](float a, float b) { return fold(a, b); });
    }
    return {lanes[0]};
  }

  // Takes four pixels at a time, as three vectors. The end of a row only goes to the vectors that
  // it reaches; the initial value fills up the last one.
  static std::array<float, 3> findTriple(const Image<const float>& src, const Region& region) {
    std::array<float, 12> lanes;
    lanes.fill(start);
    __m128 vectors[3] = {_mm_set1_ps(start), _mm_set1_ps(start), _mm_set1_ps(start)};
    for (int64_t y = 0; y < region.height; ++y) {
      const float *pixel = src.row(y), *const end = pixel + 3 * region.width;
      for (; end - pixel >= 12; pixel += 12) {
        for (int i = 0; i < 3; ++i) vectors[i] = fold(vectors[i], _mm_loadu_ps(pixel + 4 * i));
      }
      if (pixel == end) continue;
      copyBytes(lanes.data(), pixel, (end - pixel) * sizeof(float));
      for (int i = 0; 4 * i < end - pixel; ++i) {
        vectors[i] = fold(vectors[i], _mm_loadu_ps(&lanes[4 * i]));
      }
    }
    std::memcpy(lanes.data(), vectors, sizeof lanes);
    const auto foldFour = [&](int a, int b, int c, int d) {
      return fold(fold(lanes[a], lanes[b]), fold(lanes[c], lanes[d]));
    };
    return {foldFour(3, 9, 6, 0), foldFour(7, 1, 10, 4), foldFour(11, 5, 2, 8)};
  }

  // Even and odd pixels have separate lanes. The last alpha of a row may lie beyond the image.
  template <Layout layout>
  static std::array<float, 4> findQuadruple(const Image<const float>& src, const Region& region) {
    const auto lastPixel = [](const float* pixel) {
      return layout == Layout::AC4 ? floats::loadFirst<__m128>(pixel, 3) : _mm_loadu_ps(pixel);
    };
    __m128 even = _mm_set1_ps(start), odd = even;
    for (int64_t y = 0; y < region.height; ++y) {
      const float *pixel = src.row(y), *const last = pixel + 4 * (region.width - 1);
      for (; last - pixel > 4; pixel += 8) {
        even = fold(even, _mm_loadu_ps(pixel));
        odd = fold(odd, _mm_loadu_ps(pixel + 4));
      }
      if (pixel < last) {
        even = fold(even, _mm_loadu_ps(pixel));
        odd = fold(odd, lastPixel(last));
      } else {
        even = fold(even, lastPixel(last));
      }
    }
    std::array<float, 4> values;
    _mm_storeu_ps(values.data(), fold(even, odd));
    return values;
  }
};

template <Extreme extreme, Layout layout, typename T>
NuqStatus findOne(const Image<const T>& src, const Region& region, T* dst) {
  if (NuqStatus status = firstError(notNull(src.pixels, dst), notEmpty(region))) return status;
  const auto values = [&] {
    if constexpr (std::is_integral_v<T>) {
      std::array<ChannelExtremes<layout, T>, 1> found;
      found[0].values.fill(worst<extreme, T>);
      findExtremes<OfElements, extreme>(found, region, src);
      return found[0].values;
    } else if constexpr (layout == Layout::C1) {
      return OrderedExtreme<extreme>::findSingle(src, region);
    } else if constexpr (layout == Layout::C3) {
      return OrderedExtreme<extreme>::findTriple(src, region);
    } else {
      return OrderedExtreme<extreme>::template findQuadruple<layout>(src, region);
    }
  }();
  for (int c = 0; c < processedChannels(layout); ++c) storeElement(dst + c, values[c]);
  return nuqOk;
}

// Up to this width, floats are compared one by one, so that the first of equal zeros is kept.
template <Layout layout>
constexpr int64_t narrowWidth =
    layout == Layout::C1   ? 10
    : layout == Layout::C3 ? 14
                           : 8;

template <Layout layout>
void findBothOneByOne(std::array<ChannelExtremes<layout, float>, 2>& found, const Region& region,
                      const Image<const float>& src) {
  constexpr float highest = std::numeric_limits<float>::max();
  auto& [smallest, largest] = found;
  for (int64_t y = 0; y < region.height; ++y) {
    const float* pixel = src.row(y);
    for (int64_t x = 0; x < region.width; ++x, pixel += elementsOf(layout)) {
      for (int c = 0; c < processedChannels(layout); ++c) {
        const float value = loadElement(pixel + c);
        smallest.values[c] = better<Extreme::Smallest>(smallest.values[c], value);
        largest.values[c] = better<Extreme::Largest>(largest.values[c], value);
      }
    }
    if (smallest.areAll(-highest) && largest.areAll(highest)) return;
  }
}

template <Layout layout, typename T>
NuqStatus findBoth(const Image<const T>& src, const Region& region, T* min, T* max) {
  if (NuqStatus status = firstError(notNull(src.pixels, min, max), notEmpty(region))) return status;
  // Starts with the first pixel. If that is a NaN, nothing replaces it.
  std::array<ChannelExtremes<layout, T>, 2> found;
  for (int c = 0; c < processedChannels(layout); ++c) {
    found[0].values[c] = found[1].values[c] = loadElement(src.pixels + c);
  }
  const auto find = [&] {
    if constexpr (std::is_same_v<T, float>) {
      if (region.width <= narrowWidth<layout>) return findBothOneByOne(found, region, src);
    }
    findExtremes<OfElements, Extreme::Smallest, Extreme::Largest>(found, region, src);
  };
  find();
  for (int c = 0; c < processedChannels(layout); ++c) {
    storeElement(min + c, found[0].values[c]);
    storeElement(max + c, found[1].values[c]);
  }
  return nuqOk;
}

}  // namespace
}  // namespace nuqi

using namespace nuqi;

#define MIN_MAX(code, T, layout)                                                                   \
  NuqStatus nuqiMin_##code##_##layout##R(const T* src, int32_t srcStep, NuqSize roiSize, T* min) { \
    return findOne<Extreme::Smallest, Layout::layout, T>({src, srcStep}, roiSize, min);            \
  }                                                                                                \
  NuqStatus nuqiMax_##code##_##layout##R(const T* src, int32_t srcStep, NuqSize roiSize, T* max) { \
    return findOne<Extreme::Largest, Layout::layout, T>({src, srcStep}, roiSize, max);             \
  }                                                                                                \
  NuqStatus nuqiMinMax_##code##_##layout##R(                                                       \
      const T* src, int32_t srcStep, NuqSize roiSize, T* min, T* max) {                            \
    return findBoth<Layout::layout, T>({src, srcStep}, roiSize, min, max);                         \
  }
#define LAYOUTS(code, T) \
  MIN_MAX(code, T, C1)   \
  MIN_MAX(code, T, C3)   \
  MIN_MAX(code, T, C4)   \
  MIN_MAX(code, T, AC4)

LAYOUTS(8u, uint8_t)
LAYOUTS(16u, uint16_t)
LAYOUTS(16s, int16_t)
LAYOUTS(32f, float)
